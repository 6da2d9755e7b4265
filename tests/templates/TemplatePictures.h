#pragma once

#include <fstream>

#include "tests/effects/EffectPictures.h"
#include "tests/support/TemporaryFile.h"
#include "tests/templates/TemplateHost.h"

namespace duzevuzuve {

// Draws effects that bring pictures along.
class TemplatePictures : public EffectPictures {
protected:
    // An empty folder for a package.
    static std::string folder(const std::string& name) {
        const std::string path = temporaryFile(name);
        std::filesystem::remove_all(path);
        std::filesystem::create_directories(path);
        return path;
    }
    // Writes (x, y) -> {r, g, b, a}; y = 0 is the top row.
    template <class Pixel>
    static void writePicture(const std::string& path, int width, int height, Pixel&& pixel) {
        platform::Image image{width, height, {}};
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                const std::array<uint8_t, 4> p = pixel(x, y);
                image.rgba.insert(image.rgba.end(), p.begin(), p.end());
            }
        }
        ASSERT_TRUE(platform::writePng(path, image));
    }

    const std::shared_ptr<TemplateHost> host = std::make_shared<TemplateHost>();
};

}  // namespace duzevuzuve
