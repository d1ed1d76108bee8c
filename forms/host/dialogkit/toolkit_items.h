#pragma once

#include "pellumo/api/uitcore.h"

// A dialog item as one of its kind. The host has one object behind an item and all its interfaces,
// so these hold one handle, which is null for an item of another kind. They own nothing.

class CUITItem {
public:
    explicit CUITItem(DialogItem item = nullptr)
        : item_(item)
    {
    }

    operator DialogItem() const { return item_; }

private:
    DialogItem item_;
};

class CUITPictureStatic : public CUITItem {
public:
    explicit CUITPictureStatic(DialogItem item = nullptr)
        : CUITItem(UITCORE.getPictureStatic(item))
    {
    }
};

class CUITPicturePushButton : public CUITItem {
public:
    explicit CUITPicturePushButton(DialogItem item = nullptr)
        : CUITItem(UITCORE.getPicturePushButton(item))
    {
    }
};

class CUITList : public CUITItem {
public:
    explicit CUITList(DialogItem item = nullptr)
        : CUITItem(UITCORE.getItemList(item))
    {
    }
};

class CUITMultiColumnListView : public CUITItem {
public:
    explicit CUITMultiColumnListView(DialogItem item = nullptr)
        : CUITItem(UITCORE.getMultiColumnList(item))
    {
    }
};
