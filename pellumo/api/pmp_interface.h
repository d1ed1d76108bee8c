#pragma once

#include <cstddef>
#include <cstdint>

// Between the forms plug-in and the encoders of two-dimensional barcodes that it loads. An encoder
// is a module "PMP/NAME.pmp" that serves one symbology.
//
// A text comes in a buffer: it is asked for with none to learn the needed size, and is then cut to
// the buffer and ended with a zero.

inline constexpr std::uint32_t pmpInterfaceVersion = 0x7000;
inline constexpr std::uint32_t pmpEncoderKind = 0x656E6364; // 'encd'
inline constexpr std::uint32_t pmpStateUnusable = 5;

// An encoder's software name is the symbology between these two.
inline constexpr char pmpSoftwareNamePrefix[] = "vnd.zorvik.swname:ZRVK_";
inline constexpr char pmpSoftwareNameSuffix[] = "_BC";

// Encoders may answer others too.
enum PMPCode : std::uint32_t {
    pmpSuccess = 0,
    pmpFailed = 1,
    pmpBadParameter = 7,
    pmpTooMuchData = 9,
    pmpImageTooSmall = 10, // for the smallest symbol
    pmpCannotConvert = 23,
};

using PMPTextProc = std::uint32_t (*)(char* buffer, std::uint32_t size, std::uint32_t* needed);
// Selector 0 is the platform's encoding, and 1 that of the user interface.
using PMPConvertProc = std::uint32_t (*)(const char* string, std::uint32_t selector, char* buffer,
    std::uint32_t size, std::uint32_t* needed);

#pragma pack(push, 4)

struct PMPHostCallbacks {
    std::uint32_t (*getHostName)(char* buffer); // of at least 20 bytes
    PMPTextProc getLocaleName;
    PMPConvertProc convertToTextForm; // which is UTF-8
    PMPConvertProc convertFromTextForm;
    std::uint32_t unused;
};
static_assert(sizeof(PMPHostCallbacks) == 36);

struct _t_PMPGenParamRec {
    enum Type : std::uint32_t { int32 = 0, uint32 = 7, real = 9, bytes = 11 };
    struct Bytes {
        const char* pointer; // null when there are none
        std::uint64_t length;
    };

    char name[256];
    Type type;
    union {
        std::int32_t int32Value;
        std::uint32_t uint32Value;
        double realValue;
        Bytes bytesValue;
    };
};
static_assert(sizeof(_t_PMPGenParamRec) == 276 && offsetof(_t_PMPGenParamRec, type) == 256
    && offsetof(_t_PMPGenParamRec, bytesValue.length) == 268);

struct PMPDataRec {
    const char* bytes; // null when there are none
    std::uint32_t size;
};
static_assert(sizeof(PMPDataRec) == 12);

// One bit a dot at the "Resolution": rows of whole bytes from the top, the highest bit first, and 0
// for dark.
struct PMPResultRec {
    std::uint8_t* bits;
    std::uint32_t size;
    std::uint32_t width;
    std::uint32_t height;
    std::uint16_t bitsPerComponent;
    std::uint16_t unused1;
    std::uint32_t unused2;
};
static_assert(sizeof(PMPResultRec) == 28 && offsetof(PMPResultRec, bitsPerComponent) == 20);

#pragma pack(pop)

// All but getState answer a PMPCode.
struct PMPFunctionTable {
    PMPTextProc getSoftwareName;
    std::uint32_t (*getState)();
    std::uint32_t (*initialize)(const PMPHostCallbacks* host);
    std::uint32_t (*terminate)();
    PMPTextProc getName;
    PMPTextProc getDescription;
    std::uint32_t (*getCapabilities)(void* buffer, std::uint32_t size, std::uint32_t* value);
    std::uint32_t (*unused7)(void*, void*, void*);
    std::uint32_t (*openHandle)(void* client, std::uint32_t kind, void** handle, void** context);
    std::uint32_t (*unused9)(void*);
    std::uint32_t (*closeHandle)(void* handle, void* context);
    std::uint32_t (*encode)(void* handle, const _t_PMPGenParamRec* parameters, std::uint32_t count,
        const PMPDataRec* data, PMPResultRec* result);
    std::uint32_t (*releaseResult)(void* handle, PMPResultRec* result);
};
static_assert(sizeof(PMPFunctionTable) == 13 * sizeof(void*));

// An encoder's one export. 1 when it has filled the table.
inline constexpr char pmpEntryPointName[] = "GetPellumoPMPInterface";
using PMPEntryPoint = std::uint8_t (*)(
    std::uint32_t hostVersion, std::int32_t resourceRef, PMPFunctionTable* table);

// What all text procedures do with their text.
inline void CopyPMPText(
    const char* text, char* buffer, std::uint32_t size, std::uint32_t* needed) noexcept
{
    std::uint32_t length = 0;
    for (; text[length]; ++length)
        if (buffer && length + 1 < size)
            buffer[length] = text[length];
    if (buffer && size > 0)
        buffer[length < size ? length : size - 1] = '\0';
    if (needed)
        *needed = length + 1;
}
