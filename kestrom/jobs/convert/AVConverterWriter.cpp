/*
 * Runs a job that merges packets into one file: writeFile() calls begin() and then append() for
 * its inputs, and the file is finished only if that succeeds without a stop. The first append()
 * starts the muxer, since a stream can be described only once a packet of it was read. The stream
 * numbers chosen then stay for the whole file. A packet remains pending in its context until it is
 * written, so appendPicturesBefore() can go on with the picture that append() left behind.
 */
#include "kestrom/jobs/convert/AVConverterWriter.h"

#include <algorithm>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/TimeCost.h"

namespace duzevuzuve {

void AVConverterWriter::threadLoopInternal() {
    reporter_.restart();
    if (writeFile() && !isQuit() && finishFile()) progress_->complete();
    resetCost();
    // The muxer goes before the output, whose part path it writes to.
    muxer_.reset();
    output_.reset();
}

bool AVConverterWriter::begin(const JobDesc& desc, const std::string& muxerName, int64_t totalUs) {
    output_ = std::make_unique<JobOutput>();
    if (const std::string error = output_->open(desc.outFile, desc.inputs); !error.empty())
        return fail("open muxer failed", error);
    muxer_ = std::make_unique<AVStreamMuxer>(output_->partPath(), muxerName);
    videoStream_ = audioStream_ = -1;
    progress_.emplace(reporter_, totalUs);
    return true;
}

bool AVConverterWriter::append(AVConverterContext* video, AVConverterContext* audio,
                               bool endWithSound) {
    while (!isQuit()) {
        for (AVConverterContext* each : {video, audio}) {
            const TimeCostStatistic cost(&readCost_);
            if (each && !readPacket(*each)) return false;
        }
        // By now each context has a packet waiting or is at its end, so the earlier of the two is
        // the next one for the file.
        const AVPacket* picture = video ? video->packet() : nullptr;
        const AVPacket* sound = audio ? audio->packet() : nullptr;
        if (!muxer_->prepared() && !startMuxer(video, audio)) return false;
        if (endWithSound ? !sound : !picture && !sound) return true;

        // At equal times the picture goes first.
        const bool soundFirst = sound && (!picture || sound->pts < picture->pts);
        if (!(soundFirst ? write(*audio, audioStream_) : write(*video, videoStream_))) return false;
        progress_->report(
            std::max(video ? video->endPosition() : 0, audio ? audio->endPosition() : 0));
    }
    return false;
}

bool AVConverterWriter::readPacket(AVConverterContext& from) {
    return from.readPacket() || !from.failed() ||
           fail(from.path() + " can't be read or encoded to its end",
                from.path() + ": " + from.cause());
}

bool AVConverterWriter::appendPicturesBefore(int64_t end, AVConverterContext& video) {
    std::vector<AVPacketPtr> later;
    while (!isQuit()) {
        if (!readPacket(video)) return false;
        // No picture is shown before it is decoded, so from a decoding time at or behind the end
        // nothing more can be shown before it. Pictures still held in `later` are dropped.
        if (!video.packet() || video.packet()->dts >= end) return true;
        later.push_back(newAVPacket());
        av_packet_move_ref(later.back().get(), video.packet());
        video.packetWritten();
        // With an end at 100 ms, a picture shown at 160 ms is held back. If one shown at 80 ms
        // follows, both are written in the order they were read; if none does, the held one isn't
        // needed.
        if (later.back()->pts >= end) continue;
        for (const AVPacketPtr& packet : later)  // which this one may refer to
            muxer_->write(packet.get(), videoStream_);
        later.clear();
    }
    return false;
}

bool AVConverterWriter::startMuxer(const AVConverterContext* video,
                                   const AVConverterContext* audio) {
    std::vector<AVStreamParameters> streams;
    std::vector<std::string> bsfs;
    const auto add = [&](const AVConverterContext* from) {
        // With -1, write() drops the packets of this stream, also those of later inputs that do
        // have it.
        if (!from || !from->packet()) return -1;
        const ConvertedStream stream = from->getStreamInfo();
        streams.push_back(stream.parameters);
        bsfs.push_back(stream.bsf);
        return int(streams.size()) - 1;
    };
    videoStream_ = add(video);
    audioStream_ = add(audio);
    if (streams.empty()) {
        const std::string& path = video ? video->path() : audio->path();
        return fail("open muxer failed", path + ": there is nothing that can be decoded");
    }
    return (muxer_->prepare(streams, bsfs) && muxer_->start()) ||
           fail("open muxer failed", output_->path() + ": " + muxer_->whyNotStarted());
}

bool AVConverterWriter::write(AVConverterContext& from, int stream) {
    const TimeCostStatistic cost(&writeCost_);
    const int status = stream < 0 ? 0 : muxer_->write(from.packet(), stream);
    from.packetWritten();
    return status >= 0 || fail("the output can't be written: " + avErrorString(status));
}

void AVConverterWriter::resetCost() {
    av_log(nullptr, AV_LOG_INFO, "read cost: %f sec, write cost: %f sec\n", double(readCost_) / 1e6,
           double(writeCost_) / 1e6);
    readCost_ = writeCost_ = 0;
}

bool AVConverterWriter::finishFile() {
    // A failed close ends the job here, before output_->finish() can present the file as done.
    if (const int status = muxer_->close(); status < 0)
        return fail("the output can't be written: " + avErrorString(status));
    const std::string error = output_->finish();
    return error.empty() || fail(error);
}

}  // namespace duzevuzuve
