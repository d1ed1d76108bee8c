/*
 * Notes in a document which values its fields were saved with, and tells later whether they still
 * hold them. A field's dictionary gets a digest of its value, and the form's dictionary a list of
 * the calculated fields that were overridden, each with the digest of its amount. The functions
 * that note leave a signed document alone. Noting a field also removes its dates, since a dated
 * field counts as changed whatever its digest says.
 */
#include "forms/document/xfa_form/mirror/saved_values.h"

#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/pdf/replace_entry.h"
#include "forms/xfa/dom/node/node.h"
#include "forms/xfa/form/calculation/script_dispatchers.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/field_data.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/results.h"
#include "forms/xfa/template/queries/field_visiting.h"

#include <algorithm>
#include <ranges>
#include <string_view>
#include <zlib.h>

namespace {

constinit CachedAtom savedValueKey{"ZRVK_SavedValue"};
constinit CachedAtom savedCorrectionsKey{"ZRVK_SavedCorrections"}; // names and digests

// Sixteen bits: too few to find a value by that somebody has taken out of the document.
std::int32_t digestOf(std::string_view text, std::int32_t digest = 0)
{
    // An empty text leaves 0 as it is, so 0 is a proper digest. HasSavedXFAValue therefore asks
    // for the entry's type and not for its number.
    return static_cast<std::int32_t>(
        crc32(static_cast<uLong>(digest), reinterpret_cast<const Bytef*>(text.data()),
            static_cast<uInt>(text.size()))
        & 0xFFFF);
}

std::int32_t digestOf(CosObj value, std::int32_t digest = 0)
{
    // Other programs write a single choice as an array, too. The next number alone would make "30"
    // there the same as "20".
    if (IsArray(value) && Cos.getArrayLength(value) == 1)
        return digestOf(Cos.getArrayItem(value, 0), digest);
    // Each item starts from the digest so far plus one: the first of two from 1, the second from
    // the first's digest plus 1. WasSavedWithXFAText repeats these steps for lines of text, so
    // both must change together.
    if (IsArray(value)) {
        for (std::int32_t i = 0; i < Cos.getArrayLength(value); ++i)
            digest = digestOf(Cos.getArrayItem(value, i), digest + 1);
        return digest;
    }
    return digestOf(CAS::Text::fromCosObject(value).utf8(), digest);
}

// Those of radio buttons have dictionaries of their own.
std::vector<CosObj> listDated(CPDField& field)
{
    std::vector<CosObj> dicts = GetArrayItems(Cos.getDictEntry(field.getDict(), "Kids"_atom));
    dicts.push_back(field.getDict());
    std::erase_if(dicts,
        [](CosObj dict) { return !IsDict(dict) || IsNull(Cos.getDictEntry(dict, "M"_atom)); });
    return dicts;
}

bool isFilled(CosObj value)
{
    return IsArray(value) || !CAS::Text::fromCosObject(value).isEmpty();
}

void noteValue(CPDField& field, CosObj value)
{
    const XFANode node = field.getXFANode(true);
    if (!node)
        return;
    // Has to come before HoldsSavedXFAValue is asked below: that denies a field with a date, and
    // the same digest would be written again.
    for (const CosObj dated : listDated(field))
        Cos.removeDictEntry(dated, "M"_atom);
    const CosObj dict = field.getDict();
    const CosObj noted = Cos.getDictEntry(dict, savedValueKey);
    // A calculated field that came out empty is noted, too, with the digest 0. Otherwise it would
    // look like one without a note.
    const bool isEmptyResult = !IsNull(value) && node->peekElement(XFATag::calculate);
    if ((!isFilled(value) && !isEmptyResult) || !HasXFAFieldData(*node)) {
        if (!IsNull(noted))
            Cos.removeDictEntry(dict, savedValueKey);
    } else if (!HoldsSavedXFAValue(field)) {
        Cos.putDictEntry(
            dict, savedValueKey, Cos.newInteger(Cos.getObjectDoc(dict), false, digestOf(value)));
    }
}

}

