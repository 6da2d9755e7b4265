/*
 * Probes a job's inputs once and works out, in microseconds, which part of each is read and where
 * decoding or copying may begin. checkInput or checkHeader fills info and sets probed, and
 * whichever comes first decides for both. The searches for key frames open a demuxer of their own
 * instead, so they leave info alone. JobDesc builds on this to add up durations and to cut one
 * long input in two.
 */
#include "kestrom/jobs/JobDesc.h"

#include <algorithm>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/Assert.h"
#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/media/demux/CutBeginning.h"
#include "kestrom/media/demux/PictureRefresh.h"

namespace duzevuzuve {

void JobInput::checkInput(AVDemuxer* demuxer) {
    if (probed) return;
    if (demuxer)
        info.updateInfo(demuxer);
    else
        info.updateInfo(path);
    probed = true;
}

// Sets probed as well, so a later checkInput does nothing and info stays at what the header told.
// A file that can't be opened isn't tried again either.
void JobInput::checkHeader() {
    if (probed) return;
    const auto demuxer = AVDemuxer::createDemuxer(path);
    if (demuxer && demuxer->prepare(kDemuxBoth) >= 0) info.updateInfo(demuxer.get(), true);
    probed = true;
}

int64_t JobInput::getRealEnd() {
    checkInput();
    return std::min(trim.getEndUs(), info.duration);
}

bool JobInput::needTrim() {
    checkInput();
    return trim.getStartUs() > 0 || trim.getEndUs() < info.duration;
}

// The packet that a seek to t leads to; null when the file has no video.
static AVPacketPtr readAt(const std::string& path, int64_t t) {
    const auto demuxer = AVDemuxer::createDemuxer(path);
    if (demuxer->prepare(kDemuxVideo) < 0 || !demuxer->hasStream(false)) return nullptr;
    AVPacketPtr packet = newAVPacket();
    return demuxer->seekToUs(t) >= 0 && demuxer->read(packet.get(), false) ? std::move(packet)
                                                                           : nullptr;
}

int64_t JobInput::findNearestKeyFrame(int64_t t) const {
    const AVPacketPtr packet = readAt(path, t);
    return packet ? packet->pts : t;
}

int64_t JobInput::findDecodingStart(int64_t t) const {
    const AVPacketPtr packet = readAt(path, t);
    const int64_t start = packet ? avpacket_get_min_ts(packet.get()) : t;
    return start > t ? 0 : start;
}

// Reads on from where the seek lands until packets are decoded later than t. A single key frame up
// to t, give or take 1 ms, is taken as a whole picture, and the answer is t or just before a later
// key frame that is stored early. With none or two, the answer goes back to the earliest packet
// read.
int64_t JobInput::findMovieSeek(int64_t t) const {
    constexpr int64_t kRoundingUs = 1000;
    const auto demuxer = AVDemuxer::createDemuxer(path);
    if (demuxer->prepare(kDemuxVideo) < 0 || demuxer->seekToUs(t) < 0) return t;
    int64_t first = t, beforeNext = t;
    int keyFrames = 0;  // a whole one is the only one; some films begin without any
    const AVPacketPtr packet = newAVPacket();
    for (bool begun = false; demuxer->read(packet.get(), false) && keyFrames < 2;
         av_packet_unref(packet.get()), begun = true) {
        // Where the pictures begin later, the reader would go there with the sound, too.
        if (packet->pts > t && !begun) return 0;
        if (packet->dts > t) break;
        first = std::min(first, packet->dts);
        if (!(packet->flags & AV_PKT_FLAG_KEY)) continue;
        // Stored by t but shown after it: with t at 5000000, a key frame of dts 4960000 and pts
        // 5040000 gives 4959000.
        if (packet->pts > t + kRoundingUs)
            beforeNext = std::min(beforeNext, packet->dts - kRoundingUs);
        else
            ++keyFrames;
    }
    return keyFrames == 1 ? beforeNext : first;
}

bool JobInput::canBeginWithCopy() const {
    const int64_t start = trim.getStartUs();
    const auto demuxer = AVDemuxer::createDemuxer(path);
    if (start <= 0 || demuxer->prepare(kDemuxVideo) < 0 || demuxer->seekToUs(start) < 0)
        return true;
    const AVStreamParameters stream = demuxer->getAVStreamParameters(false);
    bool whole = true;
    // Each key frame up to start overwrites the verdict, so the last one counts. The loop ends by
    // dts because packets come in decoding order.
    for (const AVPacketPtr packet = newAVPacket();
         demuxer->read(packet.get(), false) && packet->dts <= start; av_packet_unref(packet.get()))
        if (packet->flags & AV_PKT_FLAG_KEY && packet->pts <= start)
            whole =
                PictureRefresh(*stream.codecpar, PictureRefresh::Want::kWhole).completes(*packet);
    return whole;
}

bool JobInput::canFollowOthers() {
    checkInput();
    if (info.hidesBeginning) return false;
    const auto demuxer = AVDemuxer::createDemuxer(path);
    return demuxer->prepare(kDemuxVideo) < 0 || !refersBack(*demuxer);
}

bool JobInput::isCutOff(AVDemuxer& demuxer) const {
    const int64_t at = demuxer.findBreak();
    return at >= 0 && at < trim.getEndUs();
}

std::string JobInput::findMissingDecoder(DemuxMode wanted) const {
    const auto error = [this](int codec) {
        return path + ": this build can't decode " + avcodec_get_name(AVCodecID(codec));
    };
    // Video is looked at first, so where both decoders are missing the error names the video
    // codec.
    if (wanted & kDemuxVideo && mediaInfo_ContainVideo(info) && !info.videoCodecValid)
        return error(info.videoCodecId);
    if (wanted & kDemuxAudio && mediaInfo_ContainAudio(info) && !info.audioCodecValid)
        return error(info.audioCodecId);
    return {};
}

std::string JobInput::whyEmpty() const {
    return info.valid ? "there is nothing to convert in it"
                      : "this is no film and no sound, or it is damaged";
}

int64_t JobDesc::checkInputs() {
    int64_t total = 0;
    for (JobInput& input : inputs)
        total += AVTimeRange(input.trim.getStartUs(), input.getRealEnd()).getDuration();
    return total;
}

AVTimeRange JobDesc::getInputRange(int index) {
    JobInput& input = inputs.at(index);
    return {input.trim.getStartUs(), input.getRealEnd()};
}

// Cuts at the key frame that a seek to the middle reaches: of 0 to 60 s with one at 28 s, the
// parts are 0 to 28 s and 28 s to the trim's end. When the first part would last under 10 s, the
// job stays whole.
std::vector<JobDesc> JobDesc::splitJobDesc() {
    KESTROM_ASSERT(inputs.size() == 1);
    constexpr int64_t kWorthSplitting = 10000000;
    const AVTimeRange range = getInputRange(0);
    const int64_t middle = (range.getStartUs() + range.getEndUs()) / 2;
    const int64_t keyFrame = inputs[0].findNearestKeyFrame(middle);
    if (keyFrame - range.getStartUs() < kWorthSplitting) return {*this};
    std::vector<JobDesc> parts{*this, *this};
    parts[0].inputs[0].trim.setRange(range.getStartUs(), keyFrame);
    parts[1].inputs[0].trim.setRange(keyFrame, inputs[0].trim.getEndUs());
    return parts;
}

int64_t findMediaDuration(const std::string& path, bool audio) {
    const auto demuxer = AVDemuxer::createDemuxer(path);
    if (!demuxer || demuxer->prepare(audio ? kDemuxAudio : kDemuxVideo) < 0) return 0;
    const AVPacketPtr packet = newAVPacket();
    int64_t end = 0;
    // Reads from near the file's end; from farther back as long as there is nothing.
    for (int64_t start = demuxer->duration(), back = AV_TIME_BASE; end == 0 && start > 0;
         back *= 4) {
        // Goes back 1, 4, then 16 s: in a 10 s file whose stream ends early, reading starts at 9,
        // 6 and then 0 s, where the loop stops even if nothing was found.
        start = std::max<int64_t>(demuxer->duration() - back, 0);
        demuxer->seekToUs(start);
        // Packets come in decoding order, so the last one read needn't be the one that ends last.
        for (; demuxer->read(packet.get(), audio); av_packet_unref(packet.get()))
            end = std::max(end, packet->pts + packet->duration);
    }
    return end;
}

}  // namespace duzevuzuve
