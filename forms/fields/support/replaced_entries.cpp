#include "forms/fields/support/replaced_entries.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/support/view_doc_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/same_entry.h"

#include <algorithm>

ReplacedEntries* ReplacedEntries::find(PDDoc document)
{
    const ViewDoc view = PeluView.findViewDoc(document);
    return view && IsViewDocAlive(view) ? &GetViewDocState(view).replacedEntries : nullptr;
}

ReplacedEntries::~ReplacedEntries()
{
    if (isWaiting_)
        PeluView.unregisterIdleProc(hostCallback<onIdle>(), this);
}

void ReplacedEntries::willBeReplaced(Field field, const std::function<Entry()>& describe)
{
    constexpr std::int32_t aSecond = 60; // in ticks; a page that is shown for less says nothing
    changed_.insert(field);
    if (const auto known = replaced_.find(field); known != replaced_.end()) {
        if (isWriting_ && !known->second.written)
            known->second.written = known->second.getValue();
        return;
    }
    Entry entry = describe();
    if (!entry.getValue)
        return;
    entry.isOwn = own_.contains(field);
    replaced_.emplace(field, std::move(entry));
    if (!std::exchange(isWaiting_, true))
        PeluView.registerIdleProc(hostCallback<onIdle>(), this, aSecond);
}

ReplacedEntries::Writing::Writing(PDDoc document)
    : document_{document}
{
    if (ReplacedEntries* const entries = find(document)) {
        entries->isWriting_ = true;
        for (auto& [field, entry] : entries->replaced_)
            entry.written.reset();
    }
}

ReplacedEntries::Writing::~Writing()
{
    if (ReplacedEntries* const entries = find(document_)) // unless a script has closed it
        entries->isWriting_ = false;
}

void ReplacedEntries::wasEntered(Field field)
{
    replaced_.erase(field);
    written_.erase(field);
    own_.insert(field);
}

std::vector<ReplacedEntries::Entry> ReplacedEntries::list() const
{
    std::vector<Entry> others;
    for (const auto& [field, entry] : replaced_) {
        if (entry.before.text.empty() || !(entry.isOwn || entry.isFilledIn)
            || written_.contains(field))
            continue;
        const std::string now = entry.written.value_or(entry.getValue()).text;
        if (!isSameText(entry.before.text, now, Capitals::areShown)
            && !isSameEntry(entry.before.text, now))
            others.push_back(entry);
    }
    return others;
}

void ReplacedEntries::onIdle(void* self)
{
    if (!ESHFT.getCurrentContext()) // else its dialog hides the page
        static_cast<ReplacedEntries*>(self)->wereSeen();
}

// A script can also format what it has written as what was there before.
void ReplacedEntries::wereSeen()
{
    isWaiting_ = false;
    PeluView.unregisterIdleProc(hostCallback<onIdle>(), this);
    for (auto each = replaced_.begin(); each != replaced_.end();) {
        const auto& [field, entry] = *each;
        const std::string now = entry.getValue().text,
                          shown = now.empty() ? "" : entry.getShownText();
        const bool isHidden = !now.empty()
            && (shown.empty() || isSameText(shown, entry.before.told)
                || showsOtherNumber(now, shown));
        if (now != entry.before.text && isHidden) {
            ++each;
            continue;
        }
        if (now != entry.before.text) {
            own_.erase(field);
            written_.insert(field);
        }
        each = replaced_.erase(each);
    }
}

namespace {

std::string textOf(CPDField* field)
{
    std::string text;
    if (field && field->getType() == "ListBox"_atom)
        for (const FormString& item :
            ValueStringsFromObject(field->getEntry("V"_atom), FormString::utf16))
            text += (text.empty() ? "" : ", ") + item.toText().utf8();
    else if (field)
        text = field->getValueKey(FormString::utf16).toText().utf8();
    return text;
}

std::string shownTextOf(CPDField* field)
{
    constexpr std::uint32_t unseen = annotHidden | annotNoView;
    bool isSeen = false;
    if (field)
        field->forEachWidget(
            [&](CWidget& widget) { isSeen |= !(widget.getAnnotFlags() & unseen); });
    if (!isSeen)
        return "";
    const std::string text = textOf(field);
    const bool isFormatted
        = PDModel.isActionValid(GetTriggerAction(field->getDict(), "F"_atom, true));
    return isFormatted ? field->getDisplayValue({}).toText().utf8() : text;
}

// Of which the person knows what it says. A calculation may replace it at any time.
bool isEntry(CPDField& field)
{
    const Atom type = field.getType();
    return field.hasWidgets() && type != "Sig"_atom && type != "Button"_atom
        && type != "Barcode"_atom && !(field.getFlags() & (flagReadOnly | flagPassword))
        && !PDModel.isActionValid(GetTriggerAction(field.getDict(), "C"_atom, true));
}

ReplacedEntries::Entry describe(CPDField& field, std::string text)
{
    if (!isEntry(field))
        return {};
    const auto find = [document = field.getDocument(), name = field.getFullName()] {
        return FindFieldByName(GetAllFields(document, true), name);
    };
    const bool isFilledIn = text != field.getDVText(FormString::utf16).toText().utf8();
    return {.getName = [name = field.getFullName()] { return name.toText().utf8(); },
        .before = {std::move(text)},
        .getValue = [find] { return ReplacedEntries::Value{textOf(find())}; },
        .getShownText = [find] { return shownTextOf(find()); },
        .isFilledIn = isFilledIn};
}

// An XFA form has its own.
ReplacedEntries* entriesOfPlainForm(PDDoc document)
{
    return ESHFT && !HasXFAForm(document) ? ReplacedEntries::find(document) : nullptr;
}

}

void NoteEntryBeforeChange(CPDField& field)
{
    ReplacedEntries* const entries = entriesOfPlainForm(field.getDocument());
    if (entries && field.getType() == "Tx"_atom && field.getFlags() & flagPassword)
        if (const std::string text = textOf(&field);
            text != field.getDVText(FormString::utf16).toText().utf8())
            entries->formerPasswords.insert(text);
    if (entries && ESHFT.getCurrentContext())
        entries->willBeReplaced(field.getDict(), [&] { return describe(field, textOf(&field)); });
    else if (entries)
        entries->wasEntered(field.getDict());
}

void NoteRewrittenEntry(CPDField& field, const FormString& entered)
{
    ReplacedEntries* const entries = entriesOfPlainForm(field.getDocument());
    if (entries && !ESHFT.getCurrentContext())
        entries->willBeReplaced(
            field.getDict(), [&] { return describe(field, entered.toText().utf8()); });
}
