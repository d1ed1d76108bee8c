#include "forms/plugin/exported_tables.h"

#include "forms/document/datafiles/xfdf/ex_data.h"
#include "forms/document/formdata/exported_entries.h"
#include "forms/document/scripts/field_scripts.h"
#include "forms/document/workflow/distribution/form_preparation.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/exports/data_exchange.h"
#include "forms/document/xfa_form/exports/document_versions.h"
#include "forms/document/xfa_form/exports/field_entries.h"
#include "forms/document/xfa_form/exports/form_queries.h"
#include "forms/document/xfa_form/exports/message_log.h"
#include "forms/document/xfa_form/exports/packet_analysis.h"
#include "forms/document/xfa_form/exports/packet_reports.h"
#include "forms/document/xfa_form/exports/signature_locks.h"
#include "forms/document/xfa_form/exports/swf_widgets.h"
#include "forms/document/xfa_form/fdf/xml_data_files.h"
#include "forms/document/xfa_form/xdp/xdp_forms.h"
#include "forms/document/xfa_form/xfa_entries.h"
#include "forms/document/xfa_scripts/security/signatures.h"
#include "forms/document/xfa_services/wsdl/operation_list.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/appearance/exported_entries.h"
#include "forms/fields/dialogs/dialogs.h"
#include "forms/fields/exported_entries.h"
#include "forms/fields/textedit/exported_entries.h"
#include "forms/fields/tree/field_services.h"
#include "forms/host/tables/exported_entries.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/tables/notifications.h"
#include "forms/plugin/lifecycle/closing.h"
#include "forms/plugin/lifecycle/opening.h"
#include "forms/tools/authoring/fieldspanel/fields_panel.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"

#include <cstdio>
#include <iterator>
#include <string>

