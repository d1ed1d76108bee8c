#pragma once

#include "forms/engine/base/disp_font_cache.h"
#include "forms/engine/graphics/clusters.h"
#include "forms/engine/locale/locale_id.h"
#include "forms/engine/text/ref_counted.h"

#include <map>
#include <memory>
#include <span>
#include <vector>

class OMRAWRS;
class xqStyleSheet;
class xqTextDispLine;
class xqTextFrame;
struct xqTextDispLineData;
struct xqTextLineParams;

struct xqTextLocaleInfo {
    xqLocaleId id;
    bool isRightToLeft = false;
    bool isCJK = false;
    bool isThai = false;
};

// What laying out needs again and again, for a stream and its copies or for all texts of a
// document. It must die before the font service whose fonts it has seen.
class xqTextContext : public xqTextRefCounted {
public:
    xqTextContext();
    xqTextContext(const xqTextContext&) = delete;
    ~xqTextContext() override;

    // These are made when they are first asked for.
    xqStyleSheet& getStyleSheet();
    void setStyleSheet(xqStyleSheet* sheet);
    OMRAWRS& getWritingSystemResource();
    xqTextDispFontCache& getFontCache() { return fontCache_; }
    xqTextLocaleInfo getLocaleInfo(const xqString& localeName);

    // For scratch lines. Each goes back empty.
    xqTextDispLineData* acquireLineContent();
    void releaseLineContent(xqTextDispLineData* content); // may be null
    std::unique_ptr<xqTextDispLine> allocateLine(
        xqTextFrame& frame, const xqTextLineParams& params);
    void recycleLine(std::unique_ptr<xqTextDispLine> line);

    // Valid until the next call, which keeps what they hold.
    std::span<std::uint8_t> reserveScratchBytes(std::size_t size);
    xqGfxClusterList& getClusterList() { return clusterList_; }

private:
    struct LessNoCase {
        bool operator()(const xqString& a, const xqString& b) const;
    };

    xqTextDispFontCache fontCache_;
    std::unique_ptr<OMRAWRS> shaper_;
    xqRef<xqStyleSheet> styleSheet_;
    std::unique_ptr<xqTextDispLineData> lineContent_; // null while it is lent
    std::vector<std::unique_ptr<xqTextDispLine>> linePool_;
    std::map<xqString, xqTextLocaleInfo, LessNoCase> locales_;
    std::vector<std::uint8_t> scratchBytes_;
    xqGfxClusterList clusterList_;
};
