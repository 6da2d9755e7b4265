/*
 * Makes damaged copies of files and opens them in a child process, so that a crash or a hang costs
 * only that child. The child writes a copy, opens it and counts on in shared memory, while the
 * parent watches that counter to tell a hang from steady work. After a failure the parent steps
 * past the copy and forks again; without one, a single child tries them all. For given files, a
 * copy's number alone decides which file is hurt, how and where.
 */
#include "tests/damage/Damage.h"

#include <gtest/gtest.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cctype>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <random>
#include <thread>

#include "tests/support/FileContent.h"

namespace fs = std::filesystem;

namespace {

constexpr std::chrono::seconds kPatience{60};  // for one copy, under the sanitisers too

// The cast comes first because 2 << 30 is 2^31, one more than a 32-bit int holds.
constexpr int64_t kMostMemory = int64_t(2) << 30;

constexpr uint32_t kSizes[] = {0,          1,          7,          8,          0xffff,
                               0x01000000, 0x10000000, 0x7fffffff, 0x80000000, 0xffffffff};
const std::string kNumbers[] = {"0",     "-1", "nan", "1e300", "9223372036854775807",
                                "-9e18", "",   "1x"};

// Where four characters could name a box, a chunk or a block; its size stands before or behind.
std::vector<size_t> findNames(const std::string& content) {
    std::vector<size_t> found;
    const auto isPart = [](unsigned char c) { return std::isalnum(c) || c == ' '; };
    // Starts at 4 and ends 8 before the end, so that a size fits on either side of the name.
    for (size_t at = 4; at + 8 <= content.size() && found.size() < 1000; ++at)
        if (std::all_of(&content[at], &content[at + 4], isPart)) found.push_back(at);
    return found;
}

int setting(const char* name, int otherwise) {
    const char* text = std::getenv(name);
    return text ? std::atoi(text) : otherwise;
}

// Where a process finds its copies; those that it fails with stay there.
fs::path copiesOf(pid_t process) {
    return fs::temp_directory_path() / ("damaged" + std::to_string(process));
}

int64_t memoryPeak() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return int64_t(usage.ru_maxrss) * 1024;
}

int countFailures() {
    return testing::UnitTest::GetInstance()->current_test_info()->result()->total_part_count();
}

// Tries the copies from the current one on; ends this process.
[[noreturn]] void tryCopies(const Paths& files, std::atomic<int>& current, int end,
                            const std::function<void(const Paths&)>& open) {
    const fs::path folder = copiesOf(getpid());
    // The child inherits failures that the parent noted before the fork, so only a rise counts.
    const int before = countFailures();
    for (; current < end; ++current) {
        fs::create_directories(folder);
        Paths copies;
        for (size_t i = 0; i < files.size(); ++i) {
            // Compares names, not places: a file listed twice is written twice under one name, and
            // a whole second copy would overwrite the damaged first.
            const bool damaged = files[i] == files[size_t(current) % files.size()];
            const std::string content = contentOf(files[i]);
            copies.push_back(writeFile(folder / fs::path(files[i]).filename(),
                                       damaged ? damage(content, unsigned(current)) : content));
        }
        open(copies);
        EXPECT_LT(memoryPeak(), kMostMemory);
        if (countFailures() > before) break;
        fs::remove_all(folder);
    }
    // _exit flushes nothing and runs no exit handlers or static destructors that the child
    // inherited, so pending output must go out here.
    std::fflush(nullptr);
    _exit(countFailures() > before);
}

// What ended the process, or that nothing did while the current copy stayed the same.
std::string waitFor(pid_t process, const std::atomic<int>& current) {
    int seen = -1, status = 0;
    auto since = std::chrono::steady_clock::now();
    while (waitpid(process, &status, WNOHANG) == 0) {
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
        const auto now = std::chrono::steady_clock::now();
        // Each new copy starts the 60 s afresh.
        if (seen != current) seen = current, since = now;
        if (now - since < kPatience) continue;
        kill(process, SIGKILL);
        waitpid(process, &status, 0);
        return "it doesn't end";
    }
    if (WIFSIGNALED(status))
        return "it ended the process with signal " + std::to_string(WTERMSIG(status));
    return WEXITSTATUS(status) == 0 ? "" : "see above";
}

}  // namespace

