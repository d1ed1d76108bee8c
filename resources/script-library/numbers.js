// Numbers in fields: reading, showing, checking and calculating them.
((scope, library) => {
    "use strict";
    const { mergeChange, refuseKey, refuseValue, textOf } = library;

    const separatorStyles = [
        { group: ",", mark: "." },
        { group: "", mark: "." },
        { group: ".", mark: "," },
        { group: "", mark: "," },
        { group: "'", mark: "." },
    ];
    const separatorsOf = style => separatorStyles[style] ?? separatorStyles[0];
    const negativeStyles = { MinusBlack: 0, Red: 1, ParensBlack: 2, ParensRed: 3 };
    const mostDecimals = 100;

    function makeNumber(value) {
        if (typeof value !== "number") {
            const text = textOf(value).trim();
            value = /^[+-]?(\d+([.,]\d*)?|[.,]\d+)(e[+-]?\d+)?$/i.test(text) ? Number(text.replace(",", ".")) : NaN;
        }
        return Number.isFinite(value) ? value : null;
    }

    // The number without its sign, times ten to the `shift`. It is rounded in the decimal digits that
    // a person sees, not in binary: 1.005 has a half to round up.
    function digitsOf(number, decimals, style, shift = 0) {
        decimals = Math.min(Math.max(Math.trunc(decimals) || 0, 0), mostDecimals);
        const [mantissa, exponent] = Math.abs(number).toExponential().split("e");
        const significant = mantissa.replace(".", "");
        const kept = Number(exponent) + shift + 1 + decimals;
        const rounded = BigInt(significant.padEnd(kept, "0").slice(0, Math.max(kept, 0)))
            + (significant[kept] >= "5" ? 1n : 0n);
        const digits = String(rounded).padStart(decimals + 1, "0");
        const whole = digits.slice(0, digits.length - decimals);
        const { group, mark } = separatorsOf(style);
        return {
            text: whole.replace(/\B(?=(\d{3})+$)/g, group) + (decimals ? mark + digits.slice(whole.length) : ""),
            isNegative: number < 0 && rounded > 0n,
        };
    }

    function checkKeystroke(decimals, separators) {
        const text = mergeChange(event).trim();
        const { mark } = separatorsOf(separators);
        if (!event.willCommit) {
            // What was calculated or stored with a point can still be shortened.
            if (event.change !== "" && !new RegExp(`^[+-]?\\d*([${mark}]\\d*)?$`).test(text))
                refuseKey();
        } else if (text !== "" && (makeNumber(text) === null || (mark === "." && text.includes(",")))) {
            refuseValue("a number");
        }
    }

    // The fields below one that has kids, else the field itself.
    function valuesOf(name) {
        const field = scope.getField(textOf(name).trim());
        return field ? field.getArray().map(each => makeNumber(each.value) ?? 0) : [];
    }

    const sum = values => values.reduce((a, b) => a + b);
    const operations = {
        __proto__: null,
        SUM: sum,
        PRD: values => values.reduce((a, b) => a * b),
        AVG: values => sum(values) / values.length,
        MIN: values => values.reduce((a, b) => Math.min(a, b)),
        MAX: values => values.reduce((a, b) => Math.max(a, b)),
    };

    Object.assign(library, { digitsOf });
    Object.assign(scope, {
        AFMakeNumber: makeNumber,
        AFNumber_Keystroke: checkKeystroke,
        AFPercent_Keystroke: checkKeystroke,

        AFNumber_Format(decimals, separators, negative, unused, currency, before) {
            const style = negativeStyles[negative] ?? Number(negative);
            const isRed = style === 1 || style === 3;
            const number = makeNumber(event.value);
            const { text, isNegative } = digitsOf(number ?? 0, decimals, separators);
            const amount = before ? textOf(currency) + text : text + textOf(currency);
            if (number === null)
                event.value = "";
            else if (!isNegative || style === 1)
                event.value = amount;
            else
                event.value = style === 2 || style === 3 ? `(${amount})` : "-" + amount;

            // Setting it draws the field again, which formats it again.
            const wanted = isNegative ? ["RGB", 1, 0, 0] : ["G", 0];
            if (isRed && event.target && !library.isSameColor(event.target.textColor, wanted))
                event.target.textColor = wanted;
        },

        AFPercent_Format(decimals, separators, signFirst) {
            const number = makeNumber(event.value);
            const { text, isNegative } = digitsOf(number ?? 0, decimals, separators, 2);
            event.value = number === null ? "" : (isNegative ? "-" : "") + (signFirst ? "%" + text : text + "%");
        },

        AFRange_Validate(hasMin, min, hasMax, max) {
            if (textOf(event.value).trim() === "" || !(hasMin || hasMax))
                return;
            const number = makeNumber(event.value);
            if (number !== null && !(hasMin && number < min) && !(hasMax && number > max))
                return;
            if (hasMin && hasMax)
                refuseValue(`a number from ${min} to ${max}`);
            else
                refuseValue(hasMin ? `a number of at least ${min}` : `a number of at most ${max}`);
        },

        AFSimple_Calculate(operation, names) {
            const calculate = operations[textOf(operation).toUpperCase()];
            if (!calculate)
                throw new RangeError(`AFSimple_Calculate: there is no operation ${operation}`);
            const values = (Array.isArray(names) ? names : textOf(names).split(",")).flatMap(valuesOf);
            // Without the last digits, which only show that the machine counts in binary.
            event.value = values.length ? Number(calculate(values).toPrecision(15)) : 0;
        },
    });
})
