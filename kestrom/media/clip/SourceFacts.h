#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "kestrom/core/AVStreamParameters.h"
#include "kestrom/media/demux/AVDemuxer.h"

namespace duzevuzuve {

// What a file tells once it is open. The index of a long film takes a while to read, and the film
// may be cut into hundreds of clips: they share what the first one has found.
struct SourceFacts {
    explicit SourceFacts(const AVDemuxer& demuxer);

    // Opens the file only if it has changed or no clip of it is left. Null where that fails. Any
    // thread.
    static std::shared_ptr<const SourceFacts> find(const std::string& path, DemuxMode mode);

    int64_t duration;  // us
    std::map<AVMediaType, AVStreamParameters> streams;
};

}  // namespace duzevuzuve
