/*
 * Guards the settings with one lock: setLoop takes it alone, while the getters share it and return
 * copies, which later changes don't touch.
 */
#include "kestrom/media/clip/SourceSettingApplyer.h"

#include <mutex>

namespace duzevuzuve {

void SourceSettingApplyer::setLoop(bool loop) {
    std::lock_guard lock(settingLock_);
    settings_.loop = loop;
}

AVTimeRange SourceSettingApplyer::getTrimRange() const {
    std::shared_lock lock(settingLock_);
    return settings_.trimRange;
}

std::string SourceSettingApplyer::getVariantSpeed() const {
    std::shared_lock lock(settingLock_);
    return settings_.variableSpeed;
}

SourceSettingAttribute SourceSettingApplyer::getSettingAttr() const {
    std::shared_lock lock(settingLock_);
    return settings_;
}

}  // namespace duzevuzuve
