/*
 * Builds the object for a field that is being inserted and estimates how large it should be. Both
 * take the look from the user's options for the value type and the format from the defaults, so
 * that the estimate fits the object made later. Sizes come from a sample value, formatted and
 * measured in the chosen font; where that fails, a fixed size stands in. Pictures take a path of
 * their own, without font or format.
 */
#include "report/commands/formats/new_field_object.h"

#include "framework/draw/font_manager.h"
#include "framework/options/options_store.h"
#include "framework/picture/block_picture.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/fields/sample_length.h"
#include "report/fields/sample_picture.h"
#include "report/fields/summary_field.h"
#include "report/fields/whole_numbers.h"
#include "report/formats/border.h"
#include "report/formats/default_formats.h"
#include "report/objects/blob_object.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "report/text/paragraph_array.h"
#include "values/format.h"
#include "values/long_value.h"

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

// Without a sample the object is still made, only with no picture data set.
std::unique_ptr<RDReportObject> makePictureObject(RDSection& section, RDFieldDefinition& field) {
  auto object = std::make_unique<RDBlobFieldObject>(&section, &field);
  if (Block sample = GetSamplePicture(*section.GetReportDefinition(), field))
    object->SetPictureData(std::move(sample));
  return object;
}

// Nothing if values of this type have no format.
std::optional<RDFieldFormat> formatOfNewField(const RDFieldDefinition& field) {
  const RDFieldFormat* defaults =
      RDDefaultFieldFormats::GetInstance().GetFormatForValueType(formatTypeOf(field));
  if (!defaults) return {};
  // A copy, because the percent sign below belongs to this field alone and the defaults serve
  // other new fields too.
  RDFieldFormat format = *defaults;
  const auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(&field);
  if (summary && summary->IsPercentage()) showPercentSign(format);
  return format;
}

}  // namespace

// Used for making an object as well as for measuring one, so rotation and format agree in both.
NewObjectLook lookOfNewObject(FieldType type) {
  NewObjectOptions& options = GetNewObjectOptions();
  const NewObjectFormat* format = options.GetFormatEntry(int(type));
  const NewObjectBorder* border = options.GetBorderEntry(int(type));
  return {format ? chosenFormat(*format) : RDReportObjectFormat(),
          border ? chosenBorder(*border) : RDAdornmentType()};
}

// The result is assigned only on success; after an error it still holds what the caller put there.
ErrorCode makeFieldObject(RDSection& section, RDFieldDefinition& field, const FontKey& key,
                          std::unique_ptr<RDReportObject>& result) {
  const FieldType type = field.GetValueType();
  if (type == FieldType::Blob) {
    result = makePictureObject(section, field);
    return 0;
  }
  const auto fieldFormat = formatOfNewField(field);
  LogicalFont* font = section.GetReportDefinition()->GetFontManager()->GetFont(key);
  // A missing format and a missing font give the same error, so the caller cannot tell them apart.
  if (!fieldFormat || !font) return QMSetError(error::memoryFull);
  const NewObjectLook look = lookOfNewObject(type);
  result = std::make_unique<RDFieldObject>(&section, &field, font, Color{}, &look.format, &look.border,
                                           &*fieldFormat);
  return 0;
}

// Uses the currency symbol to carry the sign: 12.5 shows as 12.5%. Both parts are changed, so it
// does not matter whether the field holds numbers or amounts.
void showPercentSign(RDFieldFormat& format) {
  for (RDNumericFieldFormat* part : {&format.number, &format.currency}) {
    RDNumericFieldFormatInstance& values = part->edit();
    values.currencySymbol = "%";
    values.currencyPositionType = vrTrailingCurrencyOutsideNegative;
    values.currencySymbolType = vrCSTFloatingSymbol;
  }
  // Switched off so that the values set above count, not those of the system.
  format.common.edit().useSystemDefaults = false;
}

// An alignment chosen in the options wins. If the entry leaves it at zero, headings follow their
// values: right for numbers, left for the rest. With no entry at all the default alignment is
// returned.
VRAlignment alignmentOfHeading(FieldType type) {
  const NewObjectFormat* format = GetNewObjectOptions().GetFormatEntry(int(type));
  if (!format) return vrDefaultAlign;
  if (format->HorizontalAlignment) return VRAlignment(format->HorizontalAlignment);
  return IsNumericType(type) ? vrRightAlign : vrLeftAlign;
}

LogicalFont* fontOfNewField(const RDReportDefinition& report, const RDFieldDefinition& field) {
  return GetNewObjectFont(*report.GetFontManager(), field.IsGroupNameField()
                                                        ? NewObjectFontSlot::GroupNameField
                                                        : NewObjectFontSlot::Field);
}

// ---- How large a new object is

static constexpr Size kUnmeasured{1440, 200};

