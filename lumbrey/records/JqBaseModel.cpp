#include "lumbrey/records/JqBaseModel.h"

#include <syslog.h>

#include "lumbrey/records/Fields.h"

namespace lumbrey {
namespace {

// False for a text that isn't JSON; what was read up to the fault is there all the same.
bool parse(const std::string& text, Json::Value& json) {
    const std::unique_ptr<Json::CharReader> reader(Json::CharReaderBuilder().newCharReader());
    try {
        return reader->parse(text.data(), text.data() + text.size(), &json, nullptr);
    } catch (const Json::Exception&) {  // nested too deeply
        json = {};
        return false;
    }
}

void changeTexts(Json::Value& objects, const TextChange& change) {
    for (Json::Value& object : objects) {
        if (!object.isObject()) continue;
        for (const std::string& property : object.getMemberNames()) {
            Json::Value& value = object[property];
            if (!value.isString()) continue;
            std::string text = value.asString();
            change(property, text);
            value = text;
        }
    }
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

std::string archive(const JqBaseModel& record, const TextChange& change,
                    const std::string& documents) {
    ObjectWriter writer;
    writer.number(std::shared_ptr<const JqBaseModel>(std::shared_ptr<void>(), &record));
    Json::Value archive;
    archive["version"] = 1;  // for readers to come: none has had to tell drafts apart yet
    if (!documents.empty()) archive["documents"] = documents;
    archive["objects"] = writer.writeAll();
    if (change) changeTexts(archive["objects"], change);
    Json::StreamWriterBuilder format;
    format["indentation"] = "";
    format["emitUTF8"] = true;  // byte for byte: the name of a file needn't be UTF-8
    return Json::writeString(format, archive);
}

bool unarchive(const std::string& text, JqBaseModel& record, const TextChange& change,
               std::string* documents) {
    Json::Value archive;
    const bool isWhole = parse(text, archive);
    if (!archive.isObject() || !archive["objects"].isArray()) return false;
    Json::Value& objects = archive["objects"];
    if (objects.empty() || !objects[0].isObject()) return false;
    if (!isWhole) syslog(LOG_WARNING, "archive: damaged, and read as far as possible");
    if (documents && archive["documents"].isString()) *documents = archive["documents"].asString();
    if (change) changeTexts(objects, change);
    ObjectReader(objects).fill(record, objects[0]);
    return true;
}

bool readJson(const std::string& json, JqBaseModel& record) {
    Json::Value object;
    if (!parse(json, object) || !object.isObject()) return false;
    ObjectReader().fill(record, object);
    return true;
}

}  // namespace lumbrey
