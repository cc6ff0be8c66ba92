/*
 * Puts one RTF text and one HTML text into a table, prints them through a report and reads the PDF
 * back with pdftotext and pdffonts. The report is built in code, saved, and opened again from its
 * file, so the formats of both fields must survive saving. The RTF is a field object in the
 * details, while the HTML is an element inside a text object in the report footer. As the table
 * has a single row, the words are expected once from each.
 */
#include "database/definition/database_definition.h"
#include "framework/base/text.h"
#include "framework/draw/font_manager.h"
#include "report/bands/areas.h"
#include "report/bands/layout_edits.h"
#include "report/definition/report_definition.h"
#include "report/document/report_template.h"
#include "report/fields/field_manager.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "report/text/pdf.h"
#include "report/text/text_object.h"
#include "support/offers.h"
#include "support/orders_report.h"
#include "support/sqlite_rows.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// Makes an SQL literal by doubling the apostrophes: it's becomes 'it''s'. The text is taken by
// value because the replacement changes it in place.
std::string quoted(std::string text) {
  QMString::Replace(text, "'", "''");
  return "'" + text + "'";
}

// The RTF column as a field, and in the next section the HTML column within a text.
void saveOffersReport(const std::string& database, const std::string& path) {
  Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
  REQUIRE(document->OnNewDocument());
  RDReportDefinition& report = *document->GetReportDefinition();
  addOrdersTables(report.GetDatabaseDefinition(), {database}, {"Offers"});
  RDSection& details = *report.GetSection(AreaKind::Detail);
  RDSection& footer = *report.GetReportAreaPair()->GetArea(false).GetSections()[0];
  LogicalFont* font = report.GetFontManager()->GetFont({.face = "Arial", .size = 200});
  const auto fieldNamed = [&](std::string_view name) {
    RDFieldDefinition* field = nullptr;
    checkOrders(report.GetFieldManager().FindFieldByName(name, field));
    REQUIRE(field);
    return field;
  };
  // Lets the object grow, makes its section 300 high and places it there at full height. The
  // letters may need more than 300, so without growth their ends could be cut off. The object must
  // already know its section, which is read before the object is moved away.
  const auto insert = [&](std::unique_ptr<RDReportObject> object) {
    RDReportObjectFormat format = *object->GetObjectFormat();
    format.edit().canGrow = true;
    checkOrders(object->SetObjectFormat(format));
    RDSection& section = *object->GetSection();
    SetSectionHeight(report, section, 300, true);
    InsertObject(report, std::move(object), section, {0, 0, 9000, 300});
  };
  auto rtf = std::make_unique<RDFieldObject>(&details, fieldNamed("Offers.letter"), font);
  // The format is copied, changed and set back. The column itself is plain TEXT, so this setting
  // is what marks its content as RTF.
  RDFieldFormat format = *rtf->GetFieldFormat();
  format.string.edit().textFormat = vrRTFText;
  checkOrders(rtf->SetFieldFormat(format));
  insert(std::move(rtf));

  auto text = RDTextObject::CreateWithText(&footer, "Our letter: ", font);
  const auto html = makeRef<RDFieldElement>(*fieldNamed("Offers.page"), font);
  // Replaces the whole RTF format left in the variable, so nothing of it reaches the HTML element.
  format = html->GetFieldFormat();
  format.string.edit().textFormat = vrHTMLText;
  html->SetFieldFormat(format);
  // The element joins the paragraph that holds "Our letter: ", so the HTML starts right behind
  // those words.
  text->GetParagraphs().Last().AddElement(html);
  insert(std::move(text));
  checkOrders(document->SaveToFile(path, false));
}

}  // namespace

TEST_CASE("A report prints the RTF and the HTML of its table as formatted text") {
  const TestFolder folder;
  SqliteDatabase(folder / "offers.db")
      .execute("CREATE TABLE offers(letter TEXT, page TEXT); INSERT INTO offers VALUES (" +
               quoted(readFile(offersFile("rtf"))) + ", " + quoted(readFile(offersFile("html"))) + ")");
  saveOffersReport(folder / "offers.db", folder / "offers.rpt");
  OpenReport(folder / "offers.rpt").printTo(folder / "offers.pdf");

  const std::string words(kOffersWords);
  // Spaces and line breaks are dropped on both sides, because they depend on where the lines wrap.
  CHECK(textTest::withoutSpace(outputOf({"pdftotext", "-raw", folder / "offers.pdf", "-"})) ==
        textTest::withoutSpace(words + "Our letter: " + words));
  const std::string fonts = outputOf({"pdffonts", folder / "offers.pdf"});
  // The space after each name matters: "-BoldItalic " matches neither search, so a bold face and
  // an italic face must both be there.
  CHECK((fonts.find("-Bold ") != fonts.npos && fonts.find("-Italic ") != fonts.npos));
}
