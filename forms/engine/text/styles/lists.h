#pragma once

#include "forms/engine/text/model/range.h"
#include "forms/engine/text/styles/styles.h"

class xqStyleListItem;

enum class ListFormat : std::uint32_t {
    byKind, // bullets by level, or numbers in an ordered list
    numbers,
    none,
    arabicIndic,
    khmer,
    decimal,
    decimalLeadingZero,
    georgian,
    circle,
    disc,
    square,
    hangul,
    hangulConsonant,
    hebrew,
    hiragana,
    hiraganaIroha,
    japaneseFormal,
    japaneseInformal,
    katakana,
    katakanaIroha,
    lao,
    lowerArmenian,
    lowerGreek,
    lowerAlpha,
    lowerRoman,
    persian,
    simpleChineseFormal,
    simpleChineseInformal,
    thai,
    traditionalChineseFormal,
    traditionalChineseInformal,
    upperArmenian,
    upperGreek,
    upperAlpha,
    upperRoman,
};

// What lists and their items have in common. Levels, indents and markers follow from where they
// stand now, never from where they stood.
class xqStyleListBase : public xqStyleBlock {
public:
    static constexpr xqClassId classId = 18737;
    enum class NumberingMode : std::uint32_t { inherited, outline, singleLevel };

    bool isKindOf(xqClassId id) const override
    {
        return id == classId || xqStyleBlock::isKindOf(id);
    }
    bool isListStyle() const override { return true; }
    StyleRelation compareStyle(const xqTextNestedStream& other) const override;
    void normalizeAt(const xqTextPosnBase& position) override;
    bool addOwnItems(const xqTextPosnBase& from, const xqTextPosnBase& to,
        xqTextDispLineBuilder& builder) override;
    std::size_t findOwnHardBreak(const xqTextPosnBase& from, xqTextPosnBase& out) override;

    NumberingMode getNumberingMode() const { return numberingMode_; }
    void setNumberingMode(NumberingMode mode);

    // The margin and indent that its content has at that index.
    virtual xqTextAttrRef getListAttr(std::size_t index, bool rightToLeft) const = 0;
    virtual void refreshList() = 0;

protected:
    xqStyleListBase(StyleKind kind, xqStyleSheet* sheet);
    xqStyleListBase(const xqStyleListBase& source, std::size_t from, std::size_t to);

    virtual bool feedContent(
        const xqTextPosnBase& from, const xqTextPosnBase& to, xqTextDispLineBuilder& builder);
    // Where what is shown of it starts: behind a mark that only ends the paragraph before it.
    std::size_t getShownStart() const;
    xqRef<xqTextAttr> makeMarginAttr(const xqMeasurement& indent, bool rightToLeft) const;

private:
    NumberingMode numberingMode_ = NumberingMode::inherited;
};

class xqStyleList : public xqStyleListBase {
public:
    static constexpr xqClassId classId = 18738;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || xqStyleListBase::isKindOf(id);
    }

    ListFormat getFormat() const { return format_; }
    void setFormat(ListFormat format);
    std::int32_t getStart() const { return start_; }
    void setStart(std::int32_t start);
    bool isOrdered() const { return getKind() == StyleKind::orderedList; }
    std::size_t getLevel() const; // from 1
    xqMeasurement getIndent() const;
    // The number of one of its items; those before it are counted once, until they change.
    std::int32_t getNumberOf(const xqStyleListItem& item) const;

    bool hasFormat() const override;
    // Makes a list of the paragraphs, or takes them out of one of this format.
    bool applyToRange(xqTextStream& stream, std::size_t from, std::size_t to) const override;
    xqTextAttrRef getListAttr(std::size_t index, bool rightToLeft) const override;
    void refreshList() override { refreshList(nullptr); }
    void refreshList(const xqStyleListItem* fromItem);

protected:
    xqStyleList(StyleKind kind, xqStyleSheet* sheet, ListFormat format);
    xqStyleList(const xqStyleList& source, std::size_t from, std::size_t to);
    void notifyChange(unsigned flags, bool isInsert, std::size_t index, std::size_t count) override;
    void noteItemChange(const xqTextStrItem& item) override;

private:
    ListFormat format_;
    std::int32_t start_ = 1;
    mutable std::size_t countedEnd_ = 0; // the items that start before it have their numbers
};

