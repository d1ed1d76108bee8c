#pragma once

#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/fields/textedit/editor/undo_recorder.h"
#include "forms/xfa/layout/layout_queries.h"
#include "pellumo/api/types.h"

#include <optional>

class XFALayoutEnv;
class xqStyleAnchor;
class xqTextDisplay;
class xqTextRegion;

// Edits one kind of field. It lives as long as its manager, and edits one field at a time: with a
// widget of the engine that lies over it, which it makes for the first one and then keeps. It is
// the widget's listener.
//
// Events are fired before a press reaches the widget, and after a release has. Their scripts may
// end the edit, or lay out the form anew: look again at what the manager says after each.
class XFAClientEditor : public xqWidgetListener {
public:
    enum class Changes : bool { nothing, values }; // these ask whether the document permits it

    explicit XFAClientEditor(XFAClientManager& manager, Changes changes = Changes::nothing);
    virtual ~XFAClientEditor();
    XFAClientEditor(const XFAClientEditor&) = delete;

    XFAClientManager& getManager() const { return manager_; }
    xqWidget* getWidget() const { return widget_.get(); } // null before its first field
    bool isActiveEditor() const { return manager_.getActiveEditor() == this; }

    // What it is for

    virtual bool handlesNode(const XFALayoutNode& node) const = 0; // null is no field
    virtual bool acceptsEvent(const XFALayoutNode& node, const xqWidgetActivation& activation);
    virtual bool isInteractive(
        const XFALayoutNode& node, const xqWidgetActivation& activation) const;
    virtual bool isEnteredByArrow() const { return false; } // up or down
    virtual bool isEnteredByTyping() const { return isEnteredByArrow(); }
    virtual void goBehindText() { } // where a text goes on that Return has ended
    virtual XFAHitArea getActiveArea(const XFALayoutNode&) const { return XFAHitArea::widget; }
    virtual bool editsDraws() const { return false; }
    virtual bool allowsReadOnlyPress() const { return false; }
    virtual bool firesEvents() const { return true; }

    // For the manager alone, but for overriding. The widget is set up anew for each field.

    virtual bool activate(const XFALayoutNode& node, const xqWidgetActivation& activation);
    virtual bool isIdle(const xqWidgetActivation&, bool /* commits */) const { return !isBusy_; }
    virtual bool deactivate(const xqWidgetActivation& activation, bool commits);

    // An edit may end only for a moment, and go on with what the person has typed, however the
    // field shows that by now. It has taken or refused this text, and isn't offered it again.
    struct TypedText {
        xqString text;
        xqString suggested; // behind the text
        std::vector<TextEditUndoStep> steps; // that have led to it
    };
    virtual std::optional<TypedText> getTypedText() const { return std::nullopt; }
    virtual void putBack(const TypedText&) { }
    // What has dropped down opens again then, without a word to scripts.
    struct ChoicePlace {
        std::int32_t row = -1, anchor = -1; // of a list box; ranges go from the anchor
        bool isNarrowed = false; // a list, to what begins like the text
        xqString day; // that was reached in a calendar
    };
    virtual std::optional<ChoicePlace> getChoicePlace() const { return std::nullopt; }
    virtual void goTo(const ChoicePlace&) { }

    virtual void onFocusDropped() { } // it ends soon, without a field
    bool isBusy() const { return isBusy_; } // an event of it runs, or a commit
    virtual void onViewChange(std::uint16_t /* changes */) {
    } // of the page view; bits of the host's
    virtual void onCaretChange(bool /* isAllowed */) { } // none while the window isn't in front
    virtual bool isNavigatingList() const { return false; } // arrows go through one that is closed
    // Keys reach it through the document's selection, and those that this declined don't come
    // again.
    virtual bool isSelection() const { return false; }

    // What has opened beside the field gets the keys first, Return and Escape too.
    virtual bool offerKeyToChoices(WidgetKey, WidgetModifiers) { return false; }
    // On the page view, over what is drawn of the field.
    virtual void drawMarks(PageView) { }

    // What the person does; the node is what lies there. True when it was for this editor.

    virtual bool mouseDown(const XFAPagePoint& at, const XFALayoutNode& node);
    virtual bool mouseDoubleClick(const XFAPagePoint& at, const XFALayoutNode& node);
    virtual bool mouseTripleClick(const XFAPagePoint& at, const XFALayoutNode& node);
    virtual void mouseDrag(const XFAPagePoint& at);
    virtual bool mouseUp(const XFAPagePoint& at, const XFALayoutNode& node);
    virtual bool rightMouseDown(const XFAPagePoint& at, const XFALayoutNode& node);
    virtual bool rightMouseDoubleClick(const XFAPagePoint& at, const XFALayoutNode& node);
    virtual bool rightMouseTripleClick(const XFAPagePoint& at, const XFALayoutNode& node);
    virtual bool rightMouseUp(const XFAPagePoint& at, const XFALayoutNode& node);
    virtual bool contextClick(const XFAPagePoint&, const XFALayoutNode&) { return false; }
    virtual bool mouseMove(const XFAPagePoint& at, const XFALayoutNode& node);
    virtual bool adjustCursor(const XFAPagePoint& at, const XFALayoutNode& node);
    virtual void fireMouseEnter(const XFALayoutNode& node); // also while another one is active
    virtual void fireMouseExit(const XFALayoutNode& node);
    virtual bool keyDown(WidgetKey key, WidgetModifiers modifiers);

