/*
 * Builds the descriptors for shaders and shader programs: one from a file name, whose extension
 * decides between text and binary, the other from a loose list of shaders, sorted into slots by
 * type. The two predicates split the source types the same way, into text and binary. No file is
 * opened here, and the descriptors keep the caller's pointers, so names and shaders must outlive
 * their use.
 */
#include "kestrom/kgl/ShaderDescriptor.h"

#include <algorithm>
#include <string_view>

namespace KGL {

bool IsShaderSourceCode(ShaderSourceType type) {
    return type == ShaderSourceType::CodeString || type == ShaderSourceType::CodeFile;
}

bool IsShaderSourceBinary(ShaderSourceType type) {
    return type == ShaderSourceType::BinaryBuffer || type == ShaderSourceType::BinaryFile;
}

ShaderDescriptor ShaderDescFromFile(ShaderType type, const char* filename, const char* entryPoint,
                                    const char* profile, uint64_t flags) {
    // The match is exact, case included: `a.frag` is text, and an extension not listed, such as
    // `spv`, means binary.
    static constexpr std::string_view kTextExtensions[] = {"hlsl", "fx",   "glsl", "vert", "tesc",
                                                           "tese", "geom", "frag", "comp", "metal"};

    ShaderDescriptor desc;
    // A string_view must not be built from a null pointer; the empty name has no dot and takes the
    // early return.
    const std::string_view name = filename ? filename : "";
    const std::size_t dot = name.rfind('.');
    // Without a dot the result is the default descriptor, with a null source and type Undefined.
    if (dot == name.npos) return desc;

    const bool isText = std::ranges::count(kTextExtensions, name.substr(dot + 1)) != 0;
    desc.type = type;
    desc.source = filename;
    desc.sourceType = isText ? ShaderSourceType::CodeFile : ShaderSourceType::BinaryFile;
    desc.entryPoint = entryPoint;
    desc.profile = profile;
    desc.flags = flags;
    return desc;
}

ShaderProgramDescriptor ShaderProgramDesc(const std::vector<Shader*>& shaders) {
    ShaderProgramDescriptor desc;
    for (Shader* shader : shaders) {
        // Null entries are skipped, so optional stages can be passed as they are. Of two shaders
        // of one type the later wins.
        if (!shader) continue;
        switch (shader->GetType()) {
            case ShaderType::Undefined:
                break;
            case ShaderType::Vertex:
                desc.vertexShader = shader;
                break;
            case ShaderType::TessControl:
                desc.tessControlShader = shader;
                break;
            case ShaderType::TessEvaluation:
                desc.tessEvaluationShader = shader;
                break;
            case ShaderType::Geometry:
                desc.geometryShader = shader;
                break;
            case ShaderType::Fragment:
                desc.fragmentShader = shader;
                break;
            case ShaderType::Compute:
                desc.computeShader = shader;
                break;
        }
    }
    return desc;
}

}  // namespace KGL
