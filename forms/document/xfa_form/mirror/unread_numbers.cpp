/*
 * Walks the fields of a document's XFA form, gathers the numeric ones whose bound data hold a text
 * that doesn't read as a number, and names them together in one note. Nothing in the form is
 * changed, and without a form or such a field it returns before a message is built.
 */
#include "forms/document/xfa_form/mirror/unread_numbers.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/queries/captions.h"

void TellOfUnreadXFANumbers(PDDoc document)
{
    piDocumentContext* context = FindDocumentContext(document);
    XFAFormModelImpl* form = context ? GetXFAFormModel(context->getAppModel()) : nullptr;
    if (!form)
        return;
    std::vector<XFAOwnValue> unread;
    const XFAFormNodes nodes(*form);
    for (const XFANode& field : nodes.getFields()) {
        const XFANodeImpl* content = PeekXFAValueContent(*field);
        auto* data = IsXFANumeric(content)
            ? castObject<XFADataValueImpl>(GetXFABoundData(field.get()))
            : nullptr;
        // Stays empty for a field that isn't numeric or has no data object, so the one test below
        // skips it together with fields left blank. IsXFANumber gets its content only once the
        // numeric test has passed.
        const xqString value = data ? data->getValue().trimBlank() : xqString();
        if (value.isEmpty() || IsXFANumber(*content, value))
            continue;
        const xqString caption = GetNodeCaptionText(field);
        unread.push_back(
            {NewASTextFromXQString(caption.isEmpty() ? xqString(field->getName()) : caption),
                NewASTextFromXQString(value)});
    }
    if (unread.empty())
        return;
    CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/ImportData/UnreadNumbers");
    message.replaceCString("%1", CAS::Text::fromUTF8(ListXFAValues(unread)));
    ShowNoteText(PeluView.findViewDoc(document), message);
}
