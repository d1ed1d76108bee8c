#pragma once

#include "forms/xfa/dom/schema/grammar.h"

// The elements that every packet's grammar has: "#text", "#xHTML", "#xml", "packet" and "dSigData".
std::span<const XFAGrammar::Row> GetXFASharedElements();
