/*
 * Connects the draws of a form with the link annotations that stand for them on the pages, in both
 * directions. The name of an annotation is the key: the path of the draw, then linkNamePart, the
 * number of the link in the text and a closing bracket. The way from a draw to its annotation uses
 * a list made at the first question and thrown away before pages are written anew. The way back
 * takes the name apart and needs no list.
 */
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/fields/support/form_objects.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/strings/form_string.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/content/ex_data.h"
#include "pellumo/api/pd_model.h"

#include <charconv>

// The pages have no more of a draw than the links in its text.

namespace {

bool hasFormattedText(XFANodeImpl& draw)
{
    // The tag is tested first, so that other nodes aren't asked for a value at all.
    XFANodeImpl* value
        = draw.getTag() == XFATag::draw ? draw.peekElementOrDefault(XFATag::value) : nullptr;
    return value && castObject<XFAExDataImpl>(value->peekOneOfChild());
}

// Used for storing names as well as for finding them; if one side left it out, names with capitals
// would be missed.
std::string inSmallLetters(xqString text)
{
    return std::string(text.toLowerRange().view());
}

// Empty for what is no link, or has no name.
xqString nameOfLink(CosObj annotation)
{
    if (!IsDict(annotation)
        || PDModel.getAnnotType(PDModel.annotFromCosObj(annotation)) != "Link"_atom)
        return {};
    const CosObj own = Cos.getDictEntry(annotation, "NM"_atom);
    return Cos.getObjectType(own) == CosKind::string
        ? XQStringFromFormString(FormString::fromCosObj(own))
        : xqString();
}

}

// For the link with index 2 the name looked up ends in linkNamePart, "2" and "]". The annotation
// and the page are set only when the result is true.
bool XFAFormRendering::findDrawAnnot(
    XFANodeImpl& draw, CosObj& annotation, std::int32_t& page, std::size_t index) const
{
    if (!hasFormattedText(draw))
        return false;
    if (!links_)
        listLinks();
    const xqString name = draw.getSOMExpression(draw.getModel()).append(xqString(linkNamePart));
    const auto found = links_->find(inSmallLetters(name) + std::to_string(index) + "]");
    if (found == links_->end())
        return false;
    annotation = found->second.annotation;
    page = found->second.page;
    return true;
}

void XFAFormRendering::listLinks() const
{
    const PDDoc document = form_.getDocument();
    // The list exists before the first page is read, so even if each page fails, findDrawAnnot has
    // an empty list to search.
    links_.emplace();
    for (std::int32_t index = 0; index < PDModel.getPageCount(document); ++index)
        tryHost([&] { // a damaged page hides no link of the others
            // The page is held only while its annotations are read. If a name occurs twice, the
            // later annotation replaces the earlier one.
            const HeldPage held = HeldPage::own(PDModel.acquirePage(document, index));
            const CosObj annotations
                = Cos.getDictEntry(PDModel.getPageCosObj(held.get()), "Annots"_atom);
            for (const CosObj each :
                IsArray(annotations) ? GetArrayItems(annotations) : std::vector<CosObj>())
                if (const xqString name = nameOfLink(each); !name.isEmpty())
                    (*links_)[inSmallLetters(name)] = {each, index};
        });
}

XFAFormRendering::LinkPlace XFAFormRendering::findDrawOfLink(PDAnnot annotation) const
{
    const xqString whole = nameOfLink(PDModel.getAnnotCosObj(annotation));
    const std::string_view name = whole.view();
    // The last occurrence is taken, so that the same characters within the path don't cut it
    // short.
    const auto part = name.rfind(linkNamePart);
    if (part == name.npos)
        return {};
    LinkPlace place{FindXFAFieldNode(&form_, xqString(name.substr(0, part)))};
    const std::string_view number = name.substr(part + linkNamePart.size());
    // Reading stops at the bracket: "2]" gives 2. Without a digit the index keeps the value it
    // started with.
    std::from_chars(number.data(), number.data() + number.size(), place.index);
    return GetXFATag(place.draw) == XFATag::draw ? place : LinkPlace();
}
