#pragma once

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "lumbrey/clip/JqClipModels.h"
#include "lumbrey/clip/JqMediaType.h"
#include "lumbrey/materials/JqFxEffectData.h"
#include "lumbrey/materials/JqMediaMdoel.h"

class OrielAudioClip;
class OrielMediaInfo;
class OrielTextAttributeConfiger;
class OrielVariantSpeed;
class OrielClip;
class OrielVideoClip;
class UxAdvanceMosAicEffect;
class UxAVCommonEffect;
class UxAudioVolumeEffect;
class UxDynSubtitleSticker;
class UxEngineEffect;
class UxEngineFilter;
class UxEngineSubtitleSticker;
class UxEngineTransition;
class UxMaskShapeEffect;
class UxSubtitleSticker;
class UxVideoAdjustEffect;
class UxVideoClipSticker;
class UxVideoMattingEffect;
class UxVideoNormEffect;
class UxVideoTransformEffect;
class UxWaterMarkRemoveEffect;

// One item of the user's film, of any kind: a clip, a sound, a text, a sticker, an effect. It knows
// all that the user has made of it, whether or not there is something in the engine to show it.
//
// What can be assigned is kept for the host and the session. What has a setter reaches the engine,
// too, and is read by a call: clip->setVolume(0.5), clip->volume().
//
// Times are seconds. Places and sizes on the canvas go from 0 to 1, y downwards; those of clips on
// the main track count from the canvas's centre, all others from its top left corner. Angles are
// degrees. Main thread only.
class LUMBREY_API JqPlayerClip : public JqBaseModel {
    template <class Value>
    using Kept = lumbrey::Kept<Value, JqPlayerClip>;
    using Color = std::optional<lumbrey::Color>;  // none: the engine's own
    using SpeedPoints = std::vector<std::shared_ptr<JqSpeedModel>>;

public:
    static std::shared_ptr<JqPlayerClip> create() { return std::make_shared<JqPlayerClip>(); }
    // Zero, false or nothing in every property.
    static std::shared_ptr<JqPlayerClip> initWithFromeAssetLibrary(bool createdByTheme);
    // All that the user has made, and nothing of the engine; it plays once it is inserted.
    std::shared_ptr<JqPlayerClip> copy() const;
    ~JqPlayerClip() override;

    int mediaType = JqMediaType::kImage;  // set it first: all setters ask for it
    bool isOnMainTrack() const;           // films and photos
    bool isPictureInPicture() const;
    bool isPhoto() const;                // in either place
    bool isSound() const;                // music, dubs and sounds
    bool hasTrack() const;               // these three; all others are only seen
    bool checkIsStickerOverlay() const;  // stickers, texts and pictures in picture

    // --- The engine's objects ---

    // The session makes the one that fits the kind, and hands it over here. These two bring their
    // own effects along, which the clip then uses.
    Kept<std::shared_ptr<OrielVideoClip>> videoClip;         // main track
    Kept<std::shared_ptr<OrielVideoClip>> overlayVideoClip;  // picture in picture
    void setVideoClip(std::shared_ptr<OrielVideoClip> clip);
    void setOverlayVideoClip(std::shared_ptr<OrielVideoClip> clip);
    std::shared_ptr<OrielAudioClip> musicClip;  // music, dubs and sounds
    std::shared_ptr<OrielAudioClip> audioClip;  // the sound of an effect or of a changed voice
    void setChangedVoice(std::shared_ptr<OrielAudioClip> voice);  // null: the clip's own sound
    void followPictures();  // lets that voice play what belongs to the pictures
    // Of a cut clip that plays backwards: how far behind its pictures' part of the media that
    // voice's lies, in seconds. So the halves keep the order of the words.
    Kept<std::optional<double>> voiceShift;
    void setVoiceShift(std::optional<double> shift);
    double currentVoiceShift() const;
    std::shared_ptr<OrielAudioClip> audioChangeClip;  // kept for the session
    std::shared_ptr<UxVideoClipSticker> stickerClip;  // also drawings and watermarks
    std::shared_ptr<UxSubtitleSticker> subtitleClip;
    std::shared_ptr<UxDynSubtitleSticker> dynSubtitleClip;
    std::shared_ptr<UxEngineSubtitleSticker> engineSubtitleClip;
    std::shared_ptr<UxEngineTransition> transitionClip;
    std::shared_ptr<UxEngineEffect> fxClip;  // a sticker, or an effect on the whole film
    std::shared_ptr<UxWaterMarkRemoveEffect> mosaicClip;
    std::shared_ptr<UxAdvanceMosAicEffect> amAdvanceMosAicEffect;
    std::shared_ptr<UxVideoNormEffect> normEffect;
    std::shared_ptr<UxMaskShapeEffect> blendMaskerEffect;
    std::shared_ptr<UxVideoMattingEffect> mattingEffect;
    int64_t clipUUID() const;  // that of videoClip; 0 without one

