#pragma once

#include "forms/xfa/layout/box/widgets/widget_box.h"

// A barcode. It has the size that the form states, or more when its symbol needs that.
class XFABoxModelSymbolImpl : public XFABoxModelWidgetImpl {
public:
    bool hasTextContent() const override { return true; }
    // Than the form states: it covers what stands beside it, where nothing makes room.
    bool isLarger() const;

protected:
    using XFABoxModelWidgetImpl::XFABoxModelWidgetImpl;

    bool readsGrowability() const override { return false; }
    void prepare() override;
    void resizeWidth(const xqMeasurement& width) override;
    void resizeHeight(const xqMeasurement& height) override;

    void placeBesideCaption();
    void growToSymbol(const TextSize& symbol);

private:
    TextSize measureSteadyCaption();

    xqMeasurement statedWidth_, statedHeight_;
};
