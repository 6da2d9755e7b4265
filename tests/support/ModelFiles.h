#pragma once

#include <cstdint>
#include <cstring>
#include <fstream>
#include <opencv2/core.hpp>
#include <sstream>
#include <string>
#include <vector>

// A network written by hand: layer by layer into the two files that nn::Net reads.
//
//     ModelFiles files(false);
//     files.layer("Input x 0 1 in0").layer("Convolution c 1 1 in0 out0 0=1 1=1 6=3")
//         .tagged({0, 0, 1}).save("/tmp/net");  // net.param and net.bin
class ModelFiles {
public:
    // With `halves`, weights that carry a tag are stored with 16 bits.
    explicit ModelFiles(bool halves = false) : halves_(halves) {}

    ModelFiles& layer(const std::string& line) {
        lines_ << line << "\n";
        ++layers_;
        return *this;
    }

    ModelFiles& plain(const std::vector<float>& values) {
        append(values.data(), values.size() * sizeof(float));
        return *this;
    }

    ModelFiles& tagged(const std::vector<float>& values) {
        const uint32_t tag = halves_ ? 0x01306B47 : 0;
        append(&tag, sizeof tag);
        if (!halves_) return plain(values);
        cv::Mat halves;
        cv::Mat(values).convertTo(halves, CV_16F);
        append(halves.data, 2 * values.size());
        weights_.resize((weights_.size() + 3) / 4 * 4);
        return *this;
    }

    void save(const std::string& pathWithoutEnd) const {
        std::ofstream(pathWithoutEnd + ".param") << "7767517\n"
                                                 << layers_ << " " << layers_ << "\n"
                                                 << lines_.str();
        std::ofstream(pathWithoutEnd + ".bin", std::ios::binary)
            .write(weights_.data(), static_cast<std::streamsize>(weights_.size()));
    }

private:
    void append(const void* data, size_t bytes) {
        const auto* first = static_cast<const char*>(data);
        weights_.insert(weights_.end(), first, first + bytes);
    }

    bool halves_;
    int layers_ = 0;
    std::ostringstream lines_;
    std::vector<char> weights_;
};
