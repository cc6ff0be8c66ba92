// Prints what the report experts make, for their previews: a report in each of the ten styles, and one of
// each kind. The pictures are committed: only a change of the experts, the styles or this program needs it
// again.
//   report_pictures res/pictures
#define DOCTEST_CONFIG_IMPLEMENT  // What makes the reports also checks them.
#include <doctest/doctest.h>

#include <cstdio>

#include "designer/experts/build/expert_report.h"
#include "designer/experts/crosstab/cross_tab_entries.h"
#include "framework/base/date.h"
#include "olap/cubes/cube_info.h"
#include "olap/cubes/slice_condition.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/dc.h"
#include "report/commands/fields/report_settings.h"
#include "report/definition/format_styles.h"
#include "report/fields/field_manager.h"
#include "report/text/text_object.h"
#include "support/olap_grid.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// A part of the first page, in the pixels of the control that shows it.
struct Frame {
  Size pixels;
  // Also decides how much of the page fits: 297 pixels at 58 are about 5.1 inches, and 209 at 42
  // about 5. So kStyle and kTotals show nearly the same part at two sizes.
  int dotsPerInch;
  // The top left corner, in pixels at that resolution; it has to be scaled along with dotsPerInch.
  Point from;
};
constexpr Frame kStyle{{297, 255}, 58, {42, 10}}, kTotals{{209, 177}, 42, {30, 8}},
    kPage{{209, 177}, 42, {6, 8}};

// Expects a report whose settings are complete, as it builds, prints and then cuts the frame out
// of the printed PDF. The file is named without an extension: pdftoppm adds .png, and with
// -singlefile no page number.
void draw(ExpertReport& report, const Frame& frame, const std::string& file) {
  // A fixed date, so that a report showing it does not change with the day on which the program
  // runs. It is set before the report is built.
  const ReportDate date{QMDateToDayNumber(2024, 7, 1), 0, /*fixed=*/true};
  must(ReportExpertInfo::RunCommand(std::make_unique<SetReportDateCommand>(report.document(), date)));
  report.build();
  report.print();
  outputOf({"pdftoppm", "-png", "-singlefile", "-r", std::to_string(frame.dotsPerInch), "-x",
            std::to_string(frame.from.x), "-y", std::to_string(frame.from.y), "-W",
            std::to_string(frame.pixels.cx), "-H", std::to_string(frame.pixels.cy),
            report.folder / "printed.pdf", file});
}

// Draws the header picture for the form in memory, so the program needs no image file: a blue band
// with a yellow box near its right end.
Block letterhead() {
  constexpr Size kSize{440, 70};
  const auto bitmap = std::make_shared<Bitmap>(kSize.cx, kSize.cy);
  CDC page = CDC::onBitmap(bitmap);
  page.FillSolidRect({0, 0, kSize.cx, kSize.cy}, rgb(176, 210, 246));
  page.FillSolidRect({380, 12, 426, 58}, rgb(244, 198, 80));
  return makeBlock(writeDib(*bitmap));
}

// Adds a text object to the detail section through the given content; a \r in the text starts a
// new line.
void write(ExpertReport& report, ExpertSectionContent& content, const char* text) {
  must(content.CreateTextObject(report.section(AreaKind::Detail))->SetText(text));
}

void totals(ExpertReport& report) {
  // Leaves the orders with ids up to 16, however many the report was made with. It must happen
  // before draw prints the data.
  report.database.query("DELETE FROM orders WHERE id > 16");
  report.choose({"Orders.Id", "Orders.Day", "Orders.Quantity", "Orders.Price"});
  report.addGroup("Customers.Country", {{"Orders.Quantity"}});
}

// The customers of each country.
void addSubreport(ExpertReport& report) {
  totals(report);
  RDReportDocument& made = *report.document().CreateSubreport();
  // Needed before the next line, which dereferences the definition.
  made.SetReportDefinition(std::make_unique<RDReportDefinition>(&made));
  RDReportDefinition& customers = *made.GetReportDefinition();
  must(customers.Initialize());
  // The subreport has a definition of its own and therefore needs its own tables. It reads the
  // same database file as the report around it, but just the customers.
  addOrdersTables(customers.GetDatabaseDefinition(), {report.folder / "orders.db"}, {"Customers"});
  ReportExpertInfo settings(&made);
  for (const char* name : {"Customers.Name", "Customers.Country"}) {
    RDFieldDefinition* field = nullptr;
    must(customers.GetFieldManager().FindFieldByName(name, field));
    settings.AddField(*field);
  }
  // The subreport is finished here, before the outer report takes it over below; the outer one is
  // built later, in draw.
  must(BuildExpertReport(made, settings));

  report.settings().subreport = std::make_unique<SubreportChoice>(report.document(), HostDesigners());
  must(report.settings().subreport->TakeCreated(made));
  report.settings().subreportPlace.SetArea({{AreaKind::Report, 0}, true});
}

