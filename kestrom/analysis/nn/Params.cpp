/*
 * Takes apart the "key=value" words of a layer's line and hands their values out by number. read
 * sorts them into two maps, texts in quotes into one and numbers into the other, where a single
 * number is a list of length one. The getters then turn the stored doubles into the type that a
 * layer wants, and use the caller's default where nothing is stored.
 */
#include "kestrom/analysis/nn/Params.h"

#include <climits>
#include <stdexcept>

#include "kestrom/core/PlainText.h"

namespace nn {
namespace {

constexpr int kFirstListKey = -23300;  // the list with number n has the key -23300 - n
constexpr int kLargestSize = 65536;

// The whole text has to be used up as a number; an empty one is refused, too.
double toNumber(const std::string& text) {
    size_t length = 0;
    const auto value = plain::toNumber<double>(text, &length);
    if (text.empty() || length != text.size()) {
        throw std::runtime_error("\"" + text + "\" is no number");
    }
    return value;
}

// The range is checked before the cast, which would be undefined for a value that is too large.
// Fractions are cut off: 1.9 gives 1.
int toInteger(double value) {
    if (value < INT_MIN || value > INT_MAX) throw std::runtime_error("a number is too large");
    return static_cast<int>(value);
}

}  // namespace

void Params::read(const std::string& keyAndValue) {
    const size_t equals = keyAndValue.find('=');
    if (equals == std::string::npos) {
        throw std::runtime_error("\"" + keyAndValue + "\" is no parameter");
    }
    int id = toInteger(toNumber(keyAndValue.substr(0, equals)));
    // At least two characters, so that a single quote isn't taken for both ends. A text is kept
    // whole, commas included, and has() doesn't find it.
    if (const std::string value = keyAndValue.substr(equals + 1);
        value.size() >= 2 && value.front() == '"' && value.back() == '"') {
        texts_[id] = value.substr(1, value.size() - 2);
        return;
    }
    std::vector<double> values;
    // Runs up to and including the end, so that "0=" and "0=1," reach toNumber with an empty text
    // and are refused. After the loop there is at least one value, which front() below relies on.
    for (size_t at = equals + 1; at <= keyAndValue.size();) {
        const size_t comma = std::min(keyAndValue.find(',', at), keyAndValue.size());
        values.push_back(toNumber(keyAndValue.substr(at, comma - at)));
        at = comma + 1;
    }
    // In "-23303=2,0,1" the key gives the number 3. The first value, 2, must be the count of those
    // behind it, and is then dropped, which leaves 0 and 1. "-23303=0" is an empty list.
    if (id <= kFirstListKey) {
        id = kFirstListKey - id;
        if (values.front() != static_cast<double>(values.size() - 1)) {
            throw std::runtime_error("a list has another length than it says");
        }
        values.erase(values.begin());
    }
    // A number that comes twice on a line keeps its last value.
    values_[id] = values;
}

// Takes the first value of a list. An empty list counts as missing here, though has() is true for
// it.
float Params::real(int id, float otherwise) const {
    const auto found = values_.find(id);
    return found == values_.end() || found->second.empty() ? otherwise
                                                           : static_cast<float>(found->second[0]);
}

int Params::integer(int id, int otherwise) const {
    const auto found = values_.find(id);
    return found == values_.end() || found->second.empty() ? otherwise
                                                           : toInteger(found->second[0]);
}

// The default is checked like a value from the file, so it must lie within the limits itself.
int Params::size(int id, int otherwise, int least) const {
    const int value = integer(id, otherwise);
    if (value < least || value > kLargestSize) {
        throw std::runtime_error("parameter " + std::to_string(id) + " can't be " +
                                 std::to_string(value));
    }
    return value;
}

// A missing list and an empty one look the same to the caller.
std::vector<float> Params::reals(int id) const {
    const auto found = values_.find(id);
    if (found == values_.end()) return {};
    return {found->second.begin(), found->second.end()};
}

std::vector<int> Params::integers(int id) const {
    std::vector<int> result;
    const auto found = values_.find(id);
    if (found == values_.end()) return result;
    for (double value : found->second) result.push_back(toInteger(value));
    return result;
}

}  // namespace nn
