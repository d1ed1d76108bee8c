/*
 * Turns the text of a dialog into a tree of controls by recursive descent. Reader keeps one
 * position that only moves forward: readDialog reads the root, readItem reads the attributes of an
 * item and then calls itself for the items between braces, and makeItem picks the class for each
 * kind. The first mistake throws, so a caller gets a whole tree or none. All items share one
 * Origin, which outlives the Reader. The depth, the number of items and the length of texts are
 * limited while reading.
 */
#include "pellumo/ui/dialog/resource.h"

#include "pellumo/graphics/ui_font.h"
#include "pellumo/ui/controls/items.h"
#include "pellumo/ui/controls/list.h"

#include <algorithm>
#include <charconv>

namespace pellumo::ui {
namespace {

constexpr std::int32_t mostLines = 100;
// The place modulo 4 is the value of Align, so both directions share four values: align_top at 4
// gives 0 like align_left, and align_bottom at 6 gives 2 like align_right. The order here and in
// Align must stay in step.
constexpr std::string_view alignments[]
    = {"align_left", "align_center", "align_right", "align_fill", "align_top", "", "align_bottom"};

class Reader {
public:
    Reader(const std::string& name, std::string_view text)
        : text_(text)
        , origin_(std::make_shared<Origin>(Origin{name}))
    {
    }

    std::shared_ptr<Box> readDialog()
    {
        if (readWord() != "dialog")
            fail("'dialog' is expected");
        const auto root = std::make_shared<Box>("column", 1);
        // The dialog itself has attributes and braces like any box, so the root goes through the
        // same function, at depth 0.
        readItem(*root, 0);
        skipBlanks();
        if (at_ < text_.size())
            fail("there is more behind the dialog");
        return root;
    }

private:
    struct Value {
        std::string text;
        bool quoted = false;
    };

    [[noreturn]] void fail(const std::string& what) const
    {
        const auto line = 1 + std::ranges::count(text_.substr(0, at_), '\n');
        throw MalformedResource{"line " + std::to_string(line) + ": " + escapeBreaks(what)};
    }

    void skipBlanks()
    {
        for (;;) {
            // The minimum turns "not found" into the end of the text. This keeps at_ within the
            // text, which the substr calls rely on.
            at_ = std::min(text_.find_first_not_of(" \t\r\n", at_), text_.size());
            if (!text_.substr(at_).starts_with("//"))
                return;
            // Stops at the break itself, which the next round skips as a blank; the loop goes on
            // because more blanks or another comment may follow.
            at_ = std::min(text_.find('\n', at_), text_.size());
        }
    }

    bool take(char c)
    {
        skipBlanks();
        const bool there = at_ < text_.size() && text_[at_] == c;
        // Moves on by one only when the character was there, so callers can use this to try one
        // possibility and then another. Blanks are skipped either way.
        at_ += there;
        return there;
    }

    void expect(char c)
    {
        if (!take(c))
            fail(std::string{"'"} + c + "' is expected");
    }

