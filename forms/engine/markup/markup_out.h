#pragma once

#include "forms/engine/text/legacy.h"
#include "forms/engine/text/model/markup_sink.h"

// What a stream is written with. Nested streams and expanded fields are walks of their own into the
// same writer, each with its `begin` and `finish`.
class xqMarkupOut : public xqTextMarkupBase {
public:
    virtual void begin() { }
    virtual bool isPlain() const { return false; } // it is told of no attributes

    const xqTextLegacy* getLegacy() const override { return &legacy_; }
    void setLegacy(const xqTextLegacy& legacy) { legacy_ = legacy; }

    void insertText(const xqString&) override { }
    void applyAttr(const xqTextAttr&) override { }
    void insertParagraph(char32_t = 0) override { }
    xqTextField* insertField(const xqTextField&) override { return nullptr; }
    // Writes its content in place.
    void insertRange(const xqTextNestedStream& source, std::size_t start, std::size_t length,
        bool fieldsAsText = false, const xqTextAttr* attr = nullptr) override;

private:
    xqTextLegacy legacy_;
};

// The characters alone, into a string that is emptied first.
class xqMarkupText : public xqMarkupOut {
public:
    explicit xqMarkupText(xqString& output)
        : output_(output)
    {
        output_.clear();
    }

    bool isPlain() const override { return true; }
    void insertText(const xqString& text) override { output_.append(text); }
    void insertParagraph(char32_t mark = 0) override
    {
        output_.appendCodePoint(mark ? mark : U'\n');
    }

private:
    xqString& output_;
};
