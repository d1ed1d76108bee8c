"""Forms as offices print them, without tags and tool tips, made by chance: office_pages.py PROGRAM FOLDER FIRST COUNT
[BLOCK...] makes pages from the numbers that follow FIRST, of these blocks or of any, and has the program tell them. It
prints each page that is told in another order than people read it. Who changes that order tries some thousands."""
import random
import re
import subprocess
import sys

from fontTools.ttLib import TTFont

font = TTFont("/usr/share/fonts/opentype/urw-base35/NimbusSans-Regular.otf")
glyphs, advances = font.getBestCmap(), font["hmtx"]


def width(words, size=10):
    return sum(advances[glyphs[ord(letter)]][0] for letter in words) * size / 1000


def wrapped(words, room):
    lines = [""]
    for word in words.split():
        longer = f"{lines[-1]} {word}".strip()
        if width(longer) > room and lines[-1]:
            lines.append(word)
        else:
            lines[-1] = longer
    return lines


class Page:
    line = 12  # from one line to the next

    def __init__(self, seed):
        self.seed, self.random = seed, random.Random(seed)
        self.texts, self.fields, self.told, self.y = [], [], [], 800

    def text(self, x, y, words, size=10):
        self.texts.append(f"BT /F {size} Tf {x:.1f} {y - 0.8 * size:.1f} Td ({words}) Tj ET")

    def lines(self, x, y, lines, room=None, size=10):
        for i, words in enumerate(lines):
            self.text(x + (max(room - width(words), 0) / 2 if room else 0), y - i * self.line, words, size)
        self.told += lines

    def field(self, x, y, room, height=14):
        self.fields.append((x, y - height, x + room, y, "Tx"))
        self.told.append(f"[{len(self.fields)}]")

    def box(self, x, y):
        self.fields.append((x, y - 10, x + 10, y, "Btn"))
        self.told.append(f"[{len(self.fields)}]")

    def some(self, count, from_):
        return self.random.sample(from_, count)


short = ["Name", "Street", "Town", "Telephone", "E-mail", "Born on", "Job", "Bank", "Class", "Country", "Company"]
long = ["Name of the other parent", "Telephone during the day", "Name and address of the doctor",
        "Health insurance company", "Number of persons in the household", "Date of the last visit",
        "Bank account for refunds", "Person to call in an emergency"]
questions = ["Do you smoke?", "Do you have a car?", "Can your child swim?", "How will you pay?",
             "Where did you hear of us?"]
answers = ["Yes", "No", "Sometimes", "By card", "In cash", "At home", "Friends", "Other"]
signatures = ["Place, date", "Signature", "Signature of the tenant",
              "Signature of the father, the mother or the guardian"]
units = [("Height", "cm"), ("Weight", "kg"), ("Fee", "EUR"), ("Way to work", "km")]
statements = ["The course was good.", "I would come again.", "The teacher took time for each question that we had.",
              "The rooms were warm enough, clean and easy to find.", "The price is fair."]
opinions = ["fully agree", "rather agree", "rather disagree", "fully disagree"]
goods = ["Tent for two persons", "Sleeping bag", "Lunch", "Bus ticket", "T-shirt", "Camp song book with all our songs"]
prose = ("Please send this form back to our office before the end of the month. Who sends it later pays a fee of ten "
         "euros. We keep what you write for two years, and give it to nobody else. Ask us if something is not clear.")


def heading(page):
    page.text(50, page.y, page.some(1, ["Registration", "Your family", "Travel expenses", "Order"])[0], 14)
    page.told.append(page.texts[-1].split("(")[1].split(")")[0])
    page.y -= 26


def paragraph(page):
    lines = wrapped(prose, 490)
    page.lines(50, page.y, lines)
    page.y -= len(lines) * page.line + 10


def labels_beside(page, x=50, room=495, columns=None):
    """One or two pairs a row; labels of several lines are centred, or begin or end with their field."""
    columns = columns or page.random.choice([1, 2])
    align, share = page.random.choice([0, 0.5, 1]), page.random.choice([0.25, 0.4])
    cell = room / columns
    for _ in range(page.random.randint(2, 4)):
        all_lines = [wrapped(words, cell * share - 6) for words in page.some(columns, short + long)]
        height = max(max(map(len, all_lines)) * page.line, 16)
        for i, lines in enumerate(all_lines):
            page.lines(x + i * cell, page.y - (height - len(lines) * page.line) * align, lines)
            page.field(x + i * cell + cell * share, page.y - (height - 14) * align, cell * (1 - share) - 12)
        page.y -= height + page.random.choice([4, 8])


