#pragma once

// The typeface of a font that names none, in every grammar.
inline constexpr char xfaDefaultTypeface[] = "Courier";

// The "classId" by which an exObject asks for the player of SWF content.
inline constexpr char xfaSWFPlayerClassId[] = "clsid:D27CDB6E-AE6D-11cf-96B8-444553540000";
// The type of such content, and the name of the text that holds the player's variables.
inline constexpr char xfaSWFMediaType[] = "application/x-swf";
inline constexpr char xfaSWFVariablesName[] = "playerVariables";
