#include "kestrom/templates/slots/TemplateFile.h"

#include <algorithm>
#include <cmath>
#include <filesystem>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/JsonFile.h"
#include "kestrom/core/PathUtils.h"
#include "kestrom/text/animated/TextData.h"

namespace Engine3 {
namespace {

// Null for whatever isn't there.
const Json::Value& find(const Json::Value& json, const char* key) {
    static const Json::Value null;
    return json.isObject() ? json[key] : null;
}
const Json::Value& findArray(const Json::Value& json, const char* key) {
    static const Json::Value none(Json::arrayValue);
    const Json::Value& found = find(json, key);
    return found.isArray() ? found : none;
}

// Values of another kind count as not given; 1280.0 is an integer.
int64_t getJsonIntValue(const Json::Value& json, const char* key, int64_t fallback) {
    const Json::Value& value = find(json, key);
    return value.isInt64() ? value.asInt64() : fallback;
}
float getJsonFloatValue(const Json::Value& json, const char* key, float fallback) {
    const Json::Value& value = find(json, key);
    const float number = value.isNumeric() ? value.asFloat() : fallback;
    return std::isfinite(number) ? number : fallback;
}
bool getJsonBoolValue(const Json::Value& json, const char* key, bool fallback) {
    const Json::Value& value = find(json, key);
    return value.isBool() ? value.asBool() : fallback;
}
std::string getJsonStringValue(const Json::Value& json, const char* key,
                               const std::string& fallback = {}) {
    const Json::Value& value = find(json, key);
    return value.isString() ? value.asString() : fallback;
}

// Far more than any canvas has pixels and any list entries, and safe to reckon with.
int getSmallInt(const Json::Value& json, const char* key, int fallback) {
    constexpr int64_t kMost = 1'000'000;
    return int(std::clamp(getJsonIntValue(json, key, fallback), -kMost, kMost));
}
int64_t getTime(const Json::Value& json, const char* key) {
    constexpr int64_t kMost = kFarthestUs / 1000;
    return std::clamp(getJsonIntValue(json, key, 0), -kMost, kMost) * 1000;
}

// What a text looks like until the user changes it.
TextPainterAttribute getDefaultTextConfig(const std::string& path) {
    TextPainterAttribute text;
    const TextData data = loadTextTemplate(path).value_or(TextData());
    if (data.attr) {
        text.bold = data.attr->bold;
        text.italic = data.attr->lean;
        text.textColor = data.attr->fillColor;
        text.fontName = data.attr->fontName;
        text.fontSize = float(data.attr->fontSize);
        text.strokeColor = data.attr->strokeColor;
        text.strokeWidth = float(data.attr->strokeWidth);
        text.text = data.attr->text;
        text.alignment = kAlignCenter;
    }
    const auto edge = [](int canvas, int part, int offset, int side) {
        return canvas > 0 ? float(offset + (canvas + side * part) / 2) / float(canvas) : 0.f;
    };
    text.frame = {edge(data.compositeWidth, data.frameWidth, data.offsetHorizon, -1),
                  edge(data.compositeHeight, data.frameHeight, data.offsetVertical, -1),
                  edge(data.compositeWidth, data.frameWidth, data.offsetHorizon, 1),
                  edge(data.compositeHeight, data.frameHeight, data.offsetVertical, 1)};
    return text;
}

class Reader {
public:
    explicit Reader(const std::string& path) : path_(path), folder_(folderOf(path)) {}

