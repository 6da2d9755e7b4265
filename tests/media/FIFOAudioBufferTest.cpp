/*
 * Puts numbered samples into the buffer and takes them out again in uneven portions, then checks
 * how it drops samples and counts them. Amounts are in samples, not bytes, so the sample size
 * decides what every count means.
 */
#include "kestrom/media/speed/FIFOAudioBuffer.h"

#include <gtest/gtest.h>

#include <numeric>
#include <vector>

using duzevuzuve::FIFOAudioBuffer;

TEST(FIFOAudioBuffer, GivesBackWhatWasPutInOrder) {
    FIFOAudioBuffer fifo(4);
    std::vector<uint32_t> in(1000);
    std::iota(in.begin(), in.end(), 0U);
    std::vector<uint32_t> out;
    // The portions run 1, 6, 31, 59, 5 and so on, from 1 to 97 and never 0. The position moves on
    // by the old size before the next one is worked out.
    for (unsigned put = 0, size = 1; put < in.size(); put += size, size = size * 5 % 97 + 1) {
        size = std::min<unsigned>(size, unsigned(in.size()) - put);
        fifo.putSamples(reinterpret_cast<const uint8_t*>(&in[put]), size);
        // Asks for about two thirds, so old samples usually remain when new ones come: of 6
        // samples, 5 are taken and 1 stays.
        std::vector<uint32_t> part(fifo.numSamples() * 2 / 3 + 1);
        part.resize(
            fifo.receiveSamples(reinterpret_cast<uint8_t*>(part.data()), unsigned(part.size())));
        out.insert(out.end(), part.begin(), part.end());
    }
    // What is left is read in place, which needs it to lie in one piece.
    const auto* rest = reinterpret_cast<const uint32_t*>(fifo.ptrBegin());
    out.insert(out.end(), rest, rest + fifo.numSamples());
    EXPECT_EQ(out, in);
}

TEST(FIFOAudioBuffer, DropsFromTheEndAndCountsAnew) {
    FIFOAudioBuffer fifo(4);
    const std::vector<uint8_t> bytes{1, 1, 1, 1, 2, 2, 2, 2, 3, 3, 3, 3, 4, 4, 4, 4};
    fifo.putSamples(bytes.data(), 4);
    // Drops the fours from the end; the next line drops the ones from the front.
    fifo.revert(1);
    EXPECT_EQ(fifo.receiveSamples(1), 1U);
    // The 8 bytes left, four twos and four threes, now count as 4 samples of 2 bytes. Sample 2
    // starts at byte 4, the first three.
    fifo.setSampleSize(2);
    EXPECT_EQ(fifo.numSamples(), 4U);
    EXPECT_EQ(*fifo.ptrOffset(2), 3);
    EXPECT_EQ(fifo.adjustAmountOfSamples(3), 3U);
    EXPECT_EQ(fifo.receiveSamples(100), 3U);
}
