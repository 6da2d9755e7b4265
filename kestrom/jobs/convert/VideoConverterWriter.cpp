#include "kestrom/jobs/convert/VideoConverterWriter.h"

#include "kestrom/jobs/EncSettingFromMedia.h"
#include "kestrom/jobs/convert/AudioConverter.h"
#include "kestrom/jobs/convert/VideoConverter.h"

namespace duzevuzuve {

bool VideoConverterWriter::writeFile() {
    if (!desc_) return fail("desc_ is nullptr");
    const int64_t total = desc_->checkInputs();
    if (total < 1) return fail("input duration is invalid");
    const VideoFormatID format = parseVideoFmt(desc_->outFile);
    if (format == kVideoUnsupported) return fail("output format is not supported");
    const AudioFmtID audioFormat = getAudioFormat(format);

    AudioEncSetting asetting = desc_->asetting;
    VideoEncSetting vsetting = desc_->vsetting;
    const int64_t frameDuration = 1000000 / std::max(vsetting.framerate, 1);
    JobInput& first = desc_->inputs.front();
    const bool hasAudio = mediaInfo_AudioValid(first.info);
    const bool hasVideo = mediaInfo_VideoValid(first.info);
    if (!hasAudio && !hasVideo) return fail("input has no audio or video stream");
    if (hasAudio) checkAudioEncSettingForConverter(asetting, first, audioFormat);
    if (hasVideo) checkVideoEncSettingForConverter(vsetting, first, format);
    if (!begin(*desc_, get_videoconverter_muxer_name(format), total)) return false;

    int64_t offset = 0;
    PictureLayout layout;  // of the first pictures, and so of all
    std::shared_ptr<AudioConverter> soundBefore;
    for (const JobInput& input : desc_->inputs) {
        std::shared_ptr<AudioConverter> audio;
        std::shared_ptr<VideoConverter> video;
        if (hasAudio) {
            audio = std::make_shared<AudioConverter>(input, audioFormat, asetting, stopQuery());
            if (!audio->prepareConvert()) return fail("failed to prepare audio converter");
            audio->follow(soundBefore.get(), offset, &input == &desc_->inputs.back());
        }
        if (hasVideo) {
            video = std::make_shared<VideoConverter>(
                input, format, vsetting, stopQuery(),
                getRhythmFilter(desc_->vsetting.framerate, vsetting, input.info, format), layout);
            if (!video->prepareConvert()) return fail("failed to prepare video converter");
        }
        AVConverterContext pictures(video, offset, input, frameDuration);
        AVConverterContext sound(audio, offset, input, 0);
        if (!append(&pictures, &sound)) return false;
        const int64_t end = std::max(pictures.endPosition(), audio ? audio->end() : 0);
        // The last picture may stand beyond the cut.
        offset += std::min(end - offset, input.trim.getDuration());
        soundBefore = audio;
        if (video) layout = video->layout();
    }
    return true;
}

}  // namespace duzevuzuve
