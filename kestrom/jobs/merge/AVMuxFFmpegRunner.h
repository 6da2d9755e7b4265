#pragma once

#include "kestrom/jobs/MediaFormats.h"
#include "kestrom/jobs/merge/AVClipItem.h"

namespace duzevuzuve {

// One sound and one film, either of which may be missing, that become one file.
struct AVMuxTaskDescriptor {
    // Both return false when the job is to end.
    bool verifyInputs(FFmpegCommandLineRunner& runner);
    bool prepareInputs(FFmpegCommandLineRunner& runner);
    // Null when the format isn't supported. The inputs are prepared.
    std::shared_ptr<CmdTable> getMuxCmd();

    std::string outFile;
    int64_t duration = 0;  // us
    std::string metadata;  // "key=value"
    std::string tmpDir;
    std::shared_ptr<AVClipItem> audio;
    std::shared_ptr<AVClipItem> video;
    VideoEncSetting videoSetting;

private:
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

class AVMuxFFmpegRunner : public FFmpegCommandLineRunner {
public:
    AVMuxFFmpegRunner(std::shared_ptr<EventReporter> reporter,
                      std::shared_ptr<AVMuxTaskDescriptor> desc)
        : FFmpegCommandLineRunner(std::move(reporter)), desc_(std::move(desc)) {}
    ~AVMuxFFmpegRunner() override { releaseHandleThread(); }

private:
    void threadLoopInternal() override;
    bool mux();

    const std::shared_ptr<AVMuxTaskDescriptor> desc_;
};

}  // namespace duzevuzuve
