// The numbers of the built-in functions. Each is called after the first of its names.
#pragma once
#include <cstdint>

namespace vr {

// clang-format off
enum class FLFunctionId : uint16_t {
  // When a formula is evaluated
  BeforeReadingRecords = 0, WhileReadingRecords, WhilePrintingRecords, EvaluateAfter,
  // Other records
  Previous = 4, Next, PreviousIsNull, IsNull, NextIsNull, InRepeatedGroupHeader, OnFirstRecord, OnLastRecord,
  // Arithmetic
  Remainder = 12, Abs, Int, Sgn, vrPi, Sin, Cos, Tan, Atn, Sqr, Exp, Log, Rnd,
  // Finance
  DDB = 25, FV, IPmt, IRR, MIRR, NPer, NPV, Pmt, PPmt, PV, Rate, SLN, SYD,
  // Choices, arrays, rounding
  Choose = 38, IIf, Switch, MakeArray, Round, Truncate,
  // Summaries
  Sum = 44, Average, StdDev, PopulationStdDev, Variance, PopulationVariance, Maximum, Minimum, Count,
  DistinctCount, Correlation, Covariance, WeightedAverage, Median, PthPercentile, NthLargest, NthSmallest,
  Mode, NthMostFrequent, PercentOfSum, PercentOfAverage, PercentOfMaximum, PercentOfMinimum, PercentOfCount,
  PercentOfDistinctCount,
  // Dates and times
  CDate = 69, CTime, CDateTime, IsDate, IsTime, IsDateTime, MonthName, WeekdayName, DateAdd, DateDiff,
  DatePart, DateSerial, TimeSerial, Timer, vrUseSystem, vrSunday, vrMonday, vrTuesday, vrWednesday,
  vrThursday, vrFriday, vrSaturday, vrFirstJan1, vrFirstFourDays, vrFirstFullWeek, Hour, Minute, Second,
  CurrentTime, CurrentDate, CurrentDateTime, Year, Month, Day, DayOfWeek, Today,
  // Texts and conversions
  Length = 105, TrimLeft, TrimRight, UpperCase, LowerCase, IsNumeric, ToNumber, CCur, ToText, CBool, ToWords,
  ReplicateString, Mid, InStr, Space, StrCmp, Trim, Left, Right, Filter, Replace, Join, Split, UBound,
  InStrRev, StrReverse, Val, Chr, Asc,
  // Business days
  NextNBusinessDays = 134, IsBusinessDay,
  // Ranges of dates around the print date
  WeekToDateFromSun = 136, MonthToDate, YearToDate, Last7Days, Last4WeeksToSun, LastFullWeek, LastFullMonth,
  AllDatesToToday, AllDatesToYesterday, AllDatesFromToday, AllDatesFromTomorrow, Aged0To30Days,
  Aged31To60Days, Aged61To90Days, Over90Days, Next30Days, Next31To60Days, Next61To90Days, Next91To365Days,
  Calendar1stQtr, Calendar2ndQtr, Calendar3rdQtr, Calendar4thQtr, Calendar1stHalf, Calendar2ndHalf,
  LastYearMTD, LastYearYTD,
  // Colours
  vrBlack = 163, vrMaroon, vrGreen, vrOlive, vrNavy, vrPurple, vrTeal, vrGray, vrSilver, vrRed, vrLime,
  vrYellow, vrBlue, vrFuchsia, vrAqua, vrWhite, vrNoColor, Color,
  // Values of format attributes
  vrDefaultHorAligned = 181, vrLeftAligned, vrRightAligned, vrCenteredHorizontally, vrJustified,
  vrDefaultVerAligned, vrTopAligned, vrBottomAligned, vrCenteredVertically, vrNoLine, vrSingleLine,
  vrDoubleLine, vrDashedLine, vrDottedLine, vrDateThenTime, vrTimeThenDate, vrDateOnly, vrTimeOnly,
  vrYearMonthDay, vrMonthDayYear, vrDayMonthYear, vrShortYear, vrLongYear, vrNoYear, vrNumericMonth,
  vrLeadingZeroMonth, vrShortMonth, vrLongMonth, vrNoMonth, vrNumericDay, vrLeadingZeroDay, vrNoDay,
  vrNoLeadingDay, vrShortLeadingDay, vrLongLeadingDay, vrWindowsLong, vrWindowsShort, vrCustom, vrTwelveHour,
  vrTwentyFourHour, vrNoHour, vrLeadingZeroHour, vrNumericHour, vrNoMinute, vrLeadingZeroMinute,
  vrNumericMinute, vrNoSecond, vrLeadingZeroSecond, vrNumericSecond, vrAMPMBefore, vrAMPMAfter, vrTrueOrFalse,
  vrTOrF, vrYesOrNo, vrYOrN, vrOneOrZero, vrNoNegativeSign, vrLeadingMinus, vrTrailingMinus,
  vrBracketedNegatives, vrLeadingCurrencyInsideNegative, vrLeadingCurrencyOutsideNegative,
  vrTrailingCurrencyInsideNegative, vrTrailingCurrencyOutsideNegative, vrNoCurrencySymbol,
  vrFixedCurrencySymbol, vrFloatingCurrencySymbol, vrUninterpretedText, vrRTFText, vrHTMLText,
  vrShortDayOfWeek, vrLongDayOfWeek, vrNoDayOfWeek, vrLeadingDayOfWeek, vrTrailingDayOfWeek,
  vrDayOfWeekNotEnclosed, vrDayOfWeekInParentheses, vrDayOfWeekInFWParentheses, vrDayOfWeekInSquareBrackets,
  vrDayOfWeekInFWSquareBrackets, vrShortEra, vrLongEra, vrNoEra, vrGregorianCalendar,
  vrGregorianEnglishCalendar, vrJapaneseCalendar, vrRegular, vrBold, vrItalic, vrBoldItalic,
  // What is being formatted
  DefaultAttribute = 271, CurrentFieldValue, GridRowColumnValue,
  // Special fields and group names
  PrintDate = 274, PrintTime, ModificationDate, ModificationTime, DataDate, DataTime, PageNumber,
  TotalPageCount, RecordNumber, GroupNumber, ReportTitle, ReportComments, GroupName, RecordSelection,
  GroupSelection, Filename, FileAuthor, FileCreationDate, PageNofM,
  // Alerts
  IsAlertEnabled = 293, IsAlertTriggered, AlertMessage,
  // Any function of a library
  UserFunction = 296,
};
// clang-format on
inline constexpr int kFLFunctionIds = 297;

}  // namespace vr
