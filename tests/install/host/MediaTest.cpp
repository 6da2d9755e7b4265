#include <GLES3/gl3.h>
#include <gtest/gtest.h>

#include <cstring>
#include <fstream>

#include "Measures.h"
#include "kestrom/host/Checksum.h"
#include "kestrom/host/GLSwapChain.h"
#include "kestrom/host/SSIM.h"
#include "kestrom/host/SpeedInterface.h"
#include "kestrom/host/VideoDecoder.h"
#include "kestrom/host/VideoEncoderFF.h"
#include "kestrom/host/VideoEncoderHW_Apple.h"
#include "kestrom/host/utils_oc.h"
#include "lumbrey/utils/JqQueue.h"
#include "lumbrey/utils/JqStack.h"
#include "lumbrey/utils/dtMD5.h"

using namespace duzevuzuve;
using platform::PixelBuffer;

namespace {

using Bytes = std::vector<uint8_t>;

// With ten bars like those of bars.mp4.
std::shared_ptr<PixelBuffer> numberedPicture(int number) {
    auto picture = PixelBuffer::create(platform::PixelFormat::nv12Video, 160, 48);
    for (int y = 0; y < 48; ++y)
        for (int x = 0; x < 160; ++x)
            picture->data(0)[y * picture->bytesPerRow(0) + x] = number >> x / 16 & 1 ? 235 : 16;
    std::memset(picture->data(1), 128, picture->bytesPerRow(1) * 24);
    return picture;
}

// What an encoder delivers for the pictures 1 to 3.
template <class Encoder>
std::vector<Bytes> encode() {
    struct Collector : VideoEncoderDelegate {
        void EncodeOutputData(const uint8_t* data, size_t size, bool) override {
            pieces.emplace_back(data, data + size);
        }
        std::vector<Bytes> pieces;
    };
    const auto collector = std::make_shared<Collector>();
    const auto encoder = Encoder::create({.Width = 160, .Height = 48});
    encoder->delegate = collector;
    for (const int number : {1, 2, 3}) encoder->encodeData(numberedPicture(number), false);
    encoder->stopEncoder();
    return collector->pieces;
}

}  // namespace

TEST(Host, MakesReadsAndFreesFrames) {
    const AVFramePtr nv12 = utils_oc::VideoSampleBuffer2AVFrame(numberedPicture(2));
    const AVFramePtr bgra(ChangeVideoFormat(nv12.get(), kPixelFormatBGRA));
    const AVFrameView picture = avframe_view(*bgra);
    EXPECT_EQ(picture.format, kPixelFormatBGRA);
    ASSERT_EQ(picture.width, 160);
    ASSERT_EQ(picture.height, 48);
    const uint8_t* lastRow = picture.data[0] + 47 * picture.linesize[0];
    EXPECT_NEAR(lastRow[8 * 4], 0, 3);
    EXPECT_NEAR(lastRow[24 * 4], 255, 3);

    const AVFramePtr planar = utils_oc::AudioSampleBuffer2AVFrame({8000, 2, {0, 0, 0, 0, 0, 8192}});
    const AVFrameView audio = avframe_view(*planar);
    EXPECT_EQ(audio.format, kSampleFormatFloatPlanar);
    EXPECT_EQ(audio.sampleRate, 8000);
    ASSERT_EQ(audio.channels, 2);
    ASSERT_EQ(audio.samples, 3);
    EXPECT_EQ(reinterpret_cast<const float*>(audio.data[1])[2], 0.25F);
}

TEST(Host, FreesTheEnginesStrings) {
    char* code = nullptr;
    encoder_with_crc("4711", "0123456789", 0, &code);
    ASSERT_TRUE(code);
    EXPECT_TRUE(check_crc(code, "0123456789", 0));
    avstring_delete(code);

    const int64_t times[] = {0, 2'000'000};
    const float speeds[] = {0.5, 2};
    char* curve = varSpeedCalc_getPointsStr(times, speeds, 2);
    EXPECT_STREQ(curve, "ver=1;unit=ms;0=500;2000=2000");
    avstring_delete(curve);
}

