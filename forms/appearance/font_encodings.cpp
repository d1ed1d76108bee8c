/*
 * Hands out the encodings that the fonts of a form's default resources refer to. A lookup comes
 * first, and when it fails for PDFDocEncoding, the list of differences is turned into a dictionary
 * and entered under that name, so that later calls return the same object. For other names nothing
 * is made up.
 */
#include "forms/appearance/default_resources.h"

#include "forms/util/pdf_objects.h"
#include "pellumo/api/core.h"

#include <cctype>
#include <cstdlib>
#include <sstream>
#include <string>

namespace {

// Where the encoding differs from that of the font: a code, then the characters from there on.
constexpr char pdfDocDifferences[]
    = "24 breve caron circumflex dotaccent hungarumlaut ogonek ring tilde 39 quotesingle 96 grave "
      "128 bullet dagger daggerdbl ellipsis emdash endash florin fraction guilsinglleft "
      "guilsinglright minus perthousand quotedblbase quotedblleft quotedblright quoteleft "
      "quoteright quotesinglbase trademark fi fl Lslash OE Scaron Ydieresis Zcaron dotlessi lslash "
      "oe scaron zcaron 160 Euro 164 currency 166 brokenbar 168 dieresis copyright ordfeminine "
      "172 logicalnot .notdef registered macron degree plusminus twosuperior threesuperior acute "
      "mu 183 periodcentered cedilla onesuperior ordmasculine 188 onequarter onehalf threequarters "
      "192 Agrave Aacute Acircumflex Atilde Adieresis Aring AE Ccedilla Egrave Eacute Ecircumflex "
      "Edieresis Igrave Iacute Icircumflex Idieresis Eth Ntilde Ograve Oacute Ocircumflex Otilde "
      "Odieresis multiply Oslash Ugrave Uacute Ucircumflex Udieresis Yacute Thorn germandbls "
      "agrave aacute acircumflex atilde adieresis aring ae ccedilla egrave eacute ecircumflex "
      "edieresis igrave iacute icircumflex idieresis eth ntilde ograve oacute ocircumflex otilde "
      "odieresis divide oslash ugrave uacute ucircumflex udieresis yacute thorn ydieresis";

CosObj newEncoding(CosDoc document, const char* differences)
{
    CosObj items = Cos.newArray(document, false, 138);
    std::istringstream words{differences};
    // A word that starts with a digit becomes an integer and sets the code, and the names after it
    // count on from there. In "172 logicalnot .notdef registered" the .notdef takes up 173, so
    // that registered lands on 174. Without it the names up to the next number would move down by
    // one.
    for (std::string word; words >> word;)
        Cos.insertArrayItem(items, Cos.getArrayLength(items),
            std::isdigit(static_cast<unsigned char>(word[0]))
                ? Cos.newInteger(document, false, std::atoi(word.c_str()))
                : Cos.newNameFromString(document, false, word.c_str()));
    CosObj encoding = Cos.newDictionary(document, true, 3);
    Cos.putDictEntry(encoding, "Type"_atom, Cos.newName(document, false, "Encoding"_atom));
    Cos.putDictEntry(encoding, "Differences"_atom, items);
    return encoding;
}

}

CosObj GetOrAddDREncoding(CosObj resources, Atom name)
{
    // An entry that isn't null is returned as it stands, whatever its type.
    if (CosObj known = Cos.getDictEntry(resources, "Encoding"_atom); IsDict(known))
        if (CosObj encoding = Cos.getDictEntry(known, name); !IsNull(encoding))
            return encoding;
    // Other names that the resources lack give the null object, and the resources stay unchanged.
    if (name != "PDFDocEncoding"_atom)
        return Cos.getNullObject();
    CosObj encoding = newEncoding(Cos.getObjectDoc(resources), pdfDocDifferences);
    // The dictionary of encodings may be missing so far, so it is made here if need be.
    Cos.putDictEntry(GetOrCreateDictEntry(resources, "Encoding"_atom), name, encoding);
    return encoding;
}
