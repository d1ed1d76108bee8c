/*
 * Checks how schemas become declarations by building them from small XML snippets, loading them
 * and comparing the one-line text of describeModel with a literal. The helpers at the top nest
 * into each other to write the snippets. Most expectations hold a type's numeric code, so a
 * changed enumeration value shows up here too. The last test covers only how the location of a
 * referenced document is resolved.
 */
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/schema/referenced_documents.h"
#include "forms/engine/schema/schema_error_ids.h"
#include "forms/engine/schema/xsd/testing.h"
#include "forms/engine/xml/testing.h"
#include "forms/engine/xml/vocabularies.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

xqDocument parse(const std::string& text)
{
    xqFixedMemoryStreamFile stream(text);
    return LoadSelfContainedXML(stream);
}

xqXSDModel load(const std::string& content, const xqASModelImpl::Options& options = {})
{
    // The parsed document is a temporary that lives until CreateSchemaModel returns.
    return CreateSchemaModel(*parse(schemaOf(content))->getDocumentElement(), options);
}

xqASElementDeclarationImpl& first(const xqXSDModel& model)
{
    // A model without declarations, or one that starts with something else than an element, throws
    // here and fails the test instead of yielding a wrong object.
    return dynamic_cast<xqASElementDeclarationImpl&>(
        *model->getRootElementDeclaration()->getContentModel()->items.at(0));
}

std::string element(const std::string& name, const std::string& type, const std::string& more = {})
{
    return "<element name='" + name + "' type='" + type + "' " + more + "/>";
}
std::string named(const std::string& kind, const std::string& name, const std::string& content)
{
    return "<" + kind + " name='" + name + "'>" + content + "</" + kind + ">";
}
std::string in(const std::string& kind, const std::string& content)
{
    return "<" + kind + ">" + content + "</" + kind + ">";
}
std::string from(const std::string& how, const std::string& base, const std::string& content = {})
{
    return "<" + how + " base='" + base + "'>" + content + "</" + how + ">";
}
// The names are separated by white space, and an empty list is a case of its own below.
std::string unionOf(const std::string& members)
{
    return "<union memberTypes='" + members + "'/>";
}

// Gives the type T of each case a global element, as types don't show in the text by themselves.
const std::string ofT = element("e", "t:T");

}

TEST(XMLSchema, SimpleTypesBecomeBuiltInOnes)
{
    // B restricts A to a value that A doesn't have, so a test can tell whose values were kept.
    const std::string lists
        = named("simpleType", "A", from("restriction", "xs:token", "<enumeration value='a'/>"))
        + named("simpleType", "B", from("restriction", "t:A", "<enumeration value='b'/>"));
    // A name outside the XML Schema namespace, like u:int, or a type restricting itself gives code
    // 0. In a union the order counts: date before string gives 11, string before date gives 1.
    // Enumerations are merged, a and b into {a b}, and the missing t:gone is passed over. One
    // member without an enumeration, like xs:token, allows more than the listed values, so the
    // result has none.
    for (const auto& [content, expected] :
        std::initializer_list<std::pair<std::string, const char*>>{
            {"<annotation/>", "e:0"},
            {"<list itemType='xs:int'/>", "e:1"},
            {from("restriction", "u:int"), "e:0"},
            {from("restriction", "t:T"), "e:0"},
            {from("restriction", "t:A"), "e:21{a}"},
            {in("restriction", in("simpleType", from("restriction", "positiveInteger"))), "e:44"},
            {unionOf("xs:int xs:short"), "e:36"},
            {unionOf("xs:int\txs:decimal"), "e:3"},
            {unionOf("xs:date xs:string"), "e:11"},
            {unionOf("xs:string xs:date"), "e:1"},
            {unionOf(""), "e:1"},
            {unionOf("t:A B t:gone"), "e:21{a b}"},
            {unionOf("t:A xs:token"), "e:21"},
        })
        EXPECT_EQ(describeModel(*load(ofT + lists + named("simpleType", "T", content))), expected)
            << content;

    // T comes before the U that it restricts, so the order of declarations must not matter.
    const auto model = load(ofT
        + named("simpleType", "T",
            from("restriction", "t:U",
                "<maxInclusive value='99'/><length value='x'/><maxLength value='4294967296'/>"))
        + named("simpleType", "U",
            from("restriction", "xs:int", "<maxInclusive value='100'/><totalDigits value='0'/>")));
    const xqASPrimitiveTypeImpl& type = *first(model).dataType;
    // The 99 of T replaces the 100 of U. A length of "x" is no number and 4294967296 is one more
    // than 32 bits hold, and both end as unbounded. A totalDigits of 0 is raised to 1.
    EXPECT_EQ(
        std::tuple(type.maxInclusive, type.length, type.maxLength, type.totalDigits, type.prefix),
        std::tuple("99"_xq, xqASUnbounded, xqASUnbounded, 1U, "xs"_xa));
    // A facet that no step of the derivation mentions stays unset.
    EXPECT_FALSE(type.minLength);
}

