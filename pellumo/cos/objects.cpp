/*
 * Makes, reads, changes, stores and destroys the objects that callers know by their handles. A
 * handle either carries a scalar itself or points to a node of a document, and Value tells which.
 * Containers keep direct objects as they are and indirect ones as references, which the getters
 * resolve. Storing goes through stored before anything is changed, so that a refused object leaves
 * the container as it was. Holder counts and object numbers later decide what releaseObject and
 * destroyObject do with a node.
 */
#include "pellumo/cos/objects.h"

#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/document.h"
#include "pellumo/cos/numbers.h"
#include "pellumo/cos/pdf_file.h"
#include "pellumo/support/memory.h"
#include "pellumo/support/support.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace pellumo::cos {
namespace {

// The object behind a handle, and the scalar itself for a scalar that is an indirect object.
Value valueOf(CosObj object)
{
    const Value value{object};
    if (const CosObj node = value.node())
        if (const auto scalar = std::get_if<Value>(&node->content))
            return *scalar;
    return value;
}

// A handle that carries its scalar has no node and gives null here, as does a node with other
// content. Number getters try this first and then turn to valueOf.
template <class Type> Type* contentOf(CosObj object)
{
    const CosObj node = Value{object}.node();
    return node ? std::get_if<Type>(&node->content) : nullptr;
}

// Turns a null pointer into errBadParameter. The dereference relies on raiseError not returning.
template <class Part> Part& required(Part* part)
{
    if (!part)
        raiseError(errBadParameter);
    return *part;
}

CosObj requiredNode(CosObj object)
{
    return &required(Value{object}.node());
}

// A stream passes too, with its own dictionary.
Dictionary& dictionaryIn(CosObj object)
{
    return required(dictionaryOf(requiredNode(object)));
}

Array& arrayIn(CosObj object)
{
    return required(arrayOf(requiredNode(object)));
}

// To be called after the checks that can raise, or a refused call would leave the document dirty.
void markChanged(CosObj node)
{
    node->revision = node->document->revision;
    node->document->isDirty = true;
}

CosObj make(CosDoc document, bool indirect, Content content)
{
    required(document).isDirty = true;
    const CosObj node = document->makeNode(std::move(content), document->revision);
    // Nobody holds it yet. As long as it is direct and isn't stored, releaseObject and
    // destroyObject treat it as loose.
    node->holders = 0;
    if (indirect)
        document->makeIndirect(node);
    return node;
}

// A direct scalar needs no node: the handle is the value. An indirect one gets a node that holds
// the Value, since an object number has to lead to a node. The callers have already checked the
// document by reading its serial.
CosObj makeScalar(CosDoc document, bool indirect, Value value)
{
    if (indirect)
        return make(document, true, value);
    document->isDirty = true;
    return value.handle();
}

// True for the container itself as well, which is how stored refuses to put an object into itself.
bool isInside(CosObj node, CosObj container)
{
    bool found = node == container;
    visitDirectValues(container, [&](Value value) { found |= value.node() == node; });
    return found;
}

// The word under which a container of the document keeps the object.
Value wordOf(CosDoc document, CosObj object)
{
    const Value value = document->resolve(Value{object});
    const CosObj node = value.node();
    // A scalar is rebound to this document, so a number made in another one can be stored here.
    if (!node)
        return value.in(document->serial);
    if (node->document != document)
        raiseError(errBadParameter, "an object of another document can't be stored");
    // Object 7 of generation 0 is kept as 7 0 R, a direct object as its node.
    return node->number ? Value::reference(node->number, document->objects[node->number].generation)
                        : value;
}

Value stored(CosObj container, CosObj object)
{
    const Value word = wordOf(container->document, object);
    // Between direct objects, a loop would be one that no writer ever leaves.
    if (word.node() && !container->number && isInside(container, word.node()))
        raiseError(errBadParameter, "an object can't be stored inside itself");
    // Counted last, when nothing can refuse the object any more.
    countHolder(word);
    return word;
}

// Far above what documents hold, far below what the memory does.
constexpr std::int32_t maxArrayLength = 10'000'000;

// Accepts 0 to 9,999,999, so adding one to the index can't overflow either.
std::size_t requiredIndex(std::int32_t index)
{
    if (index < 0 || index >= maxArrayLength)
        raiseError(errBadParameter);
    return static_cast<std::size_t>(index);
}

}

void closeDocument(CosDoc document)
{
    delete document;
}

