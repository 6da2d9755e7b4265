#pragma once

#include "kestrom/playback/SeekEventMgr.h"
#include "kestrom/playback/TimelineContext.h"

namespace duzevuzuve {

// The app's handle on a timeline context. It thins out the seeks of a fast drag: while one is still
// being shown, later ones are held, and only the right ones are issued afterwards. Main thread
// only. Once the context is gone, calls do nothing.
class TimelineContextHolder {
public:
    explicit TimelineContextHolder(std::shared_ptr<TimelineContext> context);

    // The context dies as soon as nothing else holds it.
    void nRelease();
    std::shared_ptr<Timeline> nGetTimeline() const;

    void nConnectWindow(LiveWindowHolder* window);  // null disconnects
    void nPlay();
    void nPause();
    bool nPlaying() const;
    void nFlushAudioDevice();
    void nExport(const std::shared_ptr<ExportSetting>& setting);
    void nStop();
    StreamingStatus nGetState() const;
    int64_t nGetExportPts() const;
    // Adjusted, it is the newest target that was asked for while seeks are held.
    int64_t nGetPlayPts(bool adjust) const;

    bool nGetSubtitleMode() const;
    void nSetSubtileMode(bool on);

    // Numbers of the events that bring the answers; 0 without a context.
    int nCaptureFrame();
    int nCaptureColor(float x, float y);
    KGL::Color<float, 4> nGetCaptureColor() const;

    void setBackGroundColor(KGL::Color<float, 4> color);
    void setBorderColor(KGL::Color<float, 4> color);
    void setBorderCornerRadius(float radius);
    void setDrawBorder(bool on);
    void pauseDraw(bool on);
    void offScreenDraw(bool on);

    // Each returns 1 while requests are held, 0 when none is, -1 when seeking isn't possible now.
    int nSeek(int64_t target, bool force);
    // When the preview reports a seek complete.
    int nSeekWhenLstCompl(int completedId);
    // When a timer fires that was armed at getLastSeekIssueTime(): a seek may never complete.
    int nSeekWhenTimeOut(int64_t armedAtUs);
    int64_t getLastSeekIssueTime() const { return lastSeekIssueTime_; }
    // Whether an end of the timeline still counts: no later seek has replaced its period.
    bool endOfPeriod(int serial) const;
    int64_t adjustPlayTime(int64_t time) const { return seekMgr_.adjustPlayTime(time); }

private:
    void seekInternal(TimelineContext& context, std::optional<int64_t> target);
    // The call's answer, or its type's zero when the context is gone.
    template <class Call>
    auto withContext(Call call) const;
    template <class Change>
    void changePreview(Change change);

    std::shared_ptr<TimelineContext> context_;
    std::weak_ptr<TimelineContext> weakContext_;
    SeekEventMgr seekMgr_;
    int lastIssuedSeekId_ = -1;
    int lastCompletedSeekId_ = -1;
    int64_t lastSeekIssueTime_ = 0;  // monotonic, us
};

}  // namespace duzevuzuve
