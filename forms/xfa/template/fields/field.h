#pragma once

#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/content/items.h"

// "field". Its value has three views: raw, as data has it; formatted, as the page shows it; and the
// text that a person edits. Reading changes nothing, and writing changes no prototype.
class XFAFieldImpl : public XFAContainerImpl {
public:
    XFA_CLASS_ID(31814, XFAContainerImpl)

    using XFAContainerImpl::XFAContainerImpl;

    // The value, of the content's kind; text where that is invalid, and null for none.
    XFAScriptValue getRawValue();
    xqString getRawValueText(); // the null string for null
    // The item that the value stands for, as the form writes it: a number has lost the zero of
    // "02", and a boolean reads "True". The raw value where it is none.
    xqString getItemValue();
    void setRawValue(const xqString& text); // XFAError::notApplicable for a shape
    virtual void setNull(bool isNull, bool notifies = true);
    // A text that no picture reads is taken for a raw value.
    xqString getFormattedValue();
    void setFormattedValue(const xqString& text);
    xqString getEditValue(); // logs what would be raised
    void setEditValue(const xqString& text);
    bool passesValidatePicture();

    // What a check button stands for; nothing for other fields, and without such an item. One that
    // names none at all, and is in no group, has 1, 0 and 2.
    std::optional<xqString> getOnValue() { return getCheckButtonValue(0); }
    std::optional<xqString> getOffValue() { return getCheckButtonValue(1); }
    std::optional<xqString> getNeutralValue() { return getCheckButtonValue(2); }
    bool isOn(); // another field is on when it has a value
    void setOn(bool isOn);

    // The items that are shown and those that are stored, which may be one list.
    struct ItemLists {
        xqRef<XFAItemsImpl> display;
        xqRef<XFAItemsImpl> save;
    };
    enum class Items {
        peek, // as they stand, to be read: both are null for a field without any
        own, // the field's own, with their roles written down
        paired, // and two, of the same length
    };
    ItemLists getItemLists(Items how);

    std::int32_t getItemCount();
    // Empty where there is no such item.
    xqString getDisplayItem(std::int32_t index);
    xqString getSaveItem(std::int32_t index);
    xqString getBoundItem(const xqString& displayText);
    xqString lookupDisplayText(const xqString& saveText);

    void clearItems();
    void addItem(const xqString& displayText, const std::optional<xqString>& saveText = {});
    // "a,b", or with two columns "a,1,b,2". False for more columns, and for a row that is cut.
    bool setItems(const xqString& list, std::int32_t columns = 1);
    bool deleteItem(std::int32_t index);

    bool getItemState(std::int32_t index);
    void setItemState(std::int32_t index, bool selects);
    bool isItemSelectedByText(const xqString& text, bool isDisplayText);
    std::int32_t getSelectedIndex(); // -1 for none
    void setSelectedIndex(std::int32_t index); // null for what is no item

    XFANodeImpl* findParentSubform();

    bool canGrowWidth() override;
    bool isWidthGrowable() override;
    bool isHeightGrowable() override;
    bool supportsConnect() override { return true; }
    bool isProperty() const override; // its group hears of its changes
    xqRef<XFATreeListImpl> getNodes() override;
    Members collectProperties(WithDefaults defaults) override;
    XFANode createChildNode(XFATag tag, std::size_t occurrence, Attach attach) override;
    XFAAttribute readAttribute(XFATag tag, XFARead read, XFACheck check) override
    {
        return readWithLocale(tag, read, check);
    }
    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    bool isChoiceWithout(XFATag size);
    std::optional<xqString> getCheckButtonValue(std::size_t which);
    std::optional<std::size_t> findSavedItem(const xqString& value);
    void localizeItems(XFARead read);
    std::vector<xqString> getSelection();
};

using XFAField = xqRef<XFAFieldImpl>;

// Null for none, and for any other node.
inline XFAFieldImpl* AsXFAField(const XFANode& node)
{
    return castObject<XFAFieldImpl>(node.get());
}

// Whether the box of a document that shows a check button can be called as this is when it is on:
// names aren't empty, and "Off" is what each is when it is off.
inline bool CanNameXFABox(const xqString& onValue)
{
    return !onValue.isEmpty() && onValue != "Off"_xq;
}
