#include "forms/engine/base/char_sets.h"

namespace {

// None of these is ever destroyed: text is converted until the process ends.

std::unique_ptr<xqCharConverter>& registeredService()
{
    static auto& service = *new std::unique_ptr<xqCharConverter>;
    return service;
}

const xqCharConverter& makeShared(const char* name)
{
    auto converter = GetCharConverterService().createConverter(name);
    return converter ? *converter.release() : *new xqGxCharConverter(name);
}

}

const xqCharConverter& GetCharConverterService()
{
    static const xqCharConverter& defaultService = *new xqGxCharConverter;
    return registeredService() ? *registeredService() : defaultService;
}

void SetCharConverterService(const xqCharConverter* service)
{
    registeredService() = service ? service->createConverter(service->getEncodingName()) : nullptr;
}

const xqCharConverter& GetUTF8Converter()
{
    static const xqCharConverter& converter = makeShared("UTF8");
    return converter;
}

const xqCharConverter& GetUTF16LEConverter()
{
    static const xqCharConverter& converter = makeShared("UTF16LE");
    return converter;
}

const xqCharConverter& GetUTF16BEConverter()
{
    static const xqCharConverter& converter = makeShared("UTF16BE");
    return converter;
}

const xqCharConverter& GetUTF32LEConverter()
{
    static const xqCharConverter& converter = makeShared("UTF32LE");
    return converter;
}

const xqCharConverter& GetUTF32BEConverter()
{
    static const xqCharConverter& converter = makeShared("UTF32BE");
    return converter;
}
