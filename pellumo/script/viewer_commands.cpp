/*
 * Implements the methods and properties by which scripts mail, close and measure a document, take
 * pages out of it, choose menu items and read its path, size and information. The two define
 * functions at the end bind the script names to the handlers. A method handler checks its
 * arguments and its document, acts, and returns false once raiseError has set the script's error.
 * Host errors met while copying the document for a mail or deleting pages become script errors as
 * well. The path and the URL both go through pathFor, which decides how much of the file's
 * location a script learns.
 */
#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/files.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/net/mail_message.h"
#include "pellumo/net/net.h"
#include "pellumo/script/engine.h"
#include "pellumo/support/file_record.h"
#include "pellumo/support/support.h"
#include "pellumo/support/whole_file.h"
#include "pellumo/view/commands.h"
#include "pellumo/view/saving.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

// What scripts have the viewer do with the document: mail it, close it, print it, take pages back.

namespace pellumo::script {
namespace {

// Null, with the error raised, when nobody sees the document.
ViewDoc viewOf(ScriptObject object, const char* name, ScriptObject arguments)
{
    // An object whose document is gone raises deadObject, and a document without a view raises
    // notPossibleNow. Callers only have to return false.
    const ViewDoc view = object->document ? view::findViewDoc(object->document) : nullptr;
    if (!view)
        raiseError(object, name, arguments,
            object->document ? ScriptError::notPossibleNow : ScriptError::deadObject, {});
    return view;
}

// No mail leaves that the person has not seen, whatever `bUI` says.
bool takeMail(ScriptObject object, const char* name, ScriptObject arguments, net::MailMessage& mail)
{
    // The flag only decides whether the recipient may be left out: with bUI false and no cTo the
    // call fails with missingArgument, otherwise an empty recipient is accepted.
    bool showsMail = true;
    const char *to = "", *cc = "", *bcc = "", *subject = "", *message = "";
    if (!takeArguments(object, name, arguments,
            {{"bUI", ParameterType::boolean, false, true, &showsMail},
                {"cTo", ParameterType::string, false, true, &to},
                {"cCc", ParameterType::string, false, true, &cc},
                {"cBcc", ParameterType::string, false, true, &bcc},
                {"cSubject", ParameterType::string, false, true, &subject},
                {"cMsg", ParameterType::string, false, true, &message}}))
        return false;
    mail = {to, cc, bcc, subject, message};
    return !mail.to.empty() || showsMail
        || raiseError(object, name, arguments, ScriptError::missingArgument, "cTo");
}

bool mailMessage(ScriptObject app, const char* name, ScriptObject arguments, ScriptValue)
{
    net::MailMessage mail;
    if (!takeMail(app, name, arguments, mail))
        return false;
    if (isForNobody())
        return raiseError(app, name, arguments, ScriptError::notAllowed, {});
    net::offerMail(mail);
    return true;
}

bool mailDocument(ScriptObject object, const char* name, ScriptObject arguments, ScriptValue)
{
    net::MailMessage mail;
    const ViewDoc view = viewOf(object, name, arguments);
    if (!view || !takeMail(object, name, arguments, mail))
        return false;
    const HostFile file = model::getDocFile(object->document);
    const std::string fileName = file ? file->path.file.filename().string() : "";
    const FileSystem fileSystem = support::getDefaultFileSystem();
    // The document is saved as a copy under a temporary path and read back from there, so the
    // attachment holds its present state and not that of the file last saved.
    const std::unique_ptr<PathRecord> copy{support::getTempPath(fileSystem, nullptr)};
    std::int32_t error = view::saveTo(view, fileSystem, copy.get(), SaveParams::copy);
    // Reading can raise an error too. Catching it here lets the code below remove the temporary
    // file in that case as well.
    if (!error)
        error = catchError([&] {
            mail.attachment = {fileName.empty() ? "document.pdf" : fileName,
                readWholeFile(fileSystem, copy.get())};
        });
    std::error_code ignored;
    // Removed before the error is looked at, so that neither a failed save nor a failed read
    // leaves the copy behind. A failure to remove it does not stop the mail.
    std::filesystem::remove(copy->file, ignored);
    if (error)
        return raiseError(object, name, arguments, ScriptError::hostError, error);
    net::offerMail(mail);
    return true;
}

bool closeDocument(ScriptObject object, const char* name, ScriptObject arguments, ScriptValue)
{
    bool forgetsChanges = false;
    const ViewDoc view = viewOf(object, name, arguments);
    if (!view
        || !takeArguments(object, name, arguments,
            {{"bNoSave", ParameterType::boolean, false, true, &forgetsChanges}}))
        return false;
    // Reached only with a view and valid arguments. Without bNoSave, changes are not to be
    // forgotten.
    view::closeForForm(view, forgetsChanges);
    return true;
}

// A document may ask for what its buttons can do without a script.
bool executeMenuItem(ScriptObject app, const char* name, ScriptObject arguments, ScriptValue)
{
    const char* item = "";
    if (!takeArguments(
            app, name, arguments, {{"cMenuItem", ParameterType::string, false, false, &item}}))
        return false;
    // The document in front may be another one than that whose answer is only read.
    const ViewDoc view = isForNobody() ? nullptr : view::getActiveViewDoc();
    // Without a view, and for an item that performCommand does not take, the script gets the same
    // notAllowed error with the item's name.
    return (view && view::performCommand(view, item))
        || raiseError(app, name, arguments, ScriptError::notAllowed, item);
}

bool isMadeByTemplate(PDDoc document, std::int32_t index)
{
    const PDPage page = model::acquirePage(document, index);
    // The mark counts only when it is a name object; a missing entry or one of another kind makes
    // the page an ordinary one.
    const bool isMade = model::isKind(
        model::entryOf(model::getPageCosObj(page), "TemplateInstantiated"_atom), CosKind::name);
    model::releasePage(page);
    return isMade;
}

// The widgets on a page, and the objects that show them and it. What something else names, too,
// stays when they are released.
std::unordered_set<CosObj> partsOf(PDDoc document, std::int32_t index)
{
    const PDPage page = model::acquirePage(document, index);
    const CosObj dictionary = model::getPageCosObj(page);
    model::releasePage(page);
    // Works through a list instead of calling itself, so deeply nested resources do not use up the
    // stack.
    std::vector<CosObj> waiting{
        model::entryOf(dictionary, "Contents"_atom), model::entryOf(dictionary, "Resources"_atom)};
    std::unordered_set<CosObj> parts;
    const CosObj annotations = model::entryOf(dictionary, "Annots"_atom);
    for (std::int32_t i = 0;
         model::isKind(annotations, CosKind::array) && i < cos::getArrayLength(annotations); ++i) {
        const CosObj annotation = cos::getArrayItem(annotations, i);
        parts.insert(annotation);
        // Only the appearance of an annotation is followed. Its other entries, such as P and
        // Parent, lead back to the page and into the tree of fields, which must not be gathered.
        waiting.push_back(model::entryOf(annotation, "AP"_atom));
    }
    while (!waiting.empty()) {
        const CosObj next = waiting.back();
        waiting.pop_back();
        const CosKind kind = cos::getObjectType(next);
        // Simple values are passed over. The set also serves as the record of what has been
        // visited, so shared objects are walked once and circular references come to an end.
        if ((kind != CosKind::array && kind != CosKind::dictionary && kind != CosKind::stream)
            || !parts.insert(next).second)
            continue;
        if (kind == CosKind::array)
            for (std::int32_t i = 0; i < cos::getArrayLength(next); ++i)
                waiting.push_back(cos::getArrayItem(next, i));
        else
            model::visitEntries(next, [&](Atom key, CosObj value) {
                if (key != "Properties"_atom) // of layers, which are the document's
                    waiting.push_back(value);
            });
    }
    return parts;
}

// Documents take back the pages that they have made of their templates, and no others.
bool deletePages(ScriptObject object, const char* name, ScriptObject arguments, ScriptValue)
{
    // Stands for an absent nEnd: with nStart 4 alone, just page 4 is deleted. A script that passes
    // -1 itself gets the same.
    constexpr std::int32_t one = -1;
    std::int32_t first = 0, last = one;
    if (!takeArguments(object, name, arguments,
            {{"nStart", ParameterType::number, true, true, &first},
                {"nEnd", ParameterType::number, true, true, &last}}))
        return false;
    const PDDoc document = object->document;
    if (!document)
        return raiseError(object, name, arguments, ScriptError::deadObject, {});
    last = last == one ? first : last;
    const std::int32_t count = model::getPageCount(document);
    // Page numbers start at 0. In a document of five pages, 2 to 1 and 3 to 5 are refused, and so
    // is 0 to 4, which would leave no page. The size of the range is computed last, when both ends
    // are known to lie within the document, so it cannot overflow.
    if (first < 0 || last < first || last >= count || last - first + 1 == count)
        return raiseError(object, name, arguments, ScriptError::refusedArgument, {});
    // All pages are checked before the first is touched, so a range with one foreign page changes
    // nothing.
    for (std::int32_t page = first; page <= last; ++page)
        if (!isMadeByTemplate(document, page))
            return raiseError(object, name, arguments, ScriptError::notAllowed, {});
    const std::int32_t error = catchError([&] {
        std::unordered_set<CosObj> parts;
        // Gathered before the deletion, because afterwards the same numbers would mean other
        // pages. The set holds an object that several pages share only once, so it is released
        // once.
        for (std::int32_t page = first; page <= last; ++page)
            parts.merge(partsOf(document, page));
        model::deletePages(document, first, last);
        // Direct objects have no existence apart from the object that holds them, so only indirect
        // ones are released.
        for (const CosObj part : parts)
            if (cos::isIndirect(part))
                cos::releaseObject(part);
    });
    return error == 0 || raiseError(object, name, arguments, ScriptError::hostError, error);
}

// Left, top, right and bottom, as the page is shown.
bool getPageBox(ScriptObject object, const char* name, ScriptObject arguments, ScriptValue result)
{
    const char* box = "Crop";
    std::int32_t index = 0;
    if (!takeArguments(object, name, arguments,
            {{"cBox", ParameterType::string, false, true, &box},
                {"nPage", ParameterType::number, true, true, &index}}))
        return false;
    const PDDoc document = object->document;
    if (!document)
        return raiseError(object, name, arguments, ScriptError::deadObject, {});
    // The names must match exactly, capitals included, because the dictionary key is made from
    // them: "Art" becomes "ArtBox".
    const std::string_view boxes[] = {"Crop", "Media", "Art", "Bleed", "Trim"};
    if (std::ranges::count(boxes, box) == 0 || index < 0 || index >= model::getPageCount(document))
        return raiseError(object, name, arguments, ScriptError::refusedArgument, {});
    const PDPage page = model::acquirePage(document, index);
    // A page without an art, bleed or trim box falls back on its crop box, the default that PDF
    // gives them.
    FixedRect rect = box == std::string_view{"Media"} ? model::getMediaBox(page)
        : box == std::string_view{"Crop"}             ? model::getCropBox(page)
                                          : model::rectOr(model::entryOf(model::getPageCosObj(page),
                                                              internAtom(std::string{box} + "Box")),
                                              model::getCropBox(page));
    const FixedMatrix shown = model::getPageDefaultMatrix(page);
    support::transformRect(&rect, &shown, &rect);
    // The page is released once the box and the matrix have been read; the rest works on the
    // copied numbers.
    model::releasePage(page);
    std::u16string list = u"[";
    // Builds the array as script text. A box of 612 by 792 might give
    // [0.000000,792.000000,612.000000,0.000000,], where the last comma adds no element in the
    // language. If evaluating it fails, the result stays as it was.
    for (const Fixed edge : {rect.left, rect.top, rect.right, rect.bottom})
        list += fromUTF8((std::to_string(static_cast<double>(edge) / fixedOne) + ",").c_str());
    if (auto made = evaluate(object->context, list + u"]"))
        result->content = std::move(made->content);
    return true;
}

const std::filesystem::path& fileOf(ScriptObject object)
{
    // Lives as long as the program, so that a reference can be returned even without a document or
    // file.
    static const std::filesystem::path none;
    const HostFile file = object->document ? model::getDocFile(object->document) : nullptr;
    return file ? file->path.file : none;
}

// A form learns what its file is called, and not in whose folder it lies.
std::string pathFor(ScriptObject object)
{
    const std::filesystem::path& file = fileOf(object);
    // For "/docs/form.pdf" a form's script gets "/form.pdf", while code at the console gets the
    // whole path. The leading slash keeps the name looking absolute, which getAddress relies on. A
    // path that is not absolute is returned unchanged.
    return file.is_absolute() && callingLine(object->context) < consoleFirstLine
        ? "/" + file.filename().string()
        : file.string();
}

bool getPath(ScriptObject object, const char*, ScriptValue result)
{
    result->content = fromUTF8(pathFor(object).c_str());
    return true;
}

bool getAddress(ScriptObject object, const char*, ScriptValue result)
{
    const std::string file = pathFor(object);
    result->content = fromUTF8(file.starts_with('/') ? ("file://" + file).c_str() : file.c_str());
    return true;
}

bool getFileSize(ScriptObject object, const char*, ScriptValue result)
{
    // With the error code nothing is thrown: a document without a file, or with one that cannot be
    // read, has size 0. The size is that of the file on disk, without unsaved changes.
    std::error_code error;
    const std::uintmax_t size = std::filesystem::file_size(fileOf(object), error);
    setNumberResult(result, error ? 0 : static_cast<double>(size));
    return true;
}

// The entries of the document's information that have names of their own.
bool getInfoEntry(ScriptObject object, const char* name, ScriptValue result)
{
    std::string key = name;
    // The keys differ from the script names only in their first letter: "modDate" becomes
    // "ModDate". The name must not be empty, which holds for those registered below.
    key[0] = static_cast<char>(std::toupper(static_cast<unsigned char>(key[0])));
    const CosObj info = object->document
        ? model::entryOf(cos::getTrailer(model::getCosDoc(object->document)), "Info"_atom)
        : cos::getNullObject();
    result->content = fromTextString(model::bytesOf(model::entryOf(info, internAtom(key))));
    return true;
}

}

void defineViewerCommands(ScriptObject app)
{
    defineMethod(app, "mailMsg", mailMessage);
    defineMethod(app, "execMenuItem", executeMenuItem);
}

void defineDocCommands(ScriptObject doc)
{
    defineMethod(doc, "mailDoc", mailDocument);
    defineMethod(doc, "closeDoc", closeDocument);
    defineMethod(doc, "deletePages", deletePages);
    defineMethod(doc, "getPageBox", getPageBox);
    defineGetter(doc, "path", getPath);
    defineGetter(doc, "URL", getAddress);
    defineGetter(doc, "filesize", getFileSize);
    // One getter serves all three, since it receives the name of the property that was asked for.
    // A further name works if its key differs only in the capital.
    for (const char* name : {"title", "author", "modDate"})
        defineGetter(doc, name, getInfoEntry);
}

}