// Memos are measured as strings of fixed length. A string with a sample length of 100 is cut to
// 41, one of 30 stays at 30, and other types keep their length uncut.
ValueSample sampleOf(const RDFieldDefinition& field) {
  constexpr uint32_t kLongestText = 41, kLengthOfMemo = 21;  // 40 and 20 characters, and the end
  const FieldType type = field.GetValueType();
  if (IsMemoType(type)) return {FieldType::String, kLengthOfMemo};
  const auto* total = dynamic_cast<const RDSummaryFieldDefinitionBase*>(&field);
  return {type,
          type == FieldType::String ? std::min(sampleLengthOf(field), kLongestText) : sampleLengthOf(field),
          total && total->GetSummaryOperation() == vrSTSum};
}

// What a sum needs beyond the values that it adds up: three more digits, and the separator before them.
static int32_t widthOfThousands(const ValueSample& value, const Advances& letters,
                                const RDFieldFormatInstance& format) {
  // With a comma as separator this adds the width of "888,", and without separators that of "888".
  // Values that are no sums, or not numeric, add nothing.
  if (!value.isSum || !IsNumericType(value.type)) return 0;
  const RDNumericFieldFormatInstance& amount =
      value.type == FieldType::Currency ? *format.currency : *format.number;
  return letters.width("888" + (amount.thousandsSeparators ? amount.thousandSymbol : ""));
}

// Size is written only on success, so callers must not use it after an error.
ErrorCode measureSample(const ValueSample& value, const LogicalFont& font,
                        const RDReportObjectFormatInstance& objectFormat,
                        const RDFieldFormatInstance& fieldFormat, Size& size) {
  FLValueFormat sample;
  FLValueBox anywhere;
  if (auto e = FLValue::FormatSampleForField(sample, value.type, value.length, objectFormat, fieldFormat,
                                             anywhere))
    return e;
  const Advances& advances = font.GetAdvances();
  // The wider of the sample and the longest expected value counts, and the extra digits of a sum
  // are added to whichever that is.
  size = {std::max(advances.width(sample.GetKeyText()),
                   FLValue::WidthOfLongValue(value.type, fieldFormat, advances)) +
              widthOfThousands(value, advances, fieldFormat),
          font.GetMetrics().height};
  // Text is measured lying down; 1440 by 200 becomes 200 by 1440 when turned.
  if (isTurned(objectFormat.rotation)) std::swap(size.cx, size.cy);
  return 0;
}

// Measures with the font from the options, since no font key has been chosen at this point.
Size sizeOfNewField(RDReportDefinition& report, RDFieldDefinition& field) {
  constexpr Size kPicture{1440, 1440};
  Size size;
  if (field.GetValueType() == FieldType::Blob) {
    const auto picture = CreatePictureFromBlock(GetSamplePicture(report, field));
    // A sample that is missing, unreadable or without a size gives the square default.
    return picture && picture->GetSize(size) ? size : kPicture;
  }
  const LogicalFont* font = fontOfNewField(report, field);
  const auto format = formatOfNewField(field);
  const NewObjectLook look = lookOfNewObject(field.GetValueType());
  // The order matters: font and format are tested before measureSample dereferences them. A
  // nonzero error from it also leads to the fixed size.
  if (!font || !format ||
      measureSample(sampleOf(field), *font, *look.format.values(), *format->values(), size))
    return kUnmeasured;
  // The side along which the text runs, which is the height once measureSample has swapped the
  // two.
  int32_t& along = isTurned(look.format->rotation) ? size.cy : size.cx;
  // A parameter may show a range, "from - to".
  if (field.AllowsRangeValues()) along = 2 * along + font->GetAdvances().width(" - ");
  // Each side is replaced on its own, so a zero width does not discard a measured height.
  return {size.cx ? size.cx : kUnmeasured.cx, size.cy ? size.cy : kUnmeasured.cy};
}

// A total need not have the type of the field it summarizes, so the format and look follow the
// type that the operation yields.
Size sizeOfNewTotal(const RDReportDefinition& report, const RDFieldDefinition& summarized,
                    VRSummaryType operation) {
  const FieldType type = formatTypeOfTotal(operation, summarized);
  // A text total can be as long as the field's own values, so it borrows their sample. Others need
  // no length, and only a sum asks for the extra digits.
  const ValueSample sample =
      IsStringOrMemoType(type) ? sampleOf(summarized) : ValueSample{type, 0, operation == vrSTSum};
  const LogicalFont* font = GetNewObjectFont(*report.GetFontManager(), NewObjectFontSlot::SummaryField);
  const RDFieldFormat* format = RDDefaultFieldFormats::GetInstance().GetFormatForValueType(type);
  Size size;
  // As in sizeOfNewField, the null tests have to come before the call that dereferences both
  // pointers.
  if (!font || !format ||
      measureSample(sample, *font, *lookOfNewObject(type).format.values(), *format->values(), size))
    return kUnmeasured;
  return size;
}

}  // namespace vr
