/*
 * Fills the numbered slots of a scene with the user's images, built-in films, solid colours and
 * texts, and has filter_ draw it. Setters on other threads keep their values under epaMutex_ or
 * post them as dirty attributes. onNtifyDirtyInfos() takes slots and colours over into slots_,
 * which belongs to the render thread, so drawScene() can go through them without the lock.
 * Textures for colours and texts are made when a slot is first seen and kept until they no longer
 * fit.
 */
#include "kestrom/templates/slots/Engine3Common.h"

#include <algorithm>
#include <mutex>

#include "kestrom/core/LanguageCode.h"
#include "kestrom/core/SaturatingCast.h"
#include "kestrom/graphics/SkiaOpenGLTexture.h"

namespace Engine3 {

void Engine3Common::setConfigPath(const std::string& path) {
    const auto file = TemplateFile::load(path);
    if (!file) return;
    {
        // The lock ends with this block because setSlotInfo() posts through setDirtyAttribute(),
        // not the variant for callers that already hold it.
        std::unique_lock lock(epaMutex_);
        file_ = *file;
        userParams_.clear();
    }
    speed_ = 1;
    setSlotInfo(file->slots);
    onConfigSet(*file);
}

void Engine3Common::setSlotInfo(EngineSlots slots) {
    // Worked out before the slots are moved away. showsFilm() thus answers for the new slots at
    // once, before the render thread has them.
    hasUserSlots_ =
        std::ranges::any_of(slots, [](auto& entry) { return entry.second.type == kSlotUser; });
    setDirtyAttribute(kAttrSlots,
                      std::make_shared<ParticularAttribute<EngineSlots>>(std::move(slots)));
}

void Engine3Common::setSolidSlotColor(int slot, const Eigen::Vector4f& color) {
    std::unique_lock lock(epaMutex_);
    // The attribute below carries no value and just wakes the render thread; the colour waits
    // here. Of several for one slot before the next frame, the last counts.
    newColors_[slot] = color;
    setDirtyAttributeLocked(kAttrSlotColor, nullptr);
}

int Engine3Common::getUserParamsCount() const {
    std::shared_lock lock(epaMutex_);
    return file_.paramsCount;
}

std::string Engine3Common::getParamsTitle(int index, const std::string& language) const {
    std::shared_lock lock(epaMutex_);
    const auto param = file_.paramTitles.find(index);
    if (index < 0 || param == file_.paramTitles.end()) return {};
    const auto& titles = param->second;
    const auto title = titles.find(getCountryCodeByLanguageCode(language));
    // The English title must exist, since at() throws without it.
    return title != titles.end() ? title->second : titles.at("nameEN");
}

void Engine3Common::setUserEffectAdjust(int index, float value) {
    std::unique_lock lock(epaMutex_);
    if (index == file_.speedParam) {
        // A value of -0.5 gives speed 1 and 0.5 gives speed 2. The speed acts on time in
        // getDesignTime() and isn't passed to the scene as a number.
        speed_ = value + 1.5f;
    } else {
        userParams_[index] = value;
    }
    setDirtyAttributeLocked(kAttrJsonProp, nullptr);
}

void Engine3Common::resetUserParams() {
    std::unique_lock lock(epaMutex_);
    // The entries stay with a value of 0, so that drawScene() still passes them on and the scene
    // gets the 0 in place of the former value.
    for (auto& [index, value] : userParams_) value = 0;
    speed_ = 1;
    setDirtyAttributeLocked(kAttrJsonProp, nullptr);
}

void Engine3Common::setTemplateTextParam(int text, const UserParam& param) {
    std::unique_lock lock(epaMutex_);
    textParams_[text] = param;
    setDirtyAttributeLocked(kAttrJsonProp, nullptr);
}

int64_t Engine3Common::getDesignTime(int64_t t, int64_t duration) const {
    // At speed 2, a t of 3,000,000 becomes 6,000,000, and in an effect of 4,000,000 it starts over
    // at 2,000,000. The cast saturates because a float beyond the range of int64_t has no defined
    // conversion.
    t = saturatedInt64(speed_ * float(t));
    return Engine23Common::getDesignTime(duration ? t % duration : t, duration);
}

void Engine3Common::onNtifyDirtyInfos(VideoCommRenderEnv& env, ParticularAttributes& attrs) {
    Engine23Common::onNtifyDirtyInfos(env, attrs);
    if (const auto posted = attrs.find(kAttrSlots); posted != attrs.end()) {
        // Must come before slots_ is cleared, as it goes through the old slots to let go of their
        // textures and text numbers.
        deleteEngGpuResource(env.graphic);
        slots_.clear();
        std::vector<Material> materials;
        for (auto& [number, slot] :
             static_cast<ParticularAttribute<EngineSlots>&>(*posted->second).value) {
            // A built-in slot is listed even if its file can't be played; drawScene() knows it by
            // the null material.
            ShownSlot& shown = slots_.emplace_back(ShownSlot{.slot = slot});
            if (slot.type != kSlotBuiltIn) continue;
            shown.material = createMaterialTexProvider(slot.material, kSourceNone, slot.config);
            if (!shown.material) continue;
            shown.material->setTimeRange(slot.range);
            materials.push_back(shown.material);
        }
        setMaterials(env.graphic, std::move(materials));
    }
    // Colours follow the slots, so one set together with a new template reaches the new slots in
    // the same frame.
    if (!attrs.contains(kAttrSlotColor)) return;
    std::map<int, Eigen::Vector4f> colors;
    {
        std::unique_lock lock(epaMutex_);
        // Swapping empties the list and keeps the lock short. Colours for numbers that no slot has
        // are dropped.
        colors.swap(newColors_);
    }
    for (ShownSlot& shown : slots_) {
        const auto color = colors.find(shown.slot.slotNum);
        if (color == colors.end()) continue;
        shown.slot.color = color->second;
        // getSlotTexture() makes the texture again in the new colour.
        shown.color = nullptr;
    }
}

bool Engine3Common::drawScene(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info,
                              int64_t designTime) {
    std::vector<Vlm::VlmSlotInfo> pictures;
    int images = 0;
    for (ShownSlot& shown : slots_) {
        const EngineSlot& slot = shown.slot;
        // The scene keeps its own picture in that place; with an empty slot it would draw nothing.
        if (slot.type == kSlotBuiltIn && !shown.material) continue;
        const bool seen = slot.range.isInRange(designTime);
        if (!seen) shown.color = nullptr;
        uint32_t picture = 0;
        if (slot.type == kSlotUser) {
            // Images are dealt out in slot order. In an effect an unseen slot uses none up: if
            // just the second of two user slots is seen, it gets image 0. In a transition it gets
            // image 1, so that each clip keeps its slot.
            if (seen || role_ == kEngineTransition) picture = info.getImageUUID(images++);
        } else if (seen) {
            picture = getSlotTexture(env.graphic, shown, designTime);
        }
        pictures.push_back({slot.slotNum, picture});
    }
    std::map<int, float> params;
    {
        std::shared_lock lock(epaMutex_);
        // A copy, so that setters on other threads needn't wait while the scene is drawn.
        params = userParams_;
    }
    filter_->setUserParams(params);
    return filter_->drawEEEngine(designTime, pictures, info.target->getUniqueID());
}

uint32_t Engine3Common::getSlotTexture(Graphic* graphic, ShownSlot& shown, int64_t designTime) {
    KGLTexture* texture = nullptr;
    if (shown.slot.type == kSlotSolid) {
        if (!shown.color)
            shown.color = graphic->getKGLGraphic()->createSolidColorTexture(shown.slot.color);
        texture = shown.color.get();
    } else if (shown.slot.type == kSlotText) {
        updateText(graphic, shown, designTime);
        texture = shown.textPicture ? shown.textPicture->colorTexture.get() : nullptr;
    } else if (shown.material) {
        texture = shown.material->getTexture();
    }
    return texture ? texture->getUniqueID() : 0;
}

// A text that can't be drawn keeps its number, and the picture that it had.
void Engine3Common::updateText(Graphic* graphic, ShownSlot& shown, int64_t designTime) {
    if (!texts_) texts_ = SkiaTextApi::createText();
    {
        std::shared_lock lock(epaMutex_);
        for (const auto& [text, param] : textParams_) texts_->setUserParam(text, param);
    }
    // The number is negative until the text is created, and again after deleteEngGpuResource().
    if (shown.text < 0)
        shown.text = texts_->createTextByConfig(shown.slot.material, shown.slot.slotNum);
    const auto drawn = texts_->DrawText(graphic, shown.text, designTime / 1000);
    const TextureLayout layout = getTextLayout();
    // The picture is rendered again when the text's version or the layout has changed; otherwise
    // the last one serves.
    if (!drawn || (drawn->version == shown.textVersion && shown.textLayout == layout)) return;
    SkiaOpenGLTexture texture(drawn->textureId, layout.mirror, !layout.flip);
    shown.textPicture =
        texture.renderToKGL(graphic, shown.textPicture, drawn->width, drawn->height);
    shown.textVersion = drawn->version;
    shown.textLayout = layout;
}

void Engine3Common::deleteEngGpuResource(Graphic* graphic) {
    Engine23Common::deleteEngGpuResource(graphic);
    // Clearing texts_ voids the numbers that the slots hold, so each goes back to -1 below and
    // updateText() creates its text anew.
    if (texts_) texts_->clear();
    for (ShownSlot& shown : slots_) {
        shown.color = nullptr;
        shown.text = -1;
        shown.textPicture = nullptr;
        shown.textVersion = 0;
    }
}

}  // namespace Engine3