TEST(Host, EncodesItsOwnPictures) {
    std::ofstream file("own.h264", std::ios::binary);
    for (const Bytes& piece : encode<VideoEncoderSW_FF>())
        file.write(reinterpret_cast<const char*>(piece.data()), std::streamsize(piece.size()));
    file.close();
    EXPECT_EQ(frameNumbersOf("own.h264"), (std::vector{1, 2, 3}));
}

TEST(Host, DecodesOnADeviceOfItsOwn) {
    // Answers each packet with a picture, and keeps it.
    struct Device : platform::DecompressionSession {
        Device(Output output, std::vector<Bytes>& packets) : output(output), packets(packets) {}
        int decode(const AVPacket& packet) override {
            const auto data = avpacket_data(packet);
            packets.emplace_back(data.begin(), data.end());
            output({numberedPicture(0)});
            return 0;
        }
        const Output output;
        std::vector<Bytes>& packets;
    };
    std::vector<Bytes> packets;
    platform::DecompressionSession::install([&](const AVCodecParameters& stream, auto output) {
        EXPECT_EQ(avcodecpar_extradata(stream)[1], 66) << "the baseline profile";
        return std::make_unique<Device>(output, packets);
    });
    struct Counter : VideoDecoderDelegate {
        void DecodeOutputData(const std::shared_ptr<PixelBuffer>&) override { ++pictures; }
        size_t pictures = 0;
    };
    const auto counter = std::make_shared<Counter>();
    const auto decoder = VideoDecoder::create();
    decoder->delegate = counter;
    const std::vector<Bytes> units = encode<VideoEncoderHW_Apple>();
    for (const int64_t id : {0, 1}) {
        EXPECT_TRUE(packets.empty()) << "there is no decoder yet";
        EXPECT_TRUE(decoder->createDecoderWithID(id));
        for (const Bytes& unit : units) decoder->decodeData(unit.data(), unit.size());
    }
    ASSERT_EQ(packets.size(), units.size() - 2) << "all but the parameter sets";

    const Bytes last = packets.back();
    EXPECT_EQ(size_t(last[2] << 8 | last[3]), units.back().size() - 4);
    decoder->decodeByte(last.data(), last.size());
    EXPECT_EQ(packets.back(), last);
    decoder->closeDecoder();
    decoder->decodeByte(last.data(), last.size());
    EXPECT_EQ(counter->pictures, units.size() - 1);
    platform::DecompressionSession::install({});
}

TEST(Host, DrawsIntoALayer) {
    const auto layer = std::make_shared<platform::Layer>();
    layer->setSize({4, 4});
    const auto chain = createEmptySwapChain();
    ASSERT_TRUE(chain->create(layer));
    EXPECT_TRUE(createDefaultSwapChainOnGLThread()->supportGLES30());
    ASSERT_TRUE(chain->makeCurrent());
    glClearColor(1, 0, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT);
    chain->swap();
    EXPECT_EQ(layer->presentedPicture()->rowFromTop(3)[0], 255);
}

TEST(Host, ComparesPictures) {
    const cv::Mat black(16, 16, CV_32F, cv::Scalar(0)), white(16, 16, CV_32F, cv::Scalar(255));
    EXPECT_NEAR(SSIM().compute(white, white), 1, 1e-3);
    EXPECT_NEAR(SSIM().compute(black, white), 0.0001, 2e-5);
}

TEST(Host, UsesTheSessionsUtilities) {
    JqQueue<std::string> queue;
    JqStack<std::string> stack;
    for (const char* text : {"message digest", "abc"}) {
        queue.enterQueue(text);
        stack.push(text);
    }
    EXPECT_EQ(dtMD5::getMD5(*queue.deQueue()), "f96b697d7cb7938d525a2f31aaf161d0");
    EXPECT_EQ(dtMD5::getMD5(*stack.pop()), "900150983cd24fb0d6963f7d28e17f72");
}
