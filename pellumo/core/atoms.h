#pragma once

#include "pellumo/api/types.h"

#include <algorithm>
#include <cstddef>
#include <string_view>

namespace pellumo {

// The atom of a name, made when there is none yet. Raises out of memory when all 65,535 are taken.
Atom internAtom(std::string_view name);

std::size_t countFreeAtoms();

// Atom::none when nobody has interned the name.
Atom findAtom(std::string_view name);

// The name, NUL-terminated and alive as long as the process; null for an atom that was never made.
const char* atomName(Atom atom);

namespace detail {
template <std::size_t size> struct AtomText {
    char text[size];
    consteval AtomText(const char (&name)[size]) { std::copy_n(name, size, text); }
};
}

// `getDictEntry(page, "Annots"_atom)`: the host's own names, each interned once.
template <detail::AtomText name> Atom operator""_atom()
{
    static const Atom atom = internAtom(name.text);
    return atom;
}

}
