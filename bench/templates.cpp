// What collages and themes cost for one 1080p frame, beside a plain pass that fills it.

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <functional>

#include "kestrom/graphics/CustomSurface.h"
#include "kestrom/graphics/StandardPainter.h"
#include "kestrom/templates/VideoCollage.h"
#include "kestrom/templates/VideoEngine1Effect.h"
#include "kestrom/templates/slots/VideoEngine3Effect.h"
#include "tests/support/SlotTemplate.h"
#include "tests/templates/TemplateHost.h"

using namespace duzevuzuve;

namespace {

constexpr KGL::Extent2D kWide{1920, 1080}, kUpright{1080, 1920};

// Nine boxes with gaps between them.
constexpr char kNine[] =
    "width: 960 height: 540 box_count: 9"
    " box: -320 180 300 160 box: 0 180 300 160 box: 320 180 300 160"
    " box: -320 0 300 160 box: 0 0 300 160 box: 320 0 300 160"
    " box: -320 -180 300 160 box: 0 -180 300 160 box: 320 -180 300 160";
// 9 * 48000 of 518400, about 0.83. It has to follow the boxes and the size in kNine.
constexpr double kCovered = 9 * 300.0 * 160 / (960 * 540);

// One screen for each canvas used below: 1920 / 1080 is about 1.78 and 1080 / 1920 about 0.56.
constexpr char kTheme[] =
    "<root><meshes><mesh/></meshes><materials>"
    "<material shader='texture' texture_id='-100' color='1,1,1,1'/></materials>"
    "<scene duration='9'><screens><screen aspect='1.78'><object mesh_id='0' material_id='0'>"
    "<transform scale='2,2,1'/></object></screen><screen aspect='0.56'><object mesh_id='0' "
    "material_id='0'><transform scale='2,2,1'/></object></screen></screens></scene></root>";

class Bench {
public:
    Bench() {
        auto surface = std::make_shared<CustomSurface>();
        surface->setContentSize(kWide);
        graphic.attachSurface(surface);
        graphic.setCanvasSize(kWide);
    }

    // A target filled with one colour, which can be drawn into or, through its colorTexture, serve
    // as a source.
    std::shared_ptr<KGLRenderTarget> picture(KGL::Extent2D size) {
        auto target = graphic.getKGLGraphic()->createRenderTarget(size);
        graphic.getKGLGraphic()->clearRenderTargetColor(target.get(), {0.6f, 0.3f, 0.1f, 1});
        return target;
    }
    // Waits for the queue to empty after each draw, so the time covers the GPU's work and not only
    // handing it over. The best of all frames leaves out disturbances, and also the cost of a
    // first frame; whoever wants that one asks for a single frame.
    double milliseconds(int frames, const std::function<void()>& draw) {
        double best = 1e9;
        for (int i = 0; i < frames; ++i) {
            const auto start = std::chrono::steady_clock::now();
            draw();
            graphic.getKGLGraphic()->getCommandQueue()->WaitIdle();
            const std::chrono::duration<double, std::milli> taken =
                std::chrono::steady_clock::now() - start;
            best = std::min(best, taken.count());
        }
        return best;
    }
    // The environment and the infos are built once, outside the timing, and every frame shows the
    // same moment, 0.
    double render(int frames, VideoEffect& effect, const std::vector<KGLTexture*>& images,
                  KGLRenderTarget* target) {
        VideoCommRenderEnv env{.states = &states, .graphic = &graphic};
        VideoCustomRenderInfo info(true, 0, 1000000, target, false);
        info.addImages(images);
        return milliseconds(frames, [&] { effect.render(env, info); });
    }

    Graphic graphic;
    StreamingStates states;
};

}  // namespace

