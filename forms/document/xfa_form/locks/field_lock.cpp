/*
 * Works out which nodes of a form a signature locks, and closes or opens them. A lock can come
 * from the template's manifest, whose references are resolved to template nodes and from there to
 * the form nodes made of them, or from the PDF's signature field, whose locks are matched by name.
 * applyAccess() puts the result on the nodes, along with others that share their data, and
 * releases nothing that another signature still covers. Around a new merge,
 * XFALockedValues::remember() must come before and keep() after it, since the locks are lifted in
 * between.
 */
#include "forms/document/xfa_form/locks/field_lock.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/kinds/generic_node.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/model/template_model.h"
#include "forms/xfa/template/queries/signature_demands.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <iterator>

namespace {

// Walks parts of a template, each part once, however often it is named.
class FieldsOfTemplate {
public:
    explicit FieldsOfTemplate(bool isWhole) // then nothing can come twice
        : isWhole_(isWhole)
    {
    }

    void add(XFANodeImpl& node)
    {
        const XFATag tag = node.getTag();
        // Both the node and all below it are passed over on a second visit. If a subform and a
        // field in it are both named, the field is found once, through the subform.
        if (!isWhole_ && node.isContainer() && !seen_.insert(&node).second)
            return;
        if (tag == XFATag::field || tag == XFATag::exclGroup)
            found_.emplace_back(&node);
        // A group is found as well as the fields in it, but nothing inside a field is looked at.
        if (tag != XFATag::field)
            for (XFANodeImpl* child : node.children())
                add(*child);
    }
    // Only the list is emptied; what has been seen stays known, which findTemplateNodes() relies
    // on.
    std::vector<XFANode> take() { return std::exchange(found_, {}); }

private:
    bool isWhole_;
    std::unordered_set<const XFANodeImpl*> seen_;
    std::vector<XFANode> found_;
};

// They have no value to keep, and send what was signed.
bool isButton(const XFANode& node)
{
    return GetXFATag(PeekXFAChoice(node, XFATag::ui)) == XFATag::button;
}

template <class Visit> void visitFieldsAndGroups(XFANodeImpl& node, const Visit& visit)
{
    const XFATag tag = node.getTag();
    if (tag == XFATag::field || tag == XFATag::exclGroup)
        visit(node);
    // Only containers are followed, so properties such as borders and values are never visited.
    if (tag != XFATag::field)
        for (XFANodeImpl* child : node.children())
            if (child->isContainer())
                visitFieldsAndGroups(*child, visit);
}

// What keeps a signature field in step with its data: its signature stays open to scripts.
xqPeerImpl* findSignatureListener(XFANodeImpl& node)
{
    if (GetXFATag(PeekXFAChoice(&node, XFATag::ui)) != XFATag::signature)
        return nullptr;
    for (std::size_t i = 0; xqPeerImpl* peer = node.getPeer(i); ++i)
        if (peer->isKindOf(XFAFormDataListener::classId))
            return peer;
    return nullptr;
}

void setLocked(XFANodeImpl& node, bool isLocked)
{
    // Nodes that are already as wanted are left before the listener is touched.
    if (node.isAccessDenied() == isLocked)
        return;
    const xqPeer listener(findSignatureListener(node));
    // The listener may have been muted by a caller already, so its former state is put back and
    // not simply false.
    const bool ignored = listener && listener->ignoresNotifications();
    if (listener)
        listener->setIgnoresNotifications(true);
    const AtEnd listenAgain([&] {
        if (listener)
            listener->setIgnoresNotifications(ignored);
    });
    node.setAccessDenied(isLocked);
}

// Whoever fills in one of them fills in the others.
std::vector<XFANode> withThoseOfSameData(std::vector<XFANode> nodes)
{
    // The count is taken first, so added nodes aren't expanded in turn, and an index is used since
    // adding may move the vector's contents. If two nodes of the same data are given, each brings
    // in the other again; callers must bear duplicates.
    for (std::size_t i = 0, count = nodes.size(); i < count; ++i)
        if (const XFADataNodeImpl* data = GetXFABoundData(nodes[i].get()))
            for (XFANodeImpl* node : data->formNodes)
                if (node != nodes[i].get())
                    nodes.emplace_back(node);
    return nodes;
}

void setAccess(XFANodeImpl& node, XFAAccess access)
{
    // The lock is the signature's, and no change of the form.
    const DocumentChangeGuard guard(node);
    node.setEnum(access, XFATag::access);
}

XFAAccess accessOf(XFANodeImpl& node)
{
    return node.getEnum<XFAAccess>(XFATag::access);
}

bool isShownBy(CPDFieldTree* tree, const XFANode& node, const XFANode& model)
{
    if (!tree)
        return false;
    // Buttons of a group are widgets of its field.
    if (const CPDField* field = GetBoundField(node);
        field && !field->isRemoved() && GetXFATag(node->getParent()) != XFATag::exclGroup)
        return true;
    const xqString name = node->getSOMExpression(model.get());
    return !name.isEmpty() && FindFieldByName(tree, NewFormStringFromXQString(name));
}

XFANode findManifest(const XFANode& signatureField)
{
    // The form's manifest only leads to the one in the template, which is what callers get. Null
    // stands for no signature field, another kind of field, or no manifest.
    const XFANode signature = signatureField ? PeekXFAChoice(signatureField, XFATag::ui) : nullptr;
    if (!signature || !TakesSignatureDemands(*signature))
        return nullptr;
    XFANodeImpl* manifest = signature->peekElement(XFATag::manifest);
    return manifest ? GetXFATemplateNode(*manifest) : nullptr;
}

// The template nodes that the manifest names, or those that it locks.
std::vector<XFANode> findTemplateNodes(
    const XFANode& manifest, XFATemplateModelImpl& design, bool onlyNamed)
{
    const auto action = manifest->getEnum<XFAManifestAction>(XFATag::action);
    // For "all" no reference is read and the design is walked just once, so there is no need to
    // remember what was seen.
    FieldsOfTemplate fields(action == XFAManifestAction::all);
    if (action != XFAManifestAction::all)
        for (const XFANode& reference : manifest->children().snapshot())
            if (reference->getTag() == XFATag::ref)
                if (const xqString path = GetXFANodeText(*reference); !path.isEmpty())
                    for (const XFATree& target : design.resolveNodes(path)->snapshot())
                        if (auto* node = castObject<XFANodeImpl>(target.get()))
                            fields.add(*node);
    // For "exclude" the named parts are walked first and dropped, and the second walk finds what
    // is left: with fields A, B and C and a reference to A, it gives B and C. A named subform
    // stops that walk at its top, so none of its fields come back.
    if (onlyNamed || action == XFAManifestAction::include)
        return fields.take();
    fields.take(); // they are passed over from now on
    fields.add(design);
    return fields.take();
}

std::vector<XFANode> findMadeOf(const std::vector<XFANode>& templateNodes)
{
    std::vector<XFANode> nodes;
    for (const XFANode& design : templateNodes)
        for (std::size_t i = 0;
             const XFANode node = static_cast<XFAProtoableNodeImpl&>(*design).getUser(i); ++i)
            if (XFAFormModelImpl::of(node.get()))
                nodes.push_back(node);
    return nodes;
}

}

