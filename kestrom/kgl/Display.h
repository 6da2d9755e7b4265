/*
 * Gives callers one interface to a screen and its modes; each call of InstantiatePrimary() makes a
 * new object that the caller owns.
 */
#pragma once

#include <memory>
#include <vector>

#include "kestrom/core/Interface.h"
#include "kestrom/kgl/Geometry.h"
#include "kestrom/kgl/VideoMode.h"

namespace KGL {

// A screen of the device.
class Display : public Identified<kDisplay, Interface> {
public:
    static std::unique_ptr<Display> InstantiatePrimary();

    virtual bool IsPrimary() const = 0;
    virtual Offset2D GetOffset() const = 0;
    virtual DisplayModeDescriptor GetDisplayMode() const = 0;
    virtual std::vector<DisplayModeDescriptor> GetSupportedDisplayModes() const = 0;
    // HostDisplay refuses every mode with false, so callers have to go on with GetDisplayMode().
    virtual bool SetDisplayMode(const DisplayModeDescriptor& mode) = 0;
    virtual bool ResetDisplayMode() = 0;
};

}  // namespace KGL
