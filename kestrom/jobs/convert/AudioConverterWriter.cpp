#include "kestrom/jobs/convert/AudioConverterWriter.h"

#include "kestrom/jobs/convert/AudioConverter.h"

namespace duzevuzuve {

bool AudioConverterWriter::writeFile() {
    if (!desc_) return fail("desc_ is nullptr");
    const int64_t total = desc_->checkInputs();
    if (desc_->inputs.empty()) return fail("input duration is invalid");
    if (total < 1)
        return failInput("input duration is invalid", desc_->inputs.front(),
                         desc_->inputs.front().whyEmpty());
    AudioEncSetting setting = desc_->asetting;
    const AudioFmtID format = parseAudioFmt(desc_->outFile, setting.amrwb);
    if (format == kAudioUnsupported) return failFormat(desc_->outFile);
    if (!begin(*desc_, get_audioconverter_muxer_name(format), total)) return false;

    std::shared_ptr<AudioConverter> before;
    for (JobInput& input : desc_->inputs) {
        if (!mediaInfo_AudioValid(input.info))
            return failInput("input has no audio stream", input, "it has no sound");
        if (&input == &desc_->inputs.front())
            checkAudioEncSettingForConverter(setting, input, format);
        const auto converter =
            std::make_shared<AudioConverter>(input, format, setting, stopQuery());
        if (!converter->prepareConvert())
            return failInput("failed to prepare audio converter", input,
                             "it has no sound that can be read");
        const int64_t offset = before ? before->end() : 0;
        converter->follow(before.get(), offset, &input == &desc_->inputs.back());
        AVConverterContext sound(converter, offset, input, 0);
        if (!append(nullptr, &sound)) return false;
        before = converter;
    }
    return true;
}

}  // namespace duzevuzuve
