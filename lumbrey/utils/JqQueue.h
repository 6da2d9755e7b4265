#pragma once

#include <algorithm>
#include <optional>
#include <vector>

// First in, first out.
template <class Element>
class JqQueue {
public:
    void enterQueue(Element element) { array.push_back(std::move(element)); }

    // The front element, which leaves the queue with all that equal it.
    std::optional<Element> deQueue() {
        const std::optional<Element> first = front();
        if (first) std::erase(array, *first);
        return first;
    }
    std::optional<Element> front() const {
        return array.empty() ? std::nullopt : std::optional(array.front());
    }
    size_t size() const { return array.size(); }
    bool isEmpty() const { return array.empty(); }

    std::vector<Element> array;
};
