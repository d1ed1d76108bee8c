#include "forms/document/xfa_form/loading/form_loading.h"

#include "forms/document/net/host_protocol.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/host_checks.h"
#include "forms/document/xfa_form/loading/data_connections.h"
#include "forms/document/xfa_form/loading/lost_form.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/import_report.h"
#include "forms/document/xfa_form/mirror/joined_copies.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/document/xfa_form/packets/stored_form.h"
#include "forms/document/xfa_form/rendering/fields_of_file.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_form/rendering/page_writer.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/host/dialogkit/dialog_base.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/values/md5.h"
#include "forms/xfa/config/sources/source_set.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/state/form_state.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/model/template_model.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/layout_time.h"
#include "pellumo/api/pd_model.h"
#include "system/work_limit.h"

#include <chrono>
#include <ctime>
#include <functional>
#include <optional>
#include <set>

namespace {

bool hasOwnFields(PDDoc document)
{
    bool hasFields = false;
    tryHost([&] {
        const CosObj form = GetFormDict(PDModel.getCosDoc(document));
        const CosObj fields = IsDict(form) ? Cos.getDictEntry(form, "Fields"_atom) : form;
        hasFields = IsArray(fields) && Cos.getArrayLength(fields) > 0;
    });
    return hasFields;
}

bool hasFieldToFillIn(XFAFormModelImpl& form)
{
    return std::ranges::any_of(XFAFormNodes{form}.getFields(), [](const XFANode& field) {
        return GetXFATag(PeekXFAWidget(*field)) != XFATag::button
            && GetXFAEffectiveAccess(*field) == XFAAccess::open
            && GetXFAEffectivePresence(*field) == XFAPresence::visible;
    });
}

// Of the form's text; nothing where that can't be read.
std::optional<MD5Digest> digestOf(PDDoc document)
{
    std::optional<MD5Digest> digest;
    StopErrors([&] { digest = ComputeMD5(ReadStoredXDP(PDModel.getCosDoc(document))); });
    return digest;
}

// Those that took too long to be laid out. Who reads the forms of strangers opens each file several
// times, and copies of it, which won't be quicker.
std::set<std::optional<MD5Digest>>& slowForms()
{
    static std::set<std::optional<MD5Digest>> digests;
    return digests;
}

// Among many forms that are read in a row, those that can't be laid out take time from the others.
// Once they have had too much, none may take long any more.
std::clock_t& timeInVain()
{
    static std::clock_t time = 0;
    return time;
}

std::chrono::seconds longestLayoutOf(PDDoc document, bool isWatched)
{
    constexpr std::clock_t longestInVain = std::clock_t{20} * CLOCKS_PER_SEC;
    constexpr std::chrono::seconds afterThat{3};
    if (!slowForms().empty() && slowForms().contains(digestOf(document)))
        return {};
    return isWatched || timeInVain() < longestInVain ? longestLayout : afterThat;
}

// The pages that are there were drawn before scripts that run whenever the form is opened wrote,
// showed or hid something else.
void followOpeningScripts(piDocumentContext& form)
{
    XFAFormModelImpl* const model
        = form.getDocument() ? GetXFAFormModel(form.getAppModel()) : nullptr;
    XFAFormLayout* const layout = form.rendering().getLayout();
    if (model && layout && model->state().takePageChanges() && HasOwnXFAPages(form.getDocument()))
        layout->haveContentsChanged = true;
}

}

// An error that nobody sees the consequence of reads as a remark.
void TellIfNoFieldsAreLeft(PDDoc document)
{
    if (!hasOwnFields(document))
        ShowEngineAlert("This form can't be shown or filled in."_xq, EngineAlert::warning);
}

