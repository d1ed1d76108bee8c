#pragma once

#include "forms/engine/xml/element.h"

class XFAFormModelImpl;

// The packet of an open form with all that holds for its nodes, whether they state it, inherit it
// or have it by default: two forms that look and act the same give the same XML. It stands nowhere.
enum class EqualRows : bool { countOnce, countEach }; // next to each other
xqElement BuildCanonicalFormXML(XFAFormModelImpl& form, EqualRows rows);
