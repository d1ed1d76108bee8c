#pragma once

#include "forms/document/formdata/spreadsheet/data_rows.h"
#include "forms/document/xfa_form/mirror/own_value.h"
#include "forms/util/strings/form_string.h"
#include "forms/xfa/dom/node/node_ref.h"
#include "pellumo/api/types.h"

#include <compare>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

class CPDField;
class XFAFormModelImpl;
struct CollectedFiles;

// What lists and dropdowns store for their items: codes, and the texts that people see for them.
using ListItems = std::vector<std::pair<std::u16string, std::u16string>>;
// The codes of radio buttons, or of several boxes of which one can be ticked, if they are numbers:
// those of the usual "Choice1", "Choice2" and so on are.
using ButtonNumbers = std::set<std::u16string>;
struct FormLists {
    std::map<std::u16string, ListItems> items; // by column
    std::map<std::u16string, std::u16string> captions; // also of other fields
    std::map<std::u16string, ButtonNumbers> buttons; // by column
    std::map<std::u16string, std::set<std::u16string>> states; // of buttons without known texts
    std::set<std::u16string> texts; // columns of fields into which people write
    std::set<std::u16string> closed; // those of lists that take nothing but their items
    std::string language; // "de"; empty where the form doesn't say it

    // Whether it is another version of the form, and no translation, whose author may have left the
    // old language in it.
    bool hasLanguageOf(const FormLists& other) const;
    bool saysLanguage() const { return !language.empty() || !captions.empty(); }
    void addListsOf(const FormLists& other);
    // With other names for the columns. Of several that get the same one, the first counts.
    FormLists rename(const std::function<std::u16string(const std::u16string&)>& name) const;
    // Whether the row says of a closed list what that doesn't offer: another version must have.
    bool lackItemOf(const ExportRow& row) const;
    friend auto operator<=>(const FormLists&, const FormLists&) = default;
};
// The same of two documents. In large ones, their first captions tell it.
bool AreInOneLanguage(PDDoc form, PDDoc other);

// Codes or texts that stand in one cell. Both may have commas of their own.
std::vector<CAS::Text> SplitItems(std::u16string_view chosen, const ListItems& items);
bool HasItems(CPDField& field); // a list, a dropdown or buttons
// Of a list or dropdown, and of numbered radio buttons that have a text each. Mostly, theirs stand
// on the page alone.
ListItems ReadListItems(CPDField& list);
// The same without those whose code another one has that is chosen: only the file with the answer
// tells them apart.
ListItems ReadAnsweredItems(CPDField& field);
ButtonNumbers ReadButtonNumbers(CPDField& buttons); // none for any other field
// The code of the button that has this text. Nothing where that is a code itself.
std::optional<FormString> FindButtonOfText(CPDField& buttons, const FormString& text);
// The first place at which an item or button is chosen of whose code data would make another.
std::optional<std::size_t> FindItemUnknownToData(CPDField& field);
// Whether these buttons, in two versions of a form, have other numbers, and at least one version
// has no texts for them: the same number may then stand for another answer, and nobody knows.
bool HaveOtherNumbers(CPDField& buttons, CPDField& others);
// Of an XFA form, where radio buttons have codes and captions, too. None for any other field.
ListItems ReadListItems(const XFANode& field);
// What buttons export where nobody knows their texts; none for any other field.
std::set<std::u16string> ReadWordlessStates(CPDField& buttons);
// Nothing for an XFA form that has not come to life.
FormLists ReadFormLists(PDDoc form, ListItems (*readItems)(CPDField&) = ReadListItems);
FormLists ReadFormLists(XFAFormModelImpl& form);
// Whether the lists have other codes for the same items, or other items for the same codes. A form
// in another language has none of the texts, and the same codes.
bool HaveOtherCodes(const ListItems& items, const ListItems& others);
// What people see for a code; null where there is no such item.
const std::u16string* FindItemText(const ListItems& items, std::u16string_view code);
const std::u16string* FindItemText(ListItems&& items, std::u16string_view code) = delete;
// Other programs also write the text of what was chosen.
bool HasItem(const ListItems& items, std::u16string_view codeOrText);
bool AreItems(const ListItems& items, const std::vector<CAS::Text>& choices); // all of them
// The same where several items have this code, of which data mean the first; null for any other.
const std::u16string* FindSharedItem(const ListItems& items, std::u16string_view code);
const std::u16string* FindSharedItem(ListItems&& items, std::u16string_view code) = delete;
// The fields of a file that has such a code alone, and doesn't show either which item was chosen.
std::vector<XFAOwnValue> FindSharedChoices(PDDoc form);
// What this list stores for the item that somebody has chosen in another version of it: the one
// with the same text counts. Nothing where this list lacks it; what is no item there stays.
std::optional<std::u16string> FindChosenItem(
    const ListItems& items, const ListItems& others, std::u16string_view chosen);

