#pragma once

#include "forms/engine/graphics/driver.h"
#include "forms/fields/appearance/content/content_writer.h"
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"
#include "forms/host/values/text.h"
#include "pellumo/api/pdf_edit_write.h"

#include <map>
#include <optional>

struct TextEditAttrs;

// Writes what the engine draws as page content. Content and resources outlast the drawings: they
// stay until somebody takes them, so settings need no drawing around them.
class PeluGfxDriver : public xqGfxDriver {
public:
    // Where fields have their first baseline, which is not where the engine puts it.
    struct VerticalAdjust {
        enum Mode : std::uint8_t { singleLine, multiline, listRow };

        explicit VerticalAdjust(const TextEditAttrs& style);

        Fixed boxHeight;
        Fixed inset;
        Fixed fontHeight; // per unit of size
        Fixed fontDescent;
        Mode mode;
    };

    explicit PeluGfxDriver(PeluFontService& fontService);
    ~PeluGfxDriver() override;

    void setDeviceSize(const xqMeasurement& width, const xqMeasurement& height);
    // Where the engine's (0, 0) lies in user space.
    void setOrigin(const xqMeasurement& x, const xqMeasurement& y);
    // Glyphs then carry the text that they stand for, and their fonts are embedded as subsets.
    void setCollectGlyphRuns(bool on) { collectsGlyphRuns_ = on; }
    // The next content goes on in a text object that is open with this font.
    void presetFont(Atom name, Fixed size);

    // With `recompute` the offset follows the size of the font that it was first computed for.
    void setVerticalAdjust(const VerticalAdjust& adjust, bool recompute);
    void clearVerticalAdjust();
    xqMeasurement computeVerticalOffset(const xqFontInstance& font, bool store);
    void recomputeVerticalOffset(const xqFontInstance& font) { computeVerticalOffset(font, true); }
    // How much higher than the engine says everything is drawn; nothing until it is computed.
    std::optional<Fixed> getVerticalOffset() const { return verticalOffset_; }

    // What was drawn since the last time. It sets its own colours, and its own font unless one was
    // preset.
    CAS::Text takeContent();
    // The resources of all content that was taken; the driver starts afresh.
    std::vector<ContentResource> endContent(bool finishesFonts);
    // Content and resources as a new form XObject; the null object when nothing was drawn. All are
    // of one document, and share their box and matrix.
    CosObj finish(CosDoc document);

    std::int32_t getMode() const override { return 0; }
    void setMode(std::int32_t) override { }
    void setLineAttr(const xqGfxLineAttr* attribute) override;
    void setTextAttr(const xqGfxTextAttr* attribute) override;
    void setFontInstance(xqFontInstance font) override;
    xqMeasurement getCharSpacing() const override { return charSpacing_; }
    void setCharSpacing(const xqMeasurement& spacing) override;
    bool canSetCharSpacing() const override { return true; }

    void absLineTo(const xqMeasurePoint& point, std::uint32_t flags) override;
    void absDrawLine(
        const xqMeasurePoint& from, const xqMeasurePoint& to, std::uint32_t flags) override;
    void absDrawRect(const xqMeasureRect&, std::uint32_t) override { }
    void absDrawText(const xqString& text) override;
    void absDrawChars(std::span<const std::uint32_t> glyphs) override;
    void setRunText(std::u32string_view codePoints) override;
    void setRunStyle(std::int64_t start, std::int64_t count) override;
    void applyClip(const xqMeasureRect& clip) override;

    xqGfxDevInfo getDevInfo() const override;
    std::int64_t getDeviceHeight() const override { return toDeviceHeight(deviceHeight_) + 1; }
    std::int64_t getDeviceWidth() const override { return toDeviceWidth(deviceWidth_) + 1; }
    bool isInteractive() const override { return false; }
    std::unique_ptr<xqGfxLineAttr> createLineAttr(const xqGfxLineAttr& model) const override;
    std::unique_ptr<xqGfxTextAttr> createTextAttr(const xqGfxTextAttr& model) const override;

protected:
    // What is only shown takes its fonts from the font service's scratch document.
    virtual bool isDisplay() const { return false; }
    virtual void verticalOffsetChanged() { }
    void forgetOffsetFont() { offsetFont_ = nullptr; }

private:
    struct CodePointRange {
        std::size_t start = 0;
        std::size_t count = 0;
    };
    struct GlyphRun {
        std::u16string glyphs;
        FixedPoint place;
        std::u32string text; // that they stand for, perhaps with other runs
        std::size_t textIndex; // in the line
    };
    struct GlyphFont {
        FontResource resource;
        HeldContent<ContentFont> owned; // null when the font service keeps it
        ContentFont told = nullptr; // which glyphs it shows; null for a font that has them all
    };

    FixedPoint mapPoint(const xqMeasurePoint& point) const;
    void updateVerticalOffset(const xqFontInstance& font);
    void startContent();
    void closeContent();
    void closeText();

    void selectFont(const FontResource& resource, const xqFontInstance& font);
    bool selectGlyphFont(const xqFontInstance& font); // false when none can be made
    Atom makeGlyphFontName();
    void moveText(FixedPoint place);
    void drawGlyphsAsText(const xqFontInstance& font, std::span<const std::uint32_t> glyphs);
    void addGlyphRun(GlyphRun run);
    void writeGlyphRun(const GlyphRun& run);
    void flushGlyphRuns();
    void writeCluster(std::span<const GlyphRun> runs, ContentFont ownFont);
    void finishFonts();

    PeluFontService& fontService_;
    xqMeasurement deviceWidth_, deviceHeight_;
    xqMeasurePoint origin_;

    std::optional<VerticalAdjust> adjust_;
    bool recomputesOffset_ = false;
    std::optional<Fixed> verticalOffset_;
    const xqFontItem* offsetFont_ = nullptr;

    ContentWriter writer_;
    CosObj formEntries_ = nullptr; // of all forms that it finishes
    bool isClipped_ = false;
    xqMeasurement charSpacing_;

    bool collectsGlyphRuns_ = false;
    std::u32string codePoints_; // of the line
    CodePointRange range_; // that the next glyphs stand for
    std::vector<GlyphRun> glyphRuns_;
    std::map<const xqFontItem*, GlyphFont> glyphFonts_;
    int nextFontNumber_ = 0;
};
