/*
 * Puts PDF objects described by XML in a template into a dictionary, and flattens the field tree
 * of a form. For the first, InjectPdfEntries finds the extras, injectFrom parses each description,
 * and InjectElements builds the objects recursively with MakeInjectedObject. For the second,
 * FlattenFieldArray runs one FieldLifter over the groups among the top fields and then rebuilds
 * the array from what stayed and what was lifted. The lifter's sets of names, visited fields and
 * calculated fields are shared by all groups, so one lifter must serve the whole array.
 */
#include "forms/xfa/template/pdf/pdf_injection.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/base/number_text.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/template/content/ex_data.h"
#include "pellumo/api/pelu_support.h"

#include <cmath>
#include <unordered_set>

namespace {

std::string pdfTextOf(const xqString& text)
{
    return std::string(NewFormStringFromXQString(text).as(FormString::pdfText).bytes());
}

CosObj newFlateStream(CosDoc document, std::string_view bytes)
{
    const CosObj attributes = Cos.newDictionary(document, false, 1);
    Cos.putArrayItem(GetOrCreateArrayEntry(attributes, "Filter"_atom), 0,
        Cos.newName(document, false, "FlateDecode"_atom));
    const ByteStream source
        = PeluSupport.openMemoryReadStream(bytes.data(), static_cast<std::uint32_t>(bytes.size()));
    // Runs after the return value has been made, so newStream can still read the source, and also
    // when newStream throws. The bytes belong to the caller and must last until then.
    const AtEnd close([&] { PeluSupport.closeStream(source); });
    return Cos.newStream(document, true, source, 0, true, attributes, Cos.getNullObject(),
        static_cast<std::int64_t>(bytes.size()));
}

// The order of the tests matters: an empty value still gives a dictionary, an array or an empty
// string, but null for the types below them. An unknown or absent type ends as null too.
CosObj MakeInjectedObject(CosDoc document, std::string_view type, const xqString& value)
{
    if (type == "dictionary")
        return Cos.newDictionary(document, true, 2);
    if (type == "array")
        return Cos.newArray(document, true, 2);
    if (type == "string")
        return NewStringObject(document, pdfTextOf(value));
    if (value.isEmpty())
        return Cos.getNullObject();
    if (type == "name")
        return Cos.newNameFromString(document, false, value.c_str());
    if (type == "boolean")
        return Cos.newBoolean(document, false, value == "true");
    if (type == "stream")
        return newFlateStream(document, pdfTextOf(value));
    // The cast back and forth keeps out what 32 bits can't hold: 3000000000 would become
    // -1294967296, which differs, so the result is null. Text like "4k" fails in toLong and ends
    // as null as well.
    if (std::int64_t whole = 0;
        type == "integer" && value.toLong(whole) && whole == static_cast<std::int32_t>(whole))
        return Cos.newInteger(document, false, static_cast<std::int32_t>(whole));
    if (const double number = ParseEngineNumber(value, true);
        type == "number" && std::isfinite(number))
        return Cos.newNumberFromDouble(document, false, number);
    return Cos.getNullObject();
}

void append(CosObj array, CosObj object)
{
    Cos.putArrayItem(array, Cos.getArrayLength(array), object);
}

// The parent itself is not injected, only the elements below it. At depth 0 it is what LoadXML
// returned, so the root element <Ff type="integer" value="4096"/> becomes the entry Ff. In an
// array the element names are ignored and the order counts.
void InjectElements(const xqNodeImpl& parent, CosObj container, std::size_t depth)
{
    if (depth > maxXFADepth)
        ThrowXFAError(XFAError::cannotBePlaced, {parent.getNodeName().view()});
    for (const xqNodeImpl* child = parent.getFirstChild(); child; child = child->getNextSibling()) {
        const xqElementImpl* element = asElement(child);
        if (!element)
            continue;
        const CosObj object = MakeInjectedObject(Cos.getObjectDoc(container),
            element->getAttribute("type"_xa).view(), element->getAttribute("value"_xa));
        if (IsArray(container))
            append(container, object);
        else
            Cos.putDictEntryString(container, element->getNodeName().c_str(), object);
        // The object is already in its container when its children are added, so an exception
        // further down leaves behind what was placed before it.
        if (IsDict(object) || IsArray(object))
            InjectElements(*element, object, depth + 1);
    }
}

void injectFrom(XFANodeImpl& extras, CosObj dictionary)
{
    for (XFANodeImpl* child : extras.children()) {
        auto* exData = castObject<XFAExDataImpl>(child);
        const xqString description = exData ? exData->getValueText() : xqString();
        if (description.isEmpty())
            continue;
        // The try block is inside the loop so that a broken description costs only itself and the
        // next ones are still injected.
        try {
            xqFixedMemoryStreamFile stream(description.view());
            InjectElements(*LoadXML(stream), dictionary, 0);
        } catch (const xqExFull&) {
        }
    }
}

bool hasEntry(CosObj dictionary, Atom key)
{
    return !IsNull(Cos.getDictEntry(dictionary, key));
}

// A field with kids passes only as a button, since its kids are then taken for its widgets. Any
// other field with kids, or one without an FT of its own, is treated as a group.
bool isTerminalOrButton(CosObj field)
{
    const auto type = GetDictValueOfType(field, "FT"_atom, CosKind::name);
    return (hasEntry(field, "FT"_atom) && !hasEntry(field, "Kids"_atom))
        || (type && Cos.getNameAtom(*type) == "Btn"_atom);
}

// Works on a copy, so callers can change the array while they go through the items. Anything but
// an array gives no items.
std::vector<CosObj> itemsOf(CosObj array)
{
    std::vector<CosObj> items;
    for (std::int32_t i = 0, count = IsArray(array) ? Cos.getArrayLength(array) : 0; i < count; ++i)
        items.push_back(Cos.getArrayItem(array, i));
    return items;
}

// Puts the items in the place of those from the index on.
void replaceItems(CosObj array, std::ptrdiff_t first, const std::vector<CosObj>& items)
{
    // Removes from the back, so the remaining indexes don't shift. With 4 items and first at 1 it
    // takes out 3, 2 and 1.
    for (std::ptrdiff_t index = Cos.getArrayLength(array); index-- > first;)
        Cos.removeArrayItemAt(array, static_cast<std::int32_t>(index));
    for (const CosObj item : items)
        append(array, item);
}

class FieldLifter {
public:
    explicit FieldLifter(CosObj fields)
        : document_(Cos.getObjectDoc(fields))
    {
        // The names at the top are taken before anything is lifted, so a lifted field can't clash
        // with one that was there already.
        for (const CosObj field : itemsOf(fields))
            takeName(field);
    }

