/*
 * Checks that undo and redo bring a film back exactly, by comparing its archive and often its
 * rendered picture before and after. A table of rows pairs each kind of edit with a function that
 * tells the history and changes the film, mostly in that order, since the history has to see the
 * state before a change. Additions are mostly told afterwards, when the item is there. One test
 * walks the table row by row, others follow particular stories or what the host hears, and the
 * last plays long rows drawn by number and shortens a row that fails. The random generator and its
 * switch are shared by the whole table, so a draw has to seed the generator right before its edit
 * runs.
 */
#include "tests/lumbrey/EditedFilm.h"

#include <random>
#include <set>

#include "platform/NotificationCenter.h"

namespace {

// Chance decides about the items and values of edits, where it may.
std::minstd_rand chance;
// While this is false the choices are fixed: the first item and the usual value. It is set to true
// only while play makes its edits, and is false again before the undoing starts.
bool isRandom = false;
// Gives an index below count. A random call divides by count, so count must not be 0; the finders
// below ask only after they have seen that their list isn't empty.
size_t any(size_t count) {
    return isRandom ? chance() % count : 0;
}
double amount(double usual) {
    return isRandom ? double(chance() % 80 + 10) / 100 : usual;
}

// One kind of edit, as a host makes it.
struct Row {
    // The kind that the history is told, which also names the row in failure messages.
    int type;
    std::function<void(EditedFilm&)> edit;
    // Asks for a film that starts with a theme. The table test heeds it; random rows start from a
    // themed film in any case.
    bool hasTheme = false;
};

// An item is changed; the history hears of it before.
using Find = std::function<Clip(const JqPlayerManager&)>;
// The item is looked up when the edit runs, not when the table is built, as each film has its own
// items. Where there is none, nothing is told and nothing changes, so the number of steps stays
// the same and play can pass over the draw. The lambda copies the finder and the change, because
// it outlives the arguments.
Row changed(int type, const Find& find, const std::function<void(JqPlayerClip&)>& change) {
    return {type, [=](EditedFilm& f) {
                const Clip item = find(f.film);
                if (!item) return;
                f.history.recordeEveryThingChangedWithType(type, item, f.film);
                change(*item);
            }};
}
// An item is exchanged for another one of a kind.
Row replaced(int type, const Find& find, int kind) {
    return {type, [=](EditedFilm& f) {
                const Clip item = find(f.film);
                if (!item) return;
                f.history.recordeEveryThingChangedWithType(type, item, f.film);
                const Clip other = EditedFilm::make(kind);
                // The index is read while the old item is still in its list, and the new one goes
                // in there before the old one leaves. It also takes over the lane and row, so the
                // exchange keeps the place both in the list and on the screen.
                f.film.insertClip(other, f.film.findIndexClipInArray(item));
                EditedFilm::place(other, 1);
                other->indexPath = item->indexPath;
                f.film.removeClip(item);
            }};
}
// Other edits, of an item or of the whole film.
using Edit = std::function<void(EditedFilm&, const Clip&)>;
// Tells the history nothing itself. It is for edits that must be told after the change, through
// another method of the history or with more than one record, so the edit passed in has to do the
// telling.
Row found(int type, const Find& find, const Edit& edit) {
    return {type, [=](EditedFilm& f) {
                if (const Clip item = find(f.film)) edit(f, item);
            }};
}
// Records first and edits then. An empty finder means that the edit concerns the whole film: the
// history and the edit get a null item. A finder that is there but finds nothing makes the row do
// nothing, which is a different case.
Row told(int type, const Find& find, const Edit& edit) {
    return {type, [=](EditedFilm& f) {
                const Clip item = find ? find(f.film) : nullptr;
                if (find && !item) return;
                f.history.recordeEveryThingChangedWithType(type, item, f.film);
                edit(f, item);
            }};
}
// An empty function, which told can tell apart from a finder without a result. Calling it would
// throw, so it must not be given to changed, found or removed, which call their finder unasked.
const Find nobody;

// Only asks for a themed film. Unlike onThemed, it doesn't apply the theme again after the edit,
// so a change made to one of the theme's own items stays as it was made.
Row inTheme(Row row) {
    row.hasTheme = true;
    return row;
}
// The same where the film has a theme, which the host lets follow.
Row onThemed(const Row& row) {
    // The steps are counted around the edit: where it recorded nothing, for want of an item, the
    // theme is left alone too. The same goes for an edit after which the film has no theme model.
    // The edit is copied into the lambda, since the row passed in is mostly a temporary.
    return {row.type,
            [edit = row.edit](EditedFilm& f) {
                const size_t steps = f.steps();
                edit(f);
                if (f.film.themeModel && f.steps() > steps)
                    f.film.reloadCurrentTheme(f.film.themePath);
            },
            true};
}
// The host lets the theme follow before it tells of the clips that it has added.
Row toldAfterTheme(int type, const std::function<Clip(EditedFilm&)>& add) {
    // Here the record comes last, after the clip and the renewed theme. The history thus first
    // sees the film when the theme has already reacted to the clip, and has to work out the state
    // before both. The place of the clip is asked after the reload, so it is the one that holds at
    // the time of the record.
    return {type,
            [=](EditedFilm& f) {
                const Clip made = add(f);
                f.film.reloadCurrentTheme(f.film.themePath);
                if (type == Type::ClipAddClip)
                    f.history.recordeClipAddClipWithCurrentMediaObjIndex(f.placeOf(made), 1,
                                                                         f.film);
                else
                    f.history.recordeEveryThingChangedWithType(type, made, f.film);
            },
            true};
}
// For edits of the film's theme settings, such as its header text: the history hears of the kind
// with a null item, the setting changes, and then the theme is applied again.
Row themed(int type, const std::function<void(JqPlayerManager&)>& edit) {
    return onThemed(told(type, nobody, [=](EditedFilm& f, const Clip&) { edit(f.film); }));
}
// The history hears of a new item as soon as it is there.
Row added(int type, int kind) {
    return {type, [=](EditedFilm& f) {
                // Keeps long random rows from filling a list without end: with eight entries in
                // it, nothing is added or recorded. The item made in the condition only serves to
                // find the list of its kind and isn't put into the film. The one that counts comes
                // from add, which runs before the history is called, as it is an argument of that
                // call.
                constexpr size_t kMany = 8;
                if (f.film.getMediaArrayWithClip(EditedFilm::make(kind)).size() < kMany)
                    f.history.recordeEveryThingChangedWithType(type, f.add(kind), f.film);
            }};
}
Row removed(int type, const Find& find) {
    return {type, [=](EditedFilm& f) {
                const Clip item = find(f.film);
                // The last entry of a list stays, so that later edits in a random row still find
                // something to work on. The main track counts photos and videos together, as both
                // are in one list.
                if (!item || f.film.getMediaArrayWithClip(item).size() < 2) return;
                f.history.recordeEveryThingChangedWithType(type, item, f.film);
                f.remove(item);
            }};
}

// An item of a list; null where it has none of the kind.
Find one(Clips JqFilm::*list, int kind = -1) {
    // Works on a copy of the list, because the film is const and entries of other kinds are
    // erased. The index is then drawn among those that are left. With the default kind of -1
    // nothing is erased.
    return [=](const JqPlayerManager& film) -> Clip {
        Clips items = film.*list;
        std::erase_if(items,
                      [=](const Clip& item) { return kind >= 0 && item->mediaType != kind; });
        return items.empty() ? nullptr : items[any(items.size())];
    };
}
// The first video of the main track, or one drawn by chance. It is looked up anew at each call, so
// after an undo it finds the object that is then in the film.
const Find clip = one(&JqFilm::videoArray, Kind::kVideo);
const Find photo = one(&JqFilm::videoArray, Kind::kImage);

// A time on the film's track, not in the clip's file: a clip that starts at 2 and lasts 4 gives 4,
// wherever its trim begins.
double middle(const Clip& item) {
    return item->clipInTrackIn() + item->duration() / 2;
}
// Gives Other0 without chance and one of Other0 to Other8 with it. In a random row the text may
// thus be the one that is already there.
std::string otherText() {
    return "Other" + std::to_string(any(9));
}

const auto moveIt = [](JqPlayerClip& item) {
    item.setClipPositionToZero({amount(0.3), amount(0.4)});
};
// Each call makes its own key frame, so two items never share one through this edit.
const auto animate = [](JqPlayerClip& item) {
    const auto frame = std::make_shared<JqKeyFrameModel>();
    frame->keyFrame_ClipScale = 0.5;
    item.setKeyFrameArray({frame});
};

// Builds the whole table: first the finders, then the changes that several rows share, then the
// rows. Nothing is drawn here, as the calls to any and amount sit inside the lambdas and run with
// the edit. Rows for a themed film stand together at the end, so the table test needs to change
// the kind of film just once. Inserting or moving a row changes which edit a number stands for in
// the random test.
std::vector<Row> rows() {
    const Find music = one(&JqFilm::musicArray), dub = one(&JqFilm::dubArray);
    const Find pip = one(&JqFilm::overlayVideoArray, Kind::kPipVideo),
               sticker = one(&JqFilm::stickerArray);
    const Find text = one(&JqFilm::subTitleArray), drawing = one(&JqFilm::drawingStickerArray);
    const Find fxText = one(&JqFilm::fxSubTitleArray), fx = one(&JqFilm::fxArray);
    const Find themeText = one(&JqFilm::themeHTTextArray, Kind::kFxSubtitle);
    const Find transition = one(&JqFilm::transitionArray);
    const Find themeClip = one(&JqFilm::themeHeadandTailArray);
    const Find moving = one(&JqFilm::dynSubTitleArray), mosaic = one(&JqFilm::mosaicArray);
    // Takes the last entry and not one by chance, so that rows can aim at this particular music
    // item.
    const Find openMusic = [](const JqPlayerManager& film) {
        return film.musicArray.empty() ? nullptr : film.musicArray.back();
    };
    const auto trim = [](JqPlayerClip& item) { item.setClipTrimin(amount(0.75)); };
    const auto lengthen = [](JqPlayerClip& item) { item.setMinDuration(amount(1.5) + 0.5); };
    const auto turnGreen = [](JqPlayerClip& item) { item.setBkColor(lumbrey::Color{0, 1, 0, 1}); };
    const auto speedUp = [](JqPlayerClip& item) { item.setSpeed(amount(2) + 0.5); };
    // The curve goes from speed 0.5 to speed 2 at the end, where percentTime is 1. The two points
    // are made anew in each call, so that clips changed together by adjustAll don't hold the same
    // ones.
    const auto bendSpeed = [](JqPlayerClip& item) {
        const auto begin = std::make_shared<JqSpeedModel>(), end = std::make_shared<JqSpeedModel>();
        begin->speedValue = 0.5, end->speedValue = 2, end->percentTime = 1;
        item.setMediaCurveSpeedArray({{begin, end}});
    };
    const auto lower = [](JqPlayerClip& item) { item.setVolume(amount(0.3)); };
    const auto colour = [](JqPlayerClip& item) {
        item.setHue(amount(0.4));
        item.setHighlight(0.6);
        item.setContrast(0.3);
    };
    // Turns by 37.8 in the plain table, and by about 3.8 to 33.6 in a random row.
    const auto turn = [](JqPlayerClip& item) { item.setClipRotate(37.8 * amount(1)); };
    const auto mask = [](JqPlayerClip& item) {
        item.setOverlayMaskType(2);
        item.setOverlayMaskCenter({0.4, 0.6});
        item.setOverlayMaskRectSize({0.3, 0.7});
        item.setOverlayMaskGradient(0.1);
        item.setOverlayBlendType(3);
        item.setClipAlpha(0.7);
    };
    // Sets three things that belong together: the picture without its background, the clip's own
    // path, which becomes that same picture, and the state. Undo has to bring back all of them,
    // not just the path.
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
    // Used for music, stickers and pictures in the picture alike. Only an item with a trim
    // duration gets another trim; all of them are then put on the track from 0.25 to 1.25.
    const auto retime = [](JqPlayerClip& item) {
        if (item.clipTrimDuration() > 0) item.setClipTrimin(0.5);
        item.setClipInTrackIn(0.25);
        item.setClipInTrackOut(1.25);
    };
    // Exchanges the clip's own file along with the voice settings. The next one leaves that file
    // as it is and sets a converted path beside it, so the two ask the history to keep different
    // fields.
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
    // Tells the history of just one clip, though the change goes to all clips of the main track or
    // to those of one kind. The history must keep the others from the kind of edit alone. A media
    // type of -1 stands for all; with kVideo, for instance, photos stay untouched. The record is
    // made even where no video is found.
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
        changed(Type::ClipScale, clip, [](auto& item) { item.setClipScale(amount(0.5)); }),
        changed(Type::ClipPoint, clip, moveIt),
        changed(Type::ClipTrim, clip, trim),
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
        // The host tells of the copy before it is in the film.
        {Type::ClipCopy,
         [](EditedFilm& f) {
             const Clip copy = EditedFilm::make(Kind::kVideo);
             f.history.recordeEveryThingChangedWithType(Type::ClipCopy, copy, f.film);
             f.film.insertClip(copy, 2);
         }},
        changed(Type::ClipRAndSEdit, clip,
                [](auto& item) {
                    item.setInClipRect({0.1, 0.2, 0.5, 0.5});
                    item.setInClipRotate(12.5);
                    item.currentAspectRatio = 2;
                }),
        changed(Type::ClipDuration, photo, lengthen),
        adjustAll(Type::ClipDurationApplyToAll, lengthen, Kind::kImage),
        changed(Type::ClipSmarttingKey, photo, cutOut),
        changed(Type::ClipImageAnimation, photo,
                [](auto& item) {
                    item.hasAtoB = true;
                    item.clipBScale = 2;
                    item.setAtoBAnimation();
                }),
        added(Type::ClipAddClip, Kind::kImage),
        found(Type::ClipAddClip, clip,
              [](EditedFilm& f, const Clip& item) {
                  // Both new clips are inserted with the same index, the photo first, and the
                  // history is told afterwards with that index and a count of 2. They make one
                  // step, so a single undo has to take out both.
                  const int place = f.placeOf(item);
                  for (const int kind : {Kind::kImage, Kind::kVideo})
                      f.film.insertClip(EditedFilm::make(kind), place);
                  f.history.recordeClipAddClipWithCurrentMediaObjIndex(place, 2, f.film);
              }),
        changed(Type::CustomWatermarkClip, one(&JqFilm::customWarterMarkArray), moveIt),
        {Type::CustomWatermark,
         [](EditedFilm& f) {
             // Told without an item, unlike the row above it, since the edit removes an entry of
             // the watermark list.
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
        {Type::MusicCopy,
         [](EditedFilm& f) {
             // The music is added while the arguments are worked out, so it is in the film when
             // the history hears of it.
             f.history.recordeMediaObjCopyWithCurrentObj(f.add(Kind::kMusic), 0, f.film, true);
         }},
        changed(Type::MusicMetaphone, dub, changeVoice),
        removed(Type::MusicDelete, music),
        removed(Type::MusicDelete, openMusic),
        changed(Type::MusicTrim, openMusic, trim),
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
        changed(Type::OverlayEditTextAlphaValue, text,
                [](auto& item) { item.setClipAlpha(amount(0.3)); }),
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
        // A photo keeps the length that it came with.
        {Type::OverlayVideoAdd,
         [](EditedFilm& f) {
             const Clip item = f.film.addPIPWithFilePath(EditedFilm::picture({1, 1, 1, 1}), false);
             f.history.recordeEveryThingChangedWithType(Type::OverlayVideoAdd, item, f.film);
         }},
        added(Type::OverlayVideoCopy, Kind::kPipImage),
        changed(Type::OverlayVideoSpeed, pip, speedUp),
        changed(Type::OverlayVideoVolume, pip, lower),
        changed(Type::OverlayVideoAdjust, pip, colour),
        changed(Type::OverlayImageSmarttingKey, one(&JqFilm::overlayVideoArray, Kind::kPipImage),
                cutOut),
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
        changed(Type::StickerRect, one(&JqFilm::customWarterMarkArray), moveIt),
        changed(Type::StickerRotate, sticker, turn),
        changed(Type::ClipGestureRotate, clip, turn),
        changed(Type::KeyFrame, clip, animate),
        changed(Type::KeyFrame2, sticker, animate),
        changed(Type::VideoCustomMask, clip, mask),
        removed(Type::SwitchClipDelete, clip),
        added(Type::SwitchOverlayVideoAdd, Kind::kPipVideo),
        added(Type::SwitchOverlayClipAdd, Kind::kVideo),
        removed(Type::SwitchOverlayVideoDelete, pip),
        changed(Type::OverlayOpacity, sticker, [](auto& item) { item.setClipAlpha(amount(0.3)); }),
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
                    // Guards the access to the first entry below. A failing assertion leaves only
                    // this lambda, and the test that runs the row goes on.
                    ASSERT_FALSE(item.paramAdjustArray.empty());
                    item.paramAdjustArray[0]->adjustValue = 0.2;
                    item.fxAdjustParamWithParamModel(*item.paramAdjustArray[0]);
                }),

        told(Type::ClipSplit2, clip,
             [](EditedFilm& f, const Clip& item) { f.film.splitVideoClip(middle(item), item); }),
        // Another clip goes where one was cut in two.
        told(Type::ClipSplit, clip,
             [](EditedFilm& f, const Clip& item) {
                 // A cut that isn't possible ends the edit here. Otherwise the new clip goes right
                 // behind the first half, before the second one, and is told in a record of its
                 // own. The cut and the added clip make two records, but one undo takes back both.
                 if (!f.film.splitVideoClip(middle(item), item)) return;
                 const int place = f.placeOf(item) + 1;
                 f.film.insertClip(EditedFilm::make(Kind::kVideo), place);
                 f.history.recordeClipAddRatedWithCurrentMediaObjIndex(place, 1, f.film);
             }),
        found(Type::MusicSplit, music,
              [](EditedFilm& f, const Clip& item) {
                  // The history hears of this cut after it is made, the other way round from a
                  // clip of the main track. The second half has to be in its place before the
                  // record, and a cut that yields none must not be recorded.
                  const Clip second = f.film.splitAudioClip(middle(item), item);
                  if (!second) return;
                  f.placeBehind(second, item);
                  f.history.recordeEveryThingChangedWithType(Type::MusicSplit, item, f.film);
              }),
        found(Type::OverlayVideoSplit, pip,
              [](EditedFilm& f, const Clip& item) {
                  constexpr double kShort = 0.2;
                  // A piece this short isn't cut, so that repeated cuts in a random row don't end
                  // in halves of almost no length.
                  if (item->duration() < kShort) return;
                  f.history.recordeEveryThingChangedWithType(Type::OverlayVideoSplit, item, f.film);
                  // Cut and end are read before the item is changed, as both halves need the old
                  // times. For an item on the track from 1 to 3 whose trim begins at 0.5, the cut
                  // is at 2 and 1 has been played. The first half is trimmed to end at 1.5, and
                  // the second starts there and covers the track from 2 to 3.
                  const double cut = middle(item), played = cut - item->clipInTrackIn();
                  const double end = item->clipInTrackOut();
                  // Copied while the item still has its full length, so the second half has its
                  // old trim end and needs only a new beginning.
                  const Clip second = f.film.copyClipWith(item);
                  f.placeBehind(second, item);
                  item->setClipTrimout(item->clipTrimin() + played);
                  item->setClipInTrackOut(cut);
                  // Reads the trim end that was just set on the first half, so this has to come
                  // after it. The halves then meet without a gap or a repeated frame.
                  second->setClipTrimin(item->clipTrimout());
                  second->setClipInTrackIn(cut);
                  second->setClipInTrackOut(end);
              }),
        found(Type::ClipReverse, clip,
              [](EditedFilm& f, const Clip& item) { f.reverse(Type::ClipReverse, item); }),
        found(Type::OverlayVideoReverse, pip,
              [](EditedFilm& f, const Clip& item) { f.reverse(Type::OverlayVideoReverse, item); }),

        found(Type::ClipIndexPathChange, clip,
              [](EditedFilm& f, const Clip& item) {
                  // Moves the clip to the end of the main track, or by chance to the place before
                  // the last. The history is told of both places before the exchange, each as an
                  // index and as a path in lane 0.
                  const int from = f.film.findIndexClipInArray(item);
                  const int to = int(f.film.videoArray.size()) - 1 - int(any(2));
                  f.history.recordeStickerIndexPathChangedWithCurrentMediaObj(
                      item, {from, {0, from}}, {to, {0, to}}, f.film);
                  f.film.exchangeClipAtIndex(to, from, true);
              }),
        found(Type::StickerIndexPathChange, sticker,
              [](EditedFilm& f, const Clip& item) {
                  // The history gets lanes that are one higher than the item's own, because the
                  // host counts the main track as a lane as well. The item must have a lane, as
                  // its path is read without a check.
                  const auto [section, row] = *item->indexPath;
                  f.history.recordeStickerIndexPathChangedWithCurrentMediaObj(
                      item, {0, {section + 1, row}, item->clipInTrackIn(), item->clipInTrackOut()},
                      {0, {section + 2, row}, 1, 2}, f.film);
                  // Rows behind the sticker in its old lane are moved by -1, into the place that
                  // it leaves.
                  f.moveRows(Kind::kSticker, {section, row + 1}, -1);
                  // The lane depends on the number of steps, so stickers that are moved at
                  // different steps don't meet in row 0 of the same lane.
                  const int ownLane = 100 + int(f.steps());
                  item->indexPath = lumbrey::IndexPath{ownLane, 0};
                  item->setClipInTrackIn(1);
                  item->setClipInTrackOut(2);
              }),
        found(Type::TextToAudio, text,
              [](EditedFilm& f, const Clip& item) {
                  // The spoken sound is already in the film when this is recorded, but the text is
                  // made longer only afterwards. So the record sees the old end of the text, and
                  // undo must bring that back and take the sound out.
                  f.history.recordeTextToAudioChangeWithCurrentTextClip(item, f.add(Kind::kDub), {},
                                                                        {}, f.film, false);
                  item->setClipInTrackOut(item->clipInTrackOut() + 0.3);
              }),
        found(Type::AudioToText, text,
              [](EditedFilm& f, const Clip& item) {
                  // Told after both changes: the old text is gone and the new one is placed when
                  // the record is made. The history therefore can't look up the removed text in
                  // the film and gets both as lists.
                  f.film.removeClip(item);
                  const Clip made = f.film.addSubTitleWithText("said");
                  EditedFilm::place(made, 3);
                  made->indexPath.reset();
                  f.history.recordeAudioToTextWithDeleteTextObjArray({item}, {made});
              }),
        found(Type::BatchAudioToText, text,
              [](EditedFilm& f, const Clip& item) {
                  f.film.removeClip(item);
                  f.history.recordeAudioToTextWithDeleteBatchArray({item});
              }),
        told(Type::CanvasChange, nobody,
             [](EditedFilm& f, const Clip&) { f.film.proportionType = 3 + int(any(4)); }),

        told(Type::TransitionChange, transition,
             [](EditedFilm& f, const Clip& item) {
                 // The new transition is added at the index of the old one, without removing that
                 // first.
                 f.film.addTransition(EditedFilm::join("other"), item->clipTransitionIndex);
             }),
        found(Type::TransitionAdd, photo,
              [](EditedFilm& f, const Clip& item) {
                  // Skips a photo that already has a transition, and the last clip, which has no
                  // next one to join. As nothing is recorded then, the row has no effect.
                  // Otherwise the transition is made first, because the history is given the
                  // object itself.
                  if (f.film.getTransitionClip(item) || item == f.film.videoArray.back()) return;
                  const Clip made =
                      f.film.addTransition(EditedFilm::join("other"), f.placeOf(item));
                  f.history.recordeTransitionChangedWithType(Type::TransitionAdd, made, f.film, 0);
              }),
        told(Type::TransitionDelete, transition,
             [](EditedFilm& f, const Clip& item) { f.film.removeTransitionClip(item); }),
        told(Type::TransitionApplyToAll, transition,
             [](EditedFilm& f, const Clip&) {
                 // Each clip but the last gets a new transition, as one joins a clip to the next.
                 for (const Clip& item : f.film.videoArray)
                     if (item != f.film.videoArray.back())
                         f.film.addTransition(EditedFilm::join("other"), f.placeOf(item));
             }),
        told(Type::TransitionChangeDuration, transition,
             [](EditedFilm& f, const Clip& item) {
                 // Sets 0.1 in the plain table and up to 0.445 by chance.
                 f.film.adjustTransitionDuration(amount(0.2) / 2, item);
             }),

        // A clip of the main track becomes a picture in the picture, and the other way round.
        told(Type::SwitchClipDelete, clip,
             [](EditedFilm& f, const Clip& item) {
                 // The clip leaves the main track while it still has its old kind, and is put back
                 // under the new one. The same object is in both records, one for leaving and one
                 // for arriving, and the two have to be undone together. An undo that brought back
                 // its place but not its kind would leave it in the wrong list.
                 f.film.removeClip(item);
                 item->mediaType = Kind::kPipVideo;
                 f.film.insertClipAtLast(item);
                 EditedFilm::place(item, 3);
                 item->indexPath.reset();  // in no lane
                 f.history.recordeEveryThingChangedWithType(Type::SwitchOverlayVideoAdd, item,
                                                            f.film);
             }),
        told(Type::SwitchOverlayVideoDelete, pip,
             [](EditedFilm& f, const Clip& item) {
                 // The way back: the item is removed as an overlay before its kind changes. It
                 // also gives up its own position and lane, and enters the main track at index 1.
                 f.remove(item);
                 item->mediaType = Kind::kVideo;
                 item->indexPath.reset();  // nor is the main track a lane
                 item->setClipPositionToZero({0, 0});
                 f.film.insertClip(item, 1);
                 f.history.recordeEveryThingChangedWithType(Type::SwitchOverlayClipAdd, item,
                                                            f.film);
             }),
        told(Type::AudioSeparation, clip,
             [=](EditedFilm& f, const Clip& item) {
                 // The clip is changed and the music added after the first record, and the music
                 // is told in a second one. Undo must take both back.
                 separate(*item);
                 f.history.recordeEveryThingChangedWithType(Type::MusicAdd, f.add(Kind::kMusic),
                                                            f.film);
             }),

        told(Type::AddTheme, nobody, [](EditedFilm& f, const Clip&) { f.addTheme(); }),
        onThemed(told(Type::AddTheme, nobody, [](EditedFilm& f, const Clip&) { f.removeTheme(); })),
        themed(Type::ThemeClipStatus, [](auto& film) { film.trackHeader = otherText(); }),
        themed(Type::ThemeClipStatus2,
               [](auto& film) { film.trackHeaderFlag = !film.trackHeaderFlag; }),
        themed(Type::ThemeClipStatus3, [](auto& film) { film.trackTail = otherText(); }),
        themed(Type::ThemeClipStatus4,
               [](auto& film) { film.trackTailFlag = !film.trackTailFlag; }),
        themed(Type::ThemeOverlayText, [](auto& film) { film.trackTail = otherText(); }),
        onThemed({Type::ThemeOverlayText,
                  [](EditedFilm& f) {
                      // The old header text is kept from the exchange, because the history hears
                      // of it only after the theme has been applied with the new one. By then the
                      // film itself no longer has it.
                      const std::string header = std::exchange(f.film.trackHeader, otherText());
                      f.film.reloadCurrentTheme(f.film.themePath);
                      f.history.recordeThemeTextChangedWithType(Type::ThemeOverlayText, header,
                                                                f.film.trackTail, nullptr, f.film);
                  }}),
        inTheme(changed(Type::ThemeOverlayEditFont, themeText,
                        [](auto& item) { item.setTextFontSize(20 * amount(1)); })),
        inTheme(changed(Type::ThemeOverlayEditTextColor, themeText, paint)),
        inTheme(changed(Type::ClipDuration, themeClip, lengthen)),
        inTheme(told(Type::ClipDelete, themeClip,
                     [](EditedFilm& f, const Clip& item) { f.film.removeClip(item); })),
        onThemed(removed(Type::ClipDelete, clip)),
        onThemed(added(Type::ClipAddClip, Kind::kImage)),
        toldAfterTheme(Type::ClipAddClip, [](EditedFilm& f) { return f.add(Kind::kImage); }),
        toldAfterTheme(Type::ClipCopy,
                       [](EditedFilm& f) { return f.film.copyClipWith(f.film.videoArray[0]); }),
        onThemed(changed(Type::VideoAudioConvert, clip, [](auto& item) { item.setTempo(50); })),
        onThemed(changed(Type::ClipTrim, clip, trim)),
        onThemed(changed(Type::ClipDuration, photo, lengthen)),
    };
}

