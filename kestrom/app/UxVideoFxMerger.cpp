/*
 * Fills a template scene's textures from a folder of pictures: each line of the list names one and
 * says where its data goes, and the merge task writes the result once the list is read.
 */
#include "kestrom/app/UxVideoFxMerger.h"

#include <fstream>
#include <sstream>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/PathUtils.h"
#include "kestrom/vfx/MergeTask.h"

namespace {

void load(Vlm::MergeTask& task, const std::string& name, const std::string& path) {
    if (name.ends_with(".pkm")) {
        // A .pkm that can't be added falls through to the log line below; the merge goes on
        // without it.
        if (task.addPKMData(name, path)) return;
    } else if (const auto image = platform::readImage(path)) {
        return task.addImage(name, *image);
    }
    av_log(nullptr, AV_LOG_ERROR, "addImageToTask can not open image: %s\n", path.c_str());
}

}  // namespace

bool UxVideoFxMerger::mergeDataFile(const std::string& pictureFolder, const std::string& scene,
                                    const std::string& output) {
    Vlm::MergeTask task;
    std::ifstream list(scene + ".fix");
    for (std::string line; std::getline(list, line);) {
        std::istringstream fields(line);
        // Numbers are read the same way whatever the program's global locale is.
        fields.imbue(std::locale::classic());
        std::string name;
        int32_t offset, size, format;
        if (!(fields >> name >> offset >> size >> format)) continue;
        if (!task.checkImage(name)) {
            load(task, name, resolveInside(removeFilePrefix(pictureFolder), name));
        }
        task.addData(name, offset, size, format);
    }
    return task.merge(scene, output);
}
