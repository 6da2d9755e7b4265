#pragma once

#include "lumbrey/records/Export.h"
#include "lumbrey/utils/JqError.h"

// Moves a file to a path, in place of what is there, and makes the folder for it. False when it
// can't be done: then both files are as they were. The error's domain is "FileManagerErrorDomain".
LUMBREY_API bool safeMoveFile(const std::string& source, const std::string& target,
                              JqError* error = nullptr);
