// The road of a camera clip: camera, encoder, and a movie with the sound of the microphone.

#include <cmath>
#include <deque>

#include "kestrom/app/VideoEncoder.h"
#include "kestrom/host/VideoCapturer.h"
#include "kestrom/jobs/record/AudioRecorder.h"
#include "kestrom/jobs/record/IOSAudioCapture.h"
#include "platform/AudioInputQueue.h"
#include "platform/Device.h"
#include "tests/app/Host.h"
#include "tests/support/MediaFile.h"
#include "tests/support/Sleep.h"
#include "tests/support/TemporaryFile.h"
#include "tests/support/Watched.h"

extern "C" {
#include <libavutil/time.h>
}

using namespace duzevuzuve;

namespace {

constexpr int kWidth = 320, kHeight = 240;

// Encodes what the camera sees and hands it to a muxer.
struct FilmedClip : VideoCapturerDelegate, VideoEncoderDelegate {
    // The time is queued before the picture is encoded, since the encoder may hand out the packet
    // before encodeData returns, and EncodeOutputData takes its time from the queue.
    void VideoCaptureOutputData(const std::shared_ptr<platform::PixelBuffer>& picture,
                                int64_t time) override {
        times.push_back(time);
        EXPECT_TRUE(encoder->encodeData(picture, false));
    }
    // Pictures come out in their order, though some pictures later.
    void EncodeOutputData(const uint8_t* data, size_t size, bool isKeyFrame) override {
        constexpr int kParameterSets = 7;
        // After a start code of four bytes, the low five bits of the next byte give the kind of an
        // H.264 unit: 0x67 & 31 is 7, a sequence parameter set. Such data belongs to no picture,
        // so it returns without taking a time from the queue; otherwise all later pictures would
        // be stamped one too late.
        if ((data[4] & 31) == kParameterSets) {
            // exchange gives the former value, so only the first parameter sets reach the muxer
            // and repeated ones are dropped.
            if (!std::exchange(started, true))
                muxer->setVideoCodecPara({kWidth, kHeight, kOrientation0, {data, data + size}});
            return;
        }
        AVPacketData packet;
        packet.payload = std::make_shared<DataBuffer>();
        packet.payload->appendData(data, int(size));
        packet.keyFrame = isKeyFrame;
        // The encoder passes no time along, so the oldest queued one is taken. This relies on one
        // packet for each picture and on packets in the order of capture, which is also why both
        // stamps may be equal.
        packet.pts = packet.dts = times.front();
        times.pop_front();
        states->setAVTimeInfo(false, packet.pts);
        muxer->writePkt(packet);
    }

    const std::shared_ptr<VideoEncoder> encoder = VideoEncoder::create();
    // Both have to be set before the first packet comes out, as EncodeOutputData uses them
    // unchecked.
    std::shared_ptr<AVRecordStates> states;
    std::shared_ptr<AVRecordMuxer> muxer;
    std::deque<int64_t> times;  // of the pictures in the encoder
    bool started = false;
};

class CameraTest : public testing::Test {
protected:
    // The pattern is a setting of the whole class Camera, not of one capturer, so the destructor
    // has to take it back for the tests that follow.
    CameraTest() { platform::Camera::setTestPattern(true); }
    ~CameraTest() override { platform::Camera::setTestPattern(false); }

    static VideoCapturerParam small() {
        VideoCapturerParam param;
        param.sessionPreset = "AVCaptureSessionPreset320x240";
        param.frameRate = 30;
        return param;
    }
};

}  // namespace

