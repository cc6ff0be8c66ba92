// Shows a field's value. Its format has a part for each type of value; a client sees those for all types.
// The ranges below admit the values of each property's enumeration. A Set without a state asks for it only
// when it changes something, as the lines do (format_lines.h).
#pragma once
#include "automation/objects/report_object_proxy.h"
#include "platform/com/variant.h"
#include "report/fields/field_definition.h"
#include "report/objects/field_object.h"
#include "served/IFieldObject.h"

namespace vr {

class RDFieldDefinitionProxy;

class RDFieldObjectProxy : public Faces<RDFieldObjectProxy, ObjectProxyOf<RDFieldObject>, IFieldObject> {
  using Date = RDDateFieldFormatInstance;
  using Time = RDTimeFieldFormatInstance;
  using Text = RDStringFieldFormatInstance;

 public:
  using Faces::Faces;

  // ---- The field. Values are there only while a client handles an event of formatting.
  RDFieldDefinition* Field() const { return object().GetFieldDefinition(); }
  Result<Variant> Value() const;
  Result<Variant> PreviousValue() const;
  Result<Variant> NextValue() const;
  // A text that does not compile stays too; then the thread's error information tells why.
  Status SetUnboundFieldSource(Ready, std::string formula);

  // ---- Font and colour
  Color TextColor() const { return object().GetFontColour()->GetColour(); }
  Status SetTextColor(Color);
  Result<ComPtr<IFontDisp>> Font() { return font_.Get(object().GetFont()); }
  Status SetFont(Editable, IFontDisp* font) { return font_.Put(font); }
  ConnectedFont* fontObject() override { return &font_; }

  // ---- All types
  static constexpr auto SuppressIfDuplicated =
      commonFormat<&RDCommonFieldFormatInstance::suppressIfDuplicated>(CommonAttribute::SuppressIfDuplicated,
                                                                       Stays);
  bool UseSystemDefaults() const { return object().GetFieldFormat()->common->useSystemDefaults; }
  Status SetUseSystemDefaults(Ready, bool);

  // ---- Numbers
  static constexpr auto SuppressIfZero =
      numeric<&NumberValues::suppressIfZero>(NumericAttribute::SuppressIfZero, Departs);
  static constexpr auto NegativeType =
      numeric<&NumberValues::negativeType>(NumericAttribute::NegativeType, Departs).within(0, 3);
  static constexpr auto DisplayReverseSign =
      numeric<&NumberValues::displayReverseSign>(NumericAttribute::DisplayReverseSign, Departs);
  static constexpr auto ThousandsSeparators =
      numeric<&NumberValues::thousandsSeparators>(NumericAttribute::ThousandsSeparators, Departs);
  static constexpr auto UseLeadingZero =
      numeric<&NumberValues::useLeadingZero>(NumericAttribute::UseLeadingZero, Departs);
  static constexpr auto DecimalPlaces =
      numeric<&NumberValues::decimalPlaces, &NumberValues::SetDecimalPlaces>(NumericAttribute::DecimalPlaces,
                                                                             Departs)
          .within(0, INT16_MAX);
  static constexpr auto RoundingType = numeric<&NumberValues::roundingType, &NumberValues::SetRoundingType>(
                                           NumericAttribute::RoundingType, Departs)
                                           .within(vrRoundToTenBillionth, vrRoundToMillion);
  static constexpr auto ThousandSymbol =
      numeric<&NumberValues::thousandSymbol>(NumericAttribute::ThousandSymbol, Departs);
  static constexpr auto DecimalSymbol =
      numeric<&NumberValues::decimalSymbol>(NumericAttribute::DecimalSymbol, Departs);
  static constexpr auto ZeroValueString = numeric<&NumberValues::zeroValueString>({}, Departs);
  static constexpr auto CurrencySymbolType =
      numeric<&NumberValues::currencySymbolType>(NumericAttribute::CurrencySymbolType, Departs).within(0, 2);
  Status SetCurrencySymbolType(VRCurrencySymbolType);
  static constexpr auto UseOneSymbolPerPage =
      numeric<&NumberValues::useOneSymbolPerPage>(NumericAttribute::UseOneSymbolPerPage, Stays);
  static constexpr auto CurrencyPositionType =
      numeric<&NumberValues::currencyPositionType>(NumericAttribute::CurrencyPositionType, Departs)
          .within(0, 3);
  static constexpr auto CurrencySymbol =
      numeric<&NumberValues::currencySymbol>(NumericAttribute::CurrencySymbol, Departs);

  static constexpr auto BooleanOutputType =
      booleanFormat<&RDBooleanFieldFormatInstance::outputType>(BooleanAttribute::OutputType, Stays)
          .within(0, 4);

