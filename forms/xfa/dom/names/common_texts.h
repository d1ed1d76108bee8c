#pragma once

// Of a font that names none, in every grammar.
inline constexpr char xfaDefaultTypeface[] = "Courier";

// The "classId" by which an exObject asks for the player of SWF content.
inline constexpr char xfaSWFPlayerClassId[] = "clsid:7B1E4C52-93A6-4F0D-8C27-5D60E9A1B3F4";
// The type of such content, and the name of the text that holds the player's variables.
inline constexpr char xfaSWFMediaType[] = "application/x-swf";
inline constexpr char xfaSWFVariablesName[] = "playerVariables";
