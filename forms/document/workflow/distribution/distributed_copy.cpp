#include "forms/document/pageview/documents/documents.h"
#include "forms/document/workflow/datasets/form_additions.h"
#include "forms/document/workflow/distribution/distribution.h"
#include "forms/document/workflow/distribution/script_templates.h"
#include "forms/document/workflow/manager/workflow_actions.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/state/workflow_metadata.h"
#include "forms/fields/actions/javascript_actions.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/files/file_names.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/pd_model.h"

namespace {

constexpr const char* submitButtonPlaceholder = "%AUTO_GEN_SUBMIT_NAME%";

// What the dialogs of other viewers say.
void fillInTexts(CAS::Text& script, const CAS::Text& initiator)
{
    for (const auto& [placeholder, key] :
        std::initializer_list<std::pair<const char*, const char*>>{
            {"%STR_SUBMIT_DLG_TITLE%", "$$$/Dialogs/AskUserIdent"},
            {"%STR_EMAIL_LABEL%", "$$$/Dialogs/AskUserIdent/txtEmail"},
            {"%STR_NAME_LABEL%", "$$$/Dialogs/AskUserIdent/txtName"},
            {"%STR_SUBMIT%", "$$$/Dialogs/AskUserIdent/btnSubmit"},
            {"%STR_TO_LABEL%", "$$$/Dialogs/AskUserIdent/txtTo"},
            {"%STR_SUBJECT_LABEL%", "$$$/Dialogs/AskUserIdent/txtSubject"},
            {"%STR_SUBJECT_CONTENT%", "$$$/Dialogs/AskUserIdent/txtSubjText"},
            {"%STR_ATTACHMENT_LABEL%", "$$$/Dialogs/AskUserIdent/txtAttachment"},
            {"%STR_FROM_LABEL%", "$$$/Dialogs/AskUserIdent/txtFrom"},
        })
        script.replaceCString(placeholder, EscapeForScript(MakeUIStringTextByKey(key)));
    for (const auto& [placeholder, id] : std::initializer_list<std::pair<const char*, UIStringId>>{
             {"%STR_ERROR_EMAIL_REQUIRED%", IDS_ERROR_EMAIL_REQUIRED},
             {"%STR_ERROR_NAME_REQUIRED%", IDS_ERROR_SUBMIT_NAME_REQUIRED},
             {"%STR_CLIENT_DLG_TITLE%", IDS_FWF_SELECT_EMAIL_CLIENT},
             {"%STR_CLIENT_DLG_TEXT%", IDS_FWF_SELECT_EMAIL_CLIENT_TEXT},
             {"%STR_DESKTOP%", IDS_FWF_EMAIL_APP},
             {"%STR_DESKTOP_DESC%", IDS_FWF_EMAIL_APP_HELP},
             {"%STR_INTERNET%", IDS_FWF_INTERNET_EMAIL},
         })
        script.replaceCString(placeholder, EscapeForScript(MakeUIStringText(id)));
    CAS::Text internet = MakeUIStringText(IDS_FWF_INTERNET_EMAIL_HELP);
    internet.append(CAS::Text::fromChar(' '));
    internet.append(MakeUIStringText(IDS_FWF_INTERNET_EMAIL_HELP2));
    internet.replaceCString("%s", initiator);
    script.replaceCString("%STR_INTERNET_DESC%", EscapeForScript(internet));
}

// Other viewers show the button that a distribution has added; one of the author's own is there to
// be seen.
void settleSubmitButton(DocFormState& copy, const CAS::Text& added, CAS::Text& script)
{
    CAS::Text current;
    if (copy.survey.getSubmitKind() != SubmitKind::none && !copy.survey.getSubmitButtons().empty())
        current = copy.survey.getSubmitButtons().front().name.toText();
    const CAS::Text name = added.isEmpty() ? GetSubmitButtonName(copy, true) : added;
    const bool wasAdded = !name.isEmpty() && name.compare(current) == 0;
    SetSubmitButtonName(copy, current, wasAdded);
    if (wasAdded)
        script.replaceCString(submitButtonPlaceholder, EscapeForScript(name));
}

}

void PrepareDistributedCopy(
    DocFormState& copy, CAS::Cab& settings, const CAS::Text& addedSubmitButton)
{
    WriteFormStateNote(copy, settings);
    if (const CAS::Text script = LoadScriptTemplate(ScriptTemplate::willSave); !script.isEmpty())
        SetDocWillSaveScript(copy.getPDDoc(), script);
    CAS::Text script = LoadScriptTemplate(ScriptTemplate::workflow);
    fillInTexts(script, settings.getText("initiatorEmail"));
    settleSubmitButton(copy, addedSubmitButton, script);
    if (!script.isEmpty())
        SetDocumentScript(copy.getPDDoc(), returnScript, script);
    NoteOwnContent(copy);
}

void SetDocumentScript(PDDoc document, std::string_view name, const CAS::Text& script)
{
    PDNameTree scripts = PDModel.getNameTree(document, "JavaScript"_atom);
    if (!PDModel.isNameTreeValid(scripts))
        scripts = PDModel.createNameTree(document, "JavaScript"_atom);
    const CosDoc objects = PDModel.getCosDoc(document);
    const auto length = static_cast<std::int32_t>(name.size());
    PDModel.putNameTreeEntry(scripts, Cos.newString(objects, false, name.data(), length),
        PDModel.getActionCosObj(NewJavaScriptAction(objects, script)));
}

void RemoveReturnScript(PDDoc returned)
{
    if (const PDNameTree scripts = PDModel.getNameTree(returned, "JavaScript"_atom);
        PDModel.isNameTreeValid(scripts))
        PDModel.removeNameTreeEntry(
            scripts, returnScript.data(), static_cast<std::int32_t>(returnScript.size()));
}

InvitationResult SendInvitation(CAS::Cab& settings, const CAS::Path& copy)
{
    // The online service invites people itself.
    if (settings.getInt("distributionMethod", 0) == 0
        || GetWorkflowType(settings) == WorkflowType::onlineService)
        return InvitationResult::nothingToSend;

    CAS::Cab message = CAS::Cab::create();
    message.putText("bcc", settings.getText("invitees"));
    message.putText("subject", settings.getText("subject"));
    CAS::Text body = settings.getText("body");
    if (!IsFormAttached(settings)) {
        body.append(CAS::Text::fromBytes("\r\r"));
        body.append(MakeUIStringText(IDS_SHAREDWF_DOC_URL));
        body.append(CAS::Text::fromBytes("\r"));
        body.append(MakeFormLink(settings, settings.getText("formFileName")));
    } else {
        message.putPath("attachment", copy);
    }
    message.putText("message", body);
    if (settings.hasKey("invitees"))
        message.putBool("silent", true);

    return SendLetter(message, IDS_ERROR_FAIL_EMAIL) ? InvitationResult::sent
                                                     : InvitationResult::failed;
}
