#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

#include <map>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

class DocFormState;

// Who corrects an answer makes another file of it, which tells what it was made from: this program
// notes that in it, others add to the former file, or leave it its identifier. Some write it anew
// and tell nothing. Who fills in a form for somebody else begins with his own answer, too.

// To be called before the person saves what he has filled in.
void NoteFormerCopy(DocFormState& form);

// By which the table remembers of which file a response is. `id` is the name that it would have as
// one that was added by hand.
std::vector<std::string> ListMarksOfCopy(const DocFormState& form, const CAS::Text& id);
std::string MarkOfCopy(std::string_view name);

// The responses of a data set, by the people who have given them.
class CorrectedAnswers {
public:
    explicit CorrectedAnswers(PDDoc dataSet)
        : dataSet_{dataSet}
    {
    }

    // The response that somebody has corrected there, or saved again. None where it is somebody
    // else's. `id` is the name that the form's own response would have.
    struct Former {
        CAS::Text name;
        // Where the file tells nothing, somebody else may be called the same.
        enum { certain, likely, possible } kind = certain;
    };
    Former find(const DocFormState& form, const CAS::Text& id, const CAS::Text& file);
    // Whether the form and that response say different things, and so are of different people.
    static bool isOfSomebodyElse(PDDoc form, PDFileSpec response);
    // What the response has where people write first in the form, mostly their name.
    static CAS::Text findPerson(PDDoc form, PDFileSpec response);
    void add(const CAS::Text& response);

private:
    using Texts = std::vector<std::pair<Atom, CAS::Text>>; // by column
    struct Entries { // that people have written
        Texts words, numbers; // the latter are what they correct
    };
    static Entries listEntries(PDDoc form);
    static void sortAsOnPages(Texts& texts, PDDoc form);
    const std::vector<CAS::Text>& findWithText(Atom column, const CAS::Text& text);

    const PDDoc dataSet_;
    // The names of the responses, by their texts in those columns that were asked for.
    std::map<Atom, std::unordered_map<std::string, std::vector<CAS::Text>>> responses_;
};
