/*
 * Creates and reads actions, and carries actions and annotations from one document to another.
 * Copying asks the handler registered for the type; if that has a copy function, its data goes
 * into the copy, otherwise the object goes into a new document that the copy owns. Pasting follows
 * whichever way the copy was made and leaves the copy intact, so it can be pasted again. Each copy
 * must in the end go to its destroy function, which frees either kind.
 */
#include "pellumo/core/errors.h"
#include "pellumo/model/document.h"
#include "pellumo/model/model.h"
#include "pellumo/model/object_transfer.h"
#include "pellumo/model/reading.h"

#include <map>
#include <memory>

// Actions, and copies of actions and annotations. The handle of an action is that of its
// dictionary; a destination in its place is an array or a name.

// A copy is either the data of the handler that made it, or a dictionary in a document of its own.
struct ActionClipboardRecord {
    // Set only if the handler made the data. Then the document and object stay null; otherwise
    // handler and data do.
    ActionHandler* handler = nullptr;
    void* data = nullptr;
    CosDoc ownDocument = nullptr;
    CosObj object = nullptr;
};

struct PDAnnotCopyRecord {
    AnnotHandler* handler = nullptr;
    void* data = nullptr;
    CosDoc ownDocument = nullptr;
    CosObj object = nullptr;
};

