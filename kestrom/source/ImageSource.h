#pragma once

#include <memory>
#include <string>

#include "kestrom/source/Source.h"

namespace duzevuzuve {

// A still picture: a file, or one that comes with the application, by name. It has no settings.
class ImageSource : public Source {
public:
    ImageSource(const std::shared_ptr<CustomTaskThread>& tasks, const std::string& path,
                SourceType type);

    Source* queryInterface(SourceType type) override {
        return isImageSourceType(type) ? this : nullptr;
    }
};

}  // namespace duzevuzuve
