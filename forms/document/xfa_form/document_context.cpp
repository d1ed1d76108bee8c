/*
 * Ties a document to the XFA form in it. A registry maps documents to contexts, and a context owns
 * the parts that load, render, mirror and script its form, passing most calls on to them.
 * GetOrCreateDocumentContext reads the form and records even that there is none, while the Find
 * functions only look it up. Notices from the models arrive in peerNotify, which may lead to
 * applyDataChanges and its callbacks. UnregisterDocumentContext cuts a context off from its
 * document; whoever still holds it then finds document_ null.
 */
#include "forms/document/xfa_form/document_context.h"

#include "forms/document/xfa_form/above/scripts.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/events/host_checks.h"
#include "forms/document/xfa_form/events/host_event.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/loading/lost_form.h"
#include "forms/document/xfa_form/loading/old_data.h"
#include "forms/document/xfa_form/loading/permissions.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/packets/stored_form.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/fields/above/xfa_template.h"
#include "forms/fields/base/field.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/config/connections/connection_set.h"
#include "forms/xfa/config/device/device_model.h"
#include "forms/xfa/config/locales/locale_set.h"
#include "forms/xfa/config/settings/configuration_model.h"
#include "forms/xfa/config/sources/source_set.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/security/pki/host_pki.h"
#include "pellumo/api/pd_model.h"

#include <map>

namespace {

// An empty reference records that the document was looked at and has no usable form. The map is
// allocated and never freed, so it outlives all static objects that might still ask for it at
// exit.
std::multimap<PDDoc, xqRef<piDocumentContext>>& registry()
{
    static auto& contexts = *new std::multimap<PDDoc, xqRef<piDocumentContext>>;
    return contexts;
}

// checkDocPermission answers 0 for what is allowed, so one 0 out of the two is enough.
bool permitsEither(PDDoc document, PermissionOperation first, PermissionOperation second)
{
    return PDModel.checkDocPermission(document, permissionForm, first, nullptr) == 0
        || PDModel.checkDocPermission(document, permissionForm, second, nullptr) == 0;
}

}

// The parts are handed a reference to a context that is still being built. hasHotfix_ takes just
// the lowest bit of the preference: 3 turns it on, 2 doesn't.
piDocumentContext::piDocumentContext(PDDoc document)
    : piCosDocument(PDModel.getCosDoc(document))
    , document_(document)
    , pki_(std::make_unique<piXFAPellumoPKI>())
    , hasHotfix_((PeluView.getIntPref("Hotfix", "2714554", 0) & 1) != 0)
    , permissions_(std::make_unique<XFAFormPermissions>(*this))
    , rendering_(std::make_unique<XFAFormRendering>(*this))
    , fields_(std::make_unique<XFAFieldMirror>(*this))
    , events_(std::make_unique<XFAEventDispatch>(*this))
    , checks_(std::make_unique<XFAHostChecks>(*this))
    , loading_(std::make_unique<XFAFormLoading>(*this))
{
    pki_->setDocument(document);
}

piDocumentContext::~piDocumentContext()
{
    releaseFromDocument();
    releaseModels(); // they use what is the context's own
}

// Runs twice for a context that is unregistered and destroyed later, so each step must bear being
// repeated. Rendering and scripting are shut down while document_ is still set; the members that
// test it do nothing from then on.
void piDocumentContext::releaseFromDocument()
{
    rendering_->close();
    fields_->resetFieldSync();
    if (XFAAppModelImpl* appModel = getAppModel())
        ReleaseXFAScripting(*appModel);
    forgetDocument();
    document_ = nullptr;
    pki_->setDocument(nullptr);
}

