#pragma once

#include "forms/document/xfa_output/formfields/drivers/af_driver.h"

// Turns a form into a plain one, which lives on without XFA: its fields stand at the top of the
// form and draw themselves, and the PDF entries that its author has put into `extras` are in the
// file.
class FCDriver final : public AFDriver {
public:
    using AFDriver::AFDriver;

    void newPdfDocument() override;

protected:
    void beginRenderPass() override; // fires "docReady" first
    bool endRenderPass() override;
    void endExclGroup(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override;
    void finishExclGroup(XFALayoutNodeImpl& node) override;
    void widgetCreated(XFANodeImpl& formNode, CosObj annotation) override;
};
