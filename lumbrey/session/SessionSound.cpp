// Music, dubs, sounds, and the clips' own sound.
#include <algorithm>

#include "lumbrey/clip/Handles.h"
#include "lumbrey/records/Times.h"
#include "lumbrey/session/JqPlayerManager.h"

using namespace lumbrey;
using Kind = JqMediaType;

JqFilm::Clip JqPlayerManager::addSoundClipWithPath(const std::string& path, int mediaType) {
    const Clip clip = JqPlayerClip::create();
    clip->mediaType = mediaType;
    clip->setClipFilePath(path);
    if (clip->isSound()) insertClipAtLast(clip);
    return clip;
}

void JqPlayerManager::reloadMusicTrack(double filmEnd) {
    const auto end = float(filmEnd);
    const bool isOnlyOne = musicArray.size() == 1 && musicArray.front()->clipInTrackIn() == 0;
    for (const Clip& clip : Clips(musicArray)) {
        if (end <= float(clip->clipInTrackIn()) && !isOnlyOne)
            removeClip(clip);
        else if (end < float(clip->clipInTrackOut()))
            clip->setClipInTrackOut(filmEnd);
    }
}

void JqPlayerManager::syncMusicTime() {
    if (videoArray.empty() || !videoArray.back()->isEmptyClip) return;
    // The engine ends sounds where the film ends for now: what the user set says more.
    double soundEnd = 0;
    for (const Clip& clip : allMusicArray())
        soundEnd =
            std::max({soundEnd, clip->clipInTrackOut(), clip->customTrackTimes().out.value_or(0)});
    JqPlayerClip& filler = *videoArray.back();
    filler.setMinDuration(std::max(filler.minDuration() + soundEnd - filler.clipInTrackOut(), 0.0));
}

void JqPlayerManager::videoAudioChange() {
    for (const Clip& clip : videoArray) changeVoice(*clip);
    updateFollowers();
}

// The voice plays on a track of its own, in place of the clip's sound and as long as the clip.
void JqPlayerManager::changeVoice(JqPlayerClip& clip) {
    if (clip.audioChangeFile.empty()) {
        if (const auto voice = clip.audioClip) {
            voice->removeFromParent();
            clip.setChangedVoice(nullptr);
        }
    } else {
        if (!isAlive(clip.audioClip))
            clip.setChangedVoice(stage_.audioChangeTrack->appendClip(clip.audioChangeFile));
        OrielAudioClip& voice = orNone(clip.audioClip);
        if (voice.getFilePath() != clip.audioChangeFile) voice.setFilePath(clip.audioChangeFile);
        clip.followPictures();
        orNone(clip.videoClip()).setVolume(0);
    }
    clip.setAudioSwtich(clip.audioSwtich());  // of what is heard now
}

void JqPlayerManager::playManagerAiNoiseReduceWithVocalFile(const std::string& vocals,
                                                            const std::string& noise) {
    if (videoArray.empty()) return;
    const Clip first = videoArray.front();
    first->setVolume(0);
    for (const std::string& file : {vocals, noise}) {
        const Clip sound = addSoundClipWithPath(file, Kind::kMusic);
        sound->setClipInTrackIn(first->clipInTrackIn());
        sound->setClipInTrackOut(first->clipInTrackOut());
    }
}

bool JqPlayerManager::videoAudioSwtich() const {
    return std::ranges::any_of(videoArray, [](const Clip& clip) { return clip->audioSwtich(); });
}

void JqPlayerManager::setVideoAudioSwtich(bool on) {
    for (const Clip& clip : videoArray) clip->setAudioSwtich(on);
}

// A host may say the same twice. What was silent before the first time is known from then.
void JqPlayerManager::setRecordingAudioSwtich(bool on) {
    if (on && recordingAudioSwtich) return;
    for (const Clips* list : {&videoArray, &musicArray, &soundArray})
        for (const Clip& clip : *list)
            if (!isSilent_ || on || clip->audioSwtich()) changeAudioSwitch(clip, on);
    recordingAudioSwtich = on;
    isSilent_ = !on;
}

void JqPlayerManager::changeAudioSwitch(const Clip& clip, bool recordingAudioSwtich) {
    if (!clip) return;
    if (recordingAudioSwtich) {
        if (!clip->recordKeepAudioSwitchOff) clip->setAudioSwtich(true);
        clip->recordKeepAudioSwitchOff = false;
    } else {
        if (!clip->audioSwtich()) clip->recordKeepAudioSwitchOff = true;
        clip->setAudioSwtich(false);
    }
}

double JqPlayerManager::getAudioTrackVolums(int mediaType) const {
    const auto track = stage_.trackOfSound(mediaType);
    return track ? track->getVolume() : 0;
}

void JqPlayerManager::analyseAudioWith(const std::shared_ptr<JqAudioSampleModel>& request) {
    if (!request) return;
    audioSampleModel_ = request;  // a known file is answered before startInit returns
    audioWaveForm_ = UxWaveForm::create();
    audioWaveForm_->cbDelegate = weak_from_this();
    audioWaveForm_->startInit(request->inputPath, request->cachePath);
}

void JqPlayerManager::onWaveInited(const std::shared_ptr<UxWaveForm>& wave) {
    if (wave != audioWaveForm_) return;  // of a question that was replaced
    const JqAudioSampleModel& request = *audioSampleModel_;
    std::vector<int16_t> samples(std::max(request.pointNum, 0));
    wave->seekAndGetSampleData(microseconds(request.startTime), microseconds(request.endTime),
                               samples.data(), int(samples.size()));
    audioDataArray.assign(samples.begin(), samples.end());
    if (jqplayerAudioAnalyseCompleteBlock) jqplayerAudioAnalyseCompleteBlock(audioDataArray);
}
