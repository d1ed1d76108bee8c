/*
 * Finds out what the scripts of a form would have set if somebody had made the given entries by
 * hand, and keeps the part of it that may stand. FollowXFAChoices notes the values, fires the
 * events of each entry in two rounds, and compares what the fields hold after each. Then it puts
 * the remembered answers back and writes only those results that came out the same twice and that
 * the given entries leave room for. The noting must come before the first script and the putting
 * back before the last writing. Scripts may close the document or remove nodes, so both are asked
 * about again after events.
 */
#include "forms/document/xfa_form/loading/choices_elsewhere.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/loading/entry_scripts.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/loading/sent_answers.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/rendering/shown_parts.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/locale/clock_reads.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/data/nodes/data_group.h"
#include "forms/xfa/dom/events/event_info.h"
#include "forms/xfa/dom/host/host_pseudo_model.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/merge/property_bindings.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/model/scoped.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/form/nodes/field_data.h"
#include "forms/xfa/form/nodes/instance_manager.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/results.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "forms/xfa/template/queries/field_visiting.h"
#include "forms/xfa/template/queries/known_name.h"
#include "pellumo/api/numeric_text.h"
#include "system/clock.h"

#include <algorithm>
#include <array>
#include <map>
#include <optional>
#include <string>
#include <utility>

namespace {

// A check button hears these in this order, after its change event.
constexpr std::array<std::pair<XFAActivity, XFAActivityCode>, 2> clicks{
    {{XFAActivity::mouseUp, XFAActivityCode::mouseUp},
        {XFAActivity::click, XFAActivityCode::click}}};

// Whose value scripts may set.
enum class Kind {
    closed, // nobody can write there
    amount, // people can, too, and what they have written stays
    list, // so it is here, as long as there is such an item
    text, // or a date
    button
};

// Sorts a node by who may write there. Button also takes in whatever is not to be set from here:
// calculated fields, exclusion groups and signatures. A choice list that allows typing is no list
// here but goes by its content, so one that holds an integer is an amount.
Kind kindOf(XFANodeImpl& node)
{
    if (IsXFAFieldForScripts(node))
        return Kind::closed;
    XFAFieldImpl* const field = IsXFACalculated(node) ? nullptr : AsXFAField(&node);
    XFANodeImpl* const widget = field ? PeekXFAWidget(*field) : nullptr;
    if (GetXFATag(widget) == XFATag::choiceList && !widget->getFlag(XFATag::textEntry))
        return Kind::list;
    const XFATag content = field ? GetXFATag(PeekXFAValueContent(*field)) : XFATag::none;
    const bool isButton = !field || GetXFATag(widget) == XFATag::checkButton
        || GetXFATag(widget) == XFATag::button || GetXFATag(widget) == XFATag::signature;
    return isButton ? Kind::button
        : content == XFATag::decimal || content == XFATag::float_ || content == XFATag::integer
        ? Kind::amount
        : Kind::text;
}

// Its page would show the code.
bool lacksItem(XFANodeImpl& node)
{
    auto* const list
        = GetXFATag(PeekXFAWidget(node)) == XFATag::choiceList ? AsXFAField(&node) : nullptr;
    const xqString value = list ? list->getItemValue() : xqString();
    // Without a list the value is empty, so the first test also keeps a null list from being
    // asked.
    return !value.isEmpty() && list->lookupDisplayText(value).isEmpty();
}

bool hasItems(XFANodeImpl& list)
{
    XFANodeImpl* const items = list.getChildByTag(XFATag::items, 0);
    return items && items->hasChildren();
}

bool isVisible(XFANodeImpl& part)
{
    return part.getEnum<XFAPresence>(XFATag::presence) == XFAPresence::visible;
}

// What entries may show, hide or write beside the fields, such as notices.
struct Parts {
    std::vector<XFANode> visible;
    XFAScriptWords names;

