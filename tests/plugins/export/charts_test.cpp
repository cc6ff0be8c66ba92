#include "client/FieldObject.h"
#include "client/Report.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/TextObject.h"
#include "library_export.h"
#include "output/export/options_api.h"
#include "support/charted_report.h"
#include "support/cross_tab.h"
#include "support/handles.h"

using namespace vr;

TEST_CASE("An exported PDF has the texts of a chart, and other formats its picture") {
  ChartedReport report;
  const Ref<RDChartStyle> style = report.style();
  style->settings.title(ChartText::Title) = {"Amounts everywhere", false};
  style->ApplyToGraph();
  report.addChart(report.section(AreaKind::Report), style);

  ExportPageRangeOptions range;
  const std::string pdf = report.folder / "chart.pdf";
  writeFile(pdf, LibraryExport("k7mpdf").run(report.document(), 0, &range));
  CHECK(countOf(outputOf({"pdftotext", pdf, "-"}), "Amounts everywhere") == 1);
  CHECK(countOf(outputOf({"pdfimages", "-list", pdf}), "\n") == 2);  // the lines above the list

  CHECK(countOf(LibraryExport("k7mrtf").run(report.document(), 0, &range), "\\pngblip") == 1);
  const std::string workbook = report.folder / "chart.xlsx";
  writeFile(workbook, LibraryExport("k7mxls").run(report.document(), 7));
  CHECK(countOf(outputOf({"unzip", "-l", workbook}), "xl/media/image") == 1);
}

TEST_CASE("A chart without records has no picture in sheets and XML, as on pages") {
  ChartedReport report;
  report.addChart(report.section(AreaKind::Report), report.style());
  const auto pictures = [&] {
    ExportXmlOptions options;
    const std::string workbook = report.folder / "chart.xlsx";
    writeFile(workbook, LibraryExport("k7mxls").run(report.document(), 7));
    return countOf(outputOf({"unzip", "-l", workbook}), "xl/media/image") +
           countOf(LibraryExport("k7mxml").run(report.document(), 0, &options), "base64,");
  };
  CHECK(pictures() == 2);
  report.select("{O.Id} > 99");
  CHECK(pictures() == 0);
}

namespace {

std::string columnsOfSheet(ChartedReport& report, ExportSheetOptions options = {}) {
  const std::string sheet =
      partOf(LibraryExport("k7mxls").run(report.document(), 8, &options), "worksheets/sheet1");
  return sheet.substr(sheet.find("<cols>"), sheet.find("</cols>") - sheet.find("<cols>"));
}

}  // namespace

TEST_CASE("In a sheet, neither a chart nor a title widens a column of the cross-tab beside it") {
  ChartedReport report;
  report.details().GetDesignOptions().edit().suppress = true;
  addCrossTab(report.section(AreaKind::Report), {{"O.Country"}, {"O.Note"}, {{"O.Amount"}}});
  const std::string before = columnsOfSheet(report);
  report.addChart(report.section(AreaKind::Report, false), report.style());
  CHECK(columnsOfSheet(report) == before);
  handleOf<client::Report>(report.document()).Sections()["PH"].AddTextObject("Sales", 0, 0).setWidth(9000);
  for (const int32_t tabular : {0, 1}) CHECK(columnsOfSheet(report, {.tabular = tabular}) == before);
}

TEST_CASE("In a sheet with a cross-tab, a total below a title has the width that it has on pages") {
  ChartedReport report;
  report.details().GetDesignOptions().edit().suppress = true;
  addCrossTab(report.section(AreaKind::Report), {{"O.Country"}, {"O.Note"}, {{"O.Amount"}}});
  const client::Sections sections = handleOf<client::Report>(report.document()).Sections();
  sections["RF"].AddFieldObject("Sum ({O.Amount})", 0, 0).setWidth(4000);
  const std::string before = columnsOfSheet(report);
  sections["PH"].AddTextObject("Sales", 0, 0).setWidth(9000);
  CHECK(columnsOfSheet(report) == before);
}

TEST_CASE("In a sheet, the only column is as wide as its texts, also below a chart") {
  ChartedReport report;
  report.details().GetDesignOptions().edit().suppress = true;
  handleOf<client::Report>(report.document()).Sections()["RF"].AddTextObject("Total", 100, 0).setWidth(5000);
  const std::string before = columnsOfSheet(report);
  report.addChart(report.section(AreaKind::Report), report.style());
  CHECK(columnsOfSheet(report) == before);
}

TEST_CASE("In a tabular sheet, a text beside a chart stands behind its picture") {
  ChartedReport report;
  RDReportObject& chart = report.addChart(report.section(AreaKind::Report), report.style());
  handleOf<client::Report>(report.document()).Sections()["RH"].AddTextObject("Total", 3300, 200);
  const std::string columns = columnsOfSheet(report, {.tabular = 1, .areaType = vrReportHeader});
  const double width = std::stod(columns.substr(columns.find("width=\"") + 7));
  CHECK(width * 105 >= chart.GetSize().cx);
}
