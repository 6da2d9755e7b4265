#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <functional>
#include <map>

#include "kestrom/jobs/EncSettingFromMedia.h"
#include "kestrom/jobs/convert/AVTrimFFmpegRunner.h"
#include "kestrom/jobs/convert/AudioConverterWriter.h"
#include "kestrom/jobs/convert/ConvertFFmpegRunners.h"
#include "kestrom/jobs/convert/VideoConverterWriter.h"
#include "kestrom/jobs/convert/VideoRelooper.h"
#include "kestrom/jobs/merge/AVMuxFFmpegRunner.h"
#include "kestrom/jobs/trim/VideoAccurateTrimer.h"
#include "tests/support/EventLog.h"
#include "tests/support/FileContent.h"
#include "tests/support/Fixtures.h"
#include "tests/support/MadeMedia.h"
#include "tests/support/MediaFile.h"
#include "tests/support/NumberedVideo.h"
#include "tests/support/TemporaryFile.h"
#include "tests/support/Watched.h"

using namespace duzevuzuve;
namespace fs = std::filesystem;

namespace {

// The job's last word.
template <class Job, class Desc, class... More>
std::string run(std::shared_ptr<Desc> desc, More... more) {
    const auto events = std::make_shared<EventLog>();
    Job job(events, desc, more...);
    job.startThread();
    job.waitThreadExit();
    return events->words();
}

// What it says to people.
template <class Job, class Desc>
std::string explain(std::shared_ptr<Desc> desc) {
    struct Listener : EventLog {
        void reportError(const EngineError& error) override { reportEvent("error", error.text); }
    };
    const auto events = std::make_shared<Listener>();
    Job job(events, desc);
    job.startThread();
    job.waitThreadExit();
    return events->words();
}

template <class Desc>
std::shared_ptr<Desc> describe(const std::vector<std::string>& inputs, const std::string& out) {
    auto desc = std::make_shared<Desc>();
    for (const std::string& input : inputs) desc->inputs.emplace_back(input);
    desc->outFile = out;
    return desc;
}

// A copy whose middle was overwritten.
std::string damage(const std::string& path, const std::string& copy, int size, char with = 0) {
    const std::string damaged = temporaryFile(copy);
    fs::copy(path, damaged, fs::copy_options::overwrite_existing);
    std::fstream hole(damaged, std::ios::in | std::ios::out | std::ios::binary);
    hole.seekp((std::streamoff(fs::file_size(path)) - size) / 2);
    hole << std::string(size, with);
    return damaged;
}

void expectSameFilm(const std::string& in, const std::string& out, double tolerance) {
    const auto before = watched::pictures(in), after = watched::pictures(out);
    ASSERT_EQ(after.size(), before.size());
    for (size_t i = 0; i < after.size(); ++i) {
        ASSERT_NEAR(double(after[i]->pts - after[0]->pts), double(before[i]->pts - before[0]->pts),
                    60000)  // a format may count frames, and give each the nearest number
            << "picture " << i;
        ASSERT_LT(watched::difference(*before[i], *after[i]), tolerance) << "picture " << i;
    }
}

}  // namespace

TEST(Conversion, GivesTheSameSoundInAnyFormat) {
    const std::string mono = makeMedia("mono.wav", "-f lavfi -i sine=440:r=48000:d=3");
    const std::string surround =
        makeMedia("surround.wav", "-f lavfi -i sine=440:d=3 -af 'pan=5.1|c0=c0|c1=c0|c2=c0'");
    const std::string phone = makeMedia("phone.wav", "-i " + mono + " -ar 8000");
    const std::string late =  // whose rate is told from its silent beginning
        makeMedia("late.ts", "-i " + fixture("bars.mp4") +
                                 " -f lavfi -i \"aevalsrc=sin(2*PI*3000*t)/8*gt(t\\,1):s=48000\" "
                                 "-map 0:v -map 1:a -t 3 -c:v copy -c:a aac");
    const std::string song =  // without an index, so that its rate is told likewise
        makeMedia("late.mp3",
                  "-f lavfi -i \"aevalsrc=sin(2*PI*9000*t)/8*gt(t\\,2):s=44100:d=3\" -ac 2 -q:a 2 "
                  "-write_xing 0");
    const std::string cinema =  // tells its channels within the stream only
        makeMedia("cinema.mp4", "-f lavfi -i sine=440:d=3 -af 'pan=2.1|c0=c0|c1=c0' -c:a aac");
    const struct {
        std::string input;
        const char* output;
        const char* codec;
        int rate, channels;
        bool vbr;
        int tone = 440;
    } cases[] = {
        {mono, "out.mp3", "mp3", 48000, 1, false},
        {mono, "out.mp3", "mp3", 48000, 1, true},
        {mono, "out.ogg", "vorbis", 48000, 1, false},
        {mono, "out.flac", "flac", 48000, 1, false},
        {mono, "out.amr", "amr_nb", 8000, 1, false},
        {mono, "out.m4a", "aac", 48000, 1, false},
        {mono, "out.m4a", "aac", 48000, 1, true},
        {mono, "out.opus", "opus", 48000, 1, false},
        {mono, "out.wma", "wmav2", 48000, 1, false},
        {mono, "out.ac3", "ac3", 48000, 1, false},
        {mono, "out.aac", "aac", 48000, 1, false},
        {mono, "out.aiff", "pcm_s16be", 48000, 1, false},
        {mono, "out.3gp", "amr_nb", 8000, 1, false},
        {surround, "out.wav", "pcm_s16le", 44100, 6, false},
        {surround, "out.ac3", "ac3", 44100, 6, false},
        {phone, "out.ac3", "ac3", 32000, 1, false},
        {surround, "out.mp3", "mp3", 44100, 2, false},
        {surround, "out.m4a", "aac", 44100, 6, false},
        {fixture("bframes.mp4"), "out.mp3", "mp3", 44100, 2, false},
        {late, "out.m4a", "aac", 48000, 1, false, 3000},
        {song, "out.m4a", "aac", 44100, 2, false, 9000},
        {cinema, "out.m4a", "aac", 44100, 2, false},
    };
    for (const auto& each : cases)
        for (const bool commandLine : {false, true}) {
            SCOPED_TRACE(each.input + (commandLine ? " by command line to " : " to ") +
                         each.output);
            const std::string out = temporaryFile(each.output);
            fs::remove(out);
            const auto desc = describe<AudioCvtDesc>({each.input}, out);
            desc->asetting.vbr = each.vbr;
            desc->asetting.samplerate = each.input == phone ? 8000 : each.rate;
            desc->asetting.channels = each.channels;
            ASSERT_EQ(
                commandLine ? run<AudioConvertFFmpegRunner>(desc) : run<AudioConverterWriter>(desc),
                "complete");
            const MediaFile file(out);
            const AVStream* stream = file.stream(AVMEDIA_TYPE_AUDIO);
            ASSERT_TRUE(stream);
            EXPECT_STREQ(avcodec_get_name(stream->codecpar->codec_id), each.codec);
            EXPECT_EQ(stream->codecpar->sample_rate, each.rate);
            EXPECT_EQ(stream->codecpar->channels, each.channels);
            const auto before = watched::sound(each.input), after = watched::sound(out);
            EXPECT_NEAR(double(after.size()), double(before.size()), 5000);
            if (each.input == surround && each.channels == 2) continue;  // mixed by other weights
            for (const double second : {0.2, 1.5, 2.7})
                EXPECT_NEAR(watched::tone(after, second, each.tone),
                            watched::tone(before, second, each.tone),
                            each.rate == 8000 ? 0.07 : 0.015);  // a telephone's sound
        }
}

TEST(Conversion, GivesSoundTheBitRateAndDepthThatItsFormatHas) {
    const std::string noise = makeMedia(
        "noise.wav", "-f lavfi -i anoisesrc=d=3:r=44100:c=pink:a=0.3:s=1 -ac 2 -c:a pcm_s32le");
    const struct {
        const char* output;
        AudioEncSetting setting;
        const char* codec;
        double bitRate;
        double within = 0.03;
        int depth = 0;  // where neither the codec's name nor the rate tells it
    } cases[] = {
        {"out.mp3", {.bitrate = 192000}, "mp3", 192000},
        {"out.m4a", {.bitrate = 96000}, "aac", 96000, 0.1},
        {"out.ac3", {.bitrate = 256000}, "ac3", 256000},
        {"out.amr", {.bitrate = 6000}, "amr_nb", 6400},  // the mode of 5900, and a byte a frame
        {"out.amr", {.amrwb = true, .bitrate = 20000}, "amr_wb", 20400},  // of 19850
        {"out.wav", {}, "pcm_s16le", 44100 * 2 * 16},
        {"out.wav", {.bitdepth = 24}, "pcm_s24le", 44100 * 2 * 24},
        {"out.wav", {.bitdepth = 32}, "pcm_s32le", 44100 * 2 * 32},
        {"out.aiff", {.bitdepth = 24}, "pcm_s24be", 44100 * 2 * 24},
        {.output = "out.flac", .setting = {.bitdepth = 24}, .codec = "flac", .depth = 24},
    };
    for (const bool commandLine : {false, true}) {
        // Of the packets alone.
        const auto bitRateOf = [&](const std::string& out, const AudioEncSetting& setting) {
            const auto desc = describe<AudioCvtDesc>({noise}, out);
            desc->asetting = setting;
            EXPECT_EQ(
                commandLine ? run<AudioConvertFFmpegRunner>(desc) : run<AudioConverterWriter>(desc),
                "complete");
            double bits = 0;
            MediaFile(out).readPackets(
                [&bits](const AVPacket& packet) { bits += 8 * packet.size; });
            return bits / 3;
        };
        for (const auto& each : cases) {
            SCOPED_TRACE(each.codec + std::string(commandLine ? " by command line" : ""));
            const std::string out = temporaryFile(each.output);
            const double bitRate = bitRateOf(out, each.setting);
            const MediaFile file(out);
            const AVCodecParameters& stream = *file.stream(AVMEDIA_TYPE_AUDIO)->codecpar;
            EXPECT_STREQ(avcodec_get_name(stream.codec_id), each.codec);
            if (each.depth > 0)  // a command line's FLAC always has 16 bits
                EXPECT_EQ(stream.bits_per_raw_sample, commandLine ? 16 : each.depth);
            else
                EXPECT_NEAR(bitRate / each.bitRate, 1, each.within);
        }
        // Where a quality takes the rate's place, the sound decides how many bits that makes.
        for (const char* output : {"out.mp3", "out.ogg"})
            EXPECT_GT(bitRateOf(temporaryFile(output), {.vbr = true, .bitrate = 240000}),
                      1.5 * bitRateOf(temporaryFile(output), {.vbr = true, .bitrate = 70000}))
                << output << (commandLine ? " by command line" : "");
    }
}

TEST(MediaFormats, ChooseTheNearestBitRateOrQuality) {
    const struct {
        AudioFmtID format;
        bool vbr;
        int asked;
        int chosen;  // a quality where it is below 100
        int sampleRate = 44100, channels = 2;
    } cases[] = {
        {kAudioMp3, false, 0, 128000},
        {kAudioMp3, true, 0, 5},
        {kAudioMp3, true, 120000, 6},
        {kAudioMp3, true, 320000, 0},
        {kAudioM4a, false, 128000, 46875, 8000, 1},  // all that its frames hold
        {kAudioOpus, false, 0, 96000},
        {kAudioOgg, false, 0, 4},
        {kAudioOgg, false, 200000, 7},
        {kAudioAmrNb, false, 0, 7400},
        {kAudioAmrNb, false, 11200, 10200},  // half-way: the lower one
        {kAudioAmrWb, false, 0, 15850},
        {kAudioMp2, false, 300000, 320000},
        {kAudioMp2, false, 300000, 160000, 24000},
    };
    for (const auto& [format, vbr, asked, chosen, sampleRate, channels] : cases) {
        const AudioQuality got =
            get_audioconverter_bitrate(format, vbr, asked, sampleRate, channels);
        EXPECT_EQ(got.useQuality ? got.quality : got.bitRate, chosen) << format << ", " << asked;
    }
}

