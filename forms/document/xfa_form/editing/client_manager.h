#pragma once

#include "forms/engine/widgets/widget.h"
#include "forms/xfa/dom/events/event_info.h"
#include "forms/xfa/layout/nodes/layout_node.h"

#include <memory>
#include <unordered_map>
#include <vector>

class XFABarcodeResolver;
class XFAClientEditor;
class XFAFormModelImpl;
class XFALiveFormLayout;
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
// under the pointer, and the events of all that. What needs a page view is the derived class's.
//
// Scripts may lay the form out anew at any moment, also inside the events that are fired here.
// Fields are then found again: by their nodes, or by their expressions in a form merged anew.
class XFAClientManager {
public:
    explicit XFAClientManager(XFALiveFormLayout& layout);
    virtual ~XFAClientManager(); // after endForGood, if anybody may still edit
    XFAClientManager(const XFAClientManager&) = delete;

    XFALiveFormLayout& getLayout() const { return layout_; }
    const XFABarcodeResolver* barcodeResolver = nullptr;

    // Of several that accept a field, the last one added edits it. The default one tells at which
    // draws Tab stops.
    void addEditor(std::unique_ptr<XFAClientEditor> editor, bool isDefault = false);
    XFAClientEditor* findEditorForNode(const XFALayoutNode& node) const; // the first; or null
    XFAClientEditor* getActiveEditor() const { return activeEditor_; }
    bool isActiveEditorBusy() const;

    // The focus

    const XFALayoutNode& getFocusLayoutNode() const { return focus_.node; } // may be null
    XFANode getFocusFormNode() const; // likewise
    XFALayoutNode getLastFocusLayoutNode(); // to which Enter leads back; likewise
    const xqMeasurePoint& getFocusPosition() const { return focusPosition_; } // on its page
    std::size_t getFocusPageIndex() const { return focusPageIndex_; }
    // False when the field that has the focus keeps it, or nobody edits the new one. Null is for
    // none.
    bool setFocus(XFALayoutNode node, const xqWidgetActivation& activation);
    bool setFocusToFormNode(XFANode node, const xqWidgetActivation& activation); // or a group's
    // False when nothing is edited, too.
    bool commitAndDeactivate(const xqWidgetActivation& activation);
    void forceDeactivate(); // without a commit
    // Before the form goes: no script runs any more, and nothing is committed.
    void endForGood();
    bool isDeactivating() const { return isDeactivating_; }
    // False while a field is looked for in a new layout: there are no events and no commits.
    bool isFocusSettled() const { return isFocusSettled_; }
    virtual void onRelayout(); // whenever the form was laid out anew, before it is drawn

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
    virtual bool keyDown(WidgetKey key, WidgetModifiers modifiers);

    // The topmost field there, also under draws, or else the topmost draw; null for none.
    XFALayoutNode hitTest(const XFAPagePoint& at) const;
    const XFALayoutNode& getHoverLayoutNode() const { return hover_.node; }
    void leaveHover();
    // The laid-out fields and draws in the order of the Tab key, and where in it a node stands.
    const std::vector<XFALayoutNode>& getTraversalOrder();
    std::optional<std::size_t> findInTraversalOrder(const XFANode& node);

    // For editors

    XFAEventInfo newEvent(XFAActivityCode name, const XFANode& target) const;
    // The event as its scripts left it; an empty one when something failed.
    XFAEventInfo fireEvent(const XFAEventInfo& event);
    void commitPendingValue();
    // The tool tip of something inside a field, in place of the field's own.
    void setToolTip(const xqString& text, const void* source);
    void clearToolTip();

    // For the derived class