    // Moves what lies over the clips to another place in the engine's queue: the last one is on
    // top.
    void setDrawingIndex(int index);

    // Brings all values to new objects of the engine. Until then a copy, like an item that isn't in
    // the film, answers with the times that it was given.
    void syncData();
    bool isCopy = false;
    bool needUpdateData = false;  // a copy's trims are applied, too

    // --- The media ---

    // Looks what file it is. That may be relative to the app's documents folder, or have moved with
    // it. What follows a "#" is the host's, not part of the file's name.
    Kept<std::string> clipFilePath;
    void setClipFilePath(const std::string& path);
    std::string mediaFile() const;  // without the host's suffix
    bool needReplacePath = true;    // false: the path stays as it is given
    static std::string relativeSandboxDocPath(const std::string& path);
    const std::string& photoSandBoxPath() const { return clipFilePath(); }
    std::string originStrFilePath;  // the first path that was ever set
    std::string orignClipFilePath;  // before it was reversed
    std::string originSandBoxPath;  // this one and the next two are kept for the host
    std::string leadClipPath, tailClipPath;

    // Upright. Films and sounds have a duration, all but sounds an aspect (width / height).
    double clipInfoWidth = 0, clipInfoHeight = 0, clipInfoRotation = 0;
    double clipAspect = 0;
    double overlayVideoDuration = 0;
    lumbrey::Size getMediaClipSize() const { return {clipInfoWidth, clipInfoHeight}; }
    bool currentMediaClipNeedReplaceWH() const;    // whether a film is stored lying on its side
    std::shared_ptr<OrielMediaInfo> getmpAsset();  // films only; stays open for more questions

    // Where it came from.
    bool mbFromAssetLibrary = false;  // the photo library, which knows it by this identifier
    std::string assetIdentifier;
    std::string inRecordClipURL;  // its address there
    std::string clipURL() const;  // that, or the file's
    bool isMovieFromShareExtension() const;
    bool isImageFromShareExtension() const;
    bool isMovieFromShareThirdparty() const;
    bool isMovieFromShareLibrary() const;
    bool isMovieFromItunes() const;
    bool isMovieFromSanbox() const;
    bool isMovieFromCameraPreView() const;

    // --- Time ---

    // The part of the media that plays.
    double clipTrimin() const;
    double clipTrimout() const;
    void setClipTrimin(double seconds);
    void setClipTrimout(double seconds);
    double clipTrimDuration() const;
    double sourceDuration() const;  // of the whole media
    Kept<double> minDuration;       // how long a photo is shown: 3 s unless it was set
    void setMinDuration(double seconds);

