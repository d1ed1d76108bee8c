#pragma once

#include "forms/engine/fonts/font_engine.h"

#include <memory>
#include <span>
#include <string_view>

// A font as lines and shaping see it. What a wrapper doesn't answer itself it passes to its
// delegate, if it has one. No error of the font engine leaves it.
class xqTextDispWrapper {
public:
    enum class Status { done = 0, outputTooSmall = 1, noFont = 2, noGlyph = 4, unsupported = 5 };

    // Implemented by whoever keeps something under a wrapper's address.
    class Watcher {
    public:
        virtual void wrapperDestroyed(const xqTextDispWrapper& wrapper) = 0;

    protected:
        ~Watcher() = default;
    };

    explicit xqTextDispWrapper(xqTextDispWrapper* delegate = nullptr)
        : delegate_(delegate)
    {
    }
    xqTextDispWrapper(const xqTextDispWrapper&) = default;
    xqTextDispWrapper& operator=(const xqTextDispWrapper&) = default;
    virtual ~xqTextDispWrapper() = default;

    xqTextDispWrapper* getDelegate() const { return delegate_; }
    void setDelegate(xqTextDispWrapper* delegate) { delegate_ = delegate; } // not owned
    // Only the wrappers of objects die before their text context, and only they tell. A watcher
    // that has gone is passed over.
    virtual void addWatcher(const std::weak_ptr<Watcher>&) { }

    virtual bool isObjectWrapper() const;
    virtual TpxFont getEngineFont() const; // lent; may be null

    // The font at the size `a` by `d`, never null. The caller releases it, before this one dies.
    virtual xqTextDispWrapper* createInstance(const TpxMatrix& size);
    virtual void releaseInstance() { }

    // The metrics of instances, at their size. Objects answer in ems of the text around them,
    // whatever the size.
    virtual float getGlyphAdvance(TpxGlyphID glyph) const;
    virtual TpxBox getGlyphBounds(TpxGlyphID glyph) const; // growing downwards
    virtual float getObjectWidth(TpxGlyphID) const { return 0; } // in points
    // The font's lookups move the glyphs through the callbacks.
    virtual Status positionGlyphs(
        std::span<TpxRunGlyph> glyphs, const TpxLayoutRequest& request, TpxLayoutCallbacks& run);

    virtual Status mapChar(char32_t character, TpxGlyphID& glyph) const;
    // These fill `glyphs` from the front. `count` becomes the number that was written, or is
    // needed.
    virtual Status mapChars(
        std::u32string_view text, std::span<TpxRunGlyph> glyphs, std::size_t& count) const;
    virtual Status mapText(
        std::u16string_view text, std::span<TpxRunGlyph> glyphs, std::size_t& count) const;
    virtual Status mapTextUnscaled(
        std::u16string_view text, std::span<TpxRunGlyph> glyphs, std::size_t& count);
    // `unsupported` when the font has no classes.
    virtual Status getGlyphClasses(
        std::span<const TpxGlyphID> glyphs, std::span<TpxGlyphClassValue> classes) const;

    // Written with a closing NUL, and only when all of it fits.
    virtual bool getFamilyName(std::span<char> buffer) const;
    virtual bool getFontName(std::span<char> buffer) const;
    virtual bool getFullName(std::span<char> buffer) const;
    virtual bool getStyleName(std::span<char> buffer) const;

    virtual std::int32_t getWritingScript() const;
    virtual std::int32_t getFontTechnology() const; // of TpxTechnology, or tpxNone
    virtual std::size_t getCodePageCount() const;
    virtual std::int32_t getCodePage(std::size_t index) const;
    virtual TpxGlyphID getNotdefGlyph() const;
    virtual bool hasFeature(OpenTypeTag feature, OpenTypeTag script, OpenTypeTag language) const;
    // With a feature, `done` or `unsupported` tells whether the font has it. With 0, `count`
    // becomes the number of features, and a list that isn't empty is filled with them.
    virtual Status getFeatures(OpenTypeTag feature, std::span<OpenTypeTag> list, std::size_t& count,
        OpenTypeTag script, OpenTypeTag language) const;
    virtual TpxHorizontalMetrics getHorizontalMetrics() const;
    virtual TpxRef<TpxTranslator> createTranslator(TpxEncoding encoding) const; // may be null
    virtual std::uint32_t getGlyphCount() const;

protected:
    // The one glyph of a character and the next, if there is such a thing.
    virtual bool mapPair(std::u32string_view, TpxGlyphID&) const { return false; }
    static bool writeName(std::string_view name, std::span<char> buffer);

private:
    bool writeAddress(std::span<char> buffer) const;

    xqTextDispWrapper* delegate_;
};

// Stands in where there is no font, and is its own instance.
class xqTextDispDefaultWrapper final : public xqTextDispWrapper {
public:
    xqTextDispWrapper* createInstance(const TpxMatrix&) override { return this; }
    float getGlyphAdvance(TpxGlyphID) const override { return 8; }
    TpxBox getGlyphBounds(TpxGlyphID) const override { return {0, 0, 8, 12}; }
    Status mapText(std::u16string_view, std::span<TpxRunGlyph>, std::size_t&) const override;
    Status mapTextUnscaled(std::u16string_view, std::span<TpxRunGlyph>, std::size_t&) override;
    Status getGlyphClasses(
        std::span<const TpxGlyphID>, std::span<TpxGlyphClassValue>) const override;
    bool getFamilyName(std::span<char> buffer) const override;
    bool getFontName(std::span<char> buffer) const override { return writeName("", buffer); }
    bool getFullName(std::span<char> buffer) const override { return writeName("", buffer); }
    bool getStyleName(std::span<char> buffer) const override { return writeName("", buffer); }
    std::int32_t getWritingScript() const override { return 0; }
    std::size_t getCodePageCount() const override { return 1; }
    Status getFeatures(
        OpenTypeTag, std::span<OpenTypeTag>, std::size_t&, OpenTypeTag, OpenTypeTag) const override;
    TpxHorizontalMetrics getHorizontalMetrics() const override { return {9, 3, 2}; }
    std::uint32_t getGlyphCount() const override { return 65535; }
};

xqTextDispDefaultWrapper& GetDefaultDispWrapper();