    // For scripts, which may ask while another field is being edited: it gets the focus at once,
    // or as soon as that is possible. False for a null node.
    virtual bool requestFocus(const XFANode& node, bool opensList) = 0;
    virtual XFAFormModelImpl* getFormModel() const = 0; // may be null
    // What the widget covers there, with all that is drawn around it; it may be null.
    virtual void invalidateArea(const xqMeasureRect& onFocusPage, const xqWidget* widget) = 0;
    virtual void invalidateNode(const XFALayoutNode& node) = 0; // all of it
    virtual void onPageChange(std::int32_t page) = 0; // an edit on any other one ends
    virtual bool isShiftDown() const = 0;
    virtual bool isModifierDown() const = 0;
    virtual bool isThirdModifierDown() const = 0;
    virtual bool canFillIn() const = 0; // as the document permits
    virtual bool scrollIntoView(const XFALayoutNode& node) = 0; // false where it is on no page
    virtual void scrollToArea(const xqMeasureRect& /* onFocusPage */) { } // no further than it must
    // Whether a script has called such an action off.
    virtual bool isActionCancelled(xqAtom action) const = 0;
    virtual xqAngle getPageRotation() const { return {}; }
    virtual void getHighlightColours(xqGfxColour& text, xqGfxColour& background) const = 0;
    virtual bool isEventInFocusView() const = 0; // the one that is being handled
    virtual void showToolTip(const xqString& text) = 0;
    virtual void hideToolTip() = 0;
    virtual void openLink(const xqString& url) = 0;
    virtual std::uint64_t getFocusWidgetHandle() const { return 0; } // for assistive technology

protected:
    virtual XFAEventInfo dispatchEvent(const XFAEventInfo& event) = 0;
    virtual void commitValue() = 0;
    virtual void onHoverEnter(const XFALayoutNode&) { }
    virtual void onHoverExit(const XFALayoutNode&) { }
    virtual bool canWrapTabOrder() const { return true; } // else Tab leaves the form at its end
    virtual void scheduleDeactivation() = 0; // calls forceDeactivate once no event is running
    virtual void setFocusNode(const XFALayoutNode& node);
    virtual void clearFocus(bool isRemembered);
    virtual void onEditorActivated() { }
    virtual void onEditorDeactivating() { }
    virtual void onEditorDeactivated() { }

    XFANode pendingFocus_; // of a request that waits: till then no field is entered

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
    void keepFocusInNewLayout();
    void dropFocus();
    void revalidateLastFocus();
    void revalidateHover();
    bool hasLiveFocus() const;

    bool press(const XFAPagePoint& at, EditorEvent event, bool isPrimary, bool isSingle);
    void updateHover(const XFALayoutNode& node);
    void showHoverToolTip(); // the field's own
    bool enterLastFocus(WidgetKey key);
    bool handleTab(WidgetModifiers modifiers);
    XFALayoutNode findNextTabStop(const XFANode& start, bool forward);
    bool isTabStop(const XFALayoutNode& node, const XFANode& startGroup);
    XFAClientEditor* findOtherArea(const XFALayoutNode& node, const XFAClientEditor* current,
        const xqWidgetActivation& activation) const;

    XFALiveFormLayout& layout_;
    std::vector<std::unique_ptr<XFAClientEditor>> editors_;
    XFAClientEditor* activeEditor_ = nullptr;
    XFAClientEditor* preferredEditor_ = nullptr; // of one call of setFocus
    XFAClientEditor* defaultEditor_ = nullptr;

    Place focus_;
    xqMeasurePoint focusPosition_;
    std::size_t focusPageIndex_ = 0;
    bool isFocusPreset_ = false; // a script had set it before
    Place lastFocus_; // to which Enter and the arrows lead back
    Place hover_;
    bool isInsideHover_ = false; // the pointer is on the widget
    xqString toolTip_;
    const void* toolTipSource_ = nullptr;

    std::vector<XFALayoutNode> traversalOrder_;
    bool hasScriptedOrder_ = false;
    std::unordered_map<const XFANodeImpl*, std::size_t> traversalPlaces_;

    bool isFocusSettled_ = true;
    bool isDeactivating_ = false;
    bool isDispatching_ = false;
    bool hasEnded_ = false;
};

// The group of a check button that is one; null for any other node.
XFANode GetRadioGroup(const XFANode& node);
