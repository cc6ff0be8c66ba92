// Prints the demo's orders as a cross-tab. It designs the report with the library's own classes, as the
// object model does not reach the formats and widths of a cross-tab's headings:
//   cross_tab_demo FOLDER
#include "designer/grids/grid_styles.h"
#include "engine/grids/commands/format_cross_tab.h"
#include "report/definition/report_definition.h"
#include "support/orders_cross_tab.h"
#include "tools/printed_design.h"

using namespace vr;
using namespace vr::client;

namespace {

constexpr int kSilverSage = 8;
constexpr int32_t kNameWidth = 2700, kAmountWidth = 1200, kTotalWidth = 1500;  // twips

// Works on a copy of the label's format and replaces just the date part, so that the other parts
// are put back as they were.
void showAs(RDGridGroup& period, const RDDateFieldFormatInstance& date) {
  RDFieldFormat format = *period.GetLabel()->GetFieldFormat();
  format.date.SetValues(date);
  checkOrders(period.GetLabel()->SetFieldFormat(format));
}

// Keeps the left, top and bottom edges and moves the right one. ResizeCell gets the whole
// rectangle, not a width.
void setWidth(RDCrossTabObject& grid, RDFieldObject& object, int32_t width) {
  Rect rect = object.GetContentRect();
  rect.right = rect.left + width;
  grid.ResizeCell(object, rect);
}

void giveLook(RDCrossTabObject& sales) {
  RDReportDefinition& report = *sales.GetReportDefinition();
  RDReportDocument& document = *report.GetDocument();
  {
    VCrossTabDescription grid;
    sales.GetDefinition().Describe(grid);
    // The style goes in before the options below, so that these have the last word where both set
    // the same thing.
    applyGridStyle(kSilverSage, report.GetFontManager(), grid);
    grid.options.repeatRowLabels = true;
    grid.options.rowLabelIndent = 240;
    grid.crossTab.hideGrandTotal.columns = true;  // The orders are of one year.
    // Nothing in the description reaches the cross-tab until this command is carried out.
    checkOrders(document.SubmitCommand(std::make_unique<FormatCrossTabCommand>(document, sales, grid)));
  }
  const RDCrossTabDefinition& definition = sales.GetDefinition();
  // The outer group of columns shows the year alone and the inner one the month's name alone, so a
  // month's heading does not repeat its year.
  showAs(*definition.GetGroup(Axis::Columns, 0),
         {.yearType = vrLongYear, .monthType = vrNoMonth, .dayType = vrNoDay});
  showAs(*definition.GetGroup(Axis::Columns, 1),
         {.yearType = vrNoYear, .monthType = vrLongMonth, .dayType = vrNoDay});
  // Widths come after the command, so they apply to the cross-tab in its new style.
  setWidth(sales, *definition.GetGroup(Axis::Rows, 1)->GetLabel(), kNameWidth);
  setWidth(sales, *definition.GetGroup(Axis::Columns, 0)->GetCellAt(0)->GetObjectAt(0), kTotalWidth);
  setWidth(sales, *definition.GetGroup(Axis::Columns, 1)->GetCellAt(0)->GetObjectAt(0), kAmountWidth);
}

void run(const std::filesystem::path& folder) {
  const Application application = Application::create();
  const std::string design = folder / "sales.rpt";
  puts("Printing the orders as a cross-tab");
  // giveLook is handed over as a callback that receives the cross-tab. The design is on disk when
  // this returns, and printDesign then opens it by its path.
  saveOrdersCrossTab({folder / "orders.db"}, design, giveLook);
  printDesign(application, design);
}

}  // namespace

int main(int argc, char** argv) try {
  run(std::filesystem::absolute(argc > 1 ? argv[1] : "."));
} catch (const std::exception& e) {
  fprintf(stderr, "cross_tab_demo: %s\n", e.what());
  return 1;
}
