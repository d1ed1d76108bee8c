/*
 * Checks how chains are shortened, how they survive a failed copy and which visitor is called.
 * Chains are compared as text: codesOf lists the codes of the causes in order, without the
 * exception itself, and writes "?" for a link that is no CErr.
 */
#include "forms/host/tables/chained_exception.h"

#include <gtest/gtest.h>

#include <string>

using namespace ASUtil;

namespace {

std::string codesOf(const ChainedException& exception)
{
    std::string codes;
    for (const ChainedException* next = exception.next(); next; next = next->next()) {
        const auto* error = dynamic_cast<const CErr*>(next);
        codes += error ? std::to_string(error->code()) + ' ' : "? ";
    }
    return codes;
}

// Throws an int, so that only a handler for everything can catch it.
struct Uncopyable : CErr {
    Uncopyable()
        : CErr(1, " ", 0)
    {
    }
    ChainedException* clone() const override { throw 0; }
};

// Visits const CErr because the exceptions below are const, and their accept offers the const
// type.
struct CErrVisitor : BaseVisitor, Visitor<const CErr> {
    int known = 0;
    int others = 0;
    void visitOther() override { ++others; }
    void visit(const CErr&) override { ++known; }
};

}

TEST(ChainedException, CausesOfTheSameCodeAreNotRepeated)
{
    try {
        try {
            const SimpleException first{7, " ", 1};
            ThrowChainedException(5, " ", 2, &first);
        } catch (const SimpleException& second) {
            EXPECT_EQ(codesOf(second), "7 ");
            // Code 5 again, now caused by 5 and 7. The equal 5 drops out and 7 stays.
            ThrowChainedException(5, " ", 3, &second);
        }
    } catch (const SimpleException& third) {
        EXPECT_EQ(codesOf(third), "7 ");
        EXPECT_EQ(static_cast<const SimpleException*>(third.rootCause())->code(), 7U);
    }
}

TEST(ChainedException, ACauseThatCannotBeCopiedLeavesItsPlaceInTheChain)
{
    const Uncopyable cause;
    for (int i = 0; i < 2; ++i) { // the stand-in survives the first chain
        SimpleException exception{5, " ", 1};
        exception.chainCause(&cause);
        EXPECT_EQ(exception.rootCause(), &ChainingFailure::instance());
        EXPECT_EQ(codesOf(SimpleException{exception}), "? ");
    }
}

TEST(ChainedException, VisitorsKnowExactlyTheirClasses)
{
    CErrVisitor visitor;
    const CErr error{1, " ", 1};
    const SimpleException simple{1, " ", 1};
    error.accept(visitor);
    simple.accept(visitor);
    // SimpleException derives from CErr and still counts as another.
    EXPECT_EQ(visitor.known, 1);
    EXPECT_EQ(visitor.others, 1);
}
