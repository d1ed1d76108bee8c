#pragma once

#include <cstdint>

// What is wrong with a script in FormCalc. The numbers are the keys of the texts.
namespace FormCalcError {
enum Id : std::uint16_t {
    syntax = 30720,
    functionFailed = 30721,
    notCalculable = 30722,
    notFound = 30723,
    invalidText = 30724,
    notInLoop = 30725,
    loopWithoutValues = 30726,
    nameInUse = 30727,
    functionExists = 30730,
    functionInBlock = 30731,
    notAnObject = 30732,
    alreadyRunning = 30735,
    noSuchFunction = 30736,
    isBuiltIn = 30737,
    emptyScript = 30738,
    stopped = 30739,
};
}
