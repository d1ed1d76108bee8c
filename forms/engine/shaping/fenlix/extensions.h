#pragma once

#include "forms/engine/shaping/fonts/font_context.h"

#include <cstddef>
#include <forward_list>

namespace shaping {

class FenlixFont;
class FenlixImpl;

// What others hang on a font or a segment. The release function names the owner too.
class ExtensionAttributeList {
public:
    using Release = void (*)(Tag tag, std::uint64_t value);

    ExtensionAttributeList() = default;
    ExtensionAttributeList(const ExtensionAttributeList&) = delete;
    ExtensionAttributeList& operator=(const ExtensionAttributeList&) = delete;
    ~ExtensionAttributeList(); // releases the newest first

    std::uint64_t getAttribute(Tag tag, Release release) const; // 0 without
    // Gives the value before, which is not released.
    std::uint64_t setAttribute(Tag tag, std::uint64_t value, Release release);
    bool hasAttribute(Tag tag, Release release) const;

private:
    struct ExtensionAttribute {
        Release release;
        Tag tag;
        std::uint64_t value;
    };

    std::forward_list<ExtensionAttribute> attributes_;
};

// Code of the font context's client, which takes part in shaping.
struct WRExtension {
    // Answers 0 for success.
    using Callback = int (*)(std::uint64_t context, Tag selector, void* data, void* extra);

    int invoke(Tag selector, void* data, void* extra = nullptr) const
    {
        return callback(context, selector, data, extra);
    }
    template <class Message> bool send(Message& message) const
    {
        return invoke(Message::selector, &message) == 0;
    }

    Callback callback = nullptr;
    std::uint64_t context = 0;
};

class WRExtensions : public WRFontContextComponent {
public:
    // What the client fills for "nxte", and gets back with "rlse".
    struct Record {
        std::uint8_t version = 1;
        std::uint64_t cursor = 0;
        WRExtension extension;
    };

    void loadExtensions();
    void unloadExtensions();

    // In the reverse of the client's order.
    auto begin() const { return extensions_.begin(); }
    auto end() const { return extensions_.end(); }

private:
    std::forward_list<WRExtension> extensions_;
};

// The messages that extensions get.

struct FontMadeMessage {
    static constexpr Tag selector = "pspf"_tag;
    std::uint16_t version = 1;
    FenlixFont* font;
};

struct InvalidatedMessage {
    static constexpr Tag selector = "invl"_tag;
    std::uint16_t version = 1;
};

// About a font that the database doesn't know.
struct FontTraitsMessage {
    static constexpr Tag selector = "ttfg"_tag;
    std::uint16_t version = 1;
    FontID font;
    ScriptCode script = ScriptCode::unknown;
    bool hasCursiveCodes = false, mapsWordSpaces = false;
};

template <class Font, Tag tag> struct ScriptSupportMessage {
    static constexpr Tag selector = tag;
    std::uint16_t version = 1;
    Font font;
    ScriptCode script;
    bool isAnswered = false, isSupported = false;
};
using IDSupportMessage = ScriptSupportMessage<FontID, "pssd"_tag>;
using FontSupportMessage = ScriptSupportMessage<FenlixFont*, "pssf"_tag>;

struct ClassifyMessage {
    static constexpr Tag selector = "clsf"_tag;
    std::uint16_t version = 1;
    FenlixFont* font;
    char32_t character;
    GlyphID glyph;
    float confidence = 0;
    std::uint32_t markClass = 0;
};

// It shares its selector with SpaceMessage.
struct BreakMessage {
    static constexpr Tag selector = "krbr"_tag;
    std::uint16_t version = 1;
    FenlixImpl* engine;
    std::uint32_t stage;
    Style first;
    Style second;
    std::uint8_t mustBreak = 0;
};

struct SpaceMessage {
    static constexpr Tag selector = "krbr"_tag;
    std::uint16_t version = 1;
    FenlixImpl* engine;
    Style style;
    FenlixFont* font;
    float emSize;
    float confidence = 0; // above 0 when it is answered
    float spaceWidth = 0;
};

// Whether it wants to shape the characters from `position` on.
struct ClaimMessage {
    static constexpr Tag selector = 0x0657616C;
    std::uint16_t version = 1;
    FenlixImpl* engine;
    FenlixFont* font;
    int position;
    int end;
    int resumePosition = 0; // where it is asked again, if it isn't chosen
    float score = 0;
    int level = 0;
};

// Without a segment it makes one, and moves `end` behind the last character it took.
struct ShapeMessage {
    static constexpr Tag selector = 0x07368170;
    std::uint16_t version = 1;
    FenlixImpl* engine;
    FenlixFont* font;
    PointSize size;
    int segment;
    int first = 0;
    int end = 0;
};

static_assert(
    sizeof(WRExtensions::Record) == 32 && offsetof(WRExtensions::Record, extension) == 16);
static_assert(sizeof(BreakMessage) == 48 && offsetof(BreakMessage, mustBreak) == 40);
static_assert(sizeof(SpaceMessage) == 48 && offsetof(SpaceMessage, confidence) == 36);
static_assert(sizeof(ShapeMessage) == 48 && offsetof(ShapeMessage, segment) == 32);

}