    // The place in the film; without the transitions, what the item shares with no neighbour.
    // What lies over the clips lasts as long as the film, and ends ages later, until it gets an
    // end.
    double clipInTrackIn() const;
    double clipInTrackOut() const;
    void setClipInTrackIn(double seconds);
    void setClipInTrackOut(double seconds);
    // The engine ends whatever lasts longer than the film with it, as long as the film is so short.
    // This is the item's own place, which is saved, copied and brought back.
    double ownTrackIn() const { return ownTrackTime(true); }
    double ownTrackOut() const { return ownTrackTime(false); }
    // What of that was set. Without a begin, a clip or sound follows the one before it on its
    // track; without an end, it plays its media, and the last sound is repeated as long as the film
    // lasts.
    struct TrackTimes {
        std::optional<double> in, out;
        bool operator==(const TrackTimes&) const = default;
    };
    TrackTimes customTrackTimes() const;
    void setCustomTrackTimes(const TrackTimes& times);
    double duration() const;
    double clipExcludeTrTrackIn() const;
    double clipExcludeTrTrackOut() const;
    double durationExcludeTransition() const;

    // What these setters were last given, and the trims that were last set at speed 1.
    double inClipTrackTrimIn = 0, inClipTrackTrimOut = 0;
    double inClipTrackIn = 0, inClipTrackOut = 0;
    double originOneSpeedTrimin = 0, originOneSpeedTrimout = 0;

    // One speed or, in its place while there are any, steps or a curve: of these two, the last one
    // set counts. Times are asked of them.
    Kept<double> speed = 1;
    Kept<SpeedPoints> mediaSpeedArray;
    std::optional<SpeedPoints> mediaCurveSpeedArray() const;
    void setSpeed(double speed);
    void setMediaSpeedArray(SpeedPoints points);
    void setMediaCurveSpeedArray(std::optional<SpeedPoints> points);
    // The same curve with the part of the media that it was drawn over: whatever the trims are now.
    struct SpeedCurve {
        std::optional<SpeedPoints> points;
        double in = 0, out = 0;
    };
    Kept<SpeedCurve> speedCurve;
    void setSpeedCurve(SpeedCurve curve);
    // That part, for drafts, where it or what plays now has no length: then shares of what plays
    // can't say where the points are.
    std::optional<lumbrey::Point> mediaCurveSpeedPart() const;
    void setMediaCurveSpeedPart(std::optional<lumbrey::Point> part);
    double getCurvePointSpeed(int index) const;
    double getCurveRawTime(double playTime) const;     // playing to media
    double getCurveAfterTime(double mediaTime) const;  // media to playing
    double getClipRawTime(double playTime) const;      // playing to media, as the engine plays it
    std::string variantSpeed;                          // kept for the host
    double recordVideoSpeed = 0;
    int curveSpeedMode = 0;

    // --- Sound ---

    Kept<double> volume = 1;
    // A volume that is set later is heard all the same, but not in a draft that is opened anew:
    // turn the switch on, too.
    Kept<bool> audioSwtich = true;
    Kept<bool> isSeperationToMusic = false;  // its sound is an item of its own: the clip is silent
    void setVolume(double volume);
    void setAudioSwtich(bool on);
    void setIsSeperationToMusic(bool separated);

    // Music only. Fades last 1.5 s.
    Kept<bool> audioFadein = false, audioFadeout = false;
    Kept<bool> audioFadeInOutFlag = false;  // whether those two apply
    Kept<bool> audioLoop = true;
    void setAudioFadein(bool on);
    void setAudioFadeout(bool on);
    void setAudioFadeInOutFlag(bool on);
    void setAudioLoop(bool on);
    bool hasMusicData() const;
    std::string musicName;

    // Another voice, films only: semitones, then percents.
    Kept<double> pitch = 0;
    Kept<int> tempo = 0, rate = 0;
    void setPitch(double semitones);
    void setTempo(int change);
    void setRate(int change);
    int audioSoundTouchType = 0, voiceChangerType = 0, audioChangeID = 0;
    std::string audioConvertPath, audioChangeFile;

    bool isAudioSeperation = false, recordKeepAudioSwitchOff = false, isLoop = false;
    double audioPercentRecordeForResetVoice = 0;
    int aiMusicType = 0, aiMusicProgressStatus = 0;

    // --- Place ---

