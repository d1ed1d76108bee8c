#pragma once

#include "forms/document/xfa_form/document_context.h"
#include "pellumo/api/paper_pages.h"

#include <memory>
#include <vector>

class TOQDriver;

// The pages of a signed form stay as they are, and so do the texts on them that show what fields
// say, and fields that would grow. Whether they are printed as the form is now, with further pages
// where it needs them: nobody else may have drawn on those that are there, and what is signed stays
// on its page. False for every other form.
bool IsXFAPrintedAnew(piDocumentContext& form);

// While it lives, such a form is printed so.
class XFAPaperPages {
public:
    explicit XFAPaperPages(const xqRef<piDocumentContext>& form); // may be null
    ~XFAPaperPages();
    XFAPaperPages(const XFAPaperPages&) = delete;

private:
    static bool draw(
        PDPage page, std::int32_t further, TOQPortRecord* port, const FixedRect* part, void* self);
    static bool place(PDAnnot annotation, FixedRect* rect, void* self);

    xqRef<piDocumentContext> form_;
    std::vector<CosObj> pages_; // by the laid-out page that each shows
    std::unique_ptr<TOQDriver> driver_; // null when the form is printed as it is
    PaperPages record_{};
};
