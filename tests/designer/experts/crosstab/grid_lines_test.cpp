/*
 * Drives the grid lines dialog with scripts and checks what it leaves in GridOptions. A test
 * builds a script, mostly with onKind, and edited adds OK, opens the dialog and sums up the result
 * as the numbers of the undrawn kinds. The options are changed in place, so a test that passes the
 * same object again opens the dialog on the outcome of the edit before. Scripts are queued before
 * the dialog opens, because the call that shows it returns only after it is closed.
 */
#include "designer/experts/crosstab/grid_lines_dialog.h"
#include "dialogs/grid-lines.h"
#include "platform/window/pointer.h"
#include "platform/window/script_steps.h"
#include "report/formats/highlighting.h"
#include "support/dialog_look.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

using enum GridLineKind;

constexpr Color kRed = rgb(255, 0, 0);

// Which of the kinds are drawn, by their numbers.
std::string undrawn(const RDGridLines& lines) {
  // Numbers stand in ascending order with single spaces between them, as in "14 16 17". If all
  // kinds are drawn, the string is empty.
  std::string kinds;
  for (size_t kind = 0; kind < kGridLineKindCount; ++kind)
    if (!lines.IsLineDrawn(GridLineKind(kind))) kinds += (kinds.empty() ? "" : " ") + std::to_string(kind);
  return kinds;
}

std::string edited(GridOptions& options, DialogScript script) {
  // OK is added here, so the scripts passed in end with their last setting and don't close the
  // dialog themselves.
  script.press(IDOK).queue();
  const bool changed = askForGridLines(nullptr, options);
  CHECK(DialogScript::failures() == "");
  // "unchanged" stands for a false result of the dialog, which keeps it apart from a list that
  // happens to equal the one before.
  return changed ? undrawn(options.lines) : "unchanged";
}

DialogScript onKind(const char* kind) {
  return DialogScript(gridLinesDialog::kTemplate).select(gridLinesDialog::kKinds, kind);
}

std::function<bool(CDialog&)> shows(uint16_t control, std::string text, bool enabled = true) {
  return [=](CDialog& dialog) {
    const CWnd& shown = *dialog.GetDlgItem(control);
    // The text is compared in a CHECK, so a mismatch is reported with both strings. The result of
    // the step depends on the enabled state alone.
    CHECK(shown.GetWindowText() == text);
    return shown.IsWindowEnabled() == enabled;
  };
}

}  // namespace

TEST_CASE("Lines are drawn whole, beside the grand total, or not at all") {
  using enum gridLinesDialog::Id;
  // Kinds 16 to 19 are undrawn unless a case turns them on. Total only for the vertical lines of
  // the cells removes 12 and draws 16 instead, which gives "12 17 18 19". For the column labels 6
  // and 7 go, and 17 is drawn.
  const struct {
    const char* kind;
    uint16_t box;
    bool on;
    const char* undrawn;
  } cases[] = {
      {"Cells bottom border", kDraw, false, "14 16 17 18 19"},
      {"Row labels vertical lines", kDraw, false, "0 1 16 17 18 19"},  // Inner lines of labels go together.
      {"Cells vertical lines", kTotalOnly, true, "12 17 18 19"},
      {"Column labels vertical lines", kTotalOnly, true, "6 7 16 18 19"},
      {"Cells bottom border", kDraw, true, "unchanged"},
  };
  for (const auto& c : cases) {
    CAPTURE(c.kind);
    // New options for each case, so that no case builds on the lines another one removed.
    GridOptions options;
    CHECK(edited(options, onKind(c.kind).check(c.box, c.on)) == c.undrawn);
  }
  // One object goes through all the edits that follow. Drawing the lines whole has to undo the
  // total-only state that the edit before left behind, back to "16 17 18 19".
  GridOptions options;
  edited(options, onKind("Cells horizontal lines").check(kTotalOnly));
  CHECK(edited(options, onKind("Cells horizontal lines").check(kDraw)) == "16 17 18 19");
  // The horizontal lines of the row labels come back with the vertical ones, and are whole then.
  edited(options, onKind("Row labels horizontal lines").check(kTotalOnly));
  CHECK(edited(options, onKind("Row labels vertical lines").check(kDraw)) == "16 17 18 19");
}

