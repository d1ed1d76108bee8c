/*
 * Reads and writes Cos entries as C++ values such as matrices, rectangles, colours and texts. The
 * functions that store records build a new direct array and hand it to ReplaceDictEntry, which
 * also releases the value that was there. Those that read them catch the host error for an item
 * that is no number and give a default instead, so that a damaged file doesn't stop the caller.
 */
#include "forms/util/pdf/pdf_objects.h"

#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/replace_entry.h"
#include "forms/util/strings/form_string.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/limits.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <iterator>
#include <span>

namespace {

// Compares trees that may be endless: arrays can hold themselves.
class Comparison {
public:
    // Two limits are needed. The depth ends arrays that hold themselves. The steps end arrays that
    // share their items: 40 levels, each holding the next one twice, would take about 2^40
    // comparisons. Reaching either limit counts as "different", so a false answer doesn't prove
    // that the values differ.
    bool equivalent(CosObj a, CosObj b, int depth = 0)
    {
        if (Cos.objectsEqual(a, b))
            return true;
        // From here on the objects aren't the same one for the host, and only pairs of one kind
        // use up a step.
        const CosKind kind = Cos.getObjectType(a);
        if (kind != Cos.getObjectType(b) || depth > maxDepth || --steps_ < 0)
            return false;
        switch (kind) {
        case CosKind::integer:
            return Cos.getInteger(a) == Cos.getInteger(b);
        case CosKind::fixed:
            return Cos.getFixed(a) == Cos.getFixed(b);
        case CosKind::boolean:
            return Cos.getBoolean(a) == Cos.getBoolean(b);
        case CosKind::name:
            return Cos.getNameAtom(a) == Cos.getNameAtom(b);
        case CosKind::string:
        case CosKind::stream:
            return FormString::fromCosObj(a) == FormString::fromCosObj(b);
        case CosKind::array: {
            std::int32_t i = Cos.getArrayLength(a);
            if (i != Cos.getArrayLength(b))
                return false;
            // Goes from the last item to the first and stops at the first difference, so i gets to
            // 0 only when all items match. For [1 (a)] and [1 (b)] the strings differ at once, i
            // stays 2 and the arrays are different.
            while (i > 0
                && equivalent(Cos.getArrayItem(a, i - 1), Cos.getArrayItem(b, i - 1), depth + 1))
                --i;
            return i == 0;
        }
        default:
            return false;
        }
    }

private:
    static constexpr int maxDepth = 250;
    int steps_ = 1000000;
};

void putFixedArray(CosObj dictionary, Atom key, std::span<const Fixed> numbers)
{
    const CosDoc document = Cos.getObjectDoc(dictionary);
    const auto size = static_cast<std::int32_t>(numbers.size());
    const CosObj array = Cos.newArray(document, false, size);
    for (std::int32_t i = 0; i < size; ++i)
        Cos.putArrayItem(array, i, Cos.newFixed(document, false, numbers[i]));
    // The former array is released here, so callers mustn't go on using a handle to it.
    ReplaceDictEntry(dictionary, key, array);
}

// False, and nothing certain in the numbers, when one of the first items is no number.
bool readFixedArray(CosObj array, std::span<Fixed> numbers)
{
    // The error that CosNumberToFixed raises ends the loop with the earlier numbers already
    // written. That is why the callers drop the whole array then.
    return tryHost([&] {
        for (std::size_t i = 0; i < numbers.size(); ++i)
            numbers[i] = CosNumberToFixed(Cos.getArrayItem(array, static_cast<std::int32_t>(i)));
    }) == 0;
}

}

CosObj GetFormDict(CosDoc document)
{
    return Cos.getDictEntry(Cos.getDocRoot(document), formDictKey);
}

CosObj GetOrCreateDictEntry(CosObj dictionary, Atom key, bool indirect)
{
    CosObj entry = Cos.getDictEntry(dictionary, key);
    if (!IsDict(entry)) {
        entry = Cos.newDictionary(Cos.getObjectDoc(dictionary), indirect, 2);
        Cos.putDictEntry(dictionary, key, entry);
    }
    return entry;
}

CosObj GetOrCreateArrayEntry(CosObj dictionary, Atom key, bool indirect)
{
    CosObj entry = Cos.getDictEntry(dictionary, key);
    if (!IsArray(entry)) {
        entry = Cos.newArray(Cos.getObjectDoc(dictionary), indirect, 0);
        Cos.putDictEntry(dictionary, key, entry);
    }
    return entry;
}

std::optional<CosObj> GetDictValueOfType(CosObj dictionary, Atom key, CosKind kind)
{
    CosObj value = Cos.getNullObject();
    tryHost([&] { value = Cos.getDictEntry(dictionary, key); });
    const CosKind found = Cos.getObjectType(value);
    // An integer comes back as the integer object, not converted. Who asked for a fixed number
    // must read it with CosNumberToFixed, not with Cos.getFixed.
    if (found == kind || (found == CosKind::integer && kind == CosKind::fixed))
        return value;
    return std::nullopt;
}