    void add(XFANodeImpl& container)
    {
        // Goes down through all containers. Those without a presence are not noted themselves, but
        // their children still are.
        for (const XFANode& child : container.children().snapshot()) {
            if (!child->isContainer())
                continue;
            if (child->isValidAttribute(XFATag::presence)) {
                XFANodeImpl* const design = static_cast<XFAProtoableNodeImpl&>(*child).getProto();
                if (isVisible(*child))
                    visible.push_back(child);
                // A script can be expected to work on parts that are hidden now, or that are
                // visible though their design hides them, and it can write into a draw. Their
                // names are looked for in the scripts later.
                if (!isVisible(*child) || (design && !isVisible(*design))
                    || child->getTag() == XFATag::draw)
                    names.merge(XFAWordsOf(child->getName().view()));
            }
            add(*child);
        }
    }
};

struct Entry {
    XFANode field; // which has the value
    XFANode entered; // for a group, its chosen button
    xqString value;
    bool fillsItself = false;
};

// Plays one entry as a user would make it: the value is put in, then change, the clicks of a check
// button, and exit.
void runScripts(piDocumentContext& context, const Entry& entry)
{
    const XFANode& entered = entry.entered;
    // Any script may close the document or take the field out of the form, so this is asked before
    // each further event.
    const auto isThere = [&] { return context.getDocument() && entered->getModel(); };
    if (!isThere())
        return;
    if (GetXFARawValueText(*entry.field) != entry.value) // another script has changed it
        SetXFARawValue(*entry.field, entry.value);
    XFAEventInfo event;
    event.target = entered;
    // Such a list gets its items when it is entered or opened, so both are played first. It is
    // tested again here because an earlier entry may have filled it by now.
    if (entry.fillsItself && lacksItem(*entered)) {
        event.name = XFAActivityCode::enter;
        context.events().fireEvent(XFAActivity::enter, entered, event);
        event.name = XFAActivityCode::preOpen;
        if (isThere())
            context.events().fireEvent(XFAActivity::preOpen, entered, event);
        if (!isThere())
            return;
        // Filling a list may clear its value, and the change script must see the one that was
        // entered.
        if (GetXFARawValueText(*entered) != entry.value)
            SetXFARawValue(*entered, entry.value);
    }
    event.name = XFAActivityCode::change;
    // Scripts on change expect the text that the field shows, not the code behind it. All three
    // texts are the same, as if the value had been put in at one go.
    event.newText = ShowXFAValue(*AsXFAField(entered), GetXFARawValueText(*entered));
    event.change = event.fullText = event.newText;
    event.prevContentType = event.newContentType = "plainTextOnly"_xq;
    context.events().fireEvent(XFAActivity::change, entered, event);
    if (GetXFATag(PeekXFAWidget(*entered)) == XFATag::checkButton)
        for (const auto& [activity, name] : clicks) {
            // A new event for each activity, so that nothing a script wrote into the first one is
            // carried to the second.
            XFAEventInfo click;
            click.name = name;
            click.target = entered;
            if (isThere())
                context.events().fireEvent(activity, entered, click);
        }
    if (isThere())
        context.events().fireExitEvent(entered);
}

// Whoever leaves a group hears what it still wants, but nobody has come to it here.
void leaveGroup(piDocumentContext& context, XFAFormModelImpl& form, const XFANode& group)
{
    XFAHostPseudoModelImpl* const host = form.getHost();
    if (!host || !context.getDocument() || !group->getModel())
        return;
    // Holds on to the host, since the exit script may take the form apart before validations are
    // switched back to what they were.
    const AtEnd end{[host = xqRef{host}, was = host->getValidationsEnabled()] {
        host->setValidationsEnabled(was);
    }};
    host->setValidationsEnabled(false);
    context.events().fireExitEvent(group);
}

// How many there are may follow from an entry, unless the data have them.
struct Rows {
    XFANode manager;
    std::vector<XFANode> before;
    std::vector<XFANode> filled; // of them, in which somebody has entered something
    std::size_t now = 0;

