/*
 * Manages the layers of a document and works out what they show. State comes from the default
 * configuration: a group is looked up in its lists, while a membership combines the states of
 * several groups by an expression or a policy. Calls that change layers create missing
 * dictionaries through getDocOCConfig; calls that only ask read with entryOf and leave the
 * document as it is. For printing, the usage dictionaries of the groups can override the
 * configuration, and processDocOC removes the layers so that all content shows.
 */
#include "pellumo/model/optional_content.h"

#include "pellumo/model/document.h"
#include "pellumo/model/model.h"
#include "pellumo/model/page_tree.h"
#include "pellumo/model/reading.h"
#include "pellumo/text/text.h"

#include <algorithm>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

// The layers of a document, and which annotations they let show. The context of a document is the
// document.

namespace pellumo::model {
namespace {

bool contains(CosObj array, CosObj object)
{
    for (std::int32_t i = 0; i < lengthOf(array); ++i)
        if (cos::objectsEqual(cos::getArrayItem(array, i), object))
            return true;
    return false;
}

// By the default configuration, which is all that a document starts with.
bool isGroupOn(CosObj configuration, CosObj group)
{
    // BaseState picks the list that counts. With OFF a group is on only if ON names it; otherwise
    // it is on unless OFF names it. The other list has no say.
    if (nameOf(entryOf(configuration, "BaseState"_atom)) == "OFF"_atom)
        return contains(entryOf(configuration, "ON"_atom), group);
    return !contains(entryOf(configuration, "OFF"_atom), group);
}

// [/And ...], [/Or ...] and [/Not ...] of groups and further expressions. One of a few bytes can
// name others so often that nobody would see its end: what lies beyond `left` operands doesn't
// count.
bool isExpressionTrue(CosObj configuration, CosObj expression, int& left, int depth = 0)
{
    constexpr int deepest = 32;
    // A leaf of the expression: the state of a group, or true for something that is neither a
    // group nor an array, such as null.
    if (!isKind(expression, CosKind::array))
        return !isDictionary(expression) || isGroupOn(configuration, expression);
    const Atom operation = nameOf(itemOf(expression, 0));
    const bool isOr = operation == "Or"_atom;
    // The neutral start for each operation, and so also the result without operands: false for Or,
    // true for the others.
    bool result = !isOr;
    // One budget serves the whole expression, since left is passed by reference, while depth
    // counts the nesting. With A and B both off, [/Or A [/Not B]] goes from false to false for A,
    // then to true for the negated B.
    for (std::int32_t i = 1; i < lengthOf(expression) && depth < deepest && left-- > 0; ++i) {
        const bool operand
            = isExpressionTrue(configuration, itemOf(expression, i), left, depth + 1);
        if (operation == "Not"_atom)
            return !operand;
        result = isOr ? result || operand : result && operand;
    }
    return result;
}

bool isMembershipOn(CosObj configuration, CosObj membership)
{
    // An expression takes precedence: OCGs and P aren't looked at when there is one.
    if (const CosObj expression = entryOf(membership, "VE"_atom); !isNull(expression)) {
        int mostOperands = 10000;
        return isExpressionTrue(configuration, expression, mostOperands);
    }
    const CosObj groups = entryOf(membership, "OCGs"_atom);
    std::vector<bool> states;
    // OCGs may be a single group or an array of them. Entries that aren't dictionaries, such as
    // references to deleted groups, don't count.
    if (isDictionary(groups))
        states.push_back(isGroupOn(configuration, groups));
    for (std::int32_t i = 0; i < lengthOf(groups); ++i)
        if (const CosObj group = itemOf(groups, i); isDictionary(group))
            states.push_back(isGroupOn(configuration, group));
    if (states.empty())
        return true;
    const Atom policy = nameOf(entryOf(membership, "P"_atom));
    const auto on = std::ranges::count(states, true);
    const auto all = std::ssize(states);
    // With one group on and one off, AllOn and AllOff fail, while AnyOff and the default, any
    // group on, hold.
    return policy == "AllOn"_atom ? on == all
        : policy == "AnyOff"_atom ? on < all
        : policy == "AllOff"_atom ? on == 0
                                  : on > 0;
}

}

namespace {

CosObj layersOf(PDDoc document)
{
    return entryOf(cos::getDocRoot(document->cosDocument), "OCProperties"_atom);
}

// The entry that the dictionary has under the key, or a new one.
template <class Make> CosObj entryOrNew(CosObj dictionary, Atom key, CosKind kind, Make make)
{
    CosObj entry = entryOf(dictionary, key);
    // An entry of the wrong kind is replaced, so callers can rely on the kind of what they get.
    if (!isKind(entry, kind)) {
        entry = make(cos::getObjectDoc(dictionary), false, 4);
        cos::putDictEntry(dictionary, key, entry);
    }
    return entry;
}

CosObj arrayIn(CosObj dictionary, Atom key)
{
    return entryOrNew(dictionary, key, CosKind::array, cos::newArray);
}

CosObj dictionaryIn(CosObj dictionary, Atom key)
{
    return entryOrNew(dictionary, key, CosKind::dictionary, cos::newDictionary);
}

// What the group's usage dictionary says of the category; nothing where it is silent. Paper has a
// magnification of 1.
std::optional<bool> recommendedState(CosObj group, Atom category)
{
    const CosObj usage = entryOf(entryOf(group, "Usage"_atom), category);
    if (!isDictionary(usage))
        return std::nullopt;
    if (category == "Zoom"_atom)
        return fixedOr(entryOf(usage, "min"_atom), 0) <= fixedOne
            && fixedOr(entryOf(usage, "max"_atom), 2 * fixedOne) > fixedOne;
    // A category's dictionary names its state under a key of its own, so the first one found is
    // the answer. Categories without such a key give no recommendation.
    for (const Atom key : {"PrintState"_atom, "ViewState"_atom, "ExportState"_atom})
        if (const Atom state = nameOf(entryOf(usage, key)); state != Atom::none)
            return state != "OFF"_atom;
    return std::nullopt;
}

// Every group and membership that annotations, or the resources of pages and forms, refer to.
template <class Visit> void visitMemberships(PDDoc document, Visit visit)
{
    // Forms can share resources or lead back to their own, so each dictionary is searched once.
    std::unordered_set<CosObj> seen;
    std::vector<CosObj> resources;
    const auto addOwner = [&](CosObj owner) {
        // The entry can be null, and the same object can come up repeatedly. It is up to visit to
        // sort that out.
        visit(entryOf(owner, "OC"_atom));
        resources.push_back(entryOf(owner, "Resources"_atom));
    };
    for (const CosObj page : document->pages.pages(document->cosDocument)) {
        resources.push_back(inheritedEntry(page, "Resources"_atom));
        const CosObj annotations = entryOf(page, "Annots"_atom);
        for (std::int32_t i = 0; i < lengthOf(annotations); ++i) {
            addOwner(itemOf(annotations, i));
            // An appearance is either a form or a dictionary of forms by state, so both levels are
            // looked at.
            visitEntries(entryOf(itemOf(annotations, i), "AP"_atom), [&](Atom, CosObj looks) {
                addOwner(looks);
                if (isDictionary(looks))
                    visitEntries(looks, [&](Atom, CosObj state) { addOwner(state); });
            });
        }
    }
    while (!resources.empty()) {
        const CosObj next = resources.back();
        resources.pop_back();
        if (!isDictionary(next) || !seen.insert(next).second)
            continue;
        visitEntries(entryOf(next, "XObject"_atom), [&](Atom, CosObj object) { addOwner(object); });
        visitEntries(entryOf(next, "Pattern"_atom), [&](Atom, CosObj object) { addOwner(object); });
        visitEntries(entryOf(next, "Properties"_atom), [&](Atom, CosObj list) {
            // Marked content uses Properties for other lists too; only groups and memberships are
            // of interest.
            const Atom type = nameOf(entryOf(list, "Type"_atom));
            if (type == "OCG"_atom || type == "OCMD"_atom)
                visit(list);
        });
    }
}

// A membership in no group is always visible, whoever refers to it.
void makeAlwaysVisible(CosObj membership)
{
    // The keys are gathered first, so that the dictionary doesn't change while it is being
    // visited. The object itself stays, as content still refers to it. With just its Type left,
    // isMembershipOn finds no expression and no groups, and returns true.
    std::vector<Atom> keys;
    visitEntries(membership, [&](Atom key, CosObj) { keys.push_back(key); });
    for (const Atom key : keys)
        cos::removeDictEntry(membership, key);
    cos::putDictEntry(
        membership, "Type"_atom, cos::newName(cos::getObjectDoc(membership), false, "OCMD"_atom));
}

}

bool docHasOC(PDDoc document)
{
    return lengthOf(entryOf(layersOf(document), "OCGs"_atom)) > 0;
}

CosObj getDocOCConfig(PDDoc document)
{
    // Creates what is missing, so even asking for the configuration gives a document layers
    // entries. Use entryOf where the document must stay unchanged.
    const CosObj layers = dictionaryIn(cos::getDocRoot(document->cosDocument), "OCProperties"_atom);
    arrayIn(layers, "OCGs"_atom);
    return dictionaryIn(layers, "D"_atom);
}

CosObj createOCG(PDDoc document, HostText name)
{
    const CosDoc objects = document->cosDocument;
    // Indirect, because the list of groups, the configuration and the content all refer to the
    // same group.
    const CosObj group = cos::newDictionary(objects, true, 3);
    cos::putDictEntry(group, "Type"_atom, cos::newName(objects, false, "OCG"_atom));
    cos::putDictEntry(group, "Name"_atom, newTextString(objects, name));
    // This has to come before layersOf below, which returns null as long as the catalog has no
    // OCProperties.
    const CosObj configuration = getDocOCConfig(document);
    const CosObj groups = arrayIn(layersOf(document), "OCGs"_atom);
    cos::insertArrayItem(groups, cos::getArrayLength(groups), group);
    // The new group is in neither list, so it is off only where BaseState is OFF. It then needs an
    // entry in ON.
    if (!isGroupOn(configuration, group))
        setOCGInitialState(document, group, true);
    return group;
}

void enumDocOCGs(PDDoc document, bool (*visit)(CosObj group, void* data), void* data)
{
    const CosObj groups = entryOf(layersOf(document), "OCGs"_atom);
    for (std::int32_t i = 0; i < lengthOf(groups); ++i)
        if (const CosObj group = itemOf(groups, i); isDictionary(group) && !visit(group, data))
            return;
}

HostText getOCGName(CosObj group)
{
    const std::string_view name = bytesOf(entryOf(group, "Name"_atom));
    // The caller gets a new text and has to destroy it.
    return text::newTextFromPlainStringN(name.data(), static_cast<std::int32_t>(name.size()));
}

CosObj getOCGUsageEntry(CosObj group, Atom key)
{
    return entryOf(entryOf(group, "Usage"_atom), key);
}

void setOCGUsageEntry(CosObj group, Atom key, CosObj value)
{
    cos::putDictEntry(dictionaryIn(group, "Usage"_atom), key, value);
}

void setOCGInitialState(PDDoc document, CosObj group, bool isOn)
{
    const CosObj configuration = getDocOCConfig(document);
    // The group leaves the opposite list and is named in its own even where BaseState alone would
    // give the same state, so the two lists don't contradict each other.
    const CosObj other = entryOf(configuration, isOn ? "OFF"_atom : "ON"_atom);
    if (contains(other, group))
        cos::removeArrayObject(other, group);
    const CosObj groups = arrayIn(configuration, isOn ? "ON"_atom : "OFF"_atom);
    if (!contains(groups, group))
        cos::insertArrayItem(groups, cos::getArrayLength(groups), group);
}

void processDocOC(PDDoc document)
{
    // Gathered in full before anything is emptied, because the walk reads the same dictionaries.
    // The set also drops repeats.
    std::unordered_set<CosObj> memberships;
    const auto add = [&](CosObj object) {
        if (isDictionary(object))
            memberships.insert(object);
    };
    const CosObj groups = entryOf(layersOf(document), "OCGs"_atom);
    for (std::int32_t i = 0; i < lengthOf(groups); ++i)
        add(itemOf(groups, i));
    visitMemberships(document, add);
    std::ranges::for_each(memberships, makeAlwaysVisible);
    // Last, as the list of groups was read from here.
    cos::removeDictEntry(cos::getDocRoot(document->cosDocument), "OCProperties"_atom);
}

std::vector<CosObj> groupsOnPaper(PDDoc document)
{
    const CosObj configuration = entryOf(layersOf(document), "D"_atom);
    std::unordered_map<CosObj, bool> recommended;
    const CosObj usages = entryOf(configuration, "AS"_atom);
    for (std::int32_t i = 0; i < lengthOf(usages); ++i) {
        const CosObj usage = itemOf(usages, i);
        // Only the usages for printing apply here; those for viewing or exporting are passed over.
        if (nameOf(entryOf(usage, "Event"_atom)) != "Print"_atom)
            continue;
        const CosObj groups = entryOf(usage, "OCGs"_atom);
        const CosObj categories = entryOf(usage, "Category"_atom);
        for (std::int32_t g = 0; g < lengthOf(groups); ++g)
            for (std::int32_t c = 0; c < lengthOf(categories); ++c)
                if (const auto state
                    = recommendedState(itemOf(groups, g), nameOf(itemOf(categories, c))))
                    recommended.try_emplace(itemOf(groups, g), true).first->second &= *state;
    }
    std::vector<CosObj> shown;
    const CosObj groups = entryOf(layersOf(document), "OCGs"_atom);
    for (std::int32_t i = 0; i < lengthOf(groups); ++i) {
        const CosObj group = itemOf(groups, i);
        const auto found = recommended.find(group);
        // A recommendation outweighs the configuration, which decides for the groups without one.
        // The result keeps the order of OCGs.
        if (found != recommended.end() ? found->second : isGroupOn(configuration, group))
            shown.push_back(group);
    }
    return shown;
}

PDOCContext getOCContext(PDDoc document)
{
    return reinterpret_cast<PDOCContext>(document);
}

bool isAnnotVisible(PDAnnot annotation, PDOCContext context)
{
    // An annotation without a layer of its own is visible whatever the configuration says.
    const CosObj content = entryOf(getAnnotCosObj(annotation), "OC"_atom);
    if (!isDictionary(content))
        return true;
    const CosObj catalog = cos::getDocRoot(reinterpret_cast<PDDoc>(context)->cosDocument);
    const CosObj configuration = entryOf(entryOf(catalog, "OCProperties"_atom), "D"_atom);
    // Anything not marked as a membership is taken for a group, also when its Type is missing.
    return nameOf(entryOf(content, "Type"_atom)) == "OCMD"_atom
        ? isMembershipOn(configuration, content)
        : isGroupOn(configuration, content);
}

}
