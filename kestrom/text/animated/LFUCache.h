#pragma once

#include <algorithm>
#include <cstddef>
#include <map>

// Keeps the values that are asked for most often; among equals, those asked for last.
template <class Key, class Value>
class LFUCache {
public:
    explicit LFUCache(size_t capacity) : capacity_(capacity) {}

    // What make() answers, which is only called for a new key. Stays valid until the next call.
    template <class Make>
    const Value& get(const Key& key, Make&& make) {
        auto item = items_.find(key);
        if (item == items_.end()) {
            ++misses_;
            if (items_.size() >= capacity_) evict();
            item = items_.emplace(key, Item{make()}).first;
        }
        ++item->second.uses;
        item->second.lastUse = ++now_;
        return item->second.value;
    }
    void clear() { items_.clear(); }
    size_t getMisses() const { return misses_; }

private:
    struct Item {
        Value value;
        size_t uses = 0;
        size_t lastUse = 0;
    };

    void evict() {
        items_.erase(std::min_element(items_.begin(), items_.end(), [](auto& a, auto& b) {
            return std::pair(a.second.uses, a.second.lastUse) <
                   std::pair(b.second.uses, b.second.lastUse);
        }));
    }

    const size_t capacity_;
    std::map<Key, Item> items_;
    size_t misses_ = 0;
    size_t now_ = 0;
};
