#include "Options.h"

#include <charconv>
#include <filesystem>
#include <set>
#include <stdexcept>

namespace {

constexpr const char* kUsage =
    "usage: run FILE[@START-END]... -o OUT [--size WxH] [--fps N] [--speed S]\n"
    "       run --play FILE[@START-END]...";

// Reads "A<separator>B", or just "A" where there is no separator.
template <class Number>
bool parse(const std::string& text, Number& a, char separator = 0, Number* b = nullptr) {
    const char* const end = text.data() + text.size();
    auto [next, error] = std::from_chars(text.data(), end, a);
    if (error != std::errc() || !b) return error == std::errc() && next == end;
    if (next == end || *next != separator) return false;
    const auto second = std::from_chars(next + 1, end, *b);
    return second.ec == std::errc() && second.ptr == end;
}

Piece parsePiece(const std::string& argument) {
    const size_t at = argument.rfind('@');
    if (at == std::string::npos || std::filesystem::exists(argument)) return {argument};
    Piece piece{argument.substr(0, at)};
    const std::string range = argument.substr(at + 1);
    if (!parse(range, piece.start, '-', &piece.end) || piece.start < 0 || piece.end <= piece.start)
        throw std::runtime_error("bad range '" + range + "': write START-END in seconds");
    return piece;
}

}  // namespace

Options parseOptions(const std::vector<std::string>& arguments) {
    Options options;
    for (size_t i = 0; i < arguments.size(); ++i) {
        const std::string& argument = arguments[i];
        if (!argument.starts_with('-')) {
            options.pieces.push_back(parsePiece(argument));
            continue;
        }
        if (argument == "--play") {
            options.play = true;
            continue;
        }
        const std::string value = i + 1 < arguments.size() ? arguments[++i] : "";
        const bool good =
            argument == "-o"        ? !(options.out = value).empty()
            : argument == "--size"  ? parse(value, options.width, 'x', &options.height) &&
                                         options.width > 0 && options.height > 0
            : argument == "--fps"   ? parse(value, options.fps) && options.fps > 0
            : argument == "--speed" ? parse(value, options.speed) && options.speed > 0
                                    : throw std::runtime_error("unknown option " + argument);
        if (!good) throw std::runtime_error("bad value '" + value + "' for " + argument);
    }
    if (options.pieces.empty() || options.play != options.out.empty())
        throw std::runtime_error(kUsage);
    const std::string ending = std::filesystem::path(options.out).extension();
    if (!options.play && !std::set<std::string>{".mp4", ".mov", ".gif", ".jpg"}.contains(ending))
        throw std::runtime_error("can't write '" + options.out + "': use .mp4, .mov, .gif or .jpg");
    return options;
}
