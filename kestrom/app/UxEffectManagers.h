#pragma once

#include "kestrom/app/UxBuiltInEffects.h"
#include "kestrom/app/UxEngineEffects.h"
#include "kestrom/app/UxMaskingEffects.h"
#include "kestrom/app/UxStickers.h"
#include "kestrom/app/UxVideoClipSticker.h"
#include "kestrom/app/UxVideoTransformEffect.h"

namespace duzevuzuve {
class AVCommonEffectManager;
}

// The effects of a timeline, track or clip, in queues with numbers of the caller's choice. They
// apply in the order of the numbers and, within a queue, in that of their adding.
class KESTROM_API UxAVCommonEffectManager : public Handle<duzevuzuve::AVCommonEffectManager> {
public:
    using Handle::Handle;

    int getEffectCount(int queue) const;
    // Always true; a place without an effect stays as it is.
    bool removeEffect(int queue, int index);
    bool removeAllEffect(int queue);
    void removeAllEffectQueues();

protected:
    // A handle on a new effect of that type; null when the engine has no such type.
    template <class Effect>
    std::shared_ptr<Effect> add(int queue, const std::string& type);
    template <class Effect>
    std::shared_ptr<Effect> add(int queue, const char* type) {
        return type ? add<Effect>(queue, std::string(type)) : nullptr;
    }
    std::shared_ptr<UxVideoEffect> find(int queue, int index) const;
};

class KESTROM_API UxVideoEffectManager : public UxAVCommonEffectManager {
public:
    using UxAVCommonEffectManager::UxAVCommonEffectManager;

    // A look by its name, for example "sepia"; null for a name that doesn't exist.
    std::shared_ptr<UxEngineFilter> addBuiltInEffect(int queue, const std::string& name);
    static std::vector<std::string> getLookNames();
    // What a template package of the given generation, 1 to 3, makes; null for any other.
    std::shared_ptr<UxEngineEffect> addEngineEffect(int queue, int generation);
    std::shared_ptr<UxEngineFilter> addEngineFilter(int queue, int generation);

    std::shared_ptr<UxVideoEnhanceEffect> addEnhanceEffect(int queue);
    std::shared_ptr<UxVideoMoveZoomEffect> addMoveZoomEffect(int queue);
    std::shared_ptr<UxWaterMarkRemoveEffect> addWaterMarkRemoveEffect(int queue);
    std::shared_ptr<UxVideoColorAdjustEffect> addColorAdjustEffect(int queue);
    std::shared_ptr<UxAdvanceMosAicEffect> addAdvanceMosaicEffect(int queue);
    std::shared_ptr<UxMaskShapeEffect> addMaskShapeEffect(int queue);
    std::shared_ptr<UxVideoMattingEffect> addVideoMattingEffect(int queue);
    std::shared_ptr<UxVideoEffect> getEffectByIndex(int queue, int index) const {
        return find(queue, index);
    }
};

class KESTROM_API UxVideoStickerManager : public UxAVCommonEffectManager {
public:
    using UxAVCommonEffectManager::UxAVCommonEffectManager;

    std::shared_ptr<UxSubtitleSticker> addSubtitleSticker(int queue);
    std::shared_ptr<UxDynSubtitleSticker> addDynSubtitleSticker(int queue);
    std::shared_ptr<UxVideoClipSticker> addVideoClipSticker(int queue);
    std::shared_ptr<UxVideoSegProgSticker> addVideoSegProgSticker(int queue);
    // Of a template package of the given generation, 1 to 3; null for any other.
    std::shared_ptr<UxEngineSticker> addEngineSticker(int queue, int generation);
    std::shared_ptr<UxEngineSubtitleSticker> addEngineSubtitleSticker(int queue, int generation);
    std::shared_ptr<UxVideoEffect> getStickerByIndex(int queue, int index) const {
        return find(queue, index);
    }
};

class KESTROM_API UxAudioEffectManager : public UxAVCommonEffectManager {
public:
    using UxAVCommonEffectManager::UxAVCommonEffectManager;

    std::shared_ptr<UxAudioVolumeEffect> addVolumeEffect(int queue);
};
