// The export and every job treat a flawed file alike: they pass over a damaged spot, and fail only
// where the file breaks off or a stream that they need can't be decoded.

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <functional>

#include "kestrom/jobs/convert/AVTrimFFmpegRunner.h"
#include "kestrom/jobs/convert/AudioConverterWriter.h"
#include "kestrom/jobs/convert/ConvertFFmpegRunners.h"
#include "kestrom/jobs/convert/VideoConverterWriter.h"
#include "kestrom/jobs/convert/VideoRelooper.h"
#include "kestrom/jobs/merge/AVMuxFFmpegRunner.h"
#include "kestrom/jobs/merge/AudioMergeFFmpegRunner.h"
#include "kestrom/jobs/recodec/VideoRecodecCommon.h"
#include "kestrom/jobs/reverse/AVReverser.h"
#include "kestrom/jobs/trim/VideoAccurateTrimer.h"
#include "kestrom/jobs/waveform/WaveFormContext.h"
#include "tests/app/Host.h"
#include "tests/support/EventLog.h"
#include "tests/support/FileContent.h"
#include "tests/support/MadeMedia.h"
#include "tests/support/MediaFile.h"
#include "tests/support/NumberedVideo.h"

extern "C" {
#include <libavutil/crc.h>
#include <libavutil/intreadwrite.h>
}

using namespace duzevuzuve;