// The numbers of radio buttons in several versions of a form.
class NumbersOfButtons {
public:
    void add(const FormLists& form);
    // Those whose numbers are others in some, and whose texts nobody can tell.
    std::set<std::u16string> findOthers() const;

private:
    std::map<std::u16string, std::set<ButtonNumbers>> numbers_; // without places in rows
    std::set<std::u16string> withoutTexts_;
};

// The columns in which the codes of a list would stand beside something else: another version of
// the form has a text field in its place, or buttons that have numbers, or none of its codes.
class CodesBesideWords {
public:
    void addList(const std::u16string& column, const ListItems& items, bool areButtons);
    void addText(const std::u16string& column) { texts_.insert(column); }
    void addButtons(const std::u16string& column, std::set<std::u16string> states);
    bool contains(const std::u16string& column) const;

private:
    std::map<std::u16string, std::set<std::u16string>> codes_;
    std::set<std::u16string> lists_, texts_;
    std::map<std::u16string, std::set<std::set<std::u16string>>> states_;
};

// The lists by which the codes of each row are meant. There are several for one row where nothing
// tells from which version of the form it comes.
class ListsOfRows {
public:
    void add(const std::string& rowKey, FormLists lists);
    void dropItems(const std::string& rowKey); // its captions still tell the language
    void rename(const std::string& rowKey,
        const std::function<std::u16string(const std::u16string&)>& name);
    const auto& get() const { return ofRows_; }

private:
    std::set<FormLists> known_; // thousands of answers to one form have the same
    std::map<std::string, std::set<const FormLists*>> ofRows_;
};

// What a code of the column may be meant by: several where these forms differ.
std::vector<const ListItems*> FindListVersions(
    const std::set<const FormLists*>& forms, std::u16string_view column);
std::set<std::u16string> FindTextsOfCode(const std::set<const FormLists*>& forms,
    std::u16string_view column, const std::u16string& code);

// Whether people have typed these lines into a text field, where another form has a list. Items
// that are chosen there may be on lines of their own, too.
bool AreTypedLines(const std::set<const FormLists*>& forms, std::u16string_view column,
    const std::u16string& lines);

// Whether the cell has several items of a list in one of these forms.
bool AreSeveralItems(const std::set<const FormLists*>& forms, std::u16string_view column,
    const std::u16string& cell);

// The row comes from a version of the form that isn't there, so that nobody knows what its codes
// mean. The lists are those of another one. They are told once, for all rows.
void NoteUnknownCodes(const std::string& rowKey, const FormLists& lists, CollectedFiles& collected);

// Where two versions of a form have numbered the items of a list otherwise, or one has another item
// for a code, a code says nothing without its form, nor does it beside what people write where
// another form has a text field. Such columns get the texts, which is told of.
void WriteTextsOfMixedCodes(CollectedFiles& collected);
// In XML, where each form has its own codes, this is told alone.
void TellMixedCodes(CollectedFiles& collected);
