#pragma once

#include "forms/engine/markup/markup_attr.h"
#include "forms/engine/markup/markup_in.h"

// A reader that keeps the attributes in force while it goes through a source, and that can read
// languages of control words and groups.
class xqMarkupEngineIn : public xqMarkupIn {
public:
    // What lies in deeper groups is read as if they weren't there.
    static constexpr std::size_t maxGroupDepth = 100;

    xqMarkupEngineIn(const xqString& source, const xqMarkupAttr& table);

    void parse() override;

protected:
    virtual bool applyProperty(MarkupToken id, const xqString& value) = 0; // false when unknown
    virtual bool skipsGroup(MarkupToken) const { return false; } // the rest of the one it is in
    virtual xqMeasurement getDefaultFontSize() const { return {MeasureUnit::point, 12000}; }
    virtual xqString getDefaultTypeface() const { return "Courier"_xq; }
    virtual void beginGroup() { }
    virtual void endGroup() { }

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

private:
    char getByte() const { return index_ < source_.length() ? source_.c_str()[index_] : '\0'; }
    void readGroupContent();
    void readGroup();
    void readControlWord();
    void skipToGroupEnd();

    std::vector<xqTextAttr> attrStack_;
    std::size_t runStart_ = 0;
    std::size_t groupDepth_ = 0;
};