TEST(XMLSchema, ComplexTypesAreReadIntoTheirElements)
{
    const std::string a = element("a", "xs:string"), b = element("b", "xs:int");
    // G, loop and M each refer to themselves, so reading them ends only if the way back into a
    // component is refused.
    const std::string shared
        = named("complexType", "Base", in("choice", a + b) + "<attribute name='id' type='xs:ID'/>")
        + named("complexType", "Price",
            in("simpleContent", from("extension", "xs:decimal", "<attributeGroup ref='t:G'/>")))
        + named("attributeGroup", "G", "<attribute ref='t:unit'/><attributeGroup ref='t:G'/>")
        + "<attribute name='unit' type='xs:token'/><attribute name='loop' ref='t:loop'/>"
        + named("group", "M", in("sequence", a + "<group ref='t:M' minOccurs='0'/>"));
    const auto complex
        = [](const std::string& derivation) { return in("complexContent", derivation); };
    // Recursion costs only the part that leads back: M inside M leaves "()?", and an element of
    // type T inside T disappears. An unknown type keeps its element, with code 0. An extension
    // puts its group into the inherited one, so Base's choice gets (c:12) as a third item. A
    // restriction keeps only what both sides have: a isn't repeated and goes, new isn't in Base
    // and goes, and b stays with its narrower type 38. The id made required keeps the inherited
    // type 27.
    for (const auto& [content, expected] :
        std::initializer_list<std::pair<std::string, const char*>>{
            {"", "e:45"},
            {"<sequence maxOccurs='unbounded'><annotation/><any/><all/>" + in("choice", a + b)
                    + element("c", "gone", "minOccurs='2' maxOccurs='5'") + "</sequence>",
                "e:45(#annotation, (a:1 | b:36), c[2,5]:0)+"},
            {in("all", a + element("again", "t:T") + "<element ref='t:e'/>"), "e:45(a:1)"},
            {"<group ref='t:M' minOccurs='0'/>", "e:45((a:1, ()?))?"},
            {"<sequence xmlns:h='http://www.w3.org/1999/xhtml'><element ref='h:body'/></sequence>",
                "e:45(body:1)"},
            {"<attribute ref='t:loop'/>", "e:45@loop"},
            {complex(from("extension", "t:Base", in("sequence", element("c", "date")))),
                "e:45@id:27(a:1 | b:36 | (c:12))"},
            {complex(from("restriction", "t:Base",
                 in("choice", element("b", "xs:byte", "minOccurs='0'") + element("new", "xs:int"))
                     + "<attribute name='id' use='required'/>")),
                "e:45@id:27!(b?:38)"},
            {complex(from("restriction", "anyType", in("sequence", a))), "e:45(a:1)"},
            {complex(from("extension", "t:T", in("sequence", a))), "e:45(a:1)"},
            {in("simpleContent", from("extension", "t:Price", "<attribute name='tax'/>")),
                "e:5@unit:21@tax"},
            {in("simpleContent",
                 from("restriction", "t:Price", "<enumeration value='1'/><attribute name='x'/>")),
                "e:5{1}@unit:21"},
            {in("simpleContent", from("restriction", "t:T")), "e:45"},
        })
        EXPECT_EQ(describeModel(*load(ofT + shared + named("complexType", "T", content))), expected)
            << content;
}

