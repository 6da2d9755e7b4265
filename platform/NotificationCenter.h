#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>

#include "platform/Export.h"

namespace platform {

// Lets any part of the app hear of something by its name, on the thread that it happens on. Main
// thread only.
class PLATFORM_API NotificationCenter {
public:
    using UserInfo = std::map<std::string, bool>;
    using Observer = std::function<void(const UserInfo&)>;

    // Until the returned object is released.
    [[nodiscard]] static std::shared_ptr<void> addObserver(const std::string& name,
                                                           Observer observer);
    static void post(const std::string& name, const UserInfo& info);
};

}  // namespace platform
