/*
 * Answers scripts that ask a document for its page count, current page, information or file name,
 * or that add a script or print. defineDocMembers binds script names to the functions here, which
 * take the object and return false when they fail. Whichever needs the document takes it from
 * documentOf, which raises the error for a closed one; those that need a window go on to its view.
 * getInfo hands out a separate object whose Title has accessors of its own, and the two functions
 * that change the file check the permission first.
 */
#include "pellumo/cos/files.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/script/engine.h"
#include "pellumo/support/file_record.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <cctype>

// The members of the Doc object that have nothing to do with forms.

namespace pellumo::script {
namespace {

// Null, with the error raised, once it has closed.
PDDoc documentOf(ScriptObject object, const char* name)
{
    // Callers still have to test the result: the error is raised here, but control comes back to
    // them with null.
    if (!object->document)
        raiseError(object, name, nullptr, ScriptError::deadObject, {});
    return object->document;
}

PageView pageViewOf(PDDoc document)
{
    return view::getPageView(view::findViewDoc(document));
}

bool getNumPages(ScriptObject object, const char* name, ScriptValue result)
{
    PDDoc document = documentOf(object, name);
    if (document)
        setIntResult(result, model::getPageCount(document));
    return document;
}

// A document without a page view reports page 0 and no error.
bool getPageNum(ScriptObject object, const char* name, ScriptValue result)
{
    PDDoc document = documentOf(object, name);
    PageView pageView = pageViewOf(document);
    setIntResult(result, pageView ? view::getCurrentPageNum(pageView) : 0);
    return document;
}

bool setPageNum(ScriptObject object, const char* name, ScriptValue value)
{
    // The value is converted before the document is looked up, so the pointer is fetched only when
    // it is about to be used.
    const std::int32_t page = toInt(value);
    PDDoc document = documentOf(object, name);
    // The page is held within the document: of 5 pages, 9 becomes 4 and -3 becomes 0. The lower
    // bound comes last, so that with no pages, where the upper bound is -1, the result is still 0.
    // Without a page view nothing moves, and the call still succeeds.
    if (PageView pageView = pageViewOf(document))
        view::goToPage(pageView, std::max(std::min(page, model::getPageCount(document) - 1), 0));
    return document;
}

// Reads the plain property "title" of the same object, where getInfo and setTitle keep the text,
// so both spellings give one value.
bool getTitle(ScriptObject info, const char*, ScriptValue result)
{
    Value key = textValue(info->context, "title");
    return getProperty(info, &key, result);
}

bool setTitle(ScriptObject info, const char* name, ScriptValue value)
{
    // Converting an object to text can run a script's own toString, so this stands before the
    // document is fetched and tested.
    Value key = textValue(info->context, "title"), title{info->context, unitsOf(*value)};
    PDDoc document = documentOf(info, name);
    if (!document)
        return false;
    if (model::checkDocPermission(document, permissionDocument, modifyOperation, nullptr) != 0)
        return raiseError(info, name, nullptr, ScriptError::notAllowed, {});
    const std::string text = toMarkedUTF16(unitsOf(title));
    // The length counts the two bytes of the mark and two for each unit, but not the zero unit at
    // the end: "Abc" gives 2 + 6 = 8.
    model::setDocInfo(
        document, "Title", text.data(), static_cast<std::int32_t>(2 + 2 * unitsOf(title).size()));
    // The copy that the script holds changes last, so a refusal above leaves it as it was.
    return setProperty(info, &key, &title);
}

// A copy of the document's information, whose entries also answer to their names in lower case.
// Only "Title" is written back.
bool getInfo(ScriptObject object, const char* name, ScriptValue result)
{
    PDDoc document = documentOf(object, name);
    if (!document)
        return false;
    // Names and bytes are copied out first, so no property is set while the dictionary is being
    // walked.
    std::vector<std::pair<std::string, std::string>> entries;
    model::visitEntries(model::entryOf(cos::getTrailer(model::getCosDoc(document)), "Info"_atom),
        [&](Atom key, CosObj value) {
            // Entries of other kinds, such as names or numbers, are left out.
            if (model::isKind(value, CosKind::string))
                entries.emplace_back(atomName(key), model::bytesOf(value));
        });
    ScriptContext context = object->context;
    ScriptObject info = newObjectOfClass(context, true, "Info", nullptr);
    for (auto& [key, bytes] : entries) {
        Value text{context, fromTextString(bytes)};
        setProperty(info, lend(textValue(context, key)), &text);
        // Just the first letter is lowered: "CreationDate" also answers to "creationDate". If the
        // file has both spellings, the entry visited later decides the lower one. The cast is
        // needed because tolower is undefined for negative values, which a plain char can hold.
        key[0] = static_cast<char>(std::tolower(static_cast<unsigned char>(key[0])));
        setProperty(info, lend(textValue(context, key)), &text);
    }
    // The accessors come after the loop, which itself sets a plain "Title"; with the setter
    // already in place, filling the copy could write to the document.
    defineGetter(info, "Title", getTitle);
    defineSetter(info, "Title", setTitle);
    setObjectResult(result, info);
    return true;
}

bool getFileName(ScriptObject object, const char* name, ScriptValue result)
{
    PDDoc document = documentOf(object, name);
    HostFile file = document ? model::getDocFile(document) : nullptr;
    // The name comes without its folders, and is empty when the document has no file. The
    // temporary path lasts until the end of this statement, so its characters are still there
    // while fromUTF8 reads them.
    result->content = fromUTF8(file ? file->path.file.filename().c_str() : "");
    return document;
}

// Stores it among the document's scripts, in place of one of that name, and runs it.
bool addScript(ScriptObject object, const char* name, ScriptObject arguments, ScriptValue)
{
    ScriptValue scriptName = nullptr, script = nullptr;
    if (!takeArguments(object, name, arguments,
            {{"cName", ParameterType::any, false, false, &scriptName},
                {"cScript", ParameterType::any, false, false, &script}}))
        return false;
    // Both texts are complete before the document is fetched, since the conversion may run code of
    // the script.
    const std::u16string key = unitsOf(*scriptName), text = unitsOf(*script);
    PDDoc document = documentOf(object, name);
    if (!document)
        return false;
    if (model::checkDocPermission(document, permissionDocument, modifyOperation, nullptr) != 0)
        return raiseError(object, name, arguments, ScriptError::notAllowed, {});

    // Text wholly below 0x7F is stored with one byte a unit, other text as marked UTF-16 without
    // its zero unit: "ok" takes 2 bytes, and a single accented letter 2 + 2 = 4. The same name
    // always gives the same bytes, on which replacing an earlier entry relies.
    const auto newText = [&](const std::u16string& units) {
        const bool isASCII = std::ranges::all_of(units, [](char16_t c) { return c < 0x7F; });
        std::string bytes = isASCII ? toUTF8(units) : toMarkedUTF16(units);
        bytes.resize(bytes.size() - (isASCII ? 0 : 2));
        return cos::newString(model::getCosDoc(document), false, bytes.data(),
            static_cast<std::int32_t>(bytes.size()));
    };
    const CosObj action = model::getActionCosObj(model::newAction(document, "JavaScript"_atom));
    cos::putDictEntry(action, "JS"_atom, newText(text));
    PDNameTree tree = model::getNameTree(document, "JavaScript"_atom);
    if (!model::isNameTreeValid(tree))
        tree = model::createNameTree(document, "JavaScript"_atom);
    model::putNameTreeEntry(tree, newText(key), action);
    // The script is in the tree before it runs, so an error in it doesn't undo the storing.
    runDocumentScript(document, text);
    return true;
}

// The person is asked for the file in any case, so a script can't write one unseen.
bool print(ScriptObject object, const char* name, ScriptObject arguments, ScriptValue)
{
    // Stands for an argument that the script left out; pages count from 0.
    constexpr std::int32_t all = -1;
    std::int32_t first = all, last = all;
    bool ignored = false;
    if (!takeArguments(object, name, arguments,
            {{"bUI", ParameterType::boolean, false, true, &ignored},
                {"nStart", ParameterType::number, true, true, &first},
                {"nEnd", ParameterType::number, true, true, &last}}))
        return false;
    ViewDoc document = view::findViewDoc(documentOf(object, name));
    if (!document)
        return raiseError(object, name, arguments, ScriptError::notPossibleNow, {});
    // With nStart alone that one page is printed: 3 gives 3 to 3. With nEnd alone the range begins
    // at 0, so 4 gives 0 to 4. With neither, it is 0 to -1, which means all.
    PrintParams params{.firstPage = std::max(first, 0), .lastPage = last == all ? first : last};
    const std::int32_t error = catchError([&] { view::requestPrint(document, params); });
    if (error == errNotPermitted)
        return raiseError(object, name, arguments, ScriptError::notAllowed, {});
    // raiseError returns false, so this is true just for error 0.
    return error == 0 || raiseError(object, name, arguments, ScriptError::hostError, error);
}

}

// Members with a getter alone get no setter here; defineDocCommands adds further ones.
void defineDocMembers(ScriptObject doc)
{
    defineGetter(doc, "numPages", getNumPages);
    defineGetter(doc, "pageNum", getPageNum);
    defineSetter(doc, "pageNum", setPageNum);
    defineGetter(doc, "info", getInfo);
    defineGetter(doc, "documentFileName", getFileName);
    defineMethod(doc, "getURL", launchAddress);
    defineMethod(doc, "addScript", addScript);
    defineMethod(doc, "print", print);
    defineDocCommands(doc);
}

}
