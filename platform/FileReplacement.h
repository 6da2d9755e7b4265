#pragma once

#include <string>

#include "platform/Export.h"

namespace platform {

// A file that comes to its path complete or not at all. It is written beside the path, under a name
// that nobody has; until it is finished, whatever is at the path stays as it is. What a killed
// process leaves unfinished is removed by the next one that writes into the folder.
class PLATFORM_API FileReplacement {
public:
    explicit FileReplacement(std::string path);
    ~FileReplacement();  // an unfinished file is removed
    FileReplacement(const FileReplacement&) = delete;
    FileReplacement& operator=(const FileReplacement&) = delete;

    // Both return 0 or an errno. Creating is what tells whether anything can be written there.
    int create();
    int finish();

    // Where to write in between. It has the ending of the path. What isn't a plain file, such as a
    // pipe, is written itself.
    const std::string& partPath() const { return partPath_; }

private:
    std::string path_;
    std::string partPath_;
    int part_ = -1;    // open and locked until it is finished
    int folder_ = -1;  // which may get another name meanwhile
};

}  // namespace platform
