/*
 * Remembers the scripts and list items of the fields, and the scripts of the document, and later
 * reports which of them an import has changed. The constructor and noteChanges both use
 * readFields, so the two states are gathered in the same way and can be compared directly. The
 * object must exist before the import begins.
 */
#include "forms/document/formdata/import/brought_scripts.h"

#include "forms/document/formdata/form_scripts.h"
#include "forms/document/formdata/import/misfits.h"
#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/tree/field_tree.h"
#include "pellumo/api/pd_model.h"

FormBeforeImport::FormBeforeImport(PDDoc document)
    : document_{document}
    , fields_{readFields(document)}
    , ofDocument_{ReadFormScripts(document).ofDocument}
{
}

std::map<std::u16string, FormBeforeImport::OfField> FormBeforeImport::readFields(PDDoc document)
{
    std::map<std::u16string, OfField> fields;
    CPDFieldTree* const tree = GetAllFields(document, true);
    // A document without a field tree gives an empty map, and then just the document scripts are
    // compared.
    if (!tree)
        return fields;
    tree->forEachField(true, [&](CPDField* field) {
        OfField own{field->getFullName(), {}, {}};
        const auto addScript = [&](CosObj dictionary, int trigger, bool isWidget) {
            const PDAction first = GetTriggerAction(dictionary, TriggerAtom(trigger), isWidget);
            if (PDModel.isActionValid(first))
                WalkActionChain(first, [&](PDAction action) {
                    // Each action of a chain adds its own entry. The entries follow the order of
                    // triggers and widgets, so the comparison depends on that order.
                    own.scripts.emplace_back(GetJavaScriptText(action).units());
                    return true;
                });
        };
        for (int i = firstFieldTrigger; i <= lastFieldTrigger; ++i)
            addScript(field->getDict(), i, false);
        field->forEachWidget([&](CWidget& widget) {
            for (int i = triggerMouseUp; i <= lastWidgetTrigger; ++i)
                addScript(widget.getAnnotDict(), i, true);
        });
        // The pair holds what is shown and what it stands for, so the same words with another
        // meaning count as a change.
        if (auto* const list = dynamic_cast<CChoiceBasedField*>(field))
            for (const ChoiceOption& item : list->buildOptionList(FormString::pdfText).options)
                own.items.emplace_back(item.display.units(), item.key().units());
        // The name is copied out first, because own is moved away in the call that needs it as the
        // key.
        const std::u16string name{own.name.units()};
        fields.emplace(name, std::move(own));
        return true;
    });
    return fields;
}

void FormBeforeImport::noteChanges(ImportMisfits& misfits) const
{
    for (const auto& [name, now] : readFields(document_)) {
        const auto before = fields_.find(name);
        // readFields keeps no pointers to fields, so the field is looked up again by name. One
        // that was not there before the import gives null and is passed over.
        CPDField* const field = before == fields_.end()
            ? nullptr
            : FindFieldByName(GetAllFields(document_, true), now.name);
        if (!field)
            continue;
        if (now.scripts != before->second.scripts)
            misfits.addAction(*field);
        if (now.items != before->second.items)
            misfits.addOtherItems(*field);
    }
    if (ReadFormScripts(document_).ofDocument != ofDocument_)
        misfits.addDocumentScripts();
}
