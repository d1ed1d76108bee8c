/*
 * Keeps the form that is merged from the template and the data: finds or creates it for an
 * application model, rebuilds its nodes, and passes calculations, events and saved state to four
 * helpers that it owns. A merge empties the form, builds it, runs the initialize events, applies
 * the saved state and the connection bindings, and then tells the peers. isMerging_ and the merge
 * helper's isBuilding() keep a second merge from starting inside the first. Nodes that leave go
 * through detachNode, which makes the helpers and the bindings let go of them.
 */
#include "forms/xfa/form/model/form_model.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/trace_log.h"
#include "forms/xfa/dom/events/event_manager.h"
#include "forms/xfa/dom/events/event_pseudo_model.h"
#include "forms/xfa/dom/host/host_pseudo_model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/dom/schema/schema.h"
#include "forms/xfa/dom/script/running_script.h"
#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/form/calculation/queues.h"
#include "forms/xfa/form/events/form_events.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/merge/property_bindings.h"
#include "forms/xfa/form/model/scoped.h"
#include "forms/xfa/form/nodes/form_excl_group.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/form/nodes/form_manifest.h"
#include "forms/xfa/form/nodes/form_subform.h"
#include "forms/xfa/form/state/form_state.h"
#include "forms/xfa/template/grammar/template_schema.h"
#include "forms/xfa/template/model/template_model.h"
#include "forms/xfa/template/model/template_scripts.h"

namespace {

const XFASchema& GetFormSchema()
{
    using namespace XFAGrammar;
    using enum XFATag;
    constexpr XFASince always{0, 63};
    static constexpr Row rows[] = {
        // clang-format off
        element(form),
            attribute(checksum, always),
            child(subform, zeroOrMore, always),
            child(proto, zeroOrMore, always),
            child(desc, single, always),
            child(extras, single, always),
            child(dSigData, zeroOrMore, always),
        element<XFAFormSubformImpl>(subform),
            child(instanceManager, zeroOrMore, always),
            child(pageSet, zeroOrMore, always),
        element<XFAFormSubformSetImpl>(subformSet),
            child(instanceManager, zeroOrMore, always),
        element(pageArea),
            child(instanceManager, zeroOrMore, always),
        element<XFAFormInstanceManagerImpl>(instanceManager),
            attribute(name, always),
            child(occur, single, always),
        element<XFAFormFieldImpl>(field),
        element<XFAFormExclGroupImpl>(exclGroup),
        element<XFAFormManifestImpl>(manifest),
        // clang-format on
    };
    // Made on the first call and shared by each form after that. The template's elements are
    // copied first, so that the rows above are laid over them.
    static const XFASchema& schema = []() -> const XFASchema& {
        static XFASchema made(GetXFATemplateNamespaceURI());
        made.copyElements(GetTemplateSchema());
        made.addRows(rows);
        return made;
    }();
    return schema;
}

xqAtom GetFormNamespace()
{
    static const xqAtom uri = InternAtom(std::string(XFANamespace::formBase) + "2.8/");
    return uri;
}

// Whether tracing is on is asked once, so that start and stop stay paired even if the work
// switches it. The stop hangs on a guard because the work may throw, as the merge does without a
// template.
template <class Work> void timed(TimingCounter counter, const Work& work)
{
    const bool isTimed = IsTraceEnabled();
    if (isTimed)
        StartTimingCounter(counter);
    const AtEnd stop([&] {
        if (isTimed)
            StopTimingCounter(counter);
    });
    work();
}

void recalculate(XFAFormModelImpl& form, bool all)
{
    form.runCalculations(all, form.getValidateService().get());
}

void execCalculate(XFAFormModelImpl& form)
{
    recalculate(form, true);
}

// A null root stands for the whole form: runValidations puts the form's root subform in its place.
bool execValidate(XFAFormModelImpl& form)
{
    return form.isValid(nullptr, XFADepth::deep);
}

void execInitialize(XFAFormModelImpl& form)
{
    form.runInitializeEvents();
}

XFATreeList formNodes(XFAFormModelImpl&, XFANodeImpl& data)
{
    return XFAFormModelImpl::getFormNodes(&data);
}

}

