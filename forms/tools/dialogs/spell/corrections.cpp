/*
 * Writes what the speller has corrected into the current field, which is kept in the state that
 * the record carries. Plain text arrives whole through ReplaceDomainText. Rich text is corrected
 * range by range in the state's buffer, whose markup is then written to the field. Both ways
 * divide again into a mirrored XFA form and ordinary widgets. Scripts can run during a write, so
 * fields are guarded and the context is held until it is over. ReplaceDomainText also drops the
 * buffer and the current text, so it has to come after the ranges.
 */
#include "forms/tools/dialogs/spell/corrections.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/fields/textedit/services/document_text_editor.h"
#include "forms/fields/undo/field_edit_undo.h"
#include "forms/host/tables/host_calls.h"
#include "forms/tools/dialogs/spell/spell_check_data.h"
#include "forms/tools/dialogs/spell/xfa_fields.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/node/node.h"

#include <algorithm>

namespace {

// The answer of the write; false when it fails.
template <class Write> bool tryWrite(Write write)
{
    // Stays false when an error ends the host call before the write has answered.
    bool isWritten = false;
    return !tryHost([&] { isWritten = guardCallback(write); }) && isWritten;
}

piDocumentContext* findLoadedContext(const SpellDomainRecord& record)
{
    return FindDocumentContext(PeluView.getPDFDocument(record.document), true);
}

// There are three ways to write: through the context of a form that renders dynamically, as markup
// while a buffer is loaded, or else as a plain value. The cast to CTextField relies on
// setCurrentAnnot, which loads a buffer for text fields alone.
bool ReplaceFieldText(const SpellDomainRecord& record, CPDField& field, const CAS::Text& text)
{
    // A path is the person's own choice, or none at all.
    if (field.getFlags() & (flagReadOnly | flagFileSelect))
        return false;
    const FieldGuard guard{field};
    bool isWritten = false;
    if (auto* context = findLoadedContext(record); context && context->needsDynamicRender(true)) {
        const XFANode node = field.getXFANode(true);
        isWritten = node && context->setFieldValue(field, node, xqString{text.utf8()});
    } else if (StateOf(record).getRichTextBuffer()) {
        isWritten = static_cast<CTextField&>(field).setRichValueFromText(text.handle());
    } else {
        isWritten = field.setValueFromText(text.handle());
    }
    // Scripts of the write may have removed the field, so the guard is asked before the field is
    // used again.
    if (isWritten && guard)
        field.regenerateAppearances({}, false);
    return isWritten;
}

bool ReplaceXFAFieldText(
    const SpellDomainRecord& record, const XFANode& node, const CAS::Text& text)
{
    if (IsXFAFieldLocked(node))
        return false;
    const xqString value{text.utf8()};
    // Its scripts may close the document.
    const xqRef<piDocumentContext> context = findLoadedContext(record);
    return context ? SetXFAFieldSpellValueAndRecalculate(*context, node, value)
                   : SetXFAFieldSpellValue(nullptr, node, value, true);
}

// The ranges of a rich text have already been written, so its widgets only have to be drawn anew;
// in a mirrored form it is enough that the node still exists.
bool replaceText(const SpellDomainRecord& record)
{
    const SpellCheckData& state = StateOf(record);
    const ViewDoc view = record.document;
    const bool isRich = state.getRichTextBuffer();
    const CAS::Text text = CAS::Text::fromTextHandle(record.replacementText);
    if (IsMirroredXFAForm(view)) {
        const XFANode node = state.getCurrentXFANode().resolve(view);
        return node && (isRich || ReplaceXFAFieldText(record, node, text));
    }

    CPDField* field = state.getCurrentAnnot().getField(view);
    if (!field)
        return false;
    const FieldGuard guard{*field};
    // Giving up the focus and the selection can end an edit and run its scripts, which may remove
    // the field.
    PeluView.clearFocusAnnot(PeluView.getPageView(view));
    PeluView.clearSelection(view, true);
    if (!guard)
        return false;
    if (!isRich)
        return ReplaceFieldText(record, *field, text);
    field->regenerateAppearances({}, false);
    return true;
}

// The record's range is replaced.
const DocumentTextEditor& correctBuffer(const SpellDomainRecord& record)
{
    // A negative start counts as 0, and an end before the start is moved up to it: 6 and 4 give
    // the empty range 6 to 6. An end of 0 becomes the length of replacementText, so 0 and 0 cover
    // that whole length.
    const auto start = static_cast<std::uint32_t>(std::max(record.rangeStart, 0));
    auto end = static_cast<std::uint32_t>(std::max({record.rangeEnd, record.rangeStart, 0}));
    if (end == 0)
        end = static_cast<std::uint32_t>(
            CAS::Text::fromTextHandle(record.replacementText).utf16Length());
    DocumentTextEditor& buffer = *StateOf(record).getRichTextBuffer();
    const CAS::Text text = buffer.getText();
    // The record counts in UTF-16 units, the buffer in characters: in "😀 teh" the word begins at
    // unit 3 but at character 2.
    buffer.replaceRange(CAS::Text::fromTextHandle(record.rangeText),
        CharIndexOfUnit(text.units(), start), CharIndexOfUnit(text.units(), end));
    return buffer;
}

// A field that is gone counts as done. So does a text that comes out the same, which is not
// written and so runs no scripts.
bool replaceXFARange(const SpellDomainRecord& record)
{
    const XFANode node = StateOf(record).getCurrentXFANode().resolve(record.document);
    if (!node)
        return true;
    const CAS::Text current = NewASTextFromXQString(GetXFAFieldSpellValue(node, true).text);
    const CAS::Text corrected = correctBuffer(record).getOwnXML();
    return corrected.compare(current) == 0 || ReplaceXFAFieldText(record, node, corrected);
}

bool replaceWidgetRange(const SpellDomainRecord& record)
{
    const CPDAnnotSpell& place = StateOf(record).getCurrentAnnot();
    auto* field = dynamic_cast<CTextField*>(place.getField(record.document));
    CWidget* widget = field ? field->findWidget(place.annotation) : nullptr;
    if (!widget)
        return true;
    const CAS::Text current = field->getValueKey(FormString::utf16).toText();
    const CAS::Text corrected = correctBuffer(record).getXML();
    if (corrected.compare(current) == 0)
        return true;
    // Created before the write but registered only once the field has accepted the text, so a
    // refused correction leaves no undo step.
    FieldEditUndo undo{FieldEdit::valueChange, widget, record.document};
    if (!ReplaceFieldText(record, *field, corrected))
        return false;
    undo.registerWithHost();
    return true;
}

}

std::uint16_t ReplaceDomainText(SpellDomainRecord* record)
{
    const bool isWritten
        = record->replacementText && tryWrite([&] { return replaceText(*record); });
    // Both are dropped after a failure too. With the buffer gone, a later range answers true and
    // changes nothing.
    StateOf(*record).dropRichTextBuffer();
    ClearCurrentText(*record);
    return isWritten;
}

std::uint16_t ReplaceDomainRichRange(SpellDomainRecord* record)
{
    // Without a buffer there is nothing to correct by range; plain text waits for
    // ReplaceDomainText. This is not reported as a failure.
    if (!StateOf(*record).getRichTextBuffer() || !record->replacementText || !record->rangeText)
        return true;
    return tryWrite([&] {
        return IsMirroredXFAForm(record->document) ? replaceXFARange(*record)
                                                   : replaceWidgetRange(*record);
    });
}
