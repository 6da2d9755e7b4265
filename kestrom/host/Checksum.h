#pragma once

#include <cstddef>
#include <cstdint>

#include "kestrom/core/Export.h"
#include "kestrom/core/FFmpegObjects.h"

extern "C" {

KESTROM_API uint8_t crc_8(const void* data, size_t len);
KESTROM_API uint8_t update_crc_8(uint8_t crc, uint8_t byte);

KESTROM_API uint16_t crc_16(const void* data, size_t len);  // CRC-16/ARC
KESTROM_API uint16_t crc_modbus(const uint8_t* data, size_t len);
KESTROM_API uint16_t update_crc_16(uint16_t crc, uint8_t byte);

// Codes are short texts over an alphabet of the caller's, read as numbers. These append check
// digits (of 16 bits, or else 8), test them, and take them off again. What comes out is freed with
// avstring_delete(); it is null for codes of more than 16 characters and alphabets of fewer than
// two.
KESTROM_API int encoder_with_crc(const char* code, const char* alphabet, int use16Bits, char** out);
KESTROM_API int check_crc(const char* code, const char* alphabet, int use16Bits);
KESTROM_API int origincode(const char* code, const char* alphabet, int use16Bits, char** out);

KESTROM_API char* strrev(char* text);  // in place
}
