#pragma once

#include "forms/engine/graphics/attr_pool.h"
#include "forms/engine/graphics/env.h"
#include "forms/engine/text/attr/text_attr.h"
#include "forms/engine/text/display/text_context.h"
#include "forms/xfa/layout/environment/layout_driver.h"
#include "forms/xfa/layout/environment/text_drawing.h"

#include <array>

class XFABarcodeResolver;
class XFAFontService;
class XFAHrefService;
class XFAImageService;
class XFALayoutTextResolver;
class XFAModelImpl;
class xqTextDisplay;
class xqTextHighlight;

// What the layout of a form is given. Each may be null, and outlives the environment.
struct XFALayoutServices {
    XFAFontService* fonts = nullptr;
    XFAImageService* images = nullptr;
    XFAHrefService* hrefs = nullptr; // only handed on
};

// What boxes need to measure and draw: services, shared attributes, and a driver that leads to the
// handler which wants the output.
class XFALayoutEnv : public xqGfxEnv {
public:
    static constexpr xqClassId classId = 31488;
    bool isKindOf(xqClassId id) const override { return id == classId || xqObj::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }

    XFALayoutEnv(const XFALayoutServices& services, XFALayoutDriver* driver);
    ~XFALayoutEnv() override;

    const XFALayoutServices& getServices() const { return services_; }
    XFAFontService* getFontService() const { return services_.fonts; }
    XFAImageService* getImageService() const { return services_.images; }
    xqGfxAttrPool& getAttrPool() { return *attrPool_; }
    // Texts hold it, as they may outlive the environment.
    const std::shared_ptr<xqGfxAttrPool>& shareAttrPool() const { return attrPool_; }
    xqTextContext& getTextContext() { return *textContext_; }
    xqTextServicePair getTextServices(); // with the form's own locales
    void setFormModel(XFAModelImpl* model); // may be null
    XFALayoutDriver* swapDriver(XFALayoutDriver* driver); // gives the old one
    // A box that has laid out its text takes the place of another, which is to let go of its own.
    xqRef<xqObjImpl> swapRecentBox(xqRef<xqObjImpl> box);

    // These may be null, and are not owned.
    const XFABarcodeResolver* barcodeResolver = nullptr;
    XFALayoutTextResolver* textResolver = nullptr; // sets itself

    // How texts of older forms are laid out.
    xqTextLegacy textLegacy = xqTextLegacy::forVersion(xqTextLegacy::currentVersion);
    bool isLegacySplit = true;
    bool isLegacySplitOverridden = false;
    bool splitsTextAsBefore() const { return isLegacySplit && !isLegacySplitOverridden; }

    // What the display has to draw goes to the handler. False when something was left out, and
    // when there is no display or no driver.
    virtual bool renderTextDisplay(
        const XFATextDrawing& drawing, xqTextDisplay* display, std::int32_t degrees = 0);
    XFALayoutHandler* getCurrentHandler() const { return handler_; } // null unless it draws

protected:
    XFALayoutDriver* getDriver() override { return driver_; }
    // The selection is highlighted; it may be null.
    bool drawDisplay(const XFATextDrawing& drawing, xqTextDisplay* display, std::int32_t degrees,
        const xqTextHighlight* selection);

private:
    XFALayoutServices services_;
    XFALayoutDriver* driver_;
    XFALayoutHandler* handler_ = nullptr;
    std::shared_ptr<xqGfxAttrPool> attrPool_;
    xqRef<xqTextContext> textContext_;
    xqRef<XFAModelImpl> formModel_;
    std::array<xqRef<xqObjImpl>, 64> recentBoxes_;
    std::size_t oldestBox_ = 0;
};
