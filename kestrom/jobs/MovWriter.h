#pragma once

#include <memory>
#include <vector>

#include "kestrom/jobs/MediaWriter.h"
#include "kestrom/jobs/MovFileReaderWriter.h"

// Writes H.264 and AAC into a movie. Pictures go to disk at once; the sound of a chunk follows them
// when half a second of it, or a second of pictures, has come together.
class MovWriter : public MediaWriter {
public:
    explicit MovWriter(const MediaWriterSetting& setting) : MediaWriter(setting) {}
    ~MovWriter() override { MovWriter::close(); }

    bool writePacket(const AVPacketData& packet) override;
    bool close() override;

private:
    bool open();
    void addAudio(const AVPacketData& packet);
    void addVideo(const AVPacketData& packet);
    void switchAVChunk(bool final);
    void stop();

    // All made with the first packet; the files are gone after a failure.
    bool opened_ = false;
    std::unique_ptr<MovFileReaderWriter> movie_;
    MDatBoxInfo mdat_;
    std::unique_ptr<MetaFileReaderWriter> meta_;
    std::unique_ptr<MetaContext> recording_;
    std::vector<uint8_t> stash_;  // the sound of the current chunk
    int64_t videoDecoded_ = 0;    // ms; where the next picture's sample begins
};
