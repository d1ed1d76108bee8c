#pragma once

#include "forms/fields/base/script_record.h"
#include "forms/fields/dialogs/select_fields_dialog.h"
#include "forms/tools/dialogs/properties/field_property_panel.h"
#include "forms/util/strings/form_string.h"

// A tab that edits scripts of the first widget's field. Such tabs share the ids of their items:
// rad1 to rad4 for their modes; pop1; tex1 and tex2; flds shows the fields and pick chooses them;
// java and jav2 show the scripts, edit and edi1 open them; yes2 and yes3 are labels. A resource
// calls those absent that it lacks.
class CPropsScriptData : public CFieldPropertyPanel {
public:
    using CFieldPropertyPanel::CFieldPropertyPanel;

protected:
    void initItems() override;
    // Reads the scripts, and forgets the texts and fields of the former widget.
    void loadFromWidgets() override;

    bool loadScripts(); // false after a host error
    // Writes the scripts, and runs the edit in the same step of undo. There is no step when the
    // field has these scripts and there is no edit. False without a field or after a host error.
    bool saveScripts(const Edit& edit = nullptr, bool withUndo = true);

    // The names among `fieldNames` that the document has. An alert names each of the others.
    std::vector<FormString> getExistingFieldNames();
    // The same as arguments of a call; false when there are none.
    bool appendQuotedFieldNames(CAS::Text& script);
    // The list that is the second argument of a call: f("x", new Array("a", "b")), or with
    // ["a", "b"] or "a, b".
    void loadFieldNamesFromScript(const CAS::Text& script);
    void showFieldNames();
    // False when the person cancelled.
    bool pickFields(CPropsSelFieldsDialog::Mode mode, std::int32_t title, std::int32_t prompt,
        bool terminalOnly);

    // These let the person edit a text and show it afterwards. False when he cancelled.
    bool editScript() { return editScript(scriptText, "java"_id, true); }
    bool editSimplifiedNotation() { return editScript(simplifiedNotation, "jav2"_id, false); }
    bool editScript(CAS::Text& script, ItemId shownIn, bool modal);

    FieldScripts scripts;
    std::vector<FormString> fieldNames;
    CAS::Text scriptText;
    CAS::Text simplifiedNotation;
};
