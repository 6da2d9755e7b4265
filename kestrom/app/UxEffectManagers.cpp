/*
 * Turns calls on the app's effect managers into work on the engine's AVCommonEffectManager, which
 * holds the effects in numbered queues. Queries go through ask(), which brings a result back, and
 * removals through tell(), whose outcome isn't used. A method that adds an effect only picks a
 * handle class and the engine's type name, and add() does the rest. No manager here keeps a list
 * of its own, so counts and lookups come from the engine at each call.
 */
#include "kestrom/app/UxEffectManagers.h"

#include "kestrom/effects/AVCommonEffectManager.h"
#include "kestrom/effects/looks/LookEffect.h"
#include "kestrom/host/EngineNames.h"

using duzevuzuve::AVCommonEffectManager;
using duzevuzuve::LookEffect;

int UxAVCommonEffectManager::getEffectCount(int queue) const {
    return ask([=](AVCommonEffectManager& manager) { return manager.getEffectCount(queue); });
}

bool UxAVCommonEffectManager::removeEffect(int queue, int index) {
    // The outcome isn't passed on, so a caller who must know whether an effect went can compare
    // getEffectCount() before and after.
    tell([=](AVCommonEffectManager& manager) { manager.removeEffect(queue, index); });
    return true;
}

bool UxAVCommonEffectManager::removeAllEffect(int queue) {
    tell([=](AVCommonEffectManager& manager) { manager.removeAllEffect(queue); });
    return true;
}

void UxAVCommonEffectManager::removeAllEffectQueues() {
    tell([](AVCommonEffectManager& manager) { manager.removeAllEffectQueues(); });
}

// The body stands here and not in the header, so it serves just the handle classes instantiated in
// this file. A manager in another source file that called it with a new class would compile but
// not link.
template <class Effect>
std::shared_ptr<Effect> UxAVCommonEffectManager::add(int queue, const std::string& type) {
    return ask([&](AVCommonEffectManager& manager) {
        const auto effect = manager.appendEffect(queue, type);
        // Without this test an unknown type would yield a handle around nothing instead of the
        // null that callers look for.
        return effect ? std::make_shared<Effect>(effect) : nullptr;
    });
}

std::shared_ptr<UxVideoEffect> UxAVCommonEffectManager::find(int queue, int index) const {
    return ask([=](AVCommonEffectManager& manager) {
        const auto effect = manager.getEffectByIndex(queue, index);
        // Each call makes a new handle, so two lookups of one place give different pointers. It is
        // a plain UxVideoEffect, whatever class the effect was added with: for the methods of a
        // derived class, keep the handle that the adding method returned.
        return effect ? std::make_shared<UxVideoEffect>(effect) : nullptr;
    });
}

std::shared_ptr<UxEngineFilter> UxVideoEffectManager::addBuiltInEffect(int queue,
                                                                       const std::string& name) {
    // A look's name is also its type name in the engine, so it goes on unchanged, and what
    // getLookNames() lists can be passed here.
    return add<UxEngineFilter>(queue, name);
}

std::vector<std::string> UxVideoEffectManager::getLookNames() {
    std::vector<std::string> names;
    for (const auto& look : LookEffect::getPrograms()) names.push_back(look.type);
    return names;
}

std::shared_ptr<UxEngineEffect> UxVideoEffectManager::addEngineEffect(int queue, int generation) {
    // If there is no name for the generation, the add() for const char* returns null before the
    // engine is asked.
    return add<UxEngineEffect>(queue, getEngineEffectName(generation));
}

std::shared_ptr<UxEngineFilter> UxVideoEffectManager::addEngineFilter(int queue, int generation) {
    return add<UxEngineFilter>(queue, getEngineFilterName(generation));
}

std::shared_ptr<UxVideoEnhanceEffect> UxVideoEffectManager::addEnhanceEffect(int queue) {
    // The compiler can't tell whether the handle class suits the type name, here and in the
    // methods below, so change the two together.
    return add<UxVideoEnhanceEffect>(queue, "venhance");
}

std::shared_ptr<UxVideoMoveZoomEffect> UxVideoEffectManager::addMoveZoomEffect(int queue) {
    return add<UxVideoMoveZoomEffect>(queue, "movezoom");
}

std::shared_ptr<UxWaterMarkRemoveEffect> UxVideoEffectManager::addWaterMarkRemoveEffect(int queue) {
    return add<UxWaterMarkRemoveEffect>(queue, "wmremove");
}

std::shared_ptr<UxVideoColorAdjustEffect> UxVideoEffectManager::addColorAdjustEffect(int queue) {
    return add<UxVideoColorAdjustEffect>(queue, "vcoloradjust");
}

std::shared_ptr<UxAdvanceMosAicEffect> UxVideoEffectManager::addAdvanceMosaicEffect(int queue) {
    return add<UxAdvanceMosAicEffect>(queue, "advancemosaic");
}

std::shared_ptr<UxMaskShapeEffect> UxVideoEffectManager::addMaskShapeEffect(int queue) {
    return add<UxMaskShapeEffect>(queue, "maskshape");
}

std::shared_ptr<UxVideoMattingEffect> UxVideoEffectManager::addVideoMattingEffect(int queue) {
    return add<UxVideoMattingEffect>(queue, "matting");
}

std::shared_ptr<UxSubtitleSticker> UxVideoStickerManager::addSubtitleSticker(int queue) {
    return add<UxSubtitleSticker>(queue, "subtitle");
}

std::shared_ptr<UxDynSubtitleSticker> UxVideoStickerManager::addDynSubtitleSticker(int queue) {
    return add<UxDynSubtitleSticker>(queue, "dynsubtitle");
}

std::shared_ptr<UxVideoClipSticker> UxVideoStickerManager::addVideoClipSticker(int queue) {
    return add<UxVideoClipSticker>(queue, "vclipsticker");
}

std::shared_ptr<UxVideoSegProgSticker> UxVideoStickerManager::addVideoSegProgSticker(int queue) {
    return add<UxVideoSegProgSticker>(queue, "segprogress");
}

std::shared_ptr<UxEngineSticker> UxVideoStickerManager::addEngineSticker(int queue,
                                                                         int generation) {
    return add<UxEngineSticker>(queue, getEngineSitckerName(generation));
}

std::shared_ptr<UxEngineSubtitleSticker> UxVideoStickerManager::addEngineSubtitleSticker(
    int queue, int generation) {
    return add<UxEngineSubtitleSticker>(queue, getEngineSubtitleName(generation));
}

std::shared_ptr<UxAudioVolumeEffect> UxAudioEffectManager::addVolumeEffect(int queue) {
    return add<UxAudioVolumeEffect>(queue, "avoleffect");
}
