/*
 * Builds, copies and searches chains of causes and hands exceptions to visitors. Each exception
 * owns the next link, and links are always copies, so a cause may be gone by the time its chain is
 * read. Copying runs through CloneException, which puts the one ChainingFailure in place of a
 * cause whose copy throws. That object is shared between chains, and the deleter has to spare it.
 */
#include "forms/host/tables/chained_exception.h"

namespace ASUtil {
namespace {

// `Exception` is the static type at the call, const included, which is why each class has its own
// pair of accept methods. A class that inherits them is offered as its base class.
template <class Exception> void offer(Exception& exception, BaseVisitor& visitor)
{
    if (auto* interested = dynamic_cast<Visitor<Exception>*>(&visitor))
        interested->visit(exception);
    else
        visitor.visitOther();
}

}

void ChainedException::Delete::operator()(ChainedException* exception) const
{
    if (exception != &ChainingFailure::instance())
        delete exception;
}

// Copies to the end of the chain, as each clone comes back to this constructor for its own next
// link.
ChainedException::ChainedException(const ChainedException& other)
    : next_(other.next_ ? CloneException(other.next_.get()) : nullptr)
{
}

void ChainedException::accept(BaseVisitor& visitor)
{
    offer(*this, visitor);
}

void ChainedException::accept(BaseVisitor& visitor) const
{
    offer(*this, visitor);
}

// By default nothing is equal, so a plain CErr is not dropped from a chain as a repetition.
bool ChainedException::isEqual(const ChainedException*) const
{
    return false;
}

void ChainedException::chainCause(const ChainedException* cause)
{
    // The copy is made before reset deletes the old chain, so `cause` may itself be a link of that
    // chain.
    next_.reset(cause ? CloneException(cause) : nullptr);
    // Walks over the owning pointers, not the exceptions, so a link can be cut out without knowing
    // the one before. After a cut the pointer stays, as its new target must be checked too. With
    // code 5, a cause chain of 5 and 7 shrinks to 7.
    for (auto* link = &next_; *link;) {
        if ((*link)->isEqual(this) && isEqual(link->get()))
            *link = std::move((*link)->next_);
        else
            link = &(*link)->next_;
    }
}

const ChainedException* ChainedException::rootCause() const
{
    const ChainedException* last = this;
    while (last->next())
        last = last->next();
    return last;
}

ChainingFailure& ChainingFailure::instance()
{
    static ChainingFailure failure;
    return failure;
}

void ChainingFailure::accept(BaseVisitor& visitor)
{
    offer(*this, visitor);
}

void ChainingFailure::accept(BaseVisitor& visitor) const
{
    offer(*this, visitor);
}

ChainedException* ChainingFailure::clone() const
{
    return &instance();
}

bool ChainingFailure::isEqual(const ChainedException* other) const
{
    return other == &instance();
}

CErr::CErr(std::uint32_t code, const char* file, std::uint32_t line)
    : file_(file)
    , line_(line)
    , code_(code)
{
}

void CErr::accept(BaseVisitor& visitor)
{
    offer(*this, visitor);
}

void CErr::accept(BaseVisitor& visitor) const
{
    offer(*this, visitor);
}

ChainedException* CErr::clone() const
{
    return new CErr(*this);
}

void SimpleException::accept(BaseVisitor& visitor)
{
    offer(*this, visitor);
}

void SimpleException::accept(BaseVisitor& visitor) const
{
    offer(*this, visitor);
}

ChainedException* SimpleException::clone() const
{
    return new SimpleException(*this);
}

bool SimpleException::isEqual(const ChainedException* other) const
{
    // File and line do not count, and a CErr of the same code that is no SimpleException differs.
    const auto* simple = dynamic_cast<const SimpleException*>(other);
    return simple && simple->code() == code();
}

ChainedException* CloneException(const ChainedException* exception) noexcept
{
    // Catches everything, lack of memory included, as an exception leaving here would end the
    // program.
    try {
        return exception->clone();
    } catch (...) {
        return &ChainingFailure::instance();
    }
}

void ThrowSimpleExceptionIf(bool ok, std::uint32_t code, const char* file, std::uint32_t line)
{
    // `ok` is the condition that must hold; the exception is thrown when it is false.
    if (!ok)
        throw SimpleException{code, file, line};
}

void ThrowChainedException(
    std::uint32_t code, const char* file, std::uint32_t line, const ChainedException* cause)
{
    SimpleException exception{code, file, line};
    exception.chainCause(cause);
    throw exception;
}

}