void piDocumentContext::resetModels()
{
    // The base class has to come first: the model fetched on the next line is used without a test
    // for null.
    piCosDocument::resetModels();
    XFAAppModelImpl& model = *getAppModel();

    InstallXFAScripting(*this);
    model.settings.beforeSave = [this] { checks_->preSave(false); };
    // The old event model is taken out before the new one goes in under the same name. event_
    // keeps a reference to the one that is registered.
    model.removePseudoModel("$event"_xa);
    model.addPseudoModel("$event"_xa, event_ = makeRef<piEventPseudoModelImpl>(model));

    model.addFactory(NewXFALocaleSetModelFactory());
    // Source sets and connections reach data outside the document, so their factories are added
    // only if exporting data or going online is permitted. Without them the model has no factory
    // from here for those packets.
    if (permitsEither(document_, exportDataOperation, goOnlineOperation)) {
        model.addFactory(NewXFASourceSetModelFactory());
        const auto connections = NewXFAConnectionSetModelFactory();
        connections->addProxy(*NewXFAWebServiceProxy(*this));
        model.addFactory(connections);
    }
    model.addFactory(NewXDCModelFactory());
    const auto configuration = NewXFAConfigurationModelFactory();
    configuration->setOptions("doFixups"_xq, xqString::getZero(), true);
    model.addFactory(configuration);
}

XFATemplateModelImpl* piDocumentContext::getTemplateModel() const
{
    return GetXFATemplateModel(getAppModel());
}

// 0 stands for a form without a template model, so a test for a least version fails then.
XFAVersion piDocumentContext::getTemplateVersion() const
{
    XFATemplateModelImpl* model = getTemplateModel();
    return model ? model->getVersion() : 0;
}

XFANode piDocumentContext::getFormModel() const
{
    return GetXFAFormModel(getAppModel());
}

bool piDocumentContext::hasTemplateFlag(XFACompatibilityFlag flag) const
{
    XFATemplateModelImpl* model = getTemplateModel();
    return model && model->isCompatibilityFlagSet(flag);
}

bool piDocumentContext::scriptsPermitted() const
{
    return document_ && permitsEither(document_, fillInOperation, modifyOperation);
}

void piDocumentContext::peerNotify(
    xqPeerImpl& source, std::uint32_t event, const xqString& argument, xqObjImpl*)
{
    if (!document_)
        return;
    // Modified data marks the document and is passed on at once, but only if a packet that counts
    // has changed. The notice goes no further, so it doesn't ask for a merge.
    if (event == 0 && argument == "Dirtied") {
        PDModel.setDocFlags(document_, docModified);
        return applyDataChanges(true);
    }
    // Both halves are needed: a submission without signing still marks the merge as pending, and
    // so does signing outside a submission.
    const bool isSecuring = isSubmitting && (isSigning || isUnsigning);
    if (source.isKindOf(XFADataWindowImpl::classId) && !isSecuring)
        loading_->isMergePending = true;
    if (event == 0 && source.isKindOf(XFAFormModelImpl::classId))
        loading_->followMerge();
}

// Scripts may call a document unchanged.
void piDocumentContext::syncFormDirty()
{
    // Clears the form's own mark only if the document carries none, so that changes still to be
    // saved are not forgotten.
    if (XFANode form = getFormModel(); form && !(PDModel.getDocFlags(document_) & docModified))
        form->clearModified();
}

// Looks at the first field alone. No form dictionary gives true, an absent or empty Fields array
// gives false, and otherwise the answer is whether the first entry lacks a V. With two fields of
// which just the second has a V, the result is true.
bool piDocumentContext::formHasNoValues() const
{
    if (!document_ || getAnalysis().isScriptModelNone)
        return false;
    const CosObj form = GetFormDict(PDModel.getCosDoc(document_));
    if (!IsDict(form))
        return true;
    const CosObj fields = Cos.getDictEntry(form, "Fields"_atom);
    if (!IsArray(fields) || Cos.getArrayLength(fields) == 0)
        return false;
    const CosObj first = Cos.getArrayItem(fields, 0);
    return !IsDict(first) || !Cos.dictHasKey(first, "V"_atom);
}