// The last edit, undone and made again, leads to the same films.
void expectBackAndForth(EditedFilm& f, const std::string& start) {
    // The start is the archive from before the last edit. Undo must lead there and redo back to
    // the edited film, and the film is left in its edited state. A caller that wants the start
    // again has to undo once more.
    const std::string edited = f.archive();
    f.undo();
    EXPECT_EQ(difference(start, f.archive()), "");
    f.redo();
    EXPECT_EQ(difference(edited, f.archive()), "");
}

TEST(History, BringsBackEveryKindOfEdit) {
    std::unique_ptr<EditedFilm> f;
    bool hasTheme = false;
    std::string start;
    std::vector<uint8_t> startFrame;
    for (const Row& row : rows()) {
        // The film is used again for as long as it is back at its start, which saves making one
        // for each row. After a row that leaves a difference, or when a theme is needed or no
        // longer wanted, a new film is made, so one failure doesn't spread to the rows behind it.
        if (!f || f->archive() != start || hasTheme != row.hasTheme) {
            hasTheme = row.hasTheme;
            f = std::make_unique<EditedFilm>(hasTheme);
            // The picture is made before the archive is taken. Should rendering settle anything
            // that the archive holds, the start has it already.
            startFrame = f->frame();
            start = f->archive();
        }
        SCOPED_TRACE("kind " + std::to_string(row.type));
        row.edit(*f);
        const std::string edited = f->archive();
        const auto editedFrame = f->frame();
        // A row that found no item would pass the rest without testing anything, so the edit has
        // to change the film.
        EXPECT_NE(edited, start);
        const size_t steps = f->steps();
        // The second round undoes and repeats what the first redo built, so the records made on
        // the way back and forth are tested as well.
        for (int round = 0; round < 2; ++round) {
            f->undo();
            EXPECT_EQ(difference(start, f->archive()), "");
            // An edit that can't be seen, such as a change of volume, needs no rendering here.
            // Only where the edit altered the picture is the film rendered again and compared.
            EXPECT_TRUE(editedFrame == startFrame || f->frame() == startFrame);
            f->redo();
            EXPECT_EQ(difference(edited, f->archive()), "");
            // The repeated edit is rendered only in the first round; in the second, the archive
            // has to do.
            EXPECT_TRUE(editedFrame == startFrame || round > 0 || f->frame() == editedFrame);
            EXPECT_EQ(f->steps(), steps);
        }
        f->undo();
        // With the film back at its start, the history is emptied too, so the next row doesn't
        // stand on records of this one.
        f->history.cleanAllDataArray();
    }
}

