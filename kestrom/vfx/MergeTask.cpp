/*
 * Writes a scene file anew with the missing pixels put in. Pictures are collected by name and
 * places are listed by addData; merge then goes through the places in order, copying the source up
 * to each one and writing the picture there. The result grows in a part file, which takes the
 * place of the output only at the end.
 */
#include "kestrom/vfx/MergeTask.h"

#include <algorithm>
#include <fstream>
#include <iterator>

#include "kestrom/core/FFmpeg.h"
#include "platform/FileReplacement.h"

namespace Vlm {
namespace {

// False when the source ends before.
bool copy(std::istream& in, std::ostream& out, int64_t count) {
    std::vector<char> buffer(std::clamp<int64_t>(count, 0, 512 << 10));
    for (; count > 0 && in && out; count -= in.gcount()) {
        in.read(buffer.data(), std::min<int64_t>(count, buffer.size()));
        out.write(buffer.data(), in.gcount());
    }
    // A negative count skips the loop and fails as well. That is a block that begins before the
    // last one ended: offset 90 after an end of 100 gives -10.
    return count == 0;
}

// As a hole in the file, which takes no room on the disk: sizes come from outside.
void addZeros(std::ostream& out, int64_t count) {
    if (count <= 0) return;
    // Moving alone doesn't make a file longer, so the last byte is really written: 5 zeros are a
    // step of 4 and one byte.
    out.seekp(count - 1, std::ios::cur);
    out.put('\0');
}

}  // namespace

void MergeTask::addImage(const std::string& name, const platform::Image& image) {
    pictures_[name] = {image.width, image.height, image.rgba};
}

bool MergeTask::addPKMData(const std::string& name, const std::string& path) {
    constexpr int kHeaderSize = 16;
    std::ifstream file(path, std::ios::binary);
    // Seeking beyond the end can succeed, so peek finds out whether anything follows the header.
    if (!file.seekg(kHeaderSize) || file.peek() == EOF) return false;
    // Width and height stay 0, which tells pixelsOf to pass the bytes on as they are.
    pictures_[name] = {.bytes = {std::istreambuf_iterator<char>(file), {}}};
    return true;
}

void MergeTask::addData(std::string name, int64_t offset, int64_t size, int format) {
    blocks_.push_back({std::move(name), offset, size, format});
}

std::vector<uint8_t> MergeTask::pixelsOf(const Block& block) const {
    const auto it = pictures_.find(block.name);
    if (it == pictures_.end()) return {};
    const Picture& picture = it->second;
    if (picture.width == 0) return picture.bytes;
    // Nothing is answered for a format that plain pixels can't fill, and merge leaves zeros there.
    if (block.format != kRGB && block.format != kRGBA) return {};

    std::vector<uint8_t> pixels;  // the bottom row first
    for (int row = picture.height; row-- > 0;) {
        const uint8_t* pixel = &picture.bytes[size_t(row) * picture.width * 4];
        for (int i = 0; i < picture.width; ++i, pixel += 4) {
            // Without alpha a picture of 2 by 2 takes 12 bytes, with it 16.
            pixels.insert(pixels.end(), pixel, pixel + (block.format == kRGB ? 3 : 4));
        }
    }
    return pixels;
}

bool MergeTask::merge(const std::string& source, const std::string& output) const {
    if (blocks_.empty()) return false;
    std::ifstream in(source, std::ios::binary);
    if (!in) {
        av_log(nullptr, AV_LOG_ERROR, "%s can not open to read\n", source.c_str());
        return false;
    }
    platform::FileReplacement file(output);
    if (file.create() != 0) {
        av_log(nullptr, AV_LOG_ERROR, "%s can not open to write\n", output.c_str());
        return false;
    }
    std::ofstream out(file.partPath(), std::ios::binary);
    int64_t end = 0;
    for (const Block& block : blocks_) {
        // What lies between two blocks comes from the source. With blocks of 3 bytes at 6 and 5
        // bytes at 12, it copies 6 bytes, then 12 - 9 = 3.
        if (block.size < 0 || !copy(in, out, block.offset - end)) {
            av_log(nullptr, AV_LOG_ERROR, "%s has no place for %s\n", source.c_str(),
                   block.name.c_str());
            return false;
        }
        const std::vector<uint8_t> pixels = pixelsOf(block);
        // A picture that is too long is cut and a short one filled up with zeros, so that all that
        // follows keeps its offset.
        const int64_t count = std::min<int64_t>(pixels.size(), block.size);
        out.write(reinterpret_cast<const char*>(pixels.data()), count);
        addZeros(out, block.size - count);
        end = block.offset + block.size;
    }
    // Inserting an empty rest would set the fail bit of out and turn a good result into false.
    if (in.peek() != EOF) out << in.rdbuf();
    // Closing writes what is still buffered, so errors of that show in the check below.
    out.close();
    return out && file.finish() == 0;
}

}  // namespace Vlm
