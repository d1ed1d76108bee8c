#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/fields/support/form_objects.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/template/content/ex_data.h"
#include "pellumo/api/pd_model.h"

// The pages have no more of a draw than the links in its text.

namespace {

bool hasFormattedText(XFANodeImpl& draw)
{
    XFANodeImpl* value
        = draw.getTag() == XFATag::draw ? draw.peekElementOrDefault(XFATag::value) : nullptr;
    return value && castObject<XFAExDataImpl>(value->peekOneOfChild());
}

std::string inSmallLetters(xqString text)
{
    return std::string(text.toLowerRange().view());
}

// In small letters; empty for what is no link, or has no name.
std::string nameOfLink(CosObj annotation)
{
    if (!IsDict(annotation)
        || PDModel.getAnnotType(PDModel.annotFromCosObj(annotation)) != "Link"_atom)
        return {};
    const CosObj own = Cos.getDictEntry(annotation, "NM"_atom);
    if (Cos.getObjectType(own) != CosKind::string)
        return {};
    std::int32_t length = 0;
    const char* bytes = Cos.getStringBytes(own, &length);
    return inSmallLetters(xqString(std::string_view(bytes, static_cast<std::size_t>(length))));
}

}

bool XFAFormRendering::findDrawAnnot(
    XFANodeImpl& draw, CosObj& annotation, std::int32_t& page) const
{
    if (!hasFormattedText(draw))
        return false;
    if (!links_)
        listLinks();
    const xqString name = draw.getSOMExpression(draw.getModel()).append(".#hyperlink[0]");
    const auto found = links_->find(inSmallLetters(name));
    if (found == links_->end())
        return false;
    annotation = found->second.annotation;
    page = found->second.page;
    return true;
}

void XFAFormRendering::listLinks() const
{
    const PDDoc document = form_.getDocument();
    links_.emplace();
    for (std::int32_t index = 0; index < PDModel.getPageCount(document); ++index)
        tryHost([&] { // a damaged page hides no link of the others
            const HeldPage held = HeldPage::own(PDModel.acquirePage(document, index));
            const CosObj annotations
                = Cos.getDictEntry(PDModel.getPageCosObj(held.get()), "Annots"_atom);
            for (const CosObj each :
                IsArray(annotations) ? GetArrayItems(annotations) : std::vector<CosObj>())
                if (const std::string name = nameOfLink(each); !name.empty())
                    (*links_)[name] = {each, index};
        });
}
