/*
 * Parses filter files into ImageFilterData. The text is a stream of words parted by white space,
 * which one Reader consumes front to back: loadFiltersFromFile() checks the head and looks for
 * filters, and each nested reader takes exactly its own words from the same stream. Since nothing
 * is ever put back, the order of the reads is the file format. Braces that delimit a block must
 * therefore be words of their own.
 */
#include "kestrom/templates/ImageFilterData.h"

#include <cstdlib>
#include <fstream>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/PlainText.h"
#include "kestrom/core/StringUtils.h"

using KGL::BlendOp;

namespace VAV {

namespace {

constexpr std::pair<const char*, BlendOp> kBlendFactors[] = {
    {"Zero", BlendOp::Zero},         {"One", BlendOp::One},
    {"SrcColor", BlendOp::SrcColor}, {"OneMinusSrcColor", BlendOp::InvSrcColor},
    {"SrcAlpha", BlendOp::SrcAlpha}, {"OneMinusSrcAlpha", BlendOp::InvSrcAlpha},
    {"DstColor", BlendOp::DstColor}, {"OneMinusDstColor", BlendOp::InvDstColor},
    {"DstAlpha", BlendOp::DstAlpha}, {"OneMinusDstAlpha", BlendOp::InvDstAlpha},
};
constexpr std::pair<const char*, Texture2D::Format> kTextureFormats[] = {
    {"RGB24", Texture2D::kRGB}, {"RGBA32", Texture2D::kRGBA}, {"Alpha8", Texture2D::kAlpha}};

// A word that isn't in the table gives the caller's fallback instead of an error.
template <class Value, size_t size>
Value find(const std::pair<const char*, Value> (&words)[size], const std::string& word,
           Value unknown) {
    for (const auto& [name, value] : words) {
        if (word == name) return value;
    }
    return unknown;
}

// Reads the words one by one. Whatever is still open at the end of the file ends there.
class Reader {
public:
    explicit Reader(const std::string& path) : in_(path) {}

    bool isOpen() const { return in_.is_open(); }
    bool next(std::string& word) { return bool(in_ >> word); }
    // Empty at the end of the file, which the number readers and find() then treat like any other
    // unknown word.
    std::string word() {
        std::string word;
        next(word);
        return word;
    }

    std::shared_ptr<ImageFilterData> readFilter() {
        auto filter = std::make_shared<ImageFilterData>();
        word();  // its name
        readBlock([&](const std::string& word) {
            if (word == "Property") filter->properties = readPropertyList();
            if (word == "Pass") filter->passes.push_back(readPass());
        });
        return filter;
    }

private:
    // Hands over the words between this brace and the one that closes it.
    template <class F>
    void readBlock(F f) {
        // Takes the opening brace without looking at it, hence the depth of 1.
        word();
        int depth = 1;
        // The callback may read on from the same stream. A block that it consumes itself never
        // shows up here; words within any other nested braces are handed over like those outside
        // them.
        for (std::string word; next(word);) {
            if (word == "{") {
                ++depth;
            } else if (word != "}") {
                f(word);
            } else if (--depth == 0) {
                return;
            }
        }
    }

    // A word that doesn't start with a number gives 0.
    int readInt() { return int(std::strtol(word().c_str(), nullptr, 10)); }
    float readFloat() { return plain::toNumber<float>(word()); }

    // Each entry is a name, a type and then as many words as the type needs: one for a number,
    // four for a vector.
    std::vector<FilterProperty> readPropertyList() {
        std::vector<FilterProperty> properties;
        readBlock([&](const std::string& name) {
            const std::string type = word();
            if (type == "Float") {
                properties.push_back({name, readFloat()});
            } else if (type == "Int") {
                properties.push_back({name, readInt()});
            } else if (type == "Vector4") {
                Eigen::Vector4f v;
                for (float& number : v) number = readFloat();
                properties.push_back({name, v});
            } else if (type == "Texture2D") {
                properties.push_back({name, readTexture2D()});
            }
        });
        return properties;
    }

