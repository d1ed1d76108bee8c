// Opens a form with its scripts, data and saved state, uses all of it, saves it, and opens what was
// saved. Seeds: resources/test-forms/order.xdp, and resources/test-packages/swelling.xdp, which
// makes much of little.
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
// Needs: forms/xfa/data/description forms/xfa/data/model forms/xfa/data/nodes
// Needs: forms/xfa/data/records forms/xfa/data/transform forms/xfa/dom/host forms/xfa/dom/queries
// Needs: forms/xfa/template/queries forms/xfa/config/connections
// Needs: forms/document/xfa_scripts/formcalc/formcalc_handler.cpp forms/engine/formcalc
// Needs: forms/engine/formcalc/functions forms/util/strings/unicode_text.cpp
// Needs: forms/xfa/security/pseudo_models forms/xfa/form/calculation forms/xfa/form/events
// Needs: forms/xfa/form/merge forms/xfa/form/model forms/xfa/form/nodes forms/xfa/form/state
// Needs: forms/package/utf8_text.cpp

#include "forms/xfa/form/testing.h"
#include "forms/xfa/security/base/pki_base.h"
#include "forms/xfa/security/base/security_error_ids.h"
#include "fuzz/engine.h"
#include "fuzz/impatient_scripts.h"
#include "fuzz/without_layout.h"

using namespace XFATesting;

namespace {

// Every saved form fits: its checksum is "AAAA".
struct ConstantDigest final : PKI_Base {
    std::string digest(std::string_view, const xqElementImpl&) override { return {0, 0, 0}; }

    std::optional<Context> begin(Mode, const DSigOptions&) override { return {}; }
    CanonicalMethod getCanonicalizationPreference() const override { return {}; }
    void fillDigestMethod(xqElementImpl&) override { }
    void fillSignatureMethod(xqElementImpl&, Context) override { }
    bool fillSignatureProperties(xqElementImpl&, Context) override { return false; }
    std::string sign(std::string_view, xqElementImpl&, Context, const DSigOptions&) override
    {
        return {};
    }
    SignatureStatus verify(const Signed&, const ReferenceCheck&, const DSigOptions&) override
    {
        return {};
    }
    Encrypted encryptData(xqAtom, std::string_view) override
    {
        ThrowEngineError(SecurityError::cannotEncrypt);
    }
    ByteBuffer encryptKey(xqAtom, const ByteBuffer&, const ByteBuffer&) override
    {
        ThrowEngineError(SecurityError::cannotEncrypt);
    }
    ByteBuffer decryptKey(xqAtom, const ByteBuffer&, const ByteBuffer&, bool) override
    {
        ThrowEngineError(SecurityError::cannotDecrypt);
    }
    ByteBuffer decryptData(xqAtom, const ByteBuffer&, const ByteBuffer&) override
    {
        ThrowEngineError(SecurityError::cannotDecrypt);
    }
};

void collectContainers(XFANodeImpl& node, std::vector<XFANode>& found)
{
    for (XFANodeImpl* child : node.children())
        if (child->isContainer() && found.size() < 24) {
            found.emplace_back(child);
            collectContainers(*child, found);
        }
}

void use(XFAFormModelImpl& model, XFANodeImpl& node)
{
    const auto attempt = [&](const auto& work) {
        errorOf(work);
        errorOf([&] { model.runCalculations(false, model.getValidateService().get()); });
    };
    auto* field = castObject<XFAFormFieldImpl>(&node);
    if (field && field->getModel())
        model.setFocusField(field);
    for (const char* activity : {"enter", "click", "change", "exit"})
        attempt([&] { model.executeEvent(xqString(activity), &node); });
    if (field && field->getModel())
        attempt([&] { SetXFARawValue(node, "7"_xq); });
    if (node.getModel())
        attempt([&] { model.getDeltas(node); });
}

std::string openUseAndSave(std::string_view text)
{
    ConstantDigest digests;
    Form form(Form::Packets{std::string(text)}, &digests);
    form.xfa->addScriptHandler(ImpatientHandler(*form.xfa));
    form.server = [&](const std::string&) { return std::string(text); };
    const XFAFormModel model = &form.model(); // a script may take it out of the document
    errorOf([&] { model->doMerge({.runsInitialize = false, .restoresState = true}); });
    errorOf([&] { model->runInitializeEvents(); });
    errorOf([&] { model->runCalculations(true, nullptr); });
    // Scripts may have merged anew, so each is looked for when its turn has come.
    for (std::size_t i = 0;; ++i) {
        std::vector<XFANode> containers;
        collectContainers(*model, containers);
        if (i >= containers.size())
            return form.save();
        use(*model, *containers[i]);
    }
}

}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    return feedEngine(
        bytes, size, [](std::string_view text) { openUseAndSave(openUseAndSave(text)); });
}
