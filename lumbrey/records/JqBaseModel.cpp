#include "lumbrey/records/JqBaseModel.h"

#include "lumbrey/records/Fields.h"

namespace lumbrey {
namespace {

Json::Value parse(const std::string& text) {
    const std::unique_ptr<Json::CharReader> reader(Json::CharReaderBuilder().newCharReader());
    Json::Value json;
    try {
        if (!reader->parse(text.data(), text.data() + text.size(), &json, nullptr)) return {};
    } catch (const Json::Exception&) {  // nested too deeply
        return {};
    }
    return json;
}

}  // namespace

void copyFields(const JqBaseModel& from, JqBaseModel& to) {
    for (const Field& field : from.fields())
        if (field.copy) field.copy(from, to);
}

void clearFields(JqBaseModel& record) {
    ObjectReader reader;
    for (const Field& field : record.fields()) field.decode(record, Json::Value(), reader);
}

std::string archive(const JqBaseModel& record) {
    ObjectWriter writer;
    writer.number(std::shared_ptr<const JqBaseModel>(std::shared_ptr<void>(), &record));
    Json::Value archive;
    archive["objects"] = writer.writeAll();
    Json::StreamWriterBuilder format;
    format["indentation"] = "";
    return Json::writeString(format, archive);
}

bool unarchive(const std::string& text, JqBaseModel& record) {
    const Json::Value archive = parse(text);
    if (!archive.isObject() || !archive["objects"].isArray()) return false;
    const Json::Value& objects = archive["objects"];
    if (objects.empty() || !objects[0].isObject()) return false;
    ObjectReader(objects).fill(record, objects[0]);
    return true;
}

bool readJson(const std::string& json, JqBaseModel& record) {
    const Json::Value object = parse(json);
    if (!object.isObject()) return false;
    ObjectReader().fill(record, object);
    return true;
}

}  // namespace lumbrey