TEST(MediaFormats, KeepTheBitRateUnlessItIsThatOfSilence) {
    const struct {
        AVCodecID codec;
        int sampleRate;
        int64_t told, chosen;
    } cases[] = {
        {AV_CODEC_ID_AAC, 44100, 96000, 96000}, {AV_CODEC_ID_AAC, 44100, 2000, 128000},
        {AV_CODEC_ID_MP3, 44100, 40000, 40000}, {AV_CODEC_ID_MP3, 44100, 32000, 128000},
        {AV_CODEC_ID_MP3, 22050, 32000, 32000}, {AV_CODEC_ID_MP3, 22050, 8000, 128000},
    };
    for (const auto& [codec, sampleRate, told, chosen] : cases) {
        MediaInfo info;
        info.audioCodecId = codec;
        info.sampleRate = sampleRate;
        info.audioBitRate = told;
        info.channels = 2;
        AudioEncSetting setting;
        checkAudioEncSettingFromMediaInfo(setting, info, false);
        EXPECT_EQ(setting.bitrate, chosen) << avcodec_get_name(codec) << ' ' << told;
    }
}

// What is said comes from the middle speaker of a cinema; two others share it then.
TEST(Conversion, KeepsVoicesAsLoudWithFewerChannels) {
    const std::string surround = "-f lavfi -i sine=440:d=2 -af ";
    const std::string voice = makeMedia("voice.wav", surround + "'pan=5.1|c2=3*c0'");
    const std::string noise =
        makeMedia("noise.wav", surround + "'pan=5.1|c0=7*c0|c1=7*c0|c2=7*c0|c4=7*c0|c5=7*c0'");
    for (const char* output : {"out.mp3", "out.opus", "out.flac"})
        for (const bool commandLine : {false, true}) {
            SCOPED_TRACE(std::string(output) + (commandLine ? " by command line" : ""));
            const auto convert = [&](const std::string& input) {
                const auto desc = describe<AudioCvtDesc>({input}, temporaryFile(output));
                desc->asetting.channels = 2;
                EXPECT_EQ(commandLine ? run<AudioConvertFFmpegRunner>(desc)
                                      : run<AudioConverterWriter>(desc),
                          "complete");
                return watched::sound(desc->outFile);
            };
            EXPECT_NEAR(watched::tone(convert(voice), 1, 440), 3 * 0.125, 0.02);
            // No louder than a file can hold: a tone that is cut off has others above it.
            const auto loud = convert(noise);
            EXPECT_GT(watched::tone(loud, 1, 440), 0.8);
            EXPECT_LT(watched::tone(loud, 1, 1320), 0.02);
        }
}

TEST(Conversion, GivesTheSamePicturesInAnyFormat) {
    const std::string uneven =
        makeMedia("uneven.mp4", "-i " + fixture("bars.mp4") +
                                    " -t 3 -vf \"select=mod(n\\\\,3)\" -vsync vfr -c:a copy");
    // A screen: nothing happens for a while, then everything moves.
    const std::string screen = makeMedia(
        "screen.mp4",
        "-f lavfi -i testsrc2=s=160x120:r=60:d=3 -vf \"select=gt(t\\,2.5)+not(mod(n\\,30))\" "
        "-vsync vfr -c:v libx264 -preset ultrafast");
    const std::string wide =
        makeMedia("wide.mp4", "-i " + fixture("upright.mp4") + " -t 0.3 -vf setsar=16/11");
    const std::string clear = makeMedia(
        "clear.webm", "-i " + wide + " -vf format=yuva420p -c:v libvpx-vp9 -pix_fmt yuva420p");
    const struct {
        std::string input;
        const char* output;
        const char* codec;
    } cases[] = {
        {fixture("rotated.mp4"), "out.avi", "mpeg4"},
        {fixture("rotated.mp4"), "out.mp4", "h264"},
        {fixture("rotated.mp4"), "out.mkv", "h264"},
        {fixture("bframes.mov"), "out.mov", "h264"},
        {fixture("open_gop_hevc.mp4"), "out.mp4", "h264"},
        {wide, "out.webm", "vp8"},
        {clear, "out.mp4", "h264"},
        {fixture("upright.mp4"), "out.wmv", "wmv2"},
        {fixture("upright.mp4"), "out.asf", "msmpeg4v3"},
        {fixture("upright.mp4"), "out.flv", "h264"},
        {fixture("bframes.mov"), "out.mpg", "mpeg2video"},
        {uneven, "out.mp4", "h264"},
        {screen, "out.mp4", "h264"},
        {screen, "out.webm", "vp8"},
    };
    for (const auto& each : cases)
        for (const bool commandLine : {false, true}) {
            SCOPED_TRACE(each.input + (commandLine ? " by command line to " : " to ") +
                         each.output);
            const std::string out = temporaryFile(each.output);
            fs::remove(out);
            const auto desc = describe<CompressDesc>({each.input}, out);
            desc->vsetting.codecname = "libx264";
            ASSERT_EQ(
                commandLine ? run<AVCompressFFmpegRunner>(desc) : run<VideoConverterWriter>(desc),
                "complete");
            const MediaFile file(out);
            ASSERT_TRUE(file.stream(AVMEDIA_TYPE_VIDEO));
            EXPECT_STREQ(avcodec_get_name(file.stream(AVMEDIA_TYPE_VIDEO)->codecpar->codec_id),
                         each.codec);
            const AVRational pixel = file.stream(AVMEDIA_TYPE_VIDEO)->sample_aspect_ratio;
            const bool isWide = each.input == wide || each.input == clear;
            EXPECT_NEAR(pixel.num ? av_q2d(pixel) : 1, isWide ? 16 / 11.0 : 1, 0.01);
            expectSameFilm(each.input, out, 12);
        }
}

// However large they are, and on every way to an encoder.
TEST(Conversion, KeepsColours) {
    const std::string green = "-f lavfi -i color=0x20c020:s=160x120:d=0.4 ";
    const std::string tagged = makeMedia(
        "colours.mp4", green +
                           "-vf scale=out_color_matrix=bt709 -c:v libx264 -pix_fmt yuv420p "
                           "-color_primaries bt709 -color_trc bt709 -colorspace bt709");
    const std::string full = makeMedia(
        "full.webm",
        green + "-vf scale=out_range=pc -c:v libvpx-vp9 -pix_fmt yuv420p -color_range pc");
    const std::string deep = makeMedia(
        "deep.mp4",
        green + "-vf scale=out_range=pc -c:v libx264 -pix_fmt yuv420p10le -color_range pc");
    const std::string rgb = makeMedia("rgb.mp4", green + "-c:v libx264rgb");
    const struct {
        std::string input;
        AVColorSpace space;
        int luma;  // of the limited range
    } cases[] = {{tagged, AVCOL_SPC_BT709, 142},
                 {full, AVCOL_SPC_UNSPECIFIED, 124},
                 {deep, AVCOL_SPC_UNSPECIFIED, 124},
                 {rgb, AVCOL_SPC_SMPTE170M, 124}};
    for (const auto& each : cases)
        for (const int width : {0, 80})
            for (const bool commandLine : {false, true}) {
                SCOPED_TRACE(each.input + " " + std::to_string(width) +
                             (commandLine ? " cmd" : ""));
                const auto desc = describe<CompressDesc>({each.input}, temporaryFile("green.mp4"));
                desc->vsetting.width = width;
                desc->vsetting.height = width * 3 / 4;
                ASSERT_EQ(commandLine ? run<AVCompressFFmpegRunner>(desc)
                                      : run<VideoConverterWriter>(desc),
                          "complete");
                const auto picture = watched::pictures(desc->outFile).at(0);
                EXPECT_EQ(picture->colorspace, each.space);
                const bool whole = picture->color_range == AVCOL_RANGE_JPEG;
                EXPECT_NEAR(whole ? 16 + picture->data[0][0] * 219 / 255 : picture->data[0][0],
                            each.luma, 2);
            }
}

// Also where the format only strings one sound behind the other.
TEST(Conversion, KeepsSoundInItsPlace) {
    const std::string beeps = "-i " + fixture("bars.mp4") +
                              " -f lavfi -i \"aevalsrc=sin(2*PI*t*if(lt(t\\,2.7)\\,440\\,880))/8\" "
                              "-map 0:v -map 1:a -t 3 ";
    const std::string film = makeMedia(  // silent at first, for the second second, and for a moment
        "holes.mp4",
        beeps + "-af \"aselect=between(t\\,0.5\\,1)+gt(t\\,2)-between(t\\,2.4\\,2.45)\"");
    for (const char* output : {"out.avi", "out.mp3"})
        for (const bool commandLine : {false, true}) {
            SCOPED_TRACE(std::string(output) + (commandLine ? " by command line" : ""));
            const std::string out = temporaryFile(output);
            const auto video = describe<CompressDesc>({film}, out);
            const auto audio = describe<AudioCvtDesc>({film}, out);
            const std::string end = out.ends_with("mp3")
                                        ? commandLine ? run<AudioConvertFFmpegRunner>(audio)
                                                      : run<AudioConverterWriter>(audio)
                                    : commandLine ? run<AVCompressFFmpegRunner>(video)
                                                  : run<VideoConverterWriter>(video);
            ASSERT_EQ(end, "complete");
            const auto sound = watched::sound(out);
            for (const auto& [second, level] :
                 {std::pair(0.2, 0.0), {0.7, 0.125}, {1.5, 0.0}, {2.3, 0.125}})
                EXPECT_NEAR(watched::tone(sound, second, 440), level, 0.015) << second;
            EXPECT_NEAR(watched::tone(sound, 2.6, 880), 0, 0.015);
        }
}

// Sides that the codec can't have, and pictures that come faster at the end than the format counts.
TEST(Conversion, FitsAFilmIntoItsFormat) {
    const std::string odd =
        makeMedia("odd.webm", "-i " + fixture("bars.mp4") + " -t 1 -an -vf scale=121:69");
    const std::string hurried = makeMedia(
        "hurried.mp4", "-i " + fixture("bars.mp4") +
                           " -t 4 -an -vf \"select='not(mod(n\\,5))+gt(n\\,50)'\" -vsync vfr");
    const std::string single =
        makeMedia("single.mp4", "-i " + fixture("bars.mp4") + " -an -frames:v 1");
    const struct {
        std::string input;
        const char* output;
        int width;
    } cases[] = {{single, "out.avi", 320}, {odd, "out.mp4", 120}, {odd, "out.wmv", 120},
                 {odd, "out.rm", 120},     {odd, "out.avi", 121}, {hurried, "out.divx", 320},
                 {hurried, "out.avi", 320}};
    for (const auto& each : cases)
        for (const bool commandLine : {false, true}) {
            SCOPED_TRACE(each.input + (commandLine ? " by command line to " : " to ") +
                         each.output);
            const std::string out = temporaryFile(each.output);
            const auto desc = describe<CompressDesc>({each.input}, out);
            ASSERT_EQ(
                commandLine ? run<AVCompressFFmpegRunner>(desc) : run<VideoConverterWriter>(desc),
                "complete");
            const auto before = watched::pictures(each.input), after = watched::pictures(out);
            EXPECT_NEAR(double(after.back()->pts - after[0]->pts), double(before.back()->pts),
                        150000);
            EXPECT_EQ(after[0]->width, each.width);
        }
}

