/*
 * Runs whole interpolation jobs on small films and checks what they write and report. Films are
 * made or taken from the fixtures, describe turns them into a job, interpolate runs it to its end
 * and returns its events as one string, and the output is decoded and compared with the source.
 * The networks are made for the test with a known motion, so the place of the square in a picture
 * between two others can be calculated. The last test leaves the job out and runs the network's
 * special layers one by one on tiny inputs.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <thread>

#include "kestrom/analysis/interpolation/RifeLayers.h"
#include "kestrom/analysis/interpolation/VideoInterpolator.h"
#include "tests/support/EventLog.h"
#include "tests/support/MadeMedia.h"
#include "tests/support/MediaFile.h"
#include "tests/support/MotionNetwork.h"
#include "tests/support/NumberedVideo.h"
#include "tests/support/Watched.h"

using namespace duzevuzuve;
namespace fs = std::filesystem;

namespace {

// A white square on grey ground that moves 8 pixels to the right from picture to picture.
std::string movingSquare(const std::string& name, const std::string& size, int fps,
                         const std::string& options) {
    // The sources in the filter never end by themselves, so the options have to bring a length
    // such as -t 0.8. The tests expect the square at 20 in the first picture, which is 8 * n + 12
    // with n at 1.
    const std::string rate = std::to_string(fps);
    return makeMedia(name, "-f lavfi -i color=gray:s=" + size + ":r=" + rate +
                               " -f lavfi -i color=white:s=40x40:r=" + rate +
                               " -f lavfi -i sine=440:r=44100 -filter_complex "
                               "\"overlay=x=8*n+12:y=60:format=yuv444,format=yuv420p\" " +
                               options);
}

// Where its left edge is.
double squareX(const AVFrame& frame) {
    // Row 80 crosses the square, which covers rows 60 to 99. The last pixel serves as the ground,
    // so the square must not reach the right edge.
    const uint8_t* row = frame.data[0] + 80 * frame.linesize[0];
    const double ground = row[frame.width - 1];
    double weight = 0, sum = 0;
    for (int x = 0; x < frame.width; ++x) {
        // Taking 10 more off the ground's brightness keeps coding noise from pulling at the
        // average.
        const double white = std::max(0.0, row[x] - ground - 10);
        weight += white;
        sum += white * x;
    }
    // The weighted mean gives the square's middle with fractions of a pixel. Its 40 columns
    // average to the left edge plus 19.5: columns 20 to 59 give 39.5, and so 20. Without a square
    // the result is -1.
    return weight > 0 ? sum / weight - 19.5 : -1;
}

VideoInterpDesc describe(const std::string& film, const std::string& model, int fps,
                         const AVTimeRange& trim = {}) {
    // The output has the same name for each job, so a test that checks whether it exists has to
    // remove an older one first. The model is given as a directory and a name within it.
    VideoInterpDesc desc;
    desc.inputs.emplace_back(film);
    desc.inputs[0].trim = trim;
    desc.outFile = temporaryFile("slow.mp4");
    desc.modelDir = temporaryFile("");
    desc.modelName = model;
    desc.interpFps = fps;
    return desc;
}

// The job's only word.
std::string interpolate(const VideoInterpDesc& desc) {
    const auto events = std::make_shared<EventLog>();
    VideoInterpolator job(desc, events);
    job.startThread();
    // The log is read after the thread has ended, so it holds all that the job said. A second
    // event would make the string differ from the expected word.
    job.waitThreadExit();
    return events->words();
}

using Bytes = std::vector<uint8_t>;

// Collects the bytes of the sound packets without their times. A film without sound gives an empty
// list.
std::vector<Bytes> soundPackets(const std::string& path) {
    MediaFile file(path);
    const AVStream* sound = file.stream(AVMEDIA_TYPE_AUDIO);
    std::vector<Bytes> packets;
    file.readPackets([&](const AVPacket& packet) {
        if (sound && packet.stream_index == sound->index)
            packets.emplace_back(packet.data, packet.data + packet.size);
    });
    return packets;
}

}  // namespace

TEST(SlowMotion, DrawsTheMomentsBetween) {
    const struct {
        const char* size;
        int from, to;
        // At 1280 the motion of 8 pixels shrinks with the picture to 8 * 592 / 1280 = 3.7.
        float pixels;  // of the network's input, which is smaller than large films
        // The number of steps from one source picture to the next. Going from 30 to 240 would take
        // 8, but 4 are expected.
        int parts;
    } cases[] = {{"320x180", 25, 50, 8, 2},
                 {"320x180", 30, 240, 8, 4},
                 {"320x180", 30, 60, 8, 2},
                 {"1280x720", 25, 50, 8 * 592 / 1280.F, 2}};
    for (const auto& [size, from, to, pixels, parts] : cases) {
        SCOPED_TRACE(testing::Message() << size << ' ' << from << " to " << to);
        const std::string film =
            movingSquare("square.mp4", size, from, "-t 0.8 -c:v libx264 -qp 10 -c:a aac");
        const VideoInterpDesc desc = describe(film, steadyMotion(pixels), to);
        ASSERT_EQ(interpolate(desc), "complete");
        MediaFile source(film), slow(desc.outFile);
        EXPECT_NEAR(slow.seconds(AVMEDIA_TYPE_VIDEO), source.seconds(AVMEDIA_TYPE_VIDEO), 0.001);
        const auto before = source.decode(AVMEDIA_TYPE_VIDEO);
        const auto frames = slow.decode(AVMEDIA_TYPE_VIDEO);
        // Nothing follows the last picture, so it isn't divided: 20 pictures in 2 parts give 19 *
        // 2 + 1 = 39.
        ASSERT_EQ(frames.size(), (before.size() - 1) * size_t(parts) + 1);
        for (size_t i = 0; i < frames.size(); ++i) {
            // With 2 parts, picture 1 has its square at 24, halfway between 20 and 28. Its pts is
            // in microseconds: 20000 for a film of 25 pictures a second.
            EXPECT_NEAR(squareX(*frames[i]), 20 + 8.0 * double(i) / parts, 0.3) << i;
            EXPECT_NEAR(double(frames[i]->pts), 1e6 * double(i) / parts / from, 100) << i;
        }
        // Colours and brightness are the film's.
        for (int plane = 0; plane < 3; ++plane)
            EXPECT_NEAR(frames[1]->data[plane][0], before[0]->data[plane][0], 1);
        // Equal bytes show that the AAC sound was passed on and not encoded again.
        EXPECT_EQ(soundPackets(desc.outFile), soundPackets(film));
    }
}

TEST(SlowMotion, KeepsTheSoundInStep) {
    const std::string bars = "-i " + fixture("bars.mp4") + " -t 6 ";
    // The sound has to come out as AAC whatever it was before. Six channels at 96000 are expected
    // as two at 48000, the others keep their layout and rate.
    const struct {
        std::string film;
        AVTimeRange trim;
        int channels, rate;
    } cases[] = {{fixture("bars.mp4"), {2'510'000, 5'000'000}, 1, 44100},
                 {makeMedia("adts.ts", bars + "-c copy"), {2'510'000, 5'000'000}, 1, 44100},
                 {makeMedia("mp3.mkv", bars + "-c:v copy -c:a libmp3lame"), {}, 1, 44100},
                 {makeMedia("pcm.mkv", bars + "-c:v copy -c:a pcm_s16le -ar 96000 -ac 6"),
                  {2'510'000, 5'000'000},
                  2,
                  48000}};
    for (const auto& [film, trim, channels, rate] : cases) {
        SCOPED_TRACE(film);
        const VideoInterpDesc desc = describe(film, steadyMotion(0), 50, trim);
        ASSERT_EQ(interpolate(desc), "complete");
        MediaFile file(desc.outFile);
        const AVCodecParameters& sound = *file.stream(AVMEDIA_TYPE_AUDIO)->codecpar;
        EXPECT_EQ(sound.codec_id, AV_CODEC_ID_AAC);
        EXPECT_EQ(sound.channels, channels);
        EXPECT_EQ(sound.sample_rate, rate);

        // The beep begins with the film's 75th picture.
        const auto samples = watched::sound(desc.outFile);
        // The search starts at 2.7 seconds of the film, so that earlier sound isn't taken for the
        // beep. With a trim from 2.51 that is 0.19 seconds into the output, about sample 8379.
        // Samples are counted at 44100 a second here, also for the output at 48000.
        size_t onset = size_t((2.7 - double(trim.getStartUs()) / 1e6) * 44100);
        while (onset < samples.size() && std::abs(samples[onset]) < 0.1F) ++onset;
        // The window of 8 ms to both sides is narrower than the 20 ms between pictures at 50 a
        // second, so one picture at most fits. If none does, -1 stays and the check fails.
        int number = -1;
        for (const auto& frame : file.decode(AVMEDIA_TYPE_VIDEO))
            if (std::abs(double(frame->pts) / 1e6 - double(onset) / 44100) < 0.008)
                number = numbered_video::readNumber(*frame);
        EXPECT_EQ(number, 75);
    }
}

TEST(SlowMotion, LeavesNothingThatPretendsToBeWhole) {
    const std::string film = fixture("bars.mp4"), model = steadyMotion(0);
    const std::string full = temporaryFile("slow_full.mp4"), cutOff = temporaryFile("cut_off.mp4");
    // Everything written to /dev/full fails as on a full disk, although it can be opened.
    fs::create_symlink("/dev/full", full);
    fs::copy(fixture("header_first.mp4"), cutOff);
    // Going by the fixture's name and the expected error, the film still opens after the cut, and
    // the loss shows up while it is read. The brief film gets its index at the front through
    // faststart for the same reason.
    fs::resize_file(cutOff, fs::file_size(cutOff) / 2);
    const std::string brief = movingSquare("brief.mp4", "320x180", 25,
                                           "-t 0.8 -c:v libx264 -c:a aac -movflags +faststart");
    fs::resize_file(brief, fs::file_size(brief) * 6 / 10);
    steadyMotion(1);
    const std::string damaged = temporaryFile(steadyMotion(1));
    // The weights are cut, not the description. This relies on steadyMotion giving another name
    // for 1 than for 0, or the cases with the good model would fail as well.
    fs::resize_file(damaged + ".bin", 10);
    // This network can be loaded, so it gets past rifeLoadError and fails when it is used.
    ModelFiles()
        .layer("Input a 0 1 in0")
        .layer("Split b 1 2 in0 out0 out1")
        .save(temporaryFile("no_flow"));
    const struct {
        // An empty error means that the wording is left open; the job must still not say that it
        // is complete.
        std::string film, model, error;
        int fps = 50;
        std::string output = temporaryFile("slow.mp4");
    } cases[] = {
        {film, "missing", "rifeLoadError"},
        {film, fs::path(damaged).filename(), "rifeLoadError"},
        {film, "no_flow", "rifeProcessError"},
        {film, model, "discard_interp", 29},
        {temporaryFile("missing.mp4"), model,
         temporaryFile("missing.mp4") + " open or prepare reader failed"},
        {cutOff, model, cutOff + " can't be read to its end"},
        {brief, model, brief + " can't be read to its end"},
        {film, model, "open muxer failed", 50, film},
        {film, model, "", 50, full},
    };
    // One case names the film as its own output. Its size is compared at the end, to see that the
    // refused job didn't touch it.
    const auto size = fs::file_size(film);
    // Earlier tests may have left this file, which would fail the check after the first case.
    fs::remove(temporaryFile("slow.mp4"));
    for (const auto& each : cases) {
        SCOPED_TRACE(each.film + " with " + each.model + " to " + each.output);
        VideoInterpDesc desc = describe(each.film, each.model, each.fps);
        desc.outFile = each.output;
        const std::string error = interpolate(desc);
        EXPECT_NE(error, "complete");
        if (!each.error.empty()) {
            EXPECT_EQ(error, each.error);
        }
        EXPECT_FALSE(fs::exists(temporaryFile("slow.mp4")));
    }
    EXPECT_EQ(fs::file_size(film), size);
}

TEST(SlowMotion, SaysNothingMoreOnceStopped) {
    // The job is stopped right at its start and at two later moments. It has to take longer than
    // 150 ms, or it would finish and leave its file, hence the 120 pictures a second.
    for (const int ms : {0, 30, 150}) {
        const auto events = std::make_shared<EventLog>();
        const VideoInterpDesc desc = describe(fixture("far_key.mp4"), steadyMotion(0), 120);
        fs::remove(desc.outFile);
        VideoInterpolator job(desc, events);
        job.startThread();
        std::this_thread::sleep_for(std::chrono::milliseconds(ms));
        // Nothing is awaited after this call: by the time it returns, the unfinished file must be
        // gone and no result reported.
        job.releaseHandleThread();
        EXPECT_TRUE(events->values("notify").empty() && events->values("error").empty());
        EXPECT_FALSE(fs::exists(desc.outFile));
    }
}

TEST(SlowMotion, KnowsTheNetworksOwnLayers) {
    // One row of two pixels; each channel counts on from the one before.
    const auto blob = [](int channels, float first, float step) {
        // The sizes are batch, channels, height and width. So blob(2, 10, 10) is 10, 20 in the
        // first channel and 30, 40 in the second.
        const int sizes[] = {1, channels, 1, 2};
        cv::Mat values(4, sizes, CV_32F);
        for (int i = 0; i < 2 * channels; ++i) values.ptr<float>()[i] = first + step * float(i);
        return values;
    };
    const struct {
        std::string type;
        std::vector<cv::Mat> inputs;
        // Values in the order of the blob. Warping by half a pixel gives (10 + 20) / 2 = 15, then
        // the edge's 20. The mask weighs the first picture: 0.25 * 1 + 0.75 * 11 = 8.5, and the
        // fourth channel is dropped. The concat leaves out channels 3 and 7 of its first input,
        // the values 6, 7, 14 and 15. The resrelu adds before it bends: -1 + 0.5 = -0.5, times 0.2
        // is -0.1.
        std::vector<float> expected;
    } cases[] = {
        // Half a pixel to the right, and far down: there the edge goes on.
        {"rife.Warp", {blob(2, 10, 10), blob(2, 0.5F, 0)}, {15, 20, 35, 40}},
        {"rife.warp", {blob(1, 10, 10), blob(2, -3, 0)}, {10, 10}},
        {"rife.warp2Headf",
         {blob(4, 0, 1), blob(4, 10, 1), blob(4, 1, 0)},
         {1, 1, 3, 3, 5, 5, 7, 7, 11, 11, 13, 13, 15, 15, 17, 17}},
        {"rife.warp2ImgMask",
         {blob(4, 0, 1), blob(4, 10, 1), blob(4, 1, 0), blob(1, 0.25F, 0)},
         {8.5F, 8.5F, 10.5F, 10.5F, 12.5F, 12.5F}},
        {"rife.concat",
         {blob(8, 0, 1), blob(8, 100, 1), blob(1, 50, 1), blob(1, 60, 1)},
         {0,   1,   2,   3,   4,   5,   8,   9,   10,  11,  12,  13,  100, 101, 102, 103,
          104, 105, 106, 107, 108, 109, 110, 111, 112, 113, 114, 115, 50,  51,  60,  61}},
        {"rife.resrelu",
         {blob(1, -1, 3), cv::Mat(1, 1, CV_32F, cv::Scalar(1)), blob(1, 0.5F, 0)},
         {-0.1F, 2.5F}},
    };
    for (const auto& [type, inputs, expected] : cases) {
        SCOPED_TRACE(type);
        ModelFiles files;
        std::string line = type + " layer " + std::to_string(inputs.size()) + " 1";
        std::map<std::string, cv::Mat> blobs;
        for (const cv::Mat& input : inputs) {
            // Names follow the number of blobs so far, in0, in1 and so on, so the layer gets its
            // inputs in the order of the case.
            const std::string name = "in" + std::to_string(blobs.size());
            files.layer("Input " + name + " 0 1 " + name);
            line += " " + name;
            blobs[name] = input;
        }
        const std::string path = temporaryFile("layer");
        files.layer(line + " out").save(path);
        nn::Net net;
        // The layers are registered before the description is loaded, since that names them by
        // type.
        registerRifeLayers(net);
        ASSERT_TRUE(net.loadParam(path + ".param") && net.loadModel(path + ".bin")) << net.error();
        std::vector<cv::Mat> outputs;
        ASSERT_TRUE(net.run(blobs, {"out"}, outputs)) << net.error();
        const auto* values = outputs[0].ptr<float>();
        // Checked before the loop, which would otherwise read past the end of a result that is too
        // short.
        ASSERT_EQ(outputs[0].total(), expected.size());
        for (size_t i = 0; i < expected.size(); ++i) EXPECT_NEAR(values[i], expected[i], 1e-5) << i;
    }
}
