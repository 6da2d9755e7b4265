/*
 * Passes the settings of stickers, captions and the segment bar to the engine objects behind their
 * handles. What the generic setters in the header can't carry, such as lists, ranges and whole
 * animations, goes through onInterface() with the name of the engine's interface. Changes use
 * tell(), queries use ask(). The one object kept on this side is a caption's text configer.
 */
#include "kestrom/app/UxStickers.h"

#include <algorithm>

#include "kestrom/app/EffectInterface.h"
#include "kestrom/app/Numbers.h"
#include "kestrom/effects/VideoSticker.h"
#include "kestrom/templates/slots/Engine3Subtitle.h"
#include "kestrom/text/SkTextFontManager.h"
#include "kestrom/text/VideoSegmentProgressSticker.h"
#include "kestrom/text/VideoSubtitleSticker.h"

using duzevuzuve::TextAttributeConfiger;
using duzevuzuve::VideoSegmentProgressSticker;
using duzevuzuve::VideoSticker;
using duzevuzuve::VideoSubtitleSticker;
using Engine3::Engine3Subtitle;

void UxVideoSticker::setAnimateInfo(int slot, int id, int64_t duration, float loop) {
    // A loop count that isn't a number leaves the whole animation as it was.
    if (!areNumbers(loop)) return;
    tell(onInterface<VideoSticker>("vsticker", [=](auto& sticker) {
        // The engine takes all three slots at once, so the present ones are read first and the
        // other two survive the change.
        auto animation = sticker.getAnimation();
        // A slot out of range goes to the nearest one: -1 sets entering, 5 sets leaving. The id
        // has to fit into eight bits.
        animation.slots[std::clamp(slot, 0, 2)] = {uint8_t(id), usableTime(duration), loop};
        sticker.setAnimation(animation);
    }));
}

void OrielTextAttributeConfiger::setLangCode(const std::string& code) {
    setFallbackLangCode(code);
}

void OrielTextAttributeConfiger::setTextGradientColor(bool stroke,
                                                      const std::vector<UxVec4>& colors,
                                                      const std::vector<float>& locations) {
    // Places are passed on as they come, and an empty list stays empty. Each colour's x, y, z and
    // w become its four components in that order.
    duzevuzuve::TextGradientColor gradient{{}, locations};
    for (const UxVec4& v : colors) gradient.colors.emplace_back(v.x, v.y, v.z, v.w);
    const auto set = [&](auto& text) { text.setGradientColor(stroke, gradient); };
    // The handle may belong to either kind of text, so the same change is offered under both
    // interface names.
    tell(onInterface<TextAttributeConfiger>("textconfiger", set));
    tell(onInterface<Engine3Subtitle>("aeTextSticker", set));
}

std::shared_ptr<OrielTextAttributeConfiger> UxSubtitleSticker::getTextAttributeConfiger() {
    // Made at the first request and then kept, so all callers share one. It works on the caption's
    // own handle, which is why its changes reach this caption.
    if (!configer_) configer_ = std::make_shared<OrielTextAttributeConfiger>(getNdk());
    return configer_;
}

UxVec2 UxSubtitleSticker::getTextNormSize() const {
    return ask(onInterface<VideoSubtitleSticker>("subtitle", [](auto& sticker) {
        const Eigen::Vector2f size = sticker.getTextNormSize();
        return UxVec2{size.x(), size.y()};
    }));
}

UxVec2 UxSubtitleSticker::getTextCurrentCacheNormSize() const {
    return ask(onInterface<VideoSubtitleSticker>("subtitle", [](auto& sticker) {
        const Eigen::Vector2f size = sticker.getCurrCacheNormSize();
        return UxVec2{size.x(), size.y()};
    }));
}

void UxVideoSegProgSticker::addSegment(const std::string& label, int64_t start, int64_t end) {
    tell(onInterface<VideoSegmentProgressSticker>("segprogress", [&](auto& sticker) {
        // Start and end are converted separately, as an end has its own rule in usableEnd().
        sticker.addSegment({label, {usableTime(start), usableEnd(end)}});
    }));
}

void UxVideoSegProgSticker::updateSegmentLabel(int index, const std::string& label) {
    tell(onInterface<VideoSegmentProgressSticker>(
        "segprogress", [&](auto& sticker) { sticker.updateSegmentLabel(index, label); }));
}

void UxVideoSegProgSticker::updateSegmentTime(int index, int64_t start, int64_t end) {
    tell(onInterface<VideoSegmentProgressSticker>("segprogress", [=](auto& sticker) {
        // Replaces both ends of the range together; to move just one, pass the other as
        // getSegmentTime() gives it.
        sticker.updateSegmentTime(index, {usableTime(start), usableEnd(end)});
    }));
}

void UxVideoSegProgSticker::removeSegment(int index) {
    tell(onInterface<VideoSegmentProgressSticker>(
        "segprogress", [=](auto& sticker) { sticker.removeSegment(index); }));
}

void UxVideoSegProgSticker::clearSegments() {
    tell(onInterface<VideoSegmentProgressSticker>("segprogress",
                                                  [](auto& sticker) { sticker.clearSegments(); }));
}

int UxVideoSegProgSticker::getSegmentCount() const {
    return ask(onInterface<VideoSegmentProgressSticker>(
        "segprogress", [](auto& sticker) { return sticker.getSegmentCount(); }));
}

std::string UxVideoSegProgSticker::getSegmentLabel(int index) const {
    return ask(onInterface<VideoSegmentProgressSticker>("segprogress", [=](auto& sticker) {
        const auto segment = sticker.getSegment(index);
        // Without a segment the answer is an empty string, the same as for a segment whose label
        // is empty.
        return segment ? segment->label : std::string();
    }));
}

int64_t UxVideoSegProgSticker::getSegmentTime(int index, bool start) const {
    return ask(onInterface<VideoSegmentProgressSticker>("segprogress", [=](auto& sticker) {
        const auto segment = sticker.getSegment(index);
        // Typed as int64_t because all returns of a lambda must agree. A segment may also start at
        // 0, so this answer alone doesn't show that the index has none.
        if (!segment) return int64_t(0);
        return start ? segment->range.getStartUs() : segment->range.getEndUs();
    }));
}
