/*
 * Holds the trees of records by page, with an index from layout ids to records, and changes both
 * together with the annotations and tags in the document. Replaced pages move to formerPages_ and
 * keep their records, so that nodes can still be found there and moved to new pages until
 * deleteFormerPages runs. The index holds plain pointers, so a record has to be forgotten before
 * it is destroyed. An id may pass to a newer record while the older one still exists, which is why
 * entries are erased only if they lead to the record in question.
 */
#include "forms/document/xfa_output/formfields/records/layout_info_store.h"

#include "forms/document/xfa_output/formfields/records/form_pages.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/pdf/release.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pds_write.h"

#include <algorithm>
#include <functional>

namespace {

// The field goes with its last widget.
void removeAnnot(CosObj dictionary)
{
    ReleaseDrawn(dictionary);
    // The page is found by the annotation's P entry; without one that leads to a page, the
    // annotation stays in its list.
    const CosObj pageObject = Cos.getDictEntry(dictionary, "P"_atom);
    const std::int32_t pageIndex = IsDict(pageObject) ? PDModel.pageFromCosObj(pageObject) : -1;
    if (pageIndex < 0)
        return;
    const PDDoc document = PDModel.docFromCosDoc(Cos.getObjectDoc(dictionary));
    const HeldPage page = HeldPage::own(PDModel.acquirePage(document, pageIndex));
    const std::int32_t index
        = PDModel.getPageAnnotIndex(page.get(), PDModel.annotFromCosObj(dictionary));
    if (index >= 0)
        PDModel.removePageAnnot(page.get(), index);
}

}

AFLayoutInfo* AFLayoutInfoStore::find(std::uint32_t layoutId) const
{
    const auto found = byId_.find(layoutId);
    return found == byId_.end() ? nullptr : found->second;
}

void AFLayoutInfoStore::forget(AFLayoutInfo& record)
{
    // The id is dropped only if it still leads here. When a new page has taken over id 7 from a
    // former one, forgetting the former must leave the entry of the new one.
    record.forgetForm();
    if (find(record.layoutId) == &record)
        byId_.erase(record.layoutId);
    for (const auto& child : record.getChildren())
        forget(*child);
}

// Pages

AFLayoutInfo* AFLayoutInfoStore::getPage(PDDoc document, std::size_t index)
{
    // The flag is set before the pages are listed, so this happens once. These records have id 0
    // and aren't in the index until keepPage gives them an id.
    if (!std::exchange(knowsDocument_, true))
        for (const CosObj page : ListFormPages(document))
            pages_.push_back(std::make_unique<AFLayoutInfo>(
                0, HeldPage::own(PDModel.acquirePage(document, PDModel.pageFromCosObj(page)))));
    return index < pages_.size() ? pages_[index].get() : nullptr;
}

void AFLayoutInfoStore::keepPage(AFLayoutInfo& page, std::uint32_t layoutId)
{
    if (page.layoutId == layoutId)
        return;
    // The old id may belong to another record by now, whose entry has to stay.
    if (find(page.layoutId) == &page)
        byId_.erase(page.layoutId);
    page.layoutId = layoutId;
    byId_[layoutId] = &page;
}

AFLayoutInfo& AFLayoutInfoStore::addPage(std::size_t index, std::uint32_t layoutId, PDPage page)
{
    auto record = std::make_unique<AFLayoutInfo>(layoutId, HeldPage(page));
    // An index past the end appends just one page, however far it lies beyond: with 3 pages, index
    // 5 gives the record at 3. Otherwise the page that was there is set aside, not destroyed.
    if (index >= pages_.size())
        pages_.push_back(nullptr);
    else
        formerPages_.push_back(std::move(pages_[index]));
    std::unique_ptr<AFLayoutInfo>& place = pages_[std::min(index, pages_.size() - 1)];
    place = std::move(record);
    // Overwrites the entry of a former page with the same id, so lookups find the new one from now
    // on.
    byId_[layoutId] = place.get();
    return *place;
}

void AFLayoutInfoStore::trimPages(std::size_t count)
{
    while (pages_.size() > count) {
        formerPages_.push_back(std::move(pages_.back()));
        pages_.pop_back();
    }
}

void AFLayoutInfoStore::deleteFormerPages(PDDoc document)
{
    std::vector<std::int32_t> indexes;
    for (const auto& record : formerPages_) {
        // Whatever was to be kept must have been moved by now: forms, tags and annotations that
        // are still here are released with the page.
        forget(*record);
        removeStructElement(*record);
        const PDPage page = record->page.get();
        for (std::int32_t i = PDModel.getPageAnnotCount(page); i-- > 0;) {
            ReleaseDrawn(PDModel.getAnnotCosObj(PDModel.getPageAnnot(page, i)));
            PDModel.removePageAnnot(page, i);
        }
        // Numbers are gathered before any page is deleted, while they all still hold.
        indexes.push_back(PDModel.getPageNumber(page));
    }
    // Entries that stand side by side go at once.
    std::ranges::sort(indexes, std::greater());
    // From the highest down, so that a deletion doesn't shift the numbers still to come. For 2, 3,
    // 4 and 7 the order is 7, 4, 3, 2, which deletes 7 alone and then 2 to 4. Negative numbers
    // sort last and end the loop.
    for (auto last = indexes.begin(); last != indexes.end() && *last >= 0;) {
        auto first = last;
        while (std::next(first) != indexes.end() && *std::next(first) == *first - 1)
            ++first;
        PDModel.deletePages(document, *first, *last);
        last = std::next(first);
    }
    formerPages_.clear();
}

