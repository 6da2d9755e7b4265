/*
 * Damages formats that fit into one file: animated pictures, waveform caches, speed curves and
 * playlists posing as films. Each test opens the copies with the class that reads them and checks
 * a rule for whatever it accepts, such as frames with a width or time that never runs back.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "kestrom/jobs/waveform/WFPCMFile.h"
#include "kestrom/media/demux/AVDemuxer.h"
#include "kestrom/media/speed/VariantSpeedCalculator.h"
#include "kestrom/stickers/StickerDecoder.h"
#include "tests/damage/Damage.h"
#include "tests/support/Fixtures.h"
#include "tests/support/TemporaryFile.h"

using namespace duzevuzuve;

TEST(Damaged, AnimatedPictures) {
    for (const auto& [name, type] : {std::pair{"animated.gif", kSourceGif},
                                     {"animated.webp", kSourceWebp},
                                     {"animated.png", kSourceApng}}) {
        tryDamaged({fixture(name)}, 30, [type = type](const Paths& copies) {
            StickerDecoder decoder(copies[0], type);
            EXPECT_EQ(decoder.valid(), decoder.getFrameCount() > 0);
            // Counts down from the last frame to 0, so decoding can't lean on going forwards; a
            // count of 0 skips the loop.
            for (int i = decoder.getFrameCount(); i-- > 0;) {
                std::shared_ptr<AVFrame> image;
                if (decoder.decodeAnimaImage(image, i) == 0) {
                    EXPECT_GT(image->width, 0);
                }
            }
        });
    }
}

TEST(Damaged, WaveformCaches) {
    const std::string cache = temporaryFile("wave");
    // The outer parentheses keep the macro from splitting its argument at the commas in the
    // braces.
    ASSERT_TRUE(
        (WFPCMFile{.rate = 100, .max = 7, .samples = std::vector<int16_t>(500, 7)}.write(cache)));
    tryDamaged({cache}, 60, [](const Paths& copies) {
        WFPCMFile wave;
        if (wave.readAllSamples(copies[0])) {
            // A damaged header must not yield more than the 500 samples written.
            EXPECT_LE(wave.samples.size(), 500U);
        }
    });
}

// What projects keep as text.
TEST(Damaged, SpeedCurves) {
    const std::string text = temporaryFile("curve");
    std::ofstream(text) << "ver=1;unit=ms;0=1000;1500=250.5;4000=3000;9000=1000";
    tryDamaged({text}, 200, [](const Paths& copies) {
        std::string curve;
        // Reads across line breaks but stops at a zero byte, which the damage may write.
        std::getline(std::ifstream(copies[0]), curve, '\0');
        const VariantSpeedCalculator speed(curve);
        for (int64_t time = 0, last = 0; time < 20'000'000; time += 50'000) {
            const int64_t real = speed.getRealPtsUs(time);
            // As last starts at 0, this forbids negative times, too; standing still is allowed.
            EXPECT_GE(real, last) << curve;
            last = real;
        }
    });
}

// No text makes the reader open the film that it names.
TEST(Damaged, PlaylistsThatCallThemselvesFilms) {
    const std::string film = fixture("bframes.ts");
    for (const std::string& text : std::vector<std::string>{
             "#EXTM3U\n#EXT-X-TARGETDURATION:2\n#EXTINF:2,\nfile://" + film + "\n#EXT-X-ENDLIST",
             "ffconcat version 1.0\nfile '" + film + "'\nduration 2\n",
             "v=0\nc=IN IP4 127.0.0.1\nm=video 5004 RTP/AVP 96\na=rtpmap:96 H264/90000\n"}) {
        const std::string playlist = temporaryFile("playlist.mp4");
        std::ofstream(playlist) << text;
        // Copy 21 stays whole, as 21 / 3 = 7 and 21 % 3 = 0, so the plain text is among the 30.
        tryDamaged({playlist}, 30, [](const Paths& copies) {
            const auto demuxer = AVDemuxer::createDemuxer(copies[0]);
            if (demuxer->prepare(kDemuxBoth) < 0) return;
            // Wrong bits may look like a film of their own, but never like the one that is named.
            EXPECT_NE(demuxer->getAVStreamParameters(false).codecpar->codec_id, AV_CODEC_ID_H264);
        });
    }
}