XFAFormModelImpl* GetXFAFormModel(XFAAppModelImpl* appModel, bool creates)
{
    if (!appModel)
        return nullptr;
    auto* form = castObject<XFAFormModelImpl>(appModel->findModel(XFATag::form));
    // An existing form is returned whatever `creates` says. Without a template none is made, even
    // when one is asked for.
    if (form || !creates || !GetXFATemplateModel(appModel))
        return form;
    const xqDocument document = xqDocumentImpl::create();
    const xqElement element = document->createElementNS(GetFormNamespace(), "form"_xa);
    document->appendChild(element);
    const auto made = makeRef<XFAFormModelImpl>(*appModel, *element);
    appModel->notifyPeers(XFANotification::childAdded, "form"_xq, made.get());
    // The local reference ends with this function, so the form is looked up again: the caller gets
    // the one that the application model has, not a pointer that rests on `made`.
    return GetXFAFormModel(appModel);
}

// Follows the prototypes from node to node until one belongs to a template model. A start inside
// the template is returned at once; the result is null when the chain ends first, or meets a node
// that can have no prototype.
XFANodeImpl* GetXFATemplateNode(XFANodeImpl& start)
{
    XFANodeImpl* node = &start;
    while (node && !castObject<XFATemplateModelImpl>(node->getModel())) {
        const auto* user = castObject<XFAProtoableNodeImpl>(node);
        node = user ? user->getProto() : nullptr;
    }
    return node;
}

// The helpers receive the form while it is still being built. The services, template_, data_ and
// the layout fields are declared after them and do not exist yet, so a helper's constructor must
// not touch those.
XFAFormModelImpl::XFAFormModelImpl(XFAAppModelImpl& appModel, xqElementImpl& element)
    : XFAModelImpl(
        {&appModel, nullptr, &element, XFATag::form}, "form"_xa, "$form"_xa, &GetFormSchema())
    , merge_(std::make_unique<XFAFormMerge>(*this))
    , queues_(std::make_unique<XFAFormQueues>(*this))
    , events_(std::make_unique<XFAFormEvents>(*this))
    , state_(std::make_unique<XFAFormState>(*this))
{
    setXMLDocument(element.getOwnerDocument());
}

// The count has already run out here. Without the extra reference, one that is taken and dropped
// during the release would bring it to zero again and start a second destruction. The nodes are
// released in the body because detachNode still needs the helpers.
XFAFormModelImpl::~XFAFormModelImpl()
{
    addRef(); // who hears of the data's release may hold this for a moment
    releaseNodes();
}

XFAFormModelImpl* XFAFormModelImpl::of(const XFANodeImpl* node)
{
    XFAModelImpl* model = node ? node->getModel() : nullptr;
    return model && model->getTag() == XFATag::form ? castObject<XFAFormModelImpl>(model) : nullptr;
}

XFAFormModelImpl& XFAFormModelImpl::require(const XFANodeImpl& node)
{
    XFAFormModelImpl* form = of(&node);
    if (!form)
        ThrowEngineError(EngineError::internal);
    return *form;
}

XFANodeImpl* XFAFormModelImpl::getFormRoot()
{
    return getChildByTag(XFATag::subform, 0);
}

// This is the template that the last reset took up, so it is null before the first merge. The data
// model below is asked of the application model each time instead, and need not be the one in
// data_ until the next reset.
XFATemplateModelImpl* XFAFormModelImpl::getTemplateModel() const
{
    return template_.get();
}

XFADataModelImpl* XFAFormModelImpl::getDataModel() const
{
    return getAppModel() ? GetXFADataModel(*getAppModel()) : nullptr;
}

XFAHostPseudoModelImpl* XFAFormModelImpl::getHost() const
{
    return dynamic_cast<XFAHostPseudoModelImpl*>(
        getAppModel() ? getAppModel()->getPseudoModel("$host"_xa) : nullptr);
}

XFAEventPseudoModelImpl* XFAFormModelImpl::getEventState()
{
    return getEventManager() ? getEventManager()->getEventPseudoModel() : nullptr;
}