    // At the scale 1 a clip fits into the canvas, and a sticker or a picture in the picture is as
    // high as that. Of a size, texts and pictures in the picture take the height alone. That of a
    // mosaic from a package is two factors of the package's own width and height.
    Kept<lumbrey::Point> clipPositionToZero;
    Kept<lumbrey::Size> clipSizeToZero = lumbrey::Size{1, 1};
    Kept<double> clipScale = 1;
    Kept<double> clipRotate = 0;
    Kept<double> clipAlpha = 1;
    Kept<int> clipFlipType = 0;  // clips and pictures in the picture: 1 upside down, 2 mirrored
    void setClipPositionToZero(lumbrey::Point position);
    void setClipSizeToZero(lumbrey::Size size);
    void setClipScale(double scale);  // sets the size, too
    void setClipRotate(double degrees);
    void setClipAlpha(double alpha);
    void setClipFlipType(int flip);

    Kept<lumbrey::Rect> inClipRect = lumbrey::Rect{0, 0, 1, 1};  // the part of the picture in use
    Kept<double> inClipRotate = 0;
    void setInClipRect(lumbrey::Rect rect);
    void setInClipRotate(double degrees);
    int currentAspectRatio = 0;

    // What fills the canvas around a clip on the main track. Each setter changes to its kind.
    enum Background { kPicture = 1, kColor, kBlurredClip };
    int clipBKType = 0;
    Kept<std::string> bKImageFilePath;
    Kept<double> bKImageBlurValue = 0;  // both levels go from 0 to 5
    Kept<Color> bkColor;
    Kept<double> bKBlurValue = 0;
    void setBKImageFilePath(const std::string& path);
    void setBKImageBlurValue(double level);
    void setBkColor(Color color);
    void setBKBlurValue(double level);
    bool bKClipBlurflag = false;

    // How a clip mixes with what lies below, and the shape that it is seen in; the numbers are
    // those of UxVideoNormEffect and UxMaskShapeEffect. A shape lies on the clip's own picture: its
    // centre counts from the top left corner, and a size of 4 is the picture's height. Nothing is
    // inside a shape that was given no size.
    Kept<int> overlayBlendType = 0;
    Kept<int> overlayMaskType = 0;
    Kept<int> overlayMaskShowType = 0;  // 0: seen outside the shape
    Kept<lumbrey::Point> overlayMaskCenter;
    Kept<lumbrey::Size> overlayMaskRectSize;
    Kept<double> overlayMaskGradient = 0;
    Kept<double> overlayMaskRotation = 0;  // radians
    void setOverlayBlendType(int mode);
    void setOverlayMaskType(int shape);
    void setOverlayMaskShowType(int type);
    void setOverlayMaskCenter(lumbrey::Point center);
    void setOverlayMaskRectSize(lumbrey::Size size);
    void setOverlayMaskGradient(double width);
    void setOverlayMaskRotation(double radians);
    double overlayMaskScale = 0;
    bool customMaskkeyHadSet = false;

    // --- Movement ---

    // Sorted by time.
    Kept<std::vector<std::shared_ptr<JqKeyFrameModel>>> keyFrameArray;
    void setKeyFrameArray(std::vector<std::shared_ptr<JqKeyFrameModel>> frames);
    void removeAllKeyFrameEffect();  // from the engine; the list stays

    // Photos on the main track: a ready-made camera move, or one from A to B. Either replaces the
    // photo's scale and place.
    Kept<int> photoClipAnimation = 0;  // 1 to 10
    void setPhotoClipAnimation(int animation);
    bool hasAtoB = false;
    lumbrey::Point clipAPositionToZero, clipBPositionToZero;
    double clipAScale = 1, clipBScale = 1;
    void setAtoBAnimation();
    // The photo's neighbours change how long it is seen: its move is as long again.
    void followLength();

    // How stickers and texts enter (type 1), stay (2) and leave (3); type 0 is none. The animations
    // are those of UxVideoSticker. One for staying replaces the other two.
    void setStickerAnimationType(int type, int animationID, double duration);
    int stickerAnimationBeginID = 0, stickerAnimationMiddleID = 0, stickerAnimationEndID = 0;
    double stickerAnimationBeginDuration = 0;
    double stickerAnimationMiddleDuration = 0;
    double stickerAnimationEndDuration = 0;
    int stickerAnimationType = 0;
    void animateSticker();  // as these say

