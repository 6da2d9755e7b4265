#include "lumbrey/history/JqForwardAndUndoTools.h"

#include "tests/lumbrey/Session.h"

namespace {

using Type = JqForwardAndUndoToolsType;
using Kind = JqMediaType;
using Clip = JqFilm::Clip;
using Clips = JqFilm::Clips;

// A film with an item of every kind, and a host that tells the history of each edit.
struct EditedFilm {
    explicit EditedFilm(const std::shared_ptr<Session>& session)
        : session(session), film(*session->film) {
        history.cleanAllDataArray();
        for (const char name : {'r', 'g', 'b'}) film.insertClipAtLast(Session::clip(name));
        const std::string grey = picture({0.5, 0.5, 0.5, 1});
        film.insertClip(Session::item(Kind::kImage, grey), 1);
        for (const Clip& clip : film.videoArray) clip->setClipScale(0.8);
        for (const int kind : {Kind::kMusic, Kind::kDub, Kind::kSound, Kind::kPipVideo,
                               Kind::kPipImage, Kind::kSticker, Kind::kDrawing, Kind::kSubtitle,
                               Kind::kDynSubtitle, Kind::kMosaic, Kind::kImageWatermark}) {
            for (int row = 0; row < (kind == Kind::kImageWatermark ? 1 : 3); ++row) {
                const Clip item = make(kind);
                film.insertClipAtLast(item);
                place(item, row);
            }
        }
    }
    static Clip make(int kind) {
        const bool isFilm = kind <= Kind::kSound || kind == Kind::kPipVideo;
        const bool isText = kind == Kind::kSubtitle || kind == Kind::kDynSubtitle;
        return Session::item(kind, isText || kind == Kind::kMosaic ? ""
                                   : isFilm                        ? Session::media('g')
                                                                   : picture({1, 1, 1, 1}));
    }
    static void place(const Clip& item, int row) {
        const int kind = item->mediaType;
        if (item->isOnMainTrack()) return;
        item->setClipInTrackIn(row * 1.5);
        item->setClipInTrackOut(row * 1.5 + 1);
        item->setClipText("W" + std::to_string(row));
        item->setClipSizeToZero({0.2, 0.2});
        item->setClipPositionToZero({0.06 * (kind - 5), 0.2 + 0.1 * (kind % 3)});
        item->indexPath = lumbrey::IndexPath{kind, row};
    }
    // What the history leaves to the host.
    void complete(const JqForwardAndUndoToolsModel& step) {
        for (const Clip& item : step.currentAddTextArray) film.insertClipAtLast(item);
    }
    static std::string picture(lumbrey::Color color) {
        return JqPlayerManager::createImgWithColor(color, {0, 0, 16, 9}, testing::TempDir());
    }

    std::string archive() const {
        std::string text = lumbrey::archive(film);
        for (size_t at = 0; (at = text.find("\"preUUID\"", at)) != text.npos;)
            text.erase(at, text.find_first_of(",}", at) - at);
        return text;
    }
    std::vector<uint8_t> frame() const {
        const auto wanted = session->settings("frame.jpg");
        const int before = session->ends + session->errors;
        film.startExportWithSettings(wanted);
        EXPECT_TRUE(session->waitFor([&] { return session->ends + session->errors > before; }));
        return platform::readImage(wanted->filePath)->rgba;
    }

    // Comes first in its lane; the rows of the others follow.
    Clip add(int kind) {
        const Clips others = film.getMediaArrayWithClip(make(kind));
        const auto first = std::ranges::find(others, kind, &JqPlayerClip::mediaType);
        const Clip item = make(kind);
        moveRows(kind, 0, 1);
        film.insertClip(item, int(first - others.begin()));
        place(item, 0);
        return item;
    }
    void remove(const Clip& item) {
        film.removeClip(item);
        if (item->indexPath) moveRows(item->mediaType, item->indexPath->row, -1);
    }
    // A host keeps the rows of a lane without gaps.
    void moveRows(int kind, int from, int by) {
        for (const Clip& item : film.getMediaArrayWithClipType(kind))
            if (item->indexPath && item->indexPath->section == kind && item->indexPath->row >= from)
                item->indexPath->row += by;
    }
    void undo() {
        history.undoToRecordeWithCurrentTimeline(film, [&](const auto& step) { complete(*step); });
    }
    void redo() {
        history.forwardToRecordeWithCurrentTimeline(film,
                                                    [&](const auto& step) { complete(*step); });
    }

    std::shared_ptr<Session> session;
    JqPlayerManager& film;
    JqForwardAndUndoTools& history = JqForwardAndUndoTools::shareInstance();
};

// The values that differ, each with the one that it ought to be.
std::string difference(const std::string& wanted, const std::string& found) {
    std::istringstream left(wanted), right(found);
    std::string result, value, other;
    for (int count = 0; std::getline(left, value, ',') && std::getline(right, other, ',');)
        if (value != other && ++count < 8) result += other + " (" + value + ") ";
    return result;
}

// One kind of edit, as a host makes it.
struct Row {
    int type;
    std::function<void(EditedFilm&)> edit;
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
    };
}

TEST(History, BringsBackEveryKindOfEdit) {
    std::unique_ptr<EditedFilm> f;
    std::string start;
    std::vector<uint8_t> startFrame;
    const char* only = std::getenv("KIND");
    for (const Row& row : rows()) {
        if (only && std::atoi(only) != row.type) continue;
        if (!f || f->archive() != start) {
            f = std::make_unique<EditedFilm>(Session::create());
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
