#pragma once

#include <atomic>

#include "kestrom/app/UxEventReporterCallback.h"

class UxJobRunner;

// Hears of a job on the main queue. Times are microseconds.
struct UxJobCallback {
    virtual ~UxJobCallback() = default;
    virtual void onJobProgress(const std::shared_ptr<UxJobRunner>& runner, int64_t position,
                               int64_t duration) {}
    virtual void onJobEnd(const std::shared_ptr<UxJobRunner>& runner) {}
    // An error, which ended the job unless its class says otherwise, or a notice.
    virtual void onJobEvent(const std::shared_ptr<UxJobRunner>& runner, bool error,
                            const std::string& value) {}
    // The same for errors only, with the cause in words for people.
    virtual void onJobError(const std::shared_ptr<UxJobRunner>& runner, const std::string& error,
                            const std::string& text) {
        onJobEvent(runner, true, error);
    }
};

// One offline job: made by its class's initialiser, started once, and stopped before its delegate
// hears of the end. Main thread, except for the events.
class KESTROM_API UxJobRunner : public UxEventReporterCallback,
                                public std::enable_shared_from_this<UxJobRunner> {
public:
    std::weak_ptr<UxJobCallback> cbDelegate;

    virtual bool startJob() { return true; }  // false when there is no job to start
    // The delegate hears nothing more, not even of what has happened already.
    virtual void stopJob() { ++stops_; }

    void onUxEvent(const std::string& event, const std::string& value) override;
    void onUxError(const std::string& error, const std::string& text) override;
    void onUxTwoArgEvent(int type, int64_t first, int64_t second) override;

protected:
    // False for a job that goes on with its next input.
    virtual bool endsWithErrors() const { return true; }

private:
    // Calls f with the delegate on the main queue, if there is one by then and nobody has stopped
    // the job.
    template <class F>
    void post(bool ended, F f);

    std::atomic<int> stops_ = 0;
};
