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

    // Fills in what was left open and fits the rest to what encoders take. A path that ends in
    // ".gif", ".jpg" or ".jpeg" sets the type.
    void normalizeSetting();
};

}  // namespace duzevuzuve
