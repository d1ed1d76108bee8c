#pragma once

#include "pellumo/api/types.h"

#include <functional>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

class CPDField;
class FormString;

// What scripts have put in the place of a document's entries while nobody could see that on its
// pages. Whoever sends the form meanwhile would never learn what has gone.
class ReplacedEntries {
public:
    ReplacedEntries() = default;
    ~ReplacedEntries();
    ReplacedEntries(const ReplacedEntries&) = delete;

    // Null where no window shows the document, or no person has to be told.
    static ReplacedEntries* find(PDDoc document);

    struct Value {
        std::string text; // which the data have
        std::string told = text; // in messages
    };
    struct Entry {
        std::function<std::string()> getName; // which people know; that may take a while to find
        Value before;
        std::function<Value()> getValue; // now; empty once the field is gone
        std::function<std::string()> getShownText; // on the page, where people can see it
        bool isFilledIn = false; // and not as the form begins
        bool isOwn = false; // the person has entered it since the document was opened
        std::optional<Value> written; // into what is sent, since when it has changed again
    };
    // Identifies a field, also when that has gone.
    using Field = const void*;

    // To be called before a script changes the field. The description has no routines for one that
    // nobody fills in.
    void willBeReplaced(Field field, const std::function<Entry()>& describe);
    void wasEntered(Field field); // by a person
    bool wasChangedByScript(Field field) const { return changed_.contains(field); } // ever

    // What stood in password fields before it was changed: a script may have copied it by then.
    std::set<std::string> formerPasswords;

    // While data are written that are to be sent: scripts that run meanwhile may put back what was
    // there.
    class Writing {
    public:
        explicit Writing(PDDoc document);
        ~Writing();
        Writing(const Writing&) = delete;

    private:
        const PDDoc document_;
    };

    // Those that say something else now, or in what was written last, as people read them.
    std::vector<Entry> list() const;

private:
    static void onIdle(void* self);
    void wereSeen();

    std::unordered_map<Field, Entry> replaced_;
    std::unordered_set<Field> changed_;
    std::unordered_set<Field> own_;
    std::unordered_set<Field> written_; // last by a script, which may do so again
    bool isWaiting_ = false; // until they are seen
    bool isWriting_ = false;
};

// The same for a field of a plain form, whoever is about to change it.
void NoteEntryBeforeChange(CPDField& field);
// What a person has entered there, and the field's own scripts have made something else of.
void NoteRewrittenEntry(CPDField& field, const FormString& entered);
