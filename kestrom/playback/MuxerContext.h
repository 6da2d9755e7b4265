#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <vector>

#include "kestrom/core/EventReporter.h"
#include "kestrom/core/ExportSetting.h"
#include "kestrom/media/encode/AVStreamMuxer.h"
#include "kestrom/playback/MuxerStream.h"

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
    void writeEmptyMuxer() { pending_.reset(); }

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
    MuxerContext(std::shared_ptr<EventReporter> reporter, std::shared_ptr<MuxerStream> audio,
                 std::shared_ptr<MuxerStream> video, std::shared_ptr<ExportSetting> setting);

    void prepareData(const PlayPeriod& period);
    void muxData();  // writes at most one packet
    // Ends the file, complete or not.
    void closeMux();

    bool checkMuxStatus() const { return !ended_ && !failed_; }  // there is more to do
    bool complete() const { return ended_ && !failed_; }
    int64_t getMuxingPts() const { return muxingPts_; }  // us; any thread

private:
    bool startFile();
    void writeNext();
    // Only the first failure of an export is reported.
    void fail(const std::string& error);

    std::shared_ptr<EventReporter> reporter_;
    std::shared_ptr<ExportSetting> setting_;
    AVStreamMuxer muxer_;
    StreamMuxingContext video_;
    StreamMuxingContext audio_;
    bool started_ = false;
    bool ended_ = false;
    bool failed_ = false;
    std::atomic<int64_t> muxingPts_{0};
};

}  // namespace duzevuzuve
