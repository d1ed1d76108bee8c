/*
 * Holds one form while it is filled in, as a chain of fields in the order they were added. Each is
 * bound to a model entry that stands for its value after the entry of the field before, so a new
 * value can move all that follow. Values come from the user or from guesses, and guessed_ tells up
 * to which field the guesses are still good, so that predictUpTo() redoes just the rest. learn()
 * drops the guesses, leaves the other entries counted in the model and empties the form.
 */
#include "forms/fields/autofill/engine/active_form.h"

namespace {

using Candidate = AFWeightedType<AFValue>::Element;

// Equal weights are settled by the later form, then by the greater text, so the order doesn't
// depend on how the candidates arrive.
bool isBetter(const Candidate& one, const Candidate& other)
{
    return std::tie(one.weight, one.key->lastForm, one.key->text())
        > std::tie(other.weight, other.key->lastForm, other.key->text());
}

}

AFActiveEntry::AFActiveEntry(AFEntry& entry, AFActiveEntry* previous)
    : binding_(entry)
    , previous_(previous)
    , byUser_(entry.isFilled())
{
    // Neighbours point at each other, so an active entry must not move in memory while the form
    // holds it.
    if (previous)
        previous->next_ = this;
}

void AFActiveEntry::assign(AFValue* value, bool byUser)
{
    // A guess never replaces what the user has set, not even where the user has left a field
    // empty.
    if (byUser_ && !byUser)
        return;
    byUser_ = byUser;
    bind(entry().predecessor(), value);
}

void AFActiveEntry::bind(AFRef<AFEntry> predecessor, AFRef<AFValue> value)
{
    for (AFActiveEntry* active = this;;) {
        AFEntry& bound = active->entry();
        // If this entry stays the same, so does all that follows it.
        if (bound.predecessor() == predecessor && bound.value() == value)
            return;
        // An entry that this form alone counts can be changed in place, unless its new key is
        // taken already.
        if (bound.count() == 1 && !bound.field().findEntry(predecessor, value))
            return bound.rekey(predecessor, value); // the next field goes on following it
        predecessor = AFEntry::findOrCreate(bound.field(), predecessor, value);
        active->binding_.rebind(predecessor);
        if (!(active = active->next_))
            return;
        value = active->entry().value();
    }
}

AFActiveForm::AFActiveForm(AFModel& model)
    : model_(model)
{
}

std::size_t AFActiveForm::indexOf(std::string_view name) const
{
    const auto found = indexByName_.find(name);
    return found != indexByName_.end() ? found->second : throw AFError{};
}

void AFActiveForm::addField(std::string_view name, std::optional<std::string_view> text)
{
    if (hasField(name))
        throw AFError{};
    AFActiveEntry* last = entries_.empty() ? nullptr : &entries_.back();
    AFEntry* predecessor = last ? &last->entry() : nullptr;
    const AFRef<AFValue> value = text ? AFValue::findOrCreate(model_, *text) : nullptr;
    // Fields form a tree: the same names in another order lie on another branch.
    const AFRef<AFField> field
        = (predecessor ? predecessor->field() : model_.root()).findOrCreateChild(name);
    entries_.emplace_back(*AFEntry::findOrCreate(*field, predecessor, value), last);
    indexByName_.emplace(name, entries_.size() - 1);
}

void AFActiveForm::setFieldValue(std::string_view name, std::string_view text)
{
    const std::size_t index = indexOf(name);
    entries_[index].assign(AFValue::findOrCreate(model_, text), true);
    // With guesses good for five fields, a change at index 2 leaves three, and those from index 3
    // on are made anew.
    guessed_ = std::min(guessed_, index + 1);
}

void AFActiveForm::resetTentative()
{
    for (std::size_t index = guessed_; index < entries_.size(); ++index)
        entries_[index].assign(nullptr, false);
}

void AFActiveForm::dropGuesses()
{
    guessed_ = 0;
    resetTentative();
}

std::vector<AFSuggestion> AFActiveForm::predictUpTo(
    std::string_view name, const Predictor& predict, bool skipsEarlier)
{
    const std::size_t wanted = indexOf(name);
    guessed_ = std::min(guessed_, wanted);
    resetTentative();

    AFWeightedType<AFValue> candidates;
    for (std::size_t index = skipsEarlier ? wanted : guessed_; index <= wanted; ++index) {
        // The wanted field is asked even if the user has filled it, for its candidates are the
        // result; assign() then keeps the user's value.
        if (AFActiveEntry& active = entries_[index]; index == wanted || !active.byUser_) {
            candidates.clear();
            predict(active, candidates);
            const auto best = std::ranges::min_element(candidates, isBetter);
            active.assign(candidates.empty() ? nullptr : best->key, false);
        }
        guessed_ = index + 1;
    }

    std::ranges::sort(candidates, isBetter);
    std::vector<AFSuggestion> suggestions;
    for (const auto& [value, weight] : candidates)
        if (!value->isPlaceholder())
            suggestions.push_back({value->text(), weight});
    return suggestions;
}

AFActiveForm::Values AFActiveForm::getValues() const
{
    Values values;
    for (const AFActiveEntry& active : entries_) {
        const AFValue* value = active.byUser_ ? active.entry().value() : nullptr;
        values.push_back(value ? std::optional(value->text()) : std::nullopt);
    }
    return values;
}

void AFActiveForm::setValues(const Values& values)
{
    dropGuesses();
    for (std::size_t index = 0; index < entries_.size(); ++index) {
        // Missing values are set as the user's too, so that no guess fills them on the way to a
        // later field.
        const bool isFilled = index < values.size() && values[index];
        entries_[index].assign(
            isFilled ? AFValue::findOrCreate(model_, *values[index]) : nullptr, true);
    }
}

void AFActiveForm::learn()
{
    // Must come first, or guesses would be marked as used and counted like real input.
    dropGuesses();
    for (AFActiveEntry& active : entries_) {
        if (AFValue* value = active.entry().value())
            value->markUsed();
        active.binding_.keepCount();
    }
    ++model_.formNumber;
    entries_.clear();
    indexByName_.clear();
}
