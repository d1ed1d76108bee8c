#pragma once

#include <cstdint>
#include <exception>
#include <memory>

// What went wrong in one of the interfaces that CoreTool.getFrameworkProc finds.
class NEFErrorInterface {
public:
    virtual ~NEFErrorInterface() = default;

    virtual const char* GetErrorMessage() const = 0;
    virtual const char* GetComponent() const = 0;
    virtual std::int32_t GetID() const = 0;
    // What the error is about, as its component says for the id; may be null. Lent.
    virtual void* GetErrorInfo() const = 0;
};

namespace NEF_T_NMT {

// What those interfaces throw. It is no host error.
class CNEFError : public std::exception {
public:
    explicit CNEFError(std::shared_ptr<const NEFErrorInterface> error = nullptr)
        : error_(std::move(error))
    {
    }

    const NEFErrorInterface* get() const noexcept { return error_.get(); } // may be null
    const char* what() const noexcept override
    {
        return error_ ? error_->GetErrorMessage() : "Invalid CNEFError";
    }

private:
    std::shared_ptr<const NEFErrorInterface> error_;
};

}
