/*
 * Keeps the one or two item lists of a field and ties them to its value. getItemLists decides
 * which list is shown and which is stored; peeking leaves both as they stand, while the other two
 * modes may give the field its own copies and write the roles down. The lists are joined by
 * position alone, so a text is found in one and read from the other at the same index, and
 * additions and removals must keep them level. Which item is selected isn't kept in the lists: it
 * follows from comparing the field's value with the stored texts, and selecting an item writes
 * that value.
 */
#include "forms/xfa/dom/kinds/generic_node.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/dom/tree/lists.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"

namespace {

bool isShown(XFANodeImpl& items)
{
    // An invisible list counts as shown too, so it is a presence such as hidden that marks a list
    // as merely stored.
    const auto presence = items.getEnum<XFAPresence>(XFATag::presence);
    return presence == XFAPresence::visible || presence == XFAPresence::invisible;
}

void setIfOther(XFANodeImpl& items, XFAEnumeration auto value, XFATag tag)
{
    if (items.getEnumValue(tag) != valueOf(value))
        items.setEnum(value, tag);
}

void copyItems(XFANodeImpl& from, XFANodeImpl& to)
{
    // Appends to what the target holds already, so a caller that wants an exact copy has to empty
    // the target first.
    for (const XFANode& item : from.children().snapshot())
        item->clone(&to, XFADepth::deep);
}

xqString textAt(XFAItemsImpl* items, std::optional<std::size_t> index)
{
    // An absent list, a missing place and a null text give the same empty string; callers can't
    // tell them from an item that is empty.
    const auto text = items && index ? items->getItemText(*index) : std::nullopt;
    return text && !text->isNull() ? *text : xqString::getEmpty();
}

std::optional<std::size_t> asPlace(std::int32_t index)
{
    // A negative index would turn into a huge place when cast, so it becomes no place at all.
    return index < 0 ? std::nullopt : std::optional<std::size_t>(index);
}

// Up to the next comma, and behind that. A backslash takes the next byte as it is.
xqString takeToken(std::string_view text, std::size_t& position)
{
    xqString token = xqString::getEmpty();
    for (; position < text.size() && text[position] != ','; ++position) {
        // With "a\,b,c" the first token is "a,b" and the next is "c". A backslash that ends the
        // text has nothing to protect and is kept.
        if (text[position] == '\\' && position + 1 < text.size())
            ++position;
        token.appendChar(text[position]);
    }
    // Steps over the comma, or one past the end if there was none. setItems needs this difference:
    // a position equal to the length means that the text ended with a comma.
    ++position;
    return token;
}

}

