/*
 * Hands mask, mosaic and matte settings to the engine's effects. Each call names an interface for
 * onInterface() and goes through tell() when nothing comes back, or through ask() when there is an
 * answer. Times pass through usableTime() or usableEnd() on the way.
 */
#include "kestrom/app/UxMaskingEffects.h"

#include "kestrom/app/EffectInterface.h"
#include "kestrom/app/Numbers.h"
#include "kestrom/effects/AdvanceMosAicEffect.h"
#include "kestrom/effects/VideoMattingEffect.h"
#include "kestrom/host/EngineNames.h"

using duzevuzuve::AdvanceMosAicEffect;
using duzevuzuve::VideoMattingEffect;

void UxAdvanceMosAicEffect::setMeshConfig(const std::string& path, int64_t begin, int64_t end,
                                          bool absPts, int64_t reversedLength) {
    tell(onInterface<AdvanceMosAicEffect>("advancemosaic", [&](auto& effect) {
        // An end has its own conversion because the shorter overloads pass INT64_MAX for it. The
        // reversed length goes on unchanged.
        effect.setMeshConfig({path, usableTime(begin), usableEnd(end), absPts, reversedLength});
    }));
}

std::shared_ptr<UxWaterMarkRemoveEffect> UxAdvanceMosAicEffect::createDefaultMosAic() {
    return ask(onInterface<AdvanceMosAicEffect>("advancemosaic", [](auto& effect) {
        return std::make_shared<UxWaterMarkRemoveEffect>(effect.createMosaic("wmremove"));
    }));
}

std::shared_ptr<UxEngineSticker> UxAdvanceMosAicEffect::createEngineMosAic(int generation) {
    const char* type = getEngineSitckerName(generation);
    // A generation without a name ends here, before the engine is asked for a mosaic.
    if (!type) return nullptr;
    return ask(onInterface<AdvanceMosAicEffect>("advancemosaic", [=](auto& effect) {
        return std::make_shared<UxEngineSticker>(effect.createMosaic(type));
    }));
}

UxVec4 UxAdvanceMosAicEffect::getMosaicArea(int64_t time) const {
    return ask(onInterface<AdvanceMosAicEffect>("advancemosaic", [=](auto& effect) {
        const auto [left, right, top, bottom] = effect.getMosaicArea(usableTime(time));
        // The engine answers with edges, the caller gets a corner and a size: left 0.25, right
        // 0.75, top 0.5, bottom 0.75 become {0.25, 0.5, 0.5, 0.25}. Edges that are all -1 become
        // {-1, -1, 0, 0}.
        return UxVec4{left, top, right - left, bottom - top};
    }));
}

void UxMaskShapeEffect::removeAllBlendMaskerKeyFrames() {
    // Key frames are kept under each property's own name, so a new property with key frames needs
    // its own line here.
    removeMaskOffsetKeyFrame();
    removeMaskScaleKeyFrame();
    removeMaskRotationKeyFrame();
    removeMaskFeatheringKeyFrame();
    removeMaskCornerRadiusKeyFrame();
}

void UxVideoMattingEffect::setMattingConfig(const std::string& path, int64_t begin, int64_t end,
                                            int64_t matteBegin, int64_t matteEnd) {
    tell(onInterface<VideoMattingEffect>("matting", [&](auto& effect) {
        effect.setMattingConfig({.path = path,
                                 .sourceRange = {usableTime(begin), usableEnd(end)},
                                 .trimRange = {usableTime(matteBegin), usableEnd(matteEnd)}});
    }));
}
