#include "forms/document/formdata/import/field_merge.h"

#include "forms/document/datafiles/data_errors.h"
#include "forms/document/datafiles/fdf_files.h"
#include "forms/document/formdata/form_of_data.h"
#include "forms/document/formdata/import/brought_changes.h"
#include "forms/document/formdata/import/corrections.h"
#include "forms/document/formdata/import/given_values.h"
#include "forms/document/formdata/import/referenced_pdfs.h"
#include "forms/document/formdata/import/shared_data.h"
#include "forms/document/formdata/spreadsheet/item_texts.h"
#include "forms/document/formdata/spreadsheet/typed_cells.h"
#include "forms/document/xfa_form/mirror/import_report.h"
#include "forms/document/xfa_form/mirror/missing_rows.h"
#include "forms/document/xfa_form/mirror/shown_use.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/appearance/content/page_forms.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/base/typed_format.h"
#include "forms/fields/formats/date_formats.h"
#include "forms/fields/formats/meant_values.h"
#include "forms/fields/formats/shown_numbers.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/check_box/shown_value.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/kinds/push_button/button_widget.h"
#include "forms/fields/kinds/push_button/icon_fit.h"
#include "forms/fields/kinds/text/rich_text.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/strings/numbers.h"
#include "forms/util/strings/unicode_text.h"
#include "forms/xfa/dom/node/node.h"
#include "forms/xfa/template/fields/field.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"

namespace {

bool isString(CosObj object)
{
    return Cos.getObjectType(object) == CosKind::string;
}

Atom encodingNameOf(CosDoc data)
{
    const auto name = GetDictValueOfType(RequireFDFDict(data), "Encoding"_atom, CosKind::name);
    return name ? Cos.getNameAtom(*name) : Atom::none;
}

using Entries = std::vector<std::pair<Atom, CosObj>>;

bool collectEntry(CosObj key, CosObj value, void* entries)
{
    static_cast<Entries*>(entries)->emplace_back(Cos.getNameAtom(key), value);
    return true;
}

bool isOfDesign(const Entries::value_type& entry)
{
    return std::ranges::none_of(
        std::initializer_list<Atom>{"AskForm"_atom, "Kids"_atom, "RV"_atom, "T"_atom, "V"_atom},
        [&](Atom key) { return key == entry.first; });
}

// A key that replaces all flags, and two that set and clear some.
struct FlagKeys {
    Atom replace, add, clear;
    CPDField::FlagsOperation replacing, adding, clearing;
};

// Bits are set before others are cleared, in whichever order the keys stand.
void applyFlags(
    CPDField& field, const FieldGuard& guard, CosObj entry, Atom key, const FlagKeys& keys)
{
    const auto apply = [&](Atom each, CPDField::FlagsOperation operation) {
        if (const auto bits = GetDictValueOfType(entry, each, CosKind::integer); bits && guard)
            field.setFlags(operation, Cos.getInteger(*bits));
    };
    if (Cos.dictHasKey(entry, keys.replace)) {
        if (key == keys.replace)
            apply(keys.replace, keys.replacing);
    } else if (key == keys.add || !Cos.dictHasKey(entry, keys.add)) {
        apply(keys.add, keys.adding);
        apply(keys.clear, keys.clearing);
    }
}

// Without members unless all of it is sound.
IconFit readIconFit(CosObj fit)
{
    const IconFit nothing{.members = 0};
    if (!IsDict(fit))
        return nothing;
    const auto when = GetDictValueOfType(fit, "SW"_atom, CosKind::name);
    const auto how = GetDictValueOfType(fit, "S"_atom, CosKind::name);
    const std::vector<CosObj> alignment = GetArrayItems(Cos.getDictEntry(fit, "A"_atom));
    const CosObj ignoresBorder = Cos.getDictEntry(fit, "FB"_atom);
    const auto isFraction = [](CosObj number) {
        const CosKind kind = Cos.getObjectType(number);
        return (kind == CosKind::integer || kind == CosKind::fixed) && Cos.getFixed(number) >= 0
            && Cos.getFixed(number) <= fixedOne;
    };
    if (!when || !how || alignment.size() != 2 || !isFraction(alignment[0])
        || !isFraction(alignment[1])
        || (!IsNull(ignoresBorder) && Cos.getObjectType(ignoresBorder) != CosKind::boolean))
        return nothing;
    return {.scaleWhen = Cos.getNameAtom(*when),
        .scaleHow = Cos.getNameAtom(*how),
        .horizontal = Cos.getFixed(alignment[0]),
        .vertical = Cos.getFixed(alignment[1]),
        .ignoresBorder = !IsNull(ignoresBorder) && Cos.getBoolean(ignoresBorder)};
}

bool hasValue(CosObj entry)
{
    return std::ranges::any_of(std::initializer_list<Atom>{"V"_atom, "RV"_atom}, [&](Atom key) {
        const CosObj value = Cos.getDictEntry(entry, key);
        return IsArray(value) ? Cos.getArrayLength(value) > 0
                              : !IsBlankValue(value) && !FormString::fromCosObj(value).isEmpty();
    });
}

// A form in XFA reads "(5)" where it isn't typed. False for what is no amount.
bool setAmount(const XFANode& node, const FormString& text)
{
    XFAFieldImpl* const field = AsXFAField(node);
    const xqString amount
        = field ? ReadXFATypedAmount(*field, XQStringFromFormString(text)) : xqString{};
    if (!amount.isEmpty())
        field->setRawValue(amount);
    return !amount.isEmpty();
}

FormString textFromUnits(std::u16string_view units)
{
    CAS::Text text;
    text.setFromUnicode(units);
    return FormString::fromText(text.handle());
}

// What a box exports that is ticked or not; nothing for any other field.
std::optional<FormString> tickOf(CPDField* field)
{
    auto* const box = field && field->getType() == "CheckBox"_atom && field->getWidgetCount() == 1
        ? static_cast<CChkBxBasedField*>(field)->getButton(0)
        : nullptr;
    return box ? std::optional{box->getExportValue()} : std::nullopt;
}

void forEachButton(
    CPDField& field, const FieldGuard& guard, const std::function<void(CButtonWidget&)>& routine)
{
    for (std::uint32_t i = 0; guard && i < field.getWidgetCount(); ++i)
        if (auto* button = dynamic_cast<CButtonWidget*>(field.getWidget(i)))
            routine(*button);
}

}

