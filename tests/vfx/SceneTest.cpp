/*
 * Checks how scene files are read, without drawing anything: which frame belongs to a time, what
 * becomes of broken, missing or greedy files, how many bytes a texture yields, and which blending
 * follows from the stored states. The tests write files with a SceneWriter and read them back
 * through VFXScene or through filters of a cache. A file that can't be used shows as a scene
 * without frames, not as an error.
 */
#include "kestrom/vfx/VFXScene.h"

#include <gtest/gtest.h>

#include "kestrom/vfx/CustomGraphicRender.h"
#include "kestrom/vfx/VlmFilter.h"
#include "kestrom/vfx/VlmFilterCacheImplement.h"
#include "tests/support/SceneWriter.h"
#include "tests/support/TemporaryFile.h"

using namespace Vlm;

namespace {

// Frames that are told apart by their only command.
SceneWriter numbered(float frameRate, int frames) {
    SceneWriter scene(frameRate);
    for (int i = 0; i < frames; ++i) scene.addFrame(SceneFrame().drawMesh(i));
    return scene;
}

// Skips the first 16 bytes of the commands and reads the mesh number behind them, which numbered()
// has set to the frame's index. It therefore fits only scenes whose frames start with drawMesh.
// Without a frame the result is -1.
int frameAt(const VFXScene& scene, int64_t t) {
    const VFXFrame* frame = scene.getFrameByTime(t);
    if (!frame) return -1;
    VFXMemoryStream in = frame->commands();
    in.readBytes(16);
    return int(in.read<uint64_t>());
}

}  // namespace

