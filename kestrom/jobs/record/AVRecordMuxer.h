#pragma once

#include <deque>
#include <memory>
#include <mutex>

#include "kestrom/core/CustomThread.h"
#include "kestrom/jobs/AVRecordSetting.h"
#include "kestrom/jobs/MediaWriter.h"
#include "kestrom/jobs/record/AVRecordStates.h"
#include "kestrom/jobs/record/VideoPtsAdjuster.h"

// Writes the packets of a recording in the order of their times, on a thread of its own. What can't
// be written is reported once.
class AVRecordMuxer : public CustomThread {
public:
    // Without any path, packets are taken and dropped.
    AVRecordMuxer(const std::shared_ptr<AVRecordSetting>& setting,
                  std::shared_ptr<AVRecordStates> states);
    ~AVRecordMuxer() override { writeEof(); }

    // Before the first packet of the stream.
    void setAudioCodecPara(const AudioStreamParameter& parameters);
    void setVideoCodecPara(const VideoStreamParameter& parameters);

    // Sound comes with its place in samples, pictures with the time of their capture. Any thread.
    void writePkt(AVPacketData packet);
    void writeEof();  // the movie is complete when this returns

private:
    void threadLoopInternal() override;
    void interleaveWritePacket();
    bool getPkt(AVPacketData& out);
    void reportWriterError();

    const std::shared_ptr<AVRecordSetting> setting_;
    const std::shared_ptr<AVRecordStates> states_;

    std::mutex writerMutex_;  // taken before the queues' mutex
    std::shared_ptr<MediaWriter> writer_;
    bool errorReported_ = false;

    std::mutex queueMutex_;  // guards what follows
    VideoPtsAdjuster adjuster_;
    std::deque<AVPacketData> audio_;
    std::deque<AVPacketData> video_;  // in the film's time
    bool videoPopped_ = false;
    bool eof_ = false;
};
