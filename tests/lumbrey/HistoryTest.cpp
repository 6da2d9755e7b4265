#include "tests/lumbrey/EditedFilm.h"

namespace {

// One kind of edit, as a host makes it.
struct Row {
    int type;
    std::function<void(EditedFilm&)> edit;
    bool hasTheme = false;
};

// An item is changed; the history hears of it before.
using Find = std::function<Clip(const JqPlayerManager&)>;
Row changed(int type, const Find& find, const std::function<void(JqPlayerClip&)>& change) {
    return {type, [=](EditedFilm& f) {
                const Clip item = find(f.film);
                f.history.recordeEveryThingChangedWithType(type, item, f.film);
                change(*item);
            }};
}
// An item is exchanged for another one of a kind.
Row replaced(int type, const Find& find, int kind) {
    return {type, [=](EditedFilm& f) {
                const Clip item = find(f.film);
                f.history.recordeEveryThingChangedWithType(type, item, f.film);
                const Clip other = EditedFilm::make(kind);
                f.film.insertClip(other, f.film.findIndexClipInArray(item));
                EditedFilm::place(other, 1);
                other->indexPath = item->indexPath;
                f.film.removeClip(item);
            }};
}
Row inTheme(Row row) {
    row.hasTheme = true;
    return row;
}
// The same where the film has a theme, which the host lets follow.
Row onThemed(const Row& row) {
    return {row.type,
            [edit = row.edit](EditedFilm& f) {
                edit(f);
                f.film.reloadCurrentTheme(f.film.themePath);
            },
            true};
}
Row themed(int type, const std::function<void(EditedFilm&)>& edit) {
    return onThemed({type, [=](EditedFilm& f) {
                         f.history.recordeEveryThingChangedWithType(type, nullptr, f.film);
                         edit(f);
                     }});
}
// The history hears of a new item as soon as it is there.
Row added(int type, int kind) {
    return {type, [=](EditedFilm& f) {
                f.history.recordeEveryThingChangedWithType(type, f.add(kind), f.film);
            }};
}
Row removed(int type, const Find& find) {
    return {type, [=](EditedFilm& f) {
                const Clip item = find(f.film);
                f.history.recordeEveryThingChangedWithType(type, item, f.film);
                f.remove(item);
            }};
}

Clip clip(const JqPlayerManager& film) {
    return film.videoArray[0];
}
Clip photo(const JqPlayerManager& film) {
    return film.videoArray[1];
}
Find first(Clips JqFilm::*list) {
    return [=](const JqPlayerManager& film) { return (film.*list)[0]; };
}

const auto moveIt = [](JqPlayerClip& item) { item.setClipPositionToZero({0.3, 0.4}); };
const auto animate = [](JqPlayerClip& item) {
    const auto frame = std::make_shared<JqKeyFrameModel>();
    frame->keyFrame_ClipScale = 0.5;
    item.setKeyFrameArray({frame});
};

std::vector<Row> rows() {
    const Find music = first(&JqFilm::musicArray), dub = first(&JqFilm::dubArray);
    const Find pip = first(&JqFilm::overlayVideoArray), sticker = first(&JqFilm::stickerArray);
    const Find text = first(&JqFilm::subTitleArray), drawing = first(&JqFilm::drawingStickerArray);
    const Find fxText = first(&JqFilm::fxSubTitleArray), fx = first(&JqFilm::fxArray);
    const Find themeText = [](const JqPlayerManager& film) { return film.themeHTTextArray[1]; };
    const Find transition = first(&JqFilm::transitionArray);
    const Find moving = first(&JqFilm::dynSubTitleArray), mosaic = first(&JqFilm::mosaicArray);
    const auto turnGreen = [](JqPlayerClip& item) { item.setBkColor(lumbrey::Color{0, 1, 0, 1}); };
    const auto speedUp = [](JqPlayerClip& item) { item.setSpeed(2); };
    const auto bendSpeed = [](JqPlayerClip& item) {
        const auto begin = std::make_shared<JqSpeedModel>(), end = std::make_shared<JqSpeedModel>();
        begin->speedValue = 0.5, end->speedValue = 2, end->percentTime = 1;
        item.setMediaCurveSpeedArray({{begin, end}});
    };
    const auto lower = [](JqPlayerClip& item) { item.setVolume(0.3); };
    const auto colour = [](JqPlayerClip& item) {
        item.setHue(0.4);
        item.setHighlight(0.6);
        item.setContrast(0.3);
    };
    const auto turn = [](JqPlayerClip& item) { item.setClipRotate(37.8); };
    const auto mask = [](JqPlayerClip& item) {
        item.setOverlayMaskType(2);
        item.setOverlayMaskCenter({0.4, 0.6});
        item.setOverlayMaskRectSize({0.3, 0.7});
        item.setOverlayMaskGradient(0.1);
        item.setOverlayBlendType(3);
        item.setClipAlpha(0.7);
    };
    const auto cutOut = [](JqPlayerClip& item) {
        item.removeBackgroundStrFilePath = EditedFilm::picture({0, 0, 1, 1});
        item.setClipFilePath(item.removeBackgroundStrFilePath);
        item.removeBackgroundCurrentState = 2;
    };
    const auto look = [](JqPlayerClip& item) { item.addClipFilterWithName("amaro"); };
    const auto separate = [](JqPlayerClip& item) {
        item.isAudioSeperation = true;
        item.setIsSeperationToMusic(true);
    };
    const auto retime = [](JqPlayerClip& item) {
        item.setClipTrimin(0.5);
        item.setClipInTrackIn(0.25);
        item.setClipInTrackOut(1.25);
    };
    const auto changeVoice = [](JqPlayerClip& item) {
        item.setClipFilePath(Session::media('b'));
        item.audioSoundTouchType = 3;
        item.voiceChangerType = 2;
        item.setPitch(4);
    };
    const auto convertVoice = [](JqPlayerClip& item) {
        item.audioConvertPath = Session::media('b');
        item.audioSoundTouchType = 3;
        item.setPitch(4);
    };
    const auto paint = [](JqPlayerClip& item) { item.setTextColor(lumbrey::Color{1, 0, 0, 1}); };
    const auto outline = [](JqPlayerClip& item) {
        item.setTextStrokeColor(lumbrey::Color{0, 0, 1, 1});
        item.setTextStrokeWidth(2);
    };
    const auto enter = [](JqPlayerClip& item) { item.setStickerAnimationType(1, 4, 0.5); };
    const auto adjustAll = [](int type, const auto& change, int mediaType = -1) {
        return Row{type, [=](EditedFilm& f) {
                       f.history.recordeEveryThingChangedWithType(type, clip(f.film), f.film);
                       for (const Clip& item : f.film.videoArray)
                           if (item->mediaType == mediaType || mediaType < 0) change(*item);
                   }};
    };
    return {
        changed(Type::BackgroundChange, clip, turnGreen),
        adjustAll(Type::BackgroundApplyToAll, turnGreen),
        changed(Type::ClipExchange, clip,
                [](auto& item) {
                    item.setClipFilePath(Session::media('b'));
                    item.setClipTrimin(0.5);
                }),
        changed(Type::ClipScale, clip, [](auto& item) { item.setClipScale(0.5); }),
        changed(Type::ClipPoint, clip, moveIt),
        changed(Type::ClipTrim, clip, [](auto& item) { item.setClipTrimin(0.75); }),
        removed(Type::ClipDelete, clip),
        changed(Type::ClipSpeed, clip, speedUp),
        changed(Type::ClipSpeedAdjustSpeed, clip, bendSpeed),
        adjustAll(Type::ClipSpeedApplyToAll, bendSpeed, Kind::kVideo),
        changed(Type::ClipVolume, clip, lower),
        adjustAll(Type::ClipVolumeApplyToAll, lower, Kind::kVideo),
        changed(Type::ClipAdjust, clip, colour),
        adjustAll(Type::ClipAdjustApplyToAll, colour),
        changed(Type::ClipRotate, clip, turn),
        changed(Type::ClipFlip, clip, [](auto& item) { item.setClipFlipType(1); }),
        added(Type::ClipCopy, Kind::kVideo),
        changed(Type::ClipRAndSEdit, clip,
                [](auto& item) {
                    item.setInClipRect({0.1, 0.2, 0.5, 0.5});
                    item.setInClipRotate(12.5);
                    item.currentAspectRatio = 2;
                }),
        changed(Type::ClipDuration, photo, [](auto& item) { item.setMinDuration(1.5); }),
        adjustAll(
            Type::ClipDurationApplyToAll, [](auto& item) { item.setMinDuration(1.5); },
            Kind::kImage),
        changed(Type::ClipSmarttingKey, photo, cutOut),
        changed(Type::ClipImageAnimation, photo,
                [](auto& item) {
                    item.hasAtoB = true;
                    item.clipBScale = 2;
                    item.setAtoBAnimation();
                }),
        added(Type::ClipAddClip, Kind::kImage),
        changed(Type::CustomWatermarkClip, first(&JqFilm::customWarterMarkArray), moveIt),
        {Type::CustomWatermark,
         [](EditedFilm& f) {
             f.history.recordeEveryThingChangedWithType(Type::CustomWatermark, nullptr, f.film);
             f.film.removeClipAtIndex(0, f.film.customWarterMarkArray);
         }},

        added(Type::MusicAdd, Kind::kMusic),
        added(Type::MusicAdd, Kind::kSound),
        changed(Type::MusicVolume, music, lower),
        changed(Type::MusicTrim, music, retime),
        changed(Type::MusicFade, dub, [](auto& item) { item.setAudioFadeout(true); }),
        changed(Type::MusicCycle, dub, [](auto& item) { item.setAudioLoop(false); }),
        added(Type::MusicCopy, Kind::kDub),
        changed(Type::MusicMetaphone, dub, changeVoice),
        removed(Type::MusicDelete, music),
        removed(Type::MusicDelete, dub),
        changed(Type::MusicChangeDub, dub, changeVoice),
        changed(Type::MusicChangeDubForHS, dub, changeVoice),
        changed(Type::VideoAudioConvert, clip, convertVoice),
        changed(Type::VideoAudioConvertForHS, clip, convertVoice),
        changed(Type::OverlayVideoAudioVoiceChangerForHS, pip, convertVoice),
        changed(Type::MusicSpeed, music, speedUp),

        added(Type::OverlayAdd, Kind::kSticker),
        added(Type::OverlayAdd, Kind::kSubtitle),
        changed(Type::OverlayText, text, [](auto& item) { item.setClipText("O"); }),
        changed(Type::OverlayText, moving, [](auto& item) { item.setClipText("O"); }),
        changed(Type::OverlayAnimationOutAndIn, text, enter),
        changed(Type::OverlayAnimationOutAndIn2, sticker, enter),
        changed(Type::OverlayEditFont, text,
                [](auto& item) {
                    item.setTextFont("DejaVuSerif");
                    item.setTextFontSize(9);
                }),
        changed(Type::OverlayEditTextColor, text, paint),
        changed(Type::OverlayEditTextBorderColor, text, outline),
        changed(Type::OverlayEditTextAlign, text, [](auto& item) { item.setTextAliginType(3); }),
        changed(Type::OverlayEditTextStatus, text, [](auto& item) { item.setTextBold(true); }),
        changed(Type::OverlayEditTextStatus2, text, [](auto& item) { item.setTextItalic(true); }),
        changed(Type::OverlayEditTextStatus3, text, [](auto& item) { item.setTextShadow(true); }),
        changed(Type::OverlayEditTextBorderValue, text, outline),
        changed(Type::OverlayEditTextAlphaValue, text, [](auto& item) { item.setClipAlpha(0.3); }),
        changed(Type::OverlayEditTextSpaceValue, text, [](auto& item) { item.setTextKern(8); }),
        added(Type::OverlayCopy, Kind::kSticker),
        removed(Type::OverlayDelete, sticker),
        removed(Type::OverlayDelete, text),
        changed(Type::OverlayScrollSpeed, moving, [](auto& item) { item.setMotion_speed(3); }),
        changed(Type::OverlayScrollDirection, moving,
                [](auto& item) { item.setMotion_director(2); }),

        changed(Type::FilterAdd, clip, look),
        changed(Type::FilterStrength, clip, look),
        adjustAll(Type::FilterApplyToAll, look),

        added(Type::OverlayVideoAdd, Kind::kPipVideo),
        added(Type::OverlayVideoCopy, Kind::kPipImage),
        changed(Type::OverlayVideoSpeed, pip, speedUp),
        changed(Type::OverlayVideoVolume, pip, lower),
        changed(Type::OverlayVideoAdjust, pip, colour),
        changed(
            Type::OverlayImageSmarttingKey,
            [](const JqPlayerManager& film) { return film.overlayVideoArray.back(); }, cutOut),
        added(Type::OverlayImageSmarttingKeyAdd, Kind::kPipImage),
        removed(Type::OverlayVideoDelete, pip),
        changed(Type::OverlayCustomMask, pip, mask),
        changed(Type::OverlayCustomMask2, pip, mask),

        added(Type::MosaicAdd, Kind::kMosaic),
        added(Type::MosaicCopy, Kind::kMosaic),
        removed(Type::MosaicDelete, mosaic),
        changed(Type::MosaicChange, mosaic, moveIt),
        added(Type::DrawingAdd, Kind::kDrawing),
        added(Type::DrawingCopy, Kind::kDrawing),
        changed(Type::DrawingEditFade, drawing, enter),
        changed(Type::DrawingEditFade2, drawing, enter),
        removed(Type::DrawingDelete, drawing),

        changed(Type::StickerStartTimeChange, sticker, retime),
        changed(Type::StickerEndTimeChange, pip, retime),
        changed(Type::StickerRect, sticker, moveIt),
        changed(Type::StickerRect, first(&JqFilm::customWarterMarkArray), moveIt),
        changed(Type::StickerRotate, sticker, turn),
        changed(Type::ClipGestureRotate, clip, turn),
        changed(Type::KeyFrame, clip, animate),
        changed(Type::KeyFrame2, sticker, animate),
        changed(Type::VideoCustomMask, clip, mask),
        removed(Type::SwitchClipDelete, clip),
        added(Type::SwitchOverlayVideoAdd, Kind::kPipVideo),
        added(Type::SwitchOverlayClipAdd, Kind::kVideo),
        removed(Type::SwitchOverlayVideoDelete, pip),
        changed(Type::OverlayOpacity, sticker, [](auto& item) { item.setClipAlpha(0.3); }),
        changed(Type::AudioSeparation, clip, separate),
        changed(Type::AudioRecovery, clip, separate),

        replaced(Type::MusicReplace, music, Kind::kMusic),
        replaced(Type::OverlayReplace, sticker, Kind::kSticker),
        replaced(Type::MosaicChange, mosaic, Kind::kMosaic),
        replaced(Type::EffectReplace, fx, Kind::kFx),
        replaced(Type::OverlayEditFXText, text, Kind::kFxSubtitle),
        replaced(Type::OverlayEditFXText, fxText, Kind::kSubtitle),
        added(Type::EffectAdd, Kind::kFx),
        added(Type::EffectCopy, Kind::kFx),
        removed(Type::EffectDelete, fx),
        changed(Type::EffectMusicChange, fx, lower),
        changed(Type::FxAdjustParam, fx,
                [](auto& item) {
                    ASSERT_FALSE(item.paramAdjustArray.empty());
                    item.paramAdjustArray[0]->adjustValue = 0.2;
                    item.fxAdjustParamWithParamModel(*item.paramAdjustArray[0]);
                }),

        {Type::ClipSplit2,
         [](EditedFilm& f) {
             f.history.recordeEveryThingChangedWithType(Type::ClipSplit2, clip(f.film), f.film);
             EXPECT_TRUE(f.film.splitVideoClip(0.8, clip(f.film)));
         }},
        // Another clip goes where one was cut in two.
        {Type::ClipSplit,
         [](EditedFilm& f) {
             f.history.recordeEveryThingChangedWithType(Type::ClipSplit, clip(f.film), f.film);
             EXPECT_TRUE(f.film.splitVideoClip(0.8, clip(f.film)));
             f.film.insertClip(EditedFilm::make(Kind::kVideo), 1);
             f.history.recordeClipAddRatedWithCurrentMediaObjIndex(1, 1);
         }},
        {Type::MusicSplit,
         [=](EditedFilm& f) {
             const Clip first = music(f.film);
             f.moveRows(Kind::kMusic, 1, 1);
             const Clip second = f.film.splitAudioClip(0.5, first);
             second->indexPath->row = 1;
             f.history.recordeEveryThingChangedWithType(Type::MusicSplit, first, f.film);
         }},
        {Type::OverlayVideoSplit,
         [=](EditedFilm& f) {
             const Clip first = pip(f.film);
             f.history.recordeEveryThingChangedWithType(Type::OverlayVideoSplit, first, f.film);
             f.moveRows(Kind::kPipVideo, 1, 1);
             const Clip second = f.film.copyClipWith(first);
             second->indexPath->row = 1;
             first->setClipTrimout(0.5);
             first->setClipInTrackOut(0.5);
             second->setClipTrimin(0.5);
             second->setClipInTrackIn(0.5);
         }},
        {Type::ClipReverse, [](EditedFilm& f) { f.reverse(Type::ClipReverse, clip(f.film)); }},
        {Type::OverlayVideoReverse,
         [=](EditedFilm& f) { f.reverse(Type::OverlayVideoReverse, pip(f.film)); }},

        {Type::ClipIndexPathChange,
         [](EditedFilm& f) {
             f.history.recordeStickerIndexPathChangedWithCurrentMediaObj(clip(f.film), {0, {0, 0}},
                                                                         {2, {0, 2}}, f.film);
             f.film.exchangeClipAtIndex(2, 0, true);
         }},
        {Type::StickerIndexPathChange,
         [=](EditedFilm& f) {
             const Clip item = sticker(f.film);
             f.history.recordeStickerIndexPathChangedWithCurrentMediaObj(
                 item, {0, {Kind::kSticker + 1, 0}, 0, 1}, {0, {20, 0}, 1, 2}, f.film);
             item->indexPath = lumbrey::IndexPath{19, 0};
             item->setClipInTrackIn(1);
             item->setClipInTrackOut(2);
         }},
        {Type::TextToAudio,
         [=](EditedFilm& f) {
             const Clip item = text(f.film);
             f.history.recordeTextToAudioChangeWithCurrentTextClip(item, f.add(Kind::kDub), {}, {},
                                                                   f.film, false);
             item->setClipInTrackOut(1.7);
         }},
        {Type::AudioToText,
         [=](EditedFilm& f) {
             const Clips old{f.film.subTitleArray.back()};
             f.film.removeClip(old[0]);
             const Clip made = f.film.addSubTitleWithText("said");
             EditedFilm::place(made, 3);
             f.history.recordeAudioToTextWithDeleteTextObjArray(old, {made});
         }},
        {Type::BatchAudioToText,
         [](EditedFilm& f) {
             const Clips old{f.film.subTitleArray.back()};
             f.film.removeClip(old[0]);
             f.history.recordeAudioToTextWithDeleteBatchArray(old);
         }},
        {Type::CanvasChange,
         [](EditedFilm& f) {
             f.history.recordeEveryThingChangedWithType(Type::CanvasChange, nullptr, f.film);
             f.film.proportionType = 3;
         }},

        {Type::TransitionChange,
         [=](EditedFilm& f) {
             f.tellOfTransition(Type::TransitionChange, transition(f.film));
             f.film.addTransition(EditedFilm::join("other"), 0);
         }},
        {Type::TransitionAdd,
         [](EditedFilm& f) {
             f.tellOfTransition(Type::TransitionAdd,
                                f.film.addTransition(EditedFilm::join("other"), 1));
         }},
        {Type::TransitionDelete,
         [=](EditedFilm& f) {
             f.tellOfTransition(Type::TransitionDelete, transition(f.film));
             f.film.removeTransitionClip(transition(f.film));
         }},
        {Type::TransitionApplyToAll,
         [=](EditedFilm& f) {
             f.tellOfTransition(Type::TransitionApplyToAll, transition(f.film));
             for (int i = 0; i < 3; ++i) f.film.addTransition(EditedFilm::join("other"), i);
         }},
        {Type::TransitionChangeDuration,
         [=](EditedFilm& f) {
             f.tellOfTransition(Type::TransitionChangeDuration, transition(f.film));
             f.film.adjustTransitionDuration(0.2, transition(f.film));
         }},

        // A clip of the main track becomes a picture in the picture, and the other way round.
        {Type::SwitchOverlayVideoAdd,
         [](EditedFilm& f) {
             const Clip item = clip(f.film);
             f.history.recordeEveryThingChangedWithType(Type::SwitchClipDelete, item, f.film);
             f.film.removeClip(item);
             item->mediaType = Kind::kPipVideo;
             f.film.insertClipAtLast(item);
             EditedFilm::place(item, 3);
             f.history.recordeEveryThingChangedWithType(Type::SwitchOverlayVideoAdd, item, f.film);
         }},
        {Type::SwitchOverlayClipAdd,
         [=](EditedFilm& f) {
             const Clip item = pip(f.film);
             f.history.recordeEveryThingChangedWithType(Type::SwitchOverlayVideoDelete, item,
                                                        f.film);
             f.remove(item);
             item->mediaType = Kind::kVideo;
             item->setClipPositionToZero({0, 0});
             f.film.insertClip(item, 1);
             f.history.recordeEveryThingChangedWithType(Type::SwitchOverlayClipAdd, item, f.film);
         }},
        {Type::MusicAdd,
         [=](EditedFilm& f) {
             f.history.recordeEveryThingChangedWithType(Type::AudioSeparation, clip(f.film),
                                                        f.film);
             separate(*clip(f.film));
             f.history.recordeEveryThingChangedWithType(Type::MusicAdd, f.add(Kind::kMusic),
                                                        f.film);
         }},

        {Type::AddTheme,
         [](EditedFilm& f) {
             f.history.recordeEveryThingChangedWithType(Type::AddTheme, nullptr, f.film);
             f.addTheme();
         }},
        themed(Type::AddTheme, [](EditedFilm& f) { f.removeTheme(); }),
        themed(Type::ThemeClipStatus, [](EditedFilm& f) { f.film.trackHeader = "Other"; }),
        themed(Type::ThemeClipStatus2, [](EditedFilm& f) { f.film.trackHeaderFlag = false; }),
        themed(Type::ThemeClipStatus3, [](EditedFilm& f) { f.film.trackTail = "Other"; }),
        themed(Type::ThemeClipStatus4, [](EditedFilm& f) { f.film.trackTailFlag = false; }),
        themed(Type::ThemeOverlayText, [](EditedFilm& f) { f.film.trackTail = "Other"; }),
        inTheme(changed(Type::ThemeOverlayText, themeText,
                        [](auto& item) { item.setClipText("Other"); })),
        inTheme(changed(Type::ThemeOverlayEditFont, themeText,
                        [](auto& item) { item.setTextFontSize(20); })),
        inTheme(changed(Type::ThemeOverlayEditTextColor, themeText, paint)),
        onThemed(removed(Type::ClipDelete, clip)),
        onThemed(added(Type::ClipAddClip, Kind::kImage)),
        onThemed(changed(Type::ClipTrim, clip, [](auto& item) { item.setClipTrimin(0.75); })),
        onThemed(changed(Type::ClipDuration, photo, [](auto& item) { item.setMinDuration(1.5); })),
    };
}

TEST(History, BringsBackEveryKindOfEdit) {
    std::unique_ptr<EditedFilm> f;
    bool hasTheme = false;
    std::string start;
    std::vector<uint8_t> startFrame;
    const char* only = std::getenv("KIND");
    for (const Row& row : rows()) {
        if (only && std::atoi(only) != row.type) continue;
        if (!f || f->archive() != start || hasTheme != row.hasTheme) {
            hasTheme = row.hasTheme;
            f = std::make_unique<EditedFilm>(hasTheme);
            startFrame = f->frame();
            start = f->archive();
        }
        SCOPED_TRACE("kind " + std::to_string(row.type));
        row.edit(*f);
        const std::string edited = f->archive();
        const auto editedFrame = f->frame();
        EXPECT_NE(edited, start);
        const size_t steps = f->history.undoDataArray.size();
        for (int round = 0; round < 2; ++round) {
            f->undo();
            EXPECT_EQ(difference(start, f->archive()), "");
            EXPECT_TRUE(editedFrame == startFrame || f->frame() == startFrame);
            f->redo();
            EXPECT_EQ(difference(edited, f->archive()), "");
            EXPECT_TRUE(editedFrame == startFrame || round > 0 || f->frame() == editedFrame);
            EXPECT_EQ(f->history.undoDataArray.size(), steps);
        }
        f->undo();
        f->history.cleanAllDataArray();
    }
}

}  // namespace
