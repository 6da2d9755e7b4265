/*
 * Reads filters, a theme and collages from damaged copies. Each test writes a small example, then
 * checks in the child what later use relies on: pixel buffers of the size they state, indices
 * inside their mesh, finite positions, and slots with an area. A loader may also refuse a copy,
 * and then nothing is checked.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "kestrom/core/PathUtils.h"
#include "kestrom/templates/CollageData.h"
#include "kestrom/templates/ImageFilterData.h"
#include "kestrom/templates/ThemeData.h"
#include "tests/damage/Damage.h"
#include "tests/support/TemporaryFile.h"

TEST(Damaged, FilterFiles) {
    const std::string path = temporaryFile("look.filter");
    std::ofstream(path) << "KzFilter Version 1 Filter A { Property { amount Float 0.5 colors "
                           "Texture2D 2 1 RGB24 AAPPAAPPAAPP v Vector4 1 1 0 1 } Pass { Blend One "
                           "Zero Vertex { a; } Fragment { void main() { b; } } } }";
    tryDamaged({path}, 200, [](const Paths& copies) {
        for (const auto& filter : VAV::ImageFilterData::loadFiltersFromFile(copies[0])) {
            for (const auto* texture : filter->getTextures()) {
                // std::get throws unless the value holds a texture, so getTextures() must return
                // nothing else.
                const auto& picture = *std::get<std::shared_ptr<VAV::Texture2D>>(texture->value);
                // size_t comes first so that the product isn't reckoned in int; the undamaged 2 x
                // 1 picture in RGB24 takes 2 x 1 x 3 = 6 bytes.
                EXPECT_EQ(picture.pixels.size(),
                          size_t(picture.width) * picture.height *
                              VAV::Texture2D::getBytesPerPixel(picture.format));
            }
        }
    });
}

TEST(Damaged, Themes) {
    const std::string folder = temporaryFile("theme"), path = folder + "/data.xml";
    std::filesystem::create_directories(folder);
    std::ofstream(path) << R"(<root version="0.2"><textures><texture file="a.png"/></textures>
        <meshes><mesh><vertices>0,0,0;1,0,0;0,1,0;1,1,0</vertices><uv>0,0;1,0;0,1;1,1</uv>
        <triangles>0,1,2,3,2,1</triangles></mesh></meshes>
        <materials><material shader="texture" texture_id="0" color="1,1,1,1"/></materials>
        <scene duration="2" frame_rate="25" play_mode="2"><screens><screen aspect="1.8">
        <object mesh_id="0" material_id="0"><MCEObject SubU="2" SubV="2"/><animations>
        <curve name="sprite_pos">0,1,2,3</curve><curve name="rotation.x">0,0.5</curve>
        </animations></object></screen></screens><subtitle start_time="0.5" end_time="1" mode="1"/>
        </scene></root>)";
    tryDamaged({path}, 200, [](const Paths& copies) {
        // The loader wants a folder, and the copy is still called data.xml there.
        const auto theme = Engine1::ThemeData::loadDataXmlFromDir(findFileParentDir(copies[0]));
        if (!theme || !theme->findScreen(1)) return;
        for (const auto& mesh : theme->meshes) {
            // The example has four vertices, so 3 is its highest index.
            for (const uint16_t index : mesh.indices) EXPECT_LT(index, mesh.vertices.size());
        }
        for (int64_t t = 0; t < 5'000'000; t += 100'000) {
            // Plays the two-second scene for five; the flag changes with each step, true at 0 and
            // false at 100000.
            const int64_t time = theme->getTime(t, 5'000'000, t % 200'000 == 0);
            // From microseconds to frames: 1000000 at 25 a second is frame 25.
            const double frame = double(time) * theme->frameRate / 1e6;
            theme->getTextTime(t, 5'000'000, false);
            // damage() writes nan and 1e300, too, and the latter is beyond a float.
            for (const auto& object : theme->findScreen(1)->objects)
                EXPECT_TRUE(object.at(frame, theme->steps, {}).place.allFinite());
        }
    });
}

TEST(Damaged, Collages) {
    const std::string boxes = temporaryFile("boxes"), layers = temporaryFile("layers");
    std::ofstream(boxes) << "width: 16 height: 9 box_count: 2 box: -4 0 8 9 box: 4 0 8 9";
    std::ofstream out(layers, std::ios::binary);
    const auto write = [&](auto value) {
        out.write(reinterpret_cast<const char*>(&value), sizeof(value));
    };
    // Written as raw four-byte values in this machine's byte order; the last one counts the layers
    // that follow.
    for (const int32_t number : {64, 36, 2}) write(number);
    for (int layer = 0; layer < 2; ++layer) {
        out << std::string(68, 'x');
        for (const int32_t number : {4, 4, 3, 2}) write(number);
        for (const float side : {0.1F, 0.1F, 0.9F, 0.9F}) write(side);
        // The count of the bytes behind it, which is 4 x 4 x 3 of the numbers above.
        write(int32_t{48});
        out << std::string(48, 'x');
    }
    // Buffered bytes must reach the file before the copies are made from it.
    out.close();
    for (const std::string& path : {boxes, layers}) {
        tryDamaged({path}, 150, [&](const Paths& copies) {
            const auto data = path == boxes ? VAV::CollageData::loadBoxes(copies[0])
                                            : VAV::CollageData::loadLayers(copies[0]);
            if (!data) return;
            EXPECT_EQ(data->slots.size(), data->seen.size());
            EXPECT_GT(data->aspect, 0);
            for (const auto& slot : data->slots) EXPECT_GT(slot.halfSize.minCoeff(), 0);
            // Walks along a diagonal; without slots, only a negative answer passes.
            for (float at = -1.5F; at < 1.5F; at += 0.1F)
                EXPECT_LT(data->pickSlot({at, at}), int(data->slots.size()));
        });
    }
}