// The families of products by years and quarters.
void chooseCube(ExpertReport& report) {
  // Made on the first call and kept until the program ends, so it outlives the report and the cube
  // made from it.
  static const Star star;
  report.settings().olapGrid = std::make_unique<ExpertOlapGrid>();
  ExpertOlapGrid& grid = *report.settings().olapGrid;
  grid.cube = Ref(&report.definition().GetCubeManager().AddCube(starCube(star)));
  // Fills in the default choices for the cube, so it needs grid.cube and must run before show
  // changes them.
  must(ResetOlapChoices(grid.choice, report.definition().GetFieldManager(), grid.cube.get()));
  const auto show = [&](Axis axis, const char* dimension, int16_t lastGeneration) {
    // Removes the dimension's slice before it goes on an axis, so that it is not chosen in both
    // places.
    std::erase_if(grid.choice.slices, [&](auto& slice) { return slice->GetDimensionName() == dimension; });
    auto selection = makeRef<RDOlapDimensionSelection>(dimension);
    // The first generation is left out. Up to 3, Date shows two levels, the years and quarters; up
    // to 2, Product shows one, the families.
    selection->firstGeneration = 2;
    selection->lastGeneration = lastGeneration;
    grid.choice.dimensions[axis].push_back(std::move(selection));
  };
  show(Axis::Rows, "Date", 3);
  show(Axis::Columns, "Product", 2);
}

struct Kind {
  ExpertKind kind;
  const char* file;
  // A reference, so the frame must outlive the table; those above are constants of the file.
  const Frame& frame;
  // Called before draw to fill in the settings. As a plain function pointer, it takes a lambda
  // only if that captures nothing.
  void (*choose)(ExpertReport&);
};
const Kind kKinds[] = {
    {ExpertKind::Standard, "standard", kTotals, totals},
    {ExpertKind::FormLetter, "form-letter", kPage,
     [](ExpertReport& report) {
       write(report, report.settings().detailContent,
             "Dear customer,\r\rthank you for your order. It will reach\r"
             "you within a week.\r\rYours sincerely\r");
     }},
    {ExpertKind::Form, "form", kPage,
     [](ExpertReport& report) {
       report.choose({"Customers.Country", "Orders.Quantity"});
       report.settings().pageHeaderContent.picture = letterhead();
     }},
    {ExpertKind::CrossTab, "cross-tab", kPage,
     [](ExpertReport& report) {
       VCrossTabDescription& grid = report.settings().crossTab;
       // The grid gets its groups and summary directly, without report.choose.
       grid.groups[Axis::Rows].push_back(newCrossTabGroup(grid, report.field("Customers.Country")));
       grid.groups[Axis::Columns].push_back(newCrossTabGroup(grid, report.field("Orders.Product")));
       grid.summaries.push_back(newCrossTabSummary(report.field("Orders.Quantity")));
     }},
    {ExpertKind::MailingLabels, "mail-label", kPage,
     [](ExpertReport& report) {
       report.choose({"Customers.Name", "Customers.Country"});
       report.settings().labelMargins = {270, 270, 720, 720};
       report.settings().labelLayout = {
           .width = 3780, .height = 1440, .horizontalGap = 180, .printingDirection = 0};
     }},
    {ExpertKind::ContainSubreport, "subreport", kPage, addSubreport},
    {ExpertKind::DrillDown, "drill-down", kTotals,
     [](ExpertReport& report) {
       totals(report);
       // Set on top of the same choices as the standard report, so that what is left to see are
       // the groups and their totals.
       report.settings().detailShown = false;
     }},
    {ExpertKind::Olap, "olap-grid", kPage, chooseCube},
};

}  // namespace

// The try spans the whole body, so an exception from any step is printed and ends the program with
// 1. Pictures written before it remain.
int main(int count, char** arguments) try {
  // The comma drops the result of puts and returns 2, which tells wrong usage from a failure.
  if (count != 2) return std::puts("report_pictures FOLDER"), 2;
  const std::string folder = std::string(arguments[1]) + "/";
  for (int32_t style = 0; style < kFormatStyleCount; ++style) {
    // A new report for each picture, so that no settings carry over from one to the next.
    ExpertReport report(ExpertKind::Standard);
    totals(report);
    report.settings().styleIndex = style;
    draw(report, kStyle, folder + "report-style-" + std::to_string(style));
  }
  for (const Kind& kind : kKinds) {
    // The kinds that call totals cut the 300 orders down again; the others keep them.
    ExpertReport report(kind.kind, /*orders=*/300);
    kind.choose(report);
    draw(report, kind.frame, folder + "report-" + kind.file);
  }
  return 0;
} catch (const std::exception& failure) {
  std::puts(failure.what());
  return 1;
}
