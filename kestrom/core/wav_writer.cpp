/*
 * Streams 16-bit samples to a file behind a header whose sizes are known only at the end. open()
 * writes the header for 0 frames to reserve its place, write() counts frames, and close() writes
 * it again over the first.
 */
#include "kestrom/core/wav_writer.h"

extern "C" {
#include <libavutil/log.h>
}

bool wav_writer::open(unsigned sampleRate, unsigned channels) {
    if (file_ || path_.empty()) {
        av_log(nullptr, AV_LOG_ERROR, "wav_writer already opened or no output filename\n");
        return false;
    }
    file_ = std::make_unique<FileSerializer>(path_, "wb");
    if (!file_->isOpen()) {
        file_.reset();
        return false;
    }
    sampleRate_ = sampleRate;
    channels_ = channels;
    frames_ = 0;
    writeHeader();
    return true;
}

void wav_writer::writeHeader() {
    const unsigned frameBytes = channels_ * 2;
    const unsigned dataBytes = unsigned(frames_ * frameBytes);
    const auto text = [this](const char* code) {
        file_->write(reinterpret_cast<const uint8_t*>(code), 4);
    };
    text("RIFF");
    // The RIFF size leaves out its own 8 bytes: 44 header bytes - 8 = 36.
    file_->wl32(dataBytes + 36);
    text("WAVE");
    text("fmt ");
    file_->wl32(16);
    file_->wl32(1 | channels_ << 16);  // PCM
    file_->wl32(sampleRate_);
    // Bytes a second: 48000 Hz stereo gives 48000 * 4 = 192000.
    file_->wl32(sampleRate_ * frameBytes);
    file_->wl32(frameBytes | 16 << 16);  // bits of a sample
    text("data");
    file_->wl32(dataBytes);
}

void wav_writer::write(const short* samples, int frames) {
    if (!file_) return;
    const int bytes = frames * int(channels_) * 2;
    if (file_->write(reinterpret_cast<const uint8_t*>(samples), bytes) < bytes)
        av_log(nullptr, AV_LOG_ERROR, "Error write sample\n");
    else
        frames_ += frames;
}

void wav_writer::close() {
    if (!file_) return;
    file_->seek(0, SEEK_SET);
    writeHeader();
    file_.reset();
}
