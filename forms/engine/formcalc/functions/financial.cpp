/*
 * Calculates loans, annuities and compound interest in plain doubles. Each function converts its
 * arguments first, refuses those outside its formula's range with an exception, and then computes.
 * Powers and month-by-month runs go through one loop that lets the host cancel, and the two
 * loan-share functions read different halves of a single simulation. Results that aren't finite
 * are passed on as they are; the tests expect them to end as error 30722.
 */
#include "forms/engine/formcalc/functions/functions.h"

#include "forms/engine/formcalc/functions/arguments.h"

#include <cmath>

// Sums of money are rounded where they are shown, so the order of each formula's operations counts:
// another one changes last digits.

namespace {

// Calls the step up to that often, until it is false. Scripts may ask for billions of steps, so the
// host is asked now and then whether to go on.
template <class Step> void repeat(ParserImpl& engine, std::int64_t count, Step step)
{
    // Counting from 1 puts the first question after 65536 steps, so short runs never ask. A count
    // of zero or less runs nothing.
    for (std::int64_t i = 1; i <= count && step(); ++i) {
        if (i % 65536 == 0)
            engine.checkCancelled();
    }
}

// By multiplying again and again, until that changes nothing any more.
double raise(ParserImpl& engine, double base, std::int32_t exponent)
{
    // An exponent of 0 gives 1. The loop ends early once the power stays the same, as with base 1,
    // or is no longer finite: base 2 gets there after 1024 steps, whatever the exponent.
    double power = 1;
    repeat(engine, exponent, [&] {
        const double before = std::exchange(power, power * base);
        return power != before && std::isfinite(power);
    });
    return power;
}

// The payment that pays the principal back, with interest, in that many periods.
double paymentFor(ParserImpl& engine, double principal, double rate, std::int32_t periods)
{
    // The rate must not be 0, which would give 0 / 0. For 1000 at 0.01 over 12 periods, 1.01^12 is
    // 1.126825, the divisor 11.2551 and the payment 88.8488.
    return principal / ((1 - 1 / raise(engine, 1 + rate, periods)) / rate);
}

// Both sums stay 0 when there is nothing to report, so returning {} means a result of 0 and not an
// error.
struct Repaid {
    double interest = 0;
    double principal = 0;
};

// What is paid in some of the months of a loan. Nothing when the payment doesn't cover the
// interest, or the loan is paid back before the last of these months.
Repaid repay(ParserImpl& engine, CalcArguments arguments)
{
    const double principal = engine.toNumber(arguments[0]);
    const double yearlyRate = engine.toNumber(arguments[1]);
    const double payment = engine.toNumber(arguments[2]);
    const std::int32_t firstMonth = integerArgument(engine, arguments, 3);
    const std::int32_t months = integerArgument(engine, arguments, 4);
    if (principal <= 0 || yearlyRate <= 0 || payment <= 0 || firstMonth <= 0 || months <= 0)
        throw xqCalcException();

    const double rate = yearlyRate / 12;
    // With such a payment the balance would never fall: 1000 at 0.01 a month costs 10, so a
    // payment of 10 only covers the interest.
    if (principal * rate >= payment)
        return {};

    // Added in 64 bits, because two large month numbers exceed 32 bits.
    const std::int64_t lastMonth = std::int64_t{firstMonth} + months - 1;
    std::int64_t payments = 0;
    double balance = principal;
    // A trial run that only finds out whether the loan lasts until the last month. The payment
    // that clears the balance is counted too, so a loan cleared exactly in that month is accepted.
    repeat(engine, lastMonth, [&] {
        balance = (balance - payment) + balance * rate;
        ++payments;
        return balance > 0;
    });
    if (payments < lastMonth)
        return {};

    balance = principal;
    // Starts again and brings the balance to the state before the first wanted month; for month 1
    // nothing runs.
    repeat(engine, firstMonth - 1, [&] {
        balance -= payment - balance * rate;
        return balance > 0;
    });
    Repaid repaid;
    // The two runs group their terms differently, so rounding could let this one reach zero where
    // the trial didn't.
    if (balance > 0) {
        repeat(engine, months, [&] {
            const double interest = balance * rate;
            repaid.interest += interest;
            // The last payment isn't cut down to the balance, so the principal paid can exceed the
            // loan slightly: 1000.015 for 1000 at 12 % with 88.85 a month.
            repaid.principal += payment - interest;
            balance -= payment - interest;
            return balance > 0;
        });
    }
    return repaid;
}

}

