/*
 * Turns the text in a date field's edit into an ISO value and a picked day into such a text.
 * Reading tries the field's own picture first, then a typed date and the locale's pictures.
 * Writing formats the day and reads the result back by the same path, so a text is handed out just
 * when it leads to the intended value. A field with a time keeps the time it had.
 */
#include "forms/document/xfa_form/mirror/date_texts.h"

#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "forms/xfa/template/properties/picture.h"

namespace {

constexpr std::int32_t shortStyle = 1;

// A picture with an empty pattern counts as none, so callers go on to the next choice.
XFAPictureImpl* peekDatePicture(XFAFieldImpl& field, XFATag property)
{
    auto* picture = castObject<XFAPictureImpl>(PeekXFAPath(&field, {property, XFATag::picture}));
    return picture && !picture->getPattern().isEmpty() ? picture : nullptr;
}

// The first value of a field without one will be such a one, too.
bool hasTime(XFAFieldImpl& field)
{
    const XFATag content = GetXFATag(PeekXFAChoice(&field, XFATag::value));
    return content == XFATag::dateTime
        || (content == XFATag::none && GetXFATag(PeekXFAWidget(field)) == XFATag::dateTimeEdit);
}

// The edit picture of a field that has none.
xqString localPicture(XFAFieldImpl& field, const xqLocaleFallbackList& locale)
{
    // The pattern for date and time already comes in clauses, while a plain date pattern has to be
    // wrapped: MM/DD/YY becomes date{MM/DD/YY}.
    return hasTime(field) ? locale.getDateTimePattern(shortStyle, DateTimeForm::clauses)
                          : "date{"_xq.append(locale.getDatePattern(shortStyle)).append("}");
}

// As the page shows it; midnight without one.
xqString timeOfDay(XFAFieldImpl& field, const xqLocaleFallbackList& locale)
{
    // 2024-05-06T10:30:00 gives 10:30:00. Signs of a zone are looked for after the T alone, since
    // the hyphens of the date would pass for one. A time with a zone is formatted for the locale
    // first, and if that fails the result is midnight.
    const xqString value = field.getRawValueText();
    const auto begin = value.findChar('T');
    const xqString time = begin ? xqString(value.view().substr(*begin + 1)) : xqString();
    const bool hasZone = time.view().find_first_of("Z+-") != std::string_view::npos;
    const xqString local
        = hasZone ? xqPicture::formatTime(time, "HH:MM:SS", locale).value_or(xqString()) : time;
    return local.isEmpty() ? "00:00:00"_xq : local;
}

}

bool HoldsXFADate(XFAFieldImpl& field)
{
    return hasTime(field) || GetXFATag(PeekXFAChoice(&field, XFATag::value)) == XFATag::date;
}

// The edit picture rules out the display picture and the locale's pictures, but not the typed
// date. A text that nothing can read comes back unchanged, so callers must be ready for a result
// that is no date.
xqString ReadXFADate(XFAFieldImpl& field, const xqString& text)
{
    const xqLocaleFallbackList locale = GetXFAPageLocale(field);
    XFAPictureImpl* edit = peekDatePicture(field, XFATag::ui);
    XFAPictureImpl* shown = edit ? nullptr : peekDatePicture(field, XFATag::format);
    xqPicture::Result read;
    if (edit || shown)
        read = (edit ? edit : shown)->parseValue(text, field.resolveLocale());
    if (read.text.isEmpty())
        if (const xqString typed = ReadXFATypedDate(field, text); !typed.isEmpty())
            return typed;
    const xqString local = localPicture(field, locale);
    // The picture with the whole year is tried just when the first one couldn't read the text.
    for (const xqString& picture : {local, WithWholeYear(local)})
        if (!edit && read.text.isEmpty())
            read = xqPicture::parse(locale, text, picture);
    return read.text.isEmpty() ? text : read.text;
}

// Returns the text to put into the edit, or the ISO value itself where the formatted text wouldn't
// bring back the day.
xqString WriteXFADay(XFAFieldImpl& field, const xqString& day)
{
    const xqLocaleFallbackList locale = GetXFAPageLocale(field);
    const xqString before = field.getRawValueText();
    xqString value = day;
    if (hasTime(field))
        value.append("T").append(timeOfDay(field, locale));
    XFAPictureImpl* picture = peekDatePicture(field, XFATag::ui);
    if (!picture)
        picture = peekDatePicture(field, XFATag::format);
    const xqString text = picture
        ? picture->formatValue(value, field.resolveLocale()).text
        : xqPicture::format(locale, value, localPicture(field, locale)).text;
    // Reading back shows what the field would make of the text when it is left.
    const xqString read
        = text.isEmpty() ? text : KeepXFACentury(field, text, ReadXFADate(field, text));
    // With a picture that shows just the date, 2024-05-06T00:00:00 reads back as 2024-05-06. If
    // the field had no time before, that is accepted and the value becomes the day alone.
    if (read == day && !before.findChar('T')) // the form's author wants no time there
        value = day;
    // A text that stands there already is taken for no change.
    const bool isNoChange = text == field.getEditValue() || text == field.getFormattedValue();
    // A text equal to the one already there would lose a new day, so it is used just when the
    // value is the same as before. Otherwise the ISO value goes in, which differs from what is
    // shown.
    return read == value && (!isNoChange || value == before) ? text : value;
}
