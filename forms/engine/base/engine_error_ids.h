#pragma once

#include <cstdint>

// What goes wrong in files, dates, measures and all else that the engine shares. As for all
// messages of the engine, the numbers bind: they are the keys of the texts.
namespace EngineError {
enum Id : std::uint16_t {
    internal = 16479,
    notSupported = 16480,
    outOfMemory = 16583,
    cannotCloseFile = 16584,
    cannotOpenFile = 16585,
    fileMissing = 16587,
    fileExists = 16588,
    fileNameMissing = 16589,
    cannotFlushFile = 16644,
    cannotSeekFile = 16645,
    fileIsWriteOnly = 16646,
    fileIsReadOnly = 16647,
    cannotWriteFile = 16648,
    cannotReadFile = 16649,
    cannotResizeFile = 16653,
    unknownProtocol = 16654,
    hostText = 16655,
    notSupportedByProtocol = 16656,
    utf16NeedsBuffer = 16661,
    cannotMoveFile = 16749,
    cannotCopyFile = 16753,
    invalidBase64 = 16777,
    indexOutOfRange = 16984,
    notAChild = 16987,
    unknownUnit = 17107,
    invalidAngle = 17174,
    invalidYear = 17185,
    invalidMonth = 17186,
    invalidDay = 17187,
    invalidHour = 17234,
    invalidMinute = 17235,
    invalidSecond = 17236,
    invalidMillisecond = 17237,
    cannotLoadLibrary = 18483,
    loaderText = 18485,
    requestFailed = 29698,
    serverUnreachable = 29699,
};
}
