#pragma once

#include <memory>
#include <string>

#include "kestrom/core/CustomThread.h"
#include "kestrom/jobs/JobOutput.h"
#include "kestrom/jobs/JobReporter.h"
#include "kestrom/jobs/ProcessReportContext.h"
#include "kestrom/jobs/convert/AVConverterContext.h"
#include "kestrom/media/encode/AVStreamMuxer.h"

namespace duzevuzuve {

// Base of the jobs that write one file with the engine's own decoders and encoders, on the job's
// thread. A kind of job appends its inputs, one after another.
class AVConverterWriter : public CustomThread {
protected:
    explicit AVConverterWriter(std::shared_ptr<EventReporter> reporter)
        : reporter_(std::move(reporter), *this) {}

    // False when the job has failed, which is reported, or was stopped.
    virtual bool writeFile() = 0;

    // What the file is and what it is made of; before anything is appended.
    bool begin(const JobDesc& desc, const std::string& muxerName, int64_t totalUs);
    // Writes the packets of both streams in the order of their times; either may be null. Ends with
    // the longer one, or with the sound. The file's streams are those of the first input.
    bool append(AVConverterContext* video, AVConverterContext* audio, bool endWithSound = false);
    // Behind the sound: the pictures that are shown before the end but stored behind later ones.
    bool appendPicturesBefore(int64_t end, AVConverterContext& video);

    bool fail(const std::string& error, const std::string& text = {}) {
        return reporter_.fail(error, text);
    }
    bool failInput(const std::string& error, const JobInput& input, const std::string& reason) {
        return reporter_.failInput(error, input.path, reason);
    }
    bool failFormat(const std::string& outFile) { return reporter_.failFormat(outFile); }
    std::function<bool()> stopQuery() const {
        return [this] { return isQuit(); };
    }

private:
    void threadLoopInternal() override;
    bool readPacket(AVConverterContext& from);  // false when that fails
    bool startMuxer(const AVConverterContext* video, const AVConverterContext* audio);
    bool write(AVConverterContext& from, int stream);
    bool finishFile();
    void resetCost();  // logs it first

    JobReporter reporter_;
    // Of one run.
    std::optional<ProcessReportContext> progress_;
    std::unique_ptr<JobOutput> output_;
    std::unique_ptr<AVStreamMuxer> muxer_;
    int videoStream_ = -1;
    int audioStream_ = -1;
    int64_t readCost_ = 0;  // us, with the encoding
    int64_t writeCost_ = 0;
};

}  // namespace duzevuzuve
