/*
 * Writes small mesh files, reads them back and checks which frame a time leads to, then damages
 * such files at random and checks that the reader still gives well-formed meshes. writeFile()
 * makes the input for both tests, with and without the index flag in the header, and its writer is
 * gone before a reader opens the file.
 */
#include "kestrom/effects/FrameMesh.h"

#include <gtest/gtest.h>

#include <cmath>
#include <fstream>
#include <iterator>
#include <random>

#include "tests/support/TemporaryFile.h"

using namespace mesh;

namespace {

Mesh box(float left, float top, float size, bool hole = false) {
    return {hole,
            {{left, top}, {left + size, top}, {left + size, top + size}, {left, top + size}},
            {0, 1, 2, 0, 2, 3}};
}

// A box that moves 10 pixels to the right every 40 ms, with a hole in it.
std::string writeFile(bool hasIndices) {
    const std::string path = temporaryFile(hasIndices ? "indices.mesh" : "outlines.mesh");
    FrameMeshWriter writer(path);
    EXPECT_TRUE(writer.writeHeader(hasIndices, false, 200, 100));
    for (int i = 0; i < 5; ++i) {
        const float left = float(10 * i);
        EXPECT_TRUE(
            writer.writeFrame({.time = 1000 + 40 * i,
                               .rect = {left, left + 50, 25, 75},
                               .meshes = {box(left, 25, 50), box(left + 20, 45, 10, true)}}));
    }
    return path;
}

TEST(FrameMesh, FindsWhatLiesNearATime) {
    for (const bool hasIndices : {false, true}) {
        // Frames start at 1000, 1040 and so on up to 1160 ms. A time belongs to the last frame
        // that has started, so 1039 is still frame 0; 971 finds the first frame early, and the
        // last one holds for 124 ms but not for 125.
        FrameMeshReader reader(writeFile(hasIndices));
        for (const auto& [ms, found] : {std::pair(969, -1),
                                        {971, 0},
                                        {1000, 0},
                                        {1039, 0},
                                        {1040, 1},
                                        {1160, 4},
                                        {1284, 4},
                                        {1285, -1}}) {
            const Frame frame = reader.getFrame(ms * 1000);
            ASSERT_EQ(frame.meshes.size(), found < 0 ? 0u : 2u) << ms;
            if (found < 0) continue;
            const Rect area = frame.getContainRectInScreenMode();
            // The rectangle comes back as parts of the 200 x 100 picture: frame 1 starts at pixel
            // 10, which is 0.05.
            EXPECT_FLOAT_EQ(area.left, 0.05f * float(found));
            EXPECT_FLOAT_EQ(area.right, area.left + 0.25f);
            EXPECT_FLOAT_EQ(area.top, 0.25f);
            EXPECT_FLOAT_EQ(area.bottom, 0.75f);
            // Points run from -1 to 1 with y upwards, so a top edge at 25 of 100 becomes 1 - 2 *
            // 0.25.
            EXPECT_EQ(frame.meshes[0].points[0].y, 0.5f);
            // Two triangles either way, whether or not the header announced indices.
            EXPECT_EQ(frame.meshes[0].indices.size(), 6u);
            EXPECT_TRUE(frame.meshes[1].hole);
        }
    }
    EXPECT_TRUE(FrameMeshReader(temporaryFile("missing.mesh")).getFrame(0).meshes.empty());
}

// Whatever a file says, only sound triangles come out of it.
TEST(FrameMesh, TrustsNoFile) {
    for (const bool hasIndices : {false, true}) {
        std::ifstream file(writeFile(hasIndices), std::ios::binary);
        const std::string bytes(std::istreambuf_iterator<char>(file), {});
        const std::string path = temporaryFile("damaged.mesh");
        // The fixed seed repeats the same damage in each run, so a failure can be reproduced.
        std::minstd_rand random(1);
        for (int i = 0; i < 800; ++i) {
            std::string damaged = bytes;
            for (int j = 0; j < 3; ++j) {
                const char values[] = {0, 1, 127, -128, -1, char(random())};
                damaged[random() % damaged.size()] = values[random() % std::size(values)];
            }
            // Every fourth file also loses its end and may even become empty.
            if (i % 4 == 0) damaged.resize(random() % damaged.size());
            std::ofstream(path, std::ios::binary) << damaged;
            FrameMeshReader reader(path);
            for (int ms = 1000; ms < 1200; ms += 40) {
                for (const Mesh& mesh : reader.getFrame(ms * 1000).meshes) {
                    ASSERT_EQ(mesh.indices.size() % 3, 0u);
                    for (const uint32_t index : mesh.indices) ASSERT_LT(index, mesh.points.size());
                    // The sum is finite only if neither coordinate is NaN or infinite.
                    for (const auto& [x, y] : mesh.points) ASSERT_TRUE(std::isfinite(x + y));
                }
            }
        }
    }
}

}  // namespace
