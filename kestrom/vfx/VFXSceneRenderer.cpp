/*
 * Carries out the commands of one frame and keeps by id the shaders, bitmaps and canvases they
 * use. renderWithTime() chooses the frame and hands each payload to the function that
 * findCommand() names, which gets this object to draw with. Shaders and bitmaps are made when
 * first asked for and then reused until clearCacheData().
 */
#include "kestrom/vfx/VFXSceneRenderer.h"

#include "kestrom/core/FFmpeg.h"
#include "kestrom/vfx/VFXCommands.h"

namespace Vlm {
namespace {

// A free canvas of another size is made new on the GPU, so a few are kept for each size.
constexpr size_t kPoolSize = 8;

template <class Key, class Value>
Value valueOrNull(const std::map<Key, Value>& map, Key key) {
    const auto it = map.find(key);
    return it != map.end() ? it->second : nullptr;
}

}  // namespace

bool VFXSceneRenderer::renderWithTime(int64_t t) {
    const VFXFrame* frame = scene_->getFrameByTime(t);
    if (!frame) return false;
    time_ = t;
    // Letting go of the canvases here is what makes them free again for findFreeCanvas().
    if (!scene_->keepsCanvases()) canvases_.clear();

    VFXMemoryStream in = frame->commands();
    while (!in.atEnd()) {
        const auto type = in.read<uint64_t>();
        const auto size = uint32_t(in.read<uint64_t>());
        VFXMemoryStream payload(in.readBytes(size));
        if (!in.ok()) break;
        if (const VFXCommand command = findCommand(type)) {
            command(*this, payload);
        } else {
            av_log(nullptr, AV_LOG_WARNING, "Is not support command type: %llu!\n",
                   (unsigned long long)type);
        }
        if (!payload.ok()) break;  // nobody knows what the rest of a damaged frame would draw
    }
    // Also reached when a damaged frame was broken off, which may have left canvases open.
    renderer_.finishFrame();
    return true;
}

void VFXSceneRenderer::clearCacheData() {
    shaders_.clear();
    bitmaps_.clear();
    canvases_.clear();
    canvasPool_.clear();
    imageSlots_.clear();
    textSlots_.clear();
}

// The lookup is skipped when the shader exists already. For an id the scene doesn't have, the
// entry stays null, and null is the answer.
std::shared_ptr<VFXShader> VFXSceneRenderer::getShader(uint64_t id) {
    std::shared_ptr<VFXShader>& shader = shaders_[id];
    const auto data = shader ? nullptr : scene_->getObject<VFXShaderData>(id);
    if (!data) return shader;
    shader = std::make_shared<VFXShader>(data->vertexText, data->fragmentText);
    // The third word says whether it blends; the next six, how.
    shader->renderStates[1] = data->stateWords[2] ? 15 : 0;
    // States 2 to 7 take words 3 to 8, counted from zero, and of each only the low eight bits.
    for (int i = 2; i <= 7; ++i) shader->renderStates[i] = uint8_t(data->stateWords[i + 1]);
    return shader;
}

std::shared_ptr<VFXBitmap> VFXSceneRenderer::getBitmap(uint64_t id) {
    std::shared_ptr<VFXBitmap>& bitmap = bitmaps_[id];
    const auto data = bitmap ? nullptr : scene_->getObject<VFXTextureData>(id);
    if (!data) return bitmap;
    bitmap = std::make_shared<VFXBitmap>();
    // The pixels are read from the file and loaded within the first frame that needs them, and not
    // kept here.
    renderer_.loadBitmap(*bitmap, *data, scene_->readPixels(*data));
    return bitmap;
}

std::shared_ptr<VFXBitmap> VFXSceneRenderer::getImageSlot(int slot) const {
    return valueOrNull(imageSlots_, slot);
}

const VlmSubtitle* VFXSceneRenderer::getTextSlot(int slot) const {
    return valueOrNull(textSlots_, slot);
}

std::shared_ptr<VFXCanvas> VFXSceneRenderer::getCanvas(uint64_t id) const {
    return valueOrNull(canvases_, id);
}

// A canvas that already has this id is returned whatever its size. The size only helps to choose
// from the pool, so the result may have another one.
std::shared_ptr<VFXCanvas> VFXSceneRenderer::createCanvasIfNeed(uint64_t id, KGL::Extent2D size) {
    std::shared_ptr<VFXCanvas>& canvas = canvases_[id];
    if (!canvas) {
        canvas = scene_->keepsCanvases() ? std::make_shared<VFXCanvas>() : findFreeCanvas(size);
    }
    return canvas;
}

// Prefers a free canvas of the same size, then a new one while the pool has fewer than kPoolSize,
// then the first free one of another size. When all are in use, the pool grows beyond that number.
std::shared_ptr<VFXCanvas> VFXSceneRenderer::findFreeCanvas(KGL::Extent2D size) {
    const std::shared_ptr<VFXCanvas>* free = nullptr;
    for (const auto& canvas : canvasPool_) {
        // A count of 1 means that only the pool holds it; one that is in canvases_ or still open
        // in the renderer has more.
        if (canvas.use_count() > 1) continue;
        if (canvas->size == size) return canvas;
        if (!free) free = &canvas;
    }
    if (free && canvasPool_.size() >= kPoolSize) return *free;
    return canvasPool_.emplace_back(std::make_shared<VFXCanvas>());
}

}  // namespace Vlm
