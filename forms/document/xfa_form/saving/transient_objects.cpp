/*
 * Swaps the live pages and fields of an open form for what its file is to hold, and swaps them
 * back after the save. PutTransientObjectsAside either puts the recorded content of a signed file
 * in place or builds a page with a notice, to which signatures, comments and pages of others are
 * added. Changes to the open document go through an Exchange, kept per document until
 * BringTransientObjectsBack destroys it and thereby undoes them. KeepSignedContent and
 * KeepCommentsOnNotice have to run while the file's own pages are still there;
 * ForgetCommentsOnNotice drops both records.
 */
#include "forms/document/xfa_form/saving/transient_objects.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_form/saving/notice_page.h"
#include "forms/document/xfa_form/saving/signed_content.h"
#include "forms/document/xfa_output/formfields/records/form_pages.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/screen/name_notes.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/direction_marks.h"
#include "pellumo/api/form_flags.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace {

// Bounds the climb along Parent entries, so that a field which is its own ancestor does not keep a
// save going for ever.
constexpr int deepestField = 250;

// What was exchanged in a document, until this ends.
class Exchange {
public:
    explicit Exchange(PDDoc document)
        : document_(document)
    {
    }
    ~Exchange()
    {
        // No error may leave a destructor, so whatever the host raises here ends in tryHost.
        tryHost([this] {
            DocFlagsGuard flags(document_);
            for (const auto& [dictionary, key] : leftOut_)
                insist([&] { Cos.setDictKeyFlag(dictionary, key, false); });
            // Goes backwards because one key can be put twice. If a value A was replaced by B and
            // then by C, the records hold A and B; putting B back first and A last ends with A.
            for (auto entry = former_.rbegin(); entry != former_.rend(); ++entry) {
                insist([&] { Cos.putDictEntry(entry->dictionary, entry->key, entry->value); });
                // Releases what put has acquired, in a call of its own, so that a refusal does not
                // stop the remaining entries from coming back.
                tryHost([&] { Cos.releaseObject(entry->value); });
            }
        });
    }
    Exchange(const Exchange&) = delete;

    void put(CosObj dictionary, Atom key, CosObj value) // the null object removes it
    {
        // Recorded before the change is made. If the host then refuses the change, the destructor
        // merely writes the value that is already there. A key that was missing is recorded with
        // the null object, which removes it again.
        former_.push_back({dictionary, key, Cos.getDictEntry(dictionary, key)});
        Cos.acquireObject(former_.back().value);
        Cos.putDictEntry(dictionary, key, value);
    }
    void put(CosObj dictionary, const SignedContent::Entries& entries)
    {
        for (const auto& [key, value] : entries)
            put(dictionary, key, value);
    }
    // As the file has it.
    void restore(CosObj dictionary, const SignedContent::Entries& entries)
    {
        // Keys that the file doesn't have are removed first, through put, so they return with the
        // rest when the exchange ends.
        for (const Atom key : ListKeys(dictionary))
            if (std::ranges::find(entries, key, &SignedContent::Entries::value_type::first)
                == entries.end())
                put(dictionary, key, Cos.getNullObject());
        put(dictionary, entries);
    }
    // A copy of the array, for the file to get more in it.
    CosObj openList(CosObj dictionary, Atom key)
    {
        const CosObj former = Cos.getDictEntry(dictionary, key);
        // The former array itself is not touched, so undoing the put is enough to lose whatever
        // was appended. Where there was no array, the list starts empty.
        const CosObj list = Cos.newArray(Cos.getObjectDoc(dictionary), false, 1);
        for (std::int32_t i = 0; IsArray(former) && i < Cos.getArrayLength(former); ++i)
            Cos.putArrayItem(list, i, Cos.getArrayItem(former, i));
        put(dictionary, key, list);
        return list;
    }
    // Out of the file alone. Without a key, a signed file keeps what it has of the object.
    void leaveOut(CosObj dictionary, Atom key)
    {
        // The flag is recorded only once it is set, so a refusal leaves nothing to undo.
        Cos.setDictKeyFlag(dictionary, key, true);
        leftOut_.emplace_back(dictionary, key);
    }

private:
    // Without these the open document is lost, so a refusal is not taken at once. Nor does it keep
    // anything else from coming back.
    template <class Call> static void insist(Call call)
    {
        // Stops at the first success and gives up silently after three attempts, which lets the
        // next entry have its turn.
        for (int attempt = 0; attempt < 3 && tryHost(call) != 0; ++attempt) { }
    }

