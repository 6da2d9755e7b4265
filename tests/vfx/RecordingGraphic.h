/*
 * Stands in for the GPU in scene tests and turns draws into lines of text that can be compared.
 * Creating a resource gives it a handle and a readable name; state calls gather the target,
 * program, textures and values; draw() joins them into a line, and takeDraws() hands the lines
 * over. Uniform values belong to the program chosen last, and a sampler takes its texture's name
 * at once, so the program must be set and the texture bound before setUniform().
 */
#pragma once

#include <cstdio>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "kestrom/vfx/VlmGraphicApi.h"

// Writes down what a scene draws, a line for each draw: where to, what was cleared before, the
// program (fixtures use a name as its text) and the values that it has then.
//
//     "64x32 cleared 0 0 1 1: tint color=1 0 0 1 picture=<7>"
class RecordingGraphic : public Vlm::VlmGraphicApi {
public:
    // Empties the list, so the next call returns just the draws made since this one.
    std::vector<std::string> takeDraws() { return std::exchange(draws_, {}); }
    std::set<std::string> refused;  // programs that don't compile
    bool writesUserParams = false;
    // Not lowered by deletion; a test compares two readings to see whether anything was made
    // again.
    int made = 0;  // things on the GPU so far

    bool hasGpuResource(Vlm::GpuResType type, uint32_t id) const override {
        // True also for a program that was refused: it has an entry, with handle 0. That tells a
        // failed attempt from none.
        return handles_.contains({type, id});
    }
    uint32_t getGpuResHandle(Vlm::GpuResType type, uint32_t id) const override {
        const auto it = handles_.find({type, id});
        return it != handles_.end() ? it->second : 0;
    }
    void deleteGpuResource(Vlm::GpuResType type, uint32_t id) override {
        handles_.erase({type, id});
    }
    // The names and values of old handles stay, but whatever is made afterwards gets new handles
    // and starts without values.
    void deleteAll() { handles_.clear(); }

    uint32_t updateMesh(uint32_t id, const KGL::VertexFormat& format, const Vlm::VlmMeshData& data,
                        bool) override {
        return make(Vlm::GpuResType::mesh, id, std::to_string(data.vertexCount));
    }
    uint32_t createShaderProgram(uint32_t id, const std::string& vertexText, const std::string&,
                                 const Vlm::VlmPipelineState&) override {
        const uint32_t handle = make(Vlm::GpuResType::shader, id, vertexText);
        // A refused program has already been counted in made, and its zero makes make() count
        // again if it is tried a second time.
        return refused.contains(vertexText) ? handles_[{Vlm::GpuResType::shader, id}] = 0 : handle;
    }
    uint32_t createCanvas(uint32_t id, const Vlm::VlmCanvasInfo& info) override {
        return make(Vlm::GpuResType::canvas, id,
                    std::to_string(info.size.width) + "x" + std::to_string(info.size.height));
    }
    uint32_t getCanvasColorAttachment(uint32_t id) const override {
        // The canvas's own handle, so a sampler that reads the canvas shows its size, as in
        // <16x16>.
        return getGpuResHandle(Vlm::GpuResType::canvas, id);
    }
    uint32_t updateTexture(uint32_t id, const Vlm::VlmTextureData& data, bool) override {
        return make(Vlm::GpuResType::texture, id, std::to_string(data.bytes) + " bytes");
    }

    void beginDraw() override { textures_.clear(); }
    void setCanvas(uint32_t handle) override { target_ = nameOf(handle); }
    void clearDepth(float) override {}
    void clearColor(const KGL::Color<float, 4>& color) override {
        // Has to follow setCanvas(), which replaces the whole text.
        target_ += " cleared " + text(color.Ptr(), 4);
    }
    void setPipelineState(uint32_t shader, const Vlm::VlmPipelineState&) override {
        program_ = shader;
    }
    void setMesh(uint32_t) override {}
    void setUniform(const std::string& name, KGL::UniformType type, const void* value,
                    uint32_t bytes) override {
        if (name == "aspect") return;
        if (name == "userParamsAdjust" && !writesUserParams) return;
        const bool whole = type == KGL::UniformType::Sampler || type == KGL::UniformType::Int1;
        // A sampler's value is a texture unit. The name is looked up now, so binding another
        // texture to the unit later does not change the line.
        values_[program_][name] = type == KGL::UniformType::Sampler
                                      ? "<" + textures_[*static_cast<const int*>(value)] + ">"
                                  : whole ? std::to_string(*static_cast<const int*>(value))
                                          : text(static_cast<const float*>(value), bytes / 4);
    }
    void bindTexture(uint32_t handle, int unit) override { textures_[unit] = nameOf(handle); }
    void draw(uint32_t, uint32_t) override {
        std::string line = target_ + ": " + names_[program_];
        // The map sorts by name, so the order in a line does not depend on the order of the
        // setUniform() calls.
        for (const auto& [name, value] : values_[program_]) line += " " + name + "=" + value;
        draws_.push_back(line);
        // Cuts off the part about clearing: "64x32 cleared 0 0 1 1" becomes "64x32" for the next
        // draw to the same target.
        target_ = target_.substr(0, target_.find(' '));
    }
    void endDraw() override {}
    float getCanvasAspect() const override { return 1; }

private:
    uint32_t make(Vlm::GpuResType type, uint32_t id, const std::string& name) {
        uint32_t& handle = handles_[{type, id}];
        // An id that is updated keeps its handle and does not count as made. Starting at 1001
        // keeps these handles apart from the small numbers that tests use for the host's textures.
        if (!handle) handle = 1000 + ++made;
        names_[handle] = name;
        return handle;
    }
    std::string nameOf(uint32_t handle) const {
        const auto it = names_.find(handle);
        // Handles that were not made here, such as the host's, are shown as plain numbers.
        return it != names_.end() ? it->second : std::to_string(handle);
    }
    static std::string text(const float* values, int count) {
        std::string text;
        for (int i = 0; i < count; ++i) {
            char number[32];
            // Adding 0 turns -0 into 0, which would otherwise be printed with its sign.
            std::snprintf(number, sizeof number, "%s%.4g", i ? " " : "", values[i] + 0.f);
            text += number;
        }
        return text;
    }

    std::map<std::pair<Vlm::GpuResType, uint32_t>, uint32_t> handles_;
    std::map<uint32_t, std::string> names_;
    std::map<uint32_t, std::map<std::string, std::string>> values_;  // programs keep theirs
    std::map<int, std::string> textures_;
    std::vector<std::string> draws_;
    std::string target_;
    uint32_t program_ = 0;
};
