/*
 * Converts embedded streams, the content of file attachments and sounds, to XFDF "data" and
 * "resource" elements. The entries of a stream are split: those that describe the file or sound go
 * to the annotation, while length, filter and encoding of the bytes go to the data element.
 * ConvertPDFStream does this once for the stream itself and once more for the resource fork, if
 * its parameters hold one.
 */
#include "forms/document/datafiles/xfdf/export/converters.h"

namespace {

// The data stay encoded as they are.
xqElement MakeXFDFDataElement(XFDFExportState& state, const xqElementImpl& stream, bool isResource)
{
    const xqElement element = state.document->createElementNS(
        GetXFDFNamespace(), isResource ? "resource"_xa : "data"_xa);
    // Without a DATA child the element stays bare, with neither mode nor encoding.
    const xqElementImpl* data = FirstChildElementNamed(&stream, "DATA"_xa);
    if (!data)
        return element;
    // XFDF has these words in lower case; AddXFDFStreamData turns them back to upper case on
    // import.
    SetXFDFAttribute(*element, "mode", GetXFDFAttribute(*data, "MODE"_xa).toLowerRange());
    SetXFDFAttribute(*element, "encoding", GetXFDFAttribute(*data, "ENCODING"_xa).toLowerRange());
    if (const xqString text = GetXFDFElementText(*data); !text.isEmpty())
        AppendText(*element, text);
    return element;
}

// What describes the file or the sound belongs to the annotation.
void ConvertPDFStreamEntries(
    XFDFExportState& state, const xqElementImpl& stream, xqNodeImpl& target)
{
    for (const xqElement& entry : GetChildElements(&stream)) {
        const xqAtom key = GetPDFKey(*entry);
        // Length and filter are set on the data element by AddXFDFDataAttributes, and would land
        // on the annotation if they passed here. The DATA child does pass, but ConvertPDFElement
        // has no branch for its kind.
        if (key != "Filter"_xa && key != "Mac"_xa && key != "Length"_xa)
            ConvertPDFElement(state, *entry, target);
    }
}

void AddXFDFDataAttributes(XFDFExportState& state, const xqElementImpl& stream, xqElementImpl& data)
{
    if (xqElementImpl* length = FindPDFChild(&stream, "INT"_xa, "Length"_xa))
        ConvertPDFElement(state, *length, data);
    // These codes stand beside a resource fork in the "Mac" dictionary, not in the stream, hence
    // the look at the parent.
    for (const xqAtom key : {"Creator"_xa, "Subtype"_xa}) {
        if (xqElementImpl* code = FindPDFChild(stream.getParentNode(), "INT"_xa, key))
            ConvertPDFElement(state, *code, data);
    }
    // A stream names its filters in an array or, when there is one, as a plain name; both end up
    // in the same list.
    std::vector<xqElement> filters
        = GetChildElements(FindPDFChild(&stream, "ARRAY"_xa, "Filter"_xa), "NAME"_xa);
    if (xqElementImpl* filter = FindPDFChild(&stream, "NAME"_xa, "Filter"_xa))
        filters.emplace_back(filter);
    xqString list;
    for (const xqElement& filter : filters)
        list.append(GetXFDFAttribute(*filter, "VAL"_xa)).appendChar(',');
    // Each filter adds at least its comma, so there is a last character to cut: "A,B," becomes
    // "A,B".
    if (!filters.empty())
        SetXFDFAttribute(data, "filter", list.truncate(list.length() - 1));
}

void convertData(
    XFDFExportState& state, const xqElementImpl& stream, xqNodeImpl& target, bool isResource)
{
    // The data element is filled apart from the tree and appended last, so elements made from the
    // entries come before it.
    const xqElement data = MakeXFDFDataElement(state, stream, isResource);
    ConvertPDFStreamEntries(state, stream, target);
    AddXFDFDataAttributes(state, stream, *data);
    target.appendChild(data);
}

}

void ConvertPDFStream(XFDFExportState& state, xqElementImpl& stream, xqNodeImpl& target)
{
    // A stream with REF just points to one that is defined elsewhere, so it has no content to
    // convert.
    if (stream.hasAttributeNS(""_xa, "REF"_xa))
        return;
    convertData(state, stream, target, false);
    const xqElementImpl* params = FindPDFChild(&stream, "DICT"_xa, "Params"_xa);
    // Each step may find nothing, and the next then searches a null node; without a fork no
    // "resource" is written.
    const xqElementImpl* mac = FindPDFChild(params, "DICT"_xa, "Mac"_xa);
    if (const xqElementImpl* fork = FindPDFChild(mac, "STREAM"_xa, "ResFork"_xa))
        convertData(state, *fork, target, true);
}
