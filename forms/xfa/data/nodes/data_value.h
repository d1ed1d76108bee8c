#pragma once

#include "forms/engine/locale/fallback_list.h"
#include "forms/xfa/data/nodes/data_node.h"

// A value: that of an element, of an attribute (metadata), or a nameless piece of text between
// elements. It is kept in the XML alone, and read and written there each time.
class XFADataValueImpl final : public XFADataNodeImpl {
public:
    XFA_CLASS_ID(29186, XFANodeImpl)

    explicit XFADataValueImpl(const XFANodeInit& init); // whatever tag it has
    ~XFADataValueImpl() override;

    enum class Notify : bool { no, yes };
    enum class NullCheck : bool { no, yes }; // with it, a null value is empty whatever it holds

    // Through the picture. One with values inside gives theirs, joined.
    xqString getValue(NullCheck check = NullCheck::yes);
    void setValue(const xqString& text, Notify notify = Notify::yes);
    void clearValue() { setValue(xqString::getEmpty()); }
    bool isNull() override;
    void setNull(bool isNull, Notify notify = Notify::yes);
    XFANullType getNullType() const { return getDescribedNullType().value_or(XFANullType::empty); }

    // How the XML has the value; without a locale, the node's own holds. Another picture than the
    // one that it has raises XFAError::secondPictureClause.
    void setPicture(
        const xqString& picture, const std::optional<xqLocaleFallbackList>& locale, bool isForText);
    xqString parseWithPicture(const xqString& stored);
    xqString formatWithPicture(const xqString& value);

    bool isMetadata() const;
    xqString getContains() const { return isMetadata() ? "metaData"_xq : "data"_xq; }
    void setContains(const xqString& contains);
    xqString getContentType() const;
    // XFAError::contentTypeNeedsElement unless it is an element.
    void setContentType(const xqString& type);
    bool isRichText() const;
    xqString getHref() const;
    xqNodeImpl* findXHTMLRoot() const; // null when there is none
    // The element's only text, which has no node of its own; null when there is no such text.
    xqNodeImpl* getValueNode() const;

    void noteChildAdded(XFANodeImpl& child) override;
    void noteChildRemoved(XFANodeImpl& child) override;
    void setName(xqAtom name) override { renameXML(name); }
    XFATreeImpl* createChildByName(bool isLeaf, xqAtom name) override;
    using XFANodeImpl::clone;
    XFANode clone(XFANodeImpl* parent, XFADepth depth) override;
    void loadXML(
        xqStreamFile& stream, bool ignoresRoot, XFALoadMode mode = XFALoadMode::append) override;
    void clearNullState() override; // XML has been loaded into it
    void setMarked(bool isMarked) override;
    void makeNonDefault(XFADepth depth = XFADepth::shallow) override;
    bool isProperty() const override;
    XFAPropertyType getPropertyType(XFATag tag) override;
    void prepareSave(bool forScript) override;
    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    struct Picture;

    xqString readText();
    void writeText(const xqString& text);
    void storeValue(const xqString& text);
    std::optional<bool> getStatedNull(); // nothing where the text decides
    void forgetNull();
    void clearNull();
    void endNullAround();
    void setNullState(bool isNull);
    template <class Change> void change(Notify notify, const Change& change);
    void adoptLooseText();
    void convertToData();
    void convertToMetadata();

    std::optional<bool> isNull_; // as it was last set, until anything is written
    std::unique_ptr<Picture> picture_;
};

using XFADataValue = xqRef<XFADataValueImpl>;
