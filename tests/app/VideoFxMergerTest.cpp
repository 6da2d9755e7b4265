/*
 * Writes a small effect file in memory, cuts the pixel bytes of both textures out and has the
 * merger put them back from PNG files and a list of offsets. The merged file must equal the
 * complete one byte for byte, and must also load as an effect through a timeline. Once the list is
 * removed, the same merge has to fail.
 */
#include "kestrom/app/UxVideoFxMerger.h"

#include <gtest/gtest.h>

#include <iterator>

#include "kestrom/app/Registrations.h"
#include "kestrom/timeline/Timeline.h"
#include "kestrom/vfx/VlmFilter.h"
#include "platform/ImageFile.h"
#include "tests/support/SceneWriter.h"
#include "tests/support/TemporaryFile.h"

// A scene without its pixels, their list and a folder of pictures make the whole scene again.
TEST(VideoFxMerger, MakesTheCompleteScene) {
    // The literals are split because a hex escape swallows every hex digit after it: d, e and f
    // would become part of \xff.
    const std::string lower = "\x10\x20\x30\xff\x40\x50\x60\xff", upper =
                                                                      "abc\xff"
                                                                      "def\xff";
    SceneWriter scene(25);
    scene.addTexture(2, 2, 2, lower + upper);
    scene.addSquare();
    scene.addTexture(2, 1, 2,
                     "ABC\xff"
                     "DEF\xff");
    scene.addFrame({});
    const std::string complete = scene.content();

    const std::string folder = temporaryFile("pictures"), stripped = temporaryFile("stripped.fx");
    std::filesystem::create_directory(folder);
    const auto write = [&](const char* name, int width, int height, const std::string& rgba) {
        ASSERT_TRUE(platform::writePng(folder + "/" + name,
                                       platform::Image{width, height, {rgba.begin(), rgba.end()}}));
    };
    // The texture was written with its lower row in front, so the merger has to turn the rows
    // over.
    write("a.png", 2, 2, upper + lower);  // the top row first
    write("b.png", 2, 1,
          "ABC\xff"
          "DEF\xff");

    const size_t first = complete.find(lower), second = complete.find("ABC");
    std::string rest = complete;
    // The later piece is erased first, so that the offset of the earlier one still holds.
    rest.erase(second, 8).erase(first, 16);
    std::ofstream(stripped) << rest;
    // Offsets count in the complete file, not in the stripped one. The blank line and the lone
    // word must be passed over.
    std::ofstream(stripped + ".fix") << "a.png " + std::to_string(first) +
                                            " 16 2\n\nnothing\nb.png " + std::to_string(second) +
                                            " 8 2\n";

    const std::string output = temporaryFile("complete.fx");
    ASSERT_TRUE(UxVideoFxMerger::mergeDataFile(folder, stripped, output));
    std::ifstream file(output, std::ios::binary);
    EXPECT_TRUE(std::string(std::istreambuf_iterator<char>(file), {}) == complete);

    registerEngine();
    const auto filter = duzevuzuve::Timeline::CreateTimeline(nullptr)->loadVlmEffect(output);
    ASSERT_TRUE(filter) << "timelines have scenes";
    // One frame at 25 a second lasts 1 / 25 = 0.04.
    EXPECT_FLOAT_EQ(filter->getSceneDuration(), 0.04f);

    std::filesystem::remove(stripped + ".fix");
    EXPECT_FALSE(UxVideoFxMerger::mergeDataFile(folder, stripped, output)) << "without a list";
}