bool XFAFormLoading::load()
{
    const xqRef<piDocumentContext> held(&form_);
    const bool loads = isDocumentOpen && isViewOpen && !isDeferred && !form_.isLoading
        && !form_.isLoaded && form_.getDocument();
    if (loads) {
        const piProtocol::ActingFor acting(GetHostProtocol(), form_.getDocument());
        const AtEnd end([this] { form_.isLoading = false; });
        form_.isLoading = true;
        os::WorkLimit limit{longestLayoutOf(form_.getDocument(), isWatched)};
        const std::clock_t start = std::clock();
        std::int32_t refusal = 0;
        bool hasFailed = true;
        tellOfDamagedFields();
        try {
            const std::int32_t error = tryHost([&] {
                if (openForm())
                    postLoad(true);
            });
            if (error == errOutOfMemory)
                throw std::bad_alloc();
            if (error)
                ShowHostErrorAlert(error);
            hasFailed = error != 0;
        } catch (const std::bad_alloc&) {
            // What is typed into the fields of half a form would miss its data. So the document
            // is not opened at all, and the host says why. Of many that are read in a row, the
            // others are.
            refusal = limit.isTimeUp() ? errTakesTooLong : errOutOfMemory;
            constexpr std::clock_t aWhile = std::clock_t{5} * CLOCKS_PER_SEC;
            const std::clock_t time = std::clock() - start;
            if (!isWatched)
                timeInVain() += time;
            if (const auto digest = digestOf(form_.getDocument());
                digest && (limit.isTimeUp() || time > aWhile))
                slowForms().insert(digest);
            if (isWatched)
                limit.failOuter();
            hasFailed = false;
        } catch (const xqExFull& error) {
            ReportEngineException(error);
        } catch (const xqException&) {
        }
        if (!form_.isLoaded || !form_.getDocument()) {
            giveUp(hasFailed);
            if (refusal && !isWatched)
                raiseHostError(refusal);
            return false;
        }
    }
    tellOfValuesGivenUp();
    if (loads && isWatched && keepsAnswers)
        TellXFAValues(
            form_.getDocument(), sentAnswers_.listRemoved(), "$$$/Dialogs/ImportData/RemovedRows");
    if (const XFAFormModel form = GetXFAFormModel(form_.getAppModel());
        loads && isWatched && form) {
        if (sentAnswers_.areTotalsOld || form->state().isAsSaved() != true)
            TellOfUnreadXFAValues(form_.getDocument());
        else // who has saved it isn't who reads the sum
            TellXFAValues(form_.getDocument(), FindWordsForXFANumbers(form_.getDocument()),
                "$$$/Dialogs/ImportData/UnreadNumbers");
    }
    if (loads)
        form_.fields().barcodesAtLoad.record(form_.getFormModel());
    bool hasSynced = false;
    {
        DocFlagsGuard flags(form_.getDocument());
        if (loads && !form_.needsDynamicRender(true)) // its pages may have been written just now
            form_.fields().syncFields(XFAFieldSync::showAll);
        hasSynced = form_.fields().syncUnwrittenFields();
        if (!form_.getDocument())
            flags.dismiss();
    }
    if (const XFAFormModel form = GetXFAFormModel(form_.getAppModel());
        loads && isWatched && form && form_.getDocument()) {
        TellOfJoinedXFACopies(form_.getDocument(), *form);
        TellOfXFAEntriesWithoutPage(form_);
        if (form_.getAnalysis().isPrinted && hasFieldToFillIn(*form))
            ShowEngineAlert("This form has no fields any more: a program has printed or flattened "
                            "it. Its pages can be read, but not filled in."_xq,
                EngineAlert::note);
    }
    if (form_.getDocument())
        form_.fields().tellRowsWithoutPlace(); // once the document has its window
    if ((hasSynced || loads) && form_.getDocument())
        form_.applyDataChanges(false);
    return true;
}

// They are no reason to leave the form, whose data may be whole. Those on its own pages are written
// anew.
void XFAFormLoading::tellOfDamagedFields()
{
    const PDDoc document = form_.getDocument();
    CPDFieldTree* const fields = GetAllFields(document, true);
    const std::int32_t damage = fields ? tryHost([&] { fields->load(); }) : 0;
    if (damage && isWatched && !HasOwnXFAPages(document))
        ShowHostErrorAlert(damage);
}

