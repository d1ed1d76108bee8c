/*
 * Converts XFDF annotations, with their attached files and sounds, to PDF dictionaries in XML
 * form. ConvertXFDFAnnotation makes the dictionary, adds the entries that need several attributes
 * at once, converts the children and then takes the remaining attributes one by one. A "data"
 * child comes back to ConvertXFDFEmbeddedStream, which looks at its parent to tell a file from a
 * sound. Annotations and streams are made with an empty DEFINE, which marks them as objects that
 * still need a number.
 */
#include "forms/document/datafiles/xfdf/import/converters.h"

#include <algorithm>

namespace {

// These make an entry together with others, or belong to the attached file or sound.
constexpr std::string_view heldBack[] = {"bits", "caption-offset-h", "caption-offset-v", "channels",
    "checksum", "creation", "dashes", "encoding", "end", "file", "head", "intensity", "length",
    "mimetype", "modification", "rate", "size", "start", "style", "tail", "width"};

// Asks whether the attribute is there, not what it holds, so an empty one counts as present.
bool has(const xqElementImpl& element, xqAtom attribute)
{
    return element.hasAttributeNS(""_xa, attribute);
}

// A cloudy border is an effect and goes to "BE"; other styles go to "BS". Width and dashes are
// written twice, to the "Border" array and to "BS", and the export then reads "BS" and skips the
// array.
void addBorder(const xqElementImpl& element, xqElementImpl& dict)
{
    const bool isCloudy = GetXFDFAttributeAtom(element, "style"_xa) == "cloudy"_xa;
    if (has(element, "intensity"_xa) || isCloudy)
        ConvertXFDFAttributes(
            element, {"intensity"_xa, "style"_xa}, AddXFDFEntry("DICT"_xa, "BE", dict));

    // A cloudy style alone must not bring about a plain border, so it does not count here.
    const bool hasStyle = has(element, "style"_xa) && !isCloudy;
    if (!has(element, "width"_xa) && !has(element, "dashes"_xa) && !hasStyle)
        return;
    // The array starts with two zeros, followed by the width, 1 if there is none, and the dashes:
    // width 2 with dashes "3,4" gives 0,0,2,3,4.
    xqString numbers = "0,0,";
    numbers.append(has(element, "width"_xa) ? GetXFDFAttribute(element, "width"_xa) : "1"_xq);
    numbers.appendChar(',').append(GetXFDFAttribute(element, "dashes"_xa));
    AddXFDFNumberArrayEntry("Border", numbers, dict);
    xqElementImpl& style = AddXFDFEntry("DICT"_xa, "BS", dict);
    // The style is converted apart from these, because a cloudy annotation with a width still gets
    // "BS" but must not have its style there.
    ConvertXFDFAttributes(element, {"width"_xa, "dashes"_xa}, style);
    if (hasStyle)
        ConvertXFDFAttributes(element, {"style"_xa}, style);
}

void addLine(const xqElementImpl& element, const xqString& subtype, xqElementImpl& dict)
{
    // Both ends are needed, since the four numbers are read by position: "10,20" and "30,40"
    // become 10,20,30,40.
    if (has(element, "start"_xa) && has(element, "end"_xa))
        AddXFDFNumberArrayEntry("L",
            GetXFDFAttribute(element, "start"_xa)
                .appendChar(',')
                .append(GetXFDFAttribute(element, "end"_xa)),
            dict);

    // Free text has a single ending, written as a name. Others get an array of head and tail, in
    // the order in which convertLineEndings of the export reads them, and nothing if one of the
    // two is missing.
    if (has(element, "head"_xa) && subtype == "FreeText") {
        AddXFDFNameEntry("LE", GetXFDFAttribute(element, "head"_xa), dict);
    } else if (has(element, "head"_xa) && has(element, "tail"_xa)) {
        xqElementImpl& endings = AddXFDFEntry("ARRAY"_xa, "LE", dict);
        for (const xqAtom end : {"head"_xa, "tail"_xa})
            AddXFDFNameEntry("", GetXFDFAttribute(element, end), endings);
    }

    // One offset is enough to write both, because the array is read by position; the missing one
    // becomes 0.
    if (has(element, "caption-offset-h"_xa) || has(element, "caption-offset-v"_xa)) {
        xqElementImpl& offsets = AddXFDFEntry("ARRAY"_xa, "CO", dict);
        for (const xqAtom offset : {"caption-offset-h"_xa, "caption-offset-v"_xa})
            AddXFDFNumberEntry("", GetXFDFAttribute(element, offset), offsets);
    }
}

// Called after the stream's other entries are added, so that DATA is its last child. The text is
// copied without decoding.
void AddXFDFStreamData(const xqElementImpl& element, xqElementImpl& stream)
{
    xqElementImpl& data = AddXFDFEntry("DATA"_xa, "", stream);
    data.setAttribute("MODE"_xa, InternAtom(GetXFDFAttribute(element, "mode"_xa).toUpperRange()));
    data.setAttribute(
        "ENCODING"_xa, InternAtom(GetXFDFAttribute(element, "encoding"_xa).toUpperRange()));
    if (const xqString text = GetXFDFElementText(element); !text.isEmpty())
        AppendText(data, text);
}

// The empty DEFINE is a placeholder for a number that is given out later. It is also how
// convertAppearance recognizes an annotation.
xqElementImpl& addIndirect(xqAtom kind, std::string_view key, xqNodeImpl& parent)
{
    xqElementImpl& object = AddXFDFEntry(kind, key, parent);
    object.setAttribute("DEFINE"_xa, ""_xa);
    return object;
}

// Builds a file specification whose "EF" dictionary holds the stream under "F". The name, type,
// dates and checksum come from the annotation, length and filter from its "data" child, which
// explains the separate calls.
void addFile(XFDFImportState& state, const xqElementImpl& attachment, const xqElementImpl& data,
    xqNodeImpl& target)
{
    xqElementImpl& specification = AddXFDFEntry("DICT"_xa, "FS", target);
    ConvertXFDFAttributes(attachment, {"file"_xa}, specification);
    AddXFDFNameEntry("Type", "Filespec", specification);
    xqElementImpl& stream
        = addIndirect("STREAM"_xa, "F", AddXFDFEntry("DICT"_xa, "EF", specification));
    ConvertXFDFAttributes(data, {"length"_xa}, stream);
    ConvertXFDFAttributes(attachment, {"mimetype"_xa}, stream);
    ConvertXFDFAttributes(data, {"filter"_xa}, stream);

    const auto parameters = {"creation"_xa, "modification"_xa, "checksum"_xa, "size"_xa};
    xqElementImpl* resource = FirstChildElementNamed(&attachment, "resource"_xa);
    // "Params" is made just when something goes into it. The resource fork belongs there too, so a
    // "resource" is enough to create it even if the annotation has none of these attributes.
    if (resource
        || std::ranges::any_of(parameters, [&](xqAtom name) { return has(attachment, name); })) {
        xqElementImpl& params = AddXFDFEntry("DICT"_xa, "Params", stream);
        ConvertXFDFAttributes(attachment, parameters, params);
        // Leads back through ConvertXFDFEmbeddedStream to addResourceFork, with the parameters as
        // the target.
        if (resource)
            ConvertXFDFElement(state, *resource, params);
    }
    AddXFDFStreamData(data, stream);
}

// The subtype and creator codes go to the "Mac" dictionary around the stream, where
// AddXFDFDataAttributes of the export looks for them.
void addResourceFork(const xqElementImpl& resource, xqNodeImpl& target)
{
    xqElementImpl& mac = AddXFDFEntry("DICT"_xa, "Mac", target);
    ConvertXFDFAttributes(resource, {"subtype"_xa, "creator"_xa}, mac);
    xqElementImpl& stream = addIndirect("STREAM"_xa, "ResFork", mac);
    ConvertXFDFAttributes(resource, {"length"_xa, "filter"_xa}, stream);
    AddXFDFStreamData(resource, stream);
}

// How the sound was sampled is told by the annotation, and how its bytes are packed by the "data"
// child. Both kinds of entries share one stream.
void addSound(const xqElementImpl& sound, const xqElementImpl& data, xqNodeImpl& target)
{
    xqElementImpl& stream = addIndirect("STREAM"_xa, "Sound", target);
    AddXFDFNameEntry("Type", "Sound", stream);
    ConvertXFDFAttributes(sound, {"encoding"_xa, "rate"_xa, "bits"_xa, "channels"_xa}, stream);
    ConvertXFDFAttributes(data, {"length"_xa, "filter"_xa}, stream);
    AddXFDFStreamData(data, stream);
}

}

