#include "pellumo/app/script_watch.h"

#include "pellumo/app/refusal.h"
#include "pellumo/script/console.h"
#include "pellumo/script/limits.h"

namespace pellumo {
namespace {

std::string waitingRefusal;

}

ScriptWatch::ScriptWatch(std::string field)
    : outer_{std::move(script::fieldEventObserver())}
{
    script::fieldEventObserver() = [this, field](const script::FieldEventEnd& event) {
        if (outer_)
            outer_(event);
        if (event.field != field)
            return;
        const bool isCheck = event.name == "Keystroke" || event.name == "Validate";
        hasRefused |= isCheck && !event.isAccepted;
        hasRewritten |= (isCheck || event.name == "Calculate") && event.isModified;
        if (event.name == "Format")
            formatted = event.value;
    };
}

ScriptWatch::~ScriptWatch()
{
    script::fieldEventObserver() = std::move(outer_);
}

void refuseAfterScript(std::string reason)
{
    waitingRefusal = std::move(reason);
}

void requireScriptsWentWell()
{
    if (!waitingRefusal.empty())
        throw Refusal{waitingRefusal};
    if (!script::stopReason().empty())
        throw Refusal{script::stopReason()};
}

}