// Objects

AFLayoutInfo& AFLayoutInfoStore::addNode(
    std::uint32_t layoutId, AFLayoutInfo& parent, const AFLayoutInfo* before)
{
    AFLayoutInfo& record = parent.insertChild(std::make_unique<AFLayoutInfo>(layoutId), before);
    // If the id was in use, it now leads to this record, and the older one can be reached only
    // through its tree.
    byId_[layoutId] = &record;
    return record;
}

void AFLayoutInfoStore::moveNode(
    AFLayoutInfo& record, AFLayoutInfo& parent, const AFLayoutInfo* before)
{
    // The record itself lives on, so its id and the pointers to it stay valid. Only the tree
    // changes, besides the content it leaves: the new parent shows it once showChild is called,
    // and a move within one parent leaves the content alone.
    AFLayoutInfo* former = record.getParent();
    if (former != &parent && !replacesPages)
        former->hideChild(record);
    parent.insertChild(former->takeChild(record), before);
}

void AFLayoutInfoStore::removeNode(AFLayoutInfo& record)
{
    const auto removeAnnots = [](const auto& self, AFLayoutInfo& node) -> void {
        for (const auto& child : node.getChildren())
            self(self, *child);
        removeWidget(node);
        removeLinks(node);
    };
    // The order matters: hideChild finds the container by the form, which forget clears, and
    // forget must empty the index before takeChild's dropped result destroys the records. The
    // record needs a parent, so pages can't be removed this way.
    removeAnnots(removeAnnots, record);
    removeStructElement(record);
    AFLayoutInfo* parent = record.getParent();
    if (!replacesPages)
        parent->hideChild(record);
    forget(record);
    parent->takeChild(record);
}

void AFLayoutInfoStore::removeWidget(AFLayoutInfo& record)
{
    // The member is cleared first, so a second call does nothing.
    if (const CosObj widget = std::exchange(record.widget, nullptr))
        removeAnnot(widget);
}

void AFLayoutInfoStore::removeLinks(AFLayoutInfo& record)
{
    for (const CosObj link : std::exchange(record.links, {}))
        removeAnnot(link);
}

void AFLayoutInfoStore::removeStructElement(AFLayoutInfo& record)
{
    const CosObj element = std::exchange(record.structElement, nullptr);
    if (!element)
        return;
    if (const CosObj parent = PDSRead.getElementParent(element); !IsNull(parent))
        PDSWrite.removeElementKid(parent, element);
    PDSWrite.detachElement(element);
}

void AFLayoutInfoStore::orderAnnots(const AFLayoutInfo& page)
{
    const CosObj annots = Cos.getDictEntry(PDModel.getPageCosObj(page.page.get()), "Annots"_atom);
    if (!IsArray(annots))
        return;
    // Sorts only the annotations of the records, within the places that they hold together. If the
    // list is X, B, A and the records say A, B, the places are 1 and 2, and the result is X, A, B.
    std::unordered_map<CosObj, std::int32_t> places;
    for (std::int32_t i = 0; i < Cos.getArrayLength(annots); ++i)
        places[Cos.getArrayItem(annots, i)] = i;
    std::vector<CosObj> ordered;
    std::vector<std::int32_t> own;
    const auto collect = [&](const auto& self, const AFLayoutInfo& record) -> void {
        const auto add = [&](CosObj annotation) {
            if (const auto place = places.find(annotation); place != places.end()) {
                ordered.push_back(annotation);
                own.push_back(place->second);
            }
        };
        // Links come before the widget of the same record, and both before those of its children.
        std::ranges::for_each(record.links, add);
        if (record.widget)
            add(record.widget);
        for (const auto& child : record.getChildren())
            self(self, *child);
    };
    collect(collect, page);
    std::ranges::sort(own);
    // Entries that are right already aren't written, so a list in order stays untouched.
    for (std::size_t i = 0; i < own.size(); ++i)
        if (Cos.getArrayItem(annots, own[i]) != ordered[i])
            Cos.putArrayItem(annots, own[i], ordered[i]);
}

bool AFLayoutInfoStore::writeChanges(AFLayoutInfo& record, bool isCompressed)
{
    // A child that gets a new form puts it into its parent, which may mark the parent's content as
    // changed, so the parent has to come after. The children's results aren't needed for that
    // reason.
    for (const auto& child : record.getChildren())
        writeChanges(*child, isCompressed);
    return record.writeContent(isCompressed);
}
