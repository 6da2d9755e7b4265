#pragma once

#include "kestrom/app/UxBuiltInEffects.h"
#include "kestrom/app/UxStickers.h"

class UxAudioEffectManager;

// A film with its sound, a photo or an animated picture over the film. Times are microseconds.
class KESTROM_API UxVideoClipSticker : public UxVideoSticker {
public:
    using UxVideoSticker::UxVideoSticker;

    // The media: a file, or a picture that comes with the application. Then the part that plays.
    void setFilePath(const std::string& path);
    void setResourceImage(const std::string& name);
    std::string getFilePath() const;
    void setTrimIn(int64_t in);
    void setTrimOut(int64_t out);  // 0 or less: as long as the media
    void setTrimRange(int64_t in, int64_t out);
    int64_t getTrimIn() const;
    int64_t getTrimOut() const;
    void setLoop(bool loop);  // begins anew until the sticker ends

    void setSpeed(float speed);
    // Semitones from -12 to 12, then changes of tempo and rate from -50 to 100 percent.
    void setTone(double semitones, double tempoChange, double rateChange);
    void setVolume(double volume);
    double getVolume() const;

    // Of the picture as it is stored, and the degrees that bring it upright.
    int getRawWidth() const;
    int getRawHeight() const;
    int getRawRotation() const;
    float getVideoAspect() const;     // as displayed
    int64_t getRealDuration() const;  // as played, after trim and speed

    // The picture's height in heights of the frame.
    void setVideoCanvasHeightRatio(float ratio) { setFloatVal("vchratio", ratio); }
    float getVideoCanvasHeightRatio() const { return float(getFloatVal("vchratio")); }

    std::shared_ptr<UxAudioEffectManager> getAudioEffectMgr();
    std::shared_ptr<UxVideoAdjustEffect> getAdjustEffect();
    std::shared_ptr<UxVideoEnhanceEffect> getEnhanceEffect();  // switched off at first

private:
    std::shared_ptr<UxAudioEffectManager> audioEffects_;
    std::shared_ptr<UxVideoAdjustEffect> adjust_;
    std::shared_ptr<UxVideoEnhanceEffect> enhance_;
};
