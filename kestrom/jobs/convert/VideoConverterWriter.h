#pragma once

#include "kestrom/jobs/convert/AVConverterWriter.h"

namespace duzevuzuve {

// Joins films into one file of another format. The first input decides which streams there are, and
// fills in what the settings leave open, for all of them.
class VideoConverterWriter : public AVConverterWriter {
public:
    VideoConverterWriter(std::shared_ptr<EventReporter> reporter,
                         std::shared_ptr<CompressDesc> desc)
        : AVConverterWriter(std::move(reporter)), desc_(std::move(desc)) {}
    ~VideoConverterWriter() override { releaseHandleThread(); }

private:
    bool writeFile() override;

    const std::shared_ptr<CompressDesc> desc_;
};

}  // namespace duzevuzuve
