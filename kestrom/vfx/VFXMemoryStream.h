#pragma once

#include <Eigen/Core>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <type_traits>

namespace Vlm {

// Reads the little-endian values of a file one after the other. From the first one on that isn't
// there completely, all are zero and ok() is false.
class VFXMemoryStream {
public:
    explicit VFXMemoryStream(std::span<const uint8_t> data) : data_(data) {}

    bool ok() const { return ok_; }
    bool atEnd() const { return data_.empty(); }

    template <class T>
    T read() {
        static_assert(std::is_trivially_copyable_v<T>);
        T value{};
        if (const auto bytes = readBytes(sizeof(T)); ok_)
            std::memcpy(&value, bytes.data(), sizeof(T));
        return value;
    }

    template <int Size>
    Eigen::Vector<float, Size> readVector() {
        Eigen::Vector<float, Size> vector;
        for (float& value : vector) value = read<float>();
        return vector;
    }

    Eigen::Matrix4f readMatrix() {  // row by row
        Eigen::Matrix4f matrix;
        for (int row = 0; row < 4; ++row) matrix.row(row) = readVector<4>();
        return matrix;
    }

    // Up to the first zero byte of a counted text.
    std::string readString() {
        const auto bytes = readBytes(read<uint32_t>());
        const auto* text = reinterpret_cast<const char*>(bytes.data());
        return text ? std::string(text, strnlen(text, bytes.size())) : std::string();
    }

    std::span<const uint8_t> readBytes(uint64_t count) {
        if (count > data_.size()) ok_ = false;
        if (!ok_) return data_ = {};
        const auto bytes = data_.first(count);
        data_ = data_.subspan(count);
        return bytes;
    }

private:
    std::span<const uint8_t> data_;
    bool ok_ = true;
};

}  // namespace Vlm
