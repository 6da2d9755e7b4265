/*
 * Writes big-endian, little-endian and matrix fields to a file, a fixed block of memory and a WAV
 * file, then checks the bytes, positions and sizes that result.
 */
#include "kestrom/core/Serializer.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <vector>

#include "kestrom/core/wav_writer.h"
#include "tests/support/TemporaryFile.h"

TEST(Serializer, BoxesGetTheirSizeAndNumbersTheirOrder) {
    const std::string path = temporaryFile("written");
    {
        MovSerializer out(path, "wb");
        out.wb32(0);
        out.wfourcc("test");
        out.wb24(0x010203);
        out.wl32(0x04050607);
        out.write_matrix(1, 0, 0, -1, 0, 5);
        // The 8 are the size placeholder and the fourcc. updateSize(0) puts the total, 51, over
        // the placeholder at offset 0.
        EXPECT_EQ(out.updateSize(0), 8 + 3 + 4 + 36);
        uint8_t byte;
        EXPECT_EQ(out.read(&byte, 1), 0);
        EXPECT_TRUE(out.close());
    }
    MovSerializer in(path, "rb");
    EXPECT_EQ(in.rb32(), 51U);
    EXPECT_EQ(in.rb32(), 0x74657374U);
    EXPECT_EQ(in.rb64(), 0x0102030706050400U);
    in.seek(-8, SEEK_END);
    EXPECT_EQ(in.rb64(), 0x0005000040000000U);
    EXPECT_FALSE(in.eof());
    EXPECT_EQ(in.rb16(), 0);
    EXPECT_TRUE(in.eof());
}

TEST(Serializer, MemoryIsNeverWrittenPastItsEnd) {
    uint8_t block[12] = {};
    block[10] = 99;
    BufferSerializer buffer(block, 10);
    EXPECT_EQ(buffer.seek(20, SEEK_SET), 10);
    EXPECT_EQ(buffer.seek(-50, SEEK_CUR), 0);
    EXPECT_EQ(buffer.seek(-2, SEEK_END), 8);
    buffer.wb32(0x01020304);
    // Only two bytes fit from position 8 on, so 1 and 2 are stored while 3 and 4 are dropped.
    EXPECT_EQ(block[9], 2);
    EXPECT_EQ(block[10], 99);
}

TEST(WavWriter, CountsWhatWasWritten) {
    const std::string path = temporaryFile("written");
    const std::vector<short> sound(2 * 44100, 7);
    wav_writer writer(path);
    ASSERT_TRUE(writer.open(44100, 2));
    EXPECT_FALSE(writer.open(44100, 2));
    writer.write(sound.data(), 44100);
    writer.close();
    EXPECT_EQ(std::filesystem::file_size(path), 176444U);
    MovSerializer in(path, "rb");
    in.seek(40, SEEK_SET);
    // Two statements are needed because the operands of | have no fixed order of evaluation. 45328
    // | 2 << 16 is 176400.
    const int low = in.rl16();
    EXPECT_EQ(low | in.rl16() << 16, 176400);
}
