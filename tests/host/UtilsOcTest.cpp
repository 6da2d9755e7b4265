/*
 * Converts pictures, sound and coded samples between FFmpeg's frames and the platform's buffers
 * and compares the values on both sides. Most picture tests start from one red frame, whose luma,
 * U and V differ, so an exchanged plane or byte shows. Some functions share state across calls,
 * such as the output format, the running audio timestamp and the numbered dump files, so the order
 * of calls matters there.
 */
#include <gtest/gtest.h>

#include <chrono>
#include <ctime>
#include <filesystem>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/host/utils_oc.h"
#include "tests/support/TemporaryFile.h"

namespace {

// A frame of 20 by 10 in the limited-range BT.601 values of red. Whole lines are filled, padding
// included; the chroma planes have 5 rows.
AVFramePtr redFrame() {
    AVFramePtr frame = newAVFrame();
    avframe_get_video_buffer(frame.get(), 20, 10, AV_PIX_FMT_YUV420P);
    const int red[] = {82, 90, 240};
    for (int i = 0; i < 3; ++i) {
        std::fill_n(frame->data[i], frame->linesize[i] * (i ? 5 : 10), uint8_t(red[i]));
    }
    return frame;
}

}  // namespace

TEST(utils_oc, PicturesChangeSidesAndKeepTheirColours) {
    const AVFramePtr frame = redFrame();
    auto bgra = utils_oc::VideoAVFrame2PixelBuffer(frame.get());
    ASSERT_TRUE(bgra);
    // The last pixel, row 9 and column 19; its byte 2 is red in BGRA.
    EXPECT_NEAR(bgra->data(0)[9 * bgra->bytesPerRow(0) + 19 * 4 + 2], 255, 2);

    utils_oc::SetVideoOutFormat(AV_PIX_FMT_NV12);
    auto nv12 = utils_oc::VideoAVFrame2PixelBuffer(frame.get());
    // The format holds for the whole process. It is put back before the assertion, which could
    // leave the test early.
    utils_oc::SetVideoOutFormat(AV_PIX_FMT_BGRA);
    ASSERT_TRUE(nv12);
    EXPECT_EQ(nv12->format(), platform::PixelFormat::nv12Video);
    // Even bytes are U and odd ones V, so byte 19 is the V of the tenth pair.
    EXPECT_EQ(nv12->data(1)[19], 240);

    for (const auto& buffer : {bgra, nv12}) {
        const AVFramePtr back = utils_oc::VideoSampleBuffer2AVFrame(buffer);
        ASSERT_TRUE(back);
        EXPECT_NEAR(back->data[0][5], 82, 1);
        // V right behind the first U: the frame has interleaved chroma. A plane of U alone would
        // have 90 here.
        EXPECT_NEAR(back->data[1][1], 240, 1);
    }
    EXPECT_EQ(utils_oc::PixelBufferNV122RGBA(nv12)->format(), platform::PixelFormat::bgra);
    EXPECT_EQ(utils_oc::VideoSmapleBuffer2NV12Buffer(bgra)->format(), nv12->format());
}

TEST(utils_oc, PackedPlanesBecomePixelBuffers) {
    // 200 bytes of luma, then 50 of U and 50 of V.
    uint8_t data[20 * 10 + 2 * 10 * 5];
    uint8_t *const u = data + 200, *const v = u + 50;
    std::fill(data, u, uint8_t(82));
    std::fill(u, v, uint8_t(90));
    std::fill(v, std::end(data), uint8_t(240));
    // This function takes V before U. Passed the other way round, 90 and 240 would change places
    // below.
    const auto video = utils_oc::yuv420Buffer2PixelBuffer(data, v, u, 20, 10);
    const auto full = utils_oc::yuv420Frame2PixelBuffer(data, 20, 10);
    ASSERT_TRUE(video && full);
    EXPECT_EQ(video->format(), platform::PixelFormat::nv12Video);
    EXPECT_EQ(full->format(), platform::PixelFormat::nv12Full);
    for (const auto& buffer : {video, full}) {
        EXPECT_EQ(buffer->data(0)[9 * buffer->bytesPerRow(0) + 19], 82);
        EXPECT_EQ(buffer->data(1)[4 * buffer->bytesPerRow(1) + 18], 90);
        EXPECT_EQ(buffer->data(1)[4 * buffer->bytesPerRow(1) + 19], 240);
    }
    EXPECT_FALSE(utils_oc::yuv420Frame2PixelBuffer(nullptr, 20, 10));
}

