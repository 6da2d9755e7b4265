// The example host as its users start it.

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>

#include "tests/support/Fixtures.h"
#include "tests/support/MediaFile.h"

namespace fs = std::filesystem;

namespace {

// Gives each test a fresh folder with its inputs and makes it the current directory, so relative
// names mean the same files in the tests and in the programs they start. The folder name carries
// the process id, which keeps tests that run at the same time in other processes apart.
class Cut : public testing::Test {
protected:
    Cut() {
        // An earlier process with the same id may have left its folder behind.
        fs::remove_all(folder);
        fs::create_directories(folder);
        fs::current_path(folder);
        std::ofstream("torn.mp4") << std::ifstream(fixture("red.mp4")).rdbuf();
        // The film breaks off in the middle. This needs a red.mp4 longer than 9000 bytes, as a
        // shorter one would be filled up with zeros.
        fs::resize_file("torn.mp4", 9000);
        for (const char* name : {"red.mp4", "blue.mp4", "still.jpg"})
            fs::copy_file(fixture(name), name);
    }
    ~Cut() override { fs::remove_all(folder); }

    // The exit code; what went to the standard error stream is in `errors`.
    int run(const std::string& arguments) {
        // The shell splits the arguments, so names with spaces need quotes of their own. Removing
        // DISPLAY lets --play fail on a desktop as it does on a machine without a screen.
        const std::string command = "env -u DISPLAY " + fixture("../cut ") + arguments;
        const int status = std::system((command + " >out.txt 2>errors.txt").c_str());
        std::ostringstream text;
        // An empty file sets the failbit of text, but str() still gives the empty string that is
        // wanted.
        text << std::ifstream("errors.txt").rdbuf();
        errors = text.str();
        return WEXITSTATUS(status);
    }

    const fs::path folder = fs::temp_directory_path() / ("kestrom_cut" + std::to_string(getpid()));
    std::string errors;
};

}  // namespace

TEST_F(Cut, OpensWithATitleThatCanBeRead) {
    for (const char* size : {"640x360", "360x640", "3840x2160"}) {
        ASSERT_EQ(
            run(std::string("blue.mp4 -o title.jpg --title 'Ein Tag am Meer' --size ") + size), 0)
            << errors;
        // Its threads would only wait for each other; on a busy machine that takes minutes.
        ASSERT_EQ(std::system("OMP_THREAD_LIMIT=1 tesseract title.jpg read --psm 6 2>errors.txt"),
                  0);
        std::string text, word;
        // Joining the words with single spaces makes it irrelevant where the title breaks into
        // lines at each size.
        for (std::ifstream read("read.txt"); read >> word;)
            text += (text.empty() ? "" : " ") + word;
        EXPECT_EQ(text, "Ein Tag am Meer") << size;
    }
}

TEST_F(Cut, JoinsPiecesIntoEachKindOfFile) {
    EXPECT_EQ(run("red.mp4@0.5-1.5 still.jpg blue.mp4@0-2 -o film.mp4 --size 160x120 --fps 25"), 0);
    MediaFile film("film.mp4");
    // 1 s of red and 2 s of blue leave 3 s for the still picture.
    EXPECT_NEAR(film.seconds(AVMEDIA_TYPE_VIDEO), 6, 0.05);
    EXPECT_EQ(film.decode(AVMEDIA_TYPE_VIDEO).at(0)->width, 160);
    fs::copy("red.mp4", "day: one.mp4");
    EXPECT_EQ(run("'day: one.mp4@0-2' -o 'a:fast.mov' --speed 2"), 0) << errors;
    // FFmpeg would take a: for the name of a protocol, so the path starts with ./ here.
    EXPECT_NEAR(MediaFile("./a:fast.mov").seconds(AVMEDIA_TYPE_VIDEO), 1, 0.05);
    EXPECT_EQ(run("red.mp4@0-2 blue.mp4@0-2 -o 'a wipe.mp4' --transition sliderl --look hdr"), 0);
    // The two pieces of 2 s overlap for 1 s during the transition.
    EXPECT_NEAR(MediaFile("a wipe.mp4").seconds(AVMEDIA_TYPE_VIDEO), 3, 0.05);
    EXPECT_EQ(run("red.mp4@0-1 -o small.gif"), 0) << errors;
    EXPECT_EQ(MediaFile("small.gif").decode(AVMEDIA_TYPE_VIDEO).size(), 8U);
    EXPECT_EQ(run("red.mp4@0-1 -o loud.GIF"), 0) << errors;
    EXPECT_EQ(run("--help"), 0);
    EXPECT_EQ(run("blue.mp4 -o still.jpg"), 0) << errors;  // in place of what it may have read
    EXPECT_EQ(errors, "");
}

