/*
 * Lets the user scale, resize and crop a picture with numbers that follow one another. A keystroke
 * goes through OnMessage to `follow`, which recomputes `scale_` and `size_` and writes them to the
 * edits other than the one being typed in. Leaving the page runs DoDataExchange with `save`, which
 * reads the edits and calls `check` if crop or scale differ from `before_`. The sheet then asks
 * the page for its crop and scales and makes a command of them.
 */
#include "designer/format/objects/picture_sheet.h"

#include "designer/common/measurement.h"
#include "dialogs/picture-format.h"
#include "framework/app/message.h"
#include "framework/base/number_text.h"
#include "framework/dialogs/number_fields.h"
#include "report/commands/formats/look_commands.h"
#include "report/definition/report_definition.h"
#include "report/objects/picture_object.h"
#include "text_ids.h"

namespace vr {

namespace picture_page {

using enum pictureFormatPage::Id;
// Scales are kept in thousandths: 12.5 per cent is stored as 125.
constexpr double kPerMilleOfPercent = 10;
constexpr double kLeastScale = 1, kMostScale = 10000;       // per cent
// An inch has 1440 twips, so the greatest size is 100 inches.
constexpr int32_t kLeastSize = 10, kMostSize = 100 * 1440;  // twips

struct CropEdit {
  uint16_t id, unit;
  int32_t Rect::*side;
};
constexpr CropEdit kCrops[] = {{kCropLeft, kCropLeftUnit, &Rect::left},
                               {kCropTop, kCropTopUnit, &Rect::top},
                               {kCropRight, kCropRightUnit, &Rect::right},
                               {kCropBottom, kCropBottomUnit, &Rect::bottom}};

// The edits and members of one direction. Through the member pointers the same loops serve width
// and height, so a rule for one axis cannot drift from the other's.
struct AxisEdits {
  uint16_t scaleEdit, sizeEdit, sizeUnit, naturalLabel, naturalUnit;
  int32_t PictureScale::*scale;
  int32_t Size::*size;
  int32_t Rect::*first;
  int32_t Rect::*second;
  uint16_t firstEdit, secondEdit;
  uint32_t tooGreat;
};
// `first` and `second` are the sides that are cut along the axis. The unit labels stand behind their edits.
constexpr AxisEdits kAxes[] = {
    {kScaleX, kWidth, kWidthUnit, kNaturalWidth, kNaturalWidthUnit, &PictureScale::scaleX, &Size::cx,
     &Rect::left, &Rect::right, kCropLeft, kCropRight, textId::horizontalCropTooGreat},
    {kScaleY, kHeight, kHeightUnit, kNaturalHeight, kNaturalHeightUnit, &PictureScale::scaleY, &Size::cy,
     &Rect::top, &Rect::bottom, kCropTop, kCropBottom, textId::verticalCropTooGreat}};

// Whether so little would be left that the picture would cut away less than this (PictureScale::ClampCrop).
// Negative sides add a margin and cut nothing.
bool isCropTooGreat(const AxisEdits& axis, const Rect& crop, Size natural) {
  // Summed in 64 bits, since two large sides could overflow 32. With left -200 and right 300 the
  // cut is 300, not 100.
  const int64_t cut = int64_t(std::max(crop.*axis.first, 0)) + std::max(crop.*axis.second, 0);
  // Without the first test an uncut picture smaller than kLeastVisible would count as cut too
  // much, because 0 is greater than a negative limit.
  return cut > 0 && cut > natural.*axis.size - PictureScale::kLeastVisible;
}

}  // namespace picture_page

// ---- The page

VPicturePage::VPicturePage(const RDGraphicObject& picture)
    : QMPropertyPage(picture_page::kTemplate),
      before_(picture.GetCropScale()),
      natural_(picture.GetNaturalSize().value_or(before_.UnscaleSize(picture.GetSize()))) {}

void VPicturePage::DoDataExchange(CDataExchange& x) {
  using namespace picture_page;
  // Writing to the edit in use would reformat its text under the user's hands. Outside `follow`,
  // `typing_` is 0 and no edit is passed over.
  const auto length = [&](uint16_t id, int32_t& twips) {
    if (id != typing_) DDX_Measurement(x, id, twips);
  };
  for (const CropEdit& one : kCrops) {
    length(one.id, scale_.crop.*one.side);
    DDX_MeasurementUnit(x, one.unit);
  }
  for (const AxisEdits& axis : kAxes) {
    // A copy, which is not stored back on save: `scale_` already has what `follow` took from the
    // edit.
    double percent = scale_.*axis.scale / kPerMilleOfPercent;
    if (axis.scaleEdit != typing_) DDXDouble(x, axis.scaleEdit, percent);
    length(axis.sizeEdit, size_.*axis.size);
    int32_t natural = natural_.*axis.size;
    length(axis.naturalLabel, natural);
    DDX_MeasurementUnit(x, axis.sizeUnit);
    DDX_MeasurementUnit(x, axis.naturalUnit);
  }
  // A picture that came with a crop or scale beyond the limits can still be left as it is.
  if (x.save && IsChanged()) check(x);
}

void VPicturePage::check(CDataExchange& x) const {
  using namespace picture_page;
  for (const AxisEdits& axis : kAxes) {
    if (!isCropTooGreat(axis, scale_.crop, natural_)) continue;
    // Points to the side that cuts: with left 900 and right 0 that is the left edit. If both cut,
    // it is the second one.
    x.control(scale_.crop.*axis.second < 1 ? axis.firstEdit : axis.secondEdit);
    x.Fail(resourceText(axis.tooGreat));
  }
  for (const AxisEdits& axis : kAxes) {
    x.control(axis.scaleEdit);
    DDVMinMaxDouble(x, scale_.*axis.scale / kPerMilleOfPercent, kLeastScale, kMostScale);
  }
  for (const AxisEdits& axis : kAxes) {
    x.control(axis.sizeEdit);
    DDV_MeasurementRange(x, size_.*axis.size, kLeastSize, kMostSize);
  }
}

intptr_t VPicturePage::OnMessage(const Msg& m) {
  if (m.key() == command(picture_page::kReset)) {
    reset();
    return 0;
  }
  if (m.id == WM_COMMAND && m.code() == EN_CHANGE) {
    follow(m.control());
    return 0;
  }
  return QMPropertyPage::OnMessage(m);
}

// The size follows the crop and the scales, and a scale follows its size. What is no number yet, or cuts too
// much, is refused when the page is left.
void VPicturePage::follow(uint16_t edit) {
  using namespace picture_page;
  const std::optional<double> typed = QMParseNumberLocale(text(edit));
  if (!typed) return;
  // Converted before it is known which edit this is. For a scale edit the result goes unused.
  const int32_t twips = UnitsToTwips(*typed, GetMeasurementSystem());
  for (const CropEdit& one : kCrops)
    if (edit == one.id) scale_.crop.*one.side = twips;
  for (const AxisEdits& axis : kAxes) {
    // Half is added to round: 33.37 per cent gives 333.7, then 334.2, and is stored as 334. The
    // clamp comes before the cast, which is undefined for a double outside the range of int32_t.
    if (edit == axis.scaleEdit)
      scale_.*axis.scale = int32_t(std::clamp<double>(*typed * kPerMilleOfPercent + 0.5, 0, INT32_MAX));
    // This axis keeps its last size while its crop is too great. The other axis still follows.
    if (isCropTooGreat(axis, scale_.crop, natural_)) continue;
    if (edit == axis.sizeEdit) {
      size_.*axis.size = twips;
      // Solved on a copy from which one scale is taken, so typing a width leaves the vertical
      // scale exactly as it was.
      PictureScale fitting = scale_;
      fitting.SetScale(natural_, size_);
      scale_.*axis.scale = fitting.*axis.scale;
    } else if (edit != kAxes[0].sizeEdit && edit != kAxes[1].sizeEdit) {
      // Reached for a crop or scale edit. After a size edit the other axis's size must stay, so
      // that case is excluded above.
      size_.*axis.size = scale_.Apply(natural_).*axis.size;
    }
  }
  typing_ = edit;
  UpdateData(false);
  typing_ = 0;
}

// Crop and scales return to their defaults and the size to the natural one together, since they
// describe the same state.
void VPicturePage::reset() {
  scale_ = {};
  size_ = natural_;
  UpdateData(false);
}

// ---- The sheet

VPictureFormatSheet::VPictureFormatSheet(CWnd* parent, RDGraphicObject& picture, FormatTab start)
    : VObjectPropertySheet(parent, &picture, MakeObjectSample(picture), formulasOf(picture), start),
      picture_(picture) {
  Add(common_, FormatTab::Common);
  Add(picture_, FormatTab::Picture);
  Add(border_, FormatTab::Border);
  Add(hyperlink_, FormatTab::Hyperlink);
}

// The crop is no part of the sample that the base class compares, so the page itself is asked. The
// size is not passed on, as it follows from natural size, crop and scales.
void VPictureFormatSheet::CollectChanges(FormatCommands& commands) const {
  VObjectPropertySheet::CollectChanges(commands);
  if (picture_.IsChanged())
    commands.push_back(std::make_unique<ChangePictureFormatCommand>(
        *object_->GetReportDefinition()->GetDocument(), *object_, picture_.GetCropInfo()));
}

}  // namespace vr
