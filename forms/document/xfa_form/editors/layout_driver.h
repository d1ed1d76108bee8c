#pragma once

#include "forms/xfa/layout/environment/layout_driver.h"

#include <optional>

class XFAInteractiveLayoutEnv;
class XFAClientEditor;
class xqWidget;

// Through which a form's environment draws while somebody types into a field: that text has a
// caret, which blinks, and a selection.
class XFAClientLayoutDriver final : public XFALayoutDriver {
public:
    explicit XFAClientLayoutDriver(XFAClientEditor& editor);
    ~XFAClientLayoutDriver() override;

    // The widget is set up, and its text is going to be drawn in that environment: that of the
    // editor's form, which must outlive the attachment.
    XFAInteractiveLayoutEnv& attachToEnv(xqWidget& widget);
    void detachFromEnv(); // once the widget has let go of its text

    void allowCaret(bool isAllowed); // none while another window is in front
    bool scrollsToCaret = false; // when it is shown next
    // On its page; nothing while there is none, or it is in the dark half of its blinking.
    std::optional<xqMeasureRect> getCaretRect() const;

    bool beginOffsetOrigin(const xqMeasurePoint&) override { return true; }
    std::int64_t getDeviceHeight() const override;
    std::int64_t getDeviceWidth() const override;
    bool isInteractive() const override { return true; }
    void applyClip(const xqMeasureRect& clip) override;

    void showCaret() override;
    void hideCaret() override;
    bool isCaretShown() const override { return isCaretShown_; }
    void setCaretPos(const xqMeasurePoint& position) override;
    void setCaretSize(const xqMeasurement& width, const xqMeasurement& height) override;
    xqMeasurePoint getCaretPos() const override { return caretPos_; }
    xqMeasurement getCaretWidth() const override { return caretWidth_; }
    xqMeasurement getCaretHeight() const override { return caretHeight_; }

private:
    static void blink(void* self);
    std::optional<xqMeasureRect> findCaretRect() const;
    void redrawCaret() const;

    XFAClientEditor& editor_;
    XFAInteractiveLayoutEnv* env_ = nullptr; // null while detached
    XFALayoutDriver* before_ = nullptr; // whose place it has taken
    const xqWidget* widget_ = nullptr;
    xqMeasurePoint caretPos_; // in the widget's content
    xqMeasurement caretWidth_, caretHeight_;
    bool isCaretShown_ = false;
    bool isCaretAllowed_ = true;
    bool isDark_ = false; // between two blinks
    bool skipsBlink_ = false; // it has just been shown
};
