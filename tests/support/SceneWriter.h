/*
 * Builds a binary scene file in memory and writes it out. SceneBytes packs values one behind the
 * other without padding. SceneFrame adds drawing commands to such bytes, and SceneWriter collects
 * typed objects, of which a frame is one. Meshes, shaders and the like are added first, because
 * the commands name them by the ids that adding them returns. At the end content() lays out
 * header, object table and payloads.
 */
#pragma once

#include <Eigen/Core>
#include <cstdint>
#include <cstring>
#include <fstream>
#include <string>
#include <string_view>
#include <vector>

// Bytes as scene files have them.
class SceneBytes {
public:
    // The static type of each argument decides how many bytes it takes, so callers cast where the
    // width matters: uint32_t(0) takes four bytes, uint64_t(0) eight. The fold goes from left to
    // right, which is the order in the file.
    template <class... Values>
    SceneBytes& put(const Values&... values) {
        (append(values), ...);
        return *this;
    }

    std::string bytes;

private:
    // The bytes go in as they lie in memory, in the byte order of the machine.
    template <class Number>
    requires std::is_arithmetic_v<Number>
    void append(Number value) { bytes.append(reinterpret_cast<const char*>(&value), sizeof value); }
    template <int Rows, int Columns>
    void append(const Eigen::Matrix<float, Rows, Columns>& values) {  // row by row
        // Eigen stores matrices by columns unless told otherwise, so copying the memory would
        // write them transposed.
        for (int row = 0; row < Rows; ++row) {
            for (int column = 0; column < Columns; ++column) append(values(row, column));
        }
    }
    // The length counts the closing zero: "uv" becomes 3, 'u', 'v', 0, and an empty text 1, 0.
    void append(std::string_view text) {
        append(uint32_t(text.size() + 1));
        bytes.append(text).push_back('\0');
    }
    void append(const char* text) { append(std::string_view(text)); }
    // Goes in bare, without a length. Who needs one writes it first, as command() does.
    void append(const SceneBytes& more) { bytes += more.bytes; }
};

// The commands of one frame.
class SceneFrame : public SceneBytes {
public:
    struct Particle {
        Eigen::Vector3f position;
        float angle, size;
        Eigen::Vector4f color;
    };

    // The size counts the payload alone: drawMesh() adds 24 bytes, which are type 1, size 8 and
    // the mesh's id. It returns the frame and not what put() returns, so that further commands can
    // be chained.
    SceneFrame& command(uint64_t type, const SceneBytes& payload) {
        put(type, uint64_t(payload.bytes.size()), payload);
        return *this;
    }

    SceneFrame& drawMesh(uint64_t mesh) { return command(1, SceneBytes().put(mesh)); }
    // The values are those of the parameters that the shader declares, in that order.
    template <class... Values>
    SceneFrame& changeShader(uint64_t shader, const Values&... values) {
        // Nothing in the payload tells the number or types of the values. A double in place of a
        // float would displace all that follow.
        return command(2, SceneBytes().put(shader, values...));
    }
    SceneFrame& beginCanvas(uint64_t canvas, uint32_t width, uint32_t height,
                            const Eigen::Vector4f& background) {
        return command(3, SceneBytes().put(canvas, width, height, background));
    }
    SceneFrame& endCanvas() { return command(4, {}); }
    SceneFrame& imageSlot(int32_t slot, const char* parameter) {
        return command(5, SceneBytes().put(slot, parameter));
    }
    SceneFrame& canvasSlot(uint64_t canvas, const char* parameter) {
        return command(6, SceneBytes().put(canvas, parameter));
    }
    SceneFrame& drawParticles(const std::vector<Particle>& particles,
                              const Eigen::Matrix4f* system = nullptr) {
        SceneBytes payload;
        // Without a system the matrix is zero and the number behind it 1, otherwise 0. These 76
        // bytes are followed by 36 for each particle, so two particles make 148.
        payload.put(system ? *system : Eigen::Matrix4f(Eigen::Matrix4f::Zero()),
                    int32_t(system ? 0 : 1), int32_t(0), int32_t(particles.size()));
        for (const auto& [position, angle, size, color] : particles) {
            payload.put(position, angle, size, color);
        }
        return command(7, payload);
    }

    struct Text {
        int32_t slot = 111;
        float size = 1;
        int32_t alignment = 1;
        uint64_t shader = 0;
        Eigen::Matrix4f first = Eigen::Matrix4f::Identity();
        Eigen::Matrix4f second = Eigen::Matrix4f::Identity();
        float start = 0, duration = 1, overlap = 0;
        int32_t order = 1;
        std::vector<uint64_t> clips;
    };
    SceneFrame& drawText(const Text& text) {
        SceneBytes payload;
        // The fields stand in the order of the struct. The number of clips precedes the clips, and
        // a zero ends the payload.
        payload.put(text.slot, text.size, text.alignment, text.shader, text.first, text.second,
                    text.start, text.duration, text.overlap, text.order,
                    int32_t(text.clips.size()));
        for (const uint64_t clip : text.clips) payload.put(clip);
        return command(8, payload.put(int32_t(0)));
    }
};

