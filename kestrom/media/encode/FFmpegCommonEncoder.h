#pragma once

#include <memory>

#include "kestrom/media/encode/AVStreamEncoder.h"

namespace duzevuzuve {

// An encoder of libavcodec. A kind of codec chooses the AVCodec and sets up its context.
class FFmpegCommonEncoder : public AVStreamEncoder {
public:
    void close() override;

protected:
    bool onOpen(const EncSetting& setting) override;
    int send(AVFrame* frame) override;
    int receive(AVPacket* packet) override;

    virtual AVCodec* find_avcodec(const EncSetting& setting);
    virtual bool init_avctx(AVCodecContext* context, const EncSetting& setting) { return true; }
    virtual void on_opened_avctx(AVCodecContext* context) {}

    const AVCodecContext* context() const { return context_.get(); }

private:
    struct Free {
        void operator()(AVCodecContext* context) const { avcodec_free_context(&context); }
    };

    bool openContext(const EncSetting& setting);
    void fillContext();

    std::unique_ptr<AVCodecContext, Free> context_;
    // Of the last picture, by the codec's clock. Another one that falls there is left out.
    int64_t lastPlace_ = INT64_MIN;
};

}  // namespace duzevuzuve
