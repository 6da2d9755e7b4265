#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "kestrom/app/UxJobRunner.h"
#include "kestrom/app/UxTimelineContext.h"
#include "kestrom/app/UxWaveForm.h"
#include "lumbrey/jobs/JqAudioSampleModel.h"
#include "lumbrey/session/JqFilm.h"
#include "lumbrey/session/Stage.h"
#include "platform/PhotoLibrary.h"

class UxVideoRecodec;

// Hears of the preview.
struct JqPlayerManagerPlayerControlDelegate {
    virtual ~JqPlayerManagerPlayerControlDelegate() = default;
    virtual void jqplayerPlayProgress(double fraction) {}
    virtual void jqplayerDidFinishPlay() {}  // also when it begins again by itself
};

// Hears of an export: of one of the last two, once, unless it was cancelled.
struct JqPlayerManagerExportControlDelegate {
    virtual ~JqPlayerManagerExportControlDelegate() = default;
    virtual void jqplayerExportProgress(double fraction) {}
    virtual void jqplayerDidFinishExport() {}
    virtual void jqplayerExportError() {}  // getErrorText() says why
};

// Hears of the search for the best moments: of each film that can't be read, too, after which it
// goes on.
struct JqPlayerManagerAnalyseDelegate {
    virtual ~JqPlayerManagerAnalyseDelegate() = default;
    virtual void jqplayerAnalyseProgress(double fraction) {}
    virtual void jqplayerAnalyseError() {}
};

// Hears of films that are made ready for matting or, `alpha`, for the use of their transparency.
struct JqPlayerManagerVideoMattingDelegate {
    virtual ~JqPlayerManagerVideoMattingDelegate() = default;
    virtual void jqplayerVideoMattingProgress(double fraction, bool alpha) {}
    virtual void jqplayerVideoMattingEnd(bool alpha) {}
    virtual void jqplayerVideoMattingError(bool alpha) {}
};

// Posted after a draft was opened.
inline constexpr char kNotificationDraftOpened[] = "kNotificationDraftOpened";

