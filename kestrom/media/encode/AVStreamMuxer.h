#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kestrom/core/AVStreamParameters.h"
#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {

// Writes encoded streams into one media file: prepare, start, write, close. One thread at a time.
class AVStreamMuxer {
public:
    // Without a format name the path's extension chooses the container.
    explicit AVStreamMuxer(std::string path, std::string formatName = {});
    ~AVStreamMuxer();

    // `bsfs` names bitstream filters for each stream, empty for none.
    bool prepare(const std::vector<AVStreamParameters>& streams,
                 const std::vector<std::string>& bsfs);
    bool prepare(const AVStreamParameters& stream, const std::string& bsf = {});
    bool prepare(const AVStreamParameters& first, const std::string& bsf,
                 const AVStreamParameters& second, const std::string& bsf2);
    // Creates the file and writes its header.
    bool start();
    // Takes the packet, timed in microseconds. The first failure sticks: later calls return it too.
    int write(AVPacket* packet, int index);
    // Ends the file. It is complete only when this returns 0.
    int close();

    int error() const { return error_; }  // the first failure, as a negative code; else 0
    std::string whyNotStarted() const;    // the same for people, after prepare() or start()
    bool prepared() const { return context_ != nullptr; }
    int64_t getMaxPts() const { return maxPts_; }  // microseconds; the smallest int64 before any

private:
    struct FreeContext {
        void operator()(AVFormatContext* context) const { avformat_free_context(context); }
    };
    struct FreeBsf {
        void operator()(AVBSFContext* bsf) const { av_bsf_free(&bsf); }
    };
    struct OutputStream {
        AVStream* stream = nullptr;
        std::unique_ptr<AVBSFContext, FreeBsf> bsf;
        int64_t lastDts = AV_NOPTS_VALUE;  // in the stream's time base
    };

    bool addStream(const AVStreamParameters& parameters, const std::string& bsf);
    void addBsf(OutputStream& output, const std::string& names);
    void filterPacket(OutputStream& output, AVPacket* packet);
    void writePacket(OutputStream& output, AVPacket* packet);
    void repairDts(OutputStream& output, AVPacket* packet);
    void fail(int error);

    std::string path_;
    std::string formatName_;
    std::unique_ptr<AVFormatContext, FreeContext> context_;
    std::vector<OutputStream> streams_;
    bool started_ = false;
    int error_ = 0;
    int64_t maxPts_ = INT64_MIN;
};

}  // namespace duzevuzuve
