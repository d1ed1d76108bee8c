#pragma once

#include "forms/engine/xml/document.h"
#include "forms/xfa/dom/model/creator_info.h"
#include "forms/xfa/dom/node/node.h"

#include <functional>

class ReferenceMapper;
class XFAEventManager;
class XFAModelFactoryImpl;
class XFAScriptHandler;
class xqLocaleSet;
struct FragmentContext;
struct XFAPendingReferences;

// The root of one packet's nodes, with what they all share: grammar, version, XML document and
// errors.
class XFAModelImpl : public XFANodeImpl {
public:
    XFA_CLASS_ID(29287, XFANodeImpl)

    // `init` has no model: it is its own. The schema may be null, and outlives it.
    XFAModelImpl(const XFANodeInit& init, xqAtom name, xqAtom somShortcut, const XFASchema* schema);
    ~XFAModelImpl() override;

    const XFASchema* getSchema() const { return schema_; }
    XFAModelLink* getLink() const { return link_.get(); }
    XFAAppModelImpl* getAppModel() const { return appModel_; } // null for a model on its own
    void setAppModel(XFAAppModelImpl* appModel) { appModel_ = appModel; }
    xqAtom getSOMShortcut() const { return somShortcut_; } // "$template"
    // This model or one below it; null when none has the shortcut.
    XFAModelImpl* findModelBySOMShortcut(xqAtom shortcut);
    std::vector<XFAModelImpl*> getChildModels();
    // In which a child of that XML is made: without any, its own, which is made if need be.
    xqDocumentImpl& documentFor(const xqNodeImpl* parent);
    xqDocumentImpl* getXMLDocument() const { return document_.get(); }
    void setXMLDocument(xqDocumentImpl* document) { document_ = document; }

    // What stands for the model in scripts, and from where its expressions start: itself, unless
    // another is set.
    XFANodeImpl* getAliasNode();
    void setAliasNode(XFANodeImpl* node);
    XFANodeImpl* getContextNode();
    void setContextNode(XFANodeImpl* node);

    // While it loads or merges, its nodes tell nobody of changes.
    bool isLoading() const { return isLoading_; }
    class Loading {
    public:
        explicit Loading(XFAModelImpl& model, bool isLoading = true)
            : model_(&model)
            , wasLoading_(std::exchange(model.isLoading_, isLoading))
        {
        }
        ~Loading() { model_->isLoading_ = wasLoading_; }
        Loading(const Loading&) = delete;

    private:
        xqRef<XFAModelImpl> model_;
        bool wasLoading_;
    };

    // Errors that didn't stop the work.

    void addError(const xqExFull& error);
    virtual std::vector<xqExFull> getErrorList();
    std::size_t getErrorCount() const { return errors_.size(); } // its own
    virtual void clearErrorList();
    std::optional<xqExFull> removeLastError();

    // New nodes

    // With `checksVersion`, an element that is too new for the model is logged or refused.
    virtual XFANode createNode(
        XFATag tag, XFANodeImpl* parent, xqAtom name, xqAtom namespaceURI, bool checksVersion);
    XFANode createNode(XFATag tag, const xqString& name = {},
        const xqString& namespaceURI = {}); // that stands nowhere
    // For a new node, at the end of its parent's.
    virtual xqNode createXMLNode(xqAtom namespaceURI, xqAtom name, XFANodeImpl* parent);
    // Without a parent they stand nowhere.
    xqNode createTextXMLNode(const xqString& text, xqNodeImpl* parent);
    xqElement createElementXMLNode(
        xqAtom name, xqNodeImpl* parent, xqAtom namespaceURI, bool checksName);
    xqAttr createAttributeXMLNode(
        xqAtom name, xqElementImpl& owner, xqAtom namespaceURI, const xqString& value);
    void newPacketElements(xqElementImpl& parent);
    // Cuts the subtree's links to the model, its dispatchers and its peers.
    virtual void detachNode(XFANodeImpl& node);

    // Loading

    virtual void loadPacket(xqElementImpl& packet, const XFACreatorInfo& creator);
    // Raises XFAError::packetRepeated, unless the model can merge.
    virtual void mergePacket(xqElementImpl& packet, const XFACreatorInfo& creator);
    virtual void postLoad() { }
    virtual void postSave() { }
    virtual void loadNode(XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo& creator);
    // Null when the element is refused, which is logged.
    virtual XFANodeImpl* loadElement(
        XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo& creator);
    // The child may be replaced, or become null. True: its siblings need this no more.
    virtual bool normalizeTextChild(
        XFANodeImpl& parent, xqNode& child, const XFACreatorInfo& creator);
    virtual void loadXMLInto(
        XFANodeImpl& node, xqStreamFile& stream, bool ignoresRoot, XFALoadMode mode);
    virtual bool wantsRootAttributes() { return false; }
    virtual void loadRootAttributes(
        XFANodeImpl& /* node */, xqElementImpl& /* root */, const XFACreatorInfo&)
    {
    }
    virtual void loadSignatureNodes(XFANodeImpl& node);
    virtual void loadEncryptedNodes(XFANodeImpl& node);
    void scanProcessingInstructions(xqElementImpl& packet);
    virtual void beforeProcessingInstructions() { }
    virtual void onProcessingInstruction(xqNodeImpl&) { }
    // Each is true for what it takes as its own.
    bool noteSpecialAttribute(XFANodeImpl& node, xqAtom name, bool isFirst);
    virtual bool handleEventAttribute(
        xqAttrImpl& attribute, xqAtom name, XFANodeImpl& node, bool recognisesOnly);
    bool handleScriptElement(XFANodeImpl& node, xqElementImpl& element, bool recognisesOnly);

