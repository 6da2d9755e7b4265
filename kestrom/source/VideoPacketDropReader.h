#pragma once

#include <cstdint>
#include <deque>

#include "kestrom/media/clip/AVPacketReader.h"

namespace duzevuzuve {

// Spares the decoder pictures that would come too close together to be shown: it holds back a run
// of packets until it knows whether a key frame follows in time, which makes them needless, or a
// later picture that refers to them.
class VideoPacketDropReader {
public:
    explicit VideoPacketDropReader(AVPacketReader& reader) : reader_(reader) {}

    // The rate is that of the output, 0 for any.
    bool readPacket(AVPacketWithMetadata& packet, AVPacketPtsInfo& info, int rate);

private:
    bool isOutdated(const AVPacketPtsInfo& info) const;
    bool nextPacket(AVPacketWithMetadata& packet, AVPacketPtsInfo& info);
    bool takeHeld(AVPacketWithMetadata& packet);
    void discardHeld();

    AVPacketReader& reader_;
    std::deque<AVPacketWithMetadata> held_;
    std::deque<AVPacketWithMetadata> lookAhead_;  // read before the held ones were given out
    bool releasing_ = false;
    int64_t lastTime_ = AV_NOPTS_VALUE;  // clip time of the newest packet that counts as shown
    int seekGeneration_ = -1;
    int settingGeneration_ = -1;
};

}  // namespace duzevuzuve
