#pragma once

#include "forms/appearance/text/text_edit_attrs.h"
#include "forms/engine/base/xq_string.h"
#include "forms/engine/text/attr/text_attr.h"

// A rich text of the engine on its own, in the fonts of a document.
class PeluTextHandler {
public:
    explicit PeluTextHandler(PDDoc document);

    // With `keepFontStyle` the text keeps the fonts that it names.
    void applyStyle(const TextEditAttrs& style, bool keepFontStyle);
    void setText(const xqString& xhtml);
    xqString getXHTML() const;

    enum Part { firstParagraph, lastParagraph, wholeText };
    xqTextAttr getAttributes(Part part) const; // that all of it has
    void applyAttributes(Part part, const xqTextAttr& attributes);

private:
    xqString text_;
};
