#include "kestrom/media/clip/SourceFacts.h"

#include <filesystem>
#include <mutex>
#include <system_error>
#include <utility>

#include "kestrom/core/PathUtils.h"

namespace duzevuzuve {

SourceFacts::SourceFacts(const AVDemuxer& demuxer) : duration(demuxer.duration()) {
    for (const AVMediaType media : {AVMEDIA_TYPE_AUDIO, AVMEDIA_TYPE_VIDEO}) {
        const bool audio = media == AVMEDIA_TYPE_AUDIO;
        if (demuxer.hasStream(audio)) demuxer.getAVStreamParameters(streams[media], audio);
    }
}

std::shared_ptr<const SourceFacts> SourceFacts::find(const std::string& path, DemuxMode mode) {
    struct Known {
        int64_t changed;
        uintmax_t size;  // files may change twice within a tick of the clock
        std::weak_ptr<const SourceFacts> facts;
    };
    static std::mutex mutex;
    static std::map<std::pair<std::string, DemuxMode>, Known> files;

    const int64_t changed = fileChangeTime(path);
    std::error_code missing;
    const uintmax_t size = std::filesystem::file_size(translateFilePath(path), missing);
    std::unique_lock lock(mutex);
    const auto known = files.find({path, mode});
    if (known != files.end() && !missing && known->second.changed == changed &&
        known->second.size == size)
        if (auto facts = known->second.facts.lock()) return facts;
    lock.unlock();

    const auto demuxer = AVDemuxer::createDemuxer(path);
    if (demuxer->prepare(mode) < 0) return nullptr;
    auto facts = std::make_shared<const SourceFacts>(*demuxer);
    lock.lock();
    std::erase_if(files, [](const auto& file) { return file.second.facts.expired(); });
    files[{path, mode}] = {changed, size, facts};
    return facts;
}

}  // namespace duzevuzuve
