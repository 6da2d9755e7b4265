/*
 * Stores timed triangle meshes in a binary file and finds them again by time. The reader's
 * constructor checks the file header and notes where each frame lies; getFrame picks a position,
 * loads those bytes and parses them. A malformed frame comes back as an empty Frame, never in
 * part. Parsed frames have points on a canvas from -1 to 1, y upwards, and indices for each mesh,
 * whichever form the file uses. The writer needs one writeHeader before its frames, because the
 * header decides whether indices are written.
 */
#include "kestrom/effects/FrameMesh.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <limits>
#include <mapbox/earcut.hpp>
#include <optional>
#include <span>

#include "kestrom/core/FFmpegUtils.h"

extern "C" {
#include <libavutil/intreadwrite.h>
}

// How the triangulation reads our points.
template <>
struct mapbox::util::nth<0, duzevuzuve::Pos2DVertex> {
    static double get(const duzevuzuve::Pos2DVertex& point) { return point.x; }
};
template <>
struct mapbox::util::nth<1, duzevuzuve::Pos2DVertex> {
    static double get(const duzevuzuve::Pos2DVertex& point) { return point.y; }
};

namespace mesh {
namespace {

constexpr uint32_t kMagic = MKTAG('o', 'm', 'e', 's');
// Sizes in bytes. A frame opens with four words: size, mark, time and mesh count. A mesh opens
// with three: hole, point count and index count.
constexpr uint32_t kFrameHeaderSize = 16;
constexpr int kRectSize = 16;
constexpr int kMeshHeaderSize = 12;
constexpr int kPointSize = 8;
constexpr int kIndexSize = 4;

// Without kHasIndices the reader triangulates each mesh itself; without kNormalised the points are
// pixels and the header must give a positive width and height.
enum FormatFlags { kHasIndices = 1, kNormalised = 2, kHasRects = 4 };

// The 32-bit words of a part of the file.
class WordReader {
public:
    WordReader(std::span<const uint8_t> data, bool littleEndian)
        : data_(data), littleEndian_(littleEndian) {}

