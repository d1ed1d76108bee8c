#pragma once

#include "forms/fields/appearance/text/text_edit_attrs.h"
#include "forms/util/values/cagg.h"

#include <string_view>

class PeluTextEditCtrl;

// A change of edited text before it is made. Clients of other plug-ins get the record as it stands.
// Indices count characters; atEnd is behind the last one.
struct EditChangeRecord {
    static constexpr std::uint8_t textChange = 12; // other kinds change attributes
    static constexpr std::uint32_t atEnd = 0xFFFFFFFF;
    static constexpr std::uint32_t noIndex = 0xFFFFFFFE;

    std::uint8_t kind = textChange;
    OwnedText change; // what is put in the place of the range; null for a deletion
    CAgg richChange; // the same as spans, for rich text
    std::uint64_t reserved = 0;
    OwnedText textBefore; // all of it
    std::uint32_t start = 0; // of the range that is replaced
    std::uint32_t end = 0;
    // A client may say what is selected afterwards.
    std::uint32_t newStart = noIndex;
    std::uint32_t newEnd = noIndex;
    std::uint16_t replaced = 0; // the client has rewritten the change or the range
};
static_assert(offsetof(EditChangeRecord, change) == 8
    && offsetof(EditChangeRecord, richChange) == 16 && offsetof(EditChangeRecord, textBefore) == 64
    && offsetof(EditChangeRecord, start) == 72 && offsetof(EditChangeRecord, newStart) == 80
    && offsetof(EditChangeRecord, replaced) == 88);

// Whom an in-place edit asks what its text means. Any of these may end the edit; control and client
// live until the outermost call has returned.
class PeluTextEditClient {
public:
    virtual ~PeluTextEditClient() = default;

    // Sees every key first. True when the client has dealt with it; `handled` then tells whether it
    // was of use or is for the page view.
    virtual bool filterKey(std::u16string_view characters, std::int16_t modifiers, bool& handled)
        = 0;
    // False refuses the change.
    virtual bool willChange(EditChangeRecord& change) = 0;
    virtual void valueDidChange(const EditChangeRecord& change) = 0;
    // The change has more characters than the field takes. It is cut, and willChange comes next.
    // False when the client leaves it to the control to beep for that.
    virtual bool fieldFull(const EditChangeRecord&) { return false; }
    // The edit has ended: the text is to be stored.
    virtual void commit() = 0;
    virtual void selectionDidChange(std::uint32_t start, std::uint32_t end, HostText text) = 0;
    // The text of a growing field needs that box. True when the client has said where the field
    // shall be; otherwise it is the box with the insets around.
    virtual bool adjustBounds(const FixedRect& /* textBox */, FixedRect& /* field */)
    {
        return false;
    }
    virtual void drawHighlight() = 0; // over the text
    virtual CosObj getBackgroundAppearance() = 0; // under it; the null object for none

    PeluTextEditCtrl* getControl() const { return control_; }

private:
    friend class PeluTextEditCtrl;

    PeluTextEditCtrl* control_ = nullptr; // whose client this is
};
