#pragma once

#include "forms/engine/shaping/fonts/font_access.h"

namespace shaping {

// Lets the font engine's layout call edit a run of a strike buffer. One serves call after call, and
// allocates only while its lists grow.
class OMRATipoxaContext final : public TpxLayoutCallbacks {
public:
    explicit OMRATipoxaContext(const TpxLayoutInterface& engine)
        : engine_(engine)
    {
    }

    // As IWRFontAccess::applyLayout.
    Result applyLayout(
        TpxFont font, StrikeBuffer& strikes, int first, int& count, const LayoutRequest& request);

    // An edit with a bad index does nothing, and fails the call.
    std::uint32_t glyph(int index) override;
    void substitute(int index, std::uint32_t glyph) override;
    void substituteMultiple(int index, std::span<const std::uint32_t> glyphs) override;
    void ligate(int start, int end, std::uint32_t glyph) override;
    void ligateListed(std::span<const int> indices, std::uint32_t glyph) override;
    int glyphClass(int index) override;
    int components(int index) override;
    void setComponents(int index, int count) override;
    int featureValue(int index, int featureIndex) override;
    void adjust(int index, TpxLayoutPoint placement, TpxLayoutPoint advance) override;
    void attach(int staying, int moving, bool cursive, bool apply, TpxLayoutPoint stayingAnchor,
        TpxLayoutPoint movingAnchor) override;
    bool isInRange(int first, int last, std::span<const int> featureIndices) override;

private:
    // Ranges stay as the request gave them, and a glyph remembers where it came from.
    struct Slot {
        int origin = 0;
        int components = 1;
    };

    void takeFeatures(const LayoutRequest& request);
    void giveClasses(TpxFont font);
    bool holds(int index) const { return index >= 0 && index < count_; }
    bool require(bool condition);
    bool isMark(int index) const;
    Slot& slot(int index);
    int originOf(int index) const;
    void glyphRemoved(int index);
    void notify(int index, LayoutObserver::Edit edit, int count, int marks);

    const TpxLayoutInterface& engine_;
    const LayoutRequest* request_ = nullptr;
    StrikeBuffer* strikes_ = nullptr;
    int first_ = 0;
    int count_ = 0;
    Result error_ = Result::success;
    RecordBuffer<Slot> slots_; // empty while each glyph is the one it was
    std::vector<Tag> tags_;
    // A row for each different tag, and in it for each glyph as it came: the furthest end of the
    // tag's ranges that start there or before. Empty when every feature has the whole run.
    std::vector<int> reaches_;
    std::vector<Tag> rowTags_;
    std::vector<std::size_t> rowStarts_; // for each of `tags_`
};

}
