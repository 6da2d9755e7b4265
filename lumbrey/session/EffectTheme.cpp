// Ordinary themes: effects for clips, transitions, header, tail and the whole film.
#include <algorithm>
#include <array>
#include <random>
#include <utility>

#include "lumbrey/clip/DrawingOrder.h"
#include "lumbrey/clip/Handles.h"
#include "lumbrey/session/ThemeBuilder.h"

using namespace lumbrey;
using Kind = JqMediaType;
using Effect = JqParserDataEffect;

namespace {

// How a header or tail brings a clip of its own.
enum { kNone = 0, kPhoto = 1, kFilm = 3 };

int clipOf(const Effect& effect) {
    return int(effect.is_append_clip.value_or(kNone));
}

bool isText(const Effect& effect) {
    return effect.text_wh_ratio.value_or(0) != 0;
}

}  // namespace

ThemeBuilder::Effects ThemeBuilder::effectsOf(int type) const {
    Effects effects = film_.themeModel->effectList;
    std::erase_if(effects, [=](const auto& effect) { return effect->type != type; });
    return effects;
}

void ThemeBuilder::addEffects() {
    const JqMediaMdoel& theme = *film_.themeModel;
    const auto last = [this](int type) {
        const Effects effects = effectsOf(type);
        return effects.empty() ? nullptr : effects.back();
    };
    film_.globalEffect = last(Effect::kGlobal);
    film_.headEffect = last(Effect::kHeader);
    film_.tailEffect = last(Effect::kTail);
    if (film_.timelineType == JqPlayerManager::kFixedLengths && !areClipsReady_) fixClips();
    if (theme.filterId > 0)
        for (const Clip& clip : film_.videoArray)
            clip->addThemeFilterWithName(theme.globalFilterName);
    addClipEffects(effectsOf(Effect::kClip));
    addTransitions(effectsOf(Effect::kTransition));

    const auto header = film_.trackHeaderFlag ? film_.headEffect : nullptr;
    if (const auto& overlay = film_.globalEffect) {
        const bool isBehind = header && clipOf(*header) != kNone;
        addOverlay(*overlay, *overlay, isBehind ? header->duration : overlay->start_time);
    }
    if (header) addHeader(*header);
    if (film_.trackTailFlag && film_.tailEffect) addTail(*film_.tailEffect);
    if (film_.timelineType == JqPlayerManager::kPictureTexts) {
        for (const auto& entry : effectsOf(Effect::kPictureInPicture))
            addOverlay(*entry, film_.globalEffect ? *film_.globalEffect : *entry,
                       entry->start_time);
        showPictureTexts(film_);
    }
    if (!areClipsReady_) film_.updateGloabalBackground(theme.backgroundColor);
}

// A theme may have fewer lengths than there are clips: the others keep theirs. A still picture that
// was taken of a clip lasts as long as that one.
void ThemeBuilder::fixClips() {
    const std::vector<double>& lengths = film_.themeModel->clip_duration;
    size_t next = 0;
    for (const Clip& clip : film_.videoArray) {
        clip->setClipScale(scaleFor(*clip, filmAspect()));
        if (!clip->isFreezeFrame) ++next;
        if (next == 0 || next > lengths.size()) continue;
        const double length = lengths[next - 1] / 1000;
        if (clip->mediaType == Kind::kImage)
            clip->setMinDuration(length);
        else
            clip->setClipTrimout(clip->clipTrimin() + length);
    }
}

// Packages of the first generation follow the film's shape by themselves.
void ThemeBuilder::exchangeEffects(float aspectBefore) {
    if (film_.timelineType == JqPlayerManager::kFixedLengths)
        for (const Clip& clip : film_.videoArray)
            if (clip->clipScale() == scaleFor(*clip, aspectBefore))
                clip->setClipScale(scaleFor(*clip, filmAspect()));
    if (engine_ != 2) return;

    removeClipEffects();
    addClipEffects(effectsOf(Effect::kClip));
    for (const Clip& item : film_.transitionArray) {
        if (!item->mbCreateByTheme) continue;
        item->setClipFilePath(sceneFor(item->clipFilePath()));
        UxEngineTransition& transition = orNone(item->transitionClip);
        const std::string animation = JqPlayerManager::checkWebpFilePath(item->clipFilePath());
        transition.setEng23VideoFxFile(item->clipFilePath());
        transition.setEng2Webp(JqPlayerClip::fileExists(animation) ? animation : "", true);
    }
    for (const Clip& item : film_.themeHTTextArray)
        if (const auto sticker = std::dynamic_pointer_cast<UxEngineSticker>(item->fxClip))
            sticker->setEng23VideoFxFile(sceneFor(item->clipFilePath()));
}

