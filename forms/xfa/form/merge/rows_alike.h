#pragma once

#include "forms/xfa/data/nodes/data_node.h"

// Makes a new value an attribute where the other rows have one in its place, as those expect who
// read the data. True for one that has become that.
bool WriteAsInOtherRows(XFANodeImpl& made);
