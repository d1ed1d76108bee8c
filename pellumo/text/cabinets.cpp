/*
 * Implements cabinets on two maps, entries by position and positions by key, which must change
 * together. Getters go through a typed find and fall back to a default; putters hand their value
 * to the cabinet, which owns it from then on. CopyValue and EqualValues work on one value at a
 * time and come back to duplicateCab and cabsEqual for inner cabinets. replayCabChanges builds on
 * them to carry the difference between two cabinets over to a third.
 */
#include "pellumo/text/cab_changes.h"
#include "pellumo/text/cab_record.h"

#include "pellumo/api/ascii.h"
#include "pellumo/core/errors.h"
#include "pellumo/support/memory.h"
#include "pellumo/text/text_record.h"

#include <algorithm>

const pellumo::CabValue* HostCabRecord::find(std::string_view key) const
{
    const auto position = positions.find(key);
    // Map nodes do not move, so the pointer stays good while other keys come and go.
    return position == positions.end() ? nullptr : &entries.at(position->second).value;
}

void HostCabRecord::put(std::string key, pellumo::CabValue value)
{
    const auto [known, isNew] = positions.emplace(std::move(key), nextPosition);
    // A known key keeps its place and only its value changes: after z, a and 1 at positions 0, 1
    // and 2, putting a again leaves it at 1. The old value is destroyed, and with it whatever a
    // getter returned from it. Positions are not used twice, which enumerateCab relies on.
    if (isNew)
        entries.emplace(nextPosition++, Entry{known->first, std::move(value)});
    else
        entries.at(known->second).value = std::move(value);
}

