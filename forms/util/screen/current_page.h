#pragma once

#include "pellumo/api/pelu_view.h"

// Makes another page the current one of a page view while it lives: coordinates and drawing refer
// to that page.
class CurrentPage {
public:
    explicit CurrentPage(PageView pageView)
        : pageView_(pageView)
        , before_(PeluView.getCurrentPageNum(pageView))
    {
    }
    CurrentPage(PageView pageView, int page)
        : CurrentPage(pageView)
    {
        set(page);
    }
    ~CurrentPage() { set(before_); }
    CurrentPage(const CurrentPage&) = delete;
    CurrentPage& operator=(const CurrentPage&) = delete;

    void set(int page) { PeluView.setPageViewPageNum(pageView_, page); }

private:
    PageView pageView_;
    int before_;
};
