// Describes a cube over a small generated star schema, and prints a grid of its regions and periods. It adds
// the grid with the library's own classes, since the object model has no call for it:
//   cube_demo [FOLDER]
#include <cstdio>
#include <filesystem>
#include <fstream>

#include "client/Application.h"
#include "client/TextObject.h"
#include "cube/star_schema.h"
#include "olap/commands/grid_commands.h"
#include "olap/cubes/cube_info.h"
#include "olap/cubes/slice_condition.h"
#include "olap/grid/olap_grid_definition.h"
#include "olap/grid/olap_grid_object.h"
#include "orders/orders_database.h"
#include "orders/report_parts.h"
#include "report/commands/objects/move_resize.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"

using namespace vr;
using namespace vr::client;

namespace {

constexpr char kTitle[] = "Sales by region and month";
constexpr int32_t kTitleHeight = 600, kLabelWidth = 1900;

// Turns an error code into an exception, which main prints. A code that tests false means success.
// The number in the message is that of the described error, which need not be the code passed in.
void check(ErrorCode failure) {
  if (!failure) return;
  std::string message;
  const ErrorCode told = QMMakeCurrentError(failure).GetDescribedMessage(message);
  throw std::runtime_error("error " + std::to_string(told.value) + ": " + message);
}

// The generations of a dimension: 1 is the total.
void showDimension(OlapGridChoice& choice, Axis axis, const char* name, int16_t first, int16_t last) {
  auto selection = makeRef<RDOlapDimensionSelection>(name);
  selection->firstGeneration = first;
  selection->lastGeneration = last;
  choice.dimensions[axis].push_back(std::move(selection));
  // A dimension is either on an axis or sliced, so its slice must go once it is on an axis.
  // Otherwise the dimension would also appear in the heading that addGrid builds from the slices.
  std::erase_if(choice.slices, [&](const auto& slice) { return slice->GetDimensionName() == name; });
}

void addGrid(RDReportDocument& document, const std::string& definition) {
  RDReportDefinition& report = *document.GetReportDefinition();
  const RDOlapCubeInfo cube(
      OlapCubeTexts{.driverPath = kOlapManagerLibrary, .databaseName = definition, .cubeName = "Sales"});
  OlapGridChoice choice;  // At first each dimension is sliced: by its total, or the first measure.
  // Fills the choice with the first slices, which showDimension then takes away one by one. It has
  // to come before those calls.
  check(ResetOlapChoices(choice, report.GetFieldManager(), &report.GetCubeManager().AddCube(cube)));
  // Generations 1 to 4 are the total and three levels below it.
  showDimension(choice, Axis::Rows, "Date", 1, 4);
  showDimension(choice, Axis::Columns, "Region", 1, 3);
  // Runs after Date and Region have left the slices, so that the heading names just the dimensions
  // that are not on an axis.
  for (const auto& slice : choice.slices)
    choice.heading.dimensions.emplace_back(nullptr, slice->GetDimensionField());
  check(document.SubmitCommand(
      std::make_unique<RDOlapGridEditCommand>(document, cube, choice, *report.GetSection(AreaKind::Report, 0),
                                              Rect{0, kTitleHeight, 0, kTitleHeight})));

  // The longest names are those of the last generations.
  const RDOlapGridDefinition& grid =
      static_cast<RDOlapGridObject&>(*report.GetOlapGrids()[0]).GetDefinition();
  // The group at GetCount - 1 is the innermost of its axis. Its label keeps its left edge and is
  // made 1900 twips wide.
  for (Axis axis : kAxes) {
    const RDReportObject& label = *grid.GetAt(axis, grid.GetCount(axis) - 1)->GetLabel();
    Rect rect = label.GetContentRect();
    rect.right = rect.left + kLabelWidth;
    check(document.SubmitCommand(
        std::make_unique<MoveResizeCommand>(document, label, MoveResizeRequest{.rect = rect})));
  }
}

void run(const std::filesystem::path& folder) {
  std::filesystem::create_directories(folder);
  const std::string definition = folder / "shop.cube", design = folder / "cube.rpt",
                    pdf = folder / "cube.pdf";
  // The statements run between BEGIN and COMMIT, as one transaction. SQLite would otherwise commit
  // each insertion by itself, which is far slower.
  makeDatabase(folder / "shop.db",
               [](sqlite3& database) { executeSql(database, "BEGIN;" + starTables() + "COMMIT"); });
  // The stream is a temporary, destroyed at the end of the statement. So the file is written and
  // closed before the cube is read from it.
  std::ofstream(definition) << starDefinition("shop.db");

  const Application application = Application::create();
  {
    // The inner block lets go of this report before the saved file is opened below.
    const Report report = newReport(application, kTitle);
    for (const Section& section : report.Sections()) section.setSuppress(true);
    styled(band(report, "RH", kTitleHeight).AddTextObject(kTitle, 0, 0), kWidth, {20, true, kBlue});
    // The interface pointer leads to the object's identity, and the cast from there to the
    // library's class. A wrong class makes the cast throw.
    const ComPtr<IUnknown> identity = ComPtr<IUnknown>(report.get()).as<IUnknown>();
    addGrid(dynamic_cast<RDReportDocument&>(*identity), definition);
    report.Save(design);
  }
  // Prints from the saved file, so the grid has to survive being stored and read again, not merely
  // be right in memory.
  const Report report = application.OpenReport(design);
  report.setDisplayProgressDialog(false);
  report.SelectPrinter("PDF", "PDF", pdf);
  report.setPaperSize(vrPaperA4);
  report.setPaperOrientation(vrLandscape);
  report.PrintOut(false);
  printf("Printed the grid of a cube\n  %s\n  %s\n", definition.c_str(), pdf.c_str());
}

}  // namespace

int main(int argc, char** argv) try {
  run(std::filesystem::absolute(argc > 1 ? argv[1] : "."));
} catch (const std::exception& e) {
  fprintf(stderr, "cube_demo: %s\n", e.what());
  return 1;
}