std::string ThemeBuilder::sceneFor(const std::string& folder) const {
    JqPlayerClip any;  // the clip's own record stays as it is
    any.canvasSize = film_.canvasSize();
    return any.checkBestVideofxFilePath(folder);
}

std::string ThemeBuilder::templateOf(const Effect& effect) const {
    if (engine_ == 3) return folder_ + film_.themeModel->path + "/1.videofx";
    return engine_ == 2 ? sceneFor(folder_ + effect.path) : folder_ + effect.path + "/";
}

void ThemeBuilder::addClipEffects(const Effects& effects) {
    if (effects.empty()) return;
    size_t next = 0;
    for (const Clip& clip : film_.videoArray) {
        const Effect& entry = *effects[next++ % effects.size()];
        const auto effect = orNone(orNone(clip->videoClip()).getVideoEffectMgr())
                                .addEngineEffect(ClipLayer::kTheme, engine_);
        if (!effect) continue;
        effect->setClipRangeMode(true);
        if (engine_ == 1) {
            effect->setEng1EffectDir(templateOf(entry));
            effect->setJsonDuration(int64_t(entry.duration) * 1000);
            continue;
        }
        effect->setEng23VideoFxFile(templateOf(entry));
        if (engine_ == 3) {
            effect->setJsonPlayMode(1);
            effect->setEng3Slots(readSlots(folder_ + film_.themeModel->path));
            continue;
        }
        effect->setJsonPlayMode(int(entry.play_mode.value_or(0)));
        if (film_.timelineType == JqPlayerManager::kFixedLengths) {
            effect->setJsonDuration(int64_t(film_.themeModel->totalDuration) * 1000);
            effect->setEng2JsonEffectRange(int64_t(entry.start_time) * 1000,
                                           int64_t(entry.end_time) * 1000);
        } else {
            effect->setJsonDuration(int64_t(entry.duration) * 1000);
        }
        const std::string animation = JqPlayerManager::checkWebpFilePath(folder_ + entry.path);
        if (JqPlayerClip::fileExists(animation)) effect->setEng2Webp(animation, true);
    }
}

void ThemeBuilder::addTransitions(const Effects& effects) {
    if (effects.empty()) return;
    const bool keepsOwn = film_.timelineType != JqPlayerManager::kFixedLengths || areClipsReady_;
    std::minstd_rand chance(film_.themeDraw);  // the same each time that this theme comes back
    for (size_t i = 0; i + 1 < film_.videoArray.size(); ++i) {
        const Effect& entry =
            *effects[(film_.themeModel->isTransRand ? chance() : i) % effects.size()];
        const Clip& before = film_.videoArray[i];
        if (hasOwnTransition(before)) {
            if (keepsOwn) continue;
            film_.themeReplacedArray.push_back(film_.getTransitionClip(before));
        }
        const Clip transition = makeTransition(templateOf(entry), engine_, entry.duration);
        transition->themeModel->start_time = entry.start_time / 1000.0;
        transition->themeModel->end_time = entry.end_time / 1000.0;
        film_.initTransEngineWithClip(transition, orNone(before->videoClip()).getIndex());
    }
}

void ThemeBuilder::addOverlay(const Effect& place, const Effect& design, int begin) {
    const double in = begin / 1000.0;
    const double length = place.end_time == Effect::kFilmEnd
                              ? film_.timelineDuration()
                              : (place.end_time - place.start_time) / 1000.0;
    const Clip clip = addFxClip(folder_ + place.path, design);
    clip->setClipInTrackIn(in);
    clip->setClipInTrackOut(in + length);
}

void ThemeBuilder::addHeader(const Effect& effect) {
    const int own = clipOf(effect);
    const double length = effect.duration / 1000.0;
    if (own == kPhoto) addClip(Kind::kImage, defaultPicture(), effect.duration, true);
    if (own == kFilm) addClip(Kind::kVideo, folder_ + effect.path + "/0.mp4", 0, true);
    if (isText(effect)) {
        addText(film_.trackHeader.empty() ? " " : film_.trackHeader, effect)
            ->setClipInTrackOut(length);
    } else if (own != kFilm) {
        const JqFilm::Clips clips = film_.mainTrackVideoArray();
        const double end = clips.empty() ? length : clips.front()->clipInTrackOut();
        addFxClip(folder_ + effect.path, effect)->setClipInTrackOut(std::min(length, end));
    }
}

