#pragma once

#include "forms/engine/text/styles/nested_stream.h"

#include <array>

class xqStyle;

// Headings have their level as kind.
enum class StyleKind : std::uint32_t {
    anchor,
    heading1,
    heading9 = 9,
    listItem,
    orderedList,
    unorderedList,
    none = 0xFFFFFFFF,
};

// The look of each kind of style, and a model of each for readers and editors to copy.
class xqStyleSheet : public xqTextRefCounted {
public:
    struct Rule {
        StyleKind kind;
        std::uint32_t subKind; // of anchors: 0 those with a target, 1 those with a name, else all
        xqTextAttrRef attr; // null leaves the built-in look
    };

    xqStyleSheet();
    xqStyleSheet(const xqStyleSheet&) = delete;
    ~xqStyleSheet() override;

    void addRule(Rule rule) { rules_.push_back(std::move(rule)); }
    // The sheet owns them. Null for other kinds.
    xqStyle* getPredefinedStyle(StyleKind kind);
    xqStyle* setPredefinedStyle(StyleKind kind, const xqStyle& style);
    // Null when it has no look of its own. Links are blue and underlined.
    const xqTextAttr* getStyleAttr(const xqStyle& style);

private:
    friend class xqStyle;

    std::shared_ptr<xqStyleSheet*> self_; // its styles share this, which is null once it is gone
    std::vector<Rule> rules_;
    std::array<xqRef<xqStyle>, 13> predefined_;
    xqTextAttrRef linkAttr_;
};

// A style that markup has a tag for. It may outlive its sheet.
class xqStyle : public xqTextNestedStream {
public:
    static constexpr xqClassId classId = 18732;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || xqTextNestedStream::isKindOf(id);
    }

    StyleKind getKind() const { return kind_; }
    void setKind(StyleKind kind) { kind_ = kind; }
    xqString getTagName() const; // "a", "h1", "li"; empty for no kind
    void setStyleSheet(xqStyleSheet* sheet) { sheet_ = sheet ? sheet->self_ : nullptr; }
    xqStyleSheet* getStyleSheet(const xqTextStream* fallback = nullptr) const override;

    void applySheetAttr(xqStyleSheet* sheet, const xqTextAttr* base) override;
    void removeSheetAttr(xqStyleSheet* sheet, const xqTextAttr* base, xqTextStream& stream,
        std::size_t from, std::size_t to) const override;

protected:
    xqStyle(StyleKind kind, xqStyleSheet* sheet);
    xqStyle(const xqStyle& source, std::size_t from, std::size_t to);

private:
    StyleKind kind_;
    std::shared_ptr<xqStyleSheet*> sheet_;
};

class xqStyleInline : public xqStyle {
public:
    static constexpr xqClassId classId = 18734;
    bool isKindOf(xqClassId id) const override { return id == classId || xqStyle::isKindOf(id); }

    DisplayKind getDisplayKind() const override { return DisplayKind::inlineText; }
    StyleRelation compareStyle(const xqTextNestedStream& other) const override;

protected:
    using xqStyle::xqStyle;
};

class xqStyleBlock : public xqStyle {
public:
    static constexpr xqClassId classId = 18733;
    bool isKindOf(xqClassId id) const override { return id == classId || xqStyle::isKindOf(id); }

    DisplayKind getDisplayKind() const override { return DisplayKind::block; }
    StyleRelation compareStyle(const xqTextNestedStream& other) const override;

protected:
    using xqStyle::xqStyle;
};

class xqStyleHeading : public xqStyleBlock {
public:
    static constexpr xqClassId classId = 18736;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || xqStyleBlock::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    explicit xqStyleHeading(std::uint32_t level, xqStyleSheet* sheet = nullptr);
    xqStyleHeading(const xqStyleHeading& source, std::size_t from = 0, std::size_t to = textEnd);
    xqRef<xqTextNestedStream> cloneRange(std::size_t from, std::size_t to) const override;
};

// A link, or a place that links lead to.
class xqStyleAnchor : public xqStyleInline {
public:
    static constexpr xqClassId classId = 18735;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || xqStyleInline::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    explicit xqStyleAnchor(xqStyleSheet* sheet = nullptr);
    xqStyleAnchor(const xqStyleAnchor& source, std::size_t from = 0, std::size_t to = textEnd);
    xqRef<xqTextNestedStream> cloneRange(std::size_t from, std::size_t to) const override;
    xqRef<xqTextNestedStream> cloneRangeNeutral(std::size_t from, std::size_t to) const override;

    const xqString& getName() const { return name_; }
    void setName(const xqString& name) { name_ = name; }
    const xqString& getHref() const { return href_; }
    void setHref(const xqString& href) { href_ = href; }

    StyleRelation compareStyle(const xqTextNestedStream& other) const override;
    bool equalsStyle(const xqTextNestedStream& other) const override;
    bool selectsAsUnit() const override { return true; }
    int queryEvent(const xqTextPosnBase& position, int event) override;

private:
    xqString name_;
    xqString href_;
};

class xqStyleAnchorNeutral : public xqStyleAnchor {
public:
    explicit xqStyleAnchorNeutral(
        const xqStyleAnchor& source, std::size_t from = 0, std::size_t to = textEnd)
        : xqStyleAnchor(source, from, to)
    {
    }
    xqRef<xqTextNestedStream> cloneRange(std::size_t from, std::size_t to) const override
    {
        return cloneRangeNeutral(from, to);
    }
    bool isNeutral() const override { return true; }
    int queryEvent(const xqTextPosnBase&, int) override { return 0; }
};

// These answer null when there is none.
xqStyleAnchor* FindAnchorAtPoint(xqTextStream& stream, const xqMeasurePoint& point);
xqStyleAnchor* FindNextAnchor(xqTextStream& stream, const xqStyleAnchor* anchor = nullptr);
xqStyleAnchor* FindPreviousAnchor(xqTextStream& stream, const xqStyleAnchor* anchor = nullptr);
xqStyleAnchor* FindAnchorForRange(const xqTextRange& range);
bool StreamHasAnchor(xqTextStream& stream);
xqTextRange GetAnchorRange(const xqStyleAnchor* anchor); // in its parent
bool IsRangeInAnchor(const xqTextRange& range, const xqStyleAnchor* anchor);