    XFAFormInstanceManagerImpl& get() const
    {
        return static_cast<XFAFormInstanceManagerImpl&>(*manager);
    }
    // Compares the rows themselves and not how many there are. One removed and another added is a
    // change, though the number is the same.
    bool haveChanged() const
    {
        return manager->getModel()
            && !std::ranges::equal(get().getInstances(), before,
                [](const XFANodeImpl* is, const XFANode& was) { return is == was.get(); });
    }
    // A row that somebody has filled in must still be in the form. If one is gone, the change of
    // rows is not taken over.
    bool areAllKept() const
    {
        return std::ranges::all_of(
            filled, [](const XFANode& row) { return row->getModel() != nullptr; });
    }
};

// The visit goes on while it is told true, so it stops at the first field that passes the test.
template <class Test> bool hasFieldWith(XFANodeImpl& row, const Test& test)
{
    bool isFound = false;
    VisitFormFields(&row, [&](XFANodeImpl& field) {
        isFound = test(field);
        return !isFound;
    });
    return isFound;
}

std::vector<Rows> listRows(const XFAFormNodes& nodes, const XFAGivenEntries& given)
{
    const auto isEntry
        = [](XFANodeImpl& field) { return !IsXFACalculated(field) && !IsXFAFieldUnfilled(field); };
    std::vector<Rows> list;
    for (const XFANode& node : nodes.getRows()) {
        auto* const rows = castObject<XFAFormInstanceManagerImpl>(node.get());
        // With equal bounds the number of rows is fixed, and no script can change it.
        if (!rows || rows->getMin() == rows->getMax())
            continue;
        const auto* const around
            = castObject<XFADataGroupImpl>(FindXFADataAround(rows->getParent()));
        const auto instances = rows->getInstances();
        const auto& isBrought = given.isNamed ? given.isNamed : given.isGiven;
        // Leaves out the rows whose number came with the data: either all answers are replaced and
        // the data around them settle how many there are, or one of the rows holds a field that
        // was named or given.
        if ((given.replaceAll && around && around->lacksNoRows)
            || ((given.isNamed || given.mayBringRows)
                && std::ranges::any_of(
                    instances, [&](XFANodeImpl* row) { return hasFieldWith(*row, isBrought); })))
            continue;
        Rows& each = list.emplace_back(Rows{node, {instances.begin(), instances.end()}});
        for (const XFANode& row : each.before)
            if (hasFieldWith(*row, isEntry))
                each.filled.push_back(row);
    }
    return list;
}

}

