/*
 * Offers earlier entries for the field being edited, as a completion in the text and as a list
 * beside it. begin decides whether the field takes part and remembers its key and first text;
 * while text_ is null the public methods that would offer something do nothing. Typing leads to
 * offerAfter, which rebuilds the list, and to complete, which suggests the rest of the first
 * match. A choice in the list comes back through onSelectionChanged to apply. end closes the list
 * and records the new value.
 */
#include "forms/document/xfa_form/editors/text/text_suggestions.h"

#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/editors/choice_entries.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/editors/drop_down.h"
#include "forms/document/xfa_form/editors/text/host_text_editor.h"
#include "forms/document/xfa_form/editors/text/host_text_widget.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/widgets/editing/auto_font_size.h"
#include "forms/fields/autofill/auto_fill.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/choice_font_size.h"
#include "forms/xfa/layout/pass/form_layout.h"

namespace {

// Whoever types 12 and leaves the field means 12, also where 125.50 was typed before.
bool isAmount(const XFANode& field)
{
    return GetXFATag(PeekXFAWidget(*field)) == XFATag::numericEdit;
}

// Else a form could take entries of other forms, and nobody would see what he sends.
bool isLegible(const CAS::Text& entry, const piTextWidget& text)
{
    // The entry is measured in a region of its own, so the edited text isn't disturbed. It is
    // refused if its font or the box's height is under 4 points, or if it is wider than the box.
    constexpr double smallest = 4, smallestFitted = 6; // points
    const xqTextRegion* const region = text.getEditor().getTextRegion();
    if (!region)
        return false;
    xqTextRegion scratch;
    PrepareMeasureRegion(scratch, *region);
    scratch.setText(xqString{entry.utf8()});
    xqTextAttr attr;
    scratch.getTextAttr(0, scratch.getCharCount(), attr);
    const double size = attr.getSize().toUnits(MeasureUnit::point);
    const xqMeasureRect room = text.getContentRect();
    if (size < smallest || room.getHeight().toUnits(MeasureUnit::point) < smallest)
        return false;
    const double width
        = scratch.createDisplay().getTextRect(false).getWidth().toUnits(MeasureUnit::point);
    // Where the font shrinks to fit, the width is taken as it would be at 6 points. An entry 200
    // points wide at size 12 counts as 200 * 6 / 12 = 100 and passes in a box of 120. With a fixed
    // size it counts as 200 and fails. At size 5 the factor stays 1, so nothing is scaled up.
    const bool isFitted = text.getEditor().fitsFont();
    return width * (isFitted ? std::min(1.0, smallestFitted / size) : 1)
        <= room.getWidth().toUnits(MeasureUnit::point);
}

}

// editor_ has to stay the first member: getDisplay already reads it while list_ is constructed.
XFATextSuggestions::XFATextSuggestions(XFAClientEditor& editor)
    : editor_(editor)
    , list_(getDisplay())
    , env_(editor.getManager().getLayout().getLayoutEnv().getServices(), &driver_)
{
    list_.isDropDown = true;
    list_.addListener(*this);
}

XFATextSuggestions::~XFATextSuggestions()
{
    // An open list is a child of the text box, so the box must still exist here, unless end has
    // been called before.
    closeList();
    list_.removeListener(*this);
}

piXFADisplay& XFATextSuggestions::getDisplay() const
{
    return editor_.getManager().getDisplay();
}

bool XFATextSuggestions::isInSight(const piTextWidget& text) const
{
    const XFAClientManager& manager = editor_.getManager();
    const std::size_t page = manager.getFocusPageIndex();
    const XFAFormLayout& layout = manager.getLayout();
    // The page as a rectangle from its own origin. Only the top left corner of the box is tested
    // against it, so a box that begins on the page and runs over its edge still counts.
    const xqMeasureRect whole{{}, {}, layout.getPageWidth(page), layout.getPageHeight(page)};
    return whole.containsPoint(editor_.widgetToPagePoint(text.getRect().getTopLeft()));
}