void tryDamaged(const Paths& files, int copies, const std::function<void(const Paths&)>& open) {
    // An ordinary variable would be copied by fork, and the parent would never see the child count
    // on.
    void* shared = mmap(nullptr, sizeof(std::atomic<int>), PROT_READ | PROT_WRITE,
                        MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    auto& current = *new (shared) std::atomic<int>(setting("DAMAGE_FIRST", 0));
    const int end = current + setting("DAMAGE_COPIES", copies);
    while (current < end) {
        // Text still buffered at the fork would be printed by both processes.
        std::fflush(nullptr);
        const pid_t process = fork();
        if (process == 0) tryCopies(files, current, end, open);
        // The child's failures are recorded only in its own memory, so the parent adds one to fail
        // the test; current++ then skips that copy.
        if (const std::string failure = waitFor(process, current); !failure.empty())
            ADD_FAILURE() << files[0] << ", copy " << current++ << " in " << copiesOf(process)
                          << ": " << failure;
    }
    munmap(shared, sizeof(std::atomic<int>));
}

// Number 4711, for example: 4711 / 3 = 1570 and 1570 % 8 = 2, so a block turns to zeros; 4711 % 3
// = 1, so bits flip as well. Number 21 gives kind 7 and no bits: that copy stays whole, as does
// every 24th after it.
std::string damage(std::string content, unsigned number) {
    std::mt19937 random(number);
    const auto below = [&](size_t end) { return random() % std::max<size_t>(end, 1); };
    // Headers lie at either end, so half of the places do, too.
    const auto anywhere = [&](size_t end) {
        const size_t header = std::min<size_t>(end, 1500);
        const size_t places[] = {below(end), below(end), below(header), end - below(header)};
        return std::min(places[below(4)], end);
    };
    const auto writeSize = [&](size_t at) {
        const uint32_t size = kSizes[below(std::size(kSizes))];
        const bool bigEndian = below(2);
        for (int i = 0; i < 4 && at + i < content.size(); ++i)
            content[at + i] = char(size >> 8 * (bigEndian ? 3 - i : i));
    };
    const size_t size = content.size();
    // Never more than a third, so size - length can't wrap: 100 bytes lose at most 33, a large
    // file 8 to 65536.
    const size_t length = std::min(size / 3, size_t(8) << below(14));
    switch (number / 3 % 8) {
        case 0:
            content.resize(anywhere(size));
            break;
        case 1:
            content.erase(anywhere(size - length), length);
            break;
        case 2:
            content.replace(anywhere(size - length), length, length, '\0');
            break;
        case 3: {
            const std::string block = content.substr(anywhere(size - length), length);
            content.replace(anywhere(size - length), length, block);
            break;
        }
        case 4:
            writeSize(anywhere(size));
            break;
        case 5:
            // The size lands 4 before the name, on it, or 4 or 8 after its start; writeSize stops
            // at the end of the content.
            if (const std::vector<size_t> names = findNames(content); !names.empty())
                writeSize(names[below(names.size())] - 4 + 4 * below(4));
            break;
        case 6: {
            // Without a digit both ends become the size, and the new number is appended. A search
            // that starts inside 1500 may replace just the 500.
            const size_t begin =
                std::min(content.find_first_of("0123456789", anywhere(size)), size);
            const size_t end = std::min(content.find_first_not_of("0123456789.", begin), size);
            content.replace(begin, end - begin, kNumbers[below(std::size(kNumbers))]);
            break;
        }
        default:
            break;
    }
    // And wrong bits, unless the damage is to be seen alone.
    for (size_t bits = number % 3 ? size_t(1) << below(8) : 0; bits > 0 && !content.empty(); --bits)
        content[std::min(anywhere(content.size()), content.size() - 1)] ^= char(1 << below(8));
    return content;
}
