/*
 * Brings a field and its widgets back to a single value where a program has written it into a
 * widget. TakeValueFromWidgets moves the value up and has NoteOtherEntries remember those that
 * lose. ForgetOlderLooks comes after it, since it reads the value from the field, and takes away
 * appearances that show something else. GetDrawnContent and DrawsText tell it what a widget shows.
 */
#include "forms/fields/tree/widget_values.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/appearance/content/content_writer.h"
#include "forms/fields/appearance/content/pdf_text.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_type_names.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/shown_text.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

// Where `N` is a dictionary of states, as check boxes have it, the result is empty too.
std::string GetDrawnContent(CosObj widget)
{
    const CosObj looks = Cos.getDictEntry(widget, "AP"_atom);
    const auto normal
        = IsDict(looks) ? GetDictValueOfType(looks, "N"_atom, CosKind::stream) : std::nullopt;
    return normal ? std::string{FormString::fromCosObj(*normal).bytes()} : "";
}

// Text that is drawn in several pieces is not found. The brackets are part of the search: the
// plain form of 12 is "(12)", which doesn't occur in "(123)".
bool DrawsText(std::string_view content, const FormString& text)
{
    const std::string bytes{text.as(FormString::pdfDocEncoding).bytes()};
    std::string escaped;
    AppendPDFString(escaped, bytes);
    for (const std::string& written : {escaped, '(' + bytes + ')', '<' + toHex(bytes) + '>'})
        if (content.find(written) != content.npos)
            return true;
    return false;
}

CosObj TakeValueFromWidgets(CosObj field)
{
    std::vector<CosObj> widgets;
    // A kid with a `T` is a field of its own, and its value is not this field's.
    for (const CosObj kid : GetArrayItems(Cos.getDictEntry(field, "Kids"_atom)))
        if (IsDict(kid) && IsWidgetDict(kid) && !Cos.dictHasKey(kid, "T"_atom))
            widgets.push_back(kid);
    const auto hasValue = [](CosObj widget) { return Cos.dictHasKey(widget, "V"_atom); };
    const PDDoc document = PDModel.docFromCosDoc(Cos.getObjectDoc(field));
    if (std::ranges::none_of(widgets, hasValue) || GetFieldTypeOfDict(field) == "Sig"_atom
        || HasXFAForm(document))
        return Cos.getNullObject();

    const CosObj newer = findNewerValue(field);
    const DocFlagsGuard openingIsNoChange{document};
    if (!IsNull(newer)) {
        // This has to come before the copy and the removals below. A widget without `V` inherits
        // the field's older value, which can only be noted while it is still there. With "old" in
        // the field, "new" in one widget and nothing in another of a text field, the other one
        // yields "old".
        NoteOtherEntries(field, Cos.getDictEntry(newer, "V"_atom), widgets);
        CopyDictEntry(newer, "V"_atom, field, true);
        // Selected indices and rich text describe the value that was just replaced, and would
        // contradict the new one.
        for (const Atom outdated : {"I"_atom, "RV"_atom})
            Cos.removeDictEntry(field, outdated);
    }
    // Done also when the field's own value stays. Afterwards no widget has a `V`, so a second call
    // returns null early.
    for (const CosObj widget : widgets)
        for (const Atom key : {"V"_atom, "I"_atom})
            Cos.removeDictEntry(widget, key);
    return newer;
}

void NoteOtherEntries(CosObj field, CosObj entry, const std::vector<CosObj>& places)
{
    const bool isText = GetFieldTypeOfDict(field) == "Tx"_atom;
    for (const CosObj place : places) {
        const CosObj other = GetInheritedEntry(place, "V"_atom),
                     shown = Cos.getDictEntry(place, "AS"_atom);
        const bool isOff = !IsNull(shown) && IsBlankValue(shown); // and keeps what it was once
        // Nobody may have chosen what a list begins with.
        const bool mayBeFirst = !isText && !Cos.dictHasKey(place, "V"_atom);
        // Only a real disagreement is noted: not a blank value, not the entry that counts, and not
        // the field's default.
        if (isOff || mayBeFirst || IsBlankValue(other) || CosObjectsEquivalent(other, entry)
            || CosObjectsEquivalent(other, GetInheritedEntry(field, "DV"_atom)))
            continue;
        std::u16string text;
        // Several chosen items become one text with a line for each: A and B give "A\nB".
        for (const FormString& item : ValueStringsFromObject(other, FormString::utf16))
            text.append(text.empty() ? u"" : u"\n").append(item.units());
        GetDocScriptState(PDModel.docFromCosDoc(Cos.getObjectDoc(field)), true)
            ->otherEntries.emplace_back(field, std::move(text));
    }
}

namespace {

// An emptied widget is left with its background and border, which nobody would draw anew.
void forgetText(CosObj widget)
{
    const std::string content = GetDrawnContent(widget);
    // The text stands between these two markers. The last EMC is taken, so that marked content
    // nested inside goes as well. From "q Q /Tx BMC BT ET EMC" remains "q Q ".
    const std::size_t begin = content.find("/Tx BMC"), end = content.rfind("EMC");
    if (begin == content.npos || end == content.npos || end < begin) {
        Cos.removeDictEntry(widget, "AP"_atom);
        return;
    }
    const CosDoc document = Cos.getObjectDoc(widget);
    const CosObj look = Cos.getDictEntry(Cos.getDictEntry(widget, "AP"_atom), "N"_atom);
    const CosObj bare
        = NewContentStream(document, content.substr(0, begin) + content.substr(end + 3));
    // The new stream has none of the old one's entries, and without its box, matrix and resources
    // the background would not be drawn as before.
    for (const Atom key :
        {"Type"_atom, "Subtype"_atom, "BBox"_atom, "Matrix"_atom, "Resources"_atom})
        CopyDictEntry(look, key, bare);
    // The new dictionary has `N` alone, so looks for a pressed or hovered widget, which might
    // still show the old text, are dropped.
    const CosObj looks = Cos.newDictionary(document, false, 1);
    Cos.putDictEntry(looks, "N"_atom, bare);
    Cos.putDictEntry(widget, "AP"_atom, looks);
}

}

void ForgetOlderLooks(CosObj field, CosObj newer)
{
    const Atom type = WithoutServiceTypes(GetFieldTypeOfDict(field));
    // Buttons, signatures and barcodes keep their looks.
    if (type != "Tx"_atom && type != "ComboBox"_atom && type != "ListBox"_atom)
        return;
    const CosObj value = Cos.getDictEntry(field, "V"_atom);
    const DocFlagsGuard openingIsNoChange{PDModel.docFromCosDoc(Cos.getObjectDoc(field))};
    for (const CosObj widget : GetArrayItems(Cos.getDictEntry(field, "Kids"_atom))) {
        if (widget == newer || !IsDict(widget) || !IsWidgetDict(widget)
            || Cos.dictHasKey(widget, "T"_atom))
            continue;
        // An empty value leaves the background, a text that is already drawn leaves the whole
        // look, and anything else removes it. A value that is no string, such as an array of
        // choices, always removes it.
        if (IsBlankValue(value))
            forgetText(widget);
        else if (Cos.getObjectType(value) != CosKind::string
            || !DrawsText(GetDrawnContent(widget), FormString::fromCosObj(value)))
            Cos.removeDictEntry(widget, "AP"_atom);
    }
}
