/*
 * Reverses one film on its own thread, whole or as ranges worked on at once. reverse() gives each
 * range to an AVReverserJob, reverseParts() runs them and waits, and concatenate() joins their
 * files with the latest range first. The parts share one progress sum and one reporter, whose
 * isOver() tells them when to cancel. The output is finished only when all of this has succeeded.
 */
#include "kestrom/jobs/reverse/AVReverser.h"

#include <future>
#include <ranges>
#include <thread>

#include "kestrom/core/EngineSettings.h"
#include "kestrom/core/TimeCost.h"
#include "kestrom/jobs/JobOutput.h"
#include "kestrom/jobs/reverse/AVReverserJob.h"

namespace duzevuzuve {

AVReverser::AVReverser(const JobDesc& desc, std::shared_ptr<EventReporter> reporter,
                       const VideoEncSetting& setting)
    : desc_(desc), setting_(setting), reporter_(std::move(reporter), *this) {
    threadName_ = "revjob";
}

bool AVReverser::startReverser() {
    constexpr int64_t kShortest = 100000;
    if (!isQuit()) return true;
    return desc_.inputs.size() == 1 && desc_.checkInputs() >= kShortest && startThread();
}

void AVReverser::threadLoopInternal() {
    const TimeCost cost("Reverse");
    reporter_.restart();
    duration_ = desc_.getInputRange(0).getDuration();
    // The thread can be started again, so the sum begins anew.
    position_ = 0;
    JobOutput output;
    std::string error = output.open(desc_.outFile, desc_.inputs);
    if (error.empty()) {
        // Nothing is reported here: reverse() has told of its own failure, and a stopped job
        // doesn't complete.
        if (!reverse(output.partPath()) || isQuit()) return;
        error = output.finish();
    }
    if (error.empty())
        reporter_.complete();
    else
        fail(error);
}

// False when the job has failed, which is reported, or was stopped.
bool AVReverser::reverse(const std::string& outputPath) {
    constexpr int64_t kMemoryForTwo = 3671064576;
    const bool split = !desc_.tmpDir.empty() && getTotalMemory() >= kMemoryForTwo;
    const std::vector<JobDesc> ranges = split ? desc_.splitJobDesc() : std::vector{desc_};
    std::vector<JobOutput> files(ranges.size());  // never finished, so they go with this call
    std::atomic<int64_t> room = 400'000'000;      // two seconds of 1080p60
    const auto advance = [this](int64_t us) {
        // Parts may call this from several threads; the atomic sum gives each report a value that
        // includes its own step.
        reporter_.reportProgress(kPlayPosition, position_ += us, duration_);
    };
    const AVReverserJob::Shared shared{shareProcessor(ranges.size()), room,
                                       [this] { return reporter_.isOver(); }, advance};
    std::vector<std::unique_ptr<AVReverserJob>> parts;
    for (size_t i = 0; i < ranges.size(); ++i) {
        std::string path = outputPath;
        if (ranges.size() > 1) {
            const std::string error = files[i].open(desc_.tmpDir + "/reversed.mp4", desc_.inputs);
            if (!error.empty()) return fail(error);
            path = files[i].partPath();
        }
        parts.push_back(std::make_unique<AVReverserJob>(desc_.inputs[0], ranges[i].inputs[0].trim,
                                                        path, shared));
    }
    if (!reverseParts(parts)) return false;
    // A part without pictures has no newest end, from which concatenate() counts the offsets.
    std::erase_if(parts, [](const auto& part) { return !part->hasPictures(); });
    if (parts.empty()) return fail(desc_.inputs[0].path + ": there is no picture in the range");
    // Asks for the number of ranges, not of parts left: when one of two had no pictures, the
    // other's still lie in a temporary file.
    return ranges.size() == 1 || concatenate(parts, outputPath);
}

// Every thread of an encoder holds pictures: each part gets as many as suit its share.
VideoEncSetting AVReverser::shareProcessor(size_t parts) const {
    VideoEncSetting setting = setting_;
    // With 8 processors and 2 parts, each encoder gets 4 threads. It is at least 1, also where the
    // number of processors is unknown and told as 0.
    if (parts > 1 && setting.threads < 1)
        setting.threads = std::max(1, int(std::thread::hardware_concurrency() / parts));
    return setting;
}

// A part that no thread can be had for is reversed here, in its turn.
bool AVReverser::reverseParts(std::vector<std::unique_ptr<AVReverserJob>>& parts) {
    std::vector<std::future<void>> running;
    for (const auto& part : parts)
        running.push_back(std::async([this, &part] {
            const std::string error = part->run();
            if (!error.empty()) fail(error);
        }));
    // The tasks refer to elements of parts, so all must be done before the caller changes it.
    for (auto& part : running) part.get();
    return !reporter_.isOver();
}

// The later part comes first.
bool AVReverser::concatenate(const std::vector<std::unique_ptr<AVReverserJob>>& parts,
                             const std::string& outputPath) {
    AVStreamMuxer muxer(outputPath);
    const AVPacketPtr packet = newAVPacket();
    for (const auto& part : std::views::reverse(parts)) {
        const auto demuxer = AVDemuxer::createDemuxer(part->outputPath());
        if (!demuxer || demuxer->prepare(kDemuxVideo) < 0 || !demuxer->hasStream(false))
            return fail(part->outputPath() + " can't be read");
        if (!muxer.prepared() &&
            !(muxer.prepare(demuxer->getAVStreamParameters(false)) && muxer.start()))
            return fail(desc_.outFile + " can't be begun");
        // Each part's times count from the end of its newest picture. With newest ends at 10 s and
        // 5 s, the later part is moved by 0 and the earlier one by 5 s, so it follows on.
        const int64_t offset = parts.back()->newestEnd() - part->newestEnd();
        // A stop ends the loop without a failure; threadLoopInternal() then sees isQuit() and
        // doesn't finish the output.
        for (; !isQuit() && demuxer->read(packet.get(), false); av_packet_unref(packet.get())) {
            packet->pts += offset;
            packet->dts += offset;
            if (const int status = muxer.write(packet.get(), 0); status < 0)
                return fail(desc_.outFile + ": " + describeError(status));
        }
        if (demuxer->findBreak() >= 0) return fail(part->outputPath() + " breaks off");
    }
    const int status = muxer.close();
    return status >= 0 || fail(desc_.outFile + ": " + describeError(status));
}

}  // namespace duzevuzuve
