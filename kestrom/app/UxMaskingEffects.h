#pragma once

#include "kestrom/app/UxEngineEffects.h"

// Covers something that moves through a clip, for instance a face. A mesh file says where it is.
class KESTROM_API UxAdvanceMosAicEffect : public UxVideoEffect {
public:
    using UxVideoEffect::UxVideoEffect;

    // The file speaks of the media from `begin` to `end`, in us; its own times start at `begin`, or
    // with absPts where the media does. Where the media is that film played backwards, the last
    // one is its length in us.
    void setMeshConfig(const std::string& path, int64_t begin, int64_t end, bool absPts,
                       int64_t reversedLength = 0);
    void setMeshConfig(const std::string& path, int64_t begin, bool absPts) {
        setMeshConfig(path, begin, INT64_MAX, absPts);
    }
    void setMeshConfig(const std::string& path, bool absPts) { setMeshConfig(path, 0, absPts); }

    // Covers with the colours around; the cover itself has nothing to place.
    std::shared_ptr<UxWaterMarkRemoveEffect> createDefaultMosAic();
    // Covers with the sticker of a template package of that generation, 1 to 3; null for any other.
    std::shared_ptr<UxEngineSticker> createEngineMosAic(int generation);

    // What is covered at a time of the media: left, top, width and height from 0 to 1 across the
    // picture, y downwards. Nothing is an empty rectangle at (-1, -1).
    UxVec4 getMosaicArea(int64_t time) const;
};

// Shows a clip only inside a shape, or outside of it. Offsets are measured like positions, the
// feathering in heights of the picture. A time is that of a key frame.
class KESTROM_API UxMaskShapeEffect : public UxVideoEffect {
public:
    using UxVideoEffect::UxVideoEffect;

    // 0 none, 1 circle, 2 rectangle, 3 band, 4 half of the picture, 5 heart, 6 star.
    void setMaskShape(int shape) { setIntVal("maskshape", shape); }
    void setMaskReversal(bool outside) { setIntVal("maskreversal", outside); }

    void setMaskOffset(const UxVec2& v) { setVec2Val("maskoffset", v); }
    void setMaskOffsetAtTime(const UxVec2& v, int64_t t) { setVec2ValAtTime("maskoffset", v, t); }
    void removeMaskOffsetKeyFrame() { removeAllKeyframe("maskoffset"); }

    void setMaskScale(const UxVec2& v) { setVec2Val("maskscale", v); }
    void setMaskScaleAtTime(const UxVec2& v, int64_t t) { setVec2ValAtTime("maskscale", v, t); }
    void removeMaskScaleKeyFrame() { removeAllKeyframe("maskscale"); }

    void setMaskRotation(float degrees) { setFloatVal("maskangle", degrees); }
    void setMaskRotationAtTime(float v, int64_t t) { setFloatValAtTime("maskangle", v, t); }
    void removeMaskRotationKeyFrame() { removeAllKeyframe("maskangle"); }

    void setMaskFeathering(float v) { setFloatVal("maskfeathering", v); }
    void setMaskFeatheringAtTime(float v, int64_t t) { setFloatValAtTime("maskfeathering", v, t); }
    void removeMaskFeatheringKeyFrame() { removeAllKeyframe("maskfeathering"); }

    void setMaskCornerRadius(float v) { setFloatVal("maskcornerr", v); }
    void setMaskCornerRadiusAtTime(float v, int64_t t) { setFloatValAtTime("maskcornerr", v, t); }
    void removeMaskCornerRadiusKeyFrame() { removeAllKeyframe("maskcornerr"); }

    // The constant values stay.
    void removeAllBlendMaskerKeyFrames();
};

// Cuts a clip out of its background by a matte: a film that is bright where the clip stays.
class KESTROM_API UxVideoMattingEffect : public UxVideoEffect {
public:
    using UxVideoEffect::UxVideoEffect;

    // The matte starts at the first of these times of the clip's media, in us, and applies up to
    // the second; the other two are what plays of the matte itself.
    void setMattingConfig(const std::string& path, int64_t begin = 0, int64_t end = INT64_MAX,
                          int64_t matteBegin = 0, int64_t matteEnd = INT64_MAX);
};