TEST(Conversion, KeepsToTheAskedRate) {
    const std::string fast = temporaryFile("fast.mp4");
    ASSERT_TRUE(numbered_video::write(fast, 160, 90, 60, 60));
    const std::string camera =
        makeMedia("ntsc.mp4", "-i " + fast + " -vf setpts=N*1001/30000/TB -r 30000/1001");
    // A screen that stands still for a third of a second, and a phone whose rhythm is unsteady.
    const std::string screen =
        makeMedia("screen.mp4", "-f lavfi -i sine=d=1 -i " + fast +
                                    " -vf \"select=gt(n\\,19)+not(n)\" -vsync vfr");
    // Another one, which stands from a picture on that half the rate has no place for.
    const std::string pause =
        makeMedia("pause.mp4", "-i " + fast + " -vf \"select=lt(n\\,12)+gt(n\\,29)\" -vsync vfr");
    const std::string phone =
        makeMedia("phone.mp4", "-i " + fast +
                                   " -vf \"setpts=PTS*2+0.006/TB*sin(N*7)\" -vsync vfr "
                                   "-enc_time_base 1:90000 -video_track_timescale 90000");
    const std::string slides =
        makeMedia("slides.mp4", "-i " + fast + " -frames:v 5 -vf setpts=N*4/TB -r 1/4");
    const struct {
        std::string input;
        const char* output;
        int asked;
        size_t pictures;
        int evenStep;  // us, 0 where pictures keep their own times
    } cases[] = {
        {fast, "out.mp4", 0, 60, 16667},    {fast, "out.mp4", 30, 30, 33333},
        {fast, "out.webm", 25, 25, 40000},  {fast, "out.avi", 30, 30, 33333},
        {fast, "out.mpg", 15, 24, 41667},  // the least that it can have
        {camera, "out.mp4", 29, 60, 33367}, {camera, "out.wmv", 29, 60, 33333},
        {screen, "out.mp4", 0, 41, 0},      {screen, "out.mp4", 30, 22, 0},
        {pause, "out.mp4", 30, 23, 0},      {pause, "out.webm", 30, 23, 0},
        {phone, "out.mp4", 30, 60, 0},      {phone, "out.avi", 0, 60, 33333},
        {screen, "out.avi", 0, 41, 0},      {slides, "out.avi", 0, 6, 4000000},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.input + " to " + each.output + " at " + std::to_string(each.asked));
        std::map<int, int64_t> ownTimes;
        for (const auto& picture : watched::pictures(each.input))
            ownTimes[numbered_video::readNumber(*picture)] = picture->pts;
        std::vector<int> numbers[2];
        for (const bool commandLine : {false, true}) {
            const auto desc = describe<CompressDesc>({each.input}, temporaryFile(each.output));
            desc->vsetting.framerate = each.asked;
            ASSERT_EQ(
                commandLine ? run<AVCompressFFmpegRunner>(desc) : run<VideoConverterWriter>(desc),
                "complete");
            const auto pictures = watched::pictures(desc->outFile);
            ASSERT_EQ(pictures.size(), each.pictures);
            for (size_t i = 0; i < pictures.size(); ++i) {
                const int number = numbered_video::readNumber(*pictures[i]);
                numbers[commandLine].push_back(number);
                EXPECT_NEAR(double(pictures[i]->pts),
                            each.evenStep ? double(i) * each.evenStep : double(ownTimes.at(number)),
                            each.input == slides ? 34000 : 1000);  // the last is repeated
            }
        }
        EXPECT_EQ(numbers[0], numbers[1]);
        if (each.input == pause) {
            EXPECT_NE(std::ranges::find(numbers[0], 11), numbers[0].end());
        }
    }
}

TEST(Conversion, SpendsItsBitsOnPicturesAndNotOnTicks) {
    const std::string rain =
        makeMedia("rain.mp4", "-f lavfi -i testsrc2=s=640x360:d=1 -vf noise=alls=12:allf=t");
    for (const char* output : {"out.avi", "out.wmv", "out.rm"}) {
        SCOPED_TRACE(output);
        const auto desc = describe<CompressDesc>({rain}, temporaryFile(output));
        desc->vsetting.swbitrate = 2000000;
        ASSERT_EQ(run<AVCompressFFmpegRunner>(desc), "complete");
        const auto expected = double(fs::file_size(desc->outFile));
        ASSERT_EQ(run<VideoConverterWriter>(desc), "complete");
        EXPECT_NEAR(double(fs::file_size(desc->outFile)), expected, expected / 10);
    }
}

TEST(Conversion, RewrapsTransportStreams) {
    const std::string out = temporaryFile("rewrapped.mp4");
    ASSERT_EQ(run<TsToMp4FFmpegRunner>(describe<JobDesc>({fixture("bframes.ts")}, out)),
              "complete");
    expectSameFilm(fixture("bframes.mp4"), out, 0.01);
    EXPECT_NEAR(watched::tone(watched::sound(out), 2, 440), 0.125, 0.01);
    // A camcorder's sound isn't AAC.
    const std::string camera = makeMedia("camera.ts", "-i " + fixture("bframes.mp4") + " -c:a ac3");
    EXPECT_EQ(run<TsToMp4FFmpegRunner>(describe<JobDesc>({camera}, out)), "complete");
    // Nor is a disc's, and the plainest has no place in an MP4.
    for (const char* sound : {"ac3", "pcm_s16be -ar 48000"}) {
        SCOPED_TRACE(sound);
        const std::string disc = makeMedia(
            "disc.vob", "-i " + fixture("bframes.mp4") + " -c:v mpeg2video -c:a " + sound);
        ASSERT_EQ(run<TsToMp4FFmpegRunner>(describe<JobDesc>({disc}, out)), "complete");
        expectSameFilm(disc, out, 0.01);
        EXPECT_NEAR(watched::tone(watched::sound(out), 2, 440), 0.125, 0.01);
    }
}

