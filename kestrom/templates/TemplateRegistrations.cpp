#include "kestrom/templates/TemplateRegistrations.h"

#include "kestrom/effects/VideoSticker.h"
#include "kestrom/templates/Engine1SubtitleSticker.h"
#include "kestrom/templates/VideoEngine1ImageFilterEffect.h"
#include "kestrom/templates/scenes/Engine2SubtitleSticker.h"
#include "kestrom/templates/slots/Engine3Subtitle.h"

namespace duzevuzuve {

namespace {

template <class Family, class Effect>
void add(const char* type, EngineRole role) {
    Family::add(type, [=](std::weak_ptr<EffectHost> host) {
        return std::make_shared<Effect>(std::move(host), type, role);
    });
}

}  // namespace

void registerTemplates() {
    using Effects = EffectFactory<VideoEffect>;
    using Stickers = StickerFactory;

    add<Effects, Engine1::VideoEngine1Effect>("engine1", kEngineEffect);
    Effects::add<VAV::VideoEngine1ImageFilterEffect>("eng1imgfilter");
    add<Stickers, Engine1::VideoEngine1Effect>("eng1sticker", kEngineSticker);
    Stickers::add<Engine1::Engine1SubtitleSticker>("eng1stlsticker");

    add<Effects, Engine2::VideoEngine2Effect>("engine2", kEngineEffect);
    add<Effects, Engine2::VideoEngine2Effect>("eng2template", kEngineTemplate);
    Effects::add<Engine2::VideoEngine2Filter>("engine2filter");
    add<Stickers, Engine2::VideoEngine2Effect>("eng2sticker", kEngineSticker);
    Stickers::add<Engine2::Engine2SubtitleSticker>("eng2stlsticker");

    add<Effects, Engine3::VideoEngine3Effect>("engine3", kEngineEffect);
    add<Effects, Engine3::VideoEngine3Effect>("eng3template", kEngineTemplate);
    Effects::add<Engine3::VideoEngine3Filter>("engine3filter");
    Stickers::add<Engine3::VideoEngine3Sticker>("eng3sticker");
    Stickers::add<Engine3::Engine3Subtitle>("aeTextSticker");

    registerTemplateTransitions();
}

}  // namespace duzevuzuve
