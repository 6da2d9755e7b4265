#include "kestrom/jobs/trim/Mp3Cutter.h"

#include <algorithm>
#include <cstring>
#include <deque>
#include <vector>

extern "C" {
#include <libavutil/intreadwrite.h>
}

#include "kestrom/core/AVPtr.h"
#include "kestrom/media/demux/AVDemuxer.h"
#include "kestrom/media/encode/AVStreamMuxer.h"

namespace duzevuzuve {
namespace {

using Bytes = std::vector<uint8_t>;

// A packet has a header, what its sound is made of, and sound. An encoder that needs more room for
// its sound begins it in the room that was left in the packets before.
class Mp3Packet {
public:
    explicit Mp3Packet(const AVPacket& packet) : data_(packet.data), size_(packet.size) {}

    bool valid() const {
        constexpr int kLayer3 = 1;
        return size_ > kHeader && data_[0] == 0xFF && data_[1] >> 5 == 7 &&
               (data_[1] >> 1 & 3) == kLayer3 && rate() > 0 && size_ >= soundAt();
    }
    bool isSlow() const { return !(data_[1] & 8); }  // up to 24000 samples a second
    int samples() const { return isSlow() ? 576 : 1152; }
    const uint8_t* sound() const { return data_ + soundAt(); }
    const uint8_t* end() const { return data_ + size_; }
    // How many bytes of its sound lie in the packets before.
    size_t lent() const {
        const uint8_t* description = data_ + soundAt() - descriptionSize();
        return isSlow() ? description[0] : description[0] << 1 | description[1] >> 7;
    }

    // A silent packet of the same kind that has those bytes at its end; empty where none can.
    Bytes makeSilence(const Bytes& lent) const;

private:
    static constexpr int kHeader = 4;

    int rate() const {
        constexpr int kRates[] = {44100, 48000, 32000, 0};
        const int version = data_[1] >> 3 & 3;  // 3, and two that are slower
        return kRates[data_[2] >> 2 & 3] / (version == 3 ? 1 : version == 2 ? 2 : 4);
    }
    int descriptionSize() const {
        const bool mono = data_[3] >> 6 == 3;
        return isSlow() ? (mono ? 9 : 17) : (mono ? 17 : 32);
    }
    int soundAt() const {
        const int checksum = data_[1] & 1 ? 0 : 2;
        return kHeader + checksum + descriptionSize();
    }

    const uint8_t* data_;
    int size_;
};

Bytes Mp3Packet::makeSilence(const Bytes& lent) const {
    constexpr int kFast[] = {32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320};
    constexpr int kSlow[] = {8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160};
    for (int i = 0; i < int(std::size(kFast)); ++i) {
        const int bitRate = 1000 * (isSlow() ? kSlow : kFast)[i];
        Bytes packet(size_t(samples() / 8 * bitRate / rate()));
        if (packet.size() < kHeader + descriptionSize() + lent.size()) continue;
        std::copy_n(data_, kHeader, packet.begin());
        packet[1] |= 1;                                         // no checksum
        packet[2] = uint8_t((i + 1) << 4 | (packet[2] & 0xD));  // of just that size
        std::ranges::copy(lent, packet.end() - int64_t(lent.size()));
        return packet;
    }
    return {};
}

class Mp3Cutter {
public:
    Mp3Cutter(AVDemuxer& demuxer, const AVTimeRange& range, AVStreamMuxer& muxer, Mp3Cut cut)
        : demuxer_(demuxer), range_(range), muxer_(muxer), cut_(cut) {}

