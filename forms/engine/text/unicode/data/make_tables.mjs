// Writes the three tables of this folder. The build doesn't run it: forms break their lines by the
// classes of Unicode 5.0, whatever later versions say. It needs Debian's unicode-data (15.0) and the
// folder of the npm package @unicode/unicode-5.0.0:
//
//     node forms/engine/text/unicode/data/make_tables.mjs node_modules/@unicode/unicode-5.0.0

import { readFileSync, writeFileSync } from "node:fs";
import { resolve } from "node:path";

const codeSpace = 0x110000;
const hex = (value, digits = 4) => "0x" + value.toString(16).toUpperCase().padStart(digits, "0");

// The records of a file of unicode-data, each with the first and last code point it is about.
function* records(file) {
    for (const line of readFileSync("/usr/share/unicode/" + file, "utf8").split("\n")) {
        const fields = line.split("#")[0].split(";").map((field) => field.trim());
        const [first, last = first] = fields[0].split("..").map((digits) => parseInt(digits, 16));
        if (fields.length > 1)
            yield { first, last, fields };
    }
}

// For every code point the place of its value in the list; "|" joins values that count as one.
async function oldProperty(property, values, otherwise = 0) {
    const table = new Uint8Array(codeSpace).fill(otherwise);
    for (const [number, names] of values.split(/\s+/).entries()) {
        for (const name of names === "-" ? [] : names.split("|")) {
            const ranges = await import(resolve(process.argv[2], property, name, "ranges.mjs"));
            for (const { begin, end } of ranges.default)
                table.fill(number, begin, end);
        }
    }
    return table;
}

// The longest runs of one value, but for those of the value that needs no entry.
function runsOf(valueAt, absent) {
    const runs = [];
    for (let c = 0; c < codeSpace; ++c) {
        const [value, run] = [valueAt(c), runs.at(-1)];
        if (run?.value === value && run.last === c - 1)
            run.last = c;
        else if (value !== absent)
            runs.push({ first: c, last: c, value });
    }
    return runs;
}

function write(name, rows, perLine) {
    let text = "// Made by make_tables.mjs.\n";
    for (let i = 0; i < rows.length; i += perLine)
        text += rows.slice(i, i + perLine).map((row) => `{${row.join(", ")}},`).join(" ") + "\n";
    writeFileSync(new URL(name, import.meta.url), text);
    console.log(name, rows.length);
}

const lineBreak = await oldProperty("Line_Break", `Ambiguous Alphabetic Break_Both Break_After
    Break_Before Mandatory_Break|Carriage_Return|Line_Feed|Next_Line Contingent_Break
    Close_Punctuation Combining_Mark Exclamation Glue H2 H3 Hyphen Ideographic Inseparable
    Infix_Numeric JL JT JV Nonstarter Numeric Open_Punctuation Postfix_Numeric Prefix_Numeric
    Quotation Space Break_Symbols Word_Joiner Unknown|Complex_Context|Surrogate ZWSpace`, 29);
const grapheme = await oldProperty("Grapheme_Cluster_Break", "Control CR - Extend L LF LV LVT T V", 2);
const word = await oldProperty("Word_Break",
    "ALetter - ExtendNumLet Format Katakana MidLetter MidNum Numeric", 1);
const bidi = await oldProperty("Bidi_Class", `Arabic_Letter Arabic_Number Paragraph_Separator
    Boundary_Neutral Common_Separator European_Number European_Separator European_Terminator
    Left_To_Right Left_To_Right_Embedding Left_To_Right_Override Nonspacing_Mark Other_Neutral
    Pop_Directional_Format Right_To_Left Right_To_Left_Embedding Right_To_Left_Override
    Segment_Separator White_Space`, 8);
const isMark = await oldProperty("General_Category", "- Mark");
const isTitle = await oldProperty("General_Category", "- Titlecase_Letter");
const isUnassigned = await oldProperty("General_Category", "- Unassigned");
const letterCase = await oldProperty("Binary_Property", "- Lowercase - Uppercase");
const isIgnorable = await oldProperty("Binary_Property",
    "- Noncharacter_Code_Point|Default_Ignorable_Code_Point");
const isMirrored = await oldProperty("Binary_Property", "- Bidi_Mirrored");
for (const c of [0x2018, 0x2019, 0x201C, 0x201D, 0x301D, 0x301E])
    isMirrored[c] = 1;

// Widths are the newer ones, but for the symbols that became wide when they became emoji.
const [neutral, wide] = [3, 5];
const width = new Uint8Array(codeSpace).fill(neutral);
for (const { first, last, fields } of records("EastAsianWidth.txt"))
    width.fill(["A", "F", "H", "N", "Na", "W"].indexOf(fields[1]), first, last + 1);
for (const { first, last, fields } of records("emoji/emoji-data.txt")) {
    if (fields[1] === "Emoji_Presentation")
        width.fill(neutral, first, last + 1);
}

const isIn = (c, ...ranges) => ranges.some(([first, last]) => c >= first && c <= last);
const pack = (lineBreak, width, grapheme, word, bidi) =>
    lineBreak | width << 5 | grapheme << 8 | word << 12 | bidi << 18;

function wordOfUnassigned(c) {
    if (isIgnorable[c])
        return pack(1, neutral, 2, 1, 3);
    if (isIn(c, [0x590, 0x5FF], [0x7C0, 0x8FF], [0xFB1D, 0xFB4F], [0x10800, 0x10FFF]))
        return pack(1, neutral, 2, 1, 14);
    if (isIn(c, [0x600, 0x7BF], [0xFB50, 0xFDCF], [0xFDF0, 0xFDFF], [0xFE70, 0xFEFE]))
        return pack(1, neutral, 2, 1, 0);
    return isIn(c, [0x20000, 0x3FFFD]) ? pack(1, wide, 2, 1, 8) : null;
}

const wordOf = (c) => isUnassigned[c] ? wordOfUnassigned(c)
    : pack(lineBreak[c], width[c], grapheme[c], word[c], bidi[c]) | isMark[c] << 15
        | (isTitle[c] ? 2 : letterCase[c]) << 16 | isMirrored[c] << 23;
write("char_properties.inc",
    runsOf(wordOf, null).map((run) => [hex(run.first), hex(run.last), hex(run.value, 6)]), 3);

const arabicForms = [0xFC5B, 0xFC5C, 0xFC5D, 0xFC90, 0xFCD9, 0xFCF2, 0xFCF3, 0xFCF4, 0xFD3C, 0xFD3D,
    0xFE71, 0xFE77, 0xFE79, 0xFE7B, 0xFE7D, 0xFE7F];
const combiningClass = new Uint8Array(codeSpace);
const decompositions = [];
for (const { first: c, fields } of records("UnicodeData.txt")) {
    if (isUnassigned[c])
        continue;
    combiningClass[c] = Number(fields[3]);
    const parts = fields[5].replace(/<.*> /, "").split(" ").map((digits) => parseInt(digits, 16));
    const isCanonicalPair = !fields[5].startsWith("<") && parts.length === 2;
    if ((isCanonicalPair && !isMark[parts[0]]) || arabicForms.includes(c))
        decompositions.push([hex(c), `{${parts.map((part) => hex(part)).join(", ")}}`]);
}
write("decompositions.inc", decompositions, 3);
write("combining_classes.inc",
    runsOf((c) => combiningClass[c], 0).map((run) => [hex(run.first), hex(run.last), run.value]), 4);
