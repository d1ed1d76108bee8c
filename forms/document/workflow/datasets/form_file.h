#pragma once

#include "forms/host/files/path.h"
#include "forms/util/pdf/document_ids.h"
#include "pellumo/api/types.h"

#include <vector>

class DocFormState;
class FieldAdaptor;

// How a document is saved in its file: what has changed is appended, so that signatures stay good,
// or all is written anew without what nobody refers to.
inline constexpr std::uint16_t appendChanges = 0, writeAnew = 0x21;

// The document of a file: the one that a window shows, or else one that is open as long as this
// lives. Raises what keeps the file from opening. The person is asked for a password.
class FormFile {
public:
    explicit FormFile(const CAS::Path& path);
    // Takes the document over, unless a window shows it.
    explicit FormFile(PDDoc document);
    ~FormFile();
    FormFile(const FormFile&) = delete;
    FormFile& operator=(const FormFile&) = delete;

    PDDoc get() const { return document_; }
    ViewDoc view() const { return view_; } // null when no window shows it
    PDDoc release(); // it stays open

private:
    PDDoc document_ = nullptr;
    ViewDoc view_ = nullptr;
};

// XFA forms come to life with their windows. This one gets none.
void LoadFormWithoutWindow(PDDoc document);
// The same for a form that is read for what somebody has sent with it: its scripts don't change
// that.
void LoadReturnedForm(PDDoc document);
// Totals that an XFA form calculates otherwise are replaced there, unless people could write them.
void LoadWithOldTotals(PDDoc document);
// After this field of such a form was changed: what follows from that changes, too.
void RecalculateReturnedForm(PDDoc document, const FieldAdaptor& changed);

// Whether it says what its sender has sent with it. What people go on with after they have returned
// it still has the marks of that, and may say something else now.
bool IsAsSent(const DocFormState& form);
// Whether that has the form's totals. Where its sender has switched scripts off, it lacks them.
bool IsCalculatedAsSent(const DocFormState& form);

// The others in its folder; of very many, the first.
std::vector<CAS::Path> ListPDFsBeside(const CAS::Path& file);

// What tells the document from other copies of the same file, which is renewed whenever somebody
// saves one. Empty while it is still that of the first.
CAS::Text GetIdOfCopy(PDDoc document, DocIdPart part = DocIdPart::changing);
