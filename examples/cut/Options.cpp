/*
 * Turns the words of a command line into Options in one pass, and throws at the first one that is
 * wrong. A word without a leading dash becomes a piece, with its range split off the end; the
 * others are switches or take the next word as their value. What depends on several options
 * together, such as playing or writing, is checked after the pass. Sizes, rates and times are
 * range-checked here, and the caller converts them to integers without looking again.
 */
#include "Options.h"

#include <charconv>
#include <cmath>
#include <filesystem>
#include <map>
#include <set>
#include <stdexcept>
#include <string_view>

#include "kestrom/core/PlainText.h"

const char* const kUsage =
    "usage: run FILE[@START-END]... -o OUT [--title TEXT] [--look NAME] [--transition NAME]\n"
    "           [--size WxH] [--fps N] [--speed S]\n"
    "       run --play FILE[@START-END]... [--title TEXT] [--look NAME] [--transition NAME]\n"
    "START and END are seconds. OUT ends in .mp4, .mov, .gif or .jpg.";

namespace {

// Keeps times in microseconds near 1e12 at most, far inside int64_t.
constexpr double kLongestPiece = 1e6;  // seconds, some eleven days

// The whole text has to be the number: "12s", "" and "+3" fail. from_chars also reads "inf" and
// "nan", which isfinite() refuses.
template <class Number>
bool parse(std::string_view text, Number& number) {
    const char* const end = text.data() + text.size();
    const auto [rest, error] = std::from_chars(text.data(), end, number);
    return error == std::errc() && rest == end && std::isfinite(double(number));
}

template <class Number>
bool parsePair(std::string_view text, char separator, Number& a, Number& b) {
    const size_t at = text.find(separator);
    return at != text.npos && parse(text.substr(0, at), a) && parse(text.substr(at + 1), b);
}

Piece parsePiece(const std::string& argument) {
    const size_t at = argument.rfind('@');
    if (at == std::string::npos || std::filesystem::exists(argument)) return {argument};
    Piece piece{argument.substr(0, at)};
    const std::string range = argument.substr(at + 1);
    if (!parsePair(range, '-', piece.start, piece.end) || piece.start < 0 ||
        piece.end <= piece.start || piece.end > kLongestPiece)
        throw std::runtime_error("bad range '" + range + "': write START-END in seconds");
    return piece;
}

}  // namespace

Options parseOptions(const std::vector<std::string>& arguments) {
    Options options;
    const std::map<std::string, std::string*> texts{{"-o", &options.out},
                                                    {"--title", &options.title},
                                                    {"--look", &options.look},
                                                    {"--transition", &options.transition}};
    for (size_t i = 0; i < arguments.size(); ++i) {
        const std::string& argument = arguments[i];
        if (!argument.starts_with('-')) {
            options.pieces.push_back(parsePiece(argument));
            continue;
        }
        // Returns before the checks below, so help needs no pieces.
        if (argument == "--help" || argument == "-h") {
            options.help = true;
            return options;
        }
        if (argument == "--play") {
            options.play = true;
            continue;
        }
        // Takes the next word even if it begins with a dash. At the end of the line the value is
        // empty, which no option accepts.
        const std::string value = i + 1 < arguments.size() ? arguments[++i] : "";
        bool good = false;
        if (const auto text = texts.find(argument); text != texts.end()) {
            *text->second = value;
            good = !value.empty();
        } else if (argument == "--size") {
            good = parsePair(value, 'x', options.width, options.height) && options.width > 0 &&
                   options.height > 0;
        } else if (argument == "--fps") {
            // 0.5 is the least that lround() still makes 1 in the export settings.
            good = parse(value, options.fps) && options.fps >= 0.5;
        } else if (argument == "--speed") {
            good = parse(value, options.speed) && options.speed > 0;
        } else {
            throw std::runtime_error("unknown option " + argument);
        }
        if (!good) throw std::runtime_error("bad value '" + value + "' for " + argument);
    }
    // Exactly one of --play and -o has to be given: both or neither make the two sides equal.
    if (options.pieces.empty() || options.play != options.out.empty())
        throw std::runtime_error(kUsage);
    options.ending = plain::toLower(std::filesystem::path(options.out).extension());
    const std::set<std::string> endings{".mp4", ".mov", ".gif", ".jpg", ".jpeg"};
    if (!options.play && !endings.contains(options.ending))
        throw std::runtime_error("can't write '" + options.out + "': use .mp4, .mov, .gif or .jpg");
    return options;
}