def labels_above(page):
    """Fields stand on one line, or each right below its label."""
    columns, is_level, near = page.random.choice([2, 3]), page.random.choice([True, False]), page.random.choice([0, 3])
    cell = 495 / columns
    for _ in range(page.random.randint(1, 3)):
        all_lines = [wrapped(words, cell - 20) for words in page.some(columns, short + long)]
        height = max(map(len, all_lines)) * page.line
        for i, lines in enumerate(all_lines):
            own = len(lines) * page.line
            page.lines(50 + i * cell, page.y - (height - own if is_level else 0), lines)
            page.field(50 + i * cell, page.y - (height if is_level else own) - near, cell - 20)
        page.y -= height + near + 14 + page.random.choice([8, 14])


def labels_below(page):
    """As at the end of a contract."""
    columns = page.random.choice([2, 3])
    cell = 495 / columns
    for _ in range(page.random.randint(1, 2)):
        all_lines = [wrapped(words, cell - 20) for words in page.some(columns, signatures)]
        for i, lines in enumerate(all_lines):
            page.lines(50 + i * cell, page.y - 16, lines)
            page.field(50 + i * cell, page.y, cell - 20)
        page.y -= 16 + max(map(len, all_lines)) * page.line + 14


def table(page):
    """Heads, and rows of fields or boxes, some with a text in front. Others begin with their first head again."""
    columns, has_texts = page.random.choice([3, 4, 5]), page.random.choice([True, False])
    cell, align = 495 / columns, page.random.choice([0, 0.5, 1])
    is_centred, is_short = page.random.choice([True, False]), page.random.random() < 0.3
    heads = [wrapped(words, cell - 8) for words in page.some(columns, short + long)]
    height = max(map(len, heads)) * page.line
    boxes = [i > 0 and page.random.random() < 0.2 for i in range(columns)]
    for i, lines in enumerate(heads):
        top = page.y - (height - len(lines) * page.line) * align
        page.lines(50 + i * cell, top, lines, cell - 8 if is_centred else None)
    page.y -= height + 4
    for row, words in enumerate(page.some(page.random.randint(2, 4), goods)):
        lines = wrapped(words, cell - 8)
        if row > 0 and not has_texts:
            page.told += heads[0]
        for i in range(columns):
            if i == 0 and has_texts:
                page.lines(50, page.y, lines)
            elif boxes[i]:
                page.box(50 + i * cell + (cell / 2 - 9 if is_centred else 2), page.y - 2)
            else:
                page.field(50 + i * cell, page.y, cell * (0.5 if is_short else 1) - 8)
        page.y -= max(len(lines) * page.line if has_texts else 0, 16) + 4
    page.y -= 10


def question(page):
    """Its answers stand beside it or below, in a row or one below another, each with its box in front or behind."""
    words, options = page.some(1, questions)[0], page.some(page.random.choice([2, 3]), answers)
    is_beside, is_row, is_behind = (page.random.random() < share for share in (0.5, 0.6, 0.2))
    page.lines(50, page.y, [words])
    x = 200 if is_beside else 50
    if not is_beside:
        page.y -= 15
    for i, option in enumerate(options):
        here = x + (100 * i if is_row else 0)
        if is_behind:
            page.lines(here, page.y, [option])
            page.box(here + 60, page.y)
        else:
            page.box(here, page.y)
            page.lines(here + 14, page.y, [option])
        if not is_row:
            page.y -= 15
    page.y -= 20 if is_row else 6


def scale(page):
    """Statements at the left, opinions over the boxes."""
    heads = [wrapped(words, 50) for words in opinions]
    for i, lines in enumerate(heads):
        page.lines(290 + i * 62, page.y, lines, 50)
    page.y -= 2 * page.line + 4
    align = page.random.choice([0, 0.5])
    for words in page.some(page.random.randint(2, 4), statements):
        lines = wrapped(words, 220)
        page.lines(50, page.y, lines)
        for i in range(4):
            page.box(310 + i * 62, page.y - (len(lines) - 1) * page.line * align)
        page.y -= len(lines) * page.line + 5
    page.y -= 8