namespace {

constexpr std::uint32_t formsVersion = 0x10002;
constexpr std::uint32_t xfaVersion = 2;
constexpr std::uint32_t textServicesVersion = 0x10000;
constexpr std::uint32_t formsPrivateVersion = 0x10000;

[[noreturn]] void raiseUnsupported(const char* entry)
{
    std::fprintf(stderr, "%s is not supported\n", entry);
    raiseHostError(errNotSupported);
}

#define ENTRY(number, result, entry, parameters) NAMED(number, entry)
#define NAMED(number, entry) [] { raiseUnsupported("Forms." #entry); },
TableRoutine formsRoutines[] = {
#include "pellumo/api/entries/Forms.def"
};
#undef NAMED
#define NAMED(number, entry) [] { raiseUnsupported("XFA." #entry); },
TableRoutine xfaRoutines[] = {
#include "pellumo/api/entries/XFA.def"
};
#undef NAMED
#define NAMED(number, entry) [] { raiseUnsupported("PeluTextServices." #entry); },
TableRoutine textServicesRoutines[] = {
#include "pellumo/api/entries/PeluTextServices.def"
};
#undef NAMED
#define NAMED(number, entry) [] { raiseUnsupported("FormsPrivate." #entry); },
TableRoutine formsPrivateRoutines[] = {
#include "pellumo/api/entries/FormsPrivateHFT.def"
};
#undef NAMED
#undef ENTRY

static_assert(std::size(formsRoutines) == 53 && std::size(xfaRoutines) == 58
    && std::size(textServicesRoutines) == 43 && std::size(formsPrivateRoutines) == 36);

void exportEntries()
{
    ExportFieldEntries();
    ExportFieldServiceEntries();
    ExportAppearanceEntries();
    ExportTextEditEntries();
    ExportScriptEntries();
    ExportFormDataEntries();
    ExportFieldsPanelEntries();
    ExportSelectAppearanceEntries();
    ExportDistributionEntries();

    exportEntry(Forms.addNotificationListener, AddFormsNotificationListener);
    exportEntry(Forms.removeNotificationListener, RemoveFormsNotificationListener);
    exportEntry(XFA.isXFADocument, HasXFAForm);
    exportEntry(XFA.exportFormDataEx, XFAExportFormDataEx);
    exportEntry(XFA.exportFormData, XFAExportFormData);
    exportEntry(XFA.importFormData, XFAImportFormData);
    exportEntry(XFA.importFormDataHeadless, XFAImportFormDataHeadless);
    exportEntry(XFA.openXDPAsPDF, XFAOpenXDPAsPDF);
    exportEntry(XFA.loadFormDataFile, XFALoadFormDataFile);
    exportEntry(XFA.getDocModAnalysis, XFAGetDocModAnalysis);
    exportEntry(XFA.getEmptyReport, XFAGetEmptyReport);
    exportEntry(XFA.getChangeAnalysis, XFAGetChangeAnalysis);
    exportEntry(XFA.enumWSDLOperations, XFAEnumWSDLOperations);
    exportEntry(XFA.exportAnnotsAsXFDF, XFAExportAnnotsAsXFDF);
    exportEntry(XFA.convertXMLFileToPDFTree, XFAConvertXMLFileToPDFTree);
    exportEntry(XFA.registerExDataToXFDFProc, RegisterExDataToXFDFProc);
    exportEntry(XFA.registerXFDFToExDataProc, RegisterXFDFToExDataProc);
    exportEntry(XFA.convertDocumentForm, XFAConvertDocumentForm);
    exportEntry(XFA.needsDynamicRender, XFANeedsDynamicRender);
    exportEntry(XFA.usesZazoFormLayout, XFAUsesZazoFormLayout);
    exportEntry(XFA.refreshRenderingHelper, XFARefreshRenderingHelper);
    exportEntry(XFA.rerenderWithHelper, XFARerenderWithHelper);
    exportEntry(XFA.setRenderingEnabled, XFASetRenderingEnabled);
    exportEntry(XFA.hasFieldMDPLock, XFAHasFieldMDPLock);
    exportEntry(XFA.addFieldMDPReference, XFAAddFieldMDPReference);
    exportEntry(XFA.getFieldMDPReport, XFAGetFieldMDPReport);
    exportEntry(XFA.getFieldMDPAnalysisLog, XFAGetFieldMDPAnalysisLog);
    exportEntry(XFA.applyFieldMDPAccess, XFAApplyFieldMDPAccess);
    exportEntry(XFA.updateFieldMDPNodes, XFAUpdateFieldMDPNodes);
    exportEntry(XFA.fieldMDPManifestsEqual, XFAFieldMDPManifestsEqual);
    exportEntry(XFA.fieldMDPLockedNodesEqual, XFAFieldMDPLockedNodesEqual);
    exportEntry(XFA.addDocumentListItem, XFAAddDocumentListItem);
    exportEntry(XFA.getSignatureScriptObject, XFAGetSignatureScriptObject);
    exportEntry(XFA.signatureOperation, XFAVerifySignature);
    exportEntry(XFA.checkPluginVersion, XFACheckPluginVersion);
    exportEntry(XFA.disabledEntry12, [] { return std::int32_t{0}; });
    exportEntry(XFA.setRenderStateFlag, XFASetRenderStateFlag);
    exportEntry(XFA.rerenderDynamicForm, XFARerenderDynamicForm);
    exportEntry(XFA.releaseDocumentScripting, DetachDocumentContext);
    exportEntry(XFA.disabledEntry20, [] { return std::int32_t{0}; });
    exportEntry(XFA.registerSignatureHandler, XFARegisterSignatureHandler);
    exportEntry(XFA.normalizeFieldSOM, XFANormalizeFieldSOM);
    exportEntry(XFA.findFieldSOMByName, XFAFindFieldSOMByName);
    exportEntry(XFA.validateFormStructure, XFAValidateFormStructure);
    exportEntry(XFA.analyzeXFAPackets, XFAAnalyzeXFAPackets);
    exportEntry(XFA.requiresDynamicRendering, XFARequiresDynamicRendering);
    exportEntry(XFA.getContextState, XFAGetContextState);
    exportEntry(XFA.checkSubmitState, XFACheckSubmitState);
    exportEntry(XFA.getFieldUIType, XFAGetFieldUIType);
    exportEntry(XFA.getApprovalState, XFAGetApprovalState);
    exportEntry(XFA.compareDocumentVersions, XFACompareDocumentVersions);
    exportEntry(XFA.getXMLSignatureInfo, XFAGetXMLSignatureInfo);
    exportEntry(XFA.callSWFWidgetScript, XFACallSWFWidgetScript);
    exportEntry(FormsPrivate.isMessageLogEnabled, XFAIsMessageLogEnabled);
    exportEntry(FormsPrivate.setMessageLogEnabled, XFASetMessageLogEnabled);
    exportEntry(FormsPrivate.clearMessageLog, XFAClearMessageLog);
    exportEntry(FormsPrivate.getMessageLogEntry, XFAGetMessageLogEntry);
    exportEntry(FormsPrivate.getMessageLogCount, XFAGetMessageLogCount);
    exportEntry(XFA.syncWidgetToXFA, XFASyncWidgetToXFA);
    exportEntry(XFA.findXFAContainerAt, XFAFindContainerAt);
    exportEntry(XFA.checkXFAContent, XFACheckContent);
    exportEntry(XFA.insertPageSubform, XFAInsertPageSubform);
    exportEntry(XFA.updateXFANodeAttributes, XFAUpdateNodeAttributes);
    exportEntry(XFA.findNextXFAContainer, XFAFindNextContainer);
    exportEntry(XFA.removeXFANodeForField, XFARemoveNodeForField);
}

// The table, made when it is first asked for; null for a version that it doesn't have yet.
template <class Table, std::size_t count>
HostTable serveTable(ExtensionID extension, std::uint32_t wanted, std::uint32_t newest,
    TableRoutine (&routines)[count], std::uint32_t version = FunctionTableDescription{}.version)
{
    if (wanted > newest)
        return nullptr;
    if (!Table::routines) {
        FunctionTableDescription description;
        description.entryCount = count;
        description.version = version;
        description.routines = routines;
        Table::routines = PeluSupport.newFunctionTable(extension, &description);
    }
    return Table::routines;
}

bool registerServer(
    const char* name, std::uint32_t version, TableServer server, bool makeItNow = false)
{
    const bool taken = Core.getTable(Core.atomFromString(name), version);
    const std::string ownName = (taken ? "$" : "") + std::string{name};
    if (!PeluSupport.registerTableServer(ownName.c_str(), makeCallback(server)))
        return false;
    if (taken && makeItNow)
        Core.getTable(Core.atomFromString(ownName.c_str()), version);
    return true;
}

}

