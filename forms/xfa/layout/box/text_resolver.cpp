/*
 * Finds the object that a reference in a rich text names and writes its text into the reference's
 * field. The nodes being read form a stack, which gives relative references their start, keeps a
 * text from embedding itself and limits the depth. Filling a field may read another rich text and
 * so come back to resolve. Until an environment is set, fields stay empty. Counts and lists of
 * namesakes last for a whole pass, so each pass has to begin by clearing them.
 */
#include "forms/xfa/layout/box/text_resolver.h"

#include "forms/engine/markup/xhtml_in.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/layout/box/content_box.h"
#include "forms/xfa/layout/environment/layout_env.h"
#include "forms/xfa/layout/limits.h"
#include "forms/xfa/layout/pass/layout_pass.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/model/template_model.h"

namespace {

bool isRichText(XFANodeImpl* content)
{
    auto* exData = castObject<XFAExDataImpl>(content);
    return exData && exData->getText(XFATag::contentType).compareNoCase("text/html"_xq) == 0;
}

void append(xqTextField& field, const xqString& text)
{
    field.appendText(text);
}

}

XFALayoutTextResolver::XFALayoutTextResolver()
    : appModel_(new XFAAppModelImpl)
{
}

XFALayoutTextResolver::XFALayoutTextResolver(XFAAppModelImpl* appModel)
    : appModel_(appModel)
{
}

XFALayoutTextResolver::~XFALayoutTextResolver() = default;

void XFALayoutTextResolver::setLayoutEnv(XFALayoutEnv* env)
{
    env_ = env;
    if (env)
        env->textResolver = this;
}

// The order of the members matters: the stack is searched before the node is pushed, else each
// node would find itself. The flag is set aside and cleared, so that it tells of this reading
// alone.
XFALayoutTextResolver::Reading::Reading(XFALayoutTextResolver& resolver, XFANodeImpl& node)
    : resolver_(resolver)
    , isRepeated_(resolver.isReading(node))
    , hadResolved_(std::exchange(resolver.hasResolved_, false))
{
    // An empty stack means an outermost text. It starts its own count and raises the number of
    // texts that the limit for the pass grows with.
    if (resolver_.nodes_.empty()) {
        resolver_.ownCount_ = 0;
        ++resolver_.textCount_;
    }
    if (!isRepeated_)
        resolver_.nodes_.emplace_back(&node);
}

// Undoes what the constructor did, so readings have to end in the reverse of the order in which
// they began.
XFALayoutTextResolver::Reading::~Reading()
{
    if (!isRepeated_)
        resolver_.nodes_.pop_back();
    resolver_.hasResolved_ = hadResolved_;
}

bool XFALayoutTextResolver::Reading::hasResolved() const
{
    return resolver_.hasResolved_;
}

void XFALayoutTextResolver::beginPass()
{
    namesakes_.clear();
    embeddedCount_ = textCount_ = 0;
}

bool XFALayoutTextResolver::takesReference()
{
    constexpr std::size_t forEachText = 10;
    // References in an outermost text are counted for that text, those further in for the pass.
    // After 50 outermost texts the latter may reach 500, or maxXFAEmbeddedObjects where that is
    // more.
    return nodes_.size() <= 1
        ? ++ownCount_ <= maxXFAEmbeddedObjects
        : ++embeddedCount_ <= std::max(maxXFAEmbeddedObjects, forEachText * textCount_);
}

// A draw that is found by its id is the template's, and stands for the form's own.
bool XFALayoutTextResolver::isReading(const XFANodeImpl& node) const
{
    return std::ranges::any_of(nodes_, [&](const XFANode& read) {
        return read.get() == &node
            || (node.getTag() == XFATag::draw && GetXFATemplateNode(*read) == &node);
    });
}

void XFALayoutTextResolver::resolve(xqTextField& field)
{
    hasResolved_ = true;
    if (!appModel_ || !env_ || nodes_.size() >= maxXFAEmbeddingDepth || !takesReference())
        return;
    const XFANode node = findNode(field);
    if (!node)
        return;
    const XFANode reader = nodes_.empty() ? XFANode() : nodes_.back();
    {
        const Reading reading(*this, *node);
        // If A embeds B and B embeds A, the stack holds A and B when the second reference is met.
        // A is found on it, and the field stays empty instead of recursing.
        if (reading.isRepeated())
            return;
        fill(field, *node);
    }
    hasResolved_ = true;
    // Only a reference inside a text that is being read has a pair to report.
    if (layout_ && reader)
        layout_->noteNodePair(*reader, *node);
}

