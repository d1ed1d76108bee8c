/*
 * Writes the value of a choice field and keeps the indices in step with it. setValue sorts values
 * into two ways: those found among the items go through commitSelection, which writes `I` and `V`
 * after listeners have agreed, and all others go through setValueOutsideItems, which removes `I`.
 * setOptionList replaces the items first and then commits a selection, because the indices refer
 * to the new items. Listeners may end the field's life, so guards are asked again after they have
 * run.
 */
#include "forms/fields/kinds/choice/choice_field.h"

#include "forms/fields/above/scripts.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/support/form_writing.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/pdf/replace_entry.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/value.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>

// Changing the value of choice fields. `V` and `I` change together or not at all.

namespace {

void setXFASelection(const XFANode& field, const std::vector<FormString>& keys)
{
    if (!field)
        return;
    // Several values need an exData element. Content of another kind is replaced by one first, and
    // the cast below relies on that.
    XFANode content = &GetXFAValueContent(*field);
    if (content->getTag() != XFATag::exData)
        content = castObject<XFAValueImpl>(content->getParent())->replaceContent(XFATag::exData);
    content->setText("text/xml"_xq, XFATag::contentType);
    std::vector<xqString> values;
    for (const FormString& key : keys)
        values.push_back(XQStringFromFormString(key));
    static_cast<XFAExDataImpl&>(*content).setValues(values);
}

CosObj newStrings(CosDoc document, const std::vector<FormString>& texts)
{
    CosObj strings = Cos.newArray(document, false, static_cast<std::int32_t>(texts.size()));
    for (std::int32_t i = 0; const FormString& text : texts)
        Cos.putArrayItem(strings, i++, NewStringObject(document, text.bytes()));
    return strings;
}

CosObj newIntegers(CosDoc document, const std::vector<std::uint32_t>& numbers)
{
    CosObj integers = Cos.newArray(document, false, static_cast<std::int32_t>(numbers.size()));
    for (std::int32_t i = 0; const std::uint32_t number : numbers)
        Cos.putArrayItem(
            integers, i++, Cos.newInteger(document, false, static_cast<std::int32_t>(number)));
    return integers;
}

// Puts the field's `I` back unless the value was written that it doesn't belong to.
class IndicesRemoval {
public:
    IndicesRemoval(CPDField& field, CosObj value)
        : guard_(field)
        , dictionary_(field.getDict())
        , value_(value)
        , indices_(Cos.getDictEntry(dictionary_, "I"_atom))
    {
        Cos.removeDictEntry(dictionary_, "I"_atom);
    }
    ~IndicesRemoval()
    {
        // The indices return only if the field is still there and `V` isn't the value that was to
        // be set. If (typed) is set where `V` is (typed) already, `I` [0] stays away even though
        // nothing may have been written, because it doesn't belong to that text.
        if (!written_ && guard_ && !IsNull(indices_)
            && !CosObjectsEquivalent(Cos.getDictEntry(dictionary_, "V"_atom), value_))
            Cos.putDictEntry(dictionary_, "I"_atom, indices_);
        else
            Cos.releaseObject(indices_);
    }
    // A copy would put back or release the same indices a second time.
    IndicesRemoval(const IndicesRemoval&) = delete;
    IndicesRemoval& operator=(const IndicesRemoval&) = delete;

    void valueWritten() { written_ = true; }

private:
    FieldGuard guard_;
    CosObj dictionary_;
    CosObj value_;
    CosObj indices_;
    bool written_ = false;
};

}

// For values that no item has: typed text, null, or several values in a field for one item. They
// are written as they come.
bool CChoiceBasedField::setValueOutsideItems(CosObj value)
{
    IndicesRemoval removal{*this, value};
    const bool written = CPDField::setValue(value, "V"_atom);
    if (written)
        removal.valueWritten();
    return written;
}

