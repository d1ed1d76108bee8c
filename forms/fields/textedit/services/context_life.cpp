/*
 * Sets up the editing of a field in place and brings it to its end. InitInPlaceEdit builds the
 * objects that the edit needs, gives them box, modes and text, attaches the control to the page
 * view and makes the context the selection. After that state_ and calls_ decide: a lost selection
 * ends the edit at once, or lets it wait while a key is being validated, and the outermost Call
 * carries out an end that waited. That Call also deletes the context, so it must live on the heap
 * and must not be used afterwards.
 */
#include "forms/engine/base/at_end.h"
#include "forms/engine/graphics/attr_pool.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/fonts/document/font_services.h"
#include "forms/fields/textedit/control/edit_control.h"
#include "forms/fields/textedit/control/spaces.h"
#include "forms/fields/textedit/gfx/env.h"
#include "forms/fields/textedit/gfx/lengths.h"
#include "forms/fields/textedit/services/registries.h"
#include "forms/fields/textedit/text/characters.h"
#include "forms/fields/textedit/text/text_handler.h"
#include "forms/host/resources/ui_language.h"
#include "forms/host/tables/host_callback.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_model.h"

// How an edit is set up, and how it ends.

namespace {

template <auto routine> auto listener()
{
    return hostCallback<routine>();
}

PLTSPeluInteractiveContext& contextOf(void* data)
{
    return *static_cast<PLTSPeluInteractiveContext*>(data);
}

// Width and height of the field as its text sees them.
FixedPoint uprightSize(const TextEditParams& params)
{
    // At 90 and 270 the sides change places: a field 200 wide and 50 high has a text box 50 wide
    // and 200 high.
    const FixedRect& rect = params.annotRect;
    return params.rotation == 90 || params.rotation == 270
        ? FixedPoint{heightOf(rect), widthOf(rect)}
        : FixedPoint{widthOf(rect), heightOf(rect)};
}

}

PLTSPeluInteractiveContext::PLTSPeluInteractiveContext(
    const TextEditParams& params, PDAnnot annotation)
    : params_(params)
    , annotation_(annotation)
{
    // uprightSize compares with exactly 90 and 270, so it reads the rotation that is stored here.
    params_.rotation = ToRightAngle(params.rotation);
}

PLTSPeluInteractiveContext::~PLTSPeluInteractiveContext()
{
    // The host holds this pointer for its notifications and the idle procedure, so they have to be
    // taken back before the members go.
    PeluView.unregisterNotification(
        HostNotification::willChangePages, extensionID, listener<documentChanged>(), this);
    stopWaiting();
    ForgetTextContext(this);
    control_.reset(); // it still asks for the rest while it goes
}

bool PLTSPeluInteractiveContext::InitInPlaceEdit(PageView pageView,
    std::unique_ptr<PeluTextEditClient> client, bool externallyDriven, bool xfaDocument)
{
    // The order follows what each object is given: the environment takes the font service and the
    // control, and the handler takes the environment and the pool.
    control_ = std::make_unique<PeluTextEditCtrl>(*this, std::move(client));
    cosDocument_ = Cos.getObjectDoc(PDModel.getAnnotCosObj(annotation_));
    fontService_ = &GetFontServiceForCosDoc(cosDocument_, xfaDocument);
    environment_ = std::make_unique<PeluGfxEnv>(*fontService_, control_.get());
    attributePool_ = std::make_unique<xqGfxAttrPool>();
    attributePool_->setEnv(environment_.get());
    handler_ = std::make_unique<PeluTextHandler>(
        fontService_, environment_.get(), attributePool_.get(), has(TextEditParams::autoSize));
    handler_->getStream().setContext(GetDocumentTextContext(PDModel.docFromCosDoc(cosDocument_)));
    // The box has to come before the text, because setUpText adds to the height that is set here.
    setUpBox();
    setUpModes();
    setUpText();
    // A text that was longer already stays, and can only get shorter. Cells are a limit themselves.
    if (handler_->getStream().getLineCharCount() == 0)
        handler_->setMaxChars(static_cast<std::size_t>(std::max(params_.maxLength, 0)));
    control_->attach(pageView, PeluView.getCurrentPageNum(pageView), params_.annotRect,
        params_.insets, params_.rotation, externallyDriven);
    // Only an empty plain field of one line with automatic size needs this.
    if (params_.attrs.fontSize == 0 && !has(TextEditParams::multiline)
        && !has(TextEditParams::richText) && handler_->getStream().isEmpty())
        measureEmptyField();
    PeluView.registerNotification(
        HostNotification::willChangePages, extensionID, listener<documentChanged>(), this);
    return SetTextSelection(control_->getViewDoc(), this, true);
}