// The asked size is a frame, which is turned for a film that stands where it lies.
TEST(Conversion, KeepsTheShapeOfAFilm) {
    const std::string bars = "-i " + fixture("bars.mp4") + " -t 0.4 -an ";  // 320x180
    const std::string tall = makeMedia("tall.mp4", bars + "-vf scale=240:320,setsar=1");
    const std::string turned = makeMedia(
        "turned.mp4", "-i " + makeMedia("bars.mp4", bars) + " -c copy -metadata:s:v rotate=90");
    const struct {
        std::string input;
        const char* output;
        int width, height, shownWidth, shownHeight;
    } cases[] = {
        {tall, "out.mp4", 160, 90, 90, 120},    {tall, "out.mp4", 120, 240, 120, 160},
        {turned, "out.mp4", 90, 160, 90, 160},  {turned, "out.mp4", 160, 90, 90, 160},
        {turned, "out.avi", 160, 90, 90, 160},  {fixture("bars.mp4"), "out.mp4", 200, 90, 160, 90},
        {tall, "out.mp4", 1280, 720, 240, 320},
    };
    for (const auto& each : cases)
        for (const bool commandLine : {false, true}) {
            SCOPED_TRACE(each.input + " into " + std::to_string(each.width) +
                         (commandLine ? " by command line" : ""));
            const auto desc = describe<CompressDesc>({each.input}, temporaryFile(each.output));
            desc->inputs[0].trim.setRange(0, 400'000);
            desc->vsetting.width = each.width;
            desc->vsetting.height = each.height;
            ASSERT_EQ(
                commandLine ? run<AVCompressFFmpegRunner>(desc) : run<VideoConverterWriter>(desc),
                "complete");
            const auto picture = watched::pictures(desc->outFile).at(0);
            EXPECT_EQ(picture->width, each.shownWidth);
            EXPECT_EQ(picture->height, each.shownHeight);
            const AVRational pixel = picture->sample_aspect_ratio;
            EXPECT_NEAR(pixel.num ? av_q2d(pixel) : 1, 1, 0.01);
        }
}

// Phones play no HEVC under its other name.
TEST(Conversion, NamesHevcAsPhonesKnowIt) {
    for (const char* name : {"out.mp4", "out.mov"})
        for (const bool commandLine : {false, true}) {
            const auto desc = describe<CompressDesc>({fixture("red.mp4")}, temporaryFile(name));
            desc->vsetting.codecname = "libx265";
            ASSERT_EQ(
                commandLine ? run<AVCompressFFmpegRunner>(desc) : run<VideoConverterWriter>(desc),
                "complete");
            const MediaFile file(desc->outFile);
            EXPECT_EQ(file.stream(AVMEDIA_TYPE_VIDEO)->codecpar->codec_tag,
                      MKTAG('h', 'v', 'c', '1'))
                << name << (commandLine ? " by command line" : "");
        }
}

TEST(Conversion, JoinsItsInputs) {
    const std::string red = fixture("red.mp4"), blue = fixture("blue.mp4");  // 500 and 2000 Hz
    const std::string sound = temporaryFile("joined.m4a"), film = temporaryFile("joined.mp4");
    ASSERT_EQ(run<AudioConverterWriter>(describe<AudioCvtDesc>({red, blue}, sound)), "complete");
    ASSERT_EQ(run<VideoConverterWriter>(describe<CompressDesc>({red, blue}, film)), "complete");
    for (const std::string& path : {sound, film}) {
        const auto heard = watched::sound(path);
        EXPECT_NEAR(double(heard.size()), 4 * 44100, 5000);
        EXPECT_NEAR(watched::tone(heard, 1, 500), 0.125, 0.01);
        EXPECT_NEAR(watched::tone(heard, 1, 2000), 0, 0.01);
        EXPECT_NEAR(watched::tone(heard, 3, 2000), 0.125, 0.01);
    }
    const auto pictures = watched::pictures(film);
    ASSERT_EQ(pictures.size(), 120U);
    EXPECT_EQ(numbered_video::readNumber(*pictures[59]), 59);
    EXPECT_EQ(numbered_video::readNumber(*pictures[61]), 1);
}

// Reversed films have no sound, and the music of others is over before the piece that is used.
TEST(Conversion, JoinsSilentFilmsToOthers) {
    const std::string red = fixture("red.mp4"), blue = fixture("blue.mp4");  // 500 and 2000 Hz
    JobInput mute(makeMedia("mute.mp4", "-i " + blue + " -an -c copy"));
    JobInput over(makeMedia("over.mp4", "-stream_loop 1 -i " + blue + " -af atrim=end=1"));
    over.trim.setRange(2'000'000, 4'000'000);
    for (const JobInput& silent : {mute, over})
        for (const char* name : {"joined.mp4", "joined.avi"})
            for (size_t place = 0; place < 3; ++place) {
                SCOPED_TRACE(silent.path + " to " + name + ", as " + std::to_string(place));
                const std::string out = temporaryFile(name);
                const auto desc = describe<CompressDesc>({red, red}, out);
                desc->inputs.insert(desc->inputs.begin() + std::ptrdiff_t(place), silent);
                ASSERT_EQ(run<VideoConverterWriter>(desc), "complete");
                const auto heard = watched::sound(out);
                EXPECT_NEAR(double(heard.size()), 6 * 44100, 5000);
                for (size_t i = 0; i < 3; ++i)
                    EXPECT_NEAR(watched::tone(heard, 2 * double(i) + 1, 500),
                                i == place ? 0 : 0.125, 0.01);
                EXPECT_EQ(watched::pictures(out).size(), 180U);
            }
}

// Only its music goes on there.
TEST(Conversion, BeginsWithTheLastPictureWhereTheFirstPieceHasNone) {
    const std::string outro =
        makeMedia("outro.mp4", "-i " + fixture("red.mp4") + " -af apad=pad_dur=3 -c:v copy");
    const auto desc =
        describe<CompressDesc>({outro, fixture("blue.mp4")}, temporaryFile("joined.mp4"));
    desc->inputs[0].trim.setRange(3'000'000, 4'000'000);
    ASSERT_EQ(run<VideoConverterWriter>(desc), "complete");
    const auto pictures = watched::pictures(desc->outFile);
    ASSERT_EQ(pictures.size(), 61U);
    EXPECT_EQ(pictures[0]->pts, 0);
    EXPECT_EQ(numbered_video::readNumber(*pictures[0]), 59);
    EXPECT_NEAR(double(pictures[1]->pts), 1e6, 1000);
    EXPECT_EQ(numbered_video::readNumber(*pictures[1]), 0);
}

// A beat at the cut keeps its attack: there is no hole, neither at the beginning nor at a joint.
TEST(Conversion, CutsSoundToTheSample) {
    const std::string tone = "-f lavfi -i \"aevalsrc=sin(2*PI*440*t)/4:d=3\" ";
    const std::string flac = makeMedia("tone.flac", tone), mp3 = makeMedia("tone.mp3", tone);
    const auto cut = [](auto desc) {
        for (JobInput& input : desc->inputs) input.trim.setRange(110'000, 610'000);
        return desc;
    };
    for (const std::string& song : {flac, mp3})
        for (const char* name : {"out.flac", "out.m4a", "out.mp4"}) {
            const std::string out = temporaryFile(name);
            const std::vector<std::string> songs(4, song);
            if (out.ends_with("mp4")) {
                const auto desc = cut(describe<VideoReloopDesc>(songs, out));
                desc->video = JobInput(fixture("red.mp4"));
                ASSERT_EQ(run<VideoRelooper>(desc), "complete");
            } else {
                ASSERT_EQ(run<AudioConverterWriter>(cut(describe<AudioCvtDesc>(songs, out))),
                          "complete");
            }
            const auto heard = watched::sound(out);
            EXPECT_NEAR(double(heard.size()), 2 * 44100, 1100) << song << " to " << name;
            int quiet = 0, longest = 0;  // in samples
            for (size_t i = 0; i < 2 * 44100 - 1100; ++i) {
                quiet = std::abs(heard.at(i)) < 0.02 ? quiet + 1 : 0;
                longest = std::max(longest, quiet);
            }
            EXPECT_LT(longest, 44) << song << " to " << name;
        }
}

// None of their ends meets that of a picture or of a packet of sound.
TEST(Conversion, KeepsManyShortPiecesInStep) {
    const std::string red = fixture("red.mp4"), blue = fixture("blue.mp4");  // 500 and 2000 Hz
    const auto cut = [&](auto desc) {
        for (int i = 0; i < 10; ++i) {
            desc->inputs.emplace_back(i % 2 ? blue : red);
            desc->inputs.back().trim.setRange(330'000, 777'000);
        }
        return desc;
    };
    for (const char* name : {"pieces.m4a", "pieces.mp4", "pieces.avi", "pieces.wmv"}) {
        SCOPED_TRACE(name);
        const std::string out = temporaryFile(name);
        const bool film = !out.ends_with("m4a");
        ASSERT_EQ(film ? run<VideoConverterWriter>(cut(describe<CompressDesc>({}, out)))
                       : run<AudioConverterWriter>(cut(describe<AudioCvtDesc>({}, out))),
                  "complete");
        const auto heard = watched::sound(out);
        EXPECT_NEAR(double(heard.size()) / 44100, 4.47, 0.08);
        EXPECT_NEAR(watched::tone(heard, 3.91, 500), 0.125, 0.01);
        EXPECT_NEAR(watched::tone(heard, 4.09, 2000), 0.125, 0.01);
        if (!film) continue;
        const auto pictures = watched::pictures(out);
        EXPECT_NEAR(double(pictures.back()->pts), 4'450'000, 60'000);
        for (const auto& picture : pictures) {
            const double number = numbered_video::readNumber(*picture);
            const int64_t inPiece = picture->pts % 447'000;
            if (inPiece < 60'000 || inPiece > 387'000) continue;
            EXPECT_NEAR(double(inPiece), number * 1e6 / 30 - 330'000, 60'000) << picture->pts;
        }
    }
}

// A file describes its pictures once: those of another size or direction are fitted in.
TEST(Conversion, JoinsPicturesOfAllShapes) {
    const std::string bars = "-i " + fixture("bars.mp4") + " -t 1 -an ";
    const std::string small = makeMedia("small.mp4", bars + "-vf scale=160:90:flags=neighbor");
    const std::string plain = makeMedia("plain.mp4", bars);
    const std::string turned =
        makeMedia("turned.mp4", "-i " + plain + " -c copy -metadata:s:v rotate=270");
    for (const char* name : {"shapes.mp4", "shapes.avi"}) {
        const std::string out = temporaryFile(name);
        ASSERT_EQ(run<VideoConverterWriter>(describe<CompressDesc>({plain, small, turned}, out)),
                  "complete");
        const auto pictures = watched::pictures(out);
        ASSERT_EQ(pictures.size(), 75U);
        for (size_t i = 0; i < 75; ++i) {
            const AVFrame& picture = *pictures[i];
            ASSERT_EQ(picture.width * 1000 + picture.height, 320180);
            if (i < 50) {
                ASSERT_EQ(numbered_video::readNumber(picture), i % 25);
                continue;
            }
            const auto at = [&](int x, int y) {
                return picture.data[0][y * picture.linesize[0] + x];
            };
            ASSERT_LT(at(10, 90), 30);  // beside the upright picture
            int number = 0;
            for (int bit = 0; bit < 10; ++bit) number |= (at(160, 9 + 18 * bit) > 125) << bit;
            ASSERT_EQ(number, i % 25);
        }
    }
}

TEST(Relooper, RepeatsTheFilmUntilTheSoundEnds) {
    const std::string three = "-i " + fixture("bars.mp4") + " -t 3 -an -c:v libx264 -bf 2 ";
    const std::string plain = makeMedia("three.mp4", three);
    const std::string sparse = makeMedia("three.vob", three);  // few of its pictures have a time
    const std::string music = makeMedia("music.m4a", "-i " + fixture("sound.flac") + " -t 9.4");
    const std::string wav = makeMedia("music.wav", "-i " + music);
    for (const std::string& sound : {music, wav})
        for (const auto& [film, cut] :
             {std::pair(plain, 0), std::pair(plain, 1'000'000), std::pair(sparse, 0)}) {
            SCOPED_TRACE(sound + " over " + film + " from " + std::to_string(cut));
            const std::string out = temporaryFile("looped.mp4");
            const auto desc = describe<VideoReloopDesc>({sound}, out);
            desc->video = JobInput(film);
            desc->video.trim.setRange(cut, INT64_MAX);
            ASSERT_EQ(run<VideoRelooper>(desc), "complete");
            const auto pictures = watched::pictures(out);
            // The last one may be kept for those before it.
            ASSERT_GE(pictures.size(), 235U);
            ASSERT_LE(pictures.size(), 237U);
            const int length = 75 - int(cut / 40000), first = int(cut / 40000);
            for (size_t i = 0; i < 235; ++i) {
                ASSERT_EQ(numbered_video::readNumber(*pictures[i]), first + int(i) % length) << i;
                ASSERT_NEAR(double(pictures[i]->pts), double(i) * 40000, 1000);
            }
            EXPECT_NEAR(double(watched::sound(out).size()), 9.4 * 44100, 2500);
        }
}

TEST(Relooper, EndsASlideShowWithTheSound) {
    const std::string slides =
        makeMedia("slides.mp4", "-i " + fixture("bars.mp4") +
                                    " -an -frames:v 5 -vf setpts=N*4/TB -r 1/4 -c:v libx264 -bf 2");
    const std::string music = makeMedia("music.m4a", "-i " + fixture("sound.flac") + " -t 9.4");
    const auto desc = describe<VideoReloopDesc>({music}, temporaryFile("looped.mp4"));
    desc->video = JobInput(slides);
    ASSERT_EQ(run<VideoRelooper>(desc), "complete");
    MediaInfo info;
    info.updateInfo(desc->outFile);
    EXPECT_NEAR(double(info.videoDuration), 9.4e6, 100000);
    EXPECT_NEAR(double(info.duration), 9.4e6, 100000);
}

TEST(Relooper, PassesOverDamageInTheMiddle) {
    const auto desc = describe<VideoReloopDesc>({fixture("sound.wav")}, temporaryFile("loop.mp4"));
    desc->video = JobInput(damage(fixture("bframes.mp4"), "with_gap.mp4", 3000));
    ASSERT_EQ(run<VideoRelooper>(desc), "complete");
    EXPECT_NEAR(MediaFile(desc->outFile).seconds(AVMEDIA_TYPE_VIDEO), 3, 0.15);
}

TEST(Relooper, TakesNothingForSilence) {
    const std::string mute = makeMedia("mute.mp4", "-i " + fixture("red.mp4") + " -an -c copy");
    std::string content =
        contentOf(makeMedia("known.mov", "-i " + fixture("sound.wav") + " -c copy"));
    content.replace(content.rfind("sowt"), 4, "apac");  // which nobody decodes
    for (const std::string& song : {mute, writeFile(temporaryFile("foreign.mov"), content)}) {
        const auto desc =
            describe<VideoReloopDesc>({fixture("sound.wav"), song}, temporaryFile("half.mp4"));
        desc->video = JobInput(fixture("bars.mp4"));
        EXPECT_EQ(run<VideoRelooper>(desc), "failed to prepare audio converter") << song;
    }
}

TEST(Relooper, EndsWhenTheFilmHasNothingToShow) {
    const auto desc =
        describe<VideoReloopDesc>({fixture("sound.wav")}, temporaryFile("nothing.mp4"));
    desc->video = JobInput(fixture("bars.mp4"));
    desc->video.trim.setRange(2'005'000, 2'035'000);  // between two pictures
    EXPECT_NE(run<VideoRelooper>(desc), "complete");
    EXPECT_FALSE(fs::exists(desc->outFile));
}

TEST(Conversion, EndsWithTheTruth) {
    const std::string film = temporaryFile("mine.mp4"), link = temporaryFile("other_name.mp4");
    fs::copy(fixture("bars.mp4"), film);
    fs::create_hard_link(film, link);
    const std::string cutOff = temporaryFile("cut_off.mp4");
    fs::copy(fixture("header_first.mp4"), cutOff);
    fs::resize_file(cutOff, fs::file_size(cutOff) / 2);
    const std::string notes = temporaryFile("notes.mp4");
    std::ofstream(notes) << "not a film";
    const std::string fullDisk = temporaryFile("full.mp4");
    fs::create_symlink("/dev/full", fullDisk);
    const auto size = fs::file_size(film);

    const struct {
        std::string input, output;
    } cases[] = {
        {film, film},
        {film, link},
        {cutOff, temporaryFile("bad.mp4")},
        {film, fullDisk},
        {temporaryFile("missing.mp4"), temporaryFile("bad.mp4")},
        {film, temporaryFile("bad.xyz")},
        {film, temporaryFile("missing/bad.mp4")},
        {notes, temporaryFile("bad.mp4")},
    };
    for (const auto& [input, output] : cases) {
        SCOPED_TRACE(input + " to " + output);
        EXPECT_NE(run<VideoConverterWriter>(describe<CompressDesc>({input}, output)), "complete");
        EXPECT_NE(run<AVCompressFFmpegRunner>(describe<CompressDesc>({input}, output)), "complete");
        EXPECT_EQ(fs::file_size(film), size);
        EXPECT_EQ(fs::exists(output), output == film || output == link || output == fullDisk);
    }
    EXPECT_EQ(run<TsToMp4FFmpegRunner>(describe<JobDesc>({film, film}, "out.mp4")),
              "input num != 1");
    for (const auto& file : fs::directory_iterator(fs::path(film).parent_path()))
        EXPECT_FALSE(file.path().filename().string().starts_with(".kestrom-part")) << file.path();
}

TEST(Conversion, TellsPeopleWhichFileIsToBlame) {
    const std::string film = fixture("red.mp4"), out = temporaryFile("out.mp4");
    const std::string missing = temporaryFile("missing.mp4"), foreign = temporaryFile("out.xyz");
    const std::string notes = writeFile(temporaryFile("notes.mp4"), "not a film");
    const std::string whole = contentOf(fixture("header_first.mp4"));
    const std::string cutOff =
        writeFile(temporaryFile("half.mp4"), whole.substr(0, whole.size() / 2));
    const std::string fullDisk = temporaryFile("out_of_space.mp4");
    fs::create_symlink("/dev/full", fullDisk);
    const struct {
        std::string input, output, text;
    } cases[] = {
        {missing, out, missing + ": there is no such file"},
        {notes, out, notes + ": this is no film and no sound, or it is damaged"},
        {cutOff, out, cutOff + ": it is damaged, or breaks off"},
        {film, foreign, foreign + ": this kind of file can't be written"},
        {film, fullDisk, fullDisk + ": the disk is full"},
    };
    for (const auto& [input, output, text] : cases) {
        const auto desc = describe<CompressDesc>({input}, output);
        EXPECT_EQ(explain<VideoConverterWriter>(desc), text);
        EXPECT_EQ(explain<AVCompressFFmpegRunner>(desc), text) << "by command line";
        EXPECT_EQ(explain<TsToMp4FFmpegRunner>(desc), text) << "copied";
    }
    const std::string vp8 = makeMedia("vp8.webm", "-i " + film + " -t 0.2 -an -c:v libvpx");
    EXPECT_EQ(explain<TsToMp4FFmpegRunner>(describe<JobDesc>({vp8}, out)),
              out + ": this kind of file can't hold the film");
    const std::string song = makeMedia("song.m4a", "-i " + film + " -vn -c copy");
    EXPECT_EQ(explain<AVCompressFFmpegRunner>(describe<CompressDesc>({song}, out)),
              song + ": it has no pictures");
}

TEST(Conversion, PassesOverDamageAtTheEdges) {
    const std::string film = fixture("bframes.mp4"), out = temporaryFile("patched.mp4");
    std::vector<std::pair<std::streamoff, int>> places;
    const auto demuxer = AVDemuxer::createDemuxer(film);
    ASSERT_GE(demuxer->prepare(kDemuxVideo), 0);
    for (const AVPacketPtr packet = newAVPacket(); demuxer->read(packet.get(), false);
         av_packet_unref(packet.get()))
        places.emplace_back(packet->pos, packet->size);
    ASSERT_EQ(places.size(), 100U);

    const struct {
        int picture;  // that is damaged, in the order of the file
        int seconds;  // that are asked for
        int from;     // the quarter of it
    } cases[] = {{0, 4, 2}, {0, 4, 0}, {96, 4, 2}, {46, 2, 2}, {60, 2, 2}};
    for (const auto& [picture, seconds, from] : cases) {
        SCOPED_TRACE(std::to_string(picture) + ", quarter " + std::to_string(from));
        const auto [place, size] = places[size_t(picture)];
        std::string content = contentOf(film);
        std::fill_n(content.begin() + place + size * from / 4, size / 4, 'x');
        const auto desc =
            describe<CompressDesc>({writeFile(temporaryFile("edge.mp4"), content)}, out);
        desc->inputs[0].trim.setRange(0, seconds * 1'000'000);
        const auto expectWhole = [&out, length = seconds](const std::string& lastWord) {
            ASSERT_EQ(lastWord, "complete");
            EXPECT_NEAR(double(watched::pictures(out).back()->pts) / 1e6, length, 0.15);
        };
        expectWhole(run<VideoConverterWriter>(desc));
        expectWhole(run<AVCompressFFmpegRunner>(desc));
        expectWhole(run<AVTrimFFmpegRunner>(desc, nullptr, true, true));
    }
}

// With none of the 50 packets that would make a long stretch.
TEST(Conversion, FailsWhereNothingDecodes) {
    const std::string film =
        makeMedia("short.mp4", "-i " + fixture("bframes.mp4") + " -t 1 -c:a copy");
    std::string content = contentOf(film);
    MediaFile(film).readPackets([&content](const AVPacket& packet) {
        if (packet.stream_index == 0) std::fill_n(content.begin() + packet.pos, packet.size, 'x');
    });
    const auto desc = describe<CompressDesc>({writeFile(temporaryFile("noise.mp4"), content)},
                                             temporaryFile("only_sound.mp4"));
    EXPECT_NE(run<VideoConverterWriter>(desc), "complete");
    EXPECT_NE(run<AVCompressFFmpegRunner>(desc), "complete");
    EXPECT_FALSE(fs::exists(desc->outFile));
}

// The other stream alone is not the film that was asked for.
TEST(Conversion, FailsWhereADecoderIsMissing) {
    const std::string film =
        makeMedia("known.mov", "-i " + fixture("bframes.mp4") + " -t 1 -c:v copy -c:a pcm_s16le");
    const std::string out = temporaryFile("one_stream.mp4");
    for (const auto& [known, foreign] : {std::pair("avc1", "av01"), std::pair("sowt", "apac")}) {
        SCOPED_TRACE(foreign);
        std::string content = contentOf(film);
        content.replace(content.rfind(known), 4, foreign);
        const auto desc =
            describe<CompressDesc>({writeFile(temporaryFile("foreign.mov"), content)}, out);
        EXPECT_NE(run<VideoConverterWriter>(desc), "complete");
        EXPECT_NE(run<AVCompressFFmpegRunner>(desc), "complete");
        EXPECT_NE(run<AVTrimFFmpegRunner>(desc, nullptr, true, true), "complete");
        EXPECT_FALSE(fs::exists(out));
    }
}

// The decoder refuses 75 packets there, but that is no damage.
TEST(Conversion, WaitsForALateFirstKeyFrame) {
    const std::string whole = makeMedia(
        "long_gop.webm", "-f lavfi -i testsrc2=s=160x96:d=5 -c:v libvpx -g 100 -keyint_min 100");
    const auto desc =
        describe<CompressDesc>({makeMedia("torn.webm", "-i " + whole + " -ss 1 -c copy -copyinkf")},
                               temporaryFile("last_second.mp4"));
    EXPECT_EQ(run<VideoConverterWriter>(desc), "complete");
    EXPECT_EQ(watched::pictures(desc->outFile).size(), 25U);
    EXPECT_EQ(run<AVCompressFFmpegRunner>(desc), "complete");
    EXPECT_EQ(watched::pictures(desc->outFile).size(), 25U);
}

TEST(Conversion, PassesOverDamageInSound) {
    const std::string song =
        makeMedia("song.flac", "-f lavfi -i anoisesrc=a=0.3:d=4 -ac 2 -ar 44100");
    const std::string disc = makeMedia("disc.mpg", "-i " + fixture("bframes.mp4") + " -q:v 1");
    const std::string out = temporaryFile("song.mp3");
    const std::pair<std::string, double> cases[] = {
        {damage(song, "hole.flac", 60000), 4},
        // These holes begin and end in pictures, which nobody asks for.
        {damage(disc, "hole.mpg", 310000), 4},
        {damage(fixture("bframes.avi"), "hole.avi", 25000), 3.7},  // which has no timestamps
        // Has empty packets among its sound.
        {makeMedia("late_pictures.avi",
                   "-f lavfi -i testsrc2=s=160x96:r=15:d=4 -f lavfi -i sine=d=4 "
                   "-c:v mpeg4 -bf 2 -c:a aac"),
         4},
    };
    for (const auto& [input, seconds] : cases)
        for (const bool commandLine : {false, true}) {
            SCOPED_TRACE(input + (commandLine ? " by command line" : ""));
            const auto desc = describe<AudioCvtDesc>({input}, out);
            ASSERT_EQ(
                commandLine ? run<AudioConvertFFmpegRunner>(desc) : run<AudioConverterWriter>(desc),
                "complete");
            EXPECT_NEAR(double(watched::sound(out).size()) / 44100, seconds, 0.15);
        }
}

// Whole recordings that are made in an odd way, and those that end with a crash.
TEST(Conversion, TakesWhatEveryPlayerTakes) {
    const std::string film = fixture("bframes.ts"),
                      copy = "-i " + fixture("bframes.mp4") + " -c copy ";
    const std::string live = makeMedia("live.flv", copy + "-f flv - >");
    // Of 7 and 5 s; in each, the sound comes last.
    const std::string fragments = makeMedia(
        "fragments.mp4", "-stream_loop 2 " + copy + "-movflags empty_moov -frag_duration 7000000");
    const std::string finer =
        makeMedia("finer.ogg", "-f lavfi -i sine=900:d=3 -c:a libvorbis -q:a 8");
    // Coded, much of it is zeros, as if something were lost.
    const std::string strokes =
        makeMedia("s.wma",
                  "-f lavfi -i aevalsrc='0.5*sin(2*PI*7215*t)*exp(-4*mod(t\\,0.5)):s=44100' "
                  "-ac 2 -t 10 -b:a 64k");
    const struct {
        const char* name;
        std::vector<std::string> pieces;  // one behind the other
        int missing = 0;                  // bytes at the end
        double seconds = 0.1;             // of sound that may be missing, too
    } cases[] = {
        {"torn sound.ts", {film}, 100, 1},
        {"torn picture.ts", {film}, 40000, 1},
        {"torn live.flv", {live}, 30000, 1},
        {"torn fragment.mp4", {fragments}, 120000, 5.1},
        {"joined.ts", {film, film}},
        {"joined film.ogg", {fixture("film.ogg"), fixture("film.ogg")}},
        {"joined songs.ogg", {fixture("song.ogg"), finer}},
        {"joined.mp3", {fixture("film.mp3"), fixture("cover.mp3"), fixture("film.mp3")}},
        {"cut.flac", {makeMedia("c.flac", "-i " + fixture("sound.flac") + " -t 1 -c copy")}},
        {"strokes.wma", {strokes}},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.name);
        const std::string in = joinMedia(each.name, each.pieces);
        const std::string out = temporaryFile("taken.m4a");
        size_t length = 0;
        for (const std::string& piece : each.pieces) length += watched::sound(piece).size();
        fs::resize_file(in, fs::file_size(in) - each.missing);
        const double missing = each.seconds * 44100;
        EXPECT_EQ(run<AudioConvertFFmpegRunner>(describe<AudioCvtDesc>({in}, out)), "complete");
        EXPECT_NEAR(double(watched::sound(out).size()), double(length), missing);
        EXPECT_EQ(run<AudioConverterWriter>(describe<AudioCvtDesc>({in}, out)), "complete");
        EXPECT_NEAR(double(watched::sound(out).size()), double(length), missing);
        const size_t pictures = watched::pictures(in).size();
        if (pictures == 0) {
            EXPECT_EQ(run<TsToMp4FFmpegRunner>(describe<JobDesc>({in}, out)), "complete");
            EXPECT_NEAR(double(watched::sound(out).size()), double(length), missing);
            continue;
        }
        const std::string film = temporaryFile("taken.mp4");
        EXPECT_EQ(run<VideoConverterWriter>(describe<CompressDesc>({in}, film)), "complete");
        EXPECT_NEAR(double(watched::pictures(film).size()), double(pictures), 2);
        EXPECT_EQ(run<AVCompressFFmpegRunner>(describe<CompressDesc>({in}, film)), "complete");
        EXPECT_NEAR(double(watched::pictures(film).size()), double(pictures), 2);
    }
}

// However long the hole, the demuxer finds its way again.
TEST(Copying, GoesOnBehindDamage) {
    const std::string fragments = makeMedia(
        "fragments.mp4", "-i " + fixture("bframes.mp4") + " -c copy -movflags frag_keyframe");
    const std::string music = makeMedia("music.ogg", "-i " + fixture("sound.flac") + " -q:a 10");
    const struct {
        std::string input;
        int size;
        char with = 0;
        double lost = 0;  // seconds, where the format has no timestamps
    } cases[] = {
        {fixture("bframes.mp4"), 1000},
        {fixture("bframes.mov"), 30000, 'x'},
        {fixture("open_gop_hevc.mp4"), 1000},
        {fixture("bframes.mkv"), 1000},
        {fixture("bframes.mkv"), 30000, 'x'},
        {fixture("bframes.flv"), 30000, 'x'},
        {fixture("bframes.avi"), 30000, 'x', 0.55},
        {makeMedia("camera.avi", "-i " + fixture("bframes.mp4") + " -an -c:v mjpeg -q:v 3"), 80},
        {fixture("bframes.ts"), 1000, 'x'},
        {fixture("bframes.ts"), 70000},
        {fragments, 70000, 'x'},  // with the header of a fragment
        {fixture("audio_only.m4a"), 1000},
        {fixture("film.mp3"), 1000, 'x', 0.25},
        {music, 1000},
        {music, 70000},  // longer than any page
        {makeMedia("music.wv", "-i " + fixture("sound.flac")), 70000},
        {makeMedia("music.aac", "-i " + fixture("sound.flac")), 3000, 0, 0.3},
    };
    const std::string out = temporaryFile("copied.mp4");
    const auto copy = [&out](const std::string& input) {
        return run<TsToMp4FFmpegRunner>(describe<JobDesc>({input}, out));
    };
    const auto seconds = [&out] {
        MediaInfo info;
        info.updateInfo(out);
        return double(info.duration) / 1e6;
    };
    for (const auto& [input, size, with, lost] : cases) {
        SCOPED_TRACE(input + ", " + std::to_string(size) + " bytes");
        ASSERT_EQ(copy(input), "complete");
        const double whole = seconds();
        EXPECT_EQ(copy(damage(input, "gap" + fs::path(input).extension().string(), size, with)),
                  "complete");
        EXPECT_NEAR(seconds(), whole - lost, 0.15);
    }

    // Here nothing can be read behind it.
    fs::remove(out);
    const std::string cluster =
        makeMedia("one_cluster.mkv", "-i " + fixture("bars.mp4") + " -t 4 -g 250");
    EXPECT_NE(copy(damage(cluster, "gap.mkv", 400, 'x')), "complete");
    EXPECT_FALSE(fs::exists(out));
}

TEST(Copying, KeepsTheFirstAndTheLastPicture) {
    const std::string bars = "-i " + fixture("bars.mp4") + " -t 1 -an ";
    const std::string films[] = {
        makeMedia("reordered.avi", bars + "-c:v mpeg4 -bf 2"),
        makeMedia("vp9.mp4", bars + "-c:v libvpx-vp9 -deadline realtime -cpu-used 8"),
    };
    for (const std::string& film : films) {
        const std::string out = temporaryFile("copy.mp4");
        ASSERT_EQ(run<TsToMp4FFmpegRunner>(describe<JobDesc>({film}, out)), "complete");
        EXPECT_EQ(watched::pictures(out).size(), watched::pictures(film).size()) << film;
    }
}

TEST(Copying, TakesASongsCoverAlong) {
    const std::string out = temporaryFile("song_with_cover.mp4");
    ASSERT_EQ(run<TsToMp4FFmpegRunner>(describe<JobDesc>({fixture("cover.mp3")}, out)), "complete");
    const MediaFile file(out);
    ASSERT_TRUE(file.stream(AVMEDIA_TYPE_AUDIO) && file.stream(AVMEDIA_TYPE_VIDEO));
    EXPECT_EQ(file.stream(AVMEDIA_TYPE_VIDEO)->disposition, AV_DISPOSITION_ATTACHED_PIC);
}

TEST(Copying, PassesOverWhatStandsBehindASong) {
    const std::string song = temporaryFile("with_words.mp3");
    fs::copy(fixture("film.mp3"), song);
    std::ofstream(song, std::ios::app) << "LYRICSBEGIN" << std::string(9000, 'x') << "LYRICS200";
    const auto twice = describe<JobDesc>({song, song}, temporaryFile("twice.mp3"));
    twice->tmpDir = temporaryFile("");
    const auto events = std::make_shared<EventLog>();
    AVTrimFFmpegRunner job(events, twice, nullptr, true, false);
    job.startThread();
    job.waitThreadExit();
    EXPECT_EQ(events->words(), "complete");
}

TEST(Joining, TakesPathsAsTheyAre) {
    const fs::path folder = temporaryFile("my films");
    fs::create_directories(folder);
    const std::string first = folder / "Anna's 1st.mp4", second = folder / "一行中文's film.mp4";
    fs::copy(fixture("red.mp4"), first);
    fs::copy(fixture("blue.mp4"), second);
    const std::string out = folder / "both; of 'them'.mp4";
    const auto desc = describe<JobDesc>({first, second}, out);
    desc->tmpDir = folder;
    const auto events = std::make_shared<EventLog>();
    AVTrimFFmpegRunner job(events, desc, nullptr, true, true);
    job.startThread();
    ASSERT_TRUE(events->waitFor("notify", "complete")) << events->waitForValue("error", 0);
    const MediaFile joined(out);
    EXPECT_NEAR(joined.seconds(AVMEDIA_TYPE_VIDEO), 4, 0.05);
    EXPECT_NEAR(joined.seconds(AVMEDIA_TYPE_AUDIO), 4, 0.05);
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 3);
    EXPECT_EQ(makeConcatCmdTable({first, "new\nfile"}, out, false, kOrientation0), nullptr);
}

