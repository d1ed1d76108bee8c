#pragma once

#include "forms/tools/dialogs/properties/scripts/script_panel.h"

#include <memory>

// The categories of the Format tab.

enum class FormatCategory { general, number, percent, date, time, special, custom, secureMasked };
inline constexpr std::int32_t formatCategoryCount = 8;

// By the category of FieldScripts; general for one that is unknown.
FormatCategory FindFormatCategory(Atom category);

struct FormatStrings {
    std::int32_t name;
    std::int32_t description;
    std::int32_t groupTitle;
};
FormatStrings GetFormatStrings(FormatCategory category);

// What the categories may use of their tab.
class CFormatTab : public CPropsScriptData {
public:
    using CPropsScriptData::CPropsScriptData;

    using CFieldPropertyPanel::Edit;
    using CFieldPropertyPanel::enableItem;
    using CFieldPropertyPanel::getItem;
    using CFieldPropertyPanel::getItemText;
    using CFieldPropertyPanel::getSelectedListIndex;
    using CFieldPropertyPanel::isItemChecked;
    using CFieldPropertyPanel::selectListEntry;
    using CFieldPropertyPanel::setItemChecked;
    using CFieldPropertyPanel::setItemText;
    using CPropsScriptData::editScript;
    using CPropsScriptData::scripts;
};

struct FormatSample {
    CAS::Text text;
    bool isRed = false;
};

// Turns the tab's Format and Keystroke scripts into its items, and back. A setting that no item can
// show stays until its item is changed.
class CFormatType {
public:
    explicit CFormatType(CFormatTab& tab)
        : tab(tab)
    {
    }
    virtual ~CFormatType() = default;

    virtual std::vector<ItemId> getItemIds() const { return {}; } // those to be shown now
    virtual void load() { }
    // Takes what the person has changed. Whether the scripts are to be written.
    virtual bool onItemChanged(ItemId) { return true; }
    virtual void apply() { }
    // What else that change does to the widget; null for nothing.
    virtual CFormatTab::Edit getSideEffect(ItemId) const { return nullptr; }
    // Runs scripts, which have to be on.
    virtual FormatSample makeSample() const { return {}; }

protected:
    CFormatTab& tab;
};

std::unique_ptr<CFormatType> NewFormatType(FormatCategory category, CFormatTab& tab);
