/*
 * Hands out shared page records, changes the list of pages, and reads and writes what a page says
 * of itself. Functions that add or delete pages check their arguments, announce the change, alter
 * the PageTree and then report it, so a bad index raises an error before any listener hears of it.
 * Boxes, resources and rotation are read through the ancestors but written to the page alone, so
 * other pages that inherit them are not touched.
 */
#include "pellumo/content/elements.h"
#include "pellumo/content/page_contents.h"
#include "pellumo/core/errors.h"
#include "pellumo/core/notifications.h"
#include "pellumo/model/document.h"
#include "pellumo/model/model.h"
#include "pellumo/model/object_transfer.h"
#include "pellumo/model/reading.h"

namespace pellumo::model {
namespace {

// In the order left, top, right, bottom: 612 by 792 points, for a page with no usable media box of
// its own or inherited.
constexpr FixedRect letterPaper{0, fixedFromInt(792), fixedFromInt(612), 0};

// A dictionary has one record at a time, so acquiring a page twice gives the same pointer. Each
// call adds a reference that releasePage has to give back.
PDPage hold(PDDoc document, CosObj dictionary)
{
    PDPage& page = document->heldPages[dictionary];
    if (!page)
        page = new PDPageRecord{document, dictionary};
    ++page->references;
    return page;
}

void looksDifferent(PDPage page)
{
    hostNotifications().send(
        HostNotification::didChangePages, page->document, std::int32_t{pagesLookDifferent});
}

void checkPlace(PDDoc document, std::int32_t after)
{
    // -1 is allowed and means before the first page.
    if (after < -1 || after >= getPageCount(document))
        raiseError(errBadParameter, "no such page");
}

// Everything but its place in the tree; what it inherits there becomes its own.
void copyPage(ObjectTransfer& transfer, CosObj source, CosObj copy)
{
    // These four come first, so that the pass below finds them present and skips them. Without
    // this the copy would take on what its new ancestors say, or lose the value.
    for (const Atom key : {"Resources"_atom, "MediaBox"_atom, "CropBox"_atom, "Rotate"_atom})
        if (const CosObj value = inheritedEntry(source, key); !isNull(value))
            cos::putDictEntry(copy, key, transfer.copy(value));
    visitEntries(source, [&](Atom key, CosObj value) {
        // The structure tree stays behind, and with it the page's number in it.
        if (key != "Parent"_atom && key != "StructParents"_atom && !cos::dictHasKey(copy, key))
            cos::putDictEntry(copy, key, transfer.copy(value));
    });
}

}

std::int32_t getPageCount(PDDoc document)
{
    return static_cast<std::int32_t>(document->pages.pages(document->cosDocument).size());
}

PDPage acquirePage(PDDoc document, std::int32_t index)
{
    const auto& pages = document->pages.pages(document->cosDocument);
    if (index < 0 || index >= std::ssize(pages))
        raiseError(errBadParameter, "no such page");
    return hold(document, pages[static_cast<std::size_t>(index)]);
}

void retainPage(PDPage page)
{
    ++page->references;
}

void releasePage(PDPage page)
{
    // Null is accepted, and nothing more happens while others hold the record.
    if (!page || --page->references > 0)
        return;
    // The table must forget the record before it is deleted, or hold would hand out a dangling
    // pointer.
    if (page->document)
        page->document->heldPages.erase(page->dictionary);
    delete page;
}

PDPage createPage(PDDoc document, std::int32_t after, FixedRect mediaBox)
{
    checkPlace(document, after);
    const CosDoc objects = document->cosDocument;
    const CosObj page = cos::newDictionary(objects, true, 5);
    cos::putDictEntry(page, "Type"_atom, cos::newName(objects, false, "Page"_atom));
    cos::putDictEntry(page, "MediaBox"_atom, newRect(objects, mediaBox));
    cos::putDictEntry(page, "Resources"_atom, cos::newDictionary(objects, false, 0));
    // Listeners hear of the page before it is in the tree. The null source tells them that it
    // comes from no other document.
    hostNotifications().send(HostNotification::willInsertPages, document, after, PDDoc{});
    hostNotifications().send(HostNotification::willChangePages, document);
    document->pages.insert(objects, after, {page});
    hostNotifications().send(HostNotification::didInsertPages, document, after, PDDoc{},
        std::int32_t{0}, std::int32_t{0}, std::int32_t{0});
    hostNotifications().send(
        HostNotification::didChangePages, document, std::int32_t{pagesInserted});
    // The new page comes back held, so the caller has to release it.
    return hold(document, page);
}

void insertPages(
    PDDoc document, std::int32_t after, PDDoc source, std::int32_t first, std::int32_t last)
{
    checkPlace(document, after);
    if (first < 0 || last >= getPageCount(source) || first > last)
        raiseError(errBadParameter, "no such pages");
    hostNotifications().send(HostNotification::willInsertPages, document, after, source);
    hostNotifications().send(HostNotification::willChangePages, document);
    const CosDoc objects = document->cosDocument;
    const auto& all = source->pages.pages(source->cosDocument);
    // Both ends are included: 2 to 4 makes three pages.
    const std::vector<CosObj> originals{all.begin() + first, all.begin() + last + 1};
    ObjectTransfer transfer{objects};
    std::vector<CosObj> copies;
    // All are known before any is filled: what one page says of another still holds.
    for (const CosObj original : originals) {
        copies.push_back(cos::newDictionary(objects, true, 8));
        transfer.map(original, copies.back());
    }
    for (std::size_t i = 0; i < copies.size(); ++i)
        copyPage(transfer, originals[i], copies[i]);
    // The copies enter the tree when they are complete; insert gives them the Parent that copyPage
    // left out.
    document->pages.insert(objects, after, copies);
    hostNotifications().send(
        HostNotification::didInsertPages, document, after, source, first, last, std::int32_t{0});
    hostNotifications().send(
        HostNotification::didChangePages, document, std::int32_t{pagesInserted});
}

// What the page has may have been put to other use. The rest goes after it.
static void releaseEntries(CosObj page)
{
    visitEntries(page, [&](Atom key, CosObj value) {
        // The node above still serves the remaining pages, so it must not be released with this
        // one.
        if (key == "Parent"_atom)
            return;
        cos::removeDictEntry(page, key);
        cos::releaseObject(value);
    });
}

void deletePages(PDDoc document, std::int32_t first, std::int32_t last)
{
    if (first < 0 || last >= getPageCount(document) || first > last)
        raiseError(errBadParameter, "no such pages");
    hostNotifications().send(HostNotification::willDeletePages, document, first, last);
    hostNotifications().send(HostNotification::willChangePages, document);
    const auto& all = document->pages.pages(document->cosDocument);
    // A copy, because remove cuts these pages out of the list that the reference leads to.
    const std::vector<CosObj> deleted{all.begin() + first, all.begin() + last + 1};
    document->pages.remove(document->cosDocument, first, last);
    // The pages have left the tree by now. What is stored under a page's dictionary goes first,
    // then its entries, and the dictionary last, since the steps before still need it.
    for (const CosObj page : deleted) {
        content::forgetPageContent(document, page);
        document->annotOrders.erase(page);
        releaseEntries(page);
        cos::destroyObject(page);
    }
    hostNotifications().send(
        HostNotification::didDeletePages, document, first, last, std::int32_t{0});
    hostNotifications().send(
        HostNotification::didChangePages, document, std::int32_t{pagesDeleted});
}

// Gives -1 for what is no dictionary, belongs to no open document or is not among its pages.
std::int32_t pageFromCosObj(CosObj object)
{
    const PDDoc document
        = isDictionary(object) ? docFromCosDoc(cos::getObjectDoc(object)) : nullptr;
    return document ? document->pages.indexOf(document->cosDocument, object) : -1;
}

CosObj getPageCosObj(PDPage page)
{
    return page->dictionary;
}

PDDoc getPageDoc(PDPage page)
{
    return page->document;
}

std::int32_t getPageNumber(PDPage page)
{
    return pageFromCosObj(page->dictionary);
}

FixedRect getMediaBox(PDPage page)
{
    return rectOr(inheritedEntry(page->dictionary, "MediaBox"_atom), letterPaper);
}

FixedRect getCropBox(PDPage page)
{
    const FixedRect media = getMediaBox(page);
    const FixedRect crop = rectOr(inheritedEntry(page->dictionary, "CropBox"_atom), media);
    // The crop box is cut to the media box: 100 to 700 across on a page 612 wide leaves 100 to
    // 612. If nothing is left, as with a crop box beside the page, the whole media box is used.
    const FixedRect shown{std::max(media.left, crop.left), std::min(media.top, crop.top),
        std::min(media.right, crop.right), std::max(media.bottom, crop.bottom)};
    return shown.left < shown.right && shown.bottom < shown.top ? shown : media;
}

void setMediaBox(PDPage page, FixedRect box)
{
    putRect(page->dictionary, "MediaBox"_atom, box);
    looksDifferent(page);
}

void setCropBox(PDPage page, FixedRect box)
{
    putRect(page->dictionary, "CropBox"_atom, box);
    looksDifferent(page);
}

// The extent of what is drawn, not of the paper. Contents is taken from the page alone, Resources
// from its ancestors as well.
FixedRect getPageBounds(PDPage page)
{
    const content::Content content{entryOf(page->dictionary, "Contents"_atom),
        inheritedEntry(page->dictionary, "Resources"_atom)};
    return content.box().toFixed();
}

CosObj getPageResources(PDPage page)
{
    return inheritedEntry(page->dictionary, "Resources"_atom);
}

std::int32_t getPageRotate(PDPage page)
{
    const std::int32_t degrees = integerOr(inheritedEntry(page->dictionary, "Rotate"_atom), 0);
    // Brings any value to 0, 90, 180 or 270, which getPageDefaultMatrix relies on: -90 gives 270,
    // 450 gives 90, and 100 is rounded down to 90.
    return (degrees % 360 + 360) % 360 / 90 * 90;
}

// Turns the page as it is shown and moves the corner that ends up at the lower left to the origin.
// At 90 degrees x becomes y - bottom and y becomes right - x, so on an uncropped page of 612 by
// 792 the point (612, 0) goes to (0, 0).
FixedMatrix getPageDefaultMatrix(PDPage page)
{
    const FixedRect crop = getCropBox(page);
    // The smallest integer has no positive counterpart, so it is raised by one before the sign
    // changes.
    const auto minus = [](Fixed value) { return -std::max(value, -INT32_MAX); };
    switch (getPageRotate(page)) {
    case 90:
        return {0, -fixedOne, fixedOne, 0, minus(crop.bottom), crop.right};
    case 180:
        return {-fixedOne, 0, 0, -fixedOne, crop.right, crop.top};
    case 270:
        return {0, fixedOne, -fixedOne, 0, crop.top, minus(crop.left)};
    default:
        return {fixedOne, 0, 0, fixedOne, minus(crop.left), minus(crop.bottom)};
    }
}

// Stored as given; getPageRotate brings it into range when it is read.
void setPageRotate(PDPage page, std::int32_t degrees)
{
    cos::putDictEntry(page->dictionary, "Rotate"_atom,
        cos::newInteger(page->document->cosDocument, false, degrees));
    looksDifferent(page);
}

Atom getPageTabOrder(PDPage page)
{
    return nameOf(entryOf(page->dictionary, "Tabs"_atom));
}

// Atom::none takes the entry out. Unlike the setters for boxes and rotation, this sends no
// notification.
void setPageTabOrder(PDPage page, Atom order)
{
    if (order == Atom::none)
        cos::removeDictEntry(page->dictionary, "Tabs"_atom);
    else
        cos::putDictEntry(
            page->dictionary, "Tabs"_atom, cos::newName(page->document->cosDocument, false, order));
}

double getPageUserUnit(PDPage page)
{
    const CosObj unit = entryOf(page->dictionary, "UserUnit"_atom);
    // A unit that is missing, zero or negative counts as 1.
    return fixedOr(unit, 0) > 0 ? static_cast<double>(cos::getFixed(unit)) / fixedOne : 1;
}

void setPageContentChanged(PDPage page)
{
    // The stored content goes before the notification, so that a listener which reads the page
    // again does not get the old one.
    content::forgetPageContent(page->document, page->dictionary);
    looksDifferent(page);
}

// Tells listeners to look again but keeps the stored content, unlike setPageContentChanged.
void notifyPageChanged(PDPage page)
{
    looksDifferent(page);
}

}