XFAFieldImpl::ItemLists XFAFieldImpl::getItemLists(Items how)
{
    const XFANode held(this);
    const bool peeks = how == Items::peek;
    const auto read = [&](std::size_t occurrence) -> xqRef<XFAItemsImpl> {
        return castObject<XFAItemsImpl>(readElement(
            XFATag::items, occurrence, peeks ? XFARead::peek : XFARead::get, XFACheck::no));
    };
    const auto first = read(0);
    // One that was only made to be read is a copy of the first, perhaps an old one.
    xqRef<XFAItemsImpl> second = castObject<XFAItemsImpl>(peekElement(XFATag::items, 1));
    // Such a list counts as absent, since its items may lag behind the first one's. It is removed
    // only if it hangs on this field, as one found in a prototype isn't this field's to change.
    if (second && second->isDefault(XFAInherit::yes) && !second->haveItemsChanged()) {
        if (!peeks && second->getParent() == this)
            second->remove();
        second = nullptr;
    }
    if (second && !peeks)
        second = read(1);
    // createChildNode fills the new list from the first, so the two have the same length from the
    // start.
    if (!second && how == Items::paired) {
        first->makeNonDefault();
        second = castObject<XFAItemsImpl>(createChildNode(XFATag::items, 1, Attach::yes).get());
    }
    if (!first || !second)
        return {first, first};

    const bool isFirstSaved = first->getFlag(XFATag::save);
    const bool differInSave = isFirstSaved != second->getFlag(XFATag::save);
    const bool differInPresence
        = first->getEnumValue(XFATag::presence) != second->getEnumValue(XFATag::presence);
    const auto other
        = [&](const xqRef<XFAItemsImpl>& one) { return one == first ? second : first; };
    ItemLists lists{first, first};
    // The save flag is asked first: the flagged list is stored and the other one shown.
    if (differInSave)
        lists.display = other(lists.save = isFirstSaved ? first : second);
    // Where the presences differ too, they have the last word on what is shown. If the flagged
    // list is also the visible one and the other is hidden, both roles now fall to the flagged
    // list.
    if (differInPresence)
        lists.display = isShown(*first) ? first : second;
    if (differInPresence && !differInSave)
        lists.save = other(lists.display);
    if (peeks)
        return lists;

    // Both roles on one list means that the attributes contradict each other or say nothing. The
    // shown list then keeps its role and the other becomes the stored one.
    const bool isAmbiguous = lists.display == lists.save;
    if (isAmbiguous)
        lists.save = other(lists.display);
    // Only the attribute that failed to tell the lists apart is written, so that the next reading
    // finds the same roles without this guesswork.
    if (isAmbiguous || !differInSave) {
        setIfOther(*lists.save, XFAFlag::on, XFATag::save);
        setIfOther(*lists.display, XFAFlag::off, XFATag::save);
    }
    if (isAmbiguous || !differInPresence) {
        setIfOther(*lists.save, XFAPresence::hidden, XFATag::presence);
        setIfOther(*lists.display, XFAPresence::visible, XFATag::presence);
    }
    // Lists of unequal length can't be matched by position. The stored texts are given up for the
    // shown ones: three shown against two stored leaves the three shown texts in both.
    if ((isAmbiguous || how == Items::paired)
        && lists.save->getChildCount() != lists.display->getChildCount()) {
        lists.save->removeAllItems();
        copyItems(*lists.display, *lists.save);
    }
    return lists;
}

void XFAFieldImpl::localizeItems(XFARead read)
{
    // Two is as many lists as getItemLists looks at. One that is found but belongs to another
    // parent is fetched again through getElement, to become the field's own.
    for (std::size_t occurrence = 0; occurrence < 2; ++occurrence)
        if (const XFANodeImpl* items = readElement(XFATag::items, occurrence, read, XFACheck::no);
            items && items->getParent() != this)
            getElement(XFATag::items, occurrence);
}

XFATreeList XFAFieldImpl::getNodes()
{
    // Left out during loading, when lists must stay where they are. Afterwards, whoever walks the
    // nodes meets the field's own lists and not those of a prototype.
    if (getModel() && !getModel()->isLoading())
        localizeItems(XFARead::peek);
    return XFAContainerImpl::getNodes();
}

XFANodeImpl::Members XFAFieldImpl::collectProperties(WithDefaults defaults)
{
    if (defaults.all)
        localizeItems(XFARead::peekOrDefault);
    return XFAContainerImpl::collectProperties(defaults);
}

// The second list has the first one's items, and the other role.
XFANode XFAFieldImpl::createChildNode(XFATag tag, std::size_t occurrence, Attach attach)
{
    if (tag != XFATag::items || occurrence != 1)
        return XFAContainerImpl::createChildNode(tag, occurrence, attach);
    XFANode first = getChildByTag(tag, 0);
    // This first list stays detached; it only lends its items and its roles to the second.
    if (!first)
        first = XFAContainerImpl::createChildNode(tag, 0, Attach::no);
    const XFANode second = XFAContainerImpl::createChildNode(tag, occurrence, attach);
    const PeerNotificationMute mute(*second);
    copyItems(*first, *second);
    // Both attributes are turned round: a first list that is visible and not flagged gets a second
    // one that is hidden and flagged.
    second->setEnum(first->getFlag(XFATag::save) ? XFAFlag::off : XFAFlag::on, XFATag::save);
    second->setEnum(isShown(*first) ? XFAPresence::hidden : XFAPresence::visible, XFATag::presence);
    return second;
}

void XFAFieldImpl::clearItems()
{
    const XFANode held(this);
    ItemLists lists;
    {
        // Peers would otherwise hear of the removals one by one. They get a single message below,
        // once the mute has ended. With one list in both roles, the second removal finds it empty.
        const PeerNotificationMute mute(*this);
        lists = getItemLists(Items::own);
        lists.display->removeAllItems();
        lists.save->removeAllItems();
    }
    notifyPeers(XFANotification::childRemoved, "items"_xq, lists.save.get());
}

