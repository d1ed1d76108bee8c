/*
 * Gives names of XFA elements and attributes fixed numbers, so that code can compare tags without
 * comparing strings. GetXFATagString leads back from a number to its name. The constants fall into
 * three groups by how XFA uses the name, and within each group both names and numbers ascend.
 */
#pragma once

#include "forms/xfa/dom/node.h"

// The result must be the name as XML spells it: saveXDP writes it directly as an attribute name
// for the time stamp and the uuid.
xqString GetXFATagString(XFATag tag);

// The numbers of XFA's element and attribute names, under those names.
namespace XFATags {

// Elements alone
inline constexpr XFATag assist = 24;
// The gaps between the numbers belong to the numbering, so a new constant can't simply take the
// next free one. A changed number would make the constant stand for another name.
inline constexpr XFATag barcode = 28;
inline constexpr XFATag boolean = 36;
inline constexpr XFATag button = 38;
inline constexpr XFATag caption = 46;
inline constexpr XFATag certificate = 48;
inline constexpr XFATag checkButton = 51;
inline constexpr XFATag choiceList = 52;
inline constexpr XFATag color = 53;
inline constexpr XFATag comb = 54;
inline constexpr XFATag date = 88;
inline constexpr XFATag dateTime = 91;
inline constexpr XFATag dateTimeEdit = 92;
inline constexpr XFATag decimal = 97;
inline constexpr XFATag encrypt = 119;
inline constexpr XFATag exData = 134;
inline constexpr XFATag extras = 141;
inline constexpr XFATag fill = 143;
// The underscore is there only because float is a C++ keyword; the element is called float.
inline constexpr XFATag float_ = 147;
inline constexpr XFATag font = 148;
// The element; the attribute hyphenate has a number of its own, 535.
inline constexpr XFATag hyphenation = 160;
inline constexpr XFATag image = 163;
inline constexpr XFATag imageEdit = 164;
inline constexpr XFATag integer = 174;
inline constexpr XFATag margin = 196;
inline constexpr XFATag numericEdit = 219;
inline constexpr XFATag para = 241;
inline constexpr XFATag passwordEdit = 246;
inline constexpr XFATag picture = 255;
inline constexpr XFATag signature = 295;
inline constexpr XFATag speak = 302;
inline constexpr XFATag textEdit = 329;
inline constexpr XFATag time = 331;
inline constexpr XFATag toolTip = 334;
inline constexpr XFATag ui = 345;

// Elements and attributes
inline constexpr XFATag bind = 379;
// A name in this group has one number for both uses, so the tag alone doesn't tell an element from
// an attribute. Code that needs the difference must take it from the node or the call.
inline constexpr XFATag format = 392;
inline constexpr XFATag presence = 406;
inline constexpr XFATag text = 413;
inline constexpr XFATag type = 417;
inline constexpr XFATag typeface = 418;
inline constexpr XFATag validate = 419;
inline constexpr XFATag value = 420;

// Attributes alone
inline constexpr XFATag access = 424;
inline constexpr XFATag allowNeutral = 433;
inline constexpr XFATag aspect = 440;
inline constexpr XFATag baselineShift = 446;
inline constexpr XFATag bottomInset = 455;
inline constexpr XFATag charEncoding = 459;
inline constexpr XFATag checksum = 461;
inline constexpr XFATag dataColumnCount = 478;
inline constexpr XFATag dataLength = 480;
inline constexpr XFATag dataPrep = 483;
inline constexpr XFATag dataRowCount = 484;
inline constexpr XFATag disable = 497;
inline constexpr XFATag endChar = 505;
inline constexpr XFATag errorCorrectionLevel = 507;
inline constexpr XFATag excludeAllCaps = 510;
inline constexpr XFATag excludeInitialCap = 511;
inline constexpr XFATag fontHorizontalScale = 518;
inline constexpr XFATag fontVerticalScale = 519;
inline constexpr XFATag h = 527;
inline constexpr XFATag hAlign = 528;
inline constexpr XFATag hyphenate = 535;
inline constexpr XFATag kerningMode = 547;
// The insets belong to the margin element, while marginLeft and marginRight are attributes of
// para. The names are easily swapped, and the compiler can't notice it, as all are of type XFATag.
inline constexpr XFATag leftInset = 556;
inline constexpr XFATag letterSpacing = 558;
inline constexpr XFATag lineHeight = 559;
inline constexpr XFATag lineThrough = 560;
inline constexpr XFATag marginLeft = 566;
inline constexpr XFATag marginRight = 567;
inline constexpr XFATag match = 569;
inline constexpr XFATag moduleHeight = 584;
inline constexpr XFATag moduleWidth = 586;
inline constexpr XFATag multiLine = 588;
inline constexpr XFATag nullTest = 593;
inline constexpr XFATag open = 598;
// Goes with the element passwordEdit, 246, which is in the first group.
inline constexpr XFATag passwordChar = 613;
inline constexpr XFATag posture = 617;
inline constexpr XFATag priority = 626;
inline constexpr XFATag pushCharacterCount = 629;
inline constexpr XFATag radixOffset = 632;
inline constexpr XFATag remainCharacterCount = 636;
inline constexpr XFATag rightInset = 643;
inline constexpr XFATag size = 661;
inline constexpr XFATag spaceAbove = 667;
inline constexpr XFATag spaceBelow = 668;
inline constexpr XFATag startChar = 671;
inline constexpr XFATag textIndent = 689;
inline constexpr XFATag textLocation = 690;
inline constexpr XFATag topInset = 693;
// Next to underlinePeriod in name and number, but a separate attribute: one tells which lines are
// drawn, the other where they are interrupted.
inline constexpr XFATag underline = 703;
inline constexpr XFATag underlinePeriod = 704;
inline constexpr XFATag vAlign = 714;
inline constexpr XFATag weight = 720;
inline constexpr XFATag wideNarrowRatio = 721;
inline constexpr XFATag wordCharacterCount = 723;

}
