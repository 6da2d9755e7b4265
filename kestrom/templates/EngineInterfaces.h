#pragma once

#include "kestrom/templates/EngineSlot.h"

// What the app's classes ask of the template engines: each by its id, of effects and transitions
// alike.

namespace duzevuzuve {

class Engine23Common {  // "eng23common"
public:
    // Immediately reads the file on this thread, else the render thread does.
    virtual void setVideoFxFile(const std::string& path, bool immediate) = 0;
};

}  // namespace duzevuzuve

namespace Engine2 {

class Engine2Common {  // "eng2common"
public:
    virtual void setWebpFile(const std::string& path, bool loop) = 0;
};

}  // namespace Engine2

namespace Engine3 {

class Engine3Common {  // "engine3common"
public:
    virtual void setSlotInfo(EngineSlots slots) = 0;
    virtual void setSolidSlotColor(int slot, const Eigen::Vector4f& color) = 0;
    virtual bool hasUserSlots() const = 0;

    virtual void setConfigPath(const std::string& path) = 0;
    virtual int getUserParamsCount() const = 0;
    virtual std::string getParamsTitle(int index, const std::string& language) const = 0;
    virtual void setUserEffectAdjust(int index, float value) = 0;
    virtual void resetUserParams() = 0;
};

class Engine3Subtitle {  // "aeTextSticker"
public:
    virtual int getDefaultConfigInt(int text, const std::string& key) const = 0;
    virtual Eigen::Vector4f getDefaultConfigVec4(int text, const std::string& key) const = 0;
    virtual std::string getDefaultConfigString(int text, const std::string& key) const = 0;
};

}  // namespace Engine3
