#include "kestrom/templates/slots/Engine3Subtitle.h"

#include <algorithm>
#include <mutex>

#include "kestrom/graphics/CoordinateSpace.h"
#include "kestrom/text/TextAttributeConfiger.h"

namespace Engine3 {
namespace {

constexpr int kFirstText = 80000;  // the slot's number
using Text = TextPainterAttribute;

constexpr std::pair<const char*, void (*)(UserParam&, const PropValue&)> kTextProps[] = {
    {"fontsize",
     [](auto& param, auto& value) {
         const int size = int(std::clamp(value.getFloatValue(-1), 0.0, 1000.0));
         param.textSize = size ? std::optional(size) : std::nullopt;
     }},
    // Pixels, for letters of the 100 that captions usually have.
    {"kern",
     [](auto& param, auto& value) { param.charSpacing = float(value.getFloatValue(-1) / 100); }},
    {"bold", [](auto& param, auto& value) { param.bold = value.getIntValue(-1) == 1; }},
    {"italic", [](auto& param, auto& value) { param.lean = value.getIntValue(-1) == 1; }},
    {"align",
     [](auto& param, auto& value) {
         param.arrangement = int(std::clamp<int64_t>(value.getIntValue(-1), 1, 3));
     }},
    {"tcolor", [](auto& param, auto& value) { param.textColor = value.getVec4Value(-1); }},
    {"strokecolor", [](auto& param, auto& value) { param.outlineColor = value.getVec4Value(-1); }},
    {"strokewidth",
     [](auto& param, auto& value) {
         param.outlineWidth = int(std::clamp(value.getFloatValue(-1), 0.0, 1000.0));
     }},
    {"shadowraduis",
     [](auto& param, auto& value) { param.shadow.radius = float(value.getFloatValue(-1)); }},
    {"shadowcolor", [](auto& param, auto& value) { param.shadow.color = value.getVec4Value(-1); }},
    // 10 pixels, as far as shadows usually fall, are as far as they can here.
    {"shadowoffset",
     [](auto& param, auto& value) { param.shadow.offset = value.getVec2Value(-1) / 10; }},
};

constexpr std::pair<const char*, std::optional<std::string> UserParam::*> kTextStrProps[] = {
    {"text", &UserParam::text},
    {"fontname", &UserParam::fontName},
    {"fontpath", &UserParam::fontPath},
};

}  // namespace

Engine3Subtitle::Engine3Subtitle(std::weak_ptr<EffectHost> host)
    : VideoEngine3Sticker(std::move(host), "aeTextSticker") {
    TextAttributeConfiger::addSubtitleProp(desc);
    desc.addProp("framescale", 1.0, 0.01, 30.0);
    desc.addProp("frameaspect", 1.0, 0.01, 30.0);
}

void* Engine3Subtitle::QueryInterface(std::string_view id) {
    return id == "aeTextSticker" ? this : VideoEngine3Sticker::QueryInterface(id);
}

// Its frame is the template's canvas, and it plays once.
void Engine3Subtitle::onConfigSet(const TemplateFile& file) {
    VideoEngine3Sticker::onConfigSet(file);
    setIntVal("jsonplaymode", kPlayOnce);
    setFloatVal("jsonscale", 1);
    setFloatVal("frameaspect", file.frameAspect);
    setFloatVal("framescale", file.frameScale);
}

bool Engine3Subtitle::onCheckProp(const std::string& name, const PropValue& value) {
    const auto prop = std::ranges::find(kTextProps, name, [](auto& prop) { return prop.first; });
    if (prop == std::end(kTextProps)) return VideoEngine3Effect::onCheckProp(name, value);
    prop->second(textParams_[0], value);
    return true;
}

bool Engine3Subtitle::onCheckStrProp(const std::string& name, const PropStrValue& value) {
    const auto prop = std::ranges::find(kTextStrProps, name, [](auto& prop) { return prop.first; });
    if (prop == std::end(kTextStrProps)) return VideoEngine3Effect::onCheckStrProp(name, value);
    textParams_[0].*prop->second = value.getString(-1);
    return true;
}

void Engine3Subtitle::setGradientColor(bool stroke, const TextGradientColor& gradient) {
    std::unique_lock lock(mutex_);
    UserParam& param = textParams_[0];
    auto& shown = stroke ? param.outlineGradient : param.textGradient;
    shown.reset();
    if (gradient.isUsable()) shown = {gradient.colors.front(), gradient.colors.back()};
    setDirtyAttributeLocked(kAttrJsonProp, nullptr);
}

const Text* Engine3Subtitle::findTextLocked(int text) const {
    const auto found = file_.texts.find(int64_t(text) + kFirstText);
    return found != file_.texts.end() ? &found->second : nullptr;
}

int Engine3Subtitle::getDefaultConfigInt(int text, const std::string& key) const {
    constexpr std::pair<const char*, int (*)(const Text&)> kValues[] = {
        {"def_bold", [](const Text& text) { return int(text.bold); }},
        {"def_lean", [](const Text& text) { return int(text.italic); }},
        {"def_alignment", [](const Text& text) { return text.alignment; }},
        {"def_stroke_width", [](const Text& text) { return int(text.strokeWidth); }},
        {"def_textsize", [](const Text& text) { return int(text.fontSize); }},
        {"def_orientation", [](const Text& text) { return text.orientation; }},
    };
    std::shared_lock lock(mutex_);
    const auto value = std::ranges::find(kValues, key, [](auto& value) { return value.first; });
    const Text* found = findTextLocked(text);
    return found && value != std::end(kValues) ? value->second(*found) : -1;
}

Eigen::Vector4f Engine3Subtitle::getDefaultConfigVec4(int text, const std::string& key) const {
    std::shared_lock lock(mutex_);
    const Text* found = findTextLocked(text);
    if (found && key == "def_color") return found->textColor;
    if (found && key == "def_stroke_color") return found->strokeColor;
    return Eigen::Vector4f::Zero();
}

std::string Engine3Subtitle::getDefaultConfigString(int text, const std::string& key) const {
    std::shared_lock lock(mutex_);
    const Text* found = findTextLocked(text);
    if (found && key == "def_text") return found->text;
    if (found && key == "def_fontname") return found->fontName;
    return {};
}

int Engine3Subtitle::getSlotCount() const {
    std::shared_lock lock(mutex_);
    return int(file_.texts.size());
}

Eigen::Vector4f Engine3Subtitle::getSlotBounds(int text) const {
    std::shared_lock lock(mutex_);
    const Text* found = findTextLocked(text);
    return found ? found->frame : Eigen::Vector4f(0, 0, 0, 0);
}

std::array<Eigen::Vector2f, 4> Engine3Subtitle::mapInputFrameToScreen(
    int text, float degrees, float scale, const Eigen::Vector2f& position, bool inverse) const {
    Eigen::Vector4f frame;
    float aspect;
    {
        std::shared_lock lock(mutex_);
        aspect = file_.getAspect();
        const Text* found = findTextLocked(text);
        // What says nothing of its place stands in the middle.
        const float width = file_.frameScale / 2, height = file_.frameAspect * width * aspect;
        frame = found ? found->frame
                      : Eigen::Vector4f(0.5f - width, 0.5f - height, 0.5f + width, 0.5f + height);
    }
    VideoClipAffineTransformer transformer(false, false);
    transformer.setCanvasAspect(getTimelineVideoAspect());
    transformer.setVideoAspect(aspect);
    transformer.setScale({scale, scale});
    transformer.setRotate({degrees, 0, 0, -1}, false);
    transformer.setTranslate(SCSToNCS(Eigen::Vector3f(position.x(), position.y(), 0)));
    transformer.applyAffine();
    Eigen::Matrix4f matrix = transformer.getMatrix();
    if (inverse) matrix = matrix.inverse().eval();

    std::array<Eigen::Vector2f, 4> corners;
    for (int i = 0; i < 4; ++i) {
        const auto corner = SCSToNCS(Eigen::Vector3f(frame[i % 2 * 2], frame[i / 2 * 2 + 1], 0));
        corners[size_t(i)] = NCSToSCS(Eigen::Vector2f((matrix * corner.homogeneous()).head<2>()));
    }
    return corners;
}

}  // namespace Engine3
