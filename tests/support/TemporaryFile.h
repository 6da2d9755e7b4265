#pragma once

#include <unistd.h>

#include <filesystem>
#include <string>

// A path for a file that only this process uses; all of them are removed when it ends.
inline std::string temporaryFile(const std::string& name) {
    struct Folder {
        Folder() {
            std::filesystem::remove_all(path);  // of a process with this number that was killed
            std::filesystem::create_directories(path);
        }
        ~Folder() { std::filesystem::remove_all(path); }
        const std::filesystem::path path =
            std::filesystem::temp_directory_path() / ("kestrom_test_" + std::to_string(getpid()));
    };
    static const Folder folder;
    return folder.path / name;
}