namespace calc_functions {

// Looks for the rate whose payment is the given one, from 5 % a period on.
CalcValue Apr(ParserImpl& engine, CalcArguments arguments)
{
    const double principal = engine.toNumber(arguments[0]);
    const double payment = engine.toNumber(arguments[1]);
    const std::int32_t periods = integerArgument(engine, arguments, 2);
    if (payment <= 0 || principal <= 0 || periods <= 0)
        throw xqCalcException();

    const double withoutInterest = principal / periods;
    double rate = 0.05;
    double tried = paymentFor(engine, principal, rate, periods);
    for (int i = 0; i < 500; ++i) {
        if (tried == withoutInterest)
            return CalcValue::makeNumber(0);
        engine.checkCancelled();
        // Scales the rate by how far the wanted and the tried payment lie above the one without
        // interest. For 1000, 88.85 and 12 periods that one is 83.33 and 5 % gives 112.83, so the
        // next rate is 0.05 * 5.52 / 29.49, about 0.00935.
        rate *= (payment - withoutInterest) / (tried - withoutInterest);
        tried = paymentFor(engine, principal, rate, periods);
        if (std::fabs(payment - tried) < 0.005)
            break;
    }
    // The search works with the rate per period, the result is yearly. After 500 tries the last
    // rate is taken.
    return CalcValue::makeNumber(tried == withoutInterest ? 0 : rate * 12);
}

CalcValue CTerm(ParserImpl& engine, CalcArguments arguments)
{
    const double rate = engine.toNumber(arguments[0]);
    const double futureValue = engine.toNumber(arguments[1]);
    const double presentValue = engine.toNumber(arguments[2]);
    // A present value of 0 passes and makes the quotient infinite.
    if (futureValue <= 0 || rate <= 0 || presentValue < 0)
        throw xqCalcException();
    return CalcValue::makeNumber(std::log(futureValue / presentValue) / std::log(rate + 1));
}

CalcValue FV(ParserImpl& engine, CalcArguments arguments)
{
    const double payment = engine.toNumber(arguments[0]);
    const double rate = engine.toNumber(arguments[1]);
    const std::int32_t periods = integerArgument(engine, arguments, 2);
    if (payment <= 0 || periods <= 0 || rate < 0)
        throw xqCalcException();
    // The formula below would divide 0 by 0.
    if (rate == 0)
        return CalcValue::makeNumber(payment * periods);
    const double growth = 1 + rate;
    // The last payment earns no interest, so it is added apart; with one period the power is 1 and
    // just the payment remains.
    return CalcValue::makeNumber(
        growth * payment * (raise(engine, growth, periods - 1) - 1) / rate + payment);
}

CalcValue IPmt(ParserImpl& engine, CalcArguments arguments)
{
    return CalcValue::makeNumber(repay(engine, arguments).interest);
}

CalcValue NPV(ParserImpl& engine, CalcArguments arguments)
{
    const double rate = engine.toNumber(arguments[0]);
    if (rate <= 0)
        throw xqCalcException();
    double discount = 1;
    double sum = 0;
    for (const CalcValue& value : arguments.subspan(1)) {
        const double amount = engine.toNumber(value);
        // Multiplied before the division, so even the first amount is discounted by one whole
        // period.
        discount *= 1 + rate;
        sum += amount / discount;
    }
    return CalcValue::makeNumber(sum);
}

CalcValue Pmt(ParserImpl& engine, CalcArguments arguments)
{
    const double principal = engine.toNumber(arguments[0]);
    const double rate = engine.toNumber(arguments[1]);
    const std::int32_t periods = integerArgument(engine, arguments, 2);
    if (rate <= 0 || principal <= 0 || periods <= 0)
        throw xqCalcException();
    return CalcValue::makeNumber(paymentFor(engine, principal, rate, periods));
}

CalcValue PPmt(ParserImpl& engine, CalcArguments arguments)
{
    return CalcValue::makeNumber(repay(engine, arguments).principal);
}

CalcValue PV(ParserImpl& engine, CalcArguments arguments)
{
    const double payment = engine.toNumber(arguments[0]);
    const double rate = engine.toNumber(arguments[1]);
    const std::int32_t periods = integerArgument(engine, arguments, 2);
    // Negative rates pass; -1 makes the power 0 and the result infinite.
    if (periods <= 0 || payment <= 0)
        throw xqCalcException();
    if (rate == 0)
        return CalcValue::makeNumber(payment * periods);
    return CalcValue::makeNumber(payment * (1 - 1 / raise(engine, 1 + rate, periods)) / rate);
}

CalcValue Rate(ParserImpl& engine, CalcArguments arguments)
{
    const double futureValue = engine.toNumber(arguments[0]);
    const double presentValue = engine.toNumber(arguments[1]);
    const std::int32_t periods = integerArgument(engine, arguments, 2);
    if (presentValue <= 0 || futureValue <= 0 || periods <= 0)
        throw xqCalcException();
    // The root is taken through logarithms: ln 1.5 / 5 is 0.081093, and its exponential less 1 is
    // 0.08447.
    return CalcValue::makeNumber(std::exp(std::log(futureValue / presentValue) / periods) - 1);
}

CalcValue Term(ParserImpl& engine, CalcArguments arguments)
{
    const double payment = engine.toNumber(arguments[0]);
    const double rate = engine.toNumber(arguments[1]);
    const double futureValue = engine.toNumber(arguments[2]);
    if (payment <= 0 || rate <= 0 || futureValue <= 0)
        throw xqCalcException();
    // One payment already reaches the goal; the formula would give less than 1 when the payment is
    // larger.
    if (payment >= futureValue)
        return CalcValue::makeNumber(1);
    // The formula of FV solved for the periods: 475 at 0.05 towards 1500 gives ln 1.157895 / ln
    // 1.05, about 3.005.
    return CalcValue::makeNumber(
        std::log((futureValue - payment) / payment * rate + (1 + rate)) / std::log(1 + rate));
}

}
