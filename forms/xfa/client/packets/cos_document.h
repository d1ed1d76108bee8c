#pragma once

#include "forms/engine/xml/document.h"
#include "forms/xfa/data/model/data_factory.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/storage/packet.h"
#include "pellumo/api/types.h"

#include <optional>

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
    // A new one without packets. also: initModels
    virtual void resetModels();
    // The models of the stored packets, in place of those that were there. False when the document
    // has no form; a form that can't be read whole raises an error.
    bool loadPackets();
    // Stores those packets that have changed since, and the others as the objects that they are.
    // An XFA entry that is one stream stays one where that is wanted.
    void embedXDPStream(bool keepsStream);
    // What ReadCatalogXFA has parsed already. Loading uses it up.
    xqDocument storedXDP;

    // From the configuration.
    bool adjustsData = true; // also: adjustData
    xqString configLocale; // may be empty
    std::vector<xqString> submitUrls;
    // Of those, the one that the data choose. Without any, the data may bring one of their own.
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
    const Makers& getMakers() const; // also: readMetadataInfo

    // Without a name, what stands before the packets.
    struct StoredPacket {
        std::string name;
        std::string xml;
        bool operator==(const StoredPacket&) const = default;
    };
    std::vector<StoredPacket> serialisePackets();
    // The streams of the array, when it has one for each of the packets; else none.
    std::vector<CosObj> findStoredStreams(CosObj entry) const;

    void takePacket(const XFAPacketImpl& packet); // also: onPacketLoaded
    void readConfig(const xqElementImpl& config);
    void readConfigDataOptions(const xqElementImpl& data);

    CosDoc cosDoc_;
    XFAAppModel appModel_;
    xqRef<XFADataModelFactoryImpl> dataFactory_;
    mutable std::optional<Makers> makers_;
    std::vector<StoredPacket>
        storedPackets_; // as they were last loaded or stored; also: packetCache
};
