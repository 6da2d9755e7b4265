// What of the media plays, when in the film, and how fast.
#include <cmath>

#include "kestrom/app/OrielTrack.h"
#include "kestrom/app/OrielVariantSpeed.h"
#include "kestrom/app/UxMaskingEffects.h"
#include "lumbrey/clip/Handles.h"
#include "lumbrey/clip/JqPlayerClip.h"
#include "lumbrey/records/Times.h"

using namespace lumbrey;
using Kind = JqMediaType;

// Whether the engine knows the times; else they are those that were last set.
bool JqPlayerClip::plays() const {
    // One live object is enough: an item on a track has its clip, and the others have their
    // effect.
    return !isCopy && !(trackClip().getNdk().expired() && timed().getNdk().expired());
}

// The same for the trims. While a film or sound is missing, its length isn't known, but what the
// user made of it stays.
bool JqPlayerClip::playsMedia() const {
    const OrielClip& clip = trackClip();
    // An expired track clip passes because plays() has then found a live effect, such as a
    // sticker's. Otherwise a source length of 0 means that the stored trims are used.
    return plays() && (isPhoto() || clip.getNdk().expired() || clip.getSourceDur() > 0);
}

double JqPlayerClip::clipTrimin() const {
    // At most one of the two is real, since trackClip() and sticker() serve different media types.
    // The none handle adds nothing to the sum.
    return playsMedia() ? seconds(trackClip().getTrimIn() + sticker().getTrimIn())
                        : inClipTrackTrimIn;
}

double JqPlayerClip::clipTrimout() const {
    return playsMedia() ? seconds(trackClip().getTrimOut() + sticker().getTrimOut())
                        : inClipTrackTrimOut;
}

void JqPlayerClip::setClipTrimin(double in) {
    inClipTrackTrimIn = in;
    // Changes only at speed 1, so it keeps the last trim that was set at that speed.
    if (speed() == 1) originOneSpeedTrimin = in;
    trackClip().setTrimIn(microseconds(in));
    sticker().setTrimIn(microseconds(in));
    followPictures();
}

void JqPlayerClip::setClipTrimout(double out) {
    inClipTrackTrimOut = out;
    if (speed() == 1) originOneSpeedTrimout = out;
    // The engine ends nothing before it begins. An earlier part may get its end first.
    const auto end = [out = microseconds(out)](auto& media) {
        // Moving a trim of 5 to 8 s to 1 to 3 s, end first: 3 lies before 5, so the beginning is
        // pulled to 3 before the end is set. A later setClipTrimin(1) then gives 1 to 3.
        if (out > 0 && out < media.getTrimIn()) media.setTrimIn(out);
        media.setTrimOut(out);
    };
    end(trackClip());
    end(sticker());
    followPictures();
}

double JqPlayerClip::clipTrimDuration() const {
    // A photo has no trims that count, so its length is the minimum duration. Items without a
    // track have 0.
    if (isPhoto()) return minDuration();
    return hasTrack() ? clipTrimout() - clipTrimin() : 0;
}

double JqPlayerClip::sourceDuration() const {
    if (mediaType == Kind::kImage) return minDuration();
    // These have no length of their own in the media, so their length in the film stands in for
    // it.
    if (mediaType == Kind::kPipImage || isMediaSticker()) return duration();
    return seconds(trackClip().getSourceDur());
}

void JqPlayerClip::setMinDuration(double length) {
    minDuration = length;
    if (!isSound()) trackClip().setMinDuration(microseconds(length));
    applyMovement();  // a camera move lasts as long as the photo
}

double JqPlayerClip::clipInTrackIn() const {
    // The same sum as for the trims: an item has either a track clip or a timed effect, and the
    // other one adds nothing.
    return !plays() ? inClipTrackIn : seconds(trackClip().getTrackIn() + timed().getInPoint());
}

double JqPlayerClip::clipInTrackOut() const {
    return !plays() ? inClipTrackOut : seconds(trackClip().getTrackOut() + timed().getOutPoint());
}

double JqPlayerClip::ownTrackTime(bool in) const {
    const int64_t own = trackClip().getPlayPointOnTrack(in, false);
    // If the first point is 9 s and the second 7 s, an item off the main track answers 9 s. If the
    // first isn't later, the answer is that of clipInTrackIn() or clipInTrackOut().
    const bool isEnded = own > trackClip().getPlayPointOnTrack(in, true);
    if (plays() && !isOnMainTrack() && isEnded) return seconds(own);
    return in ? clipInTrackIn() : clipInTrackOut();
}