// The caller owns the result and gives it up through closeDocument.
CosDoc newDocument()
{
    const auto document = new CosDocRecord;
    const CosObj root = document->makeNode(Dictionary{}, document->revision);
    // This gives the root its number, which the trailer entry below refers to.
    document->makeIndirect(root);
    std::get<Dictionary>(document->trailer->content)
        .put(internAtom("Root"), Value::reference(root->number, 0));
    return document;
}

// Goes through getDictEntry, so the reference in the trailer is resolved, and a trailer without
// Root gives the null object.
CosObj getDocRoot(CosDoc document)
{
    return getDictEntry(required(document).trailer, internAtom("Root"));
}

void setDocDirty(CosDoc document, bool dirty)
{
    required(document).isDirty = dirty;
}

CosObj getNullObject()
{
    return Value{}.handle();
}

CosKind getObjectType(CosObj object)
{
    const Value value = valueOf(object);
    switch (value.tag()) {
    case Value::Tag::null:
    case Value::Tag::reference:
        return CosKind::null;
    case Value::Tag::integer:
        return CosKind::integer;
    // Two ways to hold a real number: in steps of 1/65536, or as an integer with a count of
    // decimal places.
    case Value::Tag::fixed:
    case Value::Tag::decimal:
        return CosKind::fixed;
    case Value::Tag::boolean:
        return CosKind::boolean;
    case Value::Tag::name:
        return CosKind::name;
    case Value::Tag::node:
        break;
    }
    // Indexed by the alternatives of Content, so both have to keep the same order; the assertion
    // compares just their counts.
    static constexpr CosKind kinds[] = {CosKind::null, CosKind::integer, CosKind::fixed,
        CosKind::string, CosKind::array, CosKind::dictionary, CosKind::stream};
    static_assert(std::size(kinds) == std::variant_size_v<Content>);
    return kinds[value.node()->content.index()];
}

CosDoc getObjectDoc(CosObj object)
{
    const Value value{object};
    if (getObjectType(object) == CosKind::null)
        return nullptr;
    // Scalars carry the serial of their document instead of a pointer to it.
    return value.node() ? value.node()->document : findDocument(value.serial());
}

bool isIndirect(CosObj object)
{
    return getObjectNumber(object) != 0;
}

// 0 means direct. A scalar carried by its handle has no node and so no number.
std::int32_t getObjectNumber(CosObj object)
{
    const CosObj node = Value{object}.node();
    return node ? static_cast<std::int32_t>(node->number) : 0;
}

// Different objects may share a hash: the integer 5 has 5, and so has a node whose id is 5.
std::uint32_t getObjectHash(CosObj object)
{
    const Value value{object};
    return value.node() ? value.node()->id : static_cast<std::uint32_t>(value.number());
}

bool objectsEqual(CosObj a, CosObj b)
{
    return compareObjects(a, b) == 0;
}

// Compares identity, not content: two strings with the same bytes differ. All that reads as null
// counts as one object, be it destroyed or a null handle. The order has no meaning beyond being
// consistent.
int compareObjects(CosObj a, CosObj b)
{
    const auto rank = [](CosObj object) {
        return getObjectType(object) == CosKind::null ? Value{}.bits() : Value{object}.bits();
    };
    return rank(a) < rank(b) ? -1 : rank(a) > rank(b);
}

// A handle can be read as long as the document lives, whoever holds it. Long after its object was
// destroyed, it may be that of another one.
void acquireObject(CosObj) { }

// Whoever has made an object, or put another in its place, says so that it may go: others may hold
// or name it still.
void releaseObject(CosObj object)
{
    constexpr std::size_t mostInHand = 1000;
    const CosObj released = Value{object}.node();
    if (!released)
        return;
    CosDocRecord& document = *released->document;
    // The id is kept beside the node, as the node may have become another object by the time its
    // turn comes.
    document.released.emplace_back(released, released->id);
    if (document.released.size() <= mostInHand)
        return;
    // The queue keeps the last 1000 releases. The next one makes the oldest due, which is judged
    // by its state now and not by that at its release.
    const auto [node, id] = document.released.front();
    document.released.pop_front();
    if (node->id != id || getObjectType(node) == CosKind::null)
        return;
    // A direct object that a container has taken in meanwhile stays. An indirect one may still be
    // referred to, so it is just noted down, and not even that if its number is of the opened
    // file.
    if (!node->number && node->holders == 0)
        giveBackWithParts(node);
    else if (node->number && !document.isOfOpenedFile(node->number))
        document.releasedIndirect.emplace_back(node, id);
}

