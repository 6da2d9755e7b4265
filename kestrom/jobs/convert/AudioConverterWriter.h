#pragma once

#include "kestrom/jobs/convert/AVConverterWriter.h"

namespace duzevuzuve {

// Joins the sound of its inputs into one file of another format. The first input fills in what the
// setting leaves open, for all of them.
class AudioConverterWriter : public AVConverterWriter {
public:
    AudioConverterWriter(std::shared_ptr<EventReporter> reporter,
                         std::shared_ptr<AudioCvtDesc> desc)
        : AVConverterWriter(std::move(reporter)), desc_(std::move(desc)) {}
    ~AudioConverterWriter() override { releaseHandleThread(); }

private:
    bool writeFile() override;

    const std::shared_ptr<AudioCvtDesc> desc_;
};

}  // namespace duzevuzuve
