/*
 * Plays a template made of a config file and the three files that it names, at most one of them
 * damaged at a time. The title is configured, asked for its parameters and corners, and rendered
 * at five times; only the corners are checked, the rest just has to end without a crash. Host and
 * graphic are made once for each child, title and target anew for each copy.
 */
#include <gtest/gtest.h>

#include "kestrom/templates/slots/Engine3Subtitle.h"
#include "tests/damage/Damage.h"
#include "tests/damage/DamageGraphic.h"
#include "tests/support/SlotTemplate.h"
#include "tests/support/TemporaryFile.h"
#include "tests/templates/TemplateHost.h"

using namespace duzevuzuve;

TEST(Damaged, TemplateFolders) {
    const std::string folder = temporaryFile("slots");
    std::filesystem::create_directories(folder);
    // The copies keep their file names and share one folder, so the names in config.json still
    // lead to them.
    const Paths files = {
        writeFile(folder + "/config.json", R"({"compositeWidth": 300, "compositeHeight": 200,
            "duration": 2000, "path": "1.videofx", "effectData": "params.json", "frameScale": 0.5,
            "music": {"path": "/params.json", "trimStartTime": 10, "trimEndTime": 500}, "slotList": [
            {"slotNum": 1, "type": "user", "endTime": 2000},
            {"slotNum": 3, "type": "solid", "startTime": 0, "endTime": 2000},
            {"slotNum": 80000, "type": "text", "mediaSource": "text.json", "endTime": 2000}]})"),
        writeFile(folder + "/params.json", R"({"effects": [{"uniforms": [{"name": "playbackSpeed",
            "userParams": true, "index": 0, "nameEN": "Speed", "nameCN": "速"}]}]})"),
        writeSlotText(folder + "/text.json", "Sea"),
        writeSlotScene(folder + "/1.videofx", {1, 3, 80000})};
    tryDamaged(files, 300, [](const Paths& copies) {
        // Made at a child's first copy, never in the parent that forks.
        static const auto host = std::make_shared<TemplateHost>();
        Graphic* const graphic = getGraphic();
        const auto target = graphic->getKGLGraphic()->createRenderTarget({64, 64});
        Engine3::Engine3Subtitle title(host);
        title.setConfigPath(copies[0]);
        title.setUserEffectAdjust(0, 0.5F);
        // params.json holds one parameter, so 1 and 2 ask beyond the end.
        for (int i = 0; i < 3; ++i)
            title.getParamsTitle(i, "zh-Hans"), title.getDefaultConfigString(i, "def_text");
        for (const auto& corner : title.mapInputFrameToScreen(0, 30, 1, {0.5F, 0.5F}, false))
            EXPECT_TRUE(corner.allFinite());
        StreamingStates states;
        VideoCommRenderEnv env{.states = &states, .graphic = graphic};
        for (int64_t t = 0; t < 2'000'000; t += 400'000) {
            VideoCustomRenderInfo info(true, t, 2'000'000, target.get(), false);
            title.render(env, info);
        }
        // The graphic lives on to the next copy, so the title gives up what it holds there first.
        title.deleteGpuResource(graphic);
    });
}
