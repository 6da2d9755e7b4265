#include "kestrom/jobs/convert/VideoConverterWriter.h"

#include <algorithm>

#include "kestrom/jobs/EncSettingFromMedia.h"
#include "kestrom/jobs/convert/AudioConverter.h"
#include "kestrom/jobs/convert/VideoConverter.h"

namespace duzevuzuve {

static int64_t nearestPicture(int64_t us, int fps) {
    return av_rescale(av_rescale(us, fps, AV_TIME_BASE), AV_TIME_BASE, fps);
}

bool VideoConverterWriter::writeFile() {
    if (!desc_) return fail("desc_ is nullptr");
    const int64_t total = desc_->checkInputs();
    if (desc_->inputs.empty()) return fail("input duration is invalid");
    if (total < 1)
        return failInput("input duration is invalid", desc_->inputs.front(),
                         desc_->inputs.front().whyEmpty());
    const VideoFormatID format = parseVideoFmt(desc_->outFile);
    if (format == kVideoUnsupported) return failFormat(desc_->outFile);
    const AudioFmtID audioFormat = getAudioFormat(format);

    AudioEncSetting asetting = desc_->asetting;
    VideoEncSetting vsetting = desc_->vsetting;
    JobInput& first = desc_->inputs.front();
    const auto heard = std::ranges::find_if(
        desc_->inputs, [](const JobInput& input) { return mediaInfo_AudioValid(input.info); });
    const bool hasAudio = heard != desc_->inputs.end();
    const bool hasVideo = mediaInfo_VideoValid(first.info);
    if (!hasAudio && !hasVideo) return fail("input has no audio or video stream");
    for (const JobInput& input : desc_->inputs)
        if (const std::string error = input.findMissingDecoder(); !error.empty())
            return fail(error);
    if (hasAudio) checkAudioEncSettingForConverter(asetting, *heard, audioFormat);
    if (hasVideo) checkVideoEncSettingForConverter(vsetting, first, format);
    if (!begin(*desc_, get_videoconverter_muxer_name(format), total)) return false;

    int64_t offset = 0;
    std::shared_ptr<AudioConverter> soundBefore;
    std::shared_ptr<VideoConverter> picturesBefore;
    for (JobInput& input : desc_->inputs) {
        const bool last = &input == &desc_->inputs.back();
        std::shared_ptr<AudioConverter> audio;
        std::shared_ptr<VideoConverter> video;
        if (hasAudio) {
            // Among others, a piece without sound is silent.
            const int64_t silence =
                desc_->inputs.size() > 1 ? input.getRealEnd() - input.trim.getStartUs() : 0;
            audio = std::make_shared<AudioConverter>(input, audioFormat, asetting, stopQuery(),
                                                     silence);
            if (!audio->prepareConvert())
                return failInput("failed to prepare audio converter", input,
                                 "it has no sound that can be read");
            audio->follow(soundBefore.get(), offset, last);
        }
        // Where pictures are counted, each piece begins with a whole one.
        const int64_t place = hasVideo && countsPictures(format)
                                  ? nearestPicture(offset, vsetting.framerate)
                                  : offset;
        if (hasVideo) {
            video = std::make_shared<VideoConverter>(
                input, format, vsetting, stopQuery(),
                getRhythmFilter(desc_->vsetting.framerate, vsetting, input.info, format),
                picturesBefore ? picturesBefore->layout() : PictureLayout(),
                !picturesBefore && !last);
            if (!video->prepareConvert())
                return failInput("failed to prepare video converter", input,
                                 "it has no pictures that can be read");
            video->follow(picturesBefore.get(), place, last);
        }
        AVConverterContext pictures(video, place, input, 0);
        AVConverterContext sound(audio, offset, input, 0);
        if (!append(&pictures, &sound)) return false;
        const int64_t end = std::max(video ? video->end() : 0, audio ? audio->end() : 0);
        // The last picture may stand beyond the cut.
        offset += std::min(end - offset, input.trim.getDuration());
        soundBefore = audio;
        picturesBefore = video;
    }
    return true;
}

}  // namespace duzevuzuve
