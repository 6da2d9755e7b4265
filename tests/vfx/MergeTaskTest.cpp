/*
 * Checks that a MergeTask puts picture bytes back into a file from which they were cut. The
 * fixture registers a 2 x 2 picture and writes ten digits as the stripped file; tests then name
 * the gaps with addData() and compare the merged bytes. A failed merge must leave no output
 * behind.
 */
#include "kestrom/vfx/MergeTask.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <fstream>

#include "tests/support/FileContent.h"
#include "tests/support/TemporaryFile.h"

using namespace Vlm;

namespace {

class Merge : public testing::Test {
protected:
    void SetUp() override {
        std::string pixels;
        // Four RGBA pixels, aaa! bbb! ccc! ddd!, with '!' as alpha, so that a dropped alpha or a
        // swapped row can be read off the text.
        for (char c = 'a'; c < 'e'; ++c) pixels += {c, c, c, '!'};
        task.addImage("picture", {2, 2, {pixels.begin(), pixels.end()}});
        std::ofstream(source) << "0123456789";
    }
    // Empty when nothing was written.
    std::string merged() {
        // An output of an earlier merge would otherwise pass for one of this call.
        std::filesystem::remove(output);
        const bool written = task.merge(source, output);
        EXPECT_EQ(written, std::filesystem::exists(output));
        return contentOf(output);
    }

    MergeTask task;
    const std::string source = temporaryFile("stripped"), output = temporaryFile("merged");
};

}  // namespace

TEST_F(Merge, PutsPicturesWhereTheyWereCutOut) {
    EXPECT_EQ(merged(), "") << "without a picture there is nothing to do";
    // The text is 17 bytes long and 16 are skipped as header, which is why its last letter, r,
    // comes out in front of the data.
    std::ofstream(temporaryFile("a.pkm")) << "PKM 20 its header"
                                          << "compressed";
    ASSERT_TRUE(task.addPKMData("compressed", temporaryFile("a.pkm")));
    EXPECT_FALSE(task.addPKMData("other", temporaryFile("b.pkm")));

    // Offsets count in the merged file: 2 + 16 = 18, three digits, then 21. RGB drops the alpha,
    // rows come out bottom first, and the 12 bytes are filled up to 16 with zeros. A name without
    // data gives zeros alone.
    task.addData("picture", 2, 16, MergeTask::kRGB);
    task.addData("compressed", 21, 14, 17);
    task.addData("nobody", 35, 3, MergeTask::kRGBA);
    task.addData("picture", 39, 16, MergeTask::kRGBA);
    const std::string none(5, '\0');
    EXPECT_EQ(merged(), "01" + std::string("cccdddaaabbb") + none.substr(1) + "234" +
                            "rcompressed" + none.substr(2) + none.substr(2) + "5" +
                            "ccc!ddd!aaa!bbb!" + "6789");
}

TEST_F(Merge, LeavesNoHalfFile) {
    // Before the start, inside the first gap of 2 to 6, and beyond the 14 bytes that there would
    // be.
    for (const int64_t offset : {-1, 3, 100}) {
        task = MergeTask();
        task.addData("picture", 2, 4, MergeTask::kRGB);
        task.addData("picture", offset, 4, MergeTask::kRGB);
        EXPECT_EQ(merged(), "") << offset;
    }
    task = MergeTask();
    task.addData("picture", 2, 4, MergeTask::kRGB);
    EXPECT_FALSE(task.merge(source, "/nowhere/merged"));
    task = MergeTask();
    task.addData("picture", 0, 4, MergeTask::kRGB);
    EXPECT_FALSE(task.merge("/nowhere/stripped", output));
}

TEST_F(Merge, ZerosTakeNoRoom) {
    task.addData("nobody", 2, INT32_MAX, MergeTask::kRGBA);
    ASSERT_TRUE(task.merge(source, output));
    struct stat info {};
    ASSERT_EQ(stat(output.c_str(), &info), 0);
    EXPECT_EQ(info.st_size, 10 + int64_t{INT32_MAX});
    // Blocks count 512 bytes each, so the 2 GB of zeros must be a hole in the file, not written
    // data.
    EXPECT_LT(info.st_blocks, 100);
}
