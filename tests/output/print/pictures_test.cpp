#include "database/definition/database_definition.h"
#include "pdf_pages.h"
#include "platform/draw/bitmap.h"
#include "report/definition/report_definition.h"
#include "report/document/report_template.h"
#include "report/fields/field_manager.h"
#include "report/objects/blob_object.h"
#include "support/hex.h"
#include "support/orders_report.h"
#include "support/sqlite_rows.h"
#include "support/test_pch.h"

using namespace vr;

TEST_CASE("Pictures from a database print; a JPEG keeps its bytes, and one that repeats is stored once") {
  TestFolder folder;
  Bitmap green(40, 20);
  for (int y = 0; y < 20; ++y) std::fill_n(green.row(y), 40, 0xFF00C000);
  const std::string png = writePng(green);
  writeFile(
      folder / "blank.pdf",
      "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj 2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj "
      "3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 40 20]>>endobj trailer<</Root 1 0 R>>");
  outputOf({"pdftoppm", "-r", "72", "-jpeg", "-singlefile", folder / "blank.pdf", folder / "green"});
  SqliteDatabase database(folder / "photos.db");
  database.execute("CREATE TABLE photos(id INTEGER PRIMARY KEY, picture BLOB)");
  for (const std::string& bytes : {png, readFile(folder / "green.jpg"), png, std::string("damaged")}) {
    std::string hex = hexOf(bytes);
    std::erase_if(hex, [](char c) { return !std::isxdigit(uint8_t(c)); });
    database.execute("INSERT INTO photos(picture) VALUES (x'" + hex + "')");
  }

  {
    Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
    REQUIRE(document->OnNewDocument());
    RDReportDefinition& report = *document->GetReportDefinition();
    addOrdersTables(report.GetDatabaseDefinition(), {folder / "photos.db"}, {"Photos"});
    RDFieldDefinition* picture = nullptr;
    checkOrders(report.GetFieldManager().FindFieldByName("Photos.picture", picture));
    RDSection& details = *report.GetSection(AreaKind::Detail);
    report.SetSectionHeight(details, 1500, true);
    report.InsertObject(std::make_unique<RDBlobFieldObject>(&details, picture), details, {0, 0, 2880, 1440});
    checkOrders(document->SaveToFile(folder / "photos.rpt", false));
  }
  OpenReport(folder / "photos.rpt").printTo(folder / "photos.pdf");
  writeFile(folder / "found.txt", outputOf({"pdfimages", "-list", folder / "photos.pdf"}));
  CHECK(outputOf({"awk", "NR > 2 { printf \"%s %s|\", $9, $11 }", folder / "found.txt"}) ==
        "image 2|jpeg 3|image 2|");
  outputOf({"pdfimages", "-all", folder / "photos.pdf", folder / "found"});
  CHECK(readFile(folder / "found-001.jpg") == readFile(folder / "green.jpg"));
}
