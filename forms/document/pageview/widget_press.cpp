#include "forms/document/pageview/widget_press.h"

#include "forms/document/pageview/annot_focus.h"
#include "forms/document/pageview/pointer_tracking.h"
#include "forms/document/pageview/widget_target.h"
#include "forms/document/pageview/widget_triggers.h"
#include "forms/document/pageview/xfa_events.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/mirror/image_button.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/fields/above/page_view.h"
#include "forms/fields/access/active_tools.h"
#include "forms/fields/access/widget_access.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/undo/value_steps.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/screen/page_view_watcher.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

// One press and what follows until the button is released. Scripts run at nearly every step: they
// may delete the widget, its field or the page view, and the rest of the gesture is then dropped.
class WidgetPress {
public:
    WidgetPress(PDAnnot annotation, PageView pageView, std::int32_t x, std::int32_t y)
        : annotation_(annotation)
        , pageView_(pageView)
        , watcher_(pageView_)
        , target_(FindHandledWidgetTarget(pageView, annotation))
        , x_(x)
        , y_(y)
    {
    }

    bool isAccepted();
    void run(std::int16_t modifiers, std::int16_t clickCount, bool reportErrors);

private:
    bool isWidgetThere() const { return pageView_ && findWidget(); }
    CWidget* findWidget() const { return FindLiveWidget(target_.view, annotation_); }
    bool isText() const { return target_.type == "Tx"_atom || target_.type == "Text"_atom; }

    CPDField* findFocusedField() const;
    bool endOtherEdit(const CPDField& left);
    bool isAwaitedBy(const CPDField* left) const;
    bool isStillOpen();
    void followField(const XFANode& field, const DeviceRect& place);

    bool firePress(bool reportErrors);
    bool takeFocus();
    bool followPointer();
    bool isPointerOnWidget() const;
    void fireRelease();

    PDAnnot annotation_;
    PageView pageView_; // null once it is destroyed
    PageViewDestroyWatcher watcher_;
    WidgetTarget target_; // its field may be gone after the first step
    std::int32_t x_, y_;
    bool hasMoved_ = false; // away from the pointer
    piDocumentContext* form_ = nullptr; // when it is an interactive XFA form
    XFANode node_;
};

bool WidgetPress::isAccepted()
{
    const auto& [view, document, field, type, handler] = target_;
    if (!field || !handler || !field->findWidget(annotation_) || !IsSelectOrHandToolActive())
        return false;
    bool selectable = false;
    if (IsWidgetInteractive(document, field, annotation_, &selectable))
        return true;
    // Text that can't be changed can still be selected, and signatures have more to show.
    return (selectable
               && (PeluView.getToolType(PeluView.getActiveTool()) == "Select"_atom
                   || IsAnnotInActiveEdit(view, annotation_)))
        || (field->getType() == "Sig"_atom && !(field->getFlags() & flagReadOnly));
}

void WidgetPress::run(std::int16_t modifiers, std::int16_t clickCount, bool reportErrors)
{
    const FieldEditHandler& handler = *target_.handler;
    const bool hadFocus = IsWidgetFocused(&handler, annotation_, pageView_);
    form_ = FindInteractiveXFAForm(target_.view);

    const CPDField* const left = hadFocus ? nullptr : findFocusedField();
    if (left && !endOtherEdit(*left))
        return;
    const ValueStep step{target_.view, ValueStep::gesture};
    if (!firePress(reportErrors))
        return;
    const bool skipClick = !hadFocus && takeFocus();
    // Leaving the other field has run its scripts.
    if (!hadFocus && (isAwaitedBy(left) || !isStillOpen()))
        return;
    if (!isWidgetThere() || (handler.tracksPress && !followPointer()))
        return;
    if (!skipClick && handler.mouseDown)
        handler.mouseDown(annotation_, pageView_, x_, y_, modifiers, clickCount);
    if (!pageView_)
        return;
    // Selecting text has followed the pointer, perhaps to somewhere else.
    if (!hadFocus && !hasMoved_ && (isText() || target_.type == "ComboBox"_atom)
        && !isPointerOnWidget())
        return;
    fireRelease();
}

CPDField* WidgetPress::findFocusedField() const
{
    const PDAnnot focus = PeluView.getFocusAnnot(pageView_);
    return focus ? GetFieldFromAnnot(focus) : nullptr;
}

// A field that refuses what was typed gets the focus back: a button beside it would act on the old
// value.
bool WidgetPress::isAwaitedBy(const CPDField* left) const
{
    const PDAnnot awaiting = left && pageView_ ? GetAnnotToShow(target_.view) : nullptr;
    return awaiting && PDModel.isAnnotValid(awaiting) && GetFieldFromAnnot(awaiting) == left;
}

// The scripts of the press are to find what was typed elsewhere. False when that is refused, or
// takes this field away.
bool WidgetPress::endOtherEdit(const CPDField& left)
{
    const XFANode pressed
        = form_ ? form_->fields().findFormFieldForWidget(annotation_, true) : nullptr;
    const DeviceRect place = PeluView.getAnnotRect(pageView_, annotation_);
    const PDAnnot edited = PeluView.getFocusAnnot(pageView_);
    const XFANode node = form_ ? FindXFANodeForAnnot(form_, edited) : nullptr;
    CommitFocusedListBox(target_.view);
    if (TakeXFARefusal(node) && pageView_)
        ScheduleShowAnnot(target_.view, edited);
    if (!isAwaitedBy(&left)) {
        followField(pressed, place);
        return isStillOpen();
    }
    PeluView.clearFocusAnnot(pageView_); // it comes back to edit again
    return false;
}