FieldMerge::FieldMerge(PDDoc document, PDDoc reference, CosDoc data, ImportBudget& budget,
    ImportMisfits& misfits, FormString prefix)
    : document_{document}
    , reference_{reference}
    , data_{data}
    , objects_{PDModel.getCosDoc(document)}
    , budget_{budget}
    , misfits_{misfits}
    , prefix_{std::move(prefix)}
    , encoding_{encodingNameOf(data)}
    , takesAttributes_{CanEditFormFields(document, nullptr)}
    , isSigned_{HasSignedField(document)}
    , askFormList_{Cos.getNullObject()}
{
}

std::vector<FDFFieldEntry> FieldMerge::listEntries(CosObj fields)
{
    std::vector<FDFFieldEntry> entries;
    listKids(fields, prefix_, 0, entries);
    nameRowsApart(entries);
    return entries;
}

// Other programs call all rows of a table alike. Where this form has "name_2" for the second one,
// its value goes there.
void FieldMerge::nameRowsApart(std::vector<FDFFieldEntry>& entries) const
{
    std::set<std::u16string> given;
    for (const FDFFieldEntry& entry : entries)
        given.emplace(entry.fullName.units());
    if (given.size() == entries.size())
        return;
    std::map<std::u16string, int> counts;
    for (FDFFieldEntry& entry : entries)
        if (const int count = ++counts[std::u16string{entry.fullName.units()}]; count > 1) {
            FormString row = entry.fullName;
            row.append(FormString::plain(FormatString("_%d", count)));
            if (!given.contains(std::u16string{row.units()}) && findField(row))
                entry.fullName = std::move(row);
        }
}