namespace pellumo {
namespace {

// The value under the key if it has this type; null also without a cabinet or a key.
template <class Value> const Value* find(HostCab cabinet, const char* key)
{
    const CabValue* value = cabinet && key ? cabinet->find(key) : nullptr;
    // Nothing is converted: an unsigned value asked for as an int counts as missing.
    return value ? std::get_if<Value>(value) : nullptr;
}

template <class Value> Value valueOr(HostCab cabinet, const char* key, Value defaultValue)
{
    const Value* value = find<Value>(cabinet, key);
    return value ? *value : defaultValue;
}

void put(HostCab cabinet, const char* key, CabValue value)
{
    if (key) {
        cabinet->put(key, std::move(value));
        return;
    }
    std::string number;
    // Numbers that are taken as keys are skipped. With the keys 0 and 2 present and nextNumber at
    // 0, the next two values get 1 and 3.
    do
        number = std::to_string(cabinet->nextNumber++);
    while (cabinet->find(number));
    cabinet->put(std::move(number), std::move(value));
}

// A null pointer is a value too.
template <class Value, class Pointer>
void putOwned(HostCab cabinet, const char* key, Pointer pointer)
{
    // Turning null into monostate here lets the visitors use strings, texts and cabinets without a
    // check.
    put(cabinet, key, pointer ? CabValue{Value{pointer}} : CabValue{std::monostate{}});
}

// Does nothing when the pointer goes away. Its address is also the sign that a pointer is only
// lent, which belongsToTheCabinet looks for.
void keepPointer(void*) { }

struct CopyValue {
    template <class Plain> CabValue operator()(const Plain& value) const { return value; }
    CabValue operator()(const CabString& string) const
    {
        return CabString{copyForCaller(string.characters.get())};
    }
    CabValue operator()(const CabText& text) const
    {
        return CabText{text::duplicateText(text.get())};
    }
    CabValue operator()(const CabBinary& binary) const
    {
        return CabBinary{
            std::unique_ptr<void, FreeMemory>{copyForCaller(binary.view())}, binary.length};
    }
    CabValue operator()(const CabPointer& pointer) const
    {
        // The copy only borrows. Callers leave out pointers that the cabinet destroys, because a
        // copy could outlive what it points to.
        return CabPointer{pointer.typeName, {pointer.pointer.get(), keepPointer}};
    }
    CabValue operator()(const CabCabinet& cabinet) const
    {
        return CabCabinet{text::duplicateCab(cabinet.get())};
    }
};

bool belongsToTheCabinet(const CabValue& value)
{
    const auto* pointer = std::get_if<CabPointer>(&value);
    return pointer && pointer->pointer.get_deleter() != keepPointer;
}

// Overload resolution does the type check: two different types end in the first template and are
// unequal, so the int 1 differs from the unsigned 1. Plain values of one type compare with ==, and
// the others by content.
struct EqualValues {
    template <class One, class Other> bool operator()(const One&, const Other&) const
    {
        return false;
    }
    template <class Plain> bool operator()(const Plain& a, const Plain& b) const { return a == b; }
    bool operator()(const CabString& a, const CabString& b) const
    {
        return std::string_view{a.characters.get()} == b.characters.get();
    }
    bool operator()(const CabText& a, const CabText& b) const
    {
        return unitsOf(a.get()) == unitsOf(b.get());
    }
    bool operator()(const CabBinary& a, const CabBinary& b) const { return a.view() == b.view(); }
    bool operator()(const CabPointer& a, const CabPointer& b) const
    {
        return a.pointer.get() == b.pointer.get() && a.typeName == b.typeName;
    }
    bool operator()(const CabCabinet& a, const CabCabinet& b) const
    {
        return text::cabsEqual(a.get(), b.get());
    }
};

bool isList(HostCab cabinet)
{
    // An empty cabinet is a list as well, so a list can be merged with one that began empty or was
    // not there.
    return std::ranges::all_of(cabinet->positions,
        [](const auto& position) { return std::ranges::all_of(position.first, isASCIIDigit); });
}

const HostCabRecord::Entry* findItem(HostCab list, const CabValue& item)
{
    for (const auto& [position, entry] : list->entries)
        if (std::visit(EqualValues{}, entry.value, item))
            return &entry;
    return nullptr;
}

// The same number may stand for another item in each, so items are known by what they are.
void replayListChanges(HostCab target, HostCab before, HostCab after)
{
    // With before a, b and after b, c, a target of a, b, d loses a and gains c, while d stays. Had
    // c the key 1 in after and b the same key in target, c would get the next free number.
    for (const auto& [position, entry] : before->entries)
        if (const auto* item = findItem(target, entry.value); item && !findItem(after, entry.value))
            text::removeCabKey(target, item->key.c_str());
    for (const auto& [position, entry] : after->entries)
        if (!belongsToTheCabinet(entry.value) && !findItem(before, entry.value)
            && !findItem(target, entry.value))
            put(target, target->find(entry.key) ? nullptr : entry.key.c_str(),
                std::visit(CopyValue{}, entry.value));
}

}

void replayCabChanges(HostCab target, HostCab before, HostCab after)
{
    const auto cabinetIn = [](const CabValue* value) {
        const auto* cabinet = value ? std::get_if<CabCabinet>(value) : nullptr;
        return cabinet ? cabinet->get() : nullptr;
    };
    // Serves as the former cabinet when there was none, so everything in the new one counts as
    // added.
    HostCabRecord none;
    for (const auto& [position, entry] : after->entries) {
        // The target has to be a cabinet of its own, since it changes while the other two are
        // walked over.
        const CabValue* old = before->find(entry.key);
        // Keys that did not change are left alone, whatever the target has there by now.
        if (old && std::visit(EqualValues{}, entry.value, *old))
            continue;
        const HostCab present = cabinetIn(target->find(entry.key)), now = cabinetIn(&entry.value);
        const HostCab former = cabinetIn(old) ? cabinetIn(old) : &none;
        // Only a cabinet that differs from the former one needs merging. If before has x with a=1,
        // after has x with a=5, and target has x with a=1 and b=2, then a becomes 5 and b stays;
        // copying x whole would lose b.
        if (present && now && !text::cabsEqual(present, former)) {
            const bool areLists = isList(present) && isList(former) && isList(now);
            (areLists ? replayListChanges : replayCabChanges)(present, former, now);
        } else if (!belongsToTheCabinet(entry.value)) {
            // Here the new value wins, also over a different one in target.
            target->put(entry.key, std::visit(CopyValue{}, entry.value));
        }
    }
    // A key that is gone from after goes from target too, even if its value was changed there.
    for (const auto& [position, entry] : before->entries)
        if (!after->find(entry.key))
            text::removeCabKey(target, entry.key.c_str());
}

namespace text {

HostCab newCab()
{
    return new HostCabRecord;
}

void destroyCab(HostCab cabinet)
{
    delete cabinet;
}

HostCab duplicateCab(HostCab cabinet)
{
    if (!cabinet)
        return nullptr;
    // The copy counts from 0 again: positions close up in the same order, and put skips numbers
    // already in use. Pointers that the source destroys are missing from it.
    HostCab copy = newCab();
    copyCabInto(copy, cabinet);
    return copy;
}

void copyCabInto(HostCab target, HostCab source)
{
    if (!source || source == target)
        return;
    // Keys that only target has stay. An inner cabinet under a shared key is replaced whole, not
    // merged.
    for (const auto& [position, entry] : source->entries)
        if (!belongsToTheCabinet(entry.value))
            target->put(entry.key, std::visit(CopyValue{}, entry.value));
}

void mergeCab(HostCab target, HostCab source, std::int32_t mode)
{
    // Both accepted modes do the same: for a key in both cabinets, the value from source wins.
    if (mode != 4 && mode != 5)
        raiseError(errBadParameter);
    copyCabInto(target, source);
}

void clearCab(HostCab cabinet)
{
    // The counters are left as they are. After the automatic keys 0, 1 and 2, the next one is 3
    // although the cabinet is empty.
    cabinet->positions.clear();
    cabinet->entries.clear();
}

bool cabsEqual(HostCab a, HostCab b)
{
    if (a == b)
        return true;
    // Order does not matter. Keys are unique, so with equal sizes it is enough to look up those of
    // a in b.
    return a && b && a->entries.size() == b->entries.size()
        && std::all_of(a->entries.begin(), a->entries.end(), [&](const auto& entry) {
               const CabValue* other = b->find(entry.second.key);
               return other && std::visit(EqualValues{}, entry.second.value, *other);
           });
}

void enumerateCab(HostCab cabinet, CabEntryProc proc, void* clientData)
{
    if (!cabinet)
        return;
    for (auto next = cabinet->entries.begin(); next != cabinet->entries.end();) {
        // Position and key are copied because proc may remove the entry it is shown. upper_bound
        // then finds the next one still there, including entries that proc has added.
        const std::uint64_t position = next->first;
        const std::string key = next->second.key;
        if (!proc(cabinet, key.c_str(), typeOf(next->second.value), clientData))
            return;
        next = cabinet->entries.upper_bound(position);
    }
}

bool cabHasKey(HostCab cabinet, const char* key)
{
    return cabinet && key && cabinet->find(key);
}

std::int32_t getCabKeyCount(HostCab cabinet)
{
    return cabinet ? static_cast<std::int32_t>(cabinet->entries.size()) : 0;
}

CabType getCabValueType(HostCab cabinet, const char* key)
{
    const CabValue* value = cabinet && key ? cabinet->find(key) : nullptr;
    // A key with a null value answers CabType::null, so none means that the key is missing.
    return value ? typeOf(*value) : CabType::none;
}

void removeCabKey(HostCab cabinet, const char* key)
{
    // A string cannot be looked up from a null pointer, hence the empty one. The test for null
    // below keeps the entry with the empty key from being removed by it.
    const auto position = cabinet->positions.find(key ? key : "");
    if (!key || position == cabinet->positions.end())
        return;
    // The key may be the one inside this entry, as in replayListChanges, so it must not be used
    // after this line.
    cabinet->entries.erase(position->second);
    cabinet->positions.erase(position);
}

bool getCabBool(HostCab cabinet, const char* key, bool defaultValue)
{
    return valueOr(cabinet, key, defaultValue);
}

std::int32_t getCabInt(HostCab cabinet, const char* key, std::int32_t defaultValue)
{
    return valueOr(cabinet, key, defaultValue);
}

std::uint32_t getCabUnsigned(HostCab cabinet, const char* key, std::uint32_t defaultValue)
{
    return valueOr(cabinet, key, defaultValue);
}

Atom getCabAtom(HostCab cabinet, const char* key, Atom defaultValue)
{
    return valueOr(cabinet, key, defaultValue);
}

double getCabDouble(HostCab cabinet, const char* key, double defaultValue)
{
    return valueOr(cabinet, key, defaultValue);
}

const char* getCabString(HostCab cabinet, const char* key)
{
    const auto* string = find<CabString>(cabinet, key);
    // The string still belongs to the cabinet and lasts until its key is replaced or removed.
    return string ? string->characters.get() : nullptr;
}

HostText getCabText(HostCab cabinet, const char* key)
{
    const auto* text = find<CabText>(cabinet, key);
    return text ? text->get() : nullptr;
}

const void* getCabBinary(HostCab cabinet, const char* key, std::int32_t* length)
{
    const auto* binary = find<CabBinary>(cabinet, key);
    if (length)
        *length = binary ? binary->length : 0;
    return binary ? binary->bytes.get() : nullptr;
}

void* getCabPointer(HostCab cabinet, const char* key, const char* typeName)
{
    const auto* pointer = find<CabPointer>(cabinet, key);
    // The type name has to match exactly; without one the answer is null.
    return pointer && typeName && pointer->typeName == typeName ? pointer->pointer.get() : nullptr;
}

HostCab getCabCab(HostCab cabinet, const char* key)
{
    const auto* sub = find<CabCabinet>(cabinet, key);
    return sub ? sub->get() : nullptr;
}

void putCabBool(HostCab cabinet, const char* key, bool value)
{
    put(cabinet, key, value);
}

void putCabInt(HostCab cabinet, const char* key, std::int32_t value)
{
    put(cabinet, key, value);
}

void putCabInt64(HostCab cabinet, const char* key, std::int64_t value)
{
    put(cabinet, key, value);
}

void putCabUnsigned(HostCab cabinet, const char* key, std::uint32_t value)
{
    put(cabinet, key, value);
}

void putCabAtom(HostCab cabinet, const char* key, Atom value)
{
    put(cabinet, key, value);
}

void putCabDouble(HostCab cabinet, const char* key, double value)
{
    put(cabinet, key, value);
}

void putCabString(HostCab cabinet, const char* key, char* value)
{
    putOwned<CabString>(cabinet, key, value);
}

void putCabText(HostCab cabinet, const char* key, HostText value)
{
    putOwned<CabText>(cabinet, key, value);
}

void putCabBinary(HostCab cabinet, const char* key, void* bytes, std::int32_t length)
{
    std::unique_ptr<void, FreeMemory> owned{bytes};
    if (length < 0)
        raiseError(errBadParameter);
    // Null bytes get length 0 whatever the caller says. Unlike a null string, they remain a value
    // of the binary type.
    put(cabinet, key, CabBinary{std::move(owned), bytes ? length : 0});
}

void putCabPointer(
    HostCab cabinet, const char* key, const char* typeName, void* pointer, void (*destroy)(void*))
{
    // Without a destroy function the pointer is only lent, and copies of the cabinet include it.
    put(cabinet, key,
        CabPointer{typeName ? typeName : "", {pointer, destroy ? destroy : keepPointer}});
}

void putCabCab(HostCab cabinet, const char* key, HostCab value)
{
    putOwned<CabCabinet>(cabinet, key, value);
}

}

}
