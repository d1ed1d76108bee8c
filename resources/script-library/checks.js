// What the checks of typed text share.
((scope, library) => {
    "use strict";

    library.textOf = value => String(value ?? "");

    // The text of the field as it would be after the key.
    library.mergeChange = event => {
        const value = library.textOf(event.value);
        if (event.willCommit)
            return value;
        const start = event.selStart < 0 ? 0 : event.selStart;
        const end = event.selEnd < 0 ? value.length : Math.max(event.selEnd, start);
        return value.slice(0, start) + library.textOf(event.change) + value.slice(end);
    };

    library.refuseKey = () => {
        event.rc = false;
        if (!event.silenceErrors)
            app.beep(0);
    };

    // `demand` follows the field's name in the message.
    library.refuseValue = demand => {
        event.rc = false;
        if (event.silenceErrors)
            return;
        const name = event.target?.userName || event.targetName; // as people know the field
        app.alert(`The value of ${name ? `"${name}"` : "the field"} must be ${demand}.`);
    };

    Object.assign(scope, {
        AFMergeChange: library.mergeChange,

        // The runs of digits, where a mark in front stands behind a zero; null for none.
        AFExtractNums: text => library.textOf(text).replace(/^[.,]/, "0$&").match(/\d+/g),

        AFMakeArrayFromList: list => (typeof list === "string" ? list.split(/,\s*/) : list),

        // Whether the pattern fits the whole text; of several, the number of the first that does.
        AFExactMatch(patterns, text) {
            const fits = pattern => library.textOf(text).match(pattern)?.[0] === library.textOf(text);
            return Array.isArray(patterns) ? patterns.findIndex(fits) + 1 : fits(patterns);
        },
    });
})