void destroyObject(CosObj object)
{
    const CosObj node = Value{object}.node();
    if (!node || getObjectType(object) == CosKind::null)
        return;
    // No container holds a loose object and no number leads to it, so its end doesn't change the
    // document.
    const bool isLoose = !node->number && node->holders == 0;
    if (!isLoose)
        markChanged(node);
    // Appearances come and go by the thousand, and so do copies that were never stored.
    if (streamOf(node) || isLoose)
        giveBackWithParts(node);
    else
        node->content = Value{};
    // This needs the node to have its number still, even after giveBackWithParts. The table entry
    // is cleared by that number first, so that references to it read as null, and then the node
    // loses it.
    if (node->number) {
        CosDocRecord& document = *node->document;
        IndirectObject& entry = document.objects[node->number];
        if (!document.isOfOpenedFile(node->number))
            document.droppedNumbers.push_back(node->number);
        entry.node = nullptr;
        entry.state = IndirectObject::State::destroyed;
        node->number = 0;
    }
}

CosObj newInteger(CosDoc document, bool indirect, std::int32_t value)
{
    return makeScalar(document, indirect, Value::integer(required(document).serial, value));
}

CosObj newInteger64(CosDoc document, bool indirect, std::int64_t value)
{
    // 5,000,000,000 is altered by the cast and gets a node of its own, while 5 comes through and
    // fits into the handle.
    if (value == static_cast<std::int32_t>(value))
        return newInteger(document, indirect, static_cast<std::int32_t>(value));
    return make(document, indirect, value);
}

CosObj newFixed(CosDoc document, bool indirect, Fixed value)
{
    return makeScalar(document, indirect, Value::fixed(required(document).serial, value));
}

// Widened directly, 0.1f would become 0.10000000149. Going by way of the text 0.1 gives the double
// nearest to 0.1.
CosObj newReal(CosDoc document, bool indirect, float value)
{
    // The shortest decimal that is this number in single precision.
    return newNumberFromDouble(document, indirect, std::stod(formatReal(value)));
}

// The node holds a double, so a whole number stays a real: -12 is written as -12.0. Infinity and
// NaN can't be written in PDF and raise.
CosObj newNumberFromDouble(CosDoc document, bool indirect, double value)
{
    if (!std::isfinite(value))
        raiseError(errBadParameter);
    return make(document, indirect, value);
}

CosObj newBoolean(CosDoc document, bool indirect, bool value)
{
    return makeScalar(document, indirect, Value::boolean(required(document).serial, value));
}

CosObj newName(CosDoc document, bool indirect, Atom name)
{
    if (!atomName(name))
        raiseError(errBadParameter);
    return makeScalar(document, indirect, Value::name(required(document).serial, name));
}

CosObj newNameFromString(CosDoc document, bool indirect, const char* name)
{
    return newName(document, indirect, internAtom(name));
}

// Takes as many bytes as length says, zeros included. Null bytes give an empty string whatever the
// length, but a negative length raises in either case.
CosObj newString(CosDoc document, bool indirect, const char* bytes, std::int32_t length)
{
    if (length < 0)
        raiseError(errBadParameter);
    return make(document, indirect,
        bytes ? std::string(bytes, static_cast<std::size_t>(length)) : std::string{});
}

// The capacity is a mere hint: a negative one counts as 0, and a huge one reserves room for 1024
// items. The array starts empty and grows as needed.
CosObj newArray(CosDoc document, bool indirect, std::int32_t capacity)
{
    Array array;
    array.reserve(std::clamp(capacity, 0, 1024));
    return make(document, indirect, std::move(array));
}

CosObj newDictionary(CosDoc document, bool indirect, std::int32_t capacity)
{
    Dictionary dictionary;
    dictionary.keys.reserve(std::clamp(capacity, 0, 1024));
    dictionary.values.reserve(std::clamp(capacity, 0, 1024));
    return make(document, indirect, std::move(dictionary));
}

// A wide 0xFFFFFFFE comes back as -2, which has the same 32 bits. Wide numbers outside the
// unsigned range saturate: 2 to the power of 40 gives the largest std::int32_t. Reals raise
// instead of being rounded.
std::int32_t getInteger(CosObj object)
{
    if (const auto wide = contentOf<std::int64_t>(object)) {
        // Flag words are often written unsigned.
        if (*wide >= 0 && *wide <= std::numeric_limits<std::uint32_t>::max())
            return static_cast<std::int32_t>(static_cast<std::uint32_t>(*wide));
        return *wide < 0 ? std::numeric_limits<std::int32_t>::min()
                         : std::numeric_limits<std::int32_t>::max();
    }
    if (getObjectType(object) != CosKind::integer)
        raiseError(errBadParameter);
    return valueOf(object).number();
}

