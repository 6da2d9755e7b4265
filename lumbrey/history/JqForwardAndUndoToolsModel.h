#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "lumbrey/clip/JqPlayerClip.h"

class OrielMediaInfo;

// One step of the history: what an edit was about to change, as it was before. Each kind of edit
// fills in what it needs; the rest stays empty. The host gets to see a step when it is undone or
// redone, and may read all of it.
//
// Times are seconds. Items that left the film are kept here, and come back as the same objects.
struct JqForwardAndUndoToolsModel {
    using Clip = std::shared_ptr<JqPlayerClip>;
    using Step = std::shared_ptr<JqForwardAndUndoToolsModel>;
    using Color = std::optional<lumbrey::Color>;
    using SpeedPoints = std::vector<std::shared_ptr<JqSpeedModel>>;
    using KeyFrames = std::vector<std::shared_ptr<JqKeyFrameModel>>;
    using Times = JqPlayerClip::TrackTimes;
    struct Font {
        std::optional<std::string> name;
        double size = 0;
    };

    // --- The edit, and the item that it is about ---

    int toolsType = 0;               // a JqForwardAndUndoToolsType
    int eType = 0;                   // the item's mediaType
    int currentIndexFromTrack = -1;  // its place in the list of its kind; -1: in none
    bool isHeaderCounted = false;    // whether a theme's header was in that list
    int toIndexFromTrack = 0;        // where it was moved to
    int indexInLayer = 0;            // how many items of its layer lie under it
    std::optional<lumbrey::IndexPath> indexPath, toindexPath;
    std::vector<std::optional<lumbrey::IndexPath>> rowsOfKind;  // of all items of its list
    int currentIndexOfTrans = 0;
    Step forwardModel;  // the film before the first undo: what redo brings back
    // One for each item, where an edit changes several; of a deleted clip, its transition.
    std::vector<Step> applyToAllArray;
    std::vector<Step> modelArray;  // a subtitle and the dub that speaks it
    Clip deleteMediaObj;           // the item itself, where it came or went
    Clip recordeMediaObj;          // the clip that was cut in two
    // How many clips were added, the place behind a deleted one, or that of a cut's other half. The
    // step's own place is that of the first half on the main track, and of the second one
    // elsewhere.
    int splitAddObjAtIndex = 0;
    double copyObjAddTime = 0;
    bool isReloadTrackIndex = false;  // the subtitle changed its lane
    bool isLastMediaObj = false;      // of the main track
    bool isTransitionRemove = false;  // undo took the added transition away
    // Set those properties of the item again that have no field here, by their names.
    std::map<std::string, std::function<void(JqPlayerClip&)>> otherValues;

    // --- Media ---

    std::string strFilePath, originStrFilePath, strFileURL, identifier;
    bool mbFromAssetLibrary = false;
    double mediaOriginalDuration = 0;  // how long a photo is shown

    // --- Time ---

    double startTimeOfTrack = 0, endTimeOfTrack = 0;  // as they were seen
    Times times;                                      // as they were set
    double lmsLeftTrim = 0, lmsRightTrim = 0;
    // Of the other half of a cut.
    double startTimeOfTrackForCurrentSplitDeleteObj = 0;
    double endTimeOfTrackForCurrentSplitDeleteObj = 0;
    double lmsLeftTrimForSplit = 0, lmsRightTrimForSplit = 0;
    Times timesForSplit;

    double mVideoSpeed = 0;
    double recordVideoSpeed = 0;  // the item's; 1 / speed where that has none
    SpeedPoints mediaSpeedArray;
    JqPlayerClip::SpeedCurve speedCurve;
    double musicOriginLeftTrim = 0, musicOriginDuration = 0;  // as they play

    int isReverseVideoType = 0;  // 1: backwards, 2: forwards
    int reverseStatus = 0;
    std::string videoReverseFileStr, videoMattingReverseFileStr;
    double reverseLeftTrim = 0, reverseRightTrim = 0, reverseVideoSpeed = 0;

    // --- Place ---

    lumbrey::Point objPoint;
    double objScale = 0;
    lumbrey::Rect textDisplayRect;  // position and size
    lumbrey::Rect waterMarkRect;    // the same of the user's watermarks
    double mRotationDegree = 0;     // of clips; the next ones are those of overlays and effects
    double overlay_angle = 0, fx_angle = 0, fx_angle_scale = 0;
    int clipFlip = 0;
    lumbrey::Rect imageRatioRect;
    double imageRatioRotate = 0;
    int currentAspectRatio = 0;

    bool isAtoBEffect = false;
    lumbrey::Point APoint, BPoint;
    double AScale = 0, BScale = 0;
    int photoClipAnimation = 0;
    KeyFrames keyFrameAniamtionModelArray;
    KeyFrames spliteDeleteKeyFrameAniamtionModelArray;  // of the other half of a cut

    // --- Sound ---

    double audioPercent = 0, audioPercentRecordeForResetVoice = 0;
    bool isVideoOrignalVoiceOn = false, isAudioSeperation = false;
    bool audioFadeInOutFlag = false, audioFadeIn = false, audioFadeOut = false;
    bool isMusicCycle = false;
    std::string musicName, audioConvertPath;
    int audioSoundTouchType = 0, voiceChangerType = 0;
    double pitch = 0;
    int tempo = 0, rate = 0;

    // --- Look ---

