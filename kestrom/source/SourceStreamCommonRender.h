#pragma once

#include <atomic>
#include <cstdint>
#include <shared_mutex>

#include "kestrom/core/StreamingStates.h"
#include "kestrom/core/multi_inherit_enable_shared_from_this.h"
#include "kestrom/source/SourceStreamAutoController.h"

namespace duzevuzuve {

// One stream of a source as the timeline sees it. The control thread seeks it and changes its
// attributes while a render thread takes what it delivers.
class SourceStreamCommonRender : public virtual multi_inherit_enable_shared_from_this {
public:
    // The clip's place in its owner's time.
    void setParentRange(const AVLossyTimeRange& range);
    // Notes a new play period. Unless deferred, the stream seeks and starts at once if the clip is
    // near; otherwise at the next render call.
    void seek(const PlayPeriod& period, bool deferred);
    // Seeks anew at the next play point.
    void restart();
    void activeStream(bool active, bool onRenderThread);
    // To be called for every play point, whether or not the clip is drawn: this is what starts,
    // seeks and stops the decoding.
    MediaRenderStatus checkStreamStatusOnRenderThread(const PlayPoint& point, int64_t duration,
                                                      PlayPoint* sourcePoint);
    // The same for a clip that the play point is near, but not in: decodes ahead, unless others
    // need the processor more.
    void prepareOnRenderThread(const PlayPoint& point, const StreamingStates& states);

    // Grows with every change of an attribute, so that decoders needn't lock to notice one.
    int getAttributeGeneration() const { return attributeGeneration_; }

protected:
    enum class AttributeName { kParentRange, kVolume, kAudioFormat, kVideoOutSize };
    virtual void onUpdateAttributeLocked(AttributeName /*name*/) {}

    mutable std::shared_mutex lock_;
    SourceStreamAutoController controller_;
    std::atomic<int> attributeGeneration_{0};
};

}  // namespace duzevuzuve
