/*
 * Checks the structure tree from both ends and registers its objects and the document's named
 * scripts. walkStructTree goes down from the root and tests each object or content reference
 * without a number; walkParentTree goes through the numbered entries and tests the same kinds of
 * reference against their number. Both meet in checkStructKid, which compares with annotParents_
 * and contentParents_. These must be filled before either walk, or every reference is reported as
 * unknown.
 */
#include "forms/host/tables/host_callback.h"
#include "forms/tools/dialogs/checker/checker_text.h"
#include "forms/tools/dialogs/checker/doc_checker.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pds_read.h"

// The checker's walks over the structure tree, its parent tree and the document's scripts.

namespace {

// K may hold a single kid instead of an array, in which case the entry itself is the kid.
CosObj GetStructKidObject(CosObj element, std::int32_t index)
{
    return GetItemOrSelf(GetEntryOrNull(element, "K"_atom), index);
}

bool hasKey(CosObj dictionary, Atom key)
{
    return IsDict(dictionary) && Cos.dictHasKey(dictionary, key);
}

// If the host call does not complete, the kind stays none. That matches neither OBJR nor MC, so
// the callers pass over the kid and go on with the next.
Atom kindOfKid(CosObj element, std::int32_t index)
{
    Atom kind = Atom::none;
    tryHost([&] { kind = PDSRead.getStructElemKid(element, index, nullptr); });
    return kind;
}

xqString titleOf(CosObj element)
{
    char buffer[512] = {};
    const auto length
        = static_cast<std::size_t>(PDSRead.getStructElemTitle(element, buffer, sizeof buffer));
    // The view is bounded by the returned length, not by a terminator, so zero bytes inside the
    // title do not cut it short.
    return XQStringFromFormString({std::string_view{buffer, length}, FormString::detect});
}

}

void CDynamicDocChecker::walkStructTree()
{
    CosObj root;
    if (!PDSRead.getStructTreeRoot(document_, &root) || PDSRead.getRootKidCount(root) == 0)
        return;
    registerObject({}, "XObject- PDStructureTreeRoot", root);
    walkStructElem(PDSRead.getRootKid(root, 0), 0, {}, 0);
}

// Writes one line per element, indented by depth, where index is the element's position among its
// parent's kids. The recursion runs inside the callback given to enter, so each level of the tree
// passes through it.
void CDynamicDocChecker::walkStructElem(
    CosObj element, std::size_t depth, Text parentPath, std::int32_t index)
{
    if (IsNull(element))
        return;
    enter(element, [&] {
        const std::string type{AtomText(PDSRead.getStructElemType(element))};
        write("\n" + std::string(depth, ' ') + type);
        if (const xqString title = titleOf(element); !title.isEmpty())
            write(" : " + std::string{title.view()});
        writeFormatted(": i=%d", index);
        // The path grows by one type per level and starts with a dot because the root passes an
        // empty one: a Sect below a Document is registered as .Document.Sect.
        const std::string path = std::string{parentPath} + "." + type;
        registerObject(path, "XObject- PDStructureElement", element);

        for (std::int32_t k = 0; k < PDSRead.getStructElemKidCount(element) && mayVisit(); ++k) {
            CosObj kid;
            const Atom kind = PDSRead.getStructElemKidInfo(element, k, &kid);
            if (kind == "StructElem"_atom) {
                walkStructElem(kid, depth + 1, path, k);
            } else if (kind == "MC"_atom || kind == "OBJR"_atom) {
                registerObject(path,
                    kind == "MC"_atom ? "XObject- PDStructureMCElement"
                                      : "XObject- PDStructureOBJRElement",
                    kid);
                write(": ");
                // No number is known when coming from above, so only membership in the sets is
                // tested here. The result is dropped because errors are counted only for the
                // parent tree.
                checkStructKid(std::nullopt, kid);
            }
        }
    });
}

