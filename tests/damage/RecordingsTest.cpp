/*
 * Leaves a movie half written, then tries to recover it from copies in which the movie or its meta
 * file is damaged. A recovered movie must open and give frames; a failed recovery must not spoil
 * an undamaged movie.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "tests/damage/Damage.h"
#include "tests/support/FileContent.h"
#include "tests/support/MediaFile.h"
#include "tests/support/RecordedPackets.h"
#include "tests/support/TemporaryFile.h"

namespace {

// The movie and the meta file as a crash leaves them after 10 s.
Paths interruptedRecording() {
    const RecordedPackets recording = recordedPackets("bars.mp4");
    const std::string movie = temporaryFile("recording.mov"),
                      meta = temporaryFile("recording.meta");
    const auto writer = MediaWriter::createMovWriter({movie, meta});
    writer->setAudioCodecPara(recording.audio);
    writer->setVideoCodecPara(recording.video);
    for (const AVPacketData& packet : recording.packets)
        if (packet.dts < 10000000) writer->writePacket(packet);
    const Paths left{temporaryFile("left.mov"), temporaryFile("left.meta")};
    // Copied while the writer still lives, so nothing that its destructor may do reaches these
    // files.
    std::filesystem::copy(movie, left[0]);
    std::filesystem::copy(meta, left[1]);
    return left;
}

}  // namespace

TEST(Damaged, Recordings) {
    const Paths left = interruptedRecording();
    const std::string movie = contentOf(left[0]);
    tryDamaged(left, 60, [&](const Paths& copies) {
        if (!MediaWriter::recoveryMovFromMeta(copies[0], copies[1])) {
            // It hasn't touched a sound movie, which its own meta file can still complete.
            if (contentOf(copies[0]) == movie) {
                // Reached when the movie was left alone, as with odd numbers, which damage the
                // meta file; left[1] is the undamaged original.
                EXPECT_TRUE(MediaWriter::recoveryMovFromMeta(copies[0], left[1]));
            }
            return;
        }
        size_t frames = 0;
        for (const AVMediaType type : {AVMEDIA_TYPE_VIDEO, AVMEDIA_TYPE_AUDIO}) {
            // Opened anew for each stream, so neither depends on where the other stopped; frames
            // from one are enough.
            MediaFile film(copies[0]);
            ASSERT_TRUE(film.opened());
            frames += film.decode(type).size();
        }
        EXPECT_GT(frames, 0U);
    });
}
