/*
 * Compares the CRC functions with known check values, then sends codes through encoding, checking
 * and decoding. Inputs that can't be encoded have to yield a null text.
 */
#include "kestrom/host/Checksum.h"

#include <gtest/gtest.h>

#include <string>

static std::string taken(char* text) {
    const std::string copy = text ? text : "(none)";
    // The library allocated the text, so it is freed here, after the copy. Null becomes "(none)",
    // which fails a comparison instead of crashing.
    avstring_delete(text);
    return copy;
}

TEST(Checksum, GivesTheKnownValues) {
    EXPECT_EQ(crc_8("123456789", 9), 0xA2);
    EXPECT_EQ(crc_16("123456789", 9), 0xBB3D);
    EXPECT_EQ(crc_modbus(reinterpret_cast<const uint8_t*>("123456789"), 9), 0x4B37);
    EXPECT_EQ(crc_modbus(nullptr, 9), 0xFFFF);
}

TEST(Checksum, CodesNoticeEveryWrongDigit) {
    const char* digits = "0123456789";
    for (const int use16Bits : {0, 1}) {
        char* out = nullptr;
        encoder_with_crc("123", digits, use16Bits, &out);
        std::string code = taken(out);
        EXPECT_TRUE(check_crc(code.c_str(), digits, use16Bits));
        origincode(code.c_str(), digits, use16Bits, &out);
        EXPECT_EQ(taken(out), "123");
        for (char& digit : code) {
            // One digit at a time moves to its successor, 9 to 0, and is put back below, so a code
            // never has two wrong digits.
            const char right = std::exchange(digit, digit == '9' ? '0' : char(digit + 1));
            EXPECT_FALSE(check_crc(code.c_str(), digits, use16Bits)) << code;
            digit = right;
        }
    }
}

TEST(Checksum, RefusesWhatItCantSpell) {
    char unset = 'x';
    for (const auto& [code, alphabet] :
         {std::pair("12345678901234567", "0123456789"), std::pair("1", "1"), std::pair("1", "")}) {
        // Starts out non-null, to show that a refusal writes null.
        char* out = &unset;
        encoder_with_crc(code, alphabet, 0, &out);
        EXPECT_EQ(out, nullptr);
        EXPECT_FALSE(check_crc(code, "", 0));
    }
}
