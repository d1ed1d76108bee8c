#pragma once

#include "forms/xfa/dom/node/node.h"

#include <functional>
#include <optional>

// While it is set, the caption of a member of an exclusion group starts with what the group speaks.
extern bool exclGroupCaptionSwitch;

// The text inside an element; nothing when there is no element, or it has no text at all.
std::optional<xqString> PeekXFAWrittenText(const XFANode& element);

// What assistive technology calls the object: the first of its spoken text, tool tip, caption and
// name that it has, in the order that it asks for. Empty for one that is silenced or not visible.
// Who draws it may have another caption for it: nothing for none.
using XFACaptionGetter = std::function<std::optional<xqString>()>;
xqString GetSpeakText(const XFANode& node, const XFACaptionGetter& getCaption = {});
// The same for a field that has the focus: people tab past the caption on the page, so it comes
// before a tool tip that doesn't repeat it.
xqString GetSpokenFieldName(const XFANode& field);
xqString JoinSpokenTexts(xqString first, const xqString& second); // as two sentences
// The text of `speak` or `toolTip`; nothing when that has no text at all.
std::optional<xqString> GetAssistText(const XFANode& assist, XFATag tag);
xqString GetNodeCaptionText(const XFANode& node); // plain; empty without one

// A line, an arc or a rectangle. One that has nothing to speak is there for the eye alone.
bool IsXFAShape(XFANodeImpl& node);

// One of a field's items. The text of rich text is its markup.
struct XFAItemText {
    xqString text; // never empty
    XFANode node; // may be a prototype's
};
std::optional<XFAItemText> FindItemsText(const XFANode& field, const xqString& name);

// What a push button shows in place of its caption. Other nodes have neither.
struct XFAButtonStateCaptions {
    std::optional<XFAItemText> rollover;
    std::optional<XFAItemText> down;

    explicit operator bool() const { return rollover || down; }
};
XFAButtonStateCaptions GetButtonStateCaptions(const XFANode& node);
