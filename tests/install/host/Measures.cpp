#include "Measures.h"

#include <gtest/gtest.h>

#include <complex>
#include <fstream>
#include <numbers>

#include "kestrom/fftools/FFmpegTool.h"

namespace {

using Texts = std::vector<std::string>;

template <class Value>
std::vector<Value> decode(const std::string& path, Texts options) {
    options.insert(options.begin(), {"-y", "-i", path});
    options.push_back("decoded.raw");
    EXPECT_EQ(ffmpeg(options), Texts());
    std::ifstream file("decoded.raw", std::ios::binary);
    std::vector<Value> values;
    for (Value value; file.read(reinterpret_cast<char*>(&value), sizeof value);)
        values.push_back(value);
    std::remove("decoded.raw");
    return values;
}

}  // namespace

Texts ffmpeg(Texts arguments) {
    arguments.insert(arguments.begin(), {"ffmpeg", "-nostats"});
    std::vector<char*> argv;
    for (std::string& argument : arguments) argv.push_back(argument.data());
    Texts errors;
    video_edit_callbacks callbacks{};
    callbacks.opaque = &errors;
    callbacks.event_cb = [](void* errors, AVDictionary* event) {
        static_cast<Texts*>(errors)->push_back(avdictionary_value(event, "error"));
    };
    video_edit_with_cb(int(argv.size()), argv.data(), &callbacks);
    return errors;
}

std::vector<float> audioOf(const std::string& path) {
    return decode<float>(
        path, {"-af", "pan=mono|c0=c0", "-ar", std::to_string(kSampleRate), "-f", "f32le"});
}

double tone(const std::vector<float>& audio, double second, double hertz) {
    constexpr int kLength = kSampleRate / 10;
    std::complex<double> sum;
    for (int i = 0; i < kLength; ++i)
        sum += std::polar(1.0, 2 * std::numbers::pi * hertz * i / kSampleRate) *
               double(audio.at(size_t(second * kSampleRate) + i));
    return 2 * std::abs(sum) / kLength;
}

std::vector<int> frameNumbersOf(const std::string& path) {
    constexpr int kBits = 10;  // a bar each, the lowest one first
    const auto bars = decode<uint8_t>(path, {"-vf", "scale=10:1:flags=area,format=gray", "-vsync",
                                             "passthrough", "-f", "rawvideo"});
    std::vector<int> numbers(bars.size() / kBits);
    for (size_t i = 0; i < bars.size(); ++i) numbers[i / kBits] |= (bars[i] > 128) << i % kBits;
    return numbers;
}
