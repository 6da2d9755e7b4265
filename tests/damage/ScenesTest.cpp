/*
 * Draws copies of a scene into a 64 x 64 target, where a copy must either have a duration and draw
 * at each time, or have none and draw nothing.
 */
#include <gtest/gtest.h>

#include "kestrom/graphics/CustomSurface.h"
#include "kestrom/graphics/Graphic.h"
#include "kestrom/vfx/Engine2Graphic.h"
#include "kestrom/vfx/VlmFilter.h"
#include "kestrom/vfx/VlmFilterCacheImplement.h"
#include "tests/damage/Damage.h"
#include "tests/support/TemporaryFile.h"
#include "tests/vfx/Scenes.h"

using namespace duzevuzuve;

// What reaches the GPU is checked, too: the driver reads wherever an index leads.
TEST(Damaged, Scenes) {
    const std::string scene = partyScene().write(temporaryFile("party.scene"));
    tryDamaged({scene}, 60, [](const Paths& copies) {
        Graphic graphic;
        auto surface = std::make_shared<CustomSurface>();
        surface->setContentSize({64, 64});
        // ASSERT leaves only this lambda; the child then sees its failure count rise and stops at
        // this copy.
        ASSERT_TRUE(graphic.attachSurface(surface));
        const auto target = graphic.getKGLGraphic()->createRenderTarget({64, 64});
        // Declared before the filter, which is given its address and is destroyed first.
        Engine2Graphic api;
        api.updateKGLGraphic(graphic.getKGLGraphic());

        const auto filter = Vlm::VlmFilterCacheImplement().createFilter(copies[0]);
        filter->setGraphicApi(&api);
        // Nine times, from 0 to 960000.
        for (int64_t t = 0; t < 1'000'000; t += 120'000) {
            const bool drawn = filter->drawEEEngine(t, {}, target->getUniqueID());
            EXPECT_EQ(drawn, filter->getSceneDuration() > 0);
        }
    });
}
