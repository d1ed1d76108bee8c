#pragma once

#include "forms/engine/base/xq_string.h"

class xqTextAttr;
class xqTextEmbed;
class xqTextField;
class xqTextLegacy;
class xqTextNestedStream;

// Takes rich text piece by piece: a position puts it into its stream, a writer makes markup of it.
// Whatever it keeps, it copies.
class xqTextMarkupBase {
public:
    virtual ~xqTextMarkupBase() = default;

    virtual void insertText(const xqString& text) = 0;
    virtual void applyAttr(const xqTextAttr& attr) = 0; // for what follows
    virtual void insertParagraph(char32_t mark = 0) = 0; // the character that the mark reads as
    virtual void insertParagraphWith(char32_t mark) { insertParagraph(mark); }
    virtual void insertEmbed(const xqTextEmbed&, bool /* fieldsAsText */) { }
    virtual xqTextField* insertField(const xqTextField& field) = 0; // its copy, if it makes one
    // A part of a style, with the attributes that belong to the style itself.
    virtual void insertRange(const xqTextNestedStream& source, std::size_t start,
        std::size_t length, bool flag = false, const xqTextAttr* attr = nullptr)
        = 0;

    virtual void beginSpan() { }
    virtual void endSpan() { }
    virtual bool forceParagraph() const { return false; } // a mark before the first one too
    virtual const xqTextLegacy* getLegacy() const = 0; // may be null
    virtual void finish() { }
    virtual bool insertsInPlace() const { return false; }
    virtual void setInsertsInPlace(bool) { }
};
