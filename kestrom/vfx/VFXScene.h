#pragma once

#include <fstream>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <variant>

#include "kestrom/vfx/VFXDataObjects.h"

namespace Vlm {

// The commands that draw one frame, back to back.
struct VFXFrame {
    std::vector<uint8_t> payload;

    VFXMemoryStream commands() const {
        VFXMemoryStream in(payload);
        in.read<float>();    // its time
        in.read<int32_t>();  // and number of commands: they go on to the end
        return in;
    }
};

// A scene file: what is drawn, and one list of commands a frame. Pixels are read when they are
// needed, everything else at once. A file that can't be read, or whose textures or canvases would
// take too much memory, is a scene without frames; an object that is damaged is missing.
//
// Any thread may use a scene: nothing in it changes.
class VFXScene {
public:
    explicit VFXScene(std::string path);

    const std::string& getPath() const { return path_; }
    // Since 1.3, canvases keep their content from frame to frame.
    bool keepsCanvases() const { return version_ >= std::pair<uint16_t, uint16_t>(1, 3); }

    // Whether any frame shows the picture that a host puts into that place.
    bool usesImageSlot(int slot) const { return imageSlots_.contains(slot); }

    float getDuration() const;  // seconds
    // At t microseconds; the first and the last frame go on for ever. Null without frames.
    const VFXFrame* getFrameByTime(int64_t t) const;

    // Null when the scene has no object of that kind under the id.
    template <class Data>
    std::shared_ptr<const Data> getObject(uint64_t id) const {
        const auto it = objects_.find(id);
        if (it == objects_.end()) return nullptr;
        const auto* object = std::get_if<std::shared_ptr<const Data>>(&it->second);
        return object ? *object : nullptr;
    }

    // As many bytes as the picture has; those that the file lacks are zero.
    std::vector<uint8_t> readPixels(const VFXTextureData& texture) const;

private:
    using Object =
        std::variant<std::shared_ptr<const VFXMesh>, std::shared_ptr<const VFXTextureData>,
                     std::shared_ptr<const VFXShaderData>, std::shared_ptr<const VFXAnimationClip>>;

    bool load();
    void loadObject(uint64_t id, uint64_t type, uint64_t position, uint64_t size);
    bool texturesFit() const;
    bool canvasesFit() const;
    template <class Data>
    void keep(uint64_t id, std::optional<Data> data);
    std::vector<uint8_t> readFile(uint64_t position, uint64_t size) const;

    const std::string path_;
    mutable std::mutex fileMutex_;
    mutable std::ifstream file_;
    uint64_t fileSize_ = 0;
    uint64_t loadedBytes_ = 0;

    std::pair<uint16_t, uint16_t> version_;
    double frameRate_ = 1;
    std::map<uint64_t, Object> objects_;
    std::vector<VFXFrame> frames_;
    std::set<int> imageSlots_;
};

}  // namespace Vlm