void PLTSPeluInteractiveContext::setUpBox()
{
    applyInsets(params_.insets);
    if (params_.attrs.hasLineMetrics)
        environment_->getDriver()->setVerticalAdjust(PeluGfxDriver::VerticalAdjust{params_.attrs},
            params_.attrs.fontSize == 0 && !has(TextEditParams::richText));
}

void PLTSPeluInteractiveContext::applyInsets(const FixedRect& insets)
{
    const FixedPoint size = uprightSize(params_);
    const auto [left, top, right, bottom] = UprightInsets(insets, params_.rotation);
    // Insets that are larger than the field leave 0 and not a negative size: a width of 100 with
    // 60 on either side gives 0.
    const Fixed width = std::max(Difference(size.x, Sum(left, right)), 0);
    const Fixed height = std::max(Difference(size.y, Sum(top, bottom)), 0);
    handler_->setWidth(MeasurementFromFixed(width));
    handler_->setHeight(MeasurementFromFixed(height));
    PeluGfxDriver& driver = *environment_->getDriver();
    driver.setDeviceSize(handler_->getWidth(), handler_->getHeight());
    // The origin is the upper left corner of the text box, with y counted from the bottom: a
    // height of 50 and a top inset of 2 give 48.
    driver.setOrigin(MeasurementFromFixed(left), MeasurementFromFixed(Difference(size.y, top)));
}

void PLTSPeluInteractiveContext::setUpModes()
{
    // A copy, because the size chosen below is for the handler alone. InitInPlaceEdit still has to
    // find 0 in params_ when it decides about measureEmptyField.
    TextEditAttrs style = params_.attrs;
    const bool isMultiline = has(TextEditParams::multiline);
    const bool isRich = has(TextEditParams::richText);
    handler_->setMultiline(isMultiline);
    if (style.hasLineMetrics && isMultiline && !isRich)
        handler_->setLineSpacingFactor(style.fontHeight);
    // A field that grows with its text gets a region to grow in, and the scrolling flag is then
    // not looked at.
    if (has(TextEditParams::autoSize))
        handler_->setRegionSize(MeasurementFromFixed(params_.growingWidth),
            MeasurementFromFixed(params_.growingHeight));
    else
        handler_->setScrollable(has(TextEditParams::scrolls));
    // With no size given, text that is multiline or rich starts from the default of the language,
    // and a single line from the whole height of the field, insets included: 20 for a field 20
    // high.
    if (style.fontSize == 0)
        style.fontSize
            = isMultiline || isRich ? GetDefaultTextSizeForUILanguage() : uprightSize(params_).y;
    handler_->setNativeDigitZero(params_.zeroDigit, isRich);
    handler_->applyStyle(style, isRich, has(TextEditParams::tabAllowed));
}

void PLTSPeluInteractiveContext::setUpText()
{
    const bool isRich = has(TextEditParams::richText);
    xqString text{CAS::Text::fromTextHandle(params_.value.handle()).utf8()};
    if (isRich) {
        handler_->setText(text);
    } else {
        SubstituteDigits(text, params_.attrs.nativeZeroDigit);
        handler_->setPlainText(text);
    }
    // The font is asked for once the text is in, so the height can only be corrected now. Without
    // a font the box stays as it is.
    const xqFontInstance font = handler_->getFirstFont();
    if (!params_.attrs.hasLineMetrics || !font)
        return;
    PeluGfxDriver& driver = *environment_->getDriver();
    const xqMeasurement offset = driver.computeVerticalOffset(font, true);
    if (isRich || has(TextEditParams::multiline)) {
        // The offset is added to the handler's height, and the driver is then given the same size,
        // as in applyInsets. The two have to agree.
        handler_->setHeight(handler_->getHeight() + offset);
        driver.setDeviceSize(handler_->getWidth(), handler_->getHeight());
    }
}

// The caret of an empty field gets the size that the first letter will have.
void PLTSPeluInteractiveContext::measureEmptyField()
{
    // The letter is there only so that the fit has something to measure. The caller has made sure
    // that the stream is empty, so deleting one character leaves it empty again.
    xqTextPosn position{&handler_->getStream()};
    position.insertChar(U'a');
    handler_->fitFontSize(handler_->getBox());
    position.deleteBackward();
    if (const xqFontInstance font = handler_->getFirstFont(); font && params_.attrs.hasLineMetrics)
        environment_->getDisplayDriver().resetVerticalOffset(font);
}