// `parent` ends with its period.
void FieldMerge::listKids(
    CosObj kids, const FormString& parent, int level, std::vector<FDFFieldEntry>& entries)
{
    for (std::int32_t i = 0; IsArray(kids) && i < Cos.getArrayLength(kids); ++i) {
        const CosObj entry = Cos.getArrayItem(kids, i);
        if (!IsDict(entry) || !isString(Cos.getDictEntry(entry, "T"_atom)))
            RaiseFormDataError(FormDataError::badFDF);
        FormString name = parent;
        name.append(encoding_.decode(Cos.getDictEntry(entry, "T"_atom)));
        budget_.visit();
        budget_.spend(name.bytes().size());
        if (level == maxFieldLevels)
            raiseHostError(errBadForm);

        const bool hasKids = Cos.dictHasKey(entry, "Kids"_atom);
        const CPDField* field
            = hasKids && !Cos.dictHasKey(entry, "V"_atom) ? findField(name) : nullptr;
        if (!hasKids || (field && field->getType() == "ListBox"_atom))
            addEntry({std::move(name), entry, hasKids}, entries);
        else
            listKids(Cos.getDictEntry(entry, "Kids"_atom), name.append(GetNameSeparator(name)),
                level + 1, entries);
    }
}

// All that it would bring is paid for before anything is set.
void FieldMerge::addEntry(FDFFieldEntry entry, std::vector<FDFFieldEntry>& entries)
{
    constexpr std::size_t bytesOfReferencedPage = 64 << 10; // a guess: its file is not open yet
    for (const Atom key : {"V"_atom, "RV"_atom, "Kids"_atom, "Opt"_atom, "A"_atom, "AA"_atom,
             "AskForm"_atom, "AP"_atom})
        if (const CosObj value = Cos.getDictEntry(entry.dictionary, key); !IsNull(value))
            budget_.spendOn(value, key != "AP"_atom);
    if (Cos.dictHasKey(entry.dictionary, "APRef"_atom))
        budget_.spend(bytesOfReferencedPage);
    entries.push_back(std::move(entry));
}

// What has no name would find the form itself.
CPDField* FieldMerge::findField(const FormString& fullName) const
{
    return fullName.isEmpty() ? nullptr : FindFieldByName(GetAllFields(document_, true), fullName);
}

void FieldMerge::makeRows(piDocumentContext& form, const std::vector<FDFFieldEntry>& entries) const
{
    std::vector<FormString> missing;
    for (const FDFFieldEntry& entry : entries)
        if (hasValue(entry.dictionary) && !findField(entry.fullName))
            missing.push_back(entry.fullName);
    MakeMissingRows(form, missing);
    std::erase_if(missing, [this](const FormString& name) { return findField(name) != nullptr; });
    ShowXFAFieldsToFill(form, missing);
}

void FieldMerge::apply(const std::vector<FDFFieldEntry>& entries)
{
    noteKept(entries);
    compareWithSource(entries);
    learnAmounts(entries);
    std::set<const FDFFieldEntry*> outdone = findOutdone(entries);
    outdone.merge(findGivenTwice(entries));
    std::vector<const FDFFieldEntry*> found;
    std::vector<FormString> names;
    for (const FDFFieldEntry& entry : entries)
        if (CPDField* field = findField(entry.fullName)) {
            if (!outdone.contains(&entry)) {
                found.push_back(&entry);
                names.push_back(entry.fullName);
            }
            applyAttributes(*field, entry);
        } else if (hasValue(entry.dictionary)) {
            noteLost(entry);
        }
    const XFACorrections corrections{document_};
    std::map<std::u16string, FormString> amounts;
    SetGivenFields(document_, names, [&](CPDField& field, std::size_t place, bool isFinal) {
        const CosObj value = Cos.getDictEntry(found[place]->dictionary, "V"_atom);
        if (HasXFAResult(field) && !IsNull(value))
            amounts.emplace(names[place].units(), FormString::fromCosObj(importValue(value)));
        MergeFDFField(field, *found[place], isFinal);
    });
    corrections.dropOutdated(misfits_, amounts);
}

// Those of a form in XFA for the data of which another field says more.
std::set<const FDFFieldEntry*> FieldMerge::findOutdone(const std::vector<FDFFieldEntry>& entries)
{
    if (!HasXFAForm(document_))
        return {};
    std::vector<const FDFFieldEntry*> given;
    std::vector<FormString> names, values;
    for (const FDFFieldEntry& entry : entries)
        if (const CosObj value = Cos.getDictEntry(entry.dictionary, "V"_atom); !IsNull(value)) {
            given.push_back(&entry);
            names.push_back(entry.fullName);
            values.push_back(FormString::fromCosObj(importValue(value)));
        }
    std::set<const FDFFieldEntry*> outdone;
    for (const std::size_t place : FindOutdoneXFAValues(document_, names, values, misfits_))
        outdone.insert(given[place]);
    return outdone;
}

