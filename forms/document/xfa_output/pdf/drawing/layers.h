#pragma once

#include "forms/fields/appearance/fonts/system_fonts.h"
#include "forms/xfa/template/queries/display_state.h"

#include <map>

class PDFRDriverBase;

// The layers of a document for what is seen on paper alone, and on the screen alone. Both are made
// when the first is needed.
class PDFLayers {
public:
    explicit PDFLayers(PDFRDriverBase& driver)
        : driver_(driver)
    {
    }
    void forget() { groups_.clear(); }

    // The group of the object that is drawn now; null for one that is on no layer. A document that
    // has layers of its own gets no others: then it is the null object.
    CosObj getCurrentGroup();
    // In a container of that layer; null for an element that is on none.
    HeldContent<ContentElement> wrap(ContentElement element);
    // False, and nothing happens, for an object that is on none.
    bool wrap(HeldContent<PageContent>& content);
    bool attachOC(CosObj annotation);

    void processDocumentLayers(); // takes them out: what they held is shown always

private:
    PDFRDriverBase& driver_;
    std::map<XFAPrintRelevance, CosObj> groups_;
};