    bool run() {
        for (AVPacketPtr packet = newAVPacket(); demuxer_.read(packet.get(), true);
             packet = newAVPacket()) {
            const Mp3Packet sound(*packet);
            if (!sound.valid() || packet->flags & AV_PKT_FLAG_CORRUPT) return false;
            // In joined sound, silence takes the place of the first packet. All others are whole:
            // each end is at the packet that is nearest.
            const bool alone = cut_ == Mp3Cut::kAlone;
            const int64_t length = packet->duration, nearest = alone ? 0 : length / 2;
            if (packet->pts + nearest >= range_.getEndUs()) break;
            const bool reached = packet->pts + (alone ? length : -nearest) > range_.getStartUs();

            const Bytes before = room_;
            room_.insert(room_.end(), sound.sound(), sound.end());
            constexpr size_t kMostLent = 511;
            if (room_.size() > kMostLent) room_.erase(room_.begin(), room_.end() - kMostLent);
            if (muxer_.prepared()) {
                if (!write(*packet)) return false;
                continue;
            }
            // The sound of one goes over into the next.
            const size_t needed = cut_ == Mp3Cut::kJoined ? 0 : sound.isSlow() ? 2 : 1;
            kept_.push_back({std::move(packet), before});
            if (kept_.size() > needed + 1) kept_.pop_front();
            if (reached && !begin()) return false;
        }
        return muxer_.prepared();
    }

private:
    struct Kept {
        AVPacketPtr packet;
        Bytes before;  // the sound's room in the packets before it
    };

    bool begin() {
        const AVStreamParameters stream = demuxer_.getAVStreamParameters(true);
        sampleRate_ = stream.codecpar->sample_rate;
        const Kept& first = kept_.front();
        const Mp3Packet sound(*first.packet);
        const size_t lent = std::min(first.before.size(), sound.lent());
        const Bytes silence =
            sound.makeSilence({first.before.end() - int64_t(lent), first.before.end()});
        const AVPacketPtr packet = newAVPacket();
        if (silence.empty() || av_new_packet(packet.get(), int(silence.size())) < 0) return false;
        std::ranges::copy(silence, packet->data);
        packet->duration = first.packet->duration;
        packet->pts = packet->dts = first.packet->pts - packet->duration;
        if (cut_ == Mp3Cut::kAlone) setUnheard(*packet, range_.getStartUs() - packet->pts, 0);

        return muxer_.prepare(stream) && muxer_.start() && write(*packet) &&
               std::ranges::all_of(kept_, [this](const Kept& each) { return write(*each.packet); });
    }

    bool write(AVPacket& packet) {
        const int64_t surplus = packet.pts + packet.duration - range_.getEndUs();
        if (cut_ == Mp3Cut::kAlone && surplus > 0) setUnheard(packet, 0, surplus);
        return muxer_.write(&packet, 0) >= 0;
    }

    // How much isn't played from the packet's beginning on, and how much before its end, us.
    void setUnheard(AVPacket& packet, int64_t begin, int64_t end) const {
        constexpr int kSize = 10, kEndAt = 4;
        uint8_t* data = av_packet_new_side_data(&packet, AV_PKT_DATA_SKIP_SAMPLES, kSize);
        if (!data) return;
        memset(data, 0, kSize);
        AV_WL32(data, uint32_t(av_rescale(begin, sampleRate_, AV_TIME_BASE)));
        AV_WL32(data + kEndAt, uint32_t(av_rescale(end, sampleRate_, AV_TIME_BASE)));
    }

    AVDemuxer& demuxer_;
    const AVTimeRange range_;
    AVStreamMuxer& muxer_;
    const Mp3Cut cut_;
    int sampleRate_ = 0;
    Bytes room_;             // the last bytes of sound that were read
    std::deque<Kept> kept_;  // the last packets before the start
};

}  // namespace

bool cutMp3(const std::string& source, const AVTimeRange& range, const std::string& target,
            Mp3Cut cut) {
    const auto demuxer = AVDemuxer::createDemuxer(source);
    if (!demuxer || demuxer->prepare(kDemuxAudio) < 0 || !demuxer->hasStream(true)) return false;
    AVStreamMuxer muxer(target, "mp3");
    const bool done = Mp3Cutter(*demuxer, range, muxer, cut).run();
    return muxer.close() >= 0 && done;
}

}  // namespace duzevuzuve
