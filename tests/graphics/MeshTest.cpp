/*
 * Builds meshes on the CPU and checks their vertices, so no graphic or context is needed. The
 * rectangle is checked through the texture coordinates at its four corners. The rounded box is
 * checked through its outermost points, the start of one corner, and the storage that must survive
 * a negligible resize.
 */
#include <gtest/gtest.h>

#include "kestrom/graphics/PosUvVertex.h"
#include "kestrom/graphics/ShapeMesh.h"

using namespace duzevuzuve;

TEST(RectMesh, TurnsAndFlipsTheTexture) {
    // Texture coordinates of the corners, from the bottom left one against the clock.
    struct Case {
        TextureLayout layout;
        const char* corners;
    };
    // Flipping the texture changes coordinates, while flipping the rectangle swaps corners.
    // Unturned, both give 01 11 10 00. After a quarter turn, 10 11 01 00 becomes 11 10 00 01 by v
    // = 1 - v, but 00 01 11 10 by swapping bottom and top.
    const Case cases[] = {
        {{kOrientation0}, "00 10 11 01"},
        {{kOrientation90}, "10 11 01 00"},
        {{kOrientation180}, "11 01 00 10"},
        {{.flipTexture = true}, "01 11 10 00"},
        {{.mirrorTexture = true}, "10 00 01 11"},
        {{.flip = true}, "01 11 10 00"},
        {{.mirror = true}, "10 00 01 11"},
        {{.orientation = kOrientation90, .flipTexture = true}, "11 10 00 01"},
        {{.orientation = kOrientation90, .flip = true}, "00 01 11 10"},
        {{.orientation = kOrientation180, .flip = true}, "10 00 01 11"},
    };
    for (const auto& [layout, corners] : cases) {
        std::vector<PosUvVertex> mesh;
        addRectMesh(mesh, {-1, 1, -1, 1}, {0, 1, 0, 1}, layout);
        ASSERT_EQ(mesh.size(), 6u);
        std::string got;
        // Two triangles make six vertices; the first three and number 4 are the distinct corners.
        for (int corner : {0, 1, 2, 4}) {
            got += got.empty() ? "" : " ";
            got += std::to_string(int(mesh[corner].u)) + std::to_string(int(mesh[corner].v));
        }
        EXPECT_EQ(got, corners) << "orientation " << layout.orientation;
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
    // The width differs by about one millionth, so the vertex storage must not be replaced.
    box.setBoxSize({0.5f * (1 + 1e-6f), 0.8f}, 2);
    EXPECT_EQ(box.getVertices().data(), before);
}
