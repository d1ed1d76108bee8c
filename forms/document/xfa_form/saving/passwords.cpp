/*
 * Finds the data behind the password fields of an XFA form, keeps it from being written, and lists
 * where else it appears. The decision what is secret lies in findSecretData: HiddenPasswords marks
 * those data nodes for as long as it lives, and ListTextsOfPasswords looks for other fields bound
 * to them. ListPasswordCopies compares texts instead, as scripts may have copied a password to
 * places with no such binding. LeaveOutPasswordsOfFields works on the PDF fields, apart from the
 * XFA models, and needs a second call to undo the first.
 */
#include "forms/document/xfa_form/saving/passwords.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/replaced_entries.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_calls.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/kinds/text_node.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/form/nodes/field_data.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/fields/results.h"
#include "forms/xfa/template/queries/field_visiting.h"
#include "pellumo/api/cos.h"

#include <algorithm>

namespace {

// Goes by the ui of the node it is given. A script can change that in the form, so some callers
// also ask about the field's template node.
bool isPassword(XFANodeImpl& field)
{
    return GetXFATag(PeekXFAChoice(&field, XFATag::ui)) == XFATag::passwordEdit;
}

bool isSeen(XFANodeImpl& field)
{
    return GetXFAEffectivePresence(field) == XFAPresence::visible;
}

// The data of password fields. Where other fields show the same to everybody, and the password
// field itself is hidden, nobody has typed it as a password.
std::set<XFANodeImpl*> findSecretData(const XFANode& formModel)
{
    // The first walk sorts the data of password fields: seen now or by the template means secret,
    // otherwise hidden. The second takes out of the hidden ones what a visible field of another
    // kind shows.
    std::set<XFANodeImpl*> secret, hidden;
    const auto visit = [&](auto take) {
        VisitFormFields(formModel, [&](XFANodeImpl& field) {
            if (XFANodeImpl* const data = GetXFABoundData(&field))
                take(field, data);
            return true;
        });
    };
    visit([&](XFANodeImpl& field, XFANodeImpl* data) {
        if (!isPassword(field))
            return;
        XFANodeImpl* const own = GetXFATemplateNode(field); // scripts may have hidden it since
        (isSeen(field) || (own && isSeen(*own)) ? secret : hidden).insert(data);
    });
    if (!hidden.empty())
        visit([&](XFANodeImpl& field, XFANodeImpl* data) {
            if (hidden.contains(data) && !isPassword(field) && isSeen(field))
                hidden.erase(data);
        });
    // What is still hidden counts as secret too. Data shared by a visible and a hidden password
    // field is in both sets, and stays secret even if the second walk has dropped it from the
    // hidden ones.
    secret.merge(hidden);
    return secret;
}

}

HiddenPasswords::HiddenPasswords(const piDocumentContext& form)
    : HiddenPasswords(form.getFormModel())
{
}

HiddenPasswords::HiddenPasswords(const XFANode& formModel)
{
    hide(formModel);
}

HiddenPasswords::HiddenPasswords(PDDoc document)
{
    if (const piDocumentContext* const form = FindDocumentContext(document, true))
        hide(form->getFormModel());
}

std::vector<CAS::Text> ListMadePasswords(const piDocumentContext& form)
{
    std::vector<CAS::Text> names = ListTextsOfPasswords(form, true);
    const XFANode model = form.getFormModel();
    if (model)
        VisitFormFields(model, [&](XFANodeImpl& field) {
            // No field gets into the list twice: ListTextsOfPasswords takes only fields that are
            // not password fields now, and this only those that are.
            XFANodeImpl* const own = isPassword(field) ? GetXFATemplateNode(field) : nullptr;
            if (own && !isPassword(*own) && !GetXFARawValueText(field).isEmpty())
                names.push_back(CAS::Text::fromUTF8(field.getSOMExpression(model.get()).c_str()));
            return true;
        });
    return names;
}

std::vector<CAS::Text> ListTextsOfPasswords(const piDocumentContext& form, bool isSeenOnly)
{
    std::vector<CAS::Text> names;
    const XFANode model = form.getFormModel();
    const std::set<XFANodeImpl*> secret = model ? findSecretData(model) : std::set<XFANodeImpl*>{};
    if (!secret.empty())
        VisitFormFields(model, [&](XFANodeImpl& field) {
            // Compares data nodes and not texts: two fields bound to one node share its value. A
            // field without data gives null, which findSecretData never puts into the set.
            if (!isPassword(field) && secret.contains(GetXFABoundData(&field))
                && (isSeen(field) || !isSeenOnly) && !GetXFARawValueText(field).isEmpty())
                names.push_back(CAS::Text::fromUTF8(field.getSOMExpression(model.get()).c_str()));
            return true;
        });
    return names;
}

// Lengths are in bytes. Three never match; "1234" has to be the whole text; "secret", with six, is
// also found within "my secret!".
bool RepeatsPassword(std::string_view text, std::string_view password)
{
    constexpr std::size_t shortest = 4, shortestPart = 6;
    return password.size() >= shortest
        && (password.size() >= shortestPart ? text.find(password) != text.npos : text == password);
}

namespace {

// Looks at all texts that a form and its data have of their own: scripts also write into captions,
// tool tips, items and variables.
class PasswordCopies {
public:
    PasswordCopies(const ReplacedEntries& entries, std::set<std::string> passwords,
        std::set<XFANodeImpl*> secretData)
        : entries_{entries}
        , passwords_{std::move(passwords)}
        , known_{std::move(secretData)}
    {
    }

