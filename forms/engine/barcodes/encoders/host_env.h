#pragma once

#include <cstdint>
#include <string>

// Where the encoders are, and the services of PMPHostCallbacks.
class PMPHostEnv {
public:
    virtual ~PMPHostEnv() = default;

    virtual std::string getPluginFolder() const = 0; // empty when there is none
    virtual std::uint32_t getLocaleName(
        char* buffer, std::uint32_t size, std::uint32_t* needed) const = 0;
    virtual std::uint32_t convertToTextForm(const char* string, std::uint32_t selector,
        char* buffer, std::uint32_t size, std::uint32_t* needed) const = 0;
    virtual std::uint32_t convertFromTextForm(const char* string, std::uint32_t selector,
        char* buffer, std::uint32_t size, std::uint32_t* needed) const = 0;
};

// The viewer's. Its encoders are in the folder "PMP" beside this plug-in.
class PMPPellumoEnv final : public PMPHostEnv {
public:
    std::string getPluginFolder() const override;
    std::uint32_t getLocaleName(char*, std::uint32_t, std::uint32_t*) const override;
    std::uint32_t convertToTextForm(
        const char*, std::uint32_t, char*, std::uint32_t, std::uint32_t*) const override;
    std::uint32_t convertFromTextForm(
        const char*, std::uint32_t, char*, std::uint32_t, std::uint32_t*) const override;
};

// The engine's own, where no viewer has started the encoders.
class BcPmdHostEnv final : public PMPHostEnv {
public:
    struct NotImplementedException { };

    std::string getPluginFolder() const override { return {}; }
    std::uint32_t getLocaleName(char*, std::uint32_t, std::uint32_t*) const override
    {
        throw NotImplementedException{};
    }
    std::uint32_t convertToTextForm(
        const char*, std::uint32_t, char*, std::uint32_t, std::uint32_t*) const override
    {
        throw NotImplementedException{};
    }
    std::uint32_t convertFromTextForm(
        const char*, std::uint32_t, char*, std::uint32_t, std::uint32_t*) const override
    {
        throw NotImplementedException{};
    }
};
