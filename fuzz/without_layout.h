#pragma once

#include "forms/xfa/template/above/shown_texts.h"
#include "forms/xfa/template/content/ex_data.h"

// For drivers that have a template, but not the layout that it asks what a text shows.
xqString GetShownXFAText(XFANodeImpl&, XFAExDataImpl& exData)
{
    return exData.getValue();
}
