#pragma once

#include <algorithm>
#include <atomic>
#include <memory>
#include <optional>
#include <shared_mutex>
#include <unordered_set>
#include <utility>
#include <vector>

namespace duzevuzuve {

// A list of shared objects that is edited under its owner's lock, with a version that counts the
// edits.
template <class T>
struct SharedList {
    std::vector<std::shared_ptr<T>> items;
    std::atomic<uint32_t> version = 0;

    // Ends every edit: tells the items their positions, from the first changed one on.
    void renumber(int first = 0) {
        for (int i = first; i < int(items.size()); ++i) items[i]->setIndex(i);
        ++version;
    }
};

// A render thread's own copy of such a list. What was removed from the list lives until the copy is
// refreshed, and is handed over then to be cleaned up on this thread.
template <class T>
class RenderSnapshot {
public:
    using Items = std::vector<std::shared_ptr<T>>;

    auto begin() const { return items_.begin(); }
    auto end() const { return items_.end(); }
    bool isStale(const SharedList<T>& list) const { return version_ != list.version; }

    // Returns the items that are gone.
    Items refresh(const SharedList<T>& list, std::shared_mutex& mutex) {
        if (!isStale(list)) return {};
        Items old = std::move(items_);
        {
            std::shared_lock lock(mutex);
            items_ = list.items;
            version_ = list.version;
        }
        std::unordered_set<const T*> kept;
        for (auto& item : items_) kept.insert(item.get());
        std::erase_if(old, [&](auto& item) { return kept.contains(item.get()); });
        return old;
    }

    // Empties the copy, before the render thread ends.
    Items release() {
        version_.reset();
        return std::exchange(items_, {});
    }

private:
    Items items_;
    std::optional<uint32_t> version_;
};

}  // namespace duzevuzuve
