#pragma once

#include <algorithm>
#include <cstdint>
#include <string>

#include "kestrom/core/AVSampleAttributes.h"
#include "kestrom/core/AVTimeRange.h"
#include "kestrom/core/Extent2D.h"
#include "kestrom/core/VideoOrientation.h"
#include "kestrom/media/demux/SourceType.h"
#include "kestrom/media/speed/VoiceParameters.h"

namespace duzevuzuve {

// The picture of a media file as it is stored.
struct SourceVideoRawAttribute {
    KGL::Extent2D size;  // 0 x 0 when not known
    double ratio = 1.0;  // width / height as displayed
    VideoOrientation orientation = kOrientation0;
    bool mirrorX = false;  // flips that follow the turn
    bool mirrorY = false;
};

// What is known of a clip's media before it plays.
struct SourceRawAttribute {
    std::string path;
    SourceType type = kSourceNone;
    bool hasAudio = false;
    bool hasVideo = false;
    int64_t duration = 0;  // us; 0 for still images
    std::string error;     // why the file can't be played; empty when it can
    SourceVideoRawAttribute video;
};

// How a clip plays its media. Handed down as a whole, from the clip to the reader of its file.
struct SourceSettingAttribute {
    AVTimeRange trimRange;  // in the media's own time
    VoiceChangerParameter tone;
    std::string variableSpeed;  // a speed curve as text; empty = constant speed
    bool loop = false;
    bool changePitch = false;  // a change of speed changes the pitch, too

    // An out point of 0 or less is open.
    void setTrimPoint(int64_t in, int64_t out) {
        trimRange.setRange(std::max<int64_t>(in, 0), out > 0 ? out : kUnboundedEnd);
    }
    // What is left of the trim in media of that length.
    AVTimeRange getTrimRange(int64_t duration) const {
        return {std::min(trimRange.getStartUs(), duration),
                std::min(trimRange.getEndUs(), duration)};
    }
    bool operator==(const SourceSettingAttribute&) const = default;
};

// Lengths in microseconds; 0 or less means no fade.
struct AudioFadeAttribute {
    int64_t fadeIn = 0;
    int64_t fadeOut = 0;
};

struct SourceAudioRenderAttribute {
    float volume = 1.0F;
    AudioFadeAttribute fade;
    AVSampleAttributes format;
};

}  // namespace duzevuzuve