// The camera was turned, or another preset chosen.
TEST(VideoEncoder, TakesPicturesOfAnySize) {
    // Each encoder is set up once for 320 by 180, then gets that size, a smaller one of another
    // shape and a wide, low one. It must take them all without being set up again.
    VideoEncoderParameter param;
    param.Width = 320, param.Height = 180;
    for (const auto id :
         {VideoEncoder::kSoftware, VideoEncoder::kDevice, VideoEncoder::kDeviceByFFmpeg}) {
        const auto encoder = VideoEncoder::create();
        ASSERT_TRUE(encoder->createEncoderWithID(id, param));
        for (const auto& [width, height] : {std::pair(320, 180), {160, 120}, {640, 100}})
            EXPECT_TRUE(encoder->encodeData(
                platform::PixelBuffer::create(platform::PixelFormat::nv12Video, width, height),
                false))
                << id << ": " << width;
        EXPECT_TRUE(encoder->stopEncoder()) << id;
    }
}

TEST_F(CameraTest, PlaysInStepWithTheSound) {
    // A beep in the first tenth of each second of the clock, by which the pattern's bar grows, too.
    int64_t start = 0, heard = 0;
    platform::AudioInputQueue::setSource([&](int16_t* samples, int frames, int rate, int channels) {
        // The first block ends now, so its first sample lies one block back: 441 frames at 44100
        // put the start 10 ms before the present.
        if (heard == 0) start = av_gettime_relative() - int64_t(frames) * 1000000 / rate;
        for (int i = 0; i < frames; ++i, ++heard) {
            // Sample times are in microseconds. With a start of 5950000, sample 4410 at 44100
            // falls on 6050000, which is 50000 into its second and so within the beep.
            const bool beeps = (start + heard * 1000000 / rate) % 1000000 < 100000;
            const double wave = std::sin(2 * M_PI * 1000 * double(heard) / rate);
            std::fill_n(samples + i * channels, channels, int16_t(beeps ? 10000 * wave : 0));
        }
        return frames;
    });
    const auto setting = std::make_shared<AVRecordSetting>();
    setting->file = temporaryFile("clip.mov");
    setting->meta = temporaryFile("clip.meta");
    setting->hasAudioApp = false;
    setting->normalize();
    const auto clip = std::make_shared<FilmedClip>();
    clip->states = std::make_shared<AVRecordStates>(nullptr, true);
    clip->muxer = std::make_shared<AVRecordMuxer>(setting, clip->states);
    clip->encoder->delegate = clip;
    VideoEncoderParameter param;
    param.Width = kWidth, param.Height = kHeight;
    // An unknown id is refused, and must not keep the same encoder from being set up properly
    // next.
    EXPECT_FALSE(clip->encoder->createEncoderWithID(7, param));
    ASSERT_TRUE(clip->encoder->createEncoderWithID(VideoEncoder::kDeviceByFFmpeg, param));

    VideoCapturerParam camera = small();
    camera.devicePosition = platform::Camera::kBack;
    const auto capturer = VideoCapturer::create(camera);
    ASSERT_TRUE(capturer);
    capturer->delegate = clip;
    double seconds = 0;
    {
        // The order of the ending matters: the camera stops, then the encoder, which may still
        // hand out pictures, and the recorder is destroyed at the end of this block. Only then
        // does writeEof finish the movie, when neither side has more to add.
        AudioRecorder recorder(setting, clip->states, clip->muxer,
                               std::make_shared<IOSAudioCapture>(setting));
        recorder.startThread();
        sleepMs(100);
        EXPECT_EQ(capturer->startCapturer(), "");
        seconds = sleepMs(3200);
        EXPECT_EQ(capturer->stopCapturer(), "");
        EXPECT_TRUE(clip->encoder->stopEncoder());
    }
    clip->muxer->writeEof();
    platform::AudioInputQueue::setSource(nullptr);
    ASSERT_TRUE(MediaWriter::isValidMovFile(setting->file));

    const std::vector<float> sound = watched::sound(setting->file);
    EXPECT_NEAR(double(sound.size()) / 44100, seconds, 0.15);
    std::vector<double> beeps;
    // Slides a window of a tenth of a second along in steps of 10 ms. A beep first shows when the
    // window's end reaches it, so one that starts at 1.40 is met by the window from about 1.31 and
    // noted as 1.41. It stays in view for some 0.2 seconds, and the gap of 0.5 keeps it from being
    // noted again.
    for (double time = 0.05; time < 3; time += 0.01)
        if (watched::tone(sound, time, 1000) > 0.02 && (beeps.empty() || time > beeps.back() + 0.5))
            beeps.push_back(time + 0.1);  // the tone was measured from there on for a tenth
    ASSERT_GE(beeps.size(), 2U);
    MediaFile file(setting->file);
    const auto pictures = file.decode(AVMEDIA_TYPE_VIDEO);
    EXPECT_NEAR(double(pictures.size()), 30 * seconds, 8);
    for (const AVFramePtr& picture : pictures) {
        // Reads the brightness plane 8 rows above the lower edge, where the bar runs. Rows may be
        // padded, hence linesize instead of the width.
        const uint8_t* row = picture->data[0] + (kHeight - 8) * picture->linesize[0];
        int bright = 0;
        while (bright < kWidth && row[bright] > 128) ++bright;
        // The bar's share of the width is the part of the second gone by: 80 bright pixels of 320
        // mean 0.25. The 10 added below keeps fmod from a negative argument for pictures before
        // the last beep: 0.5 - 2.4 + 10 is 8.1, which leaves 0.1.
        const double second = double(bright) / kWidth, time = double(picture->pts) / 1e6;
        // The last beep began so long ago.
        const double since = std::fmod(time - beeps.back() + 10, 1);
        // Both values go round in a circle of one second. 0.98 and 0.01 differ by 0.97, but are
        // really only 0.03 apart, so the shorter way counts.
        const double apart = std::abs(since - second);
        EXPECT_LT(std::min(apart, 1 - apart), 0.06) << time << ' ' << since << ' ' << second;
    }
}

