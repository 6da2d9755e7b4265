/*
 * Keeps observers by name but owns none: the map has weak pointers, and the object returned by
 * addObserver keeps the function alive.
 */
#include "platform/NotificationCenter.h"

#include <vector>

namespace platform {

namespace {

std::multimap<std::string, std::weak_ptr<NotificationCenter::Observer>>& observers() {
    static std::multimap<std::string, std::weak_ptr<NotificationCenter::Observer>> observers;
    return observers;
}

}  // namespace

std::shared_ptr<void> NotificationCenter::addObserver(const std::string& name, Observer observer) {
    // Releasing an observer leaves its entry behind, which is cleared here.
    std::erase_if(observers(), [](const auto& entry) { return entry.second.expired(); });
    auto added = std::make_shared<Observer>(std::move(observer));
    observers().emplace(name, added);
    return added;
}

// An observer may add and remove others.
void NotificationCenter::post(const std::string& name, const UserInfo& info) {
    const auto [begin, end] = observers().equal_range(name);
    // Copied first, as an observer that adds another may erase entries. One released during the
    // round is skipped; one added waits for the next post.
    std::vector<std::weak_ptr<Observer>> told;
    for (auto entry = begin; entry != end; ++entry) told.push_back(entry->second);
    for (const auto& observer : told)
        if (const auto alive = observer.lock()) (*alive)(info);
}

}  // namespace platform
