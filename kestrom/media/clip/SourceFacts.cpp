/*
 * Reads a file's length and stream parameters and shares them between clips through one table for
 * the process. The table holds weak pointers, so facts live only as long as someone uses them.
 */
#include "kestrom/media/clip/SourceFacts.h"

#include <mutex>
#include <utility>

#include "kestrom/core/PathUtils.h"

namespace duzevuzuve {

SourceFacts::SourceFacts(const AVDemuxer& demuxer) : duration(demuxer.duration()) {
    for (const AVMediaType media : {AVMEDIA_TYPE_AUDIO, AVMEDIA_TYPE_VIDEO}) {
        const bool audio = media == AVMEDIA_TYPE_AUDIO;
        // An entry is made only for a stream that exists; its absence tells readers there is none.
        if (demuxer.hasStream(audio)) demuxer.getAVStreamParameters(streams[media], audio);
    }
}

std::shared_ptr<const SourceFacts> SourceFacts::find(const std::string& path, DemuxMode mode) {
    static std::mutex mutex;
    static std::map<std::pair<std::string, DemuxMode>, std::weak_ptr<const SourceFacts>> files;

    const std::pair file(fileVersion(path), mode);
    std::unique_lock lock(mutex);
    if (const auto known = files.find(file); known != files.end())
        if (auto facts = known->second.lock()) return facts;
    // Opening may be slow and mustn't hold up other files. Two threads may thus open the same
    // file; the later one's facts replace the entry.
    lock.unlock();

    const auto demuxer = AVDemuxer::createDemuxer(path);
    if (demuxer->prepare(mode) < 0) return nullptr;
    auto facts = std::make_shared<const SourceFacts>(*demuxer);
    lock.lock();
    std::erase_if(files, [](const auto& known) { return known.second.expired(); });
    files[file] = facts;
    return facts;
}

}  // namespace duzevuzuve
