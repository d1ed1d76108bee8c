#include "forms/document/workflow/datasets/removing_answers.h"

#include "forms/document/formdata/form_reset.h"
#include "forms/document/formdata/import/given_values.h"
#include "forms/document/workflow/datasets/form_data.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/document/xfa_form/packets/stored_form.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "pellumo/api/pd_model.h"

#include <string>
#include <utility>
#include <vector>

namespace {

// With the names of what they stand in, which they needn't say.
void addOpeningScripts(const xqElementImpl& parent, const std::string& owners, std::string& scripts)
{
    for (const xqElement& child : GetChildElements(&parent)) {
        if (child->getLocalName() != "script"_xa) {
            const xqString name{child->getAttribute("name"_xa)};
            addOpeningScripts(*child, owners + ' ' + std::string{name.view()}, scripts);
            continue;
        }
        std::string text;
        for (const xqNodeImpl* part = child->getFirstChild(); part; part = part->getNextSibling())
            text += part->getNodeValue().view();
        if (text.find("presence") != text.npos || text.find("access") != text.npos)
            scripts += owners + ' ' + text;
    }
}

std::string readOpeningScripts(PDDoc form)
{
    std::string scripts;
    const xqDocument xdp = ParseStoredXDP(PDModel.getCosDoc(form));
    if (const xqElementImpl* const design
        = xdp ? FirstChildElementNamed(xdp->getDocumentElement(), "template"_xa) : nullptr)
        addOpeningScripts(*design, {}, scripts);
    return scripts;
}

// Whether they name what hides or locks the field: itself, or something around it.
bool canBeOpened(XFANodeImpl& field, const std::string& scripts)
{
    const auto isClosed = [](XFANodeImpl& node) {
        return (node.isValidAttribute(XFATag::presence)
                   && node.getEnum<XFAPresence>(XFATag::presence) != XFAPresence::visible)
            || (node.isValidAttribute(XFATag::access)
                && node.getEnum<XFAAccess>(XFATag::access) != XFAAccess::open);
    };
    for (XFANodeImpl* node = &field; node && node->isContainer(); node = node->getParent())
        if (isClosed(*node) && scripts.find(node->getName().view()) != scripts.npos)
            return true;
    return false;
}

}

void RemoveAnswers(PDDoc form)
{
    using Kind = FieldAdaptor::Kind;
    const std::string scripts = HasXFAForm(form) ? readOpeningScripts(form) : std::string{};
    std::vector<std::pair<CPDField*, CosObj>> ofFields;
    std::vector<std::pair<XFANode, xqString>> ofXFA;
    VisitDocumentFields(form, [&](const FieldAdaptor& field) {
        if (field.getKind() == Kind::pushButton || field.getKind() == Kind::signature
            || IsForPeople(form, field) || field.isCalculated())
            return true;
        if (CPDField* const own = field.getPDField())
            ofFields.emplace_back(
                own, CopyCosObject(PDModel.getCosDoc(form), own->getEntry("V"_atom), true, false));
        else if (xqString value = GetXFARawValueText(*field.getXFANode());
                 !value.isEmpty() && !canBeOpened(*field.getXFANode(), scripts))
            ofXFA.emplace_back(field.getXFANode(), std::move(value));
        return true;
    });
    ResetFormFields(form, Cos.getNullObject(), false);
    for (const auto& [field, value] : ofFields)
        if (!IsNull(value))
            SetGivenValue(*field, value);
    for (const auto& [field, value] : ofXFA)
        SetXFARawValue(*field, value);
    if (piDocumentContext* const context = FindDocumentContext(form, true);
        context && !ofXFA.empty())
        context->recalculate();
}
