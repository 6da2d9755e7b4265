#pragma once

#include "kestrom/core/EncSetting.h"
#include "kestrom/jobs/merge/AVClipItem.h"

namespace duzevuzuve {

enum AudioFmtID : int;
enum VideoFormatID : int;

// One sound and one film, either of which may be missing, that become one file.
struct AVMuxTaskDescriptor {
    std::string outFile;   // its ending says in which format
    int64_t duration = 0;  // us
    std::string metadata;  // "key=value"
    std::string tmpDir;    // for looped audio; empty: the system's
    std::shared_ptr<AVClipItem> audio;
    std::shared_ptr<AVClipItem> video;
    VideoEncSetting videoSetting;  // where the video can't be copied

private:
    friend class AVMuxFFmpegRunner;

    // The job's steps. The first two return false when it is to end.
    bool verifyInputs(FFmpegCommandLineRunner& runner);
    bool prepareInputs(FFmpegCommandLineRunner& runner);
    // Null when the format isn't supported. The inputs are prepared.
    std::shared_ptr<CmdTable> getMuxCmd();

    // What becomes of a clip: a stream of an input, or the end of the filter graph.
    struct Stream {
        std::string label;
        bool filtered = false;
    };
    Stream addAudio(CmdTable& table, std::string& graph, AudioFmtID format);
    Stream addVideo(CmdTable& table, std::string& graph, int input, VideoFormatID format);
    void addAudioEncodeCmd(CmdTable& table, const Stream& stream, AudioFmtID format);
    void addVideoEncodeCmd(CmdTable& table, const Stream& stream, VideoFormatID format);
    MediaInfo playedVideo() const;
    VideoEncSetting getVideoSetting() const;
};

// Is started, stopped and heard of like an AudioMergeFFmpegRunner.
class KESTROM_API AVMuxFFmpegRunner : public FFmpegCommandLineRunner {
public:
    AVMuxFFmpegRunner(std::shared_ptr<EventReporter> reporter,
                      std::shared_ptr<AVMuxTaskDescriptor> desc);
    ~AVMuxFFmpegRunner() override;

private:
    void threadLoopInternal() override;
    bool mux();

    const std::shared_ptr<AVMuxTaskDescriptor> desc_;
};

}  // namespace duzevuzuve
