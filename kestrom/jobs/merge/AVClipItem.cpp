/*
 * Turns one clip into its part of an FFmpeg command line: an input with a time range, and the text
 * of its audio or video filters. trimRange counts in the file's time and timelineRange in the
 * result's; sourceDur() leads from the second to the first through the speed or the curve.
 * getInfo() probes the file on first use, and the measuring methods rely on it having run. For
 * looped sound verifyAudioClip() comes first, then prepareAudioClip(), which swaps the file, and
 * then the inputs and filters.
 */
#include "kestrom/jobs/merge/AVClipItem.h"

#include <algorithm>

#include "kestrom/core/SaturatingCast.h"
#include "kestrom/core/StringUtils.h"
#include "kestrom/jobs/CmdTable.h"
#include "kestrom/jobs/EncSettingFromMedia.h"
#include "kestrom/media/speed/VariantSpeedCalculator.h"

namespace duzevuzuve {
namespace {

constexpr int64_t kShortest = 46000;  // us

double seconds(int64_t us) {
    return double(us) / 1e6;
}

}  // namespace

const MediaInfo& AVClipItem::getInfo() {
    if (info_) return *info_;
    // Set before isRawFilm() is asked, which calls back in here and would never return otherwise.
    // A curve without points is cleared below, so that the plain speed applies.
    info_ = std::make_shared<MediaInfo>();
    info_->updateInfo(path);
    if (isRawFilm() && fps > 0) info_->frameRate = float(fps);
    mediaDur_[false] = mediaDur_[true] = -1;
    if (VariantSpeedCalculator(varSpeedCurve).getPointCount() == 0) varSpeedCurve.clear();
    return *info_;
}

int64_t AVClipItem::mediaDur(bool audio) {
    // Comes first: the durations start at 0, which would pass for known until the probe makes them
    // -1.
    getInfo();
    int64_t& known = mediaDur_[audio];
    const bool both = mediaInfo_ContainAudio(*info_) && mediaInfo_ContainVideo(*info_);
    if (known < 0)
        known = isRawFilm() ? INT64_MAX : both ? findMediaDuration(path, audio) : info_->duration;
    return known;
}

// Pictures without times or an index: how long they last shows when all are read.
bool AVClipItem::isRawFilm() {
    return mediaInfo_ContainerIsRawH264(getInfo()) || getInfo().containerName == "hevc";
}

// A 5 s file trimmed from 2 s to INT64_MAX gives 3 s; a start past the end gives 0.
int64_t AVClipItem::trimDur(bool audio) {
    const int64_t end = std::min(mediaDur(audio), trimRange.getEndUs());
    return std::max<int64_t>(end - trimRange.getStartUs(), 0);
}

bool AVClipItem::valid(bool audio) {
    return !path.empty() && trimDur(audio) > kShortest &&
           timelineRange.getDuration() >= kShortest &&
           (audio ? mediaInfo_AudioValid(*info_) : mediaInfo_VideoValid(*info_));
}

int64_t AVClipItem::sourceDur() const {
    // The default place reaches to INT64_MAX, so it is capped before the sums. At speed 2 a place
    // of 3 s takes 6 s of the file.
    const int64_t place = std::min(timelineRange.getDuration(), kFarthestUs);
    if (varSpeedCurve.empty())
        return std::min(saturatedInt64(double(speed) * double(place)), kFarthestUs);
    const VariantSpeedCalculator curve(varSpeedCurve);
    const int64_t start = trimRange.getStartUs();
    // The start becomes played time, the place is added there, and the sum goes back to the file's
    // time.
    return curve.getRawPtsUs(curve.getRealPtsUs(start) + place) - start;
}

int64_t AVClipItem::playedSound() {
    return std::min(trimDur(true), sourceDur());
}

AVTimeRange AVClipItem::playedRange() const {
    const int64_t start = trimRange.getStartUs();
    return {start, std::min(trimRange.getEndUs(), start + sourceDur())};
}

bool AVClipItem::mustLoop() {
    // valid() goes first, as its probe may clear the curve. In a 5 s place at speed 1, a sound of
    // 2 s loops and one of 4.96 s, within 46 ms, doesn't.
    return valid(true) && loopMode == 1 && varSpeedCurve.empty() &&
           trimDur(true) + kShortest < sourceDur();
}

bool AVClipItem::verify(FFmpegCommandLineRunner& runner) {
    runner.spareFile(path);
    return getInfo().valid || runner.reporter.fail(path + " can't be read");
}

bool AVClipItem::verifyAudioClip(FFmpegCommandLineRunner& runner, int64_t outputDur) {
    if (!verify(runner)) return false;
    // Nothing is looped for longer than it is heard.
    timelineRange.setRange(timelineRange.getStartUs(),
                           std::min(timelineRange.getEndUs(), outputDur));
    if (!mustLoop()) return true;
    // The cut and the loop, with the lengths prepareAudioClip() later runs them for.
    runner.addTaskDur(trimDur(true));
    runner.addTaskDur(sourceDur());
    return true;
}

bool AVClipItem::prepareAudioClip(FFmpegCommandLineRunner& runner, const std::string& tmpDir,
                                  int index) {
    if (!mustLoop()) return true;
    // Kept because replaceFile() drops what was probed.
    const int64_t bitRate = info_->audioBitRate;
    if (!trimAudio(runner, tmpDir, index)) return false;
    const std::string looped = runner.newTemporaryFile(tmpDir, "PaddingAudio", index, ".mp4");
    const int64_t length = sourceDur();
    if (!runner.runCmdTable(makeLoopAudio2MP4CmdTable(path, getInfo(), looped, length), length))
        return false;
    replaceFile(looped);
    getInfo();
    info_->audioBitRate = bitRate;  // which the output's follows
    return true;
}

bool AVClipItem::trimAudio(FFmpegCommandLineRunner& runner, const std::string& tmpDir, int index) {
    const std::string cut = runner.newTemporaryFile(tmpDir, "TrimAudioPad", index, ".mp4");
    const int64_t start = trimRange.getStartUs(), length = trimDur(true);
    const auto table = makeTrimAudio2MP4CmdTable(path, *info_, {start, start + length}, cut);
    if (!runner.runCmdTable(table, length)) return false;
    replaceFile(cut);
    return true;
}

// The new file holds just the wanted part, so the old trim would cut it again.
void AVClipItem::replaceFile(const std::string& newPath) {
    path = newPath;
    trimRange.setRange(0, INT64_MAX);
    info_ = nullptr;
}

void AVClipItem::addInput(CmdTable& table) {
    if (isRawFilm() && fps > 0) table.addPairOption("-r", std::to_string(fps));
    table.addInputOption(path, isRawFilm() ? AVTimeRange() : playedRange(), *info_, false, true);
}

std::string AVClipItem::addAudioInput(CmdTable& table) {
    const AVTimeRange played = playedRange();
    // The input opens up to this much before the played start, and atrim cuts it off again; at the
    // file's beginning there is no lead.
    const int64_t lead = std::min(played.getStartUs(), kToolSoundLeadUs);
    table.addInputOption(path, {played.getStartUs() - lead, played.getEndUs()}, getInfo(), false,
                         true);
    // The tool counts the input's length from its first sound, which may come late.
    std::string filters = kSteadySoundFilter + vformat2string(",atrim=%.3f:%.3f", seconds(lead),
                                                              seconds(lead + played.getDuration()));
    // The fades that follow count from 0, not from the lead.
    if (lead > 0) filters += ",asetpts=PTS-STARTPTS";
    if (const std::string mix = getDownmixFilter(info_->channels, AudioOutputPropCtrl::channels);
        !mix.empty())
        filters += "," + mix;
    return filters + "," + getAudioFilterString();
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
    // In a graph ';' ends a filter chain and '=' parts names from values, so a piece like
    // "unit=ms;" goes in as "unitEmsF".
    std::replace(text.begin(), text.end(), ';', 'F');
    std::replace(text.begin(), text.end(), '=', 'E');
    return vformat2string("st=%.3f:vsp=", seconds(trimRange.getStartUs())) + text;
}

std::string AVClipItem::getAudioFilterString() {
    std::string filters;
    const auto add = [&filters](const std::string& filter) {
        appendFilterString(filters, ",", filter);
    };
    // Fades come before the speed and count in the file's time: with 10 s played, a 2 s fade-out
    // starts at 8 s, and at speed 2 it is heard for 1 s.
    const int64_t length = playedSound();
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
    std::string filters;
    const AVTimeRange played = playedRange();
    if (isRawFilm())  // nothing can jump into it
        filters = vformat2string("trim=%.3f:%.3f,setpts=PTS-STARTPTS", seconds(played.getStartUs()),
                                 seconds(played.getEndUs()));
    if (!varSpeedCurve.empty())
        appendFilterString(filters, ",", "variantspeed=" + curveOption());
    else if (speed != 1)
        appendFilterString(filters, ",", vformat2string("setpts=%.5f*PTS", 1 / speed));
    // Comes after the speed, which would scale the delay too.
    if (const int64_t delay = timelineRange.getStartUs(); delay > 0)
        appendFilterString(filters, ",", vformat2string("setpts=PTS+%.3f/TB", seconds(delay)));
    return filters;
}

}  // namespace duzevuzuve