TEST(Joining, KeepsTheSoundOfTransportStreams) {
    const auto desc = describe<JobDesc>({fixture("bframes.ts"), fixture("bframes.ts")},
                                        temporaryFile("twice.ts"));
    desc->tmpDir = temporaryFile("");
    ASSERT_EQ(run<AVTrimFFmpegRunner>(desc, nullptr, true, true), "complete");
    EXPECT_NEAR(double(watched::sound(desc->outFile).size()),
                2 * double(watched::sound(fixture("bframes.ts")).size()), 5000);
}

TEST(Joining, AddsUpWhatItCuts) {
    // No key frame near the cut, and another number of pictures a second.
    const std::string slow = makeMedia("slow.mp4", "-i " + fixture("red.mp4") + " -r 25 -g 250");
    const std::string fast = makeMedia("fast.mp4", "-i " + fixture("red.mp4") + " -r 30 -t 1");
    const std::string small = makeMedia("small.mp4", "-i " + slow + " -vf scale=64:36 -c:a copy");
    const std::string out = temporaryFile("sum.mp4");
    const auto desc = describe<JobDesc>({slow, slow, fast}, out);
    desc->tmpDir = temporaryFile("");
    desc->inputs[0].trim.setRange(1'000'000, 1'800'000);
    const auto join = [&] { return run<AVTrimFFmpegRunner>(desc, nullptr, true, true); };
    ASSERT_EQ(join(), "complete");
    EXPECT_NEAR(MediaFile(out).seconds(AVMEDIA_TYPE_VIDEO), 3.8, 0.1);
    EXPECT_NEAR(double(watched::sound(out).size()), 3.8 * 44100, 4410);
    desc->inputs.pop_back();
    desc->outFile = temporaryFile("sum.divx");  // an ending that the tool doesn't know
    EXPECT_EQ(join(), "complete");
    desc->inputs.emplace_back(small);
    EXPECT_NE(join(), "complete");

    // Neither is a film joined onto one of its pieces.
    const auto size = fs::file_size(fast);
    desc->outFile = fast;
    desc->inputs = {JobInput(fast), JobInput(fast)};
    EXPECT_NE(join(), "complete");
    desc->inputs = {JobInput(slow), JobInput(fast)};
    desc->inputs[1].trim.setRange(9'000'000, 10'000'000);  // behind its end
    EXPECT_NE(join(), "complete");
    EXPECT_EQ(fs::file_size(fast), size);
}

