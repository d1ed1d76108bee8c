#pragma once

#include "forms/engine/base/measurement.h"
#include "forms/engine/base/objects.h"
#include "forms/engine/graphics/attributes.h"
#include "forms/engine/text/legacy.h"

#include <memory>
#include <string>
#include <vector>

class xqBcEmbed;
class xqBcField;
class xqGfxEnv;
class xqTextAttr;
class xqTextDisplay;
class xqTextLabel;
class xqFontService;
class xqGfxAttrPool;
struct xqTextServicePair;

// Where the human-readable text stands. Embedded text shortens only the bars that it lies over.
enum class xqBcTextFlags : std::uint32_t {
    none = 0,
    belowEmbedded = 16,
    belowHalfEmbedded = 17,
    belowTight = 18,
    below = 19,
    aboveEmbedded = 32,
    aboveHalfEmbedded = 33,
    aboveTight = 34,
    above = 35,
};

struct xqBcSize {
    xqMeasurement width;
    xqMeasurement height;
};

// A linear or postal barcode, which measures and draws itself from the driver's origin to the right
// and downwards. It has no quiet zone. Characters that its symbology lacks are left out.
//
// Its "display" is the data as they are encoded and printed: filtered, padded and with their check
// characters. That is made when it is needed, and lives until the data change.
class xqBarcode : public xqObj {
public:
    ~xqBarcode() override;
    xqBarcode& operator=(const xqBarcode&) = delete;
    xqClassId getClassId() const override = 0;
    virtual std::unique_ptr<xqBarcode> clone() const = 0;

    // The flags are those of a text's drawing.
    void draw(xqGfxEnv& env, std::uint32_t flags = 0) const;
    xqMeasurement getWidth() const { return render(nullptr, {}, 0).width; }
    xqMeasurement getHeight() const { return render(nullptr, {}, 0).height; }
    bool queryFlag() const { return false; }
    // The postal codes, whose standards fix their dimensions.
    virtual bool hasIntrinsicSize() const { return false; }

    virtual bool isValidChar(char32_t) const { return true; }
    // False where the symbol would say something else than the data: it lacks some of their
    // characters, or has no room for them. Nor is one drawn that is metres long.
    bool canHoldData() const;
    // Turns the data into what is encoded. True when no check text is to follow.
    virtual bool filterText(std::u32string& text) const;
    virtual std::u32string computeCheckText(std::u32string_view) const { return {}; }
    // These two are for the printed text.
    virtual void stripControlSequences(std::u32string&) const { }
    static void removeControlChars(std::u32string& text);

    bool hasCheck() const { return hasCheck_; }
    void setCheckMode(bool hasCheck);
    xqBcTextFlags getTextFlags() const { return textFlags_; }
    void setTextFlags(xqBcTextFlags flags) { textFlags_ = flags; }
    const xqGfxLineAttr& getLineAttr() const { return lineAttr_; }
    void setLineAttr(const xqGfxLineAttr& attribute) { lineAttr_ = attribute; }

    // Neither is owned. Text is measured and drawn only with a font service.
    const xqTextServicePair& getServices() const;
    void setServices(const xqTextServicePair& services);
    void setAttrPool(xqGfxAttrPool* pool);
    void setFontService(xqFontService* service);
    void setLegacyFlags(const xqTextLegacy& legacy);

    // Its content is the data, and may be edited.
    xqBcField& getDataField() const { return *dataField_; }
    // The attributes of the human-readable text; what the set lacks stays as it is.
    void setTextAttr(const xqTextAttr& attr);

    const std::u32string& getDisplayText() const;
    xqBcField& getDisplayField() const;
    xqTextDisplay& getDisplay() const;
    xqMeasurement getTextWidth() const;
    xqMeasurement getTextHeight() const;
    void invalidateDisplay();
    // Other text in the same look, with what `changes` has.
    std::unique_ptr<xqTextLabel> makeLabel(
        std::u32string_view text, const xqTextAttr& changes) const;

protected:
    xqBarcode(bool hasCheck, xqBcTextFlags textFlags, const xqString& data);
    xqBarcode(const xqBarcode& other);

    virtual bool hasRoomForData() const;
    std::u32string getData() const;
    // Without what only groups the characters for the eye, as in "978-3-16" and "SW1A 1AA".
    std::u32string getUngroupedData() const;
    bool areValidChars(std::u32string_view text) const;
    // Without an environment it only measures. The text is centred in the total width.
    virtual xqBcSize render(
        xqGfxEnv* env, const xqMeasurement& totalWidth, std::uint32_t flags) const = 0;

private:
    friend xqBcEmbed;
    struct Display;

