/*
 * Checks that a missing file is named in the exception and that text passes between UTF-8 and
 * UTF-16, beyond 16 bits too.
 */
#include "kestrom/kgl/FileUtils.h"

#include <gtest/gtest.h>

#include <stdexcept>

using namespace KGL;

TEST(FileUtils, NamesAMissingFile) {
    try {
        ReadFileString("no/such.frag");
        FAIL();
    } catch (const std::runtime_error& error) {
        EXPECT_STREQ(error.what(), "failed to open file: no/such.frag");
    }
}

TEST(FileUtils, ConvertsTextBeyondTheBasicPlane) {
    EXPECT_EQ(ToUTF8String(u"a\U0001F600"), "a\xF0\x9F\x98\x80");
    EXPECT_EQ(ToUTF16String("a\xF0\x9F\x98\x80"), u"a\U0001F600");
    // The byte 0xFF never occurs in UTF-8.
    EXPECT_THROW(ToUTF16String("\xFF"), std::range_error);
}
