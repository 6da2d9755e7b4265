#pragma once

#include <memory>

#include "kestrom/core/CustomThread.h"
#include "kestrom/core/ExportOutcome.h"
#include "kestrom/core/ExportSetting.h"
#include "kestrom/core/PlayPeriod.h"
#include "kestrom/graphics/Graphic.h"
#include "kestrom/playback/MuxerStream.h"

namespace duzevuzuve {

// Where the frames of an export go. Called on the render thread of the export.
class VideoEncodeConsumer {
public:
    virtual ~VideoEncodeConsumer() = default;

    virtual bool startEncoding() { return true; }
    virtual void endEncoding() {}
    // Takes the picture in the graphic's current target, or the end of the stream. Waits for room
    // for as long as the device isn't told to quit and the export goes on. False: no further frame
    // is wanted.
    virtual bool encodeGpuTexture(const CustomThread& device, Graphic& graphic,
                                  const PlayPoint& point, bool eof) = 0;
};

// The consumer for the setting's export type, null for an unknown one. `useHw` chooses the device's
// own encoder.
std::unique_ptr<VideoEncodeConsumer> createEncodeComsumer(
    const std::shared_ptr<ExportOutcome>& outcome, const std::shared_ptr<ExportSetting>& setting,
    const std::shared_ptr<MuxerStream>& stream, bool useHw);

}  // namespace duzevuzuve
