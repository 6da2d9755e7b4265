#pragma once

#include <json/json.h>

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <typeindex>
#include <utility>
#include <vector>

#include "lumbrey/records/JqBaseModel.h"
#include "lumbrey/records/Values.h"

// Values of records as JSON.
namespace lumbrey {

// Gives each record that an archive holds a number, which stands for it wherever it is listed.
class ObjectWriter {
public:
    Json::Value number(const std::shared_ptr<const JqBaseModel>& record);
    Json::Value writeAll();  // the records by their numbers

private:
    std::map<const JqBaseModel*, int> numbers_;
    std::vector<std::shared_ptr<const JqBaseModel>> records_;
};

// Makes the records of an archive again, each once. A material's JSON has no numbered objects:
// there the records are in place.
class ObjectReader {
public:
    explicit ObjectReader(const Json::Value& objects = Json::Value::nullSingleton())
        : objects_(objects) {}

    void fill(JqBaseModel& record, const Json::Value& json);

    // Null for what isn't a record, and for one that would contain itself.
    template <class Model>
    std::shared_ptr<Model> find(const Json::Value& json) {
        if (json.isObject()) return make<Model>(json);
        if (!json.isUInt() || !objects_.isValidIndex(json.asUInt())) return nullptr;
        const auto [known, isNew] = records_.try_emplace({json.asUInt(), typeid(Model)});
        if (isNew) known->second = make<Model>(objects_[json.asUInt()]);
        return std::static_pointer_cast<Model>(known->second);
    }

private:
    template <class Model>
    std::shared_ptr<Model> make(const Json::Value& json) {
        constexpr int kDeepest = 16;  // a session, its clips, their mosaics and key frames: 4
        if (!json.isObject() || depth_ == kDeepest) return nullptr;
        ++depth_;
        auto record = std::make_shared<Model>();
        fill(*record, json);
        --depth_;
        return record;
    }

    const Json::Value& objects_;
    std::map<std::pair<unsigned, std::type_index>, std::shared_ptr<JqBaseModel>> records_;
    int depth_ = 0;
};

// Null for what isn't to be written: no value, and no finite number.
Json::Value toJson(bool value, ObjectWriter&);
Json::Value toJson(int value, ObjectWriter&);
Json::Value toJson(int64_t value, ObjectWriter&);
Json::Value toJson(double value, ObjectWriter&);
Json::Value toJson(const std::string& value, ObjectWriter&);
Json::Value toJson(const Point& value, ObjectWriter&);
Json::Value toJson(const Size& value, ObjectWriter&);
Json::Value toJson(const Rect& value, ObjectWriter&);
Json::Value toJson(const Color& value, ObjectWriter&);
Json::Value toJson(const IndexPath& value, ObjectWriter&);

// Change nothing and answer false where the JSON value has another type.
bool fromJson(const Json::Value& json, ObjectReader&, bool& value);
bool fromJson(const Json::Value& json, ObjectReader&, int& value);
bool fromJson(const Json::Value& json, ObjectReader&, int64_t& value);
bool fromJson(const Json::Value& json, ObjectReader&, float& value);
bool fromJson(const Json::Value& json, ObjectReader&, double& value);
bool fromJson(const Json::Value& json, ObjectReader&, std::string& value);
bool fromJson(const Json::Value& json, ObjectReader&, Point& value);
bool fromJson(const Json::Value& json, ObjectReader&, Size& value);
bool fromJson(const Json::Value& json, ObjectReader&, Rect& value);
bool fromJson(const Json::Value& json, ObjectReader&, Color& value);
bool fromJson(const Json::Value& json, ObjectReader&, IndexPath& value);

template <class Model>
Json::Value toJson(const std::shared_ptr<Model>& record, ObjectWriter& writer) {
    return record ? writer.number(record) : Json::Value();
}

template <class Model>
bool fromJson(const Json::Value& json, ObjectReader& reader, std::shared_ptr<Model>& record) {
    record = reader.find<Model>(json);
    return record != nullptr;
}

template <class Value>
Json::Value toJson(const std::vector<Value>& values, ObjectWriter& writer) {
    Json::Value list(Json::arrayValue);
    for (const Value& value : values) list.append(toJson(value, writer));
    return list;
}

// Leaves out what can't be read.
template <class Value>
bool fromJson(const Json::Value& json, ObjectReader& reader, std::vector<Value>& values) {
    if (!json.isArray()) return false;
    for (const Json::Value& entry : json)
        if (Value value{}; fromJson(entry, reader, value)) values.push_back(std::move(value));
    return true;
}

template <class Value>
Json::Value toJson(const std::optional<Value>& value, ObjectWriter& writer) {
    return value ? toJson(*value, writer) : Json::Value();
}

template <class Value>
bool fromJson(const Json::Value& json, ObjectReader& reader, std::optional<Value>& value) {
    Value found{};
    if (!fromJson(json, reader, found)) return false;
    value = std::move(found);
    return true;
}

}  // namespace lumbrey
