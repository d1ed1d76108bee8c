#pragma once

#include "forms/engine/markup/markup_attr.h"
#include "forms/engine/text/styles/styles.h"

// Reads markup and hands it to a receiver. It keeps the attributes in force while it goes through a
// source; changes of them are collected, and reach the receiver only when something follows and as
// far as they change anything. By itself it reads languages of control words and groups. A reader
// is used once.
class xqMarkupIn {
public:
    // What lies in deeper groups is read as if they weren't there.
    static constexpr std::size_t maxGroupDepth = 100;

    xqMarkupIn(const xqString& source, const xqMarkupAttr& table);
    xqMarkupIn(const xqMarkupIn&) = delete;
    virtual ~xqMarkupIn() = default;

    // The receiver must outlive the reading. The services are for fields that are read.
    void attach(xqTextMarkupBase& receiver, const xqTextServicePair* services = nullptr);
    virtual void parse();

    virtual void insertText(const xqString& text);
    virtual void setBaseTextAttr(const xqTextAttr& attr);
    void beginSpan() { receiver_->beginSpan(); }
    void endSpan() { receiver_->endSpan(); }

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
    virtual bool applyProperty(MarkupToken id, const xqString& value) = 0; // false when unknown
    virtual bool skipsGroup(MarkupToken) const { return false; } // the rest of the one it is in
    static xqMeasurement getDefaultFontSize() { return {MeasureUnit::point, 12000}; }
    virtual xqString getDefaultTypeface() const { return "Courier"_xq; }
    virtual void beginGroup() { }
    virtual void endGroup() { }

    xqTextMarkupBase& getReceiver() const { return *receiver_; }
    // Unless forced, characters wait as long as no attributes do.
    void flush(bool force);

    void resetCurrentAttr();
    void applyCurrentAttr();
    void pushAttr() { attrStack_.push_back(current_); }
    void popAttr(); // paragraph attributes stay as they are until they are applied
    void flushTextRun();

    const xqString source_;
    const xqMarkupAttr& table_;
    std::size_t index_ = 0; // the byte being read; `applyProperty` may move it
    xqTextAttr current_;
    xqTextAttr baseAttr_;
    TabAlignment tabAlignment_ = TabAlignment::left; // of the next stop
    std::u32string pendingChars_;
    bool atStart_ = true; // nothing was inserted and no paragraph begun
    xqTextLegacy legacy_;
    xqTextAttr applied_; // what the receiver is known to have

private:
    char getByte() const { return index_ < source_.length() ? source_.c_str()[index_] : '\0'; }
    void readGroupContent();
    void readGroup();
    void readControlWord();
    void skipToGroupEnd();

    xqTextAttr pending_;
    xqTextMarkupBase* receiver_ = nullptr;
    xqRef<xqStyleSheet> styleSheet_;
    xqTextServicePair services_;
    std::vector<xqTextAttr> attrStack_;
    std::size_t runStart_ = 0;
    std::size_t groupDepth_ = 0;
};
