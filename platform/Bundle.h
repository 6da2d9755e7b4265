#pragma once

#include <string>

#include "platform/Export.h"

namespace platform {

// The folder of files that come with a program.
class PLATFORM_API Bundle {
public:
    static Bundle& engine();  // lies beside the engine's library
    static Bundle& main();    // the application's; it says where

    // To be called before anything is looked up.
    void setFolder(std::string folder) { folder_ = std::move(folder); }

    // The path of a picture of that name, whatever its format; empty when there is none.
    std::string findImage(const std::string& name) const;
    // The same for anything else, a folder too, by its name and its ending without the dot.
    std::string find(const std::string& name, const std::string& type) const;

private:
    std::string folder_;
};

}  // namespace platform
