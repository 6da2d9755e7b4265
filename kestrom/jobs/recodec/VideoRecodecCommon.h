#pragma once

#include <memory>
#include <string>

#include "kestrom/jobs/FrameEncoder.h"
#include "kestrom/jobs/JobReporter.h"
#include "kestrom/jobs/ProcessReportContext.h"
#include "kestrom/jobs/VideoHandlerCommon.h"
#include "kestrom/media/encode/AVStreamMuxer.h"

namespace duzevuzuve {

// Encodes the film of one input anew, as editing wants it: H.264 without sound, upright, no larger
// than the setting says, and from 0 on: the first picture stands in for what the range lacks
// before it.
class VideoRecodecCommon : public CustomThread,
                           protected VideoHandlerCommon,
                           protected AVEncodedDataReceiver {
public:
    VideoRecodecCommon(const JobDesc& desc, std::shared_ptr<EventReporter> reporter,
                       const VideoEncSetting& setting = plainVideoEncSetting());
    ~VideoRecodecCommon() override { releaseHandleThread(); }

protected:
    // The steps of a run, for subclasses that do more. Each is false when the job has failed, which
    // is reported, or was stopped.
    virtual bool transcode();
    virtual bool transcodeFrames();
    virtual bool encode(AVFrame* frame, int64_t pts);
    virtual bool prepareMuxer(const AVStreamParameters& film) { return muxer_->prepare(film); }

    std::string getVideoScaleFilterString(const AVFrame* frame) override;
    void onEncodedDataRecvCB(AVPacket* packet) override;

    JobReporter reporter_;
    std::unique_ptr<AVStreamMuxer> muxer_;  // of one run

private:
    void threadLoopInternal() override;
    bool openOutput(const AVFrame& frame);
    bool onEncoderCallerExit() override { return isQuit(); }

    const JobDesc desc_;
    const VideoEncSetting setting_;
    std::unique_ptr<AVStreamEncoder> encoder_;  // of one run
};

// Writes the transparency of a film as a grey one; of a film without any, its brightness.
class VideoAlphaRecodec : public VideoRecodecCommon {
public:
    VideoAlphaRecodec(const JobDesc& desc, std::shared_ptr<EventReporter> reporter);
    ~VideoAlphaRecodec() override { releaseHandleThread(); }

    // Whether the film is too slow to jump about in.
    static bool needRecodecAlpha(const std::string& path);

private:
    AVSampleAttributes getReaderFormat() override;
    std::string getVideoScaleFilterString(const AVFrame* frame) override;
};

}  // namespace duzevuzuve
