#include "forms/xfa/layout/pagination/page_iterator.h"

// There are no pages yet.

std::unique_ptr<XFALayoutPageIterator> CreatePageIterator(XFANodeImpl&)
{
    return {};
}
std::unique_ptr<XFALayoutPageIterator> CreateScopedPageIterator()
{
    return {};
}
