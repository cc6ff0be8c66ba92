// How one field's value becomes text: common options, and a format for each kind of value.
//
//   234   common, currency, number, boolean, date, time, date-time, string   235
#pragma once
#include "report/formats/format.h"
#include "values/field_type.h"

namespace vr {

// clang-format off
enum class CommonAttribute : uint8_t { SuppressIfDuplicated };
enum class NumericAttribute : uint8_t {  // the rounding is applied before the decimal places
  SuppressIfZero, NegativeType, DisplayReverseSign, ThousandsSeparators, UseLeadingZero, RoundingType,
  DecimalPlaces, CurrencySymbolType, UseOneSymbolPerPage, CurrencyPositionType, ThousandSymbol, DecimalSymbol,
  CurrencySymbol, AllowFieldClipping,
};
enum class BooleanAttribute : uint8_t { OutputType };
enum class DateAttribute : uint8_t {
  WindowsDefaultType, Order, YearType, MonthType, DayType, FirstSeparator, SecondSeparator, DayOfWeekPosition,
  DayOfWeekType, DayOfWeekEnclosure, DayOfWeekSeparator, EraType, CalendarType, PrefixSeparator,
  SuffixSeparator,
};
enum class TimeAttribute : uint8_t {
  TimeBase, AmPmType, HourType, MinuteType, SecondType, HourMinuteSeparator, MinuteSecondSeparator, AmString,
  PmString,
};
enum class DateTimeAttribute : uint8_t { Order, Separator };
enum class StringAttribute : uint8_t {
  WordWrap, FirstLineIndent, LeftIndent, RightIndent, MaxNumberOfLines, TextFormat,
};

template <> const FormatTable<RDCommonFieldFormatInstance>& formatTable();
template <> const FormatTable<RDNumericFieldFormatInstance>& formatTable();
template <> const FormatTable<RDBooleanFieldFormatInstance>& formatTable();
template <> const FormatTable<RDDateFieldFormatInstance>& formatTable();
template <> const FormatTable<RDTimeFieldFormatInstance>& formatTable();
template <> const FormatTable<RDDateTimeFieldFormatInstance>& formatTable();
template <> const FormatTable<RDStringFieldFormatInstance>& formatTable();
// clang-format on

using RDCommonFieldFormat = RDFormat<RDCommonFieldFormatInstance, CommonAttribute>;
using RDNumericFieldFormat = RDFormat<RDNumericFieldFormatInstance, NumericAttribute>;
using RDBooleanFieldFormat = RDFormat<RDBooleanFieldFormatInstance, BooleanAttribute>;
using RDTimeFieldFormat = RDFormat<RDTimeFieldFormatInstance, TimeAttribute>;
using RDDateTimeFieldFormat = RDFormat<RDDateTimeFieldFormatInstance, DateTimeAttribute>;
using RDStringFieldFormat = RDFormat<RDStringFieldFormatInstance, StringAttribute>;

class RDDateFieldFormat : public RDFormat<RDDateFieldFormatInstance, DateAttribute> {
 public:
  using RDFormat::RDFormat;
  // A formula that asks for the system's long or short date overrules all others.
  ErrorCode Evaluate(const FormulaContext&, std::shared_ptr<const RDDateFieldFormatInstance>& result) const;
};

class RDFieldFormat : public QMObject {
 public:
  RDCommonFieldFormat common;
  RDNumericFieldFormat number, currency;
  RDBooleanFieldFormat boolean;
  RDDateFieldFormat date;
  RDTimeFieldFormat time;
  RDDateTimeFieldFormat dateTime;
  RDStringFieldFormat string;

  // The values are gathered anew only after a change.
  const std::shared_ptr<const RDFieldFormatInstance>& values() const;
  // Resolves the common options and what a value of the type needs; the other parts stay as they are stored.
  ErrorCode Evaluate(const FormulaContext&, FieldType,
                     std::shared_ptr<const RDFieldFormatInstance>& result) const;

  bool HasFormulas() const;
  bool HoldsFormulas() const;  // also without a text
  void GetUsedFields(FieldCollector&, FieldWalk) const;
  ErrorCode SetCurrentFieldValueSource(RDFieldDefinition*);
  ErrorCode SetOwnerObject(RDReportObject*);

  ErrorCode SaveTSLV(QMTSLVStream& stream) override { return WriteTSLV(stream); }
  ErrorCode WriteTSLV(QMTSLVStream&) const;
  ErrorCode ReadTSLV(QMTSLVStream&);
  static ErrorCode LoadTSLV(QMTSLVStream&, std::unique_ptr<RDFieldFormat>&);
  ErrorCode SerializeEx(QMArchive&) override;
  // Reads a format as an archived object.
  static ErrorCode ReadFromArchive(QMArchive&, std::unique_ptr<RDFieldFormat>&);
  ErrorCode WriteArchive(QMArchive&) const;
  ErrorCode ReadArchive(QMArchive&, RDReportDefinition&);

 private:
  mutable std::shared_ptr<const RDFieldFormatInstance> values_ = sharedDefaults<RDFieldFormatInstance>();
};

void registerFormatClasses();  // Makes the classes of formats known to archives. Called once, at start.

}  // namespace vr
