// Keeps all that works in globals, as many apps do. main() returns amid everything: the film plays,
// a job runs, a voice is recorded. The process ends by itself.
#include "kestrom/app/UxAVConverter.h"
#include "kestrom/app/UxVideoThumbReader.h"
#include "lumbrey/jobs/JqAudioRecordManager.h"
#include "lumbrey/session/JqPlayerManager.h"
#include "platform/AudioInputQueue.h"
#include "platform/MainQueue.h"

std::shared_ptr<JqPlayerManager> film;
std::shared_ptr<UxVideoThumbReader> thumbnails;
std::shared_ptr<UxAVConverter> job;

int main(int, char** argv) {
    film = JqPlayerManager::create();
    const auto clip = JqPlayerClip::create();
    clip->mediaType = JqMediaType::kVideo;
    clip->setClipFilePath(argv[1]);
    film->insertClipAtLast(clip);
    const auto view = std::make_shared<platform::View>();
    view->resize({320, 180});
    view->enterWindow();
    film->setPrepareView(view);
    film->playerManagerPlay();

    thumbnails = UxVideoThumbReader::create(argv[1], "", 10, {80, 48}, "film.thumb");
    thumbnails->requestThumbs({0, 500'000});

    const auto convert = UxJobDesc::create();
    convert->inputs = {UxJobInput::create()};
    convert->inputs[0]->inFile = argv[1];
    convert->outFile = "converted.mp4";
    job = UxAVConverter::initVideoConverter(convert.get(), nullptr, nullptr);
    job->startJob();

    platform::AudioInputQueue::setSource([](int16_t* samples, int frames, int, int channels) {
        for (int i = 0; i < frames * channels; ++i) samples[i] = int16_t(i * 50);
        return frames;
    });
    const auto recorder = JqAudioRecordManager::shared();
    recorder->setting = std::make_shared<JqAudioRecordSetting>();
    recorder->setting->filePath = "voice.m4a";
    recorder->startRecorder();

    for (int wait = 0; wait < 6000 && film->currentTime() < 0.5; ++wait)
        platform::MainQueue::pump(std::chrono::milliseconds(10));
    return film->currentTime() < 0.5 ? 1 : 0;
}