std::vector<XFANode> FindXFANodesLockedBy(
    const XFANode& signatureField, XFATemplateModelImpl& design)
{
    // This works without a document context, so unlike findFormNodes() it also gives nodes that
    // have no field on the pages of a static form.
    const XFANode manifest = findManifest(signatureField);
    return manifest ? findMadeOf(findTemplateNodes(manifest, design, false))
                    : std::vector<XFANode>{};
}

piFieldMDP::piFieldMDP(piDocumentContext& form, const XFANode& signatureField, CosObj pdfField)
    : form_(form)
    , field_(signatureField)
    , manifest_(findManifest(signatureField))
    , pdfField_(pdfField)
{
}

std::vector<XFANode> piFieldMDP::findFormNodes(const std::vector<XFANode>& templateNodes) const
{
    const bool isStatic = !form_.needsDynamicRender(true);
    // In a static form the pages are fixed, and only nodes with a field in the PDF can be seen or
    // signed. Without a field tree none is left. Dynamic forms keep all nodes.
    CPDFieldTree* shown = isStatic ? GetAllFields(form_.getDocument(), true) : nullptr;
    const XFANode model = form_.getFormModel();
    std::vector<XFANode> nodes = findMadeOf(templateNodes);
    if (isStatic)
        std::erase_if(nodes, [&](const XFANode& node) { return !isShownBy(shown, node, model); });
    return nodes;
}