namespace {

// What a job does with the streams of its input.
enum Work : unsigned {
    // Each kind of work has a bit of its own, so a job's work and the work that a flaw stops can
    // be compared with &. One shared bit is enough for the job to have to fail.
    kCopiesVideo = 1,
    kDecodesVideo = 2,
    kCopiesAudio = 4,
    kDecodesAudio = 8,
    kVideo = kCopiesVideo | kDecodesVideo,
    kAudio = kCopiesAudio | kDecodesAudio,
};

// All files are made from film.mp4: 5 s of numbered frames at 25 fps, and a beep on each second.
constexpr int64_t kLength = 5'000'000;
constexpr int kFps = 25;

// film.mp4 is input 0. Arguments that start with another -i add input 1, from which -map can then
// take a stream.
std::string film(const std::string& name, const std::string& arguments) {
    return makeMedia(name, "-i " + fixture("film.mp4") + " " + arguments);
}

// A copy in which the packets of one stream between two times, in seconds, are changed.
std::string changed(const std::string& path, AVMediaType type, double from, double to,
                    const std::function<void(std::string&, size_t at, size_t size)>& change) {
    std::string content = contentOf(path);
    MediaFile file(path);
    const AVStream& stream = *file.stream(type);
    // The places are gathered first and then changed from the last to the first. A change that
    // takes bytes out, as loseTsPacket does, would otherwise shift the places still to come.
    std::vector<std::pair<size_t, size_t>> places;
    file.readPackets([&](const AVPacket& packet) {
        // Counted from the start of the stream, which need not be 0, as in a TS file.
        const double time = double(packet.pts - stream.start_time) * av_q2d(stream.time_base);
        // The end of the range is excluded. libavformat gives -1 as the position where it knows
        // none.
        if (packet.stream_index == stream.index && time >= from && time < to && packet.pos >= 0)
            places.emplace_back(packet.pos, packet.size);
    });
    // If no packet were hit, the file would stay whole and the test would prove nothing.
    EXPECT_FALSE(places.empty());
    for (; !places.empty(); places.pop_back())
        change(content, places.back().first, places.back().second);
    return writeFile(temporaryFile("flawed") + path.substr(path.rfind('.')), content);
}

// Changes one bit in the middle of the packet. The size stays the same, so the offsets in the
// container still hold.
void flipBit(std::string& content, size_t at, size_t size) {
    content[at + size / 2] ^= 0x10;
}

// A TS packet is 188 bytes long. The one at the given place stays, and the one behind it goes. As
// a whole one is cut out, those that follow still lie in step.
void loseTsPacket(std::string& content, size_t at, size_t) {
    content.erase(at + 188, 188);
}

// The packet keeps its size and place, so it can still be copied, but there is nothing in it to
// decode.
void overwrite(std::string& content, size_t at, size_t size) {
    content.replace(at, size, size, 'x');
}

std::string cutAt(double second) {
    const auto cut = [](std::string& content, size_t at, size_t) { content.resize(at); };
    return changed(film("download.mp4", "-c copy -movflags faststart"), AVMEDIA_TYPE_VIDEO, second,
                   second + 0.03, cut);
}

// Pictures that end with fill bytes, as from encoders that align them.
std::string filledMotionJpeg() {
    std::string pictures = contentOf(film("plain.mjpeg", "-c:v mjpeg -q:v 5"));
    // FF D9 marks the end of a JPEG picture, and FF bytes may stand before a marker as filling.
    // The 7 new ones move the marker to at + 7, so a step of 9 lands just behind it. With 7 or
    // less, the same marker would be found again without end.
    for (size_t at = 0; (at = pictures.find("\xFF\xD9", at)) != std::string::npos; at += 9)
        pictures.insert(at, 7, '\xFF');
    // Bare pictures carry no timestamps, so -r 25 in front of their -i provides them.
    return film("filled.mov", "-r 25 -i " + writeFile(temporaryFile("filled.mjpeg"), pictures) +
                                  " -map 1:v -map 0:a -c copy");
}

// Over 64 KB and in small pages: the demuxer jumps among them to find the length.
std::string theoraFilm() {
    return film("theora.ogv", "-i " + reference("theora.ogv") +
                                  " -map 1:v -map 0:a -c:v copy -c:a libvorbis -b:a 128k "
                                  "-minrate 128k -maxrate 128k -page_duration 20000");
}

// Each Vorbis packet is followed by some empty ones, as from some screen recorders.
std::string withEmptyAudioPackets() {
    const std::string whole =
        contentOf(film("plain.ogv", "-i " + reference("theora.ogv") +
                                        " -map 0:a -map 1:v -c:v copy -page_duration 300000"));
    // Offsets in the header of an Ogg page. Behind the count of segments come their sizes, one
    // byte each, and then the data. Both the count and a size can be 255 at most.
    constexpr size_t kGranule = 6, kSerial = 14, kChecksum = 22, kSegments = 26, kMost = 255;
    std::string content;
    for (size_t at = 0; at < whole.size();) {
        std::string page = whole.substr(at, kSegments);
        const std::string sizes = whole.substr(at + kSegments + 1, uint8_t(whole[at + kSegments]));
        // The audio is mapped first, so the file starts with one of its pages, whose serial number
        // tells audio from video.
        const bool audio = AV_RL32(&page[kSerial]) == AV_RL32(&whole[kSerial]);
        // Header pages have the granule position 0 and stay as they are. Elsewhere the count must
        // not pass 255: with 60 segments, 255 / 60 - 1 = 3 empty ones follow each, which makes
        // 240. From 128 segments on, there is no room for any.
        const size_t empty = audio && AV_RL64(&page[kGranule]) > 0 ? kMost / sizes.size() - 1 : 0;
        std::string spread;
        size_t size = 0;
        for (const char each : sizes) {
            // A size of 255 says that the packet goes on in the next segment, so an empty one
            // there would end it too early. Only behind a smaller size is the packet complete.
            spread += each + std::string(uint8_t(each) < kMost ? empty : 0, '\0');
            size += uint8_t(each);
        }
        at += kSegments + 1 + sizes.size();
        page += char(spread.size()) + spread + whole.substr(at, size);
        at += size;
        // The checksum covers the whole page with its own field set to 0, so it comes last, after
        // the new sizes and the data.
        AV_WB32(&page[kChecksum], 0);
        const auto* bytes = reinterpret_cast<const uint8_t*>(page.data());
        AV_WB32(&page[kChecksum], av_crc(av_crc_get_table(AV_CRC_32_IEEE), 0, bytes, page.size()));
        content += page;
    }
    return writeFile(temporaryFile("empty_packets.ogv"), content);
}

// Holes take one stream from 2.5 s on. Behind its end, the other one goes on undamaged.
std::string withoutLast(AVMediaType type) {
    // Fills from the packet up to the ID of the next Matroska cluster, so one must follow. It
    // does, since the other stream runs on to 5 s while this one ends at 3.2 s.
    const auto toNextCluster = [](std::string& mkv, size_t at, size_t) {
        std::fill(&mkv[at], &mkv[mkv.find("\x1F\x43\xB6\x75", at)], '~');
    };
    // In milliseconds. A hole also takes what the other stream has in the rest of the cluster, so
    // clusters are kept short.
    const std::string clusters = " -cluster_time_limit 500";
    return changed(type == AVMEDIA_TYPE_VIDEO
                       ? film("short_video.mkv", "-vf trim=end=3.2 -c:a copy" + clusters)
                       : film("short_audio.mkv", "-af atrim=end=3.2 -c:v copy" + clusters),
                   type, 2.5, 5, toNextCluster);
}

// The file is made when its test runs, not when the table is built. Without any stops, all jobs
// that take the file must complete.
struct Flaw {
    const char* name;
    std::function<std::string()> make;
    unsigned stops = 0;  // the work that it makes fail
    double seconds = 5;  // that are left
    bool fitsMp4 = true;
};

// GoogleTest finds this by its name and the type of the argument, and uses it to show the
// parameter in messages.
void PrintTo(const Flaw& flaw, std::ostream* out) {
    *out << flaw.name;
}

// The first group stops no work. In the second, a long stretch of bad packets stops only the jobs
// that decode the stream, as copying doesn't look inside, while a missing end stops both kinds.
const Flaw kFlaws[] = {
    {.name = "Theora", .make = theoraFilm, .fitsMp4 = false},
    {.name = "EmptyVorbisPackets", .make = withEmptyAudioPackets, .fitsMp4 = false},
    {"MotionJpegWithFillBytes", filledMotionJpeg},
    {"TsWithoutAVideoPacket",  // of a key frame
     [] { return changed(fixture("film.ts"), AVMEDIA_TYPE_VIDEO, 2, 2.03, loseTsPacket); }},
    {"TsWithoutAnAudioPacket",
     [] { return changed(fixture("film.ts"), AVMEDIA_TYPE_AUDIO, 1.8, 2.2, loseTsPacket); }},
    {"Mp4WithAChangedByte",
     [] { return changed(fixture("film.mp4"), AVMEDIA_TYPE_VIDEO, 2, 2.03, flipBit); }},
    {"Mp4WithBadAudio",
     [] { return changed(fixture("film.mp4"), AVMEDIA_TYPE_AUDIO, 2.3, 2.8, overwrite); }},
    {.name = "Mp4WithoutItsEnd", .make = [] { return cutAt(4.6); }, .seconds = 4.6},
    {"Mp3WithAFlippedBit",
     [] {
         // The second byte of an MP3 frame starts with sync bits. With one of them changed, the
         // frame is no longer recognized as one.
         const auto flipHeader = [](std::string& mp3, size_t at, size_t) { mp3[at + 1] ^= 0x40; };
         return changed(film("song.mp3", "-vn"), AVMEDIA_TYPE_AUDIO, 2.5, 2.526, flipHeader);
     }},
    {"FlacWithAFlippedBit",
     [] { return changed(fixture("film.flac"), AVMEDIA_TYPE_AUDIO, 2.05, 2.15, flipBit); }},
    {"OggWithAFlippedBit",  // which costs the whole page
     [] {
         // A page whose checksum doesn't match is dropped with all its packets, so one bit is
         // enough.
         return changed(film("song.ogg", "-vn -page_duration 200000"), AVMEDIA_TYPE_AUDIO, 2.5,
                        2.523, [](std::string& ogg, size_t at, size_t) { ogg[at + 30] ^= 0x10; });
     }},

    {"Mp4CutToHalf", [] { return cutAt(2.5); }, kVideo | kAudio},
    {"MkvWithoutItsLastVideo", [] { return withoutLast(AVMEDIA_TYPE_VIDEO); }, kVideo},
    {"MkvWithoutItsLastAudio", [] { return withoutLast(AVMEDIA_TYPE_AUDIO); }, kAudio},
    {"LongStretchOfBadVideo",
     [] { return changed(fixture("film.mp4"), AVMEDIA_TYPE_VIDEO, 1, 3.9, overwrite); },
     kDecodesVideo},
    {"LongStretchOfBadAudio",
     [] { return changed(fixture("film.mp4"), AVMEDIA_TYPE_AUDIO, 2.3, 3.9, overwrite); },
     kDecodesAudio},
};

// Whether the job completes.
template <class Job, class... Arguments>
bool run(const Arguments&... arguments) {
    const auto events = std::make_shared<EventLog>();
    Job job(events, arguments...);
    job.startThread();
    job.waitThreadExit();
    // The words are read after the thread has ended, so no event can come late. They must be
    // exactly this one.
    return events->words() == "complete";
}

template <class Desc>
std::shared_ptr<Desc> describe(const std::string& in, const std::string& out) {
    auto desc = std::make_shared<Desc>();
    desc->inputs.emplace_back(in);
    desc->outFile = out;
    return desc;
}

// Has the signature of Job::run, so that kJobs can list each instance without a lambda.
template <class Job, class Desc>
bool convert(const std::string& in, const std::string& out) {
    return run<Job>(describe<Desc>(in, out));
}

// For jobs that take the description itself, and before the event log, where run() passes the log
// first. The reverser also has a start method of its own.
template <class Job>
bool encodeAnew(const std::string& in, const std::string& out) {
    const auto events = std::make_shared<EventLog>();
    Job job(*describe<JobDesc>(in, out), events);
    if constexpr (std::is_same_v<Job, AVReverser>)
        job.startReverser();
    else
        job.startThread();
    job.waitThreadExit();
    return events->words() == "complete";
}

bool exportClip(const std::string& in, const std::string& out) {
    const auto context = UxTimelineContext::create();
    const auto timeline = context->getTimeline();
    if (MediaFile(in).stream(AVMEDIA_TYPE_VIDEO)) {
        timeline->appendVideoTrack()->appendClip(in, 0, kLength);
    } else {
        // A file without video is laid under a still picture that is stretched to the full 5 s.
        timeline->appendVideoTrack()->appendClip(fixture("still.png"))->setTrackDuration(kLength);
        timeline->appendAudioTrack()->appendClip(in, 0, kLength);
    }
    const auto host = std::make_shared<Host>();
    context->exporterDelegate = host;
    timeline->changeVideoSize(160, 96);
    const auto settings = ExportSettings::create();
    settings->path = out;
    settings->vsetting->width = 160;
    settings->vsetting->height = 96;
    settings->vsetting->framerate = kFps;
    context->compile(settings);
    // The first call that reaches the host decides: anything but the end of the export counts as a
    // failure, as does no call at all.
    return pumpUntil([&] { return !host->calls.empty(); }) && host->calls[0] == "export end";
}

AVClipItem clipOf(const std::string& path) {
    AVClipItem clip;
    clip.path = path;
    return clip;
}

// The jobs below pass the flawed file for one stream and the whole film.mp4 for the other, so the
// result depends on one stream of the flawed file alone.
bool mux(const std::string& video, const std::string& audio, const std::string& out) {
    const auto desc = std::make_shared<AVMuxTaskDescriptor>();
    desc->outFile = out;
    desc->duration = kLength;
    desc->audio = std::make_shared<AVClipItem>(clipOf(audio));
    desc->video = std::make_shared<AVClipItem>(clipOf(video));
    return run<AVMuxFFmpegRunner>(desc);
}

struct Job {
    const char* name;
    unsigned work;
    std::function<bool(const std::string& in, const std::string& out)> run;
    // By default, jobs that don't touch video take files without it; the export takes them too and
    // says so itself. This is computed from work, which therefore has to be declared first.
    bool takesSongs = !(work & kVideo);
    bool needsMp4 = false;  // codecs that it can hold
    bool reverses = false;
};

const Job kJobs[] = {
    {"export", kDecodesVideo | kDecodesAudio, exportClip, true},
    {"convert", kDecodesVideo | kDecodesAudio, convert<VideoConverterWriter, CompressDesc>},
    {"convert by command line", kDecodesVideo | kDecodesAudio,
     convert<AVCompressFFmpegRunner, CompressDesc>},
    {"convert audio", kDecodesAudio, convert<AudioConverterWriter, AudioCvtDesc>},
    {"convert audio by command line", kDecodesAudio,
     convert<AudioConvertFFmpegRunner, AudioCvtDesc>},
    {"rewrap", kCopiesVideo | kCopiesAudio, convert<TsToMp4FFmpegRunner, JobDesc>, false, true},
    {"encode anew", kDecodesVideo, encodeAnew<VideoRecodecCommon>},
    {.name = "reverse", .work = kDecodesVideo, .run = encodeAnew<AVReverser>, .reverses = true},
    {"trim", kCopiesVideo | kCopiesAudio,
     [](const std::string& in, const std::string& out) {
         return run<AVTrimFFmpegRunner>(describe<JobDesc>(in, out), nullptr, true, true);
     }},
    {"trim accurately", kVideo,
     [](const std::string& in, const std::string& out) {
         // The result comes from run() itself, with 0 for success, so no event log is needed. Both
         // kinds of video work are listed, so a flaw that stops either one stops this job.
         return VideoAccurateTrimer({in, out}).run() == 0;
     }},
    {"loop", kCopiesVideo | kCopiesAudio,
     [](const std::string& in, const std::string& out) {
         const auto desc = describe<VideoReloopDesc>(in, out);
         desc->video = JobInput(in);
         return run<VideoRelooper>(desc);
     }},
    {"merge", kDecodesAudio,
     [](const std::string& in, const std::string& out) {
         const auto desc = std::make_shared<AudioMergeTaskDescriptor>();
         desc->outFile = out;
         desc->duration = kLength;
         desc->tracks = {{clipOf(in)}};
         return run<AudioMergeFFmpegRunner>(desc);
     }},
    {"mux its video", kCopiesVideo,
     [](const std::string& in, const std::string& out) {
         return mux(in, fixture("film.mp4"), out);
     }},
    {"mux its audio", kCopiesAudio,
     [](const std::string& in, const std::string& out) {
         return mux(fixture("film.mp4"), in, out);
     }},
};

// Each flaw lies between 1 and 4 s, or behind the last beep: these two must be in their place.
constexpr double kBeeps[] = {1, 4};

void expectAudioInStep(const std::string& path, double seconds) {
    std::vector<double> beeps;
    double time = 0, lastLoud = -1;
    for (const AVFramePtr& frame : MediaFile(path).decode(AVMEDIA_TYPE_AUDIO)) {
        const auto* left = reinterpret_cast<const float*>(frame->data[0]);
        for (int i = 0; i < frame->nb_samples; ++i) {
            time = double(frame->pts) / 1e6 + double(i) / frame->sample_rate;
            if (std::abs(left[i]) < 0.1F) continue;
            // A beep starts where a loud sample follows more than 0.25 s without one. Each loud
            // sample renews lastLoud, so the quiet samples within a wave don't split a beep.
            // Starting at -1 lets a beep at 0 s count: 0 - -1 = 1.
            if (time - std::exchange(lastLoud, time) > 0.25) beeps.push_back(time);
        }
    }
    // time is now that of the last sample. The upper limit is that of the whole film even for a
    // shorter file, so an end filled up with silence passes as well.
    EXPECT_GT(time, seconds - 0.15);
    EXPECT_LT(time, 5.15);
    for (const double second : kBeeps)
        EXPECT_TRUE(
            std::ranges::any_of(beeps, [&](double at) { return std::abs(at - second) < 0.06; }))
            << second << " among " << testing::PrintToString(beeps);
}

void expectVideoInStep(const std::string& path, double seconds, bool reversed) {
    const auto frames = MediaFile(path).decode(AVMEDIA_TYPE_VIDEO);
    // This leaves the function, as the next line needs a last frame.
    ASSERT_FALSE(frames.empty());
    const double end = double(frames.back()->pts) / 1e6 + 1.0 / kFps;
    EXPECT_GT(end, seconds - 0.15);
    EXPECT_LT(end, 5.15);
    for (const double second : {0.6, 4.2}) {
        // Both seconds lie outside the flaws. Played backwards, what was at 4.2 s of 5 s is sought
        // at 0.8 s.
        const double time = reversed ? end - second : second;
        const auto shown = std::ranges::min_element(frames, {}, [&](const AVFramePtr& frame) {
            return std::abs(double(frame->pts) / 1e6 - time);
        });
        // 4.2 s stands for number 105. In a reversed film of 125 frames, the one at 0.8 s is
        // number 104, so a difference of one frame has to be allowed.
        EXPECT_NEAR(numbered_video::readNumber(**shown), second * kFps, 1.5);
    }
}

class FlawedFiles : public testing::TestWithParam<Flaw> {};

}  // namespace