    // Whether it stays below its parents. A field does when another at the top has its name, as the
    // prices of several rows have, and then so do the groups above it.
    bool flattenField(CosObj field, std::size_t depth)
    {
        // The visited set ends loops in which a group is among its own kids, and keeps a field
        // that is listed twice from being lifted twice.
        if (!IsDict(field) || depth > maxXFADepth || !visited_.insert(field).second)
            return false;
        const std::vector<CosObj> kids = itemsOf(Cos.getDictEntry(field, "Kids"_atom));
        if (!isTerminalOrButton(field)) {
            std::vector<CosObj> staying;
            // Kids are visited last to first, and inserting at the front restores their order. Of
            // two rows that each hold a "price", the later one's is lifted; the earlier one's
            // finds the name taken and stays, and so does its row.
            for (auto kid = kids.rbegin(); kid != kids.rend(); ++kid)
                if (flattenField(*kid, depth + 1))
                    staying.insert(staying.begin(), *kid);
            // When nothing stays, Kids is left as it was, because the false returned here makes
            // the level above drop the whole group.
            if (!staying.empty())
                replaceItems(Cos.getDictEntry(field, "Kids"_atom), 0, staying);
            return !staying.empty();
        }
        const bool stays = hasEntry(field, "Parent"_atom) && !takeName(field);
        if (!stays && hasEntry(field, "Parent"_atom)) {
            Cos.removeDictEntry(field, "Parent"_atom);
            lifted.push_back(field);
        }
        for (const CosObj kid : kids)
            if (IsDict(kid))
                Cos.removeDictEntry(kid, "NM"_atom);
        // Done for lifted and staying fields alike: a C action among the triggers is the field's
        // calculation, and CO lists the fields that have one.
        if (const auto triggers = GetDictValueOfType(field, "AA"_atom, CosKind::dictionary);
            triggers && IsDict(Cos.getDictEntry(*triggers, "C"_atom)))
            addToCalculationOrder(field);
        return stays;
    }

