#pragma once

#include "forms/engine/base/geometry.h"
#include "forms/engine/text/display/wrappers/wrapper.h"
#include "forms/engine/text/ref_counted.h"

#include <vector>

class xqTextAttr;
class xqTextDispLine;
class xqTextEmbed;

// An embedded object as a font of two glyphs: 1 for U+FFFC and 2 for a space. It is one of the
// object's owners for as long as it lives.
class xqTextDispObjWrapper final : public xqTextRefCounted, public xqTextDispWrapper {
public:
    xqTextDispObjWrapper(xqTextDispWrapper* delegate, xqTextEmbed& object, const xqTextAttr* attr);
    xqTextDispObjWrapper(const xqTextDispObjWrapper&) = delete;
    ~xqTextDispObjWrapper() override;

    xqTextEmbed& getObject() const { return *object_; }

    // Where the object stands, from the line's left and top.
    void attachToLine(const xqTextDispLine& line, const xqMeasurePoint& place);
    void detachFromLine(const xqTextDispLine& line); // nothing when it stands on another
    // Has the object drawn again, or the text laid out again when its size has changed.
    void refreshSize(bool flag);

    void addWatcher(const std::weak_ptr<Watcher>& watcher) override;
    bool isObjectWrapper() const override { return true; }
    xqTextDispWrapper* createInstance(const TpxMatrix&) override;
    float getGlyphAdvance(TpxGlyphID) const override;
    TpxBox getGlyphBounds(TpxGlyphID) const override;
    float getObjectWidth(TpxGlyphID) const override;
    Status positionGlyphs(
        std::span<TpxRunGlyph>, const TpxLayoutRequest&, TpxLayoutCallbacks&) override;
    Status mapChar(char32_t character, TpxGlyphID& glyph) const override;
    Status mapText(std::u16string_view, std::span<TpxRunGlyph>, std::size_t&) const override;
    Status mapTextUnscaled(std::u16string_view, std::span<TpxRunGlyph>, std::size_t&) override;
    Status getFeatures(
        OpenTypeTag, std::span<OpenTypeTag>, std::size_t&, OpenTypeTag, OpenTypeTag) const override;
    TpxHorizontalMetrics getHorizontalMetrics() const override;
    std::uint32_t getGlyphCount() const override { return 2; }

private:
    float toEms(const xqMeasurement& length) const;

    xqRef<xqTextEmbed> object_;
    const xqTextDispLine* line_ = nullptr;
    xqMeasurePoint place_;
    xqMeasurement width_;
    xqMeasurement height_;
    xqMeasurement referenceSize_;
    std::vector<std::weak_ptr<Watcher>> watchers_;
};

// An object has one size, so its instance only passes things on.
class xqTextDispObjInstWrapper final : public xqTextDispWrapper {
public:
    explicit xqTextDispObjInstWrapper(xqTextDispObjWrapper& object)
        : xqTextDispWrapper(&object)
    {
    }

    void releaseInstance() override { delete this; }
    float getObjectWidth(TpxGlyphID glyph) const override
    {
        return getDelegate()->getObjectWidth(glyph);
    }
};