// The last value of a field counts, and an empty one takes no other away.
std::set<const FDFFieldEntry*> FieldMerge::findGivenTwice(const std::vector<FDFFieldEntry>& entries)
{
    std::set<const FDFFieldEntry*> outdone;
    std::map<std::u16string, const FDFFieldEntry*> last;
    const auto valueOf = [&](const FDFFieldEntry& entry) {
        return FormString::fromCosObj(importValue(Cos.getDictEntry(entry.dictionary, "V"_atom)));
    };
    for (const FDFFieldEntry& entry : entries) {
        if (Cos.getObjectType(Cos.getDictEntry(entry.dictionary, "V"_atom)) != CosKind::string
            || !findField(entry.fullName))
            continue;
        const FDFFieldEntry*& former = last[std::u16string{entry.fullName.units()}];
        if (former && !hasValue(entry.dictionary)) {
            outdone.insert(&entry);
            continue;
        }
        if (former) {
            outdone.insert(former);
            if (hasValue(former->dictionary) && valueOf(*former) != valueOf(entry))
                misfits_.addLost({former->fullName.toText(), valueOf(*former).toText()});
        }
        former = &entry;
    }
    return outdone;
}

void FieldMerge::noteKept(const std::vector<FDFFieldEntry>& entries)
{
    std::vector<FormString> given;
    for (const FDFFieldEntry& entry : entries)
        if (!entry.fullName.isEmpty()
            && (entry.kidsAreValue || Cos.dictHasKey(entry.dictionary, "V"_atom)
                || Cos.dictHasKey(entry.dictionary, "RV"_atom)))
            given.push_back(entry.fullName);
    misfits_.noteKept(document_, given);
}

void FieldMerge::applyAttributes(CPDField& field, const FDFFieldEntry& entry)
{
    if (IsLockedBySignature(field))
        return;
    const FieldGuard guard{field};
    Entries attributes;
    Cos.enumerateEntries(entry.dictionary, hostCallback<collectEntry>(), &attributes);
    const std::optional<FieldDesign> before = std::ranges::any_of(attributes, isOfDesign)
        ? std::optional<FieldDesign>{field}
        : std::nullopt;
    for (const auto& [key, value] : attributes)
        if (guard)
            ApplyFDFFieldAttributes(field, guard, entry.dictionary, key, value);
    if (guard && before)
        before->noteChanges(field, misfits_);
    if (removesAskForm)
        Cos.removeDictEntry(entry.dictionary, "AskForm"_atom);
}

void FieldMerge::MergeFDFField(CPDField& field, const FDFFieldEntry& entry, bool tellsRefused)
{
    if (IsLockedBySignature(field)) {
        const CosObj given = Cos.getDictEntry(entry.dictionary, "V"_atom);
        const auto lettersIn = [](const FormString& text) {
            return text == FormString::plain("Off") ? std::u16string{} : LettersOf(text.units());
        };
        const FormString text
            = IsNull(given) ? FormString{} : FormString::fromCosObj(importValue(given));
        if (tellsRefused && !IsNull(given)
            && lettersIn(text) != lettersIn(field.getValueKey(FormString::utf16)))
            misfits_.addRefused(field, text);
        return;
    }
    const FieldGuard guard{field};
    if (field.getType() == "Sig"_atom)
        return;

    // A plain field takes the words of a text that has come with its formats alone.
    const bool takesRichValue = Cos.dictHasKey(entry.dictionary, "RV"_atom)
        && (field.getFlags() & flagRichText || !Cos.dictHasKey(entry.dictionary, "V"_atom));
    const Atom key = takesRichValue ? "RV"_atom : entry.kidsAreValue ? "Kids"_atom : "V"_atom;
    // A field that has become several since is none of them, and a value of their group would be
    // that of each.
    const std::vector<FormString> before = GetTexts(field);
    const bool isGroup = !field.hasWidgets() && field.getChildCount() > 0 && !HasXFAForm(document_);
    if (isGroup && hasValue(entry.dictionary))
        noteLost(entry);
    else if (const CosObj value = Cos.getDictEntry(entry.dictionary, key);
             !isGroup && !IsNull(value))
        setValue(field, guard, value, takesRichValue, tellsRefused);
    const bool isSameList = guard && field.getType() == "ListBox"_atom
        && !Cos.dictHasKey(entry.dictionary, "Opt"_atom) && GetTexts(field) == before;
    if (!guard || isSameList)
        return;
    // An answer is drawn anew whenever it is opened, and whoever signs it then is to see no change.
    if (isSigned_)
        ShowFieldValue(field);
    else
        field.regenerateAppearances({}, false);
}

