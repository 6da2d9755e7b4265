/*
 * Gives tests a render system of their own and reads back what they drew. A GLDevice makes the
 * render system, a context and a command buffer; its helpers build the textures, targets and
 * programs to draw with, and pixels returns the result as plain numbers. An ErrorLines beside it
 * gathers logged errors in a list shared by the whole process, so only one should live at a time.
 */
#pragma once

#include <GLES3/gl32.h>
#include <gtest/gtest.h>

#include <mutex>
#include <string>
#include <vector>

#include "kestrom/kgl/Log.h"
#include "kestrom/kgl/RenderSystem.h"

// A render system that draws off screen, and the picture it leaves.
struct GLDevice {
    // The order of these members matters: the context needs the render system, and a command
    // buffer cannot be created before there is an active context.
    std::unique_ptr<KGL::RenderSystem> renderSystem =
        KGL::RenderSystem::Load({.moduleName = "OpenGLES3"});
    KGL::RenderContext* context =
        renderSystem->CreateRenderContext({.videoMode = {.resolution = {1, 1}}});
    KGL::CommandBuffer* commands = renderSystem->CreateCommandBuffer();

    KGL::Texture* texture(KGL::Format format, uint32_t width, uint32_t height,
                          const void* texels = nullptr) const {
        KGL::TextureDescriptor desc = KGL::Texture2DDesc(
            format, width, height, KGL::BindFlags::Sampled | KGL::BindFlags::ColorAttachment);
        desc.mipLevels = 1;
        desc.hasSampleDesc = true;
        // Nearest filtering returns whole texels, so that colours can be compared exactly.
        desc.sampleDesc.minFilter = desc.sampleDesc.magFilter = KGL::SamplerFilter::Nearest;
        if (!texels) return renderSystem->CreateTexture(desc);
        const KGL::FormatAttributes& attributes = KGL::GetFormatAttribs(format);
        // The texels are taken in the texture's own format: a 4 by 4 RGBA8 texture needs 64 bytes.
        const KGL::SrcImageDescriptor image{attributes.format, attributes.dataType, texels,
                                            KGL::GetMemoryFootprint(format, width * height)};
        return renderSystem->CreateTexture(desc, &image);
    }

    KGL::RenderTarget* target(KGL::Texture* color, uint32_t samples = 1,
                              std::vector<KGL::AttachmentDescriptor> others = {}) const {
        const KGL::Extent3D size = color->GetMipExtent(0);
        KGL::RenderTargetDescriptor desc{.resolution = {size.width, size.height},
                                         .samples = samples,
                                         .attachments = std::move(others)};
        desc.attachments.push_back({KGL::AttachmentType::Color, color});
        return renderSystem->CreateRenderTarget(desc);
    }

    KGL::ShaderProgram* program(const char* vertex, const char* fragment,
                                const KGL::VertexFormat& format = {},
                                const KGL::VertexFormat& streamOutput = {}) const {
        KGL::ShaderDescriptor desc{.type = KGL::ShaderType::Vertex,
                                   .source = vertex,
                                   .sourceType = KGL::ShaderSourceType::CodeString};
        desc.vertex.inputAttribs = format.attributes;
        desc.vertex.outputAttribs = streamOutput.attributes;
        KGL::Shader* vertexShader = renderSystem->CreateShader(desc);
        // A failed compile is reported with its log but does not stop the helper, which still goes
        // on to link.
        EXPECT_FALSE(vertexShader->HasErrors()) << vertexShader->GetReport();
        // Assigning the whole descriptor also drops the vertex attributes set above.
        desc = {.type = KGL::ShaderType::Fragment,
                .source = fragment,
                .sourceType = KGL::ShaderSourceType::CodeString};
        KGL::Shader* fragmentShader = renderSystem->CreateShader(desc);
        EXPECT_FALSE(fragmentShader->HasErrors()) << fragmentShader->GetReport();
        KGL::ShaderProgram* linked = renderSystem->CreateShaderProgram(
            KGL::ShaderProgramDesc({vertexShader, fragmentShader}));
        EXPECT_FALSE(linked->HasErrors()) << linked->GetReport();
        return linked;
    }

    // Covers the whole viewport with what the fragment shader computes, in three vertices.
    KGL::PipelineState* pass(const std::string& fragment,
                             KGL::GraphicsPipelineDescriptor desc = {}) const {
        // Vertices at (-1, -1), (3, -1) and (-1, 3) form a triangle whose long side just touches
        // the corner (1, 1). The #version line is added here because it must come first, so the
        // fragment source must not bring its own.
        desc.shaderProgram = program(
            "#version 300 es\n"
            "void main() { gl_Position = vec4(gl_VertexID == 1 ? 3 : -1,"
            "                                 gl_VertexID == 2 ? 3 : -1, 0, 1); }",
            ("#version 300 es\nprecision highp float; precision highp int;\n" + fragment).c_str());
        return renderSystem->CreatePipelineState(desc);
    }

    // Binding the target anew resolves its samples first.
    template <typename Channel = uint8_t>
    std::vector<Channel> pixels(KGL::RenderTarget& target, GLenum format = GL_RGBA,
                                GLenum type = GL_UNSIGNED_BYTE) const {
        const auto [width, height] = target.GetResolution();
        // Room for four channels per pixel, whose Channel type must match the type argument. Rows
        // run from the bottom up.
        std::vector<Channel> result(width * height * 4);
        commands->BeginRenderPass(target);
        glReadPixels(0, 0, GLsizei(width), GLsizei(height), format, type, result.data());
        commands->EndRenderPass();
        return result;
    }
};

// Collects what the GPU layer logs as errors while it lives.
class ErrorLines {
public:
    ErrorLines() {
        lines().clear();
        // The callback captures nothing, which is why the lines and the lock are static.
        KGL::Log::kgl_log_set_callback([](void*, int level, const char* format, va_list args) {
            if (level > 16) return;
            // Longer messages are cut to 1023 characters.
            char line[1024];
            vsnprintf(line, sizeof line, format, args);
            // Two threads may log at once. The lines() accessor takes no lock, so read it when
            // such threads have been joined.
            const std::lock_guard lock(mutex());
            lines().emplace_back(line);
        });
    }
    ~ErrorLines() { KGL::Log::kgl_log_set_callback(nullptr); }

    static std::vector<std::string>& lines() {
        static std::vector<std::string> collected;
        return collected;
    }

private:
    static std::mutex& mutex() {
        static std::mutex guard;
        return guard;
    }
};
