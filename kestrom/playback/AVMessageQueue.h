#pragma once

#include <deque>
#include <optional>

#include "kestrom/core/PlayPeriod.h"

namespace duzevuzuve {

// A command for the audio thread.
struct AVMessage {
    enum Id { kPlay, kPause, kSeek, kFlush };

    Id id;
    PlayPeriod period{};  // of a seek
};

// Commands in the order of their arrival, only the newest of each kind. Its user locks it.
class AVMessageQueue {
public:
    void push(const AVMessage& message) {
        removeMessage(message.id);
        messages_.push_back(message);
    }
    void removeMessage(AVMessage::Id id) {
        std::erase_if(messages_, [id](const AVMessage& message) { return message.id == id; });
    }
    bool empty() const { return messages_.empty(); }
    std::optional<AVMessage> pop() {
        if (messages_.empty()) return std::nullopt;
        const AVMessage first = messages_.front();
        messages_.pop_front();
        return first;
    }

private:
    std::deque<AVMessage> messages_;
};

}  // namespace duzevuzuve
