/*
 * Lets the host use files and folders on a web server as remote ones, by means of HTTP requests. A
 * file opened for reading takes its bytes from one transfer that it holds until it is destroyed. A
 * file opened for writing gathers its bytes in memory and sends them in a single request when
 * writing is finished; from then on reading gives the server's answer. Folder operations wait for
 * their requests, whose status becomes a host error that is returned or raised. installWebFiles
 * ties both to the host's file systems.
 */
#include "pellumo/core/errors.h"
#include "pellumo/net/addresses.h"
#include "pellumo/net/web_folders.h"
#include "pellumo/support/file_errors.h"
#include "pellumo/support/path_record.h"
#include "pellumo/support/remote_files.h"
#include "pellumo/text/time_records.h"
#include "pellumo/ui/utf8.h"

namespace pellumo::net {
namespace {

struct Answer {
    std::int32_t status = 0; // 0 when there was none
    std::string body;
    bool wasRepeated = false;
};

Answer send(HTTPRequest request, std::size_t longest)
{
    const auto transfer = std::make_shared<Transfer>(std::move(request));
    // One byte more than allowed is asked for, to tell an answer of just the longest size from a
    // longer one. With longestReply, 1048576 bytes are accepted and 1048577 are not.
    transfer->waitFor(longest + 1);
    Answer answer{transfer->status(), transfer->take(longest + 1), transfer->wasRepeated()};
    // A broken or overlong answer loses its status too, so callers see 0 as if there had been none
    // and can't take half a body for the whole.
    if (transfer->error() || answer.body.size() > longest)
        answer = {};
    transfer->close();
    return answer;
}

constexpr std::size_t longestReply = 1 << 20; // to what was sent
constexpr std::int32_t isGone = 404;

// Anything else outside 200 to 299 is a write error, also 0 for no answer and a redirection that
// was not followed. 207 passes as success, which listings need.
std::int32_t errorOf(std::int32_t status)
{
    switch (status) {
    case 401:
    case 403:
        return errFileOpen;
    case 404:
    case 409: // the folder around it is gone
    case 410:
        return errFileNotFound;
    case 405:
        return errFileExists;
    case 507:
        return errFileDiskFull;
    default:
        return status >= 200 && status < 300 ? 0 : errFileWrite;
    }
}

// A gateway may answer with an error although the server has done what it was asked. The second
// time that one says so with `isDone`.
std::int32_t errorOfChange(HTTPRequest request, std::int32_t isDone)
{
    constexpr std::int32_t isRefusedInPart = 207; // of a folder and what is in it
    const Answer answer = send(std::move(request), longestReply);
    // Must come before errorOf, for which 207 would be a success.
    if (answer.status == isRefusedInPart)
        return errFileWrite;
    // If a DELETE was repeated and then gets 404, the first one has probably worked, and the
    // result is 0. A 404 without repetition stays errFileNotFound.
    return answer.wasRepeated && answer.status == isDone ? 0 : errorOf(answer.status);
}

// Failures are raised, not returned, also for those callers that otherwise return an error code. A
// successful status with a body that is no listing is a read error.
std::vector<WebItem> listItems(const std::string& address, bool withContents)
{
    const Answer answer = send(makeListingRequest(address, withContents), longestListing);
    if (const std::int32_t error = errorOf(answer.status))
        raiseError(error);
    auto items = readListing(answer.body, address);
    if (!items)
        raiseError(errFileRead);
    return std::move(*items);
}

FileInfo describe(const WebItem& item)
{
    FileInfo info;
    info.exists = 1;
    info.kind = item.isFolder;
    info.fileSize = item.isFolder ? 0 : item.size;
    // A time of 0 stands for one that the server has not told.
    info.hasModificationTime = item.modified != 0;
    if (item.modified)
        info.modificationTime = localRecord(item.modified);
    return info;
}

// What is written leaves at once when the stream or the file is closed. What the server answers can
// then be read.
class WebFile final : public RemoteFile {
public:
    WebFile(const PathRecord& path, std::uint16_t mode)
        : address_{path.file.string()}
        , isWritten_{(mode & (fileOpenWrite | fileOpenCreate)) != 0}
    {
        // Nothing is sent yet, so an address that can't be written to shows only in finishWriting.
        if (isWritten_)
            return;
        transfer_ = std::make_shared<Transfer>(makeOwnRequest(address_));
        // Waits for the status but for no content, so that a missing file fails on opening and not
        // on the first read.
        transfer_->waitFor(0);
        constexpr std::int32_t badName = 400; // some servers list files that they can't give out
        const std::int32_t status = transfer_->status();
        // errorOf would make a write error of 400, although this file is only read.
        if (const std::int32_t error = status == badName ? errFileOpen : errorOf(status))
            raiseError(error);
    }
    ~WebFile() override
    {
        if (transfer_)
            transfer_->close();
    }

    std::uint32_t read(char* buffer, std::uint32_t count) override
    {
        if (isSent_) {
            const std::size_t read = answer_.copy(buffer, count);
            // What has been read is removed, so the next call goes on behind it and gets 0 at the
            // end.
            answer_.erase(0, read);
            return static_cast<std::uint32_t>(read);
        }
        // A file that is being written has nothing to read before it is sent.
        if (!transfer_)
            raiseError(errFileRead);
        transfer_->waitFor(count);
        const auto read = static_cast<std::uint32_t>(transfer_->take(count).copy(buffer, count));
        // Fewer bytes are usual at the end of a file; only the transfer's error tells that it was
        // cut short.
        if (read < count && transfer_->error())
            raiseError(errFileRead);
        return read;
    }

