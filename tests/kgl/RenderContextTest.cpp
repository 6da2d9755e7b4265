/*
 * Checks how a render context changes its video mode and validates attachment sizes, without a
 * window or a GL context. FakeSurface records each size it is asked to adapt to, and FakeContext
 * counts calls of the backend hooks and can make them fail. The tests then compare the returned
 * result, the resolution and those records.
 */
#include "kestrom/kgl/RenderContext.h"

#include <gtest/gtest.h>

#include <optional>
#include <stdexcept>

using namespace KGL;

namespace {

class FakeSurface : public Surface {
public:
    std::vector<Extent2D> adapted;

    platform::Layer* GetNativeHandle() const override { return nullptr; }
    Extent2D GetContentSize() const override { return {640, 480}; }
    // Accepts any mode unchanged, so a refusal in these tests comes from the context.
    bool AdaptForVideoMode(VideoModeDescriptor& mode) override {
        adapted.push_back(mode.resolution);
        return true;
    }
};

class FakeContext : public RenderContext {
public:
    // Shared by the video mode and vsync hooks.
    int changes = 0;
    bool succeed = true;
    std::optional<Extent2D> drawn;  // where the surface changed while the mode was set

    explicit FakeContext(const std::shared_ptr<Surface>& surface) : RenderContext(nullptr, {}, {}) {
        SetOrCreateSurface(surface, {});
    }
    void Present() override {}
    // Lets a test pretend that the drawable size differs from the mode that was set.
    Extent2D GetResolution() const override {
        return drawn.value_or(RenderContext::GetResolution());
    }
    Format GetColorFormat() const override { return Format::RGBA8UNorm; }
    Format GetDepthStencilFormat() const override { return Format::D24UNormS8UInt; }
    uint32_t GetSamples() const override { return 1; }
    const RenderPass* GetRenderPass() const override { return nullptr; }
    using RenderTarget::ValidateResolution;

private:
    // The attempt is counted even when it fails.
    bool OnSetVideoMode(const VideoModeDescriptor&) override { return ++changes, succeed; }
    bool OnSetVsync(const VsyncDescriptor&) override { return ++changes, succeed; }
};

}  // namespace

TEST(RenderContext, ChangesItsVideoModeOrKeepsTheOldOne) {
    const auto surface = std::make_shared<FakeSurface>();
    FakeContext context(surface);
    EXPECT_EQ(context.GetResolution(), (Extent2D{640, 480}));

    VideoModeDescriptor mode = context.GetVideoMode();
    // The mode is already in force, so this succeeds without reaching the hook; a size with a zero
    // side fails before it. Hence no changes are counted below.
    EXPECT_TRUE(context.SetVideoMode(mode));
    mode.resolution = {0, 480};
    EXPECT_FALSE(context.SetVideoMode(mode));
    EXPECT_EQ(context.changes, 0);

    mode.resolution = {320, 240};
    context.succeed = false;
    EXPECT_FALSE(context.SetVideoMode(mode));
    EXPECT_EQ(context.GetResolution(), (Extent2D{640, 480}));
    // The surface is adapted first, then the hook fails, and the surface is put back to the old
    // size.
    EXPECT_EQ(surface->adapted, (std::vector<Extent2D>{{320, 240}, {640, 480}}));
    context.succeed = true;
    EXPECT_TRUE(context.SetVideoMode(mode));
    EXPECT_EQ(context.GetResolution(), (Extent2D{320, 240}));

    // The mode asked for is the current one at 320x240, but the drawable is 330 wide. Comparing
    // modes alone would skip the change, so the hook must run once more.
    context.drawn = {330, 240};
    context.changes = 0;
    EXPECT_TRUE(context.SetVideoMode(mode));
    EXPECT_EQ(context.changes, 1) << "it has the mode, but not its size";
}

TEST(RenderContext, TellsASizeThatDoesNotFit) {
    FakeContext context(std::make_shared<FakeSurface>());
    context.ValidateResolution({640, 480});
    // A zero size is refused like any other mismatch.
    EXPECT_THROW(context.ValidateResolution({0, 0}), std::invalid_argument);
    try {
        context.ValidateResolution({512, 512});
        FAIL();
    } catch (const std::invalid_argument& error) {
        EXPECT_STREQ(error.what(),
                     "resolution mismatch of render target attachment (512x512 is specified, but "
                     "expected 640x480)");
    }
}

TEST(RenderContext, IsEverythingItDerivesFrom) {
    const FakeContext context(nullptr);
    // Walks a whole range of ids, so that a class claiming too much is noticed as well as one
    // claiming too little. A context without a surface is enough for this.
    for (int id = 0; id < 28; ++id)
        EXPECT_EQ(context.IsInstanceOf(id), id == kInterface || id == kRenderSystemChild ||
                                                id == kRenderTarget || id == kRenderContext)
            << id;
    EXPECT_TRUE(context.IsRenderContext());
}
