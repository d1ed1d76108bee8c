#pragma once

#include "forms/engine/formcalc/engine.h"

#include <gtest/gtest.h>

#include <string>

// The result of a script: its text, "null", "thrown TEXT" or "error" and the message's id.
inline std::string describeResult(const CalcValue& value)
{
    switch (value.kind()) {
    case CalcKind::null:
        return "null";
    case CalcKind::error:
        return "error " + std::to_string(value.messageId());
    case CalcKind::thrown:
        return "thrown " + std::string(value.text());
    default:
        return std::string(value.text());
    }
}

// As forms run their scripts: what one declares stays for the next.
inline std::string runScript(FormCalcEngine& engine, const char* script)
{
    engine.setScriptText(script);
    if (engine.compile(true, true, false))
        engine.run(true, true);
    return describeResult(engine.getResult());
}

struct ScriptCase {
    const char* script;
    const char* result;
};

inline void expectResults(FormCalcEngine& engine, std::initializer_list<ScriptCase> cases)
{
    for (const auto& [script, result] : cases)
        EXPECT_EQ(runScript(engine, script), result) << script;
}
