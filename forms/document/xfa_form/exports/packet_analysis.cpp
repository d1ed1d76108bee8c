/*
 * Loads a document's stored XFA packets into a temporary model and keeps what it learns in a map
 * by document. XFAAnalyzeXFAPackets fills the map, and XFARequiresDynamicRendering has it filled
 * before it looks there. The keys are handles, so ForgetXFAPacketAnalysis has to run when a
 * document closes, or a later one with the same handle could get its answers.
 */
#include "forms/document/xfa_form/exports/packet_analysis.h"

#include "forms/document/net/host_protocol.h"
#include "forms/document/xfa_form/loading/form_analysis.h"
#include "forms/document/xfa_form/packets/stored_form.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/config/settings/configuration_model.h"
#include "forms/xfa/dom/storage/xml_storage.h"
#include "forms/xfa/template/model/template_model.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/xfa.h"

#include <map>

namespace {

struct PacketAnalysis {
    bool hasXFA = false;
    bool needsDynamicRender = false;
};

std::map<PDDoc, PacketAnalysis>& analyses()
{
    // Never deleted, so the map is still there for calls that come while the program ends.
    static auto& known = *new std::map<PDDoc, PacketAnalysis>;
    return known;
}

// Nothing when the packets can't be loaded.
std::optional<PacketAnalysis> analyse(PDDoc document)
{
    const CosDoc objects = PDModel.getCosDoc(document);
    // No XFA entry is an answer like others, with both members false, and is remembered. Only a
    // failed load gives nothing.
    if (IsNull(GetCatalogXFAEntry(objects)))
        return PacketAnalysis{};
    const piProtocol::ActingFor acting(GetHostProtocol(), document);
    const StoredForm form = ReadCatalogXFA(objects, true, false);
    if (!form.xdp)
        return std::nullopt;
    // Template and configuration alone: no data is merged, and no script runs.
    const auto model = makeRef<XFAAppModelImpl>();
    const auto configuration = NewXFAConfigurationModelFactory();
    configuration->setOptions("doFixups"_xq, xqString::getZero(), true);
    model->addFactory(configuration);
    model->addFactory(CreateXFATemplateModelFactory());
    if (!XFAXMLStorage().loadDocument(*model, *form.xdp, {}, true)
        || !GetXFATemplateModel(model.get()))
        return std::nullopt;
    return PacketAnalysis{true, AnalyzeXFAAppModel(*model).needsDynamicRender};
}

}

bool XFAAnalyzeXFAPackets(PDDoc document)
{
    if (!document)
        return false;
    if (const auto known = analyses().find(document); known != analyses().end())
        return known->second.hasXFA;
    std::optional<PacketAnalysis> analysis;
    ReportingEngineErrors([&] { analysis = analyse(document); });
    // After a failure the analysis is empty, and the map isn't touched.
    return analysis && analyses().emplace(document, *analysis).first->second.hasXFA;
}

std::int16_t XFARequiresDynamicRendering(PDDoc document)
{
    // Another plug-in may have put its own entry there.
    if (!document || !XFA.analyzeXFAPackets(document))
        return 0;
    const auto known = analyses().find(document);
    // If another plug-in's entry gave the answer, this map may not know the document, which then
    // counts as not dynamic.
    return known != analyses().end() && known->second.needsDynamicRender;
}

void ForgetXFAPacketAnalysis(PDDoc document)
{
    analyses().erase(document);
}
