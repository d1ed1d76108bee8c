#include "forms/document/formdata/texts_outside_fields.h"

#include "forms/document/formdata/spreadsheet/unsaved_inputs.h"
#include "forms/document/pageview/documents/documents.h"
#include "forms/document/xfa_form/saving/transient_objects.h"
#include "forms/document/xfa_output/formfields/records/form_pages.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/support/told_value.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/util/files/file_names.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/form_flags.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/shown_text.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <utility>

namespace {

std::uint32_t flagsIn(CosObj flags)
{
    return Cos.getObjectType(flags) == CosKind::integer
        ? static_cast<std::uint32_t>(Cos.getInteger(flags))
        : 0;
}

struct Writing {
    CosObj comment;
    CAS::Text text; // empty for strokes
};

struct CommentedPage {
    std::vector<Writing> writings;
    std::vector<CosObj> widgets;
    bool isNotice = false; // in the place of an XFA form
};

CommentedPage readPage(PDDoc document, std::int32_t index)
{
    CommentedPage result;
    const HeldPage page = HeldPage::own(PDModel.acquirePage(document, index));
    const CosObj dictionary = PDModel.getPageCosObj(page.get());
    result.isNotice = IsNoticePage(dictionary);
    for (const CosObj each : GetArrayItems(Cos.getDictEntry(dictionary, "Annots"_atom))) {
        if (!IsDict(each) || flagsIn(Cos.getDictEntry(each, "F"_atom)) & annotHidden)
            continue;
        const CosObj type = Cos.getDictEntry(each, "Subtype"_atom);
        const Atom name
            = Cos.getObjectType(type) == CosKind::name ? Cos.getNameAtom(type) : Atom::none;
        if (name == "Widget"_atom)
            result.widgets.push_back(each);
        else if (name == "Ink"_atom)
            result.writings.push_back({each, {}});
        else if (name == "FreeText"_atom)
            if (CAS::Text text = CAS::Text::fromCosObject(Cos.getDictEntry(each, "Contents"_atom));
                text.utf8().find_first_not_of(" \t\r\n") != std::string::npos)
                result.writings.push_back({each, std::move(text)});
    }
    return result;
}

bool isEmptyField(CosObj widget)
{
    const CosObj type = GetInheritedEntry(widget, "FT"_atom);
    if (Cos.getObjectType(type) != CosKind::name || Cos.getNameAtom(type) == "Sig"_atom
        || (Cos.getNameAtom(type) == "Btn"_atom
            && flagsIn(GetInheritedEntry(widget, "Ff"_atom)) & flagPushbutton))
        return false;
    const CosObj value = GetInheritedEntry(widget, "V"_atom);
    return IsBlankValue(value) || CAS::Text::fromCosObject(value).utf8() == "Off";
}

// 0 where they have less than half of the shorter one in common.
double sharedLength(Fixed a, Fixed b, Fixed c, Fixed d)
{
    const auto [start, end] = std::minmax(a, b);
    const auto [otherStart, otherEnd] = std::minmax(c, d);
    const double length = double{std::min(end, otherEnd)} - std::max(start, otherStart);
    const double shorter = std::min(double{end} - start, double{otherEnd} - otherStart);
    return length >= shorter / 2 ? length : 0;
}

// How much of the field it covers. Captions end where the field begins, or a little behind that.
double coverageOf(const FixedRect& text, const FixedRect& field)
{
    return sharedLength(text.left, text.right, field.left, field.right)
        * sharedLength(text.bottom, text.top, field.bottom, field.top);
}

// In its line, and no further away than that is high.
bool isRightBehind(const FixedRect& first, const FixedRect& second)
{
    const double left = std::min(first.left, first.right),
                 right = std::max(first.left, first.right),
                 start = std::min(second.left, second.right);
    return sharedLength(first.bottom, first.top, second.bottom, second.top) > 0
        && start > (left + right) / 2
        && start - right <= std::abs(double{first.top} - first.bottom);
}

// "no, 20" over a 10 is an answer, too. Some programs write the same in both ways.
bool correctsField(const Writing& writing, CosObj widget)
{
    const CosObj value = GetInheritedEntry(widget, "V"_atom);
    return !writing.text.isEmpty() && Cos.getObjectType(value) == CosKind::string
        && CAS::Text::fromCosObject(value).compare(writing.text) != 0;
}

// What stands behind boxes is their caption.
bool isTextOrList(CosObj widget)
{
    const CosObj type = GetInheritedEntry(widget, "FT"_atom);
    const Atom name = Cos.getObjectType(type) == CosKind::name ? Cos.getNameAtom(type) : Atom::none;
    return name == "Tx"_atom || name == "Ch"_atom;
}

// The one that it covers most of, or else the one right before it. Between two fields, it may be
// the caption of the second.
CosObj findFieldOf(const Writing& writing, const std::vector<CosObj>& widgets)
{
    const FixedRect place = GetRectEntry(writing.comment, "Rect"_atom);
    CosObj below = Cos.getNullObject(), before = Cos.getNullObject();
    double most = 0;
    bool mayBeCaption = writing.text.isEmpty();
    for (const CosObj widget : widgets) {
        const FixedRect field = GetRectEntry(widget, "Rect"_atom);
        if (const double coverage = coverageOf(place, field);
            coverage > most && (isEmptyField(widget) || correctsField(writing, widget))) {
            most = coverage;
            below = widget;
        }
        if (isRightBehind(field, place) && isTextOrList(widget))
            before = widget;
        mayBeCaption |= isRightBehind(place, field);
    }
    return IsNull(below) && !mayBeCaption ? before : below;
}

std::set<std::string> textsOn(PDDoc form)
{
    std::set<std::string> texts;
    for (std::int32_t i = 0; form && i < PDModel.getPageCount(form); ++i)
        for (const Writing& each : readPage(form, i).writings)
            texts.insert(each.text.utf8());
    return texts;
}

std::set<std::u16string> namesOfFields(PDDoc form)
{
    std::set<std::u16string> names;
    if (CPDFieldTree* const fields = GetAllFields(form, true))
        fields->forEachField(true, [&](CPDField* field) {
            if (field->getType() != "Button"_atom) // one that sends it may come later
                names.emplace(field->getFullName().units());
            return true;
        });
    return names;
}

// Another copy of the same form has what its author has written there. Null without one.
PDDoc findCopyOnScreen(PDDoc form)
{
    const CAS::Path path = UnsavedInputs::findInput(GetPathOfDocument(form));
    for (const PDDoc shown : ListShownDocuments())
        if (shown != form && !GetPathOfDocument(shown).isSame(path)
            && namesOfFields(shown) == namesOfFields(form))
            return shown;
    return nullptr;
}

CAS::Text nameOfPage(std::int32_t index)
{
    CAS::Text name = MakeUIStringTextByKey("$$$/Dialogs/AddToDataSet/Page");
    name.replaceCString("%1", CAS::Text::fromInt(index + 1));
    return name;
}

}

