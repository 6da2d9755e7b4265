// How texts read and look.
#include <algorithm>

#include "lumbrey/history/ClipValues.h"

namespace lumbrey::history {

namespace {

using Item = JqPlayerClip;

// Colour and width are handed to group() as one unit under kOutline, so an edit of either notes
// both.
Values outline() {
    return group(Item::kOutline,
                 {{&Record::hicknessColor, &Item::textStrokeColor, &Item::setTextStrokeColor},
                  {&Record::hickness, &Item::textStrokeWidth, &Item::setTextStrokeWidth}});
}

// Bold, italic and shadow share one group in the same way, which is why the three status edits
// below can use the same values.
Values style() {
    return group(Item::kTextStyle, {{&Record::isBold, &Item::textBold, &Item::setTextBold},
                                    {&Record::isItalic, &Item::textItalic, &Item::setTextItalic},
                                    {&Record::isShadow, &Item::textShadow, &Item::setTextShadow}});
}

// The host reads which package the text is from, too.
Edit changeText(const Values& values) {
    // The file goes through forHost(), apart from the values that the edit itself changes.
    return change(values + forHost(file()));
}

// A plain text became a template, or the other way round: it is in the other list now, at the same
// place if that one is long enough.
Clip otherText(const Record& record, const Film& film) {
    // The type in the record is the one from before the exchange, so a plain text is looked for
    // among the templates and a template among the plain texts.
    const bool wasPlain = record.eType == JqMediaType::kSubtitle;
    const Clips& texts = wasPlain ? film.fxSubTitleArray : film.subTitleArray;
    // The noted place is capped at the end of the other list: place 3 in a list of two becomes 1.
    // For an empty list it is -1, which getClipFromArray() is then asked for.
    const int last = int(texts.size()) - 1;
    return JqFilm::getClipFromArray(std::min(record.currentIndexFromTrack, last), texts);
}

}  // namespace

Edits textEdits() {
    using Type = JqForwardAndUndoToolsType;
    // Edits of the look go through changeText(), animation and scrolling through plain change().
    // The border colour also brings the text colour along. Only OverlayEditFXText exchanges the
    // item itself, and so needs otherText() to find its counterpart.
    return {
        {Type::OverlayText, changeText(words() + font() + place())},
        {Type::OverlayEditFXText, replacement(otherText)},
        {Type::OverlayAnimationOutAndIn, change(animation())},
        {Type::OverlayAnimationOutAndIn2, change(animation())},
        {Type::OverlayEditFont, changeText(font())},
        {Type::OverlayEditTextColor, changeText(textColor())},
        {Type::OverlayEditTextBorderColor, changeText(outline() + textColor())},
        {Type::OverlayEditTextAlign,
         changeText({{&Record::textAlign, &Item::textAliginType, &Item::setTextAliginType}})},
        {Type::OverlayEditTextStatus, changeText(style())},
        {Type::OverlayEditTextStatus2, changeText(style())},
        {Type::OverlayEditTextStatus3, changeText(style())},
        {Type::OverlayEditTextBorderValue, changeText(outline())},
        {Type::OverlayEditTextAlphaValue,
         changeText({{&Record::textAlpha, &Item::clipAlpha, &Item::setClipAlpha}})},
        {Type::OverlayEditTextSpaceValue,
         changeText({{&Record::textSpace, &Item::textKern, &Item::setTextKern}})},
        {Type::OverlayScrollSpeed,
         change({{&Record::motion_speed, &Item::motion_speed, &Item::setMotion_speed}})},
        {Type::OverlayScrollDirection,
         change({{&Record::motion_director, &Item::motion_director, &Item::setMotion_director}})},
    };
}

}  // namespace lumbrey::history
