/*
 * Runs the life of an edit: construction, attach(), showing and activating, endEdit() and
 * destruction. attach() has to come before the calls that use the editor or the caret layer,
 * because it creates both. Changes go from the editor through validateChange() and reportChange()
 * to the client, and inValidation_ marks the time in which the control must not be destroyed. When
 * the page view changes, cached pixels are dropped here and made again by the next drawing.
 */
#include "forms/fields/textedit/control/edit_control.h"

#include "forms/engine/base/at_end.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/textedit/commands/style_commands.h"
#include "forms/fields/textedit/control/caret_layer.h"
#include "forms/fields/textedit/control/spaces.h"
#include "forms/fields/textedit/editor/editor.h"
#include "forms/fields/textedit/editor/text_spelling.h"
#include "forms/fields/textedit/gfx/env.h"
#include "forms/fields/textedit/text/scrolling.h"
#include "forms/fields/textedit/text/text_handler.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/host/preferences/common_prefs.h"
#include "forms/host/tables/host_callback.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/spell.h"

PeluTextEditCtrl::PeluTextEditCtrl(
    PLTSPeluInteractiveContext& context, std::unique_ptr<PeluTextEditClient> client)
    : context_(context)
    , client_(std::move(client))
    , backgroundForm_(Cos.getNullObject())
{
    // Spell may be missing from the host. Password fields are left out, as are those that can't be
    // edited.
    if (Spell && has(TextEditParams::spellCheck) && style().passwordChar == 0 && isEditable()) {
        CommonPrefs preferences;
        spellCheckOn_ = preferences.getSpellUnderline();
        spellColor_ = preferences.getSpellColor();
    }
    client_->control_ = this;
}

PeluTextEditCtrl::~PeluTextEditCtrl()
{
    // Both registrations hold a pointer to this control, so they go before anything is torn down.
    PeluView.unregisterNotification(HostNotification::willLoseSelection, extensionID,
        hostCallback<onSelectionTypeNotification>(), this);
    PeluView.unregisterIdleProc(caretCallback(), this);
    // The editor refers to this control and goes while the other members still stand.
    editor_.reset();
    // No host error may leave a destructor.
    tryHost([&] {
        releaseOffscreen();
        releaseBackground();
        releaseBackgroundForm();
        if (hoveredLink_)
            PeluViewUserInterface.hideTooltip(pageView_, 0, true);
    });
}

void PeluTextEditCtrl::attach(PageView pageView, std::int32_t page, const FixedRect& fieldRect,
    const FixedRect& insets, std::int16_t annotRotation, bool externallyDriven)
{
    pageView_ = pageView;
    fieldRect_ = fieldRect;
    insets_ = insets;
    annotRotation_ = ToRightAngle(annotRotation);
    externallyDriven_ = externallyDriven;
    pageRotation_ = ToRightAngle(PDModel.getPageRotate(PeluView.getPageViewPage(pageView)));
    // How far the text is turned as seen on the screen: an annotation turned by 180 on a page
    // turned by 90 gives 90.
    rotation_ = ToRightAngle(annotRotation_ - pageRotation_);
    caretLayer_ = std::make_unique<CaretLayer>(*this);
    AVPageViewMgr::attach(PeluView.getPageViewDoc(pageView), page, fieldRect);

    PeluTextHandler& handler = getTextHandler();
    const bool isMultiline = has(TextEditParams::multiline);
    // A font size of 0 in a plain field asks for a size that fits the text.
    const bool autoFit = style().fontSize == 0 && !isRich();
    editor_ = std::make_unique<PeluTextEditor>(
        handler, &context_.getEnvironment(), *this, isMultiline, isRich(), autoFit);
    if (spellCheckOn_)
        editor_->getSpelling().start();
    // Comes before createDisplay(), which is given the scroller, or null if the field doesn't
    // scroll.
    if (has(TextEditParams::scrolls))
        makeScroller();
    if (isMultiline && !HasXFAForm(getDocument()))
        watchForThai();
    handler.createDisplay(scroller_.get());
    if (autoFit)
        editor_->afterChange(false);

    // Growing is switched on only once the display exists, with the present box noted as the
    // extent so far. editorChanged() then fits the field to the text it opened with.
    if (has(TextEditParams::autoSize)) {
        autoSize_ = true;
        contentExtent_ = handler.getBox();
        editorChanged(true, false);
    }
    if (hasBar()) {
        scrollWindow_->setExtraHeight(getVerticalOffset());
        scrollWindow_->updateBarVisibility();
    }
    backgroundForm_ = client_->getBackgroundAppearance();

    constexpr std::int32_t early = -100;
    // The destructor has to unregister with the same notification, ID, callback and data.
    PeluViewUserInterface.registerNotificationEx(HostNotification::willLoseSelection, extensionID,
        hostCallback<onSelectionTypeNotification>(), this, early);
    if (isRich() && isEditable()) {
        shortcuts_ = std::make_unique<TextStyleShortcuts>();
        shortcuts_->install();
    }
}

