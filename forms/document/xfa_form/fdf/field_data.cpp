/*
 * Turns a document's fields into XFDF, and XFDF fields into nodes of an XFA data model.
 * MakeXFDFOfFields goes through the XML form of PDF objects, because rich text is weeded out there
 * before the conversion to XFDF. AddFieldData walks the fields from the top and builds groups and
 * values under a new group "fields". Names that XML doesn't allow are replaced, and the original
 * is kept in an attribute.
 */
#include "forms/document/xfa_form/fdf/field_data.h"

#include "forms/document/datafiles/xfdf/nodes.h"
#include "forms/document/datafiles/xfdf/values.h"
#include "forms/document/datafiles/xfdf/xfdf.h"
#include "forms/document/xfa_form/above/form_data.h"
#include "forms/document/xfa_form/fdf/fdf_xml.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/base/words.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "pellumo/api/cos.h"

#include <algorithm>

namespace {

// Removes space wherever it stands: "a b" and "ab\r\n" both become "ab".
std::string withoutSpace(std::string_view text)
{
    std::string rest;
    std::ranges::copy_if(text, std::back_inserter(rest),
        [](char c) { return std::string_view(" \t\r\n").find(c) == std::string_view::npos; });
    return rest;
}

// Compares only the characters that aren't space, since markup and plain text break lines
// differently. Paragraphs "Hello" and "you" match the plain "Hello\nyou", as both give "Helloyou".
// Rich text that can't be parsed counts as different.
bool saysTheSame(xqDocumentImpl& document, const xqString& richText, const xqString& plain)
try {
    const xqElement xhtml = ParseXFDFElement(document, SkipXMLDeclaration(richText));
    std::string text;
    for (const xqNodeImpl* node = xhtml.get(); node; node = node->getNextInTree(xhtml.get()))
        if (node->isText())
            text += node->getNodeValue().view();
    return withoutSpace(text) == withoutSpace(plain.view());
} catch (const xqExFull&) {
    return false;
}

void dropRichText(xqDocumentImpl& objects, RichTextInXFDF wanted)
{
    for (xqNodeImpl* holder = objects.getFirstChild(); holder;
         holder = holder->getNextInTree(&objects)) {
        const xqElementImpl* plain = FindPDFChild(holder, "STRING"_xa, "V"_xa);
        xqElementImpl* rich = FindPDFChild(holder, "STRING"_xa, "RV"_xa);
        // Rich text goes only where a plain value with content stands beside it. Without one it
        // stays, whatever is wanted, as it is then the only text of the field. The walk continues
        // from the holder, so removing its child doesn't disturb it.
        if (rich && plain && plain->hasChildNodes()
            && (wanted == RichTextInXFDF::never
                || !saysTheSame(objects, GetPDFStringText(*rich), GetPDFStringText(*plain))))
            holder->removeChild(rich);
    }
}

// Lines end as in other XML: a carriage return would reach whoever reads the data as such.
// LaTeX's buttons have octal codes, as in "\376\377\000A", where people read "A".
xqString plainTextOf(const xqElementImpl& value)
{
    // The pair has to go first: "a\r\nb" becomes "a\nb", while single returns replaced first would
    // leave an empty line between.
    const xqString text = GetXFDFElementText(value).replaceAll("\r\n", "\n").replaceAll("\r", "\n");
    return text.view().starts_with("\\376")
        ? XQStringFromFormString(ReadableState(NewFormStringFromXQString(text)))
        : text;
}

// Copies XFDF fields into the model, one call of add for each field at the top. Whether a name had
// to be kept is known only after the last of them.
class FieldData {
public:
    explicit FieldData(XFADataModelImpl& model)
        : model_(model)
    {
    }

