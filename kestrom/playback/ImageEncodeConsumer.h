#pragma once

#include "kestrom/playback/VideoEncodeConsumer.h"

namespace duzevuzuve {

// Writes the first frame as a JPEG and reports the end of the export itself.
class ImageEncodeConsumer : public VideoEncodeConsumer {
public:
    ImageEncodeConsumer(std::shared_ptr<EventReporter> reporter,
                        std::shared_ptr<ExportSetting> setting)
        : reporter_(std::move(reporter)), setting_(std::move(setting)) {}

    bool encodeGpuTexture(const CustomThread& device, Graphic& graphic, const PlayPoint& point,
                          bool eof) override;

private:
    std::shared_ptr<EventReporter> reporter_;
    std::shared_ptr<ExportSetting> setting_;
};

}  // namespace duzevuzuve
