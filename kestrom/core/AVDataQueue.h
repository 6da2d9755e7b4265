#pragma once

#include <concepts>
#include <deque>
#include <memory>
#include <utility>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/FFmpegUtils.h"

// How a queue makes, frees and empties its elements. Contents move; nobody copies pixels or
// samples.
template <class T>
struct AVDataPolicy {
    using Ptr = std::unique_ptr<T>;
    static Ptr allocate() { return std::make_unique<T>(); }
    static void move(T* to, T* from) { *to = std::move(*from); }
};

template <>
struct AVDataPolicy<AVFrame> {
    using Ptr = AVFramePtr;
    static Ptr allocate() { return newAVFrame(); }
    static void move(AVFrame* to, AVFrame* from) { avframe_move_ref_wrapper(to, from); }
};

template <>
struct AVDataPolicy<AVPacket> {
    using Ptr = AVPacketPtr;
    static Ptr allocate() { return newAVPacket(); }
    static void move(AVPacket* to, AVPacket* from) { avpacket_move_ref_wrapper(to, from); }
};

// First-in-first-out queue that owns its elements. No lock: the owner serialises access.
template <class T>
class AVDataQueue {
public:
    using Ptr = typename AVDataPolicy<T>::Ptr;

    // Takes the element over; null is ignored.
    void push(Ptr item) {
        if (item) items_.push_back(std::move(item));
    }
    // Moves the contents into a new element; the caller keeps the emptied one.
    void push(T* item) {
        if (!item) return;
        Ptr own = AVDataPolicy<T>::allocate();
        if (!own) return;
        AVDataPolicy<T>::move(own.get(), item);
        push(std::move(own));
    }

    Ptr pop() {
        if (items_.empty()) return nullptr;
        Ptr item = std::move(items_.front());
        items_.pop_front();
        return item;
    }
    // Pops into a packet of the caller's.
    bool read(AVPacket* out) requires std::same_as<T, AVPacket> {
        const Ptr packet = pop();
        if (packet) avpacket_move_ref_wrapper(out, packet.get());
        return packet != nullptr;
    }

    T* front() const { return items_.empty() ? nullptr : items_.front().get(); }
    int count() const { return static_cast<int>(items_.size()); }
    bool empty() const { return items_.empty(); }
    void clear() { items_.clear(); }

protected:
    std::deque<Ptr> items_;
};
