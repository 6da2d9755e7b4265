/*
 * Keeps the format of sound or pictures in one record, fills it from codec parameters, frames or a
 * filter sink, and words it as FFmpeg filter arguments. Apart from copying a whole record, filling
 * goes through changeAudioAttr or changeVideoAttr. Their reset restores all defaults, so pixel
 * shape and frame rate have to be set after them. Comparing looks only at format, rate and
 * channels, or at format and size; only update with another record takes in the remaining fields.
 */
#include "kestrom/core/AVSampleAttributes.h"

#include <algorithm>
#include <cinttypes>
#include <tuple>

#include "kestrom/core/Assert.h"
#include "kestrom/core/StringUtils.h"

extern "C" {
#include <libavfilter/buffersink.h>
}

namespace {

// A frame doesn't name its media type, so a size in both directions is what marks a picture.
bool isVideoFrame(const AVFrame* frame) {
    return frame->width > 0 && frame->height > 0;
}

// Where a frame gives only a layout, the channels are counted from its bits: 0x3 gives 2. With
// neither, the result is 0.
int frameChannels(const AVFrame* frame) {
    return frame->channels ? frame->channels
                           : av_get_channel_layout_nb_channels(frame->channel_layout);
}

// The ratios go in as two numbers each because AVRational is a plain C struct without a
// comparison. So 1/1 and 2/2 count as different.
auto allFields(const AVSampleAttributes& a) {
    return std::make_tuple(a.type, a.format, a.sampleRate, a.channels, a.channelLayout,
                           a.frameBytes, a.width, a.height, a.sampleAspectRatio.num,
                           a.sampleAspectRatio.den, a.frameRate.num, a.frameRate.den);
}

}  // namespace

AVSampleAttributes::AVSampleAttributes(AVSampleFormat format, int sampleRate, int channels) {
    // Layout 0 makes completeAudio take FFmpeg's default for the count, such as stereo for 2
    // channels.
    changeAudioAttr(format, sampleRate, channels, 0, true);
}

AVSampleAttributes::AVSampleAttributes(AVPixelFormat format, int width, int height,
                                       AVRational frameRate) {
    changeVideoAttr(format, width, height, true);
    this->frameRate = frameRate;
}

void AVSampleAttributes::changeAudioAttr(int format, int sampleRate, int channels, int64_t layout,
                                         bool reset) {
    // This has to come before the other assignments, or it would wipe them.
    if (reset) *this = {};
    type = AVMEDIA_TYPE_AUDIO;
    this->format = format;
    this->sampleRate = sampleRate;
    this->channels = channels;
    channelLayout = layout;
    completeAudio();
}

void AVSampleAttributes::changeVideoAttr(int format, int width, int height, bool reset) {
    if (reset) *this = {};
    type = AVMEDIA_TYPE_VIDEO;
    this->format = format;
    this->width = width;
    this->height = height;
}

// Count and layout fill each other in. The count goes first, since the default layout is looked up
// by it. For 16-bit stereo, frameBytes is 2 * 2 = 4; a planar format gives the same sum, although
// its channels lie in separate planes.
void AVSampleAttributes::completeAudio() {
    if (!channels) channels = av_get_channel_layout_nb_channels(channelLayout);
    if (!channelLayout) channelLayout = av_get_default_channel_layout(channels);
    frameBytes = channels * av_get_bytes_per_sample(static_cast<AVSampleFormat>(format));
}

bool AVSampleAttributes::updateAudioFormat(AVSampleFormat format, int sampleRate, int channels) {
    // The layout isn't compared: the same three values keep the present one, while a change puts
    // the default in its place.
    if (equalAudio(format, sampleRate, channels)) return false;
    changeAudioAttr(format, sampleRate, channels, 0, true);
    return true;
}

bool AVSampleAttributes::updateVideoFormat(AVPixelFormat format, int width, int height) {
    // A change of size or format also sets frame rate and pixel shape back to their defaults.
    if (equalVideo(format, width, height)) return false;
    changeVideoAttr(format, width, height, true);
    return true;
}

bool AVSampleAttributes::update(const AVSampleAttributes& other) {
    if (allFields(*this) == allFields(other)) return false;
    *this = other;
    return true;
}

bool AVSampleAttributes::update(const AVStreamParameters& stream) {
    const AVCodecParameters* codec = stream.codecpar;
    if (codec->codec_type == AVMEDIA_TYPE_AUDIO) {
        changeAudioAttr(codec->format, codec->sample_rate, codec->channels, codec->channel_layout,
                        true);
    } else if (codec->codec_type == AVMEDIA_TYPE_VIDEO) {
        changeVideoAttr(codec->format, stream.displayWidth, stream.displayHeight, true);
        sampleAspectRatio = codec->sample_aspect_ratio;
    }
    return true;
}