std::vector<XFANode> piFieldMDP::getLockedNodes() const
{
    // Locks of the PDF come first, then those of the manifest, and a node under both is listed
    // twice. getCanonicalLockedFields() writes its text in this order, so changing it changes that
    // text.
    std::vector<XFANode> nodes = findNodesLockedInPDF();
    if (hasLock())
        std::ranges::copy(
            findFormNodes(findTemplateNodes(manifest_, *form_.getTemplateModel(), false)),
            std::back_inserter(nodes));
    return nodes;
}

// The PDF's fields have the names that the form gives its own.
std::vector<XFANode> piFieldMDP::findNodesLockedInPDF() const
{
    std::vector<XFANode> nodes;
    const XFANode model = form_.getFormModel();
    const std::vector<SignatureLock> locks
        = pdfField_ && model ? ReadSignatureLocks(pdfField_) : std::vector<SignatureLock>{};
    // Names are built for every field of the form below, which is spared when there is nothing to
    // match.
    if (locks.empty())
        return nodes;
    visitFieldsAndGroups(*model, [&](XFANodeImpl& node) {
        const FormString name = NewFormStringFromXQString(node.getSOMExpression(model.get()));
        if (!isButton(&node) && std::ranges::any_of(locks, [&](const SignatureLock& lock) {
                return lock.covers(name);
            }))
            nodes.emplace_back(&node);
    });
    return nodes;
}

CosObj piFieldMDP::buildLockDictionary() const
{
    const auto action = manifest_->getEnum<XFAManifestAction>(XFATag::action);
    const CosDoc document = PDModel.getCosDoc(form_.getDocument());
    const CosObj names = Cos.newArray(document, false, 0);
    // The PDF lists the names that the manifest states, not the nodes that follow from them:
    // excluding A gives "Exclude" with A in the list, and a reader works out the rest.
    if (action != XFAManifestAction::all) {
        const XFANode model = form_.getFormModel();
        for (const XFANode& node :
            findFormNodes(findTemplateNodes(manifest_, *form_.getTemplateModel(), true))) {
            const FormString name = NewFormStringFromXQString(node->getSOMExpression(model.get()));
            Cos.putArrayItem(names, Cos.getArrayLength(names),
                NewStringObject(document, name.as(FormString::pdfText).bytes()));
        }
        // An include or exclude lock that names no field of this form can't be expressed, so
        // signing stops here with an error.
        if (Cos.getArrayLength(names) == 0)
            ThrowEngineError(XFAError::invalidManifestAction);
    }
    const CosObj lock = Cos.newDictionary(document, true, 0);
    Cos.putDictEntry(lock, "Action"_atom,
        Cos.newName(document, false,
            action == XFAManifestAction::include       ? "Include"_atom
                : action == XFAManifestAction::exclude ? "Exclude"_atom
                                                       : "All"_atom));
    Cos.putDictEntry(lock, "Type"_atom, Cos.newName(document, false, "SigFieldLock"_atom));
    if (action != XFAManifestAction::all)
        Cos.putDictEntry(lock, "Fields"_atom, names);
    return lock;
}

