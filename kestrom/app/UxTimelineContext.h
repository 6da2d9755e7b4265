#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <string>

#include "kestrom/app/OrielTimeline.h"
#include "kestrom/app/UxEncSetting.h"
#include "kestrom/app/UxEventReporterCallback.h"
#include "kestrom/app/UxLiveWindow.h"
#include "platform/ImageFile.h"

namespace duzevuzuve {
class StreamingStates;
class TimelineContextHolder;
}  // namespace duzevuzuve

// Hears of the preview and of edits. Times are microseconds.
struct OrielEditorListener {
    virtual ~OrielEditorListener() = default;
    virtual void onUpdateCurTlPosition(int64_t duration, int64_t position) {}
    virtual void onEndTlPlay() {}
    virtual void onChangeTlDur(int64_t duration) {}
    // What captureFrame and captureColor asked for; the picture may be null.
    virtual void onCapturedFrame(int request, const std::shared_ptr<platform::Image>& picture) {}
    virtual void onCapturedColor(int request, const UxVec4& color) {}
    // Also for each file that can't be played: once, and the preview goes on without it. The
    // message is the engine's own word; the context's getErrorText() has one for people.
    virtual void onEditorError(const std::string& message) {}
};

// Hears of exports. Each ends with onExportEnd, an error or onExportAbort.
struct OrielExporterListener {
    virtual ~OrielExporterListener() = default;
    virtual void onUpdateCurExportPosition(int64_t duration, int64_t position) {}
    virtual void onExportEnd() {}
    virtual void onExportAbort() {}
    virtual void onExportError(const std::string& message) {}
    // In place of onExportError: the device's encoder failed. Another export may do without it.
    virtual void onHwVideoEncodeError() {}
};

// An editing session: one timeline that is edited, previewed and exported. Times are microseconds.
//
// Call it from the main thread. Listeners are called on the main queue.
class KESTROM_API UxTimelineContext : public UxEventReporterCallback,
                                      public std::enable_shared_from_this<UxTimelineContext> {
public:
    static std::shared_ptr<UxTimelineContext> create();
    ~UxTimelineContext() override;

    std::weak_ptr<OrielEditorListener> editorDelegate;
    std::weak_ptr<OrielExporterListener> exporterDelegate;

    std::shared_ptr<OrielTimeline> getTimeline();
    int64_t getDuration() { return getTimeline()->getDuration(); }

    // The preview. A window must be connected for it to be seen; null disconnects. The first
    // picture comes with the first seek or play.
    void connectWindow(const std::shared_ptr<UxLiveWindow>& window);
    void setBackgroundColor(const UxVec4& color);
    void pauseDraw(bool pause);
    void play();
    void pause();
    bool isPlaying() const;
    // While a seek is being shown, only the latest target is kept for afterwards, unless forced.
    void seek(int64_t time) { seekWithForce(time, false); }
    void seekWithForce(int64_t time, bool force);
    int64_t getPlayPts() const;
    void flushADevice();  // drops the sound that waits to be heard

    // Both return the number that the answer will carry. A point lies between 0 and 1, y upwards.
    int captureFrame();
    int captureColor(const UxVec2& point);
    UxVec4 getCaptureColor() const;

    // While captions are edited, they stand still.
    void setSubtileMode(bool on);
    bool getSubtitleMode() const;

    // Exports the timeline. The listener hears of one end: onExportEnd, when the file is complete
    // and in its place, or an error, and then the file that was there before is untouched. From the
    // call until abortExport or stop, finished or not, the context is compiling: it neither plays
    // nor starts another export. A second call while one runs does nothing.
    void compile(const std::shared_ptr<ExportSettings>& settings);
    bool isCompiling() const;
    int64_t getExportPts() const;
    void abortExport();

    // What the last error that a listener heard of means to people: "film.mp4: the disk is full".
    const std::string& getErrorText() const { return errorText_; }

    // Ends the preview or the export without a word to the listeners.
    void stop();
    // Ends the session; every later call does nothing.
    void manualRelease();

    // Memory for decoded still pictures, shared by all contexts; none during exports.
    static void setImageCacheSize(int64_t bytes);
    static void clearImageCache();
    // Whether clips change their voice with FFmpeg's filters from now on.
    static void enableFFSoundChanger(bool enable);

    void onUxEvent(const std::string& event, const std::string& value) override;
    void onUxError(const std::string& error, const std::string& text) override;
    void onUxTwoArgEvent(int type, int64_t first, int64_t second) override;

private:
    // The newest position of the preview or the export, delivered once however often it changes.
    struct PositionUpdate {
        int64_t position = 0;
        int64_t duration = 0;
        bool posted = false;
    };

    UxTimelineContext() = default;

    template <class F>
    void post(F f);
    void postPosition(PositionUpdate& update, int64_t position, int64_t duration);
    void postPreviewPosition();
    void deliverPreviewPosition(int64_t duration, int64_t position);
    void onSeekComplete(int seekId, int64_t position);
    void armSeekTimeOut();

    // An error without an export: nothing starts, and what runs goes on.
    void refuseExport(const std::string& reason);
    // What an event says to people goes with it; only errors have more than their value.
    void postEvent(const std::string& event, const std::string& value, const std::string& text);
    void onExportEvent(int exportNumber, const std::string& event, const std::string& value,
                       const std::string& text);
    void onEditorEvent(const std::string& event, const std::string& value, const std::string& text);

    std::unique_ptr<duzevuzuve::TimelineContextHolder> holder_;
    std::shared_ptr<duzevuzuve::StreamingStates> states_;  // for the engine's threads
    std::shared_ptr<OrielTimeline> timeline_;

    bool positionAsked_ = false;  // by an edit on the main thread
    bool seekTimeOutArmed_ = false;
    int64_t exportBeginTime_ = 0;      // monotonic
    bool exportOutcomeKnown_ = false;  // to the listener
    std::string errorText_;
    std::atomic<int> exportNumber_ = 0;  // tells an export's late events from the next one's

    std::mutex positionMutex_;  // guards these two
    PositionUpdate previewPosition_;
    PositionUpdate exportPosition_;
};