// What refers to nodes is emptied before the nodes are detached. layoutInstances_ and
// initializedInstances_ go together, because the second counts entries at the front of the first.
void XFAFormModelImpl::releaseNodes()
{
    queues_->clear();
    events_->forgetFocus();
    layoutInstances_.clear();
    initializedInstances_ = 0;
    currentPageSet_ = nullptr;
    // A snapshot, since detaching may change the list that is being walked.
    for (const XFANode& child : children().snapshot())
        detachNode(*child);
    merge_->reset();
}

void XFAFormModelImpl::reset()
{
    if (merge_->isBuilding())
        return;
    // Removing nodes can make others drop their references to this form, so it holds itself until
    // the end.
    const XFAModel held(this);
    // The page values are read from the old tree, so this has to come before the roots are
    // removed.
    if (XFANodeImpl* const root = getFormRoot())
        state_->keepPageValues(*root);
    if (XFAEventManager* manager = getEventManager())
        manager->reset();
    const std::vector<XFANode> roots = children().snapshot();
    // Removing one root may already have taken out another, hence the test of the parent.
    // Detaching waits for a second pass, when the roots no longer stand in the tree; the vector
    // keeps them alive until then.
    for (const XFANode& root : roots)
        if (root->getParent() == this)
            root->remove();
    for (const XFANode& root : roots)
        detachNode(*root);
    releaseNodes();
    releaseDispatchers();
    // Assigning may release the old template and data, so it waits until the nodes made of them
    // have been detached.
    template_ = GetXFATemplateModel(getAppModel());
    data_ = getDataModel();
}

void XFAFormModelImpl::doMerge(const XFAMergeOptions& options)
{
    // isMerging_ stays set while the scripts below run, so a merge that one of them asks for is
    // dropped, not postponed. The scope guard clears it again when a step throws.
    if (isMerging_ || merge_->isBuilding())
        return;
    // Scripts and callbacks may drop the last outside reference to either model while the merge is
    // still using it.
    const XFAModel held[] = {this, getAppModel()};
    {
        const Scoped merging(isMerging_, true);
        const XFAFormMerge::Operation operation(*merge_);
        timed(TimingCounter::mergeOnly, [&] {
            reset();
            // Has to be asked before the data model is created below, after which data_ no longer
            // tells whether the application had one.
            const bool lacksData = !data_;
            // The reset has already run, so a merge that fails here leaves a form without nodes.
            if (!template_)
                ThrowEngineError(XFAError::nothingToMerge);
            data_ = GetXFADataModel(*getAppModel(), XFADataModelCreation::inApplicationDocument);
            setSourceVersion(template_->getVersion());
            XFANodeImpl& design = merge_->prepareMerge(options, lacksData);
            state_->loadSavedForm(options, design);
            state_->restoreInstance(merge_->mergeForm());
        });
        if (const auto callback = settings.stateAppliedCallback)
            callback();

        const bool runsScripts = settings.runScripts != XFARunScripts::none;
        if (runsScripts && options.runsInitialize && !events_->isApplyingAnswer())
            timed(TimingCounter::mergeCalculations, [&] { runInitializeEvents(); });
        // The state follows the initialize events, so it is applied to what their scripts have
        // left. `|=` evaluates its right side even when the flag is already set; `||` would skip
        // the state in a later merge.
        hasFormState_ |= state_->applyFormState();
        // The root is fetched only now and held, since the initialize scripts may have changed the
        // tree. Bindings without a connection are applied first, then those of the named one.
        if (const XFANode root = getFormRoot()) {
            ApplyConnectionBindings(*root, {}, XFADepth::deep);
            if (!options.connection.isEmpty())
                ApplyConnectionBindings(*root, options.connection, XFADepth::deep);
        }
        merge_->dropScopeRecords();
        if (runsScripts)
            timed(TimingCounter::mergeCalculations, [&] { events_->replayExecEvent(); });
    }
    // Told after the block has ended: isMerging_ is clear again, so a peer may ask for a new merge
    // from here.
    notifyPeers(0, xqString::getEmpty(), nullptr);
}

