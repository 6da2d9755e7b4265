#pragma once

#include <cstdint>
#include <string>

// From the last dot on, lower-cased, with the dot; empty when there is none.
std::string findSuffix(const std::string& path);
// Everything before the last slash (or backslash); the whole path when it has neither.
std::string findFileParentDir(const std::string& path);
// Where the names in a file lead from: its folder, "." for a bare name.
std::string folderOf(const std::string& file);
std::string joinPath(const std::string& dir, const std::string& name);
// The path of a file that a package names; empty when the name, or a symbolic link on its way,
// leads out of the package's folder.
std::string resolveInside(const std::string& dir, const std::string& name);
// True only when the text goes on after the prefix. A length of 0 means the whole prefix.
bool beginWith(const std::string& text, const char* prefix, int len = 0);

// "file:" addresses as plain paths.
std::string removeFilePrefix(const std::string& path);
std::string translateFilePath(const std::string& path);
// For the ffmpeg tool: a name with a colon is marked as a file, or it would be taken for an
// address.
std::string fileArgument(const std::string& path);

// When the file was last written to or put in this place, in ns; 0 for none. A cache that isn't
// younger than its source is outdated, also when an old file has taken the source's name.
int64_t fileChangeTime(const std::string& path);
// A key for what was read from the file: another one once the file was written anew.
std::string fileVersion(const std::string& path);

// dir/prefix + number + the local time + suffix.
std::string GenerateFilePath(const std::string& dir, const std::string& prefix, int number,
                             const std::string& suffix);