// The user's film while it is edited: what the host app calls for every button. It keeps each item
// in the list of its kind, and shows it through an object of the engine.
//
// The host changes an item through the item's own setters, and the lists only through the session.
// Null in place of an item does nothing, so what getTransitionClip() and its like return may be
// passed on. Times are seconds. Main thread only; all listeners are called on the main queue.
class LUMBREY_API JqPlayerManager : public JqFilm,
                                    public OrielEditorListener,
                                    public OrielExporterListener,
                                    public UxWaveFormCallback,
                                    public UxJobCallback,
                                    public std::enable_shared_from_this<JqPlayerManager> {
public:
    // Hears which media of a draft are only in the cloud, whether there are any, and which items
    // they belong to.
    using CloudCallback = std::function<void(const std::vector<platform::PhotoLibrary::Asset>&,
                                             bool any, const Clips& items)>;

    // Turns the log up to information: a host that wants less of it says so afterwards.
    static std::shared_ptr<JqPlayerManager> create();
    ~JqPlayerManager() override;

    // --- Items ---

    // Puts an item into the film with all that its record says. On the main track the index counts
    // the theme's header, too; past the end, or -1, appends. What is in the film already stays
    // where it is.
    //   A C  ->  insertClip(B, 1)  ->  A B C
    void insertClip(const Clip& clip, int index);
    void insertClipAtLast(const Clip& clip);  // on the main track, in front of the theme's tail
    void replaceClip(const Clip& old, const Clip& clip);

    // Moves an item to another place among those of its layer: the last one is on top.
    void stackClip(const Clip& clip, int place);
    // How many of its layer lie under another item, or under itself; all for null.
    int placeInLayer(const Clip& clip, const Clip& next) const;

    // Takes an item out, and the transition after it. Its record remembers where it was and what of
    // its media played: it can be inserted again, unless it is a transition.
    void removeClip(const Clip& clip);
    void removeClipWithType(int mediaType);  // all of that kind
    // The same for an item of a list that isn't the one of its kind.
    void removeClip(const Clip& clip, Clips& clips);
    void removeClipAtIndex(int index, Clips& clips);

    // Moves a clip of videoArray, or brings the main track into the order of a list, whose new
    // clips are inserted. Clips that the list lacks leave the film.
    //   A B C  ->  exchangeClipAtIndex(0, 2, true)  ->  C A B
    void exchangeClipAtIndex(int to, int from, bool isVideoArray);
    void setVideoArray(Clips clips);

    // Cuts an item in two at a time of the film, and returns the second half. Null where that can't
    // be: photos, loops, within transitions, and less than 0.1 s from an end.
    //   |  A  |  ->  | A | A' |
    Clip splitVideoClip(double time, const Clip& clip);  // main track
    Clip splitAudioClip(double time, const Clip& clip);  // music, dubs and sounds

    // Puts a copy of a clip right behind it. That of a picture in the picture is seen when that is.
    Clip copyClipWith(const Clip& clip);

    // Gives a clip another object of the engine's main track, and all its values to that.
    void updateSingleClipData(const std::shared_ptr<OrielVideoClip>& engineClip, const Clip& clip);

    // Appends a photo of one colour, which is written into the folder.
    void addEmptyClipWithColor(lumbrey::Color color, double duration, const std::string& folder);
    static platform::Image imageWithColor(lumbrey::Color color, lumbrey::Rect rect);
    // The path of such a file; empty when it can't be written.
    static std::string createImgWithColor(lumbrey::Color color, lumbrey::Rect rect,
                                          const std::string& folder);

    // --- Overlays ---

    // Each makes an item and puts it into the film. The rest is set on the item: a picture in the
    // picture comes after the one before it until it gets its times.
    Clip addPIPWithFilePath(const std::string& path, bool isVideo);
    Clip addStickerWithPath(const std::string& path, int mediaType);  // drawings, watermarks too
    void removeStickerWith(const std::string& path);
    Clip addSubTitleWithText(const std::string& text);
    Clip addDynSubtitleWithText(const std::string& text);  // crosses the frame
    // From packages: a text (9) or a text as watermark (17), an effect, and what covers a part of
    // the film, which without a folder takes the colours around it.
    Clip addFxSubtitleWithfxPath(const std::string& folder, const std::string& text, int mediaType);
    Clip addFXClipWithFilePath(const std::string& folder);
    Clip addMosicaClipWithFilePath(const std::string& folder);
    static int findMediaIDWithPath(const std::string& path);  // .../1234/folder: 1234
    void updateCustomWaterMarkDuration(double end);
    // Gives the clip that is shown a move-and-zoom effect whose start and end are alike, so nothing
    // moves. For a camera move, see the clip's setPhotoClipAnimation.
    void photoMoveMode(bool);

    // --- Transitions ---

    // A package's transition, after the clip at a place of mainTrackVideoArray(). It replaces the
    // one that is there. Null where no clip is.
    Clip addTransition(const std::string& folder, int index);
    // The same for an item that has read its package; slots are those of a theme's scene.
    void initTransEngineWithClip(const Clip& transition, int index,
                                 const std::vector<EESlotSetting>& slots = {});
    void adjustTransitionDuration(double seconds, const Clip& transition);
    bool hasTransiontionAtClip(const Clip& clip, bool front) const;
    Clip getTransitionClip(const Clip& clip) const;  // the one after the clip; null without one
    void removeTransitionClip(const Clip& transition);

    // --- Sound ---

    // Appends a sound that loops: music (2), a dub (3) or a sound (4).
    Clip addSoundClipWithPath(const std::string& path, int mediaType);
    // Ends the music where the film ends now.
    void reloadMusicTrack(double filmEnd);
    // Lets a photo that fills up the film's end last as long as the sounds.
    void syncMusicTime();

    // Plays each clip's audioChangeFile, where it has one, in place of the clip's own sound.
    void videoAudioChange();
    // Plays a voice and its surroundings, apart, in place of the first clip's sound.
    void playManagerAiNoiseReduceWithVocalFile(const std::string& vocals, const std::string& noise);

    bool videoAudioSwtich() const;  // whether any clip of the main track is heard
    void setVideoAudioSwtich(bool on);
    // Off while a voice is recorded: clips, music and sounds are silent, other dubs are heard. On
    // again, everything is as it was.
    void setRecordingAudioSwtich(bool on);
    void changeAudioSwitch(const Clip& clip, bool recordingAudioSwtich);
    double getAudioTrackVolums(int mediaType) const;

    // Reads how loud a file is, for drawing. The answer stays in audioDataArray, too.
    void analyseAudioWith(const std::shared_ptr<JqAudioSampleModel>& request);
    std::function<void(const std::vector<int>& samples)> jqplayerAudioAnalyseCompleteBlock;
    std::vector<int> audioDataArray;

    // --- Preview ---

    // Shows the film in a view and gives it the view's shape.
    void setPrepareView(const std::shared_ptr<platform::View>& view);
    const std::shared_ptr<UxLiveWindow>& window();   // what is put into the view
    void setTimelineWindowSize(lumbrey::Size size);  // the film's shape; an empty one is ignored
    void changeWindowSize(lumbrey::Size size) { setTimelineWindowSize(size); }
    // The largest part of a rectangle that suits the shapes of the clips.
    static lumbrey::Rect createPreviewViewRect(lumbrey::Rect rect, const Clips& clips);

    // Pictures are drawn, and positions told, while the view is in a window, from the first seek or
    // play on. Elsewhere the film is only heard. At its end it stays there until it is sought.
    // After a stop or an export, play begins at the film's start.
    //
    // While it stands still, so does what moves on it: items lie where the user can take hold of
    // them, without their key frames and animations. getContext()->setSubtileMode(false) shows them
    // as they will be.
    void playerManagerPlay();
    void playerManagerPause();
    void playerManagerStop();
    void playerSeek(double time);
    bool isAutoCircle = true;  // plays the film again at its end
    std::weak_ptr<JqPlayerManagerPlayerControlDelegate> playControlDelegate;

    double timelineDuration() const;
    double currentTime() const;
    double playerProgress = 0;  // a fraction of the film
    // What the play position is on; null in a gap.
    Clip currentVideoClip() const;
    Clip currentMusicClip() const;
    Clip currentSoundClip() const;
    Clip currentDubClip() const;

    // The picture that is shown, and the colour at a point of it. Points count from 0 to 1.
    void capturedFrame();
    void capturesColorWith(lumbrey::Point point);
    std::function<void(const std::shared_ptr<platform::Image>&)> jqplayerCaptureImageBlock;
    std::function<void(const lumbrey::Color&)> jqplayerCaptureColorBlock;
    // The last picture that was captured at the film's beginning. Asks for a new one.
    std::shared_ptr<platform::Image> getFirstFrameImage();

    // --- Export ---

    // One at a time: while one runs, the call does nothing.
    void startExportWithSettings(const std::shared_ptr<JqExportData>& settings);
    void cancelExportWorking();  // takes the app's watermarks out of the film, too
    bool isExporting() const;
    std::weak_ptr<JqPlayerManagerExportControlDelegate> playExportDelegate;
    // How many bits the film's pictures will take.
    double exportSpaceSize(int resolutionMode, int bitMode, int framerate);
    double exportBitrate = 0;  // that it counted with
    const std::string& getErrorText() const;

    // --- Drafts ---

    // Puts the film away, with the absolute paths of its media. A file that is there stays as it is
    // until the new one is complete. False when it can't be written.
    bool saveDraft(const std::string& path) const;
    // The film of such a file, in a session of its own; null when it isn't a draft. Of a damaged
    // one, what can be read. Media beside the draft may have moved with it, and those in the app's
    // documents folder with that. What is missing is named in the system's log, and its item stays,
    // for the host to bring the file or to remove it.
    static std::shared_ptr<JqPlayerManager> openDraft(const std::string& path,
                                                      const CloudCallback& callback = {});
    // The same from the record alone, whose items become those of the new session.
    static std::shared_ptr<JqPlayerManager> unArchivePlayerManagerWith(
        const JqFilm& record, const CloudCallback& callback = {});
    // The same film again, with items of its own and the same listeners.
    std::shared_ptr<JqPlayerManager> mutableCopy() const;
    bool creatByDraft = false;   // opened from one, and not shown yet
    bool fromeOldDraft = false;  // whose overlays have their places in the old way
    void updateAllOverlayPosition();
    // Fits the user's watermarks to a canvas of another size. Each stays where it is, or in the
    // lower corner that its gravity names.
    void changeCustomWaterMarkRect(lumbrey::Size canvas);

    // --- Themes ---

    // Restyles the film as a theme's folder says, in place of the theme that it has. The texts are
    // those of header and tail; without them, the ordinary type has its own.
    enum TimelineType { kOrdinary = 0, kFixedLengths = 2, kBeatSync, kPictureTexts };
    void addThemeTimeline(std::string folder, const std::optional<std::string>& header,
                          const std::optional<std::string>& tail, int timelineType);
    // Takes all of it away but the lengths, scales and backgrounds that it gave the clips.
    void removeCurrentTheme();
    // The same theme once more, for clips or texts that have changed. Its music stays, and where
    // the clips are as the user wants them, so do their lengths, scales and backgrounds.
    void reloadCurrentTheme(std::string folder, bool areClipsReady = false);
    bool themeReloadNeedUpdateMusic = true;
    // Puts copies of these clips, which the user may have changed, in the place of those that the
    // theme has just made for its header and tail.
    void replaceThemeClips(const Clips& clips);
    void updatePIPText(const std::vector<std::string>& texts);  // of kPictureTexts
    void updateGloabalBackground(int code);  // 1: white, 2: black, 3: the clips, blurred
    static std::shared_ptr<JqMediaMdoel> playerManagerConfigJsonModelWithDir(
        const std::string& folder);

    // --- The best moments ---

    // Looks for them in all clips of more than six seconds, and puts them in place of those; films
    // that can't be read leave. Several moments of one clip come in the reverse order. The first
    // call chooses the model.
    void oneClickMovieProduction(const Clips& clips, bool useBestModel);
    std::function<void(const Clips& videoArray)> jqplayerAnalyseCompleteBlock;
    std::weak_ptr<JqPlayerManagerAnalyseDelegate> analyseVideoDelegate;

    // --- Films for matting ---

    void videoMattingRecodeWith(const std::string& path, const std::string& output, double trimIn,
                                double trimOut);
    // A film that needs nothing of this has ended when this returns.
    void videoAlphaRecodeWith(const std::string& path, const std::string& output);
    std::weak_ptr<JqPlayerManagerVideoMattingDelegate> playVideoMattingDelegate;

    // --- A film from a description ---

    // A slide show with a speech, from a JSON file that names both and says what is spoken when.
    static std::shared_ptr<JqPlayerManager> creatAIComposeManagerWithJsonPath(
        const std::string& path);
    // Breaks the captions' lines for the film's shape. They fit as subtitles with the font size 85,
    // whose clipScale in an upright film is that film's width / height.
    void updateAITextAutoWrap();

    // --- For themes and effects ---

    lumbrey::Size canvasSize() const;  // the film's shape, a thousand high
    static std::string checkWebpFilePath(const std::string& path);  // a scene's animation
    static float getThemeTypeSize(int type);                   // the aspect of a kind of canvas
    static std::string getScaleFilesWithAspect(float aspect);  // "16-9" for 9 / 16, and so on
    static std::string getLanguageCode();                      // of the names in packages
    static bool currentLanguageIszhCN();
    // Writes a text as a picture and returns its path; empty when it can't be written.
    static std::string createTextImageWithSize(lumbrey::Size size, const JqPIPTextDataEffect& look,
                                               const std::string& text);
    static std::string overlayImgDir();
    static std::string pathTranslatetoJsonWithPath(const std::string& path);  // the file's text
    static std::string fileTranslateToJson(const std::string& folder);  // that of its config.json
    static bool mergeVideoFxFiles(const std::string& folder, const std::string& source,
                                  const std::string& output);

    // What plays the film. Edits go through the session, or its items lose their objects.
    const std::shared_ptr<UxTimelineContext>& getContext() const { return playContext_; }
    void printTrackInfo() const;  // into the log

    // --- What the engine tells ---

    void onUpdateCurTlPosition(int64_t duration, int64_t position) override;
    void onChangeTlDur(int64_t duration) override;
    void onEndTlPlay() override;
    void onCapturedFrame(int request, const std::shared_ptr<platform::Image>& picture) override;
    void onCapturedColor(int request, const UxVec4& color) override;
    void onUpdateCurExportPosition(int64_t duration, int64_t position) override;
    void onExportEnd() override;
    void onExportError(const std::string& message) override;
    void onHwVideoEncodeError() override;
    void onWaveInited(const std::shared_ptr<UxWaveForm>& wave) override;
    void onJobProgress(const std::shared_ptr<UxJobRunner>& job, int64_t position,
                       int64_t duration) override;
    void onJobEnd(const std::shared_ptr<UxJobRunner>& job) override;
    void onJobEvent(const std::shared_ptr<UxJobRunner>& job, bool error,
                    const std::string& value) override;

private:
    JqPlayerManager();

    // --- Items ---

    Clip addItem(int mediaType, const std::string& path);
    Clip addOverlay(int mediaType, const std::string& path);  // where it is seen at once
    // An item's place on its track, and what a place there is in the list of an item's kind: on the
    // main track, a theme's header comes first.
    int trackIndex(const Clip& clip) const;
    int listIndex(const Clips& list, const JqPlayerClip& clip, int trackIndex) const;
    // Whatever changed the main track: each transition tells anew which clip it is behind, changed
    // voices move along with their clips, and camera moves last as long as their photos.
    void updateFollowers();
    // Changes a transition, and with it the film's length. What lies over a theme's tail goes
    // along.
    void changeTransition(const std::function<void()>& change);
    void changeVoice(JqPlayerClip& clip);

    // --- Themes ---

    void applyTheme(const std::string& folder, bool areClipsReady);
    void configJsonModelWithDir(const std::string& folder);
    void themeUpdateOverlay();  // after a header came or went
    void clearTheme();
    void bringBackReplaced();  // what the theme took the place of

    // --- Drafts ---

    static std::shared_ptr<JqPlayerManager> restore(const JqFilm& record);
    void restoreTransitions(const JqFilm& record, int missingHeaders);
    void restoreTheme(const JqFilm& record);
    void restoreThemeItems(const JqFilm& record);

    // --- Preview, export and matting ---

    void takeShapeOfView();
    void compile();  // exports as exportSettings says
    std::shared_ptr<JqPlayerManagerVideoMattingDelegate> listenerOf(
        const std::shared_ptr<UxJobRunner>& encoding) const;

    std::shared_ptr<UxTimelineContext> playContext_;
    lumbrey::Stage stage_;

    class BestMoments;
    std::shared_ptr<BestMoments> bestMoments_;  // null until somebody asks for them
    std::shared_ptr<UxVideoRecodec> mattingEncoding_, alphaEncoding_;

    std::shared_ptr<UxLiveWindow> window_;
    int64_t position_ = 0;  // of the preview, in microseconds; the film may have got shorter
    std::shared_ptr<platform::Image> firstImage_;
    bool hasRestartedExport_ = false;
    bool isSilent_ = false;  // for a recording
    std::shared_ptr<JqAudioSampleModel> audioSampleModel_;
    std::shared_ptr<UxWaveForm> audioWaveForm_;
};
