#pragma once

#include <atomic>

#include "kestrom/app/UxEventReporterCallback.h"

namespace duzevuzuve {
class WaveFormContext;
}

class UxWaveForm;

// Hears of a waveform on the main queue.
struct UxWaveFormCallback {
    virtual ~UxWaveFormCallback() = default;
    virtual void onWaveInited(const std::shared_ptr<UxWaveForm>& wave) {}
    virtual void onWaveError(const std::shared_ptr<UxWaveForm>& wave, const std::string& message) {}
};

// How loud a file is over its time, for drawing. Main thread; times are microseconds.
class KESTROM_API UxWaveForm : public UxEventReporterCallback,
                               public std::enable_shared_from_this<UxWaveForm> {
public:
    static std::shared_ptr<UxWaveForm> create();
    ~UxWaveForm() override;

    std::weak_ptr<UxWaveFormCallback> cbDelegate;

    // Begins with a file, in place of an earlier one. A file that the cache folder knows is ready
    // when this returns.
    void startInit(const std::string& path, const std::string& cacheDir);
    void abort();  // waits for the end of the work
    bool isInited() const { return inited_; }

    // The loudness between two times as at most `samples` values; returns their number.
    int seekAndGetSampleData(int64_t start, int64_t end, int16_t* buffer, int samples);
    int getMaxValue() const;  // of the last values; before any, of the whole file
    int64_t getDuration() const;

    void onUxEvent(const std::string& event, const std::string& value) override;
    void onUxTwoArgEvent(int, int64_t, int64_t) override {}

private:
    UxWaveForm() = default;

    std::shared_ptr<duzevuzuve::WaveFormContext> context_;
    std::atomic<bool> inited_ = false;
    std::atomic<int> starts_ = 0;  // what an earlier file reported isn't heard any more
};