// Picks the check by the Type of the kid. A kid of another type, or without one, counts as sound,
// since there is no object or stream to compare.
bool CDynamicDocChecker::checkStructKid(std::optional<std::int32_t> parentNumber, CosObj kid)
{
    const Atom type = GetDictNameAt(kid, "Type"_atom, 0);
    if (type == "OBJR"_atom)
        return checkObjectReference(parentNumber, GetEntryOrNull(kid, "Obj"_atom));
    if (type == "MCR"_atom)
        return checkContentReference(parentNumber, GetEntryOrNull(kid, "Stm"_atom));
    return true;
}

// Membership in the set is tested first and reported in any case. With a number, the result is
// true only if the object is in the set and the map holds this very object under that number;
// being known under a different number is not enough.
bool CDynamicDocChecker::checkObjectReference(
    std::optional<std::int32_t> parentNumber, CosObj object)
{
    const bool isKnown = annotParents_.objects.contains(object);
    if (isKnown) {
        writeWithId("Obj/PDAnnot exists in set", object);
    } else {
        writeWithId("ERROR: Obj/PDAnnot DOES NOT exist in set", object);
        // An annotation that only the structure points to is registered with its appearances under
        // a label of its own, which keeps it apart from those found elsewhere.
        registerObject({}, "XObject- Garbage Annot pointed to by Structure", object);
        registerAppearances(
            {}, object, "XObject- Garbage Appearance of Garbage Annot pointed to by Structure");
    }
    if (!parentNumber)
        return isKnown;

    const auto found = annotParents_.byNumber.find(*parentNumber);
    if (found == annotParents_.byNumber.end()) {
        writeWithId("ERROR: No Obj with parentID exists in map", object);
        CosObj title;
        const xqString name
            = GetDictEntryIfPresent(object, "T"_atom, title) && IsCosKind(title, CosKind::string)
            ? CosKeyText(title)
            : xqString{};
        registerObject(name, "XObject- Annot in NumTree NOT in PDSTree", object);
        registerAppearances(name, object, "Annot Appearance in NumTree NOT in PDSTree");
        return false;
    }
    if (!Cos.objectsEqual(found->second, object)) {
        writeWithId("ERROR: Obj in PDSElement is NOT the same as obj in PDAnnot", object);
        return false;
    }
    writeWithId("Obj in PDSElement is same as obj in PDAnnot", object);
    return isKnown;
}

// Follows the same steps as checkObjectReference, but for streams and against contentParents_,
// which dumpForm fills. Nothing is registered here.
bool CDynamicDocChecker::checkContentReference(
    std::optional<std::int32_t> parentNumber, CosObj stream)
{
    const bool isKnown = contentParents_.objects.contains(stream);
    if (isKnown)
        writeWithId("Stream exists in set ", stream);
    else
        write("ERROR: Stream DOES NOT exist in set");
    if (!parentNumber)
        return isKnown;

    const auto found = contentParents_.byNumber.find(*parentNumber);
    if (found == contentParents_.byNumber.end()) {
        write("ERROR: No Stream with parentID exists in map");
        return false;
    }
    if (!Cos.objectsEqual(found->second, stream)) {
        write("ERROR: Steram in PDSElement is NOT the same as Stream in Content");
        return false;
    }
    write("Stream in PDSElement is same as Stream in Content");
    return isKnown;
}

void CDynamicDocChecker::walkParentTree()
{
    CosObj root;
    if (!PDSRead.getStructTreeRoot(document_, &root))
        return;
    const CosObj tree = GetEntryOrNull(root, "ParentTree"_atom);
    if (IsNull(tree))
        return;
    // The counters are members because the entries arrive one by one through a callback; they
    // start from zero so that a second walk does not add to the first.
    parentTreeErrors_ = parentTreeEntries_ = 0;
    write("\nStart Structure Parent NumTree\n");
    // The callback has no object of its own, so this is passed as its data and
    // checkParentTreeEntry is called on it for the entries.
    PDModel.enumerateNumberTree(PDModel.numberTreeFromCosObj(tree),
        hostCallback<entryCallback<&CDynamicDocChecker::checkParentTreeEntry>>(), this);
    writeFormatted(
        " PDNumTree: Errors in %u of %u Entries\n", parentTreeErrors_, parentTreeEntries_);
}

