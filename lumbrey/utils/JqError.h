#pragma once

#include <string>

// Why something failed: domain and code are for programs, the description for people.
struct JqError {
    std::string domain;
    int code = 0;
    std::string localizedDescription;
    std::string underlyingError;         // the cause in words, if it is known
    std::string sourcePath, targetPath;  // of a file that couldn't be moved
};
