#pragma once

#include <optional>
#include <type_traits>
#include <vector>

// Last in, first out.
template <class Element>
class JqStack {
public:
    // A null pointer is ignored.
    void push(Element element) {
        if constexpr (requires { typename Element::element_type; } || std::is_pointer_v<Element>)
            if (!element) return;
        stackArray.push_back(std::move(element));
    }
    std::optional<Element> pop() {
        const std::optional<Element> last = top();
        if (last) stackArray.pop_back();
        return last;
    }
    std::optional<Element> top() const {
        return stackArray.empty() ? std::nullopt : std::optional(stackArray.back());
    }
    size_t size() const { return stackArray.size(); }
    bool isEmpty() const { return stackArray.empty(); }
    void clear() { stackArray.clear(); }

    std::vector<Element> stackArray;
};
