#include <gtest/gtest.h>

#include "kestrom/graphics/PosUvVertex.h"
#include "kestrom/graphics/ShapeMesh.h"

using namespace duzevuzuve;

TEST(RectMesh, TurnsAndFlipsTheTexture) {
    EXPECT_EQ(getMeshUID(kOrientation0, false, false, false, false), 1);
    EXPECT_EQ(getMeshUID(kOrientation270, true, true, true, true), 244);

    // Texture coordinates of the corners, from the bottom left one against the clock.
    struct Case {
        VideoOrientation orientation;
        bool flags[4];
        const char* corners;
    };
    const Case cases[] = {
        {kOrientation0, {false, false, false, false}, "00 10 11 01"},
        {kOrientation90, {false, false, false, false}, "10 11 01 00"},
        {kOrientation180, {false, false, false, false}, "11 01 00 10"},
        {kOrientation0, {true, false, false, false}, "01 11 10 00"},
        {kOrientation0, {false, true, false, false}, "10 00 01 11"},
        {kOrientation0, {false, false, true, false}, "01 11 10 00"},
        {kOrientation0, {false, false, false, true}, "10 00 01 11"},
        {kOrientation90, {true, false, false, false}, "11 10 00 01"},
        {kOrientation90, {false, false, true, false}, "00 01 11 10"},
        {kOrientation180, {false, false, true, false}, "10 00 01 11"},
    };
    for (const auto& [orientation, flags, corners] : cases) {
        std::vector<PosUvVertex> mesh;
        addRectMesh(mesh, {-1, 1, -1, 1}, {0, 1, 0, 1}, orientation, flags[0], flags[1], flags[2],
                    flags[3]);
        ASSERT_EQ(mesh.size(), 6u);
        std::string got;
        for (int corner : {0, 1, 2, 4}) {
            got += got.empty() ? "" : " ";
            got += std::to_string(int(mesh[corner].u)) + std::to_string(int(mesh[corner].v));
        }
        EXPECT_EQ(got, corners) << "orientation " << orientation;
    }
}

TEST(RoundBox, KeepsItsCornersRoundOnWideTargets) {
    RoundBox3DMesh box;
    box.setBoxSize({0.5f, 0.8f}, 2);
    box.setRadiusBoarderScale(0.2f, 0);
    float right = 0, top = 0;
    for (const Pos3DVertex& p : box.getVertices()) {
        right = std::max(right, p.x);
        top = std::max(top, p.y);
    }
    EXPECT_NEAR(right, 0.5f, 1e-5);
    EXPECT_NEAR(top, 0.8f, 1e-5);
    const Pos3DVertex& start = box.getVertices()[1];  // where the right-hand corner begins
    EXPECT_NEAR(start.x, 0.4f, 1e-5);
    EXPECT_NEAR(start.y, 0.8f, 1e-5);

    const auto before = box.getVertices().data();
    box.setBoxSize({0.5f * (1 + 1e-6f), 0.8f}, 2);
    EXPECT_EQ(box.getVertices().data(), before);
}
