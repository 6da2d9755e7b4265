#include "kestrom/media/speed/VoiceParameters.h"

#include <algorithm>
#include <cmath>

#include "kestrom/core/StringUtils.h"

namespace duzevuzuve {

namespace {

double clampPitch(double semiTones) {
    return std::clamp(semiTones, -12.0, 12.0);
}
double clampChange(double percent) {
    return std::clamp(percent, -50.0, 100.0);
}

}  // namespace

VoiceToneParameter::VoiceToneParameter(double pitchSemiTones, double tempoChange, double rateChange)
    : pitch_(clampPitch(pitchSemiTones)),
      tempo_(clampChange(tempoChange)),
      rate_(clampChange(rateChange)) {}

void VoiceToneParameter::setPitchSemiTones(double semiTones) {
    pitch_ = clampPitch(semiTones);
}
void VoiceToneParameter::setTempoChange(double percent) {
    tempo_ = clampChange(percent);
}
void VoiceToneParameter::setRateChange(double percent) {
    rate_ = clampChange(percent);
}
void VoiceToneParameter::setFreq(double factor) {
    *this = {12 * std::log2(factor), 0, 0};
}

double VoiceToneParameter::pitchConvert(double semiTones) {
    return std::exp2(clampPitch(semiTones) / 12);
}
double VoiceToneParameter::tempoConvert(double percent) {
    return 1 + clampChange(percent) / 100;
}
double VoiceToneParameter::rateConvert(double percent) {
    return tempoConvert(percent);
}

bool VoiceChangerParameter::setParameter(double pitch, double tempo, double rate) {
    const VoiceChangerParameter changed(pitch, tempo, rate);
    if (*this == changed) return false;
    *this = changed;
    return true;
}

bool VoiceChangerParameter::setSpeed(double speed) {
    speed = std::clamp(speed, 0.01, 100.0);
    return setParameter(1 / speed, 1, speed);
}

std::string VoiceChangerParameter::getFFmpegVoiceFilterString(int sampleRate) const {
    const int rate = int(getRealRate() * sampleRate);
    const double tempo = getRealTempo();
    if (tempo >= 0.5 && tempo <= 2) return vformat2string("asetrate=%d,atempo=%f", rate, tempo);
    const double first = tempo < 0.5 ? 0.5 : 2.0;  // the most that one atempo can do
    return vformat2string("asetrate=%d,atempo=%f,atempo=%f", rate, first, tempo / first);
}

}  // namespace duzevuzuve
