#pragma once

#include "forms/document/xfa_form/editors/text/text_editor.h"

class FloatingCalendar;

// Dates and times, as texts. A field with a date that the person may change has a button for a
// calendar beside it.
class piXFADateTimeEditor final : public XFATextEditor {
public:
    explicit piXFADateTimeEditor(XFAClientManager& manager);
    ~piXFADateTimeEditor() override;

    bool handlesNode(const XFALayoutNode& node) const override;
    bool isEnteredByArrow() const override { return true; }
    bool activate(const XFALayoutNode& node, const xqWidgetActivation& activation) override;
    bool deactivate(const xqWidgetActivation& activation, bool commits) override;
    bool offerKeyToChoices(WidgetKey key, WidgetModifiers modifiers) override;
    std::optional<ChoicePlace> getChoicePlace() const override;
    void goTo(const ChoicePlace& place) override;
    void drawMarks(PageView pageView) override;

    bool mouseDown(const XFAPagePoint& at, const XFALayoutNode& node) override;
    bool contextClick(const XFAPagePoint& at, const XFALayoutNode& node) override;
    bool adjustCursor(const XFAPagePoint& at, const XFALayoutNode& node) override;
    bool keyDown(WidgetKey key, WidgetModifiers modifiers) override;

protected:
    void commit() override;

private:
    struct Button {
        DeviceRect widget;
        int degrees = 0;
        bool isAtLeft = false;
        DeviceRect rect;
    };
    std::optional<Button> findButton() const; // nothing for a field without one
    bool isOnButton(const XFAPagePoint& at) const;
    void redrawButton() const;
    bool isCalendarOpen() const;
    void toggleCalendar();
    void pick();
    static void leaveAndReturn(void* self);

    std::unique_ptr<FloatingCalendar> calendar_; // null until it is first opened for a field
};
