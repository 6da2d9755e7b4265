#pragma once

#include <cstdint>
#include <string>

// How a software encoder spends its bits.
enum RateControlMode : int32_t {
    kRateConstantQuality,
    kRateCappedAverage,  // swmaxrate and swbufsize apply where they exceed swbitrate
    kRateAverage,
    kRateConstantQuantiser,
    kRateConstant,
};

// What a video encoder is asked for. Zero sizes and rates are taken from the input.
struct VideoEncSetting {
    // "libx265" is HEVC; "libx264", "h264" or none is H.264. Exports refuse other names, jobs look
    // for an encoder that is called so.
    std::string codecname;
    int32_t width = 0;
    int32_t height = 0;
    int32_t framerate = 0;
    bool hwencoder = true;
    bool rgbaformat = false;  // frames come as RGBA: the hardware stream is tagged BT.709
    int32_t rcmode = kRateAverage;
    int32_t crf = 23;
    int32_t qp = 23;
    int64_t hwbitrate = 0;  // bit/s; up to 100000 the encoder chooses its own
    int64_t swbitrate = 0;
    int64_t swmaxrate = 0;
    int64_t swbufsize = 0;  // bits
    bool forceIdr = false;  // forced key frames cut off earlier references
    float gopsec = 1.0F;    // used when gopsize is 0 or less
    int32_t gopsize = 0;
    int32_t maxbframes = 0;
    int32_t refs = 1;
    std::string profile = "baseline";  // empty: the codec's plainest
    std::string preset = "superfast";  // empty: "ultrafast"
    int32_t pixfmt = 0;                // of the frames given to the encoder
    int32_t swPixfmt = 0;              // behind hardware frames
    int32_t threads = 0;               // 0: the encoder's choice

    // Fills in the bit rates that were left open.
    void checkBitrate();
    // The same for crf and qp: no profile here takes lossless film.
    void checkQuality();
    void print() const;
};

// What an audio encoder is asked for. Zeros leave the choice to the job.
struct AudioEncSetting {
    std::string codecname;
    int32_t samplerate = 0;
    int32_t channels = 0;
    int32_t bitdepth = 0;
    bool amrwb = false;  // ".amr" is wide-band
    bool vbr = false;
    int64_t bitrate = 0;               // bit/s
    std::string agctype = "alimiter";  // the filter that limits the gain before encoding

    void print() const;
};
