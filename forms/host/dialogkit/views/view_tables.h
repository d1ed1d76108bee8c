/*
 * Defines one accessor function for each kind of view, through which the wrapper classes reach the
 * host's routines. Each accessor tests a table object, asks PeluViewUserInterface for the routines
 * if it is still empty, and returns the object by reference. That interface therefore has to be
 * ready before the first accessor is called.
 */
#pragma once

#include "pellumo/api/views.h"

// The table of each kind of view, which is fetched when it is first needed and then kept.

#define VIEW_TABLE(function, table, getter)                                                        \
    inline const table##Table& function()                                                          \
    {                                                                                              \
        if (!table)                                                                                \
            table.routines = PeluViewUserInterface.getter();                                       \
        return table;                                                                              \
    }
// This line becomes viewProcs(), which fills the object ViewProcs of type ViewProcsTable from
// getViewProcs(). The second argument serves as both the object's name and the stem of its type,
// so a new kind of view needs both declared before it is listed here. If a getter yields nothing,
// the object still tests empty and the next call asks again.
VIEW_TABLE(viewProcs, ViewProcs, getViewProcs)
VIEW_TABLE(containerProcs, ContainerViewProcs, getContainerViewProcs)
VIEW_TABLE(tableContainerProcs, TableContainerViewProcs, getTableContainerViewProcs)
VIEW_TABLE(scrollProcs, ScrollViewProcs, getScrollViewProcs)
VIEW_TABLE(flipContainerProcs, FlipContainerProcs, getFlipContainerProcs)
VIEW_TABLE(notifyProcs, NotifyViewProcs, getNotifyViewProcs)
VIEW_TABLE(lineStyleProcs, LineStyleSelectViewProcs, getLineStyleSelectViewProcs)
VIEW_TABLE(lineWeightProcs, LineWeightSelectViewProcs, getLineWeightSelectViewProcs)
VIEW_TABLE(colorSelectProcs, ColorSelectViewProcs, getColorSelectViewProcs)
VIEW_TABLE(textAlignProcs, TextAlignSelectProcs, getTextAlignSelectTable)
VIEW_TABLE(popupButtonProcs, PopupButtonViewProcs, getPopupButtonViewProcs)
VIEW_TABLE(propertyButtonProcs, PropertyButtonViewProcs, getPropertyButtonViewProcs)
VIEW_TABLE(textEditProcs, TextEditViewProcs, getTextEditViewProcs)
VIEW_TABLE(checkBoxProcs, CheckBoxViewProcs, getCheckBoxViewProcs)
VIEW_TABLE(comboBoxProcs, ComboBoxViewProcs, getComboBoxViewProcs)
VIEW_TABLE(dateTimeProcs, DateTimeViewProcs, getDateTimeViewProcs)
VIEW_TABLE(staticTextProcs, StaticTextViewProcs, getStaticTextViewProcs)
VIEW_TABLE(staticIconProcs, StaticIconViewProcs, getStaticIconViewProcs)
VIEW_TABLE(gapProcs, GapViewProcs, getGapViewProcs)
VIEW_TABLE(customDrawProcs, CustomDrawViewProcs, getCustomDrawViewProcs)
VIEW_TABLE(treeProcs, TreeView, getTreeViewProcs)
#undef VIEW_TABLE
