#pragma once

#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/form/model/services.h"

class PKI_Base;
class XFADataModelImpl;
class XFAEventPseudoModelImpl;
class XFAFormEvents;
class XFAFormFieldImpl;
class XFAFormMerge;
class XFAFormQueues;
class XFAFormState;
class XFAHostPseudoModelImpl;
class XFAPageAreaImpl;
class XFAPageSetImpl;
class XFATemplateModelImpl;

struct XFAMergeOptions {
    bool createsData = true; // else what it makes for fields without data is saved only once filled
    bool runsInitialize = true;
    bool restoresState = false; // the saved properties too, where the template asks for that
    bool forcesRestore = false; // whatever the template says
    xqString connection; // whose answer is merged in
};

// `$form`: the template, merged with the data. It has an XML document of its own, and so is saved
// only where it is named among the packets.
//
// Nothing is calculated by itself: changes fill queues, which runCalculations works off. Scripts
// may merge anew or remove rows at any time; a node that has left the form has no model.
class XFAFormModelImpl final : public XFAModelImpl {
public:
    XFA_CLASS_ID(21504, XFAModelImpl)

    using Validate = XFAValidateService;
    using Submit = XFASubmitService;
    using Execute = XFAExecuteService;
    using ServerExchange = XFAServerExchange;

    XFAFormModelImpl(XFAAppModelImpl& appModel, xqElementImpl& element);
    ~XFAFormModelImpl() override;

    static XFAFormModelImpl* of(const XFANodeImpl* node); // null for null, and outside any form
    static XFAFormModelImpl& require(const XFANodeImpl& node); // or EngineError::internal

    // What the document's layer decides.
    struct Settings {
        XFARunScripts runScripts = XFARunScripts::both;
        xqString rootLocale; // in place of the template's
        xqString serverTarget; // with one, a submission names its event
        // For the buttons that are merged from now on.
        bool validatesBeforeSubmit = false;
        bool validatesBeforeExecute = false;
        PKI_Base* digestService = nullptr; // without one no state is restored
        std::function<void()> stateAppliedCallback; // in each merge, before any script runs
        std::function<void(XFANodeImpl& field)> scriptChangesField; // is about to change its value
        // Called before "postSubmit"; what it returns is called once its scripts have run.
        std::function<std::function<void()>()> watchEntries;
    } settings;
    bool isRemergeSuppressed = false; // while it is laid out

    void setValidateService(const Validate& service) { validate_ = service.createRun(); }
    void setSubmitService(const Submit* service) { submit_ = copyOf(service); }
    void setExecuteService(const Execute* service) { execute_ = copyOf(service); }
    void setServerHandler(const ServerExchange* service) { server_ = copyOf(service); }
    // Each may be null.
    std::shared_ptr<Validate> getValidateService() const { return validate_; }
    std::shared_ptr<Submit> getSubmitService() const { return submit_; }
    std::shared_ptr<Execute> getExecuteService() const { return execute_; }
    std::shared_ptr<ServerExchange> getServerHandler() const { return server_; }

    XFAFormMerge& merge() const { return *merge_; }
    XFAFormQueues& queues() const { return *queues_; }
    XFAFormEvents& events() const { return *events_; }
    XFAFormState& state() const { return *state_; }

    // Null where there is none.
    XFANodeImpl* getFormRoot();
    XFATemplateModelImpl* getTemplateModel() const;
    XFADataModelImpl* getDataModel() const;
    XFAHostPseudoModelImpl* getHost() const;
    XFAEventPseudoModelImpl* getEventState();

    // Builds the form anew; XFAError::nothingToMerge without a subform. Nothing during another
    // merge.
    void doMerge(const XFAMergeOptions& options);
    void remerge();
    void reset(); // it has no nodes then
    bool hasFormState() const { return hasFormState_; } // a merge has seen such a packet

    // Each of these is true when anything has run.
    bool runInitializeEvents();
    bool executeEvent(const xqString& activity, XFAObjectImpl* target);
    void executePostSubmit();
    // What is due, or with `all` everything; the handler may be null. Nothing inside another run.
    bool runCalculations(bool all, Validate* handler, bool isForced = false);
    bool runValidations(
        Validate* handler, XFANodeImpl* root, XFADepth depth, bool isForced = false);
    // These two are true unless a test fails; the first runs even what `$host` has switched off.
    bool recalculateAndValidate();
    bool isValid(XFANodeImpl* root, XFADepth depth);
    bool areCalculationsEnabled() const;
    bool areValidationsEnabled() const;

