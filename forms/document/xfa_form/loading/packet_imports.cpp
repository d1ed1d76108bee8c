/*
 * Brings annotations and metadata that came as packets beside a form into the document itself.
 * Both functions get their packet from findPacket(), which also refuses when the form isn't ready
 * or the document may not be changed, and both hold a DocFlagsGuard while they write. Annotations
 * are converted to FDF and merged, metadata is set as XML text.
 */
#include "forms/document/xfa_form/loading/packet_imports.h"

#include "forms/document/datafiles/xfdf/xfdf.h"
#include "forms/document/xfa_form/above/form_data.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/fdf/fdf_xml.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/pd_metadata.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

namespace {

// Null where the document takes nothing.
xqElementImpl* findPacket(piDocumentContext& form, xqAtom space)
{
    // checkDocPermission() gives 0 for what is allowed. The permission to modify annotations
    // decides for the metadata, too.
    if (!form.loading().isViewAttached || !form.isLoaded
        || PDModel.checkDocPermission(
            form.getDocument(), permissionAnnotation, modifyOperation, nullptr))
        return nullptr;
    for (XFANodeImpl* packet : form.getAppModel()->children())
        if (packet->getTag() == XFATag::packet && packet->getNS() == space)
            return packet->getXMLElement();
    return nullptr;
}

}

bool ImportPacketAnnotations(piDocumentContext& form)
{
    xqElementImpl* packet = findPacket(form, GetXFDFNamespace());
    const xqElementImpl* annotations = FirstChildElementNamed(packet, "annots"_xa);
    if (GetChildElements(annotations).empty())
        return false;
    const DocFlagsGuard flags(form.getDocument());
    bool isImported = false;
    const std::int32_t error = tryHost([&] {
        const SharedFDF data(OwnedFDF(ConvertXFADataToFDF(packet, true)));
        isImported = data && MergeFDFIntoDoc(form.getDocument(), data);
    });
    // The form can be filled in without them.
    if (error) {
        // The error is shown as a note and otherwise counts as nothing imported.
        char text[256] = {};
        PeluSupport.getErrorString(error, text, sizeof text);
        ShowEngineAlert(xqString(text), EngineAlert::note);
    }
    return isImported && !error;
}

bool ImportPacketMetadata(piDocumentContext& form)
{
    // Without the host's metadata table no packet is looked for.
    const xqElementImpl* packet = PDMetadata ? findPacket(form, "adobe:ns:meta/"_xa) : nullptr;
    if (!packet)
        return false;
    xqMemoryStreamFile stream;
    // Writes the packet's element alone and not the whole XDP that it stands in.
    SaveXML(*packet->getOwnerDocument(), stream, packet, {.hasDeclaration = false});
    const DocFlagsGuard flags(form.getDocument());
    PDMetadata.setDocXMP(form.getDocument(), NewASTextFromXQString(stream.getText()).handle());
    return true;
}
