/*
 * Keeps one Content for a page dictionary in the document's pageContents, so that a change made
 * through one PDPage is still there for the next. Acquiring finds or makes the entry and counts a
 * user, releasing takes the user away, and setting writes a changed content into the dictionary.
 * dropIfDone then erases an entry that has neither users nor a change waiting to be set.
 */
#include "pellumo/content/page_contents.h"

#include "pellumo/content/elements.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/document.h"
#include "pellumo/fonts/counted.h"
#include "pellumo/model/document.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"

#include <vector>

// A page's content is changed by one, released, and set by another, who only knows the page.

namespace pellumo::content {

using namespace model;

struct KeptContent {
    fonts::Counted<Content> content; // null when it has to be read again
    std::vector<fonts::Counted<Content>> forgotten; // while somebody may still look at them
    int users = 0;
    Atom filter = Atom::none;
};

namespace {

KeptContent* findKept(PDDoc document, CosObj page)
{
    if (!document)
        return nullptr;
    const auto found = document->pageContents.find(page);
    return found == document->pageContents.end() ? nullptr : found->second.get();
}

void dropIfDone(PDDoc document, CosObj page)
{
    const KeptContent* kept = findKept(document, page);
    // Without the test of isChanged, a release before setPageContent would lose the edit. Erasing
    // also lets go of the forgotten contents.
    if (kept && kept->users == 0 && !(kept->content && kept->content->isChanged))
        document->pageContents.erase(page);
}

}

PageContent acquirePageContent(PDPage page)
{
    if (!page->document)
        raiseError(errBadParameter, "the document of this page is closed");
    auto& kept = page->document->pageContents[page->dictionary];
    if (!kept)
        kept = std::make_shared<KeptContent>();
    if (!kept->content) {
        // Resources may stand in a parent of the page, Contents may not.
        kept->content.reset(new Content{entryOf(page->dictionary, "Contents"_atom),
            inheritedEntry(page->dictionary, "Resources"_atom)});
        kept->content->page = page->dictionary;
    }
    ++kept->users;
    return kept->content.get();
}

void releasePageContent(PDPage page)
{
    // A release too many must not take the count below zero, or the test for 0 in dropIfDone would
    // no longer hold.
    if (KeptContent* kept = findKept(page->document, page->dictionary); kept && kept->users > 0)
        --kept->users;
    dropIfDone(page->document, page->dictionary);
}

void setContentFilters(PDPage page, Atom filter)
{
    if (KeptContent* kept = findKept(page->document, page->dictionary))
        // It deflates, whatever else is asked for.
        kept->filter = filter == Atom::none ? Atom::none : "FlateDecode"_atom;
}

void setPageContent(PDPage page)
{
    KeptContent* const kept = findKept(page->document, page->dictionary);
    if (!kept || !kept->content || !kept->content->isChanged)
        return;
    Content& content = *kept->content;
    CosObj resources = nullptr;
    const CosObj stream = content.write(page->document->cosDocument, kept->filter, &resources);
    cos::putDictEntry(page->dictionary, "Contents"_atom, stream);
    // Read before the next line overwrites it, and from the page itself, not from a parent.
    const CosObj former = cos::getDictEntry(page->dictionary, "Resources"_atom);
    cos::putDictEntry(page->dictionary, "Resources"_atom, resources);
    if (isDictionary(former) && cos::dictionaryOf(former)->keys.empty()) // that of a new page
        cos::releaseObject(former);
    // The content was made with the former resources, which may just have been released.
    content.resources = resources;
    content.isChanged = false;
    dropIfDone(page->document, page->dictionary);
}

void forgetPageContent(PDDoc document, CosObj page)
{
    KeptContent* const kept = findKept(document, page);
    // Callers hold the bare pointer from acquirePageContent, so the content is set aside and not
    // destroyed. A change that wasn't set goes with it.
    if (kept && kept->content)
        kept->forgotten.push_back(std::move(kept->content));
    dropIfDone(document, page);
}

}
