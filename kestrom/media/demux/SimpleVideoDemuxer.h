#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "kestrom/core/AVStreamParameters.h"
#include "kestrom/core/DataBuffer.h"
#include "kestrom/core/FFmpeg.h"

// Reads the one video stream of a picture, from a file or from memory. Times are in microseconds.
class SimpleVideoDemuxer {
public:
    explicit SimpleVideoDemuxer(const std::string& path);
    explicit SimpleVideoDemuxer(std::shared_ptr<DataBuffer> file);  // a whole file in memory
    ~SimpleVideoDemuxer() { closeDemuxer(); }
    SimpleVideoDemuxer(const SimpleVideoDemuxer&) = delete;
    SimpleVideoDemuxer& operator=(const SimpleVideoDemuxer&) = delete;

    bool openDemuxer(bool probe = false);  // true when there is a video stream
    bool read(AVPacket* packet);
    void closeDemuxer();

    void getAVStreamParameters(AVStreamParameters& params) const;
    const AVInputFormat* getInputFormat() const;  // null while closed
    void setFilePath(const std::string& path);    // closes the file before it

private:
    int openInput();
    bool findStream(bool probe);
    static int readMemory(void* self, uint8_t* out, int size);
    static int64_t seekMemory(void* self, int64_t offset, int whence);

    std::string path_;
    std::shared_ptr<DataBuffer> memory_;
    int64_t memoryPosition_ = 0;
    AVIOContext* io_ = nullptr;
    AVFormatContext* context_ = nullptr;
    AVStream* stream_ = nullptr;
    int64_t startTime_ = 0;
};
