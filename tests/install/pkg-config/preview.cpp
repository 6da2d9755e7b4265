// Looks at the preview of a blue video.
#include "kestrom/app/KestromEnvironment.h"
#include "kestrom/app/UxTimelineContext.h"
#include "platform/MainQueue.h"

int main(int, char** argv) {
    KestromEnvironment::initEnv();
    const auto context = UxTimelineContext::create();
    context->getTimeline()->appendVideoTrack()->appendClip(argv[1]);
    const auto view = UxLiveWindow::create();
    view->resize({320, 180});
    view->enterWindow();
    context->connectWindow(view);
    context->seek(0);
    for (int wait = 0; wait < 6000; ++wait) {
        platform::MainQueue::pump(std::chrono::milliseconds(10));
        const auto picture = view->layer()->presentedPicture();
        if (!picture) continue;
        const uint8_t* rgba = picture->rowFromTop(20) + 160 * 4;
        if (rgba[0] < 30 && rgba[1] < 30 && rgba[2] > 220) return 0;
    }
    return 1;
}