void XFAFormModelImpl::remerge()
{
    if (isRemergeSuppressed || isMerging_ || merge_->isBuilding())
        return;
    // A context node of this form is about to be detached, so it is cleared first; one in another
    // model stays.
    if (XFAAppModelImpl* appModel = getAppModel();
        appModel && of(appModel->getContextNode()) == this)
        appModel->setContextNode(nullptr);
    // Only createsData is carried over from the last merge. The other options take their defaults:
    // initialize runs, no connection is named, and no restoring is asked for.
    doMerge({.createsData = merge_->createsData()});
}

bool XFAFormModelImpl::runInitializeEvents()
{
    const XFANode root = getFormRoot();
    return root && events_->initialize(*root);
}

bool XFAFormModelImpl::executeEvent(const xqString& activity, XFAObjectImpl* target)
{
    return events_->executeEvent(activity, target);
}

// watchEntries has to be called before the event, so that what it returns can compare with the
// state before the scripts. The application model is tested again afterwards, because those
// scripts may close it too.
void XFAFormModelImpl::executePostSubmit()
{
    const auto tellOfChanges = getAppModel() && settings.watchEntries // a script may have closed it
        ? settings.watchEntries()
        : nullptr;
    executeEvent("postSubmit"_xq, this);
    if (getAppModel() && tellOfChanges)
        tellOfChanges();
}

bool XFAFormModelImpl::runCalculations(bool all, Validate* handler, bool isForced)
{
    return queues_->runCalculations(all, handler, isForced);
}

bool XFAFormModelImpl::runValidations(
    Validate* handler, XFANodeImpl* root, XFADepth depth, bool isForced)
{
    return queues_->runValidations(handler, root ? root : getFormRoot(), depth, isForced);
}

// Calculations come first, so that the tests see their results. Both use a run of their own made
// from validate_, with all three kinds of test switched on. Without a service both still run, but
// no failure is counted and the result is true.
bool XFAFormModelImpl::recalculateAndValidate()
{
    const XFAModel held(this);
    const std::unique_ptr<Validate> handler = validate_ ? validate_->createRun() : nullptr;
    if (handler)
        handler->scriptTestEnabled = handler->nullTestEnabled = handler->formatTestEnabled = true;
    runCalculations(false, handler.get(), true);
    runValidations(handler.get(), nullptr, XFADepth::deep, true);
    return !handler || handler->getFailureCount() == 0;
}

bool XFAFormModelImpl::isValid(XFANodeImpl* root, XFADepth depth)
{
    // Inside another run the count goes on, and may hold the failures of other nodes.
    const std::shared_ptr<Validate> service = validate_;
    // Say 3 failures are counted when a script asks inside a run: still 3 afterwards gives true, 4
    // gives false. Outside a run the count is compared with zero.
    const std::size_t before = service && queues_->isInRun() ? service->getFailureCount() : 0;
    runValidations(service.get(), root, depth);
    return !service || service->getFailureCount() <= before;
}

// Forced runs come before the host's switch, and without a host nothing can switch them off.
// Validations follow the same rule.
bool XFAFormModelImpl::areCalculationsEnabled() const
{
    return queues_->forcesCalculations() || !getHost() || getHost()->getCalculationsEnabled();
}

bool XFAFormModelImpl::areValidationsEnabled() const
{
    return queues_->forcesValidations() || !getHost() || getHost()->getValidationsEnabled();
}

void XFAFormModelImpl::setFocusField(XFAFormFieldImpl* field)
{
    events_->setFocusField(field);
}

void XFAFormModelImpl::clearFocusField()
{
    events_->clearFocusField();
}

XFAFormFieldImpl* XFAFormModelImpl::getFocusField() const
{
    return events_->getFocusField();
}

// Null means the whole form. A field is reset and not descended into; other containers pass the
// call to their children, taken from a snapshot because a reset may change the tree.
void XFAFormModelImpl::resetFields(XFANodeImpl* given)
{
    const XFANode node = given ? given : getFormRoot();
    if (auto* field = castObject<XFAFormFieldImpl>(node.get()))
        field->resetToDefault();
    else if (node && node->isContainer())
        for (const XFANode& child : node->children().snapshot())
            resetFields(child.get());
}

