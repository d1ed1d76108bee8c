#pragma once

#include "forms/xfa/xmp/xmp_wrapper.h"

class XFAAppModelImpl;
class XFANodeImpl;

// Brings the descriptions of a form's template and its XMP into step: the newer side wins. Errors
// are those of the wrapper and of the nodes, and leave what was changed until then.
class XFAMetadataSync {
public:
    // The model must outlive this. Without a date, the present is published; without
    // `updateTemplate`, the form is never changed.
    XFAMetadataSync(XFAAppModelImpl& appModel, const xqString& packet, const xqString& metadataDate,
        bool updateTemplate);

    // An empty text leaves the property as it is.
    void setCreatorTool(const xqString& text, bool writesNow);
    void setProducer(const xqString& text, bool writesNow);
    // A `part` of 0 claims no conformance. Any other keeps out the properties that PDF/A lacks.
    void setPDFAIdentification(
        std::uint32_t part, const xqString& conformance, const xqString& amendment);

    // The whole run, and the metadata for the document.
    xqString synchronize(std::uint32_t format);

    // With the flag, what the template has won becomes the form's own "xmpmeta" packet.
    void reconcile(bool storesPacket);
    bool isXMPCurrent();
    void storeXMPPacket(const xqString& packet); // nothing when the form has none

    void writeTemplateDescToXMP();
    void writeSubformDescs(); // of all nodes below the root subform
    void writeDescTree(XFANodeImpl& node);
    void writeNodeDesc(XFANodeImpl& node); // no property is overwritten
    void writePDFAIdentification();
    void updateTemplateFromXMP();

private:
    XFANodeImpl* findInTemplate(const xqString& expression) const;
    void writeDublinCore(XFANodeImpl& desc);

    xqString metadataDate_;
    XMPWrapper xmp_;
    bool updateTemplate_;
    XFAAppModelImpl& appModel_;
    xqString creatorTool_;
    xqString producer_;
    std::uint32_t pdfaPart_ = 0;
    xqString pdfaConformance_;
    xqString pdfaAmendment_;
};

// The XML of the form's "xmpmeta" packet; empty when it has none.
xqString ReadXDPMetadataPacket(XFAAppModelImpl& appModel);