JqPlayerClip::TrackTimes JqPlayerClip::customTrackTimes() const {
    const OrielClip& clip = trackClip();
    const bool isOnTrack = plays() && !clip.getNdk().expired();
    const auto custom = [&](bool in) -> std::optional<double> {
        const double time = ownTrackTime(in);
        // An empty value means that the user set no time. On a track the engine says which points
        // are custom; for other items, all times but the open end count as set.
        if (time == kOpenEnd || (isOnTrack && !clip.hasCustomTrackPoint(in))) return {};
        return time;
    };
    return {custom(true), custom(false)};
}

void JqPlayerClip::setCustomTrackTimes(const TrackTimes& times) {
    // Setting unchanged times would otherwise turn points that merely follow from the track into
    // custom ones.
    if (times == customTrackTimes()) return;
    if (times.in)
        setClipInTrackIn(*times.in);
    else
        trackClip().disableCustomTrackRange();
    // A missing end is passed on as kOpenEnd, which customTrackTimes() turns back into an empty
    // value.
    setClipInTrackOut(times.out.value_or(kOpenEnd));
}

void JqPlayerClip::setClipInTrackIn(double in) {
    inClipTrackIn = in;
    trackClip().setTrackIn(microseconds(in));
    timed().setInPoint(microseconds(in));
    // Off the main track, separate sound has to start with its item. For main track items it isn't
    // moved here.
    if (!isOnMainTrack()) orNone(audioClip).setTrackIn(microseconds(in));
    followPictures();
    animateSticker();
}

void JqPlayerClip::setClipInTrackOut(double out) {
    inClipTrackOut = out;
    trackClip().setTrackOut(microseconds(out));
    timed().setOutPoint(microseconds(out));
    if (!isOnMainTrack()) orNone(audioClip).setTrackOut(microseconds(out));
    followPictures();
    animateSticker();
}

double JqPlayerClip::duration() const {
    if (mediaType == Kind::kTransition)
        return isAlive(transitionClip) ? seconds(transitionClip->getTransitionDuration())
                                       : transitionDuration.value_or(0);
    const OrielClip& clip = trackClip();
    const UxAVCommonEffect& effect = timed();
    // Summing both sources works because the unused one is the none handle: a clip from 2 to 5 s
    // gives 3 s. These times come from the engine even when plays() is false.
    return seconds(clip.getTrackOut() - clip.getTrackIn() + effect.getOutPoint() -
                   effect.getInPoint());
}

double JqPlayerClip::clipExcludeTrTrackIn() const {
    return isPictureInPicture() ? clipInTrackIn()
                                : seconds(trackClip().getTrackClipInExcludeTransition());
}

double JqPlayerClip::clipExcludeTrTrackOut() const {
    return isPictureInPicture() ? clipInTrackOut()
                                : seconds(trackClip().getTrackClipOutExcludeTransition());
}

double JqPlayerClip::durationExcludeTransition() const {
    // Asks videoClip() alone, unlike the two methods above, which go through trackClip() or the
    // item's own times.
    const OrielClip& clip = orNone(videoClip());
    return seconds(clip.getTrackClipOutExcludeTransition() -
                   clip.getTrackClipInExcludeTransition());
}

void JqPlayerClip::setSpeed(double factor) {
    speed = factor;
    applySpeed();
}

// The engine has either a speed or another voice. A voice with a tempo is both, as far as tempos
// go.
void JqPlayerClip::applySpeed() {
    if (isPhoto()) return;
    // Speed and tempo multiply: speed 1.5 with tempo 20 is 1.5 * 1.2 = 1.8, a change of 80. Speed
    // 2 with tempo 20 gives 140, which is beyond 100, so only the speed is applied and the voice
    // is left out.
    const double tempoChange = 100 * (speed() * (1 + tempo() / 100.0) - 1);
    const bool hasVoice = pitch() != 0 || tempo() != 0 || rate() != 0;
    if (mediaType == Kind::kVideo && hasVoice && tempoChange >= -50 && tempoChange <= 100)
        trackClip().setTone(pitch(), tempoChange, rate());
    else
        trackClip().setSpeed(speed());
    followPictures();
}

void JqPlayerClip::setCurve(const std::vector<std::pair<double, double>>& speeds) {
    std::vector<int64_t> times;
    std::vector<float> factors;
    for (const auto& [time, speed] : speeds) {
        // Seconds become whole milliseconds, and times before the media's start are raised to 0.
        times.push_back(std::max<int64_t>(std::llround(time * 1000), 0));
        factors.push_back(float(speed));
    }
    curve_ = OrielVariantSpeed::create();
    curve_->setPoints(times, factors);
    orNone(videoClip()).setVaraintSpeed(times.empty() ? "" : curve_->getPointStr());
    followPictures();
}

