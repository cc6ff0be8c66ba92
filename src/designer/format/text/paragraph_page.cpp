/*
 * Moves indents, line spacing, alignment and text interpretation between the controls and the
 * sample that the pages of a sheet share. Messages from the controls mark in the sample's chosen
 * flags what the user has touched, while the data exchange carries the values, so a setting can
 * count as chosen even if its value ends up the same. Indents are checked together against the
 * width of a line, because each limits the others. The kind of line spacing decides the unit in
 * which the spacing is shown and read.
 */
#include "designer/format/text/paragraph_page.h"

#include "designer/common/measurement.h"
#include "designer/format/text/scaled_number.h"
#include "framework/app/message.h"
#include "framework/dialogs/number_fields.h"
#include "report/objects/report_object.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr ChoiceOf<VRLineSpacingType> kSpacingTypes[] = {{textId::lineSpacings, vrMultipleSpacing},
                                                         {textId::lineSpacings + 1, vrExactSpacing}};
constexpr ChoiceOf<int32_t> kAlignments[] = {{textId::textAlignments, vrLeftAlign},
                                             {textId::textAlignments + 1, vrRightAlign},
                                             {textId::textAlignments + 2, vrHorCenterAlign},
                                             {textId::textAlignments + 3, vrJustified}};
constexpr ChoiceOf<VRTextFormat> kInterpretations[] = {{textId::textInterpretations, vrStandardText},
                                                       {textId::textInterpretations + 1, vrRTFText},
                                                       {textId::textInterpretations + 2, vrHTMLText}};

constexpr ShownUnit kTimesNormal{
    .parts = ParagraphFormat::kSingleSpacing, .decimals = 2, .least = 0.06, .most = 132};
// With 20 twips to a point, the least that can be typed, 0.06, becomes 1.2 and is stored as 1
// twip; 0.02 would be stored as 0.
constexpr ShownUnit kExactPoints{.parts = kTwipsPerPoint, .decimals = 2, .least = 0.06, .most = 132};

}  // namespace

void VParagraphFormatPage::Init(FormatSample& sample, const FormulaOwner& owner) {
  constexpr int32_t kResultKind = 28;  // one of the text interpretations (FormulaButtons::Add)
  VFormatPage::Init(sample, owner);
  // The formula hangs on the string format of a field, so a sample without a field gets none.
  if (sample.field)
    formulas_.Add(kInterpretationFormula, sample.field->string, StringAttribute::TextFormat, kResultKind,
                  FormulaName::TextInterpretation);
}

// Only marks what was touched and passes every message on, so that the base class still handles
// it. The string and object flags are bit masks, one bit for each attribute; type and amount of
// the spacing share one flag, since they are meaningful only together.
intptr_t VParagraphFormatPage::OnMessage(const Msg& m) {
  FormatSample::Chosen& chosen = sample().chosen;
  switch (m.key()) {
    case command(kFirstLineIndent, EN_CHANGE):
      chosen.string |= 1u << int(StringAttribute::FirstLineIndent);
      break;
    case command(kLeftIndent, EN_CHANGE): chosen.string |= 1u << int(StringAttribute::LeftIndent); break;
    case command(kRightIndent, EN_CHANGE): chosen.string |= 1u << int(StringAttribute::RightIndent); break;
    case command(kAlignment, CBN_SELCHANGE): chosen.object |= 1u << int(ObjectAttribute::HorAlignment); break;
    case command(kInterpretation, CBN_SELCHANGE):
      chosen.string |= 1u << int(StringAttribute::TextFormat);
      break;
    case command(kSpacingType, CBN_SELCHANGE):
    case command(kSpacing, EN_CHANGE): chosen.lineSpacing = true; break;
  }
  return VFormatPage::OnMessage(m);
}