    // Two letters a byte, from A for 0 to P for 15.
    std::shared_ptr<Texture2D> readTexture2D() {
        const int width = readInt(), height = readInt();
        const auto format = find(kTextureFormats, word(), Texture2D::Format(-1));
        const std::string letters = word();
        // Half as many bytes as letters; an odd last letter is dropped.
        std::vector<uint8_t> pixels(letters.size() / 2);
        // "CB" gives 16 * 2 + 1 = 33. Letters outside the range aren't detected.
        for (size_t i = 0; i < pixels.size(); ++i)
            pixels[i] = uint8_t(16 * (letters[2 * i] - 'A') + letters[2 * i + 1] - 'A');
        return Texture2D::create(width, height, format, std::move(pixels));
    }

    ImageFilterPassData readPass() {
        ImageFilterPassData pass;
        readBlock([&](const std::string& word) {
            if (word == "Vertex") pass.vertex = readCode();
            if (word == "Fragment") pass.fragment = readCode();
            // Takes two words, source factor first, and uses each for both colour and alpha. They
            // are read in separate statements, which fixes their order. A pass without this word
            // doesn't blend.
            if (word == "Blend") {
                auto& blend = pass.blend;
                blend.blendEnabled = true;
                blend.srcColor = blend.srcAlpha = find(kBlendFactors, this->word(), BlendOp::Zero);
                blend.dstColor = blend.dstAlpha = find(kBlendFactors, this->word(), BlendOp::Zero);
            }
        });
        // These are the names under which the vertex head in ImageFilter.cpp declares the
        // attributes. The replacement waits for the end of the block, when the code is there
        // wherever it stood.
        pass.vertex = replace_sub_str(pass.vertex, "position", "in_pos");
        pass.vertex = replace_sub_str(pass.vertex, "texcoord0", "in_uv");
        return pass;
    }

    // A program comes back as words with single blanks between them. Lines end only after
    // statements and around comments, so a comment of several words after "//" breaks it: files
    // mustn't have any.
    std::string readCode() {
        word();
        std::string code;
        int depth = 1;
        for (std::string word; next(word);) {
            // Counted by character because braces in code may cling to other text, as in
            // "main(){".
            for (const char c : word) depth += c == '{' ? 1 : c == '}' ? -1 : 0;
            // The word that closes the program is dropped whole, so the last brace has to stand
            // alone.
            if (depth == 0) break;
            code += ' ' + word;
            if (word.ends_with(';')) code += '\n';
            if (word.starts_with("//")) code += '\n';
            if (word.ends_with("*/")) code += '\n';
        }
        return code;
    }

    std::ifstream in_;
};

}  // namespace

std::vector<std::shared_ptr<ImageFilterData>> ImageFilterData::loadFiltersFromFile(
    const std::string& path) {
    Reader reader(path);
    if (!reader.isOpen()) {
        av_log(nullptr, AV_LOG_INFO, "Not found %s\n", path.c_str());
        return {};
    }
    // The first word identifies the format; any other file gives an empty list, just like one that
    // can't be opened.
    if (reader.word() != "KzFilter") {
        av_log(nullptr, AV_LOG_INFO, "%s isn't a filter file.\n", path.c_str());
        return {};
    }
    if (reader.word() == "Version")
        av_log(nullptr, AV_LOG_INFO, "Version:%s\n", reader.word().c_str());
    std::vector<std::shared_ptr<ImageFilterData>> filters;
    for (std::string word; reader.next(word);) {
        // Words between filters are skipped. Those within one don't come by here, as readFilter()
        // consumes them up to its closing brace.
        if (word != "Filter") continue;
        filters.push_back(reader.readFilter());
        filters.back()->path = path;
    }
    return filters;
}

// The pointers lead into properties and hold only while that vector is unchanged. Textures that
// are null are left out because the caller uploads without a test, and the two _MainTex names
// because the frames are bound to them.
std::vector<const FilterProperty*> ImageFilterData::getTextures() const {
    std::vector<const FilterProperty*> textures;
    for (const FilterProperty& property : properties) {
        const auto* texture = std::get_if<std::shared_ptr<Texture2D>>(&property.value);
        if (texture && *texture && property.name != "_MainTex" && property.name != "_MainTex2")
            textures.push_back(&property);
    }
    return textures;
}

}  // namespace VAV
