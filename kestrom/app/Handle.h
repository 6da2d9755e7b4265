#pragma once

#include <memory>
#include <utility>

// What the app holds of an object of the engine. The engine owns the object and may drop it at any
// time; from then on each call changes nothing and returns an empty value. So does a handle that
// was made without an object. Two handles may stand for one object.
template <class Object>
class Handle {
public:
    Handle() = default;
    explicit Handle(std::weak_ptr<Object> object) : object_(std::move(object)) {}
    Handle(const Handle&) = delete;
    Handle& operator=(const Handle&) = delete;
    virtual ~Handle() = default;

    // The engine's object, for other classes of this layer.
    const std::weak_ptr<Object>& getNdk() const { return object_; }

protected:
    // f's answer for the object; without one `gone`, or the answer's zero. The object lives as long
    // as f runs.
    template <class Answer, class F>
    Answer ask(Answer gone, F f) const {
        const auto object = object_.lock();
        return object ? Answer(f(*object)) : gone;
    }
    template <class F>
    auto ask(F f) const {
        return ask(decltype(f(std::declval<Object&>()))(), f);
    }
    template <class F>
    void tell(F f) const {
        if (const auto object = object_.lock()) f(*object);
    }
    // A handle on a part of the object: made from find's answer on the first request, then kept.
    template <class Part, class F>
    std::shared_ptr<Part> keep(std::shared_ptr<Part>& kept, F find) const {
        if (!kept) tell([&](Object& object) { kept = std::make_shared<Part>(find(object)); });
        return kept;
    }

private:
    const std::weak_ptr<Object> object_;
};
