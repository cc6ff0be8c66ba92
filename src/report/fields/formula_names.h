// The names that conditional formulas get from their attributes.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace vr {

inline constexpr std::string_view kUnnamedFormula = "???";  // readers give it its attribute's name

// The written numbers only help to count: kNames in formula_names.cpp has the same paragraphs.
// clang-format off
enum class FormulaName : uint8_t {
  None,
  SuppressIfDuplicate, SuppressIfZero, NegativeType, UseThousandsSeparators, UseLeadingZero, DecimalPlaces,
  RoundingType, CurrencySymbolType, OneCurrencySymbolPerPage, CurrencyPositionType, ThousandSymbol,
  DecimalSymbol, CurrencySymbol, AllowFieldClipping, BooleanOutputType,
  DateWindowsDefaultType = 16, DateOrder, YearType, MonthType, DayType, DateFirstSeparator,
  DateSecondSeparator, DayOfWeekType, DayOfWeekSeparator,
  TimeBase = 25, AmPmType, HourType, MinuteType, SecondType, HourMinuteSeparator, MinuteSecondSeparator,
  AmString, PmString, DateTimeOrder, DateTimeSeparator,
  WordWrap = 36, FirstLineIndent, LeftIndent, RightIndent, MaxLines,
  LeftLineStyle = 41, RightLineStyle, TopLineStyle, BottomLineStyle, TightHorizontal, TightVertical,
  DropShadow, ForeColor, BackColor, LineWidth, FillStyle,
  ObjectVisibility = 52, HorAlignment, VerAlignment, KeepObjectTogether, SplitAdornment, Expand, ToolTipText,
  SectionVisibility = 59, ShowArea, NewPageBefore, NewPageAfter, KeepAreaOrSectionTogether,
  SuppressBlankSection, ResetPageNumberAfter, PrintAtBottomOfPage, UnderlaySection, SectionBackColor,
  FontColor = 69, OnDemandSubreport, EraType, CalendarType, DateZeroSeparator, DateThirdSeparator,
  DayOfWeekPosition, Hyperlink, TextInterpretation, DayOfWeekEnclosure, UseReverseSign, Rotation,
  FontSize = 81, FontStrikeout, FontUnderline, FontStyle, FontName, SubreportTabText,
};
// clang-format on
std::string formulaNameText(FormulaName);  // "Suppress_If_Zero"; empty for None

}  // namespace vr
