/*
 * Fills an empty data element with what the file named by its "xfa:href" holds. The name is
 * resolved against the source of the data, then checked for permission and content before a stream
 * is opened. The stated content type picks one of three readings, and the resulting node belongs
 * to the element's own document, so it can be appended there.
 */
#include "forms/xfa/data/model/external_content.h"

#include "forms/engine/base/base64.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/xfa/data/nodes/data_xml.h"

void LoadExternalContent(xqElementImpl& element, const xqString& source)
{
    const xqAttrImpl* href = FindDataAttribute(&element, "href"_xa);
    if (!href || href->getValueAtom().isEmpty() || element.hasChildNodes())
        return;
    xqFileId file(href->getNodeValue());
    if (file.isRelative() && !source.isEmpty())
        file.makeAbsolute(xqFileId(source));
    // A device or a pipe, which would never end, has no size.
    if (!MayReadReference(file, !source.isEmpty() && xqFileId(source).isLocal())
        || !(file.isLocal() ? file.getSize() > 0 : file.exists()))
        return;

    const xqAttrImpl* stated = FindDataAttribute(&element, "contentType"_xa);
    const std::string_view type = stated ? stated->getValueAtom().view() : "";
    xqDocumentImpl& document = *element.getOwnerDocument();
    xqStreamFile stream(file, {});
    xqNode content;
    // The match is by exact spelling: "text/xml" and "image/svg+xml" are parsed, "text/plain"
    // becomes a CDATA section, and "image/png" or no type at all ends up as Base64.
    if (type == "text/html" || type.ends_with("/xml") || type.ends_with("+xml")) {
        const xqDocument external = LoadXML(stream);
        content = document.importNode(*external->getDocumentElement(), true);
        // A file may name itself.
        for (xqNodeImpl* xml = content.get(); xml; xml = xml->getNextInTree(content.get()))
            if (xqAttrImpl* further = FindDataAttribute(xml, "href"_xa))
                asElement(xml)->removeAttributeNode(further);
    } else if (type.size() > 5 && type.starts_with("text/"))
        content = document.createCDATASection(xqString(std::string_view(stream.readRest())));
    else
        content = document.createTextNode(EncodeBase64(stream.readRest(), true));
    element.appendChild(content)->setMarked(true, true);
}
