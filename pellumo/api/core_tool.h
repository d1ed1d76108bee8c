#pragma once

#include "pellumo/api/font_engine_handles.h"
#include "pellumo/api/table.h"

// Services between core and viewer: further tables, mutexes, fonts, permissions, rich text.

PELU_HANDLE(HostMutex);
PELU_HANDLE(CosXMLParser);
PELU_HANDLE(CosXMLWriter);

enum class CoreToolNotification : std::int32_t; // see notifications.h

// Finds the routines of the host's framework libraries; null for a name that it does not have.
using FrameworkLookup = void* (*)(const char* name);

// Gives the advance width of encoded bytes at size 1. Whoever asked for a measurer gives it back
// through its release procedure, when it has one.
struct FontMeasurer {
    void (*release)(FontMeasurer*);
    Fixed (*measure)(FontMeasurer*, const char* const* bytes, const std::int32_t* count);
};

// How a font looks beside others of its family. The caller zeroes it and sets the size.
struct FontStyleRecord {
    std::uint32_t size = 40;
    std::uint32_t reserved = 0;
    std::int32_t weight = 0; // 100 to 900
    std::uint32_t reserved2 = 0;
    std::int16_t italic = 0;
    std::int32_t scriptCode = 0;
    Atom stretch = Atom::none; // a FontStretch name
    std::uint16_t reserved3 = 0;
    Atom genericFamily = Atom::none;
    Atom family = Atom::none;
    std::uint16_t reserved4[4] = {};
};
static_assert(sizeof(FontStyleRecord) == 40 && offsetof(FontStyleRecord, weight) == 8
    && offsetof(FontStyleRecord, italic) == 16 && offsetof(FontStyleRecord, scriptCode) == 20
    && offsetof(FontStyleRecord, stretch) == 24 && offsetof(FontStyleRecord, genericFamily) == 28
    && offsetof(FontStyleRecord, family) == 30);

// How a conversion from Unicode ended.
enum ConversionStatus : std::int32_t {
    conversionOk = 0,
    conversionBufferTooSmall = 2,
    conversionLossy
    = 3, // some character has no code in that encoding, whether the text fits or not
};

struct TOQPortRecord; // see graphics_manager.h

// Whoever draws the pages of a document. What he draws takes the place of what the file has for
// them; annotations come on top.
struct PageContentProvider {
    enum Flags : std::uint16_t { onScreen = 0, onPaper = 0x80 };
    using FontProc = bool (*)(PDFont font, std::int32_t, void* clientData, PDFont same);

    PDDoc document;
    // Only the part of the page, in page space, is wanted. The port's matrix leads from there to
    // the device.
    void (*draw)(PDPage page, TOQPortRecord* port, const FixedRect* part, std::uint16_t flags,
        void* clientData);
    // Calls back for each font, until the answer is false.
    void (*listFonts)(PDPage page, FontProc callback, void* callbackData, void* clientData);
    void* clientData;
};

PELU_HANDLE(TextFinder);
struct PageTextRun; // see page_text.h
struct TextFinderOptions;

// Tells the finder what stands on a page whose own content has no text. False for a page that isn't
// the provider's; then nothing was told. Without a callback, this alone is asked.
using PageTextCallback = void (*)(TextFinder finder, const PageTextRun* run, std::int32_t reserved);
using PageTextProvider = bool (*)(PDPage page, TextFinder finder, PageTextCallback callback);

// Phases: 0 before, 1 after. The flags are those of SaveParams.
using SaveCallback
    = void (*)(CosDoc document, std::uint16_t phase, void* clientData, std::uint32_t flags);

// Whoever has a say in what may be done with documents. Of the answers, -1 alone refuses.
struct PermHandler {
    std::uint64_t size = sizeof(PermHandler);
    std::int16_t (*query)(PDDoc document, std::int32_t object, std::int32_t operation, CosObj data)
        = nullptr;
    void (*slots2To6[5])() = {};
    // What `query` gets, of the parameters of who asks; or null.
    CosObj (*newData)(PDDoc document, HostCab parameters) = nullptr;
    std::uint16_t version = 1;
    bool (*handlesDocument)(PDDoc document) = nullptr;
};
static_assert(sizeof(PermHandler) == 80 && offsetof(PermHandler, newData) == 56
    && offsetof(PermHandler, handlesDocument) == 72);

#define PELU_TABLE CoreTool
#include "pellumo/api/declare_table.h"
