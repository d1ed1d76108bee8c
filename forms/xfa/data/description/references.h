#pragma once

#include "forms/xfa/data/description/creation.h"

// The value, or the group, that a binding such as "$record.items.item[*]" names from the context;
// what is missing on the way is made. Where the context has a description, that says how, "[*]" is
// the next free occurrence, and a path that exists already and asks for none gives null. Without
// one, or where the model ignores it and it has no answer, the path is a SOM expression.
XFANode ResolveDataReference(XFANodeImpl& context, const xqString& reference, bool wantsValue,
    DescribedDataMaker::AsDefaults asDefaults = DescribedDataMaker::AsDefaults::no);