TEST(Scene, ShowsAFrameAtAnyTime) {
    const VFXScene scene(numbered(25, 4).write(temporaryFile("time.scene")));
    EXPECT_FLOAT_EQ(scene.getDuration(), 0.16f);
    // Frames last 40'000 microseconds. One microsecond too early already counts as the next frame,
    // ten do not. Times before the start give the first frame and times after the end the last, up
    // to the largest number, where adding a tolerance must not overflow.
    for (const auto& [t, frame] : {std::pair<int64_t, int>{-5, 0},
                                   {0, 0},
                                   {39'990, 0},
                                   {39'999, 1},  // an export cuts its times off
                                   {40'000, 1},
                                   {10'000'000, 3},
                                   {INT64_MAX, 3}}) {
        EXPECT_EQ(frameAt(scene, t), frame) << t;
    }
}

TEST(Scene, IsEmptyWhereThereIsNothingToRead) {
    const std::string path = temporaryFile("empty.scene");
    std::string other = numbered(25, 4).content();
    other[0] = 'R';
    // An empty file, one with a wrong first byte, and a well-formed one without frames.
    for (const std::string& content : {std::string(), other, SceneWriter(25).content()}) {
        // The stream is a temporary, so the file is closed and complete before the scene reads it.
        std::ofstream(path) << content;
        const VFXScene scene(path);
        EXPECT_EQ(scene.getDuration(), 0);
        EXPECT_EQ(frameAt(scene, 0), -1);
    }
    EXPECT_EQ(VFXScene("/nowhere").getDuration(), 0);
    // Even without a file there is a filter to call, which reports failure when it draws.
    EXPECT_FALSE(VlmFilterCacheImplement().createFilter("/nowhere")->drawSceneFilter(0, 1, 2));
}

TEST(Scene, IsReadAnewWhenItWasWrittenAnew) {
    const std::string path = numbered(25, 4).write(temporaryFile("shared.scene"));
    VlmFilterCacheImplement cache;
    const auto first = cache.createFilter(path);
    // The first filter is still held while its file changes. It keeps its four frames, 0.16 s, and
    // the new one sees eight.
    numbered(25, 8).write(path);
    EXPECT_FLOAT_EQ(cache.createFilter(path)->getSceneDuration(), 0.32f);
    EXPECT_FLOAT_EQ(first->getSceneDuration(), 0.16f);

    const std::string late = temporaryFile("late.scene");
    // Held as well, so that an empty scene from before the file existed is not handed out again.
    const auto early = cache.createFilter(late);
    numbered(25, 4).write(late);
    EXPECT_FLOAT_EQ(cache.createFilter(late)->getSceneDuration(), 0.16f);
}

// Blocks at the edges of a compressed picture are whole, and the file may lack some.
TEST(Scene, ReadsAsManyPixelsAsThePictureHas) {
    SceneWriter writer(25);
    // Width, height, format and the expected bytes. The first three take 3, 1 and 4 bytes for each
    // of 15 pixels. In the last, 8 by 8 pixels make four blocks of 4 by 4, at 16 bytes each.
    const std::tuple<int, int, int, size_t> cases[] = {
        {3, 5, 0, 45},    {3, 5, 1, 15},  {3, 5, 2, 60},
        {12, 12, 7, 144}, {7, 7, 16, 32}, {8, 8, 6, 64},
    };
    std::vector<uint64_t> ids;
    for (const auto& [width, height, format, size] : cases) {
        ids.push_back(writer.addTexture(width, height, format, "somebytes"));
    }
    const auto tooLarge = writer.addTexture(100'000, 100'000, 2, "");
    const VFXScene scene(writer.write(temporaryFile("pixels.scene")));
    for (size_t i = 0; i < ids.size(); ++i) {
        const auto texture = scene.getObject<VFXTextureData>(ids[i]);
        ASSERT_TRUE(texture);
        const auto pixels = scene.readPixels(*texture);
        EXPECT_EQ(pixels.size(), std::get<3>(cases[i])) << i;
        // Only nine bytes were stored; the tenth must be zero, not whatever lay in memory.
        EXPECT_EQ(std::string(pixels.begin(), pixels.begin() + 10), std::string("somebytes\0", 10));
    }
    // The writer gives out an id all the same, but the reader has no such object.
    EXPECT_FALSE(scene.getObject<VFXTextureData>(tooLarge));
}

TEST(Scene, IsRefusedWhenItAsksForTooMuchMemory) {
    // Each frame has that many canvases of its own.
    const auto canvases = [](int version, int frames, int count, uint32_t side) {
        SceneWriter scene(25, version);
        // The ids run on from frame to frame, so no canvas is used twice.
        for (int id = 0; id < frames * count;) {
            SceneFrame frame;
            for (int i = 0; i < count; ++i)
                frame.beginCanvas(id++, side, side, {0, 0, 0, 0}).endCanvas();
            scene.addFrame(frame);
        }
        return scene;
    };
    const auto textures = [](int count, int side, int format, size_t storedBytes) {
        SceneWriter scene = numbered(25, 1);
        for (int i = 0; i < count; ++i)
            scene.addTexture(side, side, format, std::string(storedBytes, 'x'));
        return scene;
    };
    // At four bytes a pixel, 2000 canvases of 480 by 480 need 1.8 GB, whereas 5000 of a single
    // pixel need next to nothing and are refused for their number. A texture of 8160 by 8160 is
    // stored in 680 by 680 blocks, about 7 MB, but unpacks to 266 MB; five are the fewest that
    // exceed 1 GiB.
    constexpr int kRgba = 2, kAstc12x12 = 11;
    const struct {
        const char* what;
        SceneWriter scene;
        bool plays;
    } cases[] = {
        {"a blur of many passes", canvases(3, 1, 40, 1280), true},
        {"a canvas as large as the frame may be", canvases(3, 1, 1, UINT32_MAX), true},
        {"many canvases", canvases(3, 1, 2000, 480), false},
        {"very many small ones", canvases(2, 1, 5000, 1), false},
        {"new ones in each frame, which are kept", canvases(3, 200, 1, 1280), false},
        {"and which are not", canvases(2, 200, 1, 1280), true},
        {"a large texture", textures(1, 2048, kRgba, 16 << 20), true},
        {"one without its pixels", textures(1, 8192, kRgba, 0), false},
        {"textures that unpack to more than 1 GiB", textures(5, 8160, kAstc12x12, 680 * 680 * 16),
         false},
    };
    for (const auto& [what, writer, plays] : cases) {
        const VFXScene scene(writer.write(temporaryFile("greedy.scene")));
        EXPECT_EQ(scene.getFrameByTime(0) != nullptr, plays) << what;
    }
}

TEST(Scene, BlendsByTheStatesOfTheFile) {
    using Factors = std::array<int, 4>;  // source and target, of the colours and of alpha
    const struct {
        std::map<int, uint8_t> states;
        bool blends;
        Factors factors;
    } cases[] = {
        {{{1, 0}}, false, {4, 5, 4, 5}},
        {{{1, 1}}, true, {1, 5, 1, 5}},
        {{{1, 2}}, true, {1, 1, 1, 1}},
        {{{1, 2}, {2, 4}}, true, {4, 1, 4, 1}},
        {{{1, 15}, {2, 1}, {3, 99}}, true, {1, 5, 1, 5}},
        {{{1, 15}, {2, 1}, {3, 5}, {4, 0}, {6, 8}}, true, {1, 5, 1, 5}},
        {{{1, 15}, {2, 1}, {3, 5}, {4, 6}, {5, 0}, {6, 8}, {7, 1}}, true, {6, 0, 8, 1}},
    };
    // States 2 and 3 replace the source and target factors, for alpha as well; a 99 leaves the
    // target at 5. In the last case, states 4 to 7 are all present and become the four factors in
    // that order. In the one before, 5 and 7 are absent and those of 2 and 3 stay.
    for (const auto& [states, blends, factors] : cases) {
        const auto blend = getRenderState(states).renderState.blend;
        EXPECT_EQ(blend.blendEnabled, blends);
        // The outer parentheses keep the macro from splitting its arguments at the commas within
        // the braces.
        EXPECT_EQ((Factors{int(blend.srcColor), int(blend.dstColor), int(blend.srcAlpha),
                           int(blend.dstAlpha)}),
                  factors);
    }
}
