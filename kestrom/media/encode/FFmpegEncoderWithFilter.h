#pragma once

#include <deque>
#include <memory>

#include "kestrom/media/encode/FFmpegCommonEncoder.h"
#include "kestrom/media/filter/FFmpegStreamFilter.h"

namespace duzevuzuve {

// An encoder that converts its frames first, so that callers may give them in any format.
class FFmpegEncoderWithFilter : public FFmpegCommonEncoder, private AVStreamFilterDataReceiver {
public:
    void close() override;

protected:
    int send(AVFrame* frame) override;
    int receive(AVPacket* packet) override;

    // Once the codec is open: everything goes through this filter, in place of an earlier one.
    void setFilter(std::shared_ptr<FFmpegStreamFilter> filter) { filter_ = std::move(filter); }
    // A filter that gives the codec its own sample format, in frames of the length it takes. Others
    // may come first, each with a comma behind it.
    void setAudioConversion(const AVCodecContext* context, const std::string& first = {});

private:
    void onAVStreamFilterReceived(AVStreamFilter* from, AVFrame* frame) override;

    std::shared_ptr<FFmpegStreamFilter> filter_;
    std::deque<AVPacketPtr> pending_;  // taken out early, because the codec was full
    int sendStatus_ = 0;
};

}  // namespace duzevuzuve
