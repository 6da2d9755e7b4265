/*
 * Makes reads of a chosen file fail near its end and checks that conversion jobs report this
 * instead of finishing early. The test program defines its own read(), which takes the place of
 * the C library's for the jobs' reads too. The test sets badFile to an inode, runs an encoding and
 * a copying job on it, and looks at their events and at the output file.
 */
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <filesystem>

#include "kestrom/jobs/convert/AVTrimFFmpegRunner.h"
#include "kestrom/jobs/convert/VideoConverterWriter.h"
#include "tests/support/EventLog.h"
#include "tests/support/Fixtures.h"
#include "tests/support/TemporaryFile.h"

using namespace duzevuzuve;

namespace {

// The inode of the file to spoil, or 0 for none. It is atomic because the jobs read on other
// threads than the one that sets it.
std::atomic<ino_t> badFile = 0;

}  // namespace

// The disk can't read the last part of that file.
extern "C" ssize_t read(int file, void* to, size_t size) {
    struct stat status {};
    // A descriptor has no path, so the file is known by its inode. Asking for the position with
    // lseek doesn't move it. Only a read that begins behind three quarters fails.
    if (badFile > 0 && fstat(file, &status) == 0 && status.st_ino == badFile &&
        lseek(file, 0, SEEK_CUR) > status.st_size * 3 / 4) {
        errno = EIO;
        return -1;
    }
    // Calling read() here would end in this function again, so the kernel is asked directly.
    return syscall(SYS_read, file, to, size);
}

// Nothing but the disk tells here that there is more: a transport stream has no header.
TEST(Conversion, TakesNoBadSectorForTheEnd) {
    const std::string film = fixture("bframes.ts"), out = temporaryFile("never_whole.mp4");
    const auto desc = std::make_shared<CompressDesc>();
    desc->inputs = {JobInput(film)};
    desc->outFile = out;
    const auto endsWell = [](auto&& job, const EventLog& events) {
        job.startThread();
        job.waitThreadExit();
        return events.words() == "complete";
    };
    // The readable round comes first and shows that both jobs can finish with this film.
    for (const bool readable : {true, false}) {
        struct stat status {};
        ASSERT_EQ(stat(film.c_str(), &status), 0);
        badFile = readable ? 0 : status.st_ino;
        const auto coding = std::make_shared<EventLog>(), copying = std::make_shared<EventLog>();
        EXPECT_EQ(endsWell(VideoConverterWriter(coding, desc), *coding), readable);
        EXPECT_EQ(endsWell(AVTrimFFmpegRunner(copying, desc, nullptr, true, true), *copying),
                  readable);
        EXPECT_EQ(std::filesystem::exists(out), readable);
        // Otherwise the file of the first round would still be there in the second.
        std::filesystem::remove(out);
    }
    // Later tests in this process use the same read().
    badFile = 0;
}
