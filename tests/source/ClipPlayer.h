#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "kestrom/media/filter/VTBFrame.h"
#include "kestrom/source/ChangeableMediaSource.h"
#include "kestrom/source/SourceManager.h"
#include "tests/support/NumberedVideo.h"

// Plays one clip of a numbered video as a timeline would.
class ClipPlayer {
public:
    using Status = duzevuzuve::MediaRenderStatus;
    static constexpr int kRate = 44100;
    static constexpr int kChunk = 1024;

    explicit ClipPlayer(const std::string& path, bool softDecode = false) {
        states->setStatus(duzevuzuve::kStreamingPreview);
        source.setDecMode(softDecode);  // before the seek: a decoder that exists already stays
        source.setSrcPath(path, duzevuzuve::kSourceNone);
        source.setParentRange(0, duzevuzuve::kUnboundedEnd);
        seek(0);
    }

    void seek(int64_t time) {
        period_.startNewPeriod(time);
        source.seek(period_, false);
        soundTime_ = time;
    }

    // The number that the clip shows at a time after the last seek; -1 without a picture.
    int numberAt(int64_t time) {
        for (int i = 0; i < 5000; ++i) {
            tick(time);
            if (target->availRenderStatus()) break;
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return shownNumber();
    }

    Status tick(int64_t time) {
        const auto render = source.getVideoRender(target.get());
        return render->updateVideoTargetWithAutoCtl(pointAt(time), *target);
    }

    int shownNumber() const {
        if (!target->image()) return -1;
        const AVFrame& frame = *target->image()->getBitmapImage()->getAVFrame();
        if (frame.format != AV_PIX_FMT_VIDEOTOOLBOX) return numbered_video::readNumber(frame);
        const AVFramePtr copy = newAVFrame();
        copyDataFromVTBFrame(copy.get(), &frame);
        return numbered_video::readNumber(*copy);
    }

    // Where the next sample lies.
    int64_t soundTime() const { return soundTime_; }

    // So many more samples since the last seek; fewer at the end.
    std::vector<float> listen(int samples) {
        std::vector<float> out;
        while (static_cast<int>(out.size()) < samples) {
            duzevuzuve::SourceAudioRenderTarget chunk({AV_SAMPLE_FMT_FLT, kRate, 1}, kChunk);
            for (int i = 0; i < 5000; ++i) {
                source.getAudioRender()->updateAudioTargetWithFadeAndVolume(pointAt(soundTime_),
                                                                            chunk);
                if (chunk.availRenderStatus()) break;
                if (source.getVideoRender(nullptr)) tick(soundTime_);
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            }
            if (chunk.status != Status::kRendered) break;
            const auto* data = reinterpret_cast<const float*>(chunk.getFrameData());
            out.insert(out.end(), data, data + kChunk);
            soundTime_ += chunk.getDurationUs();
        }
        return out;
    }

    const std::shared_ptr<duzevuzuve::StreamingStates> states =
        std::make_shared<duzevuzuve::StreamingStates>();
    const std::shared_ptr<duzevuzuve::SourceManager> manager = makeManager();
    duzevuzuve::ChangeableMediaSource source{manager};
    const std::shared_ptr<duzevuzuve::SourceVideoRenderTarget> target =
        std::make_shared<duzevuzuve::SourceVideoRenderTarget>();

private:
    std::shared_ptr<duzevuzuve::SourceManager> makeManager() const {
        auto made = std::make_shared<duzevuzuve::SourceManager>(
            states, std::make_shared<CustomTaskThread>(false));
        made->setAudioFormat({AV_SAMPLE_FMT_FLT, kRate, 1});
        return made;
    }

    PlayPoint pointAt(int64_t time) const {
        PlayPoint point = PlayPeriod2PlayPoint(period_);
        point.offset = time - period_.start;
        return point;
    }

    PlayPeriod period_;
    int64_t soundTime_ = 0;
};

// Where a beep begins, in samples; -1 without one.
inline int findBeep(const std::vector<float>& sound, int from = 0) {
    for (int i = from; i < static_cast<int>(sound.size()); ++i) {
        if (std::abs(sound[i]) > 0.1F) return i;
    }
    return -1;
}