def prices(page):
    """What it costs, and how many."""
    for words in page.some(page.random.randint(2, 4), goods):
        page.lines(50, page.y, [words])
        page.lines(300, page.y, [f"{page.random.randint(2, 90)}.00 EUR"])
        page.field(400, page.y, 60)
        page.y -= 20
    page.y -= 6


def beside_text(page):
    """A text at the left, and a form at its right, as on a flyer."""
    top, lines = page.y, wrapped(prose, 200)
    page.lines(50, top, lines)
    labels_beside(page, 290, 255, 1)
    page.y = min(page.y, top - len(lines) * page.line) - 12


def side_by_side(page):
    """Two parts with headings of their own, such as of the father and the mother."""
    top, ends = page.y, []
    for i, words in enumerate(["Father", "Mother"]):
        page.y = top
        page.text(50 + 260 * i, page.y, words, 12)
        page.told.append(words)
        page.y -= 20
        labels_beside(page, 50 + 260 * i, 235, 1)
        ends.append(page.y)
    page.y = min(ends) - 8


def gaps(page):
    """A sentence that is filled in."""
    x, y = 50, page.y
    for part in page.some(1, [
            ["I live in", 100, "since", 50, "and have", 30, "children who are younger than", 30, "years."],
            ["The tenant,", 160, ", rents the flat in", 150, "from", 70, "for", 50, "euros a month."]])[0]:
        if isinstance(part, int):
            if x + part > 545:
                x, y = 50, y - 20
            page.field(x, y + 2, part)
            x += part + 3
            continue
        for words in part.split():
            if x + width(words) > 545:
                x, y = 50, y - 20
            page.text(x, y, words)
            page.told.append(words)
            x += width(words + " ")
    page.y = y - 26


def with_units(page):
    for words, unit in page.some(page.random.choice([1, 2, 3]), units):
        page.lines(50, page.y, [words])
        page.field(150, page.y + 1, 60)
        page.lines(214, page.y, [unit])
        page.y -= 20
    page.y -= 4


def consent(page):
    """Boxes with a long text behind each."""
    for _ in range(page.random.choice([1, 2, 3])):
        words = prose.split(". ")
        lines = wrapped(page.some(1, words[:3])[0] + ", and I have read and understood the rules of the house.", 460)
        page.box(50, page.y)
        page.lines(66, page.y, lines)
        page.y -= len(lines) * page.line + page.random.choice([4, 8])
    page.y -= 6


def remarks(page):
    """A high field, with its label above or on the left."""
    is_above = page.random.choice([True, False])
    page.lines(50, page.y, ["Remarks"])
    if is_above:
        page.y -= 14
    page.field(50 if is_above else 150, page.y, 390, 60)
    page.y -= 72


def choices(page):
    """Many boxes in two or three columns below a question."""
    columns = page.random.choice([2, 3])
    page.lines(50, page.y, [page.some(1, ["Which courses do you like?", "What do you bring?"])[0]])
    page.y -= 16
    words = page.some(columns * 2, short)
    for i, one in enumerate(words):
        if i and i % columns == 0:
            page.y -= 15
        x = 50 + i % columns * 490 / columns
        page.box(x, page.y)
        page.lines(x + 14, page.y, [one])
    page.y -= 24


def question_pair(page):
    """Two questions side by side, each with its boxes below."""
    top, ends = page.y, []
    for i, words in enumerate(page.some(2, questions)):
        page.y = top
        page.lines(50 + 250 * i, page.y, [words])
        for option in page.some(page.random.choice([2, 3]), answers):
            page.y -= 15
            page.box(50 + 250 * i, page.y)
            page.lines(64 + 250 * i, page.y, [option])
        ends.append(page.y)
    page.y = min(ends) - 24


def date_parts(page):
    """Small captions below the parts of a date."""
    page.lines(50, page.y, ["Born on"])
    for i, words in enumerate(["Day", "Month", "Year"]):
        page.text(150 + 50 * i, page.y - 16, words, 8)
        page.told.append(words)
        page.field(150 + 50 * i, page.y, 40)
    page.y -= 40


def numbered(page):
    """Labels behind their numbers."""
    for i, words in enumerate(page.some(page.random.randint(2, 4), short + long), 1):
        page.lines(50, page.y, [f"{i}."])
        page.lines(70, page.y, [words])
        page.field(260, page.y + 1, 280)
        page.y -= 20
    page.y -= 6