void ConvertXFDFAnnotation(XFDFImportState& state, const xqElementImpl& element,
    const xqString& subtype, xqNodeImpl& target)
{
    const xqNodeImpl* parent = element.getParentNode();
    // An annotation in the list is an array item without a key. One inside another annotation is
    // an entry named after its subtype, so a pop-up within a note stands under "Popup".
    const bool isListed = parent && parent->getLocalName() == "annots"_xa;
    xqElementImpl& dict = addIndirect("DICT"_xa, isListed ? "" : subtype.view(), target);
    AddXFDFNameEntry("Type", "Annot", dict);
    AddXFDFNameEntry("Subtype", subtype, dict);
    addBorder(element, dict);
    addLine(element, subtype, dict);
    // Children may hold annotations again, so this recursion is counted apart from that of plain
    // elements.
    state.nesting.enterFieldOrAnnotation([&] { ConvertXFDFChildren(state, element, dict); });
    for (const xqAttr& attribute : element.getAttributes()) {
        // The attributes held back are converted above or with the stream. Letting them through
        // would add entries a second time, or put those of a file into the annotation.
        if (std::ranges::find(heldBack, attribute->getNodeName().view()) == std::end(heldBack))
            ConvertXFDFAttribute(attribute.get(), dict);
    }
}

void ConvertXFDFEmbeddedStream(
    XFDFImportState& state, const xqElementImpl& element, xqNodeImpl& target)
{
    const xqElementImpl* annotation = asElement(element.getParentNode());
    // Without a parent element the name stays empty and no branch below applies.
    const xqAtom holder = annotation ? annotation->getLocalName() : ""_xa;
    if (holder == "sound"_xa)
        addSound(*annotation, element, target);
    else if (holder == "fileattachment"_xa && element.getLocalName() == "data"_xa)
        addFile(state, *annotation, element, target);
    else if (holder == "fileattachment"_xa && element.getLocalName() == "resource"_xa)
        addResourceFork(element, target);
}
