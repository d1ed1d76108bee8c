// Dates and times in fields. A picture says in which order their parts are read; what stands between
// the parts doesn't matter.
((scope, library, locale) => {
    "use strict";
    const { refuseValue, textOf } = library;
    const { Date, util } = scope;
    const { construct } = Reflect;
    const { random } = Math;

    // What a form makes of the present time would be something else tomorrow, and so would what it
    // leaves to chance. The viewer asks by this whether a script has read the clock, or drawn a number.
    let clockReads = 0;
    scope.AFClockReads = () => clockReads;
    // What it calculates for an answer is of the day of that answer.
    let ahead = 0;
    scope.AFSetClockAhead = seconds => {
        ahead = 1000 * seconds;
    };
    const now = () => Date.now() + ahead;
    scope.Date = Date.prototype.constructor = new Proxy(Date, {
        apply(date) {
            ++clockReads;
            return String(new date(now()));
        },
        construct(date, given, made) {
            clockReads += given.length === 0;
            return construct(date, given.length === 0 ? [now()] : given, made);
        },
        get(date, name) {
            clockReads += name === "now";
            return name === "now" ? now : date[name];
        },
    });
    Math.random = () => {
        ++clockReads;
        return random();
    };

    const datePictures = ["m/d", "m/d/yy", "mm/dd/yy", "mm/yy", "d-mmm", "d-mmm-yy", "dd-mmm-yy", "yy-mm-dd",
        "mmm-yy", "mmmm-yy", "mmm d, yyyy", "mmmm d, yyyy", "m/d/yy h:MM tt", "m/d/yy HH:MM"];
    const timePictures = ["HH:MM", "h:MM tt", "HH:MM:ss", "h:MM:ss tt"];
    // In English, German and French, without accents.
    const months = ["january januar janvier", "february februar fevrier", "march marz mars", "april avril",
        "may mai", "june juni juin", "july juli juillet", "august aout", "september septembre",
        "october oktober octobre", "november novembre", "december dezember decembre"]
        .map(names => names.split(" "));
    const weekdays = ["sunday sonntag dimanche", "monday montag lundi", "tuesday dienstag mardi",
        "wednesday mittwoch mercredi", "thursday donnerstag jeudi", "friday freitag vendredi",
        "saturday samstag samedi"].map(names => names.split(" "));
    const partNames = { y: "year", m: "month", d: "day", H: "hour", h: "hour", M: "minute", s: "second" };
    const timeParts = ["hour", "minute", "second"];
    const isTime = part => timeParts.includes(part?.name);
    const dateParts = (...names) => names.map(name => ({ name, width: name === "year" ? 4 : 2 }));

    // The numbers that the picture shows, in order, each with the digits it takes when they run together.
    function partsOf(picture) {
        const runs = picture.replace(/\\./g, " ").match(/y+|m+|d+|H+|h+|M+|s+/g) ?? [];
        return runs.filter(run => !/^ddd/.test(run))
            .map(run => ({ name: partNames[run[0]], width: /^yyy/.test(run) ? 4 : 2 }));
    }

    // -1 also for a beginning that several have, such as that of "juin" and "juillet".
    function indexAmong(names, word) {
        const found = names.flatMap((each, i) => (each.some(name => name.startsWith(word)) ? [i] : []));
        return word.length < 3 || found.length !== 1 ? -1 : found[0];
    }

    const withoutAccents = text => text.normalize("NFD").replace(/\p{M}/gu, "").toLowerCase();

    // A month's name and the half of the day; null for a word that has no place in a date.
    function readWords(text, picture) {
        const found = {};
        const literal = withoutAccents(picture.replace(/\\/g, ""));
        for (const word of withoutAccents(text).replace(/\b([ap])\.m\b/g, "$1m").match(/[a-z]+/g) ?? []) {
            if (indexAmong(months, word) >= 0 && !found.month)
                found.month = indexAmong(months, word) + 1;
            else if (/^[ap]m?$/.test(word))
                found.half = word[0];
            else if (indexAmong(weekdays, word) < 0 && !/^(st|nd|rd|th|t|er)$/.test(word) && !literal.includes(word))
                return null;
        }
        return found;
    }

    // The parts in the order in which the text has them, which need not be that of the picture.
    function inOrderOf(text, parts, picture, namesMonth) {
        if (isTime(parts[0]))
            return parts;
        const showsDay = parts.some(part => part.name === "day");
        const showsMonth = namesMonth || parts.some(part => part.name === "month");
        const times = parts.filter(isTime);
        // A year of four digits in front is the international order, whatever the picture.
        if (/^\s*\d{4}-\d\d?-\d\d?(?!\d)/.test(text))
            return [...dateParts("year", "month", "day"), ...times];
        // A whole date also stands where only its month or weekday is shown: scripts copy it there.
        const isPartial = !(showsDay && showsMonth);
        if (namesMonth) {
            // "3-Apr-24" ends with its year, also where a year of digits alone is shown first: yyyy-mm-dd.
            const hasYearLast = isPartial || (parts[0].name === "year" && !/mmm/.test(picture));
            return hasYearLast && /^\D*\d\d?\D+\d/.test(text) ? [...dateParts("day", "year"), ...times] : parts;
        }
        const [, first, mark, second, year] = /^\s*(\d\d?)\s*([./-])\s*(\d\d?)(?!\d)(\s*\2\s*\d*)?/.exec(text) ?? [];
        if (!mark || (isPartial && !year))
            return parts;
        // Nobody writes a year with one digit: "3/4/24".
        const hasYearLast = /\d{4}/.test(year) || (year && first.length === 1);
        const hasNoOrder = isPartial || (parts[0].name === "year" && hasYearLast);
        // With points between them, the day comes before the month, unless the picture has points itself: "1.2.24".
        const isDayFirst = mark === "." ? hasNoOrder || !/\b(mm?|dd?)\s*\.\s*(mm?|dd?)\b/.test(picture)
            : hasNoOrder && (first > 12 || (second <= 12 && !locale.endsWith("_US")));
        if (isDayFirst)
            return [...dateParts("day", "month", "year"), ...times];
        return hasNoOrder ? [...dateParts("month", "day", "year"), ...times] : parts;
    }

    // Before the first year of each: years of emperors are read as those of this calendar.
    const eras = { 明治: 1867, 大正: 1911, 昭和: 1925, 平成: 1988, 令和: 2018 };
    const withCommonYear = text => text.replace(/(明治|大正|昭和|平成|令和)\s*(元|\d{1,2})(?!\d)/,
        (all, era, year) => eras[era] + (year === "元" ? 1 : Number(year)));

    // The digits of each part; null when some are left over.
    function readNumbers(text, parts) {
        const runs = text.match(/\d+/g) ?? [];
        const digits = {};
        let runOn = false; // from the part before
        parts.forEach(({ name, width }, i) => {
            const run = runs.shift();
            // Who has written a separator between two parts doesn't run the next ones together: "12/2024".
            const isFirst = i === 0 || (timeParts.includes(name) && !isTime(parts[i - 1])) || runOn;
            // "May 2026" names no day.
            const isYear = run?.length === 4 && (name === "year" || (i === 0 && name === "day" && parts[1]?.name === "year"));
            const runsOn = isFirst && !isYear && run?.length > width && runs.length < parts.length - 1 - i;
            runOn = runsOn;
            if (runsOn) {
                const taken = timeParts.includes(name) ? width - run.length % 2 : width; // 930 is 9:30
                runs.unshift(run.slice(taken));
                digits[name] = run.slice(0, taken);
            } else if (run) {
                digits[name] = run;
            }
        });
        // Seconds and a year may be given although they aren't shown.
        if (runs.length === 1 && digits.minute && !digits.second)
            digits.second = runs.shift();
        else if (runs.length === 1 && digits.day && !digits.year)
            digits.year = runs.shift();
        return runs.length ? null : digits;
    }

    function parseDate(text, picture) {
        [text, picture] = [withCommonYear(textOf(text)), textOf(picture)];
        const parts = partsOf(picture);
        const shows = name => parts.some(part => part.name === name);
        if (parts[0]?.name === "hour" && /^\s*\d+[.,]\d\s*$/.test(text))
            return null; // is "8,5" half past eight?
        const words = readWords(text, picture);
        const numbers = words && parts.filter(part => !(words.month && part.name === "month"));
        const digits = words && readNumbers(text, inOrderOf(text, numbers, picture, Boolean(words.month)));
        if (!digits || !(words.month || Object.keys(digits).length))
            return null;
        const hasDate = shows("year") || shows("month") || shows("day");
        if ((shows("month") && !words.month && !digits.month) || (shows("day") && !digits.day)
            || (!hasDate && words.month && !digits.day) || digits.year?.length === 3 || digits.year?.length > 4
            || /^0\d{3}/.test(digits.year))
            return null;

        const today = new Date();
        let year = Number(digits.year ?? today.getFullYear());
        // People are born on 5.7.40, passports expire on 5.7.36, and cards and loans end in 06/40.
        if (digits.year?.length <= 2)
            year += year < (shows("day") ? 40 : 50) ? 2000 : 1900;
        const month = words.month ?? Number(digits.month ?? (shows("year") ? 1 : today.getMonth() + 1));
        const day = Number(digits.day ?? (hasDate ? 1 : today.getDate()));
        let [hour, minute, second] = timeParts.map(name => Number(digits[name] ?? 0));
        if (hour > (words.half === "a" ? 12 : 23) || minute > 59 || second > 59)
            return null;
        if (words.half)
            hour = hour % 12 + (words.half === "p" ? 12 : 0);

        const date = new Date(2000, 0, 1, 12);
        date.setFullYear(year, month - 1, day);
        if (date.getMonth() !== month - 1 || date.getDate() !== day)
            return null;
        date.setHours(hour, minute, second);
        return date;
    }

    // Scripts take a date apart as the page shows it, so it is stored in the picture's form, with the year
    // that it was given or got today. What this form would lose, such as seconds, keeps the text as typed.
    function writeAsShown(text, picture, date) {
        const withWholeYear = picture.replace(/(?<!y)yy(?!y)/, "yyyy");
        const written = [picture, withWholeYear].map(form => util.printd(form, date));
        // Scripts calculate with a year or a day that stands alone: "8", and not "08".
        if (partsOf(picture).length === 1 && !Number.isNaN(Number(written[0])))
            return Number.isNaN(Number(text)) ? String(Number(written[0])) : text;
        return written.find(form => parseDate(form, picture)?.getTime() === date.getTime())
            ?? (Number.isNaN(Number(text)) ? text : written[0]);
    }

    // Cells end a text where they do: of "01.02.2024", eight cells hold a date in 2020.
    function mayBeCut(text, picture, field) {
        return field?.type === "text" && field.comb && field.charLimit === text.length && picture.includes("yyyy")
            && !/\d{4}/.test(text);
    }

    // As other programs write it: "DD.MM.YYYY". An M behind hours stands for minutes.
    const withSmallDate = picture => (/[DY]/.test(picture) && !/[dmy]/.test(picture)
        ? picture.replace(/[DY]|(?<!M|[Hh]\W?)M+/g, part => part.toLowerCase()) : picture);

    function define(kind, pictures, noun) {
        const pictureOf = given => (/^\d+$/.test(given) ? pictures[given] ?? pictures[0] : withSmallDate(textOf(given)));
        // However both are written. The viewer asks for it.
        scope[`AF${kind}_IsSame`] = (areShown, one, other, given) => {
            const [first, second] = [one, other].map(text => parseDate(text, pictureOf(given)));
            return Boolean(first && second) && first.getTime() === second.getTime();
        };
        scope[`AF${kind}_Format`] = scope[`AF${kind}_FormatEx`] = given => {
            const date = parseDate(event.value, pictureOf(given));
            if (date) // what can't be read is shown as it is
                event.value = util.printd(pictureOf(given), date);
        };
        scope[`AF${kind}_Keystroke`] = scope[`AF${kind}_KeystrokeEx`] = given => {
            const text = textOf(event.value);
            if (!event.willCommit)
                return;
            if (text.trim() === "") { // or a blank would fill in a required field
                event.value = "";
                return;
            }
            const picture = pictureOf(given);
            const date = mayBeCut(text, picture, event.target) ? null : parseDate(text, picture);
            const stored = date && writeAsShown(text, picture, date);
            if (!date)
                refuseValue(`${noun} of the form ${picture}`);
            else if (stored !== text)
                event.value = stored;
        };
    }

    define("Date", datePictures, "a date");
    define("Time", timePictures, "a time");
    scope.AFParseDateEx = parseDate;
    scope.AFParseTime = text => parseDate(text, "HH:MM:ss");
    // Of a date without separators, a number has lost the first zero: 1022024.
    util.scand = (picture, text) => {
        const isWhole = typeof text === "number" && /^(yyyy|yy|mm|dd|HH|MM|ss){2,}$/.test(picture);
        return parseDate(isWhole ? String(text).padStart(picture.length, "0") : text, picture);
    };
})
