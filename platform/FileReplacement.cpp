#include "platform/FileReplacement.h"

#include <fcntl.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdio>
#include <filesystem>

namespace fs = std::filesystem;

namespace platform {

FileReplacement::FileReplacement(std::string path) : path_(std::move(path)), partPath_(path_) {}

FileReplacement::~FileReplacement() {
    if (unfinished_) unlink(partPath_.c_str());
}

int FileReplacement::create() {
    std::error_code error;
    const fs::file_status there = fs::status(path_, error);
    if (fs::is_directory(there)) return EISDIR;
    if (fs::exists(there)) {
        if (!fs::is_regular_file(there)) return 0;
        // A link stays one: what it points to is replaced.
        if (const fs::path file = fs::canonical(path_, error); !error) path_ = file;
    }

    static std::atomic<int> count{0};
    const fs::path path(path_);
    int file = -1;
    do {
        const std::string name = ".part-" + std::to_string(getpid()) + "-" +
                                 std::to_string(count++) + path.extension().string();
        partPath_ = path.parent_path() / name;
        file = open(partPath_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    } while (file < 0 && errno == EEXIST);
    if (file < 0) return errno;
    close(file);
    unfinished_ = true;
    return 0;
}

int FileReplacement::finish() {
    if (!unfinished_) return 0;
    if (rename(partPath_.c_str(), path_.c_str()) != 0) return errno;
    unfinished_ = false;
    return 0;
}

}  // namespace platform