void PeluTextEditCtrl::makeScroller()
{
    using Orientation = xqGfxScroller::Orientation;
    using Axes = xqGfxScrollingObj::Axes;
    // Text of several lines scrolls up and down, a single line sideways. scrollWindow_ keeps the
    // ownership of the window, and the environment receives a plain pointer.
    const bool isVertical = has(TextEditParams::multiline);
    PeluGfxEnv& environment = context_.getEnvironment();
    scrollWindow_ = std::make_unique<PeluTextScrollerWnd>(
        isVertical ? Orientation::vertical : Orientation::horizontal, *this);
    (isVertical ? environment.verticalScroller : environment.horizontalScroller)
        = scrollWindow_.get();
    scroller_ = std::make_unique<PeluTextScroller>(
        isVertical ? Axes::vertical : Axes::horizontal, getTextHandler());
    scroller_->attachEnv(environment);
}

// Thai has no spaces between its words: its lines break rightly only under its own locale.
void PeluTextEditCtrl::watchForThai()
{
    constexpr std::int32_t thaiScript = 21;
    PeluFontService& fonts = context_.getFontService();
    xqString typeface{CAS::Text::fromTextHandle(style().fontName.handle()).utf8()};
    // mapTypeface() may change the name and both flags, so the script is asked of the mapped font.
    // For rich text the name is used as it stands.
    bool bold = false, italic = false;
    if (!isRich())
        fonts.mapTypeface(typeface, bold, italic);
    if (fonts.getFontScript(typeface, bold, italic) == thaiScript)
        getTextHandler().setThaiLocale();
    else
        editor_->armThaiCheck();
}

PDDoc PeluTextEditCtrl::getDocument() const
{
    return PeluView.getPDFDocument(getViewDoc());
}

bool PeluTextEditCtrl::hasBar() const
{
    return scrollWindow_ && scrollWindow_->hasBar();
}

bool PeluTextEditCtrl::isBarShown() const
{
    return scrollWindow_ && scrollWindow_->isBarShown();
}

// Hiding only clears the flag and erases nothing; endEdit() invalidates the area for that.
void PeluTextEditCtrl::setVisible(bool shown, bool scrollCaretIntoView)
{
    shown_ = shown;
    if (!shown)
        return;
    const Call call{context_};
    refreshAfterUndo();
    // The request holds for this one caret update. Left on, it would make later updates scroll as
    // well.
    scrollIntoView_ = scrollCaretIntoView;
    editor_->updateCaret();
    scrollIntoView_ = false;
    refresh(); // the text may have scrolled to its caret
}

void PeluTextEditCtrl::setActive(bool active)
{
    // A repeated call with the same state does nothing, so the caret isn't created or suspended
    // twice.
    if (std::exchange(active_, active) == active)
        return;
    caretLayer_->setActive(active);
    // Losing activity takes away a caret that exists. Gaining it schedules the callback only if
    // the editor wants a caret and it is in view.
    if (!active && std::exchange(caretCreated_, false))
        caretLayer_->suspendCaret();
    else if (active && caretVisible_ && !caretOutOfView_)
        PeluViewUserInterface.scheduleCallback(caretCallback(), this, 0);
}

