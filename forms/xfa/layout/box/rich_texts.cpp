/*
 * Turns the XML of a node's rich text into the content of a stream, and lets the resolver, where
 * there is one, fill the references in it.
 */
#include "forms/xfa/layout/box/rich_texts.h"

#include "forms/engine/markup/xhtml_in.h"
#include "forms/xfa/layout/box/text_resolver.h"
#include "forms/xfa/layout/environment/layout_env.h"
#include "forms/xfa/template/content/ex_data.h"

#include <optional>

void ReadXFARichText(
    XFANodeImpl& node, XFAExDataImpl& rich, XFALayoutEnv& env, xqTextStream& stream)
{
    const xqString markup = rich.getValueText({.asXML = true});
    if (markup.isEmpty())
        return;
    // Lasts to the end of the function, since references are resolved while the reader runs.
    std::optional<XFALayoutTextResolver::Reading> reading;
    if (env.textResolver)
        reading.emplace(*env.textResolver, node);
    xqMarkupXHTMLIn reader(markup, nullptr, nullptr, env.textResolver);
    reader.setStyleSheet(&env.getTextContext().getStyleSheet()); // which makes the links
    stream.replaceWithMarkup(reader);
}
