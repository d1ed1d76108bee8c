#pragma once

#include "pellumo/api/types.h"

#include <string>

// Pages as form XObjects, to be drawn elsewhere: as the icon of a button, or in another page.

// Without a document, and where its security allows to fill in forms or to change pages.
bool CheckPageFormPermission(PDDoc document);

struct PageFormOptions {
    bool whiteBackground = false;
    const FixedRect* clip = nullptr; // keeps what touches it
    bool withAnnots = false;
};

// A stream of the destination, turned upright about the page's middle. The null object when the
// security of the page's document forbids it or the host fails. The page may be null when only its
// dictionary is at hand. The count, which may be null, is that of the annotations drawn.
CosObj MakePageFormXObject(CosDoc destination, PDPage page, CosObj pageDictionary,
    const PageFormOptions& options = {}, int* annotCount = nullptr);
CosObj MakePageFormXObjectFromDict(CosDoc destination, CosObj pageDictionary);
CosObj MakePageIconFormXObject(
    CosDoc destination, PDPage page, const PageFormOptions& options, int* annotCount = nullptr);

// Whether such a form shows the annotation: it is visible, has an appearance and is no reply.
bool IsAnnotIncludedInPageForm(PDPage page, PDAnnot annotation);

// The content that draws such a form where the page's own content was.
std::string MakeXObjectPlacement(CosObj pageDictionary, const char* xobjectName);

// As the page or its ancestors have them: an empty rectangle and 0 when none does.
FixedRect GetPageBox(CosObj pageDictionary);
int GetPageRotate(CosObj pageDictionary);