// The theme's header is the user's to change and to remove: a host needn't make the theme anew.
TEST(History, KeepsAHeaderAsTheUserHasIt) {
    EditedFilm f(true);
    // Both lambdas look their clip up at each call, since an edit, a reload or an undo may put
    // other objects into the film.
    const auto first = [&] { return f.film.videoArray[0]; };
    const auto header = [&] { return f.film.mainTrackVideoArray().front(); };
    // The number of steps makes each trim differ. The record is made before the edit, so the first
    // trim is 0.1, the fifth entry gives 0.5 and the last one before the reload 0.8.
    const auto trim = [&] { first()->setClipTrimin(f.steps() * 0.1); };
    // Each entry has a kind, a function for the item and the edit. The item is a function because
    // the header is replaced or removed on the way, and each record needs the one that is there at
    // that moment.
    const std::tuple<int, std::function<Clip()>, std::function<void()>> edits[] = {
        {Type::ClipTrim, first, trim},
        {Type::TransitionChange, [] { return nullptr; },
         [&] { f.film.addTransition(EditedFilm::join("other"), 0); }},
        {Type::ClipDuration, header, [&] { header()->setMinDuration(2.5); }},
        {Type::BackgroundChange, header,
         [&] {
             header()->setBkColor(lumbrey::Color{1, 0, 0, 1});
         }},
        {Type::ClipTrim, first, trim},
        {Type::ClipDelete, header, [&] { f.film.removeClip(header()); }},
        {Type::ClipTrim, first, trim},
        // After these, the host makes the theme anew, and the header is there again.
        {Type::ClipTrim, first,
         [&] {
             trim();
             f.film.reloadCurrentTheme(f.film.themePath);
         }},
        {Type::ClipDelete, header, [&] { f.film.removeClip(header()); }},
        {Type::ClipSpeedApplyToAll, first,
         [&] {
             // Gives each video a speed by its place, so that undo can't pass by setting one
             // common value: place 0 gets 1 and place 2 gets 3.
             for (const Clip& item : f.film.videoArray)
                 if (item->mediaType == Kind::kVideo) item->setSpeed(f.placeOf(item) + 1);
             f.film.reloadCurrentTheme(f.film.themePath);
         }},
    };
    // One archive for each number of steps: entry 0 is the untouched film, and entry n the film
    // after n edits. Undo and redo compare with the entry that the current number of steps points
    // to.
    std::vector<std::string> states{f.archive()};
    for (const auto& [type, item, edit] : edits) {
        f.history.recordeEveryThingChangedWithType(type, item(), f.film);
        edit();
        states.push_back(f.archive());
    }
    for (int round = 0; round < 2; ++round) {
        while (f.steps() > 0) {
            f.undo();
            EXPECT_EQ(difference(states[f.steps()], f.archive()), "") << "undo to " << f.steps();
        }
        while (!f.history.forwardDataArray.empty()) {
            f.redo();
            EXPECT_EQ(difference(states[f.steps()], f.archive()), "") << "redo to " << f.steps();
        }
    }
}

