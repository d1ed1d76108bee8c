#pragma once

#include "forms/host/values/text.h"

#include <memory>

class PeluTextEditor;
class PeluTextHandler;
struct TextEditAttrs;

// A rich text in the fonts of a document that is changed without being shown. Indices count
// characters and paragraph breaks.
class DocumentTextEditor {
public:
    explicit DocumentTextEditor(PDDoc document);
    ~DocumentTextEditor();

    void setText(const TextEditAttrs& style, const CAS::Text& text); // XHTML, or plain text
    CAS::Text getText() const; // lines end with "\r"
    CAS::Text getXML() const;
    CAS::Text getOwnXML() const; // without what the style of setText says already
    void replaceRange(const CAS::Text& text, std::uint32_t start, std::uint32_t end);

private:
    std::unique_ptr<PeluTextHandler> handler_;
    std::unique_ptr<PeluTextEditor> editor_;
};

std::unique_ptr<DocumentTextEditor> CreateDocumentTextEditor(PDDoc document);
