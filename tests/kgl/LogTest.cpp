/*
 * Checks that events and reports reach their callbacks only within their limits. Both kinds of
 * callback are global to the process, so each test removes its own before it ends.
 */
#include "kestrom/kgl/Log.h"

#include <gtest/gtest.h>

#include <atomic>
#include <sstream>
#include <thread>
#include <vector>

using namespace KGL;

// The only test that may send events: their number is limited for the life of the process.
TEST(Log, DeliversTheFirstTenEvents) {
    // Static, because the callbacks are lambdas without captures and can reach nothing local.
    static std::atomic<int> delivered;
    static std::string lastKey;
    Log::kgl_event_gl("glFinish()", "lost: nobody listens");
    Log::kgl_event_set_callback([](const char* key, const char*, bool) { lastKey = key; });
    // Keys that name glCheckStatus are dropped, with or without brackets.
    Log::kgl_event_gl("glCheckStatus", "");
    Log::kgl_event_gl("(glCheckStatus)", "");
    EXPECT_EQ(lastKey, "");
    Log::kgl_event_gl("glTexImage2D(target, 0)", "GL_OUT_OF_MEMORY");
    // The key is cut at the opening bracket, leaving the function name.
    EXPECT_EQ(lastKey, "glTexImage2D");

    Log::kgl_event_set_callback([](const char*, const char*, bool) { ++delivered; });
    {
        std::vector<std::jthread> threads;
        for (int i = 0; i < 8; ++i)
            threads.emplace_back([] {
                for (int j = 0; j < 5; ++j) Log::kgl_event("key", "value");
            });
    }
    // One of the ten events went to glTexImage2D, so 9 of these 40 get through; the unheard and
    // the dropped ones did not count. The threads are joined at the end of the block, so the
    // number is final.
    EXPECT_EQ(delivered, 9);
    Log::kgl_event_set_callback(nullptr);
}

TEST(Log, ReportsUpToItsLimit) {
    std::ostringstream out;
    Log::SetReportCallbackStd(out);
    Log::PostReport(Log::ReportType::Error, "one", "");
    // One report has already been made, so a limit of 1 is used up and "two" is lost. A limit of 0
    // lifts it.
    Log::SetReportLimit(1);
    Log::PostReport(Log::ReportType::Error, "two", "");
    Log::SetReportLimit(0);
    Log::PostReport(Log::ReportType::Error, "three", "context");
    Log::SetReportCallback(nullptr);
    EXPECT_EQ(out.str(), "one\ncontext: three\n");
}
