/*
 * Decides how a form is treated: laid out anew or with the pages of its file, drawn live or not,
 * interactive or not, printed or not. AnalyzeXFAAppModel() judges the model alone: the
 * configuration proposes, then the template may overrule it. piDocumentContext::getAnalysis() adds
 * what the document's catalog, signatures and pages say, and keeps the result for later calls. Its
 * steps build on flags set by earlier ones, so their order matters. Where the context has no
 * template model, loadDesign() makes one from the stored packets, without the data.
 */
#include "forms/document/xfa_form/loading/form_analysis.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/packets/stored_form.h"
#include "forms/document/xfa_output/formfields/records/form_pages.h"
#include "forms/engine/base/number_text.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/support/form_objects.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/config/connections/connection_set.h"
#include "forms/xfa/config/settings/configuration_model.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/dom/storage/xml_storage.h"
#include "forms/xfa/template/model/template_model.h"
#include "pellumo/api/pd_model.h"

namespace {

// The setting as it is written; empty without one.
xqString settingOf(XFANodeImpl& from, const xqString& expression)
{
    return PeekXFAText(FindXFASetting(from, expression));
}

// The destination is resolved as a path below present. If it leads to something other than a pdf
// element, the first pdf child is taken, and where there is none the result is null.
XFANode findOutput(XFANodeImpl& configuration)
{
    const XFANode present = configuration.peekElement(XFATag::present);
    if (!present)
        return nullptr;
    if (const xqString destination = settingOf(*present, "destination"_xq);
        !destination.isEmpty()) {
        const XFANode named = castObject<XFANodeImpl>(
            present->resolveNode(destination, {.peekOnly = true, .nodesOnly = true}).get());
        if (GetXFATag(named) == XFATag::pdf)
            return named;
    }
    return present->getChildByTag(XFATag::pdf, 0);
}

bool forbidsInteraction(XFAAppModelImpl& model)
{
    const XFAConnectionSetModelImpl* connections = GetXFAConnectionSetModel(model);
    if (!connections)
        return false;
    for (XFANodeImpl* connection : connections->children())
        if (auto* schema = castObject<XFAXSDConnectionImpl>(connection);
            schema && !schema->isInteractive())
            return true;
    return false;
}

// Each viewer has its settings in an element of its own name, and those of a version below that. A
// form that was made for another one is as dynamic here.
bool requiresDynamicRender(const xqElementImpl& configuration)
{
    // Goes down exactly three levels, such as pellumo, pellumo7, dynamicRender, whatever the first
    // two are called. The text has to be "required" to the letter, without blanks around it; an
    // element without content is passed over.
    for (const xqElement& viewer : GetChildElements(&configuration))
        for (const xqElement& version : GetChildElements(viewer.get()))
            for (const xqElement& setting : GetChildElements(version.get()))
                if (setting->getLocalName() == "dynamicRender"_xa && setting->getFirstChild()
                    && setting->getFirstChild()->getNodeValue() == "required"_xq)
                    return true;
    return false;
}

void readConfiguration(XFAAppModelImpl& model, XFAFormAnalysis& analysis)
{
    XFAConfigurationModelImpl* configuration = GetXFAConfigurationModel(model);
    if (!configuration)
        return;
    analysis.needsDynamicRender
        = settingOf(*configuration, "pellumo.pellumo7.dynamicRender"_xq) == "required"
        || requiresDynamicRender(*configuration->getXMLElement());
    const XFANode output = findOutput(*configuration);
    if (!output)
        return;
    analysis.isScriptModelNone = settingOf(*output, "scriptModel"_xq) == "none";
    analysis.isInteractive = settingOf(*output, "interactive"_xq) == "1";
    if (analysis.isInteractive && forbidsInteraction(model)) {
        constexpr std::uint32_t error = 3;
        // The error is noted in the model and not thrown, so that the analysis goes on, with the
        // form as one that isn't interactive.
        model.addError(xqExFull(XFAError::connectionNotUsable, error));
        analysis.isInteractive = false;
    }
    analysis.version = settingOf(*output, "version"_xq);
    // Has to come after the setting was read, as it overrules it: a form configured for 1.5 loses
    // the flag, while one that states no version keeps what it asked for.
    if (!analysis.version.isEmpty() && ParseEngineNumber(analysis.version) < 1.6)
        analysis.needsDynamicRender = false;
    // Without the element the level stays -1, while text that doesn't begin with a number gives 0.
    if (const XFANode level = output->peekElement(XFATag::zorvikExtensionLevel))
        analysis.extensionLevel = std::strtol(PeekXFAText(level).c_str(), nullptr, 10);
}

bool areFormsDrawnLive(XFAVersion version)
{
    const bool prefersLegacy
        = PeluView.getBoolPref("FeatureLockdown", "UseXFALegacyRendering", false)
        || !PeluView.getBoolPref("AVPrivate", "ForceXFADirectRender", true);
    // The preferences decide only below 33: with ForceXFADirectRender off, a template of version
    // 32 isn't drawn live, and one of 33 is.
    return !prefersLegacy || version >= 33;
}

bool canBeDrawnLive(XFATemplateModelImpl& design)
{
    return !design.isCompatibilityFlagSet(XFACompatibilityFlag::legacyPositioning)
        && !design.isCompatibilityFlagSet(XFACompatibilityFlag::legacyRendering)
        && areFormsDrawnLive(design.getVersion());
}

// The settings and the template of a form that has not been loaded, and not its data, of which
// there may be much.
XFAAppModel loadDesign(const xqDocumentImpl& xdp)
{
    const xqDocument design = xqDocumentImpl::create();
    for (const xqElement& root : GetChildElements(&xdp))
        if (IsXFARootElement(*root)) {
            // The root is copied without its children, and just the two packets are then added to
            // it in full. The first XFA root is the only one used.
            const xqNode copy = design->importNode(*root, false);
            design->appendChild(copy.get());
            for (const xqElement& packet : GetChildElements(root.get()))
                if (packet->getLocalName() == "template"_xa
                    || packet->getLocalName() == "config"_xa)
                    copy->appendChild(design->importNode(*packet, true).get());
            break;
        }
    const auto model = makeRef<XFAAppModelImpl>();
    model->addFactory(CreateXFATemplateModelFactory());
    const auto configuration = NewXFAConfigurationModelFactory();
    configuration->setOptions("doFixups"_xq, xqString::getZero(), true);
    model->addFactory(configuration);
    XFAXMLStorage().loadDocument(*model, *design, {}, true);
    return model;
}

bool needsRendering(PDDoc document)
{
    bool needs = false;
    // A host error ends the block with needs still false, so a catalog that can't be read counts
    // as one without the entry. So does an entry that isn't a boolean.
    tryHost([&] {
        const CosObj entry
            = Cos.getDictEntry(Cos.getDocRoot(PDModel.getCosDoc(document)), "NeedsRendering"_atom);
        needs = Cos.getObjectType(entry) == CosKind::boolean && Cos.getBoolean(entry);
    });
    return needs;
}

bool hasWidget(CosObj page)
{
    return std::ranges::any_of(GetArrayItems(Cos.getDictEntry(page, "Annots"_atom)),
        [](CosObj annotation) { return IsDict(annotation) && IsWidgetDict(annotation); });
}

// Forms whose pages are drawn live, or still to come, have no fields by nature.
bool isPrinted(const XFAFormAnalysis& analysis, PDDoc document)
{
    // Forms that aren't dynamic qualify, and dynamic ones only once pages were noted for them. A
    // flattened file has a form dictionary without fields and no widget on its pages; a single
    // widget left on one page makes the answer false. So does a host error, because nothing has
    // been assigned by then.
    bool isWithoutFields = false;
    if (analysis.isInteractive && !analysis.usesZazoFormLayout
        && (!analysis.needsDynamicRender || HasNotedFormPages(document)))
        tryHost([&] {
            const CosObj form = GetFormDict(PDModel.getCosDoc(document));
            isWithoutFields = IsDict(form)
                && GetArrayItems(Cos.getDictEntry(form, "Fields"_atom)).empty()
                && !needsRendering(document)
                && std::ranges::none_of(ListFormPages(document), hasWidget);
        });
    return isWithoutFields;
}

}

