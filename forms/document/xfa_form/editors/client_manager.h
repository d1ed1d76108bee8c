#pragma once

#include "forms/document/xfa_form/accessibility/event_reports.h"
#include "forms/document/xfa_form/mirror/dropped_edit.h"
#include "forms/engine/widgets/widget.h"
#include "forms/xfa/dom/events/event_info.h"
#include "forms/xfa/layout/nodes/layout_node.h"
#include "pellumo/api/pelu_view.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

class XFABarcodeResolver;
class XFAClientEditor;
class XFAFormLayout;
class XFAFormModelImpl;
class XFATraversalOrder;
class piXFADisplay;
class xqGfxColour;

// A place on a page of a form, in the page's own coordinates.
struct XFAPagePoint {
    std::size_t page = 0; // from 0
    xqMeasurePoint point;
};

// How editing begins or ends when no press and no key is behind it.
inline constexpr WidgetKey noWidgetKey = '0';
inline const xqWidgetActivation activationByProgram{.key = noWidgetKey};
inline const xqWidgetActivation activationByRequest{
    .kind = xqWidgetActivation::other, .key = noWidgetKey};

// Leads the editing of a form on the screen: which field has the focus and who edits it, what lies
// under the pointer, and the events of all that.
//
// Scripts may lay the form out anew at any moment, also inside the events that are fired here.
// Fields are then found again: by their nodes, or by their expressions in a form merged anew.
class XFAClientManager final : private XFAEditedFields {
public:
    explicit XFAClientManager(piXFADisplay& display);
    ~XFAClientManager();
    XFAClientManager(const XFAClientManager&) = delete;

    piXFADisplay& getDisplay() const { return display_; }
    XFAFormLayout& getLayout() const { return layout_; }
    const XFABarcodeResolver* barcodeResolver = nullptr;

    // Of several that accept a field, the last one added edits it. The default one tells at which
    // draws Tab stops.
    void addEditor(std::unique_ptr<XFAClientEditor> editor, bool isDefault = false);
    XFAClientEditor* findEditorForNode(const XFALayoutNode& node) const; // the first; or null
    XFAClientEditor* getActiveEditor() const { return activeEditor_; }
    bool isActiveEditorBusy() const;

    // The focus

    const XFALayoutNode& getFocusLayoutNode() const override { return focus_.node; } // may be null
    XFANode getFocusFormNode() const; // likewise
    XFALayoutNode getLastFocusLayoutNode() override; // to which Enter leads back; likewise
    const xqMeasurePoint& getFocusPosition() const { return focusPosition_; } // on its page
    std::size_t getFocusPageIndex() const { return focusPageIndex_; }
    // False when the field that has the focus keeps it, or nobody edits the new one. Null is for
    // none.
    bool setFocus(XFALayoutNode node, const xqWidgetActivation& activation);
    // The edit that ended last goes on, as if it had not: scripts don't hear of it, and hear that
    // the field is left only if it has another value by then. False when there is none.
    bool goOn();
    // To assistive technology, which has heard of the text on the page meanwhile.
    void tellEdit(const xqString& shown);
    bool setFocusToFormNode(XFANode node, const xqWidgetActivation& activation); // or a group's
    // For scripts, which may ask while another field is being edited: it gets the focus at once,
    // or as soon as that is possible. False for a null node.
    bool requestFocus(const XFANode& node, bool opensList);
    // A key for which a field has no room goes to the one that is waiting for the focus. False
    // when there is none.
    bool passKeyOn(char16_t key);
    // False when nothing is edited, too.
    bool commitAndDeactivate(const xqWidgetActivation& activation);
    void forceDeactivate(); // without a commit
    // Before the form goes: no script runs any more, and nothing is committed.
    void endForGood();
    bool isDeactivating() const { return isDeactivating_; }
    // False while a field is looked for in a new layout: there are no events and no commits.
    bool isFocusSettled() const { return isFocusSettled_; }
    void onRelayout(); // whenever the form was laid out anew, before it is drawn
    void onPageChange(std::int32_t page); // an edit on any other one ends

    // What the person does. True when it was for a field.

    bool mouseDown(const XFAPagePoint& at);
    bool mouseDoubleClick(const XFAPagePoint& at);
    bool mouseTripleClick(const XFAPagePoint& at);
    void mouseDrag(const XFAPagePoint& at); // while the button is held, again and again
    bool mouseUp(const XFAPagePoint& at);
    bool rightMouseDown(const XFAPagePoint& at);
    bool rightMouseDoubleClick(const XFAPagePoint& at);
    bool rightMouseTripleClick(const XFAPagePoint& at);
    bool rightMouseUp(const XFAPagePoint& at);
    bool contextClick(const XFAPagePoint& at); // after that
    void mouseMove(const XFAPagePoint& at);
    bool adjustCursor(const XFAPagePoint& at);
    bool keyDown(WidgetKey key, WidgetModifiers modifiers);

    // The field there that has the focus, or else the topmost one, also under draws, or else the
    // topmost draw; null for none.
    XFALayoutNode hitTest(const XFAPagePoint& at) const;
    const XFALayoutNode& getHoverLayoutNode() const { return hover_.node; }
    void leaveHover();
    // The node that gets a frame since the pointer is on it; may be null.
    const XFALayoutNode& getHighlightedNode() const { return highlighted_; }
    XFATraversalOrder& getTraversalOrder() const { return order_; }

    // For editors

    XFAEventInfo newEvent(XFAActivityCode name, const XFANode& target) const;
    // The event as its scripts left it; an empty one when something failed.
    XFAEventInfo fireEvent(const XFAEventInfo& event);
    void commitPendingValue();
    // The tool tip of something inside a field, in place of the field's own.
    void setToolTip(const xqString& text, const void* source);
    void clearToolTip();

