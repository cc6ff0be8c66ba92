/*
 * Lets the user edit the lines of a grid in a working copy, which reaches the caller's options
 * only on OK and only if something differs. A change goes straight into that copy, and the
 * controls are then refreshed from it, so nothing is left to collect on closing. The selected row
 * of the list decides which kind the other controls show and change, and a click in the preview
 * moves that row too. Lines beside a grand total are only switched on or off here; the rest of
 * their format is taken from their kind at the end.
 */
#include "designer/experts/crosstab/grid_lines_dialog.h"

#include <algorithm>
#include <functional>

#include "designer/format/colour_combo.h"
#include "dialogs/grid-lines.h"
#include "framework/app/message.h"
#include "framework/dialogs/dialog.h"
#include "framework/draw/draw_context.h"
#include "platform/window/client_dc.h"
#include "platform/window/style.h"
#include "report/formats/highlighting.h"
#include "text_ids.h"

namespace vr {
namespace {

// The listed kinds are the values 0 to 15, and the row of a kind is its value: kind() and the
// preview's click cast between the two.
constexpr int kListedKinds = 16;             // The others draw only the line beside the grand total.
constexpr int kWidths = 8, kWidthStep = 10;  // twips
// The texts also name no line and double lines, which cannot be chosen here.
constexpr ChoiceOf<VRLineStyle> kStyles[] = {{uint16_t(textId::lineStyles + 1), vrLSSingleLine},
                                             {uint16_t(textId::lineStyles + 3), vrLSDashLine},
                                             {uint16_t(textId::lineStyles + 4), vrLSDotLine}};

// Empty for a kind without such a counterpart, so a caller has to test the result or know
// beforehand that there is one.
std::optional<GridLineKind> totalOnlyKindOf(GridLineKind kind) {
  return findGridLineKind(rowOf(kind).band, rowOf(kind).place, /*totalOnly=*/true);
}

// Shows the lines of a small grid. A click on one selects its kind.
class GridLinePreview : public CWnd {
 public:
  explicit GridLinePreview(const RDGridLines& lines) : lines_(lines) {}
  std::function<void(GridLineKind)> onClick;

  // Repaints even when the kind is the same, since its colour, style or width may have changed.
  void Select(GridLineKind kind) {
    selected_ = kind;
    Invalidate();
  }

 protected:
  void OnPaint(CDC& dc) override {
    dc.FillSolidRect(GetClientRect(), rgb(255, 255, 255));
    QMDrawContext context(dc);
    drawGridLineSample(context, lines_, sample());
  }
  intptr_t OnMessage(const Msg& m) override {
    if (m.id != WM_LBUTTONDOWN) return CWnd::OnMessage(m);
    // The mouse point comes in pixels but the lines are looked up in twips, so a context for this
    // window is needed to convert it.
    CClientDC dc(*this);
    const QMDrawContext context(dc);
    const auto kind = findGridLineAt(context, lines_, sample(), context.DeviceToTwips(m.point()));
    if (kind && kind != selected_) onClick(*kind);
    return 0;
  }

 private:
  GridLineSample sample() const {
    // Without a grand total the lookup is skipped. Otherwise each band and place asked for below
    // must have a kind beside the total, as the result is dereferenced untested.
    const auto isTotalOnly = [&](GridBand band, GridPlace place) {
      return !lines_.withoutGrandTotal && lines_.IsLineDrawn(*findGridLineKind(band, place, true));
    };
    GridLineSample sample{.selected = selected_};
    sample.totalOnlyInCells = {isTotalOnly(GridBand::Cells, GridPlace::BetweenRows),
                               isTotalOnly(GridBand::Cells, GridPlace::BetweenColumns)};
    sample.totalOnlyInLabels = {isTotalOnly(GridBand::RowLabels, GridPlace::BetweenRows),
                                isTotalOnly(GridBand::ColumnLabels, GridPlace::BetweenColumns)};
    return sample;
  }

  const RDGridLines& lines_;
  GridLineKind selected_{};
};

class VFormatGridLinesDialog : public QMDialog {
 public:
  VFormatGridLinesDialog(CWnd* parent, GridOptions& options)
      : QMDialog(kTemplate, parent), shown_(options.showGridLines), lines_(options.lines) {}

 private:
  using enum gridLinesDialog::Id;

  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  GridLineKind kind() const { return GridLineKind(std::max(selectedRow(kKinds), 0)); }
  void draw(bool);
  void drawTotalOnly(bool);

