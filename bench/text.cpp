// What texts cost: laying one out, and captions in the frames of a 1080p preview.

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <ctime>
#include <functional>
#include <vector>

#include "kestrom/graphics/CustomSurface.h"
#include "kestrom/graphics/StandardPainter.h"
#include "kestrom/text/VideoSubtitleSticker.h"

using namespace duzevuzuve;

namespace {

constexpr KGL::Extent2D kFrame{1920, 1080};
constexpr int kFrames = 60;  // 2 s

struct Cost {
    double wall = 0, cpu = 0;  // milliseconds; the processor's cores add up
};

double processorTime() {
    timespec time{};
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
    return time.tv_sec * 1e3 + time.tv_nsec * 1e-6;
}

// The first time, then half of the others take less and half take more than the second number.
void print(const char* name, const std::function<void(int frame)>& work) {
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
    std::sort(costs.begin() + 1, costs.end(), [](auto& a, auto& b) { return a.wall < b.wall; });
    const Cost middle = costs[kFrames / 2], last = costs.back();
    std::printf("%-32s first %6.2f, then %6.2f, at most %6.2f ms; processor %6.2f, %6.2f, %6.2f\n",
                name, first.wall, middle.wall, last.wall, first.cpu, middle.cpu, last.cpu);
}

void printLayout() {
    std::string text;
    for (int i = 0; i < 10; ++i) text += "Ein Tag am 海边的一天🏖 ";  // 20 characters
    FontDrawer drawer;
    drawer.setAttribute({.fontSize = 54});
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

    void print(const char* name, VideoEffect& caption) {
        ::print(name, [&](int frame) {
            const int64_t t = int64_t(frame) * 2'000'000 / kFrames;
            VideoCommRenderEnv env{.states = &states_, .graphic = &graphic_};
            VideoCustomRenderInfo info(false, t, 2'000'000, target_.get(), true);
            caption.render(env, info);
            graphic_.getKGLGraphic()->getCommandQueue()->WaitIdle();
        });
        caption.deleteGpuResource(&graphic_);
    }
    void printFullPass() {
        const auto picture = graphic_.getKGLGraphic()->createRenderTarget(kFrame);
        ::print("a picture over the whole frame", [&](int) {
            StandardPainter* painter = graphic_.getStandardPainter();
            painter->draw(graphic_.getStandardVertexBuffer(), picture->colorTexture.get(),
                          target_.get(), nullptr, painter->getGsoIndex(PipelineBlendState::over));
            graphic_.getKGLGraphic()->getCommandQueue()->WaitIdle();
        });
    }

private:
    Graphic graphic_;
    StreamingStates states_;
    std::shared_ptr<KGLRenderTarget> target_;
};

}  // namespace

int main() {
    printLayout();
    Preview preview;
    preview.printFullPass();

    VideoSubtitleSticker caption{std::weak_ptr<EffectHost>()};
    caption.setStringVal("text", "Ein Tag am Meer,\nmit Sand in den Schuhen");
    caption.setIntVal("align", kAlignCenter);
    preview.print("still caption", caption);
    caption.setVec2Val("scale", {1, 1}, 0);
    caption.setVec2Val("scale", {2, 2}, 2'000'000);
    preview.print("zooming caption", caption);
    caption.setIntVal("autowrap", 1);
    preview.print("... wrapped", caption);
    caption.setFloatVal("strokewidth", 4);
    preview.print("... with an outline", caption);
    caption.setFloatVal("shadowraduis", 4);
    preview.print("... and a shadow", caption);
}
