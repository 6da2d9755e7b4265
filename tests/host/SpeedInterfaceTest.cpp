/*
 * Changes the speed of sound and pictures, through the C interface and through the filters, and
 * measures length, pitch and loudness of the result. A curve lists times with speeds in
 * thousandths, so 2000 plays twice as fast. VariantSpeedCalculator, given the same curve, says
 * when a moment of the source is due, and the output is held against that.
 */
#include "kestrom/host/SpeedInterface.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <set>
#include <string>
#include <vector>

#include "kestrom/media/speed/VariantSpeedCalculator.h"
#include "tests/support/Tones.h"

using namespace duzevuzuve;

namespace {

// Feeds the wave in blocks of 1000 samples and collects after each block what is ready. The tail
// comes only after varSpeed_eof, hence the last receive.
std::vector<short> playAlong(const std::string& curve, const std::vector<short>& wave) {
    void* const speed = varSpeed_createWithPointsStr(curve.c_str());
    varSpeed_setAudioParameters(speed, kRate, 1);
    varSpeed_seek(speed, 0);
    std::vector<short> out;
    const auto receive = [&] {
        const size_t used = out.size();
        // Makes room for just what is ready. The pointer is taken after the resize, which may move
        // the samples.
        out.resize(used + varSpeed_getOutputSize(speed));
        varSpeed_receive(speed, out.data() + used, int(out.size() - used));
    };
    for (size_t i = 0; i < wave.size(); i += 1000) {
        varSpeed_put(speed, wave.data() + i, int(std::min<size_t>(1000, wave.size() - i)));
        receive();
    }
    varSpeed_eof(speed);
    receive();
    varSpeed_release(speed);
    return out;
}

}  // namespace

TEST(SpeedCurve, SoundKeepsItsPitchAndHasTheCurvesLength) {
    struct Case {
        const char* curve;
        int changes;  // of speed, each of which may round to a whole sample
    };
    for (const auto& [curve, changes] :
         {Case{"ver=1;unit=ms;0=2000;4000=2000", 2}, Case{"ver=1;unit=ms;0=500;4000=500", 2},
          Case{"ver=1;unit=ms;0=500;2000=3000;4000=1000", 40}}) {
        const std::vector<short> out = playAlong(curve, sine(440, 4 * kRate));
        // Four seconds at a constant 2000 are due at 2000000 µs, which makes 2 * kRate samples.
        const int64_t expected = VariantSpeedCalculator(std::string(curve)).getRealPtsUs(4000000);
        EXPECT_NEAR(double(out.size()), double(expected) * kRate / 1000000, changes) << curve;
        EXPECT_NEAR(frequency(out), 440, 6) << curve;
        EXPECT_NEAR(loudness(out), loudness(sine(440, kRate)), 400) << curve;
    }
}

TEST(SpeedInterface, TranslatesInPlaceWithinTheBuffer) {
    std::vector<short> wave = sine(440, kRate);
    void* const touch = sndtouch_create();
    // Sizes go in and come back in bytes, two for each sample. At double speed the result is
    // shorter, so it fits where the source was.
    const int bytes = sndtouch_translate(touch, reinterpret_cast<uint8_t*>(wave.data()),
                                         int(wave.size() * 2), kRate, 1, 2.0);
    sndtouch_destroy(touch);
    wave.resize(bytes / 2);
    EXPECT_NEAR(double(wave.size()), kRate / 2, kRate / 10);
    EXPECT_NEAR(frequency(wave), 440, 10);
    EXPECT_EQ(sndtouch_put(nullptr, nullptr, 5) + varSpeed_getOutputSize(nullptr), 0);
}

TEST(SpeedInterface, UnwrapsACurveFromAFilterDescription) {
    // In a filter description ';' and '=' have a meaning of their own, so the curve is written
    // with F and E and turned back here.
    char curve[] = "ver=1Funit=msF0E1000";
    varstr_replace(curve, 'F', ';');
    varstr_replace(curve, 'E', '=');
    varstr_replace(nullptr, 'E', '=');
    EXPECT_STREQ(curve, "ver=1;unit=ms;0=1000");
}

TEST(SpeedFilters, SoundAndPicturesStayInStepForAMinute) {
    registerSpeedFilters();
    const std::string curve = "st=0.000:vsp=ver=1Funit=msF0E1000F20000E3000F40000E500F60000E1500";
    const Sound sound("sine=440:d=60,aformat=s16:sample_rates=44100,avariantspeed=" + curve);
    std::set<int64_t> times;
    frameRateOut("testsrc=s=32x32:r=25:d=60,settb=1/90000,variantspeed=" + curve, times);
    // Equal times would merge in the set, so this also shows that no two pictures share one.
    EXPECT_EQ(times.size(), 60 * 25);
    const VariantSpeedCalculator same("ver=1;unit=ms;0=1000;20000=3000;40000=500;60000=1500");
    // The last picture starts 40 ms before the end. A tick of 1/90000 s is about 11 µs, so 20
    // allows less than two ticks.
    EXPECT_NEAR(double(*times.rbegin()), double(same.getRealPtsUs(60000000 - 40000)), 20);
    EXPECT_NEAR(double(sound.end), double(same.getRealPtsUs(60000000)), 10000);
    EXPECT_NEAR(frequency(sound.wave), 440, 5);

    // The end moves along the curve, too: nothing is left to fill up behind it.
    std::set<int64_t> even;
    frameRateOut("testsrc=s=32x32:r=25:d=8,variantspeed=vsp=ver=1Funit=msF0E2000F8000E2000,fps=25",
                 even);
    // 8 s at double speed are 4 s. Had the end stayed at 8 s, fps would repeat the last picture
    // until then, for about 200 in total.
    EXPECT_EQ(even.size(), 4 * 25);

    const Sound fast("sine=440:d=4,aformat=s16:sample_rates=44100,asndtouch=speed=2.00000");
    EXPECT_NEAR(double(fast.end), 2000000, 30000);
    EXPECT_NEAR(frequency(fast.wave), 440, 8);

    // The stretcher reads ahead; where nothing follows, the sound goes on all the same.
    const Sound slow("sine=440:d=2,aformat=s16:sample_rates=44100,asndtouch=speed=0.25000");
    ASSERT_NEAR(double(slow.end), 8000000, 1000);
    // The last fifth of a second, which would be quieter if the end were filled with silence.
    const std::vector<short> last(slow.wave.end() - kRate / 5, slow.wave.end());
    EXPECT_NEAR(loudness(last), loudness(slow.wave), loudness(slow.wave) / 10);

    const Sound late(
        "sine=440:d=1,adelay=1030,aformat=s16:sample_rates=44100,asndtouch=speed=0.25000");
    const auto begin = std::ranges::find_if(late.wave, [](short v) { return std::abs(v) > 1000; });
    // The 1030 ms of silence are stretched fourfold as well, to 4.12 s.
    EXPECT_NEAR(double(begin - late.wave.begin()) / kRate, 4.12, 0.01);
}
