/*
 * Formats the small pieces of text in the checker's dump and reads entries out of PDF objects for
 * it. The writers end in WriteCheckerText, the one place that looks whether the stream is open.
 * The readers test an object's kind before asking the host for something that belongs to that
 * kind, and they build on each other: GetDictNameAt takes the entry, then the item in it, then
 * checks that item's kind before reading its name.
 */
#include "forms/tools/dialogs/checker/checker_text.h"

#include "forms/engine/base/io/stream_file.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/core.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <cstdio>

namespace {

std::string fixedText(Fixed value)
{
    char buffer[30];
    PeluSupport.fixedToString(value, buffer, sizeof buffer, 5);
    return buffer;
}

}

void WriteCheckerText(xqStreamFile& stream, std::string_view text)
{
    if (stream.isOpen())
        stream.writeText(text);
}

// Handles are addresses and differ from run to run, so the object's number stands for one.
void WriteObjectId(xqStreamFile& stream, CosObj object)
{
    const std::int32_t number = Cos.isIndirect(object) ? Cos.getObjectNumber(object) : 0;
    char text[256];
    // Object 12 gives "CosObj = 0000000C 00000000 or 00000012 00000000, ID# 12". A direct object
    // has no number and is written with zeros throughout.
    std::snprintf(text, sizeof text, " CosObj = %.8X %.8X or %.8d %.8d, ID# %d",
        static_cast<unsigned>(number), 0u, number, 0, number);
    WriteCheckerText(stream, text);
}

void WriteFixedRect(xqStreamFile& stream, const FixedRect& rect, std::string_view label)
{
    WriteCheckerText(stream,
        std::string{label} + " (left=" + fixedText(rect.left) + ", top=" + fixedText(rect.top)
            + ", right=" + fixedText(rect.right) + ", bottom=" + fixedText(rect.bottom) + ") ");
}

void WriteMatrixOffset(xqStreamFile& stream, const FixedMatrix& matrix)
{
    WriteCheckerText(
        stream, " Matrix( h= " + fixedText(matrix.h) + ", v= " + fixedText(matrix.v) + ") ");
}

std::int32_t FormatCheckerText(std::span<char> buffer, const char* format, std::va_list arguments)
{
    if (buffer.empty() || !format)
        return -1;
    // vsnprintf returns the length the whole text would have had: 600 characters for a buffer of
    // 512 give 511, which is what the buffer holds before its closing zero. A negative result
    // passes through unchanged.
    return std::min(std::vsnprintf(buffer.data(), buffer.size(), format, arguments),
        static_cast<int>(buffer.size()) - 1);
}

xqString CosKeyText(CosObj object)
{
    if (IsCosKind(object, CosKind::name))
        return xqString{AtomText(Cos.getNameAtom(object))};
    if (!IsCosKind(object, CosKind::string))
        return {};
    std::int32_t length = 0;
    const char* bytes = Cos.getStringBytes(object, &length);
    // The length goes along because a PDF string may contain zero bytes.
    return xqString{std::string_view{bytes, static_cast<std::size_t>(length)}};
}

std::string_view AtomText(Atom atom)
{
    return atom == Atom::none ? "" : Core.getAtomString(atom);
}

bool IsCosKind(CosObj object, CosKind kind)
{
    return Cos.getObjectType(object) == kind;
}

CosObj GetEntryOrNull(CosObj dictionaryOrStream, Atom key)
{
    return IsDict(dictionaryOrStream) || IsCosKind(dictionaryOrStream, CosKind::stream)
        ? Cos.getDictEntry(dictionaryOrStream, key)
        : Cos.getNullObject();
}

std::int32_t GetLengthOrZero(CosObj array)
{
    return IsArray(array) ? Cos.getArrayLength(array) : 0;
}

bool GetDictEntryIfPresent(CosObj dictionary, Atom key, CosObj& value)
{
    if (!IsDict(dictionary) || !Cos.dictHasKey(dictionary, key))
        return false;
    // The value is set on this path alone; after false it still has what the caller put there.
    value = Cos.getDictEntry(dictionary, key);
    return true;
}

Atom GetDictNameAt(CosObj dictionary, Atom key, std::int32_t index)
{
    CosObj value;
    if (!GetDictEntryIfPresent(dictionary, key, value))
        return Atom::none;
    // With a plain name as the entry, index 0 gives that name, and index 1 gives the null object
    // and so Atom::none.
    const CosObj item = GetItemOrSelf(value, index);
    return IsCosKind(item, CosKind::name) ? Cos.getNameAtom(item) : Atom::none;
}

CosObj GetItemOrSelf(CosObj object, std::int32_t index)
{
    if (IsArray(object))
        return Cos.getArrayItem(object, index);
    return index == 0 ? object : Cos.getNullObject();
}
