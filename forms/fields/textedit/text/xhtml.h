#pragma once

#include "forms/engine/markup/xhtml_in.h"

// Whether the host's own writer of rich text wrote it.
bool HasHostRichTextEnvelope(const xqString& text);

// Reads XHTML that is pasted. For a plain paste, the base attributes bring nothing along that
// belongs to the field they come from.
class PeluTextXHTMLIn final : public xqMarkupXHTMLIn {
public:
    PeluTextXHTMLIn(const xqString& source, const xqTextAttr* baseAttr, bool isPlainPaste);

    void insertText(const xqString& text) override;
    void setBaseTextAttr(const xqTextAttr& attr) override;

private:
    bool isPlainPaste_;
};
