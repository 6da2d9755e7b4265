#pragma once

#include <string>

namespace duzevuzuve {

// A change of voice as people set it. Every value is clamped to its range.
class VoiceToneParameter {
public:
    VoiceToneParameter(double pitchSemiTones, double tempoChange, double rateChange);

    void setPitchSemiTones(double semiTones);  // -12..12
    void setTempoChange(double percent);       // -50..100
    void setRateChange(double percent);        // -50..100
    void setFreq(double factor);               // the pitch alone, as a factor

    double pitchSemiTones() const { return pitch_; }
    double tempoChange() const { return tempo_; }
    double rateChange() const { return rate_; }

    // The units above as factors.
    static double pitchConvert(double semiTones);
    static double tempoConvert(double percent);
    static double rateConvert(double percent);

private:
    double pitch_;
    double tempo_;
    double rate_;
};

// The same as factors: 1, 1, 1 leaves the sound as it is.
class VoiceChangerParameter {
public:
    VoiceChangerParameter() = default;
    VoiceChangerParameter(double pitch, double tempo, double rate)
        : pitch_(pitch), tempo_(tempo), rate_(rate) {}

    // Both return whether anything changed.
    bool setParameter(double pitch, double tempo, double rate);
    bool setSpeed(double speed);  // 0.01 to 100; keeps the pitch

    double pitch() const { return pitch_; }
    double tempo() const { return tempo_; }
    double rate() const { return rate_; }
    double getRealTempo() const { return tempo_ / pitch_; }
    double getRealRate() const { return pitch_ * rate_; }

    std::string getFFmpegVoiceFilterString(int sampleRate) const;

    bool operator==(const VoiceChangerParameter&) const = default;

private:
    double pitch_ = 1;
    double tempo_ = 1;
    double rate_ = 1;
};

}  // namespace duzevuzuve
