#pragma once

#include "pellumo/api/types.h"

// What the widget layer does when documents and page views come and go.

void FollowViewEvents(); // from the plug-in's start on

// The page view that a key means which names none; null when there is none.
PageView GetCurrentPageView();
