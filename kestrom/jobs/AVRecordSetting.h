#pragma once

#include <string>

#include "kestrom/core/AVSampleAttributes.h"
#include "kestrom/core/EncSetting.h"

// One recording: where it goes, what it takes in and how that is encoded.
struct AVRecordSetting {
    std::string file;
    std::string meta;  // written beside the movie, to recover it after a crash
    bool hasAudioMic = true;
    bool hasAudioApp = true;
    bool hasVideo = true;
    AudioEncSetting asetting;
    float micVolume = 1;
    float appVolume = 1;
    VideoEncSetting vsetting;

    // Fills in what was left open.
    void normalize();

    bool hasAudio() const { return hasAudioMic || hasAudioApp; }
    AVSampleAttributes getAudioAttributes() const;  // of what is encoded
};