// An entry is either one structure element, which owns an object, or an array of elements, which
// own the marked content of a stream. The S key tells an element apart. An entry adds at most one
// to the errors, however many of its kids fail.
void CDynamicDocChecker::checkParentTreeEntry(CosObj key, CosObj value)
{
    const std::int32_t number = Cos.getInteger(key);
    ++parentTreeEntries_;
    writeFormatted(" PDNumTreeEntry %d :\n", number);
    bool isSound = false;
    if (hasKey(value, "S"_atom))
        isSound = checkObjectOwner(number, value);
    else if (IsArray(value))
        isSound = checkContentOwners(number, value);
    else
        writeFormatted("ERROR: PDNumTreeEntry NEITHER OBJR OR MC %d \n", number);
    if (!isSound)
        ++parentTreeErrors_;
}

bool CDynamicDocChecker::checkObjectOwner(std::int32_t number, CosObj element)
{
    bool isSound = hasKey(element, "P"_atom);
    if (!isSound)
        write("     ERROR NO PARENT \n");
    for (std::int32_t k = 0; k < PDSRead.getStructElemKidCount(element) && mayVisit(); ++k) {
        if (kindOfKid(element, k) != "OBJR"_atom)
            continue;
        write("     OBJR");
        // The &= evaluates its right side even after a failure, so the remaining kids are still
        // checked and reported.
        isSound &= checkStructKid(number, GetStructKidObject(element, k));
    }
    write("\n");
    return isSound;
}

// An empty slot or an element without P makes the entry unsound, but the loop goes on to report
// the rest. An item that is not empty yet has no S key is skipped without changing the result, and
// an empty array is sound.
bool CDynamicDocChecker::checkContentOwners(std::int32_t number, CosObj elements)
{
    bool isSound = true;
    for (std::int32_t j = 0; j < Cos.getArrayLength(elements) && mayVisit(); ++j) {
        const CosObj element = Cos.getArrayItem(elements, j);
        if (IsNull(element)) {
            writeFormatted("     ERROR - Found empty Entry in Array index %d\n", j);
            isSound = false;
        }
        if (!hasKey(element, "S"_atom))
            continue;
        if (!hasKey(element, "P"_atom)) {
            writeFormatted(
                "     ERROR - Found Entry with No P Key, probably garbage, in Array index %d\n", j);
            isSound = false;
        }
        for (std::int32_t k = 0; k < PDSRead.getStructElemKidCount(element) && mayVisit(); ++k) {
            if (kindOfKid(element, k) != "MC"_atom)
                continue;
            writeFormatted("     MC %d ", number);
            isSound &= checkStructKid(number, GetStructKidObject(element, k));
            write("\n");
        }
    }
    return isSound;
}

// Each step down, from the catalog to Names to JavaScript, registers the entry and returns it for
// the next step. The walk ends quietly where a level is absent.
void CDynamicDocChecker::registerNamesJavaScript()
{
    constexpr Text label = "Names Dict in Catalog";
    const CosObj catalog = Cos.getDocRoot(PDModel.getCosDoc(document_));
    const CosObj names = registerDictEntry({}, label, catalog, "Names"_atom);
    if (!IsDict(names))
        return;
    CosObj scripts;
    if (!GetDictEntryIfPresent(
            registerDictEntry({}, label, names, "JavaScript"_atom), "Names"_atom, scripts))
        return;
    CosObj name = Cos.getNullObject(); // copied only where that counts as visits
    // The array alternates names and values, so the last string seen names the dictionary that
    // follows. For the items Init, dictionary, Open, dictionary, the first dictionary is
    // registered as Init and the second as Open.
    for (std::int32_t i = 0; i < GetLengthOrZero(scripts) && mayVisit(); ++i) {
        const CosObj item = Cos.getArrayItem(scripts, i);
        if (IsCosKind(item, CosKind::string)) {
            name = item;
        } else if (IsDict(item)) {
            const xqString text = CosKeyText(name);
            registerObject(text, "JS in Names Dict in Catalog", item);
            registerDictEntry(text, "JS Stream in Names", item, "JS"_atom);
        }
    }
}
