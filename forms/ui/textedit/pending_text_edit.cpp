/*
 * Runs the editing of one text field in a page view, from its selection to the commit.
 * CreateInPlaceEdit makes an edit the selection of its document, and the host then sends it keys
 * and changes of focus through the selection server. Keys, clicks and setText lead to select or
 * replace, which tell the client and ask for a repaint. Drawing, clicks and vertical moves lay the
 * text out anew. An edit that loses the selection waits in a second list until none of its calls
 * is running, then commits.
 */
#include "forms/appearance/content/geometry.h"
#include "forms/appearance/fonts/font_scratch_docs.h"
#include "forms/appearance/widget_appearance.h"
#include "forms/fields/text/rich_text.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/ui/textedit/interactive_context.h"
#include "forms/ui/textedit/layout_context.h"
#include "forms/ui/textedit/text_edit.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/client/document_context.h"
#include "pellumo/api/keys.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <map>
#include <unicode/uchar.h>
#include <utility>
#include <vector>

// A small editor of plain text. Rich text loses its formatting where somebody edits it; nothing can
// be undone, copied or pasted, and text is never too large for its field.

namespace {

using Edit = PLTSPeluInteractiveContext;

// Owns the edits that are the selection of their document, at most one for each view.
std::map<ViewDoc, std::shared_ptr<Edit>>& activeEdits()
{
    static std::map<ViewDoc, std::shared_ptr<Edit>> edits;
    return edits;
}

// Owns edits that have lost the selection but aren't finished, so they can still be found and
// don't die during a call.
std::vector<std::shared_ptr<Edit>>& endingEdits()
{
    static std::vector<std::shared_ptr<Edit>> edits;
    return edits;
}

CAgg spansOf(const std::u16string& text)
{
    CAS::Text plain;
    plain.setFromUnicode(text);
    CAgg spans;
    spans.elementAt(0).getEntry("text"_atom) = CAgg{FormStringFromText(plain.handle())};
    return spans;
}

OwnedText ownedText(const std::u16string& text)
{
    CAS::Text host;
    host.setFromUnicode(text);
    return OwnedText{host.release()};
}

std::u16string unitsOf(HostText text)
{
    std::u16string units{CAS::Text::fromTextHandle(text).units()};
    std::replace(units.begin(), units.end(), u'\n', u'\r');
    return units;
}

std::int32_t countCharacters(const std::u16string& text)
{
    // A surrogate pair counts as one character, as its second half is taken off: two letters and a
    // pair are 4 units but 3 characters.
    return static_cast<std::int32_t>(text.size()
        - std::count_if(
            text.begin(), text.end(), [](char16_t unit) { return U16_IS_TRAIL(unit); }));
}

// The text as it lies in its widget. Its box has the lower left corner at the origin, and the text
// reads upright there.
class LaidOutText {
public:
    // Members are initialised in the order of their declaration, so params_ has to stand before
    // insets_, which is computed from it. As a reference, it must not outlive the caller's
    // parameters.
    LaidOutText(const TextEditParams& params, PDAnnot annotation, const std::u16string& text)
        : document_(PDModel.docFromCosDoc(Cos.getObjectDoc(PDModel.getAnnotCosObj(annotation))))
        , appearance_(&params.annotRect, params.rotation, GetFontScratchDoc(document_),
              HasXFAForm(document_))
        , layout_(appearance_.getDocument(), HasXFAForm(document_))
        , params_(params)
        , insets_(uprightInsets())
        , rect_(appearance_.getBox())
    {
        rect_.left += insets_.left;
        rect_.top -= insets_.top;
        rect_.right -= insets_.right;
        rect_.bottom += insets_.bottom;
        matrix_ = appearance_.getRotationMatrix();
        matrix_.h += std::min(params.annotRect.left, params.annotRect.right);
        matrix_.v += std::min(params.annotRect.bottom, params.annotRect.top);
        text_ = ownedText(text);
        layout_.setStyle(params.attrs);
        layout_.fill(text_.handle(), widthOf(rect_), heightOf(rect_), isMultiline());
        // Size 0 stands for one that fits the field. fill has to run first, as fitSize works with
        // the widths it measured.
        if (params.attrs.fontSize == 0)
            layout_.fitSize(0, 0);
    }

