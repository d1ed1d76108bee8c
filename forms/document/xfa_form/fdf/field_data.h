#pragma once

#include "forms/engine/xml/document.h"
#include "pellumo/api/types.h"

class XFADataModelImpl;

// The values of a document's fields as XFDF, and as the data of an XFA form.

// Rich text takes the place of a value there. In the document it stands beside that, and may be
// older or malformed.
enum class RichTextInXFDF { never, whereItIsTheValue };
// An error of the engine when there is no data. The FDF's "F" may become Unicode.
xqDocument MakeXFDFOfFields(CosDoc fdf, RichTextInXFDF richText);
xqDocument MakeXFDFOfFields(PDDoc document, RichTextInXFDF richText, bool withPasswords = false);

// Adds a group "fields" to the data. What can't be the name of an element stands beside a general
// one, where ConvertXDPToXFDF finds it.
void AddFieldData(XFADataModelImpl& data, const xqDocumentImpl& xfdf);
// A field's name without its blanks, or a general one where that is no name of an element.
xqAtom GetElementNameOfField(const xqString& fieldName, bool isGroup);
