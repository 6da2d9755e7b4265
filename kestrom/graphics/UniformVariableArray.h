#pragma once

#include <Eigen/Core>
#include <map>
#include <string>
#include <type_traits>

#include "kestrom/kgl/CommandBuffer.h"
#include "kestrom/kgl/UniformType.h"

namespace duzevuzuve {

class KGLShaderProgram;

// A value that a shader reads under a name.
class UniformValue {
public:
    virtual ~UniformValue() = default;
    virtual const void* getData() const = 0;
    virtual uint32_t getSize() const = 0;  // bytes
    virtual KGL::UniformType getFormat() const = 0;
};

// One number, vector or matrix; zero unless given.
template <class T, KGL::UniformType type>
class UniformValueNormal : public UniformValue {
public:
    UniformValueNormal(const T& initial = zero()) : value(initial) {}

    const void* getData() const override { return &value; }
    uint32_t getSize() const override { return sizeof(T); }
    KGL::UniformType getFormat() const override { return type; }

    T value;

private:
    static T zero() {
        if constexpr (std::is_arithmetic_v<T>) {
            return 0;
        } else {
            return T::Zero();
        }
    }
};

template <class T, KGL::UniformType type>
using UniformValueMatrix = UniformValueNormal<T, type>;

// A sampler's value is the number of the texture slot it reads.
using UniformSampler = UniformValueNormal<int, KGL::UniformType::Sampler>;
using UniformInt = UniformValueNormal<int, KGL::UniformType::Int1>;
using UniformFloat = UniformValueNormal<float, KGL::UniformType::Float1>;
using UniformFloat2 = UniformValueMatrix<Eigen::Vector2f, KGL::UniformType::Float2>;
using UniformFloat3 = UniformValueMatrix<Eigen::Vector3f, KGL::UniformType::Float3>;
using UniformFloat4 = UniformValueMatrix<Eigen::Vector4f, KGL::UniformType::Float4>;
using UniformMatrix2 = UniformValueMatrix<Eigen::Matrix2f, KGL::UniformType::Float2x2>;
using UniformMatrix3 = UniformValueMatrix<Eigen::Matrix3f, KGL::UniformType::Float3x3>;
using UniformMatrix4 = UniformValueMatrix<Eigen::Matrix4f, KGL::UniformType::Float4x4>;

// The named uniforms of a painter. It points to the painter's members, which it doesn't own.
class UniformVariableArray {
public:
    void addUniformValue(std::string name, UniformValue* value);

    // Names that the program lacks are skipped.
    void setUniformValues(KGL::CommandBuffer* commands, KGLShaderProgram* program) const;

private:
    std::map<std::string, UniformValue*> values_;
};

}  // namespace duzevuzuve
