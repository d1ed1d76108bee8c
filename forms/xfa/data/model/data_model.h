#pragma once

#include "forms/xfa/data/description/associations.h"
#include "forms/xfa/data/records/data_window.h"
#include "forms/xfa/data/transform/rules.h"
#include "forms/xfa/dom/model/app_model.h"

class XFADataLoader;
class XMLProgressiveLoader;

// The "datasets" packet: the data, whose root is `$data`, and its descriptions.
class XFADataModelImpl final : public XFAModelImpl {
public:
    XFA_CLASS_ID(29184, XFAModelImpl)

    // With "$dataWindow" and "$record". The element stands for the packet until one is loaded.
    XFADataModelImpl(XFAAppModelImpl& appModel, xqElementImpl& element);
    ~XFADataModelImpl() override;

    // How XML is loaded.
    struct Settings {
        xqString startNode; // "root.group[1]": the element at which the data begins
        std::size_t recordLevel = 1; // below the data root
        xqAtom recordName; // none: the level alone tells
        std::optional<XFADataWindowImpl::Extent> window; // else all, or forward only one
        std::vector<xqAtom> excludedNamespaces;
        xqRef<XFADataTransformations> transformations;
        bool loadsAttributes = true;
    } settings;

    XFADataGroupImpl* getDataRoot(); // null when there is none
    XFADataWindowImpl& getDataWindow() const { return *window_; }
    // The data description of the name, or else the first that has none; or null.
    XFANodeImpl* findDataDescription(xqAtom name);
    void clearData();
    bool isExcludedNamespace(xqAtom namespaceURI) const; // its elements are no data
    xqAtom getRenamedName(xqAtom name) const; // empty unless a transformation renames it

    // The merge may then make data that the description has no room for.
    bool ignoresDataDescription() const { return ignoresDescription_; }
    void setIgnoreDataDescription(bool ignores) { ignoresDescription_ = ignores; }
    // What is made meanwhile stays of the kind that was asked for.
    class WithoutDescription {
    public:
        explicit WithoutDescription(XFADataModelImpl& model)
            : model_(model)
            , before_(std::exchange(model.isResolvingWithoutDescription_, true))
        {
        }
        ~WithoutDescription() { model_.isResolvingWithoutDescription_ = before_; }
        WithoutDescription(const WithoutDescription&) = delete;

    private:
        XFADataModelImpl& model_;
        bool before_;
    };
    bool convertsToDescription() const
    {
        return !ignoresDescription_ || !isResolvingWithoutDescription_;
    }
    // Fetches the data of connections; null until one is set.
    xqObjImpl* getConnectionDataProvider() const { return connectionDataProvider_.get(); }
    void setConnectionDataProvider(xqObjImpl* provider) { connectionDataProvider_ = provider; }

    enum class SaveFormat : std::uint32_t { datasets, package };
    SaveFormat getSaveFormat() const { return saveFormat_; }
    // Rebuilds its XML document. XFAError::notApplicable without a data root.
    void setSaveFormat(SaveFormat format);
    // The address of the form that the data says it belongs to; empty when it names none.
    xqString getTemplateURI();

    // For its nodes, its window and its loader.

    XFADataNode newNode(XFATag tag, xqNodeImpl& xml, XFANodeImpl* parent = nullptr);
    void loadContentOf(XFADataNodeImpl& node); // of a new node's XML
    XMLProgressiveLoader* findParser(const xqNodeImpl& xml) const; // of what is read forward only
    bool continueIncrementalLoad(); // up to the end of a record; false when none was left
    DataKeyIndex& getKeyIndex() { return keys_; }
    void forgetKeys() { keys_.clear(); }
    void noteValueChanged(XFANodeImpl& node) { keys_.noteChange(node); }
    void noteAdded(XFANodeImpl& node);
    void noteLeaving(XFANodeImpl& node);
    void noteLoadedInto(XFADataGroupImpl& group);

    // Raises XFAError::malformedExpression and startNodeMissing for a start node that is malformed
    // or missing, and dataBeginsWithText for one with text.
    void loadPacket(xqElementImpl& packet, const XFACreatorInfo& creator) override;
    // Data takes the place of the old, unless it fails to load; what else a packet has is added.
    void mergePacket(xqElementImpl& packet, const XFACreatorInfo& creator) override;
    void loadNode(XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo& creator) override;
    bool wantsRootAttributes() override { return settings.loadsAttributes; }
    void loadRootAttributes(XFANodeImpl& node, xqElementImpl& root, const XFACreatorInfo&) override;
    void clearNullState() override; // XML has been loaded into it

    // A group, a value, or without a name a piece of text. Under a parent with a description it is
    // of the kind that is described.
    using XFAModelImpl::createNode;
    XFANode createNode(XFATag tag, XFANodeImpl* parent, xqAtom name, xqAtom namespaceURI,
        bool checksVersion) override;
    bool canCreateChildByName(bool, xqAtom) override { return true; }
    XFATreeImpl* createChildByName(bool isLeaf, xqAtom name) override;
    void appendChildImpl(XFANodeImpl& child, XFAValidate validate) override;
    void insertChildImpl(XFANodeImpl& child, XFANodeImpl& before, XFAValidate validate) override;
    void detach(XFADispatchers dispatchers) override;
    XFANodeImpl* getNodeById(xqAtom id) override;

    // Data from a bare file becomes a whole packet.
    void rebuildXMLTree() override;
    void prepareSave(bool forScript) override;
    void writeXML(xqStreamFile& stream, const xqXMLSaveOptions& options) override;

    xqAtom getBaseNS() override;
    xqAtom getCurrentNS() override;
    bool isCompatibleNS(xqAtom namespaceURI) override;
    XFAVersion getHighestVersion() override { return 10; }
    XFAVersionVerdict judgeVersion(const XFASince& since, XFAReport report) override;
    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    xqElementImpl& resolveStartNode(xqElementImpl& packet) const;
    void initialiseWindow(xqElementImpl& element);
    void startLoading(XFANodeImpl& parent, xqElementImpl& element, const xqString& source);
    void importDataElement(xqElementImpl& element, bool appends);
    void replaceData(xqElementImpl& element, const xqString& source);
    void applyDataDescriptions();
    void noteTopChildAdded(XFANodeImpl& child);
    void convertToDatasets(XFADataGroupImpl& root);
    void convertToPackage(XFADataGroupImpl& root);
    void preparePackageRecords(XFADataGroupImpl& root);

    XFADataWindow window_;
    std::unique_ptr<XFADataLoader> loader_; // of what is read forward only
    DataKeyIndex keys_;
    xqObjRef connectionDataProvider_;
    xqString templateURI_;
    SaveFormat saveFormat_ = SaveFormat::datasets;
    bool ignoresDescription_ = false;
    bool isResolvingWithoutDescription_ = false;
};

using XFADataModel = xqRef<XFADataModelImpl>;

enum class XFADataModelCreation { none, inOwnDocument, inApplicationDocument };
// Null when it has none and none is to be made.
XFADataModelImpl* GetXFADataModel(
    XFAAppModelImpl& appModel, XFADataModelCreation creation = XFADataModelCreation::none);
