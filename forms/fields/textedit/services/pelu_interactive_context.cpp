/*
 * Answers the requests made of an edit under way, largely by handing them to the control. What the
 * context adds itself is the drawing of the text into a form, the passing of used fonts to the
 * document, and the answers that depend on the flags and attributes in params_. Drawing, reading
 * and replacing the selection start from the control's coloured selection, so the three agree on
 * which text is meant.
 */
#include "forms/fields/textedit/services/pelu_interactive_context.h"

#include "forms/fields/actions/text_update_script.h"
#include "forms/fields/textedit/control/edit_control.h"
#include "forms/fields/textedit/control/spaces.h"
#include "forms/fields/textedit/gfx/env.h"
#include "forms/fields/textedit/gfx/lengths.h"
#include "forms/fields/textedit/text/text_handler.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/pd_model.h"

using Context = PLTSPeluInteractiveContext;

// The display draws through the environment, whose driver is then asked for the drawn rectangles
// and the vertical offset; finish comes last and gives the form. The highlights are appended, so
// entries already in the vector stay.
CosObj Context::renderContent(const FixedRect& rect, std::vector<FixedRect>& highlights)
{
    PeluGfxDisplayDriver& driver = environment_->getDisplayDriver();
    const xqTextHighlight selection = control_->getColouredSelection();
    handler_->getDisplay()->drawWith(*environment_, MeasureRectFromFixed(rect), &selection, nullptr,
        xqTextDisplay::ContentMode::frame);
    // A driver without an offset counts as 0. Left and right are not moved in either case.
    const Fixed offset = driver.getVerticalOffset().value_or(0);
    for (const xqMeasureRect& drawn : driver.getDrawnRects()) {
        const auto [left, top, right, bottom] = MeasureRectToFixed(drawn);
        highlights.push_back({left, Difference(top, offset), right, Difference(bottom, offset)});
    }
    return driver.finish(PDModel.getCosDoc(fontService_->getScratchDocument()));
}

void Context::addFontsToForm(PDDoc document)
{
    // A null document reaches the font service as a null Cos document; PDModel isn't asked about
    // it.
    fontService_->commitUsedFonts(document ? PDModel.getCosDoc(document) : nullptr);
}

CAS::Text Context::getTitle()
{
    const CAS::Text title = CAS::Text::fromTextHandle(params_.richLabel.handle());
    // An empty label is answered as a text made from a null handle.
    return title.isEmpty() ? CAS::Text::own(nullptr) : title;
}

bool Context::allowsDigitChoice()
{
    // With a native zero of U+0660 there is a choice to offer; with '0' the two sets of digits are
    // the same and the answer is false.
    return !has(TextEditParams::noDigitChoice) && getNativeDigitZero() != U'0';
}

char32_t Context::getNativeDigitZero()
{
    return handler_->getNativeDigitZero();
}

CAS::Text Context::getSelectedText()
{
    return NewASTextFromXQString(control_->getColouredSelection().getRange().getText());
}

void Context::replaceSelectedText(const CAS::Text& text)
{
    xqTextRange selection = control_->getColouredSelection().getRange();
    selection.replaceText(xqString{text.utf8()});
}

// Viewers that know no links in fields are told so by a script, unless an XFA form sees to that.
void Context::setLinkAddress(const CAS::Text& address)
{
    if (!has(TextEditParams::richText))
        return;
    // control_ and params_ are still needed after the control has done its work, so the context
    // must outlive whatever its client does meanwhile.
    const Call call{*this};
    control_->setLinkAddress(address);
    if (!params_.attrs.hasTemplateInfo)
        InstallTextUpdateScript(control_->getViewDoc());
}

bool Context::allowsLinks()
{
    constexpr std::uint32_t lastWithoutLinks = 207;
    // An edit without template info passes whatever its version; with it, version 207 is refused
    // and 208 allowed. Rich text is needed in both cases.
    return has(TextEditParams::richText)
        && (!params_.attrs.hasTemplateInfo || params_.attrs.templateVersion > lastWithoutLinks);
}

// The rest is the control's.

PageView Context::getPageView() const
{
    return control_->getPageView();
}

bool Context::canCut()
{
    return control_->canCut();
}

void Context::cut()
{
    // Like the other forwarders, this touches no member once the control has returned. One that
    // comes to do so needs a Call, as setLinkAddress has.
    control_->cut();
}

bool Context::canCopy()
{
    return control_->canCopy();
}

void Context::copy()
{
    control_->copy();
}

bool Context::canPaste()
{
    return control_->canPaste();
}

void Context::paste()
{
    control_->paste();
}

bool Context::canClear()
{
    return control_->canClear();
}

void Context::clear()
{
    control_->clear();
}

bool Context::canSelectAll()
{
    return control_->canSelectAll();
}

void Context::selectAll()
{
    control_->selectAll();
}

bool Context::handleKey(std::u16string_view characters, std::int16_t modifiers)
{
    return control_->keyDown(characters, modifiers);
}

void Context::showContextMenu(std::int32_t x, std::int32_t y)
{
    control_->popUpContextMenu(x, y);
}

void Context::setActive(bool active)
{
    control_->setActive(active);
}

bool Context::isSpellCheckOn()
{
    return control_->isSpellCheckOn();
}

bool Context::getAttribute(TextAttributeId id, TextAttributeValue& value)
{
    return control_->getAttribute(id, value);
}

void Context::setAttribute(TextAttributeId id, const TextAttributeValue& value)
{
    control_->setAttribute(id, value);
}

void Context::clearFormatting()
{
    control_->makePlain();
}

void Context::replaceRange(const CAS::Text& text, std::uint32_t start, std::uint32_t end)
{
    control_->replaceRange(text, start, end);
}

void Context::refreshSpelling()
{
    control_->recheckSpelling();
}

bool Context::getMisspelledWordAt(
    std::int32_t x, std::int32_t y, CAS::Text& word, std::uint32_t& start, std::uint32_t& end)
{
    return control_->getWordAtPoint(x, y, word, start, end);
}

CAS::Text Context::getText()
{
    return control_->getText();
}

void Context::setText(const CAS::Text& text)
{
    control_->setText(text);
}

std::uint32_t Context::getCharCount()
{
    return control_->getTextLength();
}

void Context::refreshAfterUndo()
{
    control_->refreshAfterUndo();
}

CAS::Text Context::getLinkAddress()
{
    return control_->getLinkAddress();
}

void Context::selectLink()
{
    control_->selectLink();
}

void Context::copyLink()
{
    control_->copyLinkAddress();
}

void Context::removeLink()
{
    control_->removeLink();
}

CAS::Text Context::getSelectionFontName()
{
    return control_->getSelectionFontName();
}

CharAtCaret Context::getCharAtCaret()
{
    return control_->getCharAtCaret();
}

void Context::replaceCharAtCaret(const CAS::Text& text)
{
    control_->replaceCharAtCaret(text);
}