void XFALayoutTextResolver::fill(xqTextField& field, XFANodeImpl& node)
{
    const bool wantsLook = field.embedMode == xqTextFieldInfo::EmbedMode::formatted;
    XFANodeImpl* content = PeekXFAValueContent(node);
    auto* asField = castObject<XFAFieldImpl>(&node);
    if (auto* data = castObject<XFADataValueImpl>(&node)) {
        append(field, data->getValue());
    } else if (asField && !wantsLook && !isRichText(content)) {
        // A field without rich text that is wanted without its look needs no box: its formatted
        // value is enough.
        append(field, asField->getFormattedValue());
    } else if (asField || (node.getTag() == XFATag::draw && isRichText(content))) {
        // The look, or the text of rich content, comes from a box made just for this. It has to
        // live until its region has been read.
        const XFABoxModel box = CreateXFABoxModel(node, *env_, false);
        auto* text = box.as<XFABoxModelContentImpl>();
        xqTextRegion* region = text ? text->getTextRegion() : nullptr;
        if (region && wantsLook)
            field.appendStream(*region);
        else if (region)
            append(field, xqTextRange(region).getText(true));
        else if (asField)
            append(field, asField->getRawValueText());
    } else if (auto* exData = castObject<XFAExDataImpl>(&node)) {
        if (isRichText(exData) && wantsLook) {
            // The resolver passes itself on, so that references inside the embedded text are
            // filled too, with this node on the stack.
            xqMarkupXHTMLIn reader(exData->getValueText({.asXML = true}), nullptr, nullptr, this);
            reader.setStyleSheet(&env_->getTextContext().getStyleSheet());
            xqTextRange(&field).replaceWithMarkup(reader);
        } else if (isRichText(exData)) {
            append(field, exData->getValueText());
        }
    } else if (auto* group = castObject<XFAExclGroupImpl>(&node)) {
        append(field, group->getRawValueText());
    } else if (auto* value
               = castObject<XFAContentImpl>(node.getTag() == XFATag::draw ? content : &node);
               value && value->getTag() != XFATag::image) {
        // A draw gives the value of its content, any other node its own. Images are left out.
        append(field, value->getValue());
    }
}

XFANode XFALayoutTextResolver::findNode(const xqTextFieldInfo& reference)
{
    if (reference.embed.isEmpty())
        return {};
    // Only a URI within the form is followed: "#total" looks for the id "total", while one without
    // the "#" finds nothing.
    if (reference.embedType == xqTextFieldInfo::EmbedType::uri)
        return reference.embed.view().starts_with('#')
            ? findNodeById(xqString(reference.embed.view().substr(1)))
            : XFANode();
    if (reference.embedType != xqTextFieldInfo::EmbedType::som)
        return {};
    const auto find = [&](XFATreeImpl& from) {
        try {
            return XFANode(castObject<XFANodeImpl>(from.resolveNode(reference.embed).get()));
        } catch (const xqExFull&) { // "$.parent.name" says nothing from the top
            return XFANode();
        }
    };
    // The search from the top comes first, and the node being read is only tried when that fails.
    // A path that throws counts as not found, so the second search still gets its turn.
    const XFANode found = find(*appModel_);
    return found || nodes_.empty() ? found : find(*nodes_.back());
}

XFANode XFALayoutTextResolver::findNodeById(const xqString& id)
{
    // The template is searched before the data. What it has is the design of a field, of which the
    // form may hold many instances, so the search goes on by name from the text being read.
    XFATemplateModelImpl* design = GetXFATemplateModel(appModel_.get());
    XFANode found = design ? design->getNodeById(InternAtom(id)) : nullptr;
    if (!found)
        if (XFAModelImpl* data = GetXFADataModel(*appModel_))
            found = data->getNodeById(InternAtom(id));
    if (!found || found->getTag() != XFATag::field || !found->hasName() || nodes_.empty())
        return found;

    // The instance that belongs to the text: the nearest one of that name.
    XFANodeImpl& reader = *nodes_.back();
    // Fields of the same name may come from different template nodes, so the id has to agree as
    // well.
    const auto matches
        = [&](XFANodeImpl& node) { return GetXFATemplateId(node).compareNoCase(id) == 0; };
    const xqString name(found->getName());
    // Asks for name[0], name[1] and so on, until an index gives no node or the limit is reached.
    for (std::size_t i = 0; i < maxXFAEmbeddedObjects; ++i) {
        const XFATree next = reader.resolveNode(
            xqString(name).append("["_xq).append(xqString(std::to_string(i))).append("]"_xq));
        auto* node = castObject<XFANodeImpl>(next.get());
        if (!node)
            break;
        if (node == found.get() || (node->isKindOf(classFormField) && matches(*node)))
            return node;
    }
    if (design->hasCompatibilityFlag(XFACompatibilityFlag::v27Layout) || !reader.getModel())
        return found;

    // Else the one that comes as late among its namesakes as the text's owner does among his.
    const std::vector<XFANode>& readers = getNamesakes(*reader.getModel(), reader.getName());
    const auto own = std::ranges::find(readers, XFANode(&reader));
    // If the owner is the third of his namesakes, two matching fields are passed over and the
    // third is returned. With only two, the first one is taken. An owner that isn't listed counts
    // as the first.
    std::size_t left = own == readers.end() ? 0 : static_cast<std::size_t>(own - readers.begin());
    XFANode first;
    for (const XFANode& node : getNamesakes(*reader.getModel(), found->getName())) {
        // Namesakes with another id don't use up the count.
        if (!matches(*node))
            continue;
        if (left-- == 0)
            return node;
        if (!first)
            first = node;
    }
    return first ? first : found;
}

const std::vector<XFANode>& XFALayoutTextResolver::getNamesakes(XFAModelImpl& model, xqAtom name)
{
    // References to a list stay valid while others are added, since an unordered_map doesn't move
    // its elements when it grows.
    const auto [known, isNew] = namesakes_.try_emplace(name);
    std::vector<XFANode>& found = known->second;
    if (isNew) {
        // Lists a node before its children, so that the list has the order of the tree, on which
        // the counting of occurrences rests.
        const auto collect = [&](const auto& self, XFANodeImpl& node) -> void {
            if (node.getName() == name)
                found.emplace_back(&node);
            for (XFANodeImpl* child : node.children())
                if (child->isContainer())
                    self(self, *child);
        };
        collect(collect, model);
    }
    return found;
}

xqString GetXFATemplateId(XFANodeImpl& node)
{
    XFANodeImpl* design = GetXFATemplateNode(node);
    return design ? design->getID() : xqString();
}