// Each lasts as long as was asked for, though its last packets are longer.
TEST(Joining, KeepsManyShortPiecesInTheirPlace) {
    for (const char* name : {"short.mkv", "short.wmv", "short.mpg"}) {
        SCOPED_TRACE(name);
        const auto desc = describe<JobDesc>({}, temporaryFile(name));
        desc->tmpDir = temporaryFile("");
        for (int i = 0; i < 10; ++i) {
            desc->inputs.emplace_back(fixture(i % 2 ? "blue.mp4" : "red.mp4"));
            desc->inputs.back().trim.setRange(330'000, 777'000);
        }
        ASSERT_EQ(run<AVTrimFFmpegRunner>(desc, nullptr, true, true), "complete");
        EXPECT_NEAR(double(watched::pictures(desc->outFile).back()->pts), 4'450'000, 70'000);
        const auto heard = watched::sound(desc->outFile);
        EXPECT_NEAR(watched::tone(heard, 3.78, 500), 0.125, 0.02);
        EXPECT_NEAR(watched::tone(heard, 4.25, 2000), 0.125, 0.02);
    }
}

// The last one stands for four seconds, and others are stored behind it.
TEST(Joining, LetsSlidesStandAsLongAsBefore) {
    const std::string slides =
        makeMedia("reordered.mp4", "-i " + fixture("bars.mp4") +
                                       " -an -vf \"select=not(n)+eq(n\\,100)+gt(n\\,299)*not(mod("
                                       "n\\,100))\" -vsync vfr -r 1/4 -c:v libx264 "
                                       "-x264-params bframes=2:b-adapt=0");
    const auto desc = describe<JobDesc>({slides, slides}, temporaryFile("shows.mp4"));
    desc->tmpDir = temporaryFile("");
    ASSERT_EQ(run<AVTrimFFmpegRunner>(desc, nullptr, true, true), "complete");
    std::vector<int64_t> seconds;
    for (const auto& picture : watched::pictures(desc->outFile))
        seconds.push_back(picture->pts / 1'000'000);
    EXPECT_EQ(seconds, (std::vector<int64_t>{0, 4, 12, 16, 20, 24, 32, 36}));
    EXPECT_NEAR(MediaFile(desc->outFile).seconds(AVMEDIA_TYPE_VIDEO), 40, 0.05);
}

TEST(Joining, GivesEachPieceAsItWas) {
    const std::string film = "-f lavfi -i testsrc2=s=128x96:r=25:d=1 -f lavfi -i sine=440:d=1 ";
    const std::string hevc = film + "-c:v libx265 -preset ultrafast -x265-params log-level=none";
    const std::string webm = film + "-c:v libvpx -deadline realtime -c:a libvorbis ";
    const std::string h264 = film + "-c:v libx264 -g 10 -bf 2 ";
    const struct {
        const char* ending;
        std::string first, second;  // by encoders that were told different things
        size_t from, to;            // pictures of the second
    } cases[] = {
        {".mp4", hevc, hevc + ":ctu=16:ref=4:no-sao=0", 0, 25},
        {".webm", webm + "-q:a 1", webm + "-q:a 8", 0, 25},
        {".mp4", h264 + "-preset ultrafast", h264 + "-x264-params open-gop=1", 7, 18},
        {".mp4", hevc, hevc + ":ctu=16", 7, 18},
        // Cut between key frames: what is needed from before the cut is in the file, but hidden.
        {".mp4", "-ss 0.32 -i '" + makeMedia("uncut.mp4", h264) + "' -c copy", h264, 0, 25},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.second);
        const std::vector<std::string> pieces{
            makeMedia(std::string("first") + each.ending, each.first),
            makeMedia(std::string("second") + each.ending, each.second)};
        const auto desc = describe<JobDesc>(pieces, temporaryFile("joined") + each.ending);
        desc->inputs[1].trim.setRange(int64_t(each.from) * 40000, int64_t(each.to) * 40000);
        ASSERT_EQ(run<AVTrimFFmpegRunner>(desc, nullptr, true, true), "complete");

        const auto first = watched::pictures(pieces[0]), second = watched::pictures(pieces[1]);
        auto expected = first;
        expected.insert(expected.end(), second.begin() + each.from, second.begin() + each.to);
        const auto joined = watched::pictures(desc->outFile);
        ASSERT_EQ(joined.size(), expected.size());
        for (size_t i = 0; i < joined.size(); ++i)
            EXPECT_LT(watched::difference(*joined[i], *expected[i]), 8) << "picture " << i;
        const auto sound = watched::sound(desc->outFile);
        for (const double time : {0.5, 1.2})
            EXPECT_NEAR(watched::tone(sound, time, 440), 0.125, 0.02);
    }
}

// A piece that was cut out of a recording begins with pictures that refer to some before the cut.
TEST(Joining, PassesOverPicturesThatReferToNone) {
    const std::string film =
        "-f lavfi -i testsrc2=s=160x96:r=25:d=2 -f lavfi -i sine=440:d=2 "
        "-preset ultrafast ";
    const std::string groups = "keyint=28:min-keyint=28:scenecut=0:bframes=3:b-adapt=0:open-gop=";
    for (const std::string& encoder : {"-c:v libx264 -x264-params " + groups,
                                       "-c:v libx265 -x265-params log-level=none:" + groups}) {
        SCOPED_TRACE(encoder);
        const std::string whole = makeMedia("whole.ts", film + encoder + "0");
        const std::string open = makeMedia("open.ts", film + encoder + "1");
        const std::string piece = makeMedia("piece.ts", "-ss 0.5 -i " + open + " -c copy");
        const std::string both = joinMedia("both.ts", {whole, piece});
        auto expected = watched::pictures(whole);
        for (const auto& picture : watched::pictures(piece)) expected.push_back(picture);
        ASSERT_GT(expected.size(), 65U);
        const std::string out = temporaryFile("one.mp4");
        const struct {
            const char* name;
            std::function<std::string()> work;
        } jobs[] = {
            {"convert",
             [&] { return run<VideoConverterWriter>(describe<CompressDesc>({both}, out)); }},
            {"convert by command line",
             [&] { return run<AVCompressFFmpegRunner>(describe<CompressDesc>({both}, out)); }},
            {"rewrap", [&] { return run<TsToMp4FFmpegRunner>(describe<JobDesc>({both}, out)); }},
            {"join",
             [&] {
                 return run<AVTrimFFmpegRunner>(describe<JobDesc>({whole, piece}, out), nullptr,
                                                true, true);
             }},
            {"trim",
             [&] {
                 return VideoAccurateTrimer({both, out}).run() == 0 ? "complete" : "error";
             }},
        };
        for (const auto& job : jobs) {
            SCOPED_TRACE(job.name);
            ASSERT_EQ(job.work(), "complete");
            const auto pictures = watched::pictures(out);
            ASSERT_EQ(pictures.size(), expected.size());
            for (size_t i = 0; i < pictures.size(); ++i)
                ASSERT_LT(watched::difference(*pictures[i], *expected[i]), 8) << "picture " << i;
        }
    }
}

