#pragma once

#include "forms/document/xfa_output/formfields/drivers/af_driver.h"
#include "forms/xfa/template/properties/ex_object.h"

#include <map>
#include <memory>
#include <unordered_map>

// Keeps the document in step with a form that is drawn straight from its layout: as many pages, of
// the same sizes, with a widget for each signature and an annotation for each piece of media.
//
// It serves the document for as long as that shows the form. openDocument is of no use to it.
class ReconDriver final : public AFDriver {
public:
    ReconDriver(const RenderOptions& options, XFAAppModelImpl* appModel, XFALogMessenger messenger,
        XFATemplateResolver resolver);
    ~ReconDriver() override;

    enum class Pass {
        none,
        reconcile, // what the layout has changed
        staticRendering, // the pages show the form, for those who can't lay it out
        rebuild, // all of them are emptied, and written anew by whoever comes next
    };
    void runPass(XFALayout& layout, Pass pass);
    bool render(XFALayout& layout) override;
    bool isNodeRendered(XFANodeImpl& node) override;
    PDAnnot addWidgetAnnot(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;

protected:
    bool endRenderPass() override;
    void beginPage(const XFARenderedPage& page) override;
    void endPage(const XFARenderedPage& page) override;
    void drawLeafNode(XFALayoutNodeImpl& node, const xqMeasurePoint& origin,
        const xqMeasurePoint& parentOrigin) override;
    bool wantsContainers() const override { return writesContent(); }
    bool wantsNodeBorder(XFALayoutNodeImpl&) override { return writesContent(); }
    bool wantsWidgetBorder(XFALayoutNodeImpl&) override { return writesContent(); }
    bool wantsCaption(XFALayoutNodeImpl&) override { return writesContent(); }
    bool usesLineBevels() const override { return false; }

    PDPage createPage(const XFARenderedPage& page, const FixedRect& mediaBox, bool& isNew) override;
    void releaseCurrentPage() override;
    PageContent acquirePageContent() override;
    void releasePageContent() override;
    void commitPageContent() override;
    void beginStructTree() override;
    void beginObjectForm(XFALayoutNodeImpl& node) override;
    void endObjectForm(XFALayoutNodeImpl& node) override;

    PageWork getPageWork(Node& page, std::size_t index) override;
    void pageWritten(Node&) override { } // whoever shows the page asks for its damage, too
    bool suppressWidget(XFALayoutNodeImpl& node) override;
    CPDField* createField(
        XFALayoutNodeImpl& node, PDAnnot annotation, const FormString& name, Atom type) override;

private:
    bool writesContent() const { return pass_ == Pass::staticRendering; }
    bool needsAnnotation(XFALayoutNodeImpl& node);
    bool needsSignature(XFALayoutNodeImpl& node);
    bool isRendered(XFANodeImpl& formNode);
    void bindSignedFields();
    CPDField* findSignatureField(XFANodeImpl& formNode); // or null
    void removeSignature(XFANodeImpl& formNode);
    void forgetPlace(PDAnnot annotation);
    void forgetFormerName(Node& node);
    void addEmptyPage(XFALayout& layout);
    void updateTransparency(CosObj page);
    void removeStrayAnnots();
    void removeStrayAnnots(PDPage page);
    bool isStray(PDAnnot annotation);
    void forgetEndedNodes();

    // By the ids of layout nodes, from pass to pass.
    struct Placed {
        PDAnnot annotation = nullptr;
        std::unique_ptr<xqExObjSwfData> media; // that it was made from; null for a signature
    };
    std::map<std::uint32_t, Placed> placed_;
    void removeMedia(const Placed& placed); // from its page

    Pass pass_ = Pass::none;
    std::int32_t pageCount_ = 0; // that the document is to have of the form
    std::int32_t pagesBefore_ = 0; // of others
    bool hasNeutralCheckBox_ = false; // the page that is written now
    struct Additions {
        bool state = false, group = false;
    };
    std::unordered_map<CosObj, Additions> transparentPages_;
};
