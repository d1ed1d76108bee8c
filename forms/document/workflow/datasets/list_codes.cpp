/*
 * Gathers the codes and texts of list items from several forms, finds the fields whose codes
 * disagree, and can make a form hold the texts in place of those codes for a while. The forms go
 * through ListCodes first, which files their items by kind of field and by language and notes the
 * names of mixed lists. TextsForCodes then reads these names, so it has to be made after the last
 * form was added. It changes the values in the form itself and puts the former ones back when it
 * is destroyed, so the form must stay open until then.
 */
#include "forms/document/workflow/datasets/list_codes.h"

#include "forms/document/formdata/spreadsheet/data_rows.h"
#include "forms/document/formdata/spreadsheet/form_of_copy.h"
#include "forms/document/workflow/datasets/form_data.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/form/nodes/data_binding.h"

#include <algorithm>
#include <iterator>

namespace {

bool hasItems(const FieldAdaptor& field)
{
    const FieldAdaptor::Kind kind = field.getKind();
    return field.getPDField() ? HasItems(*field.getPDField())
                              : kind == FieldAdaptor::Kind::listBox
            || kind == FieldAdaptor::Kind::comboBox || kind == FieldAdaptor::Kind::exclusionGroup;
}

bool isTyped(FieldAdaptor::Kind kind)
{
    return kind == FieldAdaptor::Kind::text || kind == FieldAdaptor::Kind::numeric
        || kind == FieldAdaptor::Kind::dateTime;
}

std::string utf8Of(const std::u16string& units)
{
    CAS::Text text;
    text.setFromUnicode(units);
    return text.utf8();
}

// Whether `known` has none of these keys with another value.
bool addCodes(
    std::map<std::string, std::string>& known, const std::map<std::string, std::string>& own)
{
    // Goes on after a difference, so that the remaining keys are still learnt. The value that came
    // first stays: with 1=Yes known, 1=No and 2=Maybe give false and leave 1=Yes, 2=Maybe.
    bool isSame = true;
    for (const auto& [key, value] : own)
        isSame &= known.emplace(key, value).first->second == value;
    return isSame;
}

CosObj newString(CosDoc document, const FormString& text)
{
    return NewStringObject(document, text.bytes());
}

std::string listNames(const std::set<std::u16string>& lists)
{
    std::string names;
    for (const std::u16string& name : lists) {
        names += (names.empty() ? "" : ", ") + utf8Of(name);
    }
    return names;
}

void putOrRemove(CosObj dictionary, Atom key, CosObj value)
{
    // Null stands for an entry that the dictionary didn't have before, so undoing the change must
    // take the key out again.
    if (IsNull(value))
        Cos.removeDictEntry(dictionary, key);
    else
        Cos.putDictEntry(dictionary, key, value);
}

}

// Codes are compared only among forms of one language, since translated texts differ anyway. Once
// 24 languages are known, a form of a further one is compared with the first.
ListCodes::Language& ListCodes::Kind::findLanguage(const FormLists& form)
{
    constexpr std::size_t mostLanguages = 24;
    const auto same = std::ranges::find_if(
        languages, [&](const Language& known) { return form.hasLanguageOf(known.first); });
    if (same != languages.end())
        return *same;
    return languages.size() < mostLanguages ? languages.emplace_back(form) : languages.front();
}

void ListCodes::addReader(PDDoc dataSet)
{
    // Set before any form is added, as add() asks the reader about each list that has codes. Forms
    // added earlier would not be held against it.
    reader_ = dataSet;
    add(dataSet);
}

// A form that has no such field, as one for something else, says nothing about its codes.
bool ListCodes::isUnknownToReader(const FieldAdaptor& list) const
{
    const FieldAdaptor there
        = reader_ ? FindFieldAdaptor(reader_, GetDataName(list)) : FieldAdaptor{};
    return there && !hasItems(there);
}

