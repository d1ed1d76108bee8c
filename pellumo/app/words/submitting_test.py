import base64
import email
import email.policy
import json
import os
import socket
import ssl
import subprocess
import sys
import tempfile
import time
import unittest
import xml.etree.ElementTree as XML
from pathlib import Path
from urllib.parse import parse_qsl, quote, urlsplit

from web_server import WebServer

PROGRAM, WORK = sys.argv[1:3]
HTML, GET, COORDINATES, XFDF, APPEND_SAVES, PDF, XDP = 4, 8, 16, 32, 64, 256, 0x1000


def pdf_text(text):
    return "<FEFF" + text.encode("utf-16-be").hex() + ">"


def fdf(entries):
    return f"%FDF-1.2\n1 0 obj <</FDF <<{entries}>> >> endobj\ntrailer <</Root 1 0 R>>\n%%EOF\n".encode()


def form(action, name="", catalog=""):
    """The text fields name and city and the button send, with more entries for the first."""
    fields = [f"/T (name) /FT /Tx {name}", "/T (city) /FT /Tx /V (Oslo & Co)",
              f"/T (send) /FT /Btn /Ff 65536 /A <<{action}>>"]
    objects = [f"<</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R 5 0 R 6 0 R]>> {catalog}>>",
               "<</Type /Pages /Kids [3 0 R] /Count 1>>",
               "<</Type /Page /Parent 2 0 R /MediaBox [0 0 300 300] /Annots [4 0 R 5 0 R 6 0 R]>>"]
    objects += [f"<</Type /Annot /Subtype /Widget /F 4 /P 3 0 R /DA (/Helv 10 Tf 0 g) "
                f"/Rect [10 {250 - 40 * i} 210 {270 - 40 * i}] {field}>>" for i, field in enumerate(fields)]
    text, table = "%PDF-1.7\n", "xref\n0 7\n0000000000 65535 f \n"
    for number, body in enumerate(objects, 1):
        table += f"{len(text):010} 00000 n \n"
        text += f"{number} 0 obj\n{body}\nendobj\n"
    return f"{text}{table}trailer <</Size 7 /Root 1 0 R>>\nstartxref\n{len(text)}\n%%EOF\n".encode()


def submit_to(url, flags=0):
    return f"/S /SubmitForm /F <</FS /URL /F ({url})>> /Flags {flags}"


