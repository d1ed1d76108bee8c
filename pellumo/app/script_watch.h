#pragma once

#include <functional>
#include <optional>
#include <string>

namespace pellumo {

namespace script {
struct FieldEventEnd;
}

// What the scripts of one field do while this lives. Watches nest.
class ScriptWatch {
public:
    explicit ScriptWatch(std::string field);
    ~ScriptWatch();
    ScriptWatch(const ScriptWatch&) = delete;
    ScriptWatch& operator=(const ScriptWatch&) = delete;

    bool hasRefused = false; // a key or a value
    bool hasRewritten = false;
    std::optional<std::string> formatted;

private:
    std::function<void(const script::FieldEventEnd&)> outer_;
};

// For what goes wrong below a script, which could catch an exception.
void refuseAfterScript(std::string reason);
// Throws that Refusal, or one when a script had to be stopped.
void requireScriptsWentWell();

}
