#pragma once

#include "forms/engine/text/edit/editor.h"

class xqTextRegion;

// Any other value is the owner's code for the attributes that change.
enum class TextChangeKind : std::uint32_t { paragraphDirection = 20, text = 22, plainFormat = 23 };
// Whether listeners hear of such attributes even when nothing is selected.
bool ChangeKindTest(TextChangeKind kind);

// What is about to be done to a widget's text. Listeners may rewrite all of it.
struct xqWidgetTextChange {
    xqWidgetTextChange() = default;
    xqWidgetTextChange(const xqWidgetTextChange&) = delete;

    // Kind, attributes, text, range, and whether it is of a list.
    void assign(const xqWidgetTextChange& other);
    void setSelectionChars(std::size_t focus, std::size_t anchor); // of the range, if it has a text
    std::pair<std::size_t, std::size_t> getSelectionChars() const; // its start and its end
    void setPendingSelection(std::size_t start, std::size_t end)
    {
        pendingSelection = {start, end};
    }

    void setText(const xqString& content) { text.setText(content); }
    xqString getPlainText() const { return text.getPlainText(); }
    void copyTextFrom(const xqTextStream& source);
    void truncateChars(std::size_t count); // of a change of text only
    void clearText();
    bool isEmpty() const
    {
        return kind == TextChangeKind::text && text.isEmpty() && range.isEmpty();
    }

    TextChangeKind kind = TextChangeKind::text;
    xqTextAttr attributes;
    xqTextStream text; // in place of the range
    xqTextRange range;
    std::optional<std::pair<std::size_t, std::size_t>> pendingSelection; // for afterwards
    bool keepsSelection = false; // what is inserted stays selected
    // The text is the range's own in another look. Unless a listener rewrites it, it isn't taken
    // out and put in again, which would move the borders of lists.
    bool isRestyle = false;
    bool isListChange = false;
    bool leavesList = false; // the one that the command describes
    xqTextEditor::ListCommand listCommand;
    bool hasFailed = false; // a list's trial has
};

// Characters are those of text and the paragraph marks, not fields or objects. Null is no text.
xqTextPosnBase CharPositionAt(xqTextStream* stream, std::size_t count);
xqTextRange CharRange(xqTextStream* stream, std::size_t anchor, std::size_t focus);
std::size_t CountCharsBefore(const xqTextPosnBase& position);
std::size_t CountChars(const xqTextRange& range);
std::size_t CountTextChars(const xqTextStream& stream);

// The services and the legacy word.
void TakeTextSettings(xqTextStream& target, const xqTextStream& source);

// While it lives, the region refuses nothing for want of room. The region may be null, or go first.
class xqTextRegionDisplayGuard {
public:
    explicit xqTextRegionDisplayGuard(xqTextRegion* region);
    xqTextRegionDisplayGuard(const xqTextRegionDisplayGuard&) = delete;
    ~xqTextRegionDisplayGuard();

private:
    xqTextPosn inRegion_; // unattached when it refused nothing anyway
};
