#include "pellumo/model/file_specs.h"

#include "pellumo/content/elements.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/support/path_record.h"
#include "pellumo/support/remote_files.h"
#include "pellumo/support/support.h"
#include "pellumo/text/encodings.h"
#include "pellumo/text/text.h"

#include <memory>

namespace pellumo::model {
namespace {

using OwnText = std::unique_ptr<HostTextRecord, decltype(&text::destroyText)>;

OwnText own(HostText text)
{
    return {text, text::destroyText};
}

// `UF` is a text string. The others are bytes of the platform that wrote them, unless they are
// marked: nearly always UTF-8, or else those of a text string, too.
OwnText textOf(PDFileSpec file)
{
    const CosObj object = getFileSpecCosObj(file);
    const CosObj name = getFileSpecName(object);
    const std::string_view bytes = bytesOf(name);
    const auto length = static_cast<std::int32_t>(bytes.size());
    if (bytes.empty())
        return own(text::newText());
    if (bytes.starts_with("\xFE\xFF") || name == entryOf(object, "UF"_atom))
        return own(text::newTextFromPlainStringN(bytes.data(), length));
    if (encodeUnicode(decodeUnicode(bytes, 2), 2) == bytes)
        return own(text::newTextFromStringN(bytes.data(), length, 2));
    return own(text::newTextFromPlainStringN(bytes.data(), length));
}

CosObj newFileSpec(CosDoc document, HostText name)
{
    const CosObj file = cos::newDictionary(document, false, 4);
    cos::putDictEntry(file, "Type"_atom, cos::newName(document, false, "Filespec"_atom));
    const std::string_view utf8 = text::getTextUnicode(name, 2);
    cos::putDictEntry(file, "F"_atom,
        cos::newString(document, false, utf8.data(), static_cast<std::int32_t>(utf8.size())));
    cos::putDictEntry(file, "UF"_atom, newTextString(document, name));
    return file;
}

}

PDFileSpec fileSpecFromCosObj(CosObj object)
{
    return reinterpret_cast<PDFileSpec>(object);
}

CosObj getFileSpecCosObj(PDFileSpec file)
{
    return reinterpret_cast<CosObj>(file);
}

CosObj getEmbeddedFileCosObj(PDFileSpec embeddedFile)
{
    return getFileSpecCosObj(embeddedFile);
}

PDFileSpec fileSpecFromPath(PDDoc document, FileSystem fileSystem, Path path, Path base)
{
    const OwnText name = own(text::newText());
    support::getPathDisplayText(fileSystem, path, base, name.get());
    return fileSpecFromCosObj(newFileSpec(getCosDoc(document), name.get()));
}

PDFileSpec newEmbeddedFile(CosDoc document, HostFile file, Atom filter)
{
    const FileSystem fileSystem = support::getFileFileSystem(file);
    const OwnText name = own(text::newText());
    const Path path = support::getFilePath(file);
    support::getPathDisplayText(fileSystem, path, path, name.get());
    support::releasePath(fileSystem, path);

    const CosObj attributes = cos::newDictionary(document, false, 2);
    cos::putDictEntry(attributes, "Type"_atom, cos::newName(document, false, "EmbeddedFile"_atom));
    if (filter != Atom::none)
        cos::putDictEntry(attributes, "Filter"_atom, cos::newName(document, false, filter));
    const std::unique_ptr<ByteStreamRecord, decltype(&support::closeStream)> source{
        support::openFileReadStream(file, 0), support::closeStream};
    const CosObj streams = cos::newDictionary(document, false, 1);
    cos::putDictEntry(streams, "F"_atom,
        cos::newStream(document, true, source.get(), 0, true, attributes, nullptr, -1));
    const CosObj embedded = newFileSpec(document, name.get());
    cos::putDictEntry(embedded, "EF"_atom, streams);
    return fileSpecFromCosObj(embedded);
}

void attachBytes(PDDoc document, HostText name, std::string_view bytes)
{
    const CosDoc objects = getCosDoc(document);
    const std::string whole = text::getTextUnicode(name, 2);
    const std::string last = whole.substr(whole.rfind('/') + 1);
    const OwnText bareName
        = own(text::newTextFromStringN(last.data(), static_cast<std::int32_t>(last.size()), 2));
    const CosObj file = newFileSpec(objects, bareName.get());
    const CosObj streams = cos::newDictionary(objects, false, 1);
    cos::putDictEntry(streams, "F"_atom, content::newStreamOf(objects, bytes));
    cos::putDictEntry(file, "EF"_atom, streams);
    putNameTreeEntry(createNameTree(document, "EmbeddedFiles"_atom),
        newTextString(objects, bareName.get()), file);
}

CosObj getCollection(PDDoc document)
{
    const CosObj collection = entryOf(cos::getDocRoot(getCosDoc(document)), "Collection"_atom);
    return isDictionary(collection) ? collection : cos::getNullObject();
}

CosObj createDocCollection(PDDoc document)
{
    const CosDoc objects = getCosDoc(document);
    if (!isDictionary(getCollection(document)))
        cos::putDictEntry(
            cos::getDocRoot(objects), "Collection"_atom, cos::newDictionary(objects, true, 2));
    return getCollection(document);
}

void setCollectionInitialDocument(CosObj collection, const char* name, std::int32_t length)
{
    cos::putDictEntry(
        collection, "D"_atom, cos::newString(cos::getObjectDoc(collection), false, name, length));
}

void setCollectionView(CosObj collection, Atom view)
{
    cos::putDictEntry(
        collection, "View"_atom, cos::newName(cos::getObjectDoc(collection), false, view));
}

CosObj getFileSpecName(CosObj fileSpecification)
{
    if (isKind(fileSpecification, CosKind::string))
        return fileSpecification;
    for (const Atom key : {"UF"_atom, "F"_atom, "Unix"_atom})
        if (const CosObj name = entryOf(fileSpecification, key); isKind(name, CosKind::string))
            return name;
    return cos::getNullObject();
}

bool isFileSpecValid(PDFileSpec file)
{
    return !isNull(getFileSpecName(getFileSpecCosObj(file)));
}

void getFileSpecText(PDFileSpec file, HostText text)
{
    text::copyText(text, textOf(file).get());
}

std::int32_t getFileSpecTextBytes(PDFileSpec file, char* buffer, std::int32_t size)
{
    const OwnText name = textOf(file);
    const std::string_view bytes = text::getTextEncoded(name.get(), platformEncoding);
    if (buffer && size > 0)
        buffer[bytes.copy(buffer, static_cast<std::size_t>(size - 1))] = '\0';
    return static_cast<std::int32_t>(bytes.size());
}

FileSystem getFileSpecFileSystem(PDFileSpec file)
{
    const Atom name = nameOf(entryOf(getFileSpecCosObj(file), "FS"_atom));
    const FileSystem named = name == Atom::none ? nullptr : support::getFileSystemByName(name);
    return named ? named : support::getDefaultFileSystem();
}

Path acquireFileSpecPath(PDFileSpec file, Path base)
{
    // A name that starts from an address is one too.
    const FileSystem fileSystem
        = base && base->remote ? base->remote->handle() : getFileSpecFileSystem(file);
    return support::makePathFromText(fileSystem, textOf(file).get(), base);
}

Path acquireFileSpecPathEx(PDFileSpec file, FileSystem, Path base)
{
    const FileSystem fileSystem = getFileSpecFileSystem(file);
    const Path path = acquireFileSpecPath(file, base);
    if (FileInfo info; !path || getFileInfoForPath(fileSystem, path, &info))
        return path;
    support::releasePath(fileSystem, path);
    return nullptr;
}

}
