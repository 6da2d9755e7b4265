/*
 * Carries the settings of template effects, transitions, filters and texts to the engine. Plain
 * values are set under a key, such as "jsondur"; other settings and queries go to an interface of
 * the engine's effect, found by its name and called in a lambda through tell() or ask(). On the
 * way, start times pass through usableTime(), ends and durations through usableEnd(). The filter
 * cache stands apart, since it belongs to no single effect.
 */
#include "kestrom/app/UxEngineEffects.h"

#include "kestrom/app/EffectInterface.h"
#include "kestrom/app/Numbers.h"
#include "kestrom/templates/Engine1Common.h"
#include "kestrom/templates/ImageFilterDataCache.h"
#include "kestrom/templates/VideoEngine1ImageFilterEffect.h"
#include "kestrom/templates/scenes/Engine2Common.h"
#include "kestrom/templates/slots/Engine3Subtitle.h"
#include "platform/MainQueue.h"

using duzevuzuve::Effect;
using duzevuzuve::Engine23Common;
using Engine1::Engine1Common;
using Engine2::Engine2Common;
using Engine3::Engine3Common;
using Engine3::Engine3Subtitle;
using Engine3::EngineSlot;
using VAV::ImageFilterDataCache;
using VAV::VideoEngine1ImageFilterEffect;

namespace {

template <class F>
auto onEngine3(F f) {
    // Keeps the interface's name and class together in one place, so that the many callers below
    // can't pair them wrongly.
    return onInterface<Engine3Common>("engine3common", f);
}

template <class F>
auto onTexts(F f) {
    return onInterface<Engine3Subtitle>("aeTextSticker", f);
}

// A number that stands twice is one slot, as the later entry says.
Engine3::EngineSlots getSlots(const std::vector<EESlotSetting>& settings) {
    Engine3::EngineSlots slots;
    for (const EESlotSetting& setting : settings) {
        // For a number seen before, this is the slot that the earlier entry filled. Every field is
        // therefore written again, defaults included; skipping one that has its default would let
        // the earlier entry's value show through. Two entries numbered 4 leave one slot 4.
        EngineSlot& slot = slots[setting.num];
        slot.slotNum = setting.num;
        slot.setType(setting.type);
        slot.setMaterial(setting.material);
        slot.setMaterialLayoutMode(setting.layoutmode);
        slot.config.premultiplied = setting.premultied;
        slot.config.keepResolution = setting.keepsize;
        slot.config.softDecode = setting.swdec;
        slot.config.decoderThreads = setting.swdecthreads;
        slot.config.loop = setting.loop;
        slot.color = {setting.color.x, setting.color.y, setting.color.z, setting.color.w};
        // An end may be INT64_MAX, the default for "no end", so it takes usableEnd() and not the
        // function for start times.
        slot.setRange(usableTime(setting.startTime), usableEnd(setting.endTime));
        slot.setLayerIn(usableTime(setting.layerIn));
    }
    return slots;
}

}  // namespace

template <class Base>
void UxTemplate<Base>::setJsonDuration(int64_t duration) {
    // The base is a template parameter, so its members are found only through "this->"; without it
    // the call wouldn't compile. UxEngineEffect and the classes after it have a concrete base and
    // don't need it.
    this->setIntVal("jsondur", usableEnd(duration));
}

template <class Base>
void UxTemplate<Base>::setEng1EffectDir(const std::string& folder) {
    this->tell(onInterface<Engine1Common>("eng1common",
                                          [&](auto& engine) { engine.setEffectDir(folder); }));
}

template <class Base>
void UxTemplate<Base>::setEng23VideoFxFile(const std::string& path) {
    this->tell(onInterface<Engine23Common>("eng23common", [&](auto& engine) {
        // True off the main thread, which has the scene read at once. The test is inside the
        // lambda, so what counts is the thread that runs the lambda.
        engine.setVideoFxFile(path, !platform::MainQueue::isMainThread());
    }));
}

template <class Base>
void UxTemplate<Base>::setEng2Webp(const std::string& path, bool loop) {
    this->tell(onInterface<Engine2Common>("eng2common",
                                          [&](auto& engine) { engine.setWebpFile(path, loop); }));
}

template <class Base>
void UxTemplate<Base>::setEng2JsonCharDuration(int64_t duration) {
    this->setIntVal("jsonchardur", usableEnd(duration));
}

template <class Base>
void UxTemplate<Base>::setEng2JsonSceneDuration(int64_t duration) {
    this->setIntVal("jsonscndur", usableEnd(duration));
}