void NoteSavedXFAValues(PDDoc document)
{
    CPDFieldTree* const tree = HasSignedField(document) ? nullptr : GetAllFields(document, true);
    if (!tree)
        return;
    const DocFlagsGuard unchanged(document);
    tree->forEachField(true, [](CPDField* field) {
        const Atom type = field->getType();
        if (type == "Sig"_atom || type == "Button"_atom || type == "Barcode"_atom
            || (type == "Tx"_atom && field->getFlags() & (flagPassword | flagFileSelect)))
            return true;
        CosObj value = GetInheritedEntry(field->getDict(), "V"_atom);
        // An empty text goes into the field's own dictionary just where no parent has a value
        // either. It must be there before noteValue, which compares the note with what the
        // document holds by then.
        if (IsNull(value) && (type == "Tx"_atom || type == "ComboBox"_atom)) {
            value = NewStringObject(Cos.getObjectDoc(field->getDict()), "");
            Cos.putDictEntry(field->getDict(), "V"_atom, value);
        }
        noteValue(*field, value);
        return true;
    });
}

bool HoldsSavedXFAValue(CPDField& field)
{
    // A date is enough to say no, even if the value is the same as before.
    return HasSavedXFAValue(field) && !WasXFAFieldDated(field)
        && Cos.getInteger(Cos.getDictEntry(field.getDict(), savedValueKey))
        == digestOf(GetInheritedEntry(field.getDict(), "V"_atom));
}

bool WasXFAFieldDated(CPDField& field)
{
    return !listDated(field).empty();
}

bool HasSavedXFAValue(CPDField& field)
{
    return Cos.getObjectType(Cos.getDictEntry(field.getDict(), savedValueKey)) == CosKind::integer;
}

bool WasSavedWithXFAText(CPDField& field, std::string text)
{
    // A single item is noted as a text: by the digests of items, "350" would be the same as "250".
    const bool hasItems = text.find('\n') != text.npos;
    // For "a" and "b" on two lines, this gives what digestOf gives for an array of these two
    // items.
    std::int32_t ofItems = 0;
    for (const auto& item : std::views::split(text, '\n'))
        ofItems = digestOf(std::string_view(item.begin(), item.end()), ofItems + 1);
    // Not before the items are split, which needs the '\n'. Several lines may have been noted as
    // one text or as an array, so either digest will do.
    std::ranges::replace(text, '\n', '\r'); // as documents break lines
    const std::int32_t noted = Cos.getInteger(Cos.getDictEntry(field.getDict(), savedValueKey));
    return HasSavedXFAValue(field) && (noted == digestOf(text) || (hasItems && noted == ofItems));
}

void NoteSavedXFACorrections(PDDoc document, XFAFormModelImpl& form)
{
    const CosObj dict = GetFormDict(PDModel.getCosDoc(document));
    if (!IsDict(dict) || HasSignedField(document))
        return;
    std::vector<XFANode> corrected;
    VisitFormFields(form.getFormRoot(), [&](XFANodeImpl& field) {
        if (IsXFACalculated(field) && IsXFAResultOverridden(field))
            corrected.emplace_back(&field);
        return true;
    });
    // With nothing to list, this still goes on where an older list is there, which no longer
    // holds.
    if (corrected.empty() && !Cos.dictHasKey(dict, savedCorrectionsKey))
        return;
    const DocFlagsGuard unchanged(document);
    const CosDoc objects = Cos.getObjectDoc(dict);
    const CosObj list = corrected.empty() ? Cos.getNullObject() : Cos.newArray(objects, false, 0);
    for (std::int32_t i = 0; const XFANode& field : corrected) {
        // Two corrected fields make four entries: expression, digest, expression, digest.
        Cos.putArrayItem(
            list, i++, NewStringObject(objects, field->getSOMExpression(&form).view()));
        Cos.putArrayItem(
            list, i++, Cos.newInteger(objects, false, digestOf(GetXFARawValueText(*field).view())));
    }
    ReplaceDictEntry(dict, savedCorrectionsKey, list);
}

void RestoreSavedXFACorrections(PDDoc document, XFAFormModelImpl& form)
{
    const CosObj list
        = Cos.getDictEntry(GetFormDict(PDModel.getCosDoc(document)), savedCorrectionsKey);
    if (!IsArray(list))
        return;
    const XFAFormNodes nodes(form);
    // An expression without a digest at the end is left out: of five entries, two pairs are read.
    for (std::int32_t i = 0; i + 1 < Cos.getArrayLength(list); i += 2) {
        const XFANode field
            = nodes.find(CAS::Text::fromCosObject(Cos.getArrayItem(list, i)).utf8());
        const CosObj digest = Cos.getArrayItem(list, i + 1);
        // The digest is compared with what the field holds now, so the form must have its data
        // already. Where they differ, the field goes on as a calculated one.
        if (field && IsXFACalculated(*field) && Cos.getObjectType(digest) == CosKind::integer
            && Cos.getInteger(digest) == digestOf(GetXFARawValueText(*field).view()))
            OverrideXFAResult(*field);
    }
}