// Another theme, or none, takes along what the user made of this one.
TEST(History, BringsBackAThemeAsTheUserHadIt) {
    // Makes an edit that applies a newly written theme of the given timeline type, over the old
    // one or on a film without any.
    const auto use = [](int timelineType) {
        return [=](EditedFilm& f) {
            f.film.addThemeTimeline(writeTheme(temporaryFile("next")), "A", "B", timelineType);
        };
    };
    // The three ways to lose the current theme: removing it, an ordinary one in its place, and one
    // with fixed lengths. Their position in the array is the number in the trace message.
    const std::function<void(EditedFilm&)> edits[] = {&EditedFilm::removeTheme,
                                                      use(JqPlayerManager::kOrdinary),
                                                      use(JqPlayerManager::kFixedLengths)};
    for (const bool hasTheme : {true, false})
        for (const auto& edit : edits) {
            SCOPED_TRACE(std::to_string(&edit - edits) + (hasTheme ? " after another one" : ""));
            EditedFilm f(hasTheme);
            // Changes of the user's own to music, transition, text and background. The new theme
            // may override them, so the start is archived after them and undo has to bring them
            // back.
            f.film.musicArray.back()->setVolume(0.3);
            f.film.addTransition(EditedFilm::join("other"), 1);
            f.film.subTitleArray[0]->setClipInTrackIn(0.3);  // a header lasts longer
            f.film.videoArray[0]->setBkColor(lumbrey::Color{1, 0, 0, 1});
            const std::string start = f.archive();
            f.history.recordeEveryThingChangedWithType(Type::AddTheme, nullptr, f.film);
            edit(f);
            for (int round = 0; round < 2; ++round) expectBackAndForth(f, start);
        }
}

