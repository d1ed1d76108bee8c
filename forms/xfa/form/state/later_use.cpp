/*
 * Keeps track of what has changed in a form since its parts were noted, and carries it through a
 * file as processing instructions. noteFirstUse records six values for the containers;
 * findLaterUse compares them with the present ones and makes a line of each difference, besides
 * digests of calculated results and of answers in hidden parts. noteLaterUse can fix these lines
 * before writeLaterUse adds them to the form. On the way back readLaterUse has to come before
 * restoreLaterUse, haveResultsChanged and wasHiddenWithAnswers, which work from the lines it took
 * out of the packet.
 */
#include "forms/engine/base/base64.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/dom/schema/schema.h"
#include "forms/xfa/form/events/form_events.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/form/state/form_state.h"
#include "forms/xfa/security/base/algorithms.h"
#include "forms/xfa/security/base/pki_base.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/content.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/results.h"
#include "forms/xfa/template/properties/picture.h"
#include "forms/xfa/template/queries/field_visiting.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>

namespace {

struct Use {
    XFATag tag;
    std::string_view name; // in the file
};
// The order is that of FirstUse::values, which findLaterUse reads by the same index. A name can't
// have a space in it, as restoreLaterUse ends it at the first one.
constexpr Use uses[]
    = {{XFATag::presence, "presence"}, {XFATag::access, "access"}, {XFATag::nullTest, "nullTest"},
        {XFATag::text, "text"}, {XFATag::picture, "picture"}, {XFATag::fracDigits, "fracDigits"}};

xqAtom instruction()
{
    return "laterUse"_xa;
}

// What has the attribute; null where nothing does.
XFANodeImpl* ownerOf(XFANodeImpl& node, XFATag tag)
{
    // nullTest stands on validate and fracDigits on the content of value; the others are asked of
    // the node itself.
    XFANodeImpl* const owner = tag == XFATag::nullTest ? node.peekElement(XFATag::validate)
        : tag == XFATag::fracDigits                    ? PeekXFAChoice(&node, XFATag::value)
                                                       : &node;
    return owner && owner->isValidAttribute(tag) ? owner : nullptr;
}

// Null where the node has no such thing.
xqString useOf(XFANodeImpl& node, XFATag tag)
{
    if (tag == XFATag::picture)
        return PeekXFAText(&node, {XFATag::format, XFATag::picture});
    // Content of another kind than text reads as null, as does a missing caption or value.
    if (tag == XFATag::text) {
        XFAContentImpl* const text = XFAFormState::peekPageText(node);
        return GetXFATag(text) == XFATag::text ? text->getValue() : xqString();
    }
    XFANodeImpl* const owner = ownerOf(node, tag);
    return owner ? owner->getText(tag) : xqString();
}

}

// A draw has its text in its own value, anything else in that of its caption.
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

// The root starts the record anew. A part that comes later is added with the values it has by
// then, so only changes after that count for it.
void XFAFormState::noteFirstUse(XFANodeImpl& part)
{
    if (&part == form_.getFormRoot())
        firstUse_.clear();
    else if (firstUse_.empty())
        return; // the whole form is yet to come
    const std::function<void(XFANodeImpl&)> note = [&](XFANodeImpl& node) {
        // Filled before the children add their entries, as the reference may not outlast the
        // growth of the list.
        FirstUse& first = firstUse_.emplace_back(FirstUse{&node, {}});
        std::ranges::transform(
            uses, first.values.begin(), [&](const Use& use) { return useOf(node, use.tag); });
        for (XFANodeImpl* child : node.children())
            if (child->isContainer() && child->getTag() != XFATag::variables)
                note(*child);
    };
    note(part);
}

// Null without a digest service, which the callers take as having nothing to say.
xqString XFAFormState::digest(std::string_view text) const
{
    return form_.settings.digestService
        ? EncodeBase64(
            form_.settings.digestService->digestWithAlgorithm(text, GetDigestURI(DigestCode::sha1)))
        : xqString();
}

// How a file says what the form has calculated, as the data have it; null where they have nothing.
xqString XFAFormState::describeResults() const
{
    // Results of 12 and 30 are digested as "12\n30\n", in the order of the fields. An empty one
    // adds nothing, not even its line end.
    std::string results;
    VisitFormFields(form_.getFormRoot(), [&](XFANodeImpl& field) {
        auto* const data = IsXFACalculated(field)
            ? castObject<XFADataValueImpl>(GetXFABoundData(&field))
            : nullptr;
        if (data && !data->getValue().isEmpty())
            results.append(data->getValue().view()) += '\n';
        return true;
    });
    const xqString known = results.empty() ? xqString() : digest(results);
    return known.isEmpty() ? known : xqString("results ").append(known);
}