    // --- Colours and looks ---

    // From -0.5 to 0.5, sharpness from 0 to 1. Clips and pictures in the picture have them.
    Kept<double> contrast, luminance, saturation, sharpness, hue, temperature, highlight, shadows,
        vignette;
    void setContrast(double value);
    void setLuminance(double value);
    void setSaturation(double value);
    void setSharpness(double value);
    void setHue(double value);
    void setTemperature(double value);
    void setHighlight(double value);
    void setShadows(double value);
    void setVignette(double value);

    // Main track only: a look by its name, one of UxVideoEffectManager::getLookNames(), or a file
    // or folder with one. A path without a file changes nothing. It colours the canvas with its
    // bars, not only the clip.
    void addClipFilterWithName(const std::string& name);
    void removeFilter();
    // A theme's look takes the place of the clip's own, which stays in the record and comes back.
    void addThemeFilterWithName(const std::string& name);
    void removeThemeFilter();
    bool showsThemeFilter() const { return showsThemeFilter_; }
    Kept<double> filterPower = 1;  // of a look from a file: a named one always has its full power
    void setFilterPower(double power);
    std::string filterPath, filterFullPath, filterName;
    int filterEngineType = 0;  // 0: by its name, 1: a file of the first template engine, and so on

    // --- Text ---

    Kept<std::optional<std::string>> clipText;
    Kept<std::optional<std::string>> textFont;  // by its PostScript name, or its family's
    Kept<std::string> textFontFilePath;         // brings its own name
    // What the pixels of shadow and kerning are measured against. How large the text is, its place
    // says.
    Kept<double> textFontSize = 0;
    Kept<Color> textColor;
    Kept<std::vector<lumbrey::Color>> textGradientColors;
    Kept<int> textAliginType = 0;  // 2: centre, 3: right, else left
    Kept<Color> textStrokeColor;
    Kept<double> textStrokeWidth = 0;  // in percents of the letters' size, up to 50
    Kept<bool> textBold = false, textItalic = false, textShadow = false;
    Kept<float> textKern = 0;
    void setClipText(std::optional<std::string> text);
    void setTextFont(std::optional<std::string> name);
    void setTextFontFilePath(const std::string& path);
    void setTextFontSize(double size);
    void setTextColor(Color color);
    void setTextGradientColors(std::vector<lumbrey::Color> colors);
    void setTextAliginType(int align);
    void setTextStrokeColor(Color color);
    void setTextStrokeWidth(double width);
    void setTextBold(bool on);
    void setTextItalic(bool on);
    void setTextShadow(bool on);
    void setTextKern(float kern);
    double textlineCount = 1;
    Color textShadowColor;
    double textShadowOffset = 0, textShadowBlurRaduis = 0;

    Kept<bool> autoWarp = false;  // breaks lines at the frame's edge
    void setAutoWarp(bool on);
    lumbrey::Size getAutoWarpTextSize() const;

    // Texts that cross the frame.
    Kept<int> motion_director = 0;  // 0: left, 1: right, 2: up, 3: down
    Kept<float> motion_speed = 0;
    Kept<int> motion_loop = 0;
    void setMotion_director(int direction);
    void setMotion_speed(float speed);
    void setMotion_loop(int loop);

    // --- Effect packages ---

    // The film's size chooses between the package's files for several shapes of film. The session
    // sets it before a package is read.
    lumbrey::Size canvasSize;
    void configJsonModelWithDir(const std::string& folder);    // transitions, and items of a theme
    void initFXJsonWithFolderPath(const std::string& folder);  // effects, mosaics, text templates
    std::string checkBestVideofxFilePath(const std::string& folder);  // sets webpPath, too
    std::string webpPath;
    static std::string getScaleFilesWith(int width, int height);
    static std::string transPathFix(const std::string& path);
    static bool fileExists(const std::string& path);

