/*
 * Keeps the speller's place in a document and gets the text of the field there. Making a widget
 * current marks it as visited and, for a rich text field, loads its value into an editor buffer;
 * from then on the buffer is the source of the text. The page's annotations are fetched once and
 * then stepped through until a reset. The free functions decide which fields are checked, manage
 * the record's current text and store an open edit before values are read.
 */
#include "forms/tools/dialogs/spell/spell_check_data.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_form/xfa_entries.h"
#include "forms/fields/appearance/text/field_text.h"
#include "forms/fields/appearance/text/xfa_field_text.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/textedit/services/document_text_editor.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/dom/node/node.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

// The type is tested first because the flag bits of a PDF field mean different things for
// different types.
bool hasRichText(CPDField& field)
{
    return field.getType() == "Tx"_atom && (field.getFlags() & flagRichText);
}

// The display text of the first selected option counts, not its export value. With the options
// (frst) and [(exprt) (shwn)], index 1 gives "shwn"; index 7 is out of range, so the stored value
// is used.
FormString getComboBoxText(CChoiceBasedField& field, FormString::Kind kind)
{
    if (const auto selected = field.getSelectedIndices(); selected && !selected->empty()) {
        const ChoiceOptionList list = field.buildOptionList(kind);
        if (selected->front() < list.options.size())
            return list.options[selected->front()].display;
    }
    return field.getValueKey(kind);
}

}

CPDField* CPDAnnotSpell::getField(ViewDoc view) const
{
    if (!annotation || IsNull(PDModel.getAnnotCosObj(annotation)))
        return nullptr;
    return GetFieldFromAnnot(annotation, PeluView.getPDFDocument(view));
}

// The notification carries this object's address, which is why the class cannot be copied. The
// destructor has to pass the same values to take it back.
SpellCheckData::SpellCheckData(SpellDomainRecord& record)
    : record_(record)
{
    PeluView.registerNotification(
        HostNotification::willCloseDoc, extensionID, hostCallback<onDocNotification>(), this);
}

SpellCheckData::~SpellCheckData()
{
    PeluView.unregisterNotification(
        HostNotification::willCloseDoc, extensionID, hostCallback<onDocNotification>(), this);
}

// The buffer must go before its document does. Without a buffer bufferDocument_ is null and the
// state is left alone.
void SpellCheckData::onDocNotification(PDDoc closing, void* data)
{
    if (auto& state = *static_cast<SpellCheckData*>(data); closing == state.bufferDocument_)
        state.reset();
}

// With the lists gone, the next step of a walk fetches them anew for the record's page.
void SpellCheckData::reset()
{
    page = -1;
    currentAnnot_ = {};
    visitedAnnots_.clear();
    pageAnnots_.reset();
    pageAnnotCount_ = nextAnnot_ = 0;
    currentXFANode_ = {};
    visitedXFAFields_.clear();
    pageXFAFields_.reset();
    nextXFAField_ = 0;
    dropRichTextBuffer();
}

// The editor is created once per document and reused for the fields that follow; setText puts in
// the new content.
void SpellCheckData::loadRichTextBuffer(const TextEditAttrs& style, const CAS::Text& value)
{
    if (const PDDoc document = PeluView.getPDFDocument(record_.document);
        document != bufferDocument_) {
        buffer_ = CreateDocumentTextEditor(document);
        bufferDocument_ = document;
    }
    buffer_->setText(style, value);
}

void SpellCheckData::dropRichTextBuffer()
{
    buffer_.reset();
    bufferDocument_ = nullptr;
}

// Needs a loaded buffer.
FormString SpellCheckData::getBufferText(FormString::Kind kind) const
{
    return FormString::fromText(buffer_->getText().handle()).as(kind);
}

// The list is fetched at the first call after a reset. Without a page view, or with a negative
// page, the count stays 0 and the answer is null.
PDAnnot SpellCheckData::nextWidgetOnPage()
{
    if (const PageView pageView = PeluView.getPageView(record_.document);
        !pageAnnots_ && record_.page >= 0 && pageView) {
        PDAnnot* annotations = nullptr;
        pageAnnotCount_ = PeluViewUserInterface.getPageAnnots(pageView, record_.page, &annotations);
        pageAnnots_.reset(annotations);
    }
    while (nextAnnot_ < pageAnnotCount_) {
        const PDAnnot annotation = pageAnnots_[nextAnnot_++];
        if (PDModel.getAnnotType(annotation) == "Widget"_atom)
            return annotation;
    }
    return nullptr;
}

