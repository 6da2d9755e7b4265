// A film's best moments, found by one tap, and films made ready for cutting out what they show.
#include <syslog.h>

#include <algorithm>

#include "kestrom/app/OrielMediaInfo.h"
#include "kestrom/app/UxVideoAnalyserMgr.h"
#include "kestrom/app/UxVideoRecodec.h"
#include "lumbrey/records/Times.h"
#include "lumbrey/session/JqPlayerManager.h"
#include "platform/Bundle.h"

using namespace lumbrey;
using Kind = JqMediaType;

// Starts the analysis; the outcome arrives later through onJobEvent and onJobEnd, which calls
// useBestMoments. Job number i belongs to analysed_[i], and useBestMoments asks for the moments by
// that number, so the list must keep its order until then.
void JqPlayerManager::oneClickMovieProduction(const Clips& clips, bool useBestModel) {
    // The analyser is made once and kept, so useBestModel counts only in the call that makes it.
    if (!analyser_) {
        const std::string model = platform::Bundle::main().find(
            useBestModel ? "yolov8s_320x256_f16" : "yolov8n_320x256_f16", "mlmodelc");
        syslog(LOG_INFO, "one-tap film: the model is %s", model.c_str());
        analyser_ = UxVideoAnalyserMgr::init(model, false);
        // A weak reference, so that the analyser doesn't keep the session alive.
        analyser_->cbDelegate = weak_from_this();
    }
    constexpr double kShort = 6;  // as long as a best moment: stays as it is
    for (const Clip& clip : clips) {
        // The analyser names a film that can't be opened.
        const bool isBroken = clip->mediaType == Kind::kVideo && clip->sourceDuration() == 0;
        // A clip of exactly 6 stays out. A broken film has no length to pass the test with, so it
        // is let in separately; its error then makes useBestMoments drop it. The count keeps a
        // clip from being queued twice.
        if ((clip->duration() > kShort || isBroken) && std::ranges::count(analysed_, clip) == 0)
            analysed_.push_back(clip);
    }

    std::vector<std::shared_ptr<UxJobDesc>> jobs;
    for (const Clip& clip : analysed_) {
        jobs.push_back(UxJobDesc::create());
        jobs.back()->inputs = {UxJobInput::create()};
        UxJobInput& input = *jobs.back()->inputs.front();
        input.inFile = clip->mediaFile();
        // Only the part in use is analysed; the engine counts in microseconds.
        input.trimIn = microseconds(clip->clipTrimin());
        input.trimOut = microseconds(clip->clipTrimout());
    }
    analyser_->setJobs(jobs, 10, 15);
    analyser_->startJob();
}

// Each clip makes way for its best moments, the last one first. One that can't be read leaves: with
// it, the film couldn't be exported.
void JqPlayerManager::useBestMoments() {
    // Both lists are emptied on taking them, so the next analysis starts afresh even if the
    // callback below leads to a new one.
    const Clips analysed = std::exchange(analysed_, {});
    const auto errors = std::exchange(analysisErrors_, {});
    const auto isDamaged = [&](const std::string& file) {
        return std::ranges::any_of(
            errors, [&](const std::string& error) { return error.starts_with(file + " "); });
    };
    for (int input = 0; input < int(analysed.size()); ++input) {
        const Clip& clip = analysed[input];
        // Looked up before removeClip, after which the clip has no place.
        const int place = trackIndex(clip);
        if (place < 0) continue;  // it has left the film meanwhile
        constexpr double kMinute = 60;
        constexpr int64_t kLongest = 6'000'000;
        const auto moments =
            analyser_->findBestSegments(input, int(clip->duration() / kMinute) + 1, kLongest);
        const int64_t beginning = microseconds(clip->clipTrimin());
        removeClip(clip);
        for (const UxAVSegment& moment : moments) {
            const auto media = OrielMediaInfo::init(moment.file, false);
            // The analyser answers with the film's beginning where it has found nothing.
            const bool isFound = moment.beginUs != beginning || !isDamaged(moment.file);
            // The old clip is gone by now, so where each moment is skipped, nothing takes its
            // place.
            if (media->displayWidth() == 0 || !isFound) continue;
            const Clip best = JqPlayerClip::create();
            // No duration means a still picture.
            best->mediaType = media->durationMs() != 0 ? Kind::kVideo : Kind::kImage;
            best->mbFromAssetLibrary = moment.file.find("AlbumMaterialLib") == std::string::npos;
            best->assetIdentifier = clip->assetIdentifier;
            best->setClipFilePath(moment.file);
            best->setClipTrimin(seconds(moment.beginUs));
            best->setClipTrimout(seconds(moment.endUs));
            // The same place each time: every new moment pushes the earlier ones back. Moments
            // that arrive as 3, 2, 1 end up as 1, 2, 3.
            insertClip(best, place);
        }
    }
    // Called even when no clip was replaced, so the host hears of the end in each case.
    if (jqplayerAnalyseCompleteBlock) jqplayerAnalyseCompleteBlock(videoArray);
}

