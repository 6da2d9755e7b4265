/*
 * Turns an export into bytes that tests can compare. The ffmpeg tool decodes the file into raw
 * frames or samples, which are read whole into strings, and the other helpers look at pixels in
 * those strings. They count on frames of 160 x 90 with three bytes a pixel, so pixel (x, y) begins
 * at byte (y * 160 + x) * 3.
 */
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "tests/support/MadeMedia.h"

// The frames of an export at 160 x 90: red, green and blue in bytes.
inline std::vector<std::string> readFrames(const std::string& path) {
    const std::string raw = temporaryFile("frames.raw");
    // Neighbour scaling takes over single pixels without mixing them, so no new colours arise at
    // edges.
    const std::string command = tool("ffmpeg") + " -nostdin -v error -y -i '" + path +
                                "' -vf scale=160:90:flags=neighbor -pix_fmt rgb24 -f rawvideo '" +
                                raw + "'";
    EXPECT_EQ(std::system(command.c_str()), 0);
    std::ifstream file(raw, std::ios::binary);
    const std::string pixels(std::istreambuf_iterator<char>(file), {});
    std::vector<std::string> frames;
    constexpr size_t kSize = 160 * 90 * 3;
    // A frame is 43200 bytes; an incomplete one at the end is dropped.
    for (size_t at = 0; at + kSize <= pixels.size(); at += kSize)
        frames.push_back(pixels.substr(at, kSize));
    return frames;
}

// The halves in which two frames differ: "l ", "r ", "lr " or, where they are the same, "- ".
inline std::string changes(const std::string& one, const std::string& two) {
    int left = 0, right = 0;
    for (size_t i = 0; i < one.size(); ++i) {
        // The casts matter where char is signed: 0xF0 would count as -16 there. Index i / 3 % 160
        // is the column, so columns 0 to 79 are the left half.
        const bool differs = std::abs(uint8_t(one[i]) - uint8_t(two[i])) > 40;
        (i / 3 % 160 < 80 ? left : right) += differs;
    }
    constexpr int kNoise = 20;
    // A comparison used as a length gives one letter or none. Up to 20 differing bytes in a half
    // don't count as a change.
    const std::string places = std::string(left > kNoise, 'l') + std::string(right > kNoise, 'r');
    return (places.empty() ? "-" : places) + " ";
}

// The result is mono in 16-bit samples, so two bytes make one sample and 88200 make a second.
inline std::string readSound(const std::string& path) {
    const std::string raw = temporaryFile("sound.raw");
    const std::string command = tool("ffmpeg") + " -nostdin -v error -y -i '" + path +
                                "' -ac 1 -ar 44100 -f s16le '" + raw + "'";
    EXPECT_EQ(std::system(command.c_str()), 0);
    std::ifstream file(raw, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Black, red, green, yellow, blue, magenta, cyan or white.
inline char colorAt(const std::string& frame, int x, int y) {
    const auto* pixel = reinterpret_cast<const uint8_t*>(&frame[size_t(y * 160 + x) * 3]);
    // Red adds 1, green 2 and blue 4, so red with green gives 3, the 'y'.
    return "krgybmcw"[(pixel[0] > 127) + 2 * (pixel[1] > 127) + 4 * (pixel[2] > 127)];
}

// Of every fifth frame.
inline std::string colorsAt(const std::vector<std::string>& frames, int x, int y) {
    std::string colors;
    for (size_t i = 0; i < frames.size(); i += 5) colors += colorAt(frames[i], x, y);
    return colors;
}