void XFAFieldImpl::addItem(const xqString& displayText, const std::optional<xqString>& saveText)
{
    // A stored text forces a second list into being, and items added earlier then have their shown
    // text as the stored one. Without it, a lone list stays alone.
    const auto [display, save] = getItemLists(saveText ? Items::paired : Items::own);
    display->addItem(displayText);
    if (save != display)
        save->addItem(saveText.value_or(displayText));
}

bool XFAFieldImpl::setItems(const xqString& list, std::int32_t columns)
{
    const XFANode held(this);
    // Comes before the check of the columns, so that a call refused for too many of them still
    // leaves the field without items.
    clearItems();
    if (columns > 2)
        return false;
    const auto [display, save] = getItemLists(columns == 2 ? Items::paired : Items::own);
    bool isWhole = true;
    for (std::size_t position = 0; position < list.length();) {
        const xqString displayText = takeToken(list, position);
        xqString saveText;
        // "a,1,b," ends with a comma, so the last stored text is there but empty and the row
        // counts as whole. "a,1,b" has none and gives false. In both cases b is stored as "b".
        if (columns == 2 && position <= list.length())
            saveText = takeToken(list, position);
        else if (columns == 2)
            isWhole = false;
        display->addItem(displayText);
        if (save != display)
            save->addItem(saveText.isEmpty() ? displayText : saveText);
    }
    return isWhole;
}

bool XFAFieldImpl::deleteItem(std::int32_t index)
{
    if (index < 0 || index >= getItemCount())
        return false;
    const auto [display, save] = getItemLists(Items::own);
    // Must come before the removal, while the index still leads to the stored text; afterwards a
    // text value would go on naming an item that is gone.
    setItemState(index, false);
    display->removeItem(*asPlace(index));
    if (save != display)
        save->removeItem(*asPlace(index));
    return true;
}

std::int32_t XFAFieldImpl::getItemCount()
{
    const auto display = getItemLists(Items::peek).display;
    return display ? static_cast<std::int32_t>(display->getChildCount()) : 0;
}

xqString XFAFieldImpl::getDisplayItem(std::int32_t index)
{
    return textAt(getItemLists(Items::peek).display.get(), asPlace(index));
}

xqString XFAFieldImpl::getSaveItem(std::int32_t index)
{
    return textAt(getItemLists(Items::peek).save.get(), asPlace(index));
}

xqString XFAFieldImpl::getBoundItem(const xqString& displayText)
{
    const auto [display, save] = getItemLists(Items::peek);
    return textAt(save.get(), display ? display->findItem(displayText) : std::nullopt);
}

std::optional<std::size_t> XFAFieldImpl::findSavedItem(const xqString& value)
{
    const auto save = getItemLists(Items::peek).save;
    if (!save)
        return std::nullopt;
    // An exact match wins over a merely equal value further up the list, and an empty value isn't
    // compared any further.
    if (const auto exact = save->findItem(value); exact || value.isEmpty())
        return exact;
    const XFANodeImpl* content = PeekXFAValueContent(*this);
    // Texts match letter by letter or not at all. For other kinds the values are compared, so that
    // an integer 2 finds an item written "02".
    if (!content || content->getTag() == XFATag::text || content->getTag() == XFATag::exData)
        return std::nullopt;
    std::size_t place = 0;
    for (XFANodeImpl* item : save->children()) {
        if (HoldsXFATextsAlike(content, GetXFANodeText(*item), value))
            return place;
        ++place;
    }
    return std::nullopt;
}

xqString XFAFieldImpl::getItemValue()
{
    const xqString value = getRawValueText();
    if (value.isEmpty())
        return value;
    if (const auto index = findSavedItem(value))
        return getSaveItem(static_cast<std::int32_t>(*index));
    XFANodeImpl* const content = PeekXFAValueContent(*this);
    // Reached by a check button without items, for instance: a boolean's "True" is matched with
    // "1", and "1" is returned.
    for (const auto& unnamed : {getOnValue(), getOffValue(), getNeutralValue()})
        if (unnamed && HoldsXFATextsAlike(content, *unnamed, value))
            return *unnamed;
    return value;
}