    void add(XFANodeImpl& parent, const xqElementImpl& field)
    {
        const std::vector<xqElement> kids = GetChildElements(&field, "field"_xa);
        const std::vector<xqElement> values = GetChildElements(&field, "value"_xa);
        // Kids or several values make a group. A list with two chosen items becomes a group with
        // two "value" nodes, while a field with one value or none becomes a single data value.
        const bool isGroup = !kids.empty() || values.size() > 1;
        const xqAtom fieldName = GetXFDFAttributeAtom(field, "name"_xa);
        const xqAtom name = GetElementNameOfField(fieldName, isGroup);
        const XFANode node = newNode(isGroup ? XFATag::dataGroup : XFATag::dataValue, parent, name);
        // The name "No." has an empty part behind its period.
        if (fieldName != name && field.hasAttributeNS(""_xa, "name"_xa)) {
            // The prefix is declared once, by AddFieldData on the common parent, which is why
            // keepsNames_ has to be set along with this attribute.
            node->getXMLElement()->setAttributeNS(
                InternAtom(XFANamespace::xfdfTransition), "xfdf:original"_xa, fieldName);
            keepsNames_ = true;
        }
        if (!isGroup)
            return setValue(*node, field);
        for (const xqElement& kid : kids)
            add(*node, *kid);
        // With kids an empty list stands in for the values, so a group holds either kids or values
        // and not both.
        for (const xqElement& value : kids.empty() ? values : std::vector<xqElement>())
            castObject<XFADataValueImpl>(newNode(XFATag::dataValue, *node, "value"_xa).get())
                ->setValue(plainTextOf(*value));
    }
    bool keepsNames() const { return keepsNames_; }

private:
    XFANode newNode(XFATag tag, XFANodeImpl& parent, xqAtom name)
    {
        return model_.createNode(tag, &parent, name, ""_xa, false);
    }

    static void setValue(XFANodeImpl& node, const xqElementImpl& field)
    {
        auto& value = *castObject<XFADataValueImpl>(&node);
        const xqElementImpl* rich = FirstChildElementNamed(&field, "value-richtext"_xa);
        const std::vector<xqElement> xhtml = GetChildElements(rich);
        // Rich text comes before plain. If it holds elements, the first is loaded as HTML; if it
        // holds bare text, that is the value. A field with no value element at all still has its
        // node, but cleared.
        if (!xhtml.empty()) {
            const xqString text = SerializeXFDFNode(xhtml.front().get());
            xqFixedMemoryStreamFile stream(text.view());
            value.setContentType("text/html"_xq);
            value.loadXML(stream, false, XFALoadMode::replaceAll);
        } else if (rich) {
            value.setValue(GetXFDFElementText(*rich));
        } else if (const xqElementImpl* plain = FirstChildElementNamed(&field, "value"_xa)) {
            value.setValue(plainTextOf(*plain));
        } else {
            value.clearValue();
        }
    }

    XFADataModelImpl& model_;
    bool keepsNames_ = false;
};

}

// Joins the words of the name, so "First" and "Name" give "FirstName". What is then empty, has a
// colon, which XML would read as the end of a prefix, or isn't a valid name, such as "1st",
// becomes "group" or "field". Different fields can therefore share a name.
xqAtom GetElementNameOfField(const xqString& fieldName, bool isGroup)
{
    xqString joined;
    for (const xqString& word : SplitIntoWords(fieldName))
        joined.append(word);
    const xqAtom name = InternAtom(joined);
    if (!joined.isEmpty() && !joined.containsChar(':') && IsValidXMLName(name, false))
        return name;
    return isGroup ? "group"_xa : "field"_xa;
}

xqDocument MakeXFDFOfFields(CosDoc fdf, RichTextInXFDF richText)
{
    // In memory, so that the values reach no temporary file.
    xqDocument objects;
    const xqDocument xfdf = xqDocumentImpl::create();
    if (ConvertFDFToXML(objects, fdf)) {
        // Has to come before the conversion, as it looks for the "RV" and "V" entries of PDF
        // objects.
        dropRichText(*objects, richText);
        ConvertFDFToXFDF(*objects->getDocumentElement(), *xfdf);
    }
    // Testing the root covers both an FDF that couldn't be converted and one that gave nothing.
    if (!xfdf->getDocumentElement())
        ThrowEngineText("The document holds no form data.");
    return xfdf;
}

xqDocument MakeXFDFOfFields(PDDoc document, RichTextInXFDF richText, bool withPasswords)
{
    // The temporary FDF lives until the call has returned, and the XFDF doesn't depend on it
    // afterwards.
    return MakeXFDFOfFields(MakeFDFOfAllFields(document, withPasswords).get(), richText);
}

void AddFieldData(XFADataModelImpl& data, const xqDocumentImpl& xfdf)
{
    const XFANode fields
        = data.createNode(XFATag::dataGroup, data.getAliasNode(), "fields"_xa, ""_xa, false);
    FieldData converter(data);
    for (const xqElement& field : GetChildElements(
             FirstChildElementNamed(xfdf.getDocumentElement(), "fields"_xa), "field"_xa))
        converter.add(*fields, *field);
    // Declared after the walk, when it is known whether a name needs it. On the group "fields" it
    // covers the nodes below.
    if (converter.keepsNames())
        fields->getXMLElement()->setAttribute(
            "xmlns:xfdf"_xa, InternAtom(XFANamespace::xfdfTransition));
}