TEST_CASE("A line has the width that its name says, unless it is dashed") {
  using enum gridLinesDialog::Id;
  GridOptions options;
  // Wider than any width the list offers: 3.5 pt are 70 twips. The dialog shows the widest entry
  // for it, but merely looking at the line must not replace the stored 200.
  options.lines.SetLineWidth(CellsBottom, 200);
  // Width and colour are chosen before the other kind is selected, so they have to belong to the
  // vertical lines and stay with them after the change of kind.
  edited(options, onKind("Cells vertical lines")
                      .select(kWidth, "1.5 pt")
                      .select(kColour, "Red")
                      .select(kKinds, "Cells bottom border")
                      .step("the widest", shows(kWidth, "3.5 pt"))
                      .step("look", looksRight()));
  for (GridLineKind kind : {CellsVertical, CellsTotalVertical}) {
    // A point has 20 twips, so 1.5 pt are stored as 30. The line of the grand total takes the same
    // width and colour as the inner one.
    CHECK(options.lines.GetStoredWidth(kind) == 30);
    CHECK(options.lines.GetLineColour(kind) == kRed);
  }
  CHECK(options.lines.GetStoredWidth(CellsBottom) == 200);

  edited(options, onKind("Cells vertical lines")
                      .select(kStyle, "Dashed")
                      .step("no width", shows(kWidth, "Hairline", false)));
  // A dashed line gives up the 30 twips set above: the width box is disabled at "Hairline", and 0
  // is stored.
  CHECK(options.lines.GetLineStyle(CellsVertical) == vrLSDashLine);
  CHECK(options.lines.GetStoredWidth(CellsVertical) == 0);
}

TEST_CASE("Without grid lines nothing can be set, and nothing is lost") {
  using enum gridLinesDialog::Id;
  GridOptions options;
  // This line, kind 15, is off beforehand. It has to be the only addition to 16 to 19 after the
  // grid is hidden, which shows that hiding leaves the single lines as they were.
  options.lines.SetDrawLine(CellsRight, false);
  CHECK(edited(options, DialogScript(kTemplate).check(kShow, false).step("disabled", [](CDialog& dialog) {
          return std::ranges::none_of(std::array{kDraw, kKinds, kColour, kStyle, kWidth, kTotalOnly},
                                      [&](uint16_t id) { return dialog.GetDlgItem(id)->IsWindowEnabled(); });
        })) == "15 16 17 18 19");
  CHECK_FALSE(options.showGridLines);
}

TEST_CASE("A click in the sample selects the line") {
  GridOptions options;
  edited(options, DialogScript(gridLinesDialog::kTemplate)
                      .step("click",
                            [](CDialog& dialog) {
                              CWnd* sample = nullptr;
                              const Rect place = dialog.GetDlgItem(gridLinesDialog::kSample)->GetWindowRect();
                              // The sample's window is looked up by a screen point 20 pixels
                              // inside the control, and the mouse is sent to the window found
                              // there.
                              sample = windowFromPoint({place.left + 20, place.top + 20});
                              // The second line between rows, 5 cm from the left: 15 twips are a pixel.
                              dragMouse(*sample, {{(600 + 3000) / 15, (300 + 2000) / 15}});
                              return true;
                            })
                      .check(gridLinesDialog::kDraw, false));
  // No kind was selected by name, so 13 can only be missing because the click chose it before the
  // box was cleared.
  CHECK(undrawn(options.lines) == "13 16 17 18 19");
}

TEST_CASE("An OLAP grid has no lines for grand totals alone") {
  GridOptions options;
  // Set before the dialog opens, since the box for total only has to be hidden from the start.
  options.lines.withoutGrandTotal = true;
  CHECK(edited(options, onKind("Cells vertical lines")
                            .step("hidden",
                                  [](CDialog& dialog) {
                                    return !dialog.GetDlgItem(gridLinesDialog::kTotalOnly)->IsWindowVisible();
                                  })
                            .step("look", looksRight("gridLinesDialog-olap"))
                            .check(gridLinesDialog::kDraw, false)) == "12 16 17 18 19");
}
