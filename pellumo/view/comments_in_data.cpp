/*
 * Lets the comments of a document travel with its form data. Two listeners are hooked into the
 * Forms table: one puts the comments into data about to be exported, the other merges those of
 * incoming data into the document. The import has two stages, for comments refer to each other:
 * CommentImport first finds or makes a dictionary for each comment, then run copies the entries.
 * At the end the person is told what was left out and which fields the new or changed comments
 * cover.
 */
#include "pellumo/view/comments_in_data.h"

#include "pellumo/api/direction_marks.h"
#include "pellumo/api/forms.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/core/tables.h"
#include "pellumo/model/annotation_export.h"
#include "pellumo/model/model.h"
#include "pellumo/model/object_transfer.h"
#include "pellumo/model/reading.h"
#include "pellumo/security/field_locks.h"
#include "pellumo/security/shown_look.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <map>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

namespace pellumo::view {

using namespace model;

namespace {

constexpr FormsNotification willImport{9}, willExport{10};

// What the notifications say that concerns data: the rest is about fields.
struct DataNotice {
    PDDoc document;
    std::byte aboutFields[56];
    CosDoc data; // FDF; an export that has none yet begins with that of the listener
};
// The record of the notification is read through this layout, so data must lie where the sender
// has it: 8 bytes of document and 56 that are passed over make 64. A build with handles of another
// size stops here.
static_assert(offsetof(DataNotice, data) == 64);

DataNotice& noticeOf(FormsNotificationRecord* record)
{
    // A reference into the sender's own record, so that data stored through it reach the sender.
    return *reinterpret_cast<DataNotice*>(record);
}

// Keeps a page acquired for as long as it lives. It can't be copied, since two owners would
// release the page twice.
class Page {
public:
    Page(PDDoc document, std::int32_t number)
        : page_{acquirePage(document, number)}
    {
    }
    ~Page() { releasePage(page_); }
    Page(const Page&) = delete;

    PDPage get() const { return page_; }
    std::vector<PDAnnot> annotations() const
    {
        std::vector<PDAnnot> all;
        for (std::int32_t i = 0; i < getPageAnnotCount(page_); ++i)
            all.push_back(getPageAnnot(page_, i));
        return all;
    }

private:
    PDPage page_;
};

void addComments(FormsNotificationRecord* record, void*)
{
    DataNotice& notice = noticeOf(record);
    // Data that are there already are left as they are.
    if (!notice.document || notice.data)
        return;
    std::vector<std::vector<PDAnnot>> annotations;
    // These entries only point into annotations, which therefore has to live until the export is
    // done. Every page has an entry, even one without annotations, so that the position in the
    // list is the page number.
    std::vector<AnnotsOfPage> pages;
    for (std::int32_t i = 0; i < getPageCount(notice.document); ++i)
        annotations.push_back(Page{notice.document, i}.annotations());
    for (const auto& ofPage : annotations)
        pages.push_back({static_cast<std::uint32_t>(ofPage.size()), ofPage.data()});
    notice.data = exportAnnotsFDF(notice.document, 0, 0, 0, 0, 0, pages.data(), nullptr);
}

// What comes back is the comment that went out: it has its name, or else says the same there.
std::string identityOf(CosObj comment)
{
    if (const std::string_view name = bytesOf(entryOf(comment, internAtom("NM"))); !name.empty())
        return std::string{name};
    // Without a name, the type, place, author and contents have to do. Edges are cut to whole
    // units, so that 72.25 and 72.5 both count as 72 and small differences from writing the
    // numbers out don't matter.
    const FixedRect rect = rectOr(entryOf(comment, "Rect"_atom), {});
    std::string identity
        = std::to_string(static_cast<int>(nameOf(entryOf(comment, "Subtype"_atom))));
    for (const Fixed edge : {rect.left, rect.top, rect.right, rect.bottom})
        identity += ' ' + std::to_string(edge / fixedOne);
    // The null character keeps the two texts apart: "ab" with "c" must not equal "a" with "bc".
    for (const char* key : {"T", "Contents"})
        identity.append(1, '\0').append(bytesOf(entryOf(comment, internAtom(key))));
    return identity;
}

// Merges the comments of the data into the document. The constructor assigns the places, run fills
// them, and only after that does listCoveredFields have anything to report.
class CommentImport {
public:
    CommentImport(PDDoc document, CosObj comments)
        : document_{document}
        , transfer_{getCosDoc(document)}
    {
        for (std::int32_t i = 0; i < lengthOf(comments); ++i)
            if (const CosObj comment = itemOf(comments, i); isDictionary(comment)) {
                // Types that belong to the page itself are not taken over, only noted, so that the
                // person can be told of them afterwards.
                const Atom type = nameOf(entryOf(comment, "Subtype"_atom));
                if (!belongsToPage(type))
                    place(comment);
                // It would be a new field, which not every form may get.
                else if (type == "Widget"_atom)
                    hasFields_ = true;
                else
                    hasLinks_ = true;
            }
    }

