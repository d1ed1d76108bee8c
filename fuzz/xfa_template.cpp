// Loads a template with its configuration and locales, reads all that its nodes have and work out,
// writes to its fields, and saves it. resources/test-forms/every-element.xdp is a seed.
//
// Needs: forms/engine/base forms/engine/base/io forms/engine/locale forms/engine/xml
// Needs: forms/engine/xml/io forms/engine/xml/query forms/host/files/file.cpp
// Needs: forms/host/files/path.cpp forms/xfa/security/base forms/xfa/security/dsig
// Needs: forms/xfa/security/xml forms/xfa/security/xenc forms/xfa/dom/compare forms/xfa/dom/events
// Needs: forms/xfa/dom/kinds forms/xfa/dom/model forms/xfa/dom/names forms/xfa/dom/node
// Needs: forms/xfa/dom/protos forms/xfa/dom/schema forms/xfa/dom/script forms/xfa/dom/som
// Needs: forms/xfa/dom/storage forms/xfa/dom/tree forms/xfa/dom/values system
// Needs: forms/xfa/config/device forms/xfa/config/locales forms/xfa/config/packets
// Needs: forms/xfa/config/settings forms/xfa/template/barcodes forms/xfa/template/containers
// Needs: forms/xfa/template/content forms/xfa/template/fields forms/xfa/template/grammar
// Needs: forms/xfa/template/model forms/xfa/template/properties forms/xfa/template/svg
// Needs: forms/package/utf8_text.cpp forms/xfa/dom/queries forms/xfa/template/queries

#include "forms/xfa/template/testing.h"
#include "fuzz/engine.h"
#include "fuzz/without_layout.h"

using namespace XFATesting;

namespace {

void writeToFields(XFANodeImpl& node)
{
    if (auto* field = castObject<XFAFieldImpl>(&node)) {
        errorOf([&] { field->setFormattedValue(field->getFormattedValue()); });
        errorOf([&] { field->setEditValue(field->getEditValue()); });
        errorOf([&] { field->setItemState(0, true); });
        errorOf([&] { field->deleteItem(0); });
        errorOf([&] {
            field->setScriptProperty("borderColor", "1,2,3");
            field->getElement(XFATag::border)
                ->getElement(XFATag::edge, 3)
                ->setText("1pt", XFATag::thickness);
            field->getElement(XFATag::caption)
                ->getElement(XFATag::font)
                ->setText("9pt", XFATag::size);
        });
    }
    for (const XFANode& child : node.children().snapshot())
        writeToFields(*child);
}

}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    return feedEngine(bytes, size, [](std::string_view text) {
        const Design design(Design::Packets{std::string(text)});
        XFATemplateModelImpl* model = GetXFATemplateModel(design.xfa.get());
        if (!model)
            return;
        readDerivedValues(*model);
        writeToFields(*model);
        model->convertLegacyReferences();
        readEverything(*model);
        design.save();
        model->pruneDefaults(*model);
    });
}
