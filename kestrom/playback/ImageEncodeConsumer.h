#pragma once

#include "kestrom/playback/VideoEncodeConsumer.h"

namespace duzevuzuve {

// Writes the first frame as a JPEG and reports the end of the export itself.
class ImageEncodeConsumer : public VideoEncodeConsumer {
public:
    ImageEncodeConsumer(std::shared_ptr<ExportOutcome> outcome,
                        std::shared_ptr<ExportSetting> setting)
        : outcome_(std::move(outcome)), setting_(std::move(setting)) {}

    bool encodeGpuTexture(const CustomThread& device, Graphic& graphic, const PlayPoint& point,
                          bool eof) override;

private:
    std::shared_ptr<ExportOutcome> outcome_;
    std::shared_ptr<ExportSetting> setting_;
};

}  // namespace duzevuzuve
