/*
 * The slow path of CachedAtom's conversion, taken while the record holds Atom::none.
 */
#include "forms/host/tables/atoms.h"

#include "pellumo/api/core.h"

Atom GetCachedAtom(CachedAtom& record)
{
    return record.atom = Core.atomFromString(record.name);
}