void XFATextSuggestions::begin(piTextWidget& text, const xqWidgetActivation& activation)
{
    const XFANode field = editor_.getManager().getFocusFormNode();
    const PDDoc document = getDisplay().getForm().getDocument();
    // Cleared before the checks, so that a field that fails one of them doesn't go on with the box
    // of the field before.
    text_ = nullptr;
    if (!document || !text.isEditable()
        || !GetFormsBoolPreference(FormsPreference::InlineAutoComplete, document)
        || !IsAutoFillXFAField(field) || !isInSight(text))
        return;
    text_ = &text;
    // Both are taken now, because end needs the key and the first text after the edit has changed
    // things.
    key_ = field->getSOMExpression();
    former_ = text.getText();
    hasForeignLetters_ = false;
    if (const PageView pageView = getDisplay().getPageView())
        PrimeAutoFillForPageView(pageView);
    const bool isTab
        = activation.kind == xqWidgetActivation::keyboard && activation.key == WidgetKeys::tab;
    // Only Tab into an empty field offers something at once; a click or a field with text waits
    // for typing.
    if (!isTab || text.getCharCount() > 0
        || !GetFormsBoolPreference(FormsPreference::AutoCompleteOnTab, document))
        return;
    // An entry put in unasked has to reach this bar, while findMatches passes 0 for the list.
    // Amounts are never filled in here, but the list is still offered for them.
    constexpr double likely = 0.25;
    const auto best = GetXFAAutoFillSuggestions(text.getViewDoc(), field, 1, likely);
    if (!best.empty() && !best[0].isEmpty() && !isAmount(field) && isLegible(best[0], text))
        text.changeText([&] { text.getHostEditor().suggest(xqString{best[0].utf8()}); });
    offer({});
}

void XFATextSuggestions::end(bool isStored)
{
    // Before text_ is emptied, since closing the list needs it.
    closeList();
    piTextWidget* const text = std::exchange(text_, nullptr);
    // Else nobody has entered it.
    if (text && isStored && text->getText() != former_ && !hasForeignLetters_)
        RecordAutoFillValue(text->getViewDoc(), NewASTextFromXQString(key_),
            NewASTextFromXQString(text->getText()));
}

void XFATextSuggestions::noteRewritten(const xqString& typed, const xqString& written)
{
    // Adds up over the whole edit: one such rewriting is enough to keep the value from being
    // recorded, until begin resets it.
    hasForeignLetters_ |= HasForeignLetters(typed.view(), written.view());
}

void XFATextSuggestions::complete()
{
    // Completes only with the caret behind the last character and nothing selected, since the
    // suggestion is put there.
    const std::size_t count = text_ ? text_->getCharCount() : 0;
    if (count == 0 || CountCharsBefore(text_->getSelection().getStart()) != count
        || isAmount(editor_.getManager().getFocusFormNode()))
        return;
    const xqString typed = text_->getText();
    // What may already be a whole entry is left alone, or leaving the field would store a longer
    // one.
    if (MayBeWholeAutoFillEntry(NewASTextFromXQString(typed)))
        return;
    if (const std::vector<xqString> entries = findMatches(typed); !entries.empty())
        text_->changeText([&] {
            // Only the rest is suggested: after "Ber" the entry "Berlin" loses its first 3
            // characters and gives "lin".
            text_->getHostEditor().suggest(
                xqString{entries.front()}.replaceCodePoints("", 0, count));
        });
}

void XFATextSuggestions::offerAfter(const xqWidgetTextChange& change)
{
    // apply changes the text as well; without isApplying_ each choice in the list would rebuild
    // the list under it.
    if (!text_ || isApplying_ || change.kind != TextChangeKind::text)
        return;
    // The change isn't in the text yet, so the coming text is computed: "Bern" with its last
    // letter selected and "l" typed gives "Berl".
    const auto [start, end] = change.getSelectionChars();
    offer(text_->getText().replaceCodePoints(change.getPlainText(), start, end - start));
}

// The list

std::vector<xqString> XFATextSuggestions::findMatches(const xqString& text) const
{
    // More are asked for than are shown, as isLegible drops some. The order of the answer is kept,
    // so complete takes the first legible one. text_ must be set.
    constexpr std::size_t mostAsked = 100, most = 10;
    std::vector<xqString> matches;
    for (const CAS::Text& entry : GetXFAAutoFillSuggestions(text_->getViewDoc(),
             editor_.getManager().getFocusFormNode(), mostAsked, 0, NewASTextFromXQString(text)))
        if (!entry.isEmpty() && matches.size() < most && isLegible(entry, *text_))
            matches.emplace_back(entry.utf8());
    return matches;
}

