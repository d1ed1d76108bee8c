#pragma once

#include "pellumo/api/types.h"

#include <algorithm>
#include <cstddef>

// A name of this code with its atom, which the host gives at the first use.
struct CachedAtom {
    const char* name;
    Atom atom = Atom::none;

    operator Atom();
};

// Asks the host for the record's atom and keeps it there.
Atom GetCachedAtom(CachedAtom& record);

inline CachedAtom::operator Atom()
{
    return atom != Atom::none ? atom : GetCachedAtom(*this);
}

namespace detail {

template <std::size_t size> struct AtomName {
    char text[size];
    constexpr AtomName(const char (&name)[size]) { std::copy_n(name, size, text); }
};

template <AtomName name> inline constinit CachedAtom cachedAtom{name.text};

}

// `Cos.getDictEntry(field, "Kids"_atom)`: each name is interned once.
template <detail::AtomName name> Atom operator""_atom()
{
    return detail::cachedAtom<name>;
}