std::vector<XFAOwnValue> ListTextsOutsideFields(PDDoc form, PDDoc blank)
{
    std::optional<std::set<std::string>> own; // most forms have nothing to compare with them
    std::vector<XFAOwnValue> texts;
    for (std::int32_t i = 0; i < PDModel.getPageCount(form); ++i) {
        const CommentedPage page = readPage(form, i);
        for (const Writing& each : page.writings) {
            if (!own) {
                blank = blank ? blank : findCopyOnScreen(form);
                own = textsOn(blank);
            }
            if (own->contains(each.text.utf8()))
                continue;
            const CosObj field = findFieldOf(each, page.widgets);
            CAS::Text place;
            if (CPDFieldTree* const fields = IsNull(field) ? nullptr : GetAllFields(form, true)) {
                place = fields->computeFullName(field).toText();
            } else if ((blank || page.isNotice) && !each.text.isEmpty()) {
                place = nameOfPage(i);
            }
            if (!place.isEmpty())
                texts.push_back({place,
                    each.text.isEmpty() ? MakeUIStringTextByKey("$$$/Fields/HasImage")
                                        : each.text});
        }
    }
    for (const std::string& text : ListTextsOnNotice(form)) // of a form that is live by now
        texts.push_back({nameOfPage(0), CAS::Text::fromUTF8(text)});
    return texts;
}