// The document's pages, fields and stored packets stay as they are.
void XFAFormLoading::giveUp(bool hasFailed)
{
    const PDDoc document = form_.getDocument();
    if (!document)
        return;
    const bool isTold = hasFailed && isWatched;
    UnregisterDocumentContext(document);
    RegisterDocumentContext(document, nullptr);
    if (isTold)
        TellIfNoFieldsAreLeft(document);
}

bool XFAFormLoading::openForm()
try {
    if (!form_.loadPackets())
        return false;
    XFAAppModelImpl& appModel = *form_.getAppModel();
    if (XFASourceSetModelImpl* sources = GetXFASourceSetModel(appModel))
        sources->setDataSourceCallback(std::bind_front(ConfirmDataConnection, std::ref(form_)));
    if (XFATemplateModelImpl* design = form_.getTemplateModel();
        design && appModel.settings.sourceBelow == XFASourceBelow::maintain) {
        appModel.settings.targetVersion = design->getVersion();
        appModel.settings.outputBelow = XFAOutputBelow::error;
    }
    return true;
} catch (const xqExFull& error) {
    if (error.getFirstMessageId() == XFAError::packetTooNew) {
        // What this viewer would make of it, the newer one might not understand.
        const DocFlagsGuard flags(form_.getDocument());
        form_.fields().isSyncPending = true;
        form_.fields().syncFields(XFAFieldSync::lock);
    }
    throw;
}

void XFAFormLoading::postLoad(bool isInitial)
{
    form_.isLoaded = false;
    if (!form_.isTemporary) {
        if (!isViewOpen || !isDocumentOpen || !form_.getTemplateModel())
            return;
        if (form_.isInteractiveForm() || form_.needsDynamicRender(true)) {
            DocFlagsGuard flags(form_.getDocument());
            const AtEnd dismissIfClosed([&] {
                if (!isInitial || !form_.getDocument())
                    flags.dismiss();
            });
            moveToFirstRecord();
            form_.rendering().setupRendering();
            form_.checks().scanValidationTriggers();
            do {
                mergeFormData(true);
                if (isInitial)
                    watchSignedValues(); // the layout has scripts, too
                form_.rendering().requestRelayout(true, false);
                form_.rendering().renderIntoZazoForm();
            } while (form_.getDocument() && !form_.isInteractiveForm() && moveToNextRecord());
            if (isInitial)
                followOpeningScripts(form_);
            wasModifiedByLoading
                |= form_.getDocument() && (PDModel.getDocFlags(form_.getDocument()) & docModified);
        }
    }
    if (isInitial)
        listenToPackets();
    wasLoadedOnce = form_.isLoaded = true;
}

// The first change of each is told, which makes the document a modified one.
void XFAFormLoading::listenToPackets()
{
    for (XFANodeImpl* packet : form_.getAppModel()->children()) {
        const bool isForm = packet->getTag() == XFATag::form;
        const bool isImported = packet->getTag() == XFATag::packet
            && (packet->getName() == "xfdf"_xa || packet->getName() == "xmpmeta"_xa);
        if (isImported || (packet->getTag() != XFATag::packet && !castObject<XFAModelImpl>(packet)))
            continue;
        packet->setXMLChangeNotification(true);
        if (!isForm)
            packet->addPeer(&form_);
        packet->clearModified();
    }
}

void XFAFormLoading::moveToFirstRecord()
{
    if (XFADataModelImpl* data = GetXFADataModel(*form_.getAppModel())) {
        data->getDataWindow().gotoRecord(0);
        if (data->getDataWindow().isDefined())
            data->getDataWindow().getRecordsAfter();
    }
}

bool XFAFormLoading::moveToNextRecord()
{
    XFADataModelImpl* data = GetXFADataModel(*form_.getAppModel());
    if (!data || !data->getDataWindow().isDefined() || !data->getDataWindow().hasRecord(1))
        return false;
    data->getDataWindow().moveCurrentRecord(1);
    return data->getDataWindow().isDefined();
}