    std::optional<TemplateFile> read() {
        const Json::Value json = loadJsonFile(path_);
        if (!json.isObject()) {
            if (!json.isNull())
                av_log(nullptr, AV_LOG_WARNING, "%s: isn't a template\n", path_.c_str());
            return std::nullopt;
        }
        data_.compositeWidth = std::max(getSmallInt(json, "compositeWidth", 1), 1);
        data_.compositeHeight = std::max(getSmallInt(json, "compositeHeight", 1), 1);
        data_.duration = std::max<int64_t>(getTime(json, "duration"), 0);
        data_.scenePath = resolve(json, "path");
        data_.frameAspect = getJsonFloatValue(json, "frameAspect", 1);
        data_.frameScale = getJsonFloatValue(json, "frameScale", 1);
        data_.fxType = getSmallInt(json, "fxType", 1);
        readMusic(find(json, "music"));
        for (const Json::Value& slot : findArray(json, "slotList")) readSlot(slot);
        if (const std::string path = resolve(json, "effectData"); !path.empty()) readParams(path);
        return data_;
    }

private:
    std::string resolve(const Json::Value& json, const char* key) const {
        const std::string name = getJsonStringValue(json, key);
        std::string path = resolveInside(folder_, name);
        if (path.empty() && !name.empty()) {
            av_log(nullptr, AV_LOG_WARNING, "%s: %s leads out of the folder\n", path_.c_str(),
                   name.c_str());
        }
        return path;
    }

    void readMusic(const Json::Value& json) {
        const std::string path = resolve(json, "path");
        std::error_code ignored;
        if (!std::filesystem::is_regular_file(path, ignored)) return;
        const int64_t end = getTime(json, "trimEndTime");
        data_.music = {
            path,
            {std::max<int64_t>(getTime(json, "trimStartTime"), 0), end > 0 ? end : kUnboundedEnd},
            getJsonIntValue(json, "playMode", 0) == 0};
    }

    // A number that stands twice is one slot, as the later entry says.
    void readSlot(const Json::Value& json) {
        const int number = getSmallInt(json, "slotNum", 0);
        const std::string type = getJsonStringValue(json, "type");
        EngineSlot& slot = data_.slots[number];
        slot.slotNum = number;
        slot.setType(type);
        slot.setMaterial(resolve(json, "mediaSource"));
        slot.setMaterialLayoutMode(getJsonStringValue(json, "layoutmode"));
        slot.config.premultiplied = getJsonBoolValue(json, "premultied", false);
        slot.config.keepResolution = getJsonBoolValue(json, "keepResolution", false);
        slot.config.softDecode = getJsonBoolValue(json, "softDecode", true);
        slot.config.decoderThreads = getSmallInt(json, "swDecThreads", 3);
        slot.setRange(getTime(json, "startTime"), getTime(json, "endTime"));
        slot.setLayerIn(getTime(json, "layerIn"));
        slot.config.loop = getJsonBoolValue(json, "loop", false);
        std::error_code ignored;
        if (type == "text" && std::filesystem::exists(slot.material, ignored))
            data_.texts.try_emplace(number, getDefaultTextConfig(slot.material));
    }

    // Each effect numbers its own from 0.
    void readParams(const std::string& path) {
        const Json::Value json = loadJsonFile(path);
        for (const Json::Value& effect : findArray(json, "effects")) {
            const int first = data_.paramsCount;
            for (const Json::Value& uniform : findArray(effect, "uniforms")) {
                if (!getJsonBoolValue(uniform, "userParams", false)) continue;
                ++data_.paramsCount;
                const int index = first + getSmallInt(uniform, "index", 0);
                const std::string name = getJsonStringValue(uniform, "name", "parammeter");
                if (name == "playbackSpeed") data_.speedParam = index;
                auto& titles = data_.paramTitles[index];
                const std::string english = titles["nameEN"] =
                    getJsonStringValue(uniform, "nameEN", name);
                for (const std::string& key : uniform.getMemberNames()) {
                    if (key != "name" && key.find("name") != std::string::npos)
                        titles[key] = getJsonStringValue(uniform, key.c_str(), english);
                }
            }
        }
    }

    const std::string path_, folder_;
    TemplateFile data_;
};

}  // namespace

std::optional<TemplateFile> TemplateFile::load(const std::string& path) {
    return Reader(path).read();
}

}  // namespace Engine3