def cells(page):
    """A grid whose cells have their small labels at the top, and their fields or boxes at the bottom."""
    gap = page.random.choice([10, 13, 16])
    for _ in range(page.random.randint(2, 4)):
        count = page.random.choice([1, 2, 3])
        room = 490 / count
        for i, words in enumerate(page.some(count, short)):
            x = 50 + i * room
            page.lines(x, page.y, [words], size=7)
            if page.random.random() < 0.2:
                for k, option in enumerate(page.some(2, answers)):
                    page.box(x + k * 80, page.y - gap - 4)
                    page.lines(x + k * 80 + 14, page.y - gap - 5, [option], size=8)
            else:
                page.field(x, page.y - gap, room - 10)
        page.y -= gap + 14 + 6
    page.y -= 10


def merged_cells(page):
    """A name or question in the middle beside its rows."""
    is_question = page.random.choice([True, False])
    for words in page.some(2, questions if is_question else ["Father", "Mother", "Guardian"]):
        count = page.random.choice([2, 3, 4])
        page.lines(50, page.y - (count - 1) * 9, [words])
        for one in page.some(count, answers if is_question else short):
            if is_question:
                page.box(200, page.y)
                page.lines(216, page.y, [one])
            else:
                page.lines(120, page.y, [one])
                page.field(180, page.y + 2, 200)
            page.y -= 18
        page.y -= page.random.choice([2, 10])
    page.y -= 12


def small_below(page):
    """Each field has a line of its own, and its small label below it."""
    gap = 18
    for words in page.some(page.random.randint(2, 4), short):
        page.text(50, page.y - gap, words, 6)
        page.told.append(words)
        page.field(50, page.y, 230, 16)
        page.y -= page.random.choice([30, 34])
    page.y -= 8


def equal_blocks(page):
    """Sender and recipient, drawn row by row."""
    room, top = 235, page.y
    rows = [page.some(page.random.choice([3, 4]), short) for _ in range(2)]
    texts, told, fields = page.texts, page.told, page.fields
    parts = []
    for i, words in enumerate(["Sender", "Recipient"]):
        page.texts, page.told = [], []
        page.lines(50 + 260 * i, top, [words])
        for k, label in enumerate(rows[i]):
            page.lines(50 + 260 * i, top - 22 - 20 * k, [label])
            page.field(50 + 260 * i + 80, top - 21 - 20 * k, room - 80)
        parts.append(page.texts)
        told += page.told
    page.texts, page.told = texts, told
    for k in range(5):
        page.texts += [part[k] for part in parts if k < len(part)]
    page.y = top - 22 - 20 * 4 - 10


def columns_and_box(page):
    """Two columns, drawn one after the other, and below them a box whose text ends with a field."""
    top = page.y
    for i in range(2):
        page.y = top
        for words in page.some(2, short):
            page.lines(50 + 250 * i, page.y, [words])
            page.field(50 + 250 * i, page.y - 14, 200, 16)
            page.y -= 40
    page.box(50, page.y - 1)
    page.lines(66, page.y, ["I play in another club, namely"])
    page.field(220, page.y + 3, 140, 16)
    page.y -= 18
    page.box(50, page.y - 1)
    page.lines(66, page.y, ["I want to play in a team."])
    page.y -= 30


def running(page):
    """Running text, which may end in a short line."""
    page.lines(50, page.y, ["The tenant cleans"])
    page.field(140, page.y + 2, 60, 13)
    page.lines(205, page.y, ["and the landlord"])
    page.field(290, page.y + 2, 60, 13)
    page.lines(50, page.y - page.line - 1, ["each month."])
    page.y -= 40


