/*
 * Walks the objects from the catalog and appends XML to one string. Each object gets a role from
 * its key and its holder's role, and the role decides how it is written: in full at every use, or
 * defined once and referred to afterwards. Annotations get their identifiers and the place of
 * their definition before the walk, since a reference may come ahead of it. Appearances keep a
 * separate record of what was defined, but draw on the same counter. The stack of open containers
 * limits the depth, and so ends cycles among the objects that are written in full.
 */
#include "pellumo/api/ascii.h"
#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/document.h"
#include "pellumo/cos/filters.h"
#include "pellumo/cos/lookups.h"
#include "pellumo/cos/object_writer.h"
#include "pellumo/cos/objects.h"
#include "pellumo/cos/stream_data.h"
#include "pellumo/cos/xml/cos_xml.h"
#include "pellumo/text/encodings.h"

#include <algorithm>
#include <optional>
#include <unordered_map>
#include <utility>

namespace pellumo::cos {
namespace {

// What is written out wherever it is used may unfold to any size.
constexpr std::size_t maxXMLBytes = std::size_t{512} << 20;
// A limit on bytes alone would let through a great many tiny elements.
constexpr std::size_t maxElements = 5'000'000;

constexpr std::int32_t utf16BE = 0;
constexpr std::int32_t utf8 = 2;

// What an object is to those who read the XML.
enum class Role {
    catalog,
    fdf,
    fieldList,
    field,
    annotationList,
    annotation,
    part, // of a field or an annotation: written out wherever it is used
    appearance, // and all that it leads to
    other, // defined where it is first met
};

bool isOneOf(Atom key, std::initializer_list<std::string_view> names)
{
    return key != Atom::none && std::ranges::find(names, atomName(key)) != names.end();
}

bool isDictionary(CosObj object)
{
    return getObjectType(object) == CosKind::dictionary;
}

bool isPlainASCII(std::string_view bytes)
{
    return std::ranges::all_of(bytes,
        [](char c) { return (c >= ' ' && c <= '~') || c == '\t' || c == '\n' || c == '\r'; });
}

// In UTF-8; nothing when the bytes were no text, or XML can't hold it.
std::optional<std::string> forXML(std::u16string_view text)
{
    // Of the control characters XML holds only tab, line feed and carriage return. The bound at
    // the top shuts out U+FFFD too, the character that stands for bytes which could not be
    // decoded.
    const auto isHeld
        = [](char16_t c) { return c < ' ' ? c == '\t' || c == '\n' || c == '\r' : c < 0xFFFD; };
    if (!std::ranges::all_of(text, isHeld))
        return std::nullopt;
    return encodeUnicode(text, utf8);
}

// The mark in front chooses the decoding and isn't part of the text: FE FF 04 16 gives "Ж".
std::optional<std::string> textOf(std::string_view bytes)
{
    if (bytes.starts_with("\xFE\xFF"))
        return forXML(decodeUnicode(bytes.substr(2), utf16BE));
    if (bytes.starts_with("\xEF\xBB\xBF"))
        return forXML(decodeUnicode(bytes.substr(3), utf8));
    return forXML(decodeText(bytes, pdfDocEncoding));
}

std::string decodedData(CosObj stream)
{
    std::string data = storedBytes(stream);
    // Bytes still encoded would pass for text or data, so an unknown filter is an error.
    if (!decodeStreamData(stream, data))
        raiseError(errNotSupported, "a stream is stored under an unknown filter");
    return data;
}

// Whether readers are sure to make an element of the annotation, whose name is its subtype.
bool hasPlainSubtype(CosObj annotation)
{
    const CosObj subtype = getDictEntry(annotation, "Subtype"_atom);
    if (getObjectType(subtype) != CosKind::name)
        return false;
    const std::string_view name = atomName(getNameAtom(subtype));
    // Setting bit 32 turns a capital into its small letter, so one range covers both: 'T' is 0x54
    // and becomes 0x74, 't'.
    return !name.empty()
        && std::ranges::all_of(name, [](char c) { return (c | 32) >= 'a' && (c | 32) <= 'z'; });
}

// Serves for one call of write, since the counters and the records of what was defined carry over
// the whole walk.
class XMLWriter {
public:
    std::string write(CosObj catalog)
    {
        out_ = R"(<?xml version="1.0" encoding="UTF-8"?>)";
        // The catalog has number 1 from the start, so that references back to it work. The counter
        // also starts at 1, and the next object gets 2.
        objects_.emplace(catalog, 1);
        if (const CosObj fdf = getDictEntry(catalog, "FDF"_atom); isDictionary(fdf))
            placeAnnotations(getDictEntry(fdf, "Annots"_atom));
        writeContainer(catalog, Atom::none, Role::catalog, 1);
        return std::move(out_);
    }

private:
    using Identifiers = std::unordered_map<CosObj, std::size_t>;

