#pragma once

#include "forms/document/xfa_form/accessibility/event_reports.h"
#include "forms/document/xfa_form/editing/client_manager.h"
#include "pellumo/api/pelu_view.h"

class piXFADisplay;

// The manager of a form that the viewer shows.
class piXFAClientManager final : public XFAClientManager, private XFAEditedFields {
public:
    explicit piXFAClientManager(piXFADisplay& display);
    ~piXFAClientManager() override;

    piXFADisplay& getDisplay() const { return display_; }
    xqMeasureRect getVisibleArea() const; // of the page with the focus
    bool isScrolling() const { return isScrolling_; } // to a field
    // The node that gets a frame since the pointer is on it; may be null.
    const XFALayoutNode& getHighlightedNode() const { return highlighted_; }

    XFALayoutNode getFocusLayoutNode() const override;
    bool requestFocus(const XFANode& node, bool opensList) override;
    XFAFormModelImpl* getFormModel() const override;
    bool keyDown(WidgetKey key, WidgetModifiers modifiers) override;
    void invalidateArea(const xqMeasureRect& onFocusPage, const xqWidget* widget) override;
    void invalidateNode(const XFALayoutNode& node) override;
    void onPageChange(std::int32_t page) override;
    bool isShiftDown() const override { return PeluView.getModifierKeys() & 1; }
    bool isModifierDown() const override { return PeluView.getModifierKeys() & 2; }
    bool isThirdModifierDown() const override { return PeluView.getModifierKeys() & 4; }
    bool canFillIn() const override;
    bool scrollIntoView(const XFALayoutNode& node) override;
    void scrollToArea(const xqMeasureRect& onFocusPage) override;
    bool isActionCancelled(xqAtom action) const override;
    xqAngle getPageRotation() const override;
    void getHighlightColours(xqGfxColour& text, xqGfxColour& background) const override;
    bool isEventInFocusView() const override;
    void showToolTip(const xqString& text) override;
    void hideToolTip() override;
    void openLink(const xqString& url) override;
    std::uint64_t getFocusWidgetHandle() const override; // an AccessibleObject

protected:
    XFAEventInfo dispatchEvent(const XFAEventInfo& event) override;
    void commitValue() override;
    void onHoverEnter(const XFALayoutNode& node) override;
    void onHoverExit(const XFALayoutNode& node) override;
    bool canWrapTabOrder() const override;
    void scheduleDeactivation() override;
    void setFocusNode(const XFALayoutNode& node) override;
    void onEditorActivated() override;
    void onEditorDeactivating() override;
    void onEditorDeactivated() override;

private:
    static void applyPendingFocus(void* self);
    static void releaseFocus(void* self);
    bool canBeHighlighted(const XFALayoutNode& node) const;
    PageView getPageViewFor(std::size_t page) const; // null when there is none, or no such page
    void redraw(const xqMeasureRect& rect, std::size_t page, const xqWidget* widget);

    XFALayoutNode findLastFocusNode() override;
    const xqWidget* findWidget(XFALayoutNodeImpl& node) const override;
    bool isNavigatingList() const override;

    piXFADisplay& display_;
    XFALayoutNode highlighted_;
    bool isScrolling_ = false;
    bool opensPendingList_ = false;
    std::size_t dispatchDepth_ = 0;
};

// How far the frame around a widget with the focus lies inside it; outside when it is negative.
// Nothing for one that has none.
std::optional<std::int32_t> GetFocusFrameInset(const xqWidget& widget);
