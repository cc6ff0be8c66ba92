#include "report/commands/formats/new_field_object.h"

#include "framework/draw/font_manager.h"
#include "framework/options/options_store.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/fields/summary_field.h"
#include "report/formats/border.h"
#include "report/formats/default_formats.h"
#include "report/objects/blob_object.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"

namespace vr {
namespace {

RDReportObjectFormat chosenFormat(const NewObjectFormat& options) {
  return RDReportObjectFormat({.shown = options.Visible,
                               .horAlignment = options.HorizontalAlignment,
                               .keepTogether = options.KeepObjectTogether,
                               .notClosedAtPageBreak = options.SplitAdornment,
                               .canGrow = options.Expand,
                               .hyperlink = options.hyperlink,
                               .rotation = uint16_t(options.Rotation)});
}

RDAdornmentType chosenBorder(const NewObjectBorder& options) {
  return RDAdornmentType({.leftLineStyle = VRLineStyle(options.LeftLineStyle),
                          .rightLineStyle = VRLineStyle(options.RightLineStyle),
                          .topLineStyle = VRLineStyle(options.TopLineStyle),
                          .bottomLineStyle = VRLineStyle(options.BottomLineStyle),
                          .tightHorizontal = options.TightHorizontal,
                          .dropShadow = options.DropShadow,
                          .borderColour = options.ForegroundColour,
                          .backColour = options.BackgroundColour});
}

std::unique_ptr<RDReportObject> makePictureObject(RDSection& section, RDFieldDefinition& field) {
  auto object = std::make_unique<RDBlobFieldObject>(&section, &field);
  if (Block sample = section.GetReportDefinition()->GetSamplePicture(field))
    object->SetPictureData(std::move(sample));
  return object;
}

}  // namespace

NewObjectLook lookOfNewObject(FieldType type) {
  NewObjectOptions& options = GetNewObjectOptions();
  const NewObjectFormat* format = options.GetFormatEntry(int(type));
  const NewObjectBorder* border = options.GetBorderEntry(int(type));
  return {format ? chosenFormat(*format) : RDReportObjectFormat(),
          border ? chosenBorder(*border) : RDAdornmentType()};
}

ErrorCode makeFieldObject(RDSection& section, RDFieldDefinition& field, const FontKey& key,
                          std::unique_ptr<RDReportObject>& result) {
  const FieldType type = field.GetValueType();
  if (type == FieldType::Blob) {
    result = makePictureObject(section, field);
    return 0;
  }
  const RDFieldFormat* defaults = RDDefaultFieldFormats::GetInstance().GetFormatForValueType(type);
  LogicalFont* font = section.GetReportDefinition()->GetFontManager()->GetFont(key);
  if (!defaults || !font) return QMSetError(error::memoryFull);

  RDFieldFormat fieldFormat = *defaults;
  const auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(&field);
  if (summary && summary->IsPercentage()) showPercentSign(fieldFormat);
  const NewObjectLook look = lookOfNewObject(type);
  result = std::make_unique<RDFieldObject>(&section, &field, font, Color{}, &look.format, &look.border,
                                           &fieldFormat);
  return 0;
}

void showPercentSign(RDFieldFormat& format) {
  for (RDNumericFieldFormat* part : {&format.number, &format.currency}) {
    RDNumericFieldFormatInstance& values = part->edit();
    values.currencySymbol = "%";
    values.currencyPositionType = vrTrailingCurrencyOutsideNegative;
    values.currencySymbolType = vrCSTFloatingSymbol;
  }
  format.common.edit().useSystemDefaults = false;
}

VRAlignment alignmentOfHeading(FieldType type) {
  const NewObjectFormat* format = GetNewObjectOptions().GetFormatEntry(int(type));
  if (!format) return vrDefaultAlign;
  if (format->HorizontalAlignment) return VRAlignment(format->HorizontalAlignment);
  return IsNumericType(type) ? vrRightAlign : vrLeftAlign;
}

}  // namespace vr
