#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "kestrom/core/DataBuffer.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/VideoOrientation.h"

// A block of bytes that belongs to a whole stream, such as a display matrix.
struct AVStreamSideData {
    int type;  // an AVPacketSideDataType, or one of those below
    std::vector<uint8_t> data;

    // Keeps a copy; a null pointer or no size leaves the block empty.
    void setData(const uint8_t* bytes, int size);
};

// Side data that the MP4 reader adds to FFmpeg's own types.
constexpr int kSideDataDolbyVision = 30;
constexpr int kSideDataAmbientViewing = 32;

// A coded stream as it travels from demuxer to decoder and from encoder to muxer.
class AVStreamParameters {
public:
    AVStreamParameters();
    AVStreamParameters(const AVStreamParameters& other);
    AVStreamParameters& operator=(const AVStreamParameters& other);
    ~AVStreamParameters();

    // Copies everything, but the copies share their side-data blocks.
    void clone(const AVStreamParameters& other);

    // What FFmpeg knows of an opened codec, with its side data.
    int setCodecParameter(const AVCodecContext* codec);
    void setCodecTypeAndId(AVMediaType type, AVCodecID id);
    void setCodecAudioProperties(int sampleRate, int channels, uint64_t layout);
    void setCodecExtradata(const uint8_t* data, int size);
    std::shared_ptr<DataBuffer> getCodecExtradata() const;

    // A new empty block, in place of an earlier one of its type.
    std::shared_ptr<AVStreamSideData> new_side_data(int type);
    std::shared_ptr<AVStreamSideData> get_side_data(int type) const;
    void set_sidedata_to_stream(AVStream* stream) const;

    AVCodecParameters* codecpar;      // owned, never null
    AVDictionary* options = nullptr;  // owned: options for opening the codec
    std::vector<std::shared_ptr<AVStreamSideData>> sideData;
    AVRational timeBase{1, 1000000};
    AVRational frameRate{1, 1};
    VideoOrientation rotation = kOrientation0;
    int displayWidth = 0;  // after the sample aspect ratio
    int displayHeight = 0;
    AVRational pixelShape{0, 1};   // as the container says; 0: as each picture says
    bool attachedPicture = false;  // a cover, not a film
};
