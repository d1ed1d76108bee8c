/*
 * Tells apart fields that share a name though they belong to different copies of a form or to
 * different rows of a table. NameCopiesApart gathers namesakes among siblings, sorts them by page,
 * and compares their answers and the fonts of their pages; then CopyNames gives new names to those
 * that must part. FindFieldOfJoinedCopy changes no names: it looks through the finished field tree
 * for signs that a document was joined from copies, and returns the name of one such field. Both
 * rest on PagesOfFields for the page of a field and on areOfTwoFiles for the origin of two pages.
 */
#include "forms/document/pageview/documents/named_copies.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/copy_names.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/field_type_names.h"
#include "forms/fields/tree/widget_values.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/held_page.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

namespace {

bool hasPartialName(CosObj field)
{
    return IsDict(field) && Cos.getObjectType(Cos.getDictEntry(field, "T"_atom)) == CosKind::string;
}

FormString partialName(CosObj field)
{
    return FormString::fromCosObj(Cos.getDictEntry(field, "T"_atom));
}

// Many programs that join files don't say in a widget where it is: then the pages do.
class PagesOfFields {
public:
    explicit PagesOfFields(PDDoc document)
        : document_(document)
    {
    }

    // That of its first widget; the null object where the file doesn't tell.
    CosObj find(CosObj field)
    {
        // Follows the first kid down until a dictionary names its page. A leaf without that entry
        // is then looked up among the annotations of the pages.
        for (int level = 0; IsDict(field) && level < maxFieldLevels; ++level) {
            if (const CosObj page = Cos.getDictEntry(field, "P"_atom); IsDict(page))
                return page;
            const CosObj kids = Cos.getDictEntry(field, "Kids"_atom);
            if (!IsArray(kids) || Cos.getArrayLength(kids) == 0)
                break;
            field = Cos.getArrayItem(kids, 0);
        }
        // Reading all pages is costly, so it waits for the first field that needs it and happens
        // once.
        if (!pages_)
            readPages();
        const auto found = pages_->find(field);
        return found == pages_->end() ? Cos.getNullObject() : found->second;
    }

private:
    void readPages()
    {
        pages_.emplace();
        for (std::int32_t i = 0; i < PDModel.getPageCount(document_); ++i)
            tryHost([&] {
                const HeldPage held = HeldPage::own(PDModel.acquirePage(document_, i));
                const CosObj page = PDModel.getPageCosObj(held.get());
                // A widget that two pages list stays with the first of them, as emplace doesn't
                // overwrite.
                for (const CosObj widget : GetArrayItems(Cos.getDictEntry(page, "Annots"_atom)))
                    pages_->emplace(widget, page);
            });
    }

