#pragma once

#include <string>

#include "lumbrey/records/JqBaseModel.h"
#include "lumbrey/records/Values.h"

// What the user wants of an export.
struct LUMBREY_API JqExportData : JqBaseModel {
    std::string filePath;
    int exportMode = 0;  // 0: film, 1: GIF, 2: its first picture, as JPEG

    // In pixels; without both sides, the size follows from the next two. The film keeps its shape
    // and becomes as large as fits in.
    lumbrey::Size videoSize;
    int resolutionMode = 2;  // 0 to 5: 360p, 480p, 720p, 1080p, 1440p, 2160p
    double aspect = 0;       // width / height; 0: the film's
    int framerate = 30;
    int bitMode = 3;        // 0 to 2: low, middle, high; 3: the encoder's own choice
    bool hwencoder = true;  // kept for the host: the device's encoder is always asked first

    const lumbrey::Fields& fields() const override;
};