TEST_F(Cut, SaysInOneLineWhatIsWrongAndLeavesNothingBehind) {
    const auto listing = [&] {
        std::set<std::string> names;
        for (const auto& entry : fs::directory_iterator(folder))
            names.insert(entry.path().filename());
        return names;
    };
    // This run creates out.txt and errors.txt, which later runs write again, so both have to be in
    // the listing taken before.
    run("");
    const std::set<std::string> before = listing();
    // Comparisons with nan are false, and 1e18 s in microseconds exceeds int64_t, so rejecting
    // ranges whose end comes before their start wouldn't catch either.
    for (const auto& [arguments, message] :
         {std::pair{"nowhere.mp4 -o film.mp4", "can't read nowhere.mp4"},
          {"torn.mp4 -o film.mp4", "torn.mp4"},
          {"out.txt -o film.mp4", "out.txt"},
          {"red.mp4@2-1 -o film.mp4", "bad range '2-1'"},
          {"red.mp4@1-99 -o film.mp4", "ends after"},
          {"red.mp4@nan-1 -o film.mp4", "bad range"},
          {"still.jpg@1e18-1e19 -o film.mp4", "bad range"},
          {"red.mp4 -o film.doc", "film.doc"},
          {"red.mp4 -o missing/film.mp4", "missing/film.mp4"},
          {"red.mp4 -o red.mp4", "red.mp4: the film itself uses this file"},
          {"red.mp4 -o film.mp4 --size 12", "--size"},
          {"red.mp4 -o film.mp4 --speed 0", "--speed"},
          {"red.mp4 -o film.mp4 --look Sepia", "no look 'Sepia'; there are: "},
          {"red.mp4 -o film.mp4 --transition sepia", "dissolveheart, "},
          {"red.mp4 -o film.mp4 --loud", "--loud"},
          {"red.mp4 -o", "-o"},
          {"--play red.mp4", "display"}}) {
        EXPECT_EQ(run(arguments), 1) << arguments;
        EXPECT_NE(errors.find(message), std::string::npos) << errors;
        EXPECT_EQ(std::count(errors.begin(), errors.end(), '\n'), 1) << errors;
        EXPECT_EQ(listing(), before) << arguments;
    }
}

TEST_F(Cut, LeavesTheOlderFilmWhenItIsKilled) {
    std::ofstream("film.mp4") << "the older film";
    const pid_t child = fork();
    if (child == 0) {
        const std::string program = fixture("../cut");
        freopen("/dev/null", "w", stdout);
        execl(program.c_str(), "cut", fixture("bars.mp4").c_str(), "-o", "film.mp4", nullptr);
        // Reached only if execl fails. _exit ends the copy of the test process without its exit
        // handlers and keeps it from running the remaining tests.
        _exit(1);
    }
    const auto writing = [&] {
        return std::ranges::any_of(fs::directory_iterator(folder), [](auto& entry) {
            std::error_code gone;  // the first part only shows that one can be written
            // The file may vanish between the listing and this call; then gone is set and the size
            // means nothing.
            const auto size = entry.file_size(gone);
            return entry.path().filename().string().starts_with(".kestrom-part") && !gone &&
                   size > 0;
        });
    };
    // Waits about 10 s at most for the first bytes of a partial file.
    for (int i = 0; i < 1000 && !writing(); ++i) usleep(10000);
    // Without this check a program that failed early would pass as well. SIGKILL can't be caught,
    // so the program gets no chance to tidy up, and the older film must be untouched at that
    // moment.
    EXPECT_TRUE(writing());
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    std::ostringstream film;
    film << std::ifstream("film.mp4").rdbuf();
    EXPECT_EQ(film.str(), "the older film");
}