    int clipBKType = 0;
    Color bKClolr;
    std::string bKImageFilePath;
    double bKImageBlurValue = 0, bKBlurValue = 0;
    std::string eEffectPath;
    double power = 0;
    double contrastAdjustVal = 0, luminanceAdjustVal = 0, saturationAdjustVal = 0;
    double sharpnessAdjustVal = 0, hueAdjustVal = 0, temperatureAdjustVal = 0;
    double shadowHighlightAdjustVal = 0, vignetteAdjustVal = 0;
    std::vector<std::shared_ptr<JqFxAdjustModel>> fxParamArray;

    double overlay_opacity = 0;
    int overlayVideo_customBlend_blendType = 0;
    bool overlayVideo_customMaskkey_type = false;  // whether there is a mask
    bool overlayVideo_customMaskkey_HadSet = false;
    int overlayVideo_customMask_maskType = 0, overlayVideo_customMask_showType = 0;
    double overlayVideo_customMask_mask_x = 0, overlayVideo_customMask_mask_y = 0;
    double overlayVideo_customMask_maskScale = 0, overlayVideo_customMask_gradient = 0;
    double overlayVideo_customMask_rotation = 0;
    double overlayVideo_customMask_rectangleW = 0, overlayVideo_customMask_rectangleH = 0;

    int removeBackgroundCurrentState = 0;
    bool isCurrentSelectedRemoveBackgroundState = false, switchMatting = false;
    std::string removeBackgroundStrFilePath, originalStrFilePathForRecovingBackground;

    // --- Texts and stickers ---

    std::optional<std::string> text;
    Font textFont;
    std::string textFontFilePath;
    Color textColor, hicknessColor;
    double hickness = 0;  // of the outline
    int textAlign = 0;
    bool isBold = false, isItalic = false, isShadow = false;
    double textAlpha = 0;
    float textSpace = 0;
    int motion_director = 0;
    float motion_speed = 0;
    int overlay_begin_animationId = 0, overlay_middle_animationId = 0;
    int overlay_end_animationId = 0;
    double overlay_begin_duration = 0, overlay_middle_loop = 0, overlay_end_duration = 0;

    // Subtitles made from speech. Those to be shown after an undo or redo are for the host to add.
    std::vector<Clip> deleteTextArray, addTextArray, currentAddTextArray;

    // --- The whole film ---

    int proportionType = 0;
    bool isContainTheme = false, isContainThemeMusic = false;
    std::string themePathStr, themeTitle, themeHeaderTextStr, themeTailTextStr;
    bool themeHeaderStatus = false, themeTailStatus = false;
    std::vector<std::string> pipTextArray;  // beside the user's pictures
    int timelineType = 0, themeDraw = 0;    // how the theme was applied
    std::vector<Step> musicArray;           // the theme's and the user's
    std::vector<Clip> themeReplacedArray;   // the user's that the theme took the place of
    std::vector<int> themeReplacedPlaces;   // the clips that its transitions belong to
    // The transitions, the clips of the main track that they follow, and how long they take.
    std::vector<Clip> transitionObjArray;
    std::vector<int> transitionIndexArray;
    std::vector<double> transitionDurations;
    int mainTrackCount = 0;  // of the user's clips, at that time
    double transitionDuration = 0;
    // The times of the theme's own items, in the order of themeHTTextArray, and of the user's that
    // a header moves.
    std::vector<Times> themeTimes, overlayTimes;
    // The header and tail that the theme then had, as the user changed them.
    std::vector<std::shared_ptr<JqPlayerClip>> themeClipArray;
    // Lengths, places and backgrounds of the clips, which some themes change each time that they
    // are applied.
    std::vector<Step> dressedClipArray;
    bool isThemeAhead = false;  // the theme had followed the edit when it was told
    // The clips that show no look of the theme: the user chose another one after the theme.
    std::vector<std::shared_ptr<JqPlayerClip>> ownLookArray;

    // --- What only the host writes, in steps of its own making ---

    std::string objAddress, textFilePath, transClipFilePath;
    std::shared_ptr<void> overlayCustomObj;
    std::shared_ptr<OrielMediaInfo> mpAsset;
    bool mbCreateByTheme = false, isFromRecord = false, isAutoTrim = false, videoReverse = false;
    bool mbEnableAudioWhenSpeedRate = false, notBKMode = false, createTranTheme = false;
    bool isHadBeforeTransitionObj = false, isHadAfterTransitionObj = false;
    bool overlayAnimationEffect = false, keyFrameAnimation = false;
    int overlayDynamicType = 0, tranType = 0, gravity = 0, motion_loop = 0, keyFrame_angle = 0;
    lumbrey::Size objSize, viewSize, waterMarkVidowSize;
    lumbrey::Rect waterMarkRecordRect;
    double mediaObjBeforeTransitionDuration = 0, mediaObjAfterTransitionDuration = 0;
    double overlay_scale = 0, overlay_begin_loop = 0, overlay_end_loop = 0;
    double motionOffset_time = 0;
    double overlayVideo_customMask_recordeMaskScale = 0;
    double overlayVideo_customMask_rotation_x = 0, overlayVideo_customMask_rotation_y = 0;
    bool overlayVideo_colorkey_type = false;
    double overlayVideo_colorkey_r = 0, overlayVideo_colorkey_g = 0, overlayVideo_colorkey_b = 0;
    double overlayVideo_colorkey_offset = 0;
    double overlayVideo_colorkey_start_value = 0, overlayVideo_colorkey_end_value = 0;
    Color overlayVideo_colorkey_hexColor;
};
