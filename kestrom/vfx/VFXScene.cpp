/*
 * Loads a scene file in the constructor: the header, then the directory, then the objects it
 * lists, which go through the reader of their type into objects_ or frames_. Limits on textures
 * and canvases are checked once all are there, and a scene beyond them is emptied. Afterwards only
 * readPixels() goes back to the file. It shares the stream with other threads, so readFile() seeks
 * and reads under a mutex.
 */
#include "kestrom/vfx/VFXScene.h"

#include <algorithm>
#include <utility>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/FrameTime.h"

namespace Vlm {
namespace {

constexpr uint64_t kHeaderSize = 1024;
constexpr uint64_t kEntrySize = 64;
constexpr uint64_t kMostBytes = 1 << 30;  // kept in memory of one file; what comes later is missing

// Scenes come from outside. One that would take more than this from the GPU is refused.
constexpr uint64_t kMostTexturePixels = 1 << 28;  // of all together: 1 GiB as RGBA
constexpr uint64_t kMostMissingBytes = 4 << 20;   // that they may have beyond the file's size
constexpr uint64_t kMostCanvasPixels = 1 << 27;   // of those that exist at the same time
// What one canvas counts as: none is made larger than the frame, and even a tiny one is a pass.
constexpr uint64_t kSmallestCanvas = 256 * 256, kLargestCanvas = 3840 * 2160;

enum CommandType : uint64_t { CommandTypeBeginCanvas = 3, CommandTypeImageSlot = 5 };

enum ObjectType : uint64_t {
    ObjectTypeTimeInformation = 1,
    ObjectTypeMesh = 2,
    ObjectTypeTexture = 3,
    ObjectTypeShader = 4,
    ObjectTypeFrame = 8,
    ObjectTypeAnimationClip = 10,
};

// Calls visit(payload) for each of the frame's commands of that type.
template <class Visit>
void forEachCommand(const VFXFrame& frame, CommandType wanted, Visit visit) {
    VFXMemoryStream in = frame.commands();
    while (!in.atEnd()) {
        const auto type = in.read<uint64_t>();
        // Only the low 32 bits of the size count, as in VFXSceneRenderer::renderWithTime(), so
        // both walk through the same commands.
        VFXMemoryStream payload(in.readBytes(uint32_t(in.read<uint64_t>())));
        if (!in.ok()) return;
        if (type == wanted) visit(payload);
    }
}

}  // namespace

VFXScene::VFXScene(std::string path) : path_(std::move(path)), file_(path_, std::ios::binary) {
    av_log(nullptr, AV_LOG_INFO, "load scene from file:%s\n", path_.c_str());
    if (!file_) {
        av_log(nullptr, AV_LOG_ERROR, "%s not exist\n", path_.c_str());
        return;
    }
    const bool loaded = load();
    av_log(nullptr, loaded ? AV_LOG_INFO : AV_LOG_ERROR, "load scene %s:%s\n",
           loaded ? "success" : "failed", path_.c_str());
}

bool VFXScene::load() {
    file_.seekg(0, std::ios::end);
    // tellg() gives -1 on failure. A size of 0 then makes readFile() return nothing, and the check
    // of the first four characters fails.
    fileSize_ = std::max<std::streamoff>(file_.tellg(), 0);

    const std::vector<uint8_t> header = readFile(0, kHeaderSize);
    VFXMemoryStream in(header);
    if (in.read<std::array<char, 4>>() != std::array{'K', 'z', 'F', 'X'}) {
        av_log(nullptr, AV_LOG_ERROR, "The type of file is not 'KzFX'\n");
        return false;
    }
    version_.first = in.read<uint16_t>();
    version_.second = in.read<uint16_t>();
    in.read<uint32_t>();
    const auto count = in.read<int32_t>();
    // A header that is cut off also gives a count of 0; ok() tells it from a file that really has
    // no objects.
    if (count <= 0) return in.ok();

    const std::vector<uint8_t> directory = readFile(kHeaderSize, count * kEntrySize);
    VFXMemoryStream entries(directory);
    while (!entries.atEnd()) {
        // If the directory ends within an entry, this one reads as zeros, whose type loadObject()
        // ignores, and the loop ends.
        VFXMemoryStream entry(entries.readBytes(kEntrySize));
        const auto id = entry.read<uint64_t>();
        const auto type = entry.read<uint64_t>();
        const auto position = entry.read<uint64_t>();
        // Positions count from the end of the directory: with 3 entries, position 100 is byte 1024
        // + 3 * 64 + 100 = 1316 of the file.
        loadObject(id, type, kHeaderSize + count * kEntrySize + position, entry.read<uint64_t>());
    }
    if (!texturesFit() || !canvasesFit()) {
        av_log(nullptr, AV_LOG_ERROR, "%s asks for too much memory\n", path_.c_str());
        objects_.clear();
        frames_.clear();
        return false;
    }
    // Comes after the limits, so that a refused scene names no image slots either.
    for (const VFXFrame& frame : frames_) {
        forEachCommand(frame, CommandTypeImageSlot,
                       [&](VFXMemoryStream& in) { imageSlots_.insert(in.read<int32_t>()); });
    }
    return true;
}

void VFXScene::loadObject(uint64_t id, uint64_t type, uint64_t position, uint64_t size) {
    // The streams that read() returns only look into this vector, so it has to outlive them, and a
    // second read() would pull the bytes from under the first.
    std::vector<uint8_t> payload;
    const auto read = [&](uint64_t bytes) {
        payload = readFile(position, bytes);
        loadedBytes_ += payload.size();
        return VFXMemoryStream(payload);
    };
    // Checked before reading: the object that crosses the limit is still kept, those after it are
    // not.
    if (loadedBytes_ > kMostBytes) return;
    switch (type) {
        case ObjectTypeTimeInformation: {
            VFXMemoryStream in = read(size);
            in.read<uint32_t>();
            const auto frameRate = in.read<float>();
            if (in.ok()) frameRate_ = frameRate;
            return;
        }
        case ObjectTypeMesh:
            return keep(id, readMesh(read(size)));
        case ObjectTypeTexture: {
            // Reads the header alone, so the pixels don't count towards loadedBytes_.
            auto texture = VFXTextureData::read(read(VFXTextureData::kHeaderSize));
            if (texture) texture->position = position + VFXTextureData::kHeaderSize;
            return keep(id, std::move(texture));
        }
        case ObjectTypeShader:
            return keep(id, VFXShaderData::read(read(size)));
        case ObjectTypeFrame:
            // Frames play in the order of the directory and have no id. One that is cut short is
            // kept too, as leaving it out would move all later frames forward in time.
            read(size);
            frames_.push_back({std::move(payload)});
            return;
        case ObjectTypeAnimationClip:
            return keep(id, VFXAnimationClip::read(read(size)));
    }
}

bool VFXScene::texturesFit() const {
    uint64_t pixels = 0, bytes = 0;
    for (const auto& [id, object] : objects_) {
        if (const auto texture = getObject<VFXTextureData>(id)) {
            pixels += uint64_t{texture->size.width} * texture->size.height;
            bytes += texture->fullSize();
        }
    }
    // readPixels() fills up what the file lacks with zeros, so a tiny file could otherwise claim
    // pictures of any size. Comparing with the size of the file prevents that.
    return pixels <= kMostTexturePixels && bytes <= fileSize_ + kMostMissingBytes;
}

bool VFXScene::canvasesFit() const {
    std::map<uint64_t, uint64_t> largest;  // pixels, by the canvas's id
    uint64_t pixels = 0;
    for (const VFXFrame& frame : frames_) {
        // Without kept canvases each frame starts from nothing, so the largest single frame
        // decides; with them, the canvases of all frames add up.
        if (!keepsCanvases()) {
            largest.clear();
            pixels = 0;
        }
        forEachCommand(frame, CommandTypeBeginCanvas, [&](VFXMemoryStream& in) {
            uint64_t& counted = largest[in.read<uint64_t>()];
            const auto [width, height] = in.read<std::array<uint32_t, 2>>();
            const uint64_t size =
                std::clamp(uint64_t{width} * height, kSmallestCanvas, kLargestCanvas);
            // Begun again in a larger size, a canvas adds only the difference: 400 x 300 and later
            // 500 x 400 count 120000 + 80000 pixels.
            if (size > counted) pixels += size - std::exchange(counted, size);
        });
        if (pixels > kMostCanvasPixels) return false;
    }
    return true;
}

template <class Data>
void VFXScene::keep(uint64_t id, std::optional<Data> data) {
    if (!data) {
        av_log(nullptr, AV_LOG_WARNING, "object %llu of %s is damaged\n", (unsigned long long)id,
               path_.c_str());
        return;
    }
    auto kept = std::make_shared<const Data>(std::move(*data));
    if constexpr (requires { kept->GetID(); }) kept->GetID();  // several threads ask for it later
    // Of several intact objects with the same id the last one stays; a damaged one doesn't replace
    // an earlier one.
    objects_[id] = std::move(kept);
}

float VFXScene::getDuration() const {
    // 90 frames at 30 per second last 3 seconds. A rate below 1 counts as 1, which also keeps a
    // zero from the file out of the division.
    return float(frames_.size() / std::max(1.0, frameRate_));
}

const VFXFrame* VFXScene::getFrameByTime(int64_t t) const {
    if (frames_.empty()) return nullptr;
    const double index = duzevuzuve::frameAt(t, frameRate_);
    // Times before the start, and an index that is NaN, lead to the first frame.
    return &frames_[index > 0 ? size_t(std::min(index, frames_.size() - 1.0)) : 0];
}

std::vector<uint8_t> VFXScene::readPixels(const VFXTextureData& texture) const {
    const size_t size = texture.fullSize();
    // Takes neither more than the picture needs nor more than the header says is there.
    std::vector<uint8_t> pixels = readFile(texture.position, std::min<size_t>(texture.bytes, size));
    pixels.resize(size);
    return pixels;
}

std::vector<uint8_t> VFXScene::readFile(uint64_t position, uint64_t size) const {
    // A position behind the end leaves 0 bytes instead of wrapping around. The size is cut to this
    // before the vector is made, so a false size in the file can't cause a huge allocation.
    const uint64_t there = fileSize_ - std::min(position, fileSize_);
    std::vector<uint8_t> bytes(std::min(size, there));
    std::lock_guard lock(fileMutex_);
    file_.clear();  // of an earlier read that failed
    file_.seekg(position);
    file_.read(reinterpret_cast<char*>(bytes.data()), bytes.size());
    // Fewer bytes may have come than were asked for; callers see that from the length.
    bytes.resize(file_.gcount());
    return bytes;
}

}  // namespace Vlm