XFASetByChoices FollowXFAChoices(
    piDocumentContext& context, XFAFormModelImpl& form, const XFAGivenEntries& given)
{
    XFASetByChoices result;
    // Without isNamed the whole form is being opened; with it, single fields are being set. The
    // rules below differ by this.
    const bool isOpening = !given.isNamed;
    const XFAFormNodes nodes{form};
    struct Value {
        XFANode field;
        xqString before, now;
        Kind kind;
        bool mayBeSet;
    };
    std::vector<Value> values;
    Parts parts;
    if (XFANodeImpl* const root = form.getFormRoot())
        parts.add(*root);
    XFAScriptWords names = std::move(parts.names);
    for (const XFANode& field : nodes.getFields()) {
        const Kind kind = kindOf(*field);
        const xqString before = GetXFARawValueText(*field);
        const bool isForPrices = kind == Kind::closed || kind == Kind::amount;
        // A text is open to scripts while it is empty or the form is being opened, unless answers
        // are to be kept. A name already filled in is thus not touched when another field is set
        // later.
        const bool isForAll = kind != Kind::button && !context.loading().keepsAnswers
            && (before.isEmpty() || isOpening);
        // From here on mayBeSet can only turn false: each round below may take it away, and none
        // gives it back. A list may be set even where its name is not looked for in the scripts.
        values.push_back({field, before, {}, kind,
            (isForPrices || isForAll || kind == Kind::list)
                && !context.loading().isLockedMeanwhile(field)});
        if (!values.back().mayBeSet || !(isForPrices || isForAll))
            continue;
        names.merge(XFAWordsOf(field->getName().view()));
    }
    const XFAEntryEffects effects{form, nodes, std::move(names)};
    std::vector<Entry> entries, fillingLists;
    std::vector<XFANode> groups; // that are left behind them, the inner ones first
    std::map<const XFANodeImpl*, bool> haveExits;
    for (const XFANode& field : nodes.getFields()) {
        const XFANode entered = IsXFACalculated(*field) ? nullptr : FindXFAEntered(*field);
        if (!entered)
            continue;
        std::vector<XFANode> around;
        // Climbs from the field to the root and leaves the root out, so inner subforms come before
        // those around them.
        for (XFANodeImpl* part = field->getParent(); part && part != form.getFormRoot();
             part = part->getParent())
            if (part->getTag() == XFATag::subform) {
                // Many fields share their subforms, so the search through the exit scripts is made
                // once for each subform.
                const auto [hasExit, isNew] = haveExits.try_emplace(part);
                if (isNew)
                    hasExit->second = effects.hasAnyWhenLeft(*part);
                if (hasExit->second)
                    around.emplace_back(part);
            }
        const bool isMeant = effects.hasAny(*field, *entered);
        // The cheaper question goes first. A given field none of whose scripts matter, in a
        // subform without exits that matter, is no entry.
        const bool isEntry = (isMeant || !around.empty()) && given.isGiven(*field);
        const Entry entry{field, entered, GetXFARawValueText(*field),
            lacksItem(*field) && effects.fillsItself(*field)};
        // An entry is played in both rounds below. Fields that were not given, or whose own
        // scripts do not matter, are played once beforehand if that fills lists.
        if (isEntry && isMeant)
            entries.push_back(entry);
        else if (entry.fillsItself
            || (!entry.value.isEmpty() && effects.fillsEmptyLists(*field, *entered)))
            fillingLists.push_back(entry);
        // Each subform goes in once, though several entries may lie in it, so it is left once in
        // each round.
        for (const XFANode& group : isEntry ? around : std::vector<XFANode>{})
            if (std::ranges::find(groups, group) == groups.end())
                groups.push_back(group);
    }
    if (entries.empty() && groups.empty() && fillingLists.empty())
        return result;

    const XFAEventDispatch::Hold hold(context.events());
    // Puts back the former state and not false, so a call inside another one does not end the
    // outer one's.
    const AtEnd end{[&context, was = std::exchange(context.loading().isFollowingEntries, true)] {
        context.loading().isFollowingEntries = was;
    }};
    XFASentAnswers answers;
    // Must come before any script runs, as this is the state that putBack returns to.
    answers.remember(form);
    const auto putBack = [&] {
        // The rows come first, because the answers belong into the fields inside them.
        result.renewed.merge(answers.putRowsBack());
        answers.restore(false);
    };
    // Nobody has changed these, and they set nothing else.
    for (const Entry& entry : fillingLists)
        runScripts(context, entry);
    if (!context.getDocument())
        return result;
    // The rounds must begin with the remembered answers, not with what these scripts have set.
    if (!fillingLists.empty())
        putBack();
    // Taken only now, so that the rows noted as before are those the rounds start from.
    std::vector<Rows> rows
        = entries.empty() && groups.empty() ? std::vector<Rows>{} : listRows(nodes, given);
    // A script that counts how often it runs says something else each time, and one that writes the
    // date of the day says that of tomorrow.
    for (const bool isFirst : {true, false}) {
        // A day and 61 seconds, so that day, minute and second all differ. What ran at 10:15:20 on
        // the 3rd runs again at 10:16:21 on the 4th, and a script that writes any of these gives
        // itself away.
        constexpr std::int64_t nextDay = 24 * 60 * 60 + 61;
        const Scoped ahead(calculationClockAhead, calculationClockAhead + (isFirst ? 0 : nextDay));
        std::optional<os::FrozenClock> clock;
        // The clock stands still only when it is set ahead. The first round adds nothing to what
        // the caller had set.
        if (calculationClockAhead != 0)
            clock.emplace(os::now() + calculationClockAhead);
        for (const Entry& entry : entries) {
            runScripts(context, entry);
            // For a group the entered node is its chosen button, which has had its own exit event
            // already. The group around it is left as well.
            if (entry.field != entry.entered)
                leaveGroup(context, form, entry.field);
        }
        for (const XFANode& group : groups)
            leaveGroup(context, form, group);
        if (!context.getDocument())
            return result;
        for (auto& [field, before, now, kind, mayBeSet] : values) {
            // A field that was removed counts as empty. Nothing is put back between the rounds, so
            // a counter says 1 and then 2 and is dropped, while a price of 40 comes out twice and
            // stays.
            const xqString last
                = std::exchange(now, field->getModel() ? GetXFARawValueText(*field) : xqString());
            mayBeSet &= isFirst || now == last;
            // What was entered wins over scripts that write into the same field, unless people
            // cannot write there.
            if (kind != Kind::closed
                && std::ranges::find(entries, field, &Entry::field) != entries.end())
                mayBeSet = false;
        }
        // Drops rows whose number differs between the rounds. A script that adds a row each time
        // it runs makes 2 and then 3, so its rows are not taken over.
        std::erase_if(rows, [isFirst](Rows& each) {
            const std::size_t last = std::exchange(each.now, each.get().getCount());
            return !isFirst && each.now != last;
        });
    }

    // Must come before putBack, which would otherwise undo these rows too.
    for (const Rows& each : rows)
        if (each.haveChanged() && each.areAllKept()) {
            answers.leaveRows(*each.manager);
            result.ofRows.push_back(each.manager);
        }
    // The results are kept in values, so the form can go back to its former answers before some of
    // them are written again.
    putBack();
    // Comes after putBack, since it depends on the restored answers whether a part is filled in.
    for (const XFANode& part : parts.visible) // a choice that was taken back hides no answer
        if (part->getModel() && !isVisible(*part) && IsXFAPartFilledIn(*part))
            part->setEnum(XFAPresence::visible, XFATag::presence);
    // But for what somebody has cleared, or sent so.
    const auto isLeftToScripts = [&](XFANodeImpl& field, Kind kind) {
        // When the form opens, an empty amount is filled even if it was given empty, and other
        // fields only if they were not given. Later, any field that was not named may be filled.
        return isOpening ? kind == Kind::amount || !given.isGiven(field) : !given.isNamed(field);
    };
    // The regions of another country.
    const auto isGone = [&](XFANodeImpl& list, const xqString& before) {
        // True when the old value is no longer among the items, the list has items at all, and
        // nobody gave the value.
        return !given.replaceAll && hasItems(list) && !given.isGiven(list)
            && AsXFAField(&list)->lookupDisplayText(before).isEmpty();
    };
    for (const auto& [field, before, now, kind, mayBeSet] : values) {
        if (!field->getModel())
            continue;
        // Done for each field still there, set or not, as scripts may have changed the items of a
        // list whose value stays.
        context.fields().syncChoiceListItems(*field, true);
        // These two words are what a script writes when its sum has failed, so they are never
        // taken as a value.
        const bool isOther = mayBeSet && now.view() != "undefined" && now.view() != "NaN"
            && !IsSameXFAValue(*field, before, now);
        // An amount of 3 that scripts would make 5 stays 3 unless isNow is set, while an empty one
        // may take the 5. Closed fields give way more easily: one that was not given is
        // overwritten even when it holds something.
        const bool isSet = isOther
            && (given.isNow                ? !given.isGiven(*field)
                    : kind == Kind::closed ? before.isEmpty() || !given.isGiven(*field)
                    : before.isEmpty()     ? isLeftToScripts(*field, kind)
                                           : kind == Kind::list && isGone(*field, before));
        if (isSet) {
            SetXFARawValue(*field, now);
            result.set.push_back(field);
            continue;
        }
        if (GetXFARawValueText(*field) != before) // it has no data
            SetXFARawValue(*field, before);
        // Reports fields that keep their value though scripts arrived at another one. A closed
        // field given as 40, for which they find 45, stays 40 and goes into kept.
        const bool isAmount = readNumericText(before.view()) && readNumericText(now.view());
        const bool isToldOf = kind == Kind::closed ? isAmount
            : kind == Kind::amount ? isAmount && (isOpening || context.loading().keepsAnswers)
                                   : isOpening && !before.isEmpty() && !now.isEmpty()
                && !context.loading().keepsAnswers && !given.isGiven(*field);
        if (isOther && isToldOf)
            result.kept.push_back(field);
    }
    return result;
}
