/*
 * Joins names to folders from macros, which must be string literals; nothing checks that the
 * result exists.
 */
#include "tests/support/Fixtures.h"

std::string fixture(const std::string& name) {
    return std::string(FIXTURES "/") + name;
}

std::string tool(const std::string& name) {
    return std::string(FFMPEG_TOOLS "/") + name;
}

std::string reference(const std::string& name) {
    return REFERENCES "/" + name;
}
