#pragma once

#include "forms/document/xfa_output/formfields/drivers/af_driver.h"
#include "pellumo/api/pelu_view.h"

#include <memory>

class XFAFormLayout;
class piDocumentContext;

// Writes the pages of a form into its document, and leaves the person where he was: on the same
// page and in the same field, whatever annotation shows that now.
class XFAPageWriter {
public:
    XFAPageWriter(piDocumentContext& form, std::unique_ptr<AFDriver> driver);
    ~XFAPageWriter();

    // What the layout has changed since the last time. Nothing inside another such pass.
    void write(XFAFormLayout& layout);

private:
    class View;
    static void applyDeferredFocus(void* self);
    void settle();
    void tellOfSurplusPages(bool hasMovedAny, const std::set<std::string>& lostLinks);

    piDocumentContext& form_;
    std::unique_ptr<AFDriver> driver_;
    PDAnnot pendingFocus_{};
    std::optional<FocusRecord> pendingRequest_;
    bool isWriting_ = false;
};

// Somebody has signed the pages that the form was written on: it goes on as one that has always had
// them.
void KeepSignedXFAPages(piDocumentContext& form);

// Whether the pages of the document are those that a form was given when it was opened, now or
// before, and nobody has signed or printed it. They can be written again.
bool HasOwnXFAPages(PDDoc document);

// What "present" says of written pages; it may be null.
void ReadXFAPageOptions(XFANodeImpl* present, RenderOptions& options);
