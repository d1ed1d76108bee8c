#include "forms/engine/base/io/file_id.h"
#include "forms/engine/base/io/protocol.h"
#include "forms/engine/base/io/url.h"

#include <utility>

// How names are taken apart and put together. A drive is whatever single character stands before
// the first ":"; a protocol is known by the slashes behind its ":".

namespace {

constexpr std::string_view separators = "/\\";
constexpr std::string_view protocolSuffix = "://";

bool endsWithSeparator(const xqString& text)
{
    return !text.isEmpty() && separators.find(text.lastChar()) != std::string_view::npos;
}

bool startsWithSeparator(const xqString& text)
{
    return !text.isEmpty() && separators.find(text.view()[0]) != std::string_view::npos;
}

// With a separator at its end, unless it is empty.
xqString asFolder(xqString path)
{
    if (!path.isEmpty() && !endsWithSeparator(path))
        path.appendChar('\\');
    return path;
}

xqString removeFirst(xqString& text, std::size_t count)
{
    xqString first = text.substring(0, count);
    text.remove(0, count);
    return first;
}

// How long the separator of a protocol is that starts here; 0 when none does.
std::size_t protocolSeparatorLength(const xqString& text, std::size_t index)
{
    const std::string_view rest = text.view().substr(index);
    if (!rest.starts_with(':'))
        return 0;
    if (LookupNamedProtocol(text.substring(0, index)))
        return 1;
    if (rest.starts_with(":///") || rest.starts_with(":\\\\\\"))
        return 4;
    return rest.starts_with("://") || rest.starts_with(":\\\\") ? 3 : 0;
}

xqString takeProtocol(xqString& text)
{
    for (std::size_t i = 0; i < text.length(); ++i)
        if (const std::size_t length = protocolSeparatorLength(text, i))
            return removeFirst(text, i + length);
    return {};
}

xqString takeDrive(xqString& text)
{
    const bool hasDrive = text.length() > 1 && text.view()[1] == ':';
    return hasDrive ? removeFirst(text, 2) : xqString();
}

// The folder stays, without the separator at its end unless that is the root.
xqString takeFileName(xqString& path)
{
    const std::size_t last = path.view().find_last_of(separators);
    if (last == std::string_view::npos)
        return std::exchange(path, {});
    xqString fileName = path.substring(last + 1);
    path.truncate(last == 0 ? 1 : last);
    return fileName;
}

// A point at the end belongs to the name.
xqString takeExtension(xqString& fileName)
{
    const std::size_t point = fileName.view().find_last_of("./\\");
    if (point == std::string_view::npos || fileName.view()[point] != '.'
        || point + 1 == fileName.length())
        return {};
    xqString extension = fileName.substring(point + 1);
    fileName.truncate(point);
    return extension;
}

xqString joinExtension(xqString baseName, const xqString& extension)
{
    if (!extension.isEmpty() && extension.view()[0] != '.')
        baseName.appendChar('.');
    return baseName.append(extension);
}

// "ftp", "ftp:" and "ftp:///" all become "ftp://".
xqString normalizeProtocol(const xqString& protocol)
{
    const std::string_view name = protocol.view().substr(0, protocol.view().find(':'));
    if (name.empty())
        return {};
    const xqProtocol* registered = LookupProtocol(protocol);
    return ConcatStrings(xqString(name), registered ? registered->getSeparator() : protocolSuffix);
}

bool isDefaultProtocol(const xqString& protocol)
{
    return protocol.isEmpty()
        || normalizeProtocol(protocol).compareNoCase(normalizeProtocol("File"_xq)) == 0;
}

// The third slash of a local file is that of the root.
xqString mergeProtocol(const xqString& protocol, const xqString& device)
{
    const bool hasRoot = protocol.view().ends_with(":///") && isDefaultProtocol(protocol);
    return ConcatStrings(hasRoot ? protocol : normalizeProtocol(protocol), device);
}

xqString normalizeDevice(const xqString& device)
{
    const bool isComplete
        = device.isEmpty() || device.lastChar() == ':' || device.view().ends_with("//");
    return isComplete ? device : ConcatStrings(device, ":");
}

xqString normalizeDirectory(xqString directory)
{
    return asFolder(directory.replaceAll("/", "\\"));
}

// The first characters of a part that is too long, and dots.
xqString shorten(const xqString& part, std::size_t excess, std::size_t shortest)
{
    constexpr std::string_view dots = "...";
    std::size_t kept = shortest;
    if (part.length() >= dots.size() + shortest + excess)
        kept = part.length() - excess - dots.size();
    while (kept > 0 && kept < part.length() && (part.view()[kept] & 0xC0) == 0x80)
        --kept; // not within a character
    return ConcatStrings(part.substring(0, kept), dots);
}

}

xqFileId::Parts xqFileId::split() const
{
    Parts parts;
    xqString rest = name_;
    parts.protocol = takeProtocol(rest);
    parts.device = takeDrive(rest);
    parts.baseName = takeFileName(rest);
    parts.extension = takeExtension(parts.baseName);
    parts.directory = rest;
    return parts;
}

void xqFileId::compose(const Parts& parts)
{
    xqString name = normalizeDevice(mergeProtocol(parts.protocol, parts.device));
    name.append(asFolder(parts.directory));
    setName(name.append(joinExtension(parts.baseName, parts.extension)));
}

void xqFileId::setPart(xqString Parts::*part, const xqString& value)
{
    Parts parts = split();
    parts.*part = value;
    compose(parts);
}