void ListCodes::add(PDDoc form)
{
    const FormLists lists = ReadFormLists(form);
    buttons_.add(lists);
    for (const FieldAdaptor& list : CollectDataObjects(form)) {
        // Without indices, fields that differ only in these share one entry, and their codes must
        // agree as well.
        const std::u16string name = WithoutIndices(GetDataName(list).units());
        CPDField* const field = list.getPDField();
        const bool isList = hasItems(list);
        const ListItems items = !isList ? ListItems{}
            : field                     ? ReadAnsweredItems(*field)
                                        : ReadListItems(list.getXFANode());
        if (isTyped(list.getKind()))
            beside_.addText(name);
        else if (isList && field)
            beside_.addButtons(name, ReadWordlessStates(*field));
        // Fields without items are passed on too, with an empty list, and only then is the name
        // looked up: what this very field adds may be what makes it mixed.
        beside_.addList(
            name, items, lists.buttons.contains(std::u16string{GetDataName(list).units()}));
        if (beside_.contains(name))
            mixed_.insert(name);
        if (!isList)
            continue;
        // Lists with a PDF field and those that only XFA has are kept apart, so a difference
        // between the two kinds doesn't count here.
        Kind& kind = kinds_[list.getPDField() ? 0 : 1];
        Codes& known = kind.findLanguage(lists).codes[name];
        Codes own; // the first of several items that have the same counts
        for (const auto& [code, text] : items) {
            own.ofTexts.emplace(utf8Of(text), utf8Of(code));
            own.texts.emplace(utf8Of(code), utf8Of(text));
        }
        // Worked out ahead of the condition below, where a difference in the texts would skip it
        // and leave this form's items out of the map. Both directions matter: 1=Yes against 1=No
        // differs by code, 1=Yes against 2=Yes by text.
        const bool hasSameCodes = addCodes(known.ofTexts, own.ofTexts);
        // Where each item's code is its own text, a reader with a plain field of that name loses
        // nothing.
        const bool hasCodes = std::ranges::any_of(
            own.texts, [](const auto& item) { return item.first != item.second; });
        // The last branch is reached only if the codes agree within the language. Another text for
        // a code must then come from a form in another language, as with 1=Yes and 1=Ja.
        if (!addCodes(known.texts, own.texts) || !hasSameCodes
            || (hasCodes && isUnknownToReader(list)))
            mixed_.insert(name);
        else if (!addCodes(kind.texts[name], own.texts))
            inOtherWords_.insert(name);
    }
}

// Unlike add(), this learns no codes from the copy. It only marks names as mixed where both have a
// PDF field of the same name and type with other codes.
void ListCodes::addCopy(PDDoc copy, PDDoc form)
{
    if (!HasListsOfOtherForm(copy, form))
        return;
    for (const FieldAdaptor& list : CollectDataObjects(copy)) {
        CPDField* const own = hasItems(list) ? list.getPDField() : nullptr;
        CPDField* const there
            = own ? FindFieldByName(GetAllFields(form, true), own->getFullName()) : nullptr;
        if (there && there->getType() == own->getType()
            && HaveOtherCodes(ReadListItems(*there), ReadListItems(*own)))
            mixed_.insert(WithoutIndices(GetDataName(list).units()));
    }
}

std::string ListCodes::listMixed() const
{
    return listNames(mixed_);
}

std::string ListCodes::listInOtherWords() const
{
    // A name can be in both sets, when one form has other words and another has other codes. It is
    // then listed as mixed only.
    Names others;
    std::ranges::set_difference(inOtherWords_, mixed_, std::inserter(others, others.end()));
    return listNames(others);
}

TextsForCodes::TextsForCodes(PDDoc form, const ListCodes& codes)
{
    if (!codes.areMixed())
        return;
    for (const FieldAdaptor& list : CollectDataObjects(form)) {
        if (!hasItems(list) || !codes.mixed_.contains(WithoutIndices(GetDataName(list).units())))
            continue;
        if (CPDField* const own = list.getPDField())
            show(*own);
        else
            show(list.getXFANode());
    }
}

TextsForCodes::~TextsForCodes()
{
    for (const auto& restore : restore_)
        tryHost(restore);
}

