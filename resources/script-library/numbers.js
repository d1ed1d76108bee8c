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

    // Digits in groups of three, by the decimal mark behind them.
    const grouped = {
        ".": /^[1-9]\d{0,2}([,'’\s])\d{3}(\1\d{3})*(\.\d*)?$/,
        ",": /^[1-9]\d{0,2}([.'’\s])\d{3}(\1\d{3})*(,\d*)?$/,
    };
    const signs = { __proto__: null, "": "", "+": "", "-": "-", "−": "-", "–": "-", "()": "-" };

    // Japanese keyboards write full-width ones.
    const plainDigits = text => text.replace(/[０-９．，－]/g,
        wide => String.fromCharCode(wide.charCodeAt(0) - 0xFEE0));

    // "20,-" is a whole amount without cents, and has no minus.
    const noCents = /(?<=\d)[.,]\s?[-−–—]{1,2}(?=\D*$)/;

    // "20 EUR", "Euro 20" and "20 Fr.". Small letters are none of a code, for "20 all" is no amount of lek.
    const codes = Intl.supportedValuesOf("currency").join("|");
    const names = "[Ee]uros?|EUROS?|[Ee]ur|(?:US-?)?[Dd]ollars?|(?:Schweizer)?[Ff]ranken|[Ff]rancs?|[Ss]?[Ff]r|[Kk]ronen"
        + "|[Pp]ounds?|[Pp]fund|[Yy]en|[Kk]r|zł|Kč|US\\$";
    const currencies = new RegExp(`(?<!\\p{L})(${codes}|${names})(?!\\p{L})\\.?|\\p{Sc}\\.?`, "gu");

    // What people and spreadsheets write, as values are stored: without groups or currency, and with a
    // decimal point; null for what is no number. A lone point is the decimal point in every style, for
    // stored values have it; but these have no currency, and are not what a page shows.
    function plainNumber(value, style, currency, isShown) {
        const text = plainDigits(textOf(value));
        const amount = text.replace(noCents, "");
        const parts = /^(\D*?)([.,]?\d(?:.*\d)?[.,]?)(\D*)$/s.exec(amount);
        if (!parts)
            return null;
        const [, before, digits, after] = parts;
        const around = (before + after).replace(/\s/g, "");
        const unsigned = around.replace(textOf(currency).replace(/\s/g, ""), "").replace(currencies, "");
        const sign = signs[unsigned];
        if (sign === undefined)
            return null;
        const readWith = mark => (grouped[mark]?.test(digits)
            ? digits.split(mark).map(part => part.replace(/\D/g, "")).join(".") : null);
        const isStored = !isShown && amount === text && /^\d+\.\d+$/.test(digits)
            && (unsigned === around || digits.startsWith("0"));
        // Where a dash stands for the cents, no decimals stand before it: "1.250,-" is 1250 in every style.
        const whole = amount === text ? null : readWith(".") ?? readWith(",");
        const plain = whole ?? (isStored ? null : readWith(separatorStyles[style]?.mark))
            ?? (makeNumber(digits) === null ? null : digits.replace(",", "."))
            ?? readWith(".") ?? readWith(",");
        return plain === null ? null : sign + plain;
    }

    // A percentage without its sign is stored as it counts: 0.15.
    function plainPercentage(value, style) {
        const text = textOf(value);
        const plain = plainNumber(text.replace("%", ""), style);
        return plain === null || !text.includes("%") ? plain : String(Number((plain / 100).toPrecision(15)));
    }

    function readNumber(value, style, currency, isPercentage) {
        if (typeof value === "number")
            return makeNumber(value);
        return makeNumber(isPercentage ? plainPercentage(value, style) : plainNumber(value, style, currency));
    }

    // The number without its sign, times ten to the `shift`. It is rounded in the decimal digits that
    // a person sees, not in binary: 1.005 has a half to round up.
    function digitsOf(number, decimals, style, shift = 0) {
        decimals = Math.min(Math.max(Math.trunc(decimals) || 0, 0), mostDecimals);
        const parts = (...places) => Math.abs(number).toExponential(...places).split("e");
        const keptOf = exponent => Number(exponent) + shift + 1 + decimals;
        // A product such as 79.5 * 196.85 lies a little below its half: only the first 15 digits count.
        let [mantissa, exponent] = parts(14);
        if (keptOf(exponent) >= 15)
            [mantissa, exponent] = parts();
        const significant = mantissa.replace(".", "");
        const kept = keptOf(exponent);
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

    // Scripts get such a value as a number, and any other as a text, which "+" joins instead of adding it.
    const isScriptNumber = /^[+-]?(\d+|\d*\.\d+)$/;

    function writtenOut(number) {
        const { text, isNegative } = digitsOf(number, 20, 1);
        return (isNegative ? "-" : "") + text.replace(/\.?0+$/, "");
    }

    const storedForm = plain => (isScriptNumber.test(plain) ? plain : writtenOut(Number(plain)));

    // What is typed of a unit is a beginning at first: "12,5 k" on the way to "12,5 km".
    function withoutUnit(text, unit) {
        for (let part = textOf(unit).trim(); part; part = part.slice(0, -1)) {
            if (text.endsWith(part))
                return text.slice(0, -part.length).trim();
            if (text.startsWith(part))
                return text.slice(part.length).trim();
        }
        return text;
    }

    function checkKeystroke(separators, currency, isPercentage) {
        const text = plainDigits(mergeChange(event).trim());
        const plain = isPercentage ? plainPercentage(text, separators) : plainNumber(text, separators, currency);
        const { group, mark } = separatorsOf(separators);
        const hasOtherMark = mark === "." && !text.includes(".") && plain?.includes(".") && !text.includes("%");
        const isReadable = plain !== null && !hasOtherMark;
        if (!event.willCommit) {
            // What was calculated or stored with a point can still be shortened.
            const typed = withoutUnit(text, currency).replace(isPercentage ? /\s*%\s*/ : /\s*\p{Sc}\s*/u, "");
            const isPasted = textOf(event.change).length > 1 && isReadable;
            const digits = `(\\d[\\d\\s${group}]*)?([${mark}](\\d*|[-–—]{1,2}))?`;
            if (event.change !== "" && !isPasted && !new RegExp(`^([+-]?${digits}|\\(${digits}\\)?)$`).test(typed))
                refuseKey();
        } else if (text !== "") {
            if (!isReadable)
                refuseValue("a number");
            else if (!isScriptNumber.test(event.value) || Number(text) !== Number(plain))
                event.value = storedForm(plain);
        }
    }

    // The fields below one that has kids, else the field itself; null for what is no number.
    function valuesOf(name) {
        const field = scope.getField(textOf(name).trim());
        return field ? field.getArray().map(each => readNumber(each.value)) : [];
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

    const areSame = (one, other) => one !== null && other !== null && Number(one) === Number(other);

    Object.assign(library, { digitsOf });
    Object.assign(scope, {
        AFMakeNumber: makeNumber,

        // The viewer reads with it what scripts get of a field that shows a number.
        AFStoredNumber(text, separators, currency, isPercentage) {
            const plain = isPercentage ? plainPercentage(text, separators) : plainNumber(text, separators, currency);
            return makeNumber(plain) === null ? null : storedForm(plain);
        },

        // Whether two values are one amount for the field's format, or two texts that a page shows.
        // Where it shows fewer than three decimals, nobody has stored 12.5 as "12.500".
        AFNumber_IsSame: (areShown, one, other, decimals, separators, negative, unused, currency) =>
            [areShown || decimals < 3, true].every(isRead =>
                areSame(...[one, other].map(text => plainNumber(text, separators, currency, isRead)))),
        AFPercent_IsSame: (areShown, one, other, decimals, separators) =>
            areSame(...[one, other].map(text => plainPercentage(text, separators))),

        // What a table shows, where no colour tells the sign.
        AFShownNumber(number, decimals, separators, before, after, isPercentage) {
            const { text, isNegative } = digitsOf(Number(number), decimals, separators, isPercentage ? 2 : 0);
            return (isNegative ? "-" : "") + before + text + after;
        },

        AFNumber_Keystroke: (decimals, separators, negative, unused, currency) => checkKeystroke(separators, currency),
        AFPercent_Keystroke: (decimals, separators) => checkKeystroke(separators, "", true),

        AFNumber_Format(decimals, separators, negative, unused, currency, before) {
            const style = negativeStyles[negative] ?? Number(negative);
            const isRed = style === 1 || style === 3;
            const number = readNumber(event.value, separators, currency);
            if (number === null)
                return; // what can't be read is shown as it is
            const { text, isNegative } = digitsOf(number, decimals, separators);
            const amount = before ? textOf(currency) + text : text + textOf(currency);
            if (!isNegative || style === 1)
                event.value = amount;
            else
                event.value = style === 2 || style === 3 ? `(${amount})` : "-" + amount;

            // Setting it draws the field again, which formats it again.
            const wanted = isNegative ? ["RGB", 1, 0, 0] : ["G", 0];
            if (isRed && event.target && !library.isSameColor(event.target.textColor, wanted))
                event.target.textColor = wanted;
        },

        AFPercent_Format(decimals, separators, signFirst) {
            const number = readNumber(event.value, separators, "", true);
            if (number === null)
                return;
            const { text, isNegative } = digitsOf(number, decimals, separators, 2);
            event.value = (isNegative ? "-" : "") + (signFirst ? "%" + text : text + "%");
        },

        AFRange_Validate(hasMin, min, hasMax, max) {
            if (textOf(event.value).trim() === "" || !(hasMin || hasMax))
                return;
            const number = readNumber(event.value);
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
            const all = (Array.isArray(names) ? names : textOf(names).split(",")).flatMap(valuesOf);
            // An empty row has no share in an average, and is not the least. What isn't sold costs nothing.
            const values = calculate === operations.PRD
                ? all.map(value => value ?? 0) : all.filter(value => value !== null);
            // Without the last digits, which only show that the machine counts in binary.
            event.value = values.length ? Number(calculate(values).toPrecision(15)) : 0;
        },
    });
})
