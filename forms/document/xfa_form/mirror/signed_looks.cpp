/*
 * Takes down what a form says at one moment and later tells what has come to say something else.
 * The constructor walks the form once and fills two lists: the words of chosen items, and the
 * texts that can be read. Each take method compares its list with the form as it is then and drops
 * what it has told, so a second call does not repeat it.
 */
#include "forms/document/xfa_form/mirror/signed_looks.h"

#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/state/form_state.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/content.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "forms/xfa/template/queries/known_name.h"
#include "forms/xfa/template/queries/readable_letters.h"

#include <algorithm>
#include <functional>
#include <unordered_map>
#include <utility>

namespace {

// Empty where the list has no words for that value.
xqString wordsFor(XFANodeImpl& field, const xqString& value)
{
    // Getting the value itself back counts as having no words, so an item whose words equal its
    // value is left out, too.
    const xqString words = TellXFAValue(field, value);
    return words == value ? xqString() : words;
}

bool isShown(XFANodeImpl& node)
{
    return GetXFAEffectivePresence(node) == XFAPresence::visible;
}

xqString textOf(XFANodeImpl& node, bool isOfCaption)
{
    if (node.getTag() == XFATag::field && !isOfCaption)
        return TellXFAValue(node, GetXFARawValueText(node));
    XFAContentImpl* const text = XFAFormState::peekPageText(node);
    return text ? text->getValue() : xqString();
}

}

XFASignedLooks::XFASignedLooks(XFAFormModelImpl& form, bool isLive)
{
    XFANodeImpl* const root = form.getFormRoot();
    if (!root)
        return;
    // Scripts may have filled the list before that, as they do whenever the form is opened.
    std::unordered_map<const XFANodeImpl*, XFANode> saved;
    if (const XFANode former = form.state().getFormerForm())
        ForEachFormerXFAPart(*root, *former,
            [&](XFANodeImpl& node, XFANodeImpl& before) { saved.emplace(&node, &before); });
    const std::function<void(XFANodeImpl&)> note = [&](XFANodeImpl& node) {
        const XFATag tag = node.getTag(), widget = GetXFATag(PeekXFAWidget(node));
        const bool isTyped = widget == XFATag::textEdit || widget == XFATag::numericEdit
            || widget == XFATag::dateTimeEdit;
        if (widget == XFATag::choiceList) {
            const xqString value = GetXFARawValueText(node);
            const auto before = saved.find(&node);
            // The saved form's list is asked first, for the value that the field has now. The
            // present list serves only where that one has no words.
            xqString words = before == saved.end() ? xqString() : wordsFor(*before->second, value);
            if (words.isEmpty())
                words = wordsFor(node, value);
            if (!words.isEmpty())
                choices_.push_back({&node, value, std::string{words.view()}});
        }
        // A text field gives only its caption, a check box both texts, a draw at most its own.
        // What is hidden or unreadable at this moment is not noted, so it is not told as faded
        // later.
        if (isLive && (tag == XFATag::field || tag == XFATag::draw) && isShown(node))
            for (const bool isOfCaption : {false, true})
                if (!(isOfCaption ? tag == XFATag::draw : isTyped)
                    && AreXFALettersReadable(node, isOfCaption))
                    letters_.push_back({&node, isOfCaption});
        // Hidden containers are walked as well, since choices are noted whether or not they are
        // shown.
        if (tag != XFATag::field)
            for (XFANodeImpl* const child : node.children())
                if (child->isContainer())
                    note(*child);
    };
    note(*root);
}

std::vector<XFAOwnValue> XFASignedLooks::takeReworded()
{
    std::vector<XFAOwnValue> reworded;
    std::erase_if(choices_, [&](const Choice& choice) {
        const auto& [field, value, words] = choice;
        // The model is asked for before the value is read. A changed value drops the note for
        // good, even if the old one comes back.
        if (!field->getModel() || GetXFARawValueText(*field) != value)
            return true; // which is told by itself
        const xqString now = TellXFAValue(*field, value);
        if (now.view() == words)
            return false;
        reworded.push_back({NewASTextFromXQString(GetXFAKnownName(field)),
            CAS::Text::fromUTF8(words + ", now " + std::string{now.view()})});
        return true;
    });
    return reworded;
}

std::vector<XFAOwnValue> XFASignedLooks::takeFaded()
{
    std::vector<XFAOwnValue> faded;
    std::erase_if(letters_, [&](const Letters& letters) {
        const auto& [node, areOfCaption] = letters;
        // A hidden text keeps its note, as it may be shown again and be unreadable then.
        if (!node->getModel() || !isShown(*node) || AreXFALettersReadable(*node, areOfCaption))
            return false;
        // An empty text is not told, but its note goes all the same.
        if (const xqString text = textOf(*node, areOfCaption); !text.isEmpty())
            faded.push_back(
                {NewASTextFromXQString(GetXFAKnownName(node)), NewASTextFromXQString(text)});
        return true;
    });
    return faded;
}
