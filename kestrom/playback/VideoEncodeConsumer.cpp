/*
 * Picks the consumer class that matches the export type of the setting.
 */
#include "kestrom/playback/VideoEncodeConsumer.h"

#include "kestrom/playback/FFmpegEncodeConsumer.h"
#include "kestrom/playback/GifEncodeConsumer.h"
#include "kestrom/playback/ImageEncodeConsumer.h"
#include "kestrom/playback/VTBEncodeConsumer.h"

namespace duzevuzuve {

std::unique_ptr<VideoEncodeConsumer> createEncodeComsumer(
    const std::shared_ptr<ExportOutcome>& outcome, const std::shared_ptr<ExportSetting>& setting,
    const std::shared_ptr<MuxerStream>& stream, bool useHw) {
    switch (setting->exportType) {
        case kExportVideo:
            // Only video looks at useHw. For a GIF or an image, a second try with useHw off
            // creates the same kind of consumer again.
            if (useHw) return std::make_unique<VTBEncodeConsumer>(outcome, setting, stream);
            return std::make_unique<FFmpegEncodeConsumer>(outcome, setting, stream);
        case kExportGif:
            return std::make_unique<GifEncodeConsumer>(outcome, setting, stream);
        case kExportImage:
            // Gets no muxer stream, unlike the others.
            return std::make_unique<ImageEncodeConsumer>(outcome, setting);
        default:
            // The caller has to check for null; VideoEncodeDevice turns it into a failed export.
            return nullptr;
    }
}

}  // namespace duzevuzuve
