#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

// Threads that help with one job at a time, such as the parts of a picture. Belongs to the thread
// that has the jobs.
class SharedWork {
public:
    explicit SharedWork(int helpers);
    ~SharedWork();
    SharedWork(const SharedWork&) = delete;
    SharedWork& operator=(const SharedWork&) = delete;

    // Calls work(0) to work(parts - 1), each once and on any of the threads, the caller's too.
    // Returns when all are done.
    void run(int parts, const std::function<void(int)>& work);

private:
    void help();
    void takeParts(std::unique_lock<std::mutex>& lock);

    std::mutex mutex_;  // guards all that follow but the threads
    std::condition_variable begun_, done_;
    const std::function<void(int)>* work_ = nullptr;
    int parts_ = 0;
    int next_ = 0;   // part that nobody has taken
    int taken_ = 0;  // parts in work
    bool quit_ = false;
    std::vector<std::thread> helpers_;
};
