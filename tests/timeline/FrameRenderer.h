#pragma once

#include <cmath>
#include <cstdio>
#include <functional>
#include <numeric>
#include <thread>
#include <vector>

#include "kestrom/graphics/CustomSurface.h"
#include "kestrom/graphics/Yuv420PMediaConverter.h"
#include "kestrom/timeline/Timeline.h"
#include "tests/support/Fixtures.h"

namespace duzevuzuve {

// RGBA, tightly packed, top row first.
struct Picture {
    int width = 0, height = 0;
    std::vector<uint8_t> rgba;

    const uint8_t* at(int x, int y) const { return &rgba[(y * width + x) * 4]; }

    // The mean difference of a colour channel, 0 to 255.
    double differenceTo(const Picture& other) const {
        if (rgba.size() != other.rgba.size()) return 255;
        double sum = 0;
        for (size_t i = 0; i < rgba.size(); ++i) {
            if (i % 4 != 3) sum += std::abs(rgba[i] - other.rgba[i]);
        }
        return sum / (rgba.size() * 3 / 4);
    }
};

// Successive frames of a fixture as the ffmpeg tool decodes, filters and scales them.
inline std::vector<Picture> referenceFrames(const std::string& name, int first, int count,
                                            int width, int height,
                                            const std::string& filters = "null") {
    std::string last = std::to_string(first + count);
    std::string size = std::to_string(width) + ":" + std::to_string(height);
    std::string command = tool("ffmpeg") + " -v error -nostdin -i " + fixture(name) +
                          " -vf 'trim=start_frame=" + std::to_string(first) + ":end_frame=" + last +
                          "," + filters + ",scale=" + size +
                          "' -vsync 0 -f rawvideo -pix_fmt rgba -";
    std::vector<Picture> pictures;
    FILE* pipe = popen(command.c_str(), "r");
    for (Picture picture{width, height, std::vector<uint8_t>(size_t(width) * height * 4)};
         fread(picture.rgba.data(), picture.rgba.size(), 1, pipe) == 1;) {
        pictures.push_back(picture);
    }
    pclose(pipe);
    return pictures;
}

// Draws frames of a timeline off screen, as an export does: it waits for every decoder. All calls
// belong on one thread.
class FrameRenderer {
public:
    FrameRenderer(std::shared_ptr<Timeline> timeline, int width, int height)
        : timeline_(std::move(timeline)) {
        auto surface = std::make_shared<CustomSurface>();
        surface->setContentSize({uint32_t(width), uint32_t(height)});
        graphic.attachSurface(surface);
        timeline_->changeTlVideoSize(width, height);
        timeline_->changeWindowSize(width, height);
        timeline_->getStreamingStates()->setStatus(kStreamingCompiling);
    }
    ~FrameRenderer() {
        timeline_->delGpuResource(&graphic);
        timeline_->stopVideoRender();
        timeline_->stopAllDec();
        graphic.destroyGraphicResource();
    }

    // Seeks to a time and draws the frame there.
    Picture seekTo(int64_t t) {
        period_.startNewPeriod(t);
        timeline_->seek(period_, false);
        return draw(t);
    }
    // Draws a later frame of the same play period.
    Picture draw(int64_t t) {
        VideoCommRenderEnv env = envAt(t);
        for (int tries = 0; tries < 5000; ++tries) {
            state = timeline_->renderImage(env);
            if (state.rendered && availMediaRenderStatus(state.status)) break;
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return read(graphic.getCurrentTarget());
    }

    // Whether a preview that is paused at that time would draw it again.
    bool isOutdated(int64_t t) {
        VideoCommRenderEnv env = envAt(t);
        return timeline_->needRenderWhenPause(env);
    }

    Picture read(KGLRenderTarget* target) {
        auto frame = graphic.getyuv420Converter(target->size.width, target->size.height)
                         ->getRGBAFrame(target);
        Picture picture{frame->width, frame->height, {}};
        for (int y = 0; y < frame->height; ++y) {
            const uint8_t* row = frame->data[0] + y * frame->linesize[0];
            picture.rgba.insert(picture.rgba.end(), row, row + frame->width * 4);
        }
        return picture;
    }

    Graphic graphic;
    MediaRenderState state;  // of the last frame
    std::shared_ptr<EventReporter> reporter;

private:
    VideoCommRenderEnv envAt(int64_t t) {
        return {{period_, 0, t - period_.start},
                timeline_->getStreamingStates().get(),
                reporter.get(),
                &graphic,
                timeline_};
    }

    std::shared_ptr<Timeline> timeline_;
    PlayPeriod period_;
};

}  // namespace duzevuzuve
