/*
 * Puts a thin shell around ParserImpl: the setters write into its fields, while compile, run and
 * the debugger calls are handed on to it or to its machine_. The engine's one piece of state is
 * the pointer to that parser, so an engine that was moved from has none and may just be assigned
 * to or destroyed.
 */
#include "forms/engine/formcalc/engine.h"

#include "forms/engine/formcalc/parser_impl.h"

FormCalcEngine::FormCalcEngine()
    : parser_(std::make_unique<ParserImpl>())
{
}
// Defaulted here and not in the header, because destroying or replacing what the unique_ptr holds
// needs the complete ParserImpl, which the header merely declares.
FormCalcEngine::FormCalcEngine(FormCalcEngine&&) noexcept = default;
FormCalcEngine& FormCalcEngine::operator=(FormCalcEngine&&) noexcept = default;
FormCalcEngine::~FormCalcEngine() = default;

void FormCalcEngine::setScriptHost(ScriptHostIF* host)
{
    parser_->scriptHost = host;
}
void FormCalcEngine::setProtocolHost(ProtocolHostIF* host)
{
    parser_->protocolHost = host;
}
void FormCalcEngine::setMessageBoxHost(MessageBoxHostIF* host)
{
    parser_->messageBoxHost = host;
}
void FormCalcEngine::setDebugHost(DebugHostIF* host)
{
    parser_->debugHost = host;
}

void FormCalcEngine::setCompatMode(std::uint32_t mode)
{
    // Drops what lies above the lowest two bits and keeps what was set before: mode 5 on top of 2
    // gives 2 | 1 = 3.
    parser_->compatMode_ |= mode & 3;
}
void FormCalcEngine::setAllowsRedeclaring(bool isOn)
{
    parser_->allowsRedeclaring_ = isOn;
}
bool FormCalcEngine::allowsRedeclaring() const
{
    return parser_->allowsRedeclaring_;
}

void FormCalcEngine::setScriptText(const xqString& text)
{
    parser_->script_ = text;
}
void FormCalcEngine::setScriptId(std::uint32_t id)
{
    parser_->scriptId_ = id;
}
void FormCalcEngine::setLocaleName(const xqLocaleFallbackList& locale)
{
    if (!locale.getName().isEmpty())
        parser_->locale_ = locale;
}
void FormCalcEngine::setDebugInfo(bool isOn)
{
    parser_->debugInfo_ = isOn;
}

bool FormCalcEngine::compile(bool keepDeclarations, bool keepCode, bool checkOnly)
{
    return parser_->compile(keepDeclarations, keepCode, checkOnly);
}
bool FormCalcEngine::run(bool keepDeclarations, bool alreadyCompiled)
{
    return parser_->run(keepDeclarations, alreadyCompiled);
}
const CalcValue& FormCalcEngine::getResult() const
{
    return parser_->result_;
}
bool FormCalcEngine::isBusy() const
{
    return parser_->isBusy_;
}

FormCalcEngine FormCalcEngine::cloneEngine() const
{
    // The clone gets a parser of its own and is filled through the setters. Script text, script id
    // and debug info aren't taken over and have to be set on the clone.
    FormCalcEngine clone;
    clone.setScriptHost(parser_->scriptHost);
    clone.setProtocolHost(parser_->protocolHost);
    clone.setMessageBoxHost(parser_->messageBoxHost);
    clone.setDebugHost(parser_->debugHost);
    clone.setLocaleName(parser_->locale_);
    clone.setAllowsRedeclaring(parser_->allowsRedeclaring_);
    clone.setCompatMode(parser_->compatMode_);
    return clone;
}

bool FormCalcEngine::setBreakpoint(std::uint32_t scriptId, std::uint32_t line, bool isOn)
{
    return parser_->setBreakpoint(scriptId, line, isOn);
}
void FormCalcEngine::setStepMode(StepMode mode)
{
    parser_->machine_.setStepMode(mode);
}
xqString FormCalcEngine::getCallStack() const
{
    return parser_->machine_.getCallStack();
}
std::vector<FormCalcEngine::Variable> FormCalcEngine::listVariables() const
{
    return parser_->listVariables();
}
