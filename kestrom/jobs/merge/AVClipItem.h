#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "kestrom/core/AVTimeRange.h"
#include "kestrom/jobs/FFmpegCommandLineRunner.h"

struct MediaInfo;

namespace duzevuzuve {

// A piece of a file and its place in the result of a merge. A job changes its clips while it
// prepares them, so they serve one run.
class KESTROM_API AVClipItem {
public:
    std::string path;
    AVTimeRange trimRange{0, INT64_MAX};
    AVTimeRange timelineRange{0, INT64_MAX};
    int64_t fadeInDur = 0;  // us
    int64_t fadeOutDur = 0;
    float speed = 1;
    std::string varSpeedCurve;  // "ver=1;unit=ms;..."; in place of the speed, unless it is unusable
    float volume = 1;
    int loopMode = 0;  // 1: sound that is too short for its place is repeated
    int fps = 0;       // of the picture's encoding, and of a film that doesn't tell its own

    // Whether there is anything worth playing: sound or pictures of at least 46 ms. The file is
    // probed once, so set the members first.
    bool valid(bool audio);

    // The rest is for the jobs.

    const MediaInfo& getInfo();
    int64_t playedSound();  // how much of the file's sound is heard, us

    // Whether the file can be read. This and the next two return false when the job is to end.
    bool verify(FFmpegCommandLineRunner& runner);
    // Loops the sound into a file of the job's own, when that is asked for: first the lengths of
    // all command lines are planned, then they run.
    bool verifyAudioClip(FFmpegCommandLineRunner& runner, int64_t outputDur);
    bool prepareAudioClip(FFmpegCommandLineRunner& runner, const std::string& tmpDir, int index);

    // What of the file fills the clip's place, or less.
    void addInput(CmdTable& table);
    // The same for sound that is decoded; returns its filters.
    std::string addAudioInput(CmdTable& table);
    std::string getAudioFilterString();  // "anull" when the sound stays as it is
    std::string getVideoFilterString();  // empty when the pictures need none

private:
    // Of the sound or the pictures: one may outlast the other.
    int64_t mediaDur(bool audio);
    int64_t trimDur(bool audio);
    bool mustLoop();
    bool trimAudio(FFmpegCommandLineRunner& runner, const std::string& tmpDir, int index);
    int64_t sourceDur() const;  // the time of the file that fills the clip's place
    AVTimeRange playedRange() const;
    bool isRawFilm();
    void replaceFile(const std::string& newPath);
    std::string curveOption() const;

    std::shared_ptr<MediaInfo> info_;  // null until it is probed; copies of the clip share it
    int64_t mediaDur_[2] = {};  // of the pictures and the sound, us; negative until it is read
};

}  // namespace duzevuzuve