namespace pellumo::model {
namespace {

std::map<Atom, ActionHandler*>& handlers()
{
    static std::map<Atom, ActionHandler*> registered;
    return registered;
}

// A destination has no dictionary, but its type is GoTo, so the handler for GoTo is found for it
// too.
ActionHandler* handlerOf(PDAction action)
{
    const auto found = handlers().find(getActionType(action));
    return found == handlers().end() ? nullptr : found->second;
}

// With a document of its own the copy no longer depends on the source, which may be closed before
// pasting.
CosObj copyOut(CosObj object, CosDoc& ownDocument)
{
    ownDocument = cos::newDocument();
    return ObjectTransfer{ownDocument}.copy(object);
}

// Serves both kinds of record, since their members have the same names. Null is allowed, and a
// handler without destroyData keeps charge of its data.
template <class Copy> void destroyCopy(Copy* copy)
{
    if (!copy)
        return;
    if (copy->handler && copy->handler->destroyData)
        copy->handler->destroyData(copy->handler, copy->data);
    if (copy->ownDocument)
        cos::closeDocument(copy->ownDocument);
    delete copy;
}

// Keeps the size: a rectangle 40 wide and 20 high around (100, 100) gets left 80, top 110, right
// 120 and bottom 90.
FixedRect movedTo(const FixedPoint& centre, const FixedRect& rect)
{
    const Fixed halfWidth = (rect.right - rect.left) / 2;
    const Fixed halfHeight = (rect.top - rect.bottom) / 2;
    return {
        centre.x - halfWidth, centre.y + halfHeight, centre.x + halfWidth, centre.y - halfHeight};
}

}

PDAction newAction(PDDoc document, Atom type)
{
    const CosDoc objects = document->cosDocument;
    const CosObj dictionary = cos::newDictionary(objects, true, 3);
    cos::putDictEntry(dictionary, "Type"_atom, cos::newName(objects, false, "Action"_atom));
    cos::putDictEntry(dictionary, "S"_atom, cos::newName(objects, false, type));
    return actionFromCosObj(dictionary);
}

PDAction newActionFromDest(PDDoc document, CosObj destination)
{
    // No destination gives the null action, which isActionValid refuses, and not a GoTo that leads
    // nowhere.
    if (isNull(destination))
        return actionFromCosObj(destination);
    const PDAction action = newAction(document, "GoTo"_atom);
    cos::putDictEntry(getActionCosObj(action), "D"_atom, destination);
    return action;
}

// Builds [page /XYZ left top zoom]. Only the upper left corner of the area counts; its right and
// bottom are not used.
CosObj newViewDest(PDPage page, FixedRect area, Fixed zoom)
{
    const CosDoc document = page->document->cosDocument;
    const CosObj destination = cos::newArray(document, false, 5);
    cos::putArrayItem(destination, 0, page->dictionary);
    cos::putArrayItem(destination, 1, cos::newName(document, false, "XYZ"_atom));
    for (std::int32_t i = 2; const Fixed number : {area.left, area.top, zoom})
        cos::putArrayItem(destination, i++, cos::newFixed(document, false, number));
    return destination;
}

PDAction actionFromCosObj(CosObj object)
{
    return reinterpret_cast<PDAction>(object);
}

// A null handle and the null object both come out as the null object, so callers need only one
// test.
CosObj getActionCosObj(PDAction action)
{
    return action ? reinterpret_cast<CosObj>(action) : cos::getNullObject();
}

bool isActionValid(PDAction action)
{
    return !isNull(getActionCosObj(action));
}

// A dictionary names its type in S. Whatever else isn't null counts as a destination, and so as
// GoTo.
Atom getActionType(PDAction action)
{
    const CosObj object = getActionCosObj(action);
    return isDictionary(object) ? nameOf(entryOf(object, "S"_atom))
        : isNull(object)        ? Atom::none
                                : "GoTo"_atom;
}

// The new handler takes the place before the old one is destroyed, so the map doesn't hold a dead
// one meanwhile. Copies keep a plain pointer to their handler, so those made by the old one must
// be destroyed before this.
void registerActionHandler(ActionHandler* handler)
{
    ActionHandler*& present = handlers()[handler->getType(handler)];
    if (ActionHandler* const old = std::exchange(present, handler); old && old->destroy)
        old->destroy(old);
}

void destroyActionHandlers()
{
    // The map is emptied first, so a handler that looks something up while it is destroyed finds
    // none of the others. Copies that handlers made have to be gone by now.
    for (const auto& [type, handler] : std::exchange(handlers(), {}))
        if (handler->destroy)
            handler->destroy(handler);
}

// The handler's answer counts alone if it gives one; otherwise any action but null can be copied.
bool canCopyAction(PDAction action)
{
    ActionHandler* const handler = handlerOf(action);
    return handler && handler->canCopy ? handler->canCopy(handler, action) : isActionValid(action);
}

ActionClipboard copyAction(PDAction action)
{
    if (!canCopyAction(action))
        return nullptr;
    auto copy = std::make_unique<ActionClipboardRecord>();
    ActionHandler* const handler = handlerOf(action);
    if (handler && handler->copy) {
        copy->handler = handler;
        copy->data = handler->copy(handler, action);
        // No data means that the handler couldn't copy; the record is then freed here and the
        // caller gets null.
        return copy->data ? copy.release() : nullptr;
    }
    // Also the way for a handler without a copy function. The record then names no handler, so
    // pasting doesn't ask it either.
    copy->object = copyOut(getActionCosObj(action), copy->ownDocument);
    return copy.release();
}

bool canPasteAction(PDDoc document, ActionClipboard copy)
{
    if (!copy)
        return false;
    ActionHandler* const handler = copy->handler;
    return !handler || !handler->canPaste || handler->canPaste(handler, document, copy->data);
}

PDAction pasteAction(PDDoc document, ActionClipboard copy)
{
    // Refusal raises an error here, while pasteAnnot answers it with the null annotation.
    if (!canPasteAction(document, copy))
        raiseError(errBadParameter, "the action can't be pasted here");
    // Called without a test, so a handler that has copy must have paste as well.
    if (copy->handler)
        return copy->handler->paste(copy->handler, document, copy->data);
    return actionFromCosObj(ObjectTransfer{document->cosDocument}.copy(copy->object));
}

void destroyActionCopy(ActionClipboard copy)
{
    destroyCopy(copy);
}

bool canCopyAnnot(PDPage page, PDAnnot annotation)
{
    AnnotHandler* const handler = getAnnotHandlerByType(getAnnotType(annotation));
    return handler && handler->canCopy ? handler->canCopy(handler, page, annotation)
                                       : isAnnotValid(annotation);
}

// Works as copyAction does, but the handler is found by the annotation's type and is also given
// the page.
PDAnnotCopy copyAnnot(PDPage page, PDAnnot annotation)
{
    if (!canCopyAnnot(page, annotation))
        return nullptr;
    auto copy = std::make_unique<PDAnnotCopyRecord>();
    AnnotHandler* const handler = getAnnotHandlerByType(getAnnotType(annotation));
    if (handler && handler->copy) {
        copy->handler = handler;
        copy->data = handler->copy(handler, page, annotation);
        return copy->data ? copy.release() : nullptr;
    }
    copy->object = copyOut(getAnnotCosObj(annotation), copy->ownDocument);
    return copy.release();
}

bool canPasteAnnot(PDPage page, const FixedPoint* centre, PDAnnotCopy copy)
{
    if (!copy)
        return false;
    AnnotHandler* const handler = copy->handler;
    return !handler || !handler->canPaste || handler->canPaste(handler, page, centre, copy->data);
}

PDAnnot pasteAnnot(PDPage page, const FixedPoint* centre, PDAnnotCopy copy)
{
    constexpr std::int32_t last = -2;
    // Covers a null copy too, which canPasteAnnot refuses.
    if (!canPasteAnnot(page, centre, copy))
        return getNullAnnot();
    // The handler does the whole work, including adding to the page and placing around the centre;
    // none of the steps below are done for it.
    if (copy->handler)
        return copy->handler->paste(copy->handler, page, centre, copy->data);
    const CosDoc document = page->document->cosDocument;
    const CosObj pasted = ObjectTransfer{document}.copy(copy->object);
    // It is nobody's reply any more, and has a name of its own again when somebody gives it one.
    for (const Atom key : {"IRT"_atom, "RT"_atom, "Popup"_atom, "NM"_atom})
        cos::removeDictEntry(pasted, key);
    // The entry must name the page that gets the annotation, not the one it was copied from.
    cos::putDictEntry(pasted, "P"_atom, page->dictionary);
    const PDAnnot annotation = annotFromCosObj(pasted);
    // Without a centre the annotation keeps the rectangle it had on its old page.
    if (centre)
        cos::putDictEntry(
            pasted, "Rect"_atom, newRect(document, movedTo(*centre, getAnnotRect(annotation))));
    // Added last, when the entries and the rectangle are final.
    addPageAnnot(page, last, annotation);
    return annotation;
}

void destroyAnnotCopy(PDAnnotCopy copy)
{
    destroyCopy(copy);
}

}