// Each point but the first one ends the speed before it.
//   speed 1 from 0 s, 2 from 2 s  ->  (0 ms, 1) (2000 ms, 1) (2000 ms, 2)
void JqPlayerClip::setMediaSpeedArray(SpeedPoints points) {
    mediaSpeedArray = std::move(points);
    // Steps and a curve exclude each other, so setting one clears the other. Not on a copy:
    // syncData() applies the steps first and reads speedCurve() afterwards.
    if (!isCopy) speedCurve = SpeedCurve();
    std::vector<std::pair<double, double>> speeds;
    for (const auto& point : mediaSpeedArray()) {
        // Repeats the previous speed at the new time, which makes a sharp step instead of a slope.
        // A third point, speed 0.5 from 3 s, adds (3000 ms, 2) and (3000 ms, 0.5).
        if (!speeds.empty()) speeds.emplace_back(point->currentTime, speeds.back().second);
        speeds.emplace_back(point->currentTime, point->speedValue);
    }
    setCurve(speeds);
}

void JqPlayerClip::setMediaCurveSpeedArray(std::optional<SpeedPoints> points) {
    // The shares only mean something relative to a range, so the present trims are stored with
    // them.
    setSpeedCurve({std::move(points), clipTrimin(), clipTrimout()});
}

void JqPlayerClip::setSpeedCurve(SpeedCurve curve) {
    if (!isCopy) mediaSpeedArray = SpeedPoints();
    std::vector<std::pair<double, double>> speeds;
    // Turns shares into media times: with a range of 2 to 10 s, a share of 0.25 lies at 2 + 0.25 *
    // 8 = 4 s.
    for (const auto& point : curve.points.value_or(SpeedPoints()))
        speeds.emplace_back(curve.in + point->percentTime * (curve.out - curve.in),
                            point->speedValue);
    speedCurve = std::move(curve);
    setCurve(speeds);
}

// The points keep their place in the media when the clip is trimmed or cut in two. Those beyond its
// ends stay in the list: they still bend the curve. Each caller gets records of its own.
std::optional<JqPlayerClip::SpeedPoints> JqPlayerClip::mediaCurveSpeedArray() const {
    const double in = clipTrimin(), out = clipTrimout();
    const SpeedCurve& curve = speedCurve();
    if (!curve.points) return {};
    // Also true if either range is empty or reversed, which keeps the division below from meeting
    // a zero length.
    const bool isSame = (in == curve.in && out == curve.out) || mediaCurveSpeedPart();
    SpeedPoints points;
    for (const auto& point : *curve.points) {
        double& share = points.emplace_back(copyOf(*point))->percentTime;
        // A point halfway through 0 to 10 s lies at 5 s. After a trim to 4 to 8 s its share is (5
        // - 4) / 4 = 0.25, and a point at 9 s gets 1.25, beyond the end.
        if (!isSame) share = (curve.in + share * (curve.out - curve.in) - in) / (out - in);
    }
    return points;
}

std::optional<Point> JqPlayerClip::mediaCurveSpeedPart() const {
    const double in = clipTrimin(), out = clipTrimout();
    const SpeedCurve& curve = speedCurve();
    const bool isSame = in == curve.in && out == curve.out;
    // The range is handed out only when the shares couldn't be converted, so that they can be
    // stored together with the range they belong to.
    if (!curve.points || isSame || (in < out && curve.in < curve.out)) return {};
    return Point{curve.in, curve.out};
}

void JqPlayerClip::setMediaCurveSpeedPart(std::optional<Point> part) {
    // Keeps the points and replaces only their range, so the points have to be set before this.
    if (part) setSpeedCurve({speedCurve().points, part->x, part->y});
}

double JqPlayerClip::getCurvePointSpeed(int index) const {
    return curve_ ? curve_->getPointSpeed(index) : 1;
}

double JqPlayerClip::getCurveRawTime(double playTime) const {
    // The curve counts in milliseconds, the callers in seconds. Until setCurve() has run there is
    // no curve, and play time equals media time.
    return curve_ ? double(curve_->getRawPtsMs(microseconds(playTime) / 1000)) / 1000 : playTime;
}

double JqPlayerClip::getCurveAfterTime(double mediaTime) const {
    return curve_ ? double(curve_->getRealPtsMs(microseconds(mediaTime) / 1000)) / 1000 : mediaTime;
}

double JqPlayerClip::getClipRawTime(double playTime) const {
    // Asks the clip in the engine, not curve_, and in microseconds.
    return seconds(orNone(videoClip()).getRawPtsFromRealPts(microseconds(playTime)));
}