Fixed getFixed(CosObj object)
{
    // Doubles and wide integers live in nodes, which the switch below would refuse, so they come
    // first.
    if (const auto real = contentOf<double>(object))
        return support::floatToFixed(*real);
    if (const auto wide = contentOf<std::int64_t>(object))
        return support::floatToFixed(static_cast<double>(*wide));
    const Value value = valueOf(object);
    switch (value.tag()) {
    case Value::Tag::integer:
        return support::floatToFixed(value.number());
    case Value::Tag::fixed:
        return value.number();
    case Value::Tag::decimal:
        // 125 with 2 places is 1.25, which is 81920 as a Fixed.
        return support::floatToFixed(value.number() / std::pow(10.0, value.places()));
    default:
        raiseError(errBadParameter);
    }
}

bool getBoolean(CosObj object)
{
    if (getObjectType(object) != CosKind::boolean)
        raiseError(errBadParameter);
    return valueOf(object).number() != 0;
}

Atom getNameAtom(CosObj object)
{
    if (getObjectType(object) != CosKind::name)
        raiseError(errBadParameter);
    return valueOf(object).atom();
}

// The pointer leads into the object and holds until the string is changed or destroyed. The length
// may be null, but without it zeros among the bytes can't be told from the end.
const char* getStringBytes(CosObj string, std::int32_t* length)
{
    const std::string& bytes = required(contentOf<std::string>(string));
    if (length)
        *length = static_cast<std::int32_t>(bytes.size());
    return bytes.data();
}

// Unlike the pointer from getStringBytes, the copy doesn't depend on what happens to the object.
char* copyStringBytes(CosObj string, std::int32_t* length)
{
    const std::string& bytes = required(contentOf<std::string>(string));
    if (length)
        *length = static_cast<std::int32_t>(bytes.size());
    return copyForCaller(bytes);
}

void setStringHex(CosObj string, bool hex)
{
    // Raises for anything but a string before the change is marked. The flag alters the spelling,
    // <6869> instead of (hi), and not the bytes.
    required(contentOf<std::string>(string));
    markChanged(string);
    string->isHex = hex;
}

// A key whose value resolves to null counts as absent, such as one with a reference to a destroyed
// object.
bool dictHasKey(CosObj dictionary, Atom key)
{
    return !Value{getDictEntry(dictionary, key)}.isNull();
}

bool dictHasKeyString(CosObj dictionary, const char* key)
{
    // A name without an atom can't be a key here, so the search makes no atom for it. The
    // dictionary is looked at all the same, so that a wrong kind raises whatever the key.
    const Atom atom = findAtom(key);
    dictionaryIn(dictionary);
    return atom != Atom::none && dictHasKey(dictionary, atom);
}

CosObj getDictEntry(CosObj dictionary, Atom key)
{
    const Value value = dictionaryIn(dictionary).find(key);
    return dictionary->document->resolve(value).handle();
}

void putDictEntry(CosObj dictionary, Atom key, CosObj object)
{
    Dictionary& entries = dictionaryIn(dictionary);
    if (!atomName(key))
        raiseError(errBadParameter);
    // This may raise, so it comes before the changes. It also counts the new object before the
    // former one is discounted, so an object put back in its own place isn't without a holder in
    // between.
    const Value value = stored(dictionary, object);
    // In PDF a null value means the same as no entry, so the key goes.
    if (value.isNull())
        return removeDictEntry(dictionary, key);
    markChanged(dictionary);
    discountHolder(entries.find(key));
    entries.put(key, value);
}

void putDictEntryString(CosObj dictionary, const char* key, CosObj value)
{
    putDictEntry(dictionary, internAtom(key), value);
}

void removeDictEntry(CosObj dictionary, Atom key)
{
    Dictionary& entries = dictionaryIn(dictionary);
    const Value former = entries.find(key);
    // Removing what isn't there is no change, so the document isn't marked.
    if (former.isNull())
        return;
    markChanged(dictionary);
    discountHolder(former);
    entries.remove(key);
}

