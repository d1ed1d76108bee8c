#pragma once

#include "pellumo/api/pd_model.h"

#include <string_view>

// File specifications: their objects, strings or dictionaries, seen another way. What each routine
// does stands in pellumo/api/entries/PDModel.def.

namespace pellumo::model {

PDFileSpec fileSpecFromCosObj(CosObj object);
PDFileSpec fileSpecFromPath(PDDoc document, FileSystem fileSystem, Path path, Path base);
PDFileSpec newEmbeddedFile(CosDoc document, HostFile file, Atom filter);
CosObj getFileSpecCosObj(PDFileSpec file);
CosObj getEmbeddedFileCosObj(PDFileSpec embeddedFile);
CosObj getFileSpecName(CosObj fileSpecification);
bool isFileSpecValid(PDFileSpec file);
void getFileSpecText(PDFileSpec file, HostText text);
std::int32_t getFileSpecTextBytes(PDFileSpec file, char* buffer, std::int32_t size);
FileSystem getFileSpecFileSystem(PDFileSpec file);
Path acquireFileSpecPath(PDFileSpec file, Path base);
Path acquireFileSpecPathEx(PDFileSpec file, FileSystem baseFileSystem, Path base);

// Among the document's embedded files under that key, and called like the last part of the name.
void attachBytes(PDDoc document, HostText name, std::string_view bytes);
CosObj getCollection(PDDoc document);
CosObj createDocCollection(PDDoc document);
void setCollectionInitialDocument(CosObj collection, const char* name, std::int32_t length);
void setCollectionView(CosObj collection, Atom view);

}
