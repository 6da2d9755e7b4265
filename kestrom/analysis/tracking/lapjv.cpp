#include "kestrom/analysis/tracking/lapjv.h"

#include <numeric>

namespace botsort {
namespace {

constexpr double kLarge = 1000000;  // more than any cost

using Matrix = Eigen::Matrix<double, Eigen::Dynamic, Eigen::Dynamic, Eigen::RowMajor>;

// Every column has a price. A row takes the column whose cost without its price is the lowest; the
// prices settle so that no two rows want the same one.
class Solver {
public:
    explicit Solver(const Eigen::MatrixXd& cost)
        : cost_(cost),
          size_(static_cast<int>(cost.rows())),
          columnOf_(size_, -1),
          rowOf_(size_, -1),
          prices_(size_, kLarge) {}

    std::vector<int> solve() {
        _ccrrt_dense();
        for (int i = 0; i < 2 && !free_.empty(); ++i) _carr_dense();
        _ca_dense();
        return columnOf_;
    }

private:
    double reduced(int row, int column) const { return cost_(row, column) - prices_[column]; }

    void assign(int row, int column) {
        columnOf_[row] = column;
        rowOf_[column] = row;
    }

    // Gives each column to the row where it is cheapest, and lowers the prices of those that were
    // wanted once.
    void _ccrrt_dense() {
        std::vector<int> cheapest(size_, 0);
        for (int row = 0; row < size_; ++row) {
            for (int column = 0; column < size_; ++column) {
                if (cost_(row, column) < prices_[column]) {
                    prices_[column] = cost_(row, column);
                    cheapest[column] = row;
                }
            }
        }
        std::vector<bool> unique(size_, true);
        for (int column = size_ - 1; column >= 0; --column) {
            const int row = cheapest[column];
            if (columnOf_[row] < 0) {
                assign(row, column);
            } else {
                unique[row] = false;
            }
        }
        for (int row = 0; row < size_; ++row) {
            if (columnOf_[row] < 0) {
                free_.push_back(row);
            } else if (unique[row]) {
                double least = kLarge;
                for (int column = 0; column < size_; ++column) {
                    if (column != columnOf_[row]) least = std::min(least, reduced(row, column));
                }
                prices_[columnOf_[row]] -= least;
            }
        }
    }

    // Lets each free row take its best column, lowers that one's price to where the second best is
    // as good, and sends its former owner on to look again.
    void _carr_dense() {
        std::vector<int> stillFree;
        size_t next = 0;
        for (size_t steps = 1; next < free_.size(); ++steps) {
            const int row = free_[next++];
            int best = 0, second = -1;
            double bestCost = reduced(row, 0), secondCost = kLarge;
            for (int column = 1; column < size_; ++column) {
                const double cost = reduced(row, column);
                if (cost >= secondCost) continue;
                if (cost >= bestCost) {
                    secondCost = cost;
                    second = column;
                } else {
                    secondCost = bestCost;
                    second = best;
                    bestCost = cost;
                    best = column;
                }
            }
            int owner = rowOf_[best];
            const double price = prices_[best] - (secondCost - bestCost);
            const bool lower = price < prices_[best];
            const bool mayLookAgain = steps < next * size_;  // rounding could let two rows quarrel
            if (mayLookAgain && lower) {
                prices_[best] = price;
            } else if (mayLookAgain && owner >= 0 && second >= 0) {
                best = second;
                owner = rowOf_[best];
            }
            if (owner >= 0) {
                if (mayLookAgain && lower) {
                    free_[--next] = owner;
                } else {
                    stillFree.push_back(owner);
                }
            }
            assign(row, best);
        }
        free_ = stillFree;
    }

    // Finds for each row that is still free the cheapest chain of rows that each move on to another
    // column, until one takes a column that nobody has.
    void _ca_dense() {
        std::vector<int> from(size_);
        for (const int start : free_) {
            int column = find_path_dense(start, from);
            for (int row = -1; row != start;) {
                row = from[column];
                rowOf_[column] = row;
                std::swap(column, columnOf_[row]);
            }
        }
    }

    // Columns lie in three parts: those whose distance is final and that were looked from, those at
    // the same least distance that weren't yet, and the rest.
    int find_path_dense(int start, std::vector<int>& from) {
        columns_.resize(size_);
        std::iota(columns_.begin(), columns_.end(), 0);
        std::fill(from.begin(), from.end(), start);
        distance_.resize(size_);
        for (int column = 0; column < size_; ++column) distance_[column] = reduced(start, column);

        int scanned = 0, found = 0, ready = 0, end = -1;
        while (end < 0) {
            if (scanned == found) {
                ready = scanned;
                found = _find_dense(scanned);
                for (int i = scanned; i < found; ++i) {
                    if (rowOf_[columns_[i]] < 0) end = columns_[i];
                }
            }
            if (end < 0) end = _scan_dense(scanned, found, from);
        }
        const double least = distance_[columns_[scanned]];
        for (int i = 0; i < ready; ++i) {
            prices_[columns_[i]] += distance_[columns_[i]] - least;
        }
        return end;
    }

    // Brings the nearest of the rest together; returns where they end.
    int _find_dense(int first) {
        int end = first + 1;
        double least = distance_[columns_[first]];
        for (int i = end; i < size_; ++i) {
            const double distance = distance_[columns_[i]];
            if (distance > least) continue;
            if (distance < least) {
                end = first;
                least = distance;
            }
            std::swap(columns_[i], columns_[end++]);
        }
        return end;
    }

    // Looks from each of them to the rest. Returns a column without an owner that is as near, or
    // -1.
    int _scan_dense(int& scanned, int& found, std::vector<int>& from) {
        while (scanned != found) {
            const int near = columns_[scanned++];
            const int row = rowOf_[near];
            const double least = distance_[near];
            const double way = reduced(row, near) - least;
            for (int i = found; i < size_; ++i) {
                const int column = columns_[i];
                const double distance = reduced(row, column) - way;
                if (distance >= distance_[column]) continue;
                distance_[column] = distance;
                from[column] = row;
                if (distance != least) continue;
                if (rowOf_[column] < 0) return column;
                std::swap(columns_[i], columns_[found++]);
            }
        }
        return -1;
    }

    const Matrix cost_;
    const int size_;
    std::vector<int> columnOf_, rowOf_;  // -1: none yet
    std::vector<double> prices_;         // of the columns
    std::vector<int> free_;              // rows
    std::vector<int> columns_;           // in the order of the search
    std::vector<double> distance_;       // of each column from the row where the search began
};

}  // namespace

std::vector<int> lapjv_internal(const Eigen::MatrixXd& cost) {
    return cost.size() == 0 ? std::vector<int>() : Solver(cost).solve();
}

std::vector<int> lapjv(const Eigen::MatrixXf& cost, float cost_limit) {
    const auto rows = cost.rows(), columns = cost.cols();
    Eigen::MatrixXd whole =
        Eigen::MatrixXd::Constant(rows + columns, rows + columns, cost_limit / 2.f);
    whole.bottomRightCorner(columns, rows).setZero();
    // What is no number is a pair that can't be.
    whole.topLeftCorner(rows, columns) =
        cost.array().isFinite().select(cost, cost_limit + 1).cast<double>();
    std::vector<int> result = lapjv_internal(whole);
    result.resize(rows);
    for (int& column : result) {
        if (column >= columns) column = -1;
    }
    return result;
}

}  // namespace botsort
