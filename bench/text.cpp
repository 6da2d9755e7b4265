// What texts cost: laying one out, captions in the frames of a 1080p preview, and animated texts.

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <ctime>
#include <fstream>
#include <functional>
#include <vector>

#include "kestrom/graphics/CustomSurface.h"
#include "kestrom/graphics/StandardPainter.h"
#include "kestrom/text/VideoSubtitleSticker.h"
#include "kestrom/text/animated/SkTextPainter.h"
#include "tests/support/TemporaryFile.h"

using namespace duzevuzuve;

namespace {

constexpr KGL::Extent2D kFrame{1920, 1080};
constexpr int kFrames = 60;  // 2 s

struct Cost {
    double wall = 0, cpu = 0;  // milliseconds; the processor's cores add up
};

// Sums over all threads of the process, so it can exceed the time on the clock; waiting for the
// GPU adds to it only as far as a core is busy meanwhile. 1 s and 500000000 ns make 1500.
double processorTime() {
    timespec time{};
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
    return time.tv_sec * 1e3 + time.tv_nsec * 1e-6;
}

// The first time, then half of the others take less and half take more than the second number.
void print(const char* name, const std::function<void(int frame)>& work) {
    // Gets kFrames + 1 entries: frame 0 is the first time, frames 1 to 60 are the others.
    std::vector<Cost> costs;
    for (int i = 0; i <= kFrames; ++i) {
        const auto start = std::chrono::steady_clock::now();
        const double cpu = processorTime();
        work(i);
        const std::chrono::duration<double, std::milli> wall =
            std::chrono::steady_clock::now() - start;
        costs.push_back({wall.count(), processorTime() - cpu});
    }
    const Cost first = costs[0];
    // Starts at the second entry to keep the first time out of the order. Sorting goes by wall
    // alone, so the processor times printed belong to the same frames as the wall times and aren't
    // a median or maximum of their own.
    std::sort(costs.begin() + 1, costs.end(), [](auto& a, auto& b) { return a.wall < b.wall; });
    // Of the entries 1 to 60, index 30 has 29 before it and 30 behind it.
    const Cost middle = costs[kFrames / 2], last = costs.back();
    std::printf("%-32s first %6.2f, then %6.2f, at most %6.2f ms; processor %6.2f, %6.2f, %6.2f\n",
                name, first.wall, middle.wall, last.wall, first.cpu, middle.cpu, last.cpu);
}

void printLayout() {
    std::string text;
    for (int i = 0; i < 10; ++i) text += "Ein Tag am 海边的一天🏖 ";  // 20 characters
    FontDrawer drawer;
    drawer.setAttribute({.fontSize = 54});
    // One drawer and one text for all runs, so whatever the drawer keeps from the first run shows
    // as the gap to the others.
    print("layout of 200 mixed characters", [&](int) { drawer.getTextLayout(text); });
}

class Preview {
public:
    Preview() {
        auto surface = std::make_shared<CustomSurface>();
        surface->setContentSize(kFrame);
        graphic_.attachSurface(surface);
        graphic_.setCanvasSize(kFrame);
        target_ = graphic_.getKGLGraphic()->createRenderTarget(kFrame);
    }

    // Spreads the frames over 2 s: frame 30 is at 1000000 µs, frame 60 at the very end. Keyframes
    // of a caption should span the same 2 s to change in every frame.
    void print(const char* name, VideoEffect& caption) {
        ::print(name, [&](int frame) {
            const int64_t t = int64_t(frame) * 2'000'000 / kFrames;
            VideoCommRenderEnv env{.states = &states_, .graphic = &graphic_};
            VideoCustomRenderInfo info(false, t, 2'000'000, target_.get(), true);
            caption.render(env, info);
            // Ends the frame only when the GPU is done, so that its work counts here and doesn't
            // slow the next frame instead.
            graphic_.getKGLGraphic()->getCommandQueue()->WaitIdle();
        });
        // The same caption is measured again with other settings; giving back its resources makes
        // the next first time a real one.
        caption.deleteGpuResource(&graphic_);
    }
    // A measure for the captions: one blended pass over all pixels of the same target.
    void printFullPass() {
        const auto picture = graphic_.getKGLGraphic()->createRenderTarget(kFrame);
        ::print("a picture over the whole frame", [&](int) {
            StandardPainter* painter = graphic_.getStandardPainter();
            painter->draw(graphic_.getStandardVertexBuffer(), picture->colorTexture.get(),
                          target_.get(), nullptr, painter->getGsoIndex(PipelineBlendState::over));
            graphic_.getKGLGraphic()->getCommandQueue()->WaitIdle();
        });
    }

