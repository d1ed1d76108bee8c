/*
 * Paints a laid-out test form in two ways: on a page view that is read back as a picture, and
 * through the host's printing into a file. Both make a scratch document with blank pages of 200 by
 * 300 points, lend the driver a port by a PortScope and let it render pages of the form's own
 * layout. The driver's target stays at print once a form has been printed, so a later paint draws
 * for paper unless the test sets it again.
 */
#pragma once

#include "forms/document/xfa_output/toq/toq_driver.h"
#include "forms/xfa/layout/testing.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/testing/picture.h"
#include "pellumo/testing/plugin_test.h"
#include "pellumo/view/drawing.h"

namespace XFATesting {

// A form with a driver that paints it on a page view, whose left top corner is that of the page.
struct PaintedForm : LaidOutForm {
    // Stands before the driver because members are built in this order, and optionsFor reads the
    // device while the driver is being built.
    OutputDevice device;
    TOQDriver driver;

    explicit PaintedForm(const std::string& content, const std::string& data = {})
        : LaidOutForm(smallPages + content, data, {.root = "layout='position'"})
        , driver(optionsFor(*this), xfa.get(), {}, {})
    {
        driver.openDocument();
    }

    // A PNG file of the first page, a pixel for each point of it, or more.
    std::string paint(std::int32_t scale = 1)
    {
        PDDoc document = pellumo::model::newScratchDoc();
        pellumo::model::releasePage(
            pellumo::model::createPage(document, -1, {0, fixedFromInt(300), fixedFromInt(200), 0}));
        ViewDoc shown = pellumo::view::openDocWindow(document, nullptr);
        PageView pageView = pellumo::view::getPageView(shown);
        const DrawContext context = PeluViewUserInterface.acquirePageViewContext(pageView);
        {
            // The block ends the loan before the context is released, so that the driver doesn't
            // keep a port whose context is gone.
            const TOQPort port = Toq().port.FromDrawContext(context);
            const auto pixels = static_cast<float>(scale);
            // With a scale of 2, the point (10, 20) of the form lands on pixel (20, 40), and the
            // picture below is 400 by 600.
            Toq().port.SetMatrix(port, {pixels, 0, 0, pixels, 0, 0});
            const TOQDriver::PortScope scope(driver, port);
            driver.renderPage(*layout, 0);
        }
        PeluViewUserInterface.releasePageViewContext(pageView, context);
        std::string picture = pellumo::view::pictureOf(pageView, {0, 0, 200 * scale, 300 * scale});
        pellumo::view::closeDoc(shown);
        return picture;
    }

    // What a printer gets.
    void print(const std::string& file)
    {
        PDDoc document = pellumo::model::newScratchDoc();
        // One page for each of the layout's, since the callback below takes the number of the
        // printed page as the index into the layout.
        for (std::size_t i = 0; i < layout->getPageCount(); ++i)
            pellumo::model::releasePage(pellumo::model::createPage(
                document, -1, {0, fixedFromInt(300), fixedFromInt(200), 0}));
        ViewDoc shown = pellumo::view::openDocWindow(document, nullptr);
        constexpr auto draw
            = [](PDPage page, TOQPort port, const FixedRect*, std::uint16_t, void* self) {
                  // Turns the y axis, as the form counts down from the top: y becomes 300 - y
                  // before the old matrix applies, so 0 lands at 300 and 300 at 0.
                  const auto [a, b, c, d, tx, ty] = Toq().port.GetMatrix(port);
                  Toq().port.SetMatrix(port, {a, b, -c, -d, 300 * c + tx, 300 * d + ty});
                  auto& form = *static_cast<PaintedForm*>(self);
                  const TOQDriver::PortScope scope(form.driver, port);
                  form.driver.renderPage(
                      *form.layout, static_cast<std::size_t>(PDModel.getPageNumber(page)));
              };
        // Registered by its address, so it has to be unregistered before this function returns.
        const PageContentProvider provider{document, draw, nullptr, this};
        CoreTool.registerPageContentProvider(&provider);
        driver.target = TOQTarget::print;
        PrintParams params{.file = file.c_str()};
        PeluView.printViewDocWithParams(shown, &params);
        CoreTool.unregisterPageContentProvider(&provider);
        pellumo::view::closeDoc(shown);
    }

private:
    static RenderOptions optionsFor(PaintedForm& form)
    {
        RenderOptions options;
        options.deviceModel = GetXDCModel(*form.device.xfa);
        options.fontService = &form.fonts;
        options.imageService = &form.images;
        return options;
    }
};

}
