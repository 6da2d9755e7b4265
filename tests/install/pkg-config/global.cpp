// Keeps all that works in a global, as many apps do. main() returns amid everything: the film
// plays, a job runs, a voice is recorded. The global saves the film, and the process ends by
// itself. The next start goes on with that film, brings the voice that nobody stopped, and stops
// the next one.
#include <algorithm>
#include <cstdlib>

#include "kestrom/app/UxAVConverter.h"
#include "kestrom/app/UxVideoThumbReader.h"
#include "lumbrey/history/JqForwardAndUndoTools.h"
#include "lumbrey/jobs/JqAudioRecordManager.h"
#include "lumbrey/session/JqPlayerManager.h"
#include "platform/AudioInputQueue.h"
#include "platform/MainQueue.h"

struct App {
    ~App() {
        if (isSecondStart) JqAudioRecordManager::shared()->stopRecorder();
        JqForwardAndUndoTools::shareInstance().cleanAllDataArray();
        if (!film->saveDraft("last.draft")) std::_Exit(2);
    }
    std::shared_ptr<JqPlayerManager> film;
    std::shared_ptr<UxVideoThumbReader> thumbnails;
    std::shared_ptr<UxAVConverter> job;
    std::shared_ptr<JqAudioRecordManagerDelegate> voices =
        std::make_shared<JqAudioRecordManagerDelegate>();
    bool isSecondStart = false;
    std::vector<int16_t> song = std::vector<int16_t>(1 << 20, 5000);  // stands for the microphone
} app;

int main(int, char** argv) {
    app.film = JqPlayerManager::openDraft("last.draft");
    app.isSecondStart = app.film != nullptr;
    if (!app.film) {
        app.film = JqPlayerManager::create();
        const auto clip = JqPlayerClip::create();
        clip->mediaType = JqMediaType::kVideo;
        clip->setClipFilePath(argv[1]);
        app.film->insertClipAtLast(clip);
    }
    JqPlayerManager& film = *app.film;
    JqForwardAndUndoTools::shareInstance().recordeEveryThingChangedWithType(
        JqForwardAndUndoToolsType::ClipVolume, film.videoArray[0], film);
    film.videoArray[0]->setVolume(0.5);
    const auto view = std::make_shared<platform::View>();
    view->resize({320, 180});
    view->enterWindow();
    film.setPrepareView(view);
    film.playerManagerPlay();

    app.thumbnails = UxVideoThumbReader::create(argv[1], "", 10, {80, 48}, "film.thumb");
    app.thumbnails->requestThumbs({0, 500'000});

    const auto convert = UxJobDesc::create();
    convert->inputs = {UxJobInput::create()};
    convert->inputs[0]->inFile = argv[1];
    convert->outFile = "converted.mp4";
    app.job = UxAVConverter::initVideoConverter(convert.get(), nullptr, nullptr);
    app.job->startJob();

    platform::AudioInputQueue::setSource([](int16_t* samples, int frames, int, int channels) {
        std::copy_n(app.song.begin(), frames * channels, samples);
        return frames;
    });
    const auto recorder = JqAudioRecordManager::shared();
    recorder->delegate = app.voices;
    recorder->repareRecorder("repaired.m4a", nullptr);
    recorder->setting = std::make_shared<JqAudioRecordSetting>();
    recorder->setting->filePath = "voice.m4a";
    recorder->startRecorder();

    for (int wait = 0; wait < 6000 && film.currentTime() < 1; ++wait)
        platform::MainQueue::pump(std::chrono::milliseconds(10));
    return film.currentTime() < 1 ? 1 : 0;
}
