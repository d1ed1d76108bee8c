#pragma once

#include "forms/fields/autofill/engine/model.h"
#include "forms/fields/autofill/engine/weighted.h"

#include <deque>
#include <functional>
#include <optional>

// One field of an open form.
class AFActiveEntry {
public:
    AFActiveEntry(AFEntry& entry, AFActiveEntry* previous);

    AFEntry& entry() const { return binding_.entry(); }
    const AFActiveEntry* previous() const { return previous_; }

private:
    friend class AFActiveForm;

    void assign(AFValue* value, bool byUser); // a guess never replaces what the person said
    void bind(AFRef<AFEntry> predecessor, AFRef<AFValue> value);

    AFBinding binding_;
    AFActiveEntry* const previous_;
    AFActiveEntry* next_ = nullptr;
    bool byUser_;
};

struct AFSuggestion {
    std::string text;
    float weight;
};

// A form that is being filled in. It takes part in the model's counts while it is open, and leaves
// no trace unless it is learnt. Unknown names raise AFError.
class AFActiveForm {
public:
    using Predictor = std::function<void(const AFActiveEntry&, AFWeightedType<AFValue>&)>;

    explicit AFActiveForm(AFModel& model);
    AFActiveForm(const AFActiveForm&) = delete;
    AFActiveForm& operator=(const AFActiveForm&) = delete;

    bool hasField(std::string_view name) const { return indexByName_.contains(name); }
    const std::deque<AFActiveEntry>& entries() const { return entries_; }
    void addField(std::string_view name, std::optional<std::string_view> text);
    void setFieldValue(std::string_view name, std::string_view text);

    // The field's candidates, the best first. The fields before it get their own best guesses, so
    // that there is a history to go by, unless `skipsEarlier` is set.
    std::vector<AFSuggestion> predictUpTo(
        std::string_view name, const Predictor& predict, bool skipsEarlier);
    void dropGuesses();

    // What the person has said in each field, in their order.
    using Values = std::vector<std::optional<std::string>>;
    Values getValues() const;
    void setValues(const Values& values);

    // What stood in the form when it was last saved or sent. It is learnt, whatever is typed later.
    std::optional<Values> kept;
    Values learnt; // what of that is learnt already

    void learn(); // the form is empty afterwards

private:
    std::size_t indexOf(std::string_view name) const;
    void resetTentative();

    AFModel& model_;
    std::deque<AFActiveEntry> entries_;
    std::map<std::string, std::size_t, std::less<>> indexByName_;
    std::size_t guessed_ = 0; // how many entries, from the first, have guesses that still hold
};