TEST(History, BringsBackTheTextsBesideTheUsersPictures) {
    EditedFilm f;
    const std::string folder = temporaryFile("texts");
    writeTemplate(folder + "/texts",
                  "<material shader='texture' texture_id='-101' color='1,1,1,1'/>");
    writeText(folder + "/config.json", R"({"effectList": [{"type": 6, "path": "texts",
        "end_time": 99999999, "textPicList": [{"text_content_en": "Sea", "text_width": 2,
        "text_height": 1, "text_scale": 0.5}]}]})");
    f.film.addThemeTimeline(folder, {}, {}, JqPlayerManager::kPictureTexts);
    // Replaces the theme's text with one of the user's. After the undo it must be this one and not
    // the Sea of the template, in the list as well as in the picture.
    f.film.updatePIPText({"Mine"});
    const auto seen = f.frame();
    f.history.recordeEveryThingChangedWithType(Type::AddTheme, nullptr, f.film);
    f.removeTheme();
    f.undo();
    EXPECT_EQ(f.film.pipTextArray, std::vector<std::string>{"Mine"});
    EXPECT_TRUE(f.frame() == seen);
}

// Undo makes them anew, so steps find them by their place.
TEST(History, BringsBackMosaicsThatFollowAPerson) {
    EditedFilm f;
    const Clip clip = f.film.videoArray[0];
    // Adds a mosaic to the clip itself and sets it at a given x. The x serves as its name in this
    // test, since the objects don't last through undo.
    const auto add = [&](double x) {
        const Clip made = clip->addAiMosaicItemWithMeshFile(mesh(), "", 0, 1);
        made->aiMosaicMinInTrackIn = clip->clipInTrackIn();
        made->setClipPositionToZero({x, 0.5});
        return made;
    };
    const auto places = [&] {
        std::vector<double> places;
        for (const Clip& item : clip->aiMosaicArray) places.push_back(item->clipPositionToZero().x);
        return places;
    };
    const auto tell = [&](int type, const Clip& item) {
        f.history.recordeEveryThingChangedWithType(type, item, f.film);
    };
    using Places = std::vector<double>;
    // Filled before each edit, so entry n belongs to n steps. They run from no mosaics to {0.1},
    // {0.1, 0.2}, {0.9, 0.2}, {0.9, 0.3} and at last {0.3}.
    std::vector<Places> states;
    for (const double x : {0.1, 0.2}) {
        states.push_back(places());
        tell(Type::MosaicAdd, add(x));
    }
    states.push_back(places());
    tell(Type::StickerRect, clip->aiMosaicArray[0]);
    clip->aiMosaicArray[0]->setClipPositionToZero({0.9, 0.5});
    states.push_back(places());
    tell(Type::MosaicChange, clip->aiMosaicArray[1]);
    // The exchange of a mosaic: the second one goes and another is added behind the first, so the
    // place in the list stays 1. Only the first removal is preceded by a record, and both changes
    // make one step.
    f.film.removeClip(clip->aiMosaicArray[1]);
    add(0.3);
    states.push_back(places());
    tell(Type::MosaicDelete, clip->aiMosaicArray[0]);
    f.film.removeClip(clip->aiMosaicArray[0]);
    states.push_back(places());
    ASSERT_EQ(states.back(), Places{0.3});
    for (int round = 0; round < 2; ++round) {
        while (f.steps() > 0) {
            f.undo();
            EXPECT_EQ(places(), states[f.steps()]) << "undo to " << f.steps();
        }
        while (!f.history.forwardDataArray.empty()) {
            f.redo();
            EXPECT_EQ(places(), states[f.steps()]) << "redo to " << f.steps();
        }
    }
}

// Each time that this one is applied, it gives the clips other lengths and backgrounds.
TEST(History, BringsBackClipsAsAThemeMadeThem) {
    EditedFilm f;
    f.film.addTransition(EditedFilm::join("other"), 1);
    f.film.addThemeTimeline(
        writeTheme(temporaryFile("fixed"),
                   R"(, "clip_duration": [1000, 1500, 700], "backgroundColor": 3)"),
        {}, {}, JqPlayerManager::kFixedLengths);
    // The film as the theme made it, before the first added clip. The theme has changed lengths
    // and backgrounds by now, and undo must bring back those very values, not the ones that a new
    // application would give.
    const std::string dressed = f.archive();
    toldAfterTheme(Type::ClipAddClip, [](EditedFilm& f) { return f.add(Kind::kVideo); }).edit(f);
    expectBackAndForth(f, dressed);
    f.undo();
    // A background set by the user on top of the theme's. The rows below start from here, so a
    // reload during their undo mustn't lose it.
    f.film.videoArray[2]->setBkColor(lumbrey::Color{1, 0, 0, 1});
    const std::string start = f.archive();
    const Row rows[] = {onThemed(added(Type::ClipAddClip, Kind::kImage)),
                        onThemed(removed(Type::ClipDelete, clip)),
                        onThemed(told(Type::ClipSplit2, clip, [](EditedFilm& f, const Clip& item) {
                            f.film.splitVideoClip(middle(item), item);
                        }))};
    for (const Row& row : rows) {
        SCOPED_TRACE("kind " + std::to_string(row.type));
        row.edit(f);
        expectBackAndForth(f, start);
        // The check leaves the edit in place, so it is undone once more and the next row begins
        // from the same start.
        f.undo();
    }
}

