#include "library_export.h"
#include "output/export/options_api.h"
#include "report/objects/field_object.h"
#include "sheet_cells.h"
#include "support/kept_report.h"
#include "support/test_pch.h"

using namespace vr;

TEST_CASE("A value of HTML looks as on the page, and tables and XML have its text") {
  KeptReport report(1);
  RDSection& details = report.details();
  report.show(details, report.addFormula("Html", "'<b>Heavy</b> &amp; <i>slanted</i>'"));
  auto& shown = static_cast<RDFieldObject&>(*details.GetObjects()[details.GetObjects().GetSize() - 1]);
  RDFieldFormat format = *shown.GetFieldFormat();
  format.string.edit().textFormat = vrHTMLText;
  must(shown.SetFieldFormat(format));
  shown.SetSize({3000, 240});

  ExportPageRangeOptions range;
  const std::string pdf = report.folder / "html.pdf";
  writeFile(pdf, LibraryExport("k7mpdf").run(report.document(), 0, &range));
  const std::string fonts = outputOf({"pdffonts", pdf});
  CHECK(countOf(fonts, "-Bold ") == 1);
  CHECK(countOf(fonts, "-Italic ") == 1);
  const std::string rtf = LibraryExport("k7mrtf").run(report.document(), 0, &range);
  CHECK(countOf(rtf, "\\b Heavy}") == 1);
  CHECK(countOf(rtf, "\\i slanted}") == 1);
  CHECK(countOf(cellsOf(LibraryExport("k7mxls").run(report.document(), 7)), "'Heavy &amp; slanted|") == 1);
  ExportDataOptions plain;
  CHECK(LibraryExport("k7msepv").run(report.document(), 0, &plain) == "s,2,Heavy & slanted\r\n");
  ExportXmlOptions named;
  CHECK(countOf(LibraryExport("k7mxml").run(report.document(), 0, &named), ">Heavy &amp; slanted<") == 1);
}
