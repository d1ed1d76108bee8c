/*
 * Lays a small form out and has a driver write it into a scratch PDF, for tests. The first write()
 * makes the driver from the options as they are then and opens the document; later calls lay out
 * again and render into the same one. save() puts the result in a file. The driver is let go
 * before the document it writes to.
 */
#pragma once

#include "forms/document/xfa_output/formfields/drivers/af_driver.h"
#include "forms/host/tables/atoms.h"
#include "forms/xfa/layout/testing.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/testing/plugin_test.h"

#include <memory>

namespace XFATesting {

// A form whose fields are written into a PDF that had none, by that kind of driver. The options may
// be changed until the first pass.
template <class Driver = AFDriver> struct FormInDocument : LaidOutForm {
    RenderOptions options;
    PDDoc document = pellumo::model::newScratchDoc();

    explicit FormInDocument(const std::string& content, const std::string& data = {})
        : LaidOutForm(smallPages + content, data, {.root = "layout='position'"})
    {
        options.fontService = &fonts;
        options.imageService = &images;
        options.document = document;
        // By PDFRDriverBase::chooseTargetVersion, 33 means version 170 with extension level 33 -
        // 26 + 1 = 8.
        options.targetVersion = 33;
        options.isInteractive = true;
    }
    ~FormInDocument()
    {
        // There is no driver if write() was never called. Otherwise it has to let go of the
        // document before that is closed below.
        if (driver)
            driver->closeDocument();
        driver.reset();
        pellumo::model::closeDoc(document);
    }

    void write() // what has changed, too
    {
        // The driver stays from one call to the next, so changes to the options after the first
        // call don't make a new one.
        if (!driver) {
            driver = std::make_unique<Driver>(options, xfa.get(), messenger, XFATemplateResolver());
            driver->openDocument();
        }
        layout->runLayout(false);
        driver->setPageRange(0, layout->getPageCount());
        driver->render(*layout);
    }

    void save(const std::string& file)
    {
        const Path path = PeluSupport.createPath(nullptr, "POSIXPath"_atom, file.c_str(), nullptr);
        SaveParams params;
        params.flags = SaveParams::full;
        params.path = path;
        PDModel.saveWithParams(document, &params);
        PeluSupport.releasePath(nullptr, path);
    }

    XFALogMessenger messenger{new XFALogMessengerImpl};
    std::unique_ptr<Driver> driver;
};

}
