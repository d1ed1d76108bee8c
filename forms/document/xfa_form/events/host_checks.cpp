#include "forms/document/xfa_form/events/host_checks.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/check_messages.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/saved_values.h"
#include "forms/document/xfa_form/mirror/typed_values.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_form/saving/passwords.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/config/settings/configuration_model.h"
#include "forms/xfa/config/settings/viewer_settings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/field_data.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/results.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "forms/xfa/template/queries/known_name.h"
#include "pellumo/api/errors.h"

#include <sstream>

namespace {

// False when a test fails, which is told with the other errors.
bool passesTests(XFAFormModelImpl& form, XFACheckMessage::Id refusal)
{
    if (form.recalculateAndValidate())
        return true;
    form.addError(xqExFull(refusal, 3));
    return false;
}

// Whoever gets the form reads what its scripts have made of it, and the person has seen his own
// entries.
class EntriesBeforeSending {
public:
    EntriesBeforeSending() = default;
    explicit EntriesBeforeSending(XFAFormModelImpl& form)
    {
        const XFAFormNodes nodes(form);
        for (const XFANode& field : nodes.getFields())
            if (isEntry(*field))
                entries_.push_back({std::string(field->getSOMExpression(&form).view()),
                    GetXFAKnownName(field), GetXFARawValueText(*field),
                    TellXFAValue(*field, GetXFARawValueText(*field))});
    }

    void tellOfChanges(PDDoc document, XFAFormModelImpl& form) const
    {
        const XFAFormNodes nodes(form);
        std::vector<XFAOwnValue> changed;
        for (const Entry& entry : entries_) {
            const XFANode field = nodes.find(entry.path);
            const xqString now = field ? GetXFARawValueText(*field) : xqString();
            if (now != entry.value)
                changed.push_back({NewASTextFromXQString(entry.name),
                    NewASTextFromXQString(
                        xqString(entry.shown)
                            .append(", now ")
                            .append(now.isEmpty() ? "empty"_xq : TellXFAValue(*field, now)))});
        }
        TellXFAValues(document, changed, "$$$/Dialogs/Submit/EntriesChanged");
    }

private:
    struct Entry {
        std::string path;
        xqString name, value, shown;
    };

    static bool isEntry(XFANodeImpl& field)
    {
        return !IsXFACalculated(field) && !IsXFAFieldUnfilled(field)
            && GetXFATag(field.getParent()) != XFATag::exclGroup // which tells the choice
            && GetXFATag(PeekXFAWidget(field)) != XFATag::passwordEdit
            && GetXFAEffectiveAccess(field) == XFAAccess::open
            && GetXFAEffectivePresence(field) == XFAPresence::visible;
    }

    std::vector<Entry> entries_;
};

}

void XFAHostChecks::scanValidationTriggers()
{
    XFAConfigurationModelImpl* configuration = GetXFAConfigurationModel(*form_.getAppModel());
    if (!configuration)
        return;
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
    if (!storesPackets || form_.loading().keepsStoredData || !form_.getDocument())
        return;
    ReportingEngineErrors([&] { StoreTypedValues(form_); }); // the fields have them anyway
    if (model && form_.getDocument())
        ReportingEngineErrors([&] { model->merge().rebindLostValues(); });
    const bool isStored = ReportingEngineErrors([&] {
        {
            const DocFlagsGuard unchanged(form_.getDocument());
            form_.rendering().embedLayoutFonts();
        }
        const HiddenPasswords hidden(form_);
        form_.embedXDPStream(true);
        for (XFANodeImpl* packet : form_.getAppModel()->children())
            packet->clearModified();
        if (!form_.usesZazoFormLayout()) {
            form_.rendering().writeChangedPages();
            NoteSavedXFAValues(form_.getDocument());
        }
    });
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
    form_.events().reportModelErrors();
    return isPrinted;
}

std::function<void()> XFAHostChecks::watchEntries()
{
    const XFAFormModel model = GetXFAFormModel(form_.getAppModel());
    return [form = xqRef<piDocumentContext>(&form_), model,
               entries = model ? EntriesBeforeSending(*model) : EntriesBeforeSending()] {
        if (const PDDoc document = model ? form->getDocument() : nullptr) // else a script closed it
            entries.tellOfChanges(document, *model);
    };
}

bool XFAHostChecks::preSubmit(bool isForced)
{
    const XFAFormModel model = GetXFAFormModel(form_.getAppModel());
    if (!isForced && form_.hasTemplateFlag(XFACompatibilityFlag::v27EventModel))
        return true;
    if (!model)
        return false;
    const auto tellOfChanges = watchEntries();
    model->executeEvent("preSubmit"_xq, model.get());
    tellOfChanges();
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
    if (model && (isForced || !form_.hasTemplateFlag(XFACompatibilityFlag::v27EventModel)))
        model->executeEvent("postSubmit"_xq, model.get());
}
