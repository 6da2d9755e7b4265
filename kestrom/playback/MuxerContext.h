#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <vector>

#include "kestrom/core/ExportOutcome.h"
#include "kestrom/core/ExportSetting.h"
#include "kestrom/media/encode/AVStreamMuxer.h"
#include "kestrom/playback/MuxerStream.h"
#include "platform/FileReplacement.h"

namespace duzevuzuve {

// The muxer's view of one stream: the packet that is next to be written.
class StreamMuxingContext {
public:
    // Without a stream it has ended from the start.
    explicit StreamMuxingContext(std::shared_ptr<MuxerStream> stream)
        : stream_(std::move(stream)) {}

    void getPacket(const PlayPeriod& period);
    void addstream(std::vector<AVStreamParameters>& parameters, std::vector<std::string>& bsfs);
    int writeMuxer(AVStreamMuxer& muxer);

    bool ready() const { return pending_ || ended_; }
    const AVPacket* pending() const { return pending_.get(); }
    MuxerStream* stream() const { return stream_.get(); }

private:
    std::shared_ptr<MuxerStream> stream_;
    AVPacketPtr pending_;
    bool ended_ = false;
    int index_ = -1;  // in the output file
};

// Interleaves the two streams of one export into its file. Muxer thread only, except the position.
class MuxerContext {
public:
    MuxerContext(std::shared_ptr<ExportOutcome> outcome, std::shared_ptr<MuxerStream> audio,
                 std::shared_ptr<MuxerStream> video, std::shared_ptr<ExportSetting> setting);

    // Makes room for the file beside its path, before anybody has worked for it in vain.
    void createFile();
    void prepareData(const PlayPeriod& period);
    void muxData();  // writes at most one packet
    // Puts a complete file in its place and removes any other. True for a complete one.
    bool finishFile();

    bool checkMuxStatus() const { return !ended_ && !outcome_->isKnown(); }  // there is more to do
    int64_t getMuxingPts() const { return muxingPts_; }                      // us; any thread

private:
    bool startFile();
    void writeNext();
    void fail(const char* code, const std::string& reason);

    std::shared_ptr<ExportOutcome> outcome_;
    std::shared_ptr<ExportSetting> setting_;
    std::unique_ptr<platform::FileReplacement> file_;  // outlives the muxer, which writes it
    std::unique_ptr<AVStreamMuxer> muxer_;
    StreamMuxingContext video_;
    StreamMuxingContext audio_;
    bool started_ = false;
    bool ended_ = false;
    std::atomic<int64_t> muxingPts_{0};
};

}  // namespace duzevuzuve