    // All places are known by now, since comments refer to each other.
    void run()
    {
        // How each comment looks before anything is copied, in the order of placed_, so that both
        // can be compared by index below.
        std::vector<std::size_t> before;
        for (security::ShownLooks looks; const auto& [comment, own] : placed_)
            before.push_back(looks.ofAnnotation(own));
        // Entries are merged: what the data don't mention stays in the document's comment. "P" and
        // "Page" are left out because place has already set the page.
        for (const auto& [comment, own] : placed_)
            visitEntries(comment, [&](Atom key, CosObj value) {
                if (key != "P"_atom && key != "Page"_atom)
                    cos::putDictEntry(own, key, transfer_.copy(value));
            });
        security::ShownLooks looks;
        // Only comments whose look has changed count as drawn, so one that comes back just as it
        // went out brings no warning. Popups are not counted.
        for (std::size_t i = 0; i < placed_.size(); ++i)
            if (const CosObj own = placed_[i].second; looks.ofAnnotation(own) != before[i]
                && nameOf(entryOf(own, "Subtype"_atom)) != internAtom("Popup"))
                drawn_[entryOf(own, "P"_atom)].push_back(rectOr(entryOf(own, "Rect"_atom), {}));
        // New comments join their page once their entries are complete; the others are listed
        // there already.
        for (const auto& [page, own] : added_)
            addPageAnnot(Page{document_, page}.get(), last, annotFromCosObj(own));
    }
    int withoutPage() const { return withoutPage_; }
    bool hasFields() const { return hasFields_; }
    bool hasLinks() const { return hasLinks_; }

    // The fields on which it has drawn something, in quotes; empty for none.
    std::string listCoveredFields() const
    {
        constexpr std::size_t mostNamed = 10;
        // A set, because several widgets may share one field name; it also puts the names in
        // order.
        std::set<std::string> names;
        for (const auto& [page, rects] : drawn_)
            for (const CosObj widget : coveredWidgets(page, rects))
                names.insert(security::fullNameOf(widget));
        std::string list;
        std::size_t count = 0;
        // Counting goes on after the tenth name, for the remainder: of twelve fields ten are
        // named, followed by "and 2 more".
        for (const std::string& name : names)
            if (++count <= mostNamed)
                list += (list.empty() ? "\"" : ", \"") + escapeDirectionMarks(name) + '"';
        return count > mostNamed ? list + " and " + std::to_string(count - mostNamed) + " more"
                                 : list;
    }

private:
    static constexpr std::int32_t last = -2;

    // Takes the rectangles by value, since it may replace them by their frame.
    static std::vector<CosObj> coveredWidgets(CosObj page, std::vector<FixedRect> rects)
    {
        constexpr std::size_t mostCompared = 100'000'000;
        const CosObj annotations = entryOf(page, "Annots"_atom);
        const std::int32_t count = lengthOf(annotations);
        // Keeps the comparisons within bounds: 20,000 comments on a page with 10,000 annotations
        // would need 200,000,000, so a single frame around them all is compared instead. Fields
        // that lie between comments may then be named too. The list can't be empty here, since the
        // product would be 0.
        if (rects.size() * static_cast<std::size_t>(count) > mostCompared)
            rects = {frameOf(rects)}; // of so many comments hardly one is read
        std::vector<CosObj> covered;
        for (std::int32_t i = 0; i < count; ++i) {
            const CosObj widget = itemOf(annotations, i);
            if (nameOf(entryOf(widget, "Subtype"_atom)) != "Widget"_atom)
                continue;
            const FixedRect place = rectOr(entryOf(widget, "Rect"_atom), {});
            if (std::ranges::any_of(
                    rects, [&](const FixedRect& rect) { return overlap(rect, place); }))
                covered.push_back(widget);
        }
        return covered;
    }

    // By more than their borders.
    static bool overlap(const FixedRect& one, const FixedRect& other)
    {
        constexpr Fixed border = 2 * fixedOne;
        const auto reaches = [](Fixed low, Fixed high, Fixed otherLow, Fixed otherHigh) {
            // Computed in 64 bits, as the difference of two far edges may not fit into a Fixed.
            // Spans from 0 to 100 and 98 to 200 share 2 units, which is not enough; from 97 on
            // they share 3 and overlap.
            return std::min<std::int64_t>(high, otherHigh) - std::max<std::int64_t>(low, otherLow)
                > border;
        };
        return reaches(one.left, one.right, other.left, other.right)
            && reaches(one.bottom, one.top, other.bottom, other.top);
    }