void FieldMerge::noteLost(const FDFFieldEntry& entry)
{
    const bool hasPlainValue = !IsBlankValue(Cos.getDictEntry(entry.dictionary, "V"_atom));
    const CosObj value
        = importValue(Cos.getDictEntry(entry.dictionary, hasPlainValue ? "V"_atom : "RV"_atom));
    if (IsDict(value)) // a signature, which no data can bring
        return;
    CAS::Text text;
    for (const CosObj each : IsArray(value) ? GetArrayItems(value) : std::vector{value}) {
        if (!text.isEmpty())
            text.append(CAS::Text::fromUTF8(", "));
        text.append(FormString::fromCosObj(each).toText());
    }
    misfits_.addLost({entry.fullName.toText(), std::move(text)});
}

void FieldMerge::setValue(
    CPDField& field, const FieldGuard& guard, CosObj given, bool isMarkup, bool tellsRefused)
{
    CosObj value = importValue(given);
    const AtEnd copyGoes{[&] {
        if (guard)
            Cos.releaseObject(value); // the field may have stored another
    }};
    auto* textField = dynamic_cast<CTextField*>(&field);
    if (!textField) {
        const auto choices = readChoices(field, value, tellsRefused);
        if (choices && choices->empty())
            return;
        if (tellsRefused)
            misfits_.addShared(
                field, choices ? *choices : std::vector{FormString::fromCosObj(value)});
        const std::vector<FormString> refused
            = choices ? SetGivenTexts(field, *choices) : SetGivenValue(field, value);
        for (const FormString& text : refused)
            if (guard && tellsRefused)
                misfits_.addRefused(field, text);
        return;
    }
    if (IsArray(value) || IsDict(value)) // no text, whatever was meant by it
        return misfits_.addRefused(field, FormString::fromCosObj(value));
    FormString text = FormString::fromCosObj(value);
    const FormString own = readForField(
        field, isMarkup && !IsRichTextField(field) ? PlainTextFromRichText(text) : text);
    if (!guard)
        return;
    if (own != text) {
        text = own;
        value = NewTextObject(objects_, text.as(FormString::pdfText));
    }
    if (HasXFAResult(field)) {
        if (!text.isEmpty())
            misfits_.addTotal(field, text);
        return;
    }
    misfits_.addGiven(field, text);
    const bool isCut = SetCutValue(*textField,
        [&] { return field.setValue(value, "V"_atom) || !guard || HoldsFieldText(field, text); });
    if (!guard)
        return;
    const XFANode node = field.getXFANode(true);
    const bool isTooLong = node && !FindTooLongXFAText(*node).isEmpty();
    if (const bool isRefused = TakeXFARefusal(node); !isCut && !isRefused && !isTooLong)
        return;
    if (node && IsCalculated(field))
        misfits_.addTotal(field, text);
    else if (!setAmount(node, text))
        misfits_.addRefused(field, text);
}

CPDField* FieldMerge::findInSource(const CPDField& field) const
{
    CPDFieldTree* const fields
        = source && source->get() ? GetAllFields(source->get(), true) : nullptr;
    if (!fields)
        return nullptr;
    const FormString name = field.getFullName();
    CPDField* const own = FindFieldByName(fields, name);
    return own || !HasXFAForm(document_)
        ? own
        : FindFieldByName(fields, FormString::fromText(InFirstRows(name.toText()).handle()));
}

void FieldMerge::learnAmounts(const std::vector<FDFFieldEntry>& entries)
{
    for (const FDFFieldEntry& entry : entries)
        if (const CosObj value = Cos.getDictEntry(entry.dictionary, "V"_atom); isString(value))
            if (CPDField* const field = findField(entry.fullName);
                field && field->getType() == "Tx"_atom)
                amounts_.learn(*field, FormString::fromCosObj(importValue(value)));
}

