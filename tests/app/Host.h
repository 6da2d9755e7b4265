/*
 * Lets a test wait for an engine that reports through the main queue. The test pumps that queue
 * itself, and while it does, the host receives the calls and turns each into a line of text, or
 * into a pair of times for the two kinds of position. Tests wait for a line, count it or compare
 * the whole list.
 */
#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <string>
#include <utility>
#include <vector>

#include "kestrom/app/UxTimelineContext.h"

// Runs the main queue until the condition holds; false after the time.
template <class Condition>
bool pumpUntil(Condition holds, std::chrono::seconds patience = std::chrono::seconds(30)) {
    const auto end = std::chrono::steady_clock::now() + patience;
    // The condition is looked at before the clock, so one that already holds succeeds without
    // pumping.
    while (!holds()) {
        if (std::chrono::steady_clock::now() > end) return false;
        platform::MainQueue::pump(std::chrono::milliseconds(5));
    }
    return true;
}

// Writes down what it hears, and fails when it hears it anywhere but on the main thread.
struct Host : OrielEditorListener, OrielExporterListener {
    void onUpdateCurTlPosition(int64_t duration, int64_t position) override {
        EXPECT_TRUE(platform::MainQueue::isMainThread());
        positions.emplace_back(duration, position);
    }
    void onUpdateCurExportPosition(int64_t duration, int64_t position) override {
        EXPECT_TRUE(platform::MainQueue::isMainThread());
        exported.emplace_back(duration, position);
    }
    void onCapturedFrame(int request, const std::shared_ptr<platform::Image>& picture) override {
        hear("frame " + std::to_string(request));
        // Set in the same call that writes the line, so whoever has waited for the line finds the
        // picture too.
        this->picture = picture;
    }
    void onCapturedColor(int request, const UxVec4& color) override {
        hear("color " + std::to_string(request));
        this->color = color;
    }
    void onEndTlPlay() override { hear("end of timeline"); }
    void onChangeTlDur(int64_t duration) override { hear("duration " + std::to_string(duration)); }
    void onEditorError(const std::string& message) override { hear("editor error " + message); }
    void onExportEnd() override { hear("export end"); }
    void onExportAbort() override { hear("export abort"); }
    void onExportError(const std::string& message) override { hear("export error " + message); }
    void onHwVideoEncodeError() override { hear("device encoder error"); }

    void hear(const std::string& call) {
        EXPECT_TRUE(platform::MainQueue::isMainThread()) << call;
        calls.push_back(call);
    }
    // Compares whole lines, not beginnings.
    int count(const std::string& call) const {
        return int(std::count(calls.begin(), calls.end(), call));
    }
    // Lines heard earlier count as well. Clear the calls before waiting for the same one again.
    bool waitFor(const std::string& call) {
        return pumpUntil([&] { return count(call) > 0; });
    }

    std::vector<std::string> calls;
    std::vector<std::pair<int64_t, int64_t>> positions;  // duration, position
    std::vector<std::pair<int64_t, int64_t>> exported;
    std::shared_ptr<platform::Image> picture;
    UxVec4 color;
};