    // To be set before its "enter" is fired.
    void setFocusField(XFAFormFieldImpl* field);
    void clearFocusField();
    XFAFormFieldImpl* getFocusField() const;

    void resetFields(XFANodeImpl* node = nullptr); // to the template's values
    static XFATreeList getFormNodes(XFANodeImpl* data); // that are bound to it
    // The name that assistive technology gives a field, a group or a subform; else empty.
    static xqString getAccessibleName(XFANodeImpl* node);
    xqString getMetaData();
    // From version 3.0 on, nothing runs in such a container.
    bool isInactive(XFANodeImpl& node) const;
    bool runsHere(XFARunAt runAt) const;

    // For the layout. What it asks for lives until it is discarded, or the form is merged anew.

    xqRef<XFAPageSetImpl> createPageSet(XFAPageSetImpl& design); // which is the current one then
    xqRef<XFAPageAreaImpl> createPageArea(XFAPageAreaImpl& design); // in the current one
    // An instance of the leader or trailer that the reference names; null when it names none. One
    // that is detached stands nowhere, runs no scripts, and is the caller's.
    XFANode getLayoutInstance(const xqString& reference, XFANodeImpl& parent, bool isDetached);
    XFANode createLayoutInstance(XFANodeImpl& design, XFANodeImpl* parent);
    bool initializeNewInstances();
    void discardLayoutInstances();
    void removeLayoutSubforms(XFANodeImpl& node);

    // For the nodes that it is made of.

    // Containers come only from the merge: for those, null at any other time.
    using XFAModelImpl::createNode;
    XFANode createNode(XFATag tag, XFANodeImpl* parent, xqAtom name, xqAtom namespaceURI,
        bool checksVersion) override;
    void detachNode(XFANodeImpl& node) override;
    void collectScripts(XFAListImpl& scripts, const xqString& contentType) override;
    bool mergeConsumesData() override;
    void contentWillChange(XFANodeImpl& content) override;
    bool isCompatibilityFlagSet(XFACompatibilityFlag flag) override;

    void resolveProtos(bool forcesUseHref = false) override;
    void addUseNode(XFANodeImpl& node) override;
    void addUseHrefNode(XFANodeImpl&) override { }
    XFANodeImpl* getNodeById(xqAtom id) override; // the template's

    xqAtom getBaseNS() override;
    xqAtom getCurrentNS() override;
    xqAtom getNS() override { return getCurrentNS(); }
    bool isCompatibleNS(xqAtom namespaceURI) override;
    void refreshNamespace() override { } // its elements are made in the one that is saved

    // Raises XFAError::notApplicable.
    void loadXML(xqStreamFile&, bool, XFALoadMode = XFALoadMode::append) override;
    void loadNode(XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo& creator) override;
    XFANodeImpl* loadElement(
        XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo& creator) override;
    void loadChildren(XFANodeImpl& node); // of its XML
    void prepareSave(bool forScript) override;
    void postSave() override;
    XFAList getDeltas(XFANodeImpl& container) override;
    XFAObject getDelta(XFANodeImpl& container, const xqString& property) override; // createDelta

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    template <class Service> static std::unique_ptr<Service> copyOf(const Service* service)
    {
        return service ? service->clone() : nullptr;
    }
    void releaseNodes();
    void forgetLayoutInstance(const XFANodeImpl& node);

    std::unique_ptr<XFAFormMerge> merge_;
    std::unique_ptr<XFAFormQueues> queues_;
    std::unique_ptr<XFAFormEvents> events_;
    std::unique_ptr<XFAFormState> state_;
    // One may be replaced while it is at work.
    std::shared_ptr<Validate> validate_;
    std::shared_ptr<Submit> submit_;
    std::shared_ptr<Execute> execute_;
    std::shared_ptr<ServerExchange> server_;
    // They must outlive the nodes that were made of them.
    xqRef<XFATemplateModelImpl> template_;
    xqRef<XFADataModelImpl> data_;

    std::vector<XFANode> layoutInstances_;
    std::size_t initializedInstances_ = 0; // the first so many of them
    XFANode currentPageSet_;
    bool isMerging_ = false;
    bool hasFormState_ = false;
};

using XFAFormModel = xqRef<XFAFormModelImpl>;

// Null when there is none, and none is to be made or there is no template.
XFAFormModelImpl* GetXFAFormModel(XFAAppModelImpl* appModel, bool creates = false);

// The template's node of which a form's was made, or that node itself; else null.
XFANodeImpl* GetXFATemplateNode(XFANodeImpl& node);
