/*
 * Writes a PDF document as text: the keys of its catalog, then for each page its resource keys,
 * media box, default matrix and the marked containers in its content. DumpPdf opens the file and
 * goes through the pages, and dumpPage holds a page's content for as long as it is walked. From
 * there dumpContent picks out containers, dumpContainer shows their forms and text, and dumpForm
 * goes into a form through dumpContent again, one level deeper and with the offset summed up so
 * far.
 */
#include "forms/document/xfa_output/formfields/dumps/dump_file.h"
#include "forms/document/xfa_output/formfields/dumps/dumps.h"
#include "forms/fields/appearance/fonts/system_fonts.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/page_pde_content.h"
#include "pellumo/api/pd_model.h"

namespace {

// Lists the names of the keys but not their values. What isn't a dictionary gets no section at
// all, not even an empty one.
void dumpKeys(DumpFile& file, CosObj dictionary, const char* title)
{
    if (!IsDict(dictionary))
        return;
    file.text() << "Start " << title << '\n';
    // The callback can't capture anything, so the file reaches it through the data pointer.
    // Returning true goes on to the next entry.
    Cos.enumerateEntries(dictionary, hostCallback<[](CosObj key, CosObj, void* data) {
        static_cast<DumpFile*>(data)->text()
            << ' ' << Core.getAtomString(Cos.getNameAtom(key)) << '\n';
        return true;
    }>(),
        &file);
    file.text() << "End " << title << '\n';
}

void dumpRect(DumpFile& file, const FixedRect& rect, const char* label)
{
    file.text() << label << " (left=";
    file.writeFixed(rect.left).text() << ", top=";
    file.writeFixed(rect.top).text() << ", right=";
    file.writeFixed(rect.right).text() << ", bottom=";
    file.writeFixed(rect.bottom).text() << ") ";
}

// Shows just the offsets, so scaling or rotation can't be seen in a dump.
void dumpMatrix(DumpFile& file, const FixedMatrix& matrix)
{
    file.text() << " Matrix( h= ";
    file.writeFixed(matrix.h).text() << ", v= ";
    file.writeFixed(matrix.v).text() << ") ";
}

// Writes nothing where the entry is missing or isn't a string.
void dumpString(DumpFile& file, CosObj dictionary, Atom key)
{
    if (const auto text = GetDictValueOfType(dictionary, key, CosKind::string))
        file.text() << ToDumpText(FormString::fromCosObj(*text));
}

// Declared ahead because dumpForm and dumpContent call each other.
void dumpContent(DumpFile& file, PageContent content, std::size_t depth, const FixedMatrix& matrix);

// The matrix is a copy, so what a form adds to it doesn't carry over to the elements after it.
void dumpForm(
    DumpFile& file, ContentElement form, std::size_t depth, FixedMatrix matrix, bool showsContent)
{
    const CosObj stream = PDFEditRead.getElementCosObj(form);
    file.writeCosObjLine(stream);
    if (Cos.dictHasKey(stream, "Matrix"_atom)) {
        const FixedMatrix own = GetMatrixEntry(stream, "Matrix"_atom);
        // An offset of 10, 20 from outside and a form's own 5, 0 are shown as 15, 20. A form
        // without a matrix passes on the outer one and prints none.
        matrix.h += own.h;
        matrix.v += own.v;
        dumpMatrix(file, matrix);
    }
    dumpRect(file, PDFEditRead.getElementBBox(form), "BBox");
    if (!showsContent)
        return;
    const HeldContent<PageContent> content{PDFEditWrite.getFormContent(form)};
    dumpContent(file, content.get(), depth + 1, matrix);
}

void dumpContainer(
    DumpFile& file, ContentElement container, std::size_t depth, const FixedMatrix& matrix)
{
    const Atom tag = PDFEditRead.getContainerTag(container);
    file.text() << " \n";
    file.indent(depth).text() << Core.getAtomString(tag) << ' ';
    CosObj properties = nullptr;
    // A container without properties ends after its tag, and its content isn't looked at.
    if (!PDFEditRead.getContainerDict(container, &properties))
        return;
    dumpString(file, properties, "T"_atom);
    // Forms directly in these two are shown by object, matrix and box, but their content isn't
    // entered.
    const bool isLeaf = tag == "Field"_atom || tag == "Draw"_atom;
    const PageContent content = PDFEditRead.getContainerContent(container);
    for (std::int32_t i = 0; i < PDFEditRead.getContentElementCount(content); ++i) {
        const ContentElement element = PDFEditRead.getContentElement(content, i);
        if (PDFEditRead.getElementType(element) == ElementKind::form) {
            dumpForm(file, element, depth, matrix, !isLeaf);
            if (i >= 2) {
                file.text() << "More than one form in the content!!!!\n";
                return;
            }
        } else if (PDFEditRead.getElementType(element) == ElementKind::text) {
            // Sized beforehand, since the bytes are written straight into the string's buffer.
            // They go to the file as they are, without conversion.
            std::string bytes(static_cast<std::size_t>(PDFEditRead.getTextSize(element)), '\0');
            PDFEditRead.getTextBytes(element, reinterpret_cast<std::uint8_t*>(bytes.data()));
            file.text() << "Text(" << bytes << ')';
        }
    }
}

void dumpContent(DumpFile& file, PageContent content, std::size_t depth, const FixedMatrix& matrix)
{
    // Bounds the recursion through nested forms. Containers are still shown at depth 249, but no
    // longer at 250.
    constexpr std::size_t mostLevels = 250;
    for (std::int32_t i = 0; i < PDFEditRead.getContentElementCount(content); ++i) {
        const ContentElement element = PDFEditRead.getContentElement(content, i);
        if (depth < mostLevels && PDFEditRead.getElementType(element) == ElementKind::container)
            dumpContainer(file, element, depth, matrix);
    }
}

void dumpPage(DumpFile& file, PDPage page)
{
    dumpKeys(file, PDModel.getPageResources(page), "Resources");
    const FixedMatrix matrix = PDModel.getPageDefaultMatrix(page);
    dumpRect(file, PDModel.getMediaBox(page), "MediaBox");
    dumpMatrix(file, matrix);
    file.text() << " \nStart Page Content";
    // Acquired content has to be released once the walk is over. Depth 1 indents the outermost
    // containers by one space.
    dumpContent(file, PagePDEContent.acquirePageContent(page), 1, matrix);
    PagePDEContent.releasePageContent(page);
    file.text() << " \nEnd Page Content\n";
}

}

void DumpPdf(const std::string& name, PDDoc document, const std::string& header)
{
    DumpFile file(name, header);
    const std::int32_t count = PDModel.getPageCount(document);
    file.text() << "Number of Pages: " << count << '\n';
    dumpKeys(file, Cos.getDocRoot(PDModel.getCosDoc(document)), "Catalog");
    for (std::int32_t i = 0; i < count; ++i) {
        file.text() << "Page " << i + 1 << '\n';
        // The acquired page is owned by a temporary that lasts until dumpPage returns, so one page
        // is held at a time. Pages are acquired from 0 but labelled from 1.
        dumpPage(file, HeldPage::own(PDModel.acquirePage(document, i)).get());
    }
}
