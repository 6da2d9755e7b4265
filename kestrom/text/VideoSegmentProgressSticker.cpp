/*
 * Draws a progress bar made of segments, with a label for each, into a horizontal band of the
 * frame. Edits go to segments_ under the lock and raise segmentsChanged_; doRender() copies them
 * to shown_, which layout and drawing then use without the lock. layout() turns shown_ into
 * parts_, with positions as fractions of the band and finished label textures, and runs only after
 * a change of segments, properties or frame size. The bars are drawn in each frame from its time,
 * and the labels after them.
 */
#include "kestrom/text/VideoSegmentProgressSticker.h"

#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/SizeUtils.h"
#include "kestrom/graphics/StandardPainter.h"

namespace duzevuzuve {
namespace {

using Appearance = ProgressBarAppearance;

// Ties a property name to a field of the appearance. Values are limited to 0 to max.
struct FloatProp {
    const char* name;
    float Appearance::*value;
    float max = 1;
};

// Read by the constructor, which declares the properties, and by onCheckProp(), which stores them,
// so a new entry here is enough for both.
const FloatProp kFloats[] = {
    {"effectHeight", &Appearance::effectHeight},
    {"effectPaddingY", &Appearance::effectPaddingY},
    {"segPaddingX", &Appearance::segPaddingX},
    {"segGap", &Appearance::segGap},
    {"barHeight", &Appearance::barHeight},
    {"barYOffset", &Appearance::barYOffset},
    {"barCornerRadius", &Appearance::barCornerRadius},
    {"textHeight", &Appearance::textHeight},
    {"textLineHeight", &Appearance::textLineHeight},
    {"textYOffset", &Appearance::textYOffset},
    {"shadowBlurRadius", &Appearance::shadowBlurRadius, 100},
};

const std::pair<const char*, Eigen::Vector4f Appearance::*> kColors[] = {
    {"barBgColor", &Appearance::barBgColor},   {"barFillColor", &Appearance::barFillColor},
    {"barGapColor", &Appearance::barGapColor}, {"textColor", &Appearance::textColor},
    {"shadowColor", &Appearance::shadowColor},
};

const std::pair<const char*, std::string Appearance::*> kStrings[] = {
    {"fontName", &Appearance::fontName},
    {"fontPath", &Appearance::fontPath},
};

// Of all segments together, how much lies before t.
float progressOf(const std::vector<SegmentInfo>& segments, int64_t t) {
    // Time between segments doesn't count: for 0 to 4 s and 6 to 10 s, 7 s gives 4 + 1 of 8, or
    // 0.625. Without any duration the result is 0 rather than a division by zero.
    double elapsed = 0, total = 0;
    for (const SegmentInfo& segment : segments) {
        const double start = segment.range.getStartUs(), end = segment.range.getEndUs();
        elapsed += std::clamp<double>(t, start, end) - start;
        total += segment.range.getDuration();
    }
    return total > 0 ? elapsed / total : 0;
}

}  // namespace

VideoSegmentProgressSticker::VideoSegmentProgressSticker(std::weak_ptr<EffectHost> host)
    : VideoEffect(std::move(host)) {
    desc.name = "segprogress";
    desc.addProp("style", appearance_.style, 0, 1);
    for (const auto& [name, value, max] : kFloats) desc.addProp(name, appearance_.*value, 0.f, max);
    for (const auto& [name, value] : kColors) desc.addProp(name, appearance_.*value);
    for (const auto& [name, value] : kStrings) desc.addProp(name, appearance_.*value);
    desc.addProp("shadowOffset", appearance_.shadowOffset);
}

// The way in for all edits. The flag is raised under the same lock as the change, even if an index
// didn't fit and nothing changed; that costs one more layout.
template <class Change>
void VideoSegmentProgressSticker::changeSegments(Change&& change) {
    std::unique_lock lock(mutex_);
    change(segments_);
    segmentsChanged_ = true;
}

void VideoSegmentProgressSticker::addSegment(const SegmentInfo& segment) {
    changeSegments([&](auto& segments) { segments.push_back(segment); });
}

void VideoSegmentProgressSticker::updateSegmentLabel(int index, const std::string& label) {
    changeSegments([&](auto& segments) {
        // A negative index becomes a huge size_t, so this one comparison turns it away as well.
        if (size_t(index) < segments.size()) segments[index].label = label;
    });
}

void VideoSegmentProgressSticker::updateSegmentTime(int index, const AVTimeRange& range) {
    changeSegments([&](auto& segments) {
        if (size_t(index) < segments.size()) segments[index].range = range;
    });
}

void VideoSegmentProgressSticker::removeSegment(int index) {
    changeSegments([&](auto& segments) {
        if (size_t(index) < segments.size()) segments.erase(segments.begin() + index);
    });
}

void VideoSegmentProgressSticker::clearSegments() {
    changeSegments([](auto& segments) { segments.clear(); });
}

int VideoSegmentProgressSticker::getSegmentCount() const {
    std::shared_lock lock(mutex_);
    return segments_.size();
}

std::optional<SegmentInfo> VideoSegmentProgressSticker::getSegment(int index) const {
    std::shared_lock lock(mutex_);
    if (size_t(index) >= segments_.size()) return std::nullopt;
    return segments_[index];
}

bool VideoSegmentProgressSticker::onCheckProp(const std::string& name, const PropValue& value) {
    // Set before the name is known, so properties of the base class lead to a new layout too.
    dirty_ = true;
    for (const auto& [prop, member, max] : kFloats) {
        if (name != prop) continue;
        // The order of arguments matters: std::max(0.f, x) gives 0 if x is not a number, so none
        // gets into the layout.
        appearance_.*member = std::min(std::max(0.f, float(value.getFloatValue(-1))), max);
        return true;
    }
    for (const auto& [prop, member] : kColors) {
        if (name == prop) return appearance_.*member = value.getVec4Value(-1), true;
    }
    if (name == "style") return appearance_.style = value.getIntValue(-1), true;
    if (name == "shadowOffset") return appearance_.shadowOffset = value.getVec2Value(-1), true;
    return VideoEffect::onCheckProp(name, value);
}

bool VideoSegmentProgressSticker::onCheckStrProp(const std::string& name,
                                                 const PropStrValue& value) {
    dirty_ = true;
    for (const auto& [prop, member] : kStrings) {
        if (name == prop) return appearance_.*member = value.getString(-1), true;
    }
    return false;
}

MediaRenderState VideoSegmentProgressSticker::doRender(VideoCommRenderEnv& env,
                                                       VideoCustomRenderInfo& info) {
    // The flag is cleared while the lock keeps edits out. One that comes later raises it again and
    // is picked up by the next frame.
    if (segmentsChanged_) {
        std::shared_lock lock(mutex_);
        segmentsChanged_ = false;
        shown_ = segments_;
        dirty_ = true;
    }
    const KGL::Extent2D frame = info.target->size;
    const KGL::Viewport band{0, std::floor(appearance_.effectPaddingY * frame.height),
                             float(frame.width),
                             std::floor(appearance_.effectHeight * frame.height)};
    // The exchange stands first so that the new size is stored even when dirty_ is set; otherwise
    // the next frame would lay everything out again.
    if (std::exchange(frameSize_, frame) != frame || dirty_) {
        dirty_ = false;
        layout(band, env.graphic);
    }
    if (!parts_.empty()) {
        drawBars(band, info.target, env.graphic, info.pts);
        drawLabels(band, info.target, env.graphic);
    }
    return {};
}

void VideoSegmentProgressSticker::layout(const KGL::Viewport& band, Graphic* graphic) {
    parts_.clear();
    double total = 0;
    for (const SegmentInfo& segment : shown_) total += segment.range.getDuration();
    // parts_ is already empty here, so doRender() draws nothing without any duration or in a band
    // of less than a pixel.
    if (total <= 0 || band.height < 1) return;

    using Attribute = TextPainterAttribute;
    labelPainter_.setAttribute(&Attribute::alignment, int(kAlignCenter));
    labelPainter_.setAttribute(&Attribute::textColor, appearance_.textColor);
    labelPainter_.setAttribute(&Attribute::fontName, appearance_.fontName);
    labelPainter_.setAttribute(&Attribute::fontPath, appearance_.fontPath);
    labelPainter_.setAttribute(&Attribute::shadowBlurRadius, appearance_.shadowBlurRadius);
    labelPainter_.setAttribute(&Attribute::shadowOffset, appearance_.shadowOffset);
    labelPainter_.setAttribute(&Attribute::shadowColor, appearance_.shadowColor);
    // The height of one line in pixels: a band of 100 with a textHeight of 0.4 and a
    // textLineHeight of 0.5 gives 20.
    labelPainter_.setRealFontSize(band.height * appearance_.textLineHeight *
                                  appearance_.textHeight);

    // There is at least one segment here, as the total is above 0, so the subtraction can't wrap
    // around. With three segments, a gap of 0.01 and a padding of 0.05, room is 0.88; durations of
    // 1, 1 and 2 get 0.22, 0.22 and 0.44.
    const float gaps = appearance_.segGap * (shown_.size() - 1);
    const float room = 1 - 2 * appearance_.segPaddingX - gaps;
    float left = appearance_.segPaddingX;
    for (const SegmentInfo& segment : shown_) {
        const float width = room * (segment.range.getDuration() / total);
        labelPainter_.setText(segment.label);
        const float aspect =
            width * band.width / std::max(appearance_.textHeight * band.height, 1.f);
        // A part is added even if its label is empty and the texture null, because drawBars()
        // relies on parts_[i] belonging to shown_[i].
        parts_.push_back(
            {left, width, labelPainter_.drawText(graphic, aspect, appearance_.textLineHeight)});
        left += width + appearance_.segGap;
    }
}

void VideoSegmentProgressSticker::drawBars(const KGL::Viewport& band, KGLRenderTarget* target,
                                           Graphic* graphic, int64_t t) {
    if (!barPainter_) barPainter_ = std::make_unique<SegmentProgressPainter>();
    SegmentProgressPainter& painter = *barPainter_;
    const float aspect = band.width / band.height;
    painter.aspect = aspect;
    painter.pixel = 2 / band.height;
    const auto draw = [&](float left, float width, float height, float progress) {
        // From fractions of the band to -1 to 1: a left of 0.05 and a width of 0.9 have their
        // centre at 0. An offset of 0 gives a y of 1.
        painter.center = Eigen::Vector2f(2 * left + width - 1, 1 - 2 * appearance_.barYOffset);
        painter.size = Eigen::Vector2f(width, height);
        painter.progress = progress;
        painter.draw({.vertexBuffer = graphic->getStandardVertexBuffer()}, target, &band, 0);
    };

    painter.fillColor = appearance_.barFillColor;
    painter.bgColor = appearance_.barBgColor;
    painter.cornerRadius = appearance_.barCornerRadius;
    // Style 1 is a single bar over the whole width, with the gaps painted onto it afterwards at
    // half its height. Other styles get one bar for each segment.
    if (appearance_.style == 1) {
        draw(appearance_.segPaddingX, 1 - 2 * appearance_.segPaddingX, appearance_.barHeight,
             progressOf(shown_, t));
        painter.fillColor = appearance_.barGapColor;
        painter.cornerRadius = 0.f;
        for (size_t i = 1; i < parts_.size(); ++i) {
            draw(parts_[i].left - appearance_.segGap, appearance_.segGap, appearance_.barHeight / 2,
                 1);
        }
        return;
    }
    // All corners are as round as the narrowest segment allows.
    float narrowest = 1;
    for (const Part& part : parts_) narrowest = std::min(narrowest, part.width);
    // Width by height of the narrowest bar in pixels: 0.02 of a band with an aspect of 20, at a
    // barHeight of 0.5, gives 0.8, and the radius shrinks by that. Bars at least as wide as they
    // are high keep the full radius.
    const float roundest = narrowest * aspect / std::max(appearance_.barHeight, 0.001f);
    painter.cornerRadius = appearance_.barCornerRadius * std::min(roundest, 1.f);
    for (size_t i = 0; i < parts_.size(); ++i) {
        // With a single segment in the list, the result is 0 before it starts and 1 once it has
        // ended.
        draw(parts_[i].left, parts_[i].width, appearance_.barHeight, progressOf({shown_[i]}, t));
    }
}

void VideoSegmentProgressSticker::drawLabels(const KGL::Viewport& band, KGLRenderTarget* target,
                                             Graphic* graphic) {
    StandardPainter* painter = graphic->getStandardPainter();
    // Clears what earlier users of this painter have set, so it has to come before the line below.
    painter->resetUniforms();
    painter->texPremultied = true;
    const float height = appearance_.textHeight * band.height;
    const float middle = band.y + (1 - appearance_.textYOffset) * band.height;
    for (const Part& part : parts_) {
        if (!part.label) continue;
        // The same width and height that layout() made the aspect from, so the letters aren't
        // stretched.
        const KGL::Viewport box{part.left * band.width, middle - height / 2,
                                part.width * band.width, height};
        painter->draw(graphic->getStandardVertexBuffer(), part.label.get(), target, &box,
                      painter->getGsoIndex(PipelineBlendState::over));
    }
}

void VideoSegmentProgressSticker::deleteGpuResource(Graphic* graphic) {
    // The label textures go with the parts. The raised flag makes the next doRender() lay them out
    // again, and drawBars() makes a new painter when it finds none.
    parts_.clear();
    barPainter_ = nullptr;
    dirty_ = true;
    VideoEffect::deleteGpuResource(graphic);
}

void* VideoSegmentProgressSticker::QueryInterface(std::string_view id) {
    // The pointer loses its type here, so callers must cast it back to exactly this class.
    return id == "segprogress" ? this : VideoEffect::QueryInterface(id);
}

}  // namespace duzevuzuve