    std::vector<CosObj> lifted;

private:
    // Takes the name if it is free and tells whether it was. A field without a text name can't
    // clash, so it always gets true. Names are compared as UTF-16 units, not as the bytes in the
    // PDF.
    bool takeName(CosObj field)
    {
        const CosObj name = IsDict(field) ? Cos.getDictEntry(field, "T"_atom) : Cos.getNullObject();
        return Cos.getObjectType(name) != CosKind::string
            || names_.insert(FormString::fromCosObj(name).units()).second;
    }

    void addToCalculationOrder(CosObj field)
    {
        const CosObj form = document_ ? GetFormDict(document_) : Cos.getNullObject();
        if (!IsDict(form))
            return;
        const CosObj order = GetOrCreateArrayEntry(form, "CO"_atom, true);
        // The set is filled from CO at the first calculated field and then grows with the array,
        // so a field that was listed before isn't appended again.
        if (!calculated_) {
            const std::vector<CosObj> present = itemsOf(order);
            calculated_.emplace(present.begin(), present.end());
        }
        if (calculated_->insert(field).second)
            append(order, field);
    }

    CosDoc document_;
    std::unordered_set<std::u16string> names_; // at the top
    std::unordered_set<CosObj> visited_;
    std::optional<std::unordered_set<CosObj>> calculated_;
};

}

bool IsInjectExtras(XFANodeImpl& extras)
{
    const xqAtom name = extras.getName();
    return extras.getTag() == XFATag::extras
        && (name == "PellumoFieldInject"_xa || name == "PellumoCatalogInject"_xa);
}

void InjectPdfEntries(XFANodeImpl& node, CosObj dictionary)
{
    XFANodeImpl* extras = IsDict(dictionary) && Cos.getObjectDoc(dictionary)
        ? node.peekElement(XFATag::extras)
        : nullptr;
    if (!extras)
        return;
    // Extras that carry one of the names themselves are used directly, and extras nested in them
    // are not searched. Otherwise the search goes exactly one level down.
    if (IsInjectExtras(*extras))
        return injectFrom(*extras, dictionary);
    for (XFANodeImpl* child : extras->children())
        if (IsInjectExtras(*child))
            injectFrom(*child, dictionary);
}

void FlattenFieldArray(CosObj fields)
{
    std::vector<CosObj> items = itemsOf(fields);
    const auto isGroup = [](CosObj item) { return IsDict(item) && !isTerminalOrButton(item); };
    // Entries before the first group keep their places. For [a, g, b], where g holds c, this is 1:
    // the rest [g, b] loses g, gains c, and the array becomes [a, b, c]. Without a group nothing
    // is removed or added.
    const auto unchanged = std::ranges::find_if(items, isGroup) - items.begin();
    FieldLifter lifter(fields);
    std::unordered_set<CosObj> dissolved;
    for (auto item = items.rbegin(); item != items.rend(); ++item)
        if (isGroup(*item) && !lifter.flattenField(*item, 0))
            dissolved.insert(*item);
    items.erase(items.begin(), items.begin() + unchanged);
    std::erase_if(items, [&](CosObj item) { return dissolved.contains(item); });
    items.insert(items.end(), lifter.lifted.begin(), lifter.lifted.end());
    replaceItems(fields, unchanged, items);
}
