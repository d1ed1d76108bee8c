#pragma once

#include <cstddef>
#include <cstdint>

// The types that cross the border between the host and its plug-ins. Every host object is known
// outside by an opaque handle of a type of its own, so that the compiler catches a mix-up; null is
// "no object". Records of one table alone stand in that table's header.

#define PELU_HANDLE(Name)                                                                          \
    struct Name##Record;                                                                           \
    using Name = Name##Record*

// An interned name. Equal names have equal atoms; Atom::none is no name.
enum class Atom : std::uint16_t { none = 0xFFFF };

// A number with 16 integer and 16 fraction bits.
using Fixed = std::int32_t;
inline constexpr Fixed fixedOne = 0x10000;
constexpr Fixed fixedFromInt(int value)
{
    return value * fixedOne;
}

struct FixedPoint {
    Fixed x = 0;
    Fixed y = 0;
    friend bool operator==(const FixedPoint&, const FixedPoint&) = default;
};

// In page space top is above bottom; written to PDF arrays as [left bottom right top].
struct FixedRect {
    Fixed left = 0;
    Fixed top = 0;
    Fixed right = 0;
    Fixed bottom = 0;
    friend bool operator==(const FixedRect&, const FixedRect&) = default;
};

// x' = a x + c y + h, y' = b x + d y + v, as a PDF matrix [a b c d h v].
struct FixedMatrix {
    Fixed a = fixedOne;
    Fixed b = 0;
    Fixed c = 0;
    Fixed d = fixedOne;
    Fixed h = 0;
    Fixed v = 0;
    friend bool operator==(const FixedMatrix&, const FixedMatrix&) = default;
};

struct FixedQuad {
    FixedPoint topLeft, topRight, bottomLeft, bottomRight;
    friend bool operator==(const FixedQuad&, const FixedQuad&) = default;
};

// Device pixels; y grows downwards.
struct DevicePoint {
    std::int32_t x = 0;
    std::int32_t y = 0;
    friend bool operator==(const DevicePoint&, const DevicePoint&) = default;
};

struct DeviceRect {
    std::int32_t left = 0;
    std::int32_t top = 0;
    std::int32_t right = 0;
    std::int32_t bottom = 0;
    friend bool operator==(const DeviceRect&, const DeviceRect&) = default;
};

// As many components as the space needs: 0 gray, 1 RGB, 2 CMYK. fixedOne is full.
struct HostColor {
    std::int32_t space = 0;
    Fixed components[4] = {};
    friend bool operator==(const HostColor&, const HostColor&) = default;
};

// A moment on the calendar, as a clock in its zone shows it.
struct HostTimeRec {
    std::int16_t year = 0;
    std::int16_t month = 0; // 1 to 12
    std::int16_t day = 0; // 1 to 31
    std::int16_t hour = 0;
    std::int16_t minute = 0;
    std::int16_t second = 0;
    std::int16_t reserved = 0;
    std::int16_t dayOfWeek = 0; // 0 Sunday
    std::int16_t zone = 0; // ahead of UTC, in units of 30 minutes
    friend bool operator==(const HostTimeRec&, const HostTimeRec&) = default;
};

// A name as the host's look-ups take it.
struct HostNameRecord {
    std::uint32_t size = 32;
    const char* bytes = nullptr;
    std::uint32_t length = 0;
    std::int32_t reserved[2] = {-1, -1};
};
static_assert(sizeof(HostNameRecord) == 32 && offsetof(HostNameRecord, bytes) == 8
    && offsetof(HostNameRecord, length) == 16);

// In glyph space of 1000 units to the em. The box of a PDF font is in 16.16 numbers, that of a
// built-in font in whole units; the 16-bit values are whole units always.
struct HostFontMetrics {
    std::uint32_t flags = 0;
    FixedRect boundingBox;
    std::int16_t reserved[5] = {};
    std::uint16_t capHeight = 0;
    std::uint16_t descent = 0;
    std::int16_t reserved2[9] = {};
};
static_assert(sizeof(HostFontMetrics) == 52 && offsetof(HostFontMetrics, boundingBox.top) == 8
    && offsetof(HostFontMetrics, boundingBox.bottom) == 16
    && offsetof(HostFontMetrics, capHeight) == 30 && offsetof(HostFontMetrics, descent) == 32);

// What tells one plug-in from another; it goes with every registration.
PELU_HANDLE(ExtensionID);

// PDF objects and documents (Cos, PDModel). The null object is an object, not a null handle.
PELU_HANDLE(CosObj);
PELU_HANDLE(CosDoc);
PELU_HANDLE(PDDoc);
PELU_HANDLE(PDPage);
PELU_HANDLE(PDAnnot);
PELU_HANDLE(PDAction);
PELU_HANDLE(ActionClipboard);
PELU_HANDLE(PDFont);
PELU_HANDLE(PDFileSpec);
PELU_HANDLE(PDNameTree);
PELU_HANDLE(PDBookmark);
PELU_HANDLE(PDAnnotCopy);
PELU_HANDLE(PDOCContext);

// Page content (PDFEditRead, PDFEditWrite) and the fonts installed here (PDSysFont). All of them
// are counted; pellumo/api/pdf_edit_read.h makes each a ContentObject.
PELU_HANDLE(ContentObject);
PELU_HANDLE(PageContent);
PELU_HANDLE(ContentElement);
PELU_HANDLE(ContentFont);
PELU_HANDLE(ContentEncoding);
PELU_HANDLE(ContentColorSpace);
PELU_HANDLE(ContentExtGState);
PELU_HANDLE(SysFont);

// Files, paths and byte streams (PeluSupport). A path means something only to its file system.
PELU_HANDLE(FileSystem);
PELU_HANDLE(Path);
PELU_HANDLE(HostFile);
PELU_HANDLE(ByteStream);
PELU_HANDLE(FolderItems);
PELU_HANDLE(PlatformPath);
PELU_HANDLE(MachineFile);

// Texts, cabinets and dates (ASExtra).
PELU_HANDLE(HostText);
PELU_HANDLE(HostCab);
PELU_HANDLE(HostTime);
PELU_HANDLE(HostTimeSpan);

// Documents on screen and what stands around them (PeluView, PeluViewUserInterface).
PELU_HANDLE(ViewDoc);
PELU_HANDLE(PageView);
PELU_HANDLE(Window);
PELU_HANDLE(Menubar);
PELU_HANDLE(Menu);
PELU_HANDLE(MenuItem);
PELU_HANDLE(Toolbar);
PELU_HANDLE(ToolbarButton);
PELU_HANDLE(Tool);
PELU_HANDLE(Cursor);
PELU_HANDLE(HostIcon);
PELU_HANDLE(DrawContext);

// The script engine (ESHFT).
PELU_HANDLE(ScriptContext);
PELU_HANDLE(ScriptObject);
PELU_HANDLE(ScriptValue);