  bool& shown_;
  RDGridLines& lines_;
  VColorComboBox colour_;
  // Declared after lines_, which must already be bound when the preview takes its reference.
  GridLinePreview preview_{lines_};
};

bool VFormatGridLinesDialog::OnInitDialog() {
  auto& kinds = control<CListBox>(kKinds);
  for (int kind = 0; kind < kListedKinds; ++kind)
    kinds.AddString(resourceText(textId::gridLines + kGridLineKinds[kind].name));
  kinds.SetCurSel(0);
  for (int width = 0; width < kWidths; ++width)
    control<CComboBox>(kWidth).AddString(resourceText(textId::lineWidths + uint32_t(width)));
  colour_.SubclassDlgItem(kColour, *this);
  colour_.AddColor(kNoColour, resourceText(textId::noColor));
  colour_.AddStandardColors();

  preview_.CreateEx(0, preview_.windowClass(), {}, WS_CHILD | WS_VISIBLE, {}, this, 0);
  PlaceOver(kSample, preview_);
  preview_.onClick = [this](GridLineKind kind) {
    // Selecting a row from code sends no LBN_SELCHANGE, so the controls are refreshed by hand.
    control<CListBox>(kKinds).SetCurSel(int(kind));
    UpdateData(false);
  };
  return QMDialog::OnInitDialog();
}

// Only shows: what the user changes is taken over at once, so that nothing else is written.
void VFormatGridLinesDialog::DoDataExchange(CDataExchange& x) {
  if (x.save) return;
  const auto totalOnly = totalOnlyKindOf(kind());
  VRLineStyle style = lines_.GetLineStyle(kind());
  colour_.SelectColor(lines_.GetLineColour(kind()));
  DDX_Choice(x, kStyle, style, kStyles);
  // A stored style that the list does not offer leaves no row chosen. The first one is then shown,
  // but not stored.
  if (selectedRow(kStyle) < 0) control<CComboBox>(kStyle).SetCurSel(0);
  // Widths beyond the list show as its last row: 25 twips give row 2, while 90 give 9 and so row
  // 7. The stored width stays until the user picks another.
  control<CComboBox>(kWidth).SetCurSel(std::min(lines_.GetStoredWidth(kind()) / kWidthStep, kWidths - 1));
  setChecked(kShow, shown_);
  setChecked(kDraw, shown_ && lines_.IsLineDrawn(kind()));
  setChecked(kTotalOnly, totalOnly && lines_.IsLineDrawn(*totalOnly));
}

void VFormatGridLinesDialog::UpdateControls() {
  const bool isDrawn = shown_ && isChecked(kDraw);
  const bool isSingle = chosen(kStyle, kStyles) == vrLSSingleLine;
  enable({kKinds, kDraw, kFrame, kOlapFrame}, shown_);
  enable(kTotalOnly, shown_ && totalOnlyKindOf(kind()));
  enable({kColour, kColourLabel, kStyle, kStyleLabel}, isDrawn);
  enable({kWidth, kWidthLabel}, isDrawn && isSingle);
  show({kTotalOnly, kFrame}, !lines_.withoutGrandTotal);
  show(kOlapFrame, lines_.withoutGrandTotal);
  preview_.Select(kind());
}

intptr_t VFormatGridLinesDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kKinds, LBN_SELCHANGE): break;
    case command(kColour, CBN_SELCHANGE): lines_.SetLineColour(kind(), colour_.GetColor()); break;
    case command(kStyle, CBN_SELCHANGE): lines_.SetLineStyle(kind(), *chosen(kStyle, kStyles)); break;
    case command(kWidth, CBN_SELCHANGE): lines_.SetLineWidth(kind(), selectedRow(kWidth) * kWidthStep); break;
    case command(kDraw): draw(isChecked(kDraw)); break;
    case command(kTotalOnly): drawTotalOnly(isChecked(kTotalOnly)); break;
    case command(kShow): shown_ = isChecked(kShow); break;
    default: return QMDialog::OnMessage(m);
  }
  UpdateData(false);
  return 0;
}

// A kind is drawn whole, or beside the grand total, or not at all. Another one may be drawn together with it.
void VFormatGridLinesDialog::draw(bool on) {
  lines_.SetDrawLine(kind(), on);
  // Goes through all listed kinds, not just the selected one, because SetDrawLine may have
  // switched on another whose line beside the total must then go.
  for (int i = 0; i < kListedKinds; ++i)
    if (const auto totalOnly = totalOnlyKindOf(GridLineKind(i));
        totalOnly && lines_.IsLineDrawn(GridLineKind(i)))
      lines_.SetDrawLine(*totalOnly, false);
}

// Relies on UpdateControls, which enables the check box only for a kind that has a counterpart.
void VFormatGridLinesDialog::drawTotalOnly(bool on) {
  if (on) lines_.SetDrawLine(kind(), false);
  lines_.SetDrawLine(*totalOnlyKindOf(kind()), on);
}

// The lines beside a grand total look like those of their kind.
void matchTotalLines(RDGridLines& lines) {
  for (int i = 0; i < kListedKinds; ++i) {
    const auto totalOnly = totalOnlyKindOf(GridLineKind(i));
    if (!totalOnly) continue;
    RDGridLineFormat format = lines.GetLine(GridLineKind(i));
    // The copied format brings the kind's own drawn flag, so that of the total line is put back.
    // Otherwise a kind drawn whole would switch on its total line as well.
    format.drawn = lines.IsLineDrawn(*totalOnly);
    lines.SetLineFormat(*totalOnly, format);
  }
}

}  // namespace

bool askForGridLines(CWnd* parent, GridOptions& options) {
  GridOptions edited = options;
  // Compared before matchTotalLines runs, so what that step alone would alter does not count as a
  // change by the user.
  if (VFormatGridLinesDialog(parent, edited).DoModal() != IDOK || edited == options) return false;
  if (!edited.lines.withoutGrandTotal) matchTotalLines(edited.lines);
  options = edited;
  return true;
}

}  // namespace vr
