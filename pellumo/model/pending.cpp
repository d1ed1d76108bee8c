/*
 * Gives the model routines for bookmarks, optional content, link looks and actions, and some page
 * and document settings a body that raises at once. Each hands raiseMissingEntry the name of the
 * table and of the entry, so the error tells what was called. The parameters are unnamed because
 * none is read, and no document is changed.
 */
#include "pellumo/core/tables.h"
#include "pellumo/model/model.h"

// Nothing writes whole pages yet.

namespace pellumo::model {

PDAnnot addNewAnnot(PDPage, Atom, FixedRect)
{
    // Routines with a result have no return statement and rely on this call not coming back. The
    // name is a plain string that nothing ties to the function, so a renaming has to change both.
    raiseMissingEntry("PDModel", "addNewAnnot");
}
PDBookmark addNewChildBookmark(PDBookmark, const char*)
{
    raiseMissingEntry("PDModel", "addNewChildBookmark");
}
CosObj createOCG(PDDoc, HostText)
{
    raiseMissingEntry("PDModel", "createOCG");
}
void destroyBookmark(PDBookmark)
{
    raiseMissingEntry("PDModel", "destroyBookmark");
}
bool docHasOC(PDDoc)
{
    // A caller gets no false here: the error must not be taken to mean that the document has no
    // optional content.
    raiseMissingEntry("PDModel", "docHasOC");
}
void enumDocOCGs(PDDoc, bool (*)(CosObj group, void* data), void*)
{
    // Raises before the callback is called even once.
    raiseMissingEntry("PDModel", "enumDocOCGs");
}
PDBookmark getBookmarkParent(PDBookmark)
{
    raiseMissingEntry("PDModel", "getBookmarkParent");
}
CosObj getDocOCConfig(PDDoc)
{
    raiseMissingEntry("PDModel", "getDocOCConfig");
}
HostText getOCGName(CosObj)
{
    raiseMissingEntry("PDModel", "getOCGName");
}
CosObj getOCGUsageEntry(CosObj, Atom)
{
    raiseMissingEntry("PDModel", "getOCGUsageEntry");
}
double getPageUserUnit(PDPage)
{
    raiseMissingEntry("PDModel", "getPageUserUnit");
}
PDBookmark getPrevBookmark(PDBookmark)
{
    raiseMissingEntry("PDModel", "getPrevBookmark");
}
PDBookmark getRootBookmark(PDDoc)
{
    raiseMissingEntry("PDModel", "getRootBookmark");
}
bool isBookmarkValid(PDBookmark)
{
    // Raises for a stale bookmark as for a good one, so it can't serve as a guard.
    raiseMissingEntry("PDModel", "isBookmarkValid");
}
PDAction newActionFromDest(PDDoc, CosObj)
{
    raiseMissingEntry("PDModel", "newActionFromDest");
}
CosObj newViewDest(PDPage, FixedRect, Fixed)
{
    raiseMissingEntry("PDModel", "newViewDest");
}
void processDocOC(PDDoc)
{
    raiseMissingEntry("PDModel", "processDocOC");
}
void removeNumberTreeEntry(PDNumberTree, std::int32_t)
{
    raiseMissingEntry("PDModel", "removeNumberTreeEntry");
}
void setBookmarkAction(PDBookmark, PDAction)
{
    raiseMissingEntry("PDModel", "setBookmarkAction");
}
void setBookmarkColor(PDBookmark, const HostColor*)
{
    raiseMissingEntry("PDModel", "setBookmarkColor");
}
void setBookmarkFlags(PDBookmark, std::uint32_t)
{
    raiseMissingEntry("PDModel", "setBookmarkFlags");
}
void setBookmarkTitleText(PDBookmark, HostText)
{
    raiseMissingEntry("PDModel", "setBookmarkTitleText");
}
void setLinkAction(PDAnnot, PDAction)
{
    raiseMissingEntry("PDModel", "setLinkAction");
}
void setLinkBorder(PDAnnot, Fixed)
{
    raiseMissingEntry("PDModel", "setLinkBorder");
}
void setMediaBox(PDPage, FixedRect)
{
    raiseMissingEntry("PDModel", "setMediaBox");
}
void setOCGInitialState(PDDoc, CosObj, bool)
{
    raiseMissingEntry("PDModel", "setOCGInitialState");
}
void setOCGUsageEntry(CosObj, Atom, CosObj)
{
    raiseMissingEntry("PDModel", "setOCGUsageEntry");
}
void setPageContentChanged(PDPage)
{
    raiseMissingEntry("PDModel", "setPageContentChanged");
}
void setDocMinorVersion(PDDoc, std::int32_t)
{
    raiseMissingEntry("PDModel", "setDocMinorVersion");
}

}