// Composes scene files: no tool that writes them is at hand.
class SceneWriter {
public:
    // The constructor adds an object itself, which takes id 1. The first one that a caller adds
    // therefore gets 2.
    explicit SceneWriter(float frameRate, uint16_t minorVersion = 3) : minor_(minorVersion) {
        add(1, SceneBytes().put(uint32_t(0), frameRate));
    }

    // All answer the object's id.
    uint64_t add(uint64_t type, const SceneBytes& payload) {
        objects_.push_back({type, payload.bytes});
        return objects_.size();
    }

    struct Vertex {
        float x, y, z, u, v;
    };
    uint64_t addMesh(const std::vector<Vertex>& vertices, const std::vector<uint32_t>& indices) {
        SceneBytes payload;
        // A header of 32 counts: the vertices at 0 and 4, the indices at 12, zeros elsewhere. For
        // addSquare() these are 4, 4 and 6, and then come 4 * 20 bytes of vertices and 6 * 4 of
        // indices.
        for (int i = 0; i < 32; ++i) {
            const bool perVertex = i == 0 || i == 4;
            payload.put(uint32_t(perVertex ? vertices.size() : i == 12 ? indices.size() : 0));
        }
        for (const auto& [x, y, z, u, v] : vertices) payload.put(x, y, z, u, v);
        for (const uint32_t index : indices) payload.put(index);
        return add(2, payload);
    }
    // From -1 to 1.
    uint64_t addSquare() {
        // Two triangles, both counterclockwise, that share the diagonal from lower left to upper
        // right.
        return addMesh({{-1, -1, 0, 0, 0}, {1, -1, 0, 1, 0}, {1, 1, 0, 1, 1}, {-1, 1, 0, 0, 1}},
                       {0, 1, 2, 0, 2, 3});
    }

    // The lowest row comes first. Formats are the codes of the file: 2 is RGBA.
    uint64_t addTexture(int32_t width, int32_t height, int32_t format, const std::string& pixels,
                        int32_t filter = 1, int32_t wrap = 0) {
        SceneBytes payload;
        payload.put(0, 0, 0, width, height, 0, filter, wrap, format, int32_t(pixels.size()));
        // Not by put(), which would treat the pixels as a text and add a length and a closing
        // zero. Their size is already the last number of the header.
        payload.bytes += pixels;
        return add(3, payload);
    }

    // The numbers of these go into the file, from 0 for Float to 6 for Color, so their order must
    // stay.
    enum Type { Float, Float2, Float3, Float4, Texture2D, Matrix4x4, Color };
    // It blends by the two factors: 1, 5 for colours that are multiplied by alpha.
    uint64_t addShader(const char* vertexText, const char* fragmentText,
                       const std::vector<std::pair<const char*, Type>>& parameters,
                       int32_t source = 1, int32_t target = 5) {
        SceneBytes payload;
        payload.put(uint64_t(0), "a shader", 0, 0, 1, source, target);
        // Fills the five numbers before it up to 16.
        for (int i = 5; i < 16; ++i) payload.put(0);
        payload.put(int32_t(parameters.size()));
        for (const auto& [name, type] : parameters) payload.put(name, int32_t(type));
        for (int i = 0; i < 32; ++i) payload.put(int32_t(i < 2));
        return add(4, payload.put(vertexText, fragmentText));
    }

    // Matrices over time, as characters of a text move by.
    uint64_t addClip(float length, const std::vector<Eigen::Matrix4f>& matrices) {
        SceneBytes payload;
        // The second value is matrices per unit of length: 50 matrices over a length of 2 give 25.
        // It is a float division, so it keeps fractions and takes four bytes; the length must not
        // be 0.
        payload.put(length, matrices.size() / length, 0, int32_t(matrices.size()), 1, uint64_t(0),
                    "animationMatrix", 5);
        for (const Eigen::Matrix4f& matrix : matrices) payload.put(matrix);
        return add(10, payload);
    }

    // Copies the commands, so what is added to the frame afterwards isn't in the file.
    void addFrame(const SceneFrame& commands) {
        add(8, SceneBytes().put(0.f, int32_t(0), commands));
    }

    std::string content() const {
        SceneBytes file;
        file.bytes = "KzFX";
        file.put(uint16_t(1), minor_, uint16_t(0), uint16_t(0), int32_t(objects_.size()));
        // Pads the 16 bytes written so far with zeros to the full header.
        file.bytes.resize(1024);
        uint64_t position = 0, id = 0;
        // An entry has 64 bytes: four numbers of eight bytes, then 32 zeros. Positions count from
        // the start of the payloads, not of the file: the first is 0, the second the size of the
        // first payload.
        for (const auto& [type, payload] : objects_) {
            file.put(++id, type, position, uint64_t(payload.size()));
            file.bytes.append(32, '\0');
            position += payload.size();
        }
        // In the same order as the table, or its positions would point to the wrong payloads.
        for (const auto& [type, payload] : objects_) file.bytes += payload;
        return file.bytes;
    }

    std::string write(const std::string& path) const {
        // The stream is a temporary that closes at the end of this statement, so the file is
        // complete when the path is returned.
        std::ofstream(path, std::ios::binary) << content();
        return path;
    }

private:
    struct Object {
        uint64_t type;
        std::string payload;
    };
    const uint16_t minor_;
    // An object's id is its index plus one, so objects are only ever appended.
    std::vector<Object> objects_;
};
