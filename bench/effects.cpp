// What the picture effects that every clip has cost for one 1080p frame.

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <ctime>

#include "kestrom/effects/MaskShapeEffect.h"
#include "kestrom/effects/VideoAdjustEffect.h"
#include "kestrom/effects/VideoEnhanceEffect.h"
#include "kestrom/effects/VideoNormalizeEffect.h"
#include "kestrom/graphics/CustomSurface.h"

using namespace duzevuzuve;

namespace {

// Renders a flat picture through one effect at a time and prints the best wall and processor time
// of 30 frames. Bench owns the graphics context that the effects share; its print makes the source
// and target textures, runs the effect and frees the effect's GPU resources. main changes settings
// between calls, and they add up on the same effect object, so the order of the calls decides what
// is measured.
constexpr KGL::Extent2D kWide{1920, 1080}, kUpright{1080, 1920};

struct Cost {
    double wall = 1e9, cpu = 1e9;  // milliseconds; the processor's cores add up
};

double processorTime() {
    timespec time{};
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
    // In milliseconds over all threads: 2 s and 500000 ns give 2000.5. It can exceed the wall time
    // when several cores work.
    return time.tv_sec * 1e3 + time.tv_nsec * 1e-6;
}

class Bench {
public:
    Bench() {
        // A surface with a size has to be attached before print can ask the graphic for its GPU
        // side.
        auto surface = std::make_shared<CustomSurface>();
        surface->setContentSize(kWide);
        graphic_.attachSurface(surface);
    }

    void print(const char* name, VideoEffect& effect, KGL::Extent2D clip, KGL::Extent2D canvas) {
        graphic_.setCanvasSize(canvas);
        KGLGraphic* gpu = graphic_.getKGLGraphic();
        const auto picture = gpu->createRenderTarget(clip),
                   target = gpu->createRenderTarget(canvas);
        gpu->clearRenderTargetColor(picture.get(), {0.6f, 0.3f, 0.1f, 1});
        // Agrees with the clear above, which fills the picture with alpha 1.
        picture->colorTexture->opaque = true;

        VideoCommRenderEnv env{.states = &states_, .graphic = &graphic_};
        VideoCustomRenderInfo info(true, 0, 1000000, picture->colorTexture.get(), target.get(),
                                   false);
        Cost best;
        for (int i = 0; i < 30; ++i) {
            const auto start = std::chrono::steady_clock::now();
            const double cpu = processorTime();
            effect.render(env, info);
            // Part of the timed work: without the wait, only handing the commands over would be
            // measured and not the drawing.
            gpu->getCommandQueue()->WaitIdle();
            const std::chrono::duration<double, std::milli> wall =
                std::chrono::steady_clock::now() - start;
            // Each minimum stands for itself. What an effect sets up on its first frame drops out,
            // as later frames are cheaper.
            best = {std::min(best.wall, wall.count()), std::min(best.cpu, processorTime() - cpu)};
        }
        std::printf("%-36s %6.2f ms  processor %6.2f ms\n", name, best.wall, best.cpu);
        // Frees them while the graphic still exists. An effect that is measured again, as place
        // is, begins without them.
        effect.deleteGpuResource(&graphic_);
    }

private:
    Graphic graphic_;
    StreamingStates states_;
};

}  // namespace

int main() {
    Bench bench;
    // Locks to null: the effects run here without a timeline.
    const std::weak_ptr<Timeline> none;

    VideoNormalizeEffect place(none);
    bench.print("placed, the canvas's size", place, kWide, kWide);
    // Enlarges by 1.5 in both directions.
    bench.print("placed, enlarged to cover", place, {1280, 720}, kWide);
    // Shown whole, the wide picture would take about 608 of the 1920 rows (1080 * 1080 / 1920), so
    // the background has most of the canvas to fill.
    bench.print("placed on its soft copy", place, kWide, kUpright);
    place.setIntVal("bgblurlevel", 3);
    bench.print("placed on its blurred copy", place, kWide, kUpright);
    place.setIntVal("bgmode", 1);
    bench.print("placed on a colour", place, kWide, kUpright);

    VideoAdjustEffect adjust(none);
    adjust.setFloatVal("contrast", 0.2);
    bench.print("adjusted colours", adjust, kWide, kWide);
    // The contrast set above stays on, so this measures both together.
    adjust.setFloatVal("sharpness", 0.5);
    bench.print("adjusted colours and sharpness", adjust, kWide, kWide);
    VideoEnhanceEffect enhance(none);
    bench.print("enhanced", enhance, kWide, kWide);

    MaskShapeEffect mask(none);
    mask.setIntVal("maskshape", int(MaskShape::circle));
    bench.print("masked", mask, kWide, kWide);
}