    std::uint32_t write(std::string_view bytes) override
    {
        // Once the request has gone, further bytes would never reach the server, so none are
        // reported as written.
        if (!isWritten_ || isSent_)
            return 0;
        bytes_ += bytes;
        return static_cast<std::uint32_t>(bytes.size());
    }

    std::int64_t size() override
    {
        // For reading, 0 may also mean that the length is not known yet.
        return transfer_ ? transfer_->length().value_or(0) : std::ssize(bytes_);
    }

    void finishWriting() override
    {
        // Set before sending, so that closing the stream and then the file sends once, even if the
        // first time failed.
        if (!isWritten_ || std::exchange(isSent_, true))
            return;
        // What ends with a slash is no file, but somebody who is asked.
        HTTPRequest request = makeOwnRequest(address_, address_.ends_with('/') ? "" : "PUT");
        // The body is set even when nothing was written, so an empty file is sent too. Without a
        // method of its own, a request with a body is a POST.
        request.body = std::move(bytes_);
        Answer answer = send(std::move(request), longestReply);
        error_ = errorOf(answer.status);
        // Kept also when the status is an error, since the server may explain itself there.
        answer_ = std::move(answer.body);
    }

    std::int32_t close() override
    {
        finishWriting();
        // finishWriting returns nothing, so its error comes out here, and only once.
        return std::exchange(error_, 0); // the file is closed the second time
    }

private:
    const std::string address_;
    const bool isWritten_;
    std::shared_ptr<Transfer> transfer_;
    std::string bytes_;
    std::string answer_; // to them
    bool isSent_ = false;
    std::int32_t error_ = 0;
};

class WebFolders final : public RemoteFolders {
    std::string addressOf(const PathRecord& folder, const std::string& name) const override
    {
        return makeItemAddress(folder.file.string(), name);
    }

    std::int32_t getInfo(const PathRecord& path, FileInfo& info) const override
    {
        for (const WebItem& item : listItems(path.file.string(), false))
            if (item.name.empty())
                info = describe(item);
        return info.exists ? 0 : errFileNotFound;
    }

    std::int32_t createFolder(const PathRecord& path) const override
    {
        // The status for a folder that exists already. It counts as success only after a
        // repetition, when the first request may have made the folder; else it becomes
        // errFileExists.
        constexpr std::int32_t isThere = 405;
        return errorOfChange(makeOwnRequest(folderAddress(path), "MKCOL"), isThere);
    }

    std::int32_t remove(const PathRecord& path, bool isFolder) const override
    {
        const std::string address = isFolder ? folderAddress(path) : path.file.string();
        return errorOfChange(makeOwnRequest(address, "DELETE"), isGone);
    }

    std::vector<Item> list(const PathRecord& folder) const override
    {
        std::vector<Item> items;
        for (const WebItem& item : listItems(folderAddress(folder), true))
            if (!item.name.empty())
                items.push_back({item.name, describe(item)});
        return items;
    }

    bool offers(std::string_view operation) const override
    {
        // Must agree with perform, which takes whatever is not "move" for "authenticate".
        return operation == "authenticate" || operation == "move";
    }

    std::int32_t perform(
        std::string_view operation, const PathRecord& path, HostCab parameters) const override
    {
        const auto textOf
            = [&](const char* key) { return ui::toUTF8(text::getCabText(parameters, key)); };
        const std::string address = folderAddress(path);
        if (operation == "move") {
            HTTPRequest request = makeOwnRequest(address, "MOVE");
            request.addHeader("Destination", textOf("target"));
            // Has the server refuse the move when the target exists, instead of replacing it.
            request.addHeader("Overwrite", "F");
            return errorOfChange(std::move(request), isGone);
        }
        // Stored before the request below, which is the trial of it. Without a user name, nothing
        // is changed.
        if (const std::string user = textOf("username"); !user.empty())
            rememberLogin(address, {user, textOf("password")});
        const std::int32_t status = send(makeListingRequest(address, false), longestListing).status;
        constexpr std::int32_t multiStatus = 207, notReached = 504;
        // Only a listing proves that there is a folder here; a plain 200 does not.
        if (status == multiStatus)
            return 0;
        // The caller finds the reason here: no answer gives 504, 200 gives 405, and 401 stays 401.
        text::putCabInt(parameters, "responseCode",
            status == 0        ? notReached
                : status < 400 ? 405 // there are no folders that one could write to
                               : status);
        return errFileOpen;
    }

    static std::string folderAddress(const PathRecord& path)
    {
        const std::string address = path.file.string();
        // "/docs" and "/docs/" thus become the same folder address.
        return address.ends_with('/') ? address : address + '/';
    }
};

}

void installWebFiles()
{
    // Both file systems get a pointer to this. Declared before them, it is destroyed after them;
    // being static, all of these are made once, however often this is called.
    static const WebFolders folders;
    static const auto open
        = [](const PathRecord& path, std::uint16_t mode) -> std::unique_ptr<RemoteFile> {
        return std::make_unique<WebFile>(path, mode);
    };
    static const auto resolve = [](const std::string& base, const std::string& address) {
        auto absolute = resolveAddress(base, address);
        // An address that resolves to something outside the web is turned down like one that can't
        // be resolved.
        return absolute && isWebAddress(*absolute) ? absolute : std::nullopt;
    };
    static const RemoteFileSystem files{"CHTTP", open, resolve, &folders};
    static const RemoteFileSystem filesOfOnlineService{"DocCtr", open, resolve, &folders};
}

}
