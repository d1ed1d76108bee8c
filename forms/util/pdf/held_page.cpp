/*
 * Pairs a page reference with one release, made under tryHost so that a host error can't leave the
 * destructor.
 */
#include "forms/util/pdf/held_page.h"

#include "forms/host/tables/host_calls.h"
#include "pellumo/api/pd_model.h"

HeldPage::HeldPage(PDPage page)
    : page_(page)
{
    if (page_)
        PDModel.retainPage(page_);
}

HeldPage HeldPage::own(PDPage acquired)
{
    HeldPage held;
    held.page_ = acquired;
    return held;
}

HeldPage::~HeldPage()
{
    if (page_)
        tryHost([this] { PDModel.releasePage(page_); });
}
