/*
 * Drives the export from a tree of PDF objects in XML form to XFDF. ConvertPDFElement walks the
 * tree and sends each object to the converter for its kind, while appearance dictionaries are
 * collected in the state instead of being written at once. When the walk is done, run renumbers
 * the references in the collected dictionaries, marks the objects they point to, and writes each
 * dictionary as Base64 text into the element kept for it. These steps must stay in this order,
 * since each relies on what the one before has finished.
 */
#include "forms/document/datafiles/xfdf/export/converters.h"
#include "forms/engine/base/base64.h"

#include <string>

void ConvertFDFToXFDF(xqNodeImpl& source, xqNodeImpl& target)
{
    // A source that is no element, such as a document node, converts to nothing.
    if (xqElementImpl* root = asElement(&source))
        XFDFExportState{*GetDocumentOf(target)}.run(*root, target);
}

void XFDFExportState::run(xqElementImpl& source, xqNodeImpl& target)
{
    ConvertPDFElement(*this, source, target);
    // The numbers must be complete before definitions are marked, because one appearance may refer
    // to an object that another defines. The last loop pairs dictionaries and elements by index,
    // so the two lists must grow together.
    for (const xqElement& appearance : appearanceDicts)
        numberReferences(*appearance);
    for (const xqElement& appearance : appearanceDicts)
        markDefinitions(*appearance);
    for (std::size_t i = 0; i < appearanceDicts.size(); ++i)
        AppendText(*appearanceElements[i],
            EncodeBase64(SerializeXFDFNode(appearanceDicts[i].get()), true));
}

void XFDFExportState::numberReferences(xqElementImpl& appearance)
{
    for (xqNodeImpl* node = &appearance; node; node = node->getNextInTree(&appearance)) {
        xqAttrImpl* reference
            = node->isElement() ? asElement(node)->getAttributeNodeNS(""_xa, "REF"_xa) : nullptr;
        if (!reference)
            continue;
        // The size is read before the insertion, so new references get 0, 1, 2 and so on, while a
        // known one keeps its number: references to 7/0, 9/0 and 7/0 become 0, 1 and 0. As the
        // value is overwritten, a second pass over the same dictionary would take these numbers
        // for object names.
        const auto known = referenceIds_.emplace(reference->getValueAtom(), referenceIds_.size());
        reference->setValueAtom(InternAtom(std::to_string(known.first->second)));
    }
}

void XFDFExportState::markDefinitions(xqElementImpl& appearance)
{
    for (xqNodeImpl* node = &appearance; node; node = node->getNextInTree(&appearance)) {
        xqElementImpl* element = asElement(node);
        xqAttrImpl* definition
            = element ? element->getAttributeNodeNS(""_xa, "DEFINE"_xa) : nullptr;
        if (!definition)
            continue;
        // Must look up the old DEFINE value before it is blanked below. A referenced object gets
        // an attribute whose name ends in its number, such as "_1", and keeps an empty DEFINE. A
        // stream keeps the empty DEFINE even when nothing refers to it, and other objects lose it.
        const auto known = referenceIds_.find(definition->getValueAtom());
        if (known != referenceIds_.end())
            SetXFDFAttribute(*element,
                std::string{indirectObjectMark} + '_' + std::to_string(known->second), "");
        if (known != referenceIds_.end() || element->getLocalName() == "STREAM"_xa)
            definition->setValueAtom(""_xa);
        else
            element->removeAttributeNode(definition);
    }
}

void ConvertPDFElement(XFDFExportState& state, xqElementImpl& element, xqNodeImpl& target)
{
    // Nested objects come back through here, so state.nesting sees every level of the recursion.
    // Kinds without a branch are ignored together with what they hold.
    state.nesting.enterElement([&] {
        const xqAtom kind = element.getLocalName();
        if (kind == "ARRAY"_xa)
            ConvertPDFArray(state, element, target);
        else if (kind == "BOOL"_xa)
            ConvertPDFBool(element, target);
        else if (kind == "DICT"_xa)
            ConvertPDFDict(state, element, target);
        else if (kind == "FIXED"_xa || kind == "INT"_xa)
            ConvertPDFNumber(element, target);
        else if (kind == "NAME"_xa)
            ConvertPDFName(element, target);
        else if (kind == "STREAM"_xa)
            ConvertPDFStream(state, element, target);
        else if (kind == "STRING"_xa)
            ConvertPDFString(state, element, target);
    });
}

void ConvertPDFChildren(XFDFExportState& state, const xqNodeImpl& node, xqNodeImpl& target)
{
    for (const xqElement& child : GetChildElements(&node))
        ConvertPDFElement(state, *child, target);
}

void SetXFDFAttribute(xqNodeImpl& target, std::string_view name, std::string_view value)
{
    // Does nothing when the target is not an element. An existing value is replaced, which is what
    // lets a later entry override an earlier one.
    if (xqElementImpl* element = asElement(&target))
        element->setAttribute(InternAtom(name), InternAtom(value));
}
