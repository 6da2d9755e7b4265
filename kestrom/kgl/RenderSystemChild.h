#pragma once

#include "kestrom/core/Interface.h"
#include "kestrom/core/UniqueIdHelper.h"

namespace KGL {

class RenderSystem;

// Everything that a render system creates. It lives until it is given back with
//     object->GetRenderSystem()->Release(*object);
class RenderSystemChild : public Identified<kRenderSystemChild, Interface> {
public:
    explicit RenderSystemChild(RenderSystem* renderSystem) : renderSystem_(renderSystem) {}

    RenderSystem* GetRenderSystem() const { return renderSystem_; }
    virtual uint32_t GetUniqueID() const = 0;
    // Back ends that can label their objects for debugging do so.
    virtual void SetName(const char* /*name*/) {}

private:
    RenderSystem* renderSystem_;
};

// One kind T of such objects, numbered among themselves.
template <class T, InterfaceID Id, class Base = RenderSystemChild>
class Numbered : public Identified<Id, Base> {
public:
    using Identified<Id, Base>::Identified;
    uint32_t GetUniqueID() const override { return id_.GetID(); }

private:
    UniqueIdHelper<T> id_;
};

}  // namespace KGL
