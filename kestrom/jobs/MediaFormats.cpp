/*
 * Turns an output file's extension into a format number, and that number into the codec, encoder,
 * muxer and sample format to write it with. Two tables hold a row for each format; row looks a
 * number up, and a number outside the table gets a fallback. Channels, sample rate and bit rate
 * are fitted to the format. Settle the first two before the third, since
 * get_audioconverter_bitrate counts on both. needTranscodeAudio and needTranscodeVideo compare a
 * source with the row to tell whether its streams can be copied.
 */
#include "kestrom/jobs/MediaFormats.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <iterator>
#include <span>

#include "kestrom/core/PathUtils.h"
#include "kestrom/core/StringUtils.h"

namespace duzevuzuve {
namespace {

// A number from the enum is the index of its row, so a row added or moved here needs the same
// change in AudioFmtID and in channelSupport.
struct AudioFormat {
    const char* extensions;  // with a blank behind each
    AVCodecID codec;
    const char* encoder;
    const char* muxer;
    AVSampleFormat sampleFormat;
};

// In the order of AudioFmtID. PCM codecs, and AAC's encoder, depend on the setting as well.
constexpr AudioFormat kAudioFormats[] = {
    {".mp3 ", AV_CODEC_ID_MP3, "libmp3lame", "mp3", AV_SAMPLE_FMT_FLTP},
    {".aac ", AV_CODEC_ID_AAC, "aac", "", AV_SAMPLE_FMT_FLTP},
    {".m4a .mp4 ", AV_CODEC_ID_AAC, "aac", "ipod", AV_SAMPLE_FMT_FLTP},
    {".wma ", AV_CODEC_ID_WMAV2, "wmav2", "asf", AV_SAMPLE_FMT_FLTP},
    {".opus ", AV_CODEC_ID_OPUS, "libopus", "", AV_SAMPLE_FMT_FLT},
    {".ac3 ", AV_CODEC_ID_AC3, "ac3", "ac3", AV_SAMPLE_FMT_FLTP},
    {".ogg ", AV_CODEC_ID_VORBIS, "libvorbis", "ogg", AV_SAMPLE_FMT_FLTP},
    {".wav ", AV_CODEC_ID_PCM_S16LE, "pcm_s16le", "wav", AV_SAMPLE_FMT_S16},
    {".flac ", AV_CODEC_ID_FLAC, "flac", "flac", AV_SAMPLE_FMT_S16},
    {".aiff ", AV_CODEC_ID_PCM_S16BE, "pcm_s16be", "aiff", AV_SAMPLE_FMT_S16},
    {".amr ", AV_CODEC_ID_AMR_NB, "libopencore_amrnb", "amr", AV_SAMPLE_FMT_S16},
    {"", AV_CODEC_ID_AMR_WB, "libvo_amrwbenc", "amr", AV_SAMPLE_FMT_S16},
    {".3gp ", AV_CODEC_ID_AMR_NB, "libopencore_amrnb", "3gp", AV_SAMPLE_FMT_S16},
    {"", AV_CODEC_ID_MP2, "mp2", "vob", AV_SAMPLE_FMT_S16},
};

// The codec takes what the setting or the source has: H.264 or HEVC.
constexpr const char* kEither = nullptr;

// Where the encoder is kEither, the codec stands as H.264, so whoever asks for the codec gets
// H.264 even when get_videoconverter_codec_name picks libx265.
struct VideoFormat {
    const char* extensions;
    const char* encoder;
    AVCodecID codec;
    AVCodecID alsoHolds;  // besides the codec
    const char* muxer;
    bool nameMuxer;  // a command line wouldn't find it by the output's name
    AudioFmtID audio;
};

// In the order of VideoFormatID.
constexpr VideoFormat kVideoFormats[] = {
    {".3gp ", "libx264", AV_CODEC_ID_H264, AV_CODEC_ID_NONE, "3gp", false, kAudioAac},
    {".asf ", "msmpeg4", AV_CODEC_ID_MSMPEG4V3, AV_CODEC_ID_NONE, "asf", false, kAudioWma},
    {".asx ", "msmpeg4v2", AV_CODEC_ID_MSMPEG4V2, AV_CODEC_ID_NONE, "asf", true, kAudioMp3},
    {".avi ", "mpeg4", AV_CODEC_ID_MPEG4, AV_CODEC_ID_NONE, "avi", false, kAudioMp3},
    {".divx ", "mpeg4", AV_CODEC_ID_MPEG4, AV_CODEC_ID_NONE, "avi", true, kAudioMp3},
    {".f4v ", "libx264", AV_CODEC_ID_H264, AV_CODEC_ID_NONE, "flv", true, kAudioAac},
    {".flv ", "libx264", AV_CODEC_ID_H264, AV_CODEC_ID_NONE, "flv", false, kAudioAac},
    {".m4v ", "libx264", AV_CODEC_ID_H264, AV_CODEC_ID_NONE, "ipod", false, kAudioAac},
    {".mkv ", kEither, AV_CODEC_ID_H264, AV_CODEC_ID_NONE, "matroska", false, kAudioAac},
    {".mov ", kEither, AV_CODEC_ID_H264, AV_CODEC_ID_NONE, "mov", false, kAudioAac},
    {".mp4 ", kEither, AV_CODEC_ID_H264, AV_CODEC_ID_NONE, "mp4", false, kAudioAac},
    {".mpg ", "mpeg2video", AV_CODEC_ID_MPEG2VIDEO, AV_CODEC_ID_NONE, "mpeg", true, kAudioMp2},
    {".mts ", "mpeg2video", AV_CODEC_ID_MPEG2VIDEO, AV_CODEC_ID_NONE, "mpegts", true, kAudioMp2},
    {".rm .rmvb ", "rv20", AV_CODEC_ID_RV20, AV_CODEC_ID_NONE, "rm", true, kAudioAc3},
    {".ts ", kEither, AV_CODEC_ID_H264, AV_CODEC_ID_NONE, "mpegts", false, kAudioAac},
    {".vob ", "mpeg2video", AV_CODEC_ID_MPEG2VIDEO, AV_CODEC_ID_NONE, "vob", false, kAudioMp2},
    {".webm ", "libvpx", AV_CODEC_ID_VP8, AV_CODEC_ID_VP9, "webm", false, kAudioOgg},
    {".wmv ", "wmv2", AV_CODEC_ID_WMV2, AV_CODEC_ID_WMV3, "asf", false, kAudioWma},
};

// The format's row; null for numbers that are none.
template <class Format, size_t n>
const Format* row(const Format (&formats)[n], int id) {
    // The -1 of findByExtension ends here as null, so a parsed format can be passed on without
    // testing it.
    return id >= 0 && size_t(id) < n ? &formats[id] : nullptr;
}

// Searches for the extension with its dot and a blank behind, so that only whole entries match:
// .mp4 is found behind .m4a in the same row, while .rmv isn't found in .rmvb. An empty suffix
// would leave a lone blank, which the first row holds, hence the test of the size.
template <class Format, size_t n>
int findByExtension(const Format (&formats)[n], const std::string& path, const char* kind) {
    const std::string extension = findSuffix(path);
    const std::string entry = extension + " ";
    for (size_t i = 0; i < n; ++i)
        if (extension.size() > 1 &&
            std::string(formats[i].extensions).find(entry) != std::string::npos)
            return int(i);
    av_log(nullptr, AV_LOG_ERROR, "%s format %s is no support\n", kind, stringPtr(extension));
    return -1;
}

// Bit k: k + 1 channels.
constexpr uint8_t channelSupport[] = {
    0b00000011, 0b11111111, 0b11111111, 0b00000011, 0b11110011, 0b00111111, 0b11110011,
    0b11111111, 0b11110011, 0b11111111, 0b00000001, 0b00000001, 0b00000001, 0b00000011,
};

constexpr int mp3_support_rate[] = {44100, 48000, 32000, 22050, 24000, 16000, 11025, 12000, 8000};
constexpr int aac_support_rate[] = {96000, 88200, 64000, 48000, 44100, 32000,
                                    24000, 22050, 16000, 12000, 11025, 8000};
constexpr int wma_support_rate[] = {8000, 11025, 16000, 22050, 24000, 32000, 44100, 48000};
constexpr int ac3_support_rate[] = {32000, 44100, 48000};
constexpr int flac_support_rate[] = {8000,  16000, 22050, 24000,  32000, 44100,
                                     48000, 88200, 96000, 176400, 192000};
constexpr int opus_support_rate[] = {48000, 24000, 16000, 12000, 8000};
constexpr int mp2_support_rate[] = {44100, 48000, 32000, 22050, 24000, 16000};

// In bit/s, from the lowest quality to the highest.
constexpr int mp3_brs_vbr[] = {65000,  85000,  100000, 115000, 130000,
                               165000, 175000, 190000, 225000, 245000};
constexpr int aac_brs_vbr[] = {32000, 40000, 56000, 72000, 112000};
constexpr int ogg_brs[] = {56000,  75000,  96000,  115000, 128000, 160000,
                           182000, 208000, 240000, 300000, 350000};
constexpr int amrnb_brs[] = {4750, 5150, 5900, 6700, 7400, 7950, 10200, 12200};
constexpr int amrwb_brs[] = {6600, 8850, 12650, 14250, 15850, 18250, 19850, 23050, 23850};
constexpr int mp2_brs[] = {0,      32000,  48000,  56000,  64000,  80000,  96000, 112000,
                           128000, 160000, 192000, 224000, 256000, 320000, 384000};
// For sample rates below 32000, where MPEG audio has a list of lower bit rates of its own.
constexpr int mp2_low_rate_brs[] = {0,     8000,  16000, 24000,  32000,  40000,  48000, 56000,
                                    64000, 80000, 96000, 112000, 128000, 144000, 160000};

// The first of the nearest entries.
int nearest(std::span<const int> table, int value) {
    const auto distance = [value](int a, int b) {
        return std::abs(int64_t{a} - value) < std::abs(int64_t{b} - value);
    };
    return int(std::min_element(table.begin(), table.end(), distance) - table.begin());
}

bool isAac(AudioFmtID format) {
    return format == kAudioAac || format == kAudioM4a;
}

// The only AAC encoder with a quality scale; FFmpeg can be built without it.
bool usesFdkAac(AudioFmtID format, bool vbr) {
    static const bool present = avcodec_find_encoder_by_name("libfdk_aac") != nullptr;
    return isAac(format) && vbr && present;
}

}  // namespace

// The extension can't tell the two kinds of AMR apart, so amrwb does; for other extensions it has
// no effect. An unknown extension comes back as -1 in the enum.
AudioFmtID parseAudioFmt(const std::string& path, bool amrwb) {
    const int format = findByExtension(kAudioFormats, path, "audio");
    return format == kAudioAmrNb && amrwb ? kAudioAmrWb : AudioFmtID(format);
}

VideoFormatID parseVideoFmt(const std::string& path) {
    return VideoFormatID(findByExtension(kVideoFormats, path, "video"));
}

AudioFmtID getAudioFormat(VideoFormatID format) {
    const VideoFormat* video = row(kVideoFormats, format);
    return video ? video->audio : kAudioUnsupported;
}

// A count of 0 means the source's, and 2 if that isn't known either. A count that the format can't
// hold becomes mono for the AMR formats and stereo for the rest.
int check_audioconverter_channel(const MediaInfo* source, AudioFmtID format, int channels) {
    if (channels == 0 && source) channels = source->channels;
    if (channels == 0) channels = 2;
    const bool known = row(kAudioFormats, format) && channels >= 1 && channels <= 8;
    // known has to come first: it keeps the index inside the table and the shift between 0 and 7.
    // AC-3 with 6 channels reads bit 5, which is set, and keeps them; with 7 it reads bit 6, which
    // isn't, and gets 2.
    if (known && channelSupport[format] >> (channels - 1) & 1) return channels;
    return format == kAudioAmrNb || format == kAudioAmrWb || format == kAudio3gp ? 1 : 2;
}

int check_audioconverter_samplerate(const MediaInfo* source, AudioFmtID format, int rate) {
    if (rate == 0 && source) rate = source->sampleRate;
    if (rate == 0) rate = 44100;
    const auto oneOf = [rate](std::span<const int> rates, int otherwise) {
        // A rate off the list goes to the format's fallback and not to the nearest: 96000 for MP3
        // gives 44100, not 48000.
        return std::find(rates.begin(), rates.end(), rate) != rates.end() ? rate : otherwise;
    };
    const int chosen = [&] {
        switch (format) {
            case kAudioMp3:
                return oneOf(mp3_support_rate, 44100);
            case kAudioAac:
            case kAudioM4a:
                return oneOf(aac_support_rate, 44100);
            case kAudioWma:
                return oneOf(wma_support_rate, 44100);
            case kAudioAc3:
                // Takes the nearest instead: 22050 becomes 32000 and 96000 becomes 48000.
                return ac3_support_rate[nearest(ac3_support_rate, rate)];
            case kAudioOpus:
                return oneOf(opus_support_rate, 48000);
            case kAudioOgg:
            case kAudioWav:
            case kAudioAiff:
                return rate;
            case kAudioFlac:
                return oneOf(flac_support_rate, 44100);
            case kAudioAmrNb:
            case kAudio3gp:
                return 8000;
            case kAudioAmrWb:
                return 16000;
            case kAudioMp2:
                return oneOf(mp2_support_rate, 44100);
            default:
                return 44100;
        }
    }();
    av_log(nullptr, AV_LOG_INFO, "dst_rate = %d\n", chosen);
    return chosen;
}

// Answers with a step on the encoder's quality scale or with a bit rate, and leaves the other at
// 0. A bitRate of 0 stands for the format's default. sampleRate must not be 0, as the limit for
// AAC divides by it.
AudioQuality get_audioconverter_bitrate(AudioFmtID format, bool vbr, int bitRate, int sampleRate,
                                        int channels) {
    const auto asked = [bitRate](int otherwise) { return bitRate == 0 ? otherwise : bitRate; };
    const auto quality = [](int index) { return AudioQuality{true, index, 0}; };
    const auto rate = [](int64_t value) { return AudioQuality{false, 0, int(value)}; };
    const auto aac = [&](int wanted) {
        wanted = std::max(wanted, 8000);  // FFmpeg's encoder crashes at next to nothing
        // A coded frame of 1024 samples holds at most 6144 bits a channel.
        const bool tooMuch = int64_t{wanted} * 1024 / sampleRate >= int64_t{channels} * 6144;
        // Beyond the limit it settles for 6000 bits a channel, a little below it: 600000 bit/s at
        // 44100 Hz in stereo would be 13931 bits a frame against 12288, so it becomes 516796. The
        // products are in 64 bits because wanted * 1024 leaves an int beyond about 2 Mbit/s.
        return rate(tooMuch ? int64_t{sampleRate} * channels * 6000 / 1024 : wanted);
    };
    const AudioQuality chosen = [&] {
        switch (format) {
            case kAudioMp3:
                // LAME's scale runs the other way, with 0 the best: 130000 is entry 4 and gives
                // quality 5.
                return vbr ? quality(9 - nearest(mp3_brs_vbr, asked(130000))) : rate(asked(128000));
            case kAudioAac:
            case kAudioM4a: {
                if (!vbr) return aac(asked(128000));
                const int step = nearest(aac_brs_vbr, asked(72000));
                // libfdk_aac counts its steps from 1. Without it the step's bit rate is used:
                // 60000 is nearest to 56000, so it becomes quality 3 or 56000 bit/s.
                return usesFdkAac(format, vbr) ? quality(step + 1) : aac(aac_brs_vbr[step]);
            }
            case kAudioWma:
                return rate(std::max(asked(128000), 24000));
            case kAudioOpus:
                // libopus takes no more than 256000 bit/s a channel, so stereo ends at 512000.
                return rate(std::min(asked(96000), 256000 * channels));
            case kAudioOgg:
                return quality(nearest(ogg_brs, asked(128000)));
            case kAudioWav:
            case kAudioFlac:
            case kAudioAiff:
                return rate(0);
            case kAudioAmrNb:
            case kAudio3gp:
                return rate(amrnb_brs[nearest(amrnb_brs, asked(7400))]);
            case kAudioAmrWb:
                return rate(amrwb_brs[nearest(amrwb_brs, asked(15850))]);
            case kAudioMp2:
                // The sample rate decides the list: 300000 becomes 320000 at 44100 Hz but 160000
                // at 24000 Hz.
                return rate(sampleRate >= 32000
                                ? mp2_brs[nearest(mp2_brs, asked(112000))]
                                : mp2_low_rate_brs[nearest(mp2_low_rate_brs, asked(56000))]);
            default:
                return rate(asked(128000));
        }
    }();
    av_log(nullptr, AV_LOG_INFO, "src_bitrate: %d, dest_bitrate: %d, index: %d\n", bitRate,
           chosen.bitRate, chosen.quality);
    return chosen;
}

AVSampleFormat get_audioconverter_samplefmt(AudioFmtID format, bool vbr, int bitDepth) {
    const AudioFormat* audio = row(kAudioFormats, format);
    if (!audio) return AV_SAMPLE_FMT_FLTP;
    // Has to come before the row's answer, as libfdk_aac takes 16-bit samples while the AAC rows
    // name the float ones of FFmpeg's encoder.
    if (usesFdkAac(format, vbr)) return AV_SAMPLE_FMT_S16;
    const bool pcm = format == kAudioWav || format == kAudioFlac || format == kAudioAiff;
    // FFmpeg has no 24-bit sample format, so 24 bits travel in the 32-bit one; for WAV and AIFF
    // the codec then picks the width that is written.
    return pcm && (bitDepth == 24 || bitDepth == 32) ? AV_SAMPLE_FMT_S32 : audio->sampleFormat;
}

AVCodecID get_audioconverter_codec_id(AudioFmtID format, bool vbr, int bitDepth) {
    const AudioFormat* audio = row(kAudioFormats, format);
    if (!audio) return AV_CODEC_ID_NONE;
    // Goes with get_audioconverter_samplefmt, which gives 32-bit samples for the same two depths.
    // Other depths keep the row's 16-bit codec.
    if (format == kAudioWav && bitDepth == 24) return AV_CODEC_ID_PCM_S24LE;
    if (format == kAudioWav && bitDepth == 32) return AV_CODEC_ID_PCM_S32LE;
    if (format == kAudioAiff && bitDepth == 24) return AV_CODEC_ID_PCM_S24BE;
    if (format == kAudioAiff && bitDepth == 32) return AV_CODEC_ID_PCM_S32BE;
    return audio->codec;
}

std::string get_audioconverter_codec_name(AudioFmtID format, bool vbr, int bitDepth) {
    const AudioFormat* audio = row(kAudioFormats, format);
    std::string name = audio ? audio->encoder : "";
    if (usesFdkAac(format, vbr)) name = "libfdk_aac";
    if (format == kAudioWav || format == kAudioAiff)
        name = avcodec_get_name(get_audioconverter_codec_id(format, vbr, bitDepth));
    av_log(nullptr, AV_LOG_INFO, "get_audioconverter_codec_name codec_name: %s\n", name.c_str());
    return name;
}

std::string get_audioconverter_muxer_name(AudioFmtID format) {
    const AudioFormat* audio = row(kAudioFormats, format);
    return audio ? audio->muxer : "";
}

// The name asked for matters only in rows that leave the choice: libx265 stays, and any other
// becomes libx264. With nothing asked, an HEVC source stays HEVC. A row with an encoder of its own
// overrides the request, and a format without a row leaves it as it was.
std::string get_videoconverter_codec_name(const std::string& asked, VideoFormatID format,
                                          const MediaInfo& source) {
    std::string name = asked;
    if (const VideoFormat* video = row(kVideoFormats, format)) {
        const bool hevc =
            asked == "libx265" || (asked.empty() && source.videoCodecId == AV_CODEC_ID_HEVC);
        name = video->encoder != kEither ? video->encoder : hevc ? "libx265" : "libx264";
    }
    av_log(nullptr, AV_LOG_INFO, "get_videoconverter_codec_name codecname: %s\n", name.c_str());
    return name;
}

void checkVideoCodecName(VideoEncSetting& setting, VideoFormatID format, const MediaInfo& source) {
    setting.codecname = get_videoconverter_codec_name(setting.codecname, format, source);
    if (format == kVideoAsf) setting.codecname = "msmpeg4v3";  // command lines know it by the codec
}

AVCodecID get_videoconverter_codec_id(VideoFormatID format) {
    const VideoFormat* video = row(kVideoFormats, format);
    return video ? video->codec : AV_CODEC_ID_NONE;
}

std::string get_videoconverter_muxer_name(VideoFormatID format) {
    const VideoFormat* video = row(kVideoFormats, format);
    return video ? video->muxer : "";
}

std::string getCommandLineFormat(VideoFormatID format) {
    const VideoFormat* video = row(kVideoFormats, format);
    return video && video->nameMuxer ? video->muxer : "";
}

bool needsOwnHeaders(int codec) {
    // Vorbis, for one, keeps its codebooks in the stream's headers, so packets of one file can't
    // be decoded with those of another.
    constexpr int kSuch[] = {AV_CODEC_ID_VORBIS, AV_CODEC_ID_WMAV2, AV_CODEC_ID_WMV2,
                             AV_CODEC_ID_WMV3};
    return std::ranges::find(kSuch, codec) != std::end(kSuch);
}

bool canBeCopied(int codec) {
    // Stops needTranscodeVideo before it compares codecs: without it, RV20 would pass as a match
    // for .rm, whose row has the same codec.
    return codec != AV_CODEC_ID_RV20;
}

bool needTranscodeAudio(const MediaInfo& source, AudioFmtID format) {
    const AudioFormat* audio = row(kAudioFormats, format);
    const bool joined = !source.pieces.empty() && needsOwnHeaders(source.audioCodecId);
    // The WAV and AIFF rows name the 16-bit codec alone, while the setting's bit depth picks the
    // real one, so a match with the row would prove nothing.
    return !audio || joined || format == kAudioWav || format == kAudioAiff ||
           source.audioCodecId != audio->codec;
}

bool needTranscodeVideo(const MediaInfo& source, VideoFormatID format) {
    const VideoFormat* video = row(kVideoFormats, format);
    if (!video || mediaInfo_GoesOnAtJoints(source)) return true;
    if (source.hidesBeginning && !carriesRotation(format)) return true;  // nor hides anything
    if (!canBeCopied(source.videoCodecId)) return true;
    const int codec = source.videoCodecId;
    // Outside the H.264 rows the source must have the row's codec or the one it also holds: .webm
    // takes VP9 as well as VP8, but not H.264.
    if (video->codec != AV_CODEC_ID_H264) return codec != video->codec && codec != video->alsoHolds;
    // The H.264 rows leave the codec to mediaInfo_NeedTranscodeVideo, and HEVC is turned away
    // besides where the row fixes libx264, as .flv does and .mkv doesn't.
    return mediaInfo_NeedTranscodeVideo(source) ||
           (video->encoder != kEither && codec == AV_CODEC_ID_HEVC);
}

// A bufsize of 500000 bits is 62500 bytes, just under the 64 KB.
std::vector<std::pair<std::string, std::string>> getEncoderOptions(VideoFormatID format) {
    // RealMedia refuses pictures of more than 64 KB; no picture is larger than the buffer.
    if (format == kVideoRm) return {{"maxrate", "50000000"}, {"bufsize", "500000"}};
    if (format != kVideoWebm) return {};
    // Its threads wait for each other by spinning, which takes more than they give.
    return {{"deadline", "good"}, {"cpu-used", "5"}, {"threads", "1"}};
}

bool countsPictures(VideoFormatID format) {
    const AVCodecID codec = get_videoconverter_codec_id(format);
    // Told by exclusion, so a format without a row, whose codec is AV_CODEC_ID_NONE, counts as
    // well.
    return codec != AV_CODEC_ID_H264 && codec != AV_CODEC_ID_VP8;
}

bool takesBFrames(VideoFormatID format) {
    const AVCodecID codec = get_videoconverter_codec_id(format);
    return codec == AV_CODEC_ID_H264 || codec == AV_CODEC_ID_MPEG4 ||
           codec == AV_CODEC_ID_MPEG2VIDEO;
}

// Goes by the row's codec, so .mkv and .mp4 get 2 also where HEVC is written. A format without a
// row gets 1.
int getSideStep(VideoFormatID format) {
    const AVCodecID codec = get_videoconverter_codec_id(format);
    if (codec == AV_CODEC_ID_RV20) return 4;
    return codec == AV_CODEC_ID_H264 || codec == AV_CODEC_ID_WMV2 ? 2 : 1;
}

// These four are of the MP4 family, which keeps a turn in the track's header. needTranscodeVideo
// also takes this as the sign that a container can hide a beginning.
bool carriesRotation(VideoFormatID format) {
    return format == kVideoMp4 || format == kVideoMov || format == kVideoM4v || format == kVideo3gp;
}

bool keepsHeadersApart(VideoFormatID format) {
    // A transport stream can be tuned into midway, so its decoders need the headers repeated among
    // the pictures.
    return format != kVideoTs && format != kVideoMts;
}

}  // namespace duzevuzuve