int FindArrayItemIndex(CosObj array, CosObj object)
{
    // Goes by Cos.objectsEqual alone, without the comparison by value in CosObjectsEquivalent. Of
    // several matches, the first counts.
    for (std::int32_t i = 0; i < Cos.getArrayLength(array); ++i)
        if (Cos.objectsEqual(Cos.getArrayItem(array, i), object))
            return i;
    return -1;
}

bool CosObjectsEquivalent(CosObj a, CosObj b)
{
    // A new Comparison each time, as the steps used up by one call would be missing in the next.
    return Comparison().equivalent(a, b);
}

void PutTextEntry(CosObj dictionary, Atom key, const FormString& text)
{
    ReplaceDictEntry(dictionary, key,
        text.isEmpty()
            ? Cos.getNullObject()
            : NewStringObject(Cos.getObjectDoc(dictionary), text.as(FormString::pdfText).bytes()));
}

CosObj NewStringObject(CosDoc document, std::string_view bytes)
{
    return Cos.newString(document, false, bytes.data(), static_cast<std::int32_t>(bytes.size()));
}

CosObj MakeCosStringOrStream(CosDoc document, std::string_view bytes, std::size_t threshold)
{
    if (bytes.empty())
        return Cos.getNullObject();
    const auto length = static_cast<std::int32_t>(bytes.size());
    if (bytes.size() <= threshold)
        return Cos.newString(document, false, bytes.data(), length);
    const CosObj filters = Cos.newArray(document, false, 1);
    Cos.putArrayItem(filters, 0, Cos.newName(document, false, "FlateDecode"_atom));
    const CosObj attributes = Cos.newDictionary(document, false, 1);
    Cos.putDictEntry(attributes, "Filter"_atom, filters);
    // Closes the memory stream when the function returns, so that the bytes can be read for as
    // long as Cos.newStream runs.
    struct Source {
        ByteStream stream;
        ~Source() { PeluSupport.closeStream(stream); }
    } source{PeluSupport.openMemoryReadStream(bytes.data(), bytes.size())};
    // Indirect, as PDF demands of streams. The length is that of the bytes before compression.
    const CosObj stream = Cos.newStream(
        document, true, source.stream, 0, true, attributes, Cos.getNullObject(), length);
    Cos.releaseObject(attributes);
    return stream;
}

Fixed CosNumberToFixed(CosObj number)
{
    switch (Cos.getObjectType(number)) {
    case CosKind::integer:
        return IntToFixed(Cos.getInteger(number));
    case CosKind::fixed:
        return Cos.getFixed(number);
    default:
        raiseHostError(errNotANumber);
    }
}

void PutMatrixEntry(CosObj dictionary, Atom key, const FixedMatrix& m)
{
    // GetMatrixEntry fills the fields by position, so both must keep to this order.
    putFixedArray(dictionary, key, std::initializer_list<Fixed>{m.a, m.b, m.c, m.d, m.h, m.v});
}

FixedMatrix GetMatrixEntry(CosObj dictionary, Atom key)
{
    Fixed n[6];
    const CosObj array = Cos.getDictEntry(dictionary, key);
    // Items after the sixth are ignored.
    if (!IsArray(array) || !readFixedArray(array, n))
        return {};
    return {n[0], n[1], n[2], n[3], n[4], n[5]};
}

void PutRectEntry(CosObj dictionary, Atom key, const FixedRect& rect)
{
    // The array has the order of PDF rectangles, while the fields of FixedRect run left, top,
    // right, bottom. With left 1, top 4, right 3 and bottom 2 it becomes [1 2 3 4], and
    // GetRectFromArray takes the top from item 3.
    putFixedArray(dictionary, key,
        std::initializer_list<Fixed>{rect.left, rect.bottom, rect.right, rect.top});
}

FixedRect GetRectEntry(CosObj dictionary, Atom key)
{
    CosObj array = Cos.getNullObject();
    tryHost([&] { array = Cos.getDictEntry(dictionary, key); });
    return GetRectFromArray(array);
}

FixedRect GetRectFromArray(CosObj array)
{
    Fixed n[4];
    if (!IsArray(array) || !readFixedArray(array, n))
        return {};
    return limited(FixedRect{.left = n[0], .top = n[3], .right = n[2], .bottom = n[1]});
}

void PutColorArray(CosObj dictionary, Atom key, const ColorSpec& color)
{
    const std::span<const Fixed> components = color.usedComponents();
    // No components are right for transparent alone, which is stored as an empty array. A
    // component of just fixedOne is still written; when one is larger, the former entry stays.
    if (!IsDict(dictionary) || (components.empty() && color.space != ColorSpec::transparent)
        || std::any_of(components.begin(), components.end(), [](Fixed c) { return c > fixedOne; }))
        return;
    putFixedArray(dictionary, key, components);
}

ColorSpec GetColorArray(CosObj array)
{
    ColorSpec color;
    const bool isColor = tryHost([&] {
        if (!color.setFromCosArray(array))
            color.set(ColorSpec::transparent);
    }) == 0;
    // After a host error the colour may be half set, so a new transparent one is returned in its
    // place.
    return isColor ? color : ColorSpec{ColorSpec::transparent};
}
