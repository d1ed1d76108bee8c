/*
 * Lets a person choose between no action and a script for a list box whose selection changes. The
 * script is loaded into a working text, and each change of an item copies that text back and saves
 * it.
 */
#include "forms/tools/dialogs/properties/panels.h"

#include "forms/host/resources/ui_string_ids.h"
#include "forms/tools/dialogs/properties/scripts/script_panel.h"

namespace {

// What a list box does when its selection changes is its Keystroke script.
class CPropsSelection : public CPropsScriptData {
public:
    CPropsSelection()
        : CPropsScriptData({"PPSelection", IDS_TAB_CHANGE, 7100, "PI_Forms_ListSelection"})
    {
    }

private:
    void loadFromWidgets() override
    {
        CPropsScriptData::loadFromWidgets();
        scriptText = scripts.keystroke;
        showMode(!scriptText.isEmpty());
    }

    void onItemChanged(ItemId id) override
    {
        // Ticking rad3 or clearing rad1 means a script, and so does opening the editor.
        showMode(id == "edit"_id || isItemChecked(id) == (id == "rad3"_id));
        // After cancelling, the text is unchanged and saving makes no step.
        if (id == "edit"_id)
            editScript();
        storeScript();
    }

    void showMode(bool hasScript)
    {
        setItemChecked(hasScript ? "rad3"_id : "rad1"_id, true);
        enableItems({"edit"_id, "java"_id}, hasScript);
        if (!hasScript)
            scriptText = {};
        setItemText("java"_id, scriptText);
    }

    void storeScript()
    {
        scripts.keystroke = scriptText;
        saveScripts();
    }
};

}

std::unique_ptr<CFieldPropertyPanel> NewSelectionChangePanel()
{
    return std::make_unique<CPropsSelection>();
}
