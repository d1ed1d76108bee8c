#pragma once

#include "forms/engine/xml/element.h"

#include <initializer_list>
#include <optional>
#include <vector>

// The part of a configuration that is for this viewer: its element `pellumo`, or else the `agent`
// of that name. Null without either.
const xqElementImpl* FindOwnViewerSettings(const xqElementImpl& configuration);

// That part alone; or, without one, those of other viewers, since a form that was made for them is
// to behave the same here. An `agent` of another name is another program's.
std::vector<const xqElementImpl*> FindViewerSettings(const xqElementImpl& configuration);

// The text of the element at the path below the first of these that has one.
std::optional<xqString> ReadViewerSetting(
    const xqElementImpl& configuration, std::initializer_list<const char*> path);