bool piFieldMDP::addSignatureReference(CosObj signature) const
{
    if (!hasLock() || !DigSigHFT)
        return false;
    SigReferenceRequest request;
    request.document = PDModel.getCosDoc(form_.getDocument());
    request.catalog = Cos.getDocRoot(request.document);
    request.signature = signature;
    request.method = "FieldMDP"_atom;
    request.lock = buildLockDictionary();
    const CAS::Text reason;
    SigReferenceReply reply;
    reply.message = reason.handle();
    CosObj reference = Cos.getNullObject();
    // Both calls must succeed before the Reference array is fetched or made, so that a failure
    // adds no entry to it here.
    if (DigSigHFT.requestSigReference(&request, &reply) != 1
        || !DigSigHFT.makeSigReference("FieldMDP"_atom, signature, &reference))
        return false;
    const CosObj references = GetOrCreateArrayEntry(signature, "Reference"_atom);
    Cos.putArrayItem(references, Cos.getArrayLength(references), reference);
    // New references are appended, which keeps those that the signature already has.
    return true;
}

std::unordered_set<const XFANodeImpl*> piFieldMDP::findNodesOfOthers() const
{
    std::unordered_set<const XFANodeImpl*> covered;
    // A signature is told from the others by its PDF field and, where it has one, by its form
    // field; either match means it is the same. Nodes that share data with a locked one count as
    // covered too, as applyAccess() widens its own list in the same way.
    for (const piFieldMDP& other : FindSignedXFALocks(form_))
        if (other.pdfField_ != pdfField_ && (!field_ || other.field_ != field_))
            for (const XFANode& locked : withThoseOfSameData(other.getLockedNodes()))
                covered.insert(locked.get());
    return covered;
}

bool piFieldMDP::applyAccess(std::uint32_t changes) const
{
    std::vector<XFANode> nodes = withThoseOfSameData(getLockedNodes());
    std::erase_if(nodes, isButton);
    // Locking wins over unlocking and closing over restoring when both flags are given.
    const bool locks = changes & lock;
    const bool unlocks = !locks && (changes & unlock);
    const bool closes = changes & makeReadOnly;
    const bool restores = !closes && (changes & restoreAccess);
    const XFANode model = form_.getFormModel();
    // A signature that is gone no longer says what it has locked.
    if (unlocks && pdfField_ && model)
        visitFieldsAndGroups(*model, [&](XFANodeImpl& node) {
            if (node.isAccessDenied())
                nodes.emplace_back(&node);
        });
    // Reading the locks of all the other signatures is only needed when something is released. If
    // two signatures lock a field and one is cleared, the field is in this set and stays locked.
    const auto others
        = unlocks || restores ? findNodesOfOthers() : std::unordered_set<const XFANodeImpl*>{};
    bool isChanged = false;
    for (const XFANode& node : nodes)
        if (locks || (unlocks && !others.contains(node.get()))) {
            // Only a change of the lock is reported, not one of the access setting. A node that
            // comes twice is already as wanted the second time, so it does no harm.
            isChanged |= node->isAccessDenied() != locks;
            setLocked(*node, locks);
        }
    for (const XFANode& node : nodes) {
        XFANodeImpl* design = GetXFATemplateNode(*node);
        // Only open fields are closed, so stricter or other settings stay as they are. Restoring
        // copies the template's setting, which means a node without a template node keeps what it
        // has.
        if (closes && accessOf(*node) == XFAAccess::open)
            setAccess(*node, XFAAccess::readOnly);
        else if (restores && design && !others.contains(node.get())
            && accessOf(*design) != accessOf(*node))
            setAccess(*node, accessOf(*design));
    }
    return isChanged;
}

