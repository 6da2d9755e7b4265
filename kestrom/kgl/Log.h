#pragma once

#include <cstdarg>
#include <cstdint>
#include <functional>
#include <iosfwd>
#include <string>

namespace KGL::Log {

// Lines: levels are FFmpeg's. Set the callback before any thread draws; without one, lines vanish.
using LogCallback = void (*)(void* context, int level, const char* format, va_list args);
void kgl_log_set_callback(LogCallback callback);
[[gnu::format(printf, 2, 3)]] void kgl_log(int level, const char* format, ...);

// Events for the whole process, of which only the first ten are delivered.
using EventCallback = void (*)(const char* key, const char* value, bool global);
void kgl_event_set_callback(EventCallback callback);
void kgl_event(const std::string& key, const std::string& value);
// Keyed by the function in the text of a call: "glTexImage2D(...)" reports glTexImage2D.
void kgl_event_gl(const char* call, const std::string& value);

// Reports about the layer itself, from any thread.
enum class ReportType : uint32_t { Error };
using ReportCallback = std::function<void(ReportType type, const std::string& message,
                                          const std::string& context, void* userData)>;
void PostReport(ReportType type, const std::string& message, const std::string& context);
void SetReportCallback(ReportCallback callback, void* userData = nullptr);
void SetReportCallbackStd(std::ostream& stream);
void SetReportLimit(uint64_t limit);  // counts every report so far; 0: no limit

}  // namespace KGL::Log
