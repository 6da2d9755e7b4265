#include "platform/MainQueue.h"

#include <unistd.h>

#include <condition_variable>
#include <map>
#include <mutex>
#include <vector>

namespace platform {
namespace {

using Clock = std::chrono::steady_clock;

struct Tasks {
    std::mutex mutex;
    std::condition_variable added;
    // By due time; tasks of one time stay in the order they were posted.
    std::multimap<Clock::time_point, MainQueue::Task> waiting;
};

// Never destroyed: threads may still post while the process ends.
Tasks& tasks() {
    static Tasks* const all = new Tasks;
    return *all;
}

}  // namespace

void MainQueue::post(Task task) {
    postAfter({}, std::move(task));
}

void MainQueue::postAfter(std::chrono::microseconds delay, Task task) {
    Tasks& all = tasks();
    {
        std::lock_guard lock(all.mutex);
        all.waiting.emplace(Clock::now() + delay, std::move(task));
    }
    all.added.notify_one();
}

void MainQueue::pump(std::chrono::milliseconds patience) {
    Tasks& all = tasks();
    std::vector<Task> due;
    {
        const auto deadline = Clock::now() + patience;
        std::unique_lock lock(all.mutex);
        const auto isDue = [&] {
            return !all.waiting.empty() && all.waiting.begin()->first <= Clock::now();
        };
        while (!isDue() && Clock::now() < deadline) {
            const auto next = all.waiting.empty() ? deadline : all.waiting.begin()->first;
            all.added.wait_until(lock, std::min(next, deadline));
        }
        const auto end = all.waiting.upper_bound(Clock::now());
        for (auto task = all.waiting.begin(); task != end; ++task)
            due.push_back(std::move(task->second));
        all.waiting.erase(all.waiting.begin(), end);
    }
    for (Task& task : due) {
        task();
        task = nullptr;  // what it holds is let go before the next one runs
    }
}

bool MainQueue::isMainThread() {
    return getpid() == gettid();
}

}  // namespace platform
