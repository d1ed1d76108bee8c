#pragma once

#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/util/strings/form_string.h"
#include "forms/xfa/layout/nodes/live_layout_node.h"

#include <functional>

class CPDField;
class CPDFieldTree;

// Writes a laid-out form into the PDF that the user has open. Its fields become fields of that
// document, which any program fills in, and a pass writes only what the layout has marked as
// damaged since the last one.
//
// All of a pass is the plug-in's own doing: no script hears of the values that it sets, nothing is
// calculated, and the document doesn't count as changed.
class PeluPDFRDriver : public PDFRDriverBase {
public:
    using PDFRDriverBase::PDFRDriverBase;

    // From which page to which the next passes write the content, counted from 0 and with the last.
    // None at first; there may be fewer pages. Those outside keep their damage.
    void setPageRange(std::size_t first, std::size_t last)
    {
        firstPage_ = first;
        endOfPages_ = last + 1;
    }
    bool render(XFALayout& layout) override;

protected:
    using Node = XFALiveLayoutNodeImpl; // with which the layout of such a form is made

    // The document's own fields. Null once it is closing.
    CPDFieldTree* getFieldTree();
    CPDField* findField(XFANodeImpl& formNode); // by the full name of a field or group, or null

    // How drivers steer what becomes of a field.

    // Draws it as a part of the page.
    virtual bool suppressWidget(XFALayoutNodeImpl&) { return false; }
    // Lists the new annotation on the page and gives it to the field of that name, which is made
    // when there is none. Null, and the annotation is on no page, when it can't have that name.
    virtual CPDField* createField(
        XFALayoutNodeImpl& node, PDAnnot annotation, const FormString& name, Atom type);
    // The widget is complete.
    virtual void widgetCreated(XFANodeImpl& /* formNode */, CosObj /* annotation */) { }

    // False once it has been logged that the field can't be drawn.
    bool updateFieldAppearances(CPDField& field);

    // How they steer what is written again.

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

    // The element that an earlier pass has made for an object.
    virtual CosObj getNodeStructElement(XFALayoutNodeImpl&) { return nullptr; }
    void tagUndrawnContainer(XFALayoutNodeImpl& node) override;
    void tagUndrawnObject(XFALayoutNodeImpl& node) override;

    bool drawField(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;

private:
    struct FieldWidget; // what the steps of drawField know of the field

    bool writeWidget(FieldWidget& widget, const xqMeasurePoint& origin);
    void placeWidget(FieldWidget& widget, const xqMeasurePoint& origin);
    void chooseFont(FieldWidget& widget);
    void writeFrame(FieldWidget& widget);
    // With the name and the flags that it has by now.
    CPDField* joinField(FieldWidget& widget, Atom type, const FormString& name);
    std::string findFieldFont(const xqFontInstance& font); // its key; empty when it can't be had
    bool writeTextStyle(FieldWidget& widget); // as the default appearance
    bool drawWidget(CPDField& field, const FieldWidget& widget);
    bool draws(CPDField& field, const std::function<void()>& draw);

    // One for each kind of widget; false when the field couldn't be completed.
    bool writeTextField(FieldWidget& widget);
    bool writeBarcodeField(FieldWidget& widget);
    bool writeChoiceField(FieldWidget& widget);
    bool writeCheckField(FieldWidget& widget);
    bool writeButtonField(FieldWidget& widget);
    bool writeImageField(FieldWidget& widget);
    bool writeSignatureField(FieldWidget& widget);
    bool writeRichMediaObject(FieldWidget& widget);

    // What is written of the page, or container, that the walk is in.
    struct Scope {
        bool all = false;
        bool movedFields = false;
        bool onlyDamaged = false;
        bool isReusedPage = false;
    };

    std::size_t firstPage_ = 0, endOfPages_ = 0;
    bool isContentDue_ = false; // of the page that is written now
    Scope scope_;
};
