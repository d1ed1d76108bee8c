#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

class CPDField;

// What an open form asks of the distribution of forms, in which it may have a part.
// forms/document/workflow/ answers.

// The kinds of forms that refreshState tells apart.
namespace FormKind {
enum : int { unknown = 0, unsavable = 1, pdfForm = 2, xfaForm = 3, noForm = 5 };
}

// Where a document stands in the distribution of a form: "state" in its workflow record.
namespace WorkflowState {
enum : std::uint32_t {
    none = 0,
    finished = 1, // returned and added to a data set, or edited since
    dataSet = 2,
    distributedForm = 3, // to be filled in
    returnedForm = 4,
    keptResponse = 5, // inside a data set
    archive = 6,
};
}

// Whether the fields of a document, and those of them that are required, stand out in colours.
class FieldColours {
public:
    explicit FieldColours(PDDoc document); // as the person prefers
    void setRuntimeHighlight(bool on);
    void setRequiredHighlight(bool on);
    bool isHighlightFieldsOn() const;
    bool isHighlightRequiredOn() const;

private:
    void followPreference() const;
    void redrawFields() const;

    const PDDoc document_;
    mutable bool preferred_; // as it was when these were set
    mutable bool highlightsFields_;
    mutable bool highlightsRequired_;
};

// What is known of one document, with a form or without.
class FormInWorkflow {
public:
    virtual ViewDoc getViewDoc() const = 0; // null when no window shows the document

    virtual int refreshState() = 0; // a FormKind; unknown until the document has opened
    virtual std::uint32_t getWorkflowState() const = 0; // a WorkflowState
    virtual void setWorkflowState(std::uint32_t state) = 0;
    virtual CAS::Text getWorkflowText(const char* key) const = 0; // empty when there is none

    virtual void onPageViewShown() = 0;
    // Whether the field is the button that sends the form; the text then tells where to.
    virtual bool describeSubmitButton(CPDField* field, CAS::Text& description) const = 0;

    FieldColours colours;

protected:
    explicit FormInWorkflow(PDDoc document)
        : colours{document}
    {
    }
    ~FormInWorkflow() = default;
};

// Made when it is first asked for; null without a document.
FormInWorkflow* GetFormInWorkflow(ViewDoc view);
FormInWorkflow* GetFormInWorkflow(PDDoc document);

// Somebody begins to fill in a field of the view's document.
void NoteFieldFocus(ViewDoc view);

// Whether its security and its part in a workflow let the person change its fields.
bool CanEnterFormEditing(ViewDoc view);
void ShowCirrovaneFormwrightWarning();

// The form inside a secure envelope, for the caller to close before the envelope; null for any
// other document.
PDDoc OpenEnvelopeForm(PDDoc document);
