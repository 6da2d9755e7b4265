#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <set>
#include <vector>

#include "kestrom/core/AVPtr.h"
#include "kestrom/media/decode/AVStreamDecoder.h"
#include "kestrom/media/demux/AVDemuxer.h"
#include "kestrom/media/encode/AVStreamEncoder.h"
#include "kestrom/media/encode/AVStreamMuxer.h"

namespace duzevuzuve {

// Writes a stretch of an H.264 or HEVC film. It works from key frame to key frame: such a group of
// pictures is copied when all of it lies inside the range. Groups that reach over an end of the
// range are encoded anew, under the film's own description: the new encoder's parameter sets lie
// among the pictures, and the film's are repeated before the next copied group.
//
//     range               |-----------------------|
//     groups     [      ][    ][        ][        ][     ]
//     output              [new][ copied ][ copied ]
class GopCutter : private AVEncodedDataReceiver, private AVDecodedDataReceiver {
public:
    // Whether there is an encoder for pictures like this film's.
    static bool suits(const AVCodecParameters& film);

    // The demuxer and the muxer are prepared. Both ends belong to the range; in microseconds.
    GopCutter(AVDemuxer& demuxer, AVStreamMuxer& muxer, int64_t start, int64_t end);

    int run();  // 0 or a negative error

private:
    // A key frame and what follows it in the file, in the order of decoding.
    struct Gop {
        // Pictures that are shown before the key frame may need the group before it.
        bool isLeading(const AVPacket& packet) const { return packet.pts < packets[0]->pts; }
        bool hasLeading() const { return min < packets[0]->pts; }

        std::vector<AVPacketPtr> packets;
        int64_t min = INT64_MAX;  // of the times of showing
        int64_t max = INT64_MIN;
    };

    bool readGop(Gop& gop);
    bool beginsWhole(const Gop& gop) const;
    bool needsEarlier(const Gop& gop) const { return gop.hasLeading() || !beginsWhole(gop); }
    void remember(Gop gop);
    void place(const Gop& gop);
    void begin(int64_t next, bool liesInNext = false);
    void copy(const Gop& gop, bool withLeading);
    void encode(const Gop& gop);
    void encodeLeading(const Gop& gop);
    bool startStretch(const Gop& gop);
    void finishStretch();

    void onDecodedDataRecvCB(AVFrame* frame) override;
    void onEncodedDataRecvCB(AVPacket* packet) override;
    void write(const AVPacket& packet, const std::vector<uint8_t>& data);
    int64_t findEnd();
    void writeLast();
    void check(int status);

    AVDemuxer& demuxer_;
    AVStreamMuxer& muxer_;
    const int64_t start_;
    const int64_t end_;
    const AVStreamParameters stream_;
    const int lengthSize_;
    int status_ = 0;
    bool done_ = false;
    bool goesOn_ = false;  // the film, behind the range

    AVPacketPtr next_;                 // the key frame that ended the last group
    AVPacketPtr last_;                 // of the output; waits to know how long it stands
    std::deque<Gop> earlier_;          // groups that the next one may refer to
    bool begun_ = false;               // the range
    int64_t lastBefore_ = INT64_MIN;   // when the last picture before the range is shown
    std::optional<int64_t> standing_;  // the same, if it still stands when the range begins
    bool lastCopied_ = false;          // the output ends with a copied group

    // Of the stretch that is being encoded.
    std::unique_ptr<AVStreamDecoder> decoder_;
    std::unique_ptr<AVStreamEncoder> encoder_;
    std::set<int64_t> wanted_;  // times of the pictures to encode
    std::deque<int64_t> decodeTimes_;
    int64_t lastDecodeTime_ = INT64_MIN;
    bool foreignSets_ = false;  // the decoder of the output has the new encoder's parameter sets
};

}  // namespace duzevuzuve
