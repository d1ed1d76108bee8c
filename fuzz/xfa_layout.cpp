// Opens a form, lays it out and draws it, changes it wherever it can be changed, and does so again
// after each change. There are no fonts: texts take no room. resources/test-packages/unwrapped.xdp,
// whose texts are as long as they like, is a seed.
// Nor is there any shaping, which clang 14 can't compile, so characters beyond ASCII are left out.
// Where a locale brings some, as a currency's sign, the layout ends with an error.
//
// Needs: forms/engine/barcodes forms/engine/base forms/engine/base/io forms/engine/fonts
// Needs: forms/engine/graphics forms/engine/graphics/images forms/engine/locale forms/engine/markup
// Needs: forms/engine/text forms/engine/text/attr forms/engine/text/display
// Needs: forms/engine/text/display/draw forms/engine/text/display/line
// Needs: forms/engine/text/display/wrappers forms/engine/text/edit
// Needs: forms/engine/text/layout forms/engine/text/layout/wrap forms/engine/text/model
// Needs: forms/engine/text/styles forms/engine/text/unicode forms/engine/widgets
// Needs: forms/engine/widgets/editing forms/engine/xml forms/engine/xml/io forms/engine/xml/query
// Needs: forms/engine/formcalc forms/engine/formcalc/functions forms/host/files/file.cpp
// Needs: forms/host/files/path.cpp forms/xfa/security/base forms/xfa/security/dsig
// Needs: forms/xfa/security/pseudo_models forms/xfa/security/xenc forms/xfa/security/xml
// Needs: forms/util/strings/unicode_text.cpp forms/xfa/config/connections forms/xfa/config/device
// Needs: forms/xfa/config/fonts forms/xfa/config/locales forms/xfa/config/packets
// Needs: forms/xfa/config/settings forms/xfa/data/description forms/xfa/data/model
// Needs: forms/xfa/data/nodes forms/xfa/data/records forms/xfa/data/transform forms/xfa/dom/compare
// Needs: forms/xfa/dom/events forms/xfa/dom/host forms/xfa/dom/kinds forms/xfa/dom/model
// Needs: forms/xfa/dom/names forms/xfa/dom/node forms/xfa/dom/protos forms/xfa/dom/queries
// Needs: forms/xfa/dom/schema forms/xfa/dom/script forms/xfa/dom/som forms/xfa/dom/storage
// Needs: forms/xfa/dom/tree forms/xfa/dom/values forms/xfa/form/calculation forms/xfa/form/events
// Needs: forms/xfa/form/merge forms/xfa/form/model forms/xfa/form/nodes forms/xfa/form/state
// Needs: forms/xfa/layout forms/xfa/layout/box forms/xfa/layout/box/widgets
// Needs: forms/xfa/layout/content forms/xfa/layout/environment forms/xfa/layout/flow
// Needs: forms/xfa/layout/images forms/xfa/layout/incremental forms/xfa/layout/nodes
// Needs: forms/xfa/layout/pagination forms/xfa/layout/pass forms/xfa/layout/script
// Needs: forms/xfa/layout/traversal forms/document/xfa_output/base
// Needs: forms/document/xfa_output/base/content forms/document/xfa_output/base/shapes
// Needs: forms/document/xfa_scripts/formcalc/formcalc_handler.cpp forms/xfa/template/barcodes
// Needs: forms/xfa/template/containers forms/xfa/template/content forms/xfa/template/fields
// Needs: forms/xfa/template/grammar forms/xfa/template/model forms/xfa/template/properties
// Needs: forms/xfa/template/queries forms/xfa/template/svg pellumo/fonts/layout system

#include "forms/document/xfa_output/base/testing.h"
#include "forms/engine/shaping/glue/control.h"
#include "forms/xfa/form/testing.h"
#include "forms/xfa/layout/nodes/hits.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "fuzz/engine.h"
#include "fuzz/impatient_scripts.h"

using namespace XFATesting;

OMRAWRSControl& EnsureShapingControl()
{
    ThrowEngineError(XFAError::cancelled);
}

namespace {

void collect(XFANodeImpl& node, std::vector<XFANode>& found)
{
    for (XFANodeImpl* child : node.children())
        if (found.size() < 24) {
            if (child->isContainer() || child->isKindOf(XFAFormInstanceManagerImpl::classId))
                found.emplace_back(child);
            collect(*child, found);
        }
}

void change(XFANodeImpl& node, std::size_t turn)
{
    if (auto* rows = castObject<XFAFormInstanceManagerImpl>(&node)) {
        if (turn % 2)
            rows->insertInstance(0);
        else
            rows->removeInstance(0);
        return;
    }
    constexpr std::pair<XFATag, const char*> values[]
        = {{XFATag::presence, "hidden"}, {XFATag::h, "5000pt"}, {XFATag::presence, "visible"},
            {XFATag::w, "10pt"}, {XFATag::y, "-20pt"}, {XFATag::h, "0"}};
    const auto& [tag, value] = values[turn % std::size(values)];
    if (node.isValidAttribute(tag))
        node.setText(xqString(value), tag);
}

void layOutAndChange(std::string_view text)
{
    Form form(Form::Packets{std::string(text)});
    form.xfa->addScriptHandler(ImpatientHandler(*form.xfa));
    const XFAFormModel model = &form.model(); // a script may take it out of the document
    errorOf([&] { form.open(); });
    const auto layout = XFAFormLayout::create({}, form.xfa.get());
    errorOf([&] { layout->createLayoutPseudoModel(false); });
    errorOf([&] { layout->runLayout(true); });
    const auto draw = [&] {
        constexpr std::size_t few = 5;
        WritingDriver driver({}, form.xfa.get());
        driver.openDocument();
        for (std::size_t page = 0; page < std::min(layout->getPageCount(), few); ++page)
            errorOf([&] { driver.renderPage(*layout, page); });
    };
    draw();
    for (std::size_t turn = 0; turn < 12; ++turn) {
        std::vector<XFANode> found;
        collect(*model, found);
        if (found.empty())
            return;
        errorOf([&] { change(*found[turn * 7 % found.size()], turn); });
        errorOf([&] { layout->runLayout(false); });
        draw();
        XFALayoutHitTest test;
        layout->findNodesAtPoint(0, {{MeasureUnit::point, 20}, {MeasureUnit::point, 20}}, test);
    }
}

}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    const std::string_view text{reinterpret_cast<const char*>(bytes), size};
    if (text.find("&#") != text.npos
        || std::ranges::any_of(text, [](char c) { return static_cast<signed char>(c) < 0; }))
        return 0;
    return feedEngine(bytes, size, layOutAndChange);
}