XFAFormAnalysis AnalyzeXFAAppModel(XFAAppModelImpl& model)
{
    XFAFormAnalysis analysis;
    readConfiguration(model, analysis);
    XFATemplateModelImpl* design = GetXFATemplateModel(&model);
    if (!design)
        return analysis;
    // The profile overrules the configuration, and the early return leaves usesZazoFormLayout
    // false.
    if (design->getEnum<XFABaseProfile>(XFATag::baseProfile) == XFABaseProfile::interactiveForms) {
        analysis.needsDynamicRender = false;
        analysis.isInteractiveFormsProfile = true;
        return analysis;
    }
    analysis.usesZazoFormLayout = analysis.needsDynamicRender && canBeDrawnLive(*design);
    return analysis;
}

bool IsPrintedXFAForm(PDDoc document)
{
    // Parses the stored packets anew at each call, and goes without the corrections that
    // getAnalysis() makes for signed files.
    const xqDocument stored = ParseStoredXDP(PDModel.getCosDoc(document));
    return stored && isPrinted(AnalyzeXFAAppModel(*loadDesign(*stored)), document);
}

const XFAFormAnalysis& piDocumentContext::getAnalysis() const
{
    static const XFAFormAnalysis unknown;
    if (analysis_)
        return *analysis_;
    XFAAppModel model = getAppModel();
    if (!GetXFATemplateModel(model.get())) {
        // This answer isn't kept, so a later call tries again and finds packets that have come in
        // since.
        if (!storedXDP)
            return unknown;
        model = loadDesign(*storedXDP);
    }
    analysis_ = AnalyzeXFAAppModel(*model);
    // Before 1.6 no form was written by its viewer. One that states no version is of 1.7.
    const bool mayNeedRendering
        = analysis_->version.isEmpty() || ParseEngineNumber(analysis_->version) >= 1.6;
    // Comes first, since the steps below read it. As it is false without a document, the next
    // condition can hand document_ to HasSignedField() without a test of its own. That condition
    // has to precede isPrinted(), which answers false for forms that are drawn live.
    analysis_->catalogNeedsRendering = document_ && mayNeedRendering && needsRendering(document_);
    // Nobody writes pages into a file that somebody has signed without them. They are drawn live.
    if (analysis_->catalogNeedsRendering && !analysis_->isInteractiveFormsProfile
        && HasSignedField(document_))
        analysis_->needsDynamicRender = analysis_->usesZazoFormLayout = true;
    // Pages that are signed or printed stay as they are: the form goes on as one that has always
    // had them.
    analysis_->isPrinted = document_ && isPrinted(*analysis_, document_);
    // Clears the flag only after isPrinted() has read it: a form no longer marked as dynamic would
    // pass there without noted pages. This applies, for example, to a signed dynamic form that
    // isn't drawn live and whose catalog asks for no rendering.
    if (analysis_->needsDynamicRender && !analysis_->usesZazoFormLayout
        && !analysis_->catalogNeedsRendering && document_
        && (analysis_->isPrinted || HasSignedField(document_)))
        analysis_->needsDynamicRender = false;
    return *analysis_;
}

bool piDocumentContext::needsDynamicRender(bool orCatalogSaysSo) const
{
    const XFAFormAnalysis& analysis = getAnalysis();
    // With orCatalogSaysSo, a form whose pages are still to be written counts as well; postLoad()
    // asks this way, so that such a form gets rendered.
    return analysis.needsDynamicRender || (orCatalogSaysSo && analysis.catalogNeedsRendering);
}

bool piDocumentContext::isInteractiveFormsProfile() const
{
    return getAnalysis().isInteractiveFormsProfile;
}