    Display& requireDisplay() const;
    xqTextAttr getTextAttr() const;
    std::unique_ptr<xqTextLabel> newLabel() const;
    void lendContext(xqTextLabel& label) const;

    bool hasCheck_;
    xqBcTextFlags textFlags_;
    xqGfxLineAttr lineAttr_;
    xqTextLegacy legacy_ = xqTextLegacy::forVersion(xqTextLegacy::currentVersion);
    std::unique_ptr<xqTextLabel> text_;
    xqBcField* dataField_ = nullptr; // in text_
    mutable std::unique_ptr<Display> display_;
    xqBcEmbed* ownerEmbed_ = nullptr;
};

// Lengths by index; those that were never set are zero.
class xqBcLengths {
public:
    xqMeasurement get(std::size_t index) const;
    void set(std::size_t index, const xqMeasurement& length);
    xqMeasurement getLargest() const;

private:
    std::vector<xqMeasurement> lengths_;
};

// Codes whose bars and spaces differ in width. A width class is 0 for narrow and 1 for wide, or the
// number of modules less one.
class xqBcVarWidth : public xqBarcode {
public:
    const xqMeasurement& getBarHeight() const { return barHeight_; }
    void setBarHeight(const xqMeasurement& height) { barHeight_ = height; }
    xqMeasurement getBarWidth(std::size_t widthClass) const { return bars_.get(widthClass); }
    void setBarWidth(std::size_t widthClass, const xqMeasurement& width)
    {
        bars_.set(widthClass, width);
    }
    xqMeasurement getSpaceWidth(std::size_t widthClass) const { return spaces_.get(widthClass); }
    void setSpaceWidth(std::size_t widthClass, const xqMeasurement& width)
    {
        spaces_.set(widthClass, width);
    }
    // The widths of bars and spaces alike, from class 0 on.
    void setWidths(std::initializer_list<xqMeasurement> widths);

    // The narrow element with which so many characters of data fill the width.
    virtual xqMeasurement moduleForWidth(
        const xqMeasurement& width, std::uint32_t characters, double wideToNarrow) const = 0;

protected:
    xqBcVarWidth(bool hasCheck, xqBcTextFlags textFlags, const xqString& data,
        const xqMeasurement& barHeight);

    static xqMeasurement divideWidth(const xqMeasurement& width, double modules);

private:
    xqMeasurement barHeight_;
    xqBcLengths bars_;
    xqBcLengths spaces_;
};

// Codes whose bars differ in height. Each symbology numbers its own kinds of bars.
class xqBcVarHeight : public xqBarcode {
public:
    bool hasIntrinsicSize() const override { return true; }
    virtual void resetDimensions() = 0; // to those of the standard

    const xqMeasurement& getBarWidth() const { return barWidth_; }
    void setBarWidth(const xqMeasurement& width) { barWidth_ = width; }
    const xqMeasurement& getSpaceWidth() const { return spaceWidth_; }
    void setSpaceWidth(const xqMeasurement& width) { spaceWidth_ = width; }
    xqMeasurement getBarHeight(std::size_t kind) const { return heights_.get(kind); }
    void setBarHeight(std::size_t kind, const xqMeasurement& height) { heights_.set(kind, height); }
    xqMeasurement getMaxBarHeight() const { return heights_.getLargest(); }

protected:
    xqBcVarHeight(bool hasCheck, const xqString& data, const xqMeasurement& barWidth,
        const xqMeasurement& spaceWidth);

    void setBarHeights(std::initializer_list<xqMeasurement> heights); // from kind 0 on

private:
    xqBcLengths heights_;
    xqMeasurement barWidth_;
    xqMeasurement spaceWidth_;
};

// Gives a class of the family its id and its clone.
template <class Self, class Base, xqClassId id> class xqBcConcrete : public Base {
public:
    static constexpr xqClassId classId = id;

    xqClassId getClassId() const override { return id; }
    std::unique_ptr<xqBarcode> clone() const override
    {
        return std::make_unique<Self>(static_cast<const Self&>(*this));
    }

protected:
    template <class... Arguments>
    explicit xqBcConcrete(const Arguments&... arguments)
        : Base(arguments...)
    {
    }
};