TEST(Conversion, ChangesSpeedVoiceAndMotion) {
    const auto fast = describe<MultiSpeedDesc>({fixture("bframes.mp4")}, temporaryFile("fast.mp4"));
    fast->speed = 2.5;
    ASSERT_EQ(run<AVMultiSpeedFFmpegRunner>(fast), "complete");
    EXPECT_NEAR(MediaFile(fast->outFile).seconds(AVMEDIA_TYPE_VIDEO), 1.6, 0.1);
    EXPECT_NEAR(double(watched::sound(fast->outFile).size()), 1.6 * 44100, 4000);
    EXPECT_NEAR(watched::tone(watched::sound(fast->outFile), 0.8, 440), 0.125, 0.02);

    fast->inputs = {JobInput(fixture("bars.mp4"))};
    fast->inputs[0].trim.setRange(0, 2'000'000);
    fast->speed = 2;
    ASSERT_EQ(run<AVMultiSpeedFFmpegRunner>(fast), "complete");
    for (const auto& picture : watched::pictures(fast->outFile))
        EXPECT_NEAR(double(picture->pts), numbered_video::readNumber(*picture) * 2e4, 1e3);
    EXPECT_NEAR(double(watched::sound(fast->outFile).size()), 44100, 4000);

    const auto high = describe<ToneCvtDesc>({fixture("sound.wav")}, temporaryFile("high.wav"));
    high->mode = 1;
    high->speed = 2;
    ASSERT_EQ(run<AudioToneConvertFFmpegRunner>(high), "complete");
    EXPECT_NEAR(double(watched::sound(high->outFile).size()), 3 * 44100, 4000);
    EXPECT_NEAR(watched::tone(watched::sound(high->outFile), 1.5, 880), 0.125, 0.02);

    // The first packets behind a jump need those before them.
    const std::string rain = makeMedia(
        "rain.mp3", "-f lavfi -i \"aevalsrc='0.4*sin(2764*t)+0.1*random(0)':d=6\" -b:a 32k");
    const auto slow = describe<ToneCvtDesc>({rain}, temporaryFile("slow.wav"));
    slow->inputs[0].trim.setRange(3'030'000, 5'000'000);
    slow->tempo = 0.8;
    ASSERT_EQ(run<AudioToneConvertFFmpegRunner>(slow), "complete");
    EXPECT_NEAR(watched::tone(watched::sound(slow->outFile), 0.05, 440), 0.4, 0.1);

    const auto gif = describe<CompressDesc>({fixture("rotated.mp4")}, temporaryFile("moving.gif"));
    ASSERT_EQ(run<GifGenerateFFmpegRunner>(gif), "complete");
    const auto pictures = MediaFile(gif->outFile).decode(AVMEDIA_TYPE_VIDEO);
    EXPECT_NEAR(int(pictures.size()), 17, 1);
    EXPECT_EQ(pictures.at(0)->width, 240);
    EXPECT_EQ(pictures.at(0)->height, 320);
}

TEST(Conversion, PassesOverTornEnds) {
    const std::string whole = makeMedia(
        "whole.mpg", "-i " + fixture("bars.mp4") + " -t 4 -c:v mpeg2video -g 12 -c:a mp2");
    const std::string torn = temporaryFile("torn.mpg"), out = temporaryFile("mended.mp4");
    std::ifstream source(whole, std::ios::binary);
    source.seekg(std::streamoff(fs::file_size(whole) / 4 + 77));
    std::ofstream(torn, std::ios::binary) << source.rdbuf() << std::string(3000, 'x');
    EXPECT_EQ(run<VideoConverterWriter>(describe<CompressDesc>({torn}, out)), "complete");
    EXPECT_GT(watched::pictures(out).size(), 50U);
    EXPECT_EQ(run<AVCompressFFmpegRunner>(describe<CompressDesc>({torn}, out)), "complete");
    EXPECT_GT(watched::pictures(out).size(), 50U);
}

