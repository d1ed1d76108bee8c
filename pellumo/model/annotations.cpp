/*
 * Reads and changes the annotations of a page through handles that are nothing but casts of their
 * dictionaries, so a handle has nothing to create or release. Setters announce the key they write
 * before and after the change, and the host is also told of additions and removals. Indexes come
 * from an AnnotOrder that the document keeps for each page, and which additions at the end and
 * removals keep up to date. The look of an annotation comes from a registered handler of its type
 * or else from its AP entry.
 */
#include "pellumo/api/limits.h"
#include "pellumo/core/errors.h"
#include "pellumo/core/notifications.h"
#include "pellumo/model/document.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"

// Annotations. The handle of an annotation is that of its dictionary.

namespace pellumo::model {
namespace {

CosObj annotsOf(PDPage page)
{
    return entryOf(page->dictionary, "Annots"_atom);
}

// Keyed by the dictionary of the page, so that several handles of a page share one order. The
// first call creates an empty one, which indexOf fills. The page needs a document.
AnnotOrder& orderOf(PDPage page)
{
    return page->document->annotOrders[page->dictionary];
}

void putEntry(PDAnnot annotation, Atom key, CosObj value)
{
    notifyAnnotWillChange(annotation, key);
    cos::putDictEntry(getAnnotCosObj(annotation), key, value);
    notifyAnnotDidChange(annotation, key, 0);
}

// Handlers aren't owned: a registered pointer has to stay valid as long as its type may be looked
// up. A second handler of a type replaces the first.
std::map<Atom, AnnotHandler*>& modelHandlers()
{
    static std::map<Atom, AnnotHandler*> registered;
    return registered;
}

}

PDAnnot annotFromCosObj(CosObj object)
{
    return reinterpret_cast<PDAnnot>(object);
}

CosObj getAnnotCosObj(PDAnnot annotation)
{
    return annotation ? reinterpret_cast<CosObj>(annotation) : cos::getNullObject();
}

PDAnnot getNullAnnot()
{
    return annotFromCosObj(cos::getNullObject());
}

bool isAnnotValid(PDAnnot annotation)
{
    return isDictionary(getAnnotCosObj(annotation));
}

bool annotsEqual(PDAnnot one, PDAnnot other)
{
    return getAnnotCosObj(one) == getAnnotCosObj(other);
}

std::int32_t getPageAnnotCount(PDPage page)
{
    return lengthOf(annotsOf(page));
}

PDAnnot getPageAnnot(PDPage page, std::int32_t index)
{
    if (index < 0 || index >= getPageAnnotCount(page))
        raiseError(errBadParameter, "no such annotation");
    return annotFromCosObj(cos::getArrayItem(annotsOf(page), index));
}

std::int32_t getPageAnnotIndex(PDPage page, PDAnnot annotation)
{
    return isAnnotValid(annotation) && page->document
        ? orderOf(page).indexOf(annotsOf(page), getAnnotCosObj(annotation))
        : -1;
}

void addPageAnnot(PDPage page, std::int32_t after, PDAnnot annotation)
{
    constexpr std::int32_t last = -2;
    CosObj annots = annotsOf(page);
    if (!isKind(annots, CosKind::array)) {
        annots = cos::newArray(page->document->cosDocument, true, 1);
        cos::putDictEntry(page->dictionary, "Annots"_atom, annots);
    }
    const std::int32_t count = cos::getArrayLength(annots);
    // after is the index of the annotation before the new one: -1 puts it first, and with 3
    // present 2 puts it last, as -2 does, while 3 gives index 4 and raises an error.
    const std::int32_t index = after == last ? count : after + 1;
    if (index < 0 || index > count)
        raiseError(errBadParameter, "no such annotation");
    cos::insertArrayItem(annots, index, getAnnotCosObj(annotation));
    // An insertion further in front shifts the others, which the order can't follow. It isn't
    // told, so its length no longer fits the array and the next indexOf reads it again.
    if (index == count)
        orderOf(page).added(getAnnotCosObj(annotation));
    hostNotifications().send(HostNotification::didAddAnnot, annotation, page);
}

// Only builds the dictionary, with P leading back to the page. The page doesn't list it until
// addPageAnnot puts it into Annots.
PDAnnot addNewAnnot(PDPage page, Atom subtype, FixedRect rect)
{
    const CosDoc document = page->document->cosDocument;
    const CosObj dictionary = cos::newDictionary(document, true, 8);
    cos::putDictEntry(dictionary, "Type"_atom, cos::newName(document, false, "Annot"_atom));
    cos::putDictEntry(dictionary, "Subtype"_atom, cos::newName(document, false, subtype));
    cos::putDictEntry(dictionary, "Rect"_atom, newRect(document, rect));
    cos::putDictEntry(dictionary, "P"_atom, page->dictionary);
    return annotFromCosObj(dictionary);
}

PDAnnot createPageAnnot(PDPage page, std::int32_t after, Atom subtype, FixedRect rect)
{
    const PDAnnot annotation = addNewAnnot(page, subtype, rect);
    addPageAnnot(page, after, annotation);
    return annotation;
}

void removePageAnnot(PDPage page, std::int32_t index)
{
    const PDAnnot annotation = getPageAnnot(page, index);
    hostNotifications().send(HostNotification::willRemoveAnnot, page, index);
    // Listeners may have changed the page.
    const std::int32_t present = getPageAnnotIndex(page, annotation);
    if (present < 0)
        return;
    cos::removeArrayItemAt(annotsOf(page), present);
    // The lookup above has matched the order with the array, so taking the annotation out of both
    // spares the next lookup a reading.
    orderOf(page).removed(getAnnotCosObj(annotation));
}

Atom getAnnotType(PDAnnot annotation)
{
    return nameOf(entryOf(getAnnotCosObj(annotation), "Subtype"_atom));
}

FixedRect getAnnotRect(PDAnnot annotation)
{
    FixedRect rect = rectOr(entryOf(getAnnotCosObj(annotation), "Rect"_atom), {});
    const auto shorten = [](Fixed& low, Fixed& high) {
        // Sides longer than maxSide shrink around their middle. The high edge takes the odd unit:
        // for an excess of 5, low goes up 2 and high down 3, which leaves exactly maxSide.
        const Fixed excess = std::max(high - low - maxSide, 0);
        low += excess / 2;
        high -= excess - excess / 2;
    };
    shorten(rect.left, rect.right);
    shorten(rect.bottom, rect.top);
    return rect;
}

void setAnnotRect(PDAnnot annotation, FixedRect rect)
{
    notifyAnnotWillChange(annotation, "Rect"_atom);
    putRect(getAnnotCosObj(annotation), "Rect"_atom, rect);
    notifyAnnotDidChange(annotation, "Rect"_atom, 0);
}

void setLinkAction(PDAnnot link, PDAction action)
{
    // A destination would hide the action.
    cos::removeDictEntry(getAnnotCosObj(link), "Dest"_atom);
    putEntry(link, "A"_atom, getActionCosObj(action));
}

void setLinkBorder(PDAnnot link, Fixed width)
{
    const CosDoc document = cos::getObjectDoc(getAnnotCosObj(link));
    const CosObj border = cos::newArray(document, false, 3);
    // The first two numbers are the radii of the corners, and 0 keeps them square.
    for (std::int32_t i = 0; const Fixed number : {0, 0, width})
        cos::putArrayItem(border, i++, cos::newFixed(document, false, number));
    putEntry(link, "Border"_atom, border);
}

std::uint32_t getAnnotFlags(PDAnnot annotation)
{
    return static_cast<std::uint32_t>(integerOr(entryOf(getAnnotCosObj(annotation), "F"_atom), 0));
}

void setAnnotFlags(PDAnnot annotation, std::uint32_t flags)
{
    const CosDoc document = cos::getObjectDoc(getAnnotCosObj(annotation));
    // The file holds a signed integer. With the top bit set it is negative, and getAnnotFlags
    // casts it back to the same flags.
    putEntry(
        annotation, "F"_atom, cos::newInteger(document, false, static_cast<std::int32_t>(flags)));
}

void notifyAnnotWillChange(PDAnnot annotation, Atom key)
{
    hostNotifications().send(HostNotification::willChangeAnnot, annotation, key);
}

void notifyAnnotDidChange(PDAnnot annotation, Atom key, std::int32_t)
{
    hostNotifications().send(HostNotification::didChangeAnnot, annotation, key);
}

void registerAnnotHandler(AnnotHandler* handler)
{
    modelHandlers()[handler->getType(handler)] = handler;
}

AnnotHandler* getAnnotHandlerByType(Atom subtype)
{
    const auto found = modelHandlers().find(subtype);
    return found == modelHandlers().end() ? nullptr : found->second;
}

CosObj getAnnotAppearance(PDAnnot annotation)
{
    constexpr std::int32_t asItIs = 1;
    if (getAnnotType(annotation) == internAtom("Popup")) // a window, which no file may draw
        return cos::getNullObject();
    AnnotHandler* const handler = getAnnotHandlerByType(getAnnotType(annotation));
    // A handler's answer is returned as it is, even if it is no stream, and AP isn't asked then.
    if (handler && handler->getAppearance)
        return handler->getAppearance(handler, annotation, nullptr, asItIs);
    const CosObj dictionary = getAnnotCosObj(annotation);
    CosObj appearance = entryOf(entryOf(dictionary, "AP"_atom), "N"_atom);
    // N may hold a dictionary of looks, one for each state, of which AS names the present one. If
    // AS names no stream there, the null object is returned.
    if (isDictionary(appearance))
        appearance = entryOf(appearance, nameOf(entryOf(dictionary, "AS"_atom)));
    return isKind(appearance, CosKind::stream) ? appearance : cos::getNullObject();
}

}
