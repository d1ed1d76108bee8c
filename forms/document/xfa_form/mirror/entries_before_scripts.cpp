/*
 * Notes in a document's ReplacedEntries what a field holds before a script changes it, and that a
 * person has entered something. Both functions use the group in place of a field within it, so the
 * two kinds of notes meet under the same node. An entry keeps functions that read the field later,
 * when a new merge may have left its node without a model. Where a document has no
 * ReplacedEntries, nothing is noted.
 */
#include "forms/document/xfa_form/mirror/entries_before_scripts.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/fields/support/replaced_entries.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/dom/script/running_script.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/form/nodes/field_data.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/results.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "forms/xfa/template/queries/known_name.h"

namespace {

XFANodeImpl& getEntered(XFANodeImpl& field) // the group tells the choice
{
    XFANodeImpl* const parent = field.getParent();
    return GetXFATag(parent) == XFATag::exclGroup ? *parent : field;
}

bool isPassword(XFANodeImpl& node)
{
    return GetXFATag(PeekXFAWidget(node)) == XFATag::passwordEdit;
}

// isEntry turns passwords away, so their text is kept apart from the entries, and only where the
// field is filled.
void keepPassword(ReplacedEntries& entries, XFANodeImpl& node)
{
    if (isPassword(node) && !IsXFAFieldUnfilled(node))
        entries.formerPasswords.emplace(GetXFARawValueText(node).view());
}

// Tested before the script has its way: a field that is closed or hidden at that time gives an
// empty entry, even if the script opens it.
bool isEntry(XFANodeImpl& node)
{
    return !IsXFACalculated(node) && !isPassword(node)
        && GetXFAEffectiveAccess(node) == XFAAccess::open
        && GetXFAEffectivePresence(node) == XFAPresence::visible;
}

// A form that was merged anew has other nodes for the same data.
ReplacedEntries::Value read(const XFANode& node, const XFANode& data)
{
    // A live node gives the raw text and the one from TellXFAValue; the data node gives the raw
    // text alone.
    if (node->getModel()) {
        const xqString text = GetXFARawValueText(*node);
        return {std::string(text.view()), std::string(TellXFAValue(*node, text).view())};
    }
    auto* const value = castObject<XFADataValueImpl>(data.get());
    // The data may be gone too, or never have been bound, and then the text is empty.
    return {value && value->getModel() ? std::string(value->getValue().view()) : ""};
}

}

void NoteXFAEntryBeforeScript(PDDoc document, XFANodeImpl& field)
{
    ReplacedEntries* const entries = ReplacedEntries::find(document);
    XFANodeImpl& entered = getEntered(field);
    if (!entries)
        return;
    keepPassword(*entries, entered);
    // This function refers to locals and is good only during the call. The ones it returns hold
    // their nodes by value and can run later.
    entries->willBeReplaced(&entered, [&]() -> ReplacedEntries::Entry {
        if (!isEntry(entered))
            return {};
        // Both are kept, since read turns to the data once the node has lost its model.
        const XFANode node(&entered), data(GetXFABoundData(&entered));
        return {.getName =
                    [node] {
                        const bool isThere = node->getModel(); // else the form was merged anew
                        return std::string(
                            (isThere ? GetXFAKnownName(node) : node->getText(XFATag::name)).view());
                    },
            .before = read(node, data),
            .getValue = [node, data] { return read(node, data); },
            .getShownText =
                [node] {
                    const bool isSeen = node->getModel()
                        && GetXFAEffectivePresence(*node) == XFAPresence::visible;
                    // The words of an item may have any number in them.
                    const bool isItem = GetXFATag(PeekXFAWidget(*node)) == XFATag::choiceList;
                    XFAFieldImpl* const shown
                        = isItem ? nullptr : castObject<XFAFieldImpl>(node.get());
                    // Gone or hidden fields show nothing. Choice lists and groups give the raw
                    // value, other fields the formatted one.
                    return !isSeen ? ""
                                   : std::string((shown ? shown->getFormattedValue()
                                                        : GetXFARawValueText(*node))
                                                     .view());
                },
            .isFilledIn = !IsXFAFieldUnfilled(entered)};
    });
}

void NoteXFAEntry(const XFAFormModelImpl& form, XFANodeImpl& field)
{
    // A missing model, a running script or a model without a document context each end in no
    // entries, and nothing is noted.
    const XFAAppModelImpl* const app = form.getAppModel();
    const piDocumentContext* const context
        = app && !IsXFAScriptRunning() ? FindDocumentContextForModel(*app) : nullptr;
    ReplacedEntries* const entries
        = context ? ReplacedEntries::find(context->getDocument()) : nullptr;
    if (!entries)
        return;
    keepPassword(*entries, field);
    entries->wasEntered(&getEntered(field));
}
