// A film's best moments, found by one tap.
#include <syslog.h>

#include <algorithm>

#include "kestrom/app/OrielMediaInfo.h"
#include "kestrom/app/UxVideoAnalyserMgr.h"
#include "lumbrey/records/Times.h"
#include "lumbrey/session/JqPlayerManager.h"
#include "platform/Bundle.h"

using namespace lumbrey;
using Kind = JqMediaType;

// Looks for them, and puts them in place of the clips that they are from.
class JqPlayerManager::BestMoments : public UxJobCallback,
                                     public std::enable_shared_from_this<BestMoments> {
public:
    BestMoments(JqPlayerManager& film, bool useBestModel);
    void lookIn(const Clips& clips);

    void onJobProgress(const std::shared_ptr<UxJobRunner>& job, int64_t position,
                       int64_t duration) override;
    void onJobEvent(const std::shared_ptr<UxJobRunner>& job, bool error,
                    const std::string& value) override;
    void onJobEnd(const std::shared_ptr<UxJobRunner>& job) override;

private:
    Clip makeClip(const UxAVSegment& moment, const JqPlayerClip& from) const;

    JqPlayerManager& film_;  // owns this
    std::shared_ptr<UxVideoAnalyserMgr> analyser_;
    Clips clips_;                      // in the order of the analyser's inputs
    std::vector<std::string> errors_;  // each begins with the film's name
};

JqPlayerManager::BestMoments::BestMoments(JqPlayerManager& film, bool useBestModel) : film_(film) {
    const std::string model = platform::Bundle::main().find(
        useBestModel ? "yolov8s_320x256_f16" : "yolov8n_320x256_f16", "mlmodelc");
    syslog(LOG_INFO, "one-tap film: the model is %s", model.c_str());
    analyser_ = UxVideoAnalyserMgr::init(model, false);
}

void JqPlayerManager::BestMoments::lookIn(const Clips& clips) {
    constexpr double kShort = 6;  // as long as a best moment: stays as it is
    for (const Clip& clip : clips) {
        // The analyser names a film that can't be opened.
        const bool isBroken = clip->mediaType == Kind::kVideo && clip->sourceDuration() == 0;
        if ((clip->duration() > kShort || isBroken) && std::ranges::count(clips_, clip) == 0)
            clips_.push_back(clip);
    }

    std::vector<std::shared_ptr<UxJobDesc>> jobs;
    for (const Clip& clip : clips_) {
        jobs.push_back(UxJobDesc::create());
        jobs.back()->inputs = {UxJobInput::create()};
        UxJobInput& input = *jobs.back()->inputs.front();
        input.inFile = clip->mediaFile();
        input.trimIn = microseconds(clip->clipTrimin());
        input.trimOut = microseconds(clip->clipTrimout());
    }
    analyser_->cbDelegate = weak_from_this();
    analyser_->setJobs(jobs, 10, 15);
    analyser_->startJob();
}

void JqPlayerManager::BestMoments::onJobProgress(const std::shared_ptr<UxJobRunner>&,
                                                 int64_t position, int64_t duration) {
    if (const auto host = film_.analyseVideoDelegate.lock())
        host->jqplayerAnalyseProgress(duration > 0 ? double(position) / double(duration) : 0);
}

void JqPlayerManager::BestMoments::onJobEvent(const std::shared_ptr<UxJobRunner>&, bool,
                                              const std::string& value) {
    syslog(LOG_WARNING, "job: %s", value.c_str());
    errors_.push_back(value);
    if (const auto host = film_.analyseVideoDelegate.lock()) host->jqplayerAnalyseError();
}

// Each clip makes way for its best moments, the last one first. One that can't be read leaves: with
// it, the film couldn't be exported.
void JqPlayerManager::BestMoments::onJobEnd(const std::shared_ptr<UxJobRunner>&) {
    const auto film = film_.shared_from_this();  // the host may drop it when it hears of the end
    const Clips clips = std::exchange(clips_, {});
    for (int input = 0; input < int(clips.size()); ++input) {
        const Clip& clip = clips[input];
        const int place = film->trackIndex(clip);
        if (place < 0) continue;  // it has left the film meanwhile
        constexpr double kMinute = 60;
        constexpr int64_t kLongest = 6'000'000;
        const auto moments =
            analyser_->findBestSegments(input, int(clip->duration() / kMinute) + 1, kLongest);
        film->removeClip(clip);
        for (const UxAVSegment& moment : moments)
            if (const Clip best = makeClip(moment, *clip)) film->insertClip(best, place);
    }
    errors_.clear();
    if (film->jqplayerAnalyseCompleteBlock) film->jqplayerAnalyseCompleteBlock(film->videoArray);
}

// Null for a film that can't be read.
JqFilm::Clip JqPlayerManager::BestMoments::makeClip(const UxAVSegment& moment,
                                                    const JqPlayerClip& from) const {
    const auto media = OrielMediaInfo::init(moment.file, false);
    // The analyser answers with the film's beginning where it has found nothing.
    const bool isFound = moment.beginUs != microseconds(from.clipTrimin());
    const bool isDamaged = std::ranges::any_of(
        errors_, [&](const std::string& error) { return error.starts_with(moment.file + " "); });
    if (media->displayWidth() == 0 || (isDamaged && !isFound)) return nullptr;
    const Clip clip = JqPlayerClip::create();
    clip->mediaType = media->durationMs() != 0 ? Kind::kVideo : Kind::kImage;
    clip->mbFromAssetLibrary = moment.file.find("AlbumMaterialLib") == std::string::npos;
    clip->assetIdentifier = from.assetIdentifier;
    clip->setClipFilePath(moment.file);
    clip->setClipTrimin(seconds(moment.beginUs));
    clip->setClipTrimout(seconds(moment.endUs));
    return clip;
}

void JqPlayerManager::oneClickMovieProduction(const Clips& clips, bool useBestModel) {
    if (!bestMoments_) bestMoments_ = std::make_shared<BestMoments>(*this, useBestModel);
    bestMoments_->lookIn(clips);
}
