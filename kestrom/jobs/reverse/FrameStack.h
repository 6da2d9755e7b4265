#pragma once

#include <atomic>
#include <cstdio>
#include <memory>
#include <string>
#include <vector>

#include "kestrom/core/AVPtr.h"

namespace duzevuzuve {

// Pictures that come back in the opposite order. What the memory for them doesn't hold waits in a
// file that has no name and goes with the stack; where none can be written, it stays in memory.
class FrameStack {
public:
    // `room`: how many more bytes of pictures may be in memory. Stacks share it, also those of
    // several threads.
    FrameStack(std::string folder, std::atomic<int64_t>& room)
        : folder_(std::move(folder)), room_(&room) {}

    void push(std::shared_ptr<AVFrame> frame);
    std::shared_ptr<AVFrame> pop();                         // null when the file can't be read
    const AVFrame& top() const { return *frames_.back(); }  // its times; the picture may be away
    size_t size() const { return frames_.size(); }
    const std::string& folder() const { return folder_; }

private:
    struct Close {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };

    std::shared_ptr<AVFrame> store(const AVFrame& frame);
    bool load(AVFrame& frame);
    bool openFile();

    std::string folder_;
    std::atomic<int64_t>* room_;
    std::vector<std::shared_ptr<AVFrame>> frames_;  // those in the file have no buffers
    std::unique_ptr<std::FILE, Close> file_;
    int64_t bytesInFile_ = 0;
    std::vector<uint8_t> packed_;
};

}  // namespace duzevuzuve
