#pragma once

#include "forms/engine/text/attr/tab_list.h"
#include "forms/engine/text/styles/embed.h"

#include <memory>
#include <optional>

class xqGfxEnv;
class xqTextAttr;
class xqTextContext;
class xqTextRegion;

// The room that a tab character takes on a line.
class xqTextDispTab final : public xqTextDispFiller {
public:
    static constexpr xqClassId classId = 18644;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || xqTextDispFiller::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    xqTextDispTab();
    ~xqTextDispTab() override;
    xqRef<xqTextEmbed> clone() const override; // a new one, with nothing of this

    // Lays out the dots or the text that the stop's leader repeats, if it has such a one.
    void prepareLeader(
        xqTextContext& context, const xqTextAttr& attr, xqGfxEnv* env, bool isRotated);
    xqTextRegion* getLeaderRegion() const { return leaderRegion_.get(); } // may be null
    bool hasVisibleLeader() const;

    std::optional<xqTextTab> stop;
    // What is left of the line, when the stop lies beyond its end; negative otherwise.
    xqMeasurement overflowWidth{MeasureUnit::inch, -1};

private:
    std::unique_ptr<xqTextRegion> leaderRegion_;
};
