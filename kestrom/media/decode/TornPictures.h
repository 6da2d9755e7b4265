#pragma once

#include <cstdint>

#include "kestrom/media/demux/PictureRefresh.h"

namespace duzevuzuve {

// Where reading begins inside an H.264 film, its first pictures may refer to what the decoder never
// saw. The decoder marks them, except those that it still has at the end.
class TornPictures {
public:
    explicit TornPictures(const AVCodecParameters& stream)
        : refresh_(stream, PictureRefresh::Want::kWhole) {}

    // Null, or one without data, is the end.
    void onSent(const AVPacket* packet) {
        ended_ = !packet || packet->size == 0;
        if (!ended_ && wholeFrom_ == kNever && refresh_.completes(*packet))
            wholeFrom_ = packet->pts;
    }
    bool contains(const AVFrame& frame) const {
        if (!ended_) return frame.flags & AV_FRAME_FLAG_CORRUPT;
        return frame.pts != AV_NOPTS_VALUE && frame.pts < wholeFrom_;
    }

private:
    static constexpr int64_t kNever = INT64_MAX;

    PictureRefresh refresh_;
    int64_t wholeFrom_ = kNever;
    bool ended_ = false;
};

}  // namespace duzevuzuve
