#include <gtest/gtest.h>

#include <fstream>

#include "kestrom/templates/ImageFilterData.h"
#include "tests/damage/Damage.h"
#include "tests/support/TemporaryFile.h"

TEST(Damaged, FilterFiles) {
    const std::string path = temporaryFile("look.filter");
    std::ofstream(path) << "KzFilter Version 1 Filter A { Property { amount Float 0.5 colors "
                           "Texture2D 2 1 RGB24 AAPPAAPPAAPP v Vector4 1 1 0 1 } Pass { Blend One "
                           "Zero Vertex { a; } Fragment { void main() { b; } } } }";
    tryDamaged({path}, 200, [](const Paths& copies) {
        for (const auto& filter : VAV::ImageFilterData::loadFiltersFromFile(copies[0])) {
            for (const auto* texture : filter->getTextures()) {
                const auto& picture = *std::get<std::shared_ptr<VAV::Texture2D>>(texture->value);
                EXPECT_EQ(picture.pixels.size(),
                          size_t(picture.width) * picture.height *
                              VAV::Texture2D::getBytesPerPixel(picture.format));
            }
        }
    });
}
