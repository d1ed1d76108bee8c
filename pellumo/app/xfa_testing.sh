# Sourced behind testing.sh by the tests of XFA forms.
xfa=$forms/xfa

# make NAME [OPTION]: the form of that name as a PDF.
make()
{
    python3 "$xfa/to_pdf.py" "$xfa/$1.xdp" "$work/$1.pdf" "${@:2}" || fail "$1.pdf is not made"
}

# form NAME CONTENT DATA [OPTION]: a form of that content, as a PDF. What $head has stands on each page.
form()
{
    cat >"$work/$1.xdp" <<END
<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.6/"><subform name="f" layout="tb">
<pageSet><pageArea>${head-}<contentArea w="500pt" h="700pt"/><medium short="595pt" long="842pt"/></pageArea></pageSet>
$2</subform></template>
<xfa:datasets xmlns:xfa="http://www.xfa.org/schema/xfa-data/1.0/"><xfa:data><f>$3</f></xfa:data></xfa:datasets></xfa>
END
    python3 "$xfa/to_pdf.py" "$work/$1.xdp" "$work/$1.pdf" "${@:4}" || fail "$1.pdf is not made"
}

# button NAME SCRIPT
button()
{
    echo "<field name='$1' w='80pt' h='20pt'><ui><button/></ui><bind match='none'/><event activity='click'><script>$2</script></event></field>"
}

# data FILE EXPRESSION: what XPath finds in the data that the file stores.
data()
{
    qpdf --json --json-stream-data=inline --decode-level=all "$1" >"$work/json"
    python3 - "$work/json" >"$work/data.xml" <<'END'
import base64, json, sys

objects = json.load(open(sys.argv[1]))["qpdf"][1]
value = lambda reference: objects["obj:" + reference]
catalog = value(objects["trailer"]["value"]["/Root"])["value"]
form = catalog["/AcroForm"]
form = value(form)["value"] if isinstance(form, str) else form
entry = form["/XFA"]
entry = value(entry)["value"] if isinstance(entry, str) else entry
packets = dict(zip(entry[::2], entry[1::2]))
sys.stdout.buffer.write(base64.b64decode(value(packets["u:datasets"])["stream"]["data"]))
END
    xmllint --xpath "$2" "$work/data.xml" 2>/dev/null
}
