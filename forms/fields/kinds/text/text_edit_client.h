#pragma once

#include "forms/fields/base/typed_format.h"
#include "forms/fields/textedit/edit_client.h"
#include "forms/xfa/dom/node/node_ref.h"

#include <memory>
#include <optional>
#include <string>

class CTextField;
class NumericInputFilter;
class xqLocaleFallbackList;
struct FormsNotificationRecord;

// Makes a text field of what is typed into it: scripts see every change before it is made, and the
// field gets the text when the edit ends.
class WTextEditClient final : public PeluTextEditClient {
public:
    WTextEditClient(PageView pageView, PDAnnot annotation, const TextEditParams& params);
    ~WTextEditClient() override;

    // A number or a date is typed and pasted whole, as its groups, its currency or the name of its
    // month don't count: what the field has no room for is refused when it is left.
    void takeLimits(TextEditParams& params);
    // For a numeric field of an XFA form, whose value element is given.
    void setupNumericFilter(const xqLocaleFallbackList& locale, const XFANode& value);

    bool filterKey(std::u16string_view characters, std::int16_t modifiers, bool& handled) override;
    bool willChange(EditChangeRecord& change) override;
    void valueDidChange(const EditChangeRecord& change) override;
    bool fieldFull(const EditChangeRecord& change) override;
    void commit() override;
    void selectionDidChange(std::uint32_t start, std::uint32_t end, HostText text) override;
    void drawHighlight() override;
    CosObj getBackgroundAppearance() override;

private:
    FormString textForScripts(HostText text) const;
    void completeEntry(CTextField& field, const CAS::Text& typed);
    void storeText(ViewDoc view);
    bool hasRoomFor(CPDField& field, const CAS::Text& number);
    void noteFormerText(const CAS::Text& text);

    PageView pageView_;
    PDAnnot annotation_;
    bool multiline_;
    bool richText_;
    bool formatted_; // by a script, or as an XFA date or number
    std::uint32_t nativeZeroDigit_;
    TypedFormat format_ = TypedFormat::text;
    std::size_t mostChars_ = 0; // of a number without groups and currency; 0 for any length
    bool isNarrow_ = false; // a number must fit the box
    bool cancelled_ = false;
    bool hasForeignLetters_ = false; // a script has put some into what was typed
    std::unique_ptr<NumericInputFilter> numericFilter_;
    bool hasBegun_ = false;
    std::optional<std::u16string> formerText_; // as long as all of it has stayed

    // A change that was too long, until the next one.
    bool fieldIsFull_ = false;
    FormString fullChange_;
    CAgg fullRichChange_;
};
