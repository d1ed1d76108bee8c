/*
 * Declares the items that put one stream inside another. The base class owns the held stream and
 * does the work common to both kinds, such as services, break search and display. A field item
 * stands for one character whatever it shows, while a style item is as long as its stream and must
 * be kept in step with it. Virtual getters tell the rest of the model which kind it has.
 */
#pragma once

#include "forms/engine/text/model/items.h"
#include "forms/engine/text/styles/text_field.h"

// An item that owns a stream, which no other one shares.
class xqTextStrStreamHolder : public xqTextStrItem {
public:
    ~xqTextStrStreamHolder() override;

    xqTextStream* getHeldStream() const override { return held_.get(); }
    void setServices(const xqTextServicePair& services) override;
    void setLegacy(const xqTextLegacy& legacy) override { held_->setLegacy(legacy); }
    bool findHardBreak(
        std::size_t offset, std::size_t& distance, xqTextPosnBase& out) const override;
    bool addToDisplay(const xqTextPosnBase& from, const xqTextPosnBase& to,
        xqTextDispLineBuilder& builder) const override;

protected:
    xqTextStrStreamHolder(
        TextItemKind kind, std::size_t count, xqRef<xqTextChildStream> held, xqTextAttrRef attr);

private:
    // Decides in display and break search whether the reserve stands in for the held items;
    // without a field it is false.
    bool keepsRoom() const { return getField() && getField()->keepsRoom(); }

    xqRef<xqTextChildStream> held_;
};

class xqTextStrField final : public xqTextStrStreamHolder {
public:
    xqTextStrField(const xqTextField& model, xqTextAttrRef attr);

    // The cast holds because the constructor passes a clone of a field to the base.
    xqTextField* getField() const override { return static_cast<xqTextField*>(getHeldStream()); }
    bool isEqual(const xqTextStrItem& other) const override;
    // The range is ignored, as a field can't be split.
    xqRef<xqTextStrItem> cloneRange(std::size_t, std::size_t) const override;
    void write(xqTextMarkupBase& sink, std::size_t, std::size_t, bool fieldsAsText) const override;
};

class xqTextStrNestedStream final : public xqTextStrStreamHolder {
public:
    // The style's own attributes are those of its element in markup; they may be null.
    xqTextStrNestedStream(
        const xqRef<xqTextNestedStream>& style, xqTextAttrRef attr, xqTextAttrRef styleAttr);
    ~xqTextStrNestedStream() override;

    xqTextNestedStream* getNestedStream() const override
    {
        return static_cast<xqTextNestedStream*>(getHeldStream());
    }
    // Needed after the held stream changes its length, since the count is otherwise taken just
    // once, in the constructor. If 2 characters are added to a style of 5, the item stays at 5
    // until this sets it to 7.
    void updateCount() { setCount(getHeldStream()->getCharCount()); }

    TextItemKind getKind(std::size_t offset, char32_t& character) const override;
    const xqTextAttr* getAttr() const override;
    bool isEqual(const xqTextStrItem& other) const override;
    bool sameAttrs(const xqTextStrItem& other) const override;
    xqRef<xqTextStrItem> cloneRange(std::size_t from, std::size_t count) const override;
    void setServices(const xqTextServicePair& services) override;
    void onPlaced() override;
    void write(xqTextMarkupBase& sink, std::size_t from, std::size_t count,
        bool fieldsAsText) const override;

private:
    // When null, getAttr falls back to the stored attributes.
    xqTextAttrRef styleAttr_;
    // Set by the first onPlaced and not cleared again; it pairs onAttach with the onDetach in the
    // destructor.
    bool wasPlaced_ = false;
};