    // The null object for an empty text.
    CosObj draw()
    {
        appearance_.clipToRect(rect_);
        const FormString text = FormStringFromText(text_.handle());
        if (isMultiline())
            appearance_.drawMultiLineText(insets_, params_.attrs, text);
        else
            appearance_.drawSingleLineText(insets_, params_.attrs, text);
        appearance_.restoreState();
        return appearance_.finish();
    }

    std::size_t indexAt(PageView pageView, std::int32_t x, std::int32_t y) const
    {
        // The host converts a rectangle, so the point goes through as one without extent. The
        // inverse of matrix_ then takes it from the page into the box.
        const FixedRect place = PeluView.deviceRectToPage(pageView, {x, y, x, y});
        const FixedPoint onPage{place.left, place.bottom};
        FixedMatrix toBox;
        FixedPoint inBox;
        PeluSupport.invertMatrix(&toBox, &matrix_);
        PeluSupport.transformPoint(&inBox, &toBox, &onPage);
        return layout_.getIndexAt(inBox, rect_);
    }

    // The index above or below another one, or at an end of its line.
    std::size_t indexBeside(std::size_t index, char16_t key) const
    {
        const FixedRect caret = layout_.getCaret(index, rect_);
        const Fixed height = heightOf(caret);
        // Starts at half the caret's height, so that one caret height up or down lands inside the
        // next line; on the first or last line it stays there. Home and end put x far outside, and
        // the nearest stop is the end of the line.
        FixedPoint point{caret.left, caret.bottom + height / 2};
        if (key == homeKey)
            point.x = INT32_MIN / 2;
        else if (key == endKey)
            point.x = INT32_MAX / 2;
        else
            point.y += key == upKey ? height : -height;
        return layout_.getIndexAt(point, rect_);
    }

    // Inverts what lies between the two; a line where they are one.
    void invert(PageView pageView, std::size_t start, std::size_t end) const
    {
        const FixedRect first = layout_.getCaret(start, rect_);
        const FixedRect last = layout_.getCaret(end, rect_);
        // Up to three strips: the rest of the first line, whatever lies between, and the beginning
        // of the last. From x 30 to x 20 two lines lower, in a width of 100, they are 30 to 100, 0
        // to 100 and 0 to 20.
        if (first.top == last.top) {
            invert(pageView, {first.left, first.top, last.left, first.bottom});
            return;
        }
        invert(pageView, {first.left, first.top, rect_.right, first.bottom});
        if (first.bottom > last.top)
            invert(pageView, {rect_.left, first.bottom, rect_.right, last.top});
        invert(pageView, {rect_.left, last.top, last.left, last.bottom});
    }

private:
    bool isMultiline() const { return params_.flags & TextEditParams::multiline; }

    FixedRect uprightInsets() const
    {
        // The text stands upright in a turned box, so the sides change places. Left 1, top 2,
        // right 3 and bottom 4 become 4, 1, 2 and 3 at 90 degrees.
        const auto [left, top, right, bottom] = params_.insets;
        switch (params_.rotation) {
        case 90:
            return {bottom, left, top, right};
        case 180:
            return {right, bottom, left, top};
        case 270:
            return {top, right, bottom, left};
        default:
            return params_.insets;
        }
    }

    void invert(PageView pageView, const FixedRect& inBox) const
    {
        FixedRect onPage;
        PeluSupport.transformRect(&onPage, &matrix_, &inBox);
        DeviceRect rect = PeluView.pageRectToDevice(pageView, onPage);
        // A strip without extent, such as a caret, becomes one pixel wide, or nothing would be
        // inverted.
        if (rect.left == rect.right)
            ++rect.right;
        if (rect.top == rect.bottom)
            ++rect.bottom;
        PeluView.invertRect(pageView, rect, false);
    }

