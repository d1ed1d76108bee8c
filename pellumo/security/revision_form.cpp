/*
 * Finds what a form holds by the names of its fields, so that revisions of a file can be compared.
 * The constructor walks the form's tree, then the widgets on the pages, and numbers further fields
 * of one name; the other methods search what it has gathered, or the catalog. What takes long,
 * such as reading scripts or the XFA design, waits for the first question and is then kept, so
 * those methods aren't const. As nameAsIn changes which field a name leads to, and kept answers
 * aren't made anew, it has to come before questions about fields.
 */
#include "pellumo/security/revision_form.h"

#include "pellumo/api/form_flags.h"
#include "pellumo/api/typed_amount.h"
#include "pellumo/cos/objects.h"
#include "pellumo/cos/stream_data.h"
#include "pellumo/model/object_text.h"
#include "pellumo/model/page_tree.h"
#include "pellumo/model/reading.h"
#include "pellumo/script/engine.h"
#include "pellumo/security/drawn_words.h"
#include "pellumo/security/field_locks.h"
#include "pellumo/security/present_value.h"

#include <algorithm>
#include <functional>
#include <regex>

namespace pellumo::security {

using namespace model;

namespace {

// The action may stand in the field or in any of its widgets, and one place is enough.
bool hasAction(CosObj field, Atom trigger)
{
    const auto has
        = [trigger](CosObj owner) { return !isNull(entryOf(entryOf(owner, "AA"_atom), trigger)); };
    return has(field) || std::ranges::any_of(widgetsOf(field), has);
}

// Those are places of one field, also where each has its name.
bool isButtonOfSeveral(CosObj field)
{
    return nameOf(inheritedEntry(field, "FT"_atom)) == "Btn"_atom
        && integerOr(inheritedEntry(field, "Ff"_atom), 0) & (flagRadio | flagPushbutton);
}

struct NumberFormat {
    int decimals = 0;
    char decimalSign = 0; // for no such format
};

NumberFormat numberFormatIn(const std::string& actions)
{
    // "AFNumber_Format(2, 3" gives 2 decimals and style 3, which has a comma, as style 2 does. The
    // first such call in the text decides.
    static const std::regex format{
        R"(AFNumber_(?:Format|Keystroke)(?:Ex)? ?\( ?(\d{1,2}) ?, ?(\d))"};
    std::smatch found;
    // The plain search comes first, as it is much cheaper than the expression and most likely
    // settles it for fields without a number format.
    if (actions.find("AFNumber_") == actions.npos || !std::regex_search(actions, found, format))
        return {};
    const std::string style = found.str(2);
    return {std::stoi(found.str(1)), style == "2" || style == "3" ? ',' : '.'};
}

void addNamed(CosObj node, std::vector<CosObj>& named, bool withNames = false, int depth = 0)
{
    constexpr int deepest = 20;
    // Names has a key and its value by turns. Without names, the loop starts at 1 and takes every
    // second item, the values; with them, it takes both, so that callers find pairs.
    const CosObj names = entryOf(node, "Names"_atom), kids = entryOf(node, "Kids"_atom);
    for (std::int32_t i = withNames ? 0 : 1; i < lengthOf(names); i += withNames ? 1 : 2)
        named.push_back(itemOf(names, i));
    // The depth has a limit because a broken file may name a node among its own kids.
    for (std::int32_t i = 0; depth < deepest && i < lengthOf(kids); ++i)
        addNamed(itemOf(kids, i), named, withNames, depth + 1);
}

}

RevisionForm::RevisionForm(CosDoc document, ShownLooks::Fonts fonts)
    : looks{fonts}
    , catalog_{cos::getDocRoot(document)}
{
    // Keeps a field from being taken twice, be it from the tree and a page or by way of several
    // widgets, and ends the walk where kids lead back to a parent.
    std::unordered_set<CosObj> seen;
    std::vector<CosObj> waiting, namesakes;
    const auto addAll = [&](CosObj list) {
        // Added from the last to the first, as the stack gives them back the other way round:
        // names then has the order of the form, with the kids of one field before the next field.
        for (std::int32_t i = lengthOf(list); i-- > 0;)
            if (const CosObj field = itemOf(list, i);
                isDictionary(field) && seen.insert(field).second)
                waiting.push_back(field);
    };
    addAll(entryOf(entryOf(catalog_, internAtom("AcroForm")), "Fields"_atom));
    while (!waiting.empty()) {
        const CosObj field = waiting.back();
        waiting.pop_back();
        const CosObj kids = entryOf(field, "Kids"_atom);
        // Kids with a name are fields of their own, and those without one are mere widgets of this
        // field. The first kid speaks for the rest.
        if (isDictionary(itemOf(kids, 0)) && cos::dictHasKey(itemOf(kids, 0), "T"_atom)) {
            addAll(kids);
        } else if (const std::string name = fullNameOf(field);
                   fields.try_emplace(name, field).second) {
            // The first field of a name keeps it. Others wait until all real names are known.
            names.push_back(name);
        } else if (!name.empty() && !isButtonOfSeveral(field)) {
            namesakes.push_back(field);
        }
    }
    const CosObj order = entryOf(entryOf(catalog_, internAtom("AcroForm")), "CO"_atom);
    for (std::int32_t i = 0; i < lengthOf(order); ++i)
        calculated_.insert(fullNameOf(itemOf(order, i)));
    PageTree tree;
    pages = tree.pages(document);
    std::erase_if(pages, [](CosObj page) { return !isDictionary(page); });
    // Who joins files copies the fields with their pages, and some leave the form's list behind.
    for (const CosObj page : pages) {
        const CosObj annotations = entryOf(page, "Annots"_atom);
        for (std::int32_t i = 0; i < lengthOf(annotations); ++i) {
            const CosObj widget = itemOf(annotations, i);
            if (nameOf(entryOf(widget, "Subtype"_atom)) != "Widget"_atom)
                continue;
            // A widget without a name of its own is but a place of its parent, so the parent is
            // what counts as the field.
            const CosObj field
                = cos::dictHasKey(widget, "T"_atom) ? widget : entryOf(widget, "Parent"_atom);
            const std::string name = fullNameOf(widget);
            if (name.empty() || !seen.insert(field).second)
                continue;
            if (fields.try_emplace(name, field).second)
                names.push_back(name);
            else if (field == widget && !isButtonOfSeveral(field))
                namesakes.push_back(field);
        }
    }
    // Counting starts at 1, so the second field gets "_2". Where a field is really called
    // "total_2", two namesakes of "total" become "total_3" and "total_4". This must follow both
    // walks, or a made-up name could take the place of a real one.
    std::unordered_map<std::string, int> copies;
    for (const CosObj field : namesakes) {
        const std::string name = fullNameOf(field);
        int& copy = copies.try_emplace(name, 1).first->second;
        std::string own;
        do
            own = name + '_' + std::to_string(++copy);
        while (!fields.try_emplace(own, field).second);
        names.push_back(own);
        namesakes_.emplace(own, Namesake{name, cos::getObjectNumber(field)});
    }
}

void RevisionForm::nameAsIn(const RevisionForm& earlier)
{
    if (earlier.namesakes_.empty())
        return;
    // Annotations are found by object number here, as their names may have changed since the
    // earlier revision.
    std::unordered_map<std::int32_t, CosObj> widgets;
    for (const CosObj page : pages) {
        const CosObj annotations = entryOf(page, "Annots"_atom);
        for (std::int32_t i = 0; i < lengthOf(annotations); ++i)
            widgets.emplace(cos::getObjectNumber(itemOf(annotations, i)), itemOf(annotations, i));
    }
    // If "total_2" was object 12 there, it leads to object 12 here as well, even if that is now
    // called "sum" or this revision has counted otherwise. Number 0 tells nothing, so it is passed
    // over. The list of names stays as it was.
    for (const auto& [name, namesake] : earlier.namesakes_)
        if (const auto found = widgets.find(namesake.number);
            namesake.number && found != widgets.end())
            fields[name] = found->second;
}

std::string RevisionForm::namesakeOf(const std::string& name) const
{
    const auto found = namesakes_.find(name);
    return found == namesakes_.end() ? "" : found->second.name;
}

CosObj RevisionForm::findField(const std::string& name) const
{
    const auto found = fields.find(name);
    return found == fields.end() ? cos::getNullObject() : found->second;
}

bool RevisionForm::needsAppearances() const
{
    const CosObj entry
        = entryOf(entryOf(catalog_, internAtom("AcroForm")), internAtom("NeedAppearances"));
    return isKind(entry, CosKind::boolean) && cos::getBoolean(entry);
}

bool RevisionForm::may(Effect effect, const std::string& name)
{
    if (!scripts_)
        scripts_.emplace(catalog_);
    return scripts_->may(effect, name);
}

std::optional<std::set<std::string>> RevisionForm::fieldsFilling(const std::string& name)
{
    if (!scripts_)
        scripts_.emplace(catalog_);
    return scripts_->fieldsFilling(name);
}

bool RevisionForm::isCalculated(const std::string& name) const
{
    return calculated_.contains(name) || hasAction(findField(name), "C"_atom);
}

bool RevisionForm::isXFA() const
{
    return !isNull(entryOf(entryOf(catalog_, internAtom("AcroForm")), internAtom("XFA")));
}

bool RevisionForm::isDrawnByXFA()
{
    const CosObj entry = entryOf(catalog_, internAtom("NeedsRendering"));
    const auto says
        = [this](const char* text) { return xfaDesign().settings.find(text) != std::string::npos; };
    // Whether it is an XFA form comes first, so that no design is read for others. LegacyRendering
    // outweighs the setting in the design, but not the entry in the catalog.
    return isXFA()
        && ((isKind(entry, CosKind::boolean) && cos::getBoolean(entry))
            || (says("dynamicRender\nrequired") && !says("LegacyRendering")));
}

std::map<std::string, std::size_t> RevisionForm::xfaImages() const
{
    std::map<std::string, std::size_t> images;
    std::vector<CosObj> named;
    addNamed(entryOf(entryOf(catalog_, "Names"_atom), internAtom("XFAImages")), named, true);
    // Name and stream stand side by side, and the bound leaves out a last name without a stream.
    // The hash is for comparing within one run of the program, as std::hash promises no more.
    for (std::size_t i = 0; i + 1 < named.size(); i += 2)
        if (isKind(named[i + 1], CosKind::stream))
            images[toText(named[i])] = std::hash<std::string>{}(cos::storedBytes(named[i + 1]));
    return images;
}

FormActions RevisionForm::actionsOfField(const std::string& name) const
{
    const CosObj field = findField(name);
    FormActions actions = actionsOf(field);
    for (const CosObj widget : widgetsOf(field))
        if (widget != field)
            actions.add(actionsOf(widget));
    // Viewers calculate the fields that the form's order lists, so a script elsewhere does
    // nothing. isCalculated is less strict and counts such a field, too.
    if (!calculated_.contains(name))
        actions.calculation.clear();
    return actions;
}

FormActions RevisionForm::actionsOfDocument() const
{
    FormActions actions = actionsOf(catalog_);
    actions.others += describeAction(entryOf(catalog_, internAtom("URI"))); // where links begin
    std::vector<CosObj> scripts;
    // The values alone are taken, so a script that merely has another name makes no difference.
    addNamed(entryOf(entryOf(catalog_, "Names"_atom), "JavaScript"_atom), scripts);
    for (const CosObj each : scripts)
        actions.others += describeAction(each);
    // Some programs keep there where people have read last.
    if (const CosObj first = entryOf(catalog_, internAtom("OpenAction"));
        isDictionary(first) && nameOf(entryOf(first, "S"_atom)) != internAtom("GoTo"))
        actions.others += describeAction(first);
    return actions;
}

char RevisionForm::decimalSignOf(const std::string& name)
{
    const std::string ownActions = actionsOfField(name).others;
    const NumberFormat own = numberFormatIn(ownActions);
    constexpr int digitsOfGroup = 3;
    if (own.decimalSign) // where it has room for "1.250", that may be 1.25 in any language
        return own.decimalSign == ',' && own.decimals >= digitsOfGroup ? 0 : own.decimalSign;
    if (ownActions.find("AFPercent_") != ownActions.npos) // 1.125 may be 112.5 %
        return 0;
    // The answer may be 0 for unknown, so the optional tells whether the form has been searched at
    // all.
    if (!decimalSign_) {
        DecimalSign sign;
        for (const std::string& each : names) {
            const CosObj field = findField(each);
            if (nameOf(inheritedEntry(field, "FT"_atom)) != "Tx"_atom)
                continue;
            const std::string actions = actionsOfField(each).others;
            // A format tells the sign for certain. Without one, an entry is a hint if no action or
            // calculation may have written it, since then people have typed it.
            if (const char known = numberFormatIn(actions).decimalSign)
                sign.learn(known);
            else if (actions.empty() && !isCalculated(each))
                sign.learnEntry(textOf(field, presentValue(field)));
        }
        decimalSign_ = sign.get(toText(entryOf(catalog_, "Lang"_atom)));
    }
    return *decimalSign_;
}

const XFADesign& RevisionForm::xfaDesign()
{
    if (!xfaDesign_)
        xfaDesign_.emplace(xfaFormOf(catalog_));
    return *xfaDesign_;
}

const std::string& RevisionForm::xfaLetters()
{
    if (!xfaLetters_)
        xfaLetters_ = withoutBlanks(script::fromUTF8(xfaFormOf(catalog_).c_str()));
    return *xfaLetters_;
}

bool RevisionForm::isFixed(const std::string& name)
{
    const CosObj field = findField(name);
    if (!(integerOr(inheritedEntry(field, "Ff"_atom), 0) & flagReadOnly) || isXFA())
        return false;
    // The flag keeps people out, but scripts may still write into the field: its own for
    // calculating and validating, or those of others. The latter come last, as asking for them may
    // mean reading all scripts.
    return !hasAction(field, "C"_atom) && !hasAction(field, "V"_atom)
        && !may(Effect::fillsIn, name);
}

bool RevisionForm::isImageField(const std::string& name)
{
    // The design has names without indexes and unnamed steps: "form1[0].#subform[0].Photo[0]"
    // becomes "form1.Photo".
    std::string path;
    for (std::size_t start = 0, end = 0; end != name.npos; start = end + 1) {
        end = name.find('.', start);
        if (const std::string_view step = std::string_view{name}.substr(start, end - start);
            !step.starts_with('#'))
            path.append(path.empty() ? "" : ".").append(step.substr(0, step.find('[')));
    }
    return isXFA() && !(integerOr(inheritedEntry(findField(name), "Ff"_atom), 0) & flagReadOnly)
        && xfaDesign().imageFields.contains(path);
}

bool RevisionForm::isMadeFromTemplate(CosObj page, ShownLooks& looksOfPage)
{
    std::vector<CosObj> templates;
    const CosObj names = entryOf(catalog_, "Names"_atom);
    for (const Atom kind : {"Templates"_atom, "Pages"_atom})
        addNamed(entryOf(names, kind), templates);
    // Equal contents count on the same paper alone, whereas an equal drawing is enough by itself.
    return std::ranges::any_of(templates, [&](CosObj each) {
        return (haveSamePaper(each, page) && looks.ofContents(each) == looksOfPage.ofContents(page))
            || looks.ofDrawing(each) == looksOfPage.ofOnlyDrawing(page);
    });
}

std::map<std::string, std::size_t> RevisionForm::attachments() const
{
    std::vector<CosObj> files;
    addNamed(entryOf(entryOf(catalog_, "Names"_atom), "EmbeddedFiles"_atom), files);
    for (const CosObj page : pages) {
        const CosObj annotations = entryOf(page, "Annots"_atom);
        for (std::int32_t i = 0; i < lengthOf(annotations); ++i)
            if (const CosObj file = entryOf(itemOf(annotations, i), internAtom("FS"));
                !isNull(file))
                files.push_back(file);
    }
    std::map<std::string, std::size_t> attachments;
    std::unordered_map<CosObj, std::size_t> known; // many may share one
    for (const CosObj file : files) {
        const CosObj streams = entryOf(file, internAtom("EF"));
        for (const Atom key : {"UF"_atom, "F"_atom})
            if (const CosObj stream = entryOf(streams, key); isKind(stream, CosKind::stream)) {
                const auto [found, isNew] = known.try_emplace(stream);
                if (isNew)
                    found->second = std::hash<std::string>{}(cos::storedBytes(stream));
                // Some programs have the name under one key, and the file under the other.
                const CosObj name = entryOf(file, "UF"_atom);
                // Files of one name are added up, so that a change in either shows and their order
                // doesn't matter: 5 and 7 give 12 both ways. Assigning would keep the last one
                // alone.
                attachments[toText(isNull(name) ? entryOf(file, "F"_atom) : name)] += found->second;
                break;
            }
    }
    return attachments;
}

std::string RevisionForm::bookmarks() const
{
    std::string text;
    // Broken files may have bookmarks that lead back to earlier ones, and the walk would never
    // end.
    std::unordered_set<CosObj> seen;
    std::vector<CosObj> waiting{entryOf(catalog_, internAtom("Outlines"))};
    while (!waiting.empty()) {
        const CosObj bookmark = waiting.back();
        waiting.pop_back();
        if (!isDictionary(bookmark) || !seen.insert(bookmark).second)
            continue;
        for (const char* const key : {"Title", "A", "Dest"})
            text += describeAction(entryOf(bookmark, internAtom(key)));
        // First is pushed last and so comes out first: what is below a bookmark precedes its next
        // neighbour. A stack of its own also copes with thousands of neighbours, where recursion
        // could run out of space.
        for (const char* const key : {"Next", "First"})
            waiting.push_back(entryOf(bookmark, internAtom(key)));
    }
    return text;
}

std::string RevisionForm::layerRules() const
{
    const CosObj shown = entryOf(entryOf(catalog_, internAtom("OCProperties")), "D"_atom);
    return describeAction(entryOf(shown, internAtom("AS")));
}

std::map<std::int32_t, bool> RevisionForm::hiddenLayers() const
{
    const CosObj layers = entryOf(catalog_, internAtom("OCProperties")),
                 shown = entryOf(layers, "D"_atom);
    // The order matters: the base state, then OFF, then ON, which wins where a layer is in both
    // lists. With 5 and 6 in the catalog, a base state of OFF, 9 in OFF and 6 in ON, the result is
    // 5 with true and 9 with false.
    std::map<std::int32_t, bool> hidden;
    const auto visit = [](CosObj list, const auto& take) {
        for (std::int32_t i = 0; i < lengthOf(list); ++i)
            take(cos::getObjectNumber(itemOf(list, i)));
    };
    const CosObj all = entryOf(layers, internAtom("OCGs"));
    // Naming an entry of the map is enough to create it with false; the last pass sets those that
    // the catalog lists to true.
    if (nameOf(entryOf(shown, internAtom("BaseState"))) == "OFF"_atom)
        visit(all, [&](std::int32_t layer) { hidden[layer]; });
    visit(entryOf(shown, "OFF"_atom), [&](std::int32_t layer) { hidden[layer]; });
    visit(entryOf(shown, "ON"_atom), [&](std::int32_t layer) { hidden.erase(layer); });
    visit(all, [&](std::int32_t layer) {
        if (const auto found = hidden.find(layer); found != hidden.end())
            found->second = true;
    });
    return hidden;
}

const std::string& RevisionForm::describeItems(CosObj field)
{
    const CosObj items = inheritedEntry(field, internAtom("Opt"));
    // Items that are no object of their own share the number 0, and their text is made anew at
    // each call. It replaces the former one, so whoever compares two such fields of this form has
    // to copy the first text before asking for the second.
    const std::int32_t number = cos::isIndirect(items) ? cos::getObjectNumber(items) : 0;
    const auto [known, isNew] = items_.try_emplace(number);
    if (isNew || number == 0)
        known->second = describeAction(items);
    return known->second;
}

}
