#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "lumbrey/records/Export.h"

namespace lumbrey {
class Field;
class Fields;
}  // namespace lumbrey

// A record that is saved, copied and read from JSON by the list of its properties. A new
// property is a row in that list; drafts from before it give it 0.
class LUMBREY_API JqBaseModel {
public:
    virtual ~JqBaseModel() = default;

    // In the order in which they are set: a setter may read those before it.
    virtual const lumbrey::Fields& fields() const = 0;
    // After a material's JSON: adds what follows from it, and drops what can't be true.
    virtual void didReadJson() {}

protected:
    JqBaseModel() = default;
    JqBaseModel(const JqBaseModel&) = default;
    JqBaseModel& operator=(const JqBaseModel&) = default;
};

namespace lumbrey {

// Sets every property of `to` from the one of `from`, which is of the same class. Lists are copied,
// and the records in them shared.
LUMBREY_API void copyFields(const JqBaseModel& from, JqBaseModel& to);

template <class Model>
std::shared_ptr<Model> copyOf(const Model& record) {
    auto copy = std::make_shared<Model>();
    copyFields(record, *copy);
    return copy;
}

template <class Model>
std::vector<std::shared_ptr<Model>> copiesOf(const std::vector<std::shared_ptr<Model>>& records) {
    std::vector<std::shared_ptr<Model>> copies;
    for (const auto& record : records) copies.push_back(copyOf(*record));
    return copies;
}

// Zero, false or nothing in every property, whatever a new record has there.
LUMBREY_API void clearFields(JqBaseModel& record);

// May give each text that is a property another value, on its way into an archive or out of it.
using TextChange = std::function<void(const std::string& property, std::string& value)>;

// A text that holds the record and all that it lists; one that several lists hold is in it once.
// The app's documents folder, if it is given, is noted beside them.
LUMBREY_API std::string archive(const JqBaseModel& record, const TextChange& change = {},
                                const std::string& documents = {});

// Fills the record from such a text, and clears what isn't there. The text may be damaged: what
// can't be read is left out. False when nothing can. `documents` gets the folder that it notes, if
// any, before the first text is changed.
LUMBREY_API bool unarchive(const std::string& text, JqBaseModel& record,
                           const TextChange& change = {}, std::string* documents = nullptr);

// Fills the record from the JSON object that describes a material, property by property. False for
// anything else than an object.
LUMBREY_API bool readJson(const std::string& json, JqBaseModel& record);

template <class Model>
std::shared_ptr<Model> fromJson(const std::string& json) {
    auto model = std::make_shared<Model>();
    return readJson(json, *model) ? model : nullptr;
}

}  // namespace lumbrey
