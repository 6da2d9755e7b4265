#include "kestrom/jobs/merge/AVClipItem.h"

#include <algorithm>

#include "kestrom/core/StringUtils.h"
#include "kestrom/media/speed/VariantSpeedCalculator.h"

namespace duzevuzuve {
namespace {

constexpr int64_t kShortest = 46000;  // us

double seconds(int64_t us) {
    return double(us) / 1e6;
}

}  // namespace

const MediaInfo& AVClipItem::getInfo() {
    if (probed_) return info_;
    probed_ = true;
    info_ = {};
    info_.updateInfo(path);
    const bool guessed = info_.durationEstimation == AVFMT_DURATION_FROM_BITRATE &&
                         !mediaInfo_ContainVideo(info_) && mediaInfo_AudioValid(info_);
    mediaDur_ = guessed ? findMediaDuration(path) : mediainfo_MediaDuration(info_);
    return info_;
}

int64_t AVClipItem::trimDur() {
    getInfo();
    return std::max<int64_t>(std::min(mediaDur_, trimRange.getEndUs()) - trimRange.getStartUs(), 0);
}

bool AVClipItem::valid(bool audio) {
    return !path.empty() && trimDur() > kShortest && timelineRange.getDuration() >= kShortest &&
           (audio ? mediaInfo_AudioValid(info_) : mediaInfo_VideoValid(info_));
}

int64_t AVClipItem::sourceDur() const {
    const double length = double(speed) * double(timelineRange.getDuration());
    return length < double(INT64_MAX) ? int64_t(length) : INT64_MAX;
}

bool AVClipItem::mustLoop() {
    return valid(true) && loopMode == 1 && varSpeedCurve.empty() &&
           trimDur() + kShortest < timelineRange.getDuration();
}

void AVClipItem::planAudioClip(FFmpegCommandLineRunner& runner, int64_t outputDur) {
    // Nothing is looped for longer than it is heard.
    timelineRange.setRange(timelineRange.getStartUs(),
                           std::min(timelineRange.getEndUs(), outputDur));
    if (!mustLoop()) return;
    runner.addTaskDur(trimDur());
    runner.addTaskDur(sourceDur());
}

bool AVClipItem::prepareAudioClip(FFmpegCommandLineRunner& runner, const std::string& tmpDir,
                                  int index) {
    if (!mustLoop()) return true;
    const int64_t bitRate = info_.audioBitRate;
    const std::string cut = runner.newTemporaryFile(tmpDir, "TrimAudioPad", index, ".mp4");
    if (!runner.runCmdTable(makeTrimAudio2MP4CmdTable(path, info_, trimRange, cut), trimDur()))
        return false;
    replaceFile(cut);
    const std::string looped = runner.newTemporaryFile(tmpDir, "PaddingAudio", index, ".mp4");
    const int64_t length = sourceDur();
    if (!runner.runCmdTable(makeLoopAudio2MP4CmdTable(path, getInfo(), looped, length), length))
        return false;
    replaceFile(looped);
    getInfo();
    info_.audioBitRate = bitRate;  // which the output's follows
    return true;
}

void AVClipItem::replaceFile(const std::string& newPath) {
    path = newPath;
    trimRange.setRange(0, INT64_MAX);
    probed_ = false;
}

void AVClipItem::addInput(CmdTable& table) {
    AVTimeRange used = trimRange;
    // A clip that is longer than its place doesn't play on behind it.
    if (varSpeedCurve.empty() && sourceDur() < trimDur())
        used.setRange(used.getStartUs(), used.getStartUs() + sourceDur());
    table.addInputOption(path, used, getInfo(), false, true);
}

// Written anew from its points: a filter graph takes no text from outside.
std::string AVClipItem::curveOption() const {
    const VariantSpeedCalculator curve(varSpeedCurve);
    std::vector<int64_t> times;
    std::vector<float> speeds;
    for (int i = 0; i < curve.getPointCount(); ++i) {
        times.push_back(curve.getPointPtsUs(i));
        speeds.push_back(curve.getPointSpeed(i));
    }
    std::string text = VariantSpeedCalculator::vectorToPointsStr(times, speeds);
    std::replace(text.begin(), text.end(), ';', 'F');
    std::replace(text.begin(), text.end(), '=', 'E');
    return vformat2string("st=%.3f:vsp=", seconds(trimRange.getStartUs())) + text;
}

std::string AVClipItem::getAudioFilterString() {
    std::string filters;
    const auto add = [&filters](const std::string& filter) {
        appendFilterString(filters, ",", filter);
    };
    const int64_t length = varSpeedCurve.empty() ? std::min(trimDur(), sourceDur()) : trimDur();
    if (const int64_t fade = std::min(fadeInDur, length); fade > 0)
        add(vformat2string("afade=t=in:st=0.0:d=%.3f", seconds(fade)));
    if (const int64_t fade = std::min(fadeOutDur, length); fade > 0)
        add(vformat2string("afade=t=out:st=%.3f:d=%.3f", seconds(length - fade), seconds(fade)));
    if (!varSpeedCurve.empty())
        add("avariantspeed=" + curveOption());
    else if (speed != 1)
        add(vformat2string("asndtouch=speed=%.5f", speed));
    if (volume != 1) add(vformat2string("volume=%.4f", volume));
    if (timelineRange.getStartUs() > 0)
        add(vformat2string("adelay=%lld:all=1", (long long)timelineRange.getStartUs() / 1000));
    return filters.empty() ? "anull" : filters;
}

std::string AVClipItem::getVideoFilterString() {
    if (!varSpeedCurve.empty()) return "variantspeed=" + curveOption();
    return speed != 1 ? vformat2string("setpts=%.5f*PTS", 1 / speed) : "";
}

}  // namespace duzevuzuve
