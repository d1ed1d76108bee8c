#pragma once

#include "forms/document/xfa_output/pdf/pelu_pdf_driver.h"

// Writes a form into the document that carries it. Its pages take the place of the document's, and
// each field knows the form node that it shows.
//
// The pages are the layout's, from the first on; what the document has beyond them goes. The
// document stays open when the driver closes it.
class AFDriver : public PeluPDFRDriver {
public:
    using PeluPDFRDriver::PeluPDFRDriver;

    void openDocument() override;
    void closeDocument() override;
    HeldContent<ContentFont> createFont(const PDFFontRequest& request) override;

    void newPdfDocument() override; // raises OutputError::noDocument when the options name none
    void closePdfDocument() override { setPdfDocument(nullptr); }
    bool embedXFA() override { return true; } // it is there already

protected:
    void beginRenderPass() override;
    bool endRenderPass() override;
    PDPage createPage(const XFARenderedPage& page, const FixedRect& mediaBox, bool& isNew) override;
    void releaseCurrentPage() override;
    CPDField* createField(
        XFALayoutNodeImpl& node, PDAnnot annotation, const FormString& name, Atom type) override;
    void selectCompression() override; // what compresses uses Flate

    void beginPageStructure() override { tags.nextNumber = 0; }
    void closePageStructure() override;
    void closeContainerElement() override;

    // For the drivers that derive from it.

    // The field stands for the node, or a radio field for the group that the node is in.
    static void bindField(CPDField& field, XFALayoutNodeImpl& node);
    // Drops what the host keeps of the current page, and has its views draw it anew.
    void refreshCurrentPage();
    // By which its element finds its place. Whoever has a createPage of his own says so.
    void rememberPageNumber(std::size_t number) { pageNumber_ = number; }
    // Takes out the kids that an earlier pass has put there. They come back in their order.
    static void takeElementKids(CosObj element);
    // The node with its marks. Raises OutputError::wrongPageLayout for one of another layout.
    Node& requireNode(XFALayoutNodeImpl& node);
    void removeStructTree(); // with the role map, and what the catalog says of tags
    // Removes the element of that page, counted from 1, with all below it.
    void removePageElement(CosObj documentElement, std::size_t pageNumber);

private:
    std::size_t pageNumber_ = 0;
};
