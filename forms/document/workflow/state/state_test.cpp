/*
 * Checks form states through real documents: what counts as a form, how the workflow record is
 * kept in the XMP metadata, how a note turns a form into a returned one, and what the message bar
 * then says and offers. Tests change the document or its state, then read the result through
 * stateOf() or the described interface. Where a change goes past the state object, that object is
 * released or reset first, so that the document is read afresh.
 */
#include "forms/document/workflow/state/workflow_metadata.h"
#include "forms/document/workflow/testing.h"
#include "forms/host/preferences/forms_preferences.h"
#include "pellumo/api/pd_metadata.h"
#include "pellumo/ui/document_windows.h"
#include "pellumo/ui/menus.h"

using namespace pellumo::ui;
using testing::HasSubstr;

namespace {

using FormStateTest = WorkflowTest;

std::string xmpOf(PDDoc document)
{
    return CAS::Text::own(PDMetadata.getDocXMP(document)).utf8();
}

TEST_F(FormStateTest, AFormIsWhatPeopleWouldFillIn)
{
    // In PDF, the button flag 65536 makes a push button, while a button field without flags is a
    // check box. The annotation flag 2 hides a field.
    const std::string name = "/FT /Tx /T (a)", box = "/FT /Btn /T (b)", more = "/FT /Tx /T (c)",
                      signature = "/FT /Sig /T (s)", button = "/FT /Btn /Ff 65536 /T (p)",
                      hidden = "/FT /Tx /F 2 /T (h)";
    // Two fields to fill in are too few and three are enough, but a hidden one doesn't count as
    // the third. A single signature field suffices. Push buttons count for nothing, even three of
    // them, unless one submits the form.
    for (const auto& [fields, expected] :
        std::initializer_list<std::pair<std::vector<std::string>, int>>{
            {{}, FormKind::noForm},
            {{name, box}, FormKind::noForm},
            {{name, box, more}, FormKind::pdfForm},
            {{name, box, hidden}, FormKind::noForm},
            {{signature}, FormKind::pdfForm},
            {{button, button, button}, FormKind::noForm},
            {{button,
                 "/FT /Btn /Ff 65536 /T (q) /A <</S /SubmitForm /F "
                 "(mailto:a@b.c)>>"},
                FormKind::pdfForm},
        }) {
        const PDDoc form = newForm(fields);
        EXPECT_EQ(stateOf(form).refreshState(), expected) << fields.size();
        // Once distributed, a document with at least one field is a form, so the pair of name and
        // box now counts. The one without fields still doesn't.
        stateOf(form).setWorkflowState(WorkflowState::distributedForm);
        stateOf(form).reset();
        EXPECT_EQ(
            stateOf(form).refreshState(), fields.size() ? FormKind::pdfForm : FormKind::noForm);
        PDModel.closeDoc(form);
    }
}

TEST_F(FormStateTest, TheRecordStaysInTheDocumentWithWhatOthersAdd)
{
    const PDDoc form = newForm({"/FT /Tx /T (a)"});
    EXPECT_FALSE(stateOf(form).hasWorkflowRecord());
    stateOf(form).setWorkflowText("respondentName", text("Zo\xC3\xAB <\"&"));
    stateOf(form).setWorkflowText("submitButtonInfo", text("AUTO;Submit"));
    stateOf(form).setWorkflowText("destUrl", text("https://x.org/Club%20%C3%9Cbung"));
    stateOf(form).setWorkflowInt("state", 3);
    std::string xmp = xmpOf(form);
    EXPECT_THAT(xmp, HasSubstr("1.1"));

    // As other and older versions may write it.
    const auto replace = [&](const std::string& old, const std::string& now) {
        // A failed ASSERT_NE leaves only this lambda, so the text stays as it was and the test
        // goes on.
        const std::size_t place = xmp.find(old);
        ASSERT_NE(place, xmp.npos) << old;
        xmp.replace(place, old.size(), now);
    };
    replace("1.1", "1.0");
    // Values that can't be taken as they stand: the broken escapes are read as a bare line break,
    // "maybe" as false and the 100,000 letters as an empty text. The unknown property has to
    // survive.
    replace("</rdf:Description>",
        "<adhocwf:workflowId>%25%0A%</"
        "adhocwf:workflowId><adhocwf:isEnvelope>maybe"
        "</adhocwf:isEnvelope><adhocwf:initiator>"
            + std::string(100'000, 'a')
            + "</adhocwf:initiator><adhocwf:later>kept</"
              "adhocwf:later></rdf:Description>");
    PDMetadata.setDocXMP(form, text(xmp).handle());
    // Without the release, the values would come from the state already in memory and not from the
    // changed XMP.
    GetOpenDocuments().releaseDocStateForDocument(form);
    DocFormState& state = stateOf(form);
    EXPECT_EQ(state.getWorkflowState(), WorkflowState::distributedForm);
    EXPECT_EQ(state.getWorkflowText("respondentName").utf8(), "Zo\xC3\xAB <\"&");
    EXPECT_EQ(state.getWorkflowText("workflowId").utf8(), "\n");
    EXPECT_EQ(state.getWorkflowText("destUrl").utf8(), "https://x.org/Club%20%C3%9Cbung");
    EXPECT_FALSE(state.getWorkflowBool("isEnvelope"));
    EXPECT_EQ(state.getWorkflowText("initiator").utf8(), "");
    state.setWorkflowInt("state", 4);
    // Writing a value keeps the version found in the document and doesn't raise it to 1.1.
    EXPECT_THAT(xmpOf(form), HasSubstr("1.0"));
    EXPECT_EQ(ListForeignWorkflowProperties(state).utf8(), "later: kept\n");

    state.removeWorkflowRecord();
    EXPECT_THAT(xmpOf(form), testing::Not(HasSubstr("Zo")));
    EXPECT_EQ(state.getWorkflowText("respondentName").utf8(), "");
    EXPECT_EQ(GetSubmitButtonName(state, true).utf8(), "Submit");
    // Metadata that can't be parsed counts as having no record.
    PDMetadata.setDocXMP(form, text("no XML").handle());
    GetOpenDocuments().releaseDocStateForDocument(form);
    EXPECT_FALSE(stateOf(form).hasWorkflowRecord());
    PDModel.closeDoc(form);
}

TEST_F(FormStateTest, ANoteFromAnotherViewerMakesTheFormAReturnedOne)
{
    const PDDoc form = newForm({"/FT /Tx /T (a)"});
    CAS::Cab distribution;
    distribution.putText("initiatorEmail", text("jane@example.org"));
    distribution.putText("workflowId", text("w1"));
    WriteFormStateNote(stateOf(form), distribution);
    EXPECT_EQ(ReadFormStateNote(stateOf(form)).initiator.utf8(), "jane@example.org");
    // The note as written here doesn't make it a returned form; only the changed text below does.
    EXPECT_FALSE(stateOf(form).readAdhocFormState());

    const PDPage page = PDModel.acquirePage(form, 0);
    // The field's own annotation and the note make two, so the last index is 1. The count of 1
    // further down shows that reading the note also takes it out.
    const CosObj note
        = PDModel.getAnnotCosObj(PDModel.getPageAnnot(page, PDModel.getPageAnnotCount(page) - 1));
    // The blank after the first colon must not end up in the value. "shared" is read as the server
    // type, and respondentEmail is stored as respondent.
    PutTextEntry(note, "Contents"_atom,
        FormString::plain("wfState: "
                          "returned;wfType:shared;respondentEmail:ann@example."
                          "org;workflowId:w2"));
    EXPECT_TRUE(stateOf(form).readAdhocFormState());
    EXPECT_EQ(PDModel.getPageAnnotCount(page), 1);
    PDModel.releasePage(page);
    EXPECT_EQ(stateOf(form).getWorkflowState(), WorkflowState::returnedForm);
    EXPECT_EQ(stateOf(form).getWorkflowType(), WorkflowType::server);
    EXPECT_EQ(stateOf(form).getWorkflowText("respondent").utf8(), "ann@example.org");
    EXPECT_EQ(stateOf(form).getWorkflowText("workflowId").utf8(), "w2");
    PDModel.closeDoc(form);
}

TEST_F(FormStateTest, TheBarTellsWhatToDoAndItsButtonsDoIt)
{
    // Three fields, since two alone would be no form and leave the bar without this text.
    const PDDoc form = newForm({"/FT /Tx /T (a)", "/FT /Tx /T (b)", "/FT /Tx /T (c)"});
    const ViewDoc view = show(form);
    EXPECT_THAT(describeMessageBar(view), HasSubstr("fill in this form"));
    EXPECT_THAT(describeCommands(), HasSubstr("*[PeluForm:HighlightFields]"));
    chooseCommand("PeluForm:HighlightFields");
    EXPECT_FALSE(stateOf(form).colours.isHighlightFieldsOn());
    EXPECT_THAT(describeCommands(), testing::Not(HasSubstr("*[PeluForm:HighlightFields]")));
    // Only the preference changes here, not the document's colours, and the button still has to
    // follow it.
    SetFormsBoolPreference(FormsPreference::RuntimeHighlight, true); // as in another window
    EXPECT_THAT(describeCommands(), HasSubstr("*[PeluForm:HighlightFields]"));
    EXPECT_THAT(describeCommands(), testing::Not(HasSubstr("PeluForm:SubmitForm")));
    stateOf(form).setWorkflowState(WorkflowState::distributedForm);
    EXPECT_THAT(describeCommands(), HasSubstr("PeluForm:SubmitForm"));

    // A returned form isn't there to be filled in, so hasContent() is false although its three
    // fields are empty, and update() hides the bar.
    stateOf(form).setWorkflowState(WorkflowState::returnedForm);
    stateOf(form).messageBar.update();
    EXPECT_EQ(describeMessageBar(view), "");

    // A signature may have locked all of a form that is still to be returned.
    const PDDoc locked = newForm({"/FT /Tx /T (a)",
        "/FT /Sig /T (s) /V <</Type /Sig /Contents <00>>> /Lock <</Action /All /P 1>>"});
    const ViewDoc lockedView = show(locked);
    stateOf(locked).setWorkflowState(WorkflowState::distributedForm);
    // The state was set after the document was shown, so reset() makes the next refreshState()
    // judge it again. One text field and a signed signature are then a form because it is
    // distributed.
    stateOf(locked).reset();
    stateOf(locked).messageBar.update();
    // With no field left to fill in, the description turns to the return tip, which
    // canBeReturned() allows.
    EXPECT_THAT(describeMessageBar(lockedView), HasSubstr("return it to its author"));
}

}
