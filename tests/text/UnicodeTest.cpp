/*
 * Checks the six conversions between UTF-8, UTF-16 and UTF-32 against one table, together with the
 * validity test for UTF-8. Bad input has to be reported, and what came before it kept.
 */
#include "kestrom/text/Unicode.h"

#include <gtest/gtest.h>

TEST(Unicode, ConvertsUpToTheFirstBadCharacter) {
    // In valid rows the three columns are the same text, with characters at the limits where UTF-8
    // grows by a byte. In the others each column is broken in its own way after a good "a", so
    // they don't translate into each other. The split u"A" keeps the A from being read as part of
    // the hexadecimal escape.
    const struct {
        std::string u8;
        std::u16string u16;
        std::u32string u32;
        bool valid;
    } texts[] = {
        {"", u"", U"", true},
        {"a\u00E4\u6D77\U0001F600", u"a\u00E4\u6D77\U0001F600", U"a\u00E4\u6D77\U0001F600", true},
        {"\u07FF\u0800\uFFFF\U00010000\U0010FFFF", u"\u07FF\u0800\uFFFF\U00010000\U0010FFFF",
         U"\u07FF\u0800\uFFFF\U00010000\U0010FFFF", true},
        {"a\x80", u"a\xDC00", U"a\xD800", false},
        {"a\xC0\x80",
         u"a\xD83D"
         u"A",
         U"a\x110000", false},
        {"a\xED\xA0\x80", u"a\xD83D", U"a\xDFFF", false},
        {"a\xF4\x90\x80\x80", u"a\xDFFF\xD800", U"a\xFFFFFFFF", false},
        {"a\xE6\xB5", u"a\xD800\xD800", U"a\xD800", false},
    };
    for (const auto& [u8, u16, u32, valid] : texts) {
        // Each form is reached from the two others, hence two results of each.
        std::string to8[2];
        std::u16string to16[2];
        std::u32string to32[2];
        EXPECT_EQ(IsValidUtf8(u8), valid);
        EXPECT_EQ(ConvU8ToU16(u8, to16[0]), valid);
        EXPECT_EQ(ConvU8ToU32(u8, to32[0]), valid);
        EXPECT_EQ(ConvU16ToU8(u16, to8[0]), valid);
        EXPECT_EQ(ConvU16ToU32(u16, to32[1]), valid);
        EXPECT_EQ(ConvU32ToU8(u32, to8[1]), valid);
        EXPECT_EQ(ConvU32ToU16(u32, to16[1]), valid);
        for (int i = 0; i < 2; ++i) {
            // A failed conversion still leaves the good beginning, here the "a".
            EXPECT_EQ(to8[i], valid ? u8 : "a");
            EXPECT_EQ(to16[i], valid ? u16 : u"a");
            EXPECT_EQ(to32[i], valid ? u32 : U"a");
        }
    }
}
