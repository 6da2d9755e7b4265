#pragma once

#include <cstdint>
#include <string>

#include "kestrom/core/AVStreamParameters.h"
#include "kestrom/core/FFmpeg.h"

struct AVFilterContext;

// The format of decoded sound or pictures: compares frames with it, and words it for filters.
class AVSampleAttributes {
public:
    AVSampleAttributes() = default;
    AVSampleAttributes(AVSampleFormat format, int sampleRate, int channels);
    AVSampleAttributes(AVPixelFormat format, int width, int height, AVRational frameRate = {30, 1});

    // Sets one kind of format; reset also clears what belongs to the other kind.
    void changeAudioAttr(int format, int sampleRate, int channels, int64_t layout, bool reset);
    void changeVideoAttr(int format, int width, int height, bool reset);

    // Each returns whether anything changed.
    bool updateAudioFormat(AVSampleFormat format, int sampleRate, int channels);
    bool updateVideoFormat(AVPixelFormat format, int width, int height);
    bool update(const AVSampleAttributes& other);
    bool update(const AVStreamParameters& stream);
    void updateFromAVFrame(const AVFrame* frame);
    void updateFromFilterSink(const AVFilterContext* sink);

    bool equalAudio(int format, int sampleRate, int channels) const;
    bool equalVideo(int format, int width, int height) const;
    bool equal(const AVSampleAttributes& other) const;
    bool equal(const AVFrame* frame) const;

    // A filter that converts to this format, and the arguments of a buffer source that feeds it.
    // Each asks for a record of its own kind.
    std::string getAudioFormatString() const;
    std::string getVideoFormatString() const;
    std::string getAudioBufferArgs() const;
    std::string getVideoBufferArgs() const;
    std::string toString() const;

    AVMediaType type = AVMEDIA_TYPE_UNKNOWN;
    int format = -1;  // an AVSampleFormat or an AVPixelFormat
    int sampleRate = 0;
    int channels = 0;
    uint64_t channelLayout = 0;  // 0 = unknown
    int frameBytes = 0;          // of one sample in all channels
    int width = 0;
    int height = 0;
    AVRational sampleAspectRatio{1, 1};
    AVRational frameRate{30, 1};

private:
    void completeAudio();
};