void RegisterDocumentContext(PDDoc document, const xqRef<piDocumentContext>& context)
{
    // A record that there is none gives way to a context.
    if (const auto first = registry().find(document);
        context && first != registry().end() && !first->second)
        registry().erase(first);
    // A multimap puts a new record behind those with the same key, so if a document already has a
    // context, that one stays the one that FindDocumentContext returns.
    registry().emplace(document, context);
}

void UnregisterDocumentContext(PDDoc document)
{
    // Each record is taken out before its context is released, so a lookup during the release
    // can't return it through that record. The extracted record still holds its reference, which
    // keeps the context alive until the release has returned.
    while (const auto record = registry().extract(document))
        if (record.mapped())
            record.mapped()->releaseFromDocument();
}

piDocumentContext* FindDocumentContext(
    PDDoc document, bool requireLoaded, bool* known, bool includeTemporary)
{
    // lower_bound gives the first record for the document or, if there is none, that of some other
    // document, hence the comparison of keys.
    const auto record = registry().lower_bound(document);
    const bool isKnown = record != registry().end() && record->first == document;
    if (known)
        *known = isKnown;
    if (!isKnown)
        return nullptr;
    piDocumentContext* context = record->second.get();
    if (!context)
        return nullptr;
    // A temporary context is returned on request even if it isn't loaded: requireLoaded isn't
    // looked at for it. Without the request the result is null, though known is true.
    if (context->isTemporary)
        return includeTemporary ? context : nullptr;
    return !requireLoaded || context->isLoaded ? context : nullptr;
}

// The form is read just once for a document. A null result with a record means that there is no
// form, or that the context is temporary, and no second context is made in either case.
piDocumentContext* GetOrCreateDocumentContext(PDDoc document)
{
    bool isKnown = false;
    piDocumentContext* context = FindDocumentContext(document, false, &isKnown);
    if (context || isKnown || !document)
        return context;
    StoredForm form;
    if (const std::int32_t error
        = tryHost([&] { form = ReadCatalogXFA(PDModel.getCosDoc(document), true); }))
        ShowHostErrorAlert(error);
    xqRef<piDocumentContext> made;
    if (form.isUsable) {
        made = makeRef<piDocumentContext>(document);
        made->storedXDP = form.xdp;
    }
    // Null is recorded too. This comes before the calls below, so that if they lead back here they
    // find the record and don't read the form again.
    RegisterDocumentContext(document, made);
    // Without a context there are two cases: old data is moved into the fields, or the dictionary
    // still has an XFA entry that couldn't be used. The second is tried only if the first doesn't
    // apply.
    if (!made && form.hadOldData)
        TakeOldDataIntoFields(document, *form.xdp);
    else if (const CosObj entries = GetFormDict(PDModel.getCosDoc(document));
             !made && IsDict(entries) && Cos.dictHasKey(entries, "XFA"_atom))
        TellIfNoFieldsAreLeft(document);
    return made.get();
}

// Not a mere question: the first call for a document reads its form, makes the context and may
// show an alert.
bool HasXFAForm(PDDoc document)
{
    return GetOrCreateDocumentContext(document) != nullptr;
}

piDocumentContext* FindDocumentContextForView(ViewDoc view)
{
    return view ? FindDocumentContext(PeluView.getPDFDocument(view)) : nullptr;
}

// Walks the whole registry, as that is ordered by document. Unlike FindDocumentContext it also
// returns contexts that are temporary or not loaded.
piDocumentContext* FindDocumentContextForModel(const XFAAppModelImpl& appModel)
{
    for (const auto& [document, context] : registry())
        if (context && context->getAppModel() == &appModel)
            return context.get();
    return nullptr;
}

XFAFormOfFields* FindXFAFormOfFields(PDDoc document, bool requireLoaded)
{
    return FindDocumentContext(document, requireLoaded);
}

// Makes the context if the document has no record yet, where FindXFAFormOfFields would return
// null.
XFAFormOfFields* OpenXFAFormOfFields(PDDoc document)
{
    return GetOrCreateDocumentContext(document);
}

