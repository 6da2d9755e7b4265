#pragma once

#include <cmath>
#include <memory>
#include <string>

#include "kestrom/core/FFmpeg.h"
#include "tests/support/MadeMedia.h"

// Films whose colour tells the second, from 0 to 7.
namespace thumbnail_films {

constexpr int kSeconds = 8;

// `arguments` say how they are encoded.
inline std::string make(const std::string& name, const std::string& arguments,
                        const std::string& size = "160x90") {
    return makeMedia(name, "-f lavfi -i \"color=s=" + size +
                               ":r=25:d=8,format=yuv420p,geq=lum=120:cb='44+24*floor(T)':"
                               "cr='212-24*floor(T)'\" " +
                               arguments);
}

// The second that a thumbnail's middle shows; -1 for none, and for any other picture.
inline int secondOf(const std::shared_ptr<AVFrame>& thumb) {
    if (!thumb || thumb->format != AV_PIX_FMT_YUV420P) return -1;
    const auto middle = [&](int plane) {
        return thumb->data[plane][thumb->height / 4 * thumb->linesize[plane] + thumb->width / 4];
    };
    const double blue = (middle(1) - 44) / 24.0, red = (212 - middle(2)) / 24.0;
    return std::abs(blue - red) < 0.5 ? int(std::lround(blue)) : -1;
}

}  // namespace thumbnail_films
