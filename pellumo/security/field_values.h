#pragma once

#include "pellumo/api/types.h"
#include "pellumo/security/drawn_words.h"
#include "pellumo/security/form_texts.h"
#include "pellumo/security/shown_look.h"

#include <map>
#include <string>
#include <vector>

class CPDField;

namespace pellumo::security {

// What the fields of a document, and the texts of an XFA form, said and looked like when this was
// made. While it is being signed, its scripts may change that, and nobody would look at it again
// before his signature covers it.
class FieldValues {
public:
    explicit FieldValues(PDDoc document);

    struct Field {
        CosObj dictionary = nullptr, value = nullptr;
        std::string text;
        std::string item; // what a list has for its code
        std::string data; // of an XFA form whose fields have that in its format
        std::size_t look = 0, design = 0;
        std::size_t place = 0;
        std::vector<DrawnWords> words; // as people read them on its pages; "x" for any tick
        bool isDrawn = true; // many programs leave that to those who show the form
        bool isShown = false;
        bool isPrinted = false;
        bool isPushButton = false;
        const char* secret = nullptr; // what it has in place of a text that can be told
        bool isFixed = false; // no field, but a text of an XFA form
        bool isTyped = false; // in a live form
        bool isResult = false; // of a calculation
        bool isReadOnly = false;
        bool isBarcode = false; // which only says what others do
        bool hasNoData = false; // in an XFA form, which has no other place for its value

        bool holdsTheSame(const Field& later) const; // in whatever format
        // And reads the same, but for what may be drawn at last.
        enum class Gaps : bool { stay, mayBeFilled };
        bool staysLegible(const Field& later, Gaps gaps = Gaps::stay) const;
    };
    struct Change {
        std::string line; // with the name of the field, or the page
        Field before, now; // nothing of a page
        bool isOfPage = false;

        bool saysTodaysDateAlone() const; // which every signer expects
        // It was not the result of a calculation, and is another one, hidden or left out of files.
        bool replacesEntry() const;
    };
    // For each field that says something else by then, or is shown or hidden by then, or that looks
    // different although it has the same value, and for each page that does.
    // What the field that is being signed looks like doesn't count.
    std::map<std::string, Change> changesUntil(
        const FieldValues& later, CosObj signedField = nullptr) const;
    std::string describeChanges(CosObj signedField) const; // until now, but for today's date
    std::string describeReplaced() const; // entries, until now
    // The same but for new passwords, of which the plug-in tells whenever it saves.
    std::string describeReplacedInFile() const;
    bool putBack() const; // false when all was so already

private:
    using Fields = std::map<std::string, Field>;
    static Fields read(PDDoc document);
    static Field read(CPDField* field, ShownLooks& looks, bool isXFA);

    static void readLegibleWords(PDDoc document, Fields& fields, bool isLive);
    void addBeside(const FieldValues& later, std::map<std::string, Change>& changes) const;
    static std::vector<std::size_t> readPages(PDDoc document); // none of an XFA form

    PDDoc document_;
    Fields fields_;
    std::vector<std::size_t> pages_;
};

}
