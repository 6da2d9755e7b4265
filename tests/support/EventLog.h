/*
 * Gathers events in the order they arrive, through two overrides that append to events_ or
 * numbers_ under one mutex. Each arrival wakes the waiting calls, which search the whole record
 * again, so an event reported before the wait began counts too. The queries copy what they find
 * while they hold the lock. Nothing is forgotten until clear(), so a second job on the same log
 * needs that call first if old events must not satisfy its waits.
 */
#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <string>
#include <vector>

#include "kestrom/core/EventReporter.h"

// Remembers every event and lets a test wait for one.
class EventLog : public duzevuzuve::EventReporter {
public:
    using EventReporter::reportEvent;
    void reportEvent(const std::string& key, const std::string& value) override {
        std::lock_guard lock(mutex_);
        events_.emplace_back(key, value);
        // Wakes all waiters, not one: they share this condition variable but may be looking for
        // different events.
        changed_.notify_all();
    }
    void reportTwoArgEvent(int type, int64_t first, int64_t second) override {
        std::lock_guard lock(mutex_);
        numbers_.push_back({type, first, second});
        changed_.notify_all();
    }

    // Counts matches over the whole record: with times = 2, one from before the call and one
    // during it are enough. False means that the time ran out with fewer.
    bool waitFor(const std::string& key, const std::string& value, int times = 1,
                 int seconds = 60) {
        std::unique_lock lock(mutex_);
        return changed_.wait_for(lock, std::chrono::seconds(seconds), [&] {
            int found = 0;
            for (const auto& event : events_) found += event == std::pair(key, value);
            return found >= times;
        });
    }
    // The value of the first event with that key; empty when none comes.
    std::string waitForValue(const std::string& key, int seconds = 60) {
        std::unique_lock lock(mutex_);
        std::string found;
        // The result of the wait isn't needed, as an empty string already tells of a timeout. An
        // event with the right key but an empty value doesn't end the wait; the search goes on to
        // the next one.
        changed_.wait_for(lock, std::chrono::seconds(seconds), [&] {
            for (const auto& [name, value] : events_)
                if (name == key && found.empty()) found = value;
            return !found.empty();
        });
        return found;
    }
    // Until ("error", anything) or ("notify", "AVMuxerEnd"): the last word of an export.
    std::string waitForEnd(int seconds = 60) {
        std::unique_lock lock(mutex_);
        std::string end;
        // Each match overwrites the one before, so of several present at the same check the latest
        // wins.
        changed_.wait_for(lock, std::chrono::seconds(seconds), [&] {
            for (const auto& [key, value] : events_)
                if (key == "error" || value == "AVMuxerEnd") end = value;
            return !end.empty();
        });
        return end;
    }
    std::vector<std::string> values(const std::string& key) const {
        std::lock_guard lock(mutex_);
        std::vector<std::string> found;
        for (const auto& event : events_)
            if (event.first == key) found.push_back(event.second);
        return found;
    }

    // The values of all of them, one behind the other: just the last word, if a job says no other.
    std::string words() const {
        std::lock_guard lock(mutex_);
        std::string all;
        // The comma goes in only once there is text before it: "a" and "b" give "a, b".
        for (const auto& event : events_) all += (all.empty() ? "" : ", ") + event.second;
        return all;
    }

    struct Numbers {
        int type;
        int64_t first;
        int64_t second;
    };
    std::vector<Numbers> numbers(int type) const {
        std::lock_guard lock(mutex_);
        std::vector<Numbers> found;
        for (const Numbers& event : numbers_)
            if (event.type == type) found.push_back(event);
        return found;
    }
    // Compares the type and the first number; the second may be anything.
    bool waitForNumbers(int type, int64_t first, int seconds = 60) {
        std::unique_lock lock(mutex_);
        return changed_.wait_for(lock, std::chrono::seconds(seconds), [&] {
            for (const Numbers& event : numbers_)
                if (event.type == type && event.first == first) return true;
            return false;
        });
    }
    // The first number of the first event of that type.
    int64_t waitForAny(int type, int seconds = 60) {
        std::unique_lock lock(mutex_);
        int64_t number = -1;
        changed_.wait_for(lock, std::chrono::seconds(seconds), [&] {
            // Here -1 means that nothing was found, so negative first numbers are passed over:
            // with -5 and then 7 recorded for the type, the answer is 7. After a timeout it is -1.
            for (const Numbers& event : numbers_)
                if (event.type == type && number < 0) number = event.first;
            return number >= 0;
        });
        return number;
    }
    void clear() {
        std::lock_guard lock(mutex_);
        events_.clear();
        numbers_.clear();
    }

private:
    // Mutable, so that the const queries can lock it too.
    mutable std::mutex mutex_;
    std::condition_variable changed_;
    std::vector<std::pair<std::string, std::string>> events_;
    std::vector<Numbers> numbers_;
};
