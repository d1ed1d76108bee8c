#pragma once

#include "forms/xfa/dom/node/node_ref.h"
#include "pellumo/api/types.h"

#include <memory>
#include <optional>
#include <string>
#include <unordered_map>

class XFABarcodeResolver;
class XFAClientManager;
class XFAFormLayout;
class XFAImageService;
class XFATraversalOrder;
class piDocumentContext;
class piXFAAccessibilityTagger;
class xqExFull;
struct XFAKnownPages;

// Lays out the form, and shows the result: as pages and fields that are written into the document,
// or live.
class XFAFormRendering {
public:
    explicit XFAFormRendering(piDocumentContext& form);
    ~XFAFormRendering();

    // Makes what is missing of the layout, its services and the drivers.
    void setupRendering();
    void close(); // before the document goes
    XFAFormLayout* getLayout() const; // null until it is set up
    XFATraversalOrder* getTraversalOrder() const; // likewise
    XFAImageService* getImageService() const; // may be null
    const XFABarcodeResolver* getBarcodeResolver() const; // may be null

    // Nothing without a layout.
    void requestRelayout(bool isFull, bool isForced);
    void renderIntoZazoForm();
    XFAKnownPages& getKnownPages() const;
    // All that is due: merging, laying out, writing pages. Nothing inside another such pass.
    void regenerate(bool reportsErrors);
    bool needsRegeneration() const;
    void rerender(); // whatever is due; nothing while the form is being laid out
    bool isEnabled = true;
    bool isSigning = false; // and the pages stay as they are
    bool hasFailed = false; // and isn't tried again
    // Tells the person. Where a language is missing, it is offered, and the form is not shown any
    // more.
    void reportFailure(const xqExFull& error);
    bool arePagesOutOfDate = true;

    // What assistive technology learns of the pages. Null until somebody listens.
    piXFAAccessibilityTagger* getAccessibility() const;
    void refreshAccessibility(); // when they may have changed, or the document came to the front

    // For a save.
    void writeChangedPages(); // which else waits until there is time
    // How its file is to be packed, as the form's configuration has it, in the host's flags.
    std::uint32_t packingFlags = 1;
    // The pages of a live form that was signed as it looked then: a file shows them, and afterwards
    // they are live again. Nothing for any other form.
    void showPagesForSave();
    void endPagesForSave();
    CosObj notice = nullptr; // what a file gets in place of live pages, once it was made
    void embedLayoutFonts();
    bool checkSignedFormRendering() const;

    // A form whose pages are drawn live. All answer false, or null, for any other.
    bool refreshRenderingHelper();
    bool rerenderWithHelper();
    void setRenderingHelperEnabled(bool enabled);
    XFAClientManager* getClientManager() const;
    bool isDisplayEnabled() const;
    void endFieldEditing();
    void detachDisplayView();
    // The annotation and page of a link in a draw's text: the first, or another one from 0.
    bool findDrawAnnot(
        XFANodeImpl& draw, CosObj& annotation, std::int32_t& page, std::size_t index = 0) const;
    struct LinkPlace {
        XFANode draw; // null for what is no such link
        std::size_t index = 0;
    };
    LinkPlace findDrawOfLink(PDAnnot annotation) const;

private:
    void prepareWritingAgain();
    struct State;
    void listLinks() const;

    piDocumentContext& form_;
    std::unique_ptr<State> state_;
    // The links of draws, by their names; listed when one is first asked for, until the pages are
    // written.
    struct Link {
        CosObj annotation;
        std::int32_t page;
    };
    mutable std::optional<std::unordered_map<std::string, Link>> links_;
};