void ThemeBuilder::addTail(const Effect& effect) {
    const int own = clipOf(effect);
    if (own == kPhoto) addClip(Kind::kImage, defaultPicture(), effect.duration, false);
    if (own == kFilm) addClip(Kind::kVideo, folder_ + effect.path + "/0.mp4", 0, false);
    if (!isText(effect) && own == kFilm) return;

    const Clip clip = isText(effect) ? addText(film_.trackTail, effect)
                                     : addFxClip(folder_ + effect.path, effect);
    const double end = film_.timelineDuration();
    clip->setClipInTrackIn(std::max(end - effect.duration / 1000.0, 0.0));
    clip->setClipInTrackOut(end);
}

JqFilm::Clip ThemeBuilder::addText(const std::string& text, const Effect& effect) {
    const int engine = film_.themeModel->EngineType ? 2 : 1;
    const std::string folder = folder_ + effect.path;
    const Clip clip = JqPlayerClip::create();
    clip->mediaType = Kind::kFxSubtitle;
    clip->mbCreateByTheme = true;
    clip->setClipFilePath(folder);
    clip->engineSubtitleClip = orNone(film_.getContext()->getTimeline()->getVideoStickerMgr())
                                   .addEngineSubtitleSticker(FilmLayer::kTheme, engine);
    UxEngineSubtitleSticker& sticker = orNone(clip->engineSubtitleClip);
    sticker.setEng1LocalFx(false);
    sticker.setEng1TextFixAspect(float(1 / effect.text_wh_ratio.value_or(1)));
    sticker.setJsonDuration(int64_t(effect.duration) * 1000);
    if (engine == 1) {
        sticker.setEng1EffectDir(folder);
    } else {
        sticker.setEng23VideoFxFile(folder + "/1.videofx");
        clip->webpPath = JqPlayerManager::checkWebpFilePath(folder);
        if (JqPlayerClip::fileExists(clip->webpPath)) sticker.setEng2Webp(clip->webpPath, true);
    }
    constexpr int kCentred = 2;
    clip->setClipText(text);
    clip->setTextColor(Color{1, 1, 1, 1});
    clip->setTextAliginType(kCentred);
    clip->setTextFontSize(90);
    film_.themeHTTextArray.push_back(clip);
    return clip;
}

void ThemeBuilder::keepLook(const JqPlayerClip& before, JqPlayerClip& text) {
    text.setTextFontFilePath(before.textFontFilePath());
    text.setTextFont(before.textFont());
    text.setTextFontSize(before.textFontSize());
    text.setTextColor(before.textColor());
}

// The texts that the film has already come before those of the theme.
void ThemeBuilder::showPictureTexts(JqPlayerManager& film) {
    const bool isChinese = JqPlayerManager::currentLanguageIszhCN();
    const Size view = film.renderViewSize.width > 0 ? film.renderViewSize : film.canvasSize();
    const std::vector<std::string> texts = std::exchange(film.pipTextArray, {});
    for (const auto& entry : film.themeModel->effectList) {
        if (entry->type != Effect::kPictureInPicture) continue;
        const std::string path =
            JqPlayerClip::relativeSandboxDocPath(film.themePath + "/" + entry->path);
        const auto overlay = std::ranges::find(
            film.themeHTTextArray, path, [](const Clip& clip) { return clip->clipFilePath(); });
        if (overlay == film.themeHTTextArray.end()) continue;
        for (size_t i = 0; i < entry->textPicList.size(); ++i) {
            const JqPIPTextDataEffect& look = *entry->textPicList[i];
            const size_t known = film.pipTextArray.size();
            film.pipTextArray.push_back(known < texts.size() ? texts[known]
                                        : isChinese          ? look.text_content_zh
                                                             : look.text_content_en);
            using Fx = UxEngineEffect;
            constexpr std::array kSlots = {&Fx::setEng1SlotPicPath1, &Fx::setEng1SlotPicPath2,
                                           &Fx::setEng1SlotPicPath3};
            if (i >= kSlots.size() || !(look.text_width > 0 && look.text_height > 0)) continue;
            const double width = view.width * look.text_scale;
            const std::string picture = JqPlayerManager::createTextImageWithSize(
                {width, width * look.text_height / look.text_width}, look,
                film.pipTextArray.back());
            (orNone((*overlay)->fxClip).*kSlots[i])(picture);
        }
    }
}
