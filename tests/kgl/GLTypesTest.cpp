/*
 * Checks the edges of the translation between KGL and OpenGL values, the lines logged for GL
 * errors and the parsing of version strings. The mapping functions are called without a device,
 * while the error test needs one because it provokes a real GL error.
 */
#include "kestrom/kgl/gles/GLTypes.h"

#include "kestrom/kgl/gles/GLError.h"
#include "tests/kgl/GLFixture.h"

using namespace KGL;

// Values that no table lists: some have a stand-in, the others are refused by name.
TEST(GLTypes, ValuesBeyondTheTables) {
    EXPECT_EQ(GLTypes::Map(CompareOp(9)), GLenum(GL_LESS));
    EXPECT_EQ(GLTypes::Map(BlendArithmetic(9)), GLenum(GL_FUNC_ADD));
    EXPECT_EQ(GLTypes::ToColorAttachment(8), 0u);
    // Face 7 gives the face at index 1, which is 7 modulo 6.
    EXPECT_EQ(GLTypes::ToTextureCubeMap(7), GLenum(GL_TEXTURE_CUBE_MAP_NEGATIVE_X));
    EXPECT_EQ(GLTypes::ToPrimitiveMode(PrimitiveTopology::Patches32), 0u);
    // The same format makes MapFormat throw below; the OrZero variant lets a caller ask first.
    EXPECT_EQ(GLTypes::FormatMapOrZero(Format::RG16SNorm), 0u);
    EXPECT_EQ(GLTypes::UnmapFormat(0x1234), Format::Undefined);

    const struct {
        // The lambdas capture nothing, so they convert to plain function pointers.
        void (*call)();
        const char* message;
    } refusals[] = {
        {[] { GLTypes::MapFormat(Format::RG16SNorm); },
         "failed to map <KGL::Format> to OpenGL parameter"},
        {[] { GLTypes::Map(DataType::Float64); },
         "failed to map <KGL::DataType> to OpenGL parameter"},
        {[] { GLTypes::Map(SamplerFilter::Linear, SamplerFilter(2)); },
         "failed to map <KGL::Min/MipMap SamplerFilter> to OpenGL parameter"},
        {[] { GLTypes::ToDrawMode(PrimitiveTopology::LineListAdjacency); },
         "failed to map <KGL::PrimitiveTopology> to OpenGL parameter"},
        {[] { GLTypes::UnmapDataType(GL_FIXED); },
         "failed to unmap <KGL::DataType> from OpenGL parameter"},
    };
    for (const auto& [call, message] : refusals) {
        try {
            call();
            // Does not end the test, so the remaining refusals are still tried. An exception of
            // another type would escape the loop and fail the test.
            ADD_FAILURE() << "accepted instead of: " << message;
        } catch (const std::invalid_argument& error) {
            EXPECT_STREQ(error.what(), message);
        }
    }
}

TEST(GLError, NamesWhatFailed) {
    const ErrorLines errors;
    const GLDevice device;
    // OpenGL ES has no such capability, so this raises a real GL_INVALID_ENUM. The macro logs the
    // text of the statement, semicolon included.
    KGL_CHECK(glEnable(GL_TEXTURE_2D));
    // The status equals the expected one, so nothing is logged.
    GLThrowIfFailed(GL_FRAMEBUFFER_COMPLETE, GL_FRAMEBUFFER_COMPLETE, "fine");
    // These two failures are logged, not thrown, or the next line would never run. A null text
    // gets the general wording, and a code without a name is printed as eight hex digits.
    GLThrowIfFailed(GL_INVALID_FRAMEBUFFER_OPERATION, 0, nullptr);
    GLThrowIfFailed(0x1234, 0, "drawing failed");
    EXPECT_EQ(errors.lines(),
              (std::vector<std::string>{
                  "glEnable(GL_TEXTURE_2D); GL error 0x500: GL_INVALID_ENUM",
                  "OpenGL operation failed (error code = GL_INVALID_FRAMEBUFFER_OPERATION)",
                  "drawing failed (error code = 0x00001234)"}));
}

TEST(GLError, ReadsVersions) {
    const struct {
        const char* text;
        bool valid;
        int major, minor;
    } cases[] = {{"3.0 Mesa", true, 3, 0},
                 {"10.25", true, 10, 25},
                 {"3", false, -1, -1},
                 {"3.x", false, -1, -1},
                 {"OpenGL ES 3.2", false, -1, -1}};
    for (const auto& [text, valid, expectedMajor, expectedMinor] : cases) {
        // A refused string must leave both numbers untouched: "3.x" starts with a good major
        // version, yet major stays -1.
        int major = -1, minor = -1;
        EXPECT_EQ(GLParseVersionString(reinterpret_cast<const GLubyte*>(text), major, minor), valid)
            << text;
        EXPECT_EQ(std::pair(major, minor), std::pair(expectedMajor, expectedMinor)) << text;
    }
}
