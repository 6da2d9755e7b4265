#include "lumbrey/clip/MediaFacts.h"

#include <cmath>
#include <filesystem>
#include <map>
#include <utility>

#include "kestrom/app/OrielMediaInfo.h"

namespace lumbrey {
namespace {

MediaFacts read(const std::string& path) {
    const auto media = OrielMediaInfo::init(path, false);
    MediaFacts facts{double(media->durationMs()) / 1000, double(media->displayWidth()),
                     double(media->displayHeight()), double(media->rotation())};
    if (std::fmod(std::abs(facts.rotation), 180) == 90) std::swap(facts.width, facts.height);
    return facts;
}

}  // namespace

const MediaFacts& mediaFacts(const std::string& path) {
    struct Known {
        uintmax_t size = 0;
        std::filesystem::file_time_type changed;
        MediaFacts facts;
    };
    static std::map<std::string, Known> files;

    std::error_code failed;
    const auto size = std::filesystem::file_size(path, failed);
    const auto changed = std::filesystem::last_write_time(path, failed);
    const auto [file, isNew] = files.try_emplace(path);
    if (isNew || failed || file->second.size != size || file->second.changed != changed)
        file->second = {size, changed, read(path)};
    return file->second.facts;
}

}  // namespace lumbrey
