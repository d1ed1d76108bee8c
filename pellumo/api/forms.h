#pragma once

#include "pellumo/api/table.h"

// What the forms plug-in offers to other plug-ins: fields and their values, form data, widget
// appearances. Asked for at version 0x10002.

class AppearanceBuilder;
class CPDField;
struct BorderStyle;
struct ColorSpec;
struct TextAttributes;
struct FormsNotificationRecord;
struct UnicodeTextParams;
enum class FormsNotification : std::int32_t;

struct FDFExportParams {
    std::uint64_t size = sizeof(FDFExportParams);
    ViewDoc viewDoc = nullptr;
    PDDoc document = nullptr;
    CosObj fields = nullptr;
    std::uint16_t include = 0; // 0: all fields but these
    std::uint16_t includeEmpty = 0;
    std::uint16_t skipPasswords = 0;
    std::uint16_t checkRequired = 0;
    Atom encoding = Atom::none;
    Path location = nullptr; // where the data file will lie
    FileSystem fileSystem = nullptr;
    const char* extraFieldName = nullptr;
};
static_assert(sizeof(FDFExportParams) == 72);

#define PELU_TABLE Forms
#include "pellumo/api/declare_table.h"
