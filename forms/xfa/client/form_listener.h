#pragma once

#include "forms/engine/base/peers.h"
#include "forms/xfa/dom/node/node_ref.h"

class piDocumentContext;

// What tells the context of the changes of a form field; null when nothing does.
xqPeer FindFieldFormListener(piDocumentContext& context, const XFANode& field);
