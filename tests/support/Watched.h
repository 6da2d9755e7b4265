#pragma once

#include <cmath>
#include <memory>
#include <string>
#include <vector>

#include "kestrom/jobs/AVRawFrameReader.h"
#include "kestrom/media/decode/AudioSourceReader.h"
#include "tests/support/HeardSound.h"

// A file as its viewer sees and hears it.
namespace watched {

// Every picture, turned upright.
inline std::vector<std::shared_ptr<AVFrame>> pictures(const std::string& path) {
    duzevuzuve::JobInput input(path);
    input.checkInput();
    duzevuzuve::AVRawFrameReader reader(input, {AV_PIX_FMT_YUV420P, 0, 0, {0, 1}}, {},
                                        {.applyRotation = true, .useFilter = true});
    std::vector<std::shared_ptr<AVFrame>> frames;
    std::shared_ptr<AVFrame> frame;
    reader.prepareReader();
    while (reader.read(frame) && frame) frames.push_back(frame);
    return frames;
}

// How far the brightness of two pictures of one size is apart, from 0 to 255.
inline double difference(const AVFrame& a, const AVFrame& b) {
    if (a.width != b.width || a.height != b.height) return 255;
    double sum = 0;
    for (int y = 0; y < a.height; ++y)
        for (int x = 0; x < a.width; ++x) {
            const int d = a.data[0][y * a.linesize[0] + x] - b.data[0][y * b.linesize[0] + x];
            sum += d * d;
        }
    return std::sqrt(sum / a.width / a.height);
}

// All sound, as one channel at 44100 Hz.
inline std::vector<float> sound(const std::string& path) {
    duzevuzuve::Audio44100R1CLoader loader;
    loader.run(path);
    std::vector<float> samples(loader.getSize());
    loader.getData(samples.data(), int(samples.size()));
    return samples;
}

// The level of a tone in the tenth of a second from there on.
inline double tone(const std::vector<float>& sound, double second, double hertz) {
    const size_t from = size_t(second * 44100);
    return from + 4410 > sound.size() ? 0 : toneLevel(&sound[from], 4410, hertz, 44100);
}

}  // namespace watched
