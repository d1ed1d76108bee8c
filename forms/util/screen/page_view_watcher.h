#pragma once

#include "pellumo/api/types.h"

// Makes a page view variable null when the host destroys that page view while scripts run. Whoever
// calls them tests the variable before each further use.
class PageViewDestroyWatcher {
public:
    explicit PageViewDestroyWatcher(PageView& watched);
    ~PageViewDestroyWatcher();
    PageViewDestroyWatcher(const PageViewDestroyWatcher&) = delete;
    PageViewDestroyWatcher& operator=(const PageViewDestroyWatcher&) = delete;

private:
    PageView& watched_;
};