    size_t left() const { return data_.size(); }
    uint32_t readWord() {
        // A tail shorter than a word stays unread, so left() remains above zero and parseFrame
        // refuses the frame.
        if (data_.size() < 4) return 0;
        const uint32_t word = littleEndian_ ? AV_RL32(data_.data()) : AV_RB32(data_.data());
        data_ = data_.subspan(4);
        return word;
    }
    float readFloat() { return std::bit_cast<float>(readWord()); }

private:
    std::span<const uint8_t> data_;
    const bool littleEndian_;
};

bool isFinite(const Rect& rect) {
    // One infinity or NaN among the sides makes the whole sum non-finite, so a single test covers
    // all four.
    return std::isfinite(rect.left + rect.right + rect.top + rect.bottom);
}

// Nothing for counts that the rest of the frame can't hold, and for values that no mesh can have.
std::optional<Mesh> readMesh(WordReader& words, const FileFormat& format) {
    if (words.left() < kMeshHeaderSize) return {};
    Mesh mesh{.hole = (words.readWord() & 1) != 0};
    // Counts are read as signed and widened to 64 bits, so that a huge one turns negative or fails
    // the size test instead of overflowing. For example, 4 points and 6 indices need 4 * 8 + 6 * 4
    // = 56 bytes. This must come before the loops, which trust the counts.
    const int64_t points = int32_t(words.readWord());
    const int64_t indices = int32_t(words.readWord());
    if (points <= 2 || indices < 0 || (indices > 0) != format.hasIndices || indices % 3 != 0 ||
        points * kPointSize + indices * kIndexSize > int64_t(words.left()))
        return {};

    for (int64_t i = 0; i < points; ++i) {
        const float x = words.readFloat(), y = words.readFloat();
        if (!std::isfinite(x) || !std::isfinite(y)) return {};
        mesh.points.push_back({x, y});
    }
    for (int64_t i = 0; i < indices; ++i) {
        const uint32_t index = words.readWord();
        // Keeps every triangle within the mesh's own points.
        if (index >= points) return {};
        mesh.indices.push_back(index);
    }
    return mesh;
}

// Around everything but the holes; turned inside out when there is nothing else.
Rect rectAround(const std::vector<Mesh>& meshes) {
    constexpr float kLargest = std::numeric_limits<float>::max();
    // Starts inside out so that the first point replaces all four sides. With holes alone it stays
    // that way, and parseFrame rejects it because left exceeds right.
    Rect rect{kLargest, -kLargest, kLargest, -kLargest};
    for (const Mesh& mesh : meshes) {
        if (mesh.hole) continue;
        for (const auto& [x, y] : mesh.points) {
            rect = {std::min(rect.left, x), std::max(rect.right, x), std::min(rect.top, y),
                    std::max(rect.bottom, y)};
        }
    }
    return rect;
}

// From pixels to a canvas from -1 to 1, y upwards.
float normaliseX(float x, const FileFormat& format) {
    return float(2.0 * x / format.width - 1);
}
// With a height of 200, y = 50 becomes 0.5: the top edge of the picture lands on 1 and the bottom
// edge on -1.
float normaliseY(float y, const FileFormat& format) {
    return float(1 - 2.0 * y / format.height);
}

void normalise(Frame& frame, const FileFormat& format) {
    for (Mesh& mesh : frame.meshes) {
        for (auto& [x, y] : mesh.points) {
            x = normaliseX(x, format);
            y = normaliseY(y, format);
        }
    }
    Rect& rect = frame.rect;
    rect = {normaliseX(rect.left, format), normaliseX(rect.right, format),
            normaliseY(rect.top, format), normaliseY(rect.bottom, format)};
}

std::optional<Frame> parseFrame(std::span<const uint8_t> data, const FileFormat& format) {
    WordReader words(data, format.littleEndian);
    words.readWord();  // the size
    Frame frame{.mark = words.readWord(), .time = int32_t(words.readWord())};
    const auto count = int32_t(words.readWord());
    if (count <= 0) return {};
    // Braces evaluate from left to right, which keeps the reads in file order: left, right, top,
    // bottom.
    if (format.hasRects)
        frame.rect = {words.readFloat(), words.readFloat(), words.readFloat(), words.readFloat()};
    // A count too large for the data ends at the first mesh that doesn't fit, so it needs no limit
    // of its own.
    for (int i = 0; i < count; ++i) {
        auto mesh = readMesh(words, format);
        if (!mesh) return {};
        frame.meshes.push_back(std::move(*mesh));
    }
    if (!format.hasRects) frame.rect = rectAround(frame.meshes);
    const Rect& read = frame.rect;
    // The bytes must be used up exactly. At this point top may not exceed bottom, also in a
    // normalised file; the order is turned round further down.
    if (words.left() > 0 || !isFinite(read) || read.left > read.right || read.top > read.bottom)
        return {};

    for (Mesh& mesh : frame.meshes) {
        // Each mesh is passed as a single ring. Holes are meshes of their own, not inner rings of
        // another one. Points that enclose no area can give no triangles, and then the whole frame
        // is dropped.
        if (!format.hasIndices) mesh.indices = mapbox::earcut<uint32_t>(std::array{mesh.points});
        if (mesh.indices.empty()) return {};
    }
    if (!format.normalised) normalise(frame, format);
    // Only the rectangle is cut to the canvas; points may lie outside it.
    for (float* side : {&frame.rect.left, &frame.rect.right, &frame.rect.top, &frame.rect.bottom}) {
        *side = std::clamp(*side, -1.0f, 1.0f);
    }
    // Pixels were already flipped by normalise, but a normalised file comes here with top below
    // bottom. Afterwards top is the larger in both cases.
    if (frame.rect.top < frame.rect.bottom) std::swap(frame.rect.top, frame.rect.bottom);
    return frame;
}

}  // namespace

// Maps -1 to 1 onto 0 to 1 with y still upwards: a left side of -0.5 becomes 0.25.
Rect Frame::getContainRectInGPUMode() const {
    return {(rect.left + 1) / 2, (rect.right + 1) / 2, (rect.top + 1) / 2, (rect.bottom + 1) / 2};
}

Rect Frame::getContainRectInScreenMode() const {
    const Rect area = getContainRectInGPUMode();
    // Turns y downwards, so a top side of 1 on the canvas becomes 0 here.
    return {area.left, area.right, 1 - area.top, 1 - area.bottom};
}

FrameMeshReader::FrameMeshReader(const std::string& path)
    : file_(make_shared_avio(path.c_str(), AVIO_FLAG_READ)) {
    av_log(nullptr, AV_LOG_INFO, "meshFile: %s\n", path.c_str());
    if (file_) parse();
}

void FrameMeshReader::parse() {
    AVIOContext* file = file_.get();
    // These two words are little-endian in every file; the byte after them sets the order for all
    // that follows.
    if (avio_rl32(file) != kMagic || avio_rl32(file) != 0) return;
    format_.littleEndian = avio_r8(file) != 0;
    avio_skip(file, 3);
    const auto readWord = [&] { return format_.littleEndian ? avio_rl32(file) : avio_rb32(file); };
    const uint32_t flags = readWord();
    format_.hasIndices = flags & kHasIndices;
    format_.normalised = flags & kNormalised;
    format_.hasRects = flags & kHasRects;
    format_.width = int32_t(readWord());
    format_.height = int32_t(readWord());
    if (!format_.normalised && (format_.width <= 0 || format_.height <= 0)) return;
    open_ = true;

    // Reads only the first three words of each frame and seeks past the rest. A later frame with
    // the same time replaces the earlier one.
    const int64_t end = avio_size(file);
    for (int64_t at = avio_tell(file); at + kFrameHeaderSize <= end;) {
        const uint32_t size = readWord();
        readWord();
        const auto time = int32_t(readWord());
        // A size below the header's would stop the walk from advancing properly, with 0 repeating
        // the same frame forever. A frame that runs past the end stops the search, while those
        // already found stay usable.
        if (size < kFrameHeaderSize || at + size > end) break;
        frames_[time] = {at, size};
        at += size;
        avio_seek(file, at, SEEK_SET);
    }
}

// Takes microseconds, while the frames are keyed in milliseconds. The latest frame at or before
// the time wins and lasts up to 124 ms: with frames at 0 and 40, 39 gives the first. Only before
// the first frame can the result lie ahead, by less than 30 ms: a first frame at 100 answers from
// 71 on.
Frame FrameMeshReader::getFrame(int64_t time) {
    constexpr int64_t kLongestAgo = 124;  // ms
    constexpr int64_t kShortestAhead = 30;
    if (frames_.empty()) return {};
    const int64_t t = time / 1000;
    auto found = frames_.upper_bound(t);
    if (found != frames_.begin()) --found;
    const int64_t ago = t - found->first;
    if (ago > kLongestAgo || ago <= -kShortestAhead) return {};
    return readFrame(found->second);
}

Frame FrameMeshReader::readFrame(const FramePosition& position) {
    std::vector<uint8_t> data(position.size);
    {
        // Seek and read share the file's one position, so they must not be split between threads.
        // Parsing works on a private copy and needs no lock.
        std::lock_guard lock(mutex_);
        if (avio_seek(file_.get(), position.offset, SEEK_SET) < 0 ||
            avio_read(file_.get(), data.data(), int(data.size())) != int(data.size()))
            return {};
    }
    return parseFrame(data, format_).value_or(Frame{});
}

FrameMeshWriter::FrameMeshWriter(const std::string& path)
    : file_(make_shared_avio(path.c_str(), AVIO_FLAG_WRITE)) {}

bool FrameMeshWriter::writeHeader(bool hasIndices, bool normalised, int width, int height) {
    AVIOContext* file = file_.get();
    if (!file) return false;
    hasIndices_ = hasIndices;
    avio_wl32(file, kMagic);
    avio_wl32(file, 0);
    // Stored low byte first, the 1 fills the byte that the reader tests, and the zeros after it
    // are the three bytes that it skips.
    avio_wl32(file, 1);  // little-endian
    avio_wl32(file, kHasRects | (hasIndices ? kHasIndices : 0) | (normalised ? kNormalised : 0));
    avio_wl32(file, uint32_t(width));
    avio_wl32(file, uint32_t(height));
    avio_flush(file);
    return file->error == 0;
}

bool FrameMeshWriter::writeFrame(const Frame& frame) {
    AVIOContext* file = file_.get();
    if (!file) return false;
    // Writes nothing, since the reader refuses a frame without meshes.
    if (frame.meshes.empty()) return file->error == 0;
    const auto writeFloat = [&](float value) { avio_wl32(file, std::bit_cast<uint32_t>(value)); };
    const auto indicesOf = [&](const Mesh& mesh) { return hasIndices_ ? mesh.indices.size() : 0; };

    // The size must match what follows to the byte, or the reader loses the next frame. One mesh
    // of 4 points and 6 indices takes 16 + 16 + 12 + 32 + 24 = 100 bytes.
    size_t size = kFrameHeaderSize + kRectSize;
    for (const Mesh& mesh : frame.meshes)
        size += kMeshHeaderSize + mesh.points.size() * kPointSize + indicesOf(mesh) * kIndexSize;
    avio_wl32(file, uint32_t(size));
    avio_wl32(file, frame.mark);
    avio_wl32(file, uint32_t(frame.time));
    avio_wl32(file, uint32_t(frame.meshes.size()));
    const Rect& rect = frame.rect;
    for (const float side : {rect.left, rect.right, rect.top, rect.bottom}) writeFloat(side);
    for (const Mesh& mesh : frame.meshes) {
        avio_wl32(file, mesh.hole);
        avio_wl32(file, uint32_t(mesh.points.size()));
        // Zero when the header announced no indices, even if the mesh has some. If it did announce
        // them, each mesh needs a positive multiple of three, or the reader drops the frame.
        avio_wl32(file, uint32_t(indicesOf(mesh)));
        for (const auto& [x, y] : mesh.points) {
            writeFloat(x);
            writeFloat(y);
        }
        for (size_t i = 0; i < indicesOf(mesh); ++i) avio_wl32(file, mesh.indices[i]);
    }
    avio_flush(file);
    return file->error == 0;
}

}  // namespace mesh