class xqStyleOrderedList : public xqStyleList {
public:
    static constexpr xqClassId classId = 18739;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || xqStyleList::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    explicit xqStyleOrderedList(xqStyleSheet* sheet = nullptr)
        : xqStyleList(StyleKind::orderedList, sheet, ListFormat::decimal)
    {
    }
    xqStyleOrderedList(const xqStyleList& source, std::size_t from, std::size_t to)
        : xqStyleList(source, from, to)
    {
    }
    xqRef<xqTextNestedStream> cloneRange(std::size_t from, std::size_t to) const override
    {
        return new xqStyleOrderedList(*this, from, to);
    }
};

class xqStyleUnorderedList : public xqStyleList {
public:
    static constexpr xqClassId classId = 18740;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || xqStyleList::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    explicit xqStyleUnorderedList(xqStyleSheet* sheet = nullptr)
        : xqStyleList(StyleKind::unorderedList, sheet, ListFormat::byKind)
    {
    }
    xqStyleUnorderedList(const xqStyleList& source, std::size_t from, std::size_t to)
        : xqStyleList(source, from, to)
    {
    }
    xqRef<xqTextNestedStream> cloneRange(std::size_t from, std::size_t to) const override
    {
        return new xqStyleUnorderedList(*this, from, to);
    }
};

class xqStyleListItem : public xqStyleListBase {
public:
    static constexpr xqClassId classId = 18741;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || xqStyleListBase::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    explicit xqStyleListItem(xqStyleSheet* sheet = nullptr);
    xqStyleListItem(const xqStyleListItem& source, std::size_t from = 0, std::size_t to = textEnd);
    xqRef<xqTextNestedStream> cloneRange(std::size_t from, std::size_t to) const override;
    DisplayKind getDisplayKind() const override { return DisplayKind::listItem; }
    bool equalsStyle(const xqTextNestedStream& other) const override;

    xqStyleList* getList() const; // the nearest around it, or null
    std::optional<std::int32_t> getExplicitNumber() const { return explicitNumber_; }
    void setExplicitNumber(std::int32_t number);
    void clearExplicitNumber();
    xqString getNumberText() const; // "iv"; its bullet when it has no number
    xqString getMarkerText() const; // "2.iv."
    void refreshItem(); // and all behind it in its list

    xqTextAttrRef getListAttr(std::size_t index, bool rightToLeft) const override;
    void refreshList() override { refreshItem(); }
    std::size_t findOwnHardBreak(const xqTextPosnBase& from, xqTextPosnBase& out) override;
    bool indentSpan(
        std::size_t from, std::size_t to, const xqMeasurement* step, bool outdent) override;

protected:
    bool feedContent(const xqTextPosnBase& from, const xqTextPosnBase& to,
        xqTextDispLineBuilder& builder) override;

private:
    friend class xqStyleList;

    xqTextAttrRef getMarkerAttr(const xqTextAttr* first) const;

    std::optional<std::int32_t> explicitNumber_;
    mutable std::int32_t countedNumber_ = 0;
};

// What a range has of lists.
struct ListState {
    enum class Outline { unknown, none, all, mixed };

    xqTextRange range; // of whole paragraphs
    xqStyleList* list = nullptr; // the first
    xqStyleListItem* item = nullptr;
    ListFormat format = ListFormat::none; // the effective one; byKind when they differ
    bool hasUnlisted = false; // an item in no list, or a paragraph in no item
    bool hasSeveralLists = false;
    bool isAllItems = false;
    Outline outline = Outline::unknown;
};
ListState GetListState(const xqTextRange& range);

// The format by which a list's items are marked. For what is no list it is `none` for a marker, and
// else `numbers`.
ListFormat GetEffectiveFormat(const xqTextStream* list, bool forMarker = false);
bool IsOutlineNumbering(const xqStyleListBase& style);
xqString OutlineNumber(const xqStyleListItem& item, const xqString& separator);
xqStyleListItem* FindListItemAt(const xqTextPosnBase& position); // the innermost
// Class 0 and the format `none` stand for any.
std::vector<xqStyleList*> CollectLists(const xqTextRange& range, bool fromRangeStart,
    xqClassId classId = 0, ListFormat format = ListFormat::none);
void SetListKindAndFormat(xqTextStream& stream, StyleKind kind, ListFormat format);
// Dissolves the list at the position, which moves to its start or end, and answers an empty one
// like it; null when there is none.
xqRef<xqStyleList> SplitEnclosingList(xqTextPosnBase& position, bool atStart);
