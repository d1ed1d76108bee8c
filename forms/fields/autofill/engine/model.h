#pragma once

#include "forms/fields/autofill/engine/counted.h"

#include <map>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

// What is remembered: a tree of field names in the order in which forms had them, in each field the
// entries that count how often a value followed an entry of the parent, and the values' texts.

// Stands for a value that must not be remembered. It is counted, but never offered or listed.
constexpr std::string_view AUTOFILL_NO_VALUE = "3.291975";

struct AFError {
    std::int32_t value = 3;
};

class AFBinding;
class AFEntry;
class AFModel;

enum class AFValueType { Numeric, Alphabetic, Other };

// Without regard to case, and where only that differs the small letter first.
struct AFValueCompare {
    bool operator()(std::string_view one, std::string_view other) const;
};

class AFValue final : public AFRefCounted {
public:
    static constexpr std::uint32_t never = 0xFFFFFFFF; // as a form's number: later than any

    static AFRef<AFValue> findOrCreate(AFModel& model, std::string_view text);
    static AFValueType classify(std::string_view text);

    const std::string& text() const { return text_; }
    AFValueType type() const { return type_; }
    bool isPlaceholder() const { return text_ == AUTOFILL_NO_VALUE; }
    const AFSetAdapter<AFEntry>& entries() const { return entries_; }

    void markUsed(); // in the form that is being learnt
    void forget(); // the order of the fields that had it stays

    std::uint32_t formMask = 0; // bit n % 32 for every form n that had it
    std::uint32_t lastForm = never;

private:
    friend class AFEntry;

    AFValue(AFModel& model, std::string_view text);
    ~AFValue() override;

    AFModel& model_;
    const std::string text_;
    const AFValueType type_;
    AFSetAdapter<AFEntry> entries_; // each retained, until it loses the value
};

class AFField final : public AFRefCounted {
public:
    AFRef<AFField> findOrCreateChild(std::string_view name);
    AFEntry* findEntry(const AFEntry* predecessor, const AFValue* value) const;

    const std::string& name() const { return name_; }
    std::uint32_t depth() const { return depth_; } // 0 for the root
    const std::map<std::string_view, AFField*>& children() const { return children_; }
    const AFSetAdapter<AFEntry>& entries() const { return entries_; }
    std::uint64_t valuedCount() const;
    bool hasFilledEntry() const { return filledEntries_ != 0; }

private:
    friend class AFEntry;
    friend class AFModel;

    // Serials of the predecessor, the value and the entry: while entries are rebound, two may be
    // alike for a moment.
    using EntryKey = std::tuple<std::uint64_t, std::uint64_t, std::uint64_t>;

    AFField(AFModel& model, AFField* parent, std::string_view name);
    ~AFField() override;

    AFModel& model_;
    const AFRef<AFField> parent_;
    const std::string name_;
    const std::uint32_t depth_;
    std::map<std::string_view, AFField*> children_;
    AFSetAdapter<AFEntry> entries_;
    std::map<EntryKey, AFEntry*> entriesByKey_;
    std::size_t filledEntries_ = 0;
};

// Lives while it has a value, a successor or a binding.
class AFEntry final : public AFRefCounted {
public:
    // A new one has the count 0.
    static AFRef<AFEntry> findOrCreate(AFField& field, AFEntry* predecessor, AFValue* value);

    AFField& field() const { return *field_; }
    AFValue* value() const { return value_; }
    bool isFilled() const { return value_ && !value_->text().empty(); }
    AFEntry* predecessor() const { return predecessor_; }
    const AFSetAdapter<AFEntry>& successors() const { return successors_; }
    std::uint32_t count() const { return count_; } // learnt forms and open ones
    void addCount(std::uint32_t times);

    void setValue(AFValue* value) { change(predecessor_, value); }
    void setPredecessor(AFEntry* predecessor) { change(predecessor, value_); }
    // Changes both, and merges into an entry that has both already.
    void rekey(AFEntry* predecessor, AFValue* value);

private:
    friend class AFBinding;

    explicit AFEntry(AFField& field);
    ~AFEntry() override;

    AFField::EntryKey key() const;
    void change(AFRef<AFEntry> predecessor, AFRef<AFValue> value);
    void mergeInto(AFEntry& target);

    const AFRef<AFField> field_;
    AFRef<AFValue> value_;
    AFRef<AFEntry> predecessor_;
    AFSetAdapter<AFEntry> successors_;
    std::vector<AFBinding*> bindings_;
    std::uint32_t count_ = 0;
};

// A use of an entry by an open form. It counts while it lasts, and follows the entry into a merge.
class AFBinding {
public:
    explicit AFBinding(AFEntry& entry) { rebind(&entry); }
    ~AFBinding() { rebind(nullptr); }
    AFBinding(const AFBinding&) = delete;
    AFBinding& operator=(const AFBinding&) = delete;

    AFEntry& entry() const { return *entry_; }
    void rebind(AFRef<AFEntry> entry); // one that nobody counts any more loses its value
    void keepCount(); // ends the binding

private:
    friend class AFEntry;

    AFRef<AFEntry> entry_;
};

// Outlives every handle to its objects.
class AFModel {
public:
    using ValueTable = std::map<std::string_view, AFValue*, AFValueCompare>;

    AFModel();
    ~AFModel();
    AFModel(const AFModel&) = delete;
    AFModel& operator=(const AFModel&) = delete;

    AFField& root() const { return *root_; }
    const ValueTable& values() const { return values_; }
    // Only these can be candidates; most fields of an open form are not among them.
    const AFSetAdapter<const AFField>& filledFields() const { return filledFields_; }
    std::uint64_t memoryInUse() const { return memoryInUse_; }
    static constexpr std::uint64_t chargeOfField = 112; // with one entry and without its name

    std::uint32_t formNumber = 0;

private:
    friend class AFEntry;
    friend class AFField;
    friend class AFValue;

    ValueTable values_;
    AFSetAdapter<const AFField> filledFields_;
    std::uint64_t memoryInUse_ = 0;
    AFRef<AFField> root_;
};
