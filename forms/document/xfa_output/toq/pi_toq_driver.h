#pragma once

#include "forms/document/xfa_output/toq/toq_driver.h"

#include <functional>

class XFALayoutEnv;
class xqTextDisplay;
class xqWidget;

// The driver with which the host shows a form, and prints it: the document has one for each. What
// an object shows stays inside its box, and a field that is being edited shows its editor's text.
class piTOQDriver final : public TOQDriver {
public:
    using TOQDriver::TOQDriver;

    // These are the owner's to decide.

    bool showsOverflow = true; // where there is more text than one sees
    // A form that nobody may fill in looks as on paper. Empty: it may be.
    std::function<bool()> mayFillIn;
    // Cleared while somebody else draws the values of fields.
    bool drawsValues = true;

    // For editors of fields.

    // The field whose value its editor draws, in place of the page.
    XFALayoutNode editedNode;
    // Buttons that look pressed or touched, each with the look that it has then.
    std::vector<std::pair<XFALayoutNode, XFALayoutNode>> buttonLooks;
    // What one field shows while its widget is at work, with the widget's border if it is wanted.
    // The text is that of the display, if there is one.
    struct Live {
        xqWidget& widget;
        xqTextDisplay* text = nullptr;
        XFALayoutEnv* env = nullptr; // through which it is drawn; null for the form's own
        bool drawsBorder = false;
    };
    void renderLiveNode(
        XFALayout& layout, XFALayoutNodeImpl& node, const xqMeasurePoint& origin, const Live& live);

    void setFieldHighlight(bool isOn) override;
    void setRequiredHighlight(bool isOn) override;

protected:
    void renderLeafNode(XFALayoutNodeImpl& node) override;
    void drawLeafNode(XFALayoutNodeImpl& node, const xqMeasurePoint& origin,
        const xqMeasurePoint& parentOrigin) override;
    void drawNodeBorder(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    void drawWidgetBorder(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    void drawStaticText(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    bool drawField(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    bool drawDrawNode(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    bool drawCheckButton(
        XFALayoutNodeImpl& node, const xqMeasurePoint& origin, bool isPressed) override;
    bool drawChoiceList(XFALayoutNodeImpl& node, const xqMeasurePoint& origin,
        const xqMeasurement& xOffset) override;
    bool drawPasswordEdit(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    bool drawTextEdit(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    bool drawGraphic(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    bool drawBoxValue(XFALayoutNodeImpl& node, const xqMeasurePoint& origin,
        XFALayoutHandler& handler, const xqMeasurePoint& position, bool isLimited = false,
        const xqMeasureRect& clip = {}) override;
    XFARGB getPressedColour(XFARGB) const override { return {192, 192, 192}; }
    bool isContentOverflowing(XFALayoutNodeImpl& node) override;
    void drawOverflowIndicator(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;

private:
    class LiveScope;

    bool isLive(const XFALayoutNodeImpl& node) const { return live_ && liveNode_ == &node; }
    bool isTextWidget() const; // a field that people type into, or choose from
    // Drawn as on a screen, where people can use it; else as on paper.
    bool isScreenOutput(XFALayoutNodeImpl& node) const;
    void drawLiveText(XFALayoutNodeImpl& node, const xqMeasurePoint& origin, bool hasComb);
    void drawLiveDisplay(XFALayoutNodeImpl& node, XFALayoutHandler& handler);

    // Lists

    void drawListBoxValue(XFALayoutNodeImpl& node, const xqMeasurePoint& origin);
    void drawLiveList(XFALayoutNodeImpl& node);
    void drawListHighlights(std::span<const xqMeasureRect> rects);
    void drawDropDownButton(XFALayoutNodeImpl& node, const xqMeasurePoint& origin);
    XFALayoutNode layoutBesideButton(XFALayoutNodeImpl& node);

    XFALayoutNode liveNode_;
    const Live* live_ = nullptr;
    bool wasInteractive_ = false; // as the leaf that is drawn began
    bool isClippedAtContent_ = false;
};

// The width of a drop-down list's button, beside its value.
inline constexpr xqMeasurement DropDownButtonWidth(MeasureUnit::point, 8500);
