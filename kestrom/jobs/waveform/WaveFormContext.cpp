/*
 * Boils an audio file down to 100 loudness points a second and answers range queries on them. The
 * constructor first tries the cache file; without a usable one, the thread has extract() read five
 * overlapping stretches, lays their millisecond points on one time line and reduces that to the
 * final rate. The thread then writes the cache, publishes the result under mutex_ and only after
 * that reports completion.
 */
#include "kestrom/jobs/waveform/WaveFormContext.h"

#include <algorithm>
#include <future>

#include "kestrom/core/PathUtils.h"
#include "kestrom/core/StringUtils.h"
#include "kestrom/jobs/AVRawFrameReader.h"
#include "kestrom/jobs/InputState.h"
#include "kestrom/jobs/waveform/WFSampleConverter.h"

namespace duzevuzuve {
namespace {

constexpr int kRate = 100;
constexpr int kFineRate = 1000;  // of the parts: they are put together to the millisecond
constexpr int kParts = 5;

struct Part {
    bool complete = false;
    int64_t first = 0;  // the place of the first point
    std::vector<uint16_t> points;
};

// Works on its own copy of the input and shares no results with the other parts. If the reader
// can't be prepared, complete stays false and extract() fails as a whole.
Part readPart(const JobInput& input, const std::function<bool()>& stopped) {
    const int rate = input.info.sampleRate;
    AVRawFrameReader reader(input, {AV_SAMPLE_FMT_S16, rate, 1}, stopped, {.useFilter = true});
    Part part;
    if (!reader.prepareReader()) return part;
    WFSampleConverter converter(rate, kFineRate);
    std::shared_ptr<AVFrame> frame;
    int64_t begin = AV_NOPTS_VALUE;
    while (reader.read(frame) && frame) {
        const int64_t time = std::clamp<int64_t>(frame->pts, 0, input.info.duration);
        if (begin == AV_NOPTS_VALUE) begin = time;
        // Times of frames are guesses in some files; what is clearly a gap is silence.
        const int64_t gap = av_rescale(time - begin, rate, AV_TIME_BASE) - converter.consumed();
        // Up to a twentieth of a second is taken for jitter: at 48000 Hz a gap of 2400 samples is
        // ignored and one of 2401 is filled. Unfilled, it would move all later points to an
        // earlier time.
        if (gap > rate / 20) converter.addSilence(gap);
        converter.convert(reinterpret_cast<const int16_t*>(frame->data[0]), frame->nb_samples);
    }
    converter.flush();
    part.complete = reader.errorCode() == 0;
    part.first = begin == AV_NOPTS_VALUE ? 0 : begin * kFineRate / AV_TIME_BASE;
    part.points = converter.points();
    return part;
}

}  // namespace

WaveFormContext::WaveFormContext(std::shared_ptr<EventReporter> reporter, std::string path,
                                 std::string cacheDir)
    : path_(std::move(path)), cacheDir_(std::move(cacheDir)), reporter_(reporter, *this) {
    // Before the thread runs, the job's own reporter says nothing.
    if (loadFromPCMCacheFile()) {
        if (reporter) reporter->reportEvent("notify", "complete");
    } else if (!startThread() && reporter) {
        reporter->reportError(EngineError("audio file " + path_ + " can't be read: no thread"));
    }
}

WaveFormContext::~WaveFormContext() {
    // Has to happen while the members still exist, since the thread loop uses path_, reporter_ and
    // wave_.
    releaseHandleThread();
    av_log(nullptr, AV_LOG_INFO, "%s\n", "~WaveFormContext");
}

void WaveFormContext::threadLoopInternal() {
    // Taken before reading and compared again before the cache is written, so that points of an
    // older file aren't stored as those of a newer one.
    const int64_t changed = fileChangeTime(path_);
    const InputState input(path_);
    WFPCMFile wave;
    if (!extract(wave)) return;
    if (input.hasChanged()) {
        reporter_.fail(path_ + " was changed meanwhile");
        return;
    }
    const std::string cache = getWFPCMCacheFile();
    if (!cache.empty() && !wave.samples.empty() && changed == fileChangeTime(path_) &&
        wave.write(cache))
        av_log(nullptr, AV_LOG_INFO, "%s write pcmCacheFile %s\n", path_.c_str(), cache.c_str());
    {
        // Held just for the handover. complete() comes after it, so a listener may query at once
        // without meeting a locked mutex.
        std::lock_guard lock(mutex_);
        wave_ = std::move(wave);
        max_ = wave_.max;
    }
    reporter_.complete();
}

bool WaveFormContext::extract(WFPCMFile& wave) {
    if (path_.empty()) return reporter_.fail("audio file string is empty\n");
    JobInput input(path_);
    input.checkInput();
    if (!mediaInfo_AudioValid(input.info))
        return reporter_.fail("audio file " + path_ + " has no audio stream or opened failed\n");

    // A part that no thread can be had for is read here, in its turn.
    std::vector<std::future<Part>> parts;
    const int64_t length = input.getRealEnd() / kParts;
    constexpr int64_t kOverlap = 200000;  // after a jump, packets may lie elsewhere than before
    for (int i = 0; i < kParts; ++i) {
        // For 10 s of sound, length is 2 s and the second part covers 1.8 s to 4 s. The last part
        // is open-ended, so the remainder of the division isn't lost.
        input.trim.setRange(std::max<int64_t>(i * length - kOverlap, 0),
                            i + 1 < kParts ? (i + 1) * length : INT64_MAX);
        // The input is captured by value: each task keeps its range while the loop sets the next
        // one.
        parts.push_back(
            std::async([=, this] { return readPart(input, [this] { return isQuit(); }); }));
    }
    std::vector<int16_t> points;
    bool complete = true;
    for (auto& future : parts) {
        const Part part = future.get();
        complete &= part.complete;
        // In the overlap the later part overwrites the earlier, as the futures are taken in order.
        // Places that no part reaches stay 0, which is silence.
        const size_t end = size_t(part.first) + part.points.size();
        if (end > points.size()) points.resize(end);
        std::copy(part.points.begin(), part.points.end(), points.begin() + part.first);
    }
    if (!complete) return reporter_.fail("audio file " + path_ + " can't be read to its end\n");

    WFSampleConverter converter(kFineRate, kRate);
    converter.convert(points.data(), int64_t(points.size()));
    wave.rate = kRate;
    wave.max = converter.max();
    wave.samples.assign(converter.points().begin(), converter.points().end());
    return true;
}

// Call with mutex_ held. For 10 s and n = 500 it gives 50 points a second; n = 2000 would need
// 200, so the stored 100 is the limit. The floor of 0.1 s prevents a division by zero for an empty
// range.
double WaveFormContext::getRate(double& start, double& end, int n) const {
    const double rate = std::max(wave_.rate, 1), total = double(wave_.samples.size()) / rate;
    start = std::clamp(start, 0.0, total);
    end = std::clamp(end, 0.0, total);
    return std::min(std::max(n, 1) / std::max(end - start, 0.1), rate);
}

int WaveFormContext::seekGetSampleData(double start, double end, int16_t* out, int n) {
    std::lock_guard lock(mutex_);
    const double rate = std::max(wave_.rate, 1);
    const auto count = int64_t(wave_.samples.size());
    // getRate() clamps start and end in place, so it has to run before the indices are worked out.
    WFSampleConverter query(int(rate), getRate(start, end, n));
    const int64_t first = std::min(count, int64_t(start * rate));
    const int64_t last = std::min(count, int64_t(end * rate) + 1);
    if (first < last) query.convert(wave_.samples.data() + first, last - first);
    max_ = query.max();
    const int written = std::min(n, int(query.points().size()));
    if (written > 0) std::copy_n(query.points().begin(), written, out);
    return std::max(written, 0);
}

int WaveFormContext::getMaxValue() const {
    std::lock_guard lock(mutex_);
    return int16_t(max_);
}

int64_t WaveFormContext::getDuration() const {
    std::lock_guard lock(mutex_);
    return wave_.rate > 0 ? int64_t(wave_.samples.size()) * 1000000 / wave_.rate : 0;
}

std::string WaveFormContext::getWFPCMCacheFile() const {
    if (cacheDir_.empty() || path_.empty()) return {};
    const bool closed = cacheDir_.ends_with('/') || cacheDir_.ends_with('\\');
    return cacheDir_ + (closed ? "" : "/") + calMd5String(path_) + "_" + std::to_string(kRate) +
           "_file.0";
}

// Runs in the constructor before the thread starts, hence without the lock. The cache file has to
// be strictly newer than the sound file; with equal times the sound is read again.
bool WaveFormContext::loadFromPCMCacheFile() {
    const std::string cache = getWFPCMCacheFile();
    WFPCMFile wave;
    if (cache.empty() || fileChangeTime(cache) <= fileChangeTime(path_) ||
        !wave.readAllSamples(cache) || wave.rate != kRate)
        return false;
    wave_ = std::move(wave);
    max_ = wave_.max;
    av_log(nullptr, AV_LOG_INFO, "%s hit pcmCacheFile %s\n", path_.c_str(), cache.c_str());
    return true;
}

}  // namespace duzevuzuve
