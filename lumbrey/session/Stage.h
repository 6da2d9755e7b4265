#pragma once

#include "kestrom/app/OrielTimeline.h"
#include "lumbrey/clip/JqPlayerClip.h"

namespace lumbrey {

// What the engine plays of a film: its tracks, and an object for each item.
class Stage {
public:
    explicit Stage(std::shared_ptr<OrielTimeline> timeline) : timeline(std::move(timeline)) {}

    // Makes the object for the item's kind and hands it to the item, which then brings its values
    // by syncData(). The index is its place on its track. Transitions have their own way.
    void connect(JqPlayerClip& clip, int index);
    // The film has another shape, and some packages a scene for each.
    void takeShape(JqPlayerClip& clip);
    // The opposite of connect(): the record takes its times along, and all objects of the engine
    // go.
    static void disconnect(JqPlayerClip& clip);

    Size canvasSize() const;  // the film's shape, a thousand high

    // In the engine's order. The audio track has the sounds of effects, the audio change track the
    // changed voices of clips.
    const std::shared_ptr<OrielTimeline> timeline;
    const std::shared_ptr<OrielVideoTrack> videoTrack = timeline->appendVideoTrack();
    const std::shared_ptr<OrielAudioTrack> musicTrack = timeline->appendAudioTrack();
    const std::shared_ptr<OrielAudioTrack> soundTrack = timeline->appendAudioTrack();
    const std::shared_ptr<OrielAudioTrack> dubTrack = timeline->appendAudioTrack();
    const std::shared_ptr<OrielAudioTrack> audioTrack = timeline->appendAudioTrack();
    const std::shared_ptr<OrielAudioTrack> audioChangeTrack = timeline->appendAudioTrack();
    const std::shared_ptr<OrielVideoTrack> pipVideoTrack = timeline->appendAuxVideoTrack();

    // That of music, dubs or sounds; null for other kinds.
    std::shared_ptr<OrielAudioTrack> trackOfSound(int mediaType) const;

private:
    void connectSticker(JqPlayerClip& clip, int queue);
    void connectFxSubtitle(JqPlayerClip& clip);
    void connectFXandFXClip(JqPlayerClip& clip);
    void showFx(UxEngineEffect& sticker, JqPlayerClip& clip);
    void addFxSound(JqPlayerClip& clip);
    UxVideoStickerManager& stickers() const;
};

}  // namespace lumbrey
