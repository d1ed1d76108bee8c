/*
 * Gets former states of a PDF back out of its bytes, which works because changes are appended to a
 * signed file, so that its beginning is still the file as it was. The end of a revision is taken
 * from a signature or from the first end mark, and openRevisionUntil cuts there. What needs a
 * whole document goes through useOpened, which opens the bytes from a temporary file and keeps it
 * silent meanwhile. isOtherwiseSigned compares the signatures of two files, by their bytes first
 * and by opening one only if that doesn't decide.
 */
#include "pellumo/security/signed_file.h"

#include "pellumo/api/ascii.h"
#include "pellumo/api/xfa.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/files.h"
#include "pellumo/model/model.h"
#include "pellumo/model/signed_saving.h"
#include "pellumo/script/console.h"
#include "pellumo/security/field_locks.h"
#include "pellumo/security/own_signatures.h"
#include "pellumo/security/security.h"
#include "pellumo/support/path_record.h"
#include "pellumo/support/support.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/view/call_out.h"

#include <algorithm>
#include <charconv>
#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <set>
#include <string>
#include <system_error>
#include <utility>

namespace pellumo::security {
namespace {

// Searches the bare bytes, so signatures of former revisions are found, too. The results are views
// into `file`, which has to outlive them.
std::set<std::string_view> signaturesIn(std::string_view file)
{
    std::set<std::string_view> found;
    for (std::size_t key = file.find(byteRangeKey); key != file.npos;
         key = file.find(byteRangeKey, key + 1)) {
        const auto range = readByteRange(file, key + byteRangeKey.size());
        // The signature stands in the gap between the two parts that it covers: with 0 840 960
        // 240, it is the 120 bytes from 840 on.
        if (!range || (*range)[1] >= (*range)[2] || (*range)[2] > file.size())
            continue;
        const std::string_view signature = file.substr((*range)[1], (*range)[2] - (*range)[1]);
        // A place that holds only zeros was kept free for a signature and never filled.
        if (signature.starts_with('<') && signature.find_first_not_of("<0> \r\n") != signature.npos)
            found.insert(signature);
    }
    return found;
}

bool isSignedByOthers(PDDoc document)
{
    bool isAny = false;
    enumSigFields(
        document,
        [](PDDoc owner, CosObj field, void* any) {
            // Returning false ends the search at the first signature of somebody else.
            return !(*static_cast<bool*>(any)
                = isSigFieldSigned(owner, field, nullptr) && !isOwnSignature(signatureOf(field)));
        },
        &isAny);
    return isAny;
}

}

Revision openSigned(PDDoc document, CosObj signature, std::string_view file)
{
    return openRevisionUntil(document, endOfSigned(signature), file);
}

Revision openRevisionUntil(PDDoc document, std::int64_t end, std::string_view file)
{
    // An end at the size of the file means that nothing was appended. Zero and less are sorted out
    // before the cast, which would make huge numbers of them.
    if (end <= 0 || end >= static_cast<std::int64_t>(file.size()))
        return nullptr;
    file = file.substr(0, static_cast<std::size_t>(end));
    const std::string_view text = trimmed(file, pdfBlanks); // some programs add empty lines
    // The end mark has to be among the last 8 bytes, or the place belongs to a file that was since
    // written anew. The minimum keeps a shorter text from giving a start below zero.
    if (text.find("%%EOF", text.size() - std::min<std::size_t>(text.size(), 8)) == text.npos)
        return nullptr;
    return Revision{model::openRevision(document, std::string{file})};
}

Revision openFirst(PDDoc document, std::string_view file)
{
    constexpr std::string_view mark = "%%EOF", halfOfFile = "startxref\n0\n"; // of one for the web
    std::size_t end = file.find(mark);
    // The first part of a file for the web ends with a mark of its own after "startxref 0", so the
    // second mark is the true end.
    if (end != file.npos && file.substr(0, end).ends_with(halfOfFile))
        end = file.find(mark, end + mark.size());
    return end == file.npos
        ? nullptr
        : openRevisionUntil(document, static_cast<std::int64_t>(end + mark.size()), file);
}

// Reads " [0 840 960 240]" as these four numbers. A missing, negative or too large one gives
// nothing.
std::optional<std::array<std::size_t, 4>> readByteRange(std::string_view file, std::size_t position)
{
    std::array<std::size_t, 4> range{};
    for (std::size_t& number : range) {
        // Where only blanks are left, the position becomes the end of the file, and the conversion
        // fails there instead of reading past it.
        position = std::min(file.find_first_not_of(" \r\n\t[", position), file.size());
        const auto [end, error]
            = std::from_chars(file.data() + position, file.data() + file.size(), number);
        if (error != std::errc{})
            return std::nullopt;
        position = static_cast<std::size_t>(end - file.data());
    }
    return range;
}

bool isOtherwiseSigned(PDDoc document, std::string_view file, std::string_view other)
{
    const std::set<std::string_view> own = signaturesIn(file), theirs = signaturesIn(other);
    // Needs both sides sorted, as sets are. It also holds when the other file has no signatures.
    if (std::ranges::includes(own, theirs))
        return false;
    if (other.starts_with(file) || std::ranges::any_of(theirs, [&](std::string_view signature) {
            return own.contains(signature);
        }))
        return true;
    // Stays true when the other file can't be opened, as the function below isn't called then.
    bool isVersion = true; // so may be what has a password of its own
    useOpened(other, [&](PDDoc opened) {
        const auto idOf = [](PDDoc each) { return cos::getDocumentId(model::getCosDoc(each)); };
        isVersion = idOf(opened).permanent == idOf(document).permanent && isSignedByOthers(opened);
    });
    return isVersion;
}

namespace {

// What there is to tell of a former form is of no use beside the one that the person has opened.
class Silence {
public:
    // Answers each question with its last button, so of "Take Back" and "Keep" it is the second.
    Silence()
        : output_{std::exchange(script::consoleOutput(), [](const std::string&) {})}
        , answer_{std::exchange(ui::person().answerAlert, [](const ui::Alert& alert) {
            return ui::AlertAnswer{static_cast<std::int32_t>(alert.buttons.size())};
        })}
    {
    }
    ~Silence()
    {
        script::consoleOutput() = output_;
        ui::person().answerAlert = answer_;
    }
    Silence(const Silence&) = delete;

private:
    const std::function<void(const std::string&)> output_;
    const std::function<ui::AlertAnswer(const ui::Alert&)> answer_;
};

}

void useOpened(std::string_view file, const std::function<void(PDDoc)>& use)
{
    const Silence silence;
    struct CloseOpened {
        void operator()(PDDoc document) const { model::closeDoc(document); }
    };
    const std::unique_ptr<PathRecord> path{support::getTempPath(nullptr, nullptr)};
    // The stream is gone at the end of this condition, so the bytes are in the file before it is
    // opened.
    if (!path || !(std::ofstream{path->file, std::ios::binary} << file))
        return;
    static_cast<void>(catchError([&] {
        const auto asksNobody = [](PDDoc) { return false; };
        const std::unique_ptr<std::remove_pointer_t<PDDoc>, CloseOpened> opened{
            model::openDoc(path.get(), nullptr, asksNobody, true)};
        if (opened)
            use(opened.get());
    }));
    // The document was closed at the end of the call above, so its file can go now. A failure to
    // remove it is ignored.
    std::error_code ignored;
    std::filesystem::remove(path->file, ignored);
}

void useOpenedForm(std::string_view file, const std::function<void(PDDoc)>& use)
{
    useOpened(file, [&](PDDoc form) {
        constexpr std::int32_t asForAWindow = 1;
        view::callOut([&] { XFA.convertDocumentForm(form, asForAWindow); });
        use(form);
    });
}

}