    struct Entry {
        CosObj dictionary;
        Atom key;
        CosObj value;
    };
    PDDoc document_;
    std::vector<Entry> former_;
    std::vector<std::pair<CosObj, Atom>> leftOut_;
};

void append(CosObj array, CosObj item)
{
    Cos.putArrayItem(array, Cos.getArrayLength(array), item);
}

CosObj newPoint(CosDoc document) // where no viewer shows anything
{
    const CosObj rect = Cos.newArray(document, false, 4);
    for (std::int32_t i = 0; i < 4; ++i)
        Cos.putArrayItem(rect, i, Cos.newFixed(document, false, 0));
    return rect;
}

// Moves signed fields into the form of the file, each below the names that it had.
class SignaturesInFile {
public:
    // Of what others have signed, only what gets the fields is written again.
    SignaturesInFile(Exchange& exchange, CosObj fields, CosObj page,
        const std::vector<CosObj>& otherPages, const SignedContent* content = nullptr)
        : exchange_(exchange)
        , document_(Cos.getObjectDoc(fields))
        , fields_(fields)
        , page_(page)
        , otherPages_(otherPages)
        , content_(content)
    {
    }
    // Complete only after the last call of add, since each one can bring further objects into it.
    const std::unordered_set<CosObj>& getWrittenAgain() const { return writtenAgain_; }

    // What other programs have put on the notice's page stays where it is.
    void addOfOthers(CosObj field)
    {
        append(fields_, field);
        const CosObj widgets = Cos.getDictEntry(field, "Kids"_atom);
        const std::int32_t count = IsArray(widgets) ? Cos.getArrayLength(widgets) : 0;
        // A field without kids is its own widget, so the loop runs once with the field itself.
        // With two kids it runs for each of them and not for the field.
        for (std::int32_t i = 0; i < std::max(count, 1); ++i)
            if (const CosObj widget = count ? Cos.getArrayItem(widgets, i) : field;
                IsDict(widget) && !isOnPageOfOthers(widget)) {
                // The number refers to the tags of the open document, and the file gets the
                // notice's tags in their place.
                exchange_.leaveOut(widget, "StructParent"_atom);
                // The widget belongs to the open document, so its change has to be undone. The
                // list on the notice's page can be changed directly, as it is taken off before the
                // next notice is filled.
                exchange_.put(widget, "P"_atom, page_);
                append(GetOrCreateArrayEntry(page_, "Annots"_atom), widget);
            }
    }
    void add(CosObj field)
    {
        if (content_ && content_->entriesOf(field))
            return take(field);
        // The parent must exist in the file's form before the field can be hung below it. A field
        // whose parent is not a dictionary goes to the top level instead.
        const CosObj parent = copyParent(Cos.getDictEntry(field, "Parent"_atom), 0);
        exchange_.put(field, "Parent"_atom, parent);
        append(kidsOf(parent), field);
        const CosObj widgets = Cos.getDictEntry(field, "Kids"_atom);
        // Runs before place, which changes two of the entries that are kept here.
        keepEssential(field);
        // Without kids the field is also the widget, and is placed on the page itself.
        if (!IsArray(widgets))
            return place(field);
        for (std::int32_t i = 0; i < Cos.getArrayLength(widgets); ++i)
            if (const CosObj widget = Cos.getArrayItem(widgets, i); IsDict(widget)) {
                keepEssential(widget);
                place(widget);
            }
    }

private:
    bool isOnPageOfOthers(CosObj widget) const
    {
        return std::ranges::find(otherPages_, Cos.getDictEntry(widget, "P"_atom))
            != otherPages_.end();
    }

