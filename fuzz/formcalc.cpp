// Compiles and runs a script; one that doesn't end is cancelled.
//
// Needs: forms/engine/base forms/engine/locale forms/engine/formcalc
// Needs: forms/engine/formcalc/functions forms/util/strings/unicode_text.cpp system

#include "forms/engine/formcalc/engine.h"
#include "fuzz/engine.h"

namespace {

class ImpatientHost : public ScriptHostIF {
    bool isCancelled() override { return ++questions_ > 20; }

    int questions_ = 0;
};

}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    return feedEngine(bytes, size, [](std::string_view script) {
        ImpatientHost host;
        FormCalcEngine engine;
        engine.setScriptHost(&host);
        engine.setScriptText(xqString(script));
        if (engine.compile(false, true, false))
            engine.run(false, true);
        engine.getResult().text();
    });
}