// Of pictures that refer to some before the film, HEVC's decoder makes grey ones.
TEST(Conversion, LeavesOutWhatCantBeDecoded) {
    const std::string whole =
        makeMedia("whole.ts", "-i " + fixture("open_gop_hevc.mp4") + " -map 0:v -c copy");
    const std::string cut = makeMedia("cut.ts", "-ss 1.2 -i " + whole + " -c copy -copyinkf");
    const std::string out = temporaryFile("clean.mp4");
    const auto source = watched::pictures(whole);
    const auto expectClean = [&] {
        const auto pictures = watched::pictures(out);
        ASSERT_GT(pictures.size(), 120U);
        const size_t lost = source.size() - pictures.size();
        for (size_t i = 0; i < pictures.size(); ++i)
            ASSERT_LT(watched::difference(*pictures[i], *source[lost + i]), 8) << "picture " << i;
    };
    EXPECT_EQ(run<VideoConverterWriter>(describe<CompressDesc>({cut}, out)), "complete");
    expectClean();
    EXPECT_EQ(run<AVCompressFFmpegRunner>(describe<CompressDesc>({cut}, out)), "complete");
    expectClean();

    const auto nothing = describe<CompressDesc>({cut}, out);
    nothing->inputs[0].trim.setRange(0, 300'000);
    EXPECT_EQ(run<VideoConverterWriter>(nothing), "open muxer failed");
    EXPECT_EQ(explain<VideoConverterWriter>(nothing),
              cut + ": there is nothing that can be decoded");
    EXPECT_EQ(run<AVCompressFFmpegRunner>(nothing), "there is nothing that can be decoded");

    const std::string movie = makeMedia("cut.mp4", "-i " + cut + " -c copy -copyinkf");
    const auto end = describe<CompressDesc>({movie}, out);
    end->inputs[0].trim.setRange(200'000, 3'000'000);  // from before its first key frame
    EXPECT_EQ(run<AVCompressFFmpegRunner>(end), "complete");
    EXPECT_GT(watched::pictures(out).size(), 40U);
}

// Before build 151, x264 coded 4:4:4 in a way of its own. Decoders follow it when they know the
// build, which only the first packet tells. No encoder here writes that: so a new film claims to be
// old, and must come out spoilt wherever it is cut, as it does from its beginning.
TEST(Conversion, KnowsAnOldX264BehindACut) {
    const std::string film = makeMedia("444.mp4",
                                       "-f lavfi -i testsrc2=s=160x96:d=2 -c:v libx264 -g 25 "
                                       "-pix_fmt yuv444p");
    std::string content = contentOf(film);
    content.replace(content.find("x264 - core ") + 12, 3, "142");
    const std::string old = writeFile(temporaryFile("old.mp4"), content);
    for (const bool commandLine : {false, true}) {
        const auto firstPicture = [commandLine](const std::string& input) {
            const auto desc = describe<CompressDesc>({input}, temporaryFile("second_half.mp4"));
            desc->inputs[0].trim.setRange(1'500'000, 2'000'000);
            EXPECT_EQ(
                commandLine ? run<AVCompressFFmpegRunner>(desc) : run<VideoConverterWriter>(desc),
                "complete");
            return watched::pictures(desc->outFile).at(0);
        };
        EXPECT_GT(watched::difference(*firstPicture(film), *firstPicture(old)), 8) << commandLine;
    }
}

// Live streams renew their pictures bit by bit.
TEST(Conversion, BeginsWithAWholePicture) {
    const std::string live = makeMedia("live.mp4", "-i " + fixture("bars.mp4") +
                                                       " -t 6 -c:v libx264 -g 40 -bf 2 "
                                                       "-x264-params intra-refresh=1");
    const auto desc = describe<CompressDesc>({live}, temporaryFile("begins.mp4"));
    desc->inputs[0].trim = {2'400'000, 4'400'000};
    ASSERT_EQ(run<AVCompressFFmpegRunner>(desc), "complete");
    const auto pictures = watched::pictures(desc->outFile);
    ASSERT_EQ(pictures.size(), 50U);
    for (int i = 0; i < 50; ++i) ASSERT_EQ(numbered_video::readNumber(*pictures[i]), 60 + i);
}

// Where recordings were joined, the first may be torn, too.
TEST(Conversion, PassesOverTornJoints) {
    const std::string whole = fixture("bframes.ts"), out = temporaryFile("mended.mp4");
    const std::string torn = temporaryFile("torn.ts"), holed = damage(whole, "holed.ts", 9000, 'x');
    fs::copy(whole, torn, fs::copy_options::overwrite_existing);
    fs::resize_file(torn, fs::file_size(whole) * 2 / 3 + 77);
    const size_t pictures = watched::pictures(torn).size() + watched::pictures(whole).size();
    const auto both = describe<CompressDesc>({joinMedia("both.ts", {torn, whole})}, out);
    const auto damaged = describe<CompressDesc>({joinMedia("damaged.ts", {holed, whole})}, out);
    EXPECT_EQ(run<VideoConverterWriter>(both), "complete");
    EXPECT_NEAR(double(watched::pictures(out).size()), double(pictures), 3);
    EXPECT_EQ(run<AVCompressFFmpegRunner>(both), "complete");
    EXPECT_NEAR(double(watched::pictures(out).size()), double(pictures), 3);
    EXPECT_EQ(run<VideoConverterWriter>(damaged), "complete");
    EXPECT_NEAR(MediaFile(out).seconds(AVMEDIA_TYPE_VIDEO), 8, 0.15);
    EXPECT_EQ(run<AVCompressFFmpegRunner>(damaged), "complete");
    EXPECT_NEAR(MediaFile(out).seconds(AVMEDIA_TYPE_VIDEO), 8, 0.15);
}

// Also where they are only copied, or passed on the way to a cut.
TEST(Conversion, PassesOverTornSoundAtJoints) {
    const std::string whole =
        makeMedia("camera.m2ts",
                  "-f lavfi -i testsrc2=s=160x96:r=25:d=4 -f lavfi -i sine=440:d=4 -c:v libx264 "
                  "-preset ultrafast -c:a ac3 -ac 6 -b:a 448k");
    const std::string torn = temporaryFile("torn.m2ts"), out = temporaryFile("camera.mp4");
    fs::copy(whole, torn, fs::copy_options::overwrite_existing);
    fs::resize_file(torn, fs::file_size(whole) * 2 / 3 / 192 * 192);
    const std::string holed = damage(whole, "holed.m2ts", 9000, 'x');
    const std::string both = joinMedia("both.m2ts", {torn, whole});
    const std::string damaged = joinMedia("damaged.m2ts", {holed, whole});
    EXPECT_EQ(run<TsToMp4FFmpegRunner>(describe<JobDesc>({both}, out)), "complete");
    EXPECT_EQ(run<TsToMp4FFmpegRunner>(describe<JobDesc>({damaged}, out)), "complete");
    EXPECT_NEAR(MediaFile(out).seconds(AVMEDIA_TYPE_VIDEO), 8, 0.15);
    const auto end = describe<CompressDesc>({both}, out);
    end->inputs[0].trim.setRange(4'500'000, 5'500'000);
    EXPECT_EQ(run<VideoConverterWriter>(end), "complete");
}

// A slide show whose last slide stands for two seconds.
TEST(Conversion, KeepsALongLastPicture) {
    const std::string slides = makeMedia(
        "slides.mp4",
        "-f lavfi -i testsrc2=s=160x96:d=6 -vf \"select=not(mod(n\\,70))+eq(n\\,30)\" -vsync vfr "
        "-c:v libx264 -bf 2");
    const std::string film = temporaryFile("long_last.mp4"), out = temporaryFile("again.mp4");
    ASSERT_EQ(VideoAccurateTrimer({slides, film, 0, 5'000'000}).run(), 0);
    const auto expectKept = [](const std::string& path) {
        const MediaFile file(path);
        EXPECT_NEAR(file.seconds(AVMEDIA_TYPE_VIDEO), 5, 0.05);
    };
    expectKept(film);
    ASSERT_EQ(run<VideoConverterWriter>(describe<CompressDesc>({film}, out)), "complete");
    expectKept(out);
    ASSERT_EQ(run<AVCompressFFmpegRunner>(describe<CompressDesc>({film}, out)), "complete");
    expectKept(out);
    ASSERT_EQ(run<AVTrimFFmpegRunner>(describe<JobDesc>({film}, out), nullptr, true, true),
              "complete");
    expectKept(out);

    const auto cut = describe<JobDesc>({film}, out);  // from within a slide
    cut->inputs[0].trim.setRange(3'000'000, 4'500'000);
    ASSERT_EQ(run<AVTrimFFmpegRunner>(cut, nullptr, true, true), "complete");
    EXPECT_NEAR(MediaFile(out).seconds(AVMEDIA_TYPE_VIDEO), 1.5, 0.05);
}

// Whatever a jump into the file leads to, and however long the picture has stood there.
TEST(Cutting, BeginsWithThePictureThatIsShownThere) {
    const std::string bars = "-i " + fixture("bars.mp4") + " -t 8 -s 160x90 -g 40 -bf 2 -b:v 1M ";
    const std::string renewed = "-c:v libx264 -x264-params intra-refresh=1:keyint=25";
    const std::string stands = "-vf \"select=not(n)+gt(n\\,149)\" -vsync vfr ";
    const struct {
        std::string film;
        int start, first, pictures;  // the start in pictures
    } cases[] = {
        {makeMedia("jump.ts", bars + "-c:v libx264 -c:a mp2"), 39, 39, 50},
        {makeMedia("jump_hevc.ts", bars + "-c:v libx265 -x265-params log-level=none -c:a mp2"), 90,
         90, 50},
        {makeMedia("jump_hevc.mp4", bars + "-c:v libx265 -x265-params log-level=none"), 39, 39, 50},
        {makeMedia("jump.mpg", bars + "-c:v mpeg2video"), 39, 39, 50},
        {makeMedia("jump.avi", bars + "-c:v mpeg4"), 39, 39, 50},
        {makeMedia("soon.avi", bars + "-c:v libx264 -c:a libmp3lame"), 14, 14, 50},
        {makeMedia("jump.m1v", bars + "-c:v mpeg1video"), 39, 39, 50},
        {makeMedia("jump.m1v", bars + "-c:v mpeg1video"), 0, 0, 50},
        {makeMedia("jump.flv", bars + "-c:v libx264 -c:a aac"), 1, 1, 50},
        {makeMedia("jump.webm", bars + "-c:v libvpx -deadline realtime"), 39, 39, 50},
        // Its key frames only begin to renew the picture.
        {makeMedia("renewed.mp4", bars + renewed), 55, 55, 50},
        {makeMedia("renewed.mkv", bars + renewed), 55, 55, 50},
        {makeMedia("stands.mp4", bars + stands + "-c:v libx264"), 125, 0, 26},
        {makeMedia("stands.mkv", bars + stands + "-c:v libx264"), 125, 0, 26},
        {makeMedia("stands.ts", bars + stands + "-c:v libx264 -c:a mp2"), 125, 0, 26},
        {makeMedia("stands.mp4", bars + stands + "-c:v libx264"), 50, 0, 2},  // all the time
    };
    const std::string out = temporaryFile("begins.mp4");
    for (const auto& each : cases) {
        const AVTimeRange range(each.start * 40000, each.start * 40000 + 2000000);
        const auto expectRight = [&](const std::string& job, const std::string& lastWord) {
            SCOPED_TRACE(each.film + " by " + job);
            ASSERT_EQ(lastWord, "complete");
            const auto pictures = watched::pictures(out);
            ASSERT_NEAR(double(pictures.size()), each.pictures, 1);
            EXPECT_EQ(numbered_video::readNumber(*pictures[0]), each.first);
            EXPECT_NEAR(double(pictures[0]->pts), 0, 1000);
            if (each.pictures > 2) {
                const int second = each.first == each.start ? each.first + 1 : 150;
                EXPECT_EQ(numbered_video::readNumber(*pictures[1]), second);
            }
        };
        const auto cut = [&](auto desc) {
            desc->inputs[0].trim = range;
            return desc;
        };
        expectRight("convert",
                    run<AVCompressFFmpegRunner>(cut(describe<CompressDesc>({each.film}, out))));
        expectRight("convert in-process",
                    run<VideoConverterWriter>(cut(describe<CompressDesc>({each.film}, out))));
        expectRight("trim", run<AVTrimFFmpegRunner>(cut(describe<JobDesc>({each.film}, out)),
                                                    nullptr, true, true));
        if (each.film.ends_with(".ts"))
            expectRight("rewrap",
                        run<TsToMp4FFmpegRunner>(cut(describe<JobDesc>({each.film}, out))));
        const auto mux = std::make_shared<AVMuxTaskDescriptor>();
        mux->outFile = out;
        mux->duration = range.getDuration();
        mux->video = std::make_shared<AVClipItem>();
        mux->video->path = each.film;
        mux->video->trimRange = range;
        expectRight("mux", run<AVMuxFFmpegRunner>(mux));

        // Keeps the film's own times.
        ASSERT_EQ(VideoAccurateTrimer({each.film, out, range.getStartUs(), range.getEndUs()}).run(),
                  0);
        EXPECT_EQ(numbered_video::readNumber(*watched::pictures(out).at(0)), each.first);
    }
}

// Though a packet's sound lies partly in those before it.
TEST(Cutting, CopiesSongsFromTheirFirstSampleOn) {
    for (const std::string options : {"-q:a 4", "-ar 22050 -b:a 32k"}) {
        SCOPED_TRACE(options);
        const std::string song =
            makeMedia("song.mp3",
                      "-f lavfi -i \"aevalsrc=0.4*sin(2*PI*(300*t+135*t*t)):s=44100:d=6\" "
                      "-metadata title=Sweep " +
                          options);
        const auto desc = describe<JobDesc>({song}, temporaryFile("cut.mp3"));
        desc->tmpDir = temporaryFile("");
        desc->inputs[0].trim.setRange(2'500'000, 4'000'000);
        ASSERT_EQ(run<AVTrimFFmpegRunner>(desc, nullptr, true, false), "complete");
        const auto source = watched::sound(song), cut = watched::sound(desc->outFile);
        ASSERT_NEAR(double(cut.size()), 1.5 * 44100, 100);
        for (size_t i = 50; i + 150 < cut.size(); ++i)
            ASSERT_NEAR(cut[i], source[110250 + i], 0.001) << "sample " << i;
        EXPECT_NE(contentOf(desc->outFile).find("Sweep"), std::string::npos);

        desc->inputs.push_back(desc->inputs[0]);
        ASSERT_EQ(run<AVTrimFFmpegRunner>(desc, nullptr, true, false), "complete");
        const auto both = watched::sound(desc->outFile);
        EXPECT_NEAR(double(both.size()), 3 * 44100, 2500);
        int quiet = 0, longest = 0;
        for (const float sample : both) {
            quiet = std::abs(sample) < 0.01 ? quiet + 1 : 0;
            longest = std::max(longest, quiet);
        }
        EXPECT_LT(longest, 2 * 1152);
    }
}

// A jump to the first picture would leave it out.
TEST(Cutting, KeepsSoundFromBeforeTheFirstPicture) {
    const std::string movie = fixture("late_picture.mp4");
    const std::string matroska = makeMedia("late.mkv", "-i " + movie + " -c copy");
    for (const std::string& film : {movie, matroska}) {
        SCOPED_TRACE(film);
        const auto desc = describe<JobDesc>({film}, temporaryFile("late.mp4"));
        desc->inputs[0].trim.setRange(300'000, 2'300'000);
        ASSERT_EQ(run<AVTrimFFmpegRunner>(desc, nullptr, true, true), "complete");
        EXPECT_NEAR(double(watched::pictures(desc->outFile).at(0)->pts), 700'000, 40'000);
        const auto heard = watched::sound(desc->outFile);
        EXPECT_NEAR(double(heard.size()) / 44100, 2, 0.08);
        EXPECT_GT(watched::tone(heard, 0.7, 1000), 0.1);
    }
}

// Its pictures are counted, not timed.
TEST(Cutting, KeepsASlowFilmInStepWithItsSound) {
    const std::string slow =
        makeMedia("slow.avi", "-i " + fixture("bars.mp4") + " -t 4 -r 5 -c:v mpeg4 -bf 0");
    for (const int64_t before : {100000, 150000}) {  // the next picture
        const auto desc = describe<CompressDesc>({slow}, temporaryFile("slow.mp4"));
        desc->inputs[0].trim.setRange(2400000 - before, 3400000);
        ASSERT_EQ(run<AVCompressFFmpegRunner>(desc), "complete");
        const auto pictures = watched::pictures(desc->outFile);
        ASSERT_EQ(pictures.size(), 5U);
        EXPECT_NEAR(double(pictures[0]->pts), double(before), 1000);
    }
}

// Their clocks leap from one to the next. In transport streams, the first one is complete only once
// the next one begins, behind what is usually read of a file to know it.
TEST(Conversion, ShowsSlidesOfStreamsInTime) {
    const std::string source =
        "-f lavfi -i testsrc2=s=160x96:d=37 -f lavfi -i sine=d=48 "
        "-vf \"select=not(mod(n\\,300))\" -vsync vfr ";
    const std::string ts = makeMedia("slides.ts", source + "-c:v libx264 -c:a aac");
    const std::string mpg = makeMedia("slides.mpg", source + "-c:v mpeg2video -c:a mp2");
    const std::string silent = makeMedia("silent.mpg", source + "-c:v mpeg2video -an -f dvd");
    const std::string reordered = makeMedia(
        "reordered.mkv", source + "-c:v libx264 -x264-params bframes=2:b-adapt=0 -c:a aac");
    const std::string out = temporaryFile("in_time.mp4");
    const auto expectInTime = [&out](const std::string& end) {
        EXPECT_EQ(end, "complete");
        const auto pictures = watched::pictures(out);
        for (const int second : {0, 12, 24, 36})
            EXPECT_TRUE(std::ranges::any_of(pictures, [second](const auto& picture) {
                return std::abs(picture->pts - second * 1000000) < 50000;
            })) << second;
    };
    for (const std::string& slides : {ts, mpg, silent}) {
        SCOPED_TRACE(slides);
        expectInTime(run<VideoConverterWriter>(describe<CompressDesc>({slides}, out)));
        expectInTime(run<AVCompressFFmpegRunner>(describe<CompressDesc>({slides}, out)));
    }
    for (const std::string& slides : {ts, reordered}) {
        SCOPED_TRACE(slides);
        expectInTime(run<TsToMp4FFmpegRunner>(describe<JobDesc>({slides}, out)));
    }
}

// What the tool reads of these pictures it can't write.
TEST(Trimming, EncodesRealMediaAnew) {
    const std::string film = temporaryFile("film.rm"), out = temporaryFile("trimmed.rm");
    ASSERT_EQ(run<AVCompressFFmpegRunner>(describe<CompressDesc>({fixture("red.mp4")}, film)),
              "complete");
    ASSERT_EQ(run<AVTrimFFmpegRunner>(describe<JobDesc>({film}, out), nullptr, true, true),
              "complete");
    expectSameFilm(film, out, 8);
}

// The headers lie among the pictures of a transport stream. Here the cut is at a key frame that had
// none in front of it.
TEST(Trimming, LeavesTransportStreamsTheirHeaders) {
    const auto desc =
        describe<JobDesc>({fixture("open_gop_h264.mp4")}, temporaryFile("cut_open.ts"));
    desc->inputs[0].trim = {1'500'000, 4'000'000};
    ASSERT_EQ(run<AVTrimFFmpegRunner>(desc, nullptr, true, true), "complete");
    EXPECT_GT(watched::pictures(desc->outFile).size(), 60U);
}

// Some of the last pictures refer to one that is shown behind the end.
TEST(Trimming, EndsCopiedFilmsWithTheRightPicture) {
    const auto desc = describe<JobDesc>({fixture("closed_gop_h264.mp4")}, temporaryFile("end.mp4"));
    for (int pictures = 30; pictures < 35; ++pictures) {
        desc->inputs[0].trim.setRange(0, pictures * 40'000);
        ASSERT_EQ(run<AVTrimFFmpegRunner>(desc, nullptr, true, true), "complete");
        EXPECT_EQ(watched::pictures(desc->outFile).size(), size_t(pictures));
    }
}

TEST(Trimming, GoesFromOneJoinedRecordingToTheNext) {
    const auto desc = describe<JobDesc>({fixture("joined.ts")}, temporaryFile("middle.mp4"));
    desc->inputs[0].trim = {1000000, 4000000};
    ASSERT_EQ(run<AVTrimFFmpegRunner>(desc, nullptr, true, true), "complete");
    const auto pictures = watched::pictures(desc->outFile);
    ASSERT_EQ(pictures.size(), 75);
    for (int i = 0; i < 75; ++i) EXPECT_EQ(numbered_video::readNumber(*pictures[i]), 25 + i);
    const auto sound = watched::sound(desc->outFile);
    for (const double second : {0.0, 1.0, 2.0})
        EXPECT_GT(watched::tone(sound, second, 1000), 0.2) << second;
}