void VParagraphFormatPage::DoDataExchange(CDataExchange& x) {
  VFormatPage::DoDataExchange(x);
  ParagraphFormat& edited = sample().paragraph;
  exchangeIndents(x, edited);
  // The type has to be exchanged before the amount, whose unit depends on it. If the user switches
  // to exact spacing and types 2, the new type is already in place when the amount is read, and 40
  // twips are stored.
  DDX_Choice(x, kSpacingType, edited.lineSpacingType, kSpacingTypes);
  DDX_ScaledNumber(x, kSpacing, edited.lineSpacing,
                   edited.lineSpacingType == vrExactSpacing ? kExactPoints : kTimesNormal);
  // A hidden alignment is left out, so the sample keeps the one it came with.
  if (showsAlignment_) DDX_Choice(x, kAlignment, edited.alignment, kAlignments);
  if (!sample().field) return;
  // Works on a copy, so that edit() is called on the string format only for a real change.
  VRTextFormat format = sample().field->string->textFormat;
  DDX_Choice(x, kInterpretation, format, kInterpretations);
  if (format != sample().field->string->textFormat) sample().field->string.edit().textFormat = format;
}

void VParagraphFormatPage::exchangeIndents(CDataExchange& x, ParagraphFormat& edited) const {
  for (const uint16_t label : {kFirstLineUnit, kLeftUnit, kRightUnit}) DDX_MeasurementUnit(x, label);
  // The three indents are read into a copy and checked only if one of them differs. Indents that
  // were out of range from the start therefore don't keep the user on the page until he touches
  // one, and the sample takes over new ones only after the check.
  ParagraphFormat typed = edited;
  DDX_Measurement(x, kFirstLineIndent, typed.firstLineIndent);
  DDX_Measurement(x, kLeftIndent, typed.leftIndent);
  DDX_Measurement(x, kRightIndent, typed.rightIndent);
  if (typed == edited) return;
  checkIndents(x, typed);
  edited = typed;
}

// The indents leave the text at least a hundredth of an inch or centimetre, the least that the edits can
// show.
void VParagraphFormatPage::checkIndents(CDataExchange& x, const ParagraphFormat& typed) const {
  // In a line of 2880 twips with inches as the unit, about 14 twips are kept free, which leaves
  // 2866. With a right indent of 1440 the left one may then be 1426 at most. Where the room is
  // used up, or there is no width, std::max keeps the upper limit at 0 instead of below the lower
  // one.
  const int32_t room = lineWidth_.value_or(0) - UnitsToTwips(0.01, GetMeasurementSystem());
  x.control(kLeftIndent);
  DDV_MeasurementRange(x, typed.leftIndent, 0, std::max(room - typed.rightIndent, 0));
  x.control(kRightIndent);
  DDV_MeasurementRange(x, typed.rightIndent, 0, std::max(room - typed.leftIndent, 0));
  // The first line is measured from the left indent, so it may be negative for a hanging indent,
  // but not reach beyond the edge of the object: with a left indent of 720 it goes down to -720.
  x.control(kFirstLineIndent);
  DDV_MeasurementRange(x, typed.firstLineIndent, -typed.leftIndent,
                       std::max(room - typed.leftIndent - typed.rightIndent, 0));
}

void VParagraphFormatPage::UpdateControls() {
  VFormatPage::UpdateControls();
  enable({kFirstLineIndent, kLeftIndent, kRightIndent, kSpacingType, kSpacing}, lineWidth_.has_value());
  const bool isExact = chosen(kSpacingType, kSpacingTypes) == vrExactSpacing;
  // The flag adds 0 or 1 to the number of the text, so the unit for exact spacing must directly
  // follow that for multiple spacing.
  setText(kSpacingUnit, resourceText(textId::spacingUnits + isExact));
  show({kAlignmentGroup, kAlignmentLabel, kAlignment}, showsAlignment_);
  const bool isField = sample().field.has_value();
  show({kInterpretationGroup, kInterpretationLabel, kInterpretation}, isField);
  show(kInterpretationFormula, isField && formulas_.GetOwner().fields);
}

// Any rotation other than 0 counts: an object 1440 wide and 2880 high then has lines of 2880
// twips.
int32_t LineWidthOf(const RDReportObject& object) {
  return (*object.GetObjectFormat())->rotation ? object.GetHeight() : object.GetWidth();
}

}  // namespace vr