bool XFAFormState::haveResultsChanged() const
{
    // A file without such a line counts as unchanged.
    return !savedResults_.isEmpty() && savedResults_ != describeResults();
}

// How a file says that the part was hidden with these answers in it; null where there are none.
xqString XFAFormState::describeHiddenAnswers(XFANodeImpl& part) const
{
    std::string answers;
    VisitFormFields(&part, [&](XFANodeImpl& field) {
        // A password adds only its line end, so it neither gets into the digest nor counts as an
        // answer.
        const bool isSecret = GetXFATag(PeekXFAWidget(field)) == XFATag::passwordEdit;
        answers.append(isSecret ? "" : GetXFARawValueText(field).view()) += '\n';
        return true;
    });
    // Empty fields add line ends too, so it matters which field has the answer: "a\n\n" isn't
    // "\na\n". Line ends alone mean that there is no answer.
    const xqString known
        = answers.find_first_not_of('\n') == answers.npos ? xqString() : digest(answers);
    return known.isEmpty() ? known
                           : xqString("hiddenAnswers $.")
                                 .append(part.getSOMExpression(form_.getFormRoot()))
                                 .appendChar(' ')
                                 .append(known);
}

bool XFAFormState::wasHiddenWithAnswers(XFANodeImpl& part) const
{
    // Described again from the present answers, so another answer or another place no longer
    // matches. Without answers the text is empty, which none of the lines is, since each has its
    // prefix.
    return !hiddenAnswers_.empty() && hiddenAnswers_.contains(describeHiddenAnswers(part).view());
}

std::vector<xqString> XFAFormState::findLaterUse() const
{
    std::vector<xqString> found;
    XFANodeImpl* const root = form_.getFormRoot();
    if (const xqString results = root ? describeResults() : xqString(); !results.isEmpty())
        found.push_back(results);
    for (const auto& [node, values] : firstUse_) {
        // Parts that have left the form since are passed over.
        if (!root || (node.get() != root && !root->isAncestorOf(*node)))
            continue;
        // Only the outermost hidden part gets a line, as the parent has to be effectively visible.
        if (node.get() != root && !useOf(*node, XFATag::presence).isEmpty()
            && node->getEnum<XFAPresence>(XFATag::presence) != XFAPresence::visible
            && GetXFAEffectivePresence(*node->getParent()) == XFAPresence::visible)
            if (const xqString answers = describeHiddenAnswers(*node); !answers.isEmpty())
                found.push_back(answers);
        for (std::size_t i = 0; i < std::size(uses); ++i) {
            const xqString now = useOf(*node, uses[i].tag);
            if (now == values[i])
                continue;
            // A field at a.b that has been hidden gives "presence $.a.b hidden", the root
            // "presence $ hidden".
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
    // Changes after this don't get into the kept lines. writeLaterUse uses them once and then
    // compares afresh.
    laterUse_ = findLaterUse();
}

void XFAFormState::writeLaterUse()
{
    for (const xqString& line : laterUse_ ? *std::exchange(laterUse_, {}) : findLaterUse())
        form_.addPI(instruction(), line);
}

void XFAFormState::removeLaterUse()
{
    // writeLaterUse only adds, so lines of an earlier writing would stay beside the new ones.
    form_.removePI(instruction());
}

void XFAFormState::readLaterUse(XFANodeImpl& packet)
{
    // Lines of all kinds stay in savedUse_; restoreLaterUse passes over the digests, as their
    // first words aren't in uses. Of several results the last one counts.
    savedUse_ = packet.getPIData(instruction());
    hiddenAnswers_.clear();
    savedResults_ = {};
    for (const xqString& line : savedUse_)
        if (line.view().starts_with("hiddenAnswers "))
            hiddenAnswers_.emplace(line.view());
        else if (line.view().starts_with("results "))
            savedResults_ = line;
}

void XFAFormState::restoreLaterUse()
{
    // Taken out, so a second call restores nothing until another packet has been read.
    for (const xqString& line : std::exchange(savedUse_, {})) {
        const std::string_view text = line.view();
        // Where there is no space, npos + 1 makes 0, which stands for missing. In "access $.a
        // readOnly" path is 7 and value 11, so the expression has 11 - 7 - 1 = 3 characters.
        // Further spaces belong to the value.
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
        else if (use->tag == XFATag::picture) {
            if (auto* const picture = castObject<XFAPictureImpl>(
                    node->getElement(XFATag::format)->getElement(XFATag::picture)))
                picture->setPattern(saved);
        } else if (use->tag == XFATag::nullTest) {
            // Set first, so that the dispatcher is made for a node that already has the saved
            // test.
            node->getElement(XFATag::validate)->setText(saved, use->tag);
            form_.events().createValidateDispatcher(*node);
        } else if (XFANodeImpl* const owner = ownerOf(*node, use->tag))
            owner->setText(saved, use->tag);
    }
}