    // While the press that has just chosen it comes through: the manager has fired its events.
    class ActivatingPress {
    public:
        ActivatingPress(XFAClientEditor& editor, bool isOne)
            : editor_(editor)
        {
            editor.isActivatingPress_ = isOne;
        }
        ~ActivatingPress() { editor_.isActivatingPress_ = false; }
        ActivatingPress(const ActivatingPress&) = delete;

    private:
        XFAClientEditor& editor_;
    };

    // Places. The widget's coordinates start at the top left corner of its area, and turn with the
    // field. All of these but the last two are for the field with the focus.

    xqMeasurePoint getWidgetOrigin() const; // on its page
    xqMeasurePoint pageToWidgetPoint(const xqMeasurePoint& point) const;
    xqMeasurePoint widgetToPagePoint(const xqMeasurePoint& point) const;
    xqMeasureRect pageToWidgetRect(const xqMeasureRect& rect) const;
    xqMeasureRect widgetToPageRect(const xqMeasureRect& rect) const;
    xqAngle getDisplayRotation(const XFALayoutNode& node) const; // with the page's
    xqMeasurePoint nodePointToWidgetPoint(
        const XFALayoutNode& node, const xqMeasurePoint& point) const;

    // What is drawn

    // In place of the field's value, as long as it is edited; nothing where the page will do.
    struct LivePart {
        XFALayoutNode node;
        xqMeasurePoint origin; // on its page
        xqWidget* widget;
        xqTextDisplay* text = nullptr; // or null
        XFALayoutEnv* env = nullptr; // in which the text is scrolled; null for the form's own
        bool drawsBorder = false;
    };
    virtual std::vector<LivePart> getLiveParts() const { return {}; }
    // Another look of the field on its page, also while it isn't edited: that of a button under the
    // pointer. Null for its usual one.
    virtual XFALayoutNode buildStateNode(const XFALayoutNode&) { return nullptr; }

    // Texts

    // What a field shows, laid out; null for one that shows no text.
    virtual xqTextRegion* getContentText(const XFALayoutNode& node) const;

    void onInvalidate(xqWidget& widget, const xqMeasureRect& rect, bool, bool) override;

protected:
    virtual std::unique_ptr<xqWidget> createWidget() = 0;
    // For the field with the focus; false when it can't be edited. Most need only
    // setUpWidgetGeometry.
    virtual bool setupWidget(xqWidget& widget) = 0;
    virtual void replayActivationEvent(xqWidget& widget, const xqWidgetActivation& activation);
    virtual void setCursor() { }
    virtual bool hitTest(const XFAPagePoint& at) const; // the field with the focus
    virtual bool hitTestNode(const xqMeasurePoint& point, const XFALayoutNode& node) const;
    // Whether the person may change the value, though the form calculates it. He may be asked.
    virtual bool mayOverrideCalculation();
    // Whose links it follows; null for none.
    virtual xqTextRegion* getLinkTextSource(const XFALayoutNode&) const { return nullptr; }
    virtual xqString formatToolTip(const xqString& link) const { return link; }

    XFANode getField() const { return manager_.getFocusFormNode(); } // that is edited, or null
    bool setUpWidgetGeometry();
    WidgetModifiers getModifierFlags() const;
    xqMeasurePoint toWidgetPoint(const XFAPagePoint& at) const; // far away from another page
    bool hasLinkText(const XFALayoutNode& node) const;
    // In the text of getLinkTextSource, under a point of the page; null for none.
    xqStyleAnchor* findLink(const XFALayoutNode& node, const xqMeasurePoint& point) const;

    // The event as its scripts left it; a copy where it fires none.
    XFAEventInfo fireEvent(const XFAEventInfo& event);
    void fireEvent(XFAActivityCode name); // for the field with the focus
    virtual void commitPending(); // the field has a new value
    bool isInKey() const { return isInKey_; } // what the widget tells comes from a key
    bool isInMouse() const { return isInMouse_; }

private:
    class Busy;
    using WidgetPress = bool (xqWidget::*)(const xqMeasurePoint&, WidgetModifiers);
    bool forward(WidgetPress press, const XFAPagePoint& at);

    XFAClientManager& manager_;
    std::unique_ptr<xqWidget> widget_;
    Changes changes_;
    bool isInKey_ = false;
    bool isInMouse_ = false;
    bool isActivatingPress_ = false;
    bool isBusy_ = false;
};

// By which the field is turned; 0 for what has no such attribute.
xqAngle GetFieldRotation(const XFALayoutNode& node);
// Where the text stands in the widget of a field.
xqMeasureRect ComputeContentRect(const XFALayoutNode& node);
