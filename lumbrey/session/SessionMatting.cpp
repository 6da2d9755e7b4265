// Films that are made ready for cutting out what they show.
#include <syslog.h>

#include "kestrom/app/UxVideoRecodec.h"
#include "lumbrey/records/Times.h"
#include "lumbrey/session/JqPlayerManager.h"

using namespace lumbrey;

namespace {

// Builds a job with one input, which is copied, so the caller's may go. The listener is attached
// before the start, and the returned job has to be stored: listenerOf recognises a job only by the
// two members.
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

// Times are in seconds and become microseconds for the engine. A new call takes over
// mattingEncoding_, which silences the job before it.
void JqPlayerManager::videoMattingRecodeWith(const std::string& path, const std::string& output,
                                             double trimIn, double trimOut) {
    UxJobInput input;
    input.inFile = path;
    input.trimIn = microseconds(trimIn);
    input.trimOut = microseconds(trimOut);
    const auto setting = UxVideoRecodec::getDefaultEncSetting();
    // Set for this encoding only; the alpha one keeps the default settings as they come.
    setting->hwencoder = true;
    mattingEncoding_ = startEncoding(input, output, *setting, weak_from_this());
}

// Without alpha to extract, there is no job and no output: the host gets its end report during
// this call, with the same flag that a finished alpha job would bring.
void JqPlayerManager::videoAlphaRecodeWith(const std::string& path, const std::string& output) {
    if (!UxVideoRecodec::needExtractAlpha(path)) {
        if (const auto host = playVideoMattingDelegate.lock()) host->jqplayerVideoMattingEnd(true);
        return;
    }
    UxJobInput input;
    // No trims are set, unlike for matting.
    input.inFile = path;
    alphaEncoding_ =
        startEncoding(input, output, *UxVideoRecodec::getDefaultEncSetting(), weak_from_this());
}

// Null for a job that was replaced by another one: nobody hears of it any more.
std::shared_ptr<JqPlayerManagerVideoMattingDelegate> JqPlayerManager::listenerOf(
    const std::shared_ptr<UxJobRunner>& job) const {
    // Compares identity, not content. The two jobs are kept apart, so a matting and an alpha
    // encoding can run side by side and both be heard. Null also when the host itself has gone.
    const bool isLatest = job == mattingEncoding_ || job == alphaEncoding_;
    return isLatest ? playVideoMattingDelegate.lock() : nullptr;
}

void JqPlayerManager::onJobProgress(const std::shared_ptr<UxJobRunner>& job, int64_t position,
                                    int64_t duration) {
    // An unknown length counts as no progress, so the host doesn't get a division by zero.
    if (const auto host = listenerOf(job))
        host->jqplayerVideoMattingProgress(duration > 0 ? double(position) / double(duration) : 0,
                                           job == alphaEncoding_);
}

void JqPlayerManager::onJobEvent(const std::shared_ptr<UxJobRunner>& job, bool,
                                 const std::string& value) {
    // Logged before the job is looked at, so that errors of replaced jobs leave a trace too.
    syslog(LOG_WARNING, "job: %s", value.c_str());
    if (const auto host = listenerOf(job)) host->jqplayerVideoMattingError(job == alphaEncoding_);
}

void JqPlayerManager::onJobEnd(const std::shared_ptr<UxJobRunner>& job) {
    // The job stays in its member after the end; the next call of the same kind replaces it.
    if (const auto host = listenerOf(job)) host->jqplayerVideoMattingEnd(job == alphaEncoding_);
}