void PLTSPeluInteractiveContext::setInsets(const FixedRect& insets)
{
    if (insets == control_->getInsets())
        return;
    // The handler and the driver get the new box first, then the control learns of the insets. It
    // is the control's copy that the test above compares with.
    applyInsets(insets);
    handler_->setFitFromMaximum(true);
    control_->setInsets(insets);
}

void PLTSPeluInteractiveContext::documentChanged(PDDoc document, void* data)
{
    const ViewDoc view = contextOf(data).control_->getViewDoc();
    // The notice may concern another document, or come when the edit is already ending. The
    // selection is cleared only for a running edit whose own view shows the changed document.
    if (contextOf(data).state_ == State::running && PeluView.getPDFDocument(view) == document)
        PeluView.clearSelection(view, true);
}

PLTSPeluInteractiveContext::Call::Call(PLTSPeluInteractiveContext& context)
    : context_(context)
{
    // Calls may nest. The count keeps the context alive until the outermost of them returns.
    ++context.calls_;
}

PLTSPeluInteractiveContext::Call::~Call()
{
    // The end that waited is carried out while this call still counts itself. If the count dropped
    // first, a Call opened within end() would bring it back to 0 and delete the context in the
    // middle of its work.
    if (context_.calls_ == 1 && context_.state_ == State::endWaits
        && !context_.control_->abortIfValidating())
        tryHost([&] { guardCallback([&] { context_.end(); }); });
    // The context may be gone after this line, so a Call has to outlast every use of the context
    // in its scope.
    if (--context_.calls_ == 0 && context_.state_ == State::over)
        delete &context_;
}

// A script that moves the focus as soon as a field is full gets here while the last key is still
// being validated. That key counts all the same.
void PLTSPeluInteractiveContext::selectionLost()
{
    // An end that waits or is under way must not be started a second time.
    if (state_ != State::running)
        return;
    const Call call{*this};
    const ViewDoc view = control_->getViewDoc();
    if (control_->abortIfValidating()) {
        // Ending now would pull the control away from under the validation that is running. The
        // outermost Call does it later, and the idle procedure makes sure that there is such a
        // Call.
        state_ = State::endWaits;
        PeluView.registerIdleProc(hostCallback<onIdle>(), this, 0);
        PeluView.registerNotification(
            HostNotification::pageViewSettles, extensionID, listener<onPageViewGoing>(), this);
        MoveTextContextToEnding(view, this);
        return;
    }
    // It is no longer the selection, and what its client does may start another edit.
    if (has(TextEditParams::dynamicForm))
        MoveTextContextToEnding(view, this);
    else
        ForgetTextContext(this);
    // The Call above is still counted, so the context is deleted when this method returns and not
    // inside end().
    end();
}

void PLTSPeluInteractiveContext::end()
{
    // This comes first, so that a selectionLost or a Call that happens during the flush finds the
    // edit over and does not end it again.
    state_ = State::over;
    stopWaiting();
    // The context is taken out of the lists on every way out, and only after the typed text is
    // flushed and the edit has ended.
    const AtEnd forget{[this] { ForgetTextContext(this); }};
    tryHost([&] { control_->flushTypedText(); });
    control_->endEdit();
}

void PLTSPeluInteractiveContext::stopWaiting()
{
    PeluView.unregisterIdleProc(hostCallback<onIdle>(), this);
    PeluView.unregisterNotification(
        HostNotification::pageViewSettles, extensionID, listener<onPageViewGoing>(), this);
}

// For a drawing, or a change that was made straight through the editor, with no call around it.
void PLTSPeluInteractiveContext::onIdle(void* data)
{
    // The destructor does the work: if this is the outermost call and an end waits, it runs end()
    // and then deletes the context.
    const Call call{contextOf(data)};
}

void PLTSPeluInteractiveContext::onPageViewGoing(PageView pageView, void* data)
{
    PLTSPeluInteractiveContext& context = contextOf(data);
    if (pageView != context.getPageView())
        return;
    const Call call{context};
    // The state goes straight to over, so end() is not run and typed text is not flushed. If no
    // other call is open, the context is deleted as this one leaves.
    context.state_ = State::over;
    context.control_->clearUndoGroup();
}