    // Prototypes

    virtual void resolveProtos(bool forcesUseHref = false);
    virtual void addUseNode(XFANodeImpl& node);
    virtual void addUseHrefNode(XFANodeImpl& node);
    void removeUseNode(XFANodeImpl& node); // from both
    void addIdNode(XFANodeImpl& node);
    XFANodeImpl* findIdNode(const xqString& id); // among those that were added
    virtual XFANodeImpl* getNodeById(xqAtom id); // in the XML document
    FragmentContext* fragmentContext = nullptr; // while a fragment is copied
    // Raises xqExMemory once one resolveProtos has made too many.
    void countProtoNode();

    void pruneDefaults(XFANodeImpl& node);
    virtual bool isDefaultAttributeValue(XFANodeImpl& node, XFATag tag, const xqString& text);
    virtual void pruneNode(XFANodeImpl&, bool /* keptAttribute */, bool /* hasChildren */) { }

    // Versions and namespaces

    virtual xqAtom getBaseNS(); // without a version
    virtual xqAtom getCurrentNS(); // of the highest version
    virtual bool isCompatibleNS(xqAtom namespaceURI);
    virtual XFAVersion getHighestVersion() { return newestXFAVersion; }
    void setSourceVersion(XFAVersion version) { sourceVersion_ = version; } // as its XML says
    XFAVersion getVersion(); // that one, or the highest where it is none or above that
    virtual XFAVersion getOriginalVersion(); // in which it was first written
    virtual void setOriginalVersion(XFAVersion version);
    virtual XFAVersion getVersionFromNS(const xqString& namespaceURI);
    xqString buildVersionedNS(XFAVersion version);
    virtual bool isVersionSupported(XFAVersion version, XFAVersion available);
    virtual XFASourceBelow getSourceBelow();
    virtual void setNamespace(xqAtom namespaceURI);
    void setNodeNamespace(xqNodeImpl& xml, xqAtom namespaceURI);
    virtual void refreshNamespace();
    void setNamespaceDirty(bool isDirty) { isNamespaceDirty_ = isDirty; }
    virtual xqString getOriginalNS(bool orPresent);
    virtual void writeOriginalVersionPI();
    // Whether the target understands all that the model uses. Models with references to other
    // files have it map those first.
    virtual bool checkVersionCompliance(ReferenceMapper& target);
    virtual bool isCompatibilityFlagSet(XFACompatibilityFlag) { return false; }
    virtual bool embedsIdentityFont(const xqString& fontName);

    // Scripts and events. Each gives null where there is no such thing.

    virtual XFAEventManager* getEventManager();
    virtual XFAScriptHandler* getScriptHandler(const xqString& language);
    virtual XFAPseudoModelImpl* getPseudoModel(xqAtom /* shortcut */) { return nullptr; }
    virtual std::span<const xqRef<XFAModelFactoryImpl>> getFactories();
    XFAModelFactoryImpl* findFactory(const xqNodeImpl& packet);
    virtual bool fireReady(bool again = false);
    virtual void collectScripts(XFAListImpl& /* scripts */, const xqString& /* filter */) { }
    virtual xqRef<XFAListImpl> getDeltas(XFANodeImpl& container);
    virtual XFAObject getDelta(XFANodeImpl& container, const xqString& property);

    const xqString& getAmbientLocale();
    // The locales that the form defines itself.
    virtual xqRef<const xqLocaleSet> getFormLocales();
    virtual xqRef<const xqLocaleSet> getOwnLocales(); // of the packet that has them
    virtual bool mergeConsumesData() { return true; } // of the form
    virtual void contentWillChange(XFANodeImpl& /* content */) { } // of a "value", for example

    xqAtom getName() override;
    void setName(xqAtom name) override;
    void remove(XFADispatchers dispatchers = XFADispatchers::release) override;
    xqRef<XFATreeListImpl> resolveNodes(
        const xqString& expression, const SOMOptions& options = {}) override;
    using XFANodeImpl::clone;
    XFANode clone(XFANodeImpl* parent, XFADepth depth) override; // XFAError::noSuchMethod
    xqAtom getNS() override;
    void setXMLNode(xqNodeImpl* xml) override;
    void prepareSave(bool forScript) override;
    XFAVersionVerdict judgeVersion(const XFASince& since, XFAReport report) override;
    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

protected:
    // The steps of loading, for models with rules of their own.
    // Logs or raises XFAError::packetTooNew for one that is too new.
    void takeVersionOf(const xqNodeImpl& packet);
    void forEachChildToLoad(XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo& creator,
        const std::function<void(xqNodeImpl&)>& load);
    void loadAttributes(XFANodeImpl& node, xqElementImpl& element);

private:
    void setOriginalVersionPI(const xqString& text);

    const XFASchema* schema_;
    xqRef<XFAModelLink> link_;
    XFAAppModelImpl* appModel_ = nullptr;
    xqAtom somShortcut_;
    xqAtom ownName_;
    xqDocument document_;
    std::vector<xqExFull> errors_;
    std::unique_ptr<XFAPendingReferences> references_;
    XFANode alias_;
    XFANode context_;
    xqString ambientLocale_;
    xqNode originalVersionPI_;
    xqNode embedIdentityFontPI_;
    XFAVersion originalVersion_ = 0; // until it is asked for
    XFAVersion sourceVersion_ = newestXFAVersion;
    bool isLoading_ = false;
    bool isNamespaceDirty_ = false;
    bool isReady_ = false;
};

using XFAModel = xqRef<XFAModelImpl>;

// Adds the file and the line where the XML stands, as far as they are known.
void AppendXMLLocation(const xqNodeImpl& xml, xqExFull& error);