TEST_F(CameraTest, ShowsThePictureUprightAndMirrorsTheUser) {
    struct Corners : VideoCapturerDelegate {
        void VideoCaptureOutputData(const std::shared_ptr<platform::PixelBuffer>& picture,
                                    int64_t) override {
            std::lock_guard lock(mutex);
            constexpr int kIn = 45;  // the square reaches as far, the bar doesn't
            const int right = picture->width() - kIn, low = picture->height() - kIn;
            const auto bright = [&](int x, int y) {
                return picture->data(0)[size_t(y) * picture->bytesPerRow(0) + size_t(x)] > 200;
            };
            // Width and bright corners go into one text, so a single comparison checks the turning
            // and the mirroring, and a failure shows what was seen instead.
            seen = std::to_string(picture->width()) + (bright(kIn, kIn) ? " top left" : "") +
                   (bright(right, kIn) ? " top right" : "") +
                   (bright(kIn, low) ? " low left" : "") + (bright(right, low) ? " low right" : "");
        }
        std::string wanted(const std::string& text) {
            // Waits up to two seconds for the expected picture. The lock ends with the body of the
            // loop, before the sleep, so the camera can deliver in between.
            for (int i = 0; i < 200; ++i, sleepMs(10)) {
                std::lock_guard lock(mutex);
                if (seen == text) return seen;
            }
            return seen;
        }
        std::mutex mutex;
        std::string seen;
    };
    using platform::Device;
    // Held sideways, the picture has its sides swapped and is 240 wide. The last two cases differ
    // only in the camera and show the mirroring: top right for the back one, top left for the
    // front one.
    const struct {
        int position;
        Device::Orientation held;
        const char* expected;
    } kCases[] = {
        {platform::Camera::kBack, Device::kUnknown, "320 top left"},
        {platform::Camera::kFront, Device::kPortraitUpsideDown, "320 top right"},
        {platform::Camera::kBack, Device::kLandscapeLeft, "240 low left"},
        {platform::Camera::kBack, Device::kLandscapeRight, "240 top right"},
        {platform::Camera::kFront, Device::kLandscapeRight, "240 top left"},
    };
    for (const auto& [position, held, expected] : kCases) {
        // The orientation is shared by the whole process, so it is put back to unknown after the
        // loop.
        Device::current().orientation = held;
        VideoCapturerParam param = small();
        param.devicePosition = position;
        const auto corners = std::make_shared<Corners>();
        const auto capturer = VideoCapturer::create(param);
        capturer->delegate = corners;
        capturer->startCapturer();
        EXPECT_EQ(corners->wanted(expected), expected) << position << ' ' << held;
    }
    Device::current().orientation = Device::kUnknown;
}

