#pragma once

#include "forms/engine/xml/document.h"
#include "forms/xfa/data/model/data_factory.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/storage/packet.h"
#include "forms/xfa/dom/storage/packet_selection.h"
#include "forms/xfa/dom/storage/xdp_pieces.h"
#include "pellumo/api/types.h"

#include <optional>

enum class EqualRows : bool;

// The XFA form of a PDF document as the file stores it, and the models that are made of it.
class piCosDocument {
public:
    explicit piCosDocument(CosDoc document)
        : cosDoc_(document)
    {
    }
    virtual ~piCosDocument() { releaseModels(); }
    piCosDocument(const piCosDocument&) = delete;
    piCosDocument& operator=(const piCosDocument&) = delete;

    XFAAppModelImpl* getAppModel() const { return appModel_.get(); } // null until there is one
    // A new one without packets.
    virtual void resetModels();
    // The models of the stored packets, in place of those that were there. False when the document
    // has no form; a form that can't be read whole raises an error.
    bool loadPackets();
    // Stores those packets that have changed since, and the others as the objects that they are.
    // Where it is wanted, an XFA entry that is one stream stays one, and a missing one is not made.
    void embedXDPStream(bool keepsStream);
    // What ReadCatalogXFA has parsed already. Loading uses it up.
    xqDocument storedXDP;
    // The models are an open form. Else they are what the file stores, and no packet is made anew.
    bool isLoaded = false;
    bool isSavingInternally = false; // a copy for an XDP, for which the form is prepared already

    // The packets of a copy that is submitted, with what is encrypted in the place of what it
    // hides. The document gets its own back at the end.
    class SubmittedPackets {
    public:
        explicit SubmittedPackets(piCosDocument& form);
        ~SubmittedPackets();
        SubmittedPackets(const SubmittedPackets&) = delete;

    private:
        piCosDocument& form_;
        CosObj entry_;
    };

    // Takes the data of an XDP or of other XML, through the form's stylesheet where it has one. The
    // form is empty then, until it is merged anew. An error leaves all as it was.
    void importXFAData(xqStreamFile& file);
    // The same without a stylesheet. An XDP with a template replaces all packets.
    void loadPacketsFromFile(xqStreamFile& file);
    // All that has been filled in, with the rows, for the same form later. Passwords that stand in
    // no data are left out. What is loaded has to be merged anew, too.
    std::string writeState();
    void loadState(std::string_view state);
    // A file that stores no data gets them from the document's fields, also without any XFA form.
    void loadDataForExport(bool withPasswords = false);

    // The models and packets themselves, but for those that are made: they stand nowhere.
    std::vector<XFANode> collectXDPPackets(const XDPExportOptions& options);
    // Both are false once the person has been told why not. The encoding may be empty. Without a
    // list of packets, the second writes "datasets"; without a form, it writes nothing.
    bool writeXDPPackets(xqStreamFile& stream, const std::vector<XFANode>& packets,
        bool usesStylesheet, const xqString& encoding);
    bool exportXDP(xqStreamFile& stream, XDPExportOptions options, bool usesStylesheet,
        const xqString& encoding);
    // Canonical XML of the packets, to be compared with that of another state. Empty without a
    // form; nothing once the person has been told of an error.
    std::optional<std::string> getDocModAnalysis(std::int32_t kind); // 1 to 4; 0 is empty
    std::optional<std::string> getChangeAnalysis();

    // From the configuration.
    bool adjustsData = true;
    xqString configLocale; // may be empty
    std::vector<xqString> submitUrls;
    // The one of these addresses that the data choose. Without any, the data may bring one of their
    // own.
    xqString getSubmitURL(bool withoutDataURL) const;

    // As the document's metadata name them; empty where they don't.
    const xqString& getProducer() const { return getMakers().producer; }
    const xqString& getCreatorTool() const { return getMakers().creatorTool; }

protected:
    void releaseModels();
    void forgetDocument() { cosDoc_ = nullptr; }

private:
    struct Makers {
        xqString producer, creatorTool;
    };
    const Makers& getMakers() const;

    using StoredPacket = XDPPiece;
    std::vector<StoredPacket> packetsToStore();
    CosObj newEntry(const std::vector<StoredPacket>& packets, bool keepsStream);
    // The streams of the array, when it has one for each of the packets; else none.
    std::vector<CosObj> findStoredStreams(CosObj entry) const;

    XFANode makeEmbeddedPDF();
    std::string makePacketReport(const XDPExportOptions& options, EqualRows rows);
    std::optional<std::string> buildPacketReport(const XDPPacketNames& names, EqualRows rows);

    void replaceData(xqDocumentImpl& source);
    void takeData(xqElementImpl& packet);
    void takePacket(const XFAPacketImpl& packet);
    void readConfig(const xqElementImpl& config);
    void readConfigDataOptions(const xqElementImpl& data);

    CosDoc cosDoc_;
    bool isSubmitting_ = false;
    XFAAppModel appModel_;
    xqRef<XFADataModelFactoryImpl> dataFactory_;
    mutable std::optional<Makers> makers_;
    std::vector<StoredPacket> storedPackets_; // as they were last loaded or stored
};