// Values that no item has are dropped as soon as one other value is found: in a field for several
// items, [(Cherry) (a) (x) (a)] becomes the selection {0, 2}. Several values for a field that
// takes one are not looked up at all, and the array is written unchanged, without `I`.
bool CChoiceBasedField::setValue(CosObj value, Atom)
{
    const std::vector<FormString> strings = ValueStringsFromObject(value, FormString::pdfText);
    std::vector<std::uint32_t> indices;
    if (strings.size() == 1 || getFlags() & flagMultiSelect)
        indices = FindOptions(buildOptionList(FormString::pdfText).options, strings);
    return indices.empty() ? setValueOutsideItems(value) : commitSelection(std::move(indices));
}

FormString CChoiceBasedField::getValueKey(FormString::Kind kind)
{
    if (!IsArray(getEntry("V"_atom)))
        return CPDField::getValueKey(kind);
    // Other programs write a single choice as an array, too.
    const std::vector<FormString> strings = getValueStrings(kind);
    // [(b)] counts as "b". Several values, or an empty array, have no single key and give an empty
    // text.
    return strings.size() == 1 ? strings.front() : FormString::plain("").as(kind);
}

// Only looks the texts up and selects nothing; the caller commits the indices. The texts have to
// be export values, and one unknown text makes the whole search fail. Indices are filled for
// `found` alone. A text given twice yields one index.
CChoiceBasedField::TextMatch CChoiceBasedField::selectByTexts(
    const std::vector<CAS::Text>& texts, std::vector<std::uint32_t>& indices)
{
    indices.clear();
    if (texts.size() > 1 && !(getFlags() & flagMultiSelect))
        return TextMatch::tooMany;
    std::vector<FormString> keys;
    for (const CAS::Text& text : texts)
        keys.push_back(FormString::fromText(text.handle()));
    bool all = false;
    std::vector<std::uint32_t> found
        = FindOptions(buildOptionList(FormString::pdfText).options, keys, &all);
    // Without texts `all` is true although nothing was found, hence the second check.
    if (!all || found.empty())
        return TextMatch::notFound;
    indices = std::move(found);
    return TextMatch::found;
}

// Brings `I` in line with the value that is there, or removes it if no item is selected. `V` stays
// as it is, and no listener is told.
void CChoiceBasedField::renewSelectedIndices()
{
    const std::vector<std::uint32_t> indices = buildOptionList(FormString::pdfText).selected;
    ReplaceDictEntry(getDict(), "I"_atom,
        indices.empty() ? Cos.getNullObject() : newIntegers(Cos.getObjectDoc(getDict()), indices));
}

// Some programs write the indices of the chosen items alone, and others show those.
void CLstBxField::fieldRegistered()
{
    const PDDoc document = getDocument();
    const CosObj indices = readEntry("I"_atom), items = getOptArray();
    // Writes only where `V` is missing, and leaves XFA forms and signed plain forms untouched.
    if (!IsArray(indices) || !IsArray(items) || !IsNull(readEntry("V"_atom)) || HasXFAForm(document)
        || IsSignedPlainForm(document))
        return;
    const std::vector<ChoiceOption> options = buildOptionList(FormString::pdfText).options;
    std::vector<FormString> keys;
    for (const CosObj index : GetArrayItems(indices))
        if (Cos.getObjectType(index) == CosKind::integer && Cos.getInteger(index) >= 0
            && std::cmp_less(Cos.getInteger(index), options.size()))
            keys.push_back(options[static_cast<std::size_t>(Cos.getInteger(index))].key());
    if (keys.empty())
        return;
    // Has to be in place before the entry is written, since filling in `V` on opening is not to
    // count as a change of the document.
    const DocFlagsGuard openingIsNoChange{document};
    const CosDoc objects = Cos.getObjectDoc(getDict());
    Cos.putDictEntry(getDict(), "V"_atom,
        keys.size() == 1 ? NewStringObject(objects, keys.front().bytes())
                         : newStrings(objects, keys));
}