    static FixedRect frameOf(const std::vector<FixedRect>& rects)
    {
        // Starts from the first rectangle, so the list must not be empty.
        FixedRect frame = rects.front();
        for (const FixedRect& rect : rects) {
            frame.left = std::min(frame.left, rect.left);
            frame.bottom = std::min(frame.bottom, rect.bottom);
            frame.right = std::max(frame.right, rect.right);
            frame.top = std::max(frame.top, rect.top);
        }
        return frame;
    }

    void place(CosObj comment)
    {
        // A missing page number reads as -1 and is counted with those outside the document: with
        // three pages, 0 to 2 are accepted.
        const std::int32_t number = integerOr(entryOf(comment, "Page"_atom), -1);
        if (number < 0 || number >= getPageCount(document_)) {
            ++withoutPage_;
            return;
        }
        // An unknown identity gets an empty entry here, which is filled through the reference. A
        // second comment of the same identity in the data then lands in the same dictionary and
        // adds no other to the page.
        CosObj& own = knownOn(number)[identityOf(comment)];
        if (!own) {
            own = cos::newDictionary(getCosDoc(document_), true, 8);
            cos::putDictEntry(own, "P"_atom, getPageCosObj(Page{document_, number}.get()));
            added_.emplace_back(number, own);
        }
        // Tells the transfer which dictionary stands for this comment, before any entry that
        // refers to it is copied.
        transfer_.map(comment, own);
        placed_.emplace_back(comment, own);
    }

    std::unordered_map<std::string, CosObj>& knownOn(std::int32_t number)
    {
        // A page is read when the first comment for it arrives, and only once. Fields are left
        // out, so that no comment is ever merged into one. Of several annotations with the same
        // identity the first is kept.
        const auto [known, isNew] = known_.try_emplace(number);
        if (isNew)
            for (const PDAnnot annotation : Page{document_, number}.annotations())
                if (getAnnotType(annotation) != "Widget"_atom)
                    known->second.emplace(
                        identityOf(getAnnotCosObj(annotation)), getAnnotCosObj(annotation));
        return known->second;
    }

    PDDoc document_;
    ObjectTransfer transfer_;
    std::unordered_map<std::int32_t, std::unordered_map<std::string, CosObj>> known_;
    std::vector<std::pair<CosObj, CosObj>> placed_; // in the data, in the document
    // With their page numbers; no page lists them before run is through.
    std::vector<std::pair<std::int32_t, CosObj>> added_;
    std::map<CosObj, std::vector<FixedRect>> drawn_; // on each page
    int withoutPage_ = 0;
    bool hasFields_ = false, hasLinks_ = false;
};

// As a warning, and no error as ui::showNote tells them: the values are there all the same.
void tell(const std::string& message)
{
    constexpr std::int32_t warningIcon = 2;
    ui::person().answerAlert({{}, message, warningIcon, {"OK"}, {}, false});
}

void takeComments(FormsNotificationRecord* record, void*)
{
    const DataNotice& notice = noticeOf(record);
    if (!notice.document || !notice.data)
        return;
    const CosObj comments
        = entryOf(entryOf(cos::getDocRoot(notice.data), "FDF"_atom), internAtom("Annots"));
    // Comes before the check of permission: data without comments must not bring a warning about
    // them.
    if (lengthOf(comments) == 0)
        return;
    // Here 0 means that it is allowed; any other answer leaves out all the comments.
    if (model::checkDocPermission(
            notice.document, permissionAnnotation, importDataOperation, nullptr)
        != 0)
        return tell("The form takes no comments: those of the data were left out.");
    CommentImport import{notice.document, comments};
    import.run();
    if (import.withoutPage() > 0)
        tell("Some comments of the data were left out: the form lacks their pages.");
    if (import.hasFields())
        tell("The fields that the data bring as comments were left out.");
    if (import.hasLinks())
        tell("The links and media that the data bring as comments were left out.");
    // The remark about covered fields is for somebody who sees the document, so it is dropped when
    // no view shows it.
    if (!findViewDoc(notice.document))
        return;
    if (const std::string fields = import.listCoveredFields(); !fields.empty())
        ui::showRemark("Comments of the data lie on these fields: " + fields
            + ". They may show something else than the fields hold.");
}

}

// Without the Forms table nothing is hooked up, and data then travel without comments.
void exchangeCommentsWithData()
{
    using Entry = decltype(Forms.addNotificationListener);
    const HostTable forms = findTable("Forms", 0x10002);
    if (!forms)
        return;
    // The declaration in Forms supplies the number and the type of the routine, while the routine
    // itself is taken from the table that was just found.
    const auto listen = reinterpret_cast<Entry::Routine>(forms[Entry::number]);
    listen(willExport, addComments, nullptr, nullptr);
    listen(willImport, takeComments, nullptr, nullptr);
}

}
