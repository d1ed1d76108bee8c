/*
 * Lays out a small form for a test and writes it to disk as a PDF. The caller may change the
 * options between making the form and calling write, which builds a driver for that one call. The
 * driver opens a document, renders the layout into it and ends the pass by finishing the fonts;
 * then the document is saved, and closed last.
 */
#pragma once

#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/host/tables/atoms.h"
#include "forms/xfa/layout/testing.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/testing/plugin_test.h"

namespace XFATesting {

// Writes into a document of its own, as drivers for whole documents do.
class WholeDocumentDriver : public PDFRDriverBase {
public:
    using PDFRDriverBase::PDFRDriverBase;

    void openDocument() override
    {
        PDFRDriverBase::openDocument();
        applyOutputOptions();
        newPdfDocument();
    }
    void closeDocument() override
    {
        // The cached fonts were made in this document, so they are let go while it is still open.
        fonts.releaseFontCache();
        closePdfDocument();
    }

protected:
    // Until somebody needs it, a field of fixed size has no text.
    void renderLeafNode(XFALayoutNodeImpl& node) override
    {
        // Resolving has to come before the base draws the node. Nodes of other kinds fail the cast
        // and are drawn as they are.
        if (auto* const own = dynamic_cast<XFALiveLayoutNodeImpl*>(&node))
            own->resolveLayoutProxy();
        PDFRDriverBase::renderLeafNode(node);
    }
    bool endRenderPass() override
    {
        const bool result = PDFRDriverBase::endRenderPass();
        fonts.finishFonts();
        return result;
    }
};

// A form that is written as a PDF. The options may be changed until then.
struct WrittenForm : LaidOutForm {
    OutputDevice device;
    RenderOptions options;

    explicit WrittenForm(const std::string& content, const std::string& data = {},
        const std::string& pages = smallPages)
        : LaidOutForm(pages + content, data, {.root = "layout='position'"})
    {
        options.deviceModel = GetXDCModel(*device.xfa);
        options.fontService = &fonts;
        options.imageService = &images;
        options.targetVersion = 33;
    }

    void write(const std::string& file)
    {
        WholeDocumentDriver driver(options, xfa.get(), messenger, {});
        driver.openDocument();
        driver.render(*layout);
        const Path path = PeluSupport.createPath(nullptr, "POSIXPath"_atom, file.c_str(), nullptr);
        SaveParams params;
        params.flags = SaveParams::full;
        params.path = path;
        // The parameters only point to the path, so it is released after the save, and the
        // document stays open until both are done.
        PDModel.saveWithParams(driver.getPdfDocument(), &params);
        PeluSupport.releasePath(nullptr, path);
        driver.closeDocument();
    }

    XFALogMessenger messenger{new XFALogMessengerImpl};
};

}
