/*
 * Turns a layout signature into a list of bindings with a small recursive-descent parser.
 * PipelineLayoutDesc starts it on the text; each group names a resource type, lists slots in
 * brackets and may end in shader stages. The parse methods eat the text from the front of rest_
 * and append to bindings_, so the order of their calls is the grammar. The first mismatch throws
 * std::invalid_argument, and no partial list comes back.
 */
#include "kestrom/kgl/PipelineLayout.h"

#include <algorithm>
#include <charconv>
#include <stdexcept>
#include <string_view>

#include "kestrom/core/PlainText.h"

namespace KGL {

namespace {

struct TypeName {
    std::string_view name;
    ResourceType type;
    uint64_t bindFlags;
};

// The word in the signature sets both the kind of resource and how it is bound: buffer and
// rwbuffer differ just in the flag.
constexpr TypeName kTypes[] = {
    {"cbuffer", ResourceType::Buffer, BindFlags::ConstantBuffer},
    {"buffer", ResourceType::Buffer, BindFlags::Sampled},
    {"rwbuffer", ResourceType::Buffer, BindFlags::Storage},
    {"texture", ResourceType::Texture, BindFlags::Sampled},
    {"rwtexture", ResourceType::Texture, BindFlags::Storage},
    {"sampler", ResourceType::Sampler, 0},
};

struct StageName {
    std::string_view name;
    uint64_t flag;
};

constexpr StageName kStages[] = {
    {"vert", StageFlags::VertexStage},         {"tesc", StageFlags::TessControlStage},
    {"tese", StageFlags::TessEvaluationStage}, {"geom", StageFlags::GeometryStage},
    {"frag", StageFlags::FragmentStage},       {"comp", StageFlags::ComputeStage},
};

std::string printable(char c) {
    static constexpr const char* kControls[] = {
        "NUL", "SOH", "STX", "ETX", "EOT", "ENQ", "ACK", "BEL", "BS",  "HT",  "LF",
        "VT",  "FF",  "CR",  "SO",  "SI",  "DLE", "DC1", "DC2", "DC3", "DC4", "NAK",
        "SYN", "ETB", "CAN", "EM",  "SUB", "ESC", "FS",  "GS",  "RS",  "US",  "SP"};
    // char may be signed, so a byte such as 0xE9 could become a negative index; as unsigned char
    // it is 233 and falls through to the quoted form.
    const auto code = static_cast<unsigned char>(c);
    if (code < std::size(kControls)) return std::string("<") + kControls[code] + ">";
    if (code == 127) return "<DEL>";
    return std::string("'") + c + "'";
}

class SignatureParser {
public:
    explicit SignatureParser(std::string_view text) : rest_(text) {}

    std::vector<BindingDescriptor> parse() {
        while (!rest_.empty()) {
            parseGroup();
            skipSpace();
            // A comma is required when more text follows, so one right at the end is accepted too.
            // An empty signature gives an empty list.
            if (!rest_.empty()) accept(',', "expected comma separator ',' after binding point");
        }
        return std::move(bindings_);
    }

private:
    void parseGroup() {
        const TypeName& type = parseType();
        // Remembers where this group starts, as its stages are read after its slots and must not
        // touch earlier groups.
        const std::size_t first = bindings_.size();
        do {
            parseSlot(type);
        } while (skip(','));
        accept(')', "expected close bracket ')' after slot indices");
        skipSpace();

        uint64_t stages = 0;
        while (skip(':')) stages |= parseStage();
        // With no stage given, AllStages from parseSlot stays in place; ":vert:frag" replaces it
        // with those two flags.
        if (stages == 0) return;
        for (std::size_t i = first; i < bindings_.size(); ++i) bindings_[i].stageFlags = stages;
    }

    const TypeName& parseType() {
        skipSpace();
        const std::string_view name = takeWhile(plain::isLetter);
        if (name.empty()) fail("expected resource type identifier");
        skipSpace();
        accept('(', "expected open bracket '(' after resource type");
        const auto found = std::ranges::find(kTypes, name, &TypeName::name);
        if (found == std::end(kTypes))
            throw std::invalid_argument("unknown resource type in layout signature: " +
                                        std::string(name));
        return *found;
    }

    void parseSlot(const TypeName& type) {
        BindingDescriptor binding;
        binding.type = type.type;
        binding.bindFlags = type.bindFlags;
        binding.stageFlags = StageFlags::AllStages;
        skipSpace();
        // A name can't begin with a digit, which tells "diffuse@0" from a bare slot. "1[4]" has no
        // name, slot 1 and an array size of 4.
        if (isNameStart(next())) {
            binding.name = takeWhile([](char c) { return isNameStart(c) || plain::isDigit(c); });
            skipSpace();
            accept('@');
        }
        binding.slot = parseNumber();
        skipSpace();
        if (skip('[')) {
            binding.arraySize = parseNumber();
            skipSpace();
            accept(']');
            skipSpace();
        }
        bindings_.push_back(std::move(binding));
    }

    uint64_t parseStage() {
        skipSpace();
        const std::string_view name = takeWhile(plain::isLetter);
        skipSpace();
        const auto found = std::ranges::find(kStages, name, &StageName::name);
        if (found == std::end(kStages))
            throw std::invalid_argument("unknown shader stage in layout signature: " +
                                        std::string(name));
        return found->flag;
    }

    uint32_t parseNumber() {
        skipSpace();
        uint32_t number = 0;
        const auto [end, error] =
            std::from_chars(rest_.data(), rest_.data() + rest_.size(), number);
        // A value beyond 32 bits fails like a missing number. rest_ still stands before the digits
        // then, so for 4294967296 the message shows '4'.
        if (error != std::errc()) fail("expected numeric character");
        rest_.remove_prefix(end - rest_.data());
        return number;
    }

    // The end of the text reads as NUL, which no caller expects, so skip fails there and errors
    // show <NUL>.
    char next() const { return rest_.empty() ? '\0' : rest_.front(); }

    bool skip(char expected) {
        if (next() != expected) return false;
        rest_.remove_prefix(1);
        return true;
    }

    void accept(char expected) { accept(expected, "expected character " + printable(expected)); }

    void accept(char expected, const std::string& message) {
        if (!skip(expected)) fail(message);
    }

    template <typename Predicate>
    std::string_view takeWhile(Predicate wanted) {
        const auto end = std::ranges::find_if_not(rest_, wanted);
        // The view points into the signature's characters, so it stays valid after rest_ moves on.
        const std::string_view taken = rest_.substr(0, end - rest_.begin());
        rest_.remove_prefix(taken.size());
        return taken;
    }

    void skipSpace() { takeWhile(plain::isSpace); }

    [[noreturn]] void fail(const std::string& message) const {
        throw std::invalid_argument(message + ", but got " + printable(next()));
    }

    static bool isNameStart(char c) { return c == '_' || plain::isLetter(c); }

    std::string_view rest_;
    std::vector<BindingDescriptor> bindings_;
};

}  // namespace

// Names are copied into the bindings, so the result doesn't depend on the signature's memory.
PipelineLayoutDescriptor PipelineLayoutDesc(const char* layoutSignature) {
    if (!layoutSignature)
        throw std::invalid_argument("input parameter must not be null: layoutSignature");
    return {SignatureParser(layoutSignature).parse()};
}

}  // namespace KGL
