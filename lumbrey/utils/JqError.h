#pragma once

#include <string>

// Why something failed: domain and code are for programs, the description for people.
struct JqError {
    std::string domain;
    int code = 0;
    std::string localizedDescription;
    std::string underlyingError;         // what the system said, if anything
    std::string sourcePath, targetPath;  // of a file that couldn't be moved
};
