/*
 * Decides before a save, a print or a submission whether the form's tests run, and what follows
 * when they fail. scanValidationTriggers has to come first, since the other checks look up its set
 * of words, and with an empty set no tests run here. A failed test puts a refusal into the model's
 * list of errors, which reportModelErrors shows and empties. Printing and submitting are stopped
 * by it; saving goes on.
 */
#include "forms/document/xfa_form/events/host_checks.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/check_messages.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/mirror/saved_values.h"
#include "forms/document/xfa_form/mirror/typed_values.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_form/saving/passwords.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/config/settings/configuration_model.h"
#include "forms/xfa/config/settings/viewer_settings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/model/form_model.h"
#include "pellumo/api/errors.h"

#include <sstream>

namespace {

// False when a test fails, which is told with the other errors.
bool passesTests(XFAFormModelImpl& form, XFACheckMessage::Id refusal)
{
    if (form.recalculateAndValidate())
        return true;
    // Goes in after the failures themselves; reportModelErrors knows by its id that an action was
    // refused.
    form.addError(xqExFull(refusal, 3));
    return false;
}

}

void XFAHostChecks::scanValidationTriggers()
{
    XFAConfigurationModelImpl* configuration = GetXFAConfigurationModel(*form_.getAppModel());
    if (!configuration)
        return;
    // The viewer's own setting wins over the one under present, and without either the form is
    // tested before submission only. "preSubmit preSave" gives two triggers; unknown words are
    // passed over, so a setting that names no known one turns the tests off.
    std::optional<xqString> setting
        = ReadViewerSetting(*configuration->getXMLElement(), {"validate"});
    if (!setting)
        if (XFANodeImpl* ofAll = PeekXFAPath(configuration, {XFATag::present, XFATag::validate}))
            setting = PeekXFAText(ofAll);
    std::istringstream words(setting ? setting->c_str() : "preSubmit");
    for (std::string word; std::getline(words, word, ' ');)
        for (const char* known : {"preSubmit", "prePrint", "preSave", "preExecute"})
            if (word == known)
                triggers_.insert(word);
}

void XFAHostChecks::preSave(bool storesPackets)
{
    // The tests may calculate, and what they change is saved.
    const XFAFormModel model = GetXFAFormModel(form_.getAppModel());
    if (model && isTrigger("preSave"))
        ReportingEngineErrors([&] {
            if (!passesTests(*model, XFACheckMessage::notSaved))
                form_.events().reportModelErrors();
        });
    // Asked only now, as the document may be gone after the scripts of the tests.
    if (!storesPackets || form_.loading().keepsStoredData || !form_.getDocument())
        return;
    ReportingEngineErrors([&] { StoreTypedValues(form_); }); // the fields have them anyway
    if (model && form_.getDocument())
        ReportingEngineErrors([&] { model->merge().rebindLostValues(); });
    const bool isStored = ReportingEngineErrors([&] {
        {
            // The guard covers the fonts alone and ends before the packets are written.
            const DocFlagsGuard unchanged(form_.getDocument());
            form_.rendering().embedLayoutFonts();
        }
        // Lives to the end of the block, so it covers the writing of the packets and the notes
        // after it.
        const HiddenPasswords hidden(form_);
        form_.embedXDPStream(true);
        for (XFANodeImpl* packet : form_.getAppModel()->children())
            packet->clearModified();
        if (model)
            NoteSavedXFACorrections(form_.getDocument(), *model);
        if (!form_.usesZazoFormLayout()) {
            form_.rendering().writeChangedPages();
            NoteSavedXFAValues(form_.getDocument());
        }
    });
    // The cause has been reported above; this tells the caller that storing failed.
    if (!isStored)
        raiseHostError(errGeneral);
}

bool XFAHostChecks::prePrint()
{
    const XFAFormModel model = GetXFAFormModel(form_.getAppModel());
    if (isTrigger("prePrint") && !model)
        return false;
    const bool isPrinted
        = !isTrigger("prePrint") || passesTests(*model, XFACheckMessage::notPrinted);
    // Also when the tests pass or aren't run, so that whatever waits in the list is told.
    form_.events().reportModelErrors();
    return isPrinted;
}

bool XFAHostChecks::preSubmit(bool isForced)
{
    const XFAFormModel model = GetXFAFormModel(form_.getAppModel());
    if (!isForced && form_.hasTemplateFlag(XFACompatibilityFlag::v27EventModel))
        return true;
    if (!model)
        return true; // it isn't interactive, and has nothing to say against it
    model->executeEvent("preSubmit"_xq, model.get());
    // Has to follow the event at once: it asks what the preSubmit scripts decided, and a
    // submission they call off isn't tested any more.
    if (form_.events().isActionCancelled("submit"_xa))
        return false;
    return testBeforeSubmit();
}

bool XFAHostChecks::testBeforeSubmit()
{
    const XFAFormModel model = GetXFAFormModel(form_.getAppModel());
    const bool isSubmitted
        = !isTrigger("preSubmit") || (model && passesTests(*model, XFACheckMessage::notSubmitted));
    form_.events().reportModelErrors();
    return isSubmitted;
}

void XFAHostChecks::postSubmit(bool isForced)
{
    const XFAFormModel model = GetXFAFormModel(form_.getAppModel());
    // The same condition as in preSubmit, so a form that didn't hear of the beginning doesn't hear
    // of the end.
    if (model && (isForced || !form_.hasTemplateFlag(XFACompatibilityFlag::v27EventModel)))
        model->executePostSubmit();
}
