#pragma once

#include "forms/document/workflow/doc_form_state.h"
#include "forms/host/values/text.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <memory>

class CPDField;
struct FormsNotificationRecord;

// Lies beside a widget on the page, to name its field at once. What is typed counts when the person
// leaves it, and when the pop-up closes.
class FieldNamePopup final : public DocumentPopup {
public:
    FieldNamePopup();
    ~FieldNamePopup() override;
    static FieldNamePopup& of(DocFormState& state); // made when it is first asked for

    // Nothing opens for an annotation that has no field.
    void show(PageView pageView, PDAnnot widget);
    void close() override;

private:
    struct Views;

    CPDField* findField() const; // null once the widget has gone
    void buildViews(CPDField& field);
    void listChoices(CPDField& field);
    void follow(bool on);

    void commitPending();
    void commitName(const CAS::Text& text);
    void commitValue(const CAS::Text& text);
    void commitRole(const CAS::Text& label);
    void commitRequired();
    void showAll();
    void addAnother();

    void refresh();
    void updateRadioWarning();
    void reposition();

    template <void (FieldNamePopup::*action)()> static void run(void* self);
    template <void (FieldNamePopup::*action)()> static void runForView(HostView, void* self);
    template <void (FieldNamePopup::*action)()> void schedule();
    template <void (FieldNamePopup::*action)()> void cancel();
    static void onViewEvent(const ViewEvent* event, void* self);
    static void onViewChanged(PageView pageView, std::int32_t changes, void* self);
    static void onAnnotChanged(PDAnnot annotation, Atom key, void* self);
    static void onFieldWillBeRemoved(FormsNotificationRecord* record, void* self);

    PageView pageView_ = nullptr;
    PDAnnot widget_ = nullptr;
    std::shared_ptr<Views> views_; // null while it is closed
    std::uint32_t removalListener_ = 0;
};
