// Texts of a fixed shape. In a mask 9 is a digit, A a letter, O either and X anything; every other
// character stands for itself.
((scope, library) => {
    "use strict";
    const { mergeChange, refuseKey, refuseValue, textOf } = library;

    const places = { __proto__: null, 9: /\d/, A: /\p{L}/u, O: /[\p{L}\d]/u, X: /[^]/ };

    // Postal code, long postal code, telephone number, social security number.
    const specialMasks = ["99999", "99999-9999", "(999) 999-9999", "999-99-9999"];
    const digitsIn = text => text.replace(/\D/g, "");
    const placesIn = mask => mask.replace(/[^9]/g, "").length;
    const hasOnlyDigitsAndMarks = (text, kind) => (Number(kind) === 0 ? /^\d*$/ : /^[\d\s().-]*$/).test(text);

    function specialMaskOf(kind) {
        if (!specialMasks[kind])
            throw new RangeError(`There is no special format ${kind}`);
        return specialMasks[kind];
    }

    // The text with the mask's own characters, which need not be typed; null when it doesn't fit.
    // `isWhole` says that no place is left open.
    function fit(text, mask) {
        const open = [...mask];
        let fitted = "";
        for (const character of text) {
            while (open.length && !places[open[0]] && open[0] !== character)
                fitted += open.shift();
            const place = open.shift();
            if (place === undefined || (places[place] && !places[place].test(character)))
                return null;
            fitted += character;
        }
        const isWhole = !open.some(place => places[place]);
        return { text: isWhole ? fitted + open.join("") : fitted, isWhole };
    }

    const cases = {
        __proto__: null,
        ">": text => text.toUpperCase(),
        "<": text => text.toLowerCase(),
        "=": text => text,
    };
    const kinds = { __proto__: null, 9: /\d/, A: /\p{L}/u, X: /[\p{L}\d]/u, "?": /[^]/ };

    // Each place takes the text's next character of its kind, "*" all that is left. The result ends
    // where the text does.
    scope.util.printx = (picture, text) => {
        const left = [...textOf(text)];
        const marks = [...textOf(picture)];
        let result = "";
        let inCase = cases["="];
        while (marks.length) {
            const mark = marks.shift();
            if (cases[mark]) {
                inCase = cases[mark];
            } else if (mark === "*") {
                result += inCase(left.splice(0).join(""));
            } else if (kinds[mark]) {
                while (left.length && !kinds[mark].test(left[0]))
                    left.shift();
                if (!left.length)
                    break;
                result += inCase(left.shift());
            } else {
                result += mark === "\\" ? marks.shift() ?? "" : mark;
            }
        }
        return result;
    };

    Object.assign(scope, {
        AFSpecial_Format(kind) {
            const text = textOf(event.value).trim();
            const fitted = hasOnlyDigitsAndMarks(text, kind) && fit(digitsIn(text), specialMaskOf(kind));
            if (fitted?.isWhole)
                event.value = fitted.text;
        },

        // Whether two values are one for the field's format, or two texts that a page shows.
        AFSpecial_IsSame(areShown, one, other, kind) {
            const shown = text => {
                const fitted = specialMasks[kind] && hasOnlyDigitsAndMarks(text, kind)
                    && fit(digitsIn(text), specialMasks[kind]);
                return fitted?.isWhole ? fitted.text : text;
            };
            return shown(one) === shown(other);
        },

        AFSpecial_Keystroke(kind) {
            const mask = specialMaskOf(kind);
            const text = mergeChange(event).trim();
            const missing = hasOnlyDigitsAndMarks(text, kind) ? placesIn(mask) - digitsIn(text).length : -1;
            if (event.willCommit && text !== "" && missing !== 0)
                refuseValue(`of the form ${mask}`);
            else if (!event.willCommit && event.change !== "" && missing < 0)
                refuseKey();
        },

        AFSpecial_KeystrokeEx(mask) {
            const text = mergeChange(event);
            if (text === "" || textOf(mask) === "")
                return;
            const fitted = fit(text, textOf(mask));
            if (!event.willCommit) {
                if (!fitted && event.change !== "")
                    refuseKey();
            } else if (!fitted?.isWhole) {
                refuseValue(`of the form ${mask}`);
            } else if (fitted.text !== text) {
                event.value = fitted.text;
            }
        },
    });
})
