// node pdf-lib.js, with npm's pdf-lib
const { PDFDocument } = require("pdf-lib");
(async () => {
    const doc = await PDFDocument.create();
    const page = doc.addPage();
    ["net", "gross", "status"].forEach((name, row) =>
        doc.getForm().createTextField(name).addToPage(page, { x: 72, y: 700 - 30 * row, width: 200, height: 20 }));
    doc.addJavaScript("1 functions", "function withTax(net) { return net * 1.19; }");
    doc.addJavaScript("2 start", `
        getField("gross").setAction("Calculate", "event.value = withTax(getField('net').value)");
        getField("gross").setAction("Format", "event.value = util.printf('%,0.2f gross', event.value)");
        getField("net").setAction("Validate",
            "if (event.value > 1000) event.rc = app.alert('So much?', 2, 2) == 4");
        getField("status").value = "opened with " + numPages + " page";`);
    require("fs").writeFileSync("pdf-lib.pdf", await doc.save());
})();