    PDDoc document_;
    WidgetAppearanceContext appearance_;
    PLTSLayoutContext layout_;
    const TextEditParams& params_;
    FixedRect insets_;
    FixedRect rect_; // of the text in the box
    FixedMatrix matrix_; // from the box to the page
    OwnedText text_;
};

}

// Keeps the edit while its client is asked, and ends it afterwards when that was wanted meanwhile.
class PLTSPeluInteractiveContext::Call {
public:
    explicit Call(PLTSPeluInteractiveContext& edit)
        : edit_(edit.shared_from_this())
    {
        ++edit_->calls_;
    }
    ~Call()
    {
        // The outermost call brings the count to 0 and ends the edit. edit_ is released after this
        // body, so the object is still alive in finish.
        if (--edit_->calls_ == 0 && edit_->ending_)
            edit_->finish();
    }
    Call(const Call&) = delete;
    Call& operator=(const Call&) = delete;

private:
    std::shared_ptr<PLTSPeluInteractiveContext> edit_;
};

PLTSPeluInteractiveContext::PLTSPeluInteractiveContext(const TextEditParams& params,
    PageView pageView, std::unique_ptr<PeluTextEditClient> client, PDAnnot annotation)
    : params_(params)
    , pageView_(pageView)
    , client_(std::move(client))
    , annotation_(annotation)
    , text_(unitsOf(params.value.handle()))
{
    client_->edit_ = this;
    if (params_.flags & TextEditParams::richText) {
        const FormString value = FormStringFromText(params_.value.handle());
        text_
            = unitsOf(FormStringToText(PlainTextFromSpans(SpansFromRichText(value, {}))).handle());
    }
    background_ = client_->getBackgroundAppearance();
}

PLTSPeluInteractiveContext::~PLTSPeluInteractiveContext()
{
    // An error of the host mustn't leave a destructor. Neither a null pointer, for not drawn, nor
    // the null object, for nothing to draw, has to be destroyed.
    tryHost([&] {
        for (CosObj appearance : {background_, drawn_})
            if (appearance && !IsNull(appearance))
                Cos.destroyObject(appearance);
    });
}

void PLTSPeluInteractiveContext::setVisible(bool visible)
{
    visible_ = visible;
    redraw();
}

void PLTSPeluInteractiveContext::setActive(bool active)
{
    active_ = active;
    redraw();
}

void PLTSPeluInteractiveContext::redraw()
{
    // drawn_ is emptied, so the next draw makes the appearance anew. Nothing is painted here; the
    // rectangle is merely marked as invalid.
    if (CosObj former = std::exchange(drawn_, nullptr); former && !IsNull(former))
        Cos.destroyObject(former);
    const DeviceRect rect = PeluView.getAnnotRect(pageView_, annotation_);
    PeluView.invalidateRect(pageView_, &rect);
}

void PLTSPeluInteractiveContext::draw()
{
    // The order matters: background, text, inversion of the pixels under the selection, then the
    // client's highlight. An empty text gives the null object, which stays in drawn_ and isn't
    // made again until redraw.
    LaidOutText text{params_, annotation_, text_};
    if (!drawn_)
        drawn_ = text.draw();
    if (!IsNull(background_))
        PeluView.drawAppearance(
            pageView_, background_, PeluView.getAnnotRect(pageView_, annotation_));
    if (!IsNull(drawn_))
        PeluView.drawAppearance(
            pageView_, drawn_, PeluView.pageRectToDevice(pageView_, params_.annotRect));
    if (active_)
        text.invert(pageView_, std::min(anchor_, caret_), std::max(anchor_, caret_));
    client_->drawHighlight();
}

void PLTSPeluInteractiveContext::setInsets(const FixedRect& insets)
{
    if (insets == params_.insets)
        return;
    params_.insets = insets;
    redraw();
}

// No document has an XFA form yet.
void PLTSPeluInteractiveContext::placeCaretAtBoxContent(const XFABoxModel&) { }

