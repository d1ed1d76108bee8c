/*
 * Renames a whole field, or moves one button to another name, without changing what the buttons
 * export. It notes each export value by the dictionary of the annotation, which stays the same
 * while indexes change, and lets the base class do the move. Then it settles the field that was
 * left, repairs the options of the one that was reached, and hands over the answer. Listeners may
 * delete either field on the way, hence the two guards; the result is null if the field that was
 * reached is gone.
 */
#include "forms/fields/kinds/check_box/check_box_base.h"

#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/tree/copied_answers.h"
#include "forms/util/pdf/pdf_objects.h"

#include <unordered_map>
#include <utility>

CPDField* CChkBxBasedField::rename(const FormString& newName, PDAnnot widget, bool undoable)
{
    if (!hasWidgets())
        return CPDField::rename(newName, widget, undoable);

    // The entries of `Opt` don't move with the widgets.
    std::unordered_map<CosObj, FormString> exportValues;
    PDAnnot chosenButton = nullptr; // that moves, while no other one keeps the answer
    bool keepsAnswer = false;
    for (std::uint32_t i = 0; i < getWidgetCount(); ++i)
        if (CChkBxBasedWidget* button = getButton(i)) {
            exportValues.emplace(button->getAnnotDict(), button->getExportValue());
            if (!IsWidgetStateCurrentValue(*button))
                continue;
            if (!widget || button->getAnnot() == widget)
                chosenButton = button->getAnnot();
            else
                keepsAnswer = true;
        }

    const FieldGuard guard{*this};
    const ChosenStates before = findChosen();
    CPDField* result;
    {
        // While `move_` points here, normalizeStates() and removeWidget() leave the moving field
        // alone. The pointer is static, so the destructor can put the outer one back even if the
        // field was deleted.
        struct Moving {
            Move move;
            const Move* outer = std::exchange(move_, &move);
            ~Moving() { move_ = outer; }
        } const moving{{this, newName, !widget || getWidgetCount() == 1}};
        result = CPDField::rename(newName, widget, undoable);
    }
    // Was held back during the move, and has to come before forgetWhatLeft(), which compares the
    // names that the states have now.
    if (guard && result != this)
        normalizeStates();
    if (guard && result != this)
        forgetWhatLeft(before);
    auto* buttons = dynamic_cast<CChkBxBasedField*>(result);
    if (!buttons || (guard && buttons == this)) // a new field may stand where this one was
        return result;

    const FieldGuard resultGuard{*buttons};
    const ChosenStates chosen = buttons->findChosen();
    for (std::uint32_t i = 0; resultGuard && i < buttons->getWidgetCount(); ++i) {
        CChkBxBasedWidget* button = buttons->getButton(i);
        const auto moved = button ? exportValues.find(button->getAnnotDict()) : exportValues.end();
        if (moved != exportValues.end() && button->getExportValue() != moved->second) {
            // The options must be complete before one of them is set, or the neighbours would lose
            // their texts.
            buttons->completeOpt();
            if (resultGuard)
                buttons->setExportValue(moved->second, i);
        }
    }
    if (!resultGuard)
        return nullptr;
    // Goes from the end, so that a removal doesn't shift the items still to be checked.
    if (CosObj options = buttons->getOpt(); IsArray(options))
        for (std::int32_t i = Cos.getArrayLength(options);
             --i >= static_cast<std::int32_t>(buttons->getWidgetCount());)
            Cos.removeArrayItemAt(options, i); // of widgets that stayed behind
    buttons->normalizeStates(chosen);
    // The answer goes along into a field that has none.
    if (resultGuard && undoable && chosenButton && !keepsAnswer
        && IsOffState(buttons->getEntry("V"_atom)))
        if (auto* button = dynamic_cast<CChkBxBasedWidget*>(buttons->findWidget(chosenButton)))
            button->toggle();
    if (resultGuard && undoable && chosenButton && keepsAnswer && buttons->getWidgetCount() == 1)
        DropCopiedAnswer(*buttons);
    return resultGuard ? result : nullptr;
}