    // The null object for a field that has none.
    CosObj copyParent(CosObj parent, int depth)
    {
        if (!IsDict(parent) || depth > deepestField)
            return Cos.getNullObject();
        // Fields with a common parent share one copy of it. For form[0].Sign[0] and
        // form[0].sign[0], the first makes the copy of form[0], and the second finds it here and
        // joins the same Kids.
        if (const auto known = parents_.find(parent); known != parents_.end())
            return known->second;
        // Goes up to the root first, so that each copy is appended to a parent that is already in
        // the file's form.
        const CosObj above = copyParent(Cos.getDictEntry(parent, "Parent"_atom), depth + 1);
        if (const CosObj there = findInFile(kidsOf(above), parent)) {
            // The file has a parent of this name already, so that one is used, with a copied Kids
            // list that can take the new field.
            writeAgain(there, "Kids"_atom);
            return parents_[parent] = there;
        }
        const CosObj copy = Cos.newDictionary(document_, true, 4);
        parents_.emplace(parent, copy);
        // The name is needed for the full name of the fields below, and type and value may be
        // inherited by them. Other entries belong to the open form and are not taken along.
        for (const Atom key : {Atom{"T"_atom}, Atom{"FT"_atom}, Atom{"V"_atom}})
            if (const CosObj value = Cos.getDictEntry(parent, key); !IsNull(value))
                Cos.putDictEntry(copy, key, value);
        Cos.putDictEntry(copy, "Kids"_atom, Cos.newArray(document_, false, 1));
        Cos.putDictEntry(copy, "Parent"_atom, above);
        append(kidsOf(above), copy);
        return copy;
    }
    CosObj kidsOf(CosObj parent) const
    {
        return IsNull(parent) ? fields_ : Cos.getDictEntry(parent, "Kids"_atom);
    }

    // The null pointer for none.
    CosObj findInFile(CosObj fields, CosObj parent) const
    {
        const FormString name = FormString::fromCosObj(Cos.getDictEntry(parent, "T"_atom));
        // Without recorded content the loop doesn't run at all. With it, only fields that the file
        // already has are considered, so a copy made during this save is not mistaken for one.
        for (std::int32_t i = 0; content_ && i < Cos.getArrayLength(fields); ++i)
            if (const CosObj field = Cos.getArrayItem(fields, i); content_->entriesOf(field)
                && FormString::fromCosObj(Cos.getDictEntry(field, "T"_atom)) == name)
                return field;
        return nullptr;
    }
    void writeAgain(CosObj object, Atom list = Atom::none)
    {
        // An object is restored once per save. A second time would put the recorded list back and
        // lose the fields that were appended since.
        if (!writtenAgain_.insert(object).second)
            return;
        // The object must have recorded entries, as this is not checked here. The callers see to
        // it: fields are looked up first, and changed fields are put on a page only where the
        // record has one.
        exchange_.restore(object, *content_->entriesOf(object));
        if (list != Atom::none)
            exchange_.openList(object, list);
    }

    // One that the file has, and that stays in its place.
    void take(CosObj field)
    {
        const CosObj widgets = Cos.getDictEntry(field, "Kids"_atom);
        // The field and its widgets are separate objects in the file, so each is restored and
        // written on its own.
        std::vector<CosObj> parts{field};
        for (std::int32_t i = 0; IsArray(widgets) && i < Cos.getArrayLength(widgets); ++i)
            parts.push_back(Cos.getArrayItem(widgets, i));
        for (const CosObj part : parts) {
            if (!content_->entriesOf(part))
                continue;
            // Value and appearance of now are read before writeAgain replaces them with the
            // recorded ones, and are put on top afterwards. For a cleared field the value is the
            // null object, so the old signature goes from the file as well.
            const SignedContent::Entries now{{"V"_atom, Cos.getDictEntry(part, "V"_atom)},
                {"AP"_atom, Cos.getDictEntry(part, "AP"_atom)}};
            writeAgain(part);
            exchange_.put(part, now);
        }
    }

    // Takes out all other entries: the rest is the open form's, and refers to what the file doesn't
    // have.
    void keepEssential(CosObj field)
    {
        const Atom kept[] = {"Rect"_atom, "Parent"_atom, "P"_atom, "Subtype"_atom, "T"_atom,
            "FT"_atom, "Type"_atom, "V"_atom, "AP"_atom, "Kids"_atom, "Lock"_atom, "SV"_atom};
        // The entries are only flagged to be left out and stay in the open form. The flags entry
        // F, for one, is not in the list, so the file has the field without it.
        for (const Atom key : ListKeys(field))
            if (std::ranges::find(kept, key) == std::end(kept))
                exchange_.leaveOut(field, key);
    }

