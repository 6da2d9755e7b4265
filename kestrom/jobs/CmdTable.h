#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "kestrom/core/VideoOrientation.h"
#include "kestrom/jobs/JobDesc.h"

namespace duzevuzuve {

// One ffmpeg command line, built argument by argument behind the program's name. Options that the
// caller leaves at zero are not written.
class CmdTable {
public:
    struct Input : JobInput {
        using JobInput::JobInput;
        DemuxMode streams = kDemuxBoth;  // that the output may take of it
    };

    void addSingleOption(const std::string& argument) { arguments_.push_back(argument); }
    void addPairOption(const std::string& name, const std::string& value);

    // The input and its trim. A container that seeks by guessing is read from its beginning, unless
    // the guess is trusted. Where nothing is copied, reading may begin earlier than the trim.
    void addInputOption(JobInput& input, bool trimAfterInput, bool trustSeek, bool copies = true);
    void addInputOption(const std::string& path, const AVTimeRange& trim, const MediaInfo& info,
                        bool trimAfterInput, bool trustSeek, bool copies = true);
    // Notes that the output maps only one stream of the input that was added last.
    void takeOnly(DemuxMode stream) { inputs_.back().streams = stream; }

    // Files that are read as one. Their paths have no line breaks.
    void addConcatOption(const std::vector<std::string>& paths,
                         const std::vector<int64_t>& lengths = {});

    void addVideoFormatOption(int width, int height, int fps, AVPixelFormat format);
    void addAudioFormatOption(int sampleRate, int channels);
    void addCodecBitrateOption(int64_t bitRate, bool audio);
    // The sound as it is. Most containers keep AAC's headers apart from its packets.
    void addAudioCopyOption(const MediaInfo& info, bool headersApart = true);
    // The pictures as they are. Where headers lie among the packets, a film can be cut at any.
    void addVideoCopyOption(const MediaInfo& info, bool headersApart);
    // HEVC has one profile here; the caller's setting then names it.
    void addVideoEncParaOption(VideoEncSetting& setting);
    void addOriention(VideoOrientation orientation);
    void addOutDur(int64_t us);
    void addOutFileOption(const std::string& path);  // ends the command line

    const std::vector<std::string>& arguments() const { return arguments_; }
    // What the command line reads, and the file it writes.
    const std::vector<Input>& inputs() const { return inputs_; }
    bool takes(const Input& input, bool audio) const;
    const std::string& outFile() const { return outFile_; }

private:
    void addPiecesOption(const std::string& path, const std::vector<MediaPiece>& pieces);
    void addListOption(const std::string& list);

    std::vector<std::string> arguments_;
    std::vector<Input> inputs_;
    std::string outFile_;
};

// Command lines that several jobs use; null where the input has nothing for them.

// The tool's first sound after a jump is incomplete: it begins to read so much earlier, and that is
// dropped.
constexpr int64_t kToolSoundLeadUs = 500000;
// A stretch of a file's sound as an MP4 file, to the sample.
std::shared_ptr<CmdTable> makeTrimAudio2MP4CmdTable(const std::string& path, const MediaInfo& info,
                                                    const AVTimeRange& trim,
                                                    const std::string& outPath);
// Such a file's sound again and again, up to a length.
std::shared_ptr<CmdTable> makeLoopAudio2MP4CmdTable(const std::string& path, const MediaInfo& info,
                                                    const std::string& outPath, int64_t us);
// Files of one format end to end, without a new encoding. What can't be played is left out. The
// result is turned like the last film, or as given. Each file is followed by the next one after its
// length, us, or else when its last packet is over.
std::shared_ptr<CmdTable> makeConcatCmdTable(const std::vector<std::string>& paths,
                                             const std::string& outPath, bool useGivenOrientation,
                                             VideoOrientation orientation,
                                             const std::vector<int64_t>& lengths = {});

}  // namespace duzevuzuve
