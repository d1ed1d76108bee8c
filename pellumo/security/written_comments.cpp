#include "pellumo/security/written_comments.h"

#include "pellumo/api/direction_marks.h"
#include "pellumo/core/atoms.h"
#include "pellumo/fonts/shown_text.h"
#include "pellumo/model/reading.h"
#include "pellumo/script/engine.h"
#include "pellumo/security/drawn_words.h"

#include <algorithm>
#include <functional>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace pellumo::security {

using namespace model;

namespace {

// The comments that say something on their pages, and not only in their windows.
class WrittenComments {
public:
    explicit WrittenComments(RevisionForm& form)
    {
        for (std::size_t i = 0; i < form.pages.size(); ++i) {
            const CosObj annotations = entryOf(form.pages[i], "Annots"_atom);
            for (std::int32_t j = 0; j < lengthOf(annotations); ++j)
                if (const CosObj each = itemOf(annotations, j);
                    nameOf(entryOf(each, "Subtype"_atom)) != "Widget"_atom)
                    if (std::size_t look = form.looks.ofAnnotation(each)) {
                        if (!isDrawn(each))
                            look ^= std::hash<std::string_view>{}(
                                model::bytesOf(entryOf(each, "Contents"_atom)));
                        looks_.insert(look);
                        comments_.push_back({each, i, look});
                    }
        }
    }

    // A line for each that the others lack.
    std::string describeMissingIn(const WrittenComments& others, const char* change) const
    {
        constexpr std::size_t mostTold = 10;
        std::unordered_map<CosObj, std::string> known; // many may share one drawing
        std::string lines;
        std::size_t count = 0;
        for (const auto& [comment, page, look] : comments_) {
            if (others.looks_.contains(look))
                continue;
            const auto [found, isNew]
                = known.try_emplace(isDrawn(comment) ? drawingOf(comment) : comment);
            if (isNew)
                found->second = wordsOn(comment);
            if (!found->second.empty() && ++count <= mostTold)
                lines += "page " + std::to_string(page + 1) + ": \""
                    + escapeDirectionMarks(found->second) + '"' + change + '\n';
        }
        return count > mostTold ? lines + "and " + std::to_string(count - mostTold) + " more\n"
                                : lines;
    }

private:
    static std::string wordsOn(CosObj comment)
    {
        constexpr std::size_t longest = 100;
        std::u16string words;
        if (isDrawn(comment))
            for (const fonts::ShownText& each : fonts::textsShownBy(drawingOf(comment)))
                words += each.text;
        else if (nameOf(entryOf(comment, "Subtype"_atom)) == internAtom("FreeText"))
            words = script::fromTextString(model::bytesOf(entryOf(comment, "Contents"_atom)));
        words.resize(std::min(words.size(), longest));
        std::ranges::replace_if(
            words, [](char16_t each) { return each < u' '; }, u' ');
        return words.find_first_not_of(u' ') == words.npos ? "" : script::toUTF8(words);
    }

    struct Comment {
        CosObj object;
        std::size_t page, look;
    };
    std::vector<Comment> comments_;
    std::unordered_set<std::size_t> looks_;
};

}

std::string describeOtherComments(RevisionForm& signedForm, RevisionForm& presentForm)
{
    const WrittenComments were{signedForm}, are{presentForm};
    return were.describeMissingIn(are, " is gone") + are.describeMissingIn(were, " is new");
}

}
