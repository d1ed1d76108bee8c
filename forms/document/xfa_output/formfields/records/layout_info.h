#pragma once

#include "forms/fields/appearance/fonts/system_fonts.h"
#include "forms/util/pdf/held_page.h"

#include <vector>

// What stands in the document for one object of the layout, so that a later pass finds it, and can
// change, move or remove just that: the form XObject with its drawing, which the content of the
// record around it shows inside a container, its element in the tree of tags, its widget and its
// links. The outermost records are pages, which have their own content in place of a form.
//
// Content that is changed is read when it is first needed, and stays open until it is written.
class AFLayoutInfo {
public:
    explicit AFLayoutInfo(std::uint32_t layoutId, HeldPage page = {})
        : layoutId(layoutId)
        , page(std::move(page))
    {
    }
    ~AFLayoutInfo() { closePageContent(); }
    AFLayoutInfo(const AFLayoutInfo&) = delete;

    std::uint32_t layoutId; // 0 for a page that no layout has made
    HeldPage page; // none for an object
    CosObj structElement = nullptr;
    CosObj widget = nullptr; // of a field: the annotation's dictionary
    std::vector<CosObj> links; // likewise
    bool isBeingMade = false; // all of its content is written anew, in this pass

    // The tree. Records come in the order of the layout.

    AFLayoutInfo* getParent() const { return parent_; } // null for a page
    const std::vector<std::unique_ptr<AFLayoutInfo>>& getChildren() const { return children_; }
    // Before that one, or at the end for null.
    AFLayoutInfo& insertChild(std::unique_ptr<AFLayoutInfo> child, const AFLayoutInfo* before);
    std::unique_ptr<AFLayoutInfo> takeChild(const AFLayoutInfo& child);
    AFLayoutInfo& getPageRecord();

    // Its form. A new one takes the place of the old, wherever that is shown.
    CosObj getForm() const { return form_; } // null until there is one
    void setForm(CosObj form);
    void forgetForm(); // nothing shows it any more
    CosObj getResources() const;

    // Its content

    // Shows a child there, by the container that has its form: where the order of the records has
    // it.
    void showChild(const AFLayoutInfo& child, ContentElement container);
    void hideChild(const AFLayoutInfo& child);
    // What isn't a child's, which comes before those.
    void replaceOwnContent(PageContent content);
    // Makes a new form of it, in the old one's place and with its box. A page's content is only
    // given back: the page is still to be set. False when nothing has changed.
    bool writeContent(bool isCompressed);

private:
    PageContent openContent();
    void closePageContent();
    std::int32_t findContainer(CosObj form); // -1 when the content doesn't show it
    void showForm(CosObj former, CosObj form); // one of a child's

    AFLayoutInfo* parent_ = nullptr;
    std::vector<std::unique_ptr<AFLayoutInfo>> children_;
    CosObj form_ = nullptr;
    HeldContent<PageContent> content_;
    PageContent pageContent_ = nullptr; // lent by the host until it is given back
    bool isContentChanged_ = false;
};
