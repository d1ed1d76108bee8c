#pragma once

#include "forms/engine/base/io/file_id.h"
#include "forms/xfa/dom/model/model_factory.h"

struct XFAForwardLoad;

// `xfa`: the root of one document. Its children are the models of the packets, and the packets
// that no factory knows.
class XFAAppModelImpl final : public XFAModelImpl {
public:
    XFA_CLASS_ID(29319, XFAModelImpl)

    XFAAppModelImpl(); // with "$event"
    ~XFAAppModelImpl() override;

    // What the document's layer decides.
    struct Settings {
        XFAVersion targetVersion = newestXFAVersion;
        XFAOutputBelow outputBelow = XFAOutputBelow::warn;
        XFASourceAbove sourceAbove = XFASourceAbove::warn;
        XFASourceBelow sourceBelow = XFASourceBelow::update;
        bool recordsOriginalNamespace = true;
        bool checksRichTextVersion = false; // of what comes from other documents
        bool resolvesUseHref = true;
        bool holdsUseBack = false;
        // A fragment's copy is left out of what is saved, and its "usehref" stays.
        bool keepsReferences = false;
        // The template of the document that the node's "usehref" names, or null; the resolver keeps
        // it alive. Without it no other document is loaded.
        std::function<XFAModel(XFANodeImpl& node)> fragmentResolver;
        // While it is on, a copied image remembers these places, where its file is looked for.
        bool recordsBaseLocations = false;
        std::vector<xqFileId> baseLocations;
        std::function<void()> beforeSave; // of any node
    } settings;

    // The tracker of the script that is running: its handler passes it to every read.
    XFADependencyTracker* dependencyTracker = nullptr;

    // Each takes the place of the one for the same packet or language; the handler is copied.
    void addFactory(const XFAModelFactory& factory);
    void addScriptHandler(const XFAScriptHandler& handler);
    void addPseudoModel(xqAtom shortcut, const XFAPseudoModel& pseudoModel); // the first one counts
    void removePseudoModel(xqAtom shortcut);
    void releasePseudoModelDispatchers();
    void announceRemoval(XFANodeImpl& node); // to the script handlers

    // An empty packet for each factory, in place of all that it had.
    void newDocument();
    // The factory's model, of an empty packet if there was none.
    XFAModelImpl* ensureModel(XFAModelFactoryImpl& factory);

    XFAModelImpl* findModel(XFATag tag); // null when it has no such packet

    // Null unless that document is read forward only.
    XFAForwardLoad* getForwardLoad(const xqDocumentImpl* document) const;
    void addForwardLoad(std::unique_ptr<XFAForwardLoad> load);

    void addCompatibilityFlags(XFACompatibilityFlags flags) { flags_ |= flags; }
    void clearCompatibilityFlags() { flags_ = 0; }
    // Its own.
    bool testCompatibilityFlags(XFACompatibilityFlags flags) const { return flags_ & flags; }
    bool isCompatibilityFlagSet(XFACompatibilityFlag flag) override; // the template's

    // The root of an XDP, or a single packet.
    void loadPacket(xqElementImpl& root, const XFACreatorInfo& creator) override;
    void mergePacket(xqElementImpl& root, const XFACreatorInfo& creator) override;
    // Packets alone.
    using XFAModelImpl::createNode;
    XFANode createNode(XFATag tag, XFANodeImpl* parent, xqAtom name, xqAtom namespaceURI,
        bool checksVersion) override;
    // Only "uuid" and "timeStamp" can be set.
    XFAAttribute readAttribute(XFATag tag, XFARead read, XFACheck check) override;
    void setAttribute(const XFAAttribute& value, XFATag tag) override;

    // These reach all its models.
    std::vector<xqExFull> getErrorList() override;
    void clearErrorList() override;
    void prepareSave(bool forScript) override;
    void postSave() override;
    bool fireReady(bool again = false) override;
    bool checkVersionCompliance(ReferenceMapper& target) override;
    void collectScripts(XFAListImpl& scripts, const xqString& filter) override;

    XFAEventManager* getEventManager() override { return events_.get(); }
    XFAScriptHandler* getScriptHandler(const xqString& language) override;
    XFAPseudoModelImpl* getPseudoModel(xqAtom shortcut) override;
    std::span<const XFAModelFactory> getFactories() override { return factories_; }
    xqRef<const xqLocaleSet> getFormLocales() override;
    void appendChild(XFATreeImpl& child, XFAValidate validate = XFAValidate::yes) override;
    void insertChild(
        XFATreeImpl& child, XFATreeImpl& before, XFAValidate validate = XFAValidate::yes) override;
    bool checkChildAllowed(XFATag tag, std::uint16_t messageId = 0) override;
    XFAPropertyType getPropertyType(XFATag tag) override;
    xqAtom getNS() override;
    xqAtom getBaseNS() override;
    xqAtom getCurrentNS() override;
    std::optional<XFADynamicProperty> getDynamicProperty(
        xqAtom name, XFABy by, bool specifiedOnly) override;
    void listDynamicProperties(std::vector<xqString>& names, DynamicNames which) override;
    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    struct NamedPseudoModel {
        xqAtom shortcut;
        XFAPseudoModel object;
    };

    void loadPackets(xqElementImpl& root, const XFACreatorInfo& creator);
    void placeModel(XFAModelImpl& model, XFATreeImpl* before);

    std::vector<XFAModelFactory> factories_;
    std::vector<std::unique_ptr<XFAScriptHandler>> handlers_;
    std::vector<NamedPseudoModel> pseudoModels_;
    std::vector<std::unique_ptr<XFAForwardLoad>> forwardLoads_;
    std::unique_ptr<XFAEventManager> events_;
    XFACompatibilityFlags flags_ = 0;
};

using XFAAppModel = xqRef<XFAAppModelImpl>;
