// What each look and transition costs for one 1080p frame: as a multiple of a bare pass over the
// frame, and of its own program drawn by itself.

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <functional>
#include <optional>

#include "kestrom/effects/PictureEffects.h"
#include "kestrom/effects/looks/LookEffect.h"
#include "kestrom/effects/transitions/ShaderTransition.h"
#include "kestrom/effects/transitions/VideoMFXTransition.h"
#include "kestrom/graphics/CustomSurface.h"

using namespace duzevuzuve;

namespace {

// The canvas, the surface and the three targets share this size, so each figure stands for one
// full 1080p frame.
constexpr KGL::Extent2D kSize{1920, 1080};
constexpr int kRounds = 20;

// One texture read for each pixel and nothing else. Its time is the unit of the "passes" column,
// so anything added here lowers the figures of all rows.
constexpr char kCopy[] = R"(
precision highp float;
varying vec2 uv;
uniform sampler2D tex;
void main() { gl_FragColor = texture2D(tex, uv); }
)";

class Bench {
public:
    Bench() {
        const auto surface = std::make_shared<CustomSurface>();
        surface->setContentSize(kSize);
        graphic_.attachSurface(surface);
        graphic_.setCanvasSize(kSize);
        KGLGraphic* gpu = graphic_.getKGLGraphic();
        for (auto* target : {&from_, &to_, &target_}) *target = gpu->createRenderTarget(kSize);
        gpu->clearRenderTargetColor(from_.get(), {0.6f, 0.3f, 0.1f, 1});

        copy_.smooth = false;
        // The widths match those of the rows printed later. The last column stays blank for a
        // transition that comes without a program.
        std::printf("%-16s %7s %7s %12s\n", "", "ms", "passes", "its program");
    }

    void print(const FrameProgram& look) {
        LookEffect effect({}, look);
        VideoCustomRenderInfo info(true, 500000, 2000000, from_->colorTexture.get(), target_.get(),
                                   false);
        print(
            look.type, [&] { effect.render(env_, info); }, &look, info.images);
        // The effect ends with this call, so its GPU resources are given back while graphic_ is at
        // hand and do not pile up under the next look.
        effect.deleteGpuResource(&graphic_);
    }

    void print(VideoTransition& transition, const FrameProgram* program) {
        // 1500000 lies in the middle of the stretch that both clips below share, from 1000000 to
        // 2000000, so the transition is caught halfway.
        VideoTransRenderInfo info(true, 1500000, 3000000, target_.get(), false);
        info.pushRenderResult(0, 1, {0, 2000000}, from_->colorTexture.get());
        info.pushRenderResult(1, 2, {1000000, 3000000}, to_->colorTexture.get());
        // Stands after both results are pushed and before info.from and info.to are read for the
        // bare program.
        info.checkTransitionState();
        print(transition.getDesc().name.c_str(), [&] { transition.render(env_, info); }, program,
              {info.from, info.to});
        transition.deleteGpuResource(&graphic_);
    }

private:
    // The least processor time of each, on all cores. They take turns, so that a busy machine slows
    // them down alike.
    std::vector<double> milliseconds(const std::vector<std::function<void()>>& draws) {
        const auto now = [] {
            // This clock adds up the processor time of all threads of the process, so drawing done
            // by worker threads counts, and time spent asleep does not.
            timespec time{};
            clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
            return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
        };
        std::vector<double> best(draws.size(), 1e9);
        for (int round = 0; round < kRounds; ++round) {
            for (size_t i = 0; i < draws.size(); ++i) {
                const double start = now();
                draws[i]();
                // Draws may only be queued when the call returns. Waiting inside the timed span
                // charges them to their own entry, not to the next one.
                graphic_.getKGLGraphic()->getCommandQueue()->WaitIdle();
                // The least of the 20 rounds drops those that also paid for first use, such as
                // building a shader.
                best[i] = std::min(best[i], now() - start);
            }
        }
        return best;
    }

    void print(const char* name, const std::function<void()>& draw, const FrameProgram* program,
               const std::vector<KGLTexture*>& frames) {
        // The order fixes what the costs mean below: 0 is the look or transition, 1 the bare copy,
        // 2 the program alone, which exists only if a program was given.
        std::vector<std::function<void()>> draws{draw, [&] {
                                                     copy_.draw(graphic_.getStandardVertexBuffer(),
                                                                from_->colorTexture.get(),
                                                                target_.get(), nullptr, 0);
                                                 }};
        // Declared outside the if because the stored lambda refers to it, and it has to live until
        // milliseconds() returns.
        std::optional<FrameProgramPainter> alone;
        if (program) {
            alone.emplace(*program);
            draws.push_back([&] { alone->drawFrames(graphic_, frames, target_.get()); });
        }
        const std::vector<double> cost = milliseconds(draws);
        // With 6 ms for the draw and 2 ms for the copy, the row shows 6.00 and 3.00.
        std::printf("%-16s %7.2f %7.2f", name, cost[0], cost[0] / cost[1]);
        if (program) std::printf(" %12.2f", cost[0] / cost[2]);
        std::printf("\n");
    }

    // env_ keeps the addresses of graphic_ and states_, so both are declared before it. Members go
    // in reverse order, so the targets and the painter are gone before graphic_ is.
    Graphic graphic_;
    StreamingStates states_;
    VideoCommRenderEnv env_{.states = &states_, .graphic = &graphic_};
    std::shared_ptr<KGLRenderTarget> from_, to_, target_;
    FullFramePainter copy_{kCopy};
};

}  // namespace

int main() {
    Bench bench;
    for (const FrameProgram& look : LookEffect::getPrograms()) bench.print(look);
    for (const FrameProgram& program : ShaderTransition::getPrograms()) {
        ShaderTransition transition({}, program);
        bench.print(transition, &program);
    }
    for (const auto& scene : VideoMFXTransition::getScenes()) {
        VideoMFXTransition transition({}, scene);
        bench.print(transition, nullptr);
    }
}