// The items change with the value, or whoever reads it would look for its code again.
void TextsForCodes::show(CPDField& list)
{
    const CosObj field = list.getDict();
    const CosDoc document = Cos.getObjectDoc(field);
    const auto put = [&](Atom key, CosObj value) {
        // The former entry is read while the closure is made, thus before the new value replaces
        // it.
        restore_.push_back([field, key, former = Cos.getDictEntry(field, key)] {
            putOrRemove(field, key, former);
        });
        Cos.putDictEntry(field, key, value);
    };
    // Buttons get only another value; their items stay as they are. A state without a text is left
    // alone.
    if (dynamic_cast<CChkBxBasedField*>(&list)) {
        const ListItems buttons = ReadAnsweredItems(list);
        const FormString chosen = list.getValueKey(FormString::utf16);
        if (const auto* text = FindItemText(buttons, chosen.units()))
            put("V"_atom,
                newString(
                    document, FormString::fromText(CAS::Text::fromUTF8(utf8Of(*text)).handle())));
        return;
    }
    // The cast isn't checked: whatever has items and is no button must be a choice field.
    auto& own = static_cast<CChoiceBasedField&>(list);
    const std::vector<ChoiceOption> items = own.buildOptionList(FormString::utf16).options;
    std::vector<FormString> chosen = own.getValueStrings(FormString::utf16);
    // Also true if there are no values at all, so chosen[0] exists further down.
    if (std::ranges::all_of(chosen, &FormString::isEmpty)) // "Please choose"
        return;
    const CosObj texts = Cos.newArray(document, false, static_cast<std::int32_t>(items.size()));
    for (std::int32_t place = 0; const ChoiceOption& item : items)
        Cos.putArrayItem(texts, place++, newString(document, item.display));
    // Codes must be looked up before V and Opt are replaced, since the codes are gone from the
    // field afterwards. A value that matches no item stays as it is.
    const ListItems answered = ReadAnsweredItems(list);
    for (FormString& value : chosen)
        if (const auto* text = FindItemText(answered, value.units()))
            value = FormString::fromText(CAS::Text::fromUTF8(utf8Of(*text)).handle());
    // One choice is written as a string and several as an array. With the options 1=Yes and 2=No
    // and the value 2, V becomes No and Opt becomes Yes, No: a plain string in Opt is both code
    // and text.
    CosObj value = newString(document, chosen[0]);
    if (chosen.size() > 1) {
        value = Cos.newArray(document, false, static_cast<std::int32_t>(chosen.size()));
        for (std::int32_t place = 0; const FormString& each : chosen)
            Cos.putArrayItem(value, place++, newString(document, each));
    }
    put("V"_atom, value);
    put("Opt"_atom, texts);
}

// The data alone, of which nobody hears: the form would calculate with them. Where several items
// can be chosen, each has a value of its own.
void TextsForCodes::show(const XFANode& list)
{
    const ListItems items = ReadListItems(list);
    const auto showIn = [&](XFANodeImpl* node) {
        const xqRef<XFADataValueImpl> data{castObject<XFADataValueImpl>(node)};
        if (!data)
            return;
        const xqString code = data->getValue();
        const auto* const shown = FindItemText(items, NewASTextFromXQString(code).units());
        // An empty code means that nothing is chosen, and an empty text would wipe out the answer,
        // so both leave the data unchanged.
        if (code.isEmpty() || !shown || shown->empty())
            return;
        const xqString text{utf8Of(*shown)};
        // Keeps the node along with its code, so that the destructor can write the code back
        // without looking for the node again, and just as silently.
        restore_.push_back([data, code] { data->setValue(code, XFADataValueImpl::Notify::no); });
        data->setValue(text, XFADataValueImpl::Notify::no);
    };
    XFANodeImpl* const data = GetXFABoundData(list.get());
    showIn(data);
    // If the bound node is no value itself, its children hold the choices: with 1 and 3 chosen,
    // each of the two gets its own text.
    if (data && !castObject<XFADataValueImpl>(data))
        for (XFANodeImpl* const each : data->children())
            showIn(each);
}
