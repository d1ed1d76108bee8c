/*
 * Keeps the edit handlers of the field types in one list for the whole process and calls into
 * them. RegisterFieldEditHandlers fills the list, FindFieldEditHandler looks a type up, and the
 * two callers below take what it found, null included. Where a handler leaves out a callback, the
 * page view answers for the focus, and the begin of an edit does nothing.
 */
#include "forms/fields/base/field_edit_handler.h"

#include "forms/fields/base/field.h"
#include "forms/fields/base/field_edit_handlers.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/xfa/dom/queries/node_paths.h"

#include <vector>

namespace {

std::vector<const FieldEditHandler*>& registeredHandlers()
{
    // Built on the first call, so a registration finds the list ready however early it comes.
    static std::vector<const FieldEditHandler*> handlers;
    return handlers;
}

}

void RegisterFieldEditHandler(const FieldEditHandler& handler)
{
    // Erasing first keeps one handler for a type, so the first match in FindFieldEditHandler is
    // the only one.
    std::erase_if(registeredHandlers(),
        [&](const FieldEditHandler* other) { return other->getType() == handler.getType(); });
    registeredHandlers().push_back(&handler);
}

const FieldEditHandler* FindFieldEditHandler(Atom fieldType)
{
    for (const FieldEditHandler* handler : registeredHandlers())
        if (handler->getType() == fieldType)
            return handler;
    return nullptr;
}

bool IsWidgetFocused(const FieldEditHandler* handler, PDAnnot annotation, PageView pageView)
{
    if (!pageView)
        return false;
    return handler && handler->isFocused ? handler->isFocused(annotation, pageView)
                                         : PeluView.isFocusAnnot(pageView, annotation);
}

void InvokeBeginEdit(const FieldEditHandler* handler, PDAnnot annotation, PageView pageView,
    const FocusRecord* focus)
{
    if (pageView && handler && handler->beginEdit)
        handler->beginEdit(annotation, pageView, focus);
}

void RegisterFieldEditHandlers()
{
    InitTextSelectionServer();
    RegisterTextEditHandler();
    RegisterComboEditHandler();
    RegisterListBoxEditHandler();
    RegisterButtonEditHandler();
    RegisterRadioButtonEditHandler();
    RegisterCheckBoxEditHandler();
    RegisterSignatureEditHandler();
    // Comes after the text handler, which it copies.
    RegisterBarcodeEditHandler();
}

bool IsDateTimeField(CPDField* field)
{
    // The node is asked for with `create` set, so the question itself may make it.
    return field
        && GetXFATag(PeekXFAChoice(field->getXFANode(true), XFATag::ui)) == XFATag::dateTimeEdit;
}