TEST_P(FlawedFiles, PassEveryJobOrLeaveNothing) {
    const Flaw& flaw = GetParam();
    const std::string in = flaw.make(), out = temporaryFile("of_flawed.mp4");
    const bool isSong = !MediaFile(in).stream(AVMEDIA_TYPE_VIDEO);
    for (const Job& job : kJobs) {
        if ((isSong && !job.takesSongs) || (job.needsMp4 && !flaw.fitsMp4)) continue;
        SCOPED_TRACE(job.name);
        // All jobs write to the same path. A file left by the job before would hide that this one
        // wrote nothing, or look like a leftover of a failed one.
        std::filesystem::remove(out);
        // For example, LongStretchOfBadVideo stops kDecodesVideo: "convert" shares that bit and
        // must fail, while "rewrap" only copies and must complete.
        const bool completes = !(job.work & flaw.stops);
        EXPECT_EQ(job.run(in, out), completes);
        EXPECT_EQ(std::filesystem::exists(out), completes);
        if (!completes) continue;
        if (job.work & kAudio) expectAudioInStep(out, flaw.seconds);
        if (job.work & kVideo && !isSong) expectVideoInStep(out, flaw.seconds, job.reverses);
    }

    const auto events = std::make_shared<EventLog>();
    WaveFormContext wave(events, in, "");
    wave.waitThreadExit();
    // If the outcome is wrong, there are no sensible samples to look at, so the test ends here.
    ASSERT_EQ(events->words() == "complete", !(flaw.stops & kDecodesAudio));
    if (flaw.stops & kDecodesAudio) return;
    EXPECT_NEAR(double(wave.getDuration()) / 1e6, flaw.seconds, 0.15);
    for (const double second : kBeeps) {
        int16_t points[3] = {};  // of 0.1 s each
        // For the beep at 4 s the points cover 3.9 to 4.0, 4.0 to 4.1 and 4.1 to 4.2 s. The middle
        // one has to stand out, which shows that the wave is in step with the sound.
        wave.seekGetSampleData(second - 0.1, second + 0.2, points, 3);
        EXPECT_GT(points[1], 2 * std::max(points[0], points[2])) << second;
    }
}

// Every jump in the timestamps would be heard as a dropout.
TEST(EmptyAudioPackets, LeaveNoGapsInTheAudio) {
    const auto demuxer = AVDemuxer::createDemuxer(withEmptyAudioPackets());
    ASSERT_EQ(demuxer->prepare(kDemuxAudio), 0);
    const AVPacketPtr packet = newAVPacket();
    ASSERT_TRUE(demuxer->read(packet.get(), true));  // the first one only primes the decoder
    int64_t end = 0;
    for (av_packet_unref(packet.get()); demuxer->read(packet.get(), true);
         av_packet_unref(packet.get())) {
        // Each packet must start where the one before it ended, and the first one checked at 0.
        // The 10 µs leave room for rounding.
        EXPECT_NEAR(double(packet->pts), double(end), 10);
        end = packet->pts + packet->duration;
    }
    EXPECT_NEAR(double(end), kLength, 60'000);
}

// The names become part of the test names, so they must be unique and consist of letters, digits
// and underscores.
INSTANTIATE_TEST_SUITE_P(People, FlawedFiles, testing::ValuesIn(kFlaws),
                         [](const auto& info) { return info.param.name; });