void XFATextSuggestions::openList()
{
    if (text_ && !isListOpen())
        offer(text_->getText());
}

void XFATextSuggestions::offer(const xqString& text)
{
    piXFADisplay& display = getDisplay();
    if (!GetFormsBoolPreference(FormsPreference::ShowDropDown, display.getForm().getDocument()))
        return;
    // The old list is closed even when nothing matches, so it can't go on showing entries for a
    // former text. text_ must be set; the callers see to that.
    const std::vector<xqString> matches = findMatches(text);
    closeList();
    const XFALayoutNode& field = editor_.getManager().getFocusLayoutNode();
    if (matches.empty() || !field)
        return;
    const XFADropDown laidOut = LayOutXFADropDown(field, display.getLayout().getLayoutEnv(),
        matches, editor_.getManager().getVisibleArea(), text_->getExtent().getHeight());
    xqTextRegion* const region = GetLayoutNodeTextRegion(laidOut.node);
    if (!region)
        return;
    // From here on the list counts as open, and closeList has to undo the steps below. The returns
    // above leave node_ null.
    node_ = laidOut.node;
    const xqMeasurement& height = laidOut.place.height;
    list_.setSize(text_->getExtent().getWidth(), height);
    list_.setContentRect(ComputeContentRect(node_));
    ShowXFAEntries(list_, *region, env_, matches);
    // Placed relative to the text box: with a list 60 high and a box 20 high, it starts at -60
    // when above and at 20 when below.
    text_->addChild(
        list_, true, {{}, laidOut.place.isAbove ? -height : text_->getExtent().getHeight()});
    text_->openList = &list_;
    list_.activate(activationByProgram);
    text_->invalidateRect(text_->getRect());
}

void XFATextSuggestions::closeList()
{
    // node_ is set only while text_ is, so the lines below need no check of text_. A second call
    // does nothing.
    if (!node_)
        return;
    text_->invalidateRect(text_->getRect());
    text_->openList = nullptr;
    text_->removeChild(list_);
    list_.deactivate(activationByProgram);
    list_.detach();
    list_.clear();
    node_ = nullptr;
}

bool XFATextSuggestions::handleArrow(WidgetKey key, WidgetModifiers modifiers)
{
    if (key != WidgetKeys::up && key != WidgetKeys::down)
        return false;
    // The same key press opens the list and moves in it. If no list comes up, the answer is false
    // and the key is left to the text.
    openList();
    return isListOpen() && list_.onKeyDown(key, modifiers);
}

void XFATextSuggestions::onSelectionChanged(xqWidget&)
{
    // The text follows the focus in the list at once, and the list stays open; onAction closes it.
    if (list_.getFocus() != xqListWidget::noEntry)
        apply(list_.getEntryText(list_.getFocus()));
}

void XFATextSuggestions::onAction(xqWidget&)
{
    closeList();
}

// What stands before the selection stays: the entry goes on from it.
void XFATextSuggestions::apply(const xqString& entry)
{
    // Puts the flag back on every way out, to what it was before rather than to false, so nested
    // calls don't lift the guard early.
    const AtEnd end([&, was = isApplying_] { isApplying_ = was; });
    isApplying_ = true;
    // If "lin" is selected in "Berlin" and "Bergen" is chosen, start is 3, the entry is cut to
    // "gen", and that replaces everything from 3 to the end.
    const std::size_t start = CountCharsBefore(text_->getSelection().getStart());
    xqString rest = entry;
    rest.replaceCodePoints("", 0, start);
    text_->setSelection(start, text_->getCharCount());
    text_->getEditor().hasCaretMoved = true; // it can be undone alone
    text_->changeText([&] { text_->getEditor().insertText(rest, true); });
}

void XFATextSuggestions::addLivePart(std::vector<XFAClientEditor::LivePart>& parts) const
{
    if (node_)
        parts.push_back({.node = node_,
            .origin = node_->getPosition(),
            .widget = const_cast<piListWidget*>(&list_),
            .text = list_.getDisplay(),
            .env = const_cast<XFALayoutEnv*>(&env_),
            .drawsBorder = true});
}

void XFATextSuggestions::onZoom()
{
    if (node_)
        list_.placeScrollBar();
}