    // The page view

    bool isShiftDown() const { return PeluView.getModifierKeys() & 1; }
    bool isModifierDown() const { return PeluView.getModifierKeys() & 2; }
    bool isThirdModifierDown() const { return PeluView.getModifierKeys() & 4; }
    bool isEventInFocusView() const; // the one that is being handled
    bool canFillIn() const; // as the document permits
    // Whether a script has called such an action off.
    bool isActionCancelled(xqAtom action) const;
    // What the widget covers there, with all that is drawn around it; it may be null.
    void invalidateArea(const xqMeasureRect& onFocusPage, const xqWidget* widget);
    void invalidateNode(const XFALayoutNode& node); // all of it
    xqMeasureRect getVisibleArea() const; // of the page with the focus
    bool scrollIntoView(const XFALayoutNode& node); // false where it is on no page
    void scrollToArea(const xqMeasureRect& onFocusPage); // no further than it must
    bool isScrolling() const { return isScrolling_; } // to a field
    xqAngle getPageRotation() const;
    void getHighlightColours(xqGfxColour& text, xqGfxColour& background) const;
    void openLink(const xqString& url);
    std::uint64_t getFocusWidgetHandle() const; // an AccessibleObject
    void reportFocus() const; // to a screen reader that comes while a field is edited

private:
    struct Place {
        XFALayoutNode node;
        xqString expression;
        XFANode root; // of the form, which a new merge replaces
    };
    using EditorEvent = bool (XFAClientEditor::*)(const XFAPagePoint&, const XFALayoutNode&);

    Place placeOf(const XFALayoutNode& node) const;
    XFALayoutNode findAgain(const Place& place) const;
    bool deactivateEditor(const xqWidgetActivation& activation, bool commits, bool isForced);
    bool activateEditor(XFALayoutNode node, xqWidgetActivation activation);
    XFAClientEditor* chooseEditor(const XFALayoutNode& node, const xqWidgetActivation& activation);
    void openList(const xqWidgetActivation& activation);
    void setFocusNode(const XFALayoutNode& node); // a live one
    void clearFocus(bool isRemembered);
    static void applyPendingFocus(void* self);
    static void releaseFocus(void* self);
    void keepFocusInNewLayout();
    void dropFocus();
    void revalidateLastFocus();
    void revalidateHover();
    bool hasLiveFocus() const;
    XFAFormModelImpl* getFormModel() const; // may be null

    XFAEventInfo dispatchEvent(const XFAEventInfo& event);
    void commitValue();
    const xqWidget* findWidget(XFALayoutNodeImpl& node) const override;
    bool isNavigatingList() const override;

    bool press(const XFAPagePoint& at, EditorEvent event, bool isPrimary, bool isSingle);
    void updateHover(const XFALayoutNode& node);
    void showHoverToolTip(); // the field's own
    void showToolTip(const xqString& text);
    void hideToolTip();
    bool canBeHighlighted(const XFALayoutNode& node) const;
    void highlight(const XFALayoutNode& node); // if it can be
    void endHighlight();
    bool enterLastFocus(WidgetKey key);
    bool handleTab(WidgetModifiers modifiers);
    std::optional<XFALayoutNode> leaveForTabStop(
        const XFALayoutNode& stop, const xqWidgetActivation& activation);
    XFALayoutNode findNextTabStop(const XFANode& start, bool forward);
    bool canWrapTabOrder() const; // else Tab leaves the form at its end
    bool isTabStop(const XFALayoutNode& node, const XFANode& startGroup);
    XFAClientEditor* findOtherArea(const XFALayoutNode& node, const XFAClientEditor* current,
        const xqWidgetActivation& activation) const;

    PageView getPageViewFor(std::size_t page) const; // null when there is none, or no such page
    void redraw(const xqMeasureRect& rect, std::size_t page, const xqWidget* widget);

    piXFADisplay& display_;
    XFAFormLayout& layout_;
    XFATraversalOrder& order_;
    std::vector<std::unique_ptr<XFAClientEditor>> editors_;
    XFAClientEditor* activeEditor_ = nullptr;
    XFAClientEditor* preferredEditor_ = nullptr; // of one call of setFocus
    XFAClientEditor* defaultEditor_ = nullptr;

    Place focus_;
    xqMeasurePoint focusPosition_;
    std::size_t focusPageIndex_ = 0;
    bool isGoingOn_ = false;
    std::optional<xqString> heardValue_; // that the field had when scripts heard that it is left
    XFADroppedEdit droppedEdit_;
    bool isFocusPreset_ = false; // a script had set it before
    Place lastFocus_; // to which Enter and the arrows lead back
    XFANode pendingFocus_; // of a request that waits: till then no field is entered
    bool opensPendingList_ = false;
    std::u16string passedKeys_; // for that field
    Place hover_;
    bool isInsideHover_ = false; // the pointer is on the widget
    XFALayoutNode highlighted_;
    xqString toolTip_;
    const void* toolTipSource_ = nullptr;

    bool isFocusSettled_ = true;
    bool isDeactivating_ = false;
    bool isDispatching_ = false;
    std::size_t dispatchDepth_ = 0; // of events whose scripts run
    bool isScrolling_ = false;
    bool hasEnded_ = false;
};

// The group of a check button that is one; null for any other node.
XFANode GetRadioGroup(const XFANode& node);
// How far the frame around a widget with the focus lies inside it; outside when it is negative.
// Nothing for one that has none.
std::optional<std::int32_t> GetFocusFrameInset(const xqWidget& widget);
