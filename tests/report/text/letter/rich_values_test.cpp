// Values as a word processor wrote them, from a database to the printed page.
#include "framework/base/text.h"
#include "report/text/pdf.h"
#include "support/offers.h"
#include "support/sqlite_rows.h"

using namespace vr;
using namespace vr::textTest;

// Goes the whole way twice, with RTF and with HTML: a file becomes a database value, the value
// fills the field, and the formatted paragraphs are drawn and read back.
TEST_CASE("RTF and HTML from a database print with their words in order, and their fonts") {
  const struct {
    std::string path;
    VRTextFormat kind;
  } values[] = {{offersFile("rtf"), vrRTFText}, {offersFile("html"), vrHTMLText}};
  for (const auto& value : values) {
    CAPTURE(value.path);
    std::string quoted = readFile(value.path);
    // The text stands between single quotes in the SQL statement, so its own quotes are doubled.
    QMString::Replace(quoted, "'", "''");
    SqliteDatabase database;
    database.execute("CREATE TABLE offers(text); INSERT INTO offers VALUES ('" + quoted + "')");
    const MemoryRows rows =
        database.rows("SELECT text FROM offers", {{"Offers", "Text", FieldType::PersistentMemo}});
    TextReport report;
    report.database().setColumns(rows);
    RDTextObject& text = report.addText("{Offers.Text}", {}, 0);
    // The database delivers plain characters; only the format of the field says that they are
    // markup.
    changeFieldFormat(*text.GetFieldElement(0), [&](auto& f) { f.string.edit().textFormat = value.kind; });
    text.SetRect({500, 500, 9500, 14000});

    Pdf pdf;
    must(rows.forEachRow([&](std::span<const void* const> row) {
      auto record = report.reader();
      record->values = {{&report.field("Offers.Text"), ValueBytes::OfText(static_cast<const char*>(row[0]))}};
      Ref<RDParagraphArray> shown;
      must(report.format(text, *record, shown));
      // The paragraphs are new for this record and have no lines until they are broken, so this
      // comes before drawing.
      text.BreakAllParagraphs({text.GetWidth()}, shown.get());
      text.DrawParagraphs(pdf.context, text.GetContentRect(), {}, false, shown.get());
      return ErrorCode{};
    }));
    CHECK(withoutSpace(pdf.read("-raw")) == withoutSpace(std::string(kOffersWords)));
    const std::string fonts = pdf.fonts();
    // The blank behind the style asks for names that end there: "-BoldItalic" would satisfy
    // neither search.
    CHECK((fonts.find("-Bold ") != fonts.npos && fonts.find("-Italic ") != fonts.npos));
  }
}
