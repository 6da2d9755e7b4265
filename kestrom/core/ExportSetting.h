#pragma once

#include <cstdint>
#include <string>

#include "kestrom/core/EncSetting.h"

namespace duzevuzuve {

enum ExportType : int32_t { kExportVideo, kExportGif, kExportImage };

// One export of the timeline: where it goes and how it is encoded.
struct ExportSetting {
    std::string path;
    int32_t exportType = kExportVideo;
    VideoEncSetting vsetting;
    AudioEncSetting asetting;
};

}  // namespace duzevuzuve
