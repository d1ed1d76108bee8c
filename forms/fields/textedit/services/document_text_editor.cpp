/*
 * Edits rich text that belongs to a document without opening an edit on a page. The handler holds
 * the styled text and the editor works on that same handler, so text set through one is read and
 * replaced through the other.
 */
#include "forms/fields/textedit/services/document_text_editor.h"

#include "forms/engine/markup/xhtml_out.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/appearance/fonts/document/font_services.h"
#include "forms/fields/textedit/editor/editor.h"
#include "forms/fields/textedit/text/text_handler.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/util/strings/engine_strings.h"

// The handler is declared before the editor in the class, so it exists when the editor takes its
// reference and is destroyed after it.
DocumentTextEditor::DocumentTextEditor(PDDoc document)
    : handler_(std::make_unique<PeluTextHandler>(
        &GetFontServiceForDocument(document, HasXFAForm(document))))
    , editor_(std::make_unique<PeluTextEditor>(*handler_, true))
{
    handler_->getStream().setContext(GetDocumentTextContext(document));
}

// Defined here because the header only forward-declares the two owned types, which must be
// complete for deletion.
DocumentTextEditor::~DocumentTextEditor() = default;

void DocumentTextEditor::setText(const TextEditAttrs& style, const CAS::Text& text)
{
    handler_->applyStyle(style, true);
    handler_->setText(xqString{text.utf8()});
}

CAS::Text DocumentTextEditor::getText() const
{
    return editor_->getFieldText();
}

CAS::Text DocumentTextEditor::getXML() const
{
    return editor_->getValueAsXML();
}

CAS::Text DocumentTextEditor::getOwnXML() const
{
    xqTextAttr said = handler_->getBaseAttr();
    // A copy is completed, so the handler's own base attributes stay as they are.
    said.inheritFrom(GetScratchTextAttr(true));
    xqMarkupXHTMLOut writer(nullptr, MeasureUnit::point, &said);
    handler_->getStream().writeMarkup(writer);
    return NewASTextFromXQString(writer.getResult());
}

void DocumentTextEditor::replaceRange(const CAS::Text& text, std::uint32_t start, std::uint32_t end)
{
    editor_->replaceRange(text, start, end);
}

std::unique_ptr<DocumentTextEditor> CreateDocumentTextEditor(PDDoc document)
{
    return std::make_unique<DocumentTextEditor>(document);
}