    // Of 1080 x 1920 pixels.
    void printAnimated() {
        const char* kStill = "";
        // Goes into the JSON behind attrs, hence the comma at its start. The selector runs from 0
        // to 100 in 2000 ms, and the frames, 33 ms apart, reach 1980, so the letters move
        // throughout.
        const char* kMoving = R"(, "animation_utilities": [{"opacity": [{"value1": 0}],
            "position": [{"value2": 200}], "zoom": [{"value1": 200}], "rotation": [{"value1": 90}],
            "arrangement_selectors": [{"start_points": [{"time": 0, "value1": 0},
                                                        {"time": 2000, "value1": 100}]}]}])";
        const auto wait = [&] { graphic_.getKGLGraphic()->getCommandQueue()->WaitIdle(); };
        const auto skia = graphic_.getExtension<SkiaContext>()->shared_from_this();
        const UserParam outlined{.outlineWidth = 9, .outlineColor = Eigen::Vector4f(1, 0, 0, 1)};
        // Copied from outlined, so the text with glow and shadow has the outline too.
        UserParam full = outlined;
        full.glow = {true, 1, 1, {1, 1, 0, 1}};
        full.shadow = {1, {1, 1}, {0, 0, 0, 1}};

        std::vector<std::unique_ptr<SkTextPainter>> five;
        ::print("five animated texts, outlined", [&](int frame) {
            for (size_t i = 0; i < 5; ++i) {
                // Made inside the timed work, so the first number includes reading five files. The
                // painters must outlive the frame, which is why the list is outside.
                if (frame == 0) five.push_back(makePainter(kMoving, outlined));
                five[i]->drawTemplate(skia, frame * 33);
            }
            wait();
        });
        five.clear();

        const struct {
            const char* name;
            const char* movement;
            UserParam user;
        } texts[] = {{"still text", kStill, full},
                     {"animated text", kMoving, {}},
                     {"... with an outline", kMoving, outlined},
                     {"... with a glow and a shadow", kMoving, full}};
        for (const auto& [name, movement, user] : texts) {
            // Made before the timing, unlike the five above, so the first number here is only the
            // first drawing.
            const auto painter = makePainter(movement, user);
            ::print(name, [&](int frame) {
                painter->drawTemplate(skia, frame * 33);
                wait();
            });
            // Whatever is drawn behind the letters changes nothing about them.
            const size_t before = painter->countDrawnLetters();
            for (int frame = 1; frame <= kFrames; ++frame) {
                UserParam other = user;
                // Moves the shadow a little in each frame, from 1/60 to 1. In the still text
                // nothing else changes, so its count shows whether a new shadow makes letters be
                // drawn again.
                other.shadow = {1, {frame / 60.f, 0}, {0, 0, 0, 1}};
                painter->setUserParam(other);
                painter->drawTemplate(skia, frame * 33);
            }
            std::printf("%33s%.1f letters drawn anew for each frame\n", "",
                        double(painter->countDrawnLetters() - before) / kFrames);
        }
    }

private:
    // Writes a text of two lines to a file and opens it. What is in more lands beside attrs in the
    // outer object, so it must be empty or start with a comma.
    static std::unique_ptr<SkTextPainter> makePainter(const std::string& more,
                                                      const UserParam& user) {
        const std::string path = temporaryFile("text.json");
        // In the raw string \n stays a backslash and an n, which JSON reads as a line break. The
        // stream is closed at the end of the statement, before the painter opens the file.
        std::ofstream(path) << R"({"composite_width": 1080, "composite_height": 1920, "attrs": [{
            "text": "Ein Tag am Meer,\nmit Sand in den Schuhen", "font_size": 120,
            "apply_fill": true, "fill_color": [255, 255, 255]}])" +
                                   more + "}";
        auto painter = std::make_unique<SkTextPainter>(path);
        painter->setUserParam(user);
        return painter;
    }

    Graphic graphic_;
    StreamingStates states_;
    // Declared after graphic_, so it is released before the graphic that made it.
    std::shared_ptr<KGLRenderTarget> target_;
};

}  // namespace

int main() {
    printLayout();
    Preview preview;
    preview.printFullPass();

    // One caption for all the runs below, and its settings add up: the wrapped, outlined and
    // shadowed ones still zoom. Their order therefore decides what each line of the output means.
    VideoSubtitleSticker caption{std::weak_ptr<EffectHost>()};
    caption.setStringVal("text", "Ein Tag am Meer,\nmit Sand in den Schuhen");
    caption.setIntVal("align", kAlignCenter);
    preview.print("still caption", caption);
    caption.setVec2Val("scale", {1, 1}, 0);
    // The second keyframe lies at the end of the 2 s that print goes through, so the scale is on
    // its way in all frames between.
    caption.setVec2Val("scale", {2, 2}, 2'000'000);
    preview.print("zooming caption", caption);
    caption.setIntVal("autowrap", 1);
    preview.print("... wrapped", caption);
    caption.setFloatVal("strokewidth", 4);
    preview.print("... with an outline", caption);
    caption.setFloatVal("shadowraduis", 4);
    preview.print("... and a shadow", caption);
    preview.printAnimated();
}
