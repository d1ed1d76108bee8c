#pragma once

#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/util/strings/form_string.h"
#include "forms/xfa/layout/nodes/live_layout_node.h"

#include <functional>
#include <set>
#include <string>

class CPDField;
class CPDFieldTree;

// Writes a form into the document that carries it, which the user has open. Its pages take the
// place of the document's, from the first on, and what the document has beyond them goes. Its
// fields become fields of that document, which any program fills in, and each knows the form node
// that it shows. A pass writes only what the layout has marked as damaged since the last one.
//
// All of a pass is the plug-in's own doing: no script hears of the values that it sets, nothing is
// calculated, and the document doesn't count as changed. The document stays open when the driver
// closes it.
class AFDriver : public PDFRDriverBase {
public:
    using PDFRDriverBase::PDFRDriverBase;

    void openDocument() override;
    void closeDocument() override;

    // From which page to which the next passes write the content, counted from 0 and with the last.
    // None at first; there may be fewer pages. Those outside keep their damage.
    void setPageRange(std::size_t first, std::size_t last)
    {
        firstPage_ = first;
        endOfPages_ = last + 1;
    }
    bool render(XFALayout& layout) override;
    // What others had put on a page that is gone stands on the last one now, where links would lie
    // over something else: there are only their targets.
    bool hasRescuedAny = false;
    std::set<std::string> lostLinks;

    HeldContent<ContentFont> createFont(const PDFFontRequest& request) override;

protected:
    using Node = XFALiveLayoutNodeImpl; // with which the layout of such a form is made

    void newPdfDocument() override; // raises OutputError::noDocument when the options name none
    void closePdfDocument() override { setPdfDocument(nullptr); }
    void selectCompression() override; // what compresses uses Flate

    void beginRenderPass() override;
    bool endRenderPass() override;
    PDPage createPage(const XFARenderedPage& page, const FixedRect& mediaBox, bool& isNew) override;
    PageContent acquirePageContent() override;
    void releaseCurrentPage() override;
    // Pages of others stand behind these, or anywhere for a driver that knows each page.
    std::int32_t countFormPages() const;
    // Drops what the host keeps of the current page, and has its views draw it anew.
    void refreshCurrentPage();
    // By which its element finds its place. Whoever has a createPage of his own says so.
    void rememberPageNumber(std::size_t number) { pageNumber_ = number; }
    void rescueFromSurplusPage(PDPage surplus, PDPage last, bool isDrawnOn = true);
    // The node with its marks. Raises OutputError::wrongPageLayout for one of another layout.
    Node& requireNode(XFALayoutNodeImpl& node);

    // What is written again.

    // What a page needs in this pass.
    enum class PageWork {
        none,
        frame, // it is begun and ended, so that the document has it
        content,
    };
    virtual PageWork getPageWork(Node& page, std::size_t index);
    virtual void pageWritten(Node& page) { page.clearRenderDamage(true); }
    virtual bool mustRegenerateLeaf(XFALayoutNodeImpl&) { return false; }
    void renderContainerNode(XFALayoutNodeImpl& node) override;
    void renderLeafNode(XFALayoutNodeImpl& node) override;
    void renderPageContent(XFALayoutNodeImpl& page) override;
    void renderChildren(XFALayoutNodeImpl& parent) override;
    // Of the marks of a node and of all below it, only that everything is to be written again.
    static void markForRewriting(Node& node);

    // Fields

    // The document's own fields. Null once it is closing.
    CPDFieldTree* getFieldTree();
    CPDField* findField(XFANodeImpl& formNode); // by the full name of a field or group, or null
    bool drawField(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    // Draws it as a part of the page.
    virtual bool suppressWidget(XFALayoutNodeImpl&) { return false; }
    // Lists the new annotation on the page and gives it to the field of that name, which is made
    // when there is none. Null, and the annotation is on no page, when it can't have that name.
    virtual CPDField* createField(
        XFALayoutNodeImpl& node, PDAnnot annotation, const FormString& name, Atom type);
    // The field stands for the node, or a radio field for the group that the node is in.
    static void bindField(CPDField& field, XFALayoutNodeImpl& node);
    // The widget is complete.
    virtual void widgetCreated(XFANodeImpl& /* formNode */, CosObj /* annotation */) { }
    // False once it has been logged that the field can't be drawn.
    bool updateFieldAppearances(CPDField& field);

    // The tree of tags

    void beginPageStructure() override { tags.nextNumber = 0; }
    void closePageStructure() override;
    void closeContainerElement() override;
    // The element that an earlier pass has made for an object.
    virtual CosObj getNodeStructElement(XFALayoutNodeImpl&) { return nullptr; }
    void tagUndrawnContainer(XFALayoutNodeImpl& node) override;
    void tagUndrawnObject(XFALayoutNodeImpl& node) override;
    virtual void onUndrawnObjectTagged(XFALayoutNodeImpl&) { }
    // Takes out the kids that an earlier pass has put there. They come back in their order.
    static void takeElementKids(CosObj element);
    void removeStructTree(); // with the role map, and what the catalog says of tags
    // Removes the element of that page, counted from 1, with all below it.
    void removePageElement(CosObj documentElement, std::size_t pageNumber);

private:
    class FieldWriter;

    bool draws(CPDField& field, const std::function<void()>& draw);

    // What is written of the page, or container, that the walk is in.
    struct Scope {
        bool all = false;
        bool movedFields = false;
        bool onlyDamaged = false;
        bool isReusedPage = false;
        xqString chosen; // in a group of radio buttons
    };

    std::size_t firstPage_ = 0, endOfPages_ = 0;
    std::size_t pageNumber_ = 0;
    std::int32_t pagesOfOthers_ = 0; // while a pass is under way
    bool isContentDue_ = false; // of the page that is written now
    Scope scope_;
};
