#pragma once

#include "forms/fields/textedit/commands/style_commands.h"

#include <memory>

class XFAClientEditor;
class piWidgetInteractiveContext;
struct XFAPagePoint;
class xqTextRegion;
class xqTextWidgetBase;

// Makes the text that an editor edits the document's selection: so the viewer's commands, its menu
// for texts and its bars act on it, and typed keys go there first.
class XFATextSelection {
public:
    explicit XFATextSelection(XFAClientEditor& editor);
    ~XFATextSelection();
    XFATextSelection(const XFATextSelection&) = delete;

    // The widget edits the text. False when the viewer refuses that.
    bool begin(xqTextWidgetBase& widget, std::shared_ptr<xqTextRegion> text);
    void end(); // nothing unless it has begun

    bool isOn() const; // until something else is selected
    void noteMove() const; // for those who show what is selected, or read it out
    bool showMenu(const XFAPagePoint& at); // of what can be done to it; false while it isn't on

private:
    XFAClientEditor& editor_;
    std::shared_ptr<piWidgetInteractiveContext> context_;
    ViewDoc view_ = nullptr; // whose selection it is, also while the form has lost its document
    TextStyleShortcuts shortcuts_; // of rich text
};
