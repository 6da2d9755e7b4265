#include "kestrom/jobs/convert/EncodeOptions.h"

#include "kestrom/core/StringUtils.h"
#include "kestrom/jobs/EncSettingFromMedia.h"
#include "kestrom/jobs/FrameEncoder.h"
#include "kestrom/media/filter/FilterDescriptions.h"

namespace duzevuzuve {
namespace {

// Empty where the output's name is enough for the tool.
std::string commandLineEncoder(AudioFmtID format, const AudioEncSetting& setting) {
    const bool deep = setting.bitdepth == 24 || setting.bitdepth == 32;
    switch (format) {
        case kAudioFlac:
        case kAudioAmrNb:
        case kAudio3gp:
            return {};
        case kAudioWav:
        case kAudioAiff:
            if (!deep) return {};
            [[fallthrough]];
        default:
            return get_audioconverter_codec_name(format, setting.vbr, setting.bitdepth);
    }
}

// The tool's encoders know nothing of their pictures' colours. What a source leaves open stays so.
void addColorOptions(CmdTable& table, const MediaInfo& source) {
    const auto add = [&table](const char* name, int value, int unspecified) {
        if (value != unspecified) table.addPairOption(name, std::to_string(value));
    };
    const bool limited = source.colorRange == AVCOL_RANGE_JPEG;  // by getPictureFilters()
    add("-color_range", limited ? AVCOL_RANGE_MPEG : source.colorRange, AVCOL_RANGE_UNSPECIFIED);
    add("-color_primaries", source.colorPrimaries, AVCOL_PRI_UNSPECIFIED);
    add("-color_trc", source.colorTrc, AVCOL_TRC_UNSPECIFIED);
    add("-colorspace", encodedColorSpace(source.colorSpace), AVCOL_SPC_UNSPECIFIED);
}

}  // namespace

void addAudioEncCmdTable(CmdTable& table, const MediaInfo* source, AudioFmtID format,
                         const std::string& filterOption, std::string filters,
                         const AudioEncSetting& setting) {
    const int channels = check_audioconverter_channel(source, format, setting.channels);
    const std::string mix = source ? getDownmixFilter(source->channels, channels) : "";
    if (!mix.empty()) appendFilterString(filters, ",", mix);
    if (format == kAudioFlac) appendFilterString(filters, ",", "aformat=s16");
    if (!filters.empty()) table.addPairOption(filterOption, filters);
    addAudioCodecCmdTable(table, source, format, setting);
}

void addAudioCodecCmdTable(CmdTable& table, const MediaInfo* source, AudioFmtID format,
                           const AudioEncSetting& setting) {
    if (const std::string encoder = commandLineEncoder(format, setting); !encoder.empty())
        table.addPairOption("-acodec", encoder);
    const int rate = check_audioconverter_samplerate(source, format, setting.samplerate);
    const int channels = check_audioconverter_channel(source, format, setting.channels);
    table.addAudioFormatOption(rate, channels);

    const AudioQuality quality = get_audioconverter_bitrate(
        format, setting.vbr, av_clipl_int32(setting.bitrate), rate, channels);
    if (quality.useQuality) {
        const bool ownScale = format == kAudioMp3 || format == kAudioOgg;
        table.addPairOption(ownScale ? "-q:a" : "-vbr", std::to_string(quality.quality));
    } else if (format == kAudioOpus) {
        table.addPairOption("-vbr", setting.vbr ? "on" : "off");
    }
    table.addCodecBitrateOption(quality.bitRate, true);
}

std::string getRotationFilter(const MediaInfo& source, VideoFormatID format) {
    return getFFmpegImageRotateDesc(
        nullptr, carriesRotation(format) ? kOrientation0 : VideoOrientation(source.rotation));
}

std::string getPictureFilters(const MediaInfo& source, VideoFormatID format,
                              VideoEncSetting setting) {
    const int asked = setting.framerate;
    fitVideoEncSetting(setting, source, format);
    std::string filters;
    const auto add = [&filters](const std::string& filter) {
        if (filter != "null") appendFilterString(filters, ",", filter);
    };
    add(getRhythmFilter(asked, setting, source, format));
    // Left to itself, the tool limits the range of some formats only, and of others when it scales.
    if (source.colorRange == AVCOL_RANGE_JPEG)
        add("scale=in_range=full:out_range=limited,format=yuv420p");
    add(getRotationFilter(source, format));
    return filters.empty() ? "null" : filters;
}

void addVideoEncCmdTable(CmdTable& table, const MediaInfo& source, VideoFormatID format,
                         VideoEncSetting setting) {
    const auto orientation = VideoOrientation(source.rotation);
    fitVideoEncSetting(setting, source, format);
    checkVideoCodecName(setting, format, source);
    if (!carriesRotation(format) && isQuarterTurned(orientation))
        std::swap(setting.width, setting.height);
    table.addVideoEncParaOption(setting);
    addColorOptions(table, source);
    if (setting.codecname == "libx265")  // it logs past FFmpeg
        table.addPairOption("-x265-params", "log-level=error");
    for (const auto& [name, value] : getEncoderOptions(format))
        table.addPairOption("-" + name, value);
    if (carriesRotation(format)) table.addOriention(orientation);
    // Its sound begins with the encoder's padding. For that, all pictures but the first would be
    // moved, though none needs room for others that are decoded before it.
    if (get_videoconverter_muxer_name(format) == "avi" && setting.maxbframes == 0)
        table.addPairOption("-avoid_negative_ts", "disabled");
}

void addClockCmdTable(CmdTable& table, VideoFormatID format) {
    table.addPairOption("-vsync", "vfr");
    if (!countsPictures(format)) table.addPairOption("-enc_time_base", "1:90000");
}

void addOutFormatCmdTable(CmdTable& table, VideoFormatID format) {
    if (const std::string name = getCommandLineFormat(format); !name.empty())
        table.addPairOption("-f", name);
}

}  // namespace duzevuzuve
