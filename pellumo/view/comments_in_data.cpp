#include "pellumo/view/comments_in_data.h"

#include "pellumo/api/forms.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/core/tables.h"
#include "pellumo/model/model.h"
#include "pellumo/model/object_transfer.h"
#include "pellumo/model/reading.h"
#include "pellumo/ui/dialogs.h"

#include <array>
#include <cstddef>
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
static_assert(offsetof(DataNotice, data) == 64);

DataNotice& noticeOf(FormsNotificationRecord* record)
{
    return *reinterpret_cast<DataNotice*>(record);
}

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
    if (!notice.document || notice.data)
        return;
    std::vector<std::vector<PDAnnot>> annotations;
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
    const FixedRect rect = rectOr(entryOf(comment, "Rect"_atom), {});
    std::string identity
        = std::to_string(static_cast<int>(nameOf(entryOf(comment, "Subtype"_atom))));
    for (const Fixed edge : {rect.left, rect.top, rect.right, rect.bottom})
        identity += ' ' + std::to_string(edge / fixedOne);
    for (const char* key : {"T", "Contents"})
        identity.append(1, '\0').append(bytesOf(entryOf(comment, internAtom(key))));
    return identity;
}

class CommentImport {
public:
    CommentImport(PDDoc document, CosObj comments)
        : document_{document}
        , transfer_{getCosDoc(document)}
    {
        for (std::int32_t i = 0; i < lengthOf(comments); ++i)
            if (const CosObj comment = itemOf(comments, i); isDictionary(comment)) {
                // It would be a new field, which not every form may get.
                if (nameOf(entryOf(comment, "Subtype"_atom)) == "Widget"_atom)
                    hasFields_ = true;
                else
                    place(comment);
            }
    }

    // All places are known by now, since comments refer to each other.
    void run()
    {
        for (const auto& [comment, own] : placed_)
            visitEntries(comment, [&](Atom key, CosObj value) {
                if (key != "P"_atom && key != "Page"_atom)
                    cos::putDictEntry(own, key, transfer_.copy(value));
            });
        for (const auto& [page, own] : added_)
            addPageAnnot(Page{document_, page}.get(), last, annotFromCosObj(own));
    }
    int withoutPage() const { return withoutPage_; }
    bool hasFields() const { return hasFields_; }

private:
    static constexpr std::int32_t last = -2;

    void place(CosObj comment)
    {
        const std::int32_t number = integerOr(entryOf(comment, "Page"_atom), -1);
        if (number < 0 || number >= getPageCount(document_)) {
            ++withoutPage_;
            return;
        }
        CosObj& own = knownOn(number)[identityOf(comment)];
        if (!own) {
            own = cos::newDictionary(getCosDoc(document_), true, 8);
            cos::putDictEntry(own, "P"_atom, getPageCosObj(Page{document_, number}.get()));
            added_.emplace_back(number, own);
        }
        transfer_.map(comment, own);
        placed_.emplace_back(comment, own);
    }

    std::unordered_map<std::string, CosObj>& knownOn(std::int32_t number)
    {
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
    std::vector<std::pair<std::int32_t, CosObj>> added_;
    int withoutPage_ = 0;
    bool hasFields_ = false;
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
    if (lengthOf(comments) == 0)
        return;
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
}

}

void exchangeCommentsWithData()
{
    using Entry = decltype(Forms.addNotificationListener);
    const HostTable forms = findTable("Forms", 0x10002);
    if (!forms)
        return;
    const auto listen = reinterpret_cast<Entry::Routine>(forms[Entry::number]);
    listen(willExport, addComments, nullptr, nullptr);
    listen(willImport, takeComments, nullptr, nullptr);
}

}
