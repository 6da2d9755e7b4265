#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "kestrom/core/AVTimeRange.h"
#include "kestrom/core/EncSetting.h"
#include "kestrom/media/demux/MediaInfo.h"

namespace duzevuzuve {

// A part of a media file that a job reads. The file is probed when something first asks for it.
struct JobInput {
    JobInput() = default;
    explicit JobInput(std::string path) : path(std::move(path)) {}

    void checkInput(AVDemuxer* demuxer = nullptr);  // probes through the demuxer when it is given
    void checkHeader();    // without decoding: enough for copying the streams
    int64_t getRealEnd();  // the trim's end or the file's, us
    bool needTrim();
    // The key frame that a seek to t reaches; t itself when the file has no video.
    int64_t findNearestKeyFrame(int64_t t) const;
    // Whoever reads from there can decode the picture at t; t itself when the file has no video.
    int64_t findDecodingStart(int64_t t) const;
    // For which time a movie's reader must be asked, to come to where the picture at t can be
    // decoded from. It would take a key frame that only begins to renew the picture, or one that is
    // stored before pictures shown earlier.
    int64_t findMovieSeek(int64_t t) const;
    // Whether the last key frame before the trim is a whole picture, and doesn't only begin to
    // renew it: a copy begins there.
    bool canBeginWithCopy() const;
    // Whether its pictures can be copied behind others: not where it was cut out of a longer film
    // and refers to pictures of that, or only hides them.
    bool canFollowOthers();
    // Whether the file breaks off within the trim, though its header promises more. Ask when the
    // demuxer has come to the end of a stream.
    bool isCutOff(AVDemuxer& demuxer) const;
    // The error for a job that wants a stream for which there is no decoder; else empty. Ask when
    // the file was probed.
    std::string findMissingDecoder(DemuxMode wanted = kDemuxBoth) const;

    // What people are told where a job finds nothing in it. Ask when the file was probed.
    std::string whyEmpty() const;

    std::string path;
    AVTimeRange trim{0, INT64_MAX};
    MediaInfo info;
    bool probed = false;
};

// What an offline job reads and writes.
struct JobDesc {
    // Probes every input and returns the sum of their trimmed durations.
    int64_t checkInputs();
    AVTimeRange getInputRange(int index);
    // A description of one long input as two that meet at a key frame near its middle.
    std::vector<JobDesc> splitJobDesc();

    std::vector<JobInput> inputs;
    std::string tmpDir;
    std::string outFile;
};

// Where the last packet of a file's sound or pictures ends, us. One may outlast the other.
int64_t findMediaDuration(const std::string& path, bool audio);

struct AudioCvtDesc : JobDesc {
    AudioEncSetting asetting;
};

struct CompressDesc : JobDesc {
    AudioEncSetting asetting;
    VideoEncSetting vsetting;
};

struct VideoReloopDesc : JobDesc {
    JobInput video;  // looped under the sound of the first input
};

struct VideoInterpDesc : JobDesc {
    std::string modelDir;
    std::string modelName;
    int32_t interpFps = 120;
};

}  // namespace duzevuzuve