xqString XFAFieldImpl::lookupDisplayText(const xqString& saveText)
{
    const auto [display, save] = getItemLists(Items::peek);
    const auto index = findSavedItem(saveText);
    // The stored list may be the longer one, and then its last items have nothing to show.
    if (!index || *index >= display->getChildCount())
        return xqString::getEmpty();
    const xqString text = textAt(display.get(), index);
    const XFANodeImpl* widget = text.isEmpty() ? PeekXFAWidget(*this) : nullptr;
    // Else the stored value would be shown.
    const bool showsBlank = widget && widget->getTag() == XFATag::choiceList
        && !hasCompatibilityFlag(XFACompatibilityFlag::v32Rendering);
    return showsBlank ? xqString::getSpace() : text;
}

std::vector<xqString> XFAFieldImpl::getSelection()
{
    XFANodeImpl* content = PeekXFAValueContent(*this);
    if (auto* exData = castObject<XFAExDataImpl>(content))
        return exData->getValues();
    if (auto* text = castObject<XFATextImpl>(content); text && !text->isNull())
        return {text->getText()};
    // Numbers, dates and booleans go through the item's own spelling, as callers compare the
    // result with stored texts exactly.
    if (const xqString item = getItemValue(); !item.isEmpty())
        return {item};
    return {};
}

bool XFAFieldImpl::getItemState(std::int32_t index)
{
    const xqString item = getSaveItem(index);
    return !item.isEmpty() && std::ranges::count(getSelection(), item) > 0;
}

void XFAFieldImpl::setItemState(std::int32_t index, bool selects)
{
    const XFANode held(this);
    const xqString item = getSaveItem(index);
    const XFANodeImpl* peeked = PeekXFAValueContent(*this);
    if (item.isEmpty() || !peeked || getItemState(index) == selects)
        return;
    // A text holds one value, so selecting replaces whatever was selected before and deselecting
    // leaves null.
    if (peeked->getTag() == XFATag::text)
        return static_cast<XFATextImpl&>(GetXFAValueContent(*this))
            .setValue(selects ? item : xqString());
    if (peeked->getTag() != XFATag::exData)
        return;

    std::vector<xqString> values = getSelection();
    std::erase(values, xqString::getEmpty());
    XFANode content = &GetXFAValueContent(*this);
    // Takes out the last occurrence: of 1, 2, 1 the third goes. It is sure to be found, since the
    // early return lets only a selected item come here to be deselected.
    if (!selects)
        values.erase(std::prev(std::find(values.rbegin(), values.rend(), item).base()));
    else
        values.push_back(item);
    // Several values need XML content in newer forms, so content of another type is replaced
    // before they are written. A single value can stay in what is there.
    if (selects && values.size() > 1 && !hasCompatibilityFlag(XFACompatibilityFlag::v32Scripting)
        && content->getText(XFATag::contentType) != "text/xml") {
        // Nobody is to see the selection gone in between.
        const PeerNotificationMute mute(*this);
        content = static_cast<XFAValueImpl*>(content->getParent())->replaceContent(XFATag::exData);
        content->setText("text/xml"_xq, XFATag::contentType);
    }
    static_cast<XFAExDataImpl&>(*content).setValues(values);
}

bool XFAFieldImpl::isItemSelectedByText(const xqString& text, bool isDisplayText)
{
    const auto [display, save] = getItemLists(Items::peek);
    const auto index = display ? (isDisplayText ? display : save)->findItem(text) : std::nullopt;
    return index && getItemState(static_cast<std::int32_t>(*index));
}

std::int32_t XFAFieldImpl::getSelectedIndex()
{
    const auto save = getItemLists(Items::peek).save;
    std::optional<std::size_t> first;
    // The lowest place wins, not the value that was selected first: "c" and "a" out of a, b, c
    // give 0. Values that name no item are passed over.
    for (const xqString& value : save ? getSelection() : std::vector<xqString>())
        if (const auto index = save->findItem(value); index && (!first || *index < *first))
            first = index;
    return first ? static_cast<std::int32_t>(*first) : -1;
}

void XFAFieldImpl::setSelectedIndex(std::int32_t index)
{
    // An item whose stored text is empty can't be told from a missing one, so choosing it makes
    // the field null as well.
    if (const xqString item = getSaveItem(index); !item.isEmpty())
        setRawValue(item);
    else
        setNull(true);
}