    void place(CosObj widget)
    {
        // Here the page is the one from the signed file. It is restored the first time, and its
        // list of annotations becomes a copy that can grow.
        if (content_)
            writeAgain(page_, "Annots"_atom);
        exchange_.put(widget, "P"_atom, page_);
        exchange_.put(widget, "Rect"_atom, newPoint(document_));
        append(GetOrCreateArrayEntry(page_, "Annots"_atom), widget);
    }

    Exchange& exchange_;
    CosDoc document_;
    CosObj fields_;
    CosObj page_;
    // Held by reference, so the caller's list has to outlive this object.
    const std::vector<CosObj>& otherPages_; // which keep what is on them
    const SignedContent* content_;
    std::unordered_map<CosObj, CosObj> parents_;
    std::unordered_set<CosObj> writtenAgain_;
};

// Fields of other programs have no parent: those of the form are below its root.
struct SignatureFields {
    std::vector<CosObj> ofForm, ofOthers;
};
SignatureFields findSignatureFields(PDDoc document)
{
    SignatureFields fields;
    // Without the signature library there is nothing to ask, and both lists stay empty.
    if (DigSigHFT)
        DigSigHFT.enumSigFields(document, hostCallback<[](PDDoc, CosObj each, void* found) {
            auto& [ofForm, ofOthers] = *static_cast<SignatureFields*>(found);
            (IsDict(Cos.getDictEntry(each, "Parent"_atom)) ? ofForm : ofOthers).push_back(each);
            return true;
        }>(),
            &fields);
    return fields;
}

std::vector<CosObj> findSignaturesForFile(PDDoc document)
{
    constexpr std::int32_t oneSpeaksForAll = 2;
    // If one field speaks for all and the host names it, that one alone goes into the file. In any
    // other case, also without the library, it is the signed fields that are found.
    if (CosObj field = nullptr; DigSigPrivHFT
        && DigSigPrivHFT.getDocSignatureState(document, &field, nullptr) == oneSpeaksForAll
        && field)
        return {field};
    return FindSignedFields(document);
}

// The notice's page with its tags, as objects of the document: a catalog that nothing refers to. It
// is made once, or each save would leave unused numbers in the file.
CosObj getNotice(PDDoc document, CosObj& notice)
{
    // The caller's variable keeps the notice from one save to the next, so whatever a save adds to
    // it is still there in the next.
    if (notice)
        return notice;
    const PDDoc scratch = PDModel.createDoc();
    if (!scratch)
        ThrowEngineError(IDS_VUV_ZERERIDU_SAVE_ERROR);
    // Closes the scratch document on an error, too. In the return below the copy is finished
    // before this runs.
    const AtEnd close([&] { PDModel.closeDoc(scratch); });
    AddNoticePage(scratch, document);
    return notice = Cos.copyObject(
               Cos.getDocRoot(PDModel.getCosDoc(scratch)), PDModel.getCosDoc(document), true);
}

struct KeptOfNotice {
    std::vector<CosObj> comments; // and the fields that stand beside them
    std::vector<std::pair<Atom, CosObj>> drawing; // empty where nobody has drawn on the page
    std::string drawnText; // what that says
    CosObj layers = nullptr; // OCProperties; null without any
    bool hasSignatureFields = false; // of the form, for other programs to sign in
};
// An entry means that the document has been looked through, even if nothing was found on its
// notice.
std::unordered_map<PDDoc, KeptOfNotice>& keptOfNotices()
{
    static auto& all = *new std::unordered_map<PDDoc, KeptOfNotice>;
    return all;
}

// What the document's file has; nothing where nobody has signed it.
std::unordered_map<PDDoc, std::optional<SignedContent>>& signedContents()
{
    // A missing entry means that nobody has looked yet, an empty one that no signed content is
    // known.
    static auto& all = *new std::unordered_map<PDDoc, std::optional<SignedContent>>;
    return all;
}

Atom nameIn(CosObj dictionary, Atom key)
{
    // Gives Atom::none for a missing entry and for one that is not a name, so callers can compare
    // without checking the kind.
    const CosObj name = Cos.getDictEntry(dictionary, key);
    return Cos.getObjectType(name) == CosKind::name ? Cos.getNameAtom(name) : Atom::none;
}

