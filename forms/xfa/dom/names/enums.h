/*
 * Gives each set of keywords an enumeration of its own, so that C++ keeps them apart, while the
 * bare number still tells both the type and the keyword. The upper half less one is the type and
 * the lower half the index: XFAUnit::mm is 0x3C0003, which is type 59 and index 3. No value is 0,
 * as the first type begins at 0x10000. Only the first value of a type is written out and the
 * others count up from it, so a keyword put in the middle renumbers those behind it.
 */
#pragma once

#include <cstdint>

// The values of XFA's enumerated attributes. A value's number is (type + 1) << 16 | index; keywords
// that C++ keeps for itself end in an underscore. enum_table.inc has them as files spell them.

// clang-format off
enum class XFAAccess : std::uint32_t { protected_ = 0x10000, open, readOnly, nonInteractive };
// The indices go row by row, three to a row, so index / 3 is the row and index % 3 the column:
// middleRight is 5, row 1 and column 2.
enum class XFAAnchorType : std::uint32_t {
    topLeft = 0x20000, topCenter, topRight, middleLeft, middleCenter, middleRight, bottomLeft,
    bottomCenter, bottomRight
};
enum class XFAAttributeHandling : std::uint32_t { ignore = 0x30000, delegate, preserve };
// Neither value is 0, so a cast to bool gives true for off as well. Compare with on instead.
enum class XFAFlag : std::uint32_t { off = 0x40000, on };
enum class XFACap : std::uint32_t { butt = 0x50000, round, square };
// These name ASCII control characters but don't hold their codes: LF is 0x60001, not 10.
enum class XFAControlCodeName : std::uint32_t { ESC = 0x60000, LF, CR, FF };
enum class XFACacheLocation : std::uint32_t { memory = 0x70000, file };
enum class XFADestOp : std::uint32_t { append = 0x80000, set };
// Underscores stand where a C++ name can't have a hyphen. The index isn't the part number of ISO
// 8859, as parts 3 and 4 are absent: ISO_8859_5 has index 2, and UTF_8 is 0x9000C.
enum class XFACharEncoding : std::uint32_t {
    ISO_8859_1 = 0x90000, ISO_8859_2, ISO_8859_5, ISO_8859_6, ISO_8859_7, ISO_8859_8, ISO_8859_9,
    Shift_JIS, KSC_5601, BIG_5, HKSCS_BIG5, GBK, UTF_8, UTF_16, UCS_2, none, fontSpecific, IBM850,
    GB18030, JIS2004
};
// A C++ name can't begin with a digit, hence the prefix. The value isn't the key length: bits128
// is 0xA0001.
enum class XFAEncryptionLevel : std::uint32_t { bits40 = 0xA0000, bits128 };
// The order isn't one of severity, since ignore stands between fatal and warning. Test for the
// value itself, not with less or greater.
enum class XFAErrorHandling : std::uint32_t { fatal = 0xB0000, ignore, warning };
// XFAOverline and XFAUnderline have the same keywords in the same order, but different numbers:
// double_ is 0xC0002 here, 0xE0002 for the overline and 0x120002 for the underline.
enum class XFALineThrough : std::uint32_t { none = 0xC0000, single, double_ };
enum class XFALineThroughPeriod : std::uint32_t { all = 0xD0000, word };
enum class XFAOverline : std::uint32_t { none = 0xE0000, single, double_ };
enum class XFAOverlinePeriod : std::uint32_t { all = 0xF0000, word };
enum class XFAPitch : std::uint32_t { fixed = 0x100000, variable };
// Index 0 is italic here, whereas in XFAWeight it is normal, so index 0 can't be taken for the
// plain style.
enum class XFAPosture : std::uint32_t { italic = 0x110000, normal };
enum class XFAUnderline : std::uint32_t { none = 0x120000, single, double_ };
enum class XFAUnderlinePeriod : std::uint32_t { all = 0x130000, word };
enum class XFAWeight : std::uint32_t { normal = 0x140000, bold };
enum class XFAFraction : std::uint32_t { round = 0x150000, trunc };
enum class XFAHAlign : std::uint32_t { left = 0x160000, center, right, justify, justifyAll, radix };
enum class XFAHand : std::uint32_t { left = 0x170000, right, even };
enum class XFAIfEmpty : std::uint32_t { ignore = 0x180000, remove, dataGroup, dataValue };
enum class XFAOnlyNone : std::uint32_t { none = 0x190000 };
enum class XFAJoin : std::uint32_t { round = 0x1A0000, square };
enum class XFALayoutStrategy : std::uint32_t {
    lrTb = 0x1B0000, rlTb, tb, position, table, row, rlRow
};
enum class XFALinearType : std::uint32_t { toRight = 0x1C0000, toBottom, toLeft, toTop };
enum class XFACrOrder : std::uint32_t { itc = 0x1D0000, itccr, crcr, cr };
// The first four keywords have the same indices as in XFAOutputTo, which has no stderror or
// system.
enum class XFALogTo : std::uint32_t { uri = 0x1E0000, memory, stdout, null, stderror, system };
// `onceUnconsumed` has no keyword: only data binding makes it.
enum class XFAMatch : std::uint32_t { none = 0x1F0000, once, global, dataRef, onceUnconsumed };
// The values rise with the severity, so two of them can be compared by size. XFASeverity puts
// ignore in front, which makes each index there one higher: error is 3 here and 4 there.
enum class XFAThreshold : std::uint32_t { trace = 0x200000, information, warning, error };
enum class XFALogMode : std::uint32_t { append = 0x210000, overwrite };
enum class XFADataPresence : std::uint32_t {
    ignore = 0x220000, dissolve, preserve, dissolveStructure
};
enum class XFAOpen : std::uint32_t { userControl = 0x230000, onEntry, always, multiSelect };
enum class XFATraverseOperation : std::uint32_t {
    up = 0x240000, down, left, right, back, first, next
};
enum class XFADataOrder : std::uint32_t { document = 0x250000, dataValuesFirst };
enum class XFAOrientation : std::uint32_t { portrait = 0x260000, landscape };
enum class XFAOutputTo : std::uint32_t { uri = 0x270000, memory, stdout, null };
// The first three indices agree with those of XFATestLevel, and ignore is added behind them.
enum class XFAOverride : std::uint32_t { disabled = 0x280000, warning, error, ignore };
enum class XFAPatternType : std::uint32_t {
    horizontal = 0x290000, vertical, crossHatch, diagonalLeft, diagonalRight, crossDiagonal
};
// Three different values are not visible, so a test for hidden alone misses invisible and
// inactive.
enum class XFAPresence : std::uint32_t { visible = 0x2A0000, invisible, hidden, inactive };
enum class XFARadialType : std::uint32_t { toCenter = 0x2B0000, toEdge };
enum class XFASubformSetRelation : std::uint32_t { ordered = 0x2C0000, unordered, choice };
enum class XFAScriptModel : std::uint32_t { XFA = 0x2D0000, none };
enum class XFAFontSupport : std::uint32_t { implicitLink = 0x2E0000, embed, embedSubset };
enum class XFASeverity : std::uint32_t { ignore = 0x2F0000, trace, information, warning, error };
enum class XFAShape : std::uint32_t { square = 0x300000, round };
enum class XFASlope : std::uint32_t { rising = 0x310000, falling };
enum class XFADirection : std::uint32_t { horizontal = 0x320000, vertical, none };
enum class XFAStroke : std::uint32_t {
    solid = 0x330000, dashed, dotted, lowered, raised, etched, embossed, dashDot, dashDotDot
};
enum class XFAStyleType : std::uint32_t { bitPattern = 0x340000 };
// Index 0 is auto_ here and none in XFAKeepWith. In both, contentArea is 1 and pageArea is 2.
enum class XFABreakTarget : std::uint32_t {
    auto_ = 0x350000, contentArea, pageArea, pageEven, pageOdd
};
enum class XFAKeepWith : std::uint32_t { none = 0x360000, contentArea, pageArea };
enum class XFAOutputType : std::uint32_t { html = 0x370000, fdf, xml, pdf };
enum class XFATestLevel : std::uint32_t { disabled = 0x380000, warning, error };
enum class XFATransferEncoding : std::uint32_t { none = 0x390000, base64, package };
enum class XFATrayIn : std::uint32_t { auto_ = 0x3A0000, delegate, pageFront };
enum class XFATrayOut : std::uint32_t { auto_ = 0x3B0000, delegate };
// The numbers only tell the units apart. They are no conversion factors and don't go by size.
enum class XFAUnit : std::uint32_t { pt = 0x3C0000, in, cm, mm, mp, pc };
enum class XFAUnsigner : std::uint32_t { any = 0x3D0000, signer };
enum class XFAVAlign : std::uint32_t { top = 0x3E0000, middle, bottom };
enum class XFAWhitespace : std::uint32_t { trim = 0x3F0000, rtrim, ltrim, normalize, preserve };
enum class XFAPlacement : std::uint32_t { top = 0x400000, right, bottom, left, inline_ };
enum class XFAPageFit : std::uint32_t { none = 0x410000, pageFit };
enum class XFASourceKind : std::uint32_t { ado = 0x420000, http };
enum class XFACommandType : std::uint32_t { unknown = 0x430000, text, table, storedProc };
enum class XFACursorType : std::uint32_t {
    unspecified = 0x440000, forwardOnly, keyset, dynamic, static_
};
enum class XFACursorLocation : std::uint32_t { client = 0x450000, server };
enum class XFALockType : std::uint32_t {
    unspecified = 0x460000, readOnly, pessimistic, optimistic, batchOptimistic
};
enum class XFAIncrementalLoad : std::uint32_t { none = 0x470000, forwardOnly };
enum class XFABofAction : std::uint32_t { moveFirst = 0x480000, stayBOF };
enum class XFAEofAction : std::uint32_t { moveLast = 0x490000, stayEOF, addNew };
enum class XFANodeType : std::uint32_t { attribute = 0x4A0000, element };
// XFAActivityCode names many of the same events with other numbers: initialize has index 0 here
// and is 4 there, and enter has 1 here and is 24 there. Going from one to the other takes a
// mapping by name, not a cast or a fixed offset.
enum class XFAActivity : std::uint32_t {
    initialize = 0x4B0000, enter, exit, mouseEnter, mouseExit, change, click, preSave, postSave,
    prePrint, postPrint, ready, docReady, docClose, mouseUp, mouseDown, full, preSubmit, preExecute,
    postExecute, preOpen, indexChange, preSign, postSign, postSubmit, postOpen, validationState
};
enum class XFASubmitFormat : std::uint32_t { xfd = 0x4C0000, xdp, formdata, xml, pdf, urlencoded };
enum class XFANullType : std::uint32_t { xsi = 0x4D0000, exclude, empty };
enum class XFAAspect : std::uint32_t { none = 0x4E0000, fit, actual, width, height };
enum class XFAOutputFormat : std::uint32_t { native = 0x4F0000, xdp, mergedXDP };
enum class XFACalendarName : std::uint32_t { gregorian = 0x500000 };
// Runs from the fullest pattern to the shortest.
enum class XFAPatternName : std::uint32_t { full = 0x510000, long_, med, short_ };
enum class XFANumberPatternName : std::uint32_t { numeric = 0x520000, currency, percent };
// Here percent has index 2, as it has in XFANumberPatternName, so the index alone can't tell the
// symbol 0x530002 from the pattern 0x520002.
enum class XFANumberSymbolName : std::uint32_t {
    decimal = 0x530000, grouping, percent, minus, zero
};
// The keyword decimal has index 2 here but index 0 in XFANumberSymbolName.
enum class XFACurrencySymbolName : std::uint32_t { symbol = 0x540000, isoname, decimal };
// Index 1 is odd here but even in XFAOddOrEven, which has no none in front. An index carried from
// one to the other would turn the meaning round.
enum class XFAParity : std::uint32_t { none = 0x550000, odd, even };
enum class XFATextLocation : std::uint32_t {
    none = 0x560000, above, below, aboveEmbedded, belowEmbedded
};
// Index 0 is auto_, so the absence of a checksum is none with index 1, unlike the types that begin
// with none.
enum class XFAChecksum : std::uint32_t {
    auto_ = 0x570000, none, oneMod10, twoMod10, oneMod10OneMod11
};
enum class XFASignatureType : std::uint32_t { PDF1_3 = 0x580000, PDF1_6 };
enum class XFAOpenOrClose : std::uint32_t { open = 0x590000, close };
enum class XFABarcodeSupport : std::uint32_t { none = 0x5A0000, hardware, software };
enum class XFAScope : std::uint32_t { name = 0x5B0000, none };
enum class XFAPresentLayout : std::uint32_t { paginate = 0x5C0000, panel };
// XFARunScripts has these three with the same indices and adds none as its fourth.
enum class XFARunAt : std::uint32_t { client = 0x5D0000, server, both };
enum class XFASpeakPriority : std::uint32_t { custom = 0x5E0000, toolTip, caption, name };
enum class XFAUsage : std::uint32_t { exportOnly = 0x5F0000, importOnly, exportAndImport };
enum class XFAExecuteType : std::uint32_t { import = 0x600000, remerge };
enum class XFAImageEditData : std::uint32_t { link = 0x610000, embed };
enum class XFADataPrep : std::uint32_t { none = 0x620000, flateCompress };
enum class XFASignOperation : std::uint32_t { sign = 0x630000, verify, clear };
// XFAAddRevocationInfo begins with the same two keywords and adds none behind them.
enum class XFASeedValueType : std::uint32_t { required = 0x640000, optional };
enum class XFACommitOn : std::uint32_t { exit = 0x650000, select };
enum class XFADynamicRender : std::uint32_t { forbidden = 0x660000, required };
enum class XFABatchFormat : std::uint32_t { none = 0x670000, zip, zipCompress, concat };
enum class XFARenderPolicy : std::uint32_t { server = 0x680000, client };
// Index 0 stands for no particular script, and the named ones follow from 1 to 12, so Vietnamese
// is 0x69000C.
enum class XFAWritingScript : std::uint32_t {
    any = 0x690000, Roman, EastEuropeanRoman, Greek, Cyrillic, Japanese, TraditionalChinese,
    SimplifiedChinese, Korean, Arabic, Hebrew, Thai, Vietnamese
};
enum class XFANormalOrCustom : std::uint32_t { normal = 0x6A0000, custom };
enum class XFARunScripts : std::uint32_t { client = 0x6B0000, server, both, none };
enum class XFAManifestAction : std::uint32_t { include = 0x6C0000, exclude, all };
enum class XFAMDPSignatureType : std::uint32_t { filler = 0x6D0000, author };
enum class XFAMDPPermissions : std::uint32_t {
    noChanges = 0x6E0000, fillAndSign, fillSignAndAnnotate
};
enum class XFAPageSetRelation : std::uint32_t {
    orderedOccurrence = 0x6F0000, simplexPaginated, duplexPaginated
};
// The catch-all any comes last here, with index 4, as it does in the two types that follow, where
// it has index 2.
enum class XFAPagePosition : std::uint32_t { first = 0x700000, last, rest, only, any };
enum class XFAOddOrEven : std::uint32_t { odd = 0x710000, even, any };
enum class XFABlankOrNotBlank : std::uint32_t { blank = 0x720000, notBlank, any };
// Here on comes before off, the other way round than in XFAFlag, and each is one index behind its
// place in XFAStaple.
enum class XFAScrollPolicy : std::uint32_t { auto_ = 0x730000, on, off };
enum class XFABaseProfile : std::uint32_t { full = 0x740000, interactiveForms };
// The short edge comes first here and the long edge first in XFAPagination, so index 1 means
// opposite edges in the two.
enum class XFADuplexOption : std::uint32_t {
    simplex = 0x750000, duplexFlipShortEdge, duplexFlipLongEdge
};
enum class XFAMark : std::uint32_t {
    check = 0x760000, circle, cross, diamond, square, star, default_
};
enum class XFAHighlight : std::uint32_t { none = 0x770000, inverted, push, outline };
enum class XFARestoreState : std::uint32_t { manual = 0x780000, auto_ };
enum class XFAPagination : std::uint32_t { simplex = 0x790000, duplexLongEdge, duplexShortEdge };
enum class XFAJog : std::uint32_t { usePrinterSetting = 0x7A0000, none, pageSet };
enum class XFAAddRevocationInfo : std::uint32_t { required = 0x7B0000, optional, none };
enum class XFAUPSMode : std::uint32_t {
    usCarrier = 0x7C0000, internationalCarrier, standardSymbol, secureSymbol
};
// Decides in XFAModelImpl::judgeVersion what a feature newer than the model does: update lets a
// reported use raise the model's version, while maintain refuses the feature.
enum class XFASourceBelow : std::uint32_t { update = 0x7D0000, maintain };
// For versions above the highest one: error makes takeVersionOf throw and judgeVersion answer
// fatal, while warn lets the packet load with an entry in the error list.
enum class XFASourceAbove : std::uint32_t { warn = 0x7E0000, error };
// Counts only when a target version is set. A feature too new for that target passes under update,
// is refused under warn and is fatal under error.
enum class XFAOutputBelow : std::uint32_t { update = 0x7F0000, warn, error };
enum class XFAMacroScope : std::uint32_t { imageOnly = 0x800000, document };
enum class XFAStaple : std::uint32_t { on = 0x810000, off, usePrinterSetting };
enum class XFAConformance : std::uint32_t { A = 0x820000, B };
enum class XFAOverprint : std::uint32_t { none = 0x830000, draws, fields, drawsAndFields };
enum class XFAGenericFamily : std::uint32_t {
    sansSerif = 0x840000, serif, cursive, fantasy, monospace, unknown
};
enum class XFAKerningMode : std::uint32_t { none = 0x850000, pair };
enum class XFAPicker : std::uint32_t { none = 0x860000, host };
// Both forceDuplex, which names no edge, and the two values that name one are separate, so a test
// for duplex has to cover indices 2 to 4.
enum class XFAPaginationOverride : std::uint32_t {
    none = 0x870000, forceSimplex, forceDuplex, forceDuplexLongEdge, forceDuplexShortEdge
};
enum class XFAValidationMessaging : std::uint32_t {
    noMessages = 0x880000, firstMessageOnly, allMessagesIndividually, allMessagesTogether
};
enum class XFAListen : std::uint32_t { refOnly = 0x890000, refAndDescendents };
enum class XFAPrintScaling : std::uint32_t { noScaling = 0x8A0000, appDefault };
enum class XFADuplexImposition : std::uint32_t { longEdge = 0x8B0000, shortEdge };
enum class XFAMergeMode : std::uint32_t { consumeData = 0x8C0000, matchTemplate };
enum class XFAEncryptOperation : std::uint32_t { encrypt = 0x8D0000, decrypt };
// The capitals belong to the names, so Enable and Disable differ in style from delegate. As this
// is the last type, a further one would begin at 0x8F0000 by the same rule.
enum class XFAViewerSwitch : std::uint32_t { Enable = 0x8E0000, Disable, delegate };
// clang-format on