    PDDoc document_;
    std::optional<std::unordered_map<CosObj, CosObj>> pages_;
};

std::unordered_set<CosObj> fontsOfPage(CosObj page)
{
    std::unordered_set<CosObj> fonts;
    const CosObj resources = GetInheritedEntry(page, "Resources"_atom);
    if (const CosObj all = IsDict(resources) ? Cos.getDictEntry(resources, "Font"_atom) : resources;
        IsDict(all))
        Cos.enumerateEntries(all, hostCallback<[](CosObj, CosObj font, void* data) {
            // A direct font has no identity that another page could share, so it says nothing
            // about a common origin.
            if (Cos.isIndirect(font))
                static_cast<std::unordered_set<CosObj>*>(data)->insert(font);
            return true;
        }>(),
            &fonts);
    return fonts;
}

// Pages that were made together share their fonts.
bool areOfTwoFiles(CosObj page, CosObj other)
{
    // Pages with fonts 1, 2 and fonts 3, 4 are of two files; with 1, 2 and 2, 3 they are not. A
    // page without fonts to compare proves nothing, and the answer is no.
    const std::unordered_set<CosObj> fonts = fontsOfPage(page), others = fontsOfPage(other);
    return !fonts.empty() && !others.empty()
        && std::ranges::none_of(fonts, [&](CosObj font) { return others.contains(font); });
}

// Whether the two fields, or two of one name below them, were answered, and not in the same way. In
// copies that an author has made of a field, other programs may have filled in one alone; of two
// files, the other one is still to be filled in.
bool areAnsweredOtherwise(CosObj one, CosObj other, bool areOfTwoFiles)
{
    std::unordered_set<CosObj> seen;
    for (std::vector todo{std::pair{one, other}}; !todo.empty();) {
        const auto [first, second] = todo.back();
        todo.pop_back();
        if (!seen.insert(second).second)
            continue;
        // The values have to be in the field dictionaries before they are compared, since a file
        // may have them in the widgets alone.
        for (const CosObj field : {first, second})
            TakeValueFromWidgets(field);
        const CosObj value = Cos.getDictEntry(first, "V"_atom),
                     otherValue = Cos.getDictEntry(second, "V"_atom);
        const bool isBlank = IsBlankValue(value), isOtherBlank = IsBlankValue(otherValue);
        // With "Ann" in one field and nothing in the other, this is a difference between two
        // files, but not within one. Two blank fields never differ, nor do fields of different
        // types.
        if ((areOfTwoFiles ? !(isBlank && isOtherBlank) : !isBlank && !isOtherBlank)
            && GetFieldTypeOfDict(first) == GetFieldTypeOfDict(second)
            && !CosObjectsEquivalent(value, otherValue))
            return true;
        std::unordered_map<std::u16string, CosObj> kids;
        for (const CosObj kid : GetArrayItems(Cos.getDictEntry(first, "Kids"_atom)))
            if (hasPartialName(kid))
                kids.emplace(partialName(kid).units(), kid);
        // Goes on with pairs of the same partial name. A kid that has no counterpart on the other
        // side is no difference.
        if (!kids.empty())
            for (const CosObj kid : GetArrayItems(Cos.getDictEntry(second, "Kids"_atom)))
                if (hasPartialName(kid))
                    if (const auto known = kids.find(partialName(kid).units()); known != kids.end())
                        todo.emplace_back(known->second, kid);
    }
    return false;
}

// What fields of one name say on a page where they say different things: there, a program has given
// the rows of a table the same names. Who fills in only the first of two places leaves the other
// one empty, or a box behind it without its tick.
bool areRows(const std::vector<CosObj>& fields)
{
    // Holds the last field met under each relative name. The names start empty at each of the
    // fields, so the kid "sum" is ".sum" below all of them and can be compared.
    std::map<std::u16string, CosObj> last; // by the name below the field
    std::unordered_set<CosObj> seen;
    for (const CosObj field : fields)
        for (std::vector todo{std::pair{field, std::u16string{}}}; !todo.empty();) {
            const auto [node, name] = todo.back();
            todo.pop_back();
            if (!seen.insert(node).second)
                continue;
            for (const CosObj kid : GetArrayItems(Cos.getDictEntry(node, "Kids"_atom)))
                if (hasPartialName(kid))
                    todo.emplace_back(kid, name + u"." + std::u16string{partialName(kid).units()});
            TakeValueFromWidgets(node);
            const CosObj value = Cos.getDictEntry(node, "V"_atom);
            const bool isBlank = IsBlankValue(value);
            // Blank fields are passed over, but a blank check box is kept: a ticked one after it
            // then shows that they are rows. The reverse, a ticked box followed by a blank one,
            // doesn't count.
            if (isBlank && GetFieldTypeOfDict(node) != "CheckBox"_atom)
                continue;
            const auto [known, isNew] = last.emplace(name, node);
            if (!isNew && !isBlank && CanStandAlone(known->second, node)
                && !CosObjectsEquivalent(Cos.getDictEntry(known->second, "V"_atom), value))
                return true;
            // The next one is compared with its nearest predecessor and not with the first.
            known->second = node;
        }
    return false;
}

// Fields of one name that stand beside each other in the tree, by their pages. The first one's page
// is the first.
using Namesakes = std::vector<std::pair<CosObj, std::vector<CosObj>>>;

// Walks the tree by groups of siblings, as a name has to be unique only among these. On the way,
// names receives every partial name it meets, also those that occur once, for the later search for
// free ones.
std::vector<Namesakes> findNamesakes(
    CosObj form, PagesOfFields& pages, std::unordered_set<std::u16string>& names)
{
    std::vector<Namesakes> all;
    std::unordered_set<CosObj> seen;
    for (std::vector groups{Cos.getDictEntry(form, "Fields"_atom)}; !groups.empty();) {
        const CosObj siblings = groups.back();
        groups.pop_back();
        // Arrays and fields share this set, so an array that is used twice or a circle of kids is
        // walked once.
        if (!seen.insert(siblings).second)
            continue;
        std::map<std::u16string, std::vector<CosObj>> byName;
        for (const CosObj field : GetArrayItems(siblings))
            if (hasPartialName(field) && seen.insert(field).second) {
                byName[std::u16string{partialName(field).units()}].push_back(field);
                if (const CosObj kids = Cos.getDictEntry(field, "Kids"_atom); IsArray(kids))
                    groups.push_back(kids);
            }
        for (const auto& [name, fields] : byName) {
            names.insert(name);
            if (fields.size() == 1)
                continue;
            // The entry is made before a page is known and stays empty if no field has one. Loops
            // over it then do nothing, and its front may be used inside such a loop alone.
            Namesakes& found = all.emplace_back();
            for (const CosObj field : fields) {
                const CosObj page = pages.find(field);
                if (IsNull(page))
                    continue;
                // Pages keep the order in which they first appear. Fields a, b, c on pages P, Q, P
                // give P with a, c and then Q with b.
                auto place = std::ranges::find(found, page, &Namesakes::value_type::first);
                if (place == found.end())
                    place = found.insert(place, {page, {}});
                place->second.push_back(field);
            }
        }
    }
    return all;
}

// Compares the first field on the first page with those on the other pages. Several fields on the
// first page itself are a matter of rows.
bool areCopies(const Namesakes& fields)
{
    return std::ranges::any_of(fields, [&](const auto& onPage) {
        const auto& [firstPage, first] = fields.front();
        if (onPage.first == firstPage)
            return false;
        const bool isOfOtherFile = areOfTwoFiles(firstPage, onPage.first);
        return std::ranges::any_of(onPage.second, [&](CosObj field) {
            return areAnsweredOtherwise(first.front(), field, isOfOtherFile);
        });
    });
}

}

