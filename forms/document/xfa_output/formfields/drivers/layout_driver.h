#pragma once

#include "forms/document/xfa_output/formfields/drivers/af_driver.h"
#include "forms/document/xfa_output/formfields/drivers/field_renames.h"
#include "forms/document/xfa_output/formfields/records/layout_info_store.h"

#include <map>
#include <unordered_set>

class XFAFormLayout;

// Writes a form that is laid out anew while people fill it in. It knows what it has written for
// each object of the layout, and so changes, moves and removes only what is no longer right. What
// hasn't changed keeps its drawing, its element in the tree of tags, its field and its widget.
class AFLayoutDriver final : public AFDriver {
public:
    using AFDriver::AFDriver;

    bool render(XFALayout& layout) override;
    const AFLayoutInfoStore& getLayoutInfo() const { return store_; }

    PDAnnot addWidgetAnnot(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    PDAnnot addLinkAnnot(XFALayoutNodeImpl& node, const FixedRect& rect) override;
    void onStructElementCreated(XFALayoutNodeImpl& node, CosObj element) override;
    void onUndrawnObjectTagged(XFALayoutNodeImpl& node) override;

protected:
    void beginRenderPass() override;
    bool endRenderPass() override;
    PDPage createPage(const XFARenderedPage& page, const FixedRect& mediaBox, bool& isNew) override;
    PageContent acquirePageContent() override;
    void commitPageContent() override;

    void beginSubform(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    void beginContentArea(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    void beginArea(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    void beginExclGroup(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    void drawLeafNode(XFALayoutNodeImpl& node, const xqMeasurePoint& origin,
        const xqMeasurePoint& parentOrigin) override;

    void beginObjectForm(XFALayoutNodeImpl& node) override;
    void endObjectForm(XFALayoutNodeImpl& node) override;

    CPDField* createField(
        XFALayoutNodeImpl& node, PDAnnot annotation, const FormString& name, Atom type) override;
    CosObj getNodeStructElement(XFALayoutNodeImpl& node) override;
    bool mustRegenerateLeaf(XFALayoutNodeImpl& node) override;

private:
    XFAFormLayout* getFormLayout();
    void writeDumps(const XFALayout& layout);

    // Records

    AFLayoutInfo* findRecord(XFALayoutNodeImpl& node);
    AFLayoutInfo& getParentRecord(XFALayoutNodeImpl& node);
    AFLayoutInfo& placeRecord(XFALayoutNodeImpl& node);
    void beginMaking(AFLayoutInfo& record);
    void endMaking(AFLayoutInfo& record);
    void removeEndedNodes(const std::vector<std::uint32_t>& ids);

    // What has only moved keeps its form.
    void updateContainer(XFALayoutNodeImpl& node);
    void keepForm(Node& node);

    FormString getFieldName(XFANodeImpl& formNode, Atom type);
    CPDField* findSharedField(XFALayoutNodeImpl& node);

    AFLayoutInfoStore store_;
    AFLayoutInfo* page_ = nullptr; // that is written now
    std::int32_t pagesBehind_ = 0; // which others have put there
    std::unordered_set<const AFLayoutInfo*> reordered_; // pages to which annotations have come
    std::vector<AFLayoutInfo*> made_; // in this pass, and not complete yet
    FieldRenames renames_;
    // The signatures of fields that the document had before its pages were written, by their names.
    struct Signature {
        CosObj value, looks;
    };
    std::map<std::string, Signature> signatures_;
    PDAnnot keptWidget_ = nullptr; // of the field that is written now
};
