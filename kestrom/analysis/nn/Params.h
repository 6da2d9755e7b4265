#pragma once

#include <map>
#include <string>
#include <vector>

namespace nn {

// The numbered parameters of one layer, "0=64 1=3 -23303=2,0,1": a number, a list or a text in
// quotes each. Whatever makes no sense throws a std::runtime_error.
class Params {
public:
    void read(const std::string& keyAndValue);

    bool has(int id) const { return values_.contains(id); }
    float real(int id, float otherwise) const;
    int integer(int id, int otherwise) const;
    // For what counts or measures something: within `least` and 65536.
    int size(int id, int otherwise, int least = 0) const;
    std::vector<float> reals(int id) const;
    std::vector<int> integers(int id) const;
    const std::map<int, std::string>& texts() const { return texts_; }  // without their quotes

private:
    std::map<int, std::vector<double>> values_;
    std::map<int, std::string> texts_;
};

}  // namespace nn