// Every font that can be chosen is that of the field.
void PLTSPeluInteractiveContext::addFontsToForm(PDDoc) { }

// There are no links, which would have a cursor of their own, and no commands for a menu.
bool PLTSPeluInteractiveContext::adjustCursor(std::int32_t, std::int32_t)
{
    return false;
}
void PLTSPeluInteractiveContext::showContextMenu(std::int32_t, std::int32_t) { }

CAS::Text PLTSPeluInteractiveContext::getText() const
{
    CAS::Text text;
    text.setFromUnicode(text_);
    return text;
}

void PLTSPeluInteractiveContext::setText(const CAS::Text& text)
{
    // The text goes the same way as typing, so the length limit applies to it and the client may
    // refuse or change it.
    const Call call{*this};
    settingText_ = true;
    replace(0, text_.size(), unitsOf(text.handle()));
    settingText_ = false;
}

void PLTSPeluInteractiveContext::getValueAsCAgg(CAgg& spans) const
{
    spans = spansOf(text_);
}

CAS::Text PLTSPeluInteractiveContext::getValueAsXML() const
{
    return text_.empty() ? CAS::Text{} : FormStringToText(RichTextFromSpans(spansOf(text_), {}));
}

void PLTSPeluInteractiveContext::getSelection(std::uint32_t& start, std::uint32_t& end) const
{
    start = static_cast<std::uint32_t>(std::min(anchor_, caret_));
    end = static_cast<std::uint32_t>(std::max(anchor_, caret_));
}

void PLTSPeluInteractiveContext::select(std::uint32_t start, std::uint32_t end)
{
    const Call call{*this};
    // Indexes beyond the text are cut to its length. start becomes the anchor and end the caret,
    // in either order. A selection that stays the same is neither redrawn nor reported.
    const std::size_t anchor = std::min<std::size_t>(start, text_.size());
    const std::size_t caret = std::min<std::size_t>(end, text_.size());
    if (anchor == anchor_ && caret == caret_)
        return;
    anchor_ = anchor;
    caret_ = caret;
    redraw();
    client_->selectionDidChange(
        static_cast<std::uint32_t>(anchor), static_cast<std::uint32_t>(caret), getText().handle());
}

bool PLTSPeluInteractiveContext::canSelectAll()
{
    return true;
}

void PLTSPeluInteractiveContext::selectAll()
{
    select(0, EditChangeRecord::atEnd);
}

bool PLTSPeluInteractiveContext::handleKey(std::u16string_view characters, std::int16_t modifiers)
{
    const Call call{*this};
    bool handled = true;
    // The client may take the key itself, or do something that ends this edit; in both cases the
    // key goes no further.
    if (client_->filterKey(characters, modifiers, handled) || ending_)
        return handled;
    const char16_t key = characters.size() == 1 ? characters.front() : u'\0';
    if (key == tabKey)
        return false; // the focus moves on
    // Moves come before the test for isEditable, so text that can't be changed can still be
    // selected with the keys.
    if (moveCaret(key, modifiers & shiftKey))
        return true;
    if (!isEditable()) {
        PeluView.beep(0);
        return true;
    }
    // The named keys come before the range from spaceKey up, which takes units in as text. What is
    // left over goes back to the host as not handled, except escape.
    if (key == backspaceKey || key == deleteKey)
        deleteNext(key == deleteKey);
    else if (key == enterKey || key == returnKey)
        replaceSelection(u"\r");
    else if (key == 0 || key >= spaceKey)
        replaceSelection(std::u16string{characters});
    else
        return key == escapeKey;
    return true;
}

bool PLTSPeluInteractiveContext::moveCaret(char16_t key, bool extend)
{
    std::size_t target = caret_;
    switch (key) {
    case leftKey:
    case rightKey:
        // Without shift, left and right first fold a selection to its edge: with anchor 2 and
        // caret 5 they go to 2 and 5, not to 4 and 6.
        if (anchor_ == caret_ || extend)
            target = step(caret_, key == rightKey);
        else
            target = key == rightKey ? std::max(anchor_, caret_) : std::min(anchor_, caret_);
        break;
    case homeKey:
    case endKey:
    case upKey:
    case downKey:
        target = LaidOutText{params_, annotation_, text_}.indexBeside(caret_, key);
        break;
    default:
        return false;
    }
    setCaret(target, extend);
    return true;
}

