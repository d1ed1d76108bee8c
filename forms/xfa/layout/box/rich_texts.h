#pragma once

#include "forms/xfa/dom/node/node.h"

class XFAExDataImpl;
class XFALayoutEnv;
class xqTextStream;

// Reads the rich text of the node, or of its caption, with what it embeds, but without its lines,
// which take most of the time.
void ReadXFARichText(
    XFANodeImpl& node, XFAExDataImpl& rich, XFALayoutEnv& env, xqTextStream& stream);
