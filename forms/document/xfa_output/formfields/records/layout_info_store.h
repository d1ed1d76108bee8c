#pragma once

#include "forms/document/xfa_output/formfields/records/layout_info.h"

#include <span>
#include <unordered_map>

// All that a driver has written of a form, by the ids that the layout gives its objects, and by
// pages.
//
// A page that is written anew takes the place of another, which stays until the pass ends: what the
// layout has only moved comes from there.
class AFLayoutInfoStore {
public:
    AFLayoutInfo* find(std::uint32_t layoutId) const; // null for what isn't there

    // With those that the document has of the form, at the first call. Null past the last.
    AFLayoutInfo* getPage(PDDoc document, std::size_t index);
    const std::vector<std::unique_ptr<AFLayoutInfo>>& getPages() const { return pages_; }
    // A page of the document that is there already is kept for that page of the layout.
    void keepPage(AFLayoutInfo& page, std::uint32_t layoutId);
    AFLayoutInfo& addPage(std::size_t index, std::uint32_t layoutId, PDPage page);
    void trimPages(std::size_t count);
    // Pages that others have replaced, with all that is still on them.
    void deleteFormerPages(PDDoc document);

    // Behind the parent's other children, or before one of them.
    AFLayoutInfo& addNode(std::uint32_t layoutId, AFLayoutInfo& parent, const AFLayoutInfo* before);
    void moveNode(AFLayoutInfo& record, AFLayoutInfo& parent, const AFLayoutInfo* before);
    // Takes it out of the document, with all below it.
    void removeNode(AFLayoutInfo& record);

    // Parts of that

    static void removeWidget(AFLayoutInfo& record);
    static void removeLinks(AFLayoutInfo& record);
    static void removeStructElement(AFLayoutInfo& record); // what it holds goes, too

    // Every page is replaced in this pass: what leaves one needn't leave its content.
    bool replacesPages = false;

    // Viewers that don't know the form go through its fields in the order of the page's list. Those
    // of others keep their places there.
    static void orderAnnots(const AFLayoutInfo& page);

    // What has been changed on the page and not written, the innermost first. Whether the page is
    // to be set, as its own content has changed.
    static bool writeChanges(AFLayoutInfo& page, bool isCompressed);

private:
    void forget(AFLayoutInfo& record); // with all below it

    std::unordered_map<std::uint32_t, AFLayoutInfo*> byId_;
    std::vector<std::unique_ptr<AFLayoutInfo>> pages_;
    std::vector<std::unique_ptr<AFLayoutInfo>> formerPages_;
    bool knowsDocument_ = false;
};