TEST(XMLSchema, OptionsChooseWhatIsRead)
{
    // third stands before second, though it can replace head only by way of second.
    const xqDocument document = parse(schemaOf(
        named("element", "r",
            in("complexType", in("sequence", "<element ref='t:head' minOccurs='0'/>"))
                + named("keyref", "k", "<selector xpath='.'/><field xpath='a'/><field xpath='b'/>"))
        + element("head", "xs:int", "maxOccurs='unbounded'")
        + element("third", "xs:byte", "substitutionGroup='t:second'")
        + element("second", "xs:short", "substitutionGroup='t:head'") + "<notation name='n'/>"));
    // Unlike load, this passes the options as text, so their parsing is tested as well.
    const auto loadWith = [&](const char* options) {
        const auto loader = makeRef<xqASAppModelImpl>();
        loader->addModelFactory(makeRef<xqXSDModelFactoryImpl>());
        loader->load(*document, options);
        return xqXSDModel(castObject<xqXSDModelImpl>(loader->getModelByType("XMLSchemaModel"_xa)));
    };
    // Either kind of quote is taken, and "1x" is no number and sets no limit of 1. The text
    // "head*" joins the minOccurs of 0 from the reference with the unbounded maxOccurs of the
    // global declaration. Because r refers to head, second is read after the other globals, and
    // then third, as a member of second.
    EXPECT_EQ(describeModel(*loadWith(" root='r' maxResolvedNodes=\"1x\"")),
        "r:45(head*:36), #notation, second:37, third:38");
    // Here the globals keep the order of the schema, and their types aren't read, hence the zeros.
    EXPECT_EQ(
        describeModel(*loadWith("load='globals'")), "r:0, head:0, third:0, second:0, #notation");
    // With a limit of 0 the first element is already too much, while a notation doesn't count.
    EXPECT_EQ(describeModel(*loadWith("maxResolvedNodes='0'")), "#notation");
    EXPECT_THAT(first(loadWith("")).identityConstraints.at(0)->fields, ElementsAre("a", "b"));
    EXPECT_THAT(first(loadWith("loadIdentityConstraints='no'")).identityConstraints, IsEmpty());
    // In turn: no "=", no value, a space before the value, an open quote, and a name in the wrong
    // case.
    for (const char* options : {"root", "root=", "root= 'a'", "root='a", "Root='a'"})
        EXPECT_EQ(errorOf([&] { loadWith(options); }), SchemaError::invalidOption) << options;
    // A name can't begin with a digit. This throws, unlike a missing type, which is passed over.
    EXPECT_EQ(errorOf([] { load("<element name='1st'/>"); }), SchemaError::invalidElementName);
}

TEST(XMLSchema, AnnotationsKeepTextsAndRelations)
{
    const auto annotation = [](const std::string& attributes, const std::string& content) {
        return std::string("<annotation xmlns:dc='http://purl.org/dc/elements/1.1/' xmlns:dd='")
            + dataDescriptionNamespace + "'><appinfo " + attributes + ">" + content
            + "</appinfo></annotation>";
    };
    const auto model = load(named("element", "e",
        in("complexType",
            annotation("dd:primaryKey='@t:id, name'", "one <dc:title>Title</dc:title> <b/>")
                + in("sequence", annotation("", "<dd:association dd:target='u:other'/>")))));
    // Puts the number of its kind before each text, so that one string checks both.
    const auto contents = [](const xqASAnnotationImpl& node) {
        std::vector<std::string> texts;
        for (const auto& [kind, text] : node.getContents())
            texts.push_back(std::to_string(static_cast<int>(kind)) + text.c_str());
        return texts;
    };
    // The prefix t occurs only inside an attribute value, so its declaration has to be written out
    // with the fragment, or "@t:id" would lose its meaning. The title is missing here because it
    // becomes a property, checked next.
    EXPECT_THAT(contents(*first(model).annotation),
        ElementsAre(AllOf(StartsWith("4<dd:primaryKey"), HasSubstr("xmlns:t=\"urn:t\"")), "1one ",
            StartsWith("1<b ")));
    EXPECT_EQ(first(model).annotation->getProperties().at(0).text, "Title");
    EXPECT_THAT(
        contents(dynamic_cast<xqASAnnotationImpl&>(*first(model).getContentModel()->items[0])),
        ElementsAre(AllOf(StartsWith("3<dd:association"), HasSubstr("xmlns:u=\"urn:u\""))));
}

