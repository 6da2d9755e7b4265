#pragma once

#include <png.h>

#include <cstddef>
#include <cstdint>

namespace XvSkia {

// One run of libpng over a PNG that comes in pieces, into 8-bit RGBA.
class PngRun {
public:
    // Without pixels only the header can be read.
    explicit PngRun(uint8_t* pixels = nullptr, int stride = 0);
    ~PngRun();
    PngRun(const PngRun&) = delete;
    PngRun& operator=(const PngRun&) = delete;

    void ignoreChecksums();
    bool feed(const uint8_t* data, size_t size);  // false once anything is wrong
    bool hasAlpha() const;                        // after the header
    bool isComplete() const;                      // every row has arrived

private:
    void setUpTransforms();

    png_structp png_;
    png_infop info_;
    uint8_t* pixels_;
    int stride_;
};

}  // namespace XvSkia
