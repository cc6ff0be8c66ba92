// Which members of the sliced dimensions a chart shows.
#include "designer/experts/chart/sliced_members.h"
#include "dialogs/olap-members.h"
#include "platform/window/controls.h"
#include "platform/window/script.h"
#include "report/definition/report_definition.h"
#include "support/dialog_look.h"
#include "support/olap_grid.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

TEST_CASE("Each sliced dimension can show another member") {
  using enum selectMembersDialog::Id;
  const Star star;
  TestReport report;
  const RDOlapGridObject& grid = addOlapGrid(report.details(), star,
                                             {.rows = {{"Region", 2, 2}},
                                              .columns = {{"Date", 2, 2}},
                                              .slices = {{"Product", "\\\\Product\\\\Toys"}}});
  // The dialog edits this copy, so the grid's own slices are not what changes.
  auto slices = CopySlices(grid.GetDefinition().GetSlices());
  // Reads slices anew at each call, so before stays a picture of the start while later calls show
  // the changes.
  const auto members = [&] {
    std::string all;
    for (const auto& slice : slices) all += slice->GetDimensionName() + ": " + slice->GetMemberName() + '\n';
    return all;
  };
  const std::string before = members();
  // Checks that the selected row has this text, and passes only if the Choose button is enabled as
  // well.
  const auto rowIs = [=](std::string text) {
    return [=](CDialog& dialog) {
      auto& list = *dialog.item<CListBox>(kSlices);
      CHECK(list.GetText(list.GetCurSel()) == text);
      return dialog.GetDlgItem(kChoose)->IsWindowEnabled();
    };
  };
  const auto chooseTools = [] {
    DialogScript(dimensionDialog::kTemplate).click(dimensionDialog::kTree, "Tools").press(IDOK).queue();
  };

  // The double click opens the member dialog on top of this one, so that script is queued second.
  // Tools is chosen there, but Cancel in the outer dialog drops it, and the call still returns 0.
  DialogScript(kTemplate).doubleClick(kSlices, "Product = Toys").press(IDCANCEL).queue();
  chooseTools();
  CHECK(chooseSlicedMembers(nullptr, grid, slices) == 0);
  CHECK(members() == before);

  // No row is selected at first, so there is nothing to choose for. After the choice the same row
  // must still be selected, now with its new text.
  DialogScript(kTemplate)
      .expect([](CDialog& dialog) { return !dialog.GetDlgItem(kChoose)->IsWindowEnabled(); })
      .click(kSlices, "Product = Toys")
      .press(kChoose)
      .step("the same row", rowIs("Product = Tools"))
      .step("look", looksRight())
      .press(IDOK)
      .queue();
  chooseTools();
  CHECK(chooseSlicedMembers(nullptr, grid, slices) == 0);
  std::string after = before;
  // Only Toys is replaced in the expected text, so a change to another slice would fail here.
  CHECK(members() == after.replace(after.find("Toys"), 4, "Tools"));
  CHECK(DialogScript::failures() == "");
}