// Without a key, any object: the file keeps what it has of that.
void setDictKeyFlag(CosObj dictionary, Atom key, bool isLeftOut)
{
    if (key == Atom::none)
        requiredNode(dictionary);
    else
        dictionaryIn(dictionary);
    auto& leftOut = dictionary->document->keysLeftOut;
    // Erasing first keeps a key from being listed twice when it is flagged again. The lookup makes
    // an empty list where there was none, and the last branch takes that away.
    std::erase(leftOut[dictionary], key);
    if (isLeftOut)
        leftOut[dictionary].push_back(key);
    else if (leftOut[dictionary].empty())
        leftOut.erase(dictionary);
}

bool isWritten(CosObj dictionary, Atom key)
{
    const auto& leftOut = dictionary->document->keysLeftOut;
    const auto found = leftOut.find(dictionary);
    return found == leftOut.end() || std::ranges::find(found->second, key) == found->second.end();
}

// In a file that needed no repair, even a reference that leads nowhere is written as it stands.
bool isLost(const CosDocRecord& document, Value value)
{
    if (!value.isReference() || !document.file || !document.file->isRepaired())
        return false;
    const std::uint32_t number = value.referredNumber();
    return number >= document.objects.size()
        || document.objects[number].state == IndirectObject::State::missing;
}

std::int32_t getArrayLength(CosObj array)
{
    return static_cast<std::int32_t>(arrayIn(array).size());
}

// An index out of range, even a negative one, gives the null object here, while the routines that
// change arrays raise for a negative one.
CosObj getArrayItem(CosObj array, std::int32_t index)
{
    const Array& items = arrayIn(array);
    if (index < 0 || static_cast<std::size_t>(index) >= items.size())
        return getNullObject();
    return array->document->resolve(items[index]).handle();
}

void putArrayItem(CosObj array, std::int32_t index, CosObj object)
{
    Array& items = arrayIn(array);
    const std::size_t position = requiredIndex(index);
    const Value value = stored(array, object);
    markChanged(array);
    // Putting an item at 5 into [0 1 2] fills places 3 and 4 with null.
    if (position >= items.size())
        items.resize(position + 1);
    discountHolder(items[position]);
    items[position] = value;
}

void insertArrayItem(CosObj array, std::int32_t index, CosObj object)
{
    Array& items = arrayIn(array);
    const std::size_t position = requiredIndex(index);
    // There is nothing to shift at the end or beyond it, and putArrayItem also fills a gap.
    if (position >= items.size())
        return putArrayItem(array, index, object);
    const Value value = stored(array, object);
    markChanged(array);
    items.insert(items.begin() + index, value);
}

void removeArrayItemAt(CosObj array, std::int32_t index)
{
    Array& items = arrayIn(array);
    // An index past the end is ignored, but a negative one raises in requiredIndex.
    if (requiredIndex(index) >= items.size())
        return;
    markChanged(array);
    discountHolder(items[index]);
    items.erase(items.begin() + index);
}

void removeArrayObject(CosObj array, CosObj object)
{
    const Array& items = arrayIn(array);
    // Looks for the word that the array would hold, so an indirect object is found by its
    // reference. The first match goes, later ones stay.
    const auto found = std::find(items.begin(), items.end(), wordOf(array->document, object));
    if (found != items.end())
        removeArrayItemAt(array, static_cast<std::int32_t>(found - items.begin()));
}

// Walks a copy, so the visitor may change the container: entries removed meanwhile are still
// visited, and new ones aren't. Values are resolved when their turn comes. An array passes the
// null object as the name and shows its null items too, while a dictionary skips entries that
// resolve to null. The result is false when the visitor stopped the walk.
bool enumerateEntries(CosObj container, CosEntryVisitor visitor, void* clientData)
{
    const CosObj node = requiredNode(container);
    const CosDoc document = node->document;
    // Counts the walks under way in this document. The destructor takes one off again on an early
    // return as well.
    struct Enumeration {
        explicit Enumeration(int& count)
            : count{count}
        {
            ++count;
        }
        ~Enumeration() { --count; }
        int& count;
    } const underWay{document->enumerations};
    if (const auto array = arrayOf(node)) {
        for (const Value value : Array{*array})
            if (!visitor(getNullObject(), document->resolve(value).handle(), clientData))
                return false;
        return true;
    }
    const Dictionary entries = dictionaryIn(node);
    for (std::size_t i = 0; i < entries.keys.size(); ++i) {
        const Value value = document->resolve(entries.values[i]);
        const Value key = Value::name(document->serial, entries.keys[i]);
        if (!value.isNull() && !visitor(key.handle(), value.handle(), clientData))
            return false;
    }
    return true;
}

}
