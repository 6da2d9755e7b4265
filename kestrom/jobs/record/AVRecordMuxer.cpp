/*
 * Merges the encoded packets of sound and film into one movie in the order of their dts. writePkt
 * only queues; the muxer's thread, started by the constructor, wakes regularly, lets getPkt choose
 * the next packet and hands it to the writer. writeEof closes the queues, ends the thread and
 * drains what is left itself before it closes the writer. Payloads go back to the pools of
 * AVRecordStates, where later packets can reuse them.
 */
#include "kestrom/jobs/record/AVRecordMuxer.h"

#include <filesystem>

using duzevuzuve::EngineError;

AVRecordMuxer::AVRecordMuxer(const std::shared_ptr<AVRecordSetting>& setting,
                             std::shared_ptr<AVRecordStates> states)
    : setting_(setting), states_(std::move(states)), adjuster_(states_, setting->hasAudio()) {
    threadName_ = "AVRecordMuxer";
    const bool two =
        !setting->file.empty() && !setting->meta.empty() && setting->file != setting->meta;
    // One path alone, or the same path for both, is reported as an error. The thread starts even
    // so: without a writer the queues still have to be emptied.
    if (two)
        writer_ = MediaWriter::createMovWriter(
            {setting->file, setting->meta, setting->hasAudio(), setting->hasVideo});
    else if (!setting->file.empty() || !setting->meta.empty())
        states_->reportError(EngineError("a recording needs both a movie and a meta file"));
    startThread();
}

void AVRecordMuxer::setAudioCodecPara(const AudioStreamParameter& parameters) {
    std::lock_guard lock(writerMutex_);
    if (writer_) writer_->setAudioCodecPara(parameters);
}

void AVRecordMuxer::setVideoCodecPara(const VideoStreamParameter& parameters) {
    std::lock_guard lock(writerMutex_);
    if (writer_) writer_->setVideoCodecPara(parameters);
}

void AVRecordMuxer::writePkt(AVPacketData packet) {
    {
        std::lock_guard lock(queueMutex_);
        if (eof_) return;
        if (packet.audio)
            audio_.push_back(std::move(packet));
        else
            adjuster_.add(std::move(packet));
    }
    notify();
}

void AVRecordMuxer::writeEof() {
    {
        std::lock_guard lock(queueMutex_);
        // From here on writePkt drops what comes, and getPkt no longer holds one stream back for
        // the other.
        eof_ = true;
    }
    releaseHandleThread();
    interleaveWritePacket();  // the rest
    std::lock_guard lock(writerMutex_);
    if (writer_ && !writer_->close()) reportWriterError();
}

void AVRecordMuxer::threadLoopInternal() {
    while (!isQuit()) {
        ++loopCount_;
        wait(20);
        interleaveWritePacket();
    }
}

void AVRecordMuxer::interleaveWritePacket() {
    std::lock_guard lock(writerMutex_);
    for (AVPacketData packet; getPkt(packet);) {
        if (writer_ && !writer_->writePacket(packet)) reportWriterError();
        (packet.audio ? states_->encodedAudioPool : states_->videoPacketPool)
            .addBuffer(std::move(packet.payload));
    }
}

void AVRecordMuxer::reportWriterError() {
    // Both callers hold writerMutex_, which guards the flag.
    if (errorReported_) return;
    errorReported_ = true;
    const std::string name = std::filesystem::path(setting_->file).filename();
    states_->reportError(EngineError(name + ": " + duzevuzuve::describeError(writer_->error())));
}

// The earlier packet of both streams. While one stream has none, the other waits for it, but not
// for ever.
bool AVRecordMuxer::getPkt(AVPacketData& out) {
    constexpr size_t kMostAudio = 300, kMostVideo = 150;
    std::lock_guard lock(queueMutex_);
    adjuster_.outputAdjustPkt(video_, eof_);
    const auto take = [&](std::deque<AVPacketData>& queue) {
        out = std::move(queue.front());
        queue.pop_front();
        videoPopped_ |= !out.audio;
        return true;
    };
    if (!audio_.empty() && !video_.empty())
        return take(audio_.front().dts < video_.front().dts ? audio_ : video_);
    // The film ends with its sound, but has at least one picture.
    if (eof_ && setting_->hasAudio() && !video_.empty()) video_.resize(videoPopped_ ? 0 : 1);
    // A lone stream waits until more than its limit is queued: with film expected, 300 packets of
    // sound stay, and the 301st releases the oldest. At the end, or without the other stream, the
    // limit is 0.
    if (audio_.size() > (eof_ || !setting_->hasVideo ? 0 : kMostAudio)) return take(audio_);
    if (video_.size() > (eof_ || !setting_->hasAudio() ? 0 : kMostVideo)) return take(video_);
    return false;
}
