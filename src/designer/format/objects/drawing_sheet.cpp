/*
 * Lets the user edit a line or a box through pages that share one DrawingFormat, which belongs to
 * the sheet. Tables of rows tie most controls to its values, while the width buttons and the
 * rounding slider are handled by hand. What lines and boxes have in common is in VLineBoxPage; the
 * page for lines hides the controls of boxes, and the page for boxes adds rows for them. The
 * object is only read here, when the sheet is made, and the format from that moment is kept beside
 * the edited one.
 */
#include "designer/format/objects/drawing_sheet.h"

#include "designer/format/format_sample.h"
#include "dialogs/format-pages.h"
#include "dialogs/line-format.h"
#include "framework/app/message.h"
#include "framework/controls/image_button.h"
#include "framework/draw/draw_context.h"
#include "framework/draw/shared_gdi.h"
#include "platform/window/range_controls.h"
#include "platform/window/style.h"
#include "report/formats/line_pen.h"
#include "report/objects/drawing_object.h"
#include "text_ids.h"

namespace vr {

namespace drawing_sheet {
using namespace format_rows;
using V = DrawingFormat;

using enum drawingPage::Id;
// The buttons for the widths of a line, from the thinnest, 0, on.
constexpr uint16_t kWidths[] = {kHairline,  kHalfPoint,        kOnePoint,    kOneAndHalfPoints,
                                kTwoPoints, kTwoAndHalfPoints, kThreePoints, kWidest};
// Half a point, so the button at index 3 stands for 30 twips, one and a half points.
constexpr int32_t kWidthStep = 10;  // twips from one button to the next

constexpr int kMostRounding = 250;  // pixels

// The rows of the list. A double line, which older reports may have, is none of them.
constexpr VRLineStyle kStyles[] = {vrLSNoLine, vrLSSingleLine, vrLSDashLine, vrLSDotLine};

// A dashed line gives row 2. A style outside the list gives -1, which for a combo box means that
// nothing is selected.
RowValue styleRow(const V& v) {
  const auto row = std::ranges::find(kStyles, v.lineStyle);
  return row == std::end(kStyles) ? -1 : int32_t(row - kStyles);
}
// Expects a row from 0 to 3, since it indexes kStyles directly.
void setStyleRow(V& v, const RowValue& row) {
  v.lineStyle = kStyles[std::get<int32_t>(row)];
}

constexpr FormatRow<V> kRows[] = {
    choice<&V::lineStyle>(kStyle, {}).through(styleRow, setStyleRow),
    colour<&V::lineColour>(kLineColour),
    check<&V::extendToBottomOfSection>(kExtend),
    check<&V::suppressed>(kSuppressed),
};
// The first two show what is in effect but store the bare choice. A rounded box thus shows closing
// as checked and the shadow as unchecked, while the flags keep what was chosen for square corners.
constexpr FormatRow<V> kBoxRows[] = {
    check<&V::closeAtPageBreak>(kCloseAtPageBreak)
        .through([](const V& v) -> RowValue { return v.ClosesAtPageBreak(); },
                 rowOf<&V::closeAtPageBreak>({}).set),
    check<&V::dropShadow>(kDropShadow)
        .through([](const V& v) -> RowValue { return v.DropsShadow(); }, rowOf<&V::dropShadow>({}).set),
    optionalColour<&V::fillColour>(kHasFill, kFill),
};
}  // namespace drawing_sheet

// ---- Lines and boxes

VLineBoxPage::VLineBoxPage(DrawingFormat& format)
    : FormatRowsPage(drawing_sheet::kTemplate), format_(format) {
  AddRows(format_, drawing_sheet::kRows);
}

bool VLineBoxPage::OnInitDialog() {
  using namespace drawing_sheet;
  // The entries must stand in the order of kStyles, on which styleRow and setStyleRow rely; the
  // texts, however, are found by the number of the style. The list is filled before the base class
  // sets up the page, so that its rows exist by then.
  for (const VRLineStyle style : kStyles)
    control<CComboBox>(kStyle).AddString(resourceText(uint32_t(textId::lineStyles) + uint32_t(style)));
  const bool focusFree = FormatRowsPage::OnInitDialog();
  for (const uint16_t width : kWidths) control<QMImageButton>(width).SetCheckStyle(true);
  return focusFree;
}

void VLineBoxPage::UpdateControls() {
  using namespace drawing_sheet;
  FormatRowsPage::UpdateControls();
  // Rounds down to a button: 25 twips light up the one for 20, and a negative width counts as 0.
  // From 80 twips on the index is past the last button, so none is checked and the name stays
  // empty.
  const auto chosen = size_t(std::max(format_.lineWidth, 0) / kWidthStep);
  for (size_t i = 0; i < std::size(kWidths); ++i) {
    control<QMImageButton>(kWidths[i]).SetChecked(i == chosen);
    // A dashed or dotted line leaves only the thinnest width available.
    enable(kWidths[i], i == 0 || !IsBrokenLine(format_.lineStyle));
  }
  setText(kWidthName, chosen < std::size(kWidths) ? resourceText(uint32_t(textId::lineWidths + chosen)) : "");
}

// Dashed and dotted lines are always thin.
void VLineBoxPage::OnRowChanged(uint16_t control) {
  if (control == drawing_sheet::kStyle && IsBrokenLine(format_.lineStyle)) format_.lineWidth = 0;
}

intptr_t VLineBoxPage::OnMessage(const Msg& m) {
  using namespace drawing_sheet;
  for (size_t i = 0; i < std::size(kWidths); ++i) {
    if (m.key() != command(kWidths[i])) continue;
    format_.lineWidth = int32_t(i) * kWidthStep;
    // Set even if the width is the same as before, so that pressing the lit button still gives
    // this width to the other selected objects.
    format_.chosen.lineWidth = true;
    return 0;
  }
  // The base class goes first, because the test of the line style below needs the style that was
  // just selected.
  const intptr_t answer = FormatRowsPage::OnMessage(m);
  switch (m.key()) {
    case command(kStyle, CBN_SELCHANGE):
      format_.chosen.lineStyle = true;
      // The thin line that comes with such a style counts as chosen too. Otherwise, if the edited
      // line was already 0 wide, the width would seem unchanged, and another object 40 wide would
      // become dashed but stay at 40.
      if (IsBrokenLine(format_.lineStyle)) format_.chosen.lineWidth = true;
      break;
    case command(kLineColour, CBN_SELCHANGE): format_.chosen.lineColour = true; break;
    case command(kFill, CBN_SELCHANGE): format_.chosen.fillColour = true; break;
  }
  return answer;
}

// ---- Lines

std::string VLineFormatPage::GetCaption() const {
  return resourceText(textId::formatLine);
}

bool VLineFormatPage::OnInitDialog() {
  using namespace drawing_sheet;
  const bool focusFree = VLineBoxPage::OnInitDialog();
  show({kFillGroup, kHasFill, kFill, kCloseAtPageBreak, kDropShadow}, false);
  // A horizontal line does not get longer towards the bottom of the section, so the option has
  // another label.
  if (horizontal_) setText(kExtend, resourceText(textId::moveToSectionBottom));
  return focusFree;
}

// ---- Boxes

VBoxFormatPage::VBoxFormatPage(DrawingFormat& format) : VLineBoxPage(format) {
  AddRows(format_, drawing_sheet::kBoxRows);
}

std::string VBoxFormatPage::GetCaption() const {
  return resourceText(textId::formatBox);
}

void VBoxFormatPage::UpdateControls() {
  VLineBoxPage::UpdateControls();
  // Rounded corners settle both options, so they cannot be changed until the corners are square
  // again.
  enable({drawing_sheet::kCloseAtPageBreak, drawing_sheet::kDropShadow}, !format_.IsRounded());
}

// ---- Their corners

VRoundingPage::VRoundingPage(DrawingFormat& format)
    : QMPropertyPage(roundingPage::kTemplate), format_(format) {}

bool VRoundingPage::OnInitDialog() {
  using namespace drawing_sheet;
  const bool focusFree = QMPropertyPage::OnInitDialog();
  auto& slider = control<CSliderCtrl>(roundingPage::kRounding);
  slider.SetRange(0, kMostRounding);
  // Only the horizontal radius sets the slider, which has one position for both. The range is set
  // before, since a slider keeps its position within the range it has.
  slider.SetPos(TwipsToPixels({format_.corner.cx, 0}).x);
  sample_.CreateEx(0, windowClass(), {}, WS_CHILD | WS_VISIBLE | WS_BORDER, {}, this, 0);
  PlaceOver(roundingPage::kRoundingSample, sample_);
  return focusFree;
}

intptr_t VRoundingPage::OnMessage(const Msg& m) {
  if (m.id != WM_HSCROLL) return QMPropertyPage::OnMessage(m);
  const auto pixels = uint16_t(control<CSliderCtrl>(roundingPage::kRounding).GetPos());
  // The same number of pixels is converted separately for each direction, so the corner looks
  // round on the screen even if the two resolutions differ. The position is at most 250 and fits
  // the narrower type.
  format_.corner = {PixelsToTwipsWidth(pixels), PixelsToTwipsHeight(pixels)};
  return 0;
}

void VRoundingPage::Sample::OnPaint(CDC& dc) {
  // Uses the shadow in effect, so a rounded box is drawn without one even if the flag is still
  // set.
  BorderValues border{.dropShadow = format.DropsShadow(),
                      .borderColour = format.lineColour,
                      .backColour = format.fillColour,
                      .lineWidth = format.lineWidth,
                      .keepsGap = false,
                      .placement = BorderPlacement::Inside,
                      .corner = format.corner};
  border.SetLineStyles(format.lineStyle);
  QMDrawContext context(dc);
  border.Draw(context.DeviceRectToTwips(GetClientRect()).inflated(-kPaperMargin, -kPaperMargin), context);
}

// ---- The sheet

VFormatBoxSheet::VFormatBoxSheet(CWnd* parent, RDDrawingObject& object)
    : QMPropertySheet(uint16_t(textId::formatEditor), parent),
      object_(object),
      before_(GetDrawingFormat(object)),
      format_(before_) {
  ShowApplyButton(false);
}

// The cast selects the constructor for any drawing object; without it this one would delegate to
// itself.
VFormatBoxSheet::VFormatBoxSheet(CWnd* parent, RDLineObject& line)
    : VFormatBoxSheet(parent, static_cast<RDDrawingObject&>(line)) {
  add(std::make_unique<VLineFormatPage>(format_, line.IsHorizontal()));
}

VFormatBoxSheet::VFormatBoxSheet(CWnd* parent, RDBoxObject& box)
    : VFormatBoxSheet(parent, static_cast<RDDrawingObject&>(box)) {
  add(std::make_unique<VBoxFormatPage>(format_));
  // Both pages work on the same format, so the corners set here decide which options the first
  // page offers.
  add(std::make_unique<VRoundingPage>(format_));
}

void VFormatBoxSheet::add(std::unique_ptr<QMPropertyPage> page) {
  // The sheet owns its pages through `pages_` and passes on only a reference. The vector holds
  // pointers, so the pages keep their addresses when it grows.
  AddPage(*pages_.emplace_back(std::move(page)));
}

}  // namespace vr
