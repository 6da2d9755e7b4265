#include "kestrom/jobs/convert/VideoRelooper.h"

#include <algorithm>

#include "kestrom/core/TimeCost.h"
#include "kestrom/jobs/EncSettingFromMedia.h"
#include "kestrom/jobs/convert/VideoConverter.h"

namespace duzevuzuve {
namespace {

// The packets of one input over and over: each pass begins where the last one ended.
class LoopedConverter : public PacketConverter {
public:
    using Open = std::function<std::shared_ptr<PacketConverter>()>;

    // No picture stands beyond the end.
    LoopedConverter(Open open, const JobInput& input, int64_t frameDuration, int64_t end)
        : open_(std::move(open)), input_(input), frameDuration_(frameDuration), end_(end) {
        startPass(0);
    }

    bool readPkt(AVPacket* packet, bool& got) override {
        if (!pass_->readPacket() && !pass_->failed()) {
            startPass(pass_->endPosition());
            pass_->readPacket();
        }
        got = pass_->packet() != nullptr;
        // Also when a whole pass gives nothing: it would go on for ever.
        if (!got) return fail(pass_->failed() ? pass_->cause() : "it has no picture in the range");
        av_packet_move_ref(packet, pass_->packet());
        pass_->packetWritten();
        const int64_t left = std::max(end_ - packet->pts, frameDuration_);
        // An encoder takes pictures for equally long. Here the last one stands to the end.
        packet->duration = hasLongStands(input_.info) ? left : std::min(packet->duration, left);
        return true;
    }
    ConvertedStream getStreamInfo() const override { return pass_->getStreamInfo(); }

private:
    void startPass(int64_t at) { pass_.emplace(open_(), at, input_, frameDuration_); }

    const Open open_;
    const JobInput input_;
    const int64_t frameDuration_;
    const int64_t end_;
    std::optional<AVConverterContext> pass_;
};

}  // namespace

bool VideoRelooper::writeFile() {
    setThreadPriority(kThreadPriorityMax);
    const TimeCost cost("VideoRelooper");
    if (!desc_) return fail("desc is nullptr");
    JobInput& film = desc_->video;
    if (!desc_->inputs.empty())
        av_log(nullptr, AV_LOG_INFO, "VideoRelooper: audio %s\n", desc_->inputs[0].path.c_str());
    av_log(nullptr, AV_LOG_INFO, "VideoRelooper: video %s\n", film.path.c_str());

    constexpr int64_t kShortest = 10001;
    const int64_t total = desc_->checkInputs();
    if (total < kShortest || film.getRealEnd() - film.trim.getStartUs() < kShortest)
        return fail("video input duration or audio input duration is invalid");
    if (!mediaInfo_AudioValid(desc_->inputs[0].info) || !mediaInfo_VideoValid(film.info))
        return fail("audio input has audio stream or video input has video stream");
    if (!chooseFormats()) return failFormat(desc_->outFile);

    JobDesc files = *desc_;
    files.inputs.push_back(film);
    if (!begin(files, get_videoconverter_muxer_name(videoFormat_), total)) return false;

    const int64_t frameDuration = 1000000 / std::max(vsetting_.framerate, 1);
    const auto looped = std::make_shared<LoopedConverter>([this] { return openVideo(); }, film,
                                                          frameDuration, total);
    AVConverterContext pictures(looped, 0, JobInput(film.path), frameDuration);
    int64_t offset = 0;
    for (const JobInput& input : desc_->inputs) {
        const auto converter = openAudio(input, offset);
        if (!converter) return false;
        AVConverterContext sound(converter, offset, input, 0);
        if (!append(&pictures, &sound, true)) return false;
        offset = encodedSound_ ? encodedSound_->end() : sound.endPosition();
    }
    return appendPicturesBefore(offset, pictures);
}

bool VideoRelooper::chooseFormats() {
    videoFormat_ = parseVideoFmt(desc_->outFile);
    if (videoFormat_ != kVideoMov && videoFormat_ != kVideoMp4) return false;
    audioFormat_ = getAudioFormat(videoFormat_);
    vsetting_ = {};
    asetting_ = {};
    encodedSound_.reset();
    checkVideoEncSettingForConverter(vsetting_, desc_->video, videoFormat_);
    checkAudioEncSettingForConverter(asetting_, desc_->inputs[0], audioFormat_);
    // Pictures that refer to later ones keep these in the film, though the sound ends before them.
    if (hasLongStands(desc_->video.info)) vsetting_.maxbframes = 0;
    return true;
}

std::shared_ptr<PacketConverter> VideoRelooper::openVideo() {
    JobInput& film = desc_->video;
    if (!mediaInfo_NeedTranscodeVideo(film.info) && mediaInfo_AllPicturesTimed(film.info) &&
        !film.needTrim() && !hasLongStands(film.info) && film.canFollowOthers())
        return copyStream(film, false);
    auto converter = std::make_shared<VideoConverter>(film, videoFormat_, vsetting_, stopQuery());
    if (converter->prepareConvert()) return converter;
    fail("failed to prepare video converter");
    return nullptr;
}

std::shared_ptr<PacketConverter> VideoRelooper::openAudio(const JobInput& input, int64_t offset) {
    if (!mediaInfo_NeedTranscodeAudio(input.info) && desc_->inputs.size() == 1)
        return copyStream(input, true);
    auto converter = std::make_shared<AudioConverter>(input, audioFormat_, asetting_, stopQuery());
    if (!converter->prepareConvert()) {
        failInput("failed to prepare audio converter", input, "it has no sound that can be read");
        return nullptr;
    }
    converter->follow(encodedSound_.get(), offset, &input == &desc_->inputs.back());
    return encodedSound_ = std::move(converter);
}

std::shared_ptr<PacketConverter> VideoRelooper::copyStream(const JobInput& input, bool audio) {
    auto converter = DemuxerConverter::create(input, audio);
    if (!converter) fail("failed to create demuxer for input file");
    return converter;
}

}  // namespace duzevuzuve
