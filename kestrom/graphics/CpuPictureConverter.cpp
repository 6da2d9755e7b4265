/*
 * Turns decoded 4:2:0 YUV pictures into RGBA on the CPU with libyuv and uploads them to a texture.
 * A picture is first turned upright, which also splits NV12 into three planes, then scaled to the
 * texture's size, then converted in bands of rows. The first two steps are skipped when there is
 * nothing for them to do. Each has a buffer of its own that is kept between calls, because scaling
 * reads the turned picture while it writes. The colour table chosen from coding and range also
 * decides whether a picture is accepted at all.
 */
#include "kestrom/graphics/CpuPictureConverter.h"

#include <libyuv.h>
#include <libyuv/row.h>

#include <algorithm>
#include <iterator>
#include <utility>

#include "kestrom/graphics/RowWidener.h"

namespace duzevuzuve {

namespace {

// Points into memory that others own; strides are in bytes. For NV12 only two entries are filled,
// the second with U and V interleaved.
struct Planes {
    int width, height;
    const uint8_t* data[3];
    int stride[3];
};

// Room for a planar picture in a vector that is kept from frame to frame.
Planes packedPlanes(std::vector<uint8_t>& memory, int width, int height) {
    // Chroma sides round up so that odd pictures keep their last column and row: 5 x 5 takes 25 +
    // 2 * 9 = 43 bytes.
    const int chromaWidth = (width + 1) / 2;
    const size_t luma = size_t(width) * height, chroma = size_t(chromaWidth) * ((height + 1) / 2);
    // This may move the memory, so planes laid out earlier in the same vector are no longer valid.
    memory.resize(luma + 2 * chroma);
    uint8_t* start = memory.data();
    return {width,
            height,
            {start, start + luma, start + luma + chroma},
            {width, chromaWidth, chromaWidth}};
}

// Only for planes from packedPlanes(); those of the decoded image must not be written to.
uint8_t* writable(const Planes& planes, int i) {
    return const_cast<uint8_t*>(planes.data[i]);
}

// libyuv gives blue no more than twice U, which is too little for some codings. blue: 64ths of U.
// Its tables differ by processor; where they have no such entry, they stay as they are.
template <class Constants>
Constants withBlue(Constants constants, uint8_t blue) {
    if constexpr (requires { constants.kUVToR; }) {
        // Only the odd entries hold this factor. 135 gives 135 / 64 = 2.11 times U, and 137 gives
        // 2.14.
        for (size_t i = 1; i < std::size(constants.kUVToR); i += 2) constants.kUVToR[i] = blue;
    }
    return constants;
}

// Null for codings that libyuv doesn't know. They give RGBA when U and V are swapped.
const libyuv::YuvConstants* constantsOf(int colorSpace, bool fullRange) {
    // Static because callers get pointers to these tables, and isBt601Video() compares addresses.
    static const libyuv::YuvConstants bt709 = withBlue(libyuv::kYvuH709Constants, 135);
    static const libyuv::YuvConstants bt2020 = withBlue(libyuv::kYvu2020Constants, 137);
    switch (colorSpace) {
        case AVCOL_SPC_BT709:
            return fullRange ? &libyuv::kYvuF709Constants : &bt709;
        case AVCOL_SPC_BT2020_NCL:
        case AVCOL_SPC_BT2020_CL:
            return fullRange ? &libyuv::kYvuV2020Constants : &bt2020;
        case AVCOL_SPC_FCC:
        case AVCOL_SPC_SMPTE240M:
        case AVCOL_SPC_YCGCO:
            return nullptr;
        // Unspecified codings end up here too.
        default:
            return fullRange ? &libyuv::kYvuJPEGConstants : &libyuv::kYvuI601Constants;
    }
}

// Rows of a plane that is enlarged, smoothly between the centres of its pixels.
void enlargeRows(const Planes& from, const Planes& to, const RowWidener& widener, int plane,
                 int firstRow, int endRow) {
    const auto sideOf = [plane](int side) { return plane ? (side + 1) / 2 : side; };
    const int width = sideOf(to.width), last = sideOf(from.height) - 1;
    const double step = double(sideOf(from.height)) / sideOf(to.height);
    // Maps the centre of a target row to a place among the source rows. From 4 rows to 8 the step
    // is 0.5: row 3 lies at 3.5 * 0.5 - 0.5 = 1.25, and row 0 at -0.25, which is clamped to 0.
    const auto rowIn = [&](int row) {
        return std::clamp((row + 0.5) * step - 0.5, 0., double(last));
    };

    // With fewer target rows than parts, some parts are empty; endRow - 1 would then lie before
    // firstRow.
    if (firstRow == endRow) return;
    // Only the source rows that this part needs, with one more below for blending unless the plane
    // ends there. In the example, target rows 2 and 3 lie at 0.75 and 1.25, so source rows 0 to 2
    // are widened.
    const int top = int(rowIn(firstRow)),
              rows = std::min(int(rowIn(endRow - 1)) + 1, last) - top + 1;
    std::vector<uint8_t> wide(size_t(width) * rows);
    const uint8_t* first = from.data[plane] + ptrdiff_t(from.stride[plane]) * top;
    if (widener.canWiden()) {
        for (int row = 0; row < rows; ++row) {
            widener.widen(first + ptrdiff_t(from.stride[plane]) * row,
                          wide.data() + size_t(width) * row);
        }
    } else {
        // As many rows come out as go in, so this too changes only the width.
        libyuv::ScalePlane(first, from.stride[plane], sideOf(from.width), rows, wide.data(), width,
                           width, rows, libyuv::kFilterLinear);
    }
    for (int row = firstRow; row < endRow; ++row) {
        const double place = rowIn(row) - top;
        const uint8_t* above = wide.data() + size_t(width) * int(place);
        // The last widened row has none below it and is blended with itself.
        const uint8_t* below = int(place) + 1 < rows ? above + width : above;
        // The fraction is in 256ths: place 1.25 gives 64, a quarter of the row below and three
        // quarters of the one above.
        libyuv::InterpolatePlane(above, width, below, width,
                                 writable(to, plane) + ptrdiff_t(to.stride[plane]) * row,
                                 to.stride[plane], width, 1, int((place - int(place)) * 256));
    }
}

void scale(const Planes& from, const Planes& to, SharedWork& threads) {
    // Shrinking in either direction needs the box filter, which averages all the source pixels
    // under a target pixel. What follows looks at two rows only and would skip some.
    if (to.width < from.width || to.height < from.height) {
        libyuv::I420Scale(from.data[0], from.stride[0], from.data[1], from.stride[1], from.data[2],
                          from.stride[2], from.width, from.height, writable(to, 0), to.stride[0],
                          writable(to, 1), to.stride[1], writable(to, 2), to.stride[2], to.width,
                          to.height, libyuv::kFilterBox);
        return;
    }
    constexpr int kParts = 16;
    const RowWidener luma(from.width, to.width), chroma((from.width + 1) / 2, (to.width + 1) / 2);
    threads.run(kParts, [&](int part) {
        for (int plane = 0; plane < 3; ++plane) {
            // The bounds of neighbouring parts meet exactly, so no two parts write the same row:
            // 1080 rows give 0 to 67, 67 to 135 and so on.
            const int rows = plane ? (to.height + 1) / 2 : to.height;
            enlargeRows(from, to, plane ? chroma : luma, plane, rows * part / kParts,
                        rows * (part + 1) / kParts);
        }
    });
}

bool isPlanar(int pixelFormat) {
    return pixelFormat == AV_PIX_FMT_YUV420P || pixelFormat == AV_PIX_FMT_YUVJ420P;
}

// YUVJ420P is laid out like YUV420P but implies full range, whatever colorRange says.
bool isFullRange(const Oriel::UxAVFrameImage& image) {
    return image.pixelFormat == AV_PIX_FMT_YUVJ420P || image.colorRange == AVCOL_RANGE_JPEG;
}

}  // namespace

bool CpuPictureConverter::canConvert(const Oriel::UxAVFrameImage& image) {
    return (isPlanar(image.pixelFormat) || image.pixelFormat == AV_PIX_FMT_NV12) &&
           constantsOf(image.colorSpace, isFullRange(image)) && !image.isHighDynamicRange();
}

bool CpuPictureConverter::isBt601Video(const Oriel::UxAVFrameImage& image) {
    // The table's address identifies coding and range together.
    return canConvert(image) &&
           constantsOf(image.colorSpace, isFullRange(image)) == &libyuv::kYvuI601Constants;
}

bool CpuPictureConverter::convert(const Oriel::UxAVFrameImage& image, VideoOrientation orientation,
                                  KGLTexture& texture) {
    if (!canConvert(image)) return false;
    const bool interleaved = !isPlanar(image.pixelFormat);
    Planes planes{image.width, image.height, {}, {}};
    for (int i = 0; i < (interleaved ? 2 : 3); ++i) {
        planes.data[i] = image.getPlaneData(i);
        planes.stride[i] = image.getPlaneStrideByte(i);
    }
    if (interleaved || orientation != kOrientation0) {
        int width = image.width, height = image.height;
        if (isQuarterTurned(orientation)) std::swap(width, height);
        // Lays out the new planes and keeps the old ones as the source. Only the new sides are
        // swapped; libyuv wants the source's sides as they were.
        const Planes from = std::exchange(planes, packedPlanes(turned_, width, height));
        // The orientation counts quarter turns, libyuv degrees. An upright NV12 picture gets 0 and
        // is merely split into planes.
        const auto turn = libyuv::RotationMode(90 * orientation);
        if (interleaved) {
            libyuv::NV12ToI420Rotate(from.data[0], from.stride[0], from.data[1], from.stride[1],
                                     writable(planes, 0), planes.stride[0], writable(planes, 1),
                                     planes.stride[1], writable(planes, 2), planes.stride[2],
                                     from.width, from.height, turn);
        } else {
            libyuv::I420Rotate(from.data[0], from.stride[0], from.data[1], from.stride[1],
                               from.data[2], from.stride[2], writable(planes, 0), planes.stride[0],
                               writable(planes, 1), planes.stride[1], writable(planes, 2),
                               planes.stride[2], from.width, from.height, turn);
        }
    }

    const int width = int(texture.size.width), height = int(texture.size.height);
    if (planes.width != width || planes.height != height) {
        const Planes from = std::exchange(planes, packedPlanes(scaled_, width, height));
        scale(from, planes, threads_);
    }

    // Part by part, so that what was converted is uploaded from the cache. Textures begin with the
    // bottom row: the negative height turns each part round. Neighbours share their colour as they
    // are stored, which the way back to YUV undoes exactly.
    const libyuv::YuvConstants* constants = constantsOf(image.colorSpace, isFullRange(image));
    rgba_.resize(size_t(width) * std::min(height, kRowsInCache) * 4);
    // Since kRowsInCache is even, each band starts on a chroma row of its own and y / 2 is exact.
    for (int y = 0; y < height; y += kRowsInCache) {
        const int rows = std::min(kRowsInCache, height - y);
        const uint8_t* luma = planes.data[0] + ptrdiff_t(planes.stride[0]) * y;
        const uint8_t* u = planes.data[1] + ptrdiff_t(planes.stride[1]) * (y / 2);
        const uint8_t* v = planes.data[2] + ptrdiff_t(planes.stride[2]) * (y / 2);
        libyuv::I420ToARGBMatrix(luma, planes.stride[0], v, planes.stride[2], u, planes.stride[1],
                                 rgba_.data(), width * 4, constants, width, -rows);
        // The bands go up the texture from its end: with 50 rows, the first 32 fill texture rows
        // 18 to 49 and the other 18 fill rows 0 to 17.
        texture.updateSubTexture(0, height - y - rows, width, rows, rgba_.data(), width * rows * 4);
    }
    return true;
}

}  // namespace duzevuzuve
