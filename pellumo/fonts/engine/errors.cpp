/*
 * Turns a failure into the framework's C++ exception, which carries a shared error object with a
 * message, a number and either the font or the name at fault. Both raising functions build the
 * same object and don't return.
 */
#include "pellumo/fonts/engine/errors.h"

#include "pellumo/api/framework_error.h"
#include "pellumo/fonts/counted.h"

namespace pellumo::fonts {
namespace {

struct EngineError final : NEFErrorInterface {
    EngineError(TpxErrorID id, const char* message, TpxFont font, std::string name)
        : id{id}
        , message{message}
        , font{hold(font)}
        , name{std::move(name)}
    {
    }

    const char* GetErrorMessage() const override { return message; }
    const char* GetComponent() const override { return tpxComponent; }
    std::int32_t GetID() const override { return static_cast<std::int32_t>(id); }
    // The number tells how to read the pointer: for TpxErrorID::font it is the font record, for
    // any other it is the text of the name. The error keeps both alive.
    void* GetErrorInfo() const override
    {
        return id == TpxErrorID::font ? static_cast<void*>(font.get())
                                      : const_cast<char*>(name.c_str());
    }

    TpxErrorID id;
    // A bare pointer, so the text must outlive the error, as a string literal does.
    const char* message;
    Counted<TpxFontRecord> font;
    std::string name;
};

}

void raiseFontError(TpxFont font, const char* message)
{
    throw NEF_T_NMT::CNEFError{std::make_shared<EngineError>(TpxErrorID::font, message, font, "")};
}

void raiseNamedError(TpxErrorID id, std::string name, const char* message)
{
    throw NEF_T_NMT::CNEFError{
        std::make_shared<EngineError>(id, message, nullptr, std::move(name))};
}

}
