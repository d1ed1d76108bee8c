/*
 * Gives fields new names that other fields may still hold. add() only collects; resolve() tries
 * the whole list in turns, breaks circles with temporary names, and gives up what is left.
 */
#include "forms/document/xfa_output/formfields/drivers/field_renames.h"

#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"

void FieldRenames::add(CosObj widget, const FormString& name, XFALayoutNodeImpl& node)
{
    entries_.push_back({widget, name, &node});
}

FormString FieldRenames::makeTemporaryName(CPDFieldTree& tree)
{
    // The number goes on from call to call, and names that the tree already has are skipped.
    for (;;) {
        const FormString name(
            "TemporaryFieldNameBecauseNameAlreadyTaken." + std::to_string(lastName_++),
            FormString::pdfDocEncoding);
        if (!FindFieldByName(&tree, name))
            return name;
    }
}

// False while another field has the name.
bool FieldRenames::rename(CPDFieldTree& tree, const Rename& entry, const Listener& listener)
{
    CPDField* field = GetOrCreateFieldForDict(&tree, entry.widget, false);
    // True takes the entry off the list, though no one is told.
    if (!field)
        return true; // it is gone
    if (field->getFullName() != entry.name) {
        if (FindFieldByName(&tree, entry.name))
            return false;
        field = field->rename(entry.name, nullptr, false);
        // The tree may have given it another name than the one asked for; the entry then waits on.
        if (!field || field->getFullName() != entry.name)
            return false;
        field->setMappingName(entry.name);
    }
    listener.bind(*field, *entry.node);
    return true;
}

void FieldRenames::resolve(CPDFieldTree& tree, const Listener& listener)
{
    std::vector<Rename> waiting = std::exchange(entries_, {});
    const auto renameAll = [&] {
        std::erase_if(waiting, [&](const Rename& entry) { return rename(tree, entry, listener); });
    };
    // Rows that went up free the names of those behind them, and rows that went down of those
    // before.
    renameAll();
    // With 0 to 1, 1 to 2 and 2 to 3, the first turn frees only the last; backwards, the others
    // follow in one go.
    std::ranges::reverse(waiting);
    renameAll();
    if (waiting.empty())
        return;
    // Others wait for each other in a circle.
    for (const Rename& entry : waiting)
        if (CPDField* field = GetOrCreateFieldForDict(&tree, entry.widget, false))
            field->rename(makeTemporaryName(tree), nullptr, false);
    // Two fields that swap names have both let go of them by now, so both succeed.
    renameAll();
    for (const Rename& entry : waiting) {
        // A field outside the list holds this name.
        listener.refuse(entry.name);
        if (CPDField* field = GetOrCreateFieldForDict(&tree, entry.widget, false))
            tree.deleteFieldAnnots(field);
    }
}
