#pragma once

#include <cstdarg>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

// printf into a string, for machines as PlainText.h is; at most 1023 characters are kept.
std::string vformat2string(const char* format, ...) __attribute__((format(printf, 1, 2)));
std::string formatArguments(const char* format, va_list arguments);

// Appends a filter to a chain, with the separator only where something stands before it.
void appendFilterString(std::string& graph, const char* separator, const std::string& filter);

// Microseconds as "hh:mm:ss.mmm".
std::string TimeFormatConvert(int64_t us);
// The local time as yyyymmddhhmmss and milliseconds, without separators.
std::string GetLocalTime();

// Lower-case hexadecimal; empty for an empty text.
std::string calMd5String(const std::string& text);

// "key:value;key:value", without the entries whose value is empty.
std::string convertDictToString(const std::map<std::string, std::string>& dict);
std::map<std::string, std::string> convertStringToDict(const std::string& text);

std::vector<std::string> split(const std::string& text, char separator);

// For log lines: "null" stands for a text that is missing or empty.
const char* stringPtr(const std::string& text);
const char* stringPtr(const char* text);
std::string toStdString(const char* text);

namespace duzevuzuve {

// Every match of an ECMAScript pattern replaced; patches shader sources.
std::string replace_sub_str(const std::string& text, const std::string& pattern,
                            const char* replacement);

}  // namespace duzevuzuve
