#pragma once

#include <Eigen/Core>
#include <array>
#include <map>
#include <memory>
#include <string>
#include <variant>

#include "kestrom/core/UniqueIdHelper.h"

namespace Vlm {

struct VFXBitmap;

using VFXValue = std::variant<int, float, Eigen::Vector2f, Eigen::Vector3f, Eigen::Vector4f,
                              Eigen::Matrix4f, std::shared_ptr<VFXBitmap>>;

// A program with the values that it is drawn with next.
class VFXShader : public KGL::UniqueIdHelper<VFXShader> {
public:
    VFXShader(std::string vertexText, std::string fragmentText)
        : vertexText(std::move(vertexText)), fragmentText(std::move(fragmentText)) {}

    // Values of different kinds don't replace each other, even under the same name.
    void setParameter(const std::string& name, VFXValue value) {
        auto& kind = parameters_[value.index()];
        if (!kind.insert_or_assign(name, Parameter{std::move(value), true}).second) return;
        // A new name moves others to new places, which for pictures are texture units.
        for (auto& [_, parameter] : kind) parameter.changed = true;
    }

    // Calls visit(name, value, place) for every value, or only for those set since the last visit:
    // kind by kind in the order above, then by name. The place counts within the kind.
    template <class Visit>
    void visitParameters(bool onlyChanged, Visit&& visit) {
        for (auto& kind : parameters_) {
            int place = 0;
            for (auto& [name, parameter] : kind) {
                if (parameter.changed || !onlyChanged) visit(name, parameter.value, place);
                parameter.changed = false;
                ++place;
            }
        }
    }

    const std::string vertexText;
    const std::string fragmentText;
    // How it meets what is in the target, see getRenderState().
    std::map<int, uint8_t> renderStates{{0, 2}, {1, 1}};

private:
    struct Parameter {
        VFXValue value;
        bool changed;
    };
    std::array<std::map<std::string, Parameter>, std::variant_size_v<VFXValue>> parameters_;
};

}  // namespace Vlm
