#include "forms/fields/autofill/engine/model.h"

#include "pellumo/api/ascii.h"

#include <algorithm>

namespace {

// What is charged against the budget, beside the texts.
constexpr std::uint64_t fieldCharge = 8, entryCharge = AFModel::chargeOfField - fieldCharge,
                        valueCharge = 88;

std::uint64_t serialOf(const AFRefCounted* object)
{
    return object ? object->serial() : 0;
}

}

// Values

bool AFValueCompare::operator()(std::string_view one, std::string_view other) const
{
    const auto [mine, theirs] = std::ranges::mismatch(one, other);
    if (mine == one.end() || theirs == other.end())
        return theirs != other.end();
    const auto folded = [](char c) {
        return static_cast<unsigned char>(c >= 'a' && c <= 'z' ? c - 'a' + 'A' : c);
    };
    return folded(*mine) != folded(*theirs) ? folded(*mine) < folded(*theirs) : *mine > *theirs;
}

AFValue::AFValue(AFModel& model, std::string_view text)
    : model_(model)
    , text_(text)
    , type_(classify(text))
{
    model_.values_.emplace(text_, this);
    model_.memoryInUse_ += text_.size() + valueCharge;
}

AFValue::~AFValue()
{
    model_.values_.erase(text_);
    model_.memoryInUse_ -= text_.size() + valueCharge;
}

AFRef<AFValue> AFValue::findOrCreate(AFModel& model, std::string_view text)
{
    const auto found = model.values_.find(text);
    return found != model.values_.end() ? found->second : new AFValue{model, text};
}

AFValueType AFValue::classify(std::string_view text)
{
    const auto consistsOf = [&](auto isMain, std::string_view separators) {
        return std::ranges::any_of(text, isMain) && std::ranges::all_of(text, [&](char c) {
            return isMain(c) || separators.find(c) != std::string_view::npos;
        });
    };
    if (consistsOf(isASCIIDigit, " ,-.()"))
        return AFValueType::Numeric;
    return consistsOf(isASCIILetter, " ,-.") ? AFValueType::Alphabetic : AFValueType::Other;
}

void AFValue::markUsed()
{
    lastForm = model_.formNumber;
    formMask |= 1u << lastForm % 32;
}

void AFValue::forget()
{
    const AFRef<AFValue> alive{this};
    while (!entries_.empty()) {
        AFEntry& entry = **entries_.begin();
        entry.rekey(entry.predecessor(), nullptr);
    }
}

// Fields

AFField::AFField(AFModel& model, AFField* parent, std::string_view name)
    : model_(model)
    , parent_(parent)
    , name_(name)
    , depth_(parent ? parent->depth_ + 1 : 0)
{
    if (parent_)
        parent_->children_.emplace(name_, this);
    model_.memoryInUse_ += name_.size() + fieldCharge;
}

AFField::~AFField()
{
    if (parent_)
        parent_.get()->children_.erase(name_);
    model_.memoryInUse_ -= name_.size() + fieldCharge;
}

AFRef<AFField> AFField::findOrCreateChild(std::string_view name)
{
    const auto found = children_.find(name);
    return found != children_.end() ? found->second : new AFField{model_, this, name};
}

AFEntry* AFField::findEntry(const AFEntry* predecessor, const AFValue* value) const
{
    const auto found = entriesByKey_.lower_bound({serialOf(predecessor), serialOf(value), 0});
    if (found == entriesByKey_.end())
        return nullptr;
    AFEntry* entry = found->second;
    return entry->predecessor() == predecessor && entry->value() == value ? entry : nullptr;
}

std::uint64_t AFField::valuedCount() const
{
    std::uint64_t sum = 0;
    for (const AFEntry* entry : entries_)
        sum += entry->value() ? entry->count() : 0;
    return sum;
}

// Entries

AFEntry::AFEntry(AFField& field)
    : field_(&field)
{
    field.entries_.insert(this);
    field.entriesByKey_.emplace(key(), this);
    field.model_.memoryInUse_ += entryCharge;
}

