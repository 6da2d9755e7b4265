/*
 * Reads a whole media file and its first half to the end, as packets and as decoded audio. Both
 * runs end when copyNextSample() returns false, so only the error text tells a finished file from
 * a broken one.
 */
#include "platform/AssetReader.h"

#include <gtest/gtest.h>

#include "kestrom/core/AVPtr.h"
#include "tests/support/FileContent.h"
#include "tests/support/Fixtures.h"
#include "tests/support/TemporaryFile.h"

TEST(AssetReader, TellsABrokenFileFromItsEnd) {
    const std::string whole = fixture("header_first.mp4");
    const std::string content = contentOf(whole);
    const std::string half =
        writeFile(temporaryFile("half.mp4"), content.substr(0, content.size() / 2));
    for (const bool decoded : {false, true}) {
        for (const std::string& path : {whole, half}) {
            SCOPED_TRACE(path + (decoded ? ", decoded" : ""));
            platform::AssetReader reader(path);
            if (decoded) reader.decodeAudio();
            reader.startReading(0);
            int samples = 0;
            for (const AVPacketPtr sample = newAVPacket();
                 reader.copyNextSample(true, sample.get()); av_packet_unref(sample.get()))
                ++samples;
            // The half has to yield samples too: damage further on mustn't prevent reading what
            // comes before it.
            EXPECT_GT(samples, 10);
            EXPECT_EQ(reader.error().empty(), path == whole) << reader.error();
        }
    }
}