// The form's own fields are below its root, and signature fields stay with the live pages.
bool isFieldOfOthers(CosObj annotation)
{
    // Such a field is also its own widget: it has a type and a name itself, and neither parent nor
    // kids.
    const Atom type = nameIn(annotation, "FT"_atom);
    return type != Atom::none && type != "Sig"_atom && Cos.dictHasKey(annotation, "T"_atom)
        && !Cos.dictHasKey(annotation, "Parent"_atom) && !Cos.dictHasKey(annotation, "Kids"_atom);
}

// A link to a page would bring a copy of that.
bool leadsToAddress(CosObj link)
{
    const CosObj action = Cos.getDictEntry(link, "A"_atom);
    return IsDict(action) && nameIn(action, "S"_atom) == "URI"_atom;
}

// The notices of other programs have links of their own, which go with them.
bool isPutOnNotice(CosObj annotation, bool isOwnNotice)
{
    const Atom subtype = IsDict(annotation) ? nameIn(annotation, "Subtype"_atom) : Atom::none;
    if (subtype == "Widget"_atom)
        return isFieldOfOthers(annotation);
    // An annotation without a subtype, or an item that is no dictionary, ends here with Atom::none
    // and is not kept.
    return subtype == "Link"_atom ? isOwnNotice && leadsToAddress(annotation)
                                  : subtype != Atom::none;
}

bool isEmpty(CosObj dictionary)
{
    // The callback stops at the first entry, so the enumeration runs to its end only if there is
    // none.
    return Cos.enumerateEntries(
        dictionary, hostCallback<[](CosObj, CosObj, void*) { return false; }>(), nullptr);
}

// The first ones stand in front of the notice.
void putPagesAround(CosObj notice, CosObj tree, const std::vector<CosObj>& others,
    std::size_t countBefore, Exchange& exchange)
{
    const CosDoc objects = Cos.getObjectDoc(tree);
    const CosObj kids = Cos.newArray(objects, false, 1);
    // With three other pages and a countBefore of 2 the order is first, second, notice, third: the
    // loop adds the notice once the list has two pages. With 0 it is added here, and the length in
    // the loop is then 2 or more.
    if (countBefore == 0)
        append(kids, notice);
    for (const CosObj page : others) {
        // What a page inherits comes from its former parent, so it is written into the page itself
        // before Parent changes. Otherwise the page could lose its size or its fonts in the file.
        for (const Atom key : {Atom{"MediaBox"_atom}, Atom{"CropBox"_atom}, Atom{"Resources"_atom},
                 Atom{"Rotate"_atom}})
            if (const CosObj value = GetInheritedEntry(page, key);
                !IsNull(value) && !Cos.dictHasKey(page, key))
                exchange.put(page, key, value);
        exchange.put(page, "Parent"_atom, tree);
        append(kids, page);
        if (std::cmp_equal(Cos.getArrayLength(kids), countBefore))
            append(kids, notice);
    }
    Cos.putDictEntry(tree, "Kids"_atom, kids);
    // The tree is flat and each kid is a page, so the length of the list is the number of pages.
    Cos.putDictEntry(tree, "Count"_atom, Cos.newInteger(objects, false, Cos.getArrayLength(kids)));
}

void addFieldsOf(CosObj page, CosObj fields)
{
    const CosObj annotations = Cos.getDictEntry(page, "Annots"_atom);
    for (std::int32_t i = 0; IsArray(annotations) && i < Cos.getArrayLength(annotations); ++i) {
        CosObj field = Cos.getArrayItem(annotations, i);
        if (!IsDict(field) || nameIn(field, "Subtype"_atom) != "Widget"_atom)
            continue;
        // The form lists only topmost fields, so this climbs from the widget to its root. Two
        // widgets of one field lead to the same root, which is added once.
        for (int depth = 0; depth < deepestField && Cos.dictHasKey(field, "Parent"_atom); ++depth)
            field = Cos.getDictEntry(field, "Parent"_atom);
        if (FindArrayItemIndex(fields, field) < 0)
            append(fields, field);
    }
}

