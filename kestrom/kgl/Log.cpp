/*
 * Passes log lines, events and reports to callbacks that the program installs; without one they
 * are dropped. Reports are guarded by a mutex and can be limited in number, while events stop
 * after a fixed count. The log and event callbacks are plain pointers outside the lock, so they
 * need to be set before other threads use them.
 */
#include "kestrom/kgl/Log.h"

#include <atomic>
#include <cstring>
#include <mutex>
#include <ostream>
#include <utility>

namespace KGL::Log {

namespace {

constexpr int kMaxEvents = 10;

LogCallback logCallback = nullptr;
EventCallback eventCallback = nullptr;
std::atomic<int> eventCount{0};

struct {
    std::mutex mutex;
    ReportCallback callback;
    void* userData = nullptr;
    uint64_t limit = 0;
    uint64_t counter = 0;
} reports;

}  // namespace

void kgl_log_set_callback(LogCallback callback) {
    logCallback = callback;
}

void kgl_log(int level, const char* format, ...) {
    if (!logCallback) return;
    va_list args;
    va_start(args, format);
    logCallback(nullptr, level, format, args);
    va_end(args);
}

void kgl_event_set_callback(EventCallback callback) {
    eventCallback = callback;
}

void kgl_event(const std::string& key, const std::string& value) {
    // Events without a callback don't use up the count, which is never reset here.
    if (!eventCallback || eventCount >= kMaxEvents) return;
    // Several threads may pass the check above together; the count settles who was in time.
    if (eventCount++ < kMaxEvents) eventCallback(key.c_str(), value.c_str(), true);
}

void kgl_event_gl(const char* call, const std::string& value) {
    const char* bracket = std::strchr(call, '(');
    // The key is the text before the bracket: "glClear(mask)" gives "glClear". Text without a name
    // or bracket posts nothing.
    if (bracket && bracket != call) kgl_event(std::string(call, bracket), value);
}

void PostReport(ReportType type, const std::string& message, const std::string& context) {
    std::unique_lock lock(reports.mutex);
    const ReportCallback callback = reports.callback;
    void* const userData = reports.userData;
    // Dropped reports count too, as do those without a callback. With a limit of 3 the fourth is
    // dropped; 0 means no limit.
    const bool dropped = ++reports.counter > reports.limit && reports.limit != 0;
    lock.unlock();
    // Called without the lock, so that it may post reports itself.
    if (callback && !dropped) callback(type, message, context, userData);
}

void SetReportCallback(ReportCallback callback, void* userData) {
    const std::lock_guard lock(reports.mutex);
    // A thread in PostReport may still call its copy of the old callback after this, so the old
    // userData must stay valid until then.
    reports.callback = std::move(callback);
    reports.userData = userData;
}

void SetReportCallbackStd(std::ostream& stream) {
    // The stream is held by reference and must outlive the callback's use.
    SetReportCallback(
        [&stream](ReportType, const std::string& message, const std::string& context, void*) {
            if (!context.empty()) stream << context << ": ";
            stream << message << std::endl;
        });
}

void SetReportLimit(uint64_t limit) {
    const std::lock_guard lock(reports.mutex);
    // The counter goes on from where it is, so earlier reports count against a new limit.
    reports.limit = limit;
}

}  // namespace KGL::Log