TEST_F(CameraTest, ChangesWhileItRuns) {
    struct Counter : VideoCapturerDelegate {
        void VideoCaptureOutputData(const std::shared_ptr<platform::PixelBuffer>& picture,
                                    int64_t) override {
            ++pictures;
            width = picture->width();
            // One byte of the second plane is enough to tell the two cameras' patterns apart after
            // the switch.
            color = picture->data(1)[1];
        }
        std::atomic<int> pictures = 0, width = 0, color = 0;
    };
    const auto counter = std::make_shared<Counter>();
    const auto capturer = VideoCapturer::create(small());
    capturer->delegate = counter;
    EXPECT_EQ(capturer->stopCapturer(), "VideoCapturer::stopCapture failed! is not capturing!");
    EXPECT_EQ(capturer->startCapturer(), "");
    EXPECT_EQ(capturer->startCapturer(), "VideoCapturer::startCapture failed! is capturing!");
    // Divides by the time really slept, not by the 500 ms asked for. At 30 a second about 15
    // pictures are counted, so the tolerance of 6 allows for three of them.
    const auto rate = [&] {
        counter->pictures = 0;
        const double seconds = sleepMs(500);
        return counter->pictures / seconds;
    };
    EXPECT_NEAR(rate(), 30, 6);
    EXPECT_EQ(capturer->adjustFrameRate(10), "");
    EXPECT_NEAR(rate(), 10, 4);
    EXPECT_EQ(capturer->adjustFrameRate(1000),
              "VideoCapturer::Set frame rate failed! out of range");
    // A refused rate must leave the former one in force.
    EXPECT_NEAR(rate(), 10, 4);

    const int front = counter->color;
    EXPECT_EQ(capturer->switchCamera(), "");
    capturer->changeSessionPreset("AVCaptureSessionPreset640x480");
    // At 10 pictures a second, this leaves time for about two from the new camera and preset.
    sleepMs(250);
    EXPECT_NE(counter->color, front);
    EXPECT_EQ(counter->width, 640);

    platform::Image still;
    std::atomic<bool> taken = false;
    capturer->videoPreviewLayer->setSize({100, 100});
    // The callback writes to locals, so the test waits for it below. The flag is set after the
    // picture, so whoever sees it set finds the picture complete.
    capturer->imageCapture([&](const platform::Image& image) {
        still = image;
        taken = true;
    });
    for (int i = 0; i < 100 && !taken; ++i) sleepMs(10);
    ASSERT_EQ(still.width, 640);
    // Four bytes make a pixel, so this is the first byte of the one at (20, 20).
    EXPECT_GT(still.rgba[(20 * 640 + 20) * 4], 170);
    sleepMs(250);
    const auto shown = capturer->videoPreviewLayer->presentedPicture();
    ASSERT_TRUE(shown);
    EXPECT_EQ(shown->width, 100);
    EXPECT_GT(shown->rowFromTop(5)[0], 170);
    EXPECT_LT(shown->rowFromTop(60)[0], 170);

    // One picture is all that was wanted.
    capturer->imageCapture([&](const platform::Image&) { capturer->stopCapturer(); });
    for (int i = 0; i < 100 && capturer->isCapturing(); ++i) sleepMs(10);
    EXPECT_FALSE(capturer->isCapturing());
    // Stopping from within the callback must leave the capturer fit to start again.
    EXPECT_EQ(capturer->startCapturer(), "");
    EXPECT_EQ(capturer->stopCapturer(), "");
}
