/*
 * Keeps one script context for each document, made when it is first asked for and dropped when the
 * document closes. The first request also registers for the closing notice, which leads to
 * resetDocObjects.
 */
#include "pellumo/core/notifications.h"
#include "pellumo/script/engine.h"
#include "pellumo/script/script.h"

#include <map>

namespace pellumo::script {
namespace {

constexpr int documentWillClose = 77;

std::map<PDDoc, ScriptContext> contexts;

ScriptContext contextOf(PDDoc document)
{
    static const bool listening = [] {
        const auto forget = [](PDDoc closing, void*) { resetDocObjects(closing, nullptr); };
        hostNotifications().add(
            documentWillClose, nullptr, reinterpret_cast<void*>(+forget), nullptr);
        return true;
    }();
    static_cast<void>(listening);
    ScriptContext& context = contexts[document];
    if (!context)
        context = newContext(document);
    return context;
}

}

ScriptObject getDocObject(PDDoc document)
{
    return handleOf(js().JSContextGetGlobalObject(contextOf(document)->engine));
}

void resetDocObjects(PDDoc document, void*)
{
    const auto found = contexts.find(document);
    if (found == contexts.end())
        return;
    ScriptContext context = found->second;
    // Erased before the release, so that contextOf can't hand out a context that is being given
    // up.
    contexts.erase(found);
    release(context); // scripts that are running go on to their end
}

}