TEST(XMLSchema, SchemasOfOneFileIncludeEachOtherAndThemselves)
{
    const auto withId = [](const std::string& id, std::string schema) {
        // The 7 is the length of "<schema", so the id lands right behind the element name.
        return schema.insert(7, " id='" + id + "'");
    };
    // main includes itself, and free is included from both namespaces. As free has no target
    // namespace, its T has to be found as t:T and as u:T. The location that isn't in this document
    // and the unknown externalSchema must do no harm.
    const std::string text = "<all>"
        + withId("main",
            schemaOf("<include schemaLocation='#main'/><include schemaLocation='#free'/>"
                     "<import namespace='urn:u' schemaLocation='#other'/>"
                     "<include schemaLocation='/etc/passwd'/>"
                + element("e", "u:T") + element("f", "t:T") + "<externalSchema/>"))
        + withId("free", schemaOf(named("simpleType", "T", from("restriction", "xs:int")), ""))
        + withId("other",
            schemaOf("<include schemaLocation='#free'/>" + element("g", "xs:date"), "urn:u"))
        + "</all>";
    const xqDocument document = parse(text);
    // Only the first schema is passed in. The other two have to be found by their ids in the same
    // document.
    const xqXSDModel model
        = CreateSchemaModel(*asElement(document->getDocumentElement()->getFirstChild()));
    // The globals of the imported schema follow those of main.
    EXPECT_EQ(describeModel(*model), "e:36, f:36, g:12");
    EXPECT_TRUE(model->isKnownNamespace("urn:u"_xa));
    // free has no namespace of its own, but that doesn't make the empty one known.
    EXPECT_FALSE(model->isKnownNamespace(""_xa));
    // A second parse of the same text serves as the untouched copy to compare with.
    EXPECT_EQ(describe(*document), describe(*parse(text)));
}

TEST(XMLSchema, NeitherDepthNorDoublingHasItsWay)
{
    std::string doubling
        = element("u", "t:U0") + named("element", "g", in("complexType", "<group ref='t:G0'/>"));
    std::string chain = "<element name='deep' type='t:C0'/><element name='r0' ref='t:r1'/>";
    // Each level names the next one twice, so 60 levels would be read 2 to the power of 60 times
    // if only recursion were stopped.
    for (int i = 0; i < 60; ++i) {
        const std::string here = std::to_string(i), next = std::to_string(i + 1);
        const std::string group = "<group ref='t:G" + next + "'/>";
        doubling += named("simpleType", "U" + here, unionOf("t:U" + next + " t:U" + next))
            + named("group", "G" + here, in("sequence", group + group));
    }
    // This chain has no doubling but is 20000 steps deep, far beyond the reader's maxDepth of 200,
    // and would strain the stack if it were followed to its end.
    for (int i = 0; i < 20000; ++i)
        chain += named("complexType", "C" + std::to_string(i),
            in("complexContent", from("extension", "t:C" + std::to_string(i + 1))));
    // The exact text depends on where the limit strikes, so only its size is checked.
    EXPECT_THAT(describeModel(*load(doubling, {.maxResolvedNodes = 2000})), SizeIs(Lt(20000)));
    EXPECT_EQ(describeModel(*load(chain)), "deep:45, r0:0");
}

TEST(ReferencedDocuments, AreFoundBesideTheOneThatNamesThem)
{
    // A slash in the query of the base doesn't count as a folder, and "../" is resolved in the
    // path but kept in a query. A leading slash goes back to the host and keeps its port, a host
    // without a path gets a slash, and a full address replaces the base. Backslashes separate
    // folders too.
    for (const auto& [location, base, expected] : std::initializer_list<std::array<const char*, 3>>{
             {"b.xsd", "http://h/a/s?wsdl=x/y", "http://h/a/b.xsd"},
             {"../c/./b.xsd?p=../q", "http://h/a/s", "http://h/c/b.xsd?p=../q"},
             {"/etc/passwd", "http://h:81/a/s", "http://h:81/etc/passwd"},
             {"b", "http://h", "http://h/b"},
             {"https://g/b", "http://h/a", "https://g/b"},
             {"b", "C:\\d\\a.wsdl", "C:\\d\\b"},
             {"b", "a", "b"},
         })
        EXPECT_EQ(ResolveLocation(location, GetFolderOfLocation(base)), expected);
}