// Compared by the annotation's Cos object, the same key that setCurrentAnnot stores.
bool SpellCheckData::isAnnotVisited(PDAnnot annotation) const
{
    return visitedAnnots_.contains(PDModel.getAnnotCosObj(annotation));
}

// Leaves a buffer behind only for a rich text field whose widget is found, so callers can take a
// null buffer to mean plain text.
void SpellCheckData::setCurrentAnnot(PDAnnot annotation)
{
    currentAnnot_ = {annotation};
    visitedAnnots_.insert(PDModel.getAnnotCosObj(annotation));
    CPDField* field = currentAnnot_.getField(record_.document);
    CWidget* widget = field && hasRichText(*field) ? field->findWidget(annotation) : nullptr;
    if (!widget)
        return dropRichTextBuffer();

    TextEditAttrs style;
    GetFieldTextAttrs(*widget, style);
    // Attributes from the XFA node are applied after those of the widget, to the same style.
    if (const XFANode node = field->getXFANode(true))
        GetXFAFieldTextAttrs(field->getDocument(), node, style, false);
    loadRichTextBuffer(style, field->getValueKey(FormString::utf16).toText());
}

// The buffer is not matched against the field: it has to hold this very field, or be dropped
// before another one is asked for.
FormString SpellCheckData::getFieldText(CPDField& field, FormString::Kind kind) const
{
    if (field.getType() == "ComboBox"_atom)
        return getComboBoxText(static_cast<CChoiceBasedField&>(field), kind);
    return buffer_ ? getBufferText(kind) : field.getValueKey(kind);
}

CAS::Text SpellCheckData::getCurrentText() const
{
    CPDField* field = currentAnnot_.getField(record_.document);
    return field ? getFieldText(*field, FormString::utf16).toText() : CAS::Text{};
}

// The new handle is released into the record first; the old one is then owned by a temporary and
// cleared. A null handle on either side stands for no text.
void SetCurrentText(SpellDomainRecord& record, CAS::Text text)
{
    CAS::Text::own(std::exchange(record.currentText, text.release())).clear();
}

void ClearCurrentText(SpellDomainRecord& record)
{
    SetCurrentText(record, CAS::Text::own(nullptr));
}

// A combo box counts only if text can be typed into it. Unlike a text field it is offered even
// when read-only; ReplaceFieldText then refuses the correction.
bool IsSpellCheckableField(CPDField* field)
{
    if (!field || (field->getFlags() & (flagPassword | flagDoNotSpellCheck)))
        return false;
    if (field->getType() == "Tx"_atom)
        return !(field->getFlags() & flagReadOnly);
    return field->getType() == "ComboBox"_atom && (field->getFlags() & flagEdit);
}

// Rich text is loaded into a scratch state, because markup such as "<p/>" is not blank as a string
// and yet has no characters.
bool HasSpellCheckText(SpellDomainRecord& record, const SpellCheckData& state, PDAnnot annotation)
{
    CPDField* field = CPDAnnotSpell{annotation}.getField(record.document);
    if (!field || state.getFieldText(*field, FormString::utf16).isBlank())
        return false;
    if (!hasRichText(*field))
        return true;
    SpellCheckData scratch{record};
    scratch.setCurrentAnnot(annotation);
    return !scratch.getCurrentText().isEmpty();
}

bool IsMirroredXFAForm(ViewDoc view)
{
    return XFAUsesZazoFormLayout(PeluView.getPDFDocument(view));
}

bool IsTextBeingEdited(ViewDoc view)
{
    return PeluView.getSelectionType(view) == GetTextSelectionType();
}

// Storing the edit can run scripts, so fields have to be looked up again afterwards.
void CommitOpenEdit(ViewDoc view)
{
    if (IsMirroredXFAForm(view))
        FindDocumentContextForView(view)->rendering().endFieldEditing();
    if (IsTextBeingEdited(view))
        PeluView.clearSelection(view, true);
}
