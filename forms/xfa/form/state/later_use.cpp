#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/dom/schema/schema.h"
#include "forms/xfa/form/events/form_events.h"
#include "forms/xfa/form/state/form_state.h"
#include "forms/xfa/template/content/content.h"
#include "forms/xfa/template/content/value.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>

namespace {

struct Use {
    XFATag tag;
    std::string_view name; // in the file
};
constexpr Use uses[] = {{XFATag::presence, "presence"}, {XFATag::access, "access"},
    {XFATag::nullTest, "nullTest"}, {XFATag::text, "text"}};

xqAtom instruction()
{
    return "laterUse"_xa;
}

// Null where the node has no such thing.
xqString useOf(XFANodeImpl& node, XFATag tag)
{
    if (tag == XFATag::text) {
        XFAContentImpl* const text = XFAFormState::peekPageText(node);
        return GetXFATag(text) == XFATag::text ? text->getValue() : xqString();
    }
    XFANodeImpl* const owner = tag == XFATag::nullTest ? node.peekElement(XFATag::validate) : &node;
    return owner && owner->isValidAttribute(tag) ? owner->getText(tag) : xqString();
}

}

XFAContentImpl* XFAFormState::peekPageText(XFANodeImpl& node)
{
    return castObject<XFAContentImpl>(node.getTag() == XFATag::draw
            ? PeekXFAChoice(&node, XFATag::value)
            : PeekXFAChoice(PeekXFAPath(&node, {XFATag::caption}), XFATag::value));
}

void XFAFormState::setPageText(XFANodeImpl& node, const xqString& text)
{
    XFANodeImpl& owner = node.getTag() == XFATag::draw ? node : *node.getElement(XFATag::caption);
    if (auto* content = castObject<XFAContentImpl>(&GetXFAValueContent(owner)))
        content->setValue(text);
}

void XFAFormState::noteFirstUse(XFANodeImpl& part)
{
    if (&part == form_.getFormRoot())
        firstUse_.clear();
    else if (firstUse_.empty())
        return; // the whole form is yet to come
    const std::function<void(XFANodeImpl&)> note = [&](XFANodeImpl& node) {
        FirstUse& first = firstUse_.emplace_back(FirstUse{&node, {}});
        std::ranges::transform(
            uses, first.values.begin(), [&](const Use& use) { return useOf(node, use.tag); });
        for (XFANodeImpl* child : node.children())
            if (child->isContainer() && child->getTag() != XFATag::variables)
                note(*child);
    };
    note(part);
}

std::vector<xqString> XFAFormState::findLaterUse() const
{
    std::vector<xqString> found;
    XFANodeImpl* const root = form_.getFormRoot();
    for (const auto& [node, values] : firstUse_) {
        if (!root || (node.get() != root && !root->isAncestorOf(*node)))
            continue;
        for (std::size_t i = 0; i < std::size(uses); ++i) {
            const xqString now = useOf(*node, uses[i].tag);
            if (now == values[i])
                continue;
            xqString& line = found.emplace_back(uses[i].name);
            line.append(" $");
            if (node.get() != root)
                line.appendChar('.').append(node->getSOMExpression(root));
            line.appendChar(' ').append(now);
        }
    }
    return found;
}

void XFAFormState::noteLaterUse()
{
    laterUse_ = findLaterUse();
}

void XFAFormState::writeLaterUse()
{
    for (const xqString& line : laterUse_ ? *std::exchange(laterUse_, {}) : findLaterUse())
        form_.addPI(instruction(), line);
}

void XFAFormState::removeLaterUse()
{
    form_.removePI(instruction());
}

void XFAFormState::readLaterUse(XFANodeImpl& packet)
{
    savedUse_ = packet.getPIData(instruction());
}

void XFAFormState::restoreLaterUse()
{
    for (const xqString& line : std::exchange(savedUse_, {})) {
        const std::string_view text = line.view();
        const std::size_t path = text.find(' ') + 1, value = text.find(' ', path) + 1;
        const auto use = std::ranges::find(uses, text.substr(0, path ? path - 1 : 0), &Use::name);
        XFANodeImpl* const root = form_.getFormRoot();
        const XFANode node = root && path && value && use != std::end(uses)
            ? findQuietly(*root, xqString(text.substr(path, value - path - 1)), {.peekOnly = true})
            : nullptr;
        const xqString saved(text.substr(value));
        if (!node || !node->isContainer() || useOf(*node, use->tag) == saved)
            continue;
        if (use->tag == XFATag::text)
            setPageText(*node, saved);
        else if (use->tag == XFATag::nullTest) {
            node->getElement(XFATag::validate)->setText(saved, use->tag);
            form_.events().createValidateDispatcher(*node);
        } else if (node->isValidAttribute(use->tag))
            node->setText(saved, use->tag);
    }
}