// All of it stays as it is, but for the fields that somebody has signed since, or cleared.
void putSignedContent(
    Exchange& exchange, PDDoc document, SignedContent& content, const std::vector<CosObj>& changed)
{
    const CosDoc objects = PDModel.getCosDoc(document);
    const CosObj catalog = Cos.getDocRoot(objects), form = GetFormDict(objects);
    // First the whole recorded state is put in place; the steps below build on it.
    exchange.put(catalog, content.ofCatalog());
    exchange.put(form, content.ofForm());
    if (const CosObj pieces = Cos.getDictEntry(catalog, "PieceInfo"_atom); IsDict(pieces)) {
        // The dictionary may hold notes of other programs, so only the form's own is exchanged. If
        // nothing is left in it, it goes from the file altogether.
        exchange.put(pieces, GetFormPagesKey(), content.noteOfPages());
        if (isEmpty(pieces))
            exchange.put(catalog, "PieceInfo"_atom, Cos.getNullObject());
    }
    // Reads the entry that was just put, so new fields join the file's list and not the open
    // form's. Without changes that list is left as it is.
    const CosObj fields = changed.empty() ? Cos.getDictEntry(form, "Fields"_atom)
                                          : exchange.openList(form, "Fields"_atom);
    const std::vector<CosObj> otherPages; // have nothing new
    SignaturesInFile signatures(exchange, fields, content.page(), otherPages, &content);
    for (const CosObj field : changed)
        signatures.add(field);
    // What was not written again keeps the form it has in the signed file.
    for (const CosObj object : content.objects())
        if (!signatures.getWrittenAgain().contains(object))
            exchange.leaveOut(object, Atom::none);
    // Has to run while the file's entries still stand in the document, as it records what it finds
    // there.
    if (!changed.empty())
        content.update(document, signatures.getWrittenAgain());
}

// Of saves under way. Never destroyed: at exit the host may be gone.
std::unordered_map<CosDoc, std::unique_ptr<Exchange>>& exchanges()
{
    static auto& all = *new std::unordered_map<CosDoc, std::unique_ptr<Exchange>>;
    return all;
}

}

void PutTransientObjectsAside(CosDoc objects, piDocumentContext& context)
{
    const PDDoc document = context.getDocument();
    const DocFlagsGuard flags(document);
    // Until it is stored in exchanges, this pointer owns the exchange, so an error in between
    // destroys it and puts everything back.
    auto exchange = std::make_unique<Exchange>(document);
    const CosObj catalog = Cos.getDocRoot(objects), form = GetFormDict(objects);
    if (std::optional<SignedContent>& content = signedContents()[document]) {
        const std::vector<CosObj> changed = content->findChangedFields(document);
        // Changed fields can join the signed content only if there is a page to put them on and
        // somebody's signature is left. If the only signature has been cleared, the recorded
        // content is dropped and a new notice is built.
        if (changed.empty() || (!IsNull(content->page()) && !FindSignedFields(document).empty())) {
            putSignedContent(*exchange, document, *content, changed);
            exchanges()[objects] = std::move(exchange);
            return;
        }
        content.reset(); // from now on the file has another notice
    }
    const auto kept = keptOfNotices().find(document);
    const auto [ofForm, ofOthers] = findSignatureFields(document);
    // Where the notice offered the form's signature fields for signing, they go into the file
    // whether signed or not. Otherwise only signatures do.
    const std::vector<CosObj> signatures
        = kept != keptOfNotices().end() && kept->second.hasSignatureFields
        ? ofForm
        : findSignaturesForFile(document);
    const CosObj notice = getNotice(document, context.rendering().notice);

    const CosObj pages = Cos.getDictEntry(notice, "Pages"_atom);
    const CosObj page = FindNoticePage(pages);
    // The page is the same in each save, and without this it would collect the annotations again
    // and again.
    Cos.removeDictEntry(page, "Annots"_atom); // those of the last save
    const CosObj fields = Cos.newArray(objects, false, 0);
    const std::vector<CosObj> otherPages = ListPagesOfOthers(document);
    putPagesAround(page, pages, otherPages,
        static_cast<std::size_t>(CountPagesBeforeForm(document)), *exchange);
    SignaturesInFile inFile(*exchange, fields, page, otherPages);
    // These come first and are skipped in the next loop, since the signed fields may include some
    // of them.
    for (const CosObj field : ofOthers)
        inFile.addOfOthers(field);
    for (const CosObj field : signatures)
        if (std::ranges::find(ofOthers, field) == ofOthers.end())
            inFile.add(field);
    if (kept != keptOfNotices().end()) {
        for (const CosObj comment : kept->second.comments) {
            // The comments are copies that only the notice uses, so they are changed directly and
            // not through the exchange.
            Cos.putDictEntry(comment, "P"_atom, page);
            append(GetOrCreateArrayEntry(page, "Annots"_atom), comment);
            if (isFieldOfOthers(comment))
                append(fields, comment);
        }
        // Replaces the notice's own contents and resources, because the kept drawing already
        // includes the page as it was drawn on.
        for (const auto& [key, value] : kept->second.drawing)
            Cos.putDictEntry(page, key, value);
        if (kept->second.layers)
            exchange->put(catalog, "OCProperties"_atom, kept->second.layers);
    }
    for (const CosObj other : otherPages)
        addFieldsOf(other, fields);
    // Put only now that the list is complete; the open form's own list stays untouched and comes
    // back with the exchange.
    exchange->put(form, "Fields"_atom, fields);
    exchange->put(form, "CO"_atom, Cos.getNullObject()); // the order of fields that stay here
    for (const Atom key : {Atom{"MarkInfo"_atom}, Atom{"Pages"_atom}, Atom{"StructTreeRoot"_atom}})
        exchange->put(catalog, key, Cos.getDictEntry(notice, key));
    // Notes the notice as the form's page in the file, so that it can be told from pages of others
    // later.
    exchange->put(GetFormPagesPiece(document), "Private"_atom, NewFormPagesNote(objects, {page}));
    Cos.putDictEntry(catalog, "NeedsRendering"_atom, Cos.newBoolean(objects, false, true));
    exchanges()[objects] = std::move(exchange);
    // Reads the catalog while the notice still stands in it, so a signed save is recorded for the
    // next one. Without a signature the record stays empty.
    signedContents()[document] = SignedContent::read(document);
}