// A frame with neither a size nor a sample rate and channels leaves the record as it was.
void AVSampleAttributes::updateFromAVFrame(const AVFrame* frame) {
    if (isVideoFrame(frame)) {
        changeVideoAttr(frame->format, frame->width, frame->height, true);
        sampleAspectRatio = frame->sample_aspect_ratio;
    } else if (frame->sample_rate > 0 && frameChannels(frame) > 0) {
        // frame->channels can still be 0 here, when only the layout told the count; completeAudio
        // then works it out again.
        changeAudioAttr(frame->format, frame->sample_rate, frame->channels, frame->channel_layout,
                        true);
    }
}

// The graph of the sink must be configured by now, since its formats are settled only then.
void AVSampleAttributes::updateFromFilterSink(const AVFilterContext* sink) {
    if (!sink) return;
    const AVMediaType sinkType = av_buffersink_get_type(sink);
    if (sinkType == AVMEDIA_TYPE_VIDEO) {
        changeVideoAttr(av_buffersink_get_format(sink), av_buffersink_get_w(sink),
                        av_buffersink_get_h(sink), true);
        sampleAspectRatio = av_buffersink_get_sample_aspect_ratio(sink);
        frameRate = av_buffersink_get_frame_rate(sink);
    } else if (sinkType == AVMEDIA_TYPE_AUDIO) {
        changeAudioAttr(av_buffersink_get_format(sink), av_buffersink_get_sample_rate(sink),
                        av_buffersink_get_channels(sink), av_buffersink_get_channel_layout(sink),
                        true);
    }
}

bool AVSampleAttributes::equalAudio(int format, int sampleRate, int channels) const {
    return type == AVMEDIA_TYPE_AUDIO && this->format == format && this->sampleRate == sampleRate &&
           this->channels == channels;
}

bool AVSampleAttributes::equalVideo(int format, int width, int height) const {
    return type == AVMEDIA_TYPE_VIDEO && this->format == format && this->width == width &&
           this->height == height;
}

// The other record's type decides what is compared. Two records of unknown type are not equal.
bool AVSampleAttributes::equal(const AVSampleAttributes& other) const {
    if (other.type == AVMEDIA_TYPE_AUDIO)
        return equalAudio(other.format, other.sampleRate, other.channels);
    return other.type == AVMEDIA_TYPE_VIDEO && equalVideo(other.format, other.width, other.height);
}

bool AVSampleAttributes::equal(const AVFrame* frame) const {
    if (isVideoFrame(frame)) return equalVideo(frame->format, frame->width, frame->height);
    const int frameChannelCount = frameChannels(frame);
    return frame->sample_rate > 0 && frameChannelCount > 0 &&
           equalAudio(frame->format, frame->sample_rate, frameChannelCount);
}

// For example "aformat=sample_rates=44100:sample_fmts=s16:channel_layouts=stereo".
std::string AVSampleAttributes::getAudioFormatString() const {
    KESTROM_ASSERT(type == AVMEDIA_TYPE_AUDIO);
    char layout[64];
    av_get_channel_layout_string(layout, sizeof(layout), channels, channelLayout);
    return vformat2string("aformat=sample_rates=%d:sample_fmts=%s:channel_layouts=%s", sampleRate,
                          stringPtr(av_get_sample_fmt_name(AVSampleFormat(format))), layout);
}

std::string AVSampleAttributes::getVideoFormatString() const {
    KESTROM_ASSERT(type == AVMEDIA_TYPE_VIDEO);
    return vformat2string("format=pix_fmts=%s",
                          stringPtr(av_get_pix_fmt_name(AVPixelFormat(format))));
}

std::string AVSampleAttributes::getAudioBufferArgs() const {
    KESTROM_ASSERT(type == AVMEDIA_TYPE_AUDIO);
    // Timestamps of the frames fed to this source count in microseconds, whatever the sample rate
    // is.
    const std::string args =
        vformat2string("time_base=%d/%d:sample_rate=%d:sample_fmt=%s", 1, 1000000, sampleRate,
                       stringPtr(av_get_sample_fmt_name(AVSampleFormat(format))));
    // With an unknown layout the source is told the bare channel count instead, as a layout of 0x0
    // would name no channels.
    return args + (channelLayout ? vformat2string(":channel_layout=0x%" PRIx64, channelLayout)
                                 : vformat2string(":channels=%d", channels));
}

std::string AVSampleAttributes::getVideoBufferArgs() const {
    KESTROM_ASSERT(type == AVMEDIA_TYPE_VIDEO);
    // A ratio with denominator 0 turns into 0/1, which means unknown to FFmpeg: 4/0 gives 0/1,
    // while 4/3 stays as it is.
    const int num = sampleAspectRatio.den ? sampleAspectRatio.num : 0;
    return vformat2string("video_size=%dx%d:pix_fmt=%d:time_base=%d/%d:pixel_aspect=%d/%d", width,
                          height, format, 1, 1000000, num, std::max(sampleAspectRatio.den, 1));
}

// Leaves out type, layout and ratios. A 1280x720 picture of format 0, set with a reset, gives
// "f0_w1280_h720_s0_c0" and a line break.
std::string AVSampleAttributes::toString() const {
    return vformat2string("f%d_w%d_h%d_s%d_c%d\n", format, width, height, sampleRate, channels);
}
