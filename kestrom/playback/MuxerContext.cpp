/*
 * Holds at most one packet of each stream and writes the earlier one, which interleaves the file.
 * A cycle is prepareData, which fills empty slots, then muxData, which acts only when both streams
 * have a packet or have ended. The first such cycle also starts the file, and the muxer is closed
 * once both streams are used up. Failures go to the shared outcome, which ends the work through
 * checkMuxStatus; finishFile comes last.
 */
#include "kestrom/playback/MuxerContext.h"

#include "kestrom/core/PathUtils.h"

namespace duzevuzuve {

void StreamMuxingContext::getPacket(const PlayPeriod& period) {
    // A packet that still waits to be written must not be overwritten, and an ended stream isn't
    // asked again.
    if (ready()) return;
    // Keeps this value when there is no stream, so the first call marks it as ended.
    auto status = MediaRenderStatus::kEndOfStream;
    if (stream_) pending_ = stream_->getPacket(period, status, true);
    if (status != MediaRenderStatus::kEndOfStream) return;
    ended_ = true;
    av_log(nullptr, AV_LOG_INFO, "MuxerDevice end of stream:%d\n", index_);
}

void StreamMuxingContext::addstream(std::vector<AVStreamParameters>& parameters,
                                    std::vector<std::string>& bsfs) {
    // A stream that ended before its first packet gets no place in the file, and index_ stays -1.
    if (!pending_) return;
    index_ = int(parameters.size());
    stream_->getStreamParameter(parameters.emplace_back());
    bsfs.push_back(stream_->getBsf());
}

int StreamMuxingContext::writeMuxer(AVStreamMuxer& muxer) {
    const int status = muxer.write(pending_.get(), index_);
    pending_.reset();
    return status;
}

MuxerContext::MuxerContext(std::shared_ptr<ExportOutcome> outcome,
                           std::shared_ptr<MuxerStream> audio, std::shared_ptr<MuxerStream> video,
                           std::shared_ptr<ExportSetting> setting)
    : outcome_(std::move(outcome)),
      setting_(std::move(setting)),
      video_(std::move(video)),
      audio_(std::move(audio)) {
    av_log(nullptr, AV_LOG_INFO, "%s %s gifFile\n", setting_->path.c_str(),
           setting_->exportType == kExportGif ? "is" : "is not");
}

void MuxerContext::createFile() {
    file_ = std::make_unique<platform::FileReplacement>(translateFilePath(setting_->path));
    if (const int error = file_->create()) fail("AVMuxerStartError", describeError(error));
    muxer_ = std::make_unique<AVStreamMuxer>(file_->partPath());
}

void MuxerContext::prepareData(const PlayPeriod& period) {
    if (checkMuxStatus()) video_.getPacket(period);
    if (checkMuxStatus()) audio_.getPacket(period);
    const bool goesOn = checkMuxStatus();
    // Set anew in each cycle, so the limit is back once the other stream is ready or the export is
    // over.
    if (video_.stream()) video_.stream()->setUnlimited(goesOn && !audio_.ready());
    if (audio_.stream()) audio_.stream()->setUnlimited(goesOn && !video_.ready());
}

void MuxerContext::muxData() {
    if (!checkMuxStatus() || !video_.ready() || !audio_.ready()) return;
    if (started_ || startFile()) writeNext();
}

// The header needs every stream's parameters, which encoders give just before their first packet.
bool MuxerContext::startFile() {
    std::vector<AVStreamParameters> parameters;
    std::vector<std::string> bsfs;
    video_.addstream(parameters, bsfs);
    audio_.addstream(parameters, bsfs);
    if (parameters.empty()) {
        fail("AVMuxerStartError", "there is nothing to write");
        return false;
    }
    started_ = muxer_->prepare(parameters, bsfs) && muxer_->start();
    if (!started_) fail("AVMuxerStartError", muxer_->whyNotStarted());
    return started_;
}

void MuxerContext::writeNext() {
    const AVPacket* video = video_.pending();
    const AVPacket* audio = audio_.pending();
    int status = 0;
    // At equal times audio goes first: with both at 40000 the audio packet is written now and the
    // video packet in a later cycle. When one stream has ended, the other goes on alone.
    if (video && (!audio || video->dts < audio->dts)) {
        status = video_.writeMuxer(*muxer_);
    } else if (audio) {
        status = audio_.writeMuxer(*muxer_);
    } else {
        status = muxer_->close();
        ended_ = true;
    }
    if (status < 0) fail("AVMuxerWriteError", describeError(status));
    muxingPts_ = std::max<int64_t>(muxer_->getMaxPts(), 0);
}

bool MuxerContext::finishFile() {
    const bool complete = ended_ && !outcome_->isKnown();
    // The muxer writes the part file, so it has to be gone before finish puts that file in its
    // place.
    muxer_ = nullptr;
    const int error = complete ? file_->finish() : 0;
    file_ = nullptr;
    if (error) fail("AVMuxerWriteError", describeError(error));
    return complete && !error;
}

void MuxerContext::fail(const char* code, const std::string& reason) {
    outcome_->fail({code, setting_->path + ": " + reason});
}

}  // namespace duzevuzuve
