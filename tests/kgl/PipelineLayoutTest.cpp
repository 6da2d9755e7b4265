/*
 * Checks the parser that turns a layout signature into a list of bindings, and the iterator that
 * walks resource views alongside such a list. The iterator test gets its bindings from the parser,
 * so an error there shows up in both.
 */
#include <gtest/gtest.h>

#include <stdexcept>

#include "kestrom/kgl/ResourceBindingIterator.h"

using namespace KGL;

namespace {

// Returns the message of the refusal, or an empty string if the signature was accepted.
std::string errorOf(const char* signature) {
    try {
        PipelineLayoutDesc(signature);
    } catch (const std::invalid_argument& error) {
        return error.what();
    }
    return {};
}

// Stands in for a sampler where only its address is compared.
class FakeSampler : public Sampler {
public:
    FakeSampler() : Sampler(nullptr) {}
};

}  // namespace

TEST(PipelineLayout, ReadsSignatures) {
    // Puts the tolerated forms into one text: spaces anywhere between the parts, a name before
    // '@', an array size, stages in any order and a comma at the end. The stages after the bracket
    // apply to every slot inside it.
    const auto bindings =
        PipelineLayoutDesc("texture(diffuse@0, 1[ 4 ]) : frag:vert, sampler ( 0 ),").bindings;
    ASSERT_EQ(bindings.size(), 3u);
    EXPECT_EQ(bindings[0].name, "diffuse");
    EXPECT_EQ(bindings[0].type, ResourceType::Texture);
    EXPECT_EQ(bindings[0].bindFlags, BindFlags::Sampled);
    EXPECT_EQ(bindings[1].name, "");
    EXPECT_EQ(bindings[1].slot, 1u);
    EXPECT_EQ(bindings[1].arraySize, 4u);
    EXPECT_EQ(bindings[1].stageFlags, StageFlags::VertexStage | StageFlags::FragmentStage);
    EXPECT_EQ(bindings[2].type, ResourceType::Sampler);
    // Without a list of stages a binding is visible to all of them.
    EXPECT_EQ(bindings[2].stageFlags, StageFlags::AllStages);
    EXPECT_TRUE(PipelineLayoutDesc("").bindings.empty());
}

TEST(PipelineLayout, NamesWhatIsWrongWithASignature) {
    // Null is an error although the empty string is a valid, empty layout. Type names are
    // case-sensitive, and a comma may end a signature but not begin one.
    const struct {
        const char* signature;
        const char* error;
    } cases[] = {
        {nullptr, "input parameter must not be null: layoutSignature"},
        {"texture(0) x", "expected comma separator ',' after binding point, but got 'x'"},
        {"Texture(0)", "unknown resource type in layout signature: Texture"},
        {"texture 0", "expected open bracket '(' after resource type, but got '0'"},
        {"texture(a 0)", "expected character '@', but got '0'"},
        {"texture(0[2)", "expected character ']', but got ')'"},
        {"texture()", "expected numeric character, but got ')'"},
        {"texture(0", "expected close bracket ')' after slot indices, but got <NUL>"},
        {"texture(0):fr", "unknown shader stage in layout signature: fr"},
        {", texture(0)", "expected resource type identifier, but got ','"},
    };
    for (const auto& c : cases) EXPECT_EQ(errorOf(c.signature), c.error);
}

TEST(ResourceBindingIterator, PairsEveryViewWithItsBinding) {
    FakeSampler samplers[2];
    const auto bindings = PipelineLayoutDesc("texture(0), sampler(1)").bindings;
    // Two bindings serve four views, so the bindings repeat: views 0 and 2 are textures, 1 and 3
    // samplers.
    const std::vector<ResourceViewDescriptor> views{
        {nullptr}, {&samplers[0]}, {nullptr}, {&samplers[1]}};

    ResourceBindingIterator all(views, bindings, 0, true);
    // Reset picks the type to look for and starts again from the front. The null textures are
    // passed over here because their type does not match.
    all.Reset(ResourceType::Sampler);
    BindingDescriptor binding;
    EXPECT_EQ(all.Next(&binding), &samplers[0]);
    EXPECT_EQ(binding.slot, 1u);
    EXPECT_EQ(all.Next(), &samplers[1]);
    EXPECT_EQ(all.Next(), nullptr);
    all.Reset(ResourceType::Texture);
    // A null view is refused once its own type is asked for.
    EXPECT_THROW(all.Next(), std::invalid_argument);

    // Starts at view 2, so the first sampler is not found.
    ResourceBindingIterator second(views, bindings, 2);
    second.Reset(ResourceType::Sampler);
    EXPECT_EQ(second.Next(), &samplers[1]);
    EXPECT_EQ(second.Next(), nullptr);
}