// A transition between photos makes the film longer, and moves the tail with its text.
TEST(History, PutsTheTailsTextBackWithTheTail) {
    EditedFilm f(true);
    for (int i = 0; i < 2; ++i)
        f.film.insertClipAtLast(Session::item(Kind::kImage, EditedFilm::picture({1, 1, 1, 1})));
    f.film.reloadCurrentTheme(f.film.themePath);
    // The start has no transitions, so the one added below is the only thing that lengthens the
    // film.
    f.film.removeClipWithType(Kind::kTransition);
    const std::string start = f.archive();
    // The place before the last clip. The film ends with the two photos inserted above, so the
    // transition joins these.
    const int photo = f.placeOf(f.film.videoArray.back()) - 1;
    const Clip made = f.film.addTransition(EditedFilm::join("other"), photo);
    f.history.recordeTransitionChangedWithType(Type::TransitionAdd, made, f.film, 0);
    expectBackAndForth(f, start);
}

TEST(History, GivesAReversedClipItsNewFilmAgain) {
    EditedFilm f;
    const Clip item = f.film.videoArray[0];
    // Three states: the original, the reversed clip and then another file in its place. After both
    // undos the clip has its first file again, so the redo has to find the reversed film in the
    // history.
    std::vector<std::string> states{f.archive()};
    f.reverse(Type::ClipReverse, item);
    states.push_back(f.archive());
    f.history.recordeEveryThingChangedWithType(Type::ClipExchange, item, f.film);
    item->setClipFilePath(Session::media('b'));
    // The exchange also ends the reversed state. Undo has to restore these two fields together
    // with the path.
    item->reverseStatus = 0;
    item->isReverseVideoType = false;
    states.push_back(f.archive());
    for (const int steps : {1, 0}) {
        f.undo();
        EXPECT_EQ(difference(states[steps], f.archive()), "");
    }
    for (const int steps : {1, 2}) {
        f.redo();
        EXPECT_EQ(difference(states[steps], f.archive()), "");
    }
}

// The second half has to open the file anew.
TEST(History, BringsBackACutOfAFileThatIsGone) {
    for (const int kind : {Kind::kVideo, Kind::kMusic}) {
        SCOPED_TRACE(kind);
        EditedFilm f;
        const std::string path = temporaryFile("gone.mp4");
        std::filesystem::copy_file(Session::media('g'), path);
        const Clip item = Session::item(kind, path);
        f.film.insertClipAtLast(item);
        // The file's part from 0.25 to 1.75 lasts one second at speed 1.5. Its middle is half a
        // second in, which is 0.75 of the file, so the second half begins at 0.25 + 0.75 = 1 and
        // ends at 1.75.
        item->setClipTrimin(0.25);
        item->setClipTrimout(1.75);
        item->setSpeed(1.5);
        if (kind == Kind::kMusic) item->setClipInTrackOut(item->clipInTrackIn() + 1);
        // The file goes before the cut, so the cut, the undo and the redo all have to work without
        // it.
        std::filesystem::remove(path);
        const std::string start = f.archive();

        const double cut = middle(item);
        // A clip is told before it is cut and music after, as in the table.
        if (kind == Kind::kVideo)
            f.history.recordeEveryThingChangedWithType(Type::ClipSplit2, item, f.film);
        const Clip second = kind == Kind::kVideo ? f.film.splitVideoClip(cut, item)
                                                 : f.film.splitAudioClip(cut, item);
        if (kind == Kind::kMusic)
            f.history.recordeEveryThingChangedWithType(Type::MusicSplit, item, f.film);
        ASSERT_TRUE(second);
        EXPECT_NEAR(second->clipTrimin(), 1, 0.01);
        EXPECT_NEAR(second->clipTrimout(), 1.75, 0.01);
        expectBackAndForth(f, start);
    }
}

// A host that tells of an edit without an item, and doesn't make it.
TEST(History, LeavesTheFilmAloneWhereNothingWasEdited) {
    EditedFilm f;
    const Clip nobody;
    const std::string start = f.archive();
    // Undo and redo run once and undo once more, to catch a redo that adds something which a
    // following undo doesn't take back.
    const auto check = [&](const std::string& edit) {
        f.undo();
        f.redo();
        f.undo();
        EXPECT_EQ(difference(start, f.archive()), "") << edit;
    };
    // Goes one past FxAdjustParam, so a number beyond that kind is tried as well. A null item must
    // be harmless for each of them.
    for (int type = 0; type <= Type::FxAdjustParam + 1; ++type) {
        f.history.recordeEveryThingChangedWithType(type, nobody, f.film);
        check("kind " + std::to_string(type));
    }
    f.history.recordeStickerIndexPathChangedWithCurrentMediaObj(nobody, {}, {}, f.film);
    check("moved");
    for (const bool isMoved : {false, true}) {
        f.history.recordeTextToAudioChangeWithCurrentTextClip(nobody, nobody, {}, {}, f.film,
                                                              isMoved);
        check("spoken");
    }
    // An item that was told as added but isn't in the film. Undo must not take out another one
    // instead, and after the round trip the film must be as before.
    const Clip stranger = EditedFilm::make(Kind::kSticker);
    f.history.recordeEveryThingChangedWithType(Type::OverlayAdd, stranger, f.film);
    check("never added");
}

// --- What the host hears ---

// Undo needs few of these, but a host may read them in its action.
TEST(History, DescribesEditsOfItemsToTheHost) {
    EditedFilm f;
    // Makes the record without the edit and returns the newest step, so the test can read what the
    // host would get.
    const auto tell = [&](int type, const Clip& item) {
        f.history.recordeEveryThingChangedWithType(type, item, f.film);
        return f.history.undoDataArray.back();
    };
    const Clip green = f.film.videoArray[2];
    green->setVolume(0.5);
    green->setSpeed(2);

    // With the clip at speed 2 the step says 0.5. Once the clip has a recordVideoSpeed of its own,
    // the step has that value instead.
    EXPECT_EQ(tell(Type::ClipSpeed, green)->recordVideoSpeed, 0.5);
    green->recordVideoSpeed = 3;
    EXPECT_EQ(tell(Type::ClipSpeed, green)->recordVideoSpeed, 3);

    auto step = tell(Type::ClipReverse, green);
    EXPECT_EQ(step->strFilePath, Session::media('g'));
    EXPECT_EQ(step->audioPercent, 0.5);
    EXPECT_EQ(step->startTimeOfTrack, green->clipInTrackIn());
    EXPECT_EQ(step->endTimeOfTrack, green->clipInTrackOut());

    EXPECT_EQ(tell(Type::OverlayEditTextColor, f.film.fxSubTitleArray[0])->strFilePath,
              textPackage());

    const Clip music = f.film.musicArray[1];
    music->audioSoundTouchType = 3;
    // The cut at 2 leaves the halves at index 1 and 2 of the music list. The record is made
    // afterwards with the first half, yet the step points to the second one and names the first as
    // its origin.
    ASSERT_TRUE(f.film.splitAudioClip(2, music));
    step = tell(Type::MusicSplit, music);
    EXPECT_EQ(step->currentIndexFromTrack, 2) << "the second half";
    EXPECT_EQ(step->splitAddObjAtIndex, 1);
    EXPECT_EQ(step->startTimeOfTrack, 2);
    EXPECT_EQ(step->audioSoundTouchType, 3);

    // The host counts the main track as a lane, too.
    const Clip sticker = f.film.stickerArray[1];
    const lumbrey::IndexPath from = *sticker->indexPath, to{1, 0};
    f.history.recordeStickerIndexPathChangedWithCurrentMediaObj(
        sticker, {1, {from.section + 1, from.row}, 1.5, 2.5}, {2, {to.section + 1, to.row}},
        f.film);
    sticker->indexPath = to;
    step = f.history.undoDataArray.back();
    // The step went in with lanes of the host, one higher, but is read here in the film's own
    // counting. Its forward model is the same move seen from the other end, with both paths
    // exchanged.
    f.undo();
    EXPECT_EQ(step->indexPath, from);
    EXPECT_EQ(step->toindexPath, to);
    EXPECT_EQ(step->forwardModel->indexPath, to);
    EXPECT_EQ(step->forwardModel->toindexPath, from);
    EXPECT_EQ(step->forwardModel->toIndexFromTrack, 1);
}

