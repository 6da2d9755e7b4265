#include "lumbrey/utils/safeMoveFile.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>

#include "platform/FileReplacement.h"

namespace fs = std::filesystem;

namespace {

// To another disk: the copy comes to its path complete or not at all.
std::error_code copyOver(const fs::path& source, const fs::path& target) {
    platform::FileReplacement replacement(target);
    std::error_code error(replacement.create(), std::generic_category());
    if (!error)
        fs::copy_file(source, replacement.partPath(), fs::copy_options::overwrite_existing, error);
    if (!error) error.assign(replacement.finish(), std::generic_category());
    std::error_code leftBehind;
    if (!error) fs::remove(source, leftBehind);
    return error;
}

// Brings the content to the disk before its new name, as FileReplacement does.
std::error_code flush(const fs::path& path) {
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return {};  // what can't be read can still be moved
    const int error = fsync(file) != 0 && errno != EINVAL ? errno : 0;
    close(file);
    return {error, std::generic_category()};
}

}  // namespace

bool safeMoveFile(const std::string& source, const std::string& target, JqError* error) {
    const auto fail = [&](int code, const char* description) {
        if (error) *error = {"FileManagerErrorDomain", code, description, {}, {}, {}};
        return false;
    };
    if (source.empty() || target.empty()) return fail(1001, "源路径或目标路径为空");
    const fs::path from = fs::path(source).lexically_normal();
    const fs::path to = fs::path(target).lexically_normal();
    std::error_code reason;
    if (!fs::exists(from, reason)) return fail(1002, "源文件不存在");
    if (fs::is_directory(from, reason)) return fail(1003, "源路径是目录不是文件");
    if (to.has_parent_path()) fs::create_directories(to.parent_path(), reason);
    if (reason) {
        if (error) *error = {"NSPOSIXErrorDomain", reason.value(), reason.message(), {}, {}, {}};
        return false;
    }

    const bool isInTheWay = fs::is_directory(to, reason);
    reason = flush(from);
    if (!reason) fs::rename(from, to, reason);
    if (reason == std::errc::cross_device_link) reason = copyOver(from, to);
    if (!reason) return true;
    isInTheWay ? fail(1004, "目标文件已存在且无法删除") : fail(1005, "文件移动失败");
    if (error) {
        error->underlyingError = reason.message();
        error->sourcePath = from;
        error->targetPath = to;
    }
    return false;
}
