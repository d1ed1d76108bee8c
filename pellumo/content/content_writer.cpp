/*
 * Builds the operators of a content stream together with the resources that they name. Graphics
 * states are chains of state operators linked backwards, and the writer remembers the one it
 * stands in: to reach another, it restores until the current state leads to the target, then
 * writes the operators missing in between. Text that was read with other resources has its names
 * exchanged for those that the new resources give the same objects. Names that the finished
 * operators don't use can be dropped from the resources.
 */
#include "pellumo/content/content_writer.h"

#include "pellumo/cos/lexer.h"
#include "pellumo/cos/object_writer.h"
#include "pellumo/model/reading.h"
#include "pellumo/support/support.h"

#include <unordered_set>

namespace pellumo::content {

using namespace model;

// Each number passes through 16.16 fixed point, which limits its range and precision. The space
// behind it lets an operator be appended directly.
std::string writeNumbers(std::initializer_list<double> values)
{
    std::string text;
    for (const double value : values) {
        char buffer[34];
        support::fixedToString(
            support::floatToFixed(value), buffer, static_cast<std::int32_t>(sizeof buffer), 5);
        text.append(buffer).append(" ");
    }
    return text;
}

void appendName(std::string& operators, Atom name)
{
    cos::writeValue(operators, cos::Value::name(0, name), {});
}

namespace {

// Whether all that lies between the two follows the first.
bool leadsTo(const StateOperator* from, const StateOperator* to)
{
    if (!from)
        return true;
    // Steps back until the state is no deeper than from. A branch that left the chain before from
    // ends at another state, and a null target, the start of the page, gives false.
    while (to && to->depth > from->depth)
        to = to->before;
    return to == from;
}

// Every name in the operators. Those in texts count, too, which does no harm.
std::unordered_set<std::string> namesIn(std::string_view operators)
{
    std::unordered_set<std::string> names;
    for (std::size_t at = operators.find('/'); at != operators.npos;
         at = operators.find('/', at + 1)) {
        std::size_t end = at + 1;
        while (end < operators.size() && !cos::isSpace(operators[end])
            && !cos::isDelimiter(operators[end]))
            ++end;
        names.insert(cos::decodeName(operators.substr(at + 1, end - at - 1)));
    }
    return names;
}

// What the last operand of an operator is a name of; none for most operators.
Atom categoryNamedBy(std::string_view name)
{
    if (name == "Do")
        return "XObject"_atom;
    if (name == "Tf")
        return "Font"_atom;
    if (name == "gs")
        return "ExtGState"_atom;
    if (name == "cs" || name == "CS")
        return "ColorSpace"_atom;
    if (name == "scn" || name == "SCN")
        return "Pattern"_atom;
    if (name == "sh")
        return "Shading"_atom;
    if (name == "BDC" || name == "DP")
        return "Properties"_atom;
    return Atom::none;
}

// Old files have forms and glyphs that find their resources in those of the page.
bool borrowsResources(CosObj object)
{
    const Atom subtype = nameOf(entryOf(object, "Subtype"_atom));
    return (subtype == "Form"_atom || subtype == "Type3"_atom)
        && !isDictionary(entryOf(object, "Resources"_atom));
}

}

Resources::Resources(CosDoc document, CosObj existing)
    : document_{document}
    , existing_{isDictionary(existing) ? existing : nullptr}
{
    dictionary_ = existing_
        ? cos::copyObject(existing, document, cos::getObjectDoc(existing) != document)
        : cos::newDictionary(document, true, 4);
}

Resources::Category& Resources::open(Atom category)
{
    const auto [found, isNew] = categories_.try_emplace(category);
    Category& opened = found->second;
    if (!isNew)
        return opened;
    opened.names = entryOf(dictionary_, category);
    if (!isDictionary(opened.names))
        opened.names = cos::newDictionary(document_, false, 2);
    else if (cos::isIndirect(opened.names)) // others may share it
        opened.names = cos::copyObject(opened.names, document_, false);
    cos::putDictEntry(dictionary_, category, opened.names);
    // What stands directly in the dictionary has been copied with it, and goes by both objects.
    for (const CosObj names : {opened.names, entryOf(existing_, category)})
        visitEntries(names,
            [&](Atom name, CosObj object) { opened.nameOf.try_emplace(object, atomName(name)); });
    return opened;
}

const std::string& Resources::add(Atom category, CosObj object)
{
    Category& opened = open(category);
    // A known object keeps its name, so one used twice gets one entry. The key is the object as
    // passed in, not its copy, so one from another document is copied only once.
    const auto [known, isNew] = opened.nameOf.try_emplace(object);
    std::string& name = known->second;
    if (!isNew)
        return name;
    // Names are the category's first letter and a number, as X0 for an XObject. If the existing
    // resources already use X0, the counter moves on to X1; without existing ones, the counter
    // alone keeps names apart.
    do
        name = atomName(category)[0] + std::to_string(opened.next++);
    while (existing_ && cos::dictHasKeyString(opened.names, name.c_str()));
    const CosObj here = cos::getObjectDoc(object) == document_
        ? object
        : cos::copyObject(object, document_, true);
    cos::putDictEntryString(opened.names, name.c_str(), here);
    return name;
}

void Resources::keepOnlyUsed(std::string_view operators)
{
    bool isEmpty = true; // as that of a new page, whose operators needn't be searched
    visitEntries(existing_, [&](Atom, CosObj) { isEmpty = false; });
    if (isEmpty)
        return;
    const std::unordered_set<std::string> used = namesIn(operators);
    // Entries are gathered first and removed later, as removing them would change the dictionary
    // being visited, and whether anything may go is known only at the end.
    std::vector<std::pair<Atom, Atom>> unused; // category, name
    bool isShared = false;
    for (const Atom category : {"XObject"_atom, "Font"_atom, "ExtGState"_atom, "ColorSpace"_atom,
             "Pattern"_atom, "Shading"_atom, "Properties"_atom})
        visitEntries(entryOf(dictionary_, category), [&](Atom name, CosObj object) {
            if (!used.contains(atomName(name)))
                unused.emplace_back(category, name);
            else
                isShared |= borrowsResources(object);
        });
    // A used form or Type3 font without resources of its own may need names that the operators
    // don't show, so then nothing is removed. Going through open makes the removal work on a copy
    // if the category is an indirect object.
    if (!isShared)
        for (const auto& [category, name] : unused)
            cos::removeDictEntry(open(category).names, name);
}

void ContentWriter::append(std::string_view read, CosObj from)
{
    if (!from || from == resources.existing() || read.find('/') == read.npos) {
        operators += read;
        return;
    }
    struct Name {
        std::size_t start, end;
        Atom name;
    };
    std::vector<Name> names; // in front of the next operator
    // How far the text has been copied. In "q /Im Do" the name spans 2 to 5: the q and the space
    // are copied, then the new name such as /X0, and the rest from 5 on follows at the end.
    std::size_t copied = 0;
    cos::Lexer lexer{read};
    for (;;) {
        lexer.skipSpace();
        const std::size_t start = lexer.position();
        const cos::Token token = lexer.next();
        if (token.kind == cos::Token::Kind::end || token.isKeyword("ID")) // behind it is a picture
            break;
        if (token.kind == cos::Token::Kind::name)
            names.push_back({start, lexer.position(), internAtom(cos::decodeName(token.text))});
        if (token.kind != cos::Token::Kind::keyword)
            continue;
        const Atom category = categoryNamedBy(token.text);
        // The last name before the operator counts: in /B /P BDC that is P. A name that isn't
        // found gives null and stays as it is.
        const CosObj object = names.empty() || category == Atom::none
            ? cos::getNullObject()
            : entryOf(entryOf(from, category), names.back().name);
        if (!isNull(object)) {
            const auto& [first, end, name] = names.back();
            operators.append(read.substr(copied, first - copied)).append("/");
            operators += resources.add(category, object);
            copied = end;
        }
        names.clear();
    }
    operators += read.substr(copied);
}

void ContentWriter::save()
{
    operators += "q\n";
    saved_.push_back(current_);
}

void ContentWriter::restore()
{
    operators += "Q\n";
    // Needs an earlier save, as the stack must not be empty. Q brings back the graphics state from
    // before that save, so current_ has to return to it too.
    current_ = saved_.back();
    saved_.pop_back();
}

void ContentWriter::restoreTo(std::size_t savedStates)
{
    while (saved_.size() > savedStates)
        restore();
}

// The start of the page is saved before anything changes it, so there is always a way back.
void ContentWriter::approach(const StateOperator* state)
{
    while (!leadsTo(current_, state))
        restore();
}

void ContentWriter::enter(const StateOperator* state, CosObj from)
{
    approach(state);
    std::vector<const StateOperator*> missing;
    // After approach, the current state lies on this way back, or is null at the start, so the
    // loop ends there. The steps are gathered last to first and written in reverse.
    for (const StateOperator* step = state; step != current_; step = step->before)
        missing.push_back(step);
    for (; !missing.empty(); missing.pop_back()) {
        const StateOperator& next = *missing.back();
        // The first operator goes behind a q even if it doesn't save: from the start, 1 g is
        // written as q and then 1 g.
        if (next.saves || !current_)
            save();
        append(next.text, from);
        current_ = &next;
    }
}

// Takes the state as reached without writing its operators. At the start, the q comes before
// whatever is appended next, so a later restore undoes that as well.
void ContentWriter::passTo(const StateOperator* state)
{
    if (!current_ && state)
        save();
    current_ = state;
}

}
