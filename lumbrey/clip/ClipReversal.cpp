// Playing a clip backwards: its media, and its matte, are written anew in reverse order.
#include <filesystem>

#include "kestrom/app/OrielClip.h"
#include "kestrom/app/UxAVReverser.h"
#include "lumbrey/clip/Handles.h"
#include "lumbrey/clip/JqPlayerClip.h"
#include "lumbrey/records/Times.h"

using namespace lumbrey;

// Both jobs of one clip, which owns it. The clip changes only when both have succeeded.
class JqPlayerClip::Reversal : public UxJobCallback, public std::enable_shared_from_this<Reversal> {
public:
    Reversal(JqPlayerClip& clip, std::string input, std::string output, ReverseCallback callback)
        : input(std::move(input)),
          output(std::move(output)),
          clip_(clip),
          callback_(std::move(callback)) {}
    ~Reversal() override { stop(); }

    const std::string input;
    const std::string output;

    void start();
    void cancel() {
        stop();
        report(kCancelled, 0);
    }

    void onJobProgress(const std::shared_ptr<UxJobRunner>& job, int64_t position,
                       int64_t duration) override {
        if (job == film_ && duration > 0) report(kProgress, double(position) / double(duration));
    }
    void onJobEnd(const std::shared_ptr<UxJobRunner>& job) override;
    void onJobEvent(const std::shared_ptr<UxJobRunner>&, bool error, const std::string&) override {
        if (error) fail();
    }

private:
    std::shared_ptr<UxAVReverser> makeJob(const std::string& from, const std::string& to,
                                          const UxVideoEncSetting* setting);
    void report(ReverseProgress status, double value) {
        const ReverseCallback callback = callback_;
        if (status == kFinished) callback_ = nullptr;  // may hold the clip
        if (callback) callback(status, value);
    }
    void stop() {
        for (const auto& job : {film_, matte_})
            if (job) job->stopJob();
        film_ = matte_ = nullptr;
    }
    void fail() {
        stop();
        report(kFailed, 0);
    }

    JqPlayerClip& clip_;
    ReverseCallback callback_;
    std::string matteInput_, matteOutput_;
    std::shared_ptr<UxAVReverser> film_, matte_;  // null once they have ended
};

std::shared_ptr<UxAVReverser> JqPlayerClip::Reversal::makeJob(const std::string& from,
                                                              const std::string& to,
                                                              const UxVideoEncSetting* setting) {
    UxJobDesc job;
    job.inputs = {UxJobInput::create()};
    job.inputs[0]->inFile = from;
    job.inputs[0]->trimOut = microseconds(clip_.mediaDuration());  // that of its sound, too
    job.outFile = to;
    auto runner = UxAVReverser::init(&job, setting);
    runner->cbDelegate = weak_from_this();
    return runner;
}

void JqPlayerClip::Reversal::start() {
    film_ = makeJob(input, output, nullptr);
    if (!clip_.mattingPath.empty() && fileExists(clip_.mattingPath)) {
        const std::filesystem::path matte = matteInput_ = clip_.mattingPath;
        matteOutput_ =
            matte.parent_path() / (matte.stem().string() + "_reverse" + matte.extension().string());
        UxVideoEncSetting setting;
        setting.gopsize = 3;
        setting.profile = "baseline";
        setting.preset = "ultrafast";
        setting.rcmode = 0;
        setting.crf = 22;
        matte_ = makeJob(matteInput_, matteOutput_, &setting);
    }
    if (!film_->startJob() || (matte_ && !matte_->startJob())) return fail();
    report(kStarted, 0);
}

void JqPlayerClip::Reversal::onJobEnd(const std::shared_ptr<UxJobRunner>& job) {
    (job == film_ ? film_ : matte_) = nullptr;
    if (matte_) return report(kProgress, 0.99);
    if (film_) return;
    if (clip_.mediaFile() != input) return fail();  // the clip has got another film
    clip_.orignClipFilePath = clip_.clipFilePath();
    clip_.videoReverseFileStr = output;
    clip_.originVideoMattingReverseFileStr = matteInput_;
    clip_.videoMattingReverseFileStr = matteOutput_;
    clip_.hasReversedFile_ = true;
    clip_.playBackwards(true);
    report(kFinished, 1);
}

void JqPlayerClip::reverseVideoClipWithOutputStr(const std::string& output,
                                                 ReverseCallback callback) {
    // What was written before serves again, unless the clip has got another film since.
    const bool isBackwards = reverseStatus == 1;
    if (hasReversedFile_ && fileExists(videoReverseFileStr) &&
        (isBackwards || clipFilePath() == orignClipFilePath)) {
        if (!isBackwards) playBackwards(true);
        if (callback) callback(kFinished, 1);
        return;
    }
    reversal_ = std::make_shared<Reversal>(*this, mediaFile(), output, std::move(callback));
}

void JqPlayerClip::startReverseVideoClip() {
    if (const auto reversal = reversal_) reversal->start();
}

void JqPlayerClip::cancelReverseVideoClip() {
    if (const auto reversal = std::exchange(reversal_, nullptr)) reversal->cancel();
}

void JqPlayerClip::resetReverseManagerStatus() {
    hasReversedFile_ = false;
}

double JqPlayerClip::mediaDuration() const {
    const double played = sourceDuration();
    return played > 0 ? played : overlayVideoDuration;
}

void JqPlayerClip::restoreReverseVideoClip() {
    if (reverseStatus != 0) playBackwards(reverseStatus == 2);
}

// The same part of the film in the other direction.
//   forwards   |--[ab]------|      trims 2 to 4 s of 12 s
//   backwards  |------[ba]--|      trims 8 to 10 s
void JqPlayerClip::playBackwards(bool backwards) {
    const double in = clipTrimin(), out = clipTrimout();
    const auto curve = mediaCurveSpeedArray();
    // Both ways are measured in the reversed film, so that the second one leads back to the start.
    double whole = mediaDuration();
    setClipFilePath(backwards ? videoReverseFileStr : orignClipFilePath);
    if (backwards) whole = mediaDuration();
    reverseStatus = backwards ? 1 : 2;
    isReverseVideoType = backwards;
    voiceShift = {};
    trackClip().setTrimRange(microseconds(whole - out), microseconds(whole - in));
    setClipTrimin(whole - out);
    setClipTrimout(whole - in);
    if (curve && !curve->empty()) setMediaCurveSpeedArray(curve);  // as it was drawn over the clip
    turnAiMosaics();

    const std::string& matte =
        backwards ? videoMattingReverseFileStr : originVideoMattingReverseFileStr;
    if (matte.empty()) return;
    const bool isOn = switchMatting();
    mattingVideoWithPath(matte, 0, whole);
    setSwitchMatting(isOn);
}
