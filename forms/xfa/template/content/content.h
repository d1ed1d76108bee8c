#pragma once

#include "forms/xfa/dom/kinds/text_node.h"

// Whether the peers hear of a new value, and whether a default stays one.
using XFAStoring = XFATextNodeImpl::Setting;
// Raw text comes from data, and is kept as it is even where it is no value of the kind.
enum class XFARaw : bool { no, yes };

// An element that holds one typed value, as its text. Null is not the same as empty: it is
// xsi:nil, or no text at all, here and in every prototype.
class XFAContentImpl : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(29332, XFAProtoableNodeImpl)

    explicit XFAContentImpl(const XFANodeInit& init);

    virtual xqString getValue(); // the null string for null
    // Without any check. The null string makes it null; the empty one is a value.
    virtual void setValue(const xqString& text, XFAStoring how);
    void setValue(const xqString& text) { setValue(text, {}); }
    // By the rules of its kind, which log what they refuse.
    virtual void setValueChecked(const xqString& text, XFARaw raw, XFAStoring how);
    // As a field's raw value is set.
    virtual void setFromText(const xqString& text) { setValueChecked(text, XFARaw::no, {}); }

    bool isNull() override;
    void setNull(bool wantsNull, XFAStoring how = {});
    bool isEmptyValue(); // null, or empty without saying that it is not null
    virtual bool isSameValue(XFAContentImpl& other);
    bool valuesEqual(XFAContentImpl& other); // as texts, of whatever kinds

    xqString toString() const override { return const_cast<XFAContentImpl*>(this)->getShownText(); }
    void appendChildImpl(XFANodeImpl& child, XFAValidate validate) override;
    void insertChildImpl(XFANodeImpl& child, XFANodeImpl& before, XFAValidate validate) override;
    void noteChildRemoved(XFANodeImpl& child) override;
    bool isAttributeEquivalent(XFANodeImpl& other, XFATag tag) override;
    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

protected:
    virtual xqString getShownText() { return getValue(); } // what toString gives
    virtual bool hasSameValue(XFAContentImpl& other); // which is of its class, and as null as it is
    void removeNil();
    void logUnreadable(const xqString& text); // XFAError::valueReplaced

private:
    void noteChildrenChanged(XFANodeImpl& child);

    bool wasStored_ = false; // so that an empty default text is a value, not just something read
};

using XFAContent = xqRef<XFAContentImpl>;

// A null and an empty text differ.
bool IsSameXFAText(const xqString& a, const xqString& b);
// The first so many characters; all for a limit below 1.
xqString LimitXFAText(const xqString& text, std::int32_t limit);

class XFATextImpl final : public XFAContentImpl {
public:
    XFA_CLASS_ID(29346, XFAContentImpl)

    using XFAContentImpl::getText;
    using XFAContentImpl::XFAContentImpl;

    xqString getText(); // cut to "maxChars"

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    bool hasSameValue(XFAContentImpl& other) override;
};

class XFABooleanImpl final : public XFAContentImpl {
public:
    XFA_CLASS_ID(29333, XFAContentImpl)

    using XFAContentImpl::XFAContentImpl;

    bool getBoolean(); // false for an invalid text, which is logged
    void setBoolean(bool isTrue);
    bool isInvalid(); // neither "0" nor "1" nor empty

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    xqString getShownText() override;
    bool hasSameValue(XFAContentImpl& other) override;
};

// Dates and times are kept as the text that they were given.
template <xqClassId id> class XFAMomentImpl final : public XFAContentImpl {
public:
    XFA_CLASS_ID(id, XFAContentImpl)

    using XFAContentImpl::XFAContentImpl;
    const XFAScriptClass& getScriptClass() const override;
};

using XFADateImpl = XFAMomentImpl<29334>;
using XFADateTimeImpl = XFAMomentImpl<29335>;
using XFATimeImpl = XFAMomentImpl<29347>;
extern template class XFAMomentImpl<29334>;
extern template class XFAMomentImpl<29335>;
extern template class XFAMomentImpl<29347>;
