/*
 * Wraps the loudness analysis of one file and brings its reports to the main queue. startInit
 * makes a context whose reporter holds this object weakly; onUxEvent takes the reports and posts
 * them to the delegate. Until startInit has run, the queries return 0.
 */
#include "kestrom/app/UxWaveForm.h"

#include "kestrom/app/IOSEventReporter.h"
#include "kestrom/jobs/waveform/WaveFormContext.h"

std::shared_ptr<UxWaveForm> UxWaveForm::create() {
    return endOnMainThread(new UxWaveForm);
}

UxWaveForm::~UxWaveForm() = default;

void UxWaveForm::startInit(const std::string& path, const std::string& cacheDir) {
    context_ = nullptr;
    inited_ = false;
    // Reports taken before this step carry the old number, so calls they have already posted stay
    // silent when the main queue reaches them.
    ++starts_;
    context_ = std::make_shared<duzevuzuve::WaveFormContext>(
        std::make_shared<IOSEventReporter>(weak_from_this()), path, cacheDir);
}

void UxWaveForm::abort() {
    if (context_) context_->releaseHandleThread();
}

int UxWaveForm::seekAndGetSampleData(int64_t start, int64_t end, int16_t* buffer, int samples) {
    return context_ ? context_->seekGetSampleData(double(start) / 1e6, double(end) / 1e6, buffer,
                                                  samples)
                    : 0;
}

int UxWaveForm::getMaxValue() const {
    return context_ ? context_->getMaxValue() : 0;
}

int64_t UxWaveForm::getDuration() const {
    return context_ ? context_->getDuration() : 0;
}

void UxWaveForm::onUxEvent(const std::string& event, const std::string& value) {
    const bool ready = event == "notify" && value.find("complete") != std::string::npos;
    if (!ready && event != "error") return;
    if (ready) inited_ = true;
    // The captured pointer keeps the waveform alive until the call runs.
    platform::MainQueue::post([wave = shared_from_this(), ready, value, start = starts_.load()] {
        const auto delegate = wave->cbDelegate.lock();
        if (!delegate || wave->starts_ != start) return;
        if (ready)
            delegate->onWaveInited(wave);
        else
            delegate->onWaveError(wave, value);
    });
}