FormString FieldMerge::readForField(CPDField& field, const FormString& text)
{
    if (field.getType() == "Tx"_atom && text.units().starts_with(u"D:"))
        if (const FieldScripts scripts = LoadFieldScripts(&field); scripts.category == "Date"_atom)
            return FormString::fromText(
                FormatPDFDateByScript(text.toText(), scripts.format).handle());
    CPDField* const theirs = findInSource(field);
    const ForeignAmount amount = amounts_.classify(theirs ? *theirs : field, text);
    if (amount == ForeignAmount::whole)
        return WithoutMarks(text);
    if (amount == ForeignAmount::uncertain || HasOpenYear(theirs ? *theirs : field, text.toText())
        || (!theirs && source && !source->isKnown() && MayMeanAnotherValue(field, text))
        || (!theirs && source && source->isOtherVersion() && MayBeInAnotherMonth(field, text)))
        misfits_.addUncertain(field, text);
    if (theirs)
        return ReadGivenNumber(field, RewriteValue(field, *theirs, showItem(field, *theirs, text)));
    return ReadGivenNumber(field, text);
}

// Where people write now what they have chosen there, a code would say nothing.
FormString FieldMerge::showItem(CPDField& field, CPDField& theirs, const FormString& code) const
{
    const ListItems items
        = readsCodesOfSource_ && GetTypedFormat(field) == TypedFormat::text && HasItems(theirs)
        ? ReadListItems(theirs)
        : ListItems{};
    const std::u16string* const shown = FindItemText(items, code.units());
    return shown ? textFromUnits(*shown) : code;
}

// A code means what it does in the form that it was chosen in. Nothing where it can be taken as it
// is. An item that this list lacks is named, and left out.
std::optional<std::vector<FormString>> FieldMerge::readChoices(
    CPDField& list, CosObj value, bool tellsRefused)
{
    const std::optional<FormString> tick = tickOf(&list);
    if (!source || !(tick || HasItems(list)))
        return std::nullopt;
    std::vector<FormString> texts;
    for (const CosObj each : IsArray(value) ? GetArrayItems(value) : std::vector{value})
        texts.push_back(MakeValueString(
            IsDict(each) ? Cos.getDictEntry(each, "V"_atom) : each, FormString::utf16));
    CPDField* const theirs = readsCodesOfSource_ ? findInSource(list) : nullptr;
    if (tick) {
        const bool isTicked = texts.size() == 1 && tickOf(theirs) == texts.front();
        return isTicked ? std::optional{std::vector{*tick}} : std::nullopt;
    }
    const bool isThere = theirs && theirs->getType() == list.getType();
    const bool haveOtherNumbers = isThere && HaveOtherNumbers(list, *theirs);
    if (haveOtherNumbers)
        misfits_.setOtherVersion();
    if (tellsRefused && (!isThere || !isSourceSure_ || haveOtherNumbers))
        misfits_.addCodes(list, texts);
    if (!isThere)
        return std::nullopt;
    if (auto* const buttons = dynamic_cast<CChkBxBasedField*>(theirs)) {
        for (FormString& text : texts)
            text = FormString::fromText(GetValueOfButton(*buttons, text.toText()).handle());
        if (ReadListItems(list).empty())
            return texts;
    }
    const ListItems own = ReadListItems(list), others = ReadListItems(*theirs);
    std::vector<FormString> choices;
    for (const FormString& text : texts)
        if (const auto item = FindChosenItem(own, others, text.units()))
            choices.push_back(textFromUnits(*item));
        else if (source->isTranslation()) // which has other texts, and the same codes
            choices.push_back(text);
        else if (tellsRefused)
            misfits_.addRefused(list, textFromUnits(*FindItemText(others, text.units())));
    return choices;
}

