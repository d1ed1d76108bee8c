#pragma once

#include "forms/engine/text/styles/styles.h"

// Reads markup and hands it to a receiver. Changes of attributes are collected, and reach it only
// when something follows and as far as they change anything. A reader is used once.
class xqMarkupIn {
public:
    xqMarkupIn() = default;
    xqMarkupIn(const xqMarkupIn&) = delete;
    virtual ~xqMarkupIn() = default;

    // The receiver must outlive the reading. The services are for fields that are read.
    virtual void attach(xqTextMarkupBase& receiver, const xqTextServicePair* services = nullptr);
    virtual void parse() = 0;

    virtual void insertText(const xqString& text);
    virtual void setBaseTextAttr(const xqTextAttr& attr);
    virtual void beginSpan() { receiver_->beginSpan(); }
    virtual void endSpan() { receiver_->endSpan(); }

    // Without one, no lists and links are made.
    xqStyleSheet* getStyleSheet() const { return styleSheet_.get(); }
    void setStyleSheet(xqStyleSheet* sheet) { styleSheet_ = sheet; }
    const xqTextLegacy& getLegacy() const { return legacy_; } // the receiver's
    const xqTextServicePair& getServices() const { return services_; }

    void insertParagraph(); // the first one needs no mark
    void insertField(const xqTextField& field);
    void insertRange(const xqTextNestedStream& style, std::size_t start, std::size_t count,
        const xqTextAttr* attr);

protected:
    xqTextMarkupBase& getReceiver() const { return *receiver_; }
    // Unless forced, characters wait as long as no attributes do.
    void flush(bool force);

    std::u32string pendingChars_;
    bool atStart_ = true; // nothing was inserted and no paragraph begun
    xqTextLegacy legacy_;
    xqTextAttr applied_; // what the receiver is known to have

private:
    xqTextAttr pending_;
    xqTextMarkupBase* receiver_ = nullptr;
    xqRef<xqStyleSheet> styleSheet_;
    xqTextServicePair services_;
};
