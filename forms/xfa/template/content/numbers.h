#pragma once

#include "forms/xfa/template/content/content.h"

// Text that is no number is logged (XFAError::invalidNumber) and not stored, unless it is raw.
// Older forms make null or 0 of it.

// What getNumber gives for such text.
enum class XFABadText : bool { zero, notANumber };

// All digits of a decimal or a float that has more than a double keeps, without zeros at the end;
// else nothing.
std::optional<xqString> GetXFALongNumber(XFAContentImpl& number);

// Whether content of that kind holds both texts as one value: for a number "02" is 2, and a boolean
// reads "True" where its form writes "1".
bool HoldsXFATextsAlike(const XFANodeImpl* content, const xqString& a, const xqString& b);

bool IsXFANumeric(const XFANodeImpl* content); // a decimal, a float or an integer
// Whether such content can make a number of the text, which is not empty.
bool IsXFANumber(const XFANodeImpl& content, const xqString& text);
// Whether a text, which is not empty, is logged and leaves the content as it is.
bool RefusesXFANumber(XFAContentImpl& content, const xqString& text);

// "1.5" for "01.50"; nothing for what is no plain number. That of 0 is empty.
std::optional<std::string_view> WithoutOuterZeros(std::string_view number);

class XFADecimalImpl final : public XFAContentImpl {
public:
    XFA_CLASS_ID(29336, XFAContentImpl)

    using XFAContentImpl::XFAContentImpl;

    // Cut to "fracDigits"; null for no text, and for more digits than "leadDigits".
    xqString getCanonicalText();
    double getNumber(XFABadText bad = XFABadText::zero);
    bool exceedsDigitLimits(); // or is no number at all
    void setNumber(double value, XFARaw raw = XFARaw::no, XFAStoring how = {});
    void setValueChecked(const xqString& text, XFARaw raw, XFAStoring how) override;
    bool hasRoomFor(const xqString& number); // by "leadDigits"

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    void storeNumber(const xqString& text, XFARaw raw, XFAStoring how);
    xqString getShownText() override { return getCanonicalText(); }
    bool hasSameValue(XFAContentImpl& other) override;
};

class XFAFloatImpl final : public XFAContentImpl {
public:
    XFA_CLASS_ID(29338, XFAContentImpl)

    using XFAContentImpl::XFAContentImpl;

    double getNumber(XFABadText bad = XFABadText::zero);
    bool isInvalid();
    void setNumber(double value, XFAStoring how = {}); // with eight decimals
    void setValueChecked(const xqString& text, XFARaw raw, XFAStoring how) override;

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    xqString getShownText() override;
    bool hasSameValue(XFAContentImpl& other) override;
};

class XFAIntegerImpl final : public XFAContentImpl {
public:
    XFA_CLASS_ID(29340, XFAContentImpl)

    using XFAContentImpl::getInteger;
    using XFAContentImpl::XFAContentImpl;

    std::int32_t getInteger(); // 0 for an invalid text, which is logged
    bool isInvalid();
    void setInteger(std::int32_t value);
    void setValueText(const xqString& text, XFARaw raw);
    void setFromText(const xqString& text) override { setValueText(text, XFARaw::no); }

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    xqString getShownText() override;
    bool hasSameValue(XFAContentImpl& other) override;
};