void NameCopiesApart(PDDoc document, bool isToRead)
{
    const CosObj form = GetFormDict(PDModel.getCosDoc(document));
    if (!IsDict(form) || HasXFAForm(document))
        return;
    PagesOfFields pages{document};
    std::unordered_set<std::u16string> known;
    const std::vector<Namesakes> all = findNamesakes(form, pages, known);
    // Who may fill in a form changes the value of one field, and not those of all rows.
    const bool mayName = isToRead || CanEditFormFields(document, nullptr)
        || (CanFillInForm(document, nullptr) && !HasSignedField(document));
    if (all.empty() || !mayName)
        return;
    // One name that gives copies away is enough to part the fields of all names, as a copy brings
    // its whole form along.
    const bool haveCopies = std::ranges::any_of(all, areCopies);
    // Rows are decided by page in the same way: one name with differing values makes rows of its
    // neighbours there too, even if those are still blank.
    std::unordered_set<CosObj> withRows;
    for (const Namesakes& namesakes : all)
        for (const auto& [page, fields] : namesakes)
            if (fields.size() > 1 && !withRows.contains(page) && areRows(fields))
                withRows.insert(page);
    const DocFlagsGuard openingIsNoChange{document};
    CopyNames names;
    // Asking also reserves: a free name is inserted and reported as free, and the next question
    // about it finds it taken.
    const auto isTaken = [&](const FormString& name) {
        return !known.insert(std::u16string{name.units()}).second;
    };
    for (const Namesakes& namesakes : all)
        for (const auto& [page, fields] : namesakes) {
            const bool hasRows = fields.size() > 1 && withRows.contains(page);
            for (const CosObj field : fields) {
                const bool isFirst = field == fields.front();
                const bool isRow = hasRows && (isFirst || CanStandAlone(fields.front(), field));
                // The first field on the first page keeps its name; the others are measured
                // against it.
                if (isFirst && page == namesakes.front().first)
                    continue;
                // With a, b on page P and c on page Q, rows on P alone rename b, if it can stand
                // alone. Copies rename c. On a later page with rows, its first field gets a new
                // name as well.
                if (isRow || (haveCopies && page != namesakes.front().first))
                    names.give(field, page, isTaken, isRow);
            }
        }
    // Follows once all names are given, so that what refers to the renamed fields is handled in
    // one go. An error here doesn't undo the names.
    tryHost([&] { names.follow(form); });
}

