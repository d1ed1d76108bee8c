#pragma once

#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/storage/options.h"
#include "forms/xfa/dom/storage/packet.h"
#include "forms/xfa/dom/storage/services.h"

// Reads and writes XFA documents: an XDP with its packets, or a single packet. Options are given
// as `format="pretty" indentLevel='2'`, and stay set.
class XFAXMLStorage final : public XFAService {
public:
    explicit XFAXMLStorage(const xqFileId& baseFile = {})
        : baseFile_(baseFile)
    {
    }

    void setOption(const xqString& name, const xqString& value, bool isFixed = false) override;
    // "setPI" and "XFAOption" change the model's document, where there is one.
    void parseOptions(const xqString& text, XFAModelImpl* model);
    xqString getGenerator() const { return textOf(generator_); }
    xqString getAPIVersion() const { return textOf(apiVersion_); }

    // Into a model that has a document, the packets are merged. XML that can't be read leaves the
    // model as it was. False when it has no element. Loaded forward only, the stream must stay open
    // as long as the model is used.
    bool loadStream(XFAAppModelImpl& appModel, xqStreamFile& stream, const xqString& options = {},
        const xqString& xsltDebugFile = {});
    bool loadFile(XFAAppModelImpl& appModel, const xqString& options = {},
        const xqString& xsltDebugFile = {});

    // The visitor sees each packet as plain XML, before any model is made.
    using PacketVisitor = std::function<void(const XFAPacket& packet)>;
    bool loadPackets(XFAAppModelImpl& appModel, xqStreamFile& stream, const PacketVisitor& visitor,
        bool needsXFARoot);
    bool loadDocument(XFAAppModelImpl& appModel, xqDocumentImpl& document,
        const PacketVisitor& visitor, bool needsXFARoot);

    // The whole XML document in which the model stands.
    void saveStream(XFAModelImpl& model, xqStreamFile& stream, const xqString& options = {});
    void saveFile(XFAModelImpl& model, const xqString& options = {}); // whole, or not at all
    // Writes the packets inside "xdp:xdp", or inside the wrapper where one is named.
    void saveXDP(const xqString& wrapperName, xqStreamFile& stream,
        std::span<const XFANode> packets, const xqString& options = {});

    // At the top of a document. Reading joins all of that target into the first.
    static xqString getProcessingInstruction(xqAtom target, xqDocumentImpl& document);
    static void setProcessingInstruction(
        xqDocumentImpl& document, xqAtom target, const xqString& text);
    static void setPseudoAttribute(xqString& text, std::string_view name, std::string_view value);

private:
    static xqString textOf(const XFAOptionRecord& option)
    {
        return option.isSet() ? option.getString() : xqString::getEmpty();
    }

    bool load(XFAAppModelImpl& appModel, const std::shared_ptr<xqStreamFile>& stream,
        const xqString& options, const xqString& xsltDebugFile);
    xqDocument readForward(XFAAppModelImpl& appModel, const std::shared_ptr<xqStreamFile>& stream,
        const xqString& xsltDebugFile);
    xqDocument readTransformed(xqStreamFile& stream, const xqString& xsltDebugFile);
    xqDocument parse(xqStreamFile& stream) const;
    void takeOptionsOf(xqDocumentImpl& document, XFAModelImpl& model);
    void dropOtherModels(XFAAppModelImpl& appModel, xqElementImpl& root) const;
    void buildModels(XFAAppModelImpl& appModel, xqElementImpl& root) const;
    xqXMLSaveOptions prepareSave(xqDocumentImpl& document);

    xqFileId baseFile_;
    XFAOptionRecord generator_{"generator", "%s"};
    XFAOptionRecord apiVersion_{"APIVersion", "%s"};
    XFAOptionRecord processXSL_{"processXSL", "%b"};
    XFAOptionRecord stylesheetFile_{"XSL", "%s"};
    XFAOptionRecord stylesheetText_{"XSLFile", "%s"};
    XFAOptionRecord incrementalLoad_{"incrementalLoad", "none|forwardOnly"};
    XFAOptionRecord model_{"Model", "%s"};
    XFAOptionRecord setPI_{"setPI", "%s"};
    XFAOptionRecord xfaOption_{"XFAOption", "%s"};
    XFAOptionRecord format_{"format", "raw|simple|pretty"};
    XFAOptionRecord encoding_{"encoding", "%s"}; // accepted, but the stream decides
    XFAOptionRecord indentLevel_{"indentLevel", "%d"};
    XFAOptionRecord quote_{"attributeQuoteChar", "'|\""};
    XFAOptionRecord entityChars_{"entityChars", "%s"};
    XFAOptionRecord minEntity_{"minEntityCharRange", "%d"};
    XFAOptionRecord maxEntity_{"maxEntityCharRange", "%d"};
};
