/*
 * Reads a file's sound from demuxer to decoder, trims each frame to the wanted stretch and passes
 * it, converted if need be, to handlerAudioData. Everything happens on the calling thread within
 * run, through callbacks to the reader itself. The loader built on top asks for mono floats and
 * collects them in blocks of fixed capacity.
 */
#include "kestrom/media/decode/AudioSourceReader.h"

#include <algorithm>

#include "kestrom/core/AudioDataAVFrameEncapsulator.h"

namespace duzevuzuve {

int AudioSourceReader::run(const ReaderTaskDescriptor& task) {
    task_ = task;
    untimedSamples_ = 0;
    if (const int result = prepare(); result < 0) return result;
    const AVPacketPtr packet = newAVPacket();
    while (demuxer_->read(packet.get(), true)) {
        // A packet without a time can't end the reading. One that starts before the end is decoded
        // whole, and its surplus is cut off later.
        const bool past = packet->pts != AV_NOPTS_VALUE && packet->pts >= task_.end;
        if (!past) decoder_->decodePushRecv(packet.get(), this);
        av_packet_unref(packet.get());
        if (past) break;
    }
    // The order matters: the decoder's last frames still pass through the converter, which only
    // then may give up its own remainder.
    decoder_->decodeEOF(this);
    if (converter_) converter_->filterEOF(this);
    return 0;
}

int AudioSourceReader::prepare() {
    converter_.reset();
    demuxer_ = AVDemuxer::createDemuxer(task_.path);
    if (const int result = demuxer_->prepare(kDemuxAudio); result < 0) return result;
    if (!demuxer_->hasStream(true)) return -1;
    // A seek may land before the start; onDecodedDataRecvCB cuts away what is too early.
    if (task_.start > 0)
        if (const int result = demuxer_->seekToUs(task_.start); result < 0) return result;

    const AVStreamParameters stream = demuxer_->getAVStreamParameters(true);
    decoder_ = std::make_unique<FFmpegAVStreamDecoder>();
    if (!decoder_->open(stream)) return -1;
    AVSampleAttributes decoded;
    decoded.update(stream);
    if (task_.format.type == AVMEDIA_TYPE_AUDIO && !decoded.equal(task_.format))
        converter_ = std::make_unique<AudioFFmpegStreamFilter>(decoded, task_.format);
    return 0;
}

void AudioSourceReader::onDecodedDataRecvCB(AVFrame* frame) {
    const int64_t rate = frame->sample_rate;
    if (rate <= 0) return;
    if (frame->pts == AV_NOPTS_VALUE) {
        // Untimed frames are laid end to end from the start. After 88200 such samples at 44100 Hz,
        // the next frame begins 2000000 us behind it.
        frame->pts = task_.start + untimedSamples_ * 1000000 / rate;
        untimedSamples_ += frame->nb_samples;
    }
    const int64_t end = frame->pts + frame->nb_samples * 1000000LL / rate;
    // For a start at 1000000 us, a frame of 1024 samples at 48000 Hz with time 990000 loses 10000
    // us, or 480 samples, and keeps 544. A frame wholly outside the range ends up with a rest of 0
    // or less.
    const int64_t head = std::max<int64_t>(0, task_.start - frame->pts) * rate / 1000000;
    const int64_t tail = end > task_.end ? (end - task_.end) * rate / 1000000 : 0;
    const int64_t rest = frame->nb_samples - head - tail;
    if (rest <= 0) return;

    const AVFramePtr part = newAVFrame();
    if (rest < frame->nb_samples) {
        const AVSampleAttributes format(AVSampleFormat(frame->format), frame->sample_rate,
                                        frame->channels);
        if (avframe_get_audio_buffer(part.get(), format, int(rest)) < 0) return;
        // The copy takes offsets in samples, so planar and interleaved layouts are both cut
        // correctly.
        av_samples_copy(part->extended_data, frame->extended_data, 0, int(head), int(rest),
                        frame->channels, AVSampleFormat(frame->format));
        part->pts = std::max(frame->pts, task_.start);
        frame = part.get();
    }
    if (converter_)
        converter_->filterPushRecv(frame, this);
    else
        handlerAudioData(frame);
}

constexpr int kBlockSamples = 60 * 44100;

int Audio44100R1CLoader::run(const std::string& path) {
    // The old sound goes first, so a run that fails leaves the loader empty.
    clear();
    return AudioSourceReader::run({.path = path, .format = {AV_SAMPLE_FMT_FLT, 44100, 1}});
}

void Audio44100R1CLoader::handlerAudioData(AVFrame* frame) {
    const auto* samples = reinterpret_cast<const float*>(frame->data[0]);
    for (int left = frame->nb_samples; left > 0;) {
        // A block is never filled beyond its reserved 2646000 samples, so inserting doesn't
        // reallocate it. If 24 places are left for a frame of 1024, the other 1000 samples open
        // the next block.
        if (blocks_.empty() || blocks_.back().size() == kBlockSamples)
            blocks_.emplace_back().reserve(kBlockSamples);
        std::vector<float>& block = blocks_.back();
        const int count = std::min(left, kBlockSamples - int(block.size()));
        block.insert(block.end(), samples, samples + count);
        samples += count;
        left -= count;
    }
}

int64_t Audio44100R1CLoader::getSize() const {
    int64_t size = 0;
    for (const auto& block : blocks_) size += int64_t(block.size());
    return size;
}

int Audio44100R1CLoader::getData(float* out, int max) const {
    int copied = 0;
    for (const auto& block : blocks_) {
        // With a max of 3000000 and two full blocks, the first gives 2646000 samples and the
        // second 354000.
        const int count = std::min(max - copied, int(block.size()));
        out = std::copy_n(block.data(), count, out);
        copied += count;
    }
    return copied;
}

}  // namespace duzevuzuve
