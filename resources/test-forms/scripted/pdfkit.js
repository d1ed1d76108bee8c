// node pdfkit.js, with npm's pdfkit
const PDFDocument = require("pdfkit");
const doc = new PDFDocument();
doc.pipe(require("fs").createWriteStream("pdfkit.pdf"));
doc.font("Helvetica").initForm();
Object.entries({
    amount: { type: "number", nDec: 2, currency: "$", currencyPrepend: true, negStyle: "ParensRed" },
    share: { type: "percent", nDec: 1 },
    day: { type: "date", param: "mmmm d, yyyy" },
    time: { type: "time", param: 1 },
    phone: { type: "phone" },
    zip: { type: "zipPlus4" },
}).forEach(([name, format], row) => doc.formText(name, 72, 72 + 30 * row, 200, 20, { format }));
doc.end();
