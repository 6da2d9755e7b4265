#include "kestrom/jobs/convert/AudioConverterWriter.h"

#include "kestrom/jobs/convert/AudioConverter.h"

namespace duzevuzuve {

bool AudioConverterWriter::writeFile() {
    if (!desc_) return fail("desc_ is nullptr");
    const int64_t total = desc_->checkInputs();
    if (total < 1) return fail("input duration is invalid");
    AudioEncSetting setting = desc_->asetting;
    const AudioFmtID format = parseAudioFmt(desc_->outFile, setting.amrwb);
    if (format == kAudioUnsupported) return fail("output format is not supported");
    if (!begin(*desc_, get_audioconverter_muxer_name(format), total)) return false;

    int64_t offset = 0;
    for (JobInput& input : desc_->inputs) {
        if (!mediaInfo_AudioValid(input.info)) return fail("input has no audio stream");
        if (&input == &desc_->inputs.front())
            checkAudioEncSettingForConverter(setting, input, format);
        const auto converter =
            std::make_shared<AudioConverter>(input, format, setting, stopQuery());
        if (!converter->prepareConvert()) return fail("failed to prepare audio converter");
        AVConverterContext sound(converter, offset, input, 0);
        if (!append(nullptr, &sound)) return false;
        offset = sound.endPosition();
    }
    return true;
}

}  // namespace duzevuzuve
