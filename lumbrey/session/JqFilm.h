#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "lumbrey/clip/JqPlayerClip.h"
#include "lumbrey/materials/JqAIImageModel.h"
#include "lumbrey/session/JqExportData.h"

// All that a draft keeps of the user's film: its items in one list a kind, and its theme. This is
// the record alone; JqPlayerManager is a film that plays.
//
// Functions that return a list return a copy, which may be walked while items come and go.
struct LUMBREY_API JqFilm : JqBaseModel {
    using Clip = std::shared_ptr<JqPlayerClip>;
    using Clips = std::vector<Clip>;

    // --- The items ---

    // The main track, in its order. What a theme puts before and after the user's clips is apart:
    //   header | videoArray | tail
    Clips videoArray;             // films and photos
    Clips themeHeadandTailArray;  // the same, made by a theme
    Clips transitionArray;

    Clips musicArray;  // these three have a track each
    Clips soundArray;
    Clips dubArray;

    Clips overlayVideoArray;  // pictures in the picture
    Clips stickerArray;
    Clips drawingStickerArray;
    Clips subTitleArray;
    Clips dynSubTitleArray;       // cross the frame
    Clips fxSubTitleArray;        // text templates
    Clips fxArray;                // effects on the film
    Clips mosaicArray;            // those that follow a person are with their clip
    Clips warterMarkArray;        // the app's
    Clips customWarterMarkArray;  // the user's, texts and pictures
    Clips themeHTTextArray;       // texts and effects that a theme made

    // All that has no track, layer by layer. Of two items in one layer, whatever their kinds, the
    // later one lies over the other.
    Clips stackedArray;

    Clips mainTrackVideoArray() const;    // with header and tail
    Clips allMusicArray() const;          // music, then sounds, then dubs
    Clips mosaicCollectionArray() const;  // with those that follow a person

    // The list that an item of this kind is in, or would be. None for an unknown kind and, where
    // only the kind is given, for effects and mosaics.
    Clips getMediaArrayWithClip(const Clip& clip) const;
    Clips getMediaArrayWithClipType(int mediaType) const;
    int findIndexClipInArray(const Clip& clip) const;  // -1: in none
    static Clip getClipFromArray(int index, const Clips& clips);

    // --- What is seen or heard at a time ---

    Clip findClipInVideoArrayWithTime(double seconds) const;
    Clips findClipsInStickerAndSubtitleArrayWithTime(double seconds) const;
    Clips findClipsinArrayWithTime(double seconds, int mediaType) const;
    static Clips findClipsinArrayWithTime(double seconds, const Clips& clips);
    Clip findNearestObjAfterTime(double seconds, int mediaType) const;  // the next one to begin

    // All that lies over the clips. The second list has the plain mosaics twice.
    Clips getOldEngineOverlayData() const;
    Clips allOverlayData() const;

    // All that stays with its scene when a theme's header moves the clips.
    Clips companions() const;

    // --- The theme ---

    std::string themePath;      // its folder
    std::string themeFullPath;  // what the engine plays of it
    std::shared_ptr<JqMediaMdoel> themeModel;
    int themeEngineType = 0;  // as that of a clip
    int timelineType = 0;     // how it was applied
    int themeClipCutMode = 1;
    std::string trackHeader, trackTail;                 // texts
    bool trackHeaderFlag = true, trackTailFlag = true;  // whether header and tail are wanted
    // The same when the theme was last applied; none in older drafts.
    std::optional<bool> themeHeaderApplied, themeTailApplied;
    std::vector<std::string> pipTextArray;  // texts beside the user's pictures
    Clips themeReplacedArray;  // the user's music and transitions, which come back after the theme
    std::shared_ptr<JqParserDataEffect> headEffect, tailEffect, globalEffect;
    int themeDraw = 0;           // decides which transitions come where a theme wants chance
    double themeShift = 0;       // how far a header has moved the user's items back
    Clips findOwnLooks() const;  // clips that don't show a look of the theme
    Clips ownLookArray;          // the same, as a draft had them

    // --- A film made from a description ---

    std::string aiImageJson;
    bool isAiITG = false;
    std::vector<std::shared_ptr<JqAiAtuoVideoTextModel>> aiAutoWarpTextModelArray;  // captions

    // --- The rest ---

    lumbrey::Size filmSize;        // the film's shape; without one, each view gives it its own
    lumbrey::Size renderViewSize;  // of the preview
    double viewAspect = 0;
    int proportionType = 0;  // kept for the host, like the next one
    bool useBestModel = false;
    bool recordingAudioSwtich = false;
    std::shared_ptr<JqExportData> exportSettings;  // the last export's

    const lumbrey::Fields& fields() const override;

protected:
    // Those fields that a film has again when it gets their values. The others take more.
    static const lumbrey::Fields& settings();
    // Where an item of this kind is kept; null for unknown kinds and for what belongs to a clip.
    Clips* listOf(const JqPlayerClip& clip);
};