// A text that has grown or shrunk may have the pages written anew, where another widget shows the
// field that was pressed, and perhaps elsewhere.
void WidgetPress::followField(const XFANode& field, const DeviceRect& place)
{
    if (!field || !pageView_ || isWidgetThere())
        return;
    const CWidget* widget = form_->fields().findWidgetForFormNode(field);
    if (!widget)
        return;
    annotation_ = widget->getAnnot();
    PeluView.scrollAnnotIntoView(pageView_, annotation_);
    PeluView.setPageViewPageNum(pageView_, widget->getPageIndex());
    const DeviceRect now = PeluView.getAnnotRect(pageView_, annotation_);
    hasMoved_ = now.left != place.left || now.top != place.top;
    if (!hasMoved_)
        return;
    x_ += now.left - place.left;
    y_ += now.top - place.top;
    PeluViewUserInterface.cancelTracking(); // or all between there and the pointer were selected
}

// Not when a script has just hidden or locked the widget.
bool WidgetPress::isStillOpen()
{
    if (!isWidgetThere())
        return false;
    target_ = FindHandledWidgetTarget(pageView_, annotation_);
    return isAccepted();
}

// False ends the gesture.
bool WidgetPress::firePress(bool reportErrors)
{
    if (form_) {
        node_ = FindXFANodeForAnnot(form_, annotation_);
        if (node_) {
            PickImageForXFAButton(target_.view, node_, target_.field);
            form_->setCommitKey(piDocumentContext::byMouse);
            FireXFAEvent(*form_, XFAActivityCode::mouseDown, node_);
        }
        return isWidgetThere();
    }
    bool goesOn = false;
    const std::int32_t error = tryHost([&] {
        goesOn = RunWidgetTriggerAction(
            target_.view, findWidget(), "D"_atom, "Mouse Down"_atom, false);
    });
    if (error && reportErrors)
        ShowHostErrorMessage(target_.view, error);
    if (error || !goesOn || !pageView_)
        return false;
    PeluView.drawNow(pageView_);
    return isWidgetThere();
}

// True when the focus has already done what the press is for: text fields have put the caret there,
// and a list box shall not deselect its one item.
bool WidgetPress::takeFocus()
{
    const FocusRecord focus{.x = x_, .y = y_, .origin = FocusRecord::pointer};
    PeluView.setFocusAnnot(pageView_, annotation_, &focus);
    if (isText())
        return true;
    CWidget* widget = target_.type == "ListBox"_atom && pageView_ ? findWidget() : nullptr;
    return widget && !ListBoxClickWouldChangeSelection(pageView_, x_, y_)
        && !(widget->getField()->getFlags() & flagMultiSelect);
}

// Shows the widget pressed while the pointer is on it. False when it was released elsewhere, or the
// widget has gone.
bool WidgetPress::followPointer()
{
    const PointerTracking tracking;
    const DeviceRect rect = PeluView.getAnnotRect(pageView_, annotation_);
    DrawWidgetHighlight(pageView_, findWidget());
    bool inside = true;
    while (PeluView.isMouseButtonDown() && isWidgetThere()) {
        const DevicePoint pointer = PeluViewUserInterface.getPointerPosition(pageView_);
        const bool isInside = PointInIntRectInclusive(rect, pointer.x, pointer.y);
        if (isInside != inside)
            DrawWidgetHighlight(pageView_, findWidget());
        inside = isInside;
    }
    if (!inside || !isWidgetThere())
        return false;
    if (CWidget* widget = findWidget(); widget->getHighlightMode() != "T"_atom)
        DrawWidgetHighlight(pageView_, widget);
    return isWidgetThere();
}

bool WidgetPress::isPointerOnWidget() const
{
    const DevicePoint pointer = PeluView.getMousePosition(pageView_);
    const PDAnnot annotation = PeluView.getAnnotAtPoint(pageView_, pointer.x, pointer.y);
    return annotation && PDModel.annotsEqual(annotation, annotation_);
}

void WidgetPress::fireRelease()
{
    if (form_) {
        if (!node_ && isWidgetThere()) // its row has come with the click
            node_ = FindXFANodeForAnnot(form_, annotation_);
        FireXFAEvent(*form_, XFAActivityCode::mouseUp, node_);
        FireXFAEvent(*form_, XFAActivityCode::click, node_);
    } else {
        RunWidgetTriggerAction(target_.view, findWidget(), "U"_atom, "Mouse Up"_atom, false);
    }
}

}

bool HandleWidgetPress(ViewAnnotHandler*, PDAnnot annotation, PageView pageView, std::int32_t x,
    std::int32_t y, std::int16_t modifiers, std::int16_t clickCount, bool reportErrors)
{
    WidgetPress press{annotation, pageView, x, y};
    if (!press.isAccepted())
        return false;
    press.run(modifiers, clickCount, reportErrors);
    return true;
}
