/*
 * Checks that a file is replaced as a whole: its path shows the old content until finish(), and
 * the new one after it. create() provides a part file to write to, finish() puts that in place,
 * and destroying an unfinished object drops it. Each test starts from a folder that holds just
 * film.mp4, so counting its files shows whether a part was left behind.
 */
#include "platform/FileReplacement.h"

#include <gtest/gtest.h>

#include <cerrno>
#include <csignal>

#include "tests/support/FileContent.h"
#include "tests/support/TemporaryFile.h"

namespace fs = std::filesystem;

namespace {

class FileReplacement : public testing::Test {
protected:
    FileReplacement() {
        // The folder may still hold files of an earlier run, which countFiles() would count.
        fs::remove_all(folder);
        fs::create_directories(folder);
        writeFile(path, "old");
    }
    long countFiles() const { return std::distance(fs::directory_iterator(folder), {}); }

    const std::string folder = temporaryFile("replaced");
    const std::string path = folder + "/film.mp4";
};

}  // namespace

TEST_F(FileReplacement, ComesCompleteOrNotAtAll) {
    for (bool finished : {false, true}) {
        {
            platform::FileReplacement file(path);
            ASSERT_EQ(file.create(), 0);
            EXPECT_EQ(fs::path(file.partPath()).extension(), ".mp4");
            writeFile(file.partPath(), "new");
            EXPECT_EQ(contentOf(path), "old");
            if (finished) {
                EXPECT_EQ(file.finish(), 0);
            }
        }
        EXPECT_EQ(contentOf(path), finished ? "new" : "old");
        EXPECT_EQ(countFiles(), 1);
    }
}

TEST_F(FileReplacement, LeavesNothingInAFolderThatWasRenamed) {
    const std::string renamed = folder + "_then";
    fs::remove_all(renamed);
    {
        platform::FileReplacement file(path);
        ASSERT_EQ(file.create(), 0);
        fs::rename(folder, renamed);
        // The part moved along with its folder, so its old path leads nowhere. The destructor must
        // find it all the same: after renaming back, only film.mp4 is counted.
        EXPECT_EQ(file.finish(), ENOENT);
    }
    fs::rename(renamed, folder);
    EXPECT_EQ(countFiles(), 1);
}

TEST_F(FileReplacement, FollowsLinksAndWritesPipesThemselves) {
    const std::string link = temporaryFile("link.mp4");
    fs::remove(link);
    fs::create_symlink(path, link);
    platform::FileReplacement file(link);
    ASSERT_EQ(file.create(), 0);
    writeFile(file.partPath(), "new");
    ASSERT_EQ(file.finish(), 0);
    EXPECT_TRUE(fs::is_symlink(link));
    EXPECT_EQ(contentOf(path), "new");

    // A device can't be replaced by a file, so partPath() is the device itself and finish() has
    // nothing to put in place.
    platform::FileReplacement device("/dev/null");
    EXPECT_EQ(device.create(), 0);
    EXPECT_EQ(device.partPath(), "/dev/null");
    EXPECT_EQ(device.finish(), 0);
    EXPECT_TRUE(fs::is_character_file("/dev/null"));
}

TEST_F(FileReplacement, SaysWhyThereCanBeNone) {
    EXPECT_EQ(platform::FileReplacement(folder).create(), EISDIR);
    EXPECT_EQ(platform::FileReplacement(folder + "/missing/film.mp4").create(), ENOENT);
    EXPECT_EQ(platform::FileReplacement(path + "/film.mp4").create(), ENOTDIR);
    EXPECT_EQ(platform::FileReplacement(folder + std::string(300, 'n')).create(), ENAMETOOLONG);
}

TEST_F(FileReplacement, ClearsWhatAKilledProcessLeft) {
    const auto dieWriting = [this] {
        platform::FileReplacement file(path);
        file.create();
        raise(SIGKILL);
    };
    // The body runs in a child process, and SIGKILL lets no destructor run there, so its part
    // stays beside film.mp4: two files.
    EXPECT_EXIT(dieWriting(), testing::KilledBySignal(SIGKILL), "");
    EXPECT_EQ(countFiles(), 2);

    platform::FileReplacement file(path), another(path);
    ASSERT_EQ(file.create(), 0);
    ASSERT_EQ(another.create(), 0);
    // These are film.mp4 and the parts of both live objects. The dead process's part is gone,
    // while the second create() spared the one that the first object still holds.
    EXPECT_EQ(countFiles(), 3);
    EXPECT_TRUE(fs::exists(file.partPath()));
}