def laid_out(page):
    """Lines of an XFA form: boxes stand at the top of theirs, and texts touch the fields before them."""

    def box(x, y):
        page.box(x, y + 4.7)

    for kind in page.some(page.random.randint(2, 4), range(6)):
        y = page.y
        if kind == 0:
            page.lines(50, y, page.some(1, questions))
            for i, option in enumerate(page.some(page.random.choice([2, 3]), answers)):
                box(192 + i * 123, y)
                page.lines(209 + i * 123, y, [option])
        elif kind == 1:
            box(50, y)
            page.lines(78, y, ["My child may go about in groups."])
        elif kind == 2:
            box(50, y)
            page.lines(78, y, page.some(1, ["Other:", "I am ill, namely"]))
            page.field(254, y + 5, 283, 20)
        elif kind == 3:
            for i, words in enumerate(page.some(2, short)):
                page.lines(50 + i * 255, y, [words])
                page.field(135 + i * 255, y + 5, 161, 20)
        elif kind == 4:
            for i, words in enumerate(["good", "fair", "bad"]):
                page.lines(220 + i * 85, y, [words])
            for words in page.some(3, goods):
                page.y -= 22.7
                page.lines(50, page.y, [words])
                for i in range(3):
                    page.box(220 + i * 85, page.y + 6)
        else:
            x = 50
            for words in ["I allow the club to take", "euros from account", "each year."]:
                page.lines(x, y, [words])
                x += width(words) + 25
                if words != "each year.":
                    page.field(x, y + 5, 90.2, 20)
                    x += page.random.choice([90, 90.5])
        page.y -= 22.7
    page.y -= 8


def amounts(page):
    """Numbered lines of a tax form: the amounts have heads, and the words none, nor their numbers."""
    columns, pitch = page.random.choice([1, 2, 3]), page.random.choice([17, 20, 23, 28])
    heads = [wrapped(words, 75) for words in page.some(columns, ["Amount", "Wage certificate", "Other certificates",
                                                                 "Refund in euros", "Spouse"])]
    height, x = max(map(len, heads)) * page.line, 545 - 85 * columns
    for i, lines in enumerate(heads):
        page.lines(x + 85 * i, page.y, lines)
    page.y -= height + page.random.choice([3, 8, 14, 20])
    first = page.random.choice([4, 31])
    for i, words in enumerate(page.some(page.random.randint(2, 5), short + long), first):
        page.lines(50, page.y, [f"{i}"])
        page.lines(72, page.y, [words])
        for k in range(columns):
            page.field(x + 85 * k, page.y + 3, 78, 16)
        page.y -= pitch
    page.y -= 10


def order(page):
    """What people tick, and how many or since when."""
    heads = page.some(page.random.choice([1, 2]), ["Pieces", "Size", "Since", "Price paid"])
    page.lines(50, page.y, page.some(1, ["What do you order?", "Lost or damaged", "Meal"]))
    for i, words in enumerate(heads):
        page.lines(300 + 90 * i, page.y, [words])
    page.y -= page.random.choice([14, 18, 24])
    for words in page.some(page.random.randint(2, 5), goods):
        page.box(50, page.y)
        page.lines(66, page.y, [words])
        for i in range(len(heads)):
            page.field(300 + 90 * i, page.y + 2, 70)
        page.y -= 20
    page.y -= 8


def order_slip(page):
    """How many comes before what, with its price, in one or two lists."""
    count, has_prices = page.random.choice([1, 2]), page.random.choice([True, False])
    heads, rows = page.some(count, ["Bread", "Cakes", "Drinks"]), page.random.randint(2, 5)
    lists = [page.some(rows, goods[:-1]) for _ in heads]
    for i, words in enumerate(heads):
        page.lines(50 + 260 * i, page.y, [words])
        for k, one in enumerate(lists[i], 1):
            page.lines(90 + 260 * i, page.y - 20 * k, [one])
            if has_prices:
                page.lines(210 + 260 * i, page.y - 20 * k, [f"{page.random.randint(2, 90)}.50"])
            page.field(50 + 260 * i, page.y - 20 * k + 2, 32)
    page.y -= 20 * rows + 28


def notes(page):
    """Some fields have a note on their right."""
    for words in page.some(page.random.randint(2, 4), short):
        lines = wrapped(page.some(1, ["as in your passport", "during the day, and in the evening until nine",
                                      "We write seldom."])[0], 130)
        page.lines(50, page.y, [words])
        page.field(130, page.y + 2, 180)
        page.lines(330, page.y, lines)
        page.y -= 12 * len(lines) + 8
    page.y -= 8


