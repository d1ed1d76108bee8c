#include "forms/engine/text/display/line/tab.h"

#include "forms/engine/text/layout/display_streams.h"
#include "forms/engine/text/model/range.h"

namespace {

// A leader's own text may hold a tab, whose leader would hold a tab again.
xqTextTabList withoutLeaders(const xqTextTabList& tabs)
{
    xqTextTabList plain = tabs;
    for (const xqTextTab& stop : tabs.getStops())
        plain.addStop(xqTextTab(stop.getPosition(), stop.getAlignment()));
    return plain;
}

}

xqTextDispTab::xqTextDispTab() = default;
xqTextDispTab::~xqTextDispTab() = default;

xqRef<xqTextEmbed> xqTextDispTab::clone() const
{
    return new xqTextDispTab;
}

bool xqTextDispTab::hasVisibleLeader() const
{
    return stop && stop->getLeader() && stop->getLeader()->isVisible();
}

void xqTextDispTab::prepareLeader(
    xqTextContext& context, const xqTextAttr& attr, xqGfxEnv* env, bool isRotated)
{
    using Kind = xqTextTab::Leader::Kind;
    leaderRegion_.reset();
    const Kind kind = stop ? stop->getLeaderKind() : Kind::space;
    if (kind != Kind::dots && kind != Kind::content)
        return;

    // What the paragraph says of its lines would move the pattern inside its cell.
    const xqRef own = makeRef<xqTextAttr>(attr);
    for (const auto id : {xqTextAttr::MarginLeft, xqTextAttr::MarginRight, xqTextAttr::TextIndent})
        own->setMeasure(id, xqMeasurement());
    own->setTabs(withoutLeaders(attr.getTabs()));

    auto region = std::make_unique<xqTextRegion>();
    region->setContext(&context);
    region->setServices(attr.getServices());
    region->setText(kind == Kind::dots ? "." : stop->getLeaderContent());
    if (isRotated) {
        // A display takes its direction from its text alone.
        xqTextAttr vertical;
        vertical.setEnum(xqTextAttr::GlyphProgression, 1);
        xqTextRange(region.get()).setTextAttr(vertical);
    }
    region->setMinWidth({});
    region->setMinHeight({});
    region->setWidth({MeasureUnit::inch, -1});
    region->setHeight({MeasureUnit::inch, -1});
    region->attachDisplayWithAttr(own.get(), env);
    leaderRegion_ = std::move(region);
}
