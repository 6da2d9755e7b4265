#pragma once

#include <string>
#include <vector>

// What a file holds, decoded by command lines inside the process.

constexpr int kSampleRate = 44100;

// The messages of the run's events: none when it went well.
std::vector<std::string> ffmpeg(std::vector<std::string> arguments);

// The first channel.
std::vector<float> audioOf(const std::string& path);
// The amplitude of a frequency in the tenth of a second from that time on.
double tone(const std::vector<float>& audio, double second, double hertz);

// The numbers that the frames of a video cut from bars.mp4 show.
std::vector<int> frameNumbersOf(const std::string& path);
