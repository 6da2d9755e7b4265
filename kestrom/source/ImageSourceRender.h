#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <string>

#include "kestrom/core/CustomTaskThread.h"
#include "kestrom/media/clip/SourceAttributes.h"
#include "kestrom/source/SourceVideoPostProcessor.h"
#include "kestrom/source/SourceVideoRender.h"

namespace duzevuzuve {

// Shows one picture for the whole clip. It is decoded once, near the size it is shown at: on the
// task thread when the clip comes near, or on the render thread if it is drawn before that. By then
// its file may have been saved anew, in another shape.
class ImageSourceRender : public SourceVideoRender,
                          private SourceStreamAutoController::Stream,
                          private AVStreamFilterDataReceiver {
public:
    ImageSourceRender(const SourceRawAttribute& raw, std::weak_ptr<CustomTaskThread> tasks);

private:
    class DecodeTask;

    void updateVideoTarget(const PlayPoint& sourcePoint, SourceVideoRenderTarget& target) override;
    void onUpdateAttributeLocked(AttributeName name) override;
    void seekStream(const PlayPeriod&, const PlayPeriod&, bool) override {}
    void switchStream(bool active, bool onRenderThread) override;

    using ImagePtr = std::shared_ptr<Oriel::UxAVFrameImage>;
    static constexpr int kAnyRequest = -1;
    void decodePicture(int request);
    void readStored();
    ImagePtr decodePictureFor(KGL::Extent2D out, const std::string& version);
    ImagePtr doRealDecoding(int renderWidth);
    void onAVStreamFilterReceived(AVStreamFilter* from, AVFrame* frame) override;

    void setImage(ImagePtr image);
    ImagePtr getImage() const;

    const SourceRawAttribute raw_;
    const std::weak_ptr<CustomTaskThread> tasks_;
    std::atomic<int> request_{0};  // changes when the clip comes near or leaves

    // Under lock_.
    ImagePtr image_;
    SourceVideoRawAttribute stored_;  // of the file that was decoded last
    std::shared_ptr<CustomTask> pendingTask_;

    std::mutex decodeMutex_;  // taken before lock_; guards the rest
    SourceVideoPostProcessor postProcessor_;
    ImagePtr scaled_;           // fresh from the post-processor
    std::string version_;       // the fileVersion() that was read last
    bool undecodable_ = false;  // that one
};

}  // namespace duzevuzuve