void PLTSPeluInteractiveContext::setCaret(std::size_t index, bool extend)
{
    select(static_cast<std::uint32_t>(extend ? anchor_ : index), static_cast<std::uint32_t>(index));
}

std::size_t PLTSPeluInteractiveContext::step(std::size_t index, bool forward) const
{
    if (index == (forward ? text_.size() : 0))
        return index;
    // The caret doesn't stop inside a surrogate pair. With a pair at 3 and 4, a step from 3 meets
    // the second half at 4 and goes on to 5; back from 5 it ends at 3.
    index += forward ? 1 : -1;
    const bool splitsPair = index > 0 && index < text_.size() && U16_IS_TRAIL(text_[index]);
    return splitsPair ? index + (forward ? 1 : -1) : index;
}

void PLTSPeluInteractiveContext::replaceSelection(std::u16string text)
{
    std::uint32_t start = 0, end = 0;
    getSelection(start, end);
    replace(start, end, std::move(text));
}

void PLTSPeluInteractiveContext::deleteNext(bool forward)
{
    // A selection is deleted whole, whichever key was pressed. At an end of the text step returns
    // the caret itself, and the client isn't asked.
    const std::size_t next = anchor_ == caret_ ? step(caret_, forward) : anchor_;
    if (next != caret_)
        replace(std::min(next, caret_), std::max(next, caret_), {});
}

// Every change of the text goes through here.
void PLTSPeluInteractiveContext::replace(std::size_t start, std::size_t end, std::u16string text)
{
    // start must not exceed end, nor end the length of the text. The client gets the old text, the
    // range and the new text in this record before text_ is touched.
    EditChangeRecord change;
    change.textBefore = ownedText(text_);
    change.start = static_cast<std::uint32_t>(start);
    change.end = static_cast<std::uint32_t>(end);
    const auto put = [&] {
        change.change = text.empty() ? OwnedText{} : ownedText(text);
        if (params_.flags & TextEditParams::richText)
            change.richChange = spansOf(text);
    };
    put();
    // Remembered before the cut. Afterwards an empty text could be a deletion, which must go on,
    // or an insertion of which nothing fits. fieldFull gets the uncut text, willChange the cut
    // one.
    const bool isInsertion = !text.empty();
    if (cutToLength(text, start, end)) {
        PeluView.beep(0);
        client_->fieldFull(change);
        put();
    }

    bool isAccepted = false;
    // An error of the host counts as a refusal.
    if (tryHost([&] { isAccepted = client_->willChange(change); }) != 0 || !isAccepted)
        return;
    if (change.replaced) {
        // The range comes from the client and may lie outside the text, so it is clamped, with the
        // end no lower than the start. Rich content, where there is any, goes before the plain
        // one.
        start = std::min<std::size_t>(change.start, text_.size());
        end = std::clamp<std::size_t>(change.end, start, text_.size());
        text = change.richChange.getType() == CAgg::Type::Empty
            ? unitsOf(change.change.handle())
            : unitsOf(FormStringToText(PlainTextFromSpans(change.richChange)).handle());
    } else if (isInsertion && text.empty()) {
        return; // nothing of it fits
    }
    text_.replace(start, end - start, text);
    modified_ = true;
    anchor_ = caret_ = start + text.size();
    // The caret stays behind the new text unless the client gave both ends of another selection.
    if (change.newStart != EditChangeRecord::noIndex
        && change.newEnd != EditChangeRecord::noIndex) {
        anchor_ = std::min<std::size_t>(change.newStart, text_.size());
        caret_ = std::min<std::size_t>(change.newEnd, text_.size());
    }
    redraw();
    // The client hears of the change when text and selection already agree, as it may ask for
    // either.
    client_->valueDidChange();
    client_->selectionDidChange(static_cast<std::uint32_t>(anchor_),
        static_cast<std::uint32_t>(caret_), getText().handle());
}

