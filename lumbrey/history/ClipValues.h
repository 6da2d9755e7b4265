#pragma once

#include "lumbrey/history/Edit.h"
#include "lumbrey/records/Fields.h"

namespace lumbrey::history {

// One value of an item, and where a record keeps it.
//   {&Record::hickness, &JqPlayerClip::textStrokeWidth, &JqPlayerClip::setTextStrokeWidth}
struct Value {
    using Item = JqPlayerClip;

    template <class Kept, class Get, class Set>
    Value(Kept Record::*kept, Get Item::*get, Set Item::*set)
        : note([=](Record& record, const Item& item) { record.*kept = read(item, get); }),
          bringBack([=](const Record& record, Item& item) {
              // A setter may change more than its value, so it is left alone where it can be.
              if (!(read(item, get) == record.*kept)) write(item, set, record.*kept);
          }) {}
    template <class Kept, class Member>
    Value(Kept Record::*kept, Member Item::*member) : Value(kept, member, member) {}
    // A property that hosts don't ask for, by its name in JqPlayerClip::fields():
    //   change(rotation() + Values{"isRated"})
    Value(const char* property);
    Value(std::function<void(Record&, const Item&)> note,
          std::function<void(const Record&, Item&)> bringBack)
        : note(std::move(note)), bringBack(std::move(bringBack)) {}

    std::function<void(Record&, const Item&)> note;
    std::function<void(const Record&, Item&)> bringBack;
};

// In the order in which they are set.
class Values : public std::vector<Value> {
public:
    using std::vector<Value>::vector;

    void note(Record& record, const JqPlayerClip& item) const {
        for (const Value& value : *this) value.note(record, item);
    }
    void bringBack(const Record& record, JqPlayerClip& item) const {
        for (const Value& value : *this) value.bringBack(record, item);
    }
};
inline Values operator+(Values first, const Values& second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

// All values with that mark in JqPlayerClip::fields(); the record has fields for some of them.
Values group(JqPlayerClip::FieldMark mark, Values inRecord);

// What the host may read in the record, though the edit doesn't change it: noted, never set.
Values forHost(std::function<void(Record&, const JqPlayerClip&)> note);
Values forHost(const Values& values);

// What several kinds of edit change.
Values keyFrames();
Values trims();
Values trackTimes();
Values place();   // position and size
Values length();  // of photos
Values background();
Values colors();
Values look();
Values mask();
Values matte();
Values animation();  // of stickers and texts
Values words();
Values font();
Values textColor();
Values rotation();
Values volume();
Values speed();
Values fades();
Values file();
Values voice();
Values opacity();

// An edit that changes values of one item.
Edit change(Values values, ItemsOf list = itemsOfKind);
// The same of all clips of a list that it concerns.
Edit changeOfAll(Values values, bool (*concerns)(const JqPlayerClip&), ItemsOf list = itemsOfKind);
// The main track without what a theme put there.
Clips userClips(const Film& film, int mediaType);

}  // namespace lumbrey::history