    std::string readWord()
    {
        skipBlanks();
        const std::size_t start = at_;
        // Capital letters aren't among these and end a word. Digits are, so a bare number is read
        // as a word too.
        at_ = std::min(
            text_.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789_@", at_), text_.size());
        if (at_ == start)
            fail("a word is expected");
        return std::string{text_.substr(start, at_ - start)};
    }

    Value readValue()
    {
        // Blanks are skipped only before the quote; inside it, blanks and "//" belong to the text.
        if (!take('\''))
            return {readWord()};
        std::string read;
        for (; at_ < text_.size() && text_[at_] != '\''; ++at_) {
            // A backslash is dropped and the next character taken as it is, apart from n, which
            // gives a line break; this is how a quote gets into a text. A backslash at the very
            // end has nothing to escape, and the test keeps at_ in range.
            const bool escaped = text_[at_] == '\\' && at_ + 1 < text_.size();
            at_ += escaped;
            read += escaped && text_[at_] == 'n' ? '\n' : text_[at_];
            if (read.size() > longestResourceText)
                fail("a text is too long");
        }
        // The loop also ends when the text runs out, and then this fails.
        expect('\'');
        return {read, true};
    }

    std::int32_t number(const Value& value, std::int32_t least, std::int32_t most) const
    {
        std::int32_t read = 0;
        const char* end = value.text.data() + value.text.size();
        const auto [rest, error] = std::from_chars(value.text.data(), end, read);
        // The whole value has to be a number: "12px" leaves a rest, while an empty value or one
        // too large for 32 bits sets the error.
        if (error != std::errc{} || rest != end || read < least || read > most)
            fail("'" + value.text + "' is no number from " + std::to_string(least) + " to "
                + std::to_string(most));
        return read;
    }

    bool flag(const Value& value) const
    {
        // Takes true, false, 1 and 0; anything else fails inside number, with a message about 0 to
        // 1.
        return value.text == "true" || (value.text != "false" && number(value, 0, 1));
    }

    ItemId newId(const Value& value)
    {
        // Quotes decide how an id is read: '12' is made from its two characters, while a bare 12
        // is the number twelve.
        if (value.quoted && (value.text.empty() || value.text.size() > 4))
            fail("the id '" + value.text + "' doesn't have one to four characters");
        const ItemId id = value.quoted ? operator""_id(value.text.data(), value.text.size())
                                       : static_cast<ItemId>(number(value, 1, INT32_MAX));
        // The set covers the whole dialog, absent items included. Items without an identifier
        // never come here, so there may be many of them.
        if (!ids_.insert(id).second)
            fail("the id '" + nameOfId(id) + "' comes twice");
        return id;
    }

    Align alignment(const Value& value) const
    {
        const auto found = std::ranges::find(alignments, value.text);
        // An empty value is turned away by itself, whatever the search has found.
        if (value.text.empty() || found == std::end(alignments))
            fail("'" + value.text + "' is no alignment");
        return static_cast<Align>((found - alignments) % 4);
    }

    void setAttribute(Control& item, const std::string& name, const Value& value)
    {
        // Null for the kinds that don't fit. Each special attribute tests for its kind in its
        // condition, so one on the wrong item, such as 'lines' on a button, falls through to the
        // failure at the end.
        auto* box = dynamic_cast<Box*>(&item);
        auto* edit = dynamic_cast<Edit*>(&item);
        if (name == "identifier")
            item.id = newId(value);
        else if (name == "label")
            item.label = widen(value.text);
        else if (name == "width")
            item.wantedSize.x = number(value, 0, largestItemSize);
        else if (name == "height")
            item.wantedSize.y = number(value, 0, largestItemSize);
        else if (name == "horizontal")
            item.horizontal = alignment(value);
        else if (name == "vertical")
            item.vertical = alignment(value);
        else if (name == "font_id")
            item.font = graphics::findUIFont(-13, value.text.ends_with("_bold"));
        else if (name == "spacing" && box)
            box->spacing.x = box->spacing.y = number(value, 0, largestItemSize);
        else if (name == "lines" && edit)
            edit->lines = number(value, 1, mostLines);
        else if (name == "password" && edit)
            edit->password = flag(value);
        else if (name == "readonly" && item.typing())
            item.typing()->readOnly = flag(value);
        else if (name == "set" && item.kind == "radio")
            static_cast<Button&>(item).radioSet = value.text;
        else if (name == "multiple" && (item.kind == "list" || item.kind == "table"))
            item.style = flag(value) ? std::uint32_t{severalSelections} : 0;
        else
            fail("a " + item.kind + " has no '" + name + "'");
    }

    void readAttributes(Control& item)
    {
        expect('(');
        if (take(')'))
            return;
        // Every comma must be followed by another attribute, so one before the closing bracket
        // fails in readWord.
        do {
            const std::string name = readWord();
            expect(':');
            setAttribute(item, name, readValue());
        } while (take(','));
        expect(')');
    }

    void readItem(Control& item, std::size_t depth)
    {
        item.origin = origin_;
        readAttributes(item);
        // The class is tested before the brace is taken, so a brace behind an item that can't hold
        // others is reported as a missing semicolon. A box without braces needs the semicolon too;
        // after a closing brace it is optional.
        if (!dynamic_cast<Box*>(&item) || !take('{'))
            return expect(';');
        // The root has depth 0, so a box at depth 32 may exist but may not open braces. This also
        // bounds the recursion.
        if (depth == deepestResource)
            fail("the items are nested too deeply");
        while (!take('}')) {
            // Counts over the whole dialog, without the root; the 2001st item fails.
            if (++items_ > mostResourceItems)
                fail("there are too many items");
            const std::string kind = readWord();
            // An absent item is a bare control that makeItem doesn't know. It is read like the
            // rest, so its attributes must be valid, but only its id is kept, in the shared
            // Origin.
            const auto child = kind == "absent" ? std::make_shared<Control>(kind) : makeItem(kind);
            if (!child)
                fail("there is no kind '" + kind + "'");
            readItem(*child, depth + 1);
            if (kind == "absent")
                origin_->absent.insert(child->id);
            else
                item.add(child);
        }
        take(';');
    }

    // Borrowed, so the caller's text has to live as long as the Reader.
    const std::string_view text_;
    std::size_t at_ = 0;
    const std::shared_ptr<Origin> origin_;
    std::set<ItemId> ids_;
    std::size_t items_ = 0;
};

}

// Several kinds can share a class and differ only in the kind it is given. A new kind has to be
// added here before a resource can use it.
std::shared_ptr<Control> makeItem(const std::string& kind)
{
    const auto isOneOf = [&](std::initializer_list<std::string_view> kinds) {
        return std::ranges::count(kinds, kind) > 0;
    };
    if (isOneOf({"row", "column", "group"}))
        return std::make_shared<Box>(kind, kind == "row" ? 0 : 1);
    if (isOneOf({"gap", "picture", "static_text"}))
        return std::make_shared<Control>(kind);
    if (isOneOf({"button", "check", "radio"}))
        return std::make_shared<Button>(kind);
    if (isOneOf({"number", "slider", "progress"}))
        return std::make_shared<Number>(kind);
    if (isOneOf({"popup", "combo", "list"}))
        return std::make_shared<List>(kind);
    if (kind == "edit")
        return std::make_shared<Edit>();
    if (kind == "table")
        return std::make_shared<Table>();
    if (kind == "colour")
        return std::make_shared<ColourWell>();
    return nullptr;
}

std::shared_ptr<Box> readDialogResource(const std::string& name, std::string_view text)
{
    return Reader{name, text}.readDialog();
}

}