    // The package's generation: 1 is a folder of effects, 2 a scene, 3 a scene with slots.
    int themeEngineType = 0;
    std::shared_ptr<JqMediaMdoel> themeModel;
    std::shared_ptr<JqMediaMdoel> themeMusicModel;
    std::shared_ptr<JqFxEffectSubtitleParserData> subtitleData;
    std::shared_ptr<JqFxEffectDataSound> fxSoundData;
    std::shared_ptr<JqFxEffectParserData> fxData;           // covers the film, or
    std::shared_ptr<JqFxEffecLocalParserData> fxLocalData;  // has a place of its own

    std::vector<std::shared_ptr<JqFxAdjustModel>> paramAdjustArray;
    void fxAdjustParamWithParamModel(const JqFxAdjustModel& parameter);
    void fxAdjustRestParam();

    // --- Playing backwards ---

    // Prepare, start, and hear how it goes. Whatever ends it early leaves the clip as it was. A
    // file that is there already is taken at once. Backwards, a film is silent.
    enum ReverseProgress { kCancelled, kStarted, kProgress, kFinished, kFailed };
    using ReverseCallback = std::function<void(int status, double progress)>;
    void reverseVideoClipWithOutputStr(const std::string& output, ReverseCallback callback);
    void startReverseVideoClip();
    void cancelReverseVideoClip();
    void resetReverseManagerStatus();  // the next time, the file is made anew
    void restoreReverseVideoClip();    // changes between forwards and backwards
    int reverseStatus = 0;             // 0: never reversed, 1: backwards, 2: forwards again
    bool isReverseVideoType = false;
    std::string videoReverseFileStr;
    std::string videoMattingReverseFileStr, originVideoMattingReverseFileStr;
    int reverseProgressStatus = 0;

    // --- Mattes and what follows a person ---

    // A film that is bright where the clip stays.
    void mattingVideoWithPath(const std::string& path, double begin, double end);
    Kept<bool> switchMatting = false;
    void setSwitchMatting(bool on);
    std::string mattingPath;
    double mattingStartTime = 0, mattingEndTime = 0;

    // Covers what a mesh file follows through this clip; with a material, by that one. The item is
    // added to the clip's list.
    std::shared_ptr<JqPlayerClip> addAiMosaicItemWithMeshFile(const std::string& mesh,
                                                              const std::string& material,
                                                              double start, double end);
    // Covers the same here as an item of another clip, or of this one before it left the film, with
    // all that the user made of it.
    std::shared_ptr<JqPlayerClip> addAiMosaicItemLike(const JqPlayerClip& other);
    std::vector<std::shared_ptr<JqPlayerClip>> aiMosaicArray;
    // Makes items of its own, where those in the list are another clip's or were removed.
    void renewAiMosaics();
    // Of such an item: what is covered at a time of the clip, and its corners in the clip's own
    // picture, clockwise from the top left.
    lumbrey::Rect getAiMosaicPosition(double time) const;
    std::vector<lumbrey::Point> getFxCGRectScreenToVideo(const JqPlayerClip& video,
                                                         double canvasAspect) const;
    bool isRelateAi = false, creatFromClip = false;
    std::string meshFilePath;
    double aiMosaicMinInTrackIn = 0, aiMosaicMaxInTrackOut = 0;
    double aiMosaicMinToClip = 0, aiMosaicMaxToClip = 0;

    // --- Kept for the session and the host ---

    int64_t preUUID = -1;                      // of the clip before a transition
    int clipTransitionIndex = -1;              // and its place
    std::optional<double> transitionDuration;  // that was last set; none: its package's
    std::string transitionName;
    bool mbCreateByTheme = false, isThemeHeader = false;
    bool isDressed = false;  // by the film's theme, since it was put in; isn't saved
    bool isFreezeFrame = false, isEmptyClip = false;
    int mediaID = 0;
    // Where the item was when it left the film: in its list, and among those of its layer. Of two
    // items, the later one to leave has the higher number.
    struct Departure {
        int64_t number = 0;
        size_t place = SIZE_MAX;
        int placeInLayer = 0;
    } departure;
    std::optional<lumbrey::IndexPath> indexPath;
    int clipInFrameworkIndex = 0, clipLevel = 0;
    int stickerType = 0, fx_type = 0, gravity = 0;
    bool isSelected = false, isRated = false, hasAdjustTransDuration = false;
    bool isPhotoEditor = false, isLiveMode = false, isFFText = false, isAudioToText = false;
    std::string removeBackgroundStrFilePath, originalStrFilePathForRecovingBackground;
    int removeBackgroundCurrentState = 0;
    bool isCurrentSelectedRemoveBackgroundState = false;

