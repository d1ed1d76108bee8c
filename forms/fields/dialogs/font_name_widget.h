#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/uitcore.h"

#include <optional>
#include <vector>

// The list of a font chooser: the form's own fonts, the standard ones and the installed ones, in
// whatever control a subclass has.
class CFontNameWidget {
public:
    enum Flags : std::uint32_t {
        withStandardFonts = 0x01000000,
        withSystemFonts = 0x02000000,
        withFormFonts = 0x04000000,
        byFamily = 0x08000000,
        withBlankEntry = 0x10000000, // for fonts that differ
        withUnlistedEntry = 0x20000000, // for a font that is in no group
    };

    struct FontEntry {
        Atom key = Atom::none; // what callers know the font by
        CAS::Text displayName;
        SysFont systemFont = nullptr;
        Atom alias = Atom::none;
        CosObj drKey = nullptr; // its name among the form's fonts
    };

    CFontNameWidget(std::uint32_t listFlags, CosDoc document); // which may be null
    virtual ~CFontNameWidget() = default;
    CFontNameWidget(const CFontNameWidget&) = delete;
    CFontNameWidget& operator=(const CFontNameWidget&) = delete;

    // Changes nothing in the document. The control's rows are void until it is filled again.
    void buildLists();
    void fillControl();
    void setDocument(CosDoc document) { document_ = document; }
    void setDocumentAndRefresh(CosDoc document);

    void selectFont(Atom key);
    void clearSelection();
    void selectBlankEntry();
    Atom getEntryKey(std::int32_t index) const; // Atom::none for a row without a font
    bool isBlankEntry(std::int32_t index) const;
    bool isUnlistedEntry(std::int32_t index) const;
    // Sees to it that the form's resources have the font, and answers its name there; Atom::none
    // when the row stands for no one font, or that can't be added.
    Atom commitEntry(std::int32_t index, CosDoc document);

    virtual void removeAllEntries() = 0;
    virtual void addEntry(HostText displayName, FontEntry* value) = 0;
    virtual void addSeparator() = 0;
    virtual void removeEntry(std::int32_t index) = 0;
    virtual FontEntry* getEntryValue(std::int32_t index) const = 0;
    virtual std::int32_t getEntryCount() const = 0;
    virtual std::int32_t getSelection() const = 0; // -1 for none
    virtual void select(std::int32_t index) = 0;
    virtual void selectNone() = 0;

    bool readOnlyResources = false; // commitEntry makes no resources where the form has none

private:
    using Group = std::vector<FontEntry>;
    // It stands at the end of the control while it is shown.
    struct SpecialEntry {
        std::optional<FontEntry> entry;
        bool shown = false;
    };

    bool has(Flags flag) const { return (listFlags_ & flag) != 0; }
    void buildFormGroup();
    void addGroup(Group& group);
    std::optional<FontEntry> makeUnlistedEntry(Atom key) const;
    std::int32_t rowOf(const SpecialEntry& special) const;
    void showAndSelect(SpecialEntry& special);
    void takeOut(SpecialEntry& special);

    const std::uint32_t listFlags_;
    CosDoc document_;
    Group drFonts_;
    Group standardFonts_;
    Group systemFonts_;
    SpecialEntry blank_;
    SpecialEntry unlisted_;
};

// In a list or pop-up of a dialog, which it fills at once.
class CKWTFontNameWidget final : public CFontNameWidget {
public:
    CKWTFontNameWidget(DialogItem item, std::uint32_t listFlags, CosDoc document);

    void removeAllEntries() override;
    void addEntry(HostText displayName, FontEntry* value) override;
    void addSeparator() override;
    void removeEntry(std::int32_t index) override;
    FontEntry* getEntryValue(std::int32_t index) const override;
    std::int32_t getEntryCount() const override;
    std::int32_t getSelection() const override;
    void select(std::int32_t index) override;
    void selectNone() override;

private:
    DialogItem list_;
};