    void placeAnnotations(CosObj list);
    Role roleOf(CosObj object, Atom key, Role holder) const;
    void writeObject(CosObj object, Atom key, Role holder);
    void writeAnnotation(CosObj annotation, Atom key, CosObj place);
    void writeDefinedOnce(CosObj object, Atom key, Role role, Identifiers& known);
    void writeContainer(CosObj object, Atom key, Role role, std::size_t identifier = 0);
    void writeEntries(CosObj object, Role role, bool isDecoded);
    void writeString(std::string_view bytes, Atom key, Role holder);
    void writeScalar(CosObj object, Atom key);
    void writeReference(CosObj object, Atom key, std::size_t identifier);
    void startTag(std::string_view tag, Atom key);
    void writeName(std::string_view attribute, Atom name);
    void writeEscaped(std::string_view text, bool isAttribute);
    void writeHex(std::string_view bytes);

    std::string out_;
    std::size_t elements_ = 0;
    std::size_t lastIdentifier_ = 1;
    // The containers around the current object, outermost first. It gives the depth, and tells
    // writeAnnotation which container is being filled.
    std::vector<CosObj> open_;
    // Where an annotation is to be defined: in its list, or in the holder of a pop-up. Null once it
    // has been.
    std::unordered_map<CosObj, CosObj> places_;
    Identifiers objects_;
    // Appearances are taken out of the XML, so they refer to nothing outside of them.
    Identifiers appearanceObjects_;
};

std::string_view tagOf(CosObj container)
{
    return streamOf(container) ? "STREAM" : arrayOf(container) ? "ARRAY" : "DICT";
}

// Decides for each annotation where its definition goes, and gives out its identifier.
void XMLWriter::placeAnnotations(CosObj list)
{
    if (getObjectType(list) != CosKind::array)
        return;
    std::vector<CosObj> annotations;
    for (std::int32_t i = 0; i < getArrayLength(list); ++i)
        annotations.push_back(getArrayItem(list, i));
    std::erase_if(annotations, [](CosObj item) { return !isDictionary(item); });
    // Pop-ups go first, because emplace keeps the place that was set before: one that hangs on
    // another annotation is defined there, and its item in the list becomes a reference.
    for (const CosObj holder : annotations) {
        const CosObj popup = getDictEntry(holder, "Popup"_atom);
        if (isDictionary(popup) && hasName(popup, "Subtype", "Popup")
            && !hasName(holder, "Subtype", "Popup"))
            places_.emplace(popup, holder);
    }
    for (const CosObj annotation : annotations)
        places_.emplace(annotation, list);
    // The map has no fixed order, which does no harm, as identifiers need only differ.
    for (const auto& [annotation, place] : places_)
        objects_.emplace(annotation, ++lastIdentifier_);
}

// The same key can mean different things, so the holder's role is asked first. Kids leads back to
// a list of fields, which is how a tree of fields keeps its roles at any depth.
Role XMLWriter::roleOf(CosObj object, Atom key, Role holder) const
{
    const bool isArray = arrayOf(object);
    const bool isDict = isDictionary(object);
    switch (holder) {
    case Role::catalog:
        return isDict && key == "FDF"_atom ? Role::fdf : Role::other;
    case Role::fdf:
        if (isArray && key == "Fields"_atom)
            return Role::fieldList;
        if (isArray && key == "Annots"_atom)
            return Role::annotationList;
        return isArray && key == "ID"_atom ? Role::part : Role::other;
    case Role::fieldList:
        return isDict ? Role::field : Role::other;
    case Role::field:
        if (isArray && key == "Kids"_atom)
            return Role::fieldList;
        return isArray && key == "V"_atom ? Role::part : Role::other;
    case Role::annotation:
        if (isDict && key == "AP"_atom)
            return Role::appearance;
        [[fallthrough]];
    case Role::part:
        // Arrays in an annotation or a part are parts whatever their key. Dictionaries and streams
        // have to be listed, and the rest are defined once.
        if (isArray
            || (isDict ? isOneOf(key, {"BE", "BS", "EF", "ExData", "FS", "Mac", "Params"})
                       : isOneOf(key, {"F", "ResFork", "Sound", "UF"})))
            return Role::part;
        return Role::other;
    // Nothing leaves this role, so even an annotation met inside an appearance goes by the
    // separate record.
    case Role::appearance:
        return Role::appearance;
    default:
        return Role::other;
    }
}

void XMLWriter::writeObject(CosObj object, Atom key, Role holder)
{
    const CosKind kind = getObjectType(object);
    if (kind == CosKind::string)
        return writeString(std::get<std::string>(object->content), key, holder);
    if (kind != CosKind::array && kind != CosKind::dictionary && kind != CosKind::stream)
        return writeScalar(object, key);
    // A text that was too long for a string.
    if (kind == CosKind::stream
        && ((holder == Role::field && isOneOf(key, {"V", "RV"}))
            || (holder == Role::annotation && isOneOf(key, {"RC", "Contents"}))))
        return writeString(decodedData(object), key, holder);

    const Role role = roleOf(object, key, holder);
    if (role == Role::appearance)
        return writeDefinedOnce(object, key, role, appearanceObjects_);
    // Written in full each time and without DEFINE, so a cycle among these is ended only by the
    // limits on depth and size.
    if (role != Role::other)
        return writeContainer(object, key, role);
    // Annotations are looked up before the general case, which would define them wherever they are
    // met first.
    if (const auto found = places_.find(object); found != places_.end())
        return writeAnnotation(object, key, found->second);
    // These lead away from an annotation, to one that isn't part of the data.
    if (holder == Role::annotation && isOneOf(key, {"IRT", "P", "Parent"}))
        return writeReference(object, key, ++lastIdentifier_);
    writeDefinedOnce(object, key, role, objects_);
}

void XMLWriter::writeAnnotation(CosObj annotation, Atom key, CosObj place)
{
    const std::size_t identifier = objects_.at(annotation);
    // Anywhere but in its place, and on a second visit too, the annotation is only a reference.
    // The key counts as well, since the holder of a pop-up may lead to it under another one.
    if (place != open_.back() || (key != Atom::none && key != "Popup"_atom))
        return writeReference(annotation, key, identifier);
    // This has to come before the content is written: a way back from inside the annotation then
    // gives a reference and not a second definition.
    places_[annotation] = nullptr;
    if (hasPlainSubtype(annotation))
        return writeContainer(annotation, key, Role::annotation, identifier);
    // It may be left out: no other appearance can rely on what this one defines.
    Identifiers shared = std::exchange(appearanceObjects_, {});
    writeContainer(annotation, key, Role::annotation, identifier);
    appearanceObjects_ = std::move(shared);
}

void XMLWriter::writeDefinedOnce(CosObj object, Atom key, Role role, Identifiers& known)
{
    if (!isIndirect(object))
        return writeContainer(object, key, role);
    // The identifier is recorded before the content is written, so an object that leads back to
    // itself finds it. With the counter at 4 the entry is 5, the first use has DEFINE="5/0" and
    // later ones REF="5/0".
    const auto [entry, isNew] = known.emplace(object, lastIdentifier_ + 1);
    if (isNew)
        writeContainer(object, key, role, ++lastIdentifier_);
    else
        writeReference(object, key, entry->second);
}

void XMLWriter::writeContainer(CosObj object, Atom key, Role role, std::size_t identifier)
{
    if (open_.size() == maxXMLDepth)
        raiseError(errBadForm, "the objects are nested too deep to be written as XML");
    open_.push_back(object);
    startTag(tagOf(object), key);
    // An identifier of 0 means that nothing can refer to this container.
    if (identifier)
        out_ += " DEFINE=\"" + std::to_string(identifier) + "/0\"";
    out_ += '>';
    if (const Array* items = arrayOf(object)) {
        // An item that resolves to null still gets a NULL element, so the items after it keep
        // their positions.
        for (const Value item : *items)
            writeObject(object->document->resolve(item).handle(), Atom::none, role);
    } else if (streamOf(object)) {
        // Of attached files and sounds, readers keep the names of the filters alone.
        std::string data = storedBytes(object);
        const bool isDecoded = role == Role::part && dictHasKey(object, "DecodeParms"_atom);
        // The parameters would be lost, and without them the data couldn't be decoded. It is
        // therefore written decoded, and the entries for both filters and parameters are left out.
        if (isDecoded)
            data = decodedData(object);
        writeEntries(object, role, isDecoded);
        // The length is that of the data written here, and writeEntries leaves out the stream's
        // own, so there is just one.
        out_ += "<INT KEY=\"Length\" VAL=\"" + std::to_string(data.size()) + "\"/>";
        out_ += R"(<DATA MODE="RAW" ENCODING="HEX">)";
        writeHex(data);
        out_ += "</DATA>";
    } else {
        writeEntries(object, role, false);
    }
    out_.append("</").append(tagOf(object)) += '>';
    open_.pop_back();
}

void XMLWriter::writeEntries(CosObj object, Role role, bool isDecoded)
{
    const Dictionary& entries = *dictionaryOf(object);
    for (std::size_t i = 0; i < entries.keys.size(); ++i) {
        const Atom key = entries.keys[i];
        const Value value = object->document->resolve(entries.values[i]);
        // The values are compared before they are resolved: if UF and F are the same reference,
        // the stream is written once and not twice.
        const bool isSameFile
            = role == Role::part && key == "UF"_atom && entries.values[i] == entries.find("F"_atom);
        if (value.isNull() || isSameFile || (streamOf(object) && key == "Length"_atom)
            || (isDecoded && isOneOf(key, {"Filter", "DecodeParms"})))
            continue;
        writeObject(value.handle(), key, role);
    }
}

void XMLWriter::writeString(std::string_view bytes, Atom key, Role holder)
{
    // Digests are bytes even when they look like letters, so "ab" is written as 6162. The ID is
    // known by its position: three containers are open around its strings, the catalog, the FDF
    // and the array.
    const bool isDigest = key == "CheckSum"_atom
        || (holder == Role::part && open_.size() == 3 && key == Atom::none); // the FDF's ID
    const bool isASCII = isPlainASCII(bytes);
    // Nobody knows which strings of an appearance are text.
    std::optional<std::string> text;
    // Plain ASCII is taken as it is in any role. Other bytes are decoded except in appearances,
    // and where no text comes out they are written as digits.
    if (!isDigest && (isASCII || holder != Role::appearance))
        text = isASCII ? std::string{bytes} : textOf(bytes);
    startTag("STRING", key);
    if (text) {
        // The test is on the decoded text and not on the bytes: <FEFF0041> is "A", and so ASCII.
        out_ += isPlainASCII(*text) ? R"( ENCODING="ASCII">)" : R"( ENCODING="Unicode">)";
        writeEscaped(*text, false);
    } else {
        out_ += R"( ENCODING="HEX">)";
        writeHex(bytes);
    }
    out_ += "</STRING>";
}

void XMLWriter::writeScalar(CosObj object, Atom key)
{
    const CosKind kind = getObjectType(object);
    if (kind == CosKind::null) {
        startTag("NULL", key);
    } else if (kind == CosKind::name) {
        startTag("NAME", key);
        writeName("VAL", getNameAtom(object));
    } else {
        // A number that is no integer becomes FIXED.
        startTag(kind == CosKind::boolean  ? "BOOL"
                : kind == CosKind::integer ? "INT"
                                           : "FIXED",
            key);
        out_ += " VAL=\"";
        writeValue(out_, Value{object}, {});
        out_ += '"';
    }
    out_ += "/>";
}

void XMLWriter::writeReference(CosObj object, Atom key, std::size_t identifier)
{
    startTag(tagOf(object), key);
    out_ += " REF=\"" + std::to_string(identifier) + "/0\"/>";
}

void XMLWriter::startTag(std::string_view tag, Atom key)
{
    // Tested at every tag, so that objects which multiply as they unfold are stopped while they
    // grow and not after.
    if (++elements_ > maxElements || out_.size() > maxXMLBytes)
        raiseError(errBadForm, "the objects unfold to too much XML");
    out_.append("<").append(tag);
    if (key != Atom::none)
        writeName("KEY", key);
}

void XMLWriter::writeName(std::string_view attribute, Atom name)
{
    const std::string_view bytes = atomName(name);
    // A name counts as UTF-8 here. The single byte E9 is not, so it is written as VAL="é", read as
    // PDF text, with VALHEX="E9" for the exact byte.
    const bool isHeld = isPlainASCII(bytes) || forXML(decodeUnicode(bytes, utf8));
    out_.append(" ").append(attribute) += "=\"";
    if (isHeld) {
        writeEscaped(bytes, true);
    } else {
        writeEscaped(textOf(bytes).value_or(""), true);
        out_.append("\" ").append(attribute) += "HEX=\"";
        writeHex(bytes);
    }
    out_ += '"';
}

void XMLWriter::writeEscaped(std::string_view text, bool isAttribute)
{
    for (const char c : text) {
        // An XML reader turns a bare carriage return into a line feed, and line feeds and tabs in
        // an attribute into spaces. Written as references they survive: a carriage return becomes
        // &#13;.
        if (c == '&' || c == '<' || c == '>' || c == '\r'
            || (isAttribute && (c == '"' || c == '\n' || c == '\t')))
            out_ += "&#" + std::to_string(c) + ';';
        else
            out_ += c;
    }
}

void XMLWriter::writeHex(std::string_view bytes)
{
    // Each byte takes two digits, so the size is tested before they are made: 300 MiB of data
    // would need 600 MiB.
    if (out_.size() + 2 * bytes.size() > maxXMLBytes)
        raiseError(errBadForm, "the objects unfold to too much XML");
    out_ += toHex(bytes);
}

}

std::string writeXML(CosObj catalog)
{
    if (!isDictionary(catalog))
        raiseError(errBadParameter);
    return XMLWriter{}.write(catalog);
}

}
