#include "kestrom/source/Source.h"

#include "kestrom/core/SizeUtils.h"
#include "kestrom/source/AVSource.h"
#include "kestrom/source/ImageSource.h"
#include "kestrom/source/StickerSource.h"

namespace duzevuzuve {
namespace {

double speedOf(const VoiceChangerParameter& tone) {
    return tone.tempo() * tone.rate();
}

// The same moment of the media at every time of the clip.
bool playsAlike(const SourceSettingAttribute& a, const SourceSettingAttribute& b) {
    return a.trimRange == b.trimRange && speedOf(a.tone) == speedOf(b.tone) &&
           a.variableSpeed == b.variableSpeed && a.loop == b.loop;
}

DemuxMode demuxModeOf(SourceType type) {
    return type == kSourceAudio ? kDemuxAudio : type == kSourceVideo ? kDemuxVideo : kDemuxBoth;
}

// Animated pictures have a decoder for each format.
bool areOneKind(SourceType a, SourceType b) {
    return a == b || (isAVSourceType(a) && isAVSourceType(b)) ||
           (isImageSourceType(a) && isImageSourceType(b));
}

std::shared_ptr<Source> openAs(SourceType type, const std::string& path, bool loop,
                               const std::shared_ptr<StreamingStates>& states,
                               const std::shared_ptr<CustomTaskThread>& tasks) {
    av_log(nullptr, AV_LOG_INFO, "%s is %s source\n", path.c_str(), getSourceTypeName(type));
    if (isAVSourceType(type)) {
        SourceSettingAttribute settings;
        settings.loop = loop;
        return std::make_shared<AVSource>(states, path, demuxModeOf(type), settings);
    }
    if (isStickerSourceType(type)) {
        auto sticker = std::make_shared<StickerSource>(states, path, type, loop);
        if (sticker->getFrameCount() != 1) return sticker;
        type = kSourceImage;  // nothing moves in it
    }
    if (isImageSourceType(type)) return std::make_shared<ImageSource>(tasks, path, type);
    return nullptr;
}

}  // namespace

std::shared_ptr<Source> Source::createMediaSource(const std::shared_ptr<StreamingStates>& states,
                                                  const std::shared_ptr<CustomTaskThread>& tasks,
                                                  const std::string& path, SourceType type,
                                                  bool loop) {
    type = checkSourceType(path, type);
    auto source = openAs(type, path, loop, states, tasks);
    if (!source || type == kSourceResImage) return source;

    // The ending may promise a film where there is a photo, or the other way round.
    const SourceRawAttribute& raw = source->raw_;
    if (isImageSourceType(raw.type) ? raw.hasVideo : raw.duration > 0) return source;
    const SourceType found = parseFileType(path);
    if (found == kSourceNone || areOneKind(found, type)) return source;
    return openAs(found, path, loop, states, tasks);
}

void Source::setParentRange(int64_t start, int64_t end) {
    const AVLossyTimeRange range(AVTimeRange(start, end));
    if (audioRender_) audioRender_->setParentRange(range);
    if (videoRender_) videoRender_->setParentRange(range);
}

void Source::seekInRealTs(const PlayPeriod& period, bool deferAudio, bool deferVideo) {
    if (audioRender_) audioRender_->seek(period, deferAudio);
    if (videoRender_) videoRender_->seek(period, deferVideo);
}

void Source::active(bool active) {
    if (audioRender_) audioRender_->activeStream(active, false);
    if (videoRender_) videoRender_->activeStream(active, false);
}

// Where a change moves the media under the play point, both streams have to follow.
void Source::setSourceSettingAttribute(const SourceSettingAttribute& settings) {
    if (!settings_) return;
    const SourceSettingAttribute before = settings_->getSettingAttr();
    settings_->setSettingAttr(settings);
    if (playsAlike(before, settings_->getSettingAttr())) return;
    if (audioRender_) audioRender_->restart();
    if (videoRender_) videoRender_->restart();
}

SourceSettingAttribute Source::getSettingAttr() const {
    return settings_ ? settings_->getSettingAttr() : SourceSettingAttribute();
}

int64_t Source::getRealDuration() const {
    return settings_ ? settings_->getRealDuration() : 0;
}

int64_t Source::getRawPts(int64_t clipTime) const {
    return settings_ ? settings_->getRawPts(clipTime) : clipTime;
}

int64_t Source::getRealPts(int64_t rawTime) const {
    return settings_ ? settings_->getRealPts(rawTime) : rawTime;
}

void Source::adjustVideoRenderSizeFromCanvasSize(KGL::Extent2D canvas) {
    const KGL::Extent2D size = raw_.video.size;
    if (!videoRender_ || size.width == 0 || size.height == 0) return;
    const int64_t limit = int64_t{canvas.width} * canvas.height * 6 / 5;
    const KGL::Extent2D out = limitPixels(size, limit);
    av_log(nullptr, AV_LOG_INFO, "%s adjustVideoRenderSize from %d:%d to %d:%d, canvasSize=%d:%d\n",
           raw_.path.c_str(), size.width, size.height, out.width, out.height, canvas.width,
           canvas.height);
    videoRender_->setVideoOutSize(out);
}

void Source::setVideoRenderRate(int rate) {
    if (videoRender_) videoRender_->setVideoOutRate(rate);
}

void Source::setDecMode(bool soft, int threads) {
    if (videoRender_) videoRender_->switchDecoder(soft, threads);
}

void Source::setVolume(double volume) {
    if (audioRender_) audioRender_->setVolume(static_cast<float>(volume));
}

void Source::setFadeDur(const AudioFadeAttribute& fade) {
    if (audioRender_) audioRender_->setFadeDur(fade);
}

void Source::setAudioOutputAttr(const AVSampleAttributes& format) {
    if (audioRender_) audioRender_->setAudioSampleAttribute(format);
}

void Source::setAudioRenderAttr(const SourceAudioRenderAttribute& attribute) {
    setVolume(attribute.volume);
    setFadeDur(attribute.fade);
    setAudioOutputAttr(attribute.format);
}

}  // namespace duzevuzuve