// The list is a new one, so later changes to the bindings do not disturb a caller who walks it.
// For null or a node that is not data it is empty.
XFATreeList XFAFormModelImpl::getFormNodes(XFANodeImpl* node)
{
    const auto list = makeRef<XFATreeListImpl>();
    if (const XFADataNodeImpl* data = XFADataNodeImpl::of(node))
        for (XFANodeImpl* bound : data->formNodes)
            list->append(bound);
    return list;
}

xqString XFAFormModelImpl::getMetaData()
{
    return getHost() ? getHost()->getMetaData() : xqString::getEmpty();
}

// Versions are counted in tenths: 30 stands for 3.0, and a template of version 2.8 gives false
// whatever its presence. So does a form that has no template yet.
bool XFAFormModelImpl::isInactive(XFANodeImpl& node) const
{
    return template_ && template_->getVersion() >= 30
        && GetXFAEffectivePresence(node) == XFAPresence::inactive;
}

// With `client`, a script marked for the server is held back, while one marked for the client or
// for both runs. The default case covers the other two settings: `both` runs everything, `none`
// nothing.
bool XFAFormModelImpl::runsHere(XFARunAt runAt) const
{
    switch (settings.runScripts) {
    case XFARunScripts::client:
        return runAt != XFARunAt::server;
    case XFARunScripts::server:
        return runAt != XFARunAt::client;
    default:
        return settings.runScripts == XFARunScripts::both;
    }
}

XFANode XFAFormModelImpl::createNode(
    XFATag tag, XFANodeImpl* parent, xqAtom name, xqAtom namespaceURI, bool checksVersion)
{
    // Tags outside this list, such as instanceManager, can be created at any time.
    constexpr XFATag containers[] = {XFATag::area, XFATag::draw, XFATag::exclGroup, XFATag::field,
        XFATag::pageArea, XFATag::pageSet, XFATag::subform, XFATag::subformSet};
    if (!merge_->isBuilding() && std::ranges::count(containers, tag) > 0)
        return nullptr;
    return XFAModelImpl::createNode(tag, parent, name, namespaceURI, checksVersion);
}

void XFAFormModelImpl::detachNode(XFANodeImpl& node)
{
    const XFANode held(&node);
    // Has to come before the base class takes the node's model away. The test of the model also
    // keeps a node that has already left the form from being forgotten twice.
    if (node.isContainer() && node.getModel() == this) {
        events_->forget(node);
        forgetLayoutInstance(node);
        if (XFADataBinding* binding = XFADataBinding::of(&node))
            binding->releaseBindings();
    }
    XFAModelImpl::detachNode(node);
}

void XFAFormModelImpl::collectScripts(XFAListImpl& scripts, const xqString& contentType)
{
    CollectTemplateScripts(*this, scripts, contentType);
}

bool XFAFormModelImpl::mergeConsumesData()
{
    return merge_->consumesData();
}

// Reports only changes that a script makes to content standing directly in a field's value
// element. The same content in the value of a draw is passed over, as is anything that is being
// loaded.
void XFAFormModelImpl::contentWillChange(XFANodeImpl& content)
{
    if (!settings.scriptChangesField || isLoading() || !IsXFAScriptRunning())
        return;
    XFANodeImpl* const value = content.getParent();
    XFANodeImpl* const field = GetXFATag(value) == XFATag::value ? value->getParent() : nullptr;
    if (GetXFATag(field) == XFATag::field)
        settings.scriptChangesField(*field);
}

bool XFAFormModelImpl::isCompatibilityFlagSet(XFACompatibilityFlag flag)
{
    return hasCompatibilityFlag(flag);
}

// The argument is ignored and false is passed on, in keeping with addUseHrefNode, which does
// nothing. While loading or merging, prototypes are left alone here.
void XFAFormModelImpl::resolveProtos(bool)
{
    if (!isLoading() && !merge_->isBuilding())
        XFAModelImpl::resolveProtos(false);
}

// Containers are left out, and so is every node unless the form has the v27Scripting flag.
void XFAFormModelImpl::addUseNode(XFANodeImpl& node)
{
    if (!isLoading() && !merge_->isBuilding() && !node.isContainer()
        && hasCompatibilityFlag(XFACompatibilityFlag::v27Scripting))
        XFAModelImpl::addUseNode(node);
}

