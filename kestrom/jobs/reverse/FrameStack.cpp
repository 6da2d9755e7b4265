/*
 * Keeps pictures last in, first out, and moves those that overdraw a byte budget shared through an
 * atomic counter to a temporary file. push() books a picture's bytes; if too few are left, store()
 * writes its pixels to the file and leaves a frame with times and size but no buffer. pop() knows
 * such a frame by the missing buffer and has load() read the pixels back. The file is a stack as
 * well, with bytesInFile_ as its top, so no offsets are kept.
 */
#include "kestrom/jobs/reverse/FrameStack.h"

#include <unistd.h>

#include <filesystem>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/media/filter/VTBFrame.h"

extern "C" {
#include <libavutil/imgutils.h>
}

namespace duzevuzuve {
namespace {

int64_t bytesOf(const AVFrame& frame) {
    return av_image_get_buffer_size(getPixfmtFromVTBFrame(&frame), frame.width, frame.height, 1);
}

}  // namespace

void FrameStack::push(std::shared_ptr<AVFrame> frame) {
    const int64_t bytes = bytesOf(*frame);
    // Booked and compared in one atomic step, so two threads can't both take the last bytes. With
    // 5 MB left, a picture of 8 MB brings the room to -3 MB, and back to 5 MB once it is in the
    // file. If it can't be stored, the debt stays until pop() returns the bytes.
    if ((*room_ -= bytes) < 0)
        if (auto stored = store(*frame)) {
            *room_ += bytes;
            frame = std::move(stored);
        }
    frames_.push_back(std::move(frame));
}

std::shared_ptr<AVFrame> FrameStack::pop() {
    std::shared_ptr<AVFrame> frame = std::move(frames_.back());
    frames_.pop_back();
    // A loaded picture gives no room back: push() did that when it was stored.
    if (!frame->buf[0]) return load(*frame) ? frame : nullptr;
    *room_ += bytesOf(*frame);
    return frame;
}

// Returns what is left of the frame in memory; null when the file doesn't take it.
std::shared_ptr<AVFrame> FrameStack::store(const AVFrame& frame) {
    const AVFramePtr copy = newAVFrame();
    const AVFrame* picture = &frame;
    if (frame.format == AV_PIX_FMT_VIDEOTOOLBOX) {
        if (copyDataFromVTBFrame(copy.get(), &frame) < 0) return nullptr;
        picture = copy.get();
    }
    const auto format = AVPixelFormat(picture->format);
    packed_.resize(size_t(bytesOf(*picture)));
    av_image_copy_to_buffer(packed_.data(), int(packed_.size()), picture->data, picture->linesize,
                            format, picture->width, picture->height, 1);
    // Seeks each time, as load() moves the position and lowers the top. The flush makes a full
    // disk show while the picture is still in memory; the top rises only afterwards, so the next
    // picture overwrites a half-written one.
    if (!openFile() || fseeko(file_.get(), bytesInFile_, SEEK_SET) != 0 ||
        std::fwrite(packed_.data(), 1, packed_.size(), file_.get()) != packed_.size() ||
        std::fflush(file_.get()) != 0)
        return nullptr;
    bytesInFile_ += int64_t(packed_.size());
    std::shared_ptr<AVFrame> stored = newAVFrame();
    av_frame_copy_props(stored.get(), picture);
    stored->format = format;
    stored->width = picture->width;
    stored->height = picture->height;
    return stored;
}

bool FrameStack::load(AVFrame& frame) {
    // Must equal what store() wrote: it follows from the format, width and height kept there, with
    // rows packed without padding.
    const int64_t bytes = bytesOf(frame);
    bytesInFile_ -= bytes;
    frame.buf[0] = av_buffer_alloc(int(bytes) + AV_INPUT_BUFFER_PADDING_SIZE);
    if (!frame.buf[0] || fseeko(file_.get(), bytesInFile_, SEEK_SET) != 0 ||
        std::fread(frame.buf[0]->data, 1, size_t(bytes), file_.get()) != size_t(bytes))
        return false;
    av_image_fill_arrays(frame.data, frame.linesize, frame.buf[0]->data,
                         AVPixelFormat(frame.format), frame.width, frame.height, 1);
    return true;
}

bool FrameStack::openFile() {
    if (file_) return true;
    std::string name = std::filesystem::path(folder_) / "framesXXXXXX";
    const int descriptor = mkstemp(name.data());
    if (descriptor < 0) return false;
    // The open descriptor keeps the data reachable, and the system frees the space even when the
    // process is killed.
    unlink(name.c_str());
    file_.reset(fdopen(descriptor, "w+b"));
    if (!file_) ::close(descriptor);
    return file_ != nullptr;
}

}  // namespace duzevuzuve
