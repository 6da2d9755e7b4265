/*
 * Renders one block of a media's sound into the target that the track mixer holds for that media,
 * applies effects and volumes, and submits it. Work is done only when the target needs an update
 * for this point; otherwise the block it already holds is submitted again.
 */
#include "kestrom/timeline/MediaSound.h"

#include "kestrom/timeline/AudioTrackMixer.h"

namespace duzevuzuve {

void renderMediaSound(AudioCommRenderEnv& env, const ChangeableMediaSource& media,
                      AudioEffectManager& effects, const PlayPoint& point,
                      const AVTimeRange& playing, const AudioCustomRenderInfo& info) {
    const auto render = media.getAudioRender();
    if (!render) return;
    if (!playing.isIntersect(info.pts, info.pts + env.blockDuration)) {
        // Decoding starts ahead of the media's time and stops after it.
        render->checkStreamStatusOnRenderThread(point, env.blockDuration, nullptr);
        return;
    }

    auto target = env.trackMixer->getAudioSource(media.getId());
    if (target->needUpdate(point)) {
        // Offset from the holder's time to the source's. With the point at 5 s and the record at 2
        // s it is 3 s, so a range ending at 4 s ends at 7 s for the source. The saturating sum
        // keeps an open end from wrapping round to a negative time.
        const int64_t toSourceTime = point.getPtsUs() - info.pts;
        render->updateAudioTargetWithFadeAndVolume(point, *target,
                                                   av_sat_add64(playing.getEndUs(), toSourceTime));
        target->period = point.period;  // it stays while other sources aren't ready
        if (target->status == MediaRenderStatus::kRendered) {
            AudioCustomRenderInfo local{info.pts, info.duration, target->getFrame()};
            effects.processAudio(env, local);
            // The volumes are asked for in source time, while the effects know the holder's time,
            // so the offset is taken off again.
            render->joinVolumes(point, *target,
                                [&](int64_t t) { return effects.getGain(t - toSourceTime); });
        }
    }
    env.trackMixer->submitToMixer(std::move(target));
}

}  // namespace duzevuzuve
