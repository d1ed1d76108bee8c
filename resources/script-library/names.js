// Names for the values of properties.
((scope, library) => {
    "use strict";

    function asRGB([space, ...parts]) {
        if (space === "G")
            return [parts[0], parts[0], parts[0]];
        return space === "CMYK" ? parts.slice(0, 3).map(ink => 1 - Math.min(1, ink + parts[3])) : parts;
    }

    // Fields keep a colour's components in steps of this size.
    const step = 1 / 65536;

    scope.color = {
        transparent: ["T"],
        black: ["G", 0],
        white: ["G", 1],
        dkGray: ["G", 0.25],
        gray: ["G", 0.5],
        ltGray: ["G", 0.75],
        red: ["RGB", 1, 0, 0],
        green: ["RGB", 0, 1, 0],
        blue: ["RGB", 0, 0, 1],
        cyan: ["CMYK", 1, 0, 0, 0],
        magenta: ["CMYK", 0, 1, 0, 0],
        yellow: ["CMYK", 0, 0, 1, 0],

        // Whether they look the same, whatever their colour spaces.
        equal(a, b) {
            if (a[0] === "T" || b[0] === "T")
                return a[0] === b[0];
            const other = asRGB(b);
            return asRGB(a).every((part, i) => Math.abs(part - other[i]) <= 2 * step);
        },
    };

    library.isSameColor = scope.color.equal; // forms often have a variable named `color`

    scope.display = { visible: 0, hidden: 1, noPrint: 2, noView: 3 };
    scope.highlight = { n: "none", i: "invert", p: "push", o: "outline" };
    scope.position = { textOnly: 0, iconOnly: 1, iconTextV: 2, textIconV: 3, iconTextH: 4, textIconH: 5, overlay: 6 };
    scope.style = { ch: "check", cr: "cross", di: "diamond", ci: "circle", st: "star", sq: "square" };
    scope.font = {
        Times: "Times-Roman",
        TimesB: "Times-Bold",
        TimesI: "Times-Italic",
        TimesBI: "Times-BoldItalic",
        Helv: "Helvetica",
        HelvB: "Helvetica-Bold",
        HelvI: "Helvetica-Oblique",
        HelvBI: "Helvetica-BoldOblique",
        Cour: "Courier",
        CourB: "Courier-Bold",
        CourI: "Courier-Oblique",
        CourBI: "Courier-BoldOblique",
        Symbol: "Symbol",
        ZapfD: "ZapfDingbats",
    };
    scope.scaleHow = { proportional: 0, anamorphic: 1 };
    scope.scaleWhen = { always: 0, never: 1, tooBig: 2, tooSmall: 3 };
    scope.cursor = { visible: 0, hidden: 1, delay: 2 };
    scope.zoomtype = {
        none: "NoVary",
        fitP: "FitPage",
        fitW: "FitWidth",
        fitH: "FitHeight",
        fitV: "FitVisibleWidth",
        pref: "Preferred",
        refW: "ReflowWidth",
    };
    scope.border = { s: "solid", d: "dashed", b: "beveled", i: "inset", u: "underline" };

    // The console is where its lines go, and has no window.
    for (const name of ["show", "hide", "clear"])
        scope.console[name] = () => {};

    // The tracker has nothing to set up in the scope.
    scope.InitializeFormsTrackerJS = () => {};
})