// Tries three signs in turn: a telltale name, a field whose counterpart lies on a page of another
// file, and copies of every field that is no copy itself. The text is empty when none of them
// holds.
CAS::Text FindFieldOfJoinedCopy(PDDoc document)
{
    constexpr std::u16string_view digits = u"0123456789", unnamed = u"dummyFieldName"; // by PDFBox
    CPDFieldTree* const tree = GetAllFields(document, true);
    if (!tree)
        return {};
    std::map<std::u16string, CPDField*> fields;
    tree->forEachField(true, [&](CPDField* field) {
        fields.emplace(field->getFullName().units(), field);
        return true;
    });
    // The map is sorted, so if some name begins with this prefix, the first one not below it does.
    if (const auto first = fields.lower_bound(std::u16string{unnamed});
        first != fields.end() && first->first.starts_with(unnamed))
        return first->second->getFullName().toText();
    // Where a program has left all copies the same names, the viewer has added "_2" and so on.
    const auto nameInOneForm = [&](const std::u16string& name) {
        // For "total_2" the mark is the underscore at 5, and "total" is returned if there is such
        // a field and more than one page. "total_" has no digits behind the mark and isn't taken
        // as numbered.
        const std::size_t mark = name.find_last_not_of(digits);
        const bool isNumbered = mark != name.npos && mark + 1 < name.size() && name[mark] == u'_'
            && PDModel.getPageCount(document) > 1 && fields.contains(name.substr(0, mark));
        return isNumbered ? name.substr(0, mark) : GetNameInOneForm(name);
    };
    PagesOfFields pages{document};
    std::map<std::pair<CosObj, CosObj>, bool> known; // of two pages
    const auto areApart = [&](CPDField& first, CPDField& copy) {
        const std::pair both{pages.find(first.getDict()), pages.find(copy.getDict())};
        // The pair is entered as not apart and corrected just when both pages are known, so a
        // field without a page is no proof. Keeping the answer saves comparing the fonts of the
        // same two pages for each field.
        const auto [found, isNew] = known.emplace(both, false);
        if (isNew && !IsNull(both.first) && !IsNull(both.second))
            found->second = areOfTwoFiles(both.first, both.second);
        return found->second;
    };
    std::set<std::u16string> own, copied;
    CPDField* ofCopy = nullptr;
    for (const auto& [name, field] : fields) {
        const std::u16string nameThere = nameInOneForm(name);
        if (nameThere == name) {
            own.insert(name);
            continue;
        }
        // Two versions of a form have some fields in common.
        if (const auto first = fields.find(nameThere);
            first != fields.end() && areApart(*first->second, *field))
            return field->getFullName().toText();
        copied.insert(nameThere);
        ofCopy = ofCopy ? ofCopy : field;
    }
    // Both sets are sorted alike, as includes demands. With a, b, a_2 and b_2 every own name has a
    // copy, and a_2 is returned; without b_2 the numbered name may be the author's own. Since own
    // isn't empty, a match means that ofCopy is set.
    const bool areAllCopied = !own.empty() && std::ranges::includes(copied, own);
    return areAllCopied ? ofCopy->getFullName().toText() : CAS::Text{};
}
