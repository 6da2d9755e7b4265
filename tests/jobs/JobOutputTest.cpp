/*
 * Changes an input between JobOutput's open and finish, then looks at what finish reports and
 * leaves behind. If bytes that were there are lost or replaced, it names the input and no output
 * remains; bytes added behind them, or a deleted name, do no harm.
 */
#include "kestrom/jobs/JobOutput.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <functional>

#include "tests/support/Fixtures.h"
#include "tests/support/TemporaryFile.h"

using namespace duzevuzuve;
namespace fs = std::filesystem;

TEST(JobOutput, NoticesInputsThatChangeWhileTheyAreRead) {
    const std::string film = temporaryFile("film.mp4");
    const auto size = fs::file_size(fixture("bframes.mp4"));
    const struct {
        const char* what;
        std::function<void()> change;
        bool spoils;
    } cases[] = {
        {"nothing", [] {}, false},
        {"shortened", [&] { fs::resize_file(film, size / 2); }, true},
        {"written over",
         [&] {
             fs::copy(fixture("bars.mp4"), film, fs::copy_options::overwrite_existing);
             // Longer than before, like the film that goes on, so growth alone can't tell the two
             // apart.
             fs::resize_file(film, size * 2);
         },
         true},
        {"goes on", [&] { std::ofstream(film, std::ios::app) << "and more"; }, false},
        {"deleted", [&] { fs::remove(film); }, false},
    };
    for (const auto& [what, change, spoils] : cases) {
        SCOPED_TRACE(what);
        const std::string out = temporaryFile("out.mp4");
        // An earlier case may have changed or deleted the film, and its output would be mistaken
        // for this one's.
        fs::copy(fixture("bframes.mp4"), film, fs::copy_options::overwrite_existing);
        fs::remove(out);
        JobOutput output;
        ASSERT_EQ(output.open(out, {JobInput(film)}), "");
        change();
        EXPECT_EQ(output.finish(), spoils ? film + " was changed meanwhile" : "");
        EXPECT_EQ(fs::exists(out), !spoils);
    }
}