namespace {

// The listener is set before the start, so that the job has someone to report to from its first
// moment. The caller has to keep the result: the job callbacks compare against it to tell whose
// report has come.
std::shared_ptr<UxVideoRecodec> startEncoding(const UxJobInput& input, const std::string& output,
                                              const UxVideoEncSetting& setting,
                                              std::weak_ptr<UxJobCallback> listener) {
    UxJobDesc job;
    job.inputs = {std::make_shared<UxJobInput>(input)};
    job.outFile = output;
    const auto encoding = UxVideoRecodec::init(&job, &setting);
    encoding->cbDelegate = std::move(listener);
    encoding->startJob();
    return encoding;
}

}  // namespace

// Encodes only the part between the trims, given in seconds. Keeping the job in mattingEncoding_
// replaces an earlier one, whose reports then match nothing and are dropped.
void JqPlayerManager::videoMattingRecodeWith(const std::string& path, const std::string& output,
                                             double trimIn, double trimOut) {
    UxJobInput input;
    input.inFile = path;
    input.trimIn = microseconds(trimIn);
    input.trimOut = microseconds(trimOut);
    const auto setting = UxVideoRecodec::getDefaultEncSetting();
    setting->hwencoder = true;
    mattingEncoding_ = startEncoding(input, output, *setting, weak_from_this());
}

void JqPlayerManager::videoAlphaRecodeWith(const std::string& path, const std::string& output) {
    // Nothing to extract: the host is told at once, before this method returns, and no file is
    // written to output. The host must therefore go on with the original path.
    if (!UxVideoRecodec::needExtractAlpha(path)) {
        if (const auto host = playVideoMattingDelegate.lock()) host->jqplayerVideoMattingEnd(true);
        return;
    }
    UxJobInput input;
    input.inFile = path;
    alphaEncoding_ =
        startEncoding(input, output, *UxVideoRecodec::getDefaultEncSetting(), weak_from_this());
}

void JqPlayerManager::onJobProgress(const std::shared_ptr<UxJobRunner>& job, int64_t position,
                                    int64_t duration) {
    // A duration of 0 or less gives 0 instead of a division by zero.
    const double fraction = duration > 0 ? double(position) / double(duration) : 0;
    if (job == analyser_) {
        // The delegates are weak: a host that has gone is simply not told.
        if (const auto host = analyseVideoDelegate.lock()) host->jqplayerAnalyseProgress(fraction);
    } else if (job == mattingEncoding_ || job == alphaEncoding_) {
        if (const auto host = playVideoMattingDelegate.lock())
            host->jqplayerVideoMattingProgress(fraction, job == alphaEncoding_);
    }
}

// An error doesn't end the analysis here. The text is kept because useBestMoments later finds the
// damaged films by it.
void JqPlayerManager::onJobEvent(const std::shared_ptr<UxJobRunner>& job, bool,
                                 const std::string& value) {
    syslog(LOG_WARNING, "job: %s", value.c_str());
    if (job == analyser_) {
        analysisErrors_.push_back(value);
        if (const auto host = analyseVideoDelegate.lock()) host->jqplayerAnalyseError();
    } else if (job == mattingEncoding_ || job == alphaEncoding_) {
        if (const auto host = playVideoMattingDelegate.lock())
            host->jqplayerVideoMattingError(job == alphaEncoding_);
    }
}

// For the analyser, the film is changed first, and the host hears of it through the complete
// block. For the encodings, the flag tells the alpha job (true) from the matting one (false).
void JqPlayerManager::onJobEnd(const std::shared_ptr<UxJobRunner>& job) {
    if (job == analyser_) {
        useBestMoments();
    } else if (job == mattingEncoding_ || job == alphaEncoding_) {
        if (const auto host = playVideoMattingDelegate.lock())
            host->jqplayerVideoMattingEnd(job == alphaEncoding_);
    }
}
