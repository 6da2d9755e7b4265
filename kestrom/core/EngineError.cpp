/*
 * Turns error numbers and unreadable paths into short phrases. describeUnreadableFile() asks the
 * file system first, then tries to open the file and hands the errno of a failure to
 * describeError(); the caller's own reason is the last resort.
 */
#include "kestrom/core/EngineError.h"

#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/PathUtils.h"

namespace duzevuzuve {

std::string describeError(int error) {
    // FFmpeg reports system errors as negated errno values, so dropping the sign lets one list
    // serve both: -ENOSPC and ENOSPC read the same.
    switch (std::abs(error)) {
        case ENOSPC:
        case EDQUOT:
            return "the disk is full";
        case EFBIG:
            return "the file would be larger than it may be here";
        case ENOENT:
        case ENOTDIR:
            return "there is no such file or folder";
        case EISDIR:
            return "this is a folder";
        case EACCES:
        case EPERM:
            return "access is denied";
        case EROFS:
            return "the disk can only be read";
        case EIO:
            return "the disk doesn't answer as it should";
        case EMFILE:
        case ENFILE:
            return "too many files are open";
        case ENAMETOOLONG:
            return "the name is too long";
    }
    if (error == AVERROR_INVALIDDATA) return "it is damaged, or breaks off";
    // A positive errno first gets the sign that FFmpeg's errors carry.
    return avErrorString(error > 0 ? AVERROR(error) : error);
}

std::string describeUnreadableFile(const std::string& path, const std::string& reason) {
    const std::string file = translateFilePath(path);
    std::error_code error;
    const auto status = std::filesystem::status(file, error);
    if (!std::filesystem::exists(status)) return "there is no such file";
    if (std::filesystem::is_directory(status)) return "this is a folder";
    // Cleared so that a value left by an earlier call isn't taken for the reason why this open
    // failed.
    errno = 0;
    if (!std::ifstream(file) && errno != 0) return describeError(errno);
    return reason;
}

}  // namespace duzevuzuve
