/*
 * Brings the language, the title and the metadata of the form into the document's catalog, info
 * entries and XMP packet. Language and title are first compared with what the document already
 * has, and a compatibility flag decides whether the form still has a say. The functions share
 * nothing but the document, so each sees what an earlier one wrote.
 */
#include "forms/document/xfa_output/pdf/entries/document_entries.h"

#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/document/xfa_output/pdf/tags/struct_elements.h"
#include "forms/host/tables/host_services.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/template/model/template_model.h"
#include "forms/xfa/xmp/metadata_sync.h"
#include "forms/xfa/xmp/toolkit/metadata.h"
#include "forms/xfa/xmp/toolkit/namespaces.h"
#include "pellumo/api/pd_metadata.h"
#include "pellumo/api/pd_model.h"

namespace {

// Empty when the form doesn't say, or leaves it to the machine.
xqString getFormLanguage(XFAAppModelImpl& appModel)
{
    XFAFormModelImpl* const form = GetXFAFormModel(&appModel);
    XFANodeImpl* const root = form ? form->getFirstChild() : nullptr;
    // The locale is asked for only if the subform specifies it, so that a default isn't taken for
    // the form's word.
    return root && root->getTag() == XFATag::subform && root->isPropertySpecified(XFATag::locale)
        ? ToLanguageTag(root->getText(XFATag::locale))
        : xqString();
}

// Checkers of accessibility look for the title there.
void putTitleIntoXMP(PDDoc document, const xqString& title)
{
    XMPMetadata metadata;
    try {
        const std::string packet = CAS::Text::own(PDMetadata.getDocXMP(document)).utf8();
        // A document without a packet starts from empty metadata, so the title is added either
        // way.
        if (!packet.empty())
            metadata.parse(packet);
        if (metadata.getProperty(XMPNamespace::dublinCore, "title"))
            return;
        metadata.setLocalizedText(XMPNamespace::dublinCore, "title", "x-default", title);
    } catch (const XMP_Error&) {
        return; // what can't be read stays
    }
    PDMetadata.setDocXMP(document, NewASTextFromXQString(metadata.serialize()).handle());
}

}

void WriteXMPMetadata(PDFRDriverBase& driver)
{
    XFAAppModelImpl* const appModel = driver.getAppModel();
    if (!appModel)
        return;
    const RenderOptions& options = driver.getOptions();
    XFAMetadataSync metadata(*appModel, ReadXDPMetadataPacket(*appModel), {}, true);
    metadata.setCreatorTool(options.creator, false);
    metadata.setProducer(options.producer, false);
    // Every conformance but A is declared as B, with a 1 in front in either case.
    if (options.isPDFA)
        metadata.setPDFAIdentification(
            1, options.conformance == XFAConformance::A ? "A"_xq : "B"_xq, {});
    const xqString packet = metadata.synchronize(0);
    if (!packet.isEmpty())
        PDMetadata.setDocXMP(driver.getPdfDocument(), NewASTextFromXQString(packet).handle());
}

// What a document says of itself stays, unless the form insists on its own.

void WriteDocLanguage(PDFRDriverBase& driver)
{
    XFATemplateModelImpl* const design = GetXFATemplateModel(driver.getAppModel());
    const CosObj root = Cos.getDocRoot(driver.getCosDocument());
    const FormString own = FormString::fromCosObj(Cos.getDictEntry(root, "Lang"_atom));
    // A document that says "en" keeps it against a form in fr_FR; with the flag set it gets
    // "fr-FR".
    if (!design
        || (!own.isEmpty()
            && !design->isCompatibilityFlagSet(XFACompatibilityFlag::displayLangAndTabOrder)))
        return;
    const FormString language = NewFormStringFromXQString(getFormLanguage(*driver.getAppModel()));
    // A form without a language doesn't clear the entry, and an equal one isn't written again.
    if (!language.isEmpty() && own != language)
        PutTextEntry(root, "Lang"_atom, language);
}

void WriteDisplayDocTitle(PDFRDriverBase& driver)
{
    XFATemplateModelImpl* const design = GetXFATemplateModel(driver.getAppModel());
    const auto title = design ? design->resolveNode("$template.#subform.#desc.title") : XFATree();
    auto* const node = dynamic_cast<XFANodeImpl*>(title.get());
    // Only a text node with something in it counts as a title; otherwise nothing is written, not
    // even the preference.
    if (!node || node->getTag() != XFATag::text || PeekXFAText(node).isEmpty())
        return;
    const PDDoc owner = driver.getPdfDocument();
    // Without a buffer the call just tells the length.
    const bool hasTitle = PDModel.getInfoString(owner, "Title", nullptr, 0) > 0;
    if (hasTitle && !design->isCompatibilityFlagSet(XFACompatibilityFlag::displayDocTitle))
        return;
    // A title of the document's own isn't replaced even when the form insists; the flag then only
    // switches on its display. A new one goes into the info entry and, where the packet has none,
    // into the packet too.
    if (!hasTitle) {
        SetDocInfoText(owner, "Title", NewASTextFromXQString(PeekXFAText(node)));
        putTitleIntoXMP(owner, PeekXFAText(node));
    }
    const CosDoc document = driver.getCosDocument();
    const CosObj preferences
        = GetOrCreateDictEntry(Cos.getDocRoot(document), "ViewerPreferences"_atom);
    Cos.putDictEntry(preferences, "DisplayDocTitle"_atom, Cos.newBoolean(document, false, true));
}