void KeepSignedContent(PDDoc document)
{
    // Only the first call reads. Later ones would find the live pages in the catalog and record
    // those as the file's.
    if (const auto [content, isNew] = signedContents().try_emplace(document); isNew)
        content->second = SignedContent::read(document);
}

namespace {

// The notice is text in one stream. Who draws on a page adds streams, or makes drawings of both.
// Empty where nobody has.
std::vector<std::pair<Atom, CosObj>> findDrawingOfOthers(CosObj page)
{
    const CosObj contents = Cos.getDictEntry(page, "Contents"_atom);
    const CosObj resources = GetInheritedEntry(page, "Resources"_atom);
    // An array of two streams counts as drawn on, and so does a single stream whose resources have
    // an XObject entry. One stream of plain text gives nothing.
    const bool hasStreams = IsArray(contents) && Cos.getArrayLength(contents) > 1;
    if (IsNull(contents) || !IsDict(resources)
        || !(hasStreams || Cos.dictHasKey(resources, "XObject"_atom)))
        return {};
    std::vector<std::pair<Atom, CosObj>> drawing{
        {"Contents"_atom, contents}, {"Resources"_atom, resources}};
    // These may be inherited, and the drawing would be shifted, cut or turned on a page with other
    // values.
    for (const Atom key : {Atom{"MediaBox"_atom}, Atom{"CropBox"_atom}, Atom{"Rotate"_atom}})
        if (const CosObj value = GetInheritedEntry(page, key); !IsNull(value))
            drawing.emplace_back(key, value);
    return drawing;
}

}