def in_a_row(page):
    """Captions and fields follow each other like words, so that a field may begin a line."""
    x = 50
    for words in page.some(page.random.randint(4, 8), short):
        room = page.random.choice([60, 90, 120])
        if x + width(words) > 500:
            x, page.y = 50, page.y - 20
        page.lines(x, page.y, [words + ":"])
        x += width(words) + 8
        if x + room > 500:
            x, page.y = 50, page.y - 20
        page.field(x, page.y + 2, room)
        x += room + 10
    page.y -= 30


def long_head(page):
    """Two blocks, of which one has a head of two lines."""
    heads = page.some(2, [["Applicant"], ["Person to call", "in an emergency"]])
    rows = page.random.randint(2, 4)
    for i, lines in enumerate(heads):
        page.lines(50 + 260 * i, page.y, lines)
        for k, words in enumerate(page.some(rows, short)):
            page.lines(50 + 260 * i, page.y - 30 - 20 * k, [words])
            page.field(130 + 260 * i, page.y - 28 - 20 * k, 150)
    page.y -= 20 * rows + 44


blocks = [order_slip, notes, in_a_row, long_head, laid_out, order, amounts, cells, merged_cells, small_below,
          equal_blocks, columns_and_box, running, gaps, with_units, consent, remarks, choices, question_pair,
          date_parts, numbered, paragraph, labels_beside, labels_above, labels_below, table, question, question,
          scale, prices, beside_text, side_by_side]


def make(seed, kinds):
    page = Page(seed)
    margin = page.random.random() < 0.1 and "Form 4711-E, edition of January"
    if margin:
        page.texts.append(f"BT /F 7 Tf 0 1 -1 0 40 {page.random.randint(50, 650)} Tm ({margin}) Tj ET")
    heading(page)
    for kind in kinds or page.random.choices(blocks, k=4):
        if page.y > 200:
            kind(page)
            page.y -= page.random.choice([0, 8])
    if margin:
        page.told.append(margin)
    return page


def write(pages, path):
    font_object = "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"
    objects = ["<</Type/Catalog/Pages 2 0 R/AcroForm 4 0 R>>", "", font_object, ""]

    def add(words):
        objects.append(words)
        return f"{len(objects)} 0 R"

    kids, fields = [], []
    for number, page in enumerate(pages):
        own = [add(f"<</Type/Annot/Subtype/Widget/F 4/FT/{kind}/T(p{number}f{i})/TU(p{number}f{i}.)"
                   f"/Rect[{' '.join(map(str, place))}]>>")
               for i, (*place, kind) in enumerate(page.fields, 1)]
        contents = "\n".join(page.texts)
        contents = add(f"<</Length {len(contents)}>>stream\n{contents}\nendstream")
        kids.append(add(f"<</Type/Page/Parent 2 0 R/Contents {contents}/Annots[{' '.join(own)}]>>"))
        fields += own
    objects[1] = (f"<</Type/Pages/Count {len(kids)}/Kids[{' '.join(kids)}]/MediaBox[0 0 595 842]"
                  "/Resources<</Font<</F 3 0 R>>>>>>")
    objects[3] = f"<</Fields[{' '.join(fields)}]/DR<</Font<</F 3 0 R>>>>/DA(/F 10 Tf 0 g)>>"
    with open(path, "w") as file:
        file.write("%PDF-1.7\n")
        for number, words in enumerate(objects, 1):
            file.write(f"{number} 0 obj\n{words}\nendobj\n")
        file.write("trailer\n<</Root 1 0 R>>\n")


def tell(program, path):
    pages = []
    all_told = subprocess.run([program, path, "accessible"], check=True, capture_output=True, text=True).stdout
    for line in all_told.splitlines():
        kind, name, value, _ = line.split("\t")
        if kind.strip() == "page":
            pages.append([])
        elif pages:
            pages[-1].append(value if kind.strip() == "text" else re.sub(r"p\d+f(\d+)\.", r"[\1]", name))
    return [" ".join(page) for page in pages]


def main(program, folder, first, count, *kinds):
    pages = [make(int(first) + i, [globals()[kind] for kind in kinds]) for i in range(int(count))]
    write(pages, f"{folder}/office.pdf")
    wrong = 0
    for page, told in zip(pages, tell(program, f"{folder}/office.pdf"), strict=True):
        if (expected := " ".join(page.told)) != told:
            wrong += 1
            print(f"{page.seed}: {expected}\n    told: {told}")
    return wrong > 0


if __name__ == "__main__":
    sys.exit(main(*sys.argv[1:]))
