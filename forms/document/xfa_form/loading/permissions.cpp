/*
 * Closes parts of a form's models, or opens them again, by what the document permits. refresh()
 * decides separately on the form's definition, on its data and values, and on its annotations
 * packet, and setClosed() puts each answer into the model. It works in both directions, so it can
 * be called again when the permissions have changed.
 */
#include "forms/document/xfa_form/loading/permissions.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/xfa/config/connections/connection_set.h"
#include "forms/xfa/config/locales/locale_set.h"
#include "forms/xfa/config/settings/configuration_model.h"
#include "forms/xfa/config/sources/source_set.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/model/scoped.h"
#include "forms/xfa/template/model/template_model.h"
#include "pellumo/api/pd_model.h"

namespace {

// A form needn't have every packet, so null is passed over. A packet that is already as wanted
// isn't touched.
void setClosed(XFANodeImpl* packet, bool isClosed)
{
    if (packet && packet->isAccessDenied() != isClosed)
        packet->setAccessDenied(isClosed);
}

XFANodeImpl* findPacket(XFAAppModelImpl& appModel, xqAtom name)
{
    for (XFANodeImpl* packet : appModel.children())
        if (packet->getName() == name)
            return packet;
    return nullptr;
}

// What says how the form is made.
void setDefinitionClosed(XFAAppModelImpl& appModel, bool isClosed)
{
    for (XFANodeImpl* model : std::initializer_list<XFANodeImpl*>{GetXFATemplateModel(&appModel),
             GetXFAConfigurationModel(appModel), GetXFASourceSetModel(appModel),
             GetXFAConnectionSetModel(appModel), findPacket(appModel, "stylesheet"_xa),
             GetXFALocaleSetModel(appModel)})
        setClosed(model, isClosed);
    // The description stands among the data but belongs to the definition. The data around it
    // follow the permission to fill in.
    if (XFADataModelImpl* data = GetXFADataModel(appModel))
        for (XFANodeImpl* child : data->children())
            if (child->getTag() == XFATag::dataGroup && child->getName() == "dataDescription"_xa)
                setClosed(child, isClosed);
}

}

bool XFAFormPermissions::permits(std::int32_t object, std::int32_t operation)
{
    // The flag is set only while the host is being asked, and has its former value again
    // afterwards.
    const Scoped asking(isAsking, true);
    return PDModel.checkDocPermission(form_.getDocument(), object, operation, nullptr) == 0;
}

void XFAFormPermissions::refresh()
{
    XFAAppModelImpl* appModel = form_.getAppModel();
    if (!appModel || !form_.getDocument())
        return;
    const bool isLegacy = form_.hasTemplateFlag(XFACompatibilityFlag::legacyXFAPermissions);
    // Without the legacy flag the document's permissions don't matter here: the definition is open
    // only to a form whose script model is none. With the flag, a document that permits filling in
    // but not creating fields has its definition closed and its data open.
    const bool isOpen = isLegacy ? permits(permissionForm, createOperation)
                                 : form_.getAnalysis().isScriptModelNone;
    setDefinitionClosed(*appModel, !isOpen);
    // The form writes its values into the data, whoever closed that.
    const bool isFillingClosed = !permits(permissionForm, fillInOperation);
    setClosed(GetXFADataModel(*appModel), isFillingClosed);
    setClosed(GetXFAFormModel(appModel), isFillingClosed);
    setClosed(findPacket(*appModel, "xfdf"_xa), !permits(permissionAnnotation, createOperation));
}