template <class Base>
void UxTemplate<Base>::setEng2JsonEffectRange(int64_t start, int64_t end) {
    this->setIntVal("jsonstime", usableTime(start));
    this->setIntVal("jsonetime", usableEnd(end));
}

template <class Base>
void UxTemplate<Base>::setEng3Slots(const std::vector<EESlotSetting>& slots) {
    // The list is converted inside the lambda, so this work is done only if the lambda is run.
    this->tell(onEngine3([&](auto& engine) { engine.setSlotInfo(getSlots(slots)); }));
}

template <class Base>
void UxTemplate<Base>::setEng3SolidSlotColor(int slot, const UxVec4& color) {
    // A colour with even one part that isn't a number is dropped whole, and the slot keeps the
    // colour it had.
    if (!areNumbers(color.x, color.y, color.z, color.w)) return;
    this->tell(onEngine3([&](auto& engine) {
        engine.setSolidSlotColor(slot, {color.x, color.y, color.z, color.w});
    }));
}

// The bodies above are visible only in this file, so other files link against these two
// instantiations. They must come after the bodies, and a template over another base needs its own
// line here.
template class UxTemplate<UxVideoTransformEffect>;
template class UxTemplate<UxVideoTransition>;

void UxEngineEffect::setJsonEditorTime(int64_t time) {
    setIntVal("jsonettime", usableTime(time));
}

void UxEngineEffect::setEng3ConfigPath(const std::string& path) {
    // The parameters that the methods below count, name and change are those of this file, so set
    // it before using them.
    tell(onEngine3([&](auto& engine) { engine.setConfigPath(path); }));
}

bool UxEngineEffect::isEng3HasUserSlots() const {
    return ask(onEngine3([](auto& engine) { return engine.hasUserSlots(); }));
}

int UxEngineEffect::getParamsCount() const {
    return ask(onEngine3([](auto& engine) { return engine.getUserParamsCount(); }));
}

std::string UxEngineEffect::getParamsName(const std::string& language, int index) const {
    // The engine takes the index first and the language second, the reverse of this method.
    return ask(onEngine3([&](auto& engine) { return engine.getParamsTitle(index, language); }));
}

void UxEngineEffect::setUserParams(int index, float value) {
    if (areNumbers(value))
        tell(onEngine3([=](auto& engine) { engine.setUserEffectAdjust(index, value); }));
}

void UxEngineEffect::resetParams() {
    tell(onEngine3([](auto& engine) { engine.resetUserParams(); }));
}

void UxEngineFilter::setEng1KzFilter(const std::string& path) {
    tell(onInterface<VideoEngine1ImageFilterEffect>(
        "eng1imgfilter", [&](auto& filter) { filter.setKzFilterName(path); }));
}

void UxEngineFilter::setEng1FilterCacheSize(int files) {
    // One cache serves all filters of the process, which is why this method and
    // clearEng1FilterCache() are static: both affect filters other than the caller's.
    ImageFilterDataCache::getInstance().setMaxCacheSize(files);
}

void UxEngineFilter::clearEng1FilterCache() {
    ImageFilterDataCache::getInstance().clearCache();
}

std::shared_ptr<OrielTextAttributeConfiger> UxEngineSubtitleSticker::getTextAttributeConfiger() {
    // Made at the first call and then kept, so later calls on this handle return the same object.
    if (!configer_) configer_ = std::make_shared<OrielTextAttributeConfiger>(getNdk());
    return configer_;
}

int UxEngineSubtitleSticker::getAEDefaultTextInt(const std::string& key, int text) const {
    // Doesn't use onTexts(), because -1 must also come back when the effect has no such interface.
    // A 0 would look like a real setting, for example in getDefaultAlign(); getDefaultBold()
    // compares with 1, so it reads -1 as false.
    return ask(-1, [&](Effect& effect) {
        auto* texts = effect.as<Engine3Subtitle>("aeTextSticker");
        return texts ? texts->getDefaultConfigInt(text, key) : -1;
    });
}

UxVec4 UxEngineSubtitleSticker::getAEDefaultTextVec4(const std::string& key, int text) const {
    return ask(onTexts([&](auto& texts) {
        const Eigen::Vector4f v = texts.getDefaultConfigVec4(text, key);
        return UxVec4{v.x(), v.y(), v.z(), v.w()};
    }));
}

std::string UxEngineSubtitleSticker::getAEDefaultTextString(const std::string& key,
                                                            int text) const {
    return ask(onTexts([&](auto& texts) { return texts.getDefaultConfigString(text, key); }));
}