int main() {
    Bench bench;
    const std::weak_ptr<EffectHost> none;
    const auto frame = bench.picture(kWide), target = bench.picture(kWide);
    StandardPainter* painter = bench.graphic.getStandardPainter();
    painter->texPremultied = 1;
    // The unit for the collage below, whose cost is given in passes.
    const double pass = bench.milliseconds(50, [&] {
        painter->draw(bench.graphic.getStandardVertexBuffer(), frame->colorTexture.get(),
                      target.get(), nullptr, 0);
    });
    std::printf("a pass over the frame          %6.2f ms\n", pass);

    const std::string folder = std::filesystem::temp_directory_path() / "kestrom_bench_theme";
    std::filesystem::create_directories(folder);
    // The unnamed streams close at the end of their statements, so the files are complete before
    // the effects read them.
    std::ofstream(folder + "/nine") << kNine;
    std::ofstream(folder + "/data.xml") << kTheme;

    VideoCollage collage(none);
    collage.setCollageData(folder + "/nine", false);
    // Made in the size at which the collage shows a 16:9 picture in its first slot; all nine slots
    // share this one texture.
    const auto slot = bench.picture(collage.getShownSize(0, 16 / 9.f, kWide));
    const double nine = bench.render(
        50, collage, std::vector<KGLTexture*>(9, slot->colorTexture.get()), target.get());
    // Scaled up to a fully covered frame: with 1 ms for a pass and 2.5 ms for the slots, 2.5 / 1 /
    // 0.83 makes 3 passes.
    std::printf("nine slots, %2.0f %% of the frame  %6.2f ms, %.2f passes for 100 %%\n",
                kCovered * 100, nine, nine / pass / kCovered);

    Engine1::VideoEngine1Effect theme(none, "engine1", kEngineEffect);
    theme.setEffectDir(folder);
    const auto upright = bench.picture(kUpright);
    const auto draw = [&](KGLRenderTarget* canvas) {
        return bench.render(1, theme, {frame->colorTexture.get()}, canvas);
    };
    // Each turn changes to the other canvas and draws twice: the first draw pays for the change,
    // the second doesn't. Draw renders a single frame, as a best of several would hide that
    // difference. The minimum over 25 turns also drops the very first draw, with whatever is
    // loaded then.
    double still = 1e9, turned = 1e9;
    for (int i = 0; i < 25; ++i) {
        turned = std::min(turned, draw(i % 2 ? target.get() : upright.get()));
        still = std::min(still, draw(i % 2 ? target.get() : upright.get()));
    }
    std::printf("a theme's frame                %6.2f ms, the first on a turned canvas %.2f ms\n",
                still, turned);
    // A title of three texts that move, over a film in portrait format.
    bench.graphic.setCanvasSize(kUpright);
    // Begins with a comma because it continues the JSON of a text. The selector goes from 0 to 100
    // over 2000 ms, the whole length of the template.
    constexpr char kMoving[] = R"(, "animation_utilities": [{"opacity": [{"value1": 0}],
        "position": [{"value2": 200}], "arrangement_selectors": [
        {"start_points": [{"time": 0, "value1": 0}, {"time": 2000, "value1": 100}]}]}])";
    for (const char* text : {"/0.json", "/1.json", "/2.json"})
        writeSlotText(folder + text, "Ein Tag am Meer", kMoving);
    const auto host = std::make_shared<TemplateHost>();
    const auto output = bench.picture(kUpright);
    double plain = 0;
    // Without texts first, since the cost of each text is what the second round takes beyond
    // plain.
    for (const int texts : {0, 3}) {
        std::vector<int> slots{1};
        std::string list = R"({"slotNum": 1, "endTime": 2000})";
        for (int i = 0; i < texts; ++i) {
            // The numbers must agree between the scene and the list: with three texts both hold 1,
            // 80000, 80001 and 80002, and the texts use the files 0.json to 2.json written above.
            slots.push_back(80000 + i);
            list += R"(, {"type": "text", "endTime": 2000, "slotNum": )" +
                    std::to_string(80000 + i) + R"(, "mediaSource": ")" + std::to_string(i) +
                    R"(.json"})";
        }
        writeSlotScene(folder + "/1.videofx", slots);
        writeFile(folder + "/config.json",
                  R"({"duration": 2000, "path": "1.videofx", "slotList": [)" + list + "]}");
        // A new effect each round, made after the files it reads have been overwritten.
        Engine3::VideoEngine3Effect film(host, "engine3", kEngineEffect);
        film.setConfigPath(folder + "/config.json");
        VideoCommRenderEnv env{.states = &bench.states, .graphic = &bench.graphic};
        int64_t t = 0;
        // Moves on by a thirtieth of a second. The 51 calls below end at 1666650 µs, inside the 2
        // s of the template, so the texts are still moving in the last one.
        const auto next = [&] {
            VideoCustomRenderInfo info(true, t, 2'000'000, upright->colorTexture.get(),
                                       output.get(), false);
            film.render(env, info);
            t += 33'333;
        };
        // Evaluated from left to right, so first takes the opening frame with its loading, and
        // then the best of the following 50.
        const double first = bench.milliseconds(1, next), then = bench.milliseconds(50, next);
        if (!texts) plain = then;
        std::printf("a template with %d texts        %6.2f ms, the first time %.2f ms\n", texts,
                    then, first);
        // If 2 ms without texts become 5 ms with three, each text costs 1 ms.
        if (texts) std::printf("... for each text              %6.2f ms\n", (then - plain) / texts);
        film.deleteGpuResource(&bench.graphic);
    }
    std::filesystem::remove_all(folder);
    return 0;
}