xqString xqFileId::getDevice() const
{
    const Parts parts = split();
    return mergeProtocol(parts.protocol, parts.device);
}

void xqFileId::setDevice(const xqString& device)
{
    Parts parts = split();
    parts.protocol = {};
    parts.device = device;
    compose(parts);
}

xqString xqFileId::getDevicePath() const
{
    return ConcatStrings(normalizeDevice(getDevice()), getDirectory());
}

void xqFileId::setDevicePath(const xqString& path)
{
    Parts parts = split();
    parts.directory = path;
    parts.protocol = takeProtocol(parts.directory);
    parts.device = takeDrive(parts.directory);
    compose(parts);
}

xqString xqFileId::getFileName() const
{
    const Parts parts = split();
    return joinExtension(parts.baseName, parts.extension);
}

void xqFileId::setFileName(const xqString& fileName)
{
    Parts parts = split();
    parts.baseName = fileName;
    parts.extension = takeExtension(parts.baseName);
    compose(parts);
}

void xqFileId::setDefaultExtension(const xqString& extension)
{
    if (getExtension().isEmpty())
        setExtension(extension);
}

void xqFileId::appendDirectory(const xqString& directory)
{
    xqString path = getDirectory();
    if (!endsWithSeparator(path))
        path.appendChar('\\');
    setDirectory(path.append(directory));
}

void xqFileId::removeLastDirectory()
{
    xqString path = getDirectory();
    if (path.isEmpty() || (path.length() == 1 && endsWithSeparator(path)))
        return;
    const std::size_t last
        = path.length() > 1 ? path.view().find_last_of(separators, path.length() - 2) : 0;
    const bool isInRoot = last == 0 && startsWithSeparator(path);
    setDirectory(path.truncate(isInRoot ? 1 : last == std::string_view::npos ? 0 : last));
}

bool xqFileId::isLocal() const
{
    return isDefaultProtocol(getProtocol());
}

bool xqFileId::isRelative() const
{
    const Parts parts = split();
    return parts.protocol.isEmpty() && !startsWithSeparator(parts.directory);
}

void xqFileId::makeAbsolute(const xqFileId& base)
{
    if (!isRelative())
        return;
    const Parts baseParts = base.split();
    Parts parts = split();
    xqString folder = baseParts.directory;
    if (base.isFolder())
        folder = asFolder(folder).append(base.getFileName());
    parts.directory = asFolder(folder).append(parts.directory);
    parts.device = baseParts.device;
    parts.protocol = baseParts.protocol;
    compose(parts);
}

void xqFileId::makeRelative(const xqFileId& base)
{
    const Parts baseParts = base.split();
    Parts parts = split();
    const bool isBaseNamed = !baseParts.protocol.isEmpty() || !baseParts.device.isEmpty()
        || !baseParts.directory.isEmpty();
    const auto protocolOf = [](const Parts& parts) {
        return normalizeProtocol(parts.protocol.isEmpty() ? "File"_xq : parts.protocol);
    };
    if (!isBaseNamed || protocolOf(baseParts).compareNoCase(protocolOf(parts)) != 0
        || (!baseParts.device.isEmpty() && baseParts.device.compareNoCase(parts.device) != 0))
        return;

    const xqString baseFolder = normalizeDirectory(baseParts.directory);
    xqString folder = normalizeDirectory(parts.directory);
    if (!baseFolder.isEmpty() && folder.compareNoCase(baseFolder, baseFolder.length()) != 0)
        return;
    parts.directory = folder.remove(0, baseFolder.length());
    parts.device = parts.protocol = {};
    compose(parts);
}

xqString xqFileId::getNormalizedName() const
{
    if (name_ == "." || name_ == "..")
        return name_;
    Parts parts = split();
    if (isDefaultProtocol(parts.protocol)) {
        if (parts.protocol.view().ends_with(":///") && parts.device.isEmpty())
            parts.directory = ConcatStrings("/"_xq, parts.directory);
        parts.protocol = {};
    }
    parts.directory = normalizeDirectory(parts.directory);
    xqFileId normalized;
    normalized.compose(parts);
    return normalized.getName();
}

xqString xqFileId::getAbbreviatedName(std::size_t maximumLength) const
{
    constexpr std::size_t shortestFolder = 5; // "\..." and a character before it
    xqFileId shorter(name_);
    if (name_.length() <= maximumLength)
        return name_;
    const auto cutFolder = [&] {
        shorter.removeLastDirectory();
        shorter.appendDirectory("..."_xq);
    };
    if (!getDirectory().isEmpty())
        cutFolder();
    while (shorter.getName().length() > maximumLength) {
        const xqString before = shorter.getName();
        const std::size_t excess = before.length() - maximumLength;
        const std::size_t shortest = maximumLength / 4;
        const Parts parts = shorter.split();
        if (parts.directory.length() > shortestFolder) {
            shorter.removeLastDirectory();
            cutFolder();
        } else if (parts.baseName.length() > shortest) {
            shorter.setBaseName(shorten(parts.baseName, excess, shortest));
        } else if (parts.extension.length() > shortest) {
            shorter.setExtension(shorten(parts.extension, excess, shortest));
        } else {
            shorter.setDevice(shorten(shorter.getDevice(), excess, 0));
        }
        if (shorter.getName().length() >= before.length())
            return before;
    }
    return shorter.getName();
}
