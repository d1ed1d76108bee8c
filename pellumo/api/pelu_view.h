#pragma once

#include "pellumo/api/table.h"

// Documents on screen: page views, handlers, notifications, menus, tools, alerts, preferences.

#define PELU_TABLE PeluView
#include "pellumo/api/declare_table.h"