// The form that was found by its name may have taken the place of another version. Its prices tell.
void FieldMerge::compareWithSource(const std::vector<FDFFieldEntry>& entries)
{
    if (!source)
        return;
    const auto hasOtherPrices = [&](PDDoc form) {
        return std::ranges::any_of(entries, [&](const FDFFieldEntry& entry) {
            const CosObj value = Cos.getDictEntry(entry.dictionary, "V"_atom);
            CPDField* const field = isString(value)
                ? FindFieldByName(GetAllFields(form, true), entry.fullName)
                : nullptr;
            return field && HasOtherFixedValue(*field, FormString::fromCosObj(importValue(value)));
        });
    };
    if (source->isOtherVersion())
        return misfits_.setOtherVersion();
    isSourceSure_ = source->get() && (source->isSameCopy() || !hasOtherPrices(source->get()));
    readsCodesOfSource_ = source->get() && (isSourceSure_ || hasOtherPrices(document_));
}

CosObj FieldMerge::importValue(CosObj value) const
{
    if (encoding_.converts() && IsArray(value))
        return DecodeFDFStringArray(value);
    if (encoding_.converts() && (isString(value) || Cos.getObjectType(value) == CosKind::stream))
        return NewTextObject(objects_, encoding_.decode(value));
    return CopyCosObject(objects_, value, false, false);
}

CosObj FieldMerge::DecodeFDFStringArray(CosObj array) const
{
    const auto decode = [&](CosObj string) {
        if (!isString(string))
            RaiseFormDataError(FormDataError::badFDF);
        return NewStringObject(objects_, encoding_.decode(string).bytes());
    };
    const CosObj decoded = Cos.newArray(objects_, false, Cos.getArrayLength(array));
    for (const CosObj item : GetArrayItems(array)) {
        if (!IsArray(item) || Cos.getArrayLength(item) != 2) {
            AppendArrayItem(decoded, decode(item));
            continue;
        }
        const CosObj pair = Cos.newArray(objects_, false, 2);
        for (const CosObj string : GetArrayItems(item))
            AppendArrayItem(pair, decode(string));
        AppendArrayItem(decoded, pair);
    }
    return decoded;
}

void FieldMerge::ApplyFDFFieldAttributes(
    CPDField& field, const FieldGuard& guard, CosObj entry, Atom key, CosObj value)
{
    if (key == "AskForm"_atom)
        return noteAskForm(field, value);
    if (!takesAttributes_)
        return;
    if (key == "Ff"_atom || key == "SetFf"_atom || key == "ClrFf"_atom)
        return applyFlags(field, guard, entry, key,
            {"Ff"_atom, "SetFf"_atom, "ClrFf"_atom, CPDField::replaceFlags, CPDField::addFlags,
                CPDField::clearFlags});
    if (key == "F"_atom || key == "SetF"_atom || key == "ClrF"_atom)
        return applyFlags(field, guard, entry, key,
            {"F"_atom, "SetF"_atom, "ClrF"_atom, CPDField::replaceAnnotFlags,
                CPDField::addAnnotFlags, CPDField::clearAnnotFlags});

    if (auto* choice = key == "Opt"_atom ? dynamic_cast<CChoiceBasedField*>(&field) : nullptr) {
        choice->setOptArray(importValue(value));
    } else if (key == "AA"_atom) {
        applyActions(field, value);
    } else if (key == "A"_atom) {
        setAction(field, TriggerAtom(triggerMouseUp), value, true);
    } else if (key == "AP"_atom || key == "APRef"_atom) {
        if (key == "AP"_atom || !Cos.dictHasKey(entry, "AP"_atom))
            ImportButtonIcons(field, guard, value, key == "APRef"_atom);
    } else if (key == "IF"_atom) {
        forEachButton(
            field, guard, [&](CButtonWidget& button) { button.setIconFit(readIconFit(value)); });
    } else {
        return;
    }
    isPlain_ = false;
}

void FieldMerge::applyActions(CPDField& field, CosObj triggers)
{
    if (!IsDict(triggers))
        return;
    const auto scriptOf = [&](Atom trigger) {
        const CosObj action = Cos.getDictEntry(triggers, trigger);
        return IsDict(action) ? GetJavaScriptText(PDModel.actionFromCosObj(action))
                              : CAS::Text::fromTextHandle(nullptr);
    };
    StoreFieldScripts(&field,
        {.format = scriptOf("F"_atom),
            .keystroke = scriptOf("K"_atom),
            .validate = scriptOf("V"_atom),
            .calculate = scriptOf("C"_atom)});
    for (int i = firstAdditionalTrigger; i <= lastWidgetTrigger; ++i)
        setAction(field, TriggerAtom(i), Cos.getDictEntry(triggers, TriggerAtom(i)), false);
}

