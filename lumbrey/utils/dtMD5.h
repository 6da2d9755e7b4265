#pragma once

#include "platform/Digest.h"

struct dtMD5 {
    static std::string getMD5(const std::string& text) { return platform::md5(text); }
};