// True means that the manifest names the signature field itself, whether it did so before or does
// now.
bool piFieldMDP::addSelfReference() const
{
    constexpr XFAVersion firstWithLocks = 25;
    XFANodeImpl* design = field_ ? GetXFATemplateNode(*field_) : nullptr;
    const XFANode ui = design ? design->peekElement(XFATag::ui) : nullptr;
    if (!ui || form_.getTemplateVersion() < firstWithLocks)
        return false;
    XFATemplateModelImpl& model = *form_.getTemplateModel();
    // A field whose ui names no kind of input is made a signature; one with another kind is
    // refused.
    XFANode signature = ui->peekOneOfChild();
    if (!signature)
        signature = ui->setOneOfChild(model.createNode(XFATag::signature).get());
    if (GetXFATag(signature) != XFATag::signature)
        return false;

    const xqString ownPath = design->getSOMExpression();
    XFANode manifest = signature->peekElement(XFATag::manifest);
    if (!manifest) {
        manifest
            = signature->setElement(model.createNode(XFATag::manifest).get(), XFATag::manifest);
    } else {
        // An existing manifest is only extended if the form is dynamic and it lists what it
        // includes; for "exclude", adding the field would free it instead of locking it.
        if (!form_.needsDynamicRender(true)
            || manifest->getEnum<XFAManifestAction>(XFATag::action) != XFAManifestAction::include)
            return false;
        // Paths are compared without regard to case, so the field isn't named a second time.
        for (XFANodeImpl* reference : manifest->children())
            if (reference->getTag() == XFATag::ref
                && GetXFANodeText(*reference).compareNoCase(ownPath) == 0)
                return true;
    }
    if (signature->getEnum<XFASignatureType>(XFATag::type) != XFASignatureType::PDF1_6)
        signature->setEnum(XFASignatureType::PDF1_6, XFATag::type);
    const XFANode reference = model.createNode(XFATag::ref);
    SetXFANodeText(*reference, ownPath);
    auto& protoable = static_cast<XFAProtoableNodeImpl&>(*manifest);
    // References that come from a prototype have to be added there, and the manifest then takes
    // the prototype's content over again to have the new one.
    if (const XFAProtoableNode shared = protoable.getProto()) {
        shared->appendChild(*reference);
        protoable.reapplyProto(XFAProtoMode::shared);
    } else {
        manifest->appendChild(*reference);
    }
    return true;
}

std::vector<piFieldMDP> FindSignedXFALocks(piDocumentContext& form)
{
    const PDDoc document = form.getDocument();
    std::vector<piFieldMDP> locks;
    for (const CosObj dictionary : FindSignedFields(document)) {
        CPDField* field = GetOrCreateFieldForDict(GetAllFields(document, true), dictionary, false);
        // A signature without a form node is still listed, since the lock in its PDF field counts
        // on its own. It has no manifest then.
        locks.emplace_back(form, field ? field->getXFANode(true) : nullptr, dictionary);
    }
    return locks;
}

void XFALockedValues::remember(piDocumentContext& form)
{
    values_.clear();
    nodes_.clear();
    for (const piFieldMDP& lock : FindSignedXFALocks(form))
        for (const XFANode& node : lock.getLockedNodes()) {
            nodes_.insert(node.get());
            // What is empty may have its value from the form alone.
            if (xqString value = GetXFARawValueText(*node); !value.isEmpty())
                values_.emplace_back(node, std::move(value));
            setLocked(*node, false); // the data are still locked when a form is merged again
        }
}

void XFALockedValues::keep(piDocumentContext& form)
{
    // Values go back while the nodes are still unlocked, and only where the merge has changed
    // them; nodes that it has dropped are passed over. The list is emptied in the process, so a
    // second call writes nothing.
    for (const auto& [node, value] : std::exchange(values_, {}))
        if (node->getModel() && GetXFARawValueText(*node).view() != value.view())
            SetXFARawValue(*node, value);
    // The locks are read anew from the signatures, so they also reach nodes that the merge has
    // just made.
    if (!AreSignatureLocksLifted(form.getDocument()))
        for (const piFieldMDP& lock : FindSignedXFALocks(form))
            lock.applyAccess(piFieldMDP::lock | piFieldMDP::makeReadOnly);
    nodes_.clear();
}
