#pragma once

#include <functional>
#include <initializer_list>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "lumbrey/records/Coding.h"

namespace lumbrey {

// A property is a member, a Kept one, or a getter and a setter.
template <class Owner, class Get>
auto read(const Owner& owner, Get Owner::*get) {
    if constexpr (requires { std::invoke(get, owner)(); })
        return std::invoke(get, owner)();
    else
        return std::invoke(get, owner);
}

template <class Owner, class Set, class Value>
void write(Owner& owner, Set Owner::*set, Value value) {
    if constexpr (std::is_member_object_pointer_v<Set Owner::*>)
        owner.*set = std::move(value);
    else
        (owner.*set)(std::move(value));
}

// The value a share of the way from one to another; types that don't mix stay as they are.
inline void mix(double& from, double to, double share) {
    from += (to - from) * share;
}
inline void mix(Point& from, const Point& to, double share) {
    mix(from.x, to.x, share);
    mix(from.y, to.y, share);
}
inline void mix(Size& from, const Size& to, double share) {
    mix(from.width, to.width, share);
    mix(from.height, to.height, share);
}

// One property of a class of records: its name, and how it is read and set, whatever its type.
//   {"isRated", &Clip::isRated}                    // assigned
//   {"volume", &Clip::volume, &Clip::setVolume}    // a Kept value or a getter, and the setter
// A last value, if there is one, is the class's own mark.
class Field {
public:
    template <class Owner, class Member>
    Field(const char* name, Member Owner::*member, int mark = 0)
        : Field(name, member, member, mark) {}

    template <class Owner, class Get, class Set>
    Field(const char* name, Get Owner::*get, Set Owner::*set, int mark = 0)
        : name(name),
          mark(mark),
          hasSetter(std::is_member_function_pointer_v<Set Owner::*>),
          encode([=](const JqBaseModel& record, ObjectWriter& writer) {
              auto value = read(static_cast<const Owner&>(record), get);
              return value == decltype(value){} ? Json::Value() : toJson(value, writer);
          }),
          decode([=](JqBaseModel& record, const Json::Value& json, ObjectReader& reader) {
              decltype(read(std::declval<const Owner&>(), get)) value{};
              fromJson(json, reader, value);
              write(static_cast<Owner&>(record), set, std::move(value));
          }),
          copy([=](const JqBaseModel& from, JqBaseModel& to) {
              write(static_cast<Owner&>(to), set,
                    copied(read(static_cast<const Owner&>(from), get)));
          }),
          mix([=](JqBaseModel& record, const JqBaseModel& next, double share) {
              auto value = read(static_cast<const Owner&>(record), get);
              if constexpr (requires { lumbrey::mix(value, value, share); }) {
                  lumbrey::mix(value, read(static_cast<const Owner&>(next), get), share);
                  write(static_cast<Owner&>(record), set, value);
              }
          }),
          keep([=](const JqBaseModel& record) {
              const auto kept = copied(read(static_cast<const Owner&>(record), get));
              return [=](JqBaseModel& changed) {
                  Owner& owner = static_cast<Owner&>(changed);
                  if (!(read(owner, get) == kept)) write(owner, set, copied(kept));
              };
          }) {}

    Field notCopied() && {
        copy = nullptr;
        return std::move(*this);
    }

    std::string name;
    int mark = 0;
    bool hasSetter = false;  // that does more than to keep the value
    // Null for zero, false or nothing, which is what a reader takes for a missing value.
    std::function<Json::Value(const JqBaseModel&, ObjectWriter&)> encode;
    // Zero, false or nothing where the JSON value has another type.
    std::function<void(JqBaseModel&, const Json::Value&, ObjectReader&)> decode;
    std::function<void(const JqBaseModel& from, JqBaseModel& to)> copy;  // none: stays as it is
    // Moves the value towards that of another record.
    std::function<void(JqBaseModel&, const JqBaseModel& next, double share)> mix;
    // Remembers the value: what it returns sets it again where it has changed.
    std::function<std::function<void(JqBaseModel&)>(const JqBaseModel&)> keep;

private:
    template <class Value>
    static Value copied(Value value) {
        return value;
    }
    template <class Model>
    static std::shared_ptr<Model> copied(const std::shared_ptr<Model>& record) {
        return record ? copyOf(*record) : nullptr;
    }
};

// The table of a class. It is never destroyed: apps may still save their film while they end.
class Fields {
public:
    Fields(std::initializer_list<Field> fields) : Fields(std::vector(fields)) {}

    auto begin() const { return fields_.begin(); }
    auto end() const { return fields_.end(); }
    friend Fields operator+(const Fields& first, const Fields& second) {
        std::vector<Field> both = first.fields_;
        both.insert(both.end(), second.begin(), second.end());
        return Fields(std::move(both));
    }

private:
    explicit Fields(std::vector<Field> fields) : fields_(*new std::vector(std::move(fields))) {}

    const std::vector<Field>& fields_;
};

}  // namespace lumbrey
