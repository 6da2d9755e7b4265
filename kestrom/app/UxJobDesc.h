#pragma once

#include <cstdint>
#include <limits>
#include <memory>
#include <string>
#include <vector>

#include "kestrom/app/UxEncSetting.h"

// What offline jobs read and write. A job copies its description when it is made; later changes
// don't reach it. Times are microseconds.

struct KESTROM_API UxJobInput {
    static std::shared_ptr<UxJobInput> create() { return std::make_shared<UxJobInput>(); }

    std::string inFile;
    int64_t trimIn = 0;
    int64_t trimOut = std::numeric_limits<int64_t>::max();
};

struct KESTROM_API UxJobDesc {
    static std::shared_ptr<UxJobDesc> create() { return std::make_shared<UxJobDesc>(); }

    std::vector<std::shared_ptr<UxJobInput>> inputs;
    std::string tmpDir;
    std::string outFile;
};

// New pictures between a film's own, drawn by a network of the RIFE family in ncnn's format: the
// files modelName.param and modelName.bin in modelDir.
//
// The network takes the pictures before and after as "in0" and "in1" (red, green, blue from 0 to 1,
// and a 1), and as "in2" the moment between them, from 0 to 1, for each pixel. It gives "out0", how
// many pixels to the right and down the new picture's pixel is found in the first one and in the
// second, and "out1", the first one's share.
struct KESTROM_API UxVideoInterpDesc : UxJobDesc {
    static std::shared_ptr<UxVideoInterpDesc> create() {
        return std::make_shared<UxVideoInterpDesc>();
    }

    std::string modelDir;
    std::string modelName;
    int interpFps = 120;  // pictures a second, at most 120
};

struct KESTROM_API UxAVRecordSetting {
    static std::shared_ptr<UxAVRecordSetting> create() {
        return std::make_shared<UxAVRecordSetting>();
    }

    std::string file;
    std::string meta;  // makes an interrupted recording recoverable
    bool hasAudioMic = true;
    bool hasAudioApp = true;  // without effect: only the microphone is recorded
    std::shared_ptr<UxAudioEncSetting> audioEncSetting = UxAudioEncSetting::create();
    float micVolume = 1;
    float appVolume = 1;
};

// Finds and follows objects in a film, with two networks in ncnn's format: layers in a .param file,
// weights with 32 or 16 bits in a .bin file.
//
// The first is a YOLO11 segmentation network for the 80 classes of COCO. It takes a picture as
// "in0" (red, green, blue from 0 to 1) and gives "out0" with a row for each anchor, 64 numbers for
// the box and one for each class; "out1" with a row of mask shares for each anchor; and "out2", the
// masks that they are shares of.
//
// The second tells objects apart by their looks. It takes "images", 3 x 256 x 128 (red, green, blue
// with the usual mean and deviation of photos), and gives "output", 512 numbers.
struct KESTROM_API UxVideoInstanceExtractionConfig {
    static std::shared_ptr<UxVideoInstanceExtractionConfig> create() {
        return std::make_shared<UxVideoInstanceExtractionConfig>();
    }

    // Whether all models are given.
    bool isValid() const {
        return !yoloParamPath.empty() && !yoloModelPath.empty() && !reidModelPath.empty() &&
               !reidParamPath.empty();
    }

    std::string yoloParamPath;
    std::string yoloModelPath;
    std::string reidModelPath;
    std::string reidParamPath;
    bool useGPU = true;
    int trackingIntervalMs = 100;  // between the frames that are looked at
    int returnIntervalMs = -1;     // between those that are handed out; up to 0 all are
    int returnMaxFrames = -1;      // negative: no limit
    int detectionTargetSize = 640;
    int extractionWidth = 1280;
    int extractionHeight = 720;
    bool saveAnnotatedFrames = false;
    bool convertToRGB = true;  // false: the first network gets blue, green, red
};
