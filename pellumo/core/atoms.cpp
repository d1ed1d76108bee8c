#include "pellumo/core/atoms.h"

#include "pellumo/core/errors.h"

#include <deque>
#include <string>
#include <unordered_map>

namespace pellumo {
namespace {

struct AtomTable {
    std::deque<std::string> names; // never moves its elements, so that names can be lent
    std::unordered_map<std::string_view, Atom> byName;
};

AtomTable& atoms()
{
    static auto& table = *new AtomTable; // outlives every static destructor that still asks
    return table;
}

}

Atom findAtom(std::string_view name)
{
    const auto found = atoms().byName.find(name);
    return found == atoms().byName.end() ? Atom::none : found->second;
}

Atom internAtom(std::string_view name)
{
    if (const Atom known = findAtom(name); known != Atom::none)
        return known;
    auto& [names, byName] = atoms();
    if (countFreeAtoms() == 0)
        raiseError(errOutOfMemory, "no atoms are left");
    const auto atom = static_cast<Atom>(names.size());
    byName.emplace(names.emplace_back(name), atom);
    return atom;
}

std::size_t countFreeAtoms()
{
    return static_cast<std::size_t>(Atom::none) - atoms().names.size();
}

const char* atomName(Atom atom)
{
    const auto index = static_cast<std::size_t>(atom);
    return index < atoms().names.size() ? atoms().names[index].c_str() : nullptr;
}

}
