#pragma once

#include <cstdint>
#include <memory>

// The exceptions of the forms code. Each may carry the chain of its causes. Handlers that care for
// the kind of an exception let it accept a visitor instead of trying one type after the other.

namespace ASUtil {

enum : std::uint32_t {
    outOfMemory = 0x10000002,
    invalidHexText = 0x1000000F,
    emptySource = 0x10000014, // there is nothing to convert
};

// A visitor derives from this and from a Visitor of each class that it knows. An exception offers
// itself to the Visitor of its own class only, not to one of a base class.
class BaseVisitor {
public:
    virtual ~BaseVisitor() = default;
    // For every exception whose class the visitor does not know.
    virtual void visitOther() = 0;
};

template <class Exception> class Visitor {
public:
    virtual ~Visitor() = default;
    virtual void visit(Exception& exception) = 0;
};

class ChainedException {
public:
    virtual ~ChainedException() = default;

    virtual void accept(BaseVisitor& visitor);
    virtual void accept(BaseVisitor& visitor) const;
    // A copy with its whole chain.
    virtual ChainedException* clone() const = 0;
    // Whether it says the same as `other`.
    virtual bool isEqual(const ChainedException* other) const;

    // Replaces the chain by a copy of `cause` and its chain, without those that say the same as
    // this exception.
    void chainCause(const ChainedException* cause);
    const ChainedException* next() const { return next_.get(); }
    // The end of the chain; the exception itself when it has no cause.
    const ChainedException* rootCause() const;

protected:
    ChainedException() = default;
    ChainedException(const ChainedException& other);
    ChainedException& operator=(const ChainedException&) = delete;

private:
    struct Delete {
        void operator()(ChainedException* exception) const;
    };
    std::unique_ptr<ChainedException, Delete> next_;
};

// Stands in a chain for a cause that could not be copied. There is one, which no chain deletes.
class ChainingFailure final : public ChainedException {
public:
    static ChainingFailure& instance();

    void accept(BaseVisitor& visitor) override;
    void accept(BaseVisitor& visitor) const override;
    ChainedException* clone() const override;
    bool isEqual(const ChainedException* other) const override;

private:
    ChainingFailure() = default;
};

class CErr : public ChainedException {
public:
    CErr(std::uint32_t code, const char* file, std::uint32_t line);

    std::uint32_t code() const { return code_; }
    const char* file() const { return file_; }
    std::uint32_t line() const { return line_; }

    void accept(BaseVisitor& visitor) override;
    void accept(BaseVisitor& visitor) const override;
    ChainedException* clone() const override;

private:
    const char* file_;
    std::uint32_t line_;
    std::uint32_t code_;
};

class SimpleException : public CErr {
public:
    using CErr::CErr;

    void accept(BaseVisitor& visitor) override;
    void accept(BaseVisitor& visitor) const override;
    ChainedException* clone() const override;
    // True for a SimpleException with the same code.
    bool isEqual(const ChainedException* other) const override;
};

// A copy of the exception, or the ChainingFailure when it cannot be copied.
ChainedException* CloneException(const ChainedException* exception) noexcept;

void ThrowSimpleExceptionIf(bool ok, std::uint32_t code, const char* file, std::uint32_t line);
[[noreturn]] void ThrowChainedException(
    std::uint32_t code, const char* file, std::uint32_t line, const ChainedException* cause);

}