void FieldMerge::setAction(CPDField& field, Atom trigger, CosObj action, bool isIndirect)
{
    if (!IsDict(action))
        return;
    field.setTriggerAction(
        trigger, PDModel.actionFromCosObj(CopyCosObject(objects_, action, false, isIndirect)));
}

void FieldMerge::noteAskForm(CPDField& field, CosObj keys)
{
    if (!IsArray(keys))
        return;
    const CosObj keyList = Cos.copyObject(keys, data_, false);
    Cos.insertArrayItem(keyList, 0, NewStringObject(data_, field.getFullName().bytes()));
    if (IsNull(askFormList_))
        askFormList_ = Cos.newArray(data_, false, 1);
    AppendArrayItem(askFormList_, keyList);
}

void FieldMerge::ImportButtonIcons(
    CPDField& field, const FieldGuard& guard, CosObj icons, bool areReferences)
{
    if (!IsDict(icons) || field.getType() != "Button"_atom)
        return;
    for (const auto& keys :
        {std::pair{"N"_atom, "I"_atom}, {"D"_atom, "IX"_atom}, {"R"_atom, "RI"_atom}}) {
        const CosObj given = Cos.getDictEntry(icons, keys.first);
        const CosObj source = areReferences ? ResolveFDFPageReference(given) : given;
        if (!guard || Cos.getObjectType(source) != CosKind::stream)
            continue;
        const CosObj icon = CopyCosObject(objects_, source, true, false);
        forEachButton(
            field, guard, [&](CButtonWidget& button) { button.setIcon(icon, keys.second); });
    }
}

// A form XObject of the document, or the null object.
CosObj FieldMerge::ResolveFDFPageReference(CosObj reference)
{
    CosObj form = Cos.getNullObject();
    if (!IsDict(reference) || !isString(Cos.getDictEntry(reference, "Name"_atom)))
        return form;
    const CosObj file = Cos.getDictEntry(reference, "F"_atom);
    const ReferencedPDF opened
        = IsNull(file) ? ReferencedPDF{} : OpenReferencedPDF(reference_, data_, file, {}, origin);
    const PDDoc source = IsNull(file) ? document_ : opened.document.get();
    if (!source)
        return form;
    tryHost([&] {
        std::int32_t length = 0;
        const char* name = Cos.getStringBytes(Cos.getDictEntry(reference, "Name"_atom), &length);
        for (const Atom treeName : {"Pages"_atom, "Templates"_atom}) {
            const PDNameTree tree = PDModel.getNameTree(source, treeName);
            if (!PDModel.isNameTreeValid(tree))
                continue;
            if (const CosObj page = PDModel.getNameTreeEntry(tree, name, length); IsDict(page)) {
                form = MakePageFormXObjectFromDict(objects_, page);
                return;
            }
        }
    });
    return form;
}

bool HoldsFieldText(CPDField& field, const FormString& text)
{
    return (field.getFlags() & (flagRichText | flagFileSelect))
        || LettersOf(field.getValueKey(FormString::utf16).units()) == LettersOf(text.units());
}

bool SetCutValue(CTextField& field, const std::function<bool()>& set)
{
    const FieldGuard guard{field};
    const std::uint32_t limit = field.getMaxLen();
    if (limit == 0)
        return !set();
    // A part of a number is another one, and what is calculated comes anew with the others.
    const bool isCalculated = HasCalculation(field.getDict());
    const bool staysWhole = isCalculated || GetTypedFormat(field) == TypedFormat::number;
    field.setMaxLen(0);
    bool isCut = false;
    const std::int32_t error = tryHost([&] { isCut = guard && !set() && !isCalculated; });
    if (guard && staysWhole) {
        field.setMaxLen(limit, CTextField::LongValue::stays);
    } else if (guard) {
        const FormString whole = field.getValueKey(FormString::utf16);
        field.setMaxLen(limit);
        isCut |= guard && field.getValueKey(FormString::utf16) != whole;
    }
    if (error)
        raiseHostError(error);
    return isCut;
}
