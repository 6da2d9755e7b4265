#pragma once

#include <array>
#include <cstdint>
#include <string>

// Writes a collage template of layers. The first row of their pictures is the lowest on the canvas.
class PIPFile {
public:
    using Color = std::array<uint8_t, 4>;

    PIPFile(int width, int height) { add(width, head_), add(height, head_); }

    // (x, y) -> colour. A slot is a layer of type 2; its box has the sides left, bottom, right and
    // top, from 0 to 1.
    template <class Pixel>
    PIPFile& layer(int type, std::array<float, 4> box, int width, int height, Pixel pixel) {
        ++count_;
        layers_.append(68, '\0');
        for (const int number : {width, height, 4, type}) add(number, layers_);
        add(box, layers_);
        add(width * height * 4, layers_);
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) add(Color(pixel(x, y)), layers_);
        }
        return *this;
    }
    std::string content() const {
        std::string all = head_;
        add(count_, all);
        return all + layers_;
    }

    // A grey frame with two square holes, the first at the lower left, the second at the upper
    // right. Each takes 3/8 of the sides and keeps 1/16 from the edges.
    static PIPFile twoHoles() {
        const auto hole = [](int start) {
            return [=](int x, int y) {
                const bool inside = x >= start && x < start + 24 && y >= start && y < start + 24;
                return inside ? Color{255, 255, 255, 255} : Color{0, 0, 0, 255};
            };
        };
        const auto box = [](float start) {
            return std::array{start / 64, start / 64, (start + 24) / 64, (start + 24) / 64};
        };
        return PIPFile(64, 64)
            .layer(1, {0, 0, 1, 1}, 64, 64,
                   [](int, int) {
                       return Color{90, 90, 90, 255};
                   })
            .layer(2, box(4), 64, 64, hole(4))
            .layer(2, box(36), 64, 64, hole(36));
    }

private:
    template <class Value>
    static void add(const Value& value, std::string& to) {
        to.append(reinterpret_cast<const char*>(&value), sizeof(value));
    }

    std::string head_, layers_;
    int32_t count_ = 0;
};