  // ---- Dates
  VRDateWindowsDefaultType DateWindowsDefaultType() const {
    return object().GetFieldFormat()->date->windowsDefaultType;
  }
  Status SetDateWindowsDefaultType(Ready, VRDateWindowsDefaultType);
  static constexpr auto DateOrder = dateFormat<&Date::order>(DateAttribute::Order, Departs).within(0, 2);
  static constexpr auto YearType = dateFormat<&Date::yearType>(DateAttribute::YearType, Departs).within(0, 2);
  static constexpr auto MonthType =
      dateFormat<&Date::monthType>(DateAttribute::MonthType, Departs).within(0, 4);
  static constexpr auto DayType = dateFormat<&Date::dayType>(DateAttribute::DayType, Departs).within(0, 2);
  static constexpr auto LeadingDayType =
      dateFormat<&Date::dayOfWeekType>(DateAttribute::DayOfWeekType, Departs).within(0, 2);
  static constexpr auto LeadingDayPosition =
      dateFormat<&Date::dayOfWeekPosition>(DateAttribute::DayOfWeekPosition, Departs).within(0, 1);
  static constexpr auto LeadingDaySeparator =
      dateFormat<&Date::dayOfWeekSeparator>(DateAttribute::DayOfWeekSeparator, Departs);
  static constexpr auto DateEraType =
      dateFormat<&Date::eraType>(DateAttribute::EraType, Departs).within(0, 2);
  static constexpr auto DateCalendarType =
      dateFormat<&Date::calendarType>(DateAttribute::CalendarType, Departs).within(1, 12);
  Status SetDateCalendarType(VRDateCalendarType);
  static constexpr auto DatePrefixSeparator =
      dateFormat<&Date::prefixSeparator>(DateAttribute::PrefixSeparator, Departs);
  static constexpr auto DateFirstSeparator =
      dateFormat<&Date::firstSeparator>(DateAttribute::FirstSeparator, Departs);
  static constexpr auto DateSecondSeparator =
      dateFormat<&Date::secondSeparator>(DateAttribute::SecondSeparator, Departs);
  static constexpr auto DateSuffixSeparator =
      dateFormat<&Date::suffixSeparator>(DateAttribute::SuffixSeparator, Departs);

  // ---- Times
  static constexpr auto TimeBase = timeFormat<&Time::timeBase>(TimeAttribute::TimeBase, Departs).within(0, 1);
  static constexpr auto AmPmType = timeFormat<&Time::amPmType>(TimeAttribute::AmPmType, Departs).within(0, 1);
  static constexpr auto HourType = timeFormat<&Time::hourType>(TimeAttribute::HourType, Departs).within(0, 2);
  static constexpr auto MinuteType =
      timeFormat<&Time::minuteType>(TimeAttribute::MinuteType, Departs).within(0, 2);
  static constexpr auto SecondType =
      timeFormat<&Time::secondType>(TimeAttribute::SecondType, Departs).within(0, 2);
  static constexpr auto AmString = timeFormat<&Time::amString>(TimeAttribute::AmString, Departs);
  static constexpr auto PmString = timeFormat<&Time::pmString>(TimeAttribute::PmString, Departs);
  static constexpr auto HourMinuteSeparator =
      timeFormat<&Time::hourMinuteSeparator>(TimeAttribute::HourMinuteSeparator, Departs);
  static constexpr auto MinuteSecondSeparator =
      timeFormat<&Time::minuteSecondSeparator>(TimeAttribute::MinuteSecondSeparator, Departs);

  // ---- Texts
  static constexpr auto TextFormat =
      stringFormat<&Text::textFormat>(StringAttribute::TextFormat, Stays).within(vrStandardText, vrHTMLText);
  static constexpr auto MaxNumberOfLines =
      stringFormat<&Text::maxNumberOfLines>(StringAttribute::MaxNumberOfLines, Stays)
          .within(0, INT16_MAX, error::invalidNegativeValue);
  static constexpr auto CharacterSpacing = textLength<&Text::characterSpacing>({});
  static constexpr auto FirstLineIndent =
      textLength<&Text::firstLineIndent>(StringAttribute::FirstLineIndent);
  static constexpr auto LeftIndent = textLength<&Text::leftIndent>(StringAttribute::LeftIndent);
  static constexpr auto RightIndent = textLength<&Text::rightIndent>(StringAttribute::RightIndent);
  double LineSpacing() const;
  VRLineSpacingType LineSpacingType() const { return object().GetFieldFormat()->string->lineSpacingType; }
  Status SetLineSpacing(double, VRLineSpacingType);

 private:
  RDFieldDefinitionProxy* fieldProxy() const;
  Status applyFont(LogicalFont&);
  ConnectedFont font_{*this, [this](LogicalFont& font) {
                        return applyFont(font);
                      }};
};

}  // namespace vr
