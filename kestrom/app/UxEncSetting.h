#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "kestrom/core/Export.h"
#include "platform/View.h"

// How a film is encoded. Zeros and empty names leave the choice to the engine.
struct KESTROM_API UxVideoEncSetting {
    static std::shared_ptr<UxVideoEncSetting> create() {
        return std::make_shared<UxVideoEncSetting>();
    }

    std::string codecname = "libx264";  // or "h264", which is the same, or "libx265"
    // The film keeps its shape: it is written as large as it fits into this size, with sides
    // rounded up to multiples of 8 and 4. Zeros stand for the size of the timeline.
    int width = 0;
    int height = 0;
    int framerate = 0;      // of a GIF 50 at most
    bool hwencoder = true;  // where the device has one
    bool rgbaformat = false;
    // 0 constant quality, 1 capped average, 2 average, 3 constant quantiser, 4 constant.
    int rcmode = 2;
    int crf = 23;
    int qp = 23;
    int64_t hwbitrate = 0;  // bit/s
    int64_t swbitrate = 0;
    int64_t swmaxrate = 0;
    int64_t swbufsize = 0;  // bits
    float gopsec = 1;       // between key frames
    int gopsize = 0;        // the same in frames; wins over gopsec
    int maxbframes = 0;
    int refs = 1;
    std::string profile = "high";
    std::string preset = "superfast";

    // What the engine proposes. Resolutions: 0 to 5 stand for 360p, 480p, 720p, 1080p, 1440p,
    // 2160p; bit rates: 0 low, 1 middle, 2 high.
    static platform::Size getExportSizeFromResMode(float aspect, int resMode, bool gif);
    static int64_t getExportHwDefaultBitrateFromMode(int resMode, int brMode, int fps);
    static int64_t getExportSwDefaultBitrate(platform::Size size, int fps);
};

struct KESTROM_API UxAudioEncSetting {
    static std::shared_ptr<UxAudioEncSetting> create() {
        return std::make_shared<UxAudioEncSetting>();
    }

    std::string codecname = "aac";
    int samplerate = 0;
    int channels = 0;
    int bitdepth = 0;
    bool amrwb = false;
    bool vbr = false;
    int64_t bitrate = 0;               // bit/s
    std::string agctype = "alimiter";  // the filter that limits the gain
};

// One export. The path's ending chooses the kind of file: ".gif", ".jpg" and ".jpeg", else a film.
struct KESTROM_API ExportSettings {
    static std::shared_ptr<ExportSettings> create() { return std::make_shared<ExportSettings>(); }

    std::string path;
    int exportType = 0;  // 0 film, 1 GIF, 2 its first picture, as JPEG
    std::shared_ptr<UxVideoEncSetting> vsetting = UxVideoEncSetting::create();
    std::shared_ptr<UxAudioEncSetting> asetting = UxAudioEncSetting::create();
};
