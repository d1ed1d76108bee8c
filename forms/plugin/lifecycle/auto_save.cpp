#include "forms/plugin/lifecycle/auto_save.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/exports/data_exchange.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/config/settings/configuration_model.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

constexpr std::int32_t callbackKind = 3;
bool isCreated = false;

// Leaves out a password's value and its look, for as long as the file is written.
void leaveOutPassword(CPDField& field, bool isLeftOut)
{
    const CosObj dictionary = field.getDict();
    if (field.getType() != "Tx"_atom || !(field.getFlags() & flagPassword)
        || Cos.getObjectType(dictionary) != CosKind::dictionary)
        return;
    Cos.setDictKeyFlag(dictionary, "V"_atom, isLeftOut);
    Cos.setDictKeyFlag(dictionary, "AP"_atom, isLeftOut);
}

void onSave(CosDoc objects, std::uint16_t phase, void*, std::uint32_t flags)
{
    constexpr std::uint32_t automatic = 0x1000;
    const PDDoc document = flags & automatic ? PDModel.docFromCosDoc(objects) : nullptr;
    if (!document || phase > 1)
        return;
    // These come first: whatever the form fails with below, no password goes into the file.
    if (CPDFieldTree* const tree = GetAllFields(document, true))
        tree->forEachField(true, [&](CPDField* field) {
            leaveOutPassword(*field, phase == 0);
            return true;
        });
    const xqRef form{phase == 0 ? FindDocumentContext(document, true) : nullptr};
    if (form)
        ReportingEngineErrors([&] {
            form->rendering().embedLayoutFonts();
            const HiddenPasswords hidden(*form);
            form->embedXDPStream(true);
        });
}

bool isWanted(PDDoc document)
{
    const piDocumentContext* const form = FindDocumentContext(document);
    XFAConfigurationModelImpl* const config
        = form && form->getAppModel() ? GetXFAConfigurationModel(*form->getAppModel()) : nullptr;
    XFANodeImpl* const viewer = config ? PeekXFAPath(config, {XFATag::pellumo}) : nullptr;
    for (XFANodeImpl* child = viewer ? viewer->getFirstChild() : nullptr; child;
         child = child->getNextSibling())
        if (child->getClassName() == "autoSave"_xa)
            return PeekXFAText(child).compareNoCase("enabled") == 0;
    return false;
}

}

bool CreateAutoSaveManager()
{
    if (std::exchange(isCreated, true))
        return false;
    CoreTool.registerSaveCallback(hostCallback<onSave>(), callbackKind, nullptr);
    return true;
}

void DestroyAutoSaveManager()
{
    if (std::exchange(isCreated, false))
        CoreTool.registerSaveCallback(nullptr, callbackKind, nullptr);
}

void PublishAutoSaveSetting(PDDoc document)
{
    if (const ViewDoc view = PeluView.findViewDoc(document))
        PeluViewUserInterface.setDocAutoSave(view, isWanted(document));
}
