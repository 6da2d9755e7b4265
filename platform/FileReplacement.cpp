#include "platform/FileReplacement.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <filesystem>

namespace fs = std::filesystem;

namespace platform {

namespace {

constexpr char kPrefix[] = ".kestrom-part-";

// Whoever writes a part holds a lock on it, which ends with the process however that ends. So one
// that can be locked was left behind, by an export that was killed.
void removeAbandonedParts(const fs::path& folder) {
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error)) {
        if (!entry->path().filename().string().starts_with(kPrefix)) continue;
        const int file = open(entry->path().c_str(), O_WRONLY | O_CLOEXEC | O_NOFOLLOW);
        if (file < 0) continue;
        if (flock(file, LOCK_EX | LOCK_NB) == 0) unlink(entry->path().c_str());
        close(file);
    }
}

// False where somebody took it for abandoned before it was locked.
bool keepLocked(int file) {
    struct stat status {};
    flock(file, LOCK_EX);
    return fstat(file, &status) != 0 || status.st_nlink > 0;
}

}  // namespace

FileReplacement::FileReplacement(std::string path) : path_(std::move(path)), partPath_(path_) {}

FileReplacement::~FileReplacement() {
    if (part_ >= 0) {
        unlinkat(folder_, fs::path(partPath_).filename().c_str(), 0);
        close(part_);
    }
    if (folder_ >= 0) close(folder_);
}

int FileReplacement::create() {
    std::error_code error;
    const fs::file_status there = fs::status(path_, error);
    if (!fs::status_known(there)) return error.value();  // such as a name that is too long
    if (fs::is_directory(there)) return EISDIR;
    if (fs::exists(there)) {
        if (!fs::is_regular_file(there)) return 0;
        if (access(path_.c_str(), W_OK) != 0) return errno;  // whoever protected it wants it kept
        // A link stays one: what it points to is replaced.
        if (const fs::path file = fs::canonical(path_, error); !error) path_ = file;
    }

    static std::atomic<int> count{0};
    const fs::path path(path_);
    const fs::path folder = path.has_parent_path() ? path.parent_path() : ".";
    removeAbandonedParts(folder);
    folder_ = open(folder.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC);
    if (folder_ < 0) return errno;
    for (;;) {
        const std::string name = kPrefix + std::to_string(getpid()) + "-" +
                                 std::to_string(count++) + path.extension().string();
        partPath_ = folder / name;
        part_ = open(partPath_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
        if (part_ < 0 && errno != EEXIST) return errno;
        if (part_ >= 0 && keepLocked(part_)) return 0;
        if (part_ >= 0) close(part_);
    }
}

int FileReplacement::finish() {
    if (part_ < 0) return 0;
    // Some file systems bring the new name to the disk before the content: after a power cut the
    // file would be empty, and the older one gone. EINVAL is from those that can't wait for a disk.
    if (fsync(part_) != 0 && errno != EINVAL) return errno;
    if (rename(partPath_.c_str(), path_.c_str()) != 0) return errno;
    close(part_);
    part_ = -1;
    return 0;
}

}  // namespace platform