XFANodeImpl* XFAFormModelImpl::getNodeById(xqAtom id)
{
    return template_ ? template_->getNodeById(id) : nullptr;
}

xqAtom XFAFormModelImpl::getBaseNS()
{
    return InternAtom(XFANamespace::formBase);
}

xqAtom XFAFormModelImpl::getCurrentNS()
{
    return GetFormNamespace();
}

// Only the beginning is compared, so the version at the end, such as the 2.8/ of the form's own
// namespace, does not matter.
bool XFAFormModelImpl::isCompatibleNS(xqAtom uri)
{
    return uri.view().starts_with(XFANamespace::formBase)
        || uri.view().starts_with(XFANamespace::templateBase);
}

void XFAFormModelImpl::loadXML(xqStreamFile&, bool, XFALoadMode)
{
    ThrowXFAError(XFAError::notApplicable, {"loadXML", getName().view()});
}

void XFAFormModelImpl::loadNode(XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo& creator)
{
    loadElement(parent, xml, creator);
}

// Only elements inside exData are treated specially. XHTML is accepted whatever the content type
// says; any other element needs the type text/xml, or it is left out with a warning and the result
// is null.
XFANodeImpl* XFAFormModelImpl::loadElement(
    XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo& creator)
{
    if (parent.getTag() != XFATag::exData || !xml.isElement())
        return XFAModelImpl::loadElement(parent, xml, creator);
    const bool isRich = xml.getNamespaceURI().view() == XFANamespace::xhtml;
    if (!isRich && parent.getText(XFATag::contentType) != "text/xml") {
        addError(MakeXFAError(XFAError::unknownElement, {xml.getLocalName().view()}, xfaWarning));
        return nullptr;
    }
    // The element already exists in the document, so the node is made without one of its own and
    // is given `xml` below. The parent's reference keeps the node alive once `content` is gone,
    // which is why a plain pointer can be returned.
    const XFANode content = getSchema()->createNode(
        isRich ? XFATag::hashXHTML : XFATag::hashXML, this, nullptr, {.makesXMLNode = false});
    parent.appendChildImpl(*content, XFAValidate::no);
    content->setXMLNode(&xml);
    return content.get();
}

// The guard marks the form as loading, which keeps contentWillChange, resolveProtos and addUseNode
// from acting on the nodes that are only being read in.
void XFAFormModelImpl::loadChildren(XFANodeImpl& node)
{
    const Loading loading(*this);
    forEachChildToLoad(
        node, *node.getXMLNode(), {}, [&](xqNodeImpl& child) { loadElement(node, child, {}); });
}

// A save for a script leaves the state unprepared. postSave knows nothing of that difference and
// ends the save either way.
void XFAFormModelImpl::prepareSave(bool forScript)
{
    if (!forScript)
        state_->prepareSave();
}

void XFAFormModelImpl::postSave()
{
    state_->endSave();
}

XFAList XFAFormModelImpl::getDeltas(XFANodeImpl& container)
{
    return state_->getDeltas(container);
}

XFAObject XFAFormModelImpl::getDelta(XFANodeImpl& container, const xqString& property)
{
    return state_->createDelta(container, property);
}

// The file's own functions receive the form as their first parameter. They stand in where the
// script's call differs from the C++ method: execValidate takes no arguments, while isValid needs
// a root and a depth.
const XFAScriptClass& XFAFormModelImpl::scriptClass()
{
    using namespace XFAScript;
    static const XFAScriptClass formClass{"form", &XFAModelImpl::scriptClass(), {},
        {
            method<recalculate>("recalculate", {21}),
            method<&XFAFormModelImpl::remerge>("remerge", {21}),
            method<formNodes>("formNodes", {21}),
            method<execCalculate>("execCalculate", {21}),
            method<execValidate>("execValidate", {21}),
            method<execInitialize>("execInitialize", {21}),
            method<&XFAFormModelImpl::getMetaData>("metaData", {26}),
        }};
    return formClass;
}
