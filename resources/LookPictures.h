#pragma once

#include <string>

// Draws the pictures that the looks and transitions read, each under its name, into the folder.
bool writeLookPictures(const std::string& folder);