    // The owner is the nearest container or data node at or above the node. Its path is what gets
    // listed, since a caption's text has no name that helps anybody.
    void visit(XFANodeImpl& node, XFANodeImpl& owner)
    {
        // Meant for the field's own value only: the value in a caption has the caption as its
        // parent, and is checked like other texts.
        if (node.getTag() == XFATag::value && node.getParent() == &owner
            && owner.getTag() == XFATag::field && (isPassword(owner) || !isChanged(owner)))
            return; // no file gets it, or the person knows what he has entered
        auto* const data = castObject<XFADataValueImpl>(&node);
        if (data && known_.contains(data))
            return;
        const auto* const text = castObject<XFATextNodeImpl>(&node);
        if (data || (text && !node.isDefault())) // and not what the template says
            check(data ? data->getValue() : text->getValue(), owner);
        for (XFANodeImpl* const child : node.children())
            visit(*child, child->isContainer() || XFADataNodeImpl::of(child) ? *child : owner);
        // Remembers the data bound to this node, even if its value was passed over above, so that
        // a later walk through the data doesn't list it again.
        if (XFANodeImpl* const shown = data ? nullptr : GetXFABoundData(&node))
            known_.insert(shown);
    }

    std::vector<CAS::Text> names;

private:
    // Whether something other than typing may have set the value. The parent is asked as well,
    // because a field in an exclusion group can get its value through the group.
    bool isChanged(XFANodeImpl& field) const
    {
        XFANodeImpl* const group = field.getParent();
        XFANodeImpl* const own = GetXFATemplateNode(field);
        return IsXFACalculated(field) || entries_.wasChangedByScript(&field)
            || entries_.wasChangedByScript(group)
            || (own && isPassword(*own)); // which a script has made a text
    }

    // Adds one name for a text, however many passwords it repeats. The path starts at the owner's
    // own model, which may be that of the form or of the data.
    void check(const xqString& text, XFANodeImpl& owner)
    {
        if (std::ranges::any_of(passwords_, [&](const std::string& password) {
                return RepeatsPassword(text.view(), password);
            }))
            names.push_back(CAS::Text::fromUTF8(owner.getSOMExpression(owner.getModel()).c_str()));
    }

    const ReplacedEntries& entries_;
    const std::set<std::string> passwords_;
    // Data nodes that visit passes over, with what is below them: the secret ones from the start,
    // and those bound to nodes it has been through.
    std::set<XFANodeImpl*> known_;
};

}

std::vector<CAS::Text> ListPasswordCopies(
    const piDocumentContext& form, const ReplacedEntries& entries)
{
    // Starts with the former passwords, as copies of them may have outlived a change, and adds
    // those in the fields now.
    std::set<std::string> passwords = entries.formerPasswords;
    const XFANode model = form.getFormModel();
    if (model)
        VisitFormFields(model, [&](XFANodeImpl& field) {
            XFANodeImpl* const own = GetXFATemplateNode(field); // a script may have made it another
            if ((isPassword(field) || (own && isPassword(*own))) && !IsXFAFieldUnfilled(field))
                passwords.emplace(GetXFARawValueText(field).view());
            return true;
        });
    if (!model || passwords.empty())
        return {};
    PasswordCopies copies{entries, std::move(passwords), findSecretData(model)};
    copies.visit(*model, *model);
    // The data comes after the form: by then known_ has the nodes bound to the form's fields, and
    // only data that no field stands for is left to check.
    if (XFADataModelImpl* const data = GetXFADataModel(*form.getAppModel()))
        copies.visit(*data, *data);
    return std::move(copies.names);
}

void HiddenPasswords::hide(const XFANode& formModel)
{
    if (!formModel)
        return;
    // A node that is marked already isn't recorded, so the destructor leaves it marked for whoever
    // did that. Of two nested objects, the inner one may thus hold nothing, and its areThere() is
    // false.
    for (XFANodeImpl* const data : findSecretData(formModel))
        if (!data->isMarked()) {
            data->setMarked(true);
            hidden_.emplace_back(data);
        }
}

HiddenPasswords::~HiddenPasswords()
{
    for (const XFANode& data : hidden_)
        data->setMarked(false);
}

// Not by forEachField, which does nothing when the document is saved from within another walk.
void LeaveOutPasswordsOfFields(PDDoc document, bool areLeftOut)
{
    CPDFieldTree* const tree = GetAllFields(document, true);
    for (std::uint32_t i = 0; tree && i < tree->getTerminalFieldCount(); ++i) {
        CPDField& field = *tree->getTerminalField(i);
        const CosObj dictionary = field.getDict();
        // Only text fields with the password flag are of interest, and only a dictionary has keys
        // to be flagged.
        if (field.getType() != "Tx"_atom || !(field.getFlags() & flagPassword)
            || Cos.getObjectType(dictionary) != CosKind::dictionary)
            continue;
        // V is the value, RV the same as rich text, and AP the look, which would show it too. The
        // entries stay where they are and only their flags change, so the call with false needs
        // nothing saved from the first.
        for (const Atom key : {"V"_atom, "RV"_atom, "AP"_atom})
            Cos.setDictKeyFlag(dictionary, key, areLeftOut);
    }
}
