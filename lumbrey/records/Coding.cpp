/*
 * Turns records into JSON and back in two forms. In an archive the records form one list and refer
 * to each other by their index; in a material they are nested in place. ObjectWriter numbers
 * records as it meets them and writes until no new one turns up. ObjectReader::fill decodes field
 * by field and comes back to itself through find and make for nested records. The toJson and
 * fromJson overloads handle the single values: null means leave it out, false means nothing usable
 * was found.
 */
#include "lumbrey/records/Coding.h"

#include <array>
#include <cmath>
#include <limits>

#include "kestrom/core/PlainText.h"
#include "lumbrey/records/Fields.h"

namespace lumbrey {

// The number is the record's index in the list: the first gets 0, the next new one 1, and a record
// met again keeps its own. The record mustn't be null, since writeAll dereferences it; the toJson
// for pointers checks that beforehand.
Json::Value ObjectWriter::number(const std::shared_ptr<const JqBaseModel>& record) {
    const auto [known, isNew] = numbers_.try_emplace(record.get(), int(records_.size()));
    if (isNew) records_.push_back(record);  // kept, so that no other one gets its address
    return known->second;
}

// Starts from what has been numbered so far, so the root has to go through number() first; without
// it the list is empty.
Json::Value ObjectWriter::writeAll() {
    Json::Value objects(Json::arrayValue);
    for (size_t i = 0; i < records_.size(); ++i) {  // writing one may number more
        // A copy, not a reference: encoding a field may append to records_ and move its elements.
        const auto record = records_[i];
        Json::Value& object = objects.append(Json::objectValue);
        for (const Field& field : record->fields())
            if (Json::Value value = field.encode(*record, *this); !value.isNull())
                object[field.name] = std::move(value);
    }
    return objects;
}

namespace {

// As older materials spell it: "slot_list" for "slotList".
std::string olderName(const std::string& name) {
    std::string older;
    // "userSlotNum" becomes "user_slot_num"; underscores and digits stay.
    for (const char letter : name) {
        if (plain::isUpper(letter)) older += '_';
        older += plain::toLower(letter);
    }
    return older;
}

}  // namespace

// The JSON has to be an object, which make() checks before it calls this.
void ObjectReader::fill(JqBaseModel& record, const Json::Value& json) {
    const bool isMaterial = objects_.isNull();
    clearFields(record);
    for (const Field& field : record.fields()) {
        // The exact name wins. The older one is tried only when the exact one is absent, not when
        // its value has the wrong type.
        if (json.isMember(field.name))
            field.decode(record, json[field.name], *this);
        else if (const std::string name = isMaterial ? olderName(field.name) : "";
                 json.isMember(name))
            field.decode(record, json[name], *this);
    }
    // Comes after the loop because it relies on several decoded members at once. An archive
    // already holds the derived values, so the step is left out there.
    if (isMaterial) record.didReadJson();
}

namespace {

// Mappings of JSON take true for 1 and the other way round, and so do stored materials.
std::optional<double> number(const Json::Value& json) {
    if (json.isBool()) return json.asBool() ? 1 : 0;
    // Text isn't converted: "5" in quotes is no number.
    if (!json.isNumeric()) return {};
    return json.asDouble();
}

template <class Value>
bool readNumber(const Json::Value& json, Value& value) {
    const std::optional<double> found = number(json);
    // The range is tested before the cast, because converting a double that doesn't fit an int is
    // undefined. For an int 3e9 is refused, while 12.9 becomes 12.
    if (!found || std::abs(*found) > double(std::numeric_limits<Value>::max())) return false;
    value = Value(*found);
    return true;
}

Json::Value listOf(std::initializer_list<double> numbers) {
    Json::Value list(Json::arrayValue);
    // A number that isn't finite becomes 0 rather than null, since readList would refuse the whole
    // list for one entry that isn't a number.
    for (const double number : numbers) list.append(std::isfinite(number) ? number : 0);
    return list;
}

// All or nothing: three numbers for a Rect, or one text among four, give no list, and the caller's
// value stays untouched.
template <size_t count, class Number = double>
std::optional<std::array<Number, count>> readList(const Json::Value& json) {
    std::array<Number, count> numbers;
    if (!json.isArray() || json.size() != count) return {};
    for (Json::ArrayIndex i = 0; i < count; ++i)
        if (!readNumber(json[i], numbers[i])) return {};
    return numbers;
}

}  // namespace

Json::Value toJson(bool value, ObjectWriter&) {
    return value;
}
Json::Value toJson(int value, ObjectWriter&) {
    return value;
}
Json::Value toJson(int64_t value, ObjectWriter&) {
    return Json::Int64(value);
}
// Also serves float members, which are promoted to double. Null makes writeAll omit the name.
Json::Value toJson(double value, ObjectWriter&) {
    return std::isfinite(value) ? Json::Value(value) : Json::Value();
}
Json::Value toJson(const std::string& value, ObjectWriter&) {
    return value;
}
Json::Value toJson(const Point& value, ObjectWriter&) {
    return listOf({value.x, value.y});
}
Json::Value toJson(const Size& value, ObjectWriter&) {
    return listOf({value.width, value.height});
}
Json::Value toJson(const Rect& value, ObjectWriter&) {
    return listOf({value.x, value.y, value.width, value.height});
}
Json::Value toJson(const Color& value, ObjectWriter&) {
    return listOf({value.x, value.y, value.z, value.w});
}
Json::Value toJson(const IndexPath& value, ObjectWriter&) {
    return listOf({double(value.section), double(value.row)});
}

bool fromJson(const Json::Value& json, ObjectReader&, bool& value) {
    const std::optional<double> found = number(json);
    // Anything but 0 is true, even 0.5.
    if (found) value = *found != 0;
    return found.has_value();
}
bool fromJson(const Json::Value& json, ObjectReader&, int& value) {
    return readNumber(json, value);
}
bool fromJson(const Json::Value& json, ObjectReader&, int64_t& value) {
    // Doesn't go by way of double, which holds whole numbers exactly only up to 2^53:
    // 9007199254740993 would come back as 9007199254740992. Unlike the int overload, this one
    // refuses true and false.
    if (!json.isInt64()) return false;
    value = json.asInt64();
    return true;
}
bool fromJson(const Json::Value& json, ObjectReader&, float& value) {
    return readNumber(json, value);
}
bool fromJson(const Json::Value& json, ObjectReader&, double& value) {
    return readNumber(json, value);
}
bool fromJson(const Json::Value& json, ObjectReader&, std::string& value) {
    if (!json.isString()) return false;
    value = json.asString();
    return true;
}
bool fromJson(const Json::Value& json, ObjectReader&, Point& value) {
    const auto list = readList<2>(json);
    if (list) value = {(*list)[0], (*list)[1]};
    return list.has_value();
}
bool fromJson(const Json::Value& json, ObjectReader&, Size& value) {
    const auto list = readList<2>(json);
    if (list) value = {(*list)[0], (*list)[1]};
    return list.has_value();
}
bool fromJson(const Json::Value& json, ObjectReader&, Rect& value) {
    const auto list = readList<4>(json);
    if (list) value = {(*list)[0], (*list)[1], (*list)[2], (*list)[3]};
    return list.has_value();
}
bool fromJson(const Json::Value& json, ObjectReader&, Color& value) {
    // Read as floats, so a component beyond the range of float refuses the whole colour.
    const auto list = readList<4, float>(json);
    if (list) value = {(*list)[0], (*list)[1], (*list)[2], (*list)[3]};
    return list.has_value();
}
bool fromJson(const Json::Value& json, ObjectReader&, IndexPath& value) {
    // Both parts are read as int, so fractions are cut off: [1, 2.9] gives section 1, row 2.
    const auto list = readList<2, int>(json);
    if (list) value = {(*list)[0], (*list)[1]};
    return list.has_value();
}

}  // namespace lumbrey
