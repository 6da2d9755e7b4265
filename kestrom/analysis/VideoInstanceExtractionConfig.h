#pragma once

#include <cstdint>
#include <string>

// How the objects of a film are found and followed.
struct VideoInstanceExtractionConfig {
    std::string yoloParamPath;
    std::string yoloModelPath;
    std::string reidModelPath;
    std::string reidParamPath;
    bool useGPU = true;
    int32_t trackingIntervalMs = 100;  // between analysed frames
    int32_t returnIntervalMs = -1;     // between returned frames; 0 or less: all of them
    int32_t returnMaxFrames = -1;      // negative: no limit
    int32_t detectionTargetSize = 640;
    int32_t extractionWidth = 1280;
    int32_t extractionHeight = 720;
    bool saveAnnotatedFrames = false;  // draws the objects into the returned frames
    bool convertToRGB = true;          // false: the segmentation network sees blue first
};