TEST(utils_oc, SampleBuffersCarryPictureAndTimestamp) {
    // The frame is gone after this statement, so the sample has to keep the pixels itself.
    const auto sample = utils_oc::AVFrame2CMSampleBuffer(redFrame().get(), 40'000);
    ASSERT_TRUE(sample);
    EXPECT_EQ(sample->imageBuffer->format(), platform::PixelFormat::nv12Video);
    const AVFramePtr back = utils_oc::CMSampleBuffer2AVFrame(*sample);
    ASSERT_TRUE(back);
    EXPECT_EQ(back->pts, 40'000);
    EXPECT_EQ(back->data[1][4 * back->linesize[1] + 19], 240);
    EXPECT_FALSE(utils_oc::AVFrame2CMSampleBuffer(newAVFrame().get(), 0));

    // BGRA stays as it is, even where 4:2:0 would smear it.
    const auto bgra = utils_oc::VideoSmapleBuffer2BGRABuffer(sample->imageBuffer);
    ASSERT_TRUE(bgra);
    // Changes the blue of a single pixel. 4:2:0 has one colour for 2 by 2 pixels and could not
    // keep it.
    bgra->data(0)[0] = 200;
    const auto copy = utils_oc::VideoSmapleBuffer2BGRABuffer(bgra);
    EXPECT_EQ(copy->data(0)[0], 200);
    EXPECT_NEAR(copy->data(0)[2], 255, 2);

    // This timestamp is wall-clock time in microseconds, while getCurrentTimestamp below counts
    // seconds of the steady clock.
    EXPECT_NEAR(double(utils_oc::PixelBuffer2SampleBuffer(bgra)->pts) / 1e6, double(time(nullptr)),
                60);
    const std::chrono::duration<double> now = std::chrono::steady_clock::now().time_since_epoch();
    EXPECT_NEAR(utils_oc::getCurrentTimestamp(), now.count(), 60);
}

TEST(utils_oc, AudioComesBackAsItWentIn) {
    utils_oc::AudioSampleBuffer sound{48000, 2, {}};
    // The left channel counts up and the right one stays at -16384, which is -0.5 as a float, so
    // exchanged channels or shifted samples show.
    for (int i = 0; i < 1500; ++i) sound.samples.insert(sound.samples.end(), {int16_t(i), -16384});
    const std::vector<uint8_t> pcm = utils_oc::AudioSampleBuffer2PcmData(sound);
    ASSERT_EQ(pcm.size(), 6000U);

    const AVFramePtr planar = utils_oc::AudioSampleBuffer2AVFrame(sound);
    const AVFramePtr packed = utils_oc::AudioPcmData2AVFrame(pcm.data(), 6000, 48000, 2);
    ASSERT_TRUE(planar && packed);
    EXPECT_EQ(planar->format, AV_SAMPLE_FMT_FLTP);
    EXPECT_EQ(reinterpret_cast<const float*>(planar->data[1])[1499], -0.5F);
    // Timestamps go on from one call to the next: the second frame starts 1500 samples later, the
    // length of the first. Only the difference is fixed, as earlier calls move the start.
    EXPECT_EQ(packed->pts - planar->pts, 1500);

    for (const AVFrame* frame : {planar.get(), packed.get()}) {
        const auto back = utils_oc::AudioAVFrame2PixelBuffer(frame);
        ASSERT_TRUE(back);
        EXPECT_EQ(back->sampleRate, 48000);
        EXPECT_EQ(back->channels, 2);
        EXPECT_EQ(back->samples, sound.samples);
        // The packed frame holds only the first 1024 of the 1500 samples for each channel, so less
        // is expected in the second round.
        sound.samples.resize(2 * 1024);
    }

    // One byte short of a frame: 1024 samples * 2 channels * 2 bytes = 4096.
    EXPECT_FALSE(utils_oc::AudioPcmData2AVFrame(pcm.data(), 4095, 48000, 2));
    EXPECT_FALSE(utils_oc::AudioSampleBuffer2AVFrame({48000, 2, {}}));
    EXPECT_FALSE(utils_oc::AudioSampleBuffer2AVFrame({0, 2, {1, 2}}));
    EXPECT_FALSE(utils_oc::AudioAVFrame2PixelBuffer(redFrame().get()));
}

TEST(utils_oc, CodedSamplesKnowTheirFormat) {
    std::vector<uint8_t> bytes{1, 66, 0, 30};
    const auto describe = [&](uint32_t codec) {
        return utils_oc::CreateFormatDescriptionFromCodecData(codec, 64, 48, bytes.data(), 4);
    };
    EXPECT_FALSE(
        utils_oc::CreateSampleBufferFrom(describe(platform::fourCC("vp09")), bytes.data(), 4));
    const auto sample =
        utils_oc::CreateSampleBufferFrom(describe(platform::fourCC("avc1")), bytes.data(), 4);
    ASSERT_TRUE(sample);
    // Tells copies from references: the description keeps its own 66, while the sample sees the
    // change. The caller's bytes therefore have to outlive the sample.
    bytes[1] = 0;
    EXPECT_EQ(sample->format->extradata[1], 66) << "a copy";
    EXPECT_EQ(sample->data[1], 0) << "the caller's bytes";
}

TEST(utils_oc, DumpsStayInTheirFolder) {
    const std::filesystem::path home = temporaryFile("home");
    std::filesystem::create_directories(home / "Documents");
    const char* const usualHome = getenv("HOME");
    // Copied, because the setenv below may invalidate the pointer from getenv.
    const std::string restored = usualHome ? usualHome : "";
    setenv("HOME", home.c_str(), 1);
    for (const char* name : {"", "../out", "/tmp/out", "."}) {
        EXPECT_EQ(utils_oc::CreateFile(0, name, ""), -1) << name;
    }
    // File number 5 is out of range, 4 is still accepted. Number 3 was never opened, so writing to
    // it fails.
    EXPECT_EQ(utils_oc::CreateFile(5, "out", ".yuv"), -1);
    ASSERT_EQ(utils_oc::CreateFile(4, "out", ".yuv"), 0);
    EXPECT_EQ(utils_oc::WriteFile(4, redFrame().get()), 0);
    EXPECT_EQ(utils_oc::WriteFile(3, redFrame().get()), -1);
    utils_oc::CloseFile(4);
    // 200 bytes of luma and twice 50 of chroma: the padding of the lines isn't written.
    EXPECT_EQ(std::filesystem::file_size(home / "Documents" / "out.yuv"), 300u);
    setenv("HOME", restored.c_str(), 1);
}
