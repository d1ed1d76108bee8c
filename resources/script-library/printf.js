// util.printf: %[,separator style][flags][width][.precision]d, f, s or x.
((scope, library) => {
    "use strict";

    const withoutGroups = 1;

    function convert(value, conversion, style, flags, precision) {
        if (conversion === "s")
            return { sign: "", body: String(value).slice(0, precision) };
        const number = conversion === "f" ? Number(value) : Math.trunc(Number(value));
        if (!Number.isFinite(number))
            return { sign: "", body: String(number) };
        const positive = flags.includes("+") ? "+" : flags.includes(" ") ? " " : "";
        if (conversion === "x") {
            const digits = Math.abs(number).toString(16).toUpperCase().padStart(precision ?? 0, "0");
            return { sign: (number < 0 ? "-" : positive) + (flags.includes("#") ? "0x" : ""), body: digits };
        }
        const decimals = conversion === "f" ? precision ?? 6 : 0;
        let { text, isNegative } = library.digitsOf(number, decimals, style);
        if (conversion === "d")
            text = text.padStart(precision ?? 0, "0");
        else if (decimals === 0 && flags.includes("#"))
            text += library.digitsOf(0, 1, style).text[1];
        return { sign: isNegative ? "-" : positive, body: text };
    }

    scope.util.printf = (format, ...values) => {
        let next = 0;
        return String(format).replace(/%%|%(?:,(\d))?([-+ #0]*)(\d*)(?:\.(\d*))?([dfsx])/g,
            (all, style = withoutGroups, flags, width, precision, conversion) => {
                if (all === "%%")
                    return "%";
                const { sign, body } = convert(values[next++], conversion, style, flags,
                    precision === undefined ? undefined : Number(precision));
                if (flags.includes("-"))
                    return (sign + body).padEnd(width);
                if (flags.includes("0") && conversion !== "s")
                    return sign + body.padStart(width - sign.length, "0");
                return (sign + body).padStart(width);
            });
    };
})