    // All that is saved and copied. The marks say what else becomes of a value: syncData() has a
    // step of its own for it, or an edit of such values undoes it, too.
    enum FieldMark { kOwnStep = 1, kColors, kCrop, kMask, kTextStyle, kTextColor, kOutline };
    const lumbrey::Fields& fields() const override;
    static const lumbrey::Field& field(const std::string& name);  // one of them

private:
    class Reversal;

    double ownTrackTime(bool in) const;
    bool copied() const { return true; }  // whatever is saved or copied comes out as a copy
    void becomeCopy(bool) { isCopy = true; }

    // The engine's object for this kind of item; where there is none, one that does nothing.
    OrielClip& trackClip() const;             // clips and sounds
    UxVideoTransformEffect& overlay() const;  // all that lies over the clips
    UxVideoTransformEffect& placed() const;   // that, or what places a clip
    UxAVCommonEffect& timed() const;          // that, or what follows a person
    UxVideoClipSticker& sticker() const;      // with media of its own
    OrielClip& sound() const;                 // what is heard of the item
    OrielTextAttributeConfiger& text() const;
    bool plays() const;
    bool playsMedia() const;
    bool isTemplateText() const;
    bool isMediaSticker() const;  // stickers, drawings and watermarks with a file

    // Bring stored values to the engine.
    void apply(std::initializer_list<const char*> properties);
    void apply(FieldMark group);
    void applySize();
    void applyBackground();
    void applyFades();
    void applySpeed();
    void applyFilter();
    bool showFilter(int engine, const std::string& path);
    void hideFilter();
    void applyMatting();
    void applyMovement();
    void addKeyFrame(const JqKeyFrameModel& frame);
    void animatePhoto();
    void movePhoto(UxVec3 from, double startScale, UxVec3 to, double endScale);
    std::string loadFontFile(const std::string& path);  // its font's name; empty without one
    void showTextColor();
    void showTextStrokeColor();
    void fadeTemplateText();
    lumbrey::Color fadedInTemplate(lumbrey::Color color) const;
    void stretchCaption(double times);

    void bindEffects(const std::shared_ptr<OrielVideoClip>& clip);
    void bindVolume();                                                    // of what is heard now
    void setCurve(const std::vector<std::pair<double, double>>& speeds);  // by media times
    UxVec3 enginePosition(lumbrey::Point position) const;
    double lineScale(double height) const;
    bool hasKeyFrames() const;
    double mediaDuration() const;  // of a film, whether or not it is in the session's
    void playBackwards(bool backwards);
    void readTextPackage(const std::string& folder);
    void readFxPackage(const std::string& folder);
    void readFxTemplate(const std::string& folder);
    void showAiMosaic(const std::shared_ptr<JqPlayerClip>& item);
    void showMesh(const JqPlayerClip& item) const;
    void turnAiMosaics();
    void coverWithMaterial(const std::string& folder);

    std::shared_ptr<OrielMediaInfo> media_;
    std::shared_ptr<OrielVariantSpeed> curve_;
    double moveLength_ = 0;  // of the photo's camera move
    std::shared_ptr<UxEngineFilter> filter_;
    bool showsThemeFilter_ = false;
    std::shared_ptr<UxVideoAdjustEffect> adjustEffect_;
    std::shared_ptr<UxAudioVolumeEffect> volumeEffect_;
    std::shared_ptr<Reversal> reversal_;
    bool hasReversedFile_ = false;  // that was made here, of this film
};
