/*
 * Draws a text template at three times from copies of its files, and expects a texture wherever
 * the engine claims a result.
 */
#include <gtest/gtest.h>

#include "kestrom/text/animated/SkiaTextApi.h"
#include "tests/damage/Damage.h"
#include "tests/damage/DamageGraphic.h"
#include "tests/text/SampleTemplate.h"

using namespace duzevuzuve;

TEST(Damaged, TextTemplates) {
    const std::string path = writeSampleTemplate();
    // Most copies hurt the template itself.
    const Paths files = {path, temporaryFile("wave.sksl"), path, temporaryFile("stripes.png")};
    // The template stands at places 0 and 2 of four, so even numbers damage it and odd ones hit
    // wave.sksl or stripes.png.
    tryDamaged(files, 300, [](const Paths& copies) {
        Graphic* const graphic = getGraphic();
        const auto texts = SkiaTextApi::createText();
        texts->setUserParam(0, {.text = "Sea"});
        const int id = texts->createTextByConfig(copies[0], 80000);
        for (int time : {0, 500, 5000}) {
            if (const auto result = texts->DrawText(graphic, id, time)) {
                EXPECT_NE(result->textureId, 0u);
            }
        }
    });
}
