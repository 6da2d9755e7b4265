#pragma once

#include <algorithm>
#include <memory>
#include <vector>

namespace KGL {

// What a window and a canvas share: listeners, called in the order they came, and an end that each
// of them may refuse.
template <class Sender, class Listener>
class EventSource {
public:
    void AddEventListener(const std::shared_ptr<Listener>& listener) {
        if (listener && std::ranges::count(listeners_, listener) == 0)
            listeners_.push_back(listener);
    }
    void RemoveEventListener(const Listener* listener) {
        std::erase_if(listeners_, [&](const auto& known) { return known.get() == listener; });
    }

    void PostQuit() {
        if (quit_) return;
        bool refused = false;
        for (const auto& listener : std::vector(listeners_)) {
            bool veto = false;
            listener->OnQuit(static_cast<Sender&>(*this), veto);
            refused |= veto;
        }
        quit_ = !refused;
    }
    bool HasQuit() const { return quit_; }

protected:
    template <class... Params>
    void Post(void (Listener::*handler)(Sender&, Params...), Params... params) {
        // A copy, because a handler may add or remove listeners.
        for (const auto& listener : std::vector(listeners_))
            ((*listener).*handler)(static_cast<Sender&>(*this), params...);
    }

private:
    std::vector<std::shared_ptr<Listener>> listeners_;
    bool quit_ = false;
};

}  // namespace KGL
