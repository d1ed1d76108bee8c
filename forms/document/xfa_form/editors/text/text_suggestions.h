#pragma once

#include "forms/document/xfa_form/editors/choice_widgets.h"
#include "forms/document/xfa_form/editors/client_editor.h"
#include "forms/xfa/layout/environment/layout_env.h"

class piTextWidget;
class piXFADisplay;

// What was entered into a field before is offered again, as far as the person wants that: the first
// entry that goes on from the text completes it, and a list below the field has all of them.
class XFATextSuggestions final : private xqWidgetListener {
public:
    explicit XFATextSuggestions(XFAClientEditor& editor);
    ~XFATextSuggestions();
    XFATextSuggestions(const XFATextSuggestions&) = delete;

    void begin(piTextWidget& text, const xqWidgetActivation& activation);
    void end(bool isStored); // what was entered is offered the next time
    void noteRewritten(const xqString& typed, const xqString& written); // by a script

    // Scripts have seen what is typed by then, and hear of the rest once the person has taken it:
    // he chooses it from the list, goes on from another place in the text, or leaves the field.
    void complete();
    void offerAfter(const xqWidgetTextChange& change);
    bool isListOpen() const { return node_ != nullptr; }
    void openList(); // for the text as it is; it stays closed where nothing goes on from that
    void closeList();
    bool handleArrow(WidgetKey key, WidgetModifiers modifiers); // chooses in the list
    void addLivePart(std::vector<XFAClientEditor::LivePart>& parts) const;
    void onZoom();

private:
    void onSelectionChanged(xqWidget& list) override;
    void onAction(xqWidget& list) override;
    std::vector<xqString> findMatches(const xqString& text) const; // the likeliest first
    void offer(const xqString& text);
    void apply(const xqString& entry);
    piXFADisplay& getDisplay() const;
    bool isInSight(const piTextWidget& text) const; // a form may put it beside its page

    XFAClientEditor& editor_;
    piTextWidget* text_ = nullptr; // null while there are none to offer
    bool isApplying_ = false;
    xqString key_; // under which the field's entries are kept
    xqString former_; // the text that the edit has begun with
    bool hasForeignLetters_ = false;

    XFALayoutNode node_; // the list, laid out; null while it is closed
    piListWidget list_;
    XFALayoutDriver driver_;
    XFALayoutEnv env_; // in which it is scrolled
};