XFANode piDocumentContext::findNode(CPDField& field)
{
    return fields_->findFormNodeForField(field);
}

XFANode piDocumentContext::findNode(PDAnnot annotation)
{
    return fields_->findFormFieldForWidget(annotation, false);
}

bool piDocumentContext::setFieldValue(CPDField& field, const XFANode& node, const xqString& value)
{
    return fields_->applyValue(field, node, value);
}

void piDocumentContext::takeBackEdit(CPDField& field)
{
    if (const XFANode node = field.getXFANode(true))
        fields().droppedEdit.takeBack(*this, node);
}

void piDocumentContext::recalculate()
{
    ReportingEngineErrors([this] { events_->recalculate(); });
}

bool piDocumentContext::isWritingFields() const
{
    return fields_->isChangingItems();
}

// Callers get a reference in any case: before there is a layout it is to a shared one without
// pages, so a page count can be asked for at any time.
const XFALayout& piDocumentContext::getLayout() const
{
    static const XFALayout withoutPages;
    const XFALayout* layout = rendering_->getLayout();
    return layout ? *layout : withoutPages;
}

// An id that the layout doesn't know gives the same empty box as a missing layout.
XFABoxModel piDocumentContext::findLayoutBox(std::uint32_t layoutId) const
{
    const XFAFormLayout* layout = rendering_->getLayout();
    const XFALiveLayoutNode node = layout ? layout->findNodeById(layoutId) : nullptr;
    return node ? node->getBoxModel() : XFABoxModel{};
}

XFAImageService* piDocumentContext::getImageService() const
{
    return rendering_->getImageService();
}

const XFABarcodeResolver* piDocumentContext::getBarcodeResolver() const
{
    return rendering_->getBarcodeResolver();
}

XFANode FindXFANodeForField(piDocumentContext* context, CPDField* field)
{
    return context && field ? context->findNode(*field) : nullptr;
}

XFANode FindXFANodeForAnnot(piDocumentContext* context, PDAnnot annotation)
{
    return context ? context->findNode(annotation) : nullptr;
}

XFANode FindXFAFieldNode(piDocumentContext* context, const xqString& name)
{
    return context ? FindXFAFieldNode(context->getFormModel().get(), name) : nullptr;
}

// The handler covers the whole body. An engine error while the name is resolved, a name that
// matches nothing and an object that isn't a node all give null, so the caller can't tell them
// apart.
XFANode FindXFAFieldNode(XFANodeImpl* formModel, const xqString& name)
try {
    return formModel ? castObject<XFANodeImpl>(formModel->resolveNode(name).get()) : nullptr;
} catch (const xqExFull&) {
    return nullptr;
}

XFATemplateModelImpl* GetXFATemplateModel(PDDoc document)
{
    const piDocumentContext* context = FindDocumentContext(document);
    return context ? context->getTemplateModel() : nullptr;
}

void piDocumentContext::applyDataChanges(bool onlyIfChanged)
{
    if (!document_ || isLoading || dataChangeCallbacks.empty())
        return;
    // Changes in the form and xdc packets don't count here. If only the form packet is modified, a
    // call with onlyIfChanged stops; without that flag the packets aren't looked at.
    const auto isChanged = [](XFANodeImpl* packet) {
        return packet->getTag() != XFATag::form && packet->getTag() != XFATag::xdc
            && packet->isModified();
    };
    if (onlyIfChanged && std::ranges::none_of(getAppModel()->children(), isChanged))
        return;
    if (isSubmitting && (isSigning || isUnsigning))
        return;
    // A callback may drop the last other reference to the context, and the loop still needs the
    // members after that.
    const xqRef<piDocumentContext> held(this);
    // Goes by index and reads the size each time, because a callback may add others and the vector
    // may then move its elements. Empty entries are passed over.
    for (std::size_t i = 0; i < dataChangeCallbacks.size(); ++i)
        if (dataChangeCallbacks[i])
            dataChangeCallbacks[i](document_, onlyIfChanged);
}
