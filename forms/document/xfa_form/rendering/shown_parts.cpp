#include "forms/document/xfa_form/rendering/shown_parts.h"

#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/rendering/page_writer.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/form/model/form_model.h"

namespace {

bool isInSight(CPDField& field)
{
    for (std::uint32_t i = 0; i < field.getWidgetCount(); ++i)
        if (!(PDModel.getAnnotFlags(field.getWidget(i)->getAnnot()) & annotHidden))
            return true;
    return false;
}

}

void ShowXFAPartsOnPages(PDDoc document, XFAFormModelImpl& form)
{
    CPDFieldTree* const fields = HasOwnXFAPages(document) ? GetAllFields(document, true) : nullptr;
    if (!fields)
        return;
    const XFAFormNodes nodes(form);
    const XFAModelImpl::Loading quiet(form);
    fields->forEachField(true, [&](CPDField* field) {
        XFANode node = nodes.find(std::string(XQStringFromFormString(field->getFullName()).view()));
        for (node = node && isInSight(*field) ? node : nullptr; node && node.get() != &form;
             node = node->getParent())
            if (node->isValidAttribute(XFATag::presence) // areas and sets of subforms have none
                && !node->isPropertySpecified(XFATag::presence, XFAInherit::no)
                && node->getEnum<XFAPresence>(XFATag::presence) == XFAPresence::hidden)
                node->setEnum(XFAPresence::visible, XFATag::presence);
        return true;
    });
}