// Whether the text had to be cut, so that the field holds no more characters than it may.
bool PLTSPeluInteractiveContext::cutToLength(
    std::u16string& text, std::size_t start, std::size_t end) const
{
    // The cells of a comb go before the maximum length; 0 or less means no limit.
    const std::int32_t limit
        = params_.attrs.combCells > 0 ? params_.attrs.combCells : params_.maxLength;
    if (limit <= 0)
        return false;
    const std::int32_t kept
        = countCharacters(text_) - countCharacters(text_.substr(start, end - start));
    std::size_t size = text.size();
    // With a limit of 5, "xyz" put over the second letter of "abcd" finds 3 characters kept, and
    // "xy" fits. A pair counts the same without its second half, so the longest beginning that
    // fits doesn't split one.
    while (size > 0 && kept + countCharacters(text.substr(0, size)) > limit)
        --size;
    if (size == text.size())
        return false;
    text.resize(size);
    return true;
}

void PLTSPeluInteractiveContext::click(
    std::int32_t x, std::int32_t y, std::int16_t modifiers, std::int16_t clickCount)
{
    const Call call{*this};
    const auto indexAt = [&](std::int32_t x, std::int32_t y) {
        return LaidOutText{params_, annotation_, text_}.indexAt(pageView_, x, y);
    };
    const std::size_t index = indexAt(x, y);
    if (clickCount > 2) {
        selectAll();
        return;
    }
    if (clickCount == 2) {
        // Letters, digits and units above 0x2FF make a word, so surrogates and ideographs do too.
        // In "ab-cd", index 1 selects 0 to 2; between two other signs the selection is empty.
        const auto isWordUnit
            = [&](std::size_t i) { return u_isalnum(text_[i]) || text_[i] > 0x2FF; };
        std::size_t start = index, end = index;
        while (start > 0 && isWordUnit(start - 1))
            --start;
        while (end < text_.size() && isWordUnit(end))
            ++end;
        select(static_cast<std::uint32_t>(start), static_cast<std::uint32_t>(end));
        return;
    }
    setCaret(index, modifiers & shiftKey);
    // Follows the mouse within this one call until the button is up. Moving the caret tells the
    // client, which may end the edit, hence the test of ending_; call keeps the object alive
    // meanwhile.
    while (!ending_ && PeluView.isMouseButtonDown()) {
        const DevicePoint pointer = PeluView.getMousePosition(pageView_);
        if (pointer.x != x || pointer.y != y)
            setCaret(indexAt(pointer.x, pointer.y), true);
    }
}

// Whoever calls this may be within one of the edit's own calls, a script that moves the focus as
// soon as a field is full for example. The text typed last counts all the same.
void PLTSPeluInteractiveContext::selectionLost()
{
    // Holds the edit while the map lets go of it. The search is for the edit itself, not its view,
    // so an entry of another edit stays.
    const auto edit = shared_from_this();
    const auto active = std::find_if(activeEdits().begin(), activeEdits().end(),
        [&](const auto& entry) { return entry.second == edit; });
    if (active != activeEdits().end())
        activeEdits().erase(active);
    endingEdits().push_back(edit);
    // If calls are still running, the last Call to end sees this flag and runs finish in place of
    // the lines below.
    ending_ = true;
    if (calls_ == 0)
        finish();
}

void PLTSPeluInteractiveContext::finish()
{
    // Cleared first, because commit may call back into the edit, and the end of such a Call would
    // otherwise finish it a second time.
    ending_ = false;
    visible_ = false;
    // The list may be the last owner, so this copy keeps the object alive beyond the erase below.
    const auto edit = shared_from_this();
    tryHost([&] {
        redraw();
        if (!PeluView.isViewDocDead(PeluView.getPageViewDoc(pageView_)))
            client_->commit();
    });
    // Taken out after the commit, so that FindEndingTextContext still finds the edit while its
    // client stores the text.
    std::erase(endingEdits(), edit);
}

