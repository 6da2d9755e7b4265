#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "kestrom/core/EncSetting.h"

namespace duzevuzuve {

enum ExportType : int32_t { kExportVideo, kExportGif, kExportImage };

// What a type means to all who take part in an export. Another one takes a row in ExportSetting.cpp
// and a consumer in createEncodeComsumer().
struct ExportKind {
    ExportType type;
    std::vector<std::string> endings;  // paths with one of them get this type, whatever was asked
    std::vector<std::string> codecs;   // the names to choose from; empty where there is no choice
    bool hasSound;
    bool hasMuxer;  // else the consumer writes the file
    int usualRate;  // frames a second
    int fastestRate;
    const char* pathError;  // the word for a path that can't be written
};

// One export of the timeline: where it goes and how it is encoded.
struct ExportSetting {
    std::string path;
    int32_t exportType = kExportVideo;
    VideoEncSetting vsetting;
    AudioEncSetting asetting;

    // Fills in what was left open, the type by the path's ending, and fits the rest to what
    // encoders take.
    void normalizeSetting();
    const ExportKind& kind() const;
};

}  // namespace duzevuzuve