//   red ~ photo | green ~ blue
TEST(History, DescribesTransitionsToTheHost) {
    EditedFilm f;
    // Copies of the lists, so that the clips and transitions can still be named after they have
    // been taken out of the film.
    const Clips clips = f.film.videoArray, joins = f.film.transitionArray;
    // Collects the transition of each part of a step; a null stands for a place without one.
    const auto transitionsOf = [](const auto& step) {
        Clips transitions;
        for (const auto& part : step->applyToAllArray) transitions.push_back(part->deleteMediaObj);
        return transitions;
    };
    const auto undo = [&] {
        f.undo();
        return f.history.forwardDataArray.back();
    };

    // The third clip takes the transition to the fourth along when it goes. The step has to name
    // that transition, so that the host can show it again.
    f.history.recordeEveryThingChangedWithType(Type::ClipDelete, clips[2], f.film);
    f.film.removeClip(clips[2]);
    auto step = undo();
    EXPECT_EQ(step->splitAddObjAtIndex, 3);
    ASSERT_EQ(transitionsOf(step), Clips{joins[1]});
    EXPECT_EQ(step->applyToAllArray[0]->currentIndexFromTrack, 1);

    // For the last clip no transitions are listed; instead the step and its forward model are both
    // marked as the last.
    f.history.recordeEveryThingChangedWithType(Type::ClipDelete, clips[3], f.film);
    f.film.removeClip(clips[3]);
    step = undo();
    EXPECT_EQ(transitionsOf(step), Clips());
    EXPECT_TRUE(step->isLastMediaObj && step->forwardModel->isLastMediaObj);

    const Clip added = f.film.addTransition(EditedFilm::join("other"), 1);
    // The 7 is the host's own number, which the history only has to hand back. The step says that
    // nothing is to be removed while it waits for undo, and its counterpart for redo says the
    // opposite.
    f.history.recordeTransitionChangedWithType(Type::TransitionAdd, added, f.film, 7);
    EXPECT_FALSE(f.history.undoDataArray.back()->isTransitionRemove);
    step = undo();
    EXPECT_TRUE(step->isTransitionRemove);
    EXPECT_EQ(step->forwardModel->deleteMediaObj, added);
    EXPECT_EQ(step->forwardModel->currentIndexOfTrans, 7);

    f.history.recordeEveryThingChangedWithType(Type::TransitionApplyToAll, joins[0], f.film);
    // One entry for each clip, and the last stays null because no transition follows it. The
    // undone step lists the film as it was, {first, null, second, null}, and its forward model
    // lists the three new ones.
    Clips all(clips.size());
    for (int i = 0; i < 3; ++i) all[i] = f.film.addTransition(EditedFilm::join("other"), i);
    step = undo();
    EXPECT_EQ(transitionsOf(step), (Clips{joins[0], nullptr, joins[1], nullptr}));
    EXPECT_EQ(transitionsOf(step->forwardModel), all);
}

TEST(History, TellsOfStepsThatAreComplete) {
    EditedFilm f(true);
    // Reads the newest step from within the callbacks. Each field must therefore be set before the
    // history calls anyone, and not after the record method has done the rest of its work.
    const auto newest = [&]() -> const JqForwardAndUndoToolsModel& {
        return *f.history.undoDataArray.back();
    };
    std::string header;
    int transition = 0, type = 0;
    const auto observer =
        platform::NotificationCenter::addObserver("kNotificationForwardOrUndo", [&](const auto&) {
            header = newest().themeHeaderTextStr;
            transition = newest().currentIndexOfTrans;
        });
    f.history.canClickUndoBlock = [&](bool) { type = newest().toolsType; };
    f.history.recordeThemeTextChangedWithType(Type::ThemeOverlayText, "Old", "", nullptr, f.film);
    EXPECT_EQ(header, "Old");
    f.history.recordeTransitionChangedWithType(Type::TransitionDelete, f.film.transitionArray[0],
                                               f.film, 7);
    EXPECT_EQ(transition, 7);
    f.history.recordeClipAddRatedWithCurrentMediaObjIndex(1, 1, f.film);
    EXPECT_EQ(type, Type::ClipRatedAdd);
    // The block refers to variables that are destroyed before the film, which was made first. It
    // is taken away here so that the history can't call into them.
    f.history.canClickUndoBlock = nullptr;
}

TEST(History, DrivesTheUndoAndRedoButtons) {
    EditedFilm f(true);
    JqForwardAndUndoTools& history = f.history;
    std::string heard;  // in capitals where a button can be pressed
    history.canClickUndoBlock = [&](bool can) { heard += can ? "UNDO " : "undo "; };
    history.canClickForwardBlock = [&](bool can) { heard += can ? "REDO " : "redo "; };
    const auto observer = platform::NotificationCenter::addObserver(
        "kNotificationForwardOrUndo", [&](const auto& info) {
            // A new record can be undone and leaves nothing to redo, so the posted values have to
            // be true and false.
            EXPECT_TRUE(info.at("kNotificationKeyUndo") && !info.at("kNotificationKeyForward"));
            heard += "posted ";
        });
    // Runs for a step that was really undone or redone. With nothing to undo, no number appears in
    // the log, as the first two presses show.
    const auto hear = [&](const auto& step) { heard += std::to_string(step->toolsType) + " "; };
    const auto undo = [&] { history.undoToRecordeWithCurrentTimeline(f.film, hear); };
    const auto redo = [&] { history.forwardToRecordeWithCurrentTimeline(f.film, hear); };
    // The cut and the clip added behind it make two records. The buttons are updated for both, but
    // the notification is posted just once.
    const auto cutAndAdd = [&] {
        const Clip first = f.film.videoArray[0];
        history.recordeEveryThingChangedWithType(Type::ClipSplit, first, f.film);
        f.film.splitVideoClip(middle(first), first);
        f.film.insertClip(EditedFilm::make(Kind::kVideo), 2);
        history.recordeClipAddRatedWithCurrentMediaObjIndex(2, 1, f.film);
    };
    // The presses build on each other, so their order matters. Each has the exact calls that it
    // should cause: a lone undo of the cut brings 8, and its redo 9, one number each although two
    // records are behind them.
    const std::pair<std::function<void()>, const char*> presses[] = {
        {undo, "undo redo "},
        {redo, "undo redo "},
        // Two records that are one step for the user.
        {cutAndAdd, "UNDO redo posted UNDO redo "},
        {undo, "8 undo REDO "},
        {redo, "9 UNDO redo "},
        {[&] { history.recordeEveryThingChangedWithType(200, nullptr, f.film); },
         "UNDO redo posted "},
        {undo, "200 UNDO REDO "},
        // An edit ends the chance to redo.
        {[&] { history.recordeAudioToTextWithDeleteBatchArray({}); }, "UNDO redo "},
        {redo, "UNDO redo "},
        {[&] { history.cleanAllDataArray(); }, ""},
        {[&] { history.updateForwardAndUndoStatus(); }, "undo redo "},
    };
    for (const auto& press : presses) {
        press.first();
        // The log is emptied as it is compared, so each press answers for its own calls.
        EXPECT_EQ(std::exchange(heard, ""), press.second) << "row " << &press - presses;
    }
    history.canClickUndoBlock = history.canClickForwardBlock = nullptr;
}

// --- Long rows of edits by chance ---

