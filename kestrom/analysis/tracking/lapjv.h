#pragma once

#include <Eigen/Core>
#include <vector>

namespace botsort {

// Gives each row of a square matrix a column of its own so that the sum of their costs is the
// lowest, after Jonker and Volgenant. Returns the column of each row.
std::vector<int> lapjv_internal(const Eigen::MatrixXd& cost);

// The same for any matrix, where a row and a column that stay alone cost half the limit each: -1.
std::vector<int> lapjv(const Eigen::MatrixXf& cost, float cost_limit);

}  // namespace botsort