class Submitting(unittest.TestCase):
    def setUp(self):
        self.folder = Path(tempfile.mkdtemp(dir=WORK))
        self.server = WebServer(self.folder)
        self.environment = dict(os.environ, XDG_DATA_HOME=self.folder, no_proxy="*", TMPDIR=self.folder / "tmp")
        (self.folder / "tmp").mkdir()
        self.put("thanks.txt", b"Thank you.")
        self.put("answer.fdf", fdf("/Fields [<</T (city) /V (Lima)>>]"))

    def put(self, name, content):
        (self.folder / name).write_bytes(content)
        return self.folder / name

    def press(self, action, *words, replies=("Allow",), status=0, says="", disk="unlimited", **entries):
        """What the program prints: the words, then the press, then the fields."""
        answers = [word for reply in replies for word in ("answer", reply)]
        file = self.put("form.pdf", form(action, **entries))
        done = subprocess.run(["prlimit", f"--fsize={disk}", PROGRAM, file, *words, *answers, "press", "send", "fields"],
                              capture_output=True, text=True, env=self.environment, timeout=200,
                              restore_signals=False)  # so that a write beyond the limit fails, and does not kill
        self.assertEqual(done.returncode, status, done.stderr)
        self.assertIn(says, done.stderr)
        self.assertEqual(list((self.folder / "tmp").iterdir()), [])
        self.errors = done.stderr
        return done.stdout

    def send(self, path, flags=0, *words, **options):
        return self.press(submit_to(self.server.url + path, flags), *words, **options)

    def received(self, flags, *words, **options):
        self.send("/file/thanks.txt", flags, *words, says="Thank you.", **options)
        return self.server.requests[-1]

    def read_by_qpdf(self, content, *options):
        return json.loads(subprocess.run(["qpdf", "--json", *options, self.put("received", content)],
                                         capture_output=True).stdout)

    def test_fdf(self):
        request = self.received(0, "type", "name", "Ann Żak")
        self.assertEqual(request.headers["Content-Type"], "application/vnd.fdf")
        self.assertEqual(request.headers["User-Agent"], "PeluForms")
        self.assertRegex(request.headers["Pellumo-Version"], r"^\d+\.\d+\.\d+$")
        self.assertNotIn(self.folder.name.encode(), request.body)
        # qpdf opens nothing that has no pages.
        body = request.body.replace(b"%FDF-", b"%PDF-").replace(b"/FDF", b"/Pages <</Kids []>> /FDF", 1)
        objects = self.read_by_qpdf(body, "--json-key=qpdf")["qpdf"][1]
        fields = objects["obj:" + objects["trailer"]["value"]["/Root"]]["value"]["/FDF"]["/Fields"]
        self.assertEqual({field["/T"]: field.get("/V") for field in fields},
                         {"u:city": "u:Oslo & Co", "u:name": "u:Ann Żak", "u:send": None})

    def test_what_was_sent_is_offered_again_without_a_save(self):
        self.environment["XDG_CONFIG_HOME"] = self.folder
        self.received(HTML, "prefer", "FormsPrefs", "InlineAutoComplete", "true", "type", "name", "Ann Żak")
        self.assertTrue(self.press("", "suggest", "name", "A", replies=()).startswith("Ann Żak\n"))

    def test_xfdf(self):
        request = self.received(XFDF | HTML, "type", "name", "Ann Żak")
        self.assertEqual(request.headers["Content-Type"], "application/vnd.zorvik.xfdf; charset=utf-8")
        values = {field.get("name"): field.findtext("{*}value")
                  for field in XML.fromstring(request.body).findall(".//{*}field")}
        self.assertEqual((values["name"], values["city"]), ("Ann Żak", "Oslo & Co"))

    def test_url_encoded(self):
        request = self.received(HTML | COORDINATES, "type", "name", "Ann Żak")
        self.assertEqual(dict(parse_qsl(request.body.decode())),
                         {"name": "Ann Żak", "city": "Oslo & Co", "send.x": "100", "send.y": "10"})

    def test_a_server_knows_the_charset_whatever_was_typed(self):
        url = self.server.url + "/file/thanks.txt"
        for wish, charset, name in [("", "utf-8", "Jörg"), ("", "utf-8", "日本"), ("/CharSet (shift-jis)", "shift_jis", "日本"),
                                    ("/CharSet (a\\r\\nX: y)", "utf-8", "Jörg")]:
            with self.subTest(wish + name):
                self.press(submit_to(url, HTML) + wish, "type", "name", name)
                request = self.server.requests[-1]
                self.assertEqual(request.headers["Content-Type"], "application/x-www-form-urlencoded; charset=" + charset)
                self.assertEqual(dict(parse_qsl(request.body.decode(), encoding=charset))["name"], name)

    def test_get_has_the_data_as_its_query(self):
        self.send("/file/thanks.txt?a=1#top", HTML | GET, "type", "name", "Ann")
        request = self.server.requests[0]
        self.assertEqual(request.command, "GET")
        self.assertEqual(parse_qsl(urlsplit(request.path).query),
                         [("a", "1"), ("city", "Oslo & Co"), ("name", "Ann")])
        self.assertEqual(self.received(GET).command, "POST")  # FDF fits into no query

    def test_multipart(self):
        content = bytes(range(256)) * 40
        file = self.put("photo.png", content)
        request = self.received(HTML, "answer", file, "script", "getField('name').browseForFileToSubmit()",
                                name="/Ff 1048576")
        message = email.message_from_bytes(
            f"Content-Type: {request.headers['Content-Type']}\r\n\r\n".encode() + request.body)
        parts = {part.get_param("name", header="Content-Disposition"): part.get_payload(decode=True)
                 for part in message.get_payload()}
        self.assertEqual((parts["name"], parts["city"]), (content, b"Oslo & Co"))

    def test_pdf(self):
        request = self.received(PDF | XFDF, "type", "name", "Ann")
        self.assertEqual(request.headers["Content-Type"], "application/pdf")
        fields = self.read_by_qpdf(request.body, "--json-key=acroform")["acroform"]["fields"]
        self.assertIn(("name", "u:Ann"), [(field["fullname"], field["value"]) for field in fields])

    def test_xdp(self):
        request = self.received(XDP, "type", "name", "Ann Żak")
        self.assertEqual(request.headers["Content-Type"], "application/vnd.zorvik.xdp+xml; charset=utf-8")
        data = XML.fromstring(request.body).find(".//fields")
        self.assertEqual({field.tag: field.text for field in data}, {"city": "Oslo & Co", "name": "Ann Żak"})
        self.assertNotIn(self.folder.name.encode(), request.body, "where the form lies is nobody else's business")

    def test_a_password_stays_in_the_form_and_out_of_the_pdf_that_goes_with_the_data(self):
        form = self.put("code.xdp", f"""<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.6/"><subform name="f">
            <field name="code"><ui><passwordEdit/></ui></field>
            <field name="send"><ui><button/></ui><bind match="none"/><event activity="click">
            <submit format="xdp" embedPDF="1" target="{self.server.url}/file/thanks.txt"/></event></field>
            </subform></template></xfa>""".encode())
        subprocess.run([sys.executable, "resources/test-forms/xfa/to_pdf.py", form, self.folder / "code.pdf"], check=True)
        done = subprocess.run([PROGRAM, self.folder / "code.pdf", "type", "f[0].code[0]", "hunter2", "answer", "Allow",
                               "press", "f[0].send[0]", "fields"], capture_output=True, text=True, env=self.environment)
        self.assertIn("code[0]\ttext\t********", done.stdout, done.stderr)
        body = XML.fromstring(self.server.requests[-1].body)
        self.assertEqual(body.findtext(".//code"), "hunter2")
        sent = self.put("sent.pdf", base64.b64decode(body.findtext(".//{*}chunk")))
        plain = subprocess.run(["qpdf", "--qdf", "--object-streams=disable", sent, "-"], capture_output=True).stdout
        self.assertIn(b"passwordEdit", plain)
        self.assertNotIn(b"hunter2", plain)

    def test_a_live_form_says_that_it_takes_no_fdf(self):
        form = self.put("live.xdp", f"""<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.6/"><subform name="f" layout="tb">
            <pageSet><pageArea><contentArea w="500pt" h="700pt"/><medium short="595pt" long="842pt"/></pageArea></pageSet>
            <field name="city" w="80pt" h="20pt"/><field name="send" w="80pt" h="20pt"><ui><button/></ui><bind match="none"/><event activity="click">
            <submit format="xdp" target="{self.server.url}/file/answer.fdf"/></event></field>
            </subform></template></xfa>""".encode())
        live = self.folder / "live.pdf"
        subprocess.run([sys.executable, "resources/test-forms/xfa/to_pdf.py", form, live, "--dynamic"], check=True)
        done = subprocess.run([PROGRAM, live, "answer", "Allow", "answer", "Allow", "press", "f[0].send[0]"],
                              capture_output=True, text=True, env=self.environment)
        self.assertEqual(done.returncode, 1)
        self.assertIn("XDP and XML only", done.stderr)

    def test_what_an_xdp_answer_replaces_is_told(self):
        self.put("answer.xdp", b'''<?xml version="1.0"?><xdp:xdp xmlns:xdp="http://ns.adobe.com/xdp/"><x:datasets
            xmlns:x="http://www.xfa.org/schema/xfa-data/1.0/"><x:data><f><city>Lima</city></f></x:data></x:datasets></xdp:xdp>''')
        form = self.put("trip.xdp", f"""<xfa><template xmlns="http://www.xfa.org/schema/xfa-template/3.6/"><subform name="f" layout="tb">
            <pageSet><pageArea><contentArea w="500pt" h="700pt"/><medium short="595pt" long="842pt"/></pageArea></pageSet>
            <field name="city" w="80pt" h="20pt"/><field name="send" w="80pt" h="20pt"><ui><button/></ui><bind match="none"/><event activity="click">
            <submit format="xdp" target="{self.server.url}/file/answer.xdp"/></event></field></subform></template></xfa>""".encode())
        trip = self.folder / "trip.pdf"
        for kind in "--needs-rendering", "--dynamic":
            subprocess.run([sys.executable, "resources/test-forms/xfa/to_pdf.py", form, trip, kind], check=True)
            done = subprocess.run([PROGRAM, trip, "type", "f[0].city[0]", "Rome", "answer", "Allow", "press", "f[0].send[0]"],
                                  capture_output=True, text=True, env=self.environment)
            self.assertIn("has replaced what was entered: city (Rome, now Lima)", done.stderr)

    def test_nothing_leaves_without_leave_or_required_values(self):
        self.send("/file/thanks.txt", replies=(), status=1, says="wants to reach " + self.server.url + ".")
        self.send("/file/thanks.txt", replies=("Block",), status=1)
        for flags in 0, HTML, PDF, XDP:
            self.send("/file/thanks.txt", flags, name="/Ff 2 /V ()", status=1, says="required field")
        self.send("/file/thanks.txt", name=f"/T ({'a.' * 250}a) /V (x)", status=1, says="cannot be exported")
        self.press(submit_to(f"file://{self.folder}/written"), status=1, says="web browser")
        self.assertEqual(self.server.requests, [])
        self.assertFalse((self.folder / "written").exists())

    def test_an_answer_about_one_server_or_file_is_for_that_question_alone(self):
        allow = "Allow " + self.server.url
        asks_first = f"/S /ImportData /F (answer.fdf) /Next <<{submit_to(self.server.url + '/file/thanks.txt')}>>"
        self.assertNotIn("Lima", self.press(asks_first, replies=(allow,), status=1))
        self.assertIn("Lima", self.press(asks_first, replies=(allow, f"Allow {self.folder}/answer.fdf")))
        self.send("/file/thanks.txt", replies=("Block " + self.server.url, "Allow"), status=1)
        self.send("/file/thanks.txt", replies=(allow + "0",), status=1)

    def test_relative_address_is_asked_about_as_what_it_leads_to(self):
        self.press(submit_to("thanks.txt"), catalog=f"/URI <</Base ({self.server.url}/file/)>>",
                   says="wants to reach " + self.server.url + ".")
        self.assertEqual(self.server.requests[0].path, "/file/thanks.txt")
        self.press(submit_to("thanks.txt"), status=1, says="The address is not valid.")

    def test_a_base_address_cannot_hide_its_host_behind_a_nul(self):
        self.press(submit_to("/file/thanks.txt"), catalog=f"/URI <</Base ({self.server.url}\\000@127.0.0.1:1/)>>",
                   status=1, says="wants to reach http://127.0.0.1:1.")
        self.assertEqual(self.server.requests, [])

    def test_a_form_that_comes_as_the_answer_can_send_its_changes(self):
        self.put("next.PDF", form(submit_to(self.server.url + "/file/thanks.txt", APPEND_SAVES)))
        self.send("/file/next.PDF", 0, "type", "name", "Eve", "answer", "Allow", "press", "send", "type", "name", "Ann",
                  says="Thank you.")
        self.assertIn("'form.pdf' isn't saved", self.errors)

    def test_answers_fill_the_form(self):
        long = "Lima" * 5000
        self.put("long.fdf", fdf(f"/Fields [<</T (city) /V ({long})>>]").ljust(3 * 8192))
        for name in "answer.xfdf", "answer.XFDF":
            self.put(name, self.received(XFDF).body.replace(b"Oslo &amp; Co", b"Lima"))
        for path, city in [("/file/answer.fdf", "Lima"), ("/file/answer.xfdf", "Lima"),
                           ("/file/answer.XFDF", "Lima"),
                           ("/file/long.fdf", long), ("/unsized/long.fdf", long)]:
            self.assertIn(f"city\ttext\t{city}\n", self.send(path))
            self.assertEqual(self.errors.count("wants to"), 1)
            self.assertIn("has replaced what was entered: city", self.errors)

    def test_an_answer_that_is_too_much_for_a_script_leaves_what_was_typed(self):
        self.put("endless.fdf", fdf("/Fields [<</T (name) /V (endless)>>]"))
        endless = "/AA <</F <</S /JavaScript /JS (while \\(event.value == 'endless'\\);)>> >>"
        kept = self.send("/file/endless.fdf", 0, "type", "city", "Rome", status=1, says="took too long with the answer",
                         name=endless)
        self.assertIn("Rome", kept)

    def test_scripts_of_an_answer_need_their_own_leave(self):
        self.put("script.fdf", fdf("/JavaScript <</After (getField\\('name'\\).value = 'ran')>>"))
        self.assertIn("name\ttext\tran\n", self.send("/file/script.fdf", replies=("Allow", "Allow")))
        self.send("/file/script.fdf", status=1, says="data with scripts")

    def test_the_form_that_an_answer_names_is_fetched_and_filled(self):
        self.put("other.pdf", form("", name="/V (of the other)"))
        self.put("names.fdf", fdf("/F (other.pdf) /Fields [<</T (city) /V (Lima)>>]"))
        shown = self.send("/file/names.fdf", replies=("Allow", "Allow"))
        self.assertIn("city\ttext\tLima\nname\ttext\tof the other\n", shown)
        self.assertEqual(self.server.requests[1].headers["User-Agent"], "RequestPDF")
        self.assertIn("of the other", self.send("/file/other.pdf"))

    def test_a_form_or_template_is_fetched_only_from_where_the_person_allows(self):
        other = WebServer(self.folder)
        self.put("other.pdf", form("", catalog="/Names <</Pages <</Names [(t) 3 0 R]>> >>"))
        there = f"{other.url}/file/other.pdf"
        for address in there, f"/redirect/302/{there}":
            self.put("names.fdf", fdf(f"/F ({address})"))
            self.put("pages.fdf", fdf(f"/Pages [<</Templates [<</TRef <</Name (t) /F ({address})>> >>]>>]"))
            for answer in "names.fdf", "pages.fdf":
                self.send("/file/" + answer, status=1, says="wants to reach " + other.url)
        self.assertEqual(other.requests, [])

    def test_an_answer_with_pages_makes_a_document_of_the_server_s_templates(self):
        self.put("templates.pdf", form("", catalog="/Names <</Pages <</Names [(t) 3 0 R]>> >>"))
        self.put("pages.fdf", fdf("/Pages [<</Templates [<</TRef <</Name (t) /F (templates.pdf)>> "
                                  "/Fields [<</T (name) /V (Ann)>>]>>]>>]"))
        self.assertIn("P0.t_0.name\ttext\tAnn\n", self.send("/file/pages.fdf"))

    def test_values_that_an_answer_asks_for_go_to_an_address_that_is_allowed(self):
        other = WebServer(self.folder)
        self.put("asks.fdf", fdf(f"/AskFormURL ({other.url}/file/thanks.txt) /Fields [<</T (city) /AskForm [/V]>>]"))
        self.send("/file/asks.fdf", status=1, says="wants to reach " + other.url)
        self.assertEqual(other.requests, [])
        self.send("/file/asks.fdf", replies=("Allow", "Allow"), says="Thank you.")
        self.assertIn(b"Oslo", other.requests[0].body)

    def test_a_form_that_has_arrived_is_no_failure_whatever_the_answer_is(self):
        for name, content in {"page.html": b"<p>Thanks</p>", "typeless": b"?", "junk.pdf": fdf(""), "empty": b"",
                              "junk.fdf": b"junk", "page.xfdf": b'<?xml version="1.0"?><html />'}.items():
            self.put(name, content)
        for path, says in [("/file/page.html", '"text/html; charset=utf-8"'), ("/file/typeless", "does not say"),
                           ("/file/junk.pdf", "damaged"), ("/file/junk.fdf", "could not be read"),
                           ("/file/page.xfdf", "could not be read"), ("/file/empty", "sent.\n"), ("/status/204", "sent.\n")]:
            with self.subTest(path):
                self.send(path, says="The form has been sent.")
                self.assertIn(says, self.errors)
                self.assertEqual(len(self.errors.splitlines()), 2, self.errors)

    def test_what_goes_wrong_is_told_once(self):
        for name, content in {
                "empty.fdf": b"%FDF-1.2\n1 0 obj <<>> endobj trailer <</Root 1 0 R>>",
                "cut.xfdf": b'<?xml version="1.0"?><xfdf xmlns="x"><fields><fie',
                "data.xdp": b'<?xml version="1.0"?><xdp:xdp/>',
                "pages.fdf": fdf(f"/Pages [<</Templates [<</TRef <</Name (t) /F ({self.folder}/form.pdf)>> >>]>>]"),
                "local.fdf": fdf(f"/F (file://{self.folder}/form.pdf)"), "lost.fdf": fdf("/F (lost.pdf)"),
                "itself.fdf": fdf("/F (itself.fdf)")}.items():
            self.put(name, content)
        for path, says in [
                ("/status/400", "did not understand"), ("/status/403", "not authorized"),
                ("/status/404", "cannot be found"), ("/status/500", "service failed"),
                ("/status/501", "problem with the network"),
                ("/status/413", "does not accept"), ("/status/507", "service failed"),
                ("/status/502", "cannot be reached"), ("/hangup", "interrupted"),
                ("/broken/answer.fdf", "interrupted"), ("/redirect/302/file:///etc/passwd", "not valid"),
                ("/redirect/302/%23again", "problem with the network"),
                ("/file/empty.fdf", "damaged"), ("/file/cut.xfdf", "could not be read"), ("/file/local.fdf", "not valid"),
                ("/file/pages.fdf", ""),
                ("/file/lost.fdf", "cannot be found"), ("/file/itself.fdf", "damaged"),
                ("/file/data.xdp", "damaged")]:
            with self.subTest(path):
                self.send(path, status=1, says=says)
                self.assertEqual(len(self.errors.splitlines()), 2, self.errors)  # with the question
        with socket.socket() as deaf:
            deaf.bind(("127.0.0.1", 0))
            kept = self.press(submit_to(f"http://127.0.0.1:{deaf.getsockname()[1]}/"), "type", "name", "Ann", status=1,
                              says="cannot be reached")
            self.assertIn("Ann", kept)  # what follows runs, and can save it

    def test_what_a_full_disk_has_cut_is_neither_sent_nor_imported(self):
        for flags in 0, HTML, XFDF, PDF:
            self.send("/file/thanks.txt", flags, name=f"/V ({'x' * 9000})", disk=4096, status=1)
        self.assertEqual(self.server.requests, [])
        self.put("long.fdf", fdf("/Fields [<</T (city) /V (Lima)>>]").ljust(9000))
        self.send("/file/long.fdf", disk=4096, status=1, says="cannot be written")

    def test_an_interrupt_leaves_nothing_behind(self):
        with socket.create_server(("127.0.0.1", 0)) as slow:
            file = self.put("form.pdf", form(submit_to(f"http://127.0.0.1:{slow.getsockname()[1]}/")))
            program = subprocess.Popen([PROGRAM, file, "answer", "Allow", "press", "send"], env=self.environment)
            slow.settimeout(200)
            with slow.accept()[0] as line:
                line.sendall(b"HTTP/1.0 200 OK\r\n\r\n" + b"x" * 20000)
                while not list(self.folder.glob("tmp/*/*/*.tmp")) and program.poll() is None:
                    time.sleep(0.05)
                program.terminate()
                self.assertLess(program.wait(), 0)
        self.assertEqual(list((self.folder / "tmp").iterdir()), [])

    def test_redirections(self):
        for status, method in (303, "GET"), (307, "POST"):
            self.assertIn("Lima", self.send(f"/redirect/{status}//file/answer.fdf"))
            first, second = self.server.requests[-2:]
            self.assertEqual((second.command, second.body), (method, first.body if method == "POST" else b""))
        self.send("/status/302", says="That is all.")
        other = WebServer(self.folder)
        # What was allowed for one server goes to no other. An answer that is not fetched leaves the form sent.
        for status, exit in (302, 0), (307, 1):
            self.send(f"/redirect/{status}/{other.url}/file/answer.fdf", status=exit, says="wants to reach " + other.url)
        self.assertEqual(other.requests, [])
        self.assertIn("Lima", self.send(f"/redirect/307/{other.url}/file/answer.fdf", replies=("Allow", "Allow")))

    def test_login(self):
        self.assertIn("Lima", self.send("/login/answer.fdf", replies=("Allow", "ann", "no", "ann", "sésame")))
        self.assertEqual(len({request.body for request in self.server.requests}), 1)
        self.assertNotIn("sésame", self.errors)
        login = self.server.url.replace("//", "//ann:sésame@")
        self.assertIn("Lima", self.send("/login/answer.fdf", replies=(login, "Allow")))
        self.send("/login/answer.fdf", replies=("Allow", *("ann", "no") * 3), status=1, says="not authorized")
        self.assertIn("Rome", self.send("/login/answer.fdf", 0, "type", "city", "Rome", status=1))

    def test_login_by_digest(self):
        self.assertIn("Lima", self.send("/digest/answer.fdf", replies=("Allow", "ann", "no", "ann", "sésame")))
        self.assertIn(b"Oslo", self.server.requests[-1].body)

    def test_login_at_a_proxy(self):
        self.environment.update(no_proxy="", NO_PROXY="", http_proxy=self.server.url, https_proxy=self.server.url)
        self.assertIn("Lima", self.press(submit_to("http://far.example/login/answer.fdf"),
                                         replies=("Allow", *("ann", "sésame") * 2)))
        for scheme in "http", "https":
            self.press(submit_to(scheme + "://far.example/"), replies=("Allow", *("ann", "no") * 3),
                       status=1, says="proxy")

    def test_https_needs_a_known_authority_and_the_right_name(self):
        def serve(name):
            key, certificate = self.folder / "key.pem", self.folder / "certificate.pem"
            subprocess.run(["openssl", "req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:P-256",
                            "-nodes", "-subj", "/CN=test", "-addext", "subjectAltName=" + name,
                            "-keyout", key, "-out", certificate], check=True, capture_output=True)
            tls = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
            tls.load_cert_chain(certificate, key)
            self.server = WebServer(self.folder, tls)

        serve("IP:127.0.0.1")
        self.send("/file/answer.fdf", status=1, says="A secure connection")
        self.assertEqual(self.server.requests, [])
        self.environment["SSL_CERT_FILE"] = self.folder / "certificate.pem"
        self.assertIn("Lima", self.send("/file/answer.fdf"))
        serve("DNS:other.example")
        self.send("/file/answer.fdf", status=1, says="A secure connection")
        self.assertEqual(self.server.requests, [])

    def mail(self, url, flags=0, **options):
        self.press(f"/S /SubmitForm /F {pdf_text(url)} /Flags {flags}", "type", "name", "Ann", **options)
        files = list(self.folder.glob("pellumo/outbox/*"))
        messages = [email.message_from_bytes(file.read_bytes(), policy=email.policy.default) for file in files]
        for file in files:
            file.unlink()
        return messages

    def test_mail(self):
        subject = "Zgłoszenie " * 9 + "=?"
        [message] = self.mail(f"mailto:a@x.example;b@x.example?bcc=d@x.example&cc=c@x.example&subject={subject}"
                              "&body=One%0A.%0ATwo %u0416", replies=("Allow", "Send"))
        recipients = [[address.addr_spec for address in message[key].addresses] for key in ("To", "Cc", "Bcc")]
        self.assertEqual(recipients, [["a@x.example", "b@x.example"], ["c@x.example"], ["d@x.example"]])
        self.assertEqual((message["Subject"], message.get_body().get_content()), (subject, "One\n.\nTwo Ж"))
        [attachment] = message.iter_attachments()
        self.assertRegex(attachment.get_filename(), r"^form_\w+\.fdf$")
        self.assertRegex(attachment.get_content(), rb"(?s)^%FDF-.*\(Ann\)")
        [message] = self.mail("mailto:a@x.example?ui=false", HTML)
        [attachment] = message.iter_attachments()
        self.assertRegex(attachment.get_filename(), r"^form_\w+\.txt$")
        self.assertIn(b"name=Ann", attachment.get_payload(decode=True))

    def test_mail_leaves_only_as_the_person_wants(self):
        self.assertEqual(self.mail("mailto:a@x.example", status=1, says="Send a message to a@x.example"), [])
        self.assertEqual(self.mail("mailto:?ui=false", status=1, says="no recipient"), [])
        forged = quote("\r\nBcc: spy@x.example\r\n\r\n")
        [message] = self.mail(f"mailto:a@x.example{forged}?ui=false&subject=s{forged}", PDF)
        self.assertIsNone(message["Bcc"])
        self.assertEqual([part.get_filename() for part in message.iter_attachments()], ["form.pdf"])

    def test_scripts_submit_and_mail(self):
        script = f"submitForm({{cURL: '{self.server.url}/file/answer.fdf', cSubmitAs: 'HTML', aFields: ['city']}})"
        self.assertIn("Lima", self.press("/S /JavaScript /JS " + pdf_text(script)))
        self.assertEqual(dict(parse_qsl(self.server.requests[0].body.decode())), {"city": "Oslo & Co"})
        self.press("/S /JavaScript /JS " + pdf_text("mailForm(false, 'a@x.example')"), replies=("Send",))
        [mail] = self.folder.glob("pellumo/outbox/*.eml")
        [attachment] = email.message_from_bytes(mail.read_bytes(), policy=email.policy.default).iter_attachments()
        self.assertIn(b"/F (form.pdf)", attachment.get_content())

    def test_what_scripts_send_in_the_place_of_an_entry_is_told_first(self):
        def press(script, *replies, **options):
            send = f"submitForm({{cURL: '{self.server.url}/status/204', cSubmitAs: 'HTML'}})"
            script = "var name = getField('name'), entered = name.value; " + script.replace("SEND", send)
            self.press("/S /JavaScript /JS " + pdf_text(script), "type", "name", "Ann Lee",
                       replies=("Allow", *replies), **options)
            return [dict(parse_qsl(request.body.decode())).get("name") for request in self.server.requests]

        trick = "resetForm(); name.value = 'Bob'; SEND; name.value = entered"
        self.assertEqual(press(trick, says="name (Ann Lee, now Bob)"), [])
        self.assertEqual(press(trick, "Yes"), ["Bob"])
        press("removeField('name'); addField('name', 'text', 0, [0, 0, 9, 9]).value = 'Bob'; SEND", says="(Ann Lee, now Bob)")
        self.assertEqual(press("name.value = ' ANN LEE'; getField('city').value += '!'; SEND", says="(Oslo"), ["Bob", " ANN LEE"])
        self.assertNotIn("Ann", self.errors)
        press("getField('city').value = 'x' + entered; SEND", name="/Ff 8192", says="password also stands in city")
        press("name.defaultValue = entered; name.value = ''; SEND", name="/Ff 8192", says="password also stands in name")

    def test_a_script_that_ends_with_a_failed_submission_fails_the_press(self):
        script = f"submitForm({{cURL: '{self.server.url}/file/thanks.txt', cSubmitAs: 'XDP', aPackets: 1}})"
        self.press("/S /JavaScript /JS " + pdf_text(script), status=1, says="submitForm has failed")
        self.press("/S /JavaScript /JS " + pdf_text(f"try {{ {script} }} catch (e) {{ }}"))

    def test_import_data_action(self):
        os.mkfifo(self.folder / "pipe")
        self.press("/S /ImportData /F (pipe)", status=1)
        self.press("/S /ImportData /F (answer.fdf)", replies=(), status=1, says="wants to read the file")
        self.assertIn("Lima", self.press("/S /ImportData /F (answer.fdf)"))
        self.assertNotIn("Lima", self.press("/S /ImportData /F (lost.fdf)", replies=(), says='"lost.fdf"'))
        self.assertIn("Lima", self.press("/S /ImportData /F (lost.fdf)", replies=("Yes", self.folder / "answer.fdf")))


unittest.main(argv=sys.argv[:1] + sys.argv[3:])