// After these, a host lets the theme follow the main track.
bool isFollowedByTheme(int type) {
    static const std::set<int> kTypes = {Type::ClipExchange,
                                         Type::ClipTrim,
                                         Type::ClipDelete,
                                         Type::ClipSpeed,
                                         Type::ClipSpeedAdjustSpeed,
                                         Type::ClipSpeedApplyToAll,
                                         Type::ClipCopy,
                                         Type::ClipDuration,
                                         Type::ClipDurationApplyToAll,
                                         Type::ClipAddClip,
                                         Type::ClipSplit,
                                         Type::ClipSplit2,
                                         Type::ClipIndexPathChange,
                                         Type::SwitchClipDelete,
                                         Type::SwitchOverlayClipAdd};
    // Looks for edits that change which clips the main track has, or how long they are. Edits of
    // sound, colour or overlays aren't in the set.
    return kTypes.contains(type);
}

// The edit that a number stands for, and the beginning of its choices.
const Row& drawEdit(unsigned number) {
    // Built once, at the first draw. The two kinds of reversing are left out of random rows; the
    // table test still covers them.
    static const std::vector<Row> all = [] {
        std::vector<Row> rows = ::rows();
        std::erase_if(rows, [](const Row& row) {
            return row.type == Type::ClipReverse || row.type == Type::OverlayVideoReverse;
        });
        return rows;
    }();
    // Seeded after the table is there and right before the choice. The row and the values its edit
    // takes then depend on the number alone and not on the draws before it. That lets shortest
    // leave draws out without changing what the others choose, apart from what they find in the
    // film.
    chance.seed(number);
    return all[chance() % all.size()];
}

// Says where undo or redo gives another film.
std::string play(const std::vector<unsigned>& draws, bool looks) {
    // A themed film is used for all rows, including those that don't ask for one.
    EditedFilm f(true);
    struct State {
        std::string archive;
        std::vector<uint8_t> frame;
        std::string edit;
    };
    std::map<size_t, State> states;  // by the number of steps that can be undone
    const auto note = [&](const std::string& edit) {
        const size_t steps = f.steps();
        // Rendering is slow. With fewer than 20 draws each state gets a picture, otherwise those
        // noted when the number of states is a multiple of ten: the start, the tenth after it and
        // so on.
        const bool isTenth = looks && (draws.size() < 20 || states.size() % 10 == 0);
        const auto frame = isTenth ? f.frame() : std::vector<uint8_t>();
        states[steps] = {f.archive(), frame, edit};
    };
    // Rendered once before the first archive, so that anything this settles in the film belongs to
    // the start.
    f.frame();
    note("");
    isRandom = true;
    for (const unsigned draw : draws) {
        const size_t before = f.steps();
        const Row& row = drawEdit(draw);
        // A copy of the clips from before the edit, to see afterwards whether any was added,
        // removed or moved.
        const Clips track = f.film.videoArray;
        row.edit(f);
        // An edit that found nothing to do has made no step, so there is no new state to note.
        if (f.steps() == before) continue;
        // A host needn't do it where all clips are still there.
        const bool mayFollow = isFollowedByTheme(row.type) ||
                               isFollowedByTheme(f.history.undoDataArray.back()->toolsType);
        // The row's own kind and that of its newest record both count. A picture in the picture
        // that becomes a clip of the main track, for example, isn't in the set by its row, but by
        // the record of its arrival. Where the same clips are still there in the same order, the
        // draw decides: even numbers let the theme follow, odd ones don't.
        if (mayFollow && (f.film.videoArray != track || draw % 2 == 0))
            f.film.reloadCurrentTheme(f.film.themePath);
        note(std::to_string(row.type));
    }
    isRandom = false;

    const auto compare = [&](const char* direction) -> std::string {
        const auto known = states.find(f.steps());
        // A number of steps that was never noted, such as the one between two records of one edit,
        // has nothing to compare with and passes.
        if (known == states.end()) return "";
        const State& state = known->second;
        std::string change = difference(state.archive, f.archive());
        if (change.empty() && !state.frame.empty()) {
            // The draft and the picture are looked at only where a picture was kept, and only when
            // the archives agree. The first kind of difference found is the one reported, and its
            // wording is read again by the last test.
            change = f.differenceAsDraft();
            if (!change.empty())
                change = "as a draft: " + change;
            else if (f.frame() != state.frame)
                change = "picture";
        }
        if (change.empty()) return "";
        // Undo reaches the state before the edit that it took back, so the edit to blame is that
        // of the next state. Going from 5 steps to 4, the kind noted at 5 is named. Redo ends at
        // the state of the edit itself.
        const auto next = std::next(known);
        return std::string(direction) + " kind " +
               (*direction == 'u' && next != states.end() ? next->second.edit : state.edit) + ": " +
               change;
    };
    // Undoes everything and then repeats everything, and stops at the first difference, since
    // later ones would mostly follow from it.
    while (!f.history.undoDataArray.empty()) {
        f.undo();
        if (const std::string change = compare("undo"); !change.empty()) return change;
    }
    while (!f.history.forwardDataArray.empty()) {
        f.redo();
        if (const std::string change = compare("redo"); !change.empty()) return change;
    }
    return "";
}

std::string namesOf(const std::vector<unsigned>& draws) {
    std::string kinds, numbers;
    // Draws each edit only to read its kind, which seeds the shared generator anew. That does no
    // harm, as play seeds it again for each draw.
    for (const unsigned draw : draws) {
        kinds += std::to_string(drawEdit(draw).type) + " ";
        numbers += std::to_string(draw) + " ";
    }
    // A long row isn't spelled out; from 50 draws on the text is empty.
    return draws.size() < 50 ? kinds + "(" + numbers + ")" : "";
}

// Leaves edits out for as long as the others still fail. Prints each shorter row, as this may be
// stopped before it ends.
std::vector<unsigned> shortest(std::vector<unsigned> draws, bool looks) {
    // Takes out pieces of half the row, then of a quarter and so on down to single draws; 100
    // draws are tried in pieces of 50, 25, 12, 6, 3 and 1. The row passed in has to fail, as the
    // result is otherwise just the same row.
    for (size_t part = draws.size() / 2; part > 0; part /= 2)
        for (size_t from = 0; from < draws.size();) {
            std::vector<unsigned> fewer = draws;
            fewer.erase(fewer.begin() + long(from),
                        fewer.begin() + long(std::min(from + part, draws.size())));
            const std::string change = play(fewer, looks);
            if (change.empty()) {
                // Without this piece the failure is gone, so the piece stays and the next one is
                // tried.
                from += part;
                continue;
            }
            // The shorter row fails as well and is kept. The position doesn't move on, because the
            // following draws have slid into it.
            draws = fewer;
            std::cerr << draws.size() << ": " << namesOf(draws) << "\n  " << change << std::endl;
        }
    return draws;
}

// KESTROM_EDITS="seed count" plays another row, and KESTROM_EDITS="draw draw draw ..." that one.
TEST(History, BringsBackLongRowsOfEdits) {
    const char* wanted = std::getenv("KESTROM_EDITS");
    // Two numbers are read as a seed and a count, any other amount as the draws themselves.
    // Without the variable, it is seed 2 with 100 draws.
    std::istringstream text(wanted ? wanted : "2 100");
    std::vector<unsigned> draws{std::istream_iterator<unsigned>(text), {}};
    std::string name = "row";
    if (draws.size() == 2) {
        name = "seed " + std::to_string(draws[0]);
        // A generator of its own, since the shared one is seeded anew with each draw. The same
        // seed therefore gives the same row in each run.
        std::minstd_rand numbers(draws[0]);
        draws.resize(draws[1]);
        for (unsigned& draw : draws) draw = unsigned(numbers());
    }
    const std::string change = play(draws, true);
    if (change.empty()) return;
    // The shortening renders pictures only if the failure was seen in a picture or a draft. A
    // difference in the archive can be found again without them, which is much faster.
    const bool looks = change.ends_with("picture") || change.find("as a draft") != change.npos;
    draws = shortest(draws, looks);
    // The shortened row is played once more for its message, which may differ from that of the
    // full row printed before it.
    ADD_FAILURE() << name << ": " << change << "\nshortest row: " << namesOf(draws) << "\n"
                  << play(draws, looks);
}

}  // namespace
