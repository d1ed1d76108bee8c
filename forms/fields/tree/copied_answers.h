#pragma once

class CPDField;

// For a field that was just made of another one: the answer is that one's, and the new field gets
// its default value. Scripts may delete it meanwhile.
void DropCopiedAnswer(CPDField& field);
