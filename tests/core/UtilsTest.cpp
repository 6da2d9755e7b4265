/*
 * Checks the small helpers for paths, JSON files, text and FFmpeg objects, above all with input
 * for which they need a fallback. Bad input shows in the result, such as an empty string, a null
 * JSON value or 0, so callers have to look at what they get. The link and JSON tests make real
 * files, while the others work in memory. Number and case conversions have to give the same text
 * under any locale of the host.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <vector>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/JsonFile.h"
#include "kestrom/core/PathUtils.h"
#include "kestrom/core/PlainText.h"
#include "kestrom/core/StringUtils.h"
#include "tests/support/TemporaryFile.h"

TEST(PathUtils, TakesPathsApart) {
    EXPECT_EQ(findSuffix("/a/b.c/File.MP4"), ".mp4");
    // The last dot of the whole string counts, even one in a folder name.
    EXPECT_EQ(findSuffix("/a/b.c/file"), ".c/file");
    EXPECT_EQ(findSuffix("file"), "");
    EXPECT_EQ(findFileParentDir("/a/b/c"), "/a/b");
    EXPECT_EQ(findFileParentDir("dir\\file"), "dir");
    // Without a separator the input itself comes back, while folderOf gives a path that can be
    // used as a folder.
    EXPECT_EQ(findFileParentDir("file"), "file");
    EXPECT_EQ(folderOf("file"), ".");
    EXPECT_EQ(folderOf("/a/b"), "/a");
    EXPECT_EQ(joinPath("a", "/b"), "a/b");
    EXPECT_EQ(joinPath("a", "b"), "a/b");
    EXPECT_EQ(joinPath("a", ""), "");
    EXPECT_FALSE(beginWith("file://", "file://")) << "nothing follows the prefix";
    EXPECT_TRUE(beginWith("file://x", "file://"));
    EXPECT_EQ(translateFilePath("file:///var/x.mp4"), "/var/x.mp4");
    EXPECT_EQ(translateFilePath("file://var/x.mp4"), "/var/x.mp4");
    EXPECT_EQ(translateFilePath("file:/x"), "/x");
    EXPECT_EQ(translateFilePath("/x"), "/x");
}

TEST(PathUtils, KeepsTheFilesOfAPackageInItsFolder) {
    EXPECT_EQ(resolveInside("/pack", "images/a.png"), "/pack/images/a.png");
    EXPECT_EQ(resolveInside("/pack", "/a.png"), "/pack/a.png");
    // images/.. cancels out, and ..a.png is an ordinary name, not a step up.
    EXPECT_EQ(resolveInside("/pack", "images/../..a.png"), "/pack/..a.png");
    for (auto* name : {"", "..", "../secret", "/../secret", "images/../../secret"}) {
        EXPECT_EQ(resolveInside("/pack", name), "") << name;
    }

    // Symbolic links may lead to a package and around in it, but not out of it.
    namespace fs = std::filesystem;
    const fs::path root = temporaryFile("links");
    fs::create_directories(root / "pack/images");
    // pack.png shares its first letters with the folder pack, so comparing the paths as bare
    // strings would take it for something inside.
    for (auto* file : {"pack/images/a.png", "pack.png"}) std::ofstream(root / file) << "x";
    fs::create_symlink("pack", root / "current");
    fs::create_symlink("images/a.png", root / "pack/same.png");
    fs::create_symlink("../pack.png", root / "pack/secret.png");
    fs::create_symlink(root, root / "pack/up");
    fs::create_symlink("loop", root / "pack/loop");
    for (const std::string dir : {root / "pack", root / "pack/", root / "current"}) {
        // The result keeps the folder as it was given, with its link or trailing slash, instead of
        // the resolved path.
        EXPECT_EQ(resolveInside(dir, "same.png"), dir + "/same.png");
        for (auto* name : {"secret.png", "up/pack.png", "loop"})
            EXPECT_EQ(resolveInside(dir, name), "") << dir << " " << name;
    }
}

TEST(JsonFile, GivesNothingForWhatIsNoJson) {
    const std::string path = temporaryFile("file.json");
    const auto load = [&](const std::string& text) {
        // The temporary stream is closed at the end of this statement, so the whole text is in the
        // file before it is loaded.
        std::ofstream(path) << text;
        return loadJsonFile(path);
    };
    EXPECT_EQ(load("{\"a\": 5} // five")["a"], 5);
    EXPECT_EQ(load("{\"a\": 1.25}")["a"], 1.25) << "in every country";
    EXPECT_TRUE(load("{\"a\": ").isNull());
    // Nesting this deep has to be refused rather than followed, since a recursive parser could run
    // out of stack.
    EXPECT_TRUE(load(std::string(100'000, '[')).isNull());
    EXPECT_TRUE(loadJsonFile(temporaryFile("")).isNull());
    EXPECT_TRUE(loadJsonFile(path + ".missing").isNull());
}

TEST(StringUtils, WritesAndReadsTexts) {
    EXPECT_EQ(TimeFormatConvert(3723456000), "01:02:03.456");
    // Microseconds are cut off, not rounded, or this would read 00:01:00.000.
    EXPECT_EQ(TimeFormatConvert(59999999), "00:00:59.999");
    EXPECT_EQ(calMd5String("abc"), "900150983cd24fb0d6963f7d28e17f72");
    EXPECT_EQ(calMd5String(""), "");
    EXPECT_EQ(convertDictToString({{"a", "1"}, {"b", ""}, {"c", "3"}}), "a:1;c:3");
    // b has no colon and c has two, so both are dropped.
    EXPECT_EQ(convertStringToDict("a:1;b;c:2:3;d:4"),
              (std::map<std::string, std::string>{{"a", "1"}, {"d", "4"}}));
    EXPECT_EQ(split("a;;b;", ';'), (std::vector<std::string>{"a", "", "b"}));
    EXPECT_EQ(duzevuzuve::replace_sub_str("prec x; prec y", "prec", "highp"), "highp x; highp y");
    EXPECT_EQ(vformat2string("%s", std::string(3000, 'x').c_str()).size(), 1023U);
}

// Run also as a German and as a Turkish host.
TEST(PlainText, IsTheSameInEveryCountry) {
    size_t length = 0;
    EXPECT_EQ(plain::toNumber<double>(" +1234.5, 6", &length), 1234.5);
    // The length counts one space, the sign and the six characters of the number.
    EXPECT_EQ(length, 8U);
    EXPECT_EQ(plain::toNumber<float>("width", &length), 0);
    EXPECT_EQ(length, 0U);
    EXPECT_EQ(plain::toNumber<float>("1e99"), 0);
    EXPECT_EQ(plain::toText(0.1F), "0.1");
    EXPECT_EQ(plain::toText(-1234567), "-1234567");
    // The second argument is a least width: 2 doesn't shorten abc.
    EXPECT_EQ(plain::toHex(0xABC, 8) + plain::toHex(0xABC, 2), "00000abcabc");
    EXPECT_EQ(vformat2string("%.2f", 1234.5), "1234.50");
    EXPECT_EQ(plain::toLower("FILM.GIF"), "film.gif");
    EXPECT_EQ(plain::toUpper("film.gif"), "FILM.GIF");
    EXPECT_TRUE(plain::equalIgnoringCase("BUILTIN", "builtin"));
    EXPECT_FALSE(plain::equalIgnoringCase("BUILT", "builtin"));
}

TEST(FFmpegUtils, HandlesMissingTimesAndRates) {
    const AVPacketPtr packet = newAVPacket();
    // AV_NOPTS_VALUE is the smallest int64_t, so a plain minimum would return it whenever a time
    // is missing.
    EXPECT_EQ(avpacket_get_min_ts(packet.get()), INT64_MAX);
    packet->pts = 5;
    EXPECT_EQ(avpacket_get_min_ts(packet.get()), 5);
    packet->dts = -2;
    EXPECT_EQ(avpacket_get_min_ts(packet.get()), -2);
    EXPECT_DOUBLE_EQ(av_q2d_wrapper({0, 0}), 1);
    EXPECT_NEAR(av_q2d_wrapper({30000, 1001}), 29.97, 0.01);
    EXPECT_EQ(rotateToOrientation(89.5), kOrientation90);
    EXPECT_EQ(rotateToOrientation(45), kOrientation0);
}

TEST(FFmpegUtils, MovesFramesThatDontOwnTheirData) {
    std::vector<uint8_t> pixels(64 * 4, 7);
    const AVFramePtr borrowed = newAVFrame();
    borrowed->format = AV_PIX_FMT_GRAY8;
    borrowed->width = 64;
    borrowed->height = 4;
    borrowed->data[0] = pixels.data();
    borrowed->linesize[0] = 64;
    // The frame has no buffer reference, so moving it has to copy the pixels; otherwise the new
    // frame would depend on the lifetime of the vector.
    const AVFramePtr moved(avframe_new_move(borrowed.get()));
    ASSERT_TRUE(moved);
    EXPECT_NE(moved->data[0], pixels.data());
    EXPECT_EQ(moved->data[0][0], 7);
    EXPECT_FALSE(borrowed->data[0]);
}

TEST(FFmpegUtils, MixesSamplesWithoutOverflow) {
    float a[] = {0.75F, -0.75F, 0.25F};
    float b[] = {0.5F, -0.5F, 0.25F};
    uint8_t* dst[] = {reinterpret_cast<uint8_t*>(a)};
    uint8_t* src[] = {reinterpret_cast<uint8_t*>(b)};
    av_samples_add(dst, src, 0, 0, 3, 1, AV_SAMPLE_FMT_FLT);
    EXPECT_EQ(a[0], 1);
    EXPECT_EQ(a[1], -1);
    EXPECT_EQ(a[2], 0.5F);
}
