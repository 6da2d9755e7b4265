#include "kestrom/core/PathUtils.h"

#include <sys/stat.h>

#include <cstring>
#include <filesystem>

#include "kestrom/core/PlainText.h"
#include "kestrom/core/StringUtils.h"

std::string findSuffix(const std::string& path) {
    const size_t dot = path.rfind('.');
    if (dot == std::string::npos) return {};
    return plain::toLower(path.substr(dot));
}

std::string findFileParentDir(const std::string& path) {
    size_t end = path.rfind('/');
    if (end == std::string::npos) end = path.rfind('\\');
    return path.substr(0, end);
}

std::string folderOf(const std::string& file) {
    const std::string dir = findFileParentDir(file);
    return dir == file ? "." : dir;
}

std::string joinPath(const std::string& dir, const std::string& name) {
    if (name.empty()) return {};
    return name[0] == '/' ? dir + name : dir + "/" + name;
}

std::string resolveInside(const std::string& dir, const std::string& name) {
    const auto inner = std::filesystem::path(name).relative_path().lexically_normal();
    if (inner.empty() || *inner.begin() == "..") return {};
    const std::string path = joinPath(dir, inner.string());
    // Once more with symbolic links followed; empty where that fails.
    std::error_code unreadable;
    const auto real = std::filesystem::relative(path, dir + "/", unreadable);
    return real.empty() || *real.begin() == ".." ? "" : path;
}

bool beginWith(const std::string& text, const char* prefix, int len) {
    const size_t size = len > 0 ? size_t(len) : std::strlen(prefix);
    return text.size() > size && text.compare(0, size, prefix, size) == 0;
}

std::string removeFilePrefix(const std::string& path) {
    // One slash stays in front of the path.
    if (path.starts_with("file:///")) return path.substr(7);
    if (path.starts_with("file://")) return path.substr(6);
    if (path.starts_with("file:/")) return path.substr(5);
    return path;
}

std::string translateFilePath(const std::string& path) {
    return removeFilePrefix(path);
}

std::string fileArgument(const std::string& path) {
    const std::string plain = translateFilePath(path);
    return plain.find(':') < plain.find('/') ? "file:" + plain : plain;
}

int64_t fileChangeTime(const std::string& path) {
    struct stat status;
    if (stat(translateFilePath(path).c_str(), &status) != 0) return 0;
    return int64_t{status.st_ctim.tv_sec} * 1000000000 + status.st_ctim.tv_nsec;
}

std::string fileVersion(const std::string& path) {
    std::error_code missing;  // the size is for files that change twice within a tick of the clock
    const uintmax_t size = std::filesystem::file_size(translateFilePath(path), missing);
    return path + '|' + std::to_string(fileChangeTime(path)) + '|' + std::to_string(size);
}

std::string GenerateFilePath(const std::string& dir, const std::string& prefix, int number,
                             const std::string& suffix) {
    const bool closed = dir.ends_with('/') || dir.ends_with('\\');
    return dir + (closed ? "" : "/") + prefix + std::to_string(number) + GetLocalTime() + suffix;
}