std::vector<XFAOwnValue> ListOtherEntries(PDDoc form)
{
    CPDFieldTree* const fields = GetAllFields(form, true);
    if (!fields)
        return {};
    tryHost([&] { fields->load(); }); // which notes them, also where some fields are damaged
    const DocScriptState* const state = GetDocScriptState(form, false);
    if (!state)
        return {};
    std::set<std::pair<std::string, std::string>> found; // of several places that say the same, one
    for (const auto& [dictionary, entry] : state->otherEntries)
        if (CPDField* const field = GetOrCreateFieldForDict(fields, dictionary, true)) {
            CAS::Text text;
            text.setFromUnicode(entry);
            text = GetToldValue(*field, FormString::fromText(text.handle()));
            found.emplace(field->getFullName().toText().utf8(), text.utf8());
        }
    std::vector<XFAOwnValue> entries;
    for (const auto& [name, text] : found)
        entries.push_back({CAS::Text::fromUTF8(name), CAS::Text::fromUTF8(text)});
    return entries;
}

TextsOverEmptyFields::Texts TextsOverEmptyFields::read(PDDoc form)
{
    Texts texts;
    CPDFieldTree* const fields = GetAllFields(form, true);
    std::vector<std::int32_t> pages; // of each of these
    std::vector<FixedRect> places;
    std::vector<CosObj> widgets;
    for (std::int32_t i = 0; fields && i < PDModel.getPageCount(form); ++i) {
        for (const CosObj widget : readPage(form, i).widgets) {
            const CosObj type = GetInheritedEntry(widget, "FT"_atom);
            if (Cos.getObjectType(type) != CosKind::name || Cos.getNameAtom(type) != "Tx"_atom)
                continue;
            if (!isEmptyField(widget))
                return {};
            pages.push_back(i);
            places.push_back(GetRectEntry(widget, "Rect"_atom));
            widgets.push_back(widget);
        }
    }
    if (widgets.empty())
        return texts;
    std::vector<HostText> found(places.size());
    readShownTexts(
        form, pages.data(), places.data(), static_cast<std::int32_t>(places.size()), found.data());
    bool areAllRead = true;
    for (std::size_t i = 0; i < found.size(); ++i) {
        areAllRead &= found[i] != nullptr;
        texts[fields->computeFullName(widgets[i]).toText().utf8()]
            += found[i] ? CAS::Text::own(found[i]).utf8() : "";
    }
    if (!areAllRead)
        texts.clear();
    return texts;
}

void TextsOverEmptyFields::add(const CAS::Text& file, PDDoc form)
{
    tryHost([&] { // without the library that reads pages, nobody knows
        if (Texts texts = read(form); !texts.empty())
            files_.emplace_back(file, std::move(texts));
    });
}

bool TextsOverEmptyFields::isEmpty() const
{
    const auto saysNothing = [](const auto& field) { return field.second.empty(); };
    return std::ranges::all_of(
        files_, [&](const auto& file) { return std::ranges::all_of(file.second, saysNothing); });
}

std::vector<std::pair<CAS::Text, std::vector<XFAOwnValue>>> TextsOverEmptyFields::list() const
{
    std::vector<std::pair<CAS::Text, std::vector<XFAOwnValue>>> drawn;
    if (isEmpty())
        return drawn;
    TextsOverEmptyFields all = *this;
    for (const PDDoc shown : ListShownDocuments())
        all.add({}, shown);
    std::map<std::string, std::set<std::string>> known; // by field
    for (const auto& [file, texts] : all.files_)
        for (const auto& [field, text] : texts)
            known[field].insert(text);
    for (const auto& [file, texts] : files_) {
        std::vector<XFAOwnValue> own;
        for (const auto& [field, text] : texts)
            if (!text.empty() && known[field].size() > 1)
                own.push_back({CAS::Text::fromUTF8(field), CAS::Text::fromUTF8(text)});
        if (!own.empty())
            drawn.emplace_back(file, std::move(own));
    }
    return drawn;
}

std::vector<XFAOwnValue> ListTextsOverEmptyFields(PDDoc form, PDDoc blank)
{
    const CAS::Text ofForm = CAS::Text::fromBytes("form");
    TextsOverEmptyFields drawn;
    drawn.add(ofForm, form);
    if (drawn.isEmpty()) // as in most answers, for which the blank form needn't be read
        return {};
    drawn.add({}, blank);
    for (auto& [file, texts] : drawn.list())
        if (file.compare(ofForm) == 0)
            return std::move(texts);
    return {};
}