template <> TableRoutine* exportedRoutines<FormsTable>()
{
    return formsRoutines;
}

template <> TableRoutine* exportedRoutines<XFATable>()
{
    return xfaRoutines;
}

template <> TableRoutine* exportedRoutines<PeluTextServicesTable>()
{
    return textServicesRoutines;
}

template <> TableRoutine* exportedRoutines<FormsPrivateHFTTable>()
{
    return formsPrivateRoutines;
}

HostTable FormsTableServer(ExtensionID extension, std::uint32_t version)
{
    return serveTable<FormsTable>(extension, version, formsVersion, formsRoutines, formsVersion);
}

HostTable XFATableServer(ExtensionID extension, std::uint32_t version)
{
    return serveTable<XFATable>(extension, version, xfaVersion, xfaRoutines);
}

HostTable TextServicesTableServer(ExtensionID extension, std::uint32_t version)
{
    return serveTable<PeluTextServicesTable>(
        extension, version, textServicesVersion, textServicesRoutines);
}

HostTable FormsPrivateTableServer(ExtensionID extension, std::uint32_t version)
{
    if (version > formsPrivateVersion)
        return nullptr;
    if (!FormsPrivate) {
        constexpr auto count = static_cast<std::int32_t>(std::size(formsPrivateRoutines));
        HostTable table = PeluSupport.newEmptyFunctionTable(extension, count);
        if (PeluSupport.isTableAvailable(table))
            for (std::int32_t i = 0; i < count; ++i)
                PeluSupport.replaceTableEntry(
                    table, i + 1, CallbackMaker::make(formsPrivateRoutines[i]), extension, 0);
        FormsPrivateHFTTable::routines = table;
    }
    return FormsPrivateHFTTable::routines;
}

bool PluginExportTables()
{
    exportEntries();

    const bool forms = registerServer(Forms.name, formsVersion, FormsTableServer, true);
    CreateNotificationSlots();
    const bool xfa = registerServer(XFA.name, xfaVersion, XFATableServer, true);
    const bool textServices
        = registerServer(PeluTextServices.name, textServicesVersion, TextServicesTableServer);
    const bool formsPrivate
        = registerServer(FormsPrivate.name, formsPrivateVersion, FormsPrivateTableServer);
    return forms && xfa && textServices && formsPrivate;
}