void PeluTextEditCtrl::resumeRedraw()
{
    // Cleared first, as drawContent() does nothing while redrawing is suspended. The whole field
    // is drawn because changes made meanwhile never reached the screen.
    redrawSuspended_ = false;
    refreshAfterUndo();
}

void PeluTextEditCtrl::endEdit()
{
    // Set before anything else, so that draw() and pageViewChanged() ignore the control while it
    // closes down.
    ending_ = true;
    tryHost([&] {
        editor_->setActive(false);
        caretLayer_->hideCaret();
        editor_->closeUndoGroup();
        invalidate();
    });
    // Hidden before the commit, so that nothing the client does there can paint the field through
    // this control again.
    shown_ = false;
    // What was typed is stored whatever has become of the screen.
    tryHost([&] { client_->commit(); });
}

// True tells the caller that a client or host call is still running on this control, which
// therefore has to live on. The wish to end is kept in ending_. Outside such a call ending_ keeps
// its value and the caller may go ahead.
bool PeluTextEditCtrl::abortIfValidating()
{
    ending_ = ending_ || inValidation_;
    return inValidation_;
}

void PeluTextEditCtrl::recheckSpelling()
{
    editor_->getSpelling().recheck();
    refreshAfterUndo();
}

void PeluTextEditCtrl::clearUndoGroup()
{
    editor_->clearUndoGroup();
}

bool PeluTextEditCtrl::validateChange(EditChangeRecord& change)
{
    // The former value is restored, so an inner validation doesn't end the outer one's protection.
    const AtEnd restore{
        [this, outer = std::exchange(inValidation_, true)] { inValidation_ = outer; }};
    // Stays false if willChange() raises a host error, which thus counts as a refusal.
    bool isAccepted = false;
    tryHost([&] { isAccepted = client_->willChange(change); });
    return isAccepted;
}

void PeluTextEditCtrl::reportUndone(EditChangeRecord change)
{
    // The verdict is ignored, as the undo has already happened. What the client writes into the
    // record reaches only this function's copy and the report below.
    if (HasXFAForm(getDocument()))
        validateChange(change);
    reportChange(change);
}

void PeluTextEditCtrl::reportChange(const EditChangeRecord& change)
{
    client_->valueDidChange(change);
}

void PeluTextEditCtrl::reportFieldFull(const EditChangeRecord& change)
{
    tryHost([&] {
        // The client may deal with a full field itself by returning true; otherwise the person
        // hears a beep.
        if (!client_->fieldFull(change))
            PeluView.beep(0);
    });
}

void PeluTextEditCtrl::pageViewChanged(PageView pageView, std::int16_t changes)
{
    if (!shown_ || ending_ || pageView != pageView_)
        return;
    // True only if scrolling is the sole change. Scrolling together with a zoom counts as more,
    // and then the bar is laid out anew and both buffers go.
    const bool hasOnlyScrolled = changes == pageViewScrolled;
    if (!hasOnlyScrolled && scrollWindow_)
        scrollWindow_->layoutBar();
    // Both are made again when they are next drawn with.
    if (!hasOnlyScrolled || backgroundClipped_)
        releaseBackground();
    if (!hasOnlyScrolled || offscreenClipped_)
        releaseOffscreen();
    refreshCaret();
}

void PeluTextEditCtrl::onSelectionTypeNotification(ViewDoc view, Atom type, void* data)
{
    // The data is the control that attach() registered. Other views and other kinds of selection
    // are ignored, and the loss is only noted here, not acted upon.
    auto& control = *static_cast<PeluTextEditCtrl*>(data);
    if (view == control.getViewDoc() && type == GetTextSelectionType())
        control.selectionNotified_ = true;
}
