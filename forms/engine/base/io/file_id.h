#pragma once

#include "forms/engine/base/dates.h"
#include "forms/engine/base/xq_string.h"
#include "forms/host/files/path.h"

#include <memory>

class xqStreamFileImpl;
struct xqStreamOpenMode;

// The name of a file, folder or address, and what can be done with it. Names are taken apart at "/"
// and "\" alike and joined with "\".
//
//     ftp://h/p/f.html    protocol "ftp://", directory "h/p", base name "f", extension "html"
//     C:\dir\f.tar.gz     device "C:", directory "\dir", base name "f.tar", extension "gz"
class xqFileId {
public:
    xqFileId() = default;
    explicit xqFileId(const xqString& name)
        : name_(name)
    {
    }
    // An absolute name stays as it is.
    static xqFileId inFolder(const xqString& name, const xqString& folder);
    // Its name is the one that the host shows.
    static xqFileId fromHostPath(FileSystem fileSystem, Path path);

    const xqString& getName() const { return name_; }
    void setName(const xqString& name);
    bool isEmpty() const { return name_.isEmpty(); }

    // Parts of the name. A protocol ends with its "://"; the device has the protocol in front.
    struct Parts {
        xqString device;
        xqString directory;
        xqString baseName;
        xqString extension;
        xqString protocol;
    };
    Parts split() const; // the device without the protocol
    void compose(const Parts& parts);
    xqString getProtocol() const { return split().protocol; }
    xqString getDevice() const;
    xqString getDrive() const { return split().device; } // the device without the protocol
    xqString getDirectory() const { return split().directory; }
    xqString getDevicePath() const; // device and directory
    xqString getBaseName() const { return split().baseName; }
    xqString getExtension() const { return split().extension; } // without the point
    xqString getFileName() const; // base name and extension
    void setProtocol(const xqString& protocol) { setPart(&Parts::protocol, protocol); }
    void setDevice(const xqString& device);
    void setDrive(const xqString& drive) { setPart(&Parts::device, drive); }
    void setDirectory(const xqString& directory) { setPart(&Parts::directory, directory); }
    void setDevicePath(const xqString& path);
    void setBaseName(const xqString& baseName) { setPart(&Parts::baseName, baseName); }
    void setExtension(const xqString& extension) { setPart(&Parts::extension, extension); }
    void setDefaultExtension(const xqString& extension); // unless there is one
    void setFileName(const xqString& fileName);
    void appendDirectory(const xqString& directory);
    void removeLastDirectory();

    bool isLocal() const; // no protocol, or "file"
    bool isRelative() const;
    void makeAbsolute(const xqFileId& base);
    void makeRelative(const xqFileId& base);
    // The full name, with the current folder where it was relative.
    void resolveFullName();
    xqString getNormalizedName() const;
    // With "..." for what is too long.
    xqString getAbbreviatedName(std::size_t maximumLength) const;

    // Addresses are asked for through their protocol.
    bool exists() const;
    std::uint32_t checkAccess(std::uint32_t mode, std::uint32_t flags) const;

    // The rest is about local files alone.
    bool fileExists() const;
    bool isFolder() const;
    std::int64_t getSize() const; // 0 for a folder and for what isn't there
    // Dates that the host doesn't know are unset.
    xqDateTime getCreationDate() const;
    xqDateTime getModificationDate() const;
    void remove() const; // nothing when there is no file
    // A failure raises EngineError::cannotMoveFile or cannotCopyFile and leaves both files as they
    // were. A moved file's id takes the target's name.
    void moveTo(const xqFileId& target, bool overwrites);
    void copyTo(const xqFileId& target, bool overwrites) const;
    void createFolder() const;
    void removeFolder() const;
    // Takes the name of a new temporary file, which isn't created yet.
    void makeTemporary(const xqString& extension = {});

    // Opens the file; what is wrong raises EngineError::cannotOpenFile to fileNameMissing.
    std::unique_ptr<xqStreamFileImpl> createStreamImpl(const xqStreamOpenMode& mode) const;
    // As the host knows it; no path for an empty name.
    CAS::Path getHostPath() const;

private:
    void setPart(xqString Parts::*part, const xqString& value);

    xqString name_;
    CAS::Path hostPath_; // of what was made from one
};
