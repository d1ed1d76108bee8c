#pragma once

struct CollectedFiles;

// What viewers and other programs have left out of the data of XFA forms, or left as it was: the
// form that has such data calculates it, and reads what people have typed into FDF. Where several
// may be it and calculate otherwise, their totals stay, and are named.
void CompleteXFADataRows(CollectedFiles& collected);