// Copies, since the originals are emptied with the pages.
void KeepCommentsOnNotice(PDDoc document)
{
    // By a second call the pages may be the live ones, so the first result stands.
    if (keptOfNotices().contains(document))
        return;
    KeptOfNotice& kept = keptOfNotices()[document];
    kept.hasSignatureFields = !findSignatureFields(document).ofForm.empty();
    const DocFlagsGuard flags(document);
    const CosDoc objects = PDModel.getCosDoc(document);
    // Everything to keep is gathered in one array and copied in one go. The order is comments,
    // layers, drawing, and the copies are taken out again in the same order.
    const CosObj all = Cos.newArray(objects, false, 0);
    const std::vector<CosObj> pages = ListFormPages(document);
    const bool isOwnNotice = HasNotedFormPages(document);
    for (const CosObj page : pages) {
        const CosObj annotations = Cos.getDictEntry(page, "Annots"_atom);
        for (std::int32_t n = 0; IsArray(annotations) && n < Cos.getArrayLength(annotations); ++n)
            if (const CosObj each = Cos.getArrayItem(annotations, n);
                isPutOnNotice(each, isOwnNotice)) {
                Cos.removeDictEntry(each, "P"_atom); // or the page would be copied, too
                append(all, each);
            }
    }
    // Taken before the layers and the drawing are appended, so it marks where the comments end.
    const std::int32_t count = Cos.getArrayLength(all);
    const CosObj layers = Cos.getDictEntry(Cos.getDocRoot(objects), "OCProperties"_atom);
    if (IsDict(layers))
        append(all, layers);
    const std::vector<std::pair<Atom, CosObj>> drawing = pages.empty()
        ? std::vector<std::pair<Atom, CosObj>>()
        : findDrawingOfOthers(pages.front());
    for (const auto& [key, value] : drawing)
        append(all, value);
    // Only for the program's own notice, whose text can be taken out of the page's. If reading
    // fails, drawnText stays empty and the drawing is kept all the same.
    if (!drawing.empty() && isOwnNotice)
        tryHost([&] { // without the library that reads pages, nobody knows
            kept.drawnText = WithoutNotice(ReadFirstPage(document));
        });
    // The entry made above remains, with its answer about signature fields, so the document is not
    // looked through again.
    if (Cos.getArrayLength(all) == 0)
        return;
    const CosObj copies = Cos.copyObject(all, objects, true);
    // With two comments, layers and a drawing of two entries, the comments are items 0 and 1, the
    // layers item 2 and the drawing items 3 and 4. The conditions here must match those under
    // which the items were appended.
    std::int32_t next = 0;
    while (next < count)
        kept.comments.push_back(Cos.getArrayItem(copies, next++));
    if (IsDict(layers))
        kept.layers = Cos.getArrayItem(copies, next++);
    for (const auto& [key, value] : drawing)
        kept.drawing.emplace_back(key, Cos.getArrayItem(copies, next++));
}

std::vector<std::string> ListTextsOnNotice(PDDoc document)
{
    std::vector<std::string> texts;
    const auto kept = keptOfNotices().find(document);
    if (kept == keptOfNotices().end())
        return texts;
    for (const CosObj comment : kept->second.comments) {
        const CosObj flags = Cos.getDictEntry(comment, "F"_atom);
        const Atom type = nameIn(comment, "Subtype"_atom);
        // Leaves out fields, links, popups and whatever is hidden. Flags that are not an integer
        // count as not hidden.
        if (type == "Widget"_atom || type == "Popup"_atom || type == "Link"_atom
            || (Cos.getObjectType(flags) == CosKind::integer
                && Cos.getInteger(flags) & annotHidden))
            continue;
        std::string text
            = CAS::Text::fromCosObject(Cos.getDictEntry(comment, "Contents"_atom)).utf8();
        // Puts each text on one line for the sentence it is listed in; "a\r\nb" becomes "a", two
        // spaces and "b". What is then only spaces is dropped.
        std::ranges::replace_if(
            text, [](char unit) { return unit == '\r' || unit == '\n'; }, ' ');
        if (text.find_first_not_of(' ') != text.npos)
            texts.push_back(std::move(text));
    }
    if (!kept->second.drawnText.empty())
        texts.push_back(kept->second.drawnText);
    return texts;
}

void TellOfTextsOnNotice(PDDoc document)
{
    constexpr std::size_t mostTold = 50;
    // Texts come from other people and may contain direction marks, which are escaped so that they
    // cannot reorder the rest of the sentence.
    if (const std::vector<std::string> texts = ListTextsOnNotice(document); !texts.empty())
        ShowEngineAlert(
            xqString("Somebody has written on the page that other programs show in the "
                     "place of this form: "
                + ListInSentence(texts.size(), mostTold,
                    [&](std::size_t i) { return '"' + escapeDirectionMarks(texts[i]) + '"'; })
                + "."),
            EngineAlert::note);
}

void ForgetCommentsOnNotice(PDDoc document)
{
    // The records are found by the document's handle, which a document opened later could be given
    // again. It would then be taken for this one.
    keptOfNotices().erase(document);
    signedContents().erase(document);
}

void BringTransientObjectsBack(CosDoc objects)
{
    // Destroying the exchange is what puts the open document back. Where no save has put anything
    // aside, nothing happens.
    exchanges().erase(objects);
}