// The host's side of it: an edit is what is selected in its document.

namespace {

PLTSInteractiveContext* contextOf(void* selection)
{
    return static_cast<PLTSInteractiveContext*>(selection);
}

SelectionServer selectionServer;

}

void InitTextSelectionServer()
{
    SelectionServer& server = selectionServer;
    server.getType = makeCallback(+[] { return GetTextSelectionType(); });
    server.selected = makeCallback(+[](ViewDoc, void* edit) { contextOf(edit)->setActive(true); });
    server.lost = makeCallback(+[](ViewDoc, void* edit) { contextOf(edit)->selectionLost(); });
    server.canSelectAll
        = makeCallback(+[](ViewDoc, void* edit) { return contextOf(edit)->canSelectAll(); });
    server.selectAll = makeCallback(+[](ViewDoc, void* edit) {
        contextOf(edit)->selectAll();
        return edit;
    });
    server.contextMenu = makeCallback(+[](ViewDoc, void* edit, std::int32_t x, std::int32_t y) {
        contextOf(edit)->showContextMenu(x, y);
        return true;
    });
    server.keyDown = makeCallback(+[](ViewDoc, void* edit, std::uint32_t count,
                                       const char16_t* characters, std::int16_t modifiers) {
        return contextOf(edit)->handleKey({characters, count}, modifiers);
    });
    PeluView.registerSelectionServer(&server);
}

void TerminateTextSelectionServer()
{
    activeEdits().clear();
}

Atom GetTextSelectionType()
{
    return "PeluTextEditSelection"_atom;
}

void ClearTextSelection(ViewDoc view)
{
    if (PeluView.getSelectionType(view) == GetTextSelectionType())
        PeluView.clearSelection(view, true);
}

PLTSPeluInteractiveContext* CreateInPlaceEdit(const TextEditParams& params, PageView pageView,
    std::unique_ptr<PeluTextEditClient> client, PDAnnot annotation)
{
    const ViewDoc view = PeluView.getPageViewDoc(pageView);
    // The former edit of this view goes first: losing the selection takes it out of activeEdits,
    // where the new one gets its place.
    ClearTextSelection(view);
    const auto edit = std::make_shared<Edit>(params, pageView, std::move(client), annotation);
    // Entered before the host is told, so that the edit can already be found while the host calls
    // the selection server.
    activeEdits()[view] = edit;
    constexpr std::int32_t errGeneral = 0x40000001;
    // The host passes this back as a void*, and contextOf casts it to PLTSInteractiveContext*, so
    // a pointer of exactly that type has to go in.
    PLTSInteractiveContext* selection = edit.get();
    if (!PeluView.setDocSelection(view, GetTextSelectionType(), selection, true)) {
        activeEdits().erase(view);
        raiseHostError(errGeneral);
    }
    // The caller doesn't own the result: activeEdits holds the edit, and endingEdits after the
    // selection is lost.
    return edit.get();
}

PLTSInteractiveContext* FindActiveTextContext(ViewDoc view)
{
    const auto found = activeEdits().find(view);
    return found == activeEdits().end() ? nullptr : found->second.get();
}

bool IsAnnotInActiveEdit(ViewDoc view, PDAnnot annotation)
{
    const auto found = activeEdits().find(view);
    return found != activeEdits().end()
        && PDModel.annotsEqual(found->second->getAnnot(), annotation);
}

PLTSInteractiveContext* FindEndingTextContext(ViewDoc view)
{
    for (const auto& edit : endingEdits())
        if (PeluView.getPageViewDoc(edit->getPageView()) == view)
            return edit.get();
    return nullptr;
}

bool IsAnnotInEndingEdit(ViewDoc view, PDAnnot annotation)
{
    const auto* edit = static_cast<Edit*>(FindEndingTextContext(view));
    return edit && PDModel.annotsEqual(edit->getAnnot(), annotation);
}