AFEntry::~AFEntry()
{
    AFField& field = *field_.get();
    if (predecessor_)
        predecessor_.get()->successors_.erase(this);
    field.entries_.erase(this);
    field.entriesByKey_.erase(key());
    field.model_.memoryInUse_ -= entryCharge;
}

AFRef<AFEntry> AFEntry::findOrCreate(AFField& field, AFEntry* predecessor, AFValue* value)
{
    if (AFEntry* found = field.findEntry(predecessor, value))
        return found;
    AFRef<AFEntry> entry{new AFEntry{field}};
    entry->change(predecessor, value);
    return entry;
}

AFField::EntryKey AFEntry::key() const
{
    return {serialOf(predecessor_), serialOf(value_), serial()};
}

// A file may bring any count. The limit leaves room for the bindings of open forms.
void AFEntry::addCount(std::uint32_t times)
{
    constexpr std::uint64_t most = 0x7FFFFFFF;
    count_ = static_cast<std::uint32_t>(std::min(std::uint64_t{count_} + times, most));
}

void AFEntry::change(AFRef<AFEntry> predecessor, AFRef<AFValue> value)
{
    if (predecessor == predecessor_ && value == value_)
        return;
    const AFRef<AFEntry> alive{this};
    AFField& owner = field();
    auto place = owner.entriesByKey_.extract(key());
    owner.filledEntries_ -= isFilled();
    if (predecessor_)
        predecessor_->successors_.erase(this);
    if (value_) {
        value_->entries_.erase(this);
        release();
    }

    predecessor_ = std::move(predecessor);
    value_ = std::move(value);

    place.key() = key();
    owner.entriesByKey_.insert(std::move(place));
    owner.filledEntries_ += isFilled();
    if (value_) {
        retain();
        value_->entries_.insert(this);
    }
    if (predecessor_)
        predecessor_->successors_.insert(this);
    if (owner.hasFilledEntry())
        owner.model_.filledFields_.insert(&owner);
    else
        owner.model_.filledFields_.erase(&owner);
}

void AFEntry::rekey(AFEntry* predecessor, AFValue* value)
{
    if (predecessor == predecessor_ && value == value_)
        return;
    if (AFEntry* twin = field_->findEntry(predecessor, value))
        mergeInto(*twin);
    else
        change(predecessor, value);
}

void AFEntry::mergeInto(AFEntry& target)
{
    std::vector<std::pair<AFRef<AFEntry>, AFRef<AFEntry>>> merges{{this, &target}};
    while (!merges.empty()) {
        const auto [from, into] = std::move(merges.back());
        merges.pop_back();
        const std::vector<AFRef<AFEntry>> following{
            from->successors_.begin(), from->successors_.end()};
        for (const AFRef<AFEntry>& next : following) {
            if (AFEntry* twin = next->field_->findEntry(into, next->value_))
                merges.emplace_back(next, twin);
            else
                next->setPredecessor(into);
        }
        if (from->value_ && into->value_) {
            into->value_->formMask |= from->value_->formMask;
            into->value_->lastForm = std::max(into->value_->lastForm, from->value_->lastForm);
        }
        from->change(nullptr, nullptr);
        for (AFBinding* binding : std::exchange(from->bindings_, {})) {
            binding->entry_ = into;
            into->bindings_.push_back(binding);
        }
        into->addCount(std::exchange(from->count_, 0));
    }
}

void AFBinding::rebind(AFRef<AFEntry> entry)
{
    if (entry) {
        entry->bindings_.push_back(this);
        ++entry->count_;
    }
    const AFRef<AFEntry> old = std::exchange(entry_, std::move(entry));
    if (!old)
        return;
    old->bindings_.erase(std::ranges::find(old->bindings_, this));
    if (--old->count_ == 0)
        old->setValue(nullptr);
}

void AFBinding::keepCount()
{
    std::erase(entry_->bindings_, this);
    entry_ = nullptr;
}

// The model

AFModel::AFModel()
    : root_(new AFField{*this, nullptr, "<ROOT>"})
{
}

// Values and their entries hold each other.
AFModel::~AFModel()
{
    while (!values_.empty())
        (*values_.begin()->second->entries().begin())->setValue(nullptr);
}
