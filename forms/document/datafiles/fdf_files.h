#pragma once

#include "forms/host/files/file.h"
#include "pellumo/api/types.h"

#include <memory>

// FDF as objects and as files. What fails raises a host error.

struct CloseCosDoc {
    void operator()(CosDoc document) const;
};
using OwnedFDF = std::unique_ptr<CosDocRecord, CloseCosDoc>;
// An import that waits for the person's approval holds on to its data. An OwnedFDF becomes one.
using SharedFDF = std::shared_ptr<CosDocRecord>;

OwnedFDF NewFDFDocument();
// Raises errBadHeader for a file of another kind.
OwnedFDF OpenFDFFile(const CAS::Path& path);
// The file is still open, to be read as well.
CAS::File SaveFDFToFile(CosDoc data, const CAS::Path& path);

// The catalog's FDF dictionary. Raises FormDataError::badFDF when there is none.
CosObj RequireFDFDict(CosDoc data);
// The form that the data names, by `UF` or else by `F`; empty when it names none.
CAS::Text GetFDFTargetText(CosObj fdfDict);
// The data of an embedded file; the null object when the file is only named.
CosObj GetEmbeddedStream(CosObj fileSpecification);

// The major number stands in the high half: 0x10004.
void SetFDFVersionAtLeast(CosDoc data, std::uint32_t version);
