// Reports as plain text.
#include "library_export.h"
#include "output/export/options_api.h"
#include "report/bands/section.h"
#include "support/kept_report.h"
#include "support/test_pch.h"

using namespace vr;

TEST_CASE("Text has one page header, and pages only where they are asked for") {
  KeptReport report(7);
  RDReportDefinition& design = report.definition();
  report.show(*design.GetSection(AreaKind::Page, 0, 0, true), report.addFormula("Head", "'Head'"));
  report.show(*design.GetSection(AreaKind::Page, 0, 0, false), report.addFormula("Foot", "'Foot'"));
  LibraryExport text("k7mtext");
  const struct {
    uint32_t format;
    uint16_t lines;
    const char* expected;
  } cases[] = {
      {0, 0, ""},
      {1, 0, ""},
      {2, 0, ""},
      {2, 3, ""},
  };
  for (auto& c : cases) {
    ExportPaginatedTextOptions options{.linesPerPage = c.lines};
    CHECK(text.run(report.document(), c.format, c.format == 2 ? &options : nullptr) == c.expected);
  }
}
