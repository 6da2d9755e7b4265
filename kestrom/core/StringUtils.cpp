/*
 * Formats, splits and joins short texts. The printf-like functions meet in formatArguments, which
 * sets the locale for its own thread while it formats, so times and numbers come out the same
 * wherever the app runs. Dictionaries are written with appendFilterString and read back with
 * split.
 */
#include "kestrom/core/StringUtils.h"

#include <locale.h>
#include <sys/time.h>

#include <cstdio>
#include <ctime>
#include <regex>
#include <sstream>

#include "platform/Digest.h"

std::string vformat2string(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const std::string text = formatArguments(format, arguments);
    va_end(arguments);
    return text;
}

std::string formatArguments(const char* format, va_list arguments) {
    char text[1024];
    // Of this thread only; the "C" locale is a constant, which nobody frees.
    const locale_t before = uselocale(newlocale(LC_ALL_MASK, "C", nullptr));
    std::vsnprintf(text, sizeof(text), format, arguments);
    // Without this the thread would stay in the "C" locale, and the app's own texts would change
    // their format.
    uselocale(before);
    return text;
}

void appendFilterString(std::string& graph, const char* separator, const std::string& filter) {
    if (!graph.empty()) graph += separator;
    graph += filter;
}

std::string TimeFormatConvert(int64_t us) {
    // What is below a millisecond is cut off: 3723004567 us becomes 01:02:03.004.
    const int64_t ms = us / 1000;
    const int hours = int(ms / 3600000 % 60);
    return vformat2string("%02d:%02d:%02d.%03d", hours, int(ms / 60000 % 60), int(ms / 1000 % 60),
                          int(ms % 1000));
}

std::string GetLocalTime() {
    timeval now{};
    gettimeofday(&now, nullptr);
    tm local{};
    // Fills a tm of this call, where localtime would share one between threads.
    localtime_r(&now.tv_sec, &local);
    return vformat2string("%04d%02d%02d%02d%02d%02d%03d", local.tm_year + 1900, local.tm_mon + 1,
                          local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec,
                          int(now.tv_usec / 1000));
}

std::string calMd5String(const std::string& text) {
    return text.empty() ? text : platform::md5(text);
}

std::string convertDictToString(const std::map<std::string, std::string>& dict) {
    std::string text;
    // A map is walked in the order of its keys, so equal maps give equal texts: a=1, b empty and
    // c=3 become "a:1;c:3".
    for (const auto& [key, value] : dict)
        if (!value.empty()) appendFilterString(text, ";", key + ":" + value);
    return text;
}

std::map<std::string, std::string> convertStringToDict(const std::string& text) {
    std::map<std::string, std::string> dict;
    for (const std::string& entry : split(text, ';')) {
        const auto parts = split(entry, ':');
        // Entries that don't make exactly two pieces, such as "a" or "a:", are skipped. Of a
        // repeated key the last value stays.
        if (parts.size() == 2) dict[parts[0]] = parts[1];
    }
    return dict;
}

std::vector<std::string> split(const std::string& text, char separator) {
    std::vector<std::string> pieces;
    std::istringstream stream(text);
    // Empty pieces count, except after a separator at the very end: "a;;b;" gives "a", "" and "b".
    // An empty text gives no pieces.
    for (std::string piece; std::getline(stream, piece, separator);) pieces.push_back(piece);
    return pieces;
}

const char* stringPtr(const std::string& text) {
    // The pointer is into the caller's string and holds only while that lives unchanged.
    return text.empty() ? "null" : text.c_str();
}
const char* stringPtr(const char* text) {
    return text ? text : "null";
}
std::string toStdString(const char* text) {
    return text ? text : "";
}

namespace duzevuzuve {

std::string replace_sub_str(const std::string& text, const std::string& pattern,
                            const char* replacement) {
    // In the replacement, $1 stands for the first group and $& for the whole match. A malformed
    // pattern throws std::regex_error.
    return std::regex_replace(text, std::regex(pattern), replacement);
}

}  // namespace duzevuzuve