// Returns whether the selection was written, so false stands for no change, no valid index or a
// refusal. An empty vector clears the value. Whether the field may have several items is checked
// in setValue and selectByTexts, not here.
bool CChoiceBasedField::commitSelection(std::vector<std::uint32_t> indices)
{
    if (indices.empty())
        return setValueOutsideItems(Cos.getNullObject());
    const ChoiceOptionList list = buildOptionList(FormString::pdfText);
    // Sorting and dropping duplicates makes the indices comparable with the current selection, and
    // {2, 0} is written as [0 2].
    std::ranges::sort(indices);
    indices.erase(std::ranges::unique(indices).begin(), indices.end());
    std::erase_if(indices, [&](std::uint32_t index) { return index >= list.options.size(); });
    std::vector<FormString> keys;
    for (const std::uint32_t index : indices)
        keys.push_back(list.options[index].key());
    // Both have to be equal. Of two items with the value "x", choosing the other one leaves the
    // keys alike and changes only the index.
    if (keys.empty() || (indices == list.selected && keys == getValueStrings(FormString::pdfText)))
        return false;

    PDDoc document = getDocument();
    const FieldGuard guard{*this};
    const bool isSingle = keys.size() == 1;
    // What listeners hear of: the text for the person first, then the value; nothing of several.
    const auto announced = [&](const FormString& text) {
        return (isSingle ? text : FormString::plain("")).as(FormString::utf16);
    };
    FormsNotificationRecord record;
    record.document = document;
    record.field = this;
    record.value = announced(list.options[indices.front()].display);
    TellOfValue(FormsNotification::FieldValueWillChange, record);
    // A listener refuses with a result other than 0, and it may also have removed the field. The
    // dictionary must not be touched before this check.
    if (record.result || !guard)
        return false;

    CosDoc objects = Cos.getObjectDoc(getDict());
    ReplaceDictEntry(getDict(), "I"_atom, newIntegers(objects, indices));
    ReplaceDictEntry(getDict(), "V"_atom,
        isSingle ? NewStringObject(objects, keys.front().bytes()) : newStrings(objects, keys));

    const XFAFormOfFields* context = FindXFAFormOfFields(document);
    // Several items in an XFA form go into the node as a list, and the function ends without
    // FieldValueDidChange or calculations. The node is left alone while the form itself writes the
    // fields, or the change would go back to where it came from.
    if (context && !isSingle) {
        if (!context->isWritingFields() && !FormWriting::isUnderWay(document))
            setXFASelection(getXFANode(true), keys);
        return true;
    }
    record.value = announced(keys.front());
    TellOfValue(FormsNotification::FieldValueDidChange, record);
    // The listeners just told may have removed the field, so the calculations get null then.
    if (!context)
        RunCalculations(document, guard ? this : nullptr);
    return true;
}

// Replaces items, default value and selection together. The order matters: the old selection is
// read first, then setOptArray drops `I`, and the indices in the list are committed against the
// new items.
void CChoiceBasedField::setOptionList(const ChoiceOptionList& list)
{
    const FieldGuard guard{*this};
    CosDoc objects = Cos.getObjectDoc(getDict());
    // What somebody typed into a combo box was none of the items, and doesn't go with them.
    const bool keepsValue = list.selected.empty() && !list.options.empty() && getFlags() & flagCombo
        && buildOptionList(FormString::pdfText).selected.empty();
    const auto compact = [](const FormString& text) { return text.as(FormString::pdfText); };
    CosObj items = Cos.newArray(objects, false, static_cast<std::int32_t>(list.options.size()));
    for (std::int32_t i = 0; const auto& [display, exportValue] : list.options)
        Cos.putArrayItem(items, i++,
            exportValue ? newStrings(objects, {compact(exportValue), compact(display)})
                        : NewStringObject(objects, compact(display).bytes()));
    setOptArray(items);

    const auto defaultIndex = static_cast<std::size_t>(list.defaultIndex);
    if (!HasXFAForm(getDocument())) {
        // A negative index stands for no default. The cast makes it huge, so the sign is tested
        // before the size.
        if (list.defaultIndex >= 0 && defaultIndex < list.options.size())
            setDVText(list.options[defaultIndex].key());
        else
            setDVKey(Cos.getNullObject());
    }
    // An empty selection clears the value here, unless it was typed text to be kept.
    if (guard && !keepsValue)
        commitSelection(list.selected);
}
