// The built-in functions: their names, and the numbers that compiled formulas know them by.
//
//   NAME(Truncate, 43) ALSO(Fix, Truncate)
//
// An editor gets the names in this order. A new function takes the number after the highest one.
#pragma once
#include <algorithm>
#include <cstdint>

namespace vr {

// clang-format off
#define VR_FORMULA_FUNCTIONS(NAME, ALSO)                                                                   \
  /* When a formula is evaluated */                                                                        \
  NAME(BeforeReadingRecords, 0) NAME(WhileReadingRecords, 1) NAME(WhilePrintingRecords, 2)                 \
  NAME(EvaluateAfter, 3)                                                                                   \
  /* Other records */                                                                                      \
  NAME(PreviousIsNull, 6) NAME(IsNull, 7) NAME(NextIsNull, 8) NAME(InRepeatedGroupHeader, 9)               \
  NAME(OnFirstRecord, 10) NAME(OnLastRecord, 11)                                                           \
  /* Arithmetic */                                                                                         \
  NAME(Remainder, 12) NAME(Abs, 13) NAME(Int, 14) NAME(Sgn, 15) NAME(vrPi, 16) NAME(Sin, 17) NAME(Cos, 18) \
  NAME(Tan, 19) NAME(Atn, 20) NAME(Sqr, 21) NAME(Exp, 22) NAME(Log, 23) NAME(Rnd, 24)                      \
  /* Finance */                                                                                            \
  NAME(DDB, 25) NAME(FV, 26) NAME(IPmt, 27) NAME(IRR, 28) NAME(MIRR, 29) NAME(NPer, 30) NAME(NPV, 31)      \
  NAME(Pmt, 32) NAME(PPmt, 33) NAME(PV, 34) NAME(Rate, 35) NAME(SLN, 36) NAME(SYD, 37)                     \
  /* Choices, arrays, rounding */                                                                          \
  NAME(Choose, 38) NAME(IIf, 39) NAME(Switch, 40) NAME(MakeArray, 41) NAME(Round, 42) NAME(Truncate, 43)   \
  ALSO(Fix, Truncate)                                                                                      \
  /* Summaries */                                                                                          \
  NAME(Sum, 44) NAME(Average, 45) NAME(StdDev, 46) NAME(PopulationStdDev, 47) NAME(Variance, 48)           \
  NAME(PopulationVariance, 49) NAME(Maximum, 50) NAME(Minimum, 51) NAME(Count, 52) NAME(DistinctCount, 53) \
  NAME(Correlation, 54) NAME(Covariance, 55) NAME(WeightedAverage, 56) NAME(Median, 57)                    \
  NAME(PthPercentile, 58) NAME(NthLargest, 59) NAME(NthSmallest, 60) NAME(Mode, 61)                        \
  NAME(NthMostFrequent, 62) NAME(PercentOfSum, 63) NAME(PercentOfAverage, 64) NAME(PercentOfMaximum, 65)   \
  NAME(PercentOfMinimum, 66) NAME(PercentOfCount, 67) NAME(PercentOfDistinctCount, 68) NAME(Length, 105)   \
  ALSO(Len, Length)                                                                                        \
  /* Dates and times */                                                                                    \
  NAME(CDate, 69) ALSO(DateValue, CDate) NAME(CTime, 70) ALSO(TimeValue, CTime) NAME(CDateTime, 71)        \
  ALSO(DateTimeValue, CDateTime) NAME(IsDate, 72) NAME(IsTime, 73) NAME(IsDateTime, 74)                    \
  NAME(MonthName, 75) NAME(WeekdayName, 76) NAME(DateAdd, 77) NAME(DateDiff, 78) NAME(DatePart, 79)        \
  NAME(DateSerial, 80) NAME(TimeSerial, 81) NAME(Timer, 82) NAME(vrUseSystem, 83) NAME(vrSunday, 84)       \
  NAME(vrMonday, 85) NAME(vrTuesday, 86) NAME(vrWednesday, 87) NAME(vrThursday, 88) NAME(vrFriday, 89)     \
  NAME(vrSaturday, 90) NAME(vrFirstJan1, 91) NAME(vrFirstFourDays, 92) NAME(vrFirstFullWeek, 93)           \
  NAME(Hour, 94) NAME(Minute, 95) NAME(Second, 96) NAME(CurrentTime, 97) NAME(CurrentDate, 98)             \
  NAME(CurrentDateTime, 99) NAME(Year, 100) NAME(Month, 101) NAME(Day, 102) NAME(DayOfWeek, 103)           \
  ALSO(Weekday, DayOfWeek) NAME(Today, 104)                                                                \
  /* Ranges of dates around the print date */                                                              \
  NAME(WeekToDateFromSun, 136) NAME(MonthToDate, 137) NAME(YearToDate, 138) NAME(Last7Days, 139)           \
  NAME(Last4WeeksToSun, 140) NAME(LastFullWeek, 141) NAME(LastFullMonth, 142) NAME(AllDatesToToday, 143)   \
  NAME(AllDatesToYesterday, 144) NAME(AllDatesFromToday, 145) NAME(AllDatesFromTomorrow, 146)              \
  NAME(Aged0To30Days, 147) NAME(Aged31To60Days, 148) NAME(Aged61To90Days, 149) NAME(Over90Days, 150)       \
  NAME(Next30Days, 151) NAME(Next31To60Days, 152) NAME(Next61To90Days, 153) NAME(Next91To365Days, 154)     \
  NAME(Calendar1stQtr, 155) NAME(Calendar2ndQtr, 156) NAME(Calendar3rdQtr, 157) NAME(Calendar4thQtr, 158)  \
  NAME(Calendar1stHalf, 159) NAME(Calendar2ndHalf, 160) NAME(LastYearMTD, 161) NAME(LastYearYTD, 162)      \
  /* Business days */                                                                                      \
  NAME(NextNBusinessDays, 134) NAME(IsBusinessDay, 135)                                                    \
  /* Texts and conversions */                                                                              \
  NAME(TrimLeft, 106) ALSO(LTrim, TrimLeft) NAME(TrimRight, 107) ALSO(RTrim, TrimRight)                    \
  NAME(ReplicateString, 116) NAME(UpperCase, 108) ALSO(UCase, UpperCase) NAME(LowerCase, 109)              \
  ALSO(LCase, LowerCase) NAME(Mid, 117) NAME(InStr, 118) NAME(Space, 119) NAME(StrCmp, 120)                \
  NAME(Trim, 121) NAME(Left, 122) NAME(Right, 123) NAME(Filter, 124) NAME(Replace, 125) NAME(Join, 126)    \
  NAME(Split, 127) NAME(UBound, 128) NAME(InStrRev, 129) NAME(StrReverse, 130) NAME(Val, 131)              \
  NAME(Asc, 133) NAME(Chr, 132) NAME(IsNumeric, 110) ALSO(NumericText, IsNumeric) NAME(ToNumber, 111)      \
  ALSO(CDbl, ToNumber) NAME(CCur, 112) NAME(ToText, 113) ALSO(CStr, ToText) NAME(CBool, 114)               \
  NAME(ToWords, 115)                                                                                       \
  /* Special fields and group names */                                                                     \
  NAME(PrintDate, 274) NAME(PrintTime, 275) NAME(ModificationDate, 276) NAME(ModificationTime, 277)        \
  NAME(DataDate, 278) NAME(DataTime, 279) NAME(PageNumber, 280) NAME(TotalPageCount, 281)                  \
  NAME(RecordNumber, 282) NAME(GroupNumber, 283) NAME(ReportTitle, 284) NAME(ReportComments, 285)          \
  NAME(RecordSelection, 287) NAME(GroupSelection, 288) NAME(Filename, 289) NAME(FileAuthor, 290)           \
  NAME(FileCreationDate, 291) NAME(PageNofM, 292) NAME(GroupName, 286)                                     \
  /* Alerts */                                                                                             \
  NAME(IsAlertEnabled, 293) NAME(IsAlertTriggered, 294) NAME(AlertMessage, 295)                            \
  /* Colours */                                                                                            \
  NAME(vrBlack, 163) NAME(vrMaroon, 164) NAME(vrGreen, 165) NAME(vrOlive, 166) NAME(vrNavy, 167)           \
  NAME(vrPurple, 168) NAME(vrTeal, 169) NAME(vrGray, 170) NAME(vrSilver, 171) NAME(vrRed, 172)             \
  NAME(vrLime, 173) NAME(vrYellow, 174) NAME(vrBlue, 175) NAME(vrFuchsia, 176) NAME(vrAqua, 177)           \
  NAME(vrWhite, 178) NAME(vrNoColor, 179) NAME(Color, 180) ALSO(RGB, Color)                                \
  /* Values of format attributes */                                                                        \
  NAME(vrDefaultHorAligned, 181) NAME(vrLeftAligned, 182) NAME(vrRightAligned, 183)                        \
  NAME(vrCenteredHorizontally, 184) NAME(vrJustified, 185) NAME(vrDefaultVerAligned, 186)                  \
  NAME(vrTopAligned, 187) NAME(vrBottomAligned, 188) NAME(vrCenteredVertically, 189) NAME(vrNoLine, 190)   \
  NAME(vrSingleLine, 191) NAME(vrDoubleLine, 192) NAME(vrDashedLine, 193) NAME(vrDottedLine, 194)          \
  NAME(vrDateThenTime, 195) NAME(vrTimeThenDate, 196) NAME(vrDateOnly, 197) NAME(vrTimeOnly, 198)          \
  NAME(vrYearMonthDay, 199) NAME(vrMonthDayYear, 200) NAME(vrDayMonthYear, 201) NAME(vrLongYear, 203)      \
  NAME(vrShortYear, 202) NAME(vrNoYear, 204) NAME(vrNumericMonth, 205) NAME(vrLeadingZeroMonth, 206)       \
  NAME(vrShortMonth, 207) NAME(vrLongMonth, 208) NAME(vrNoMonth, 209) NAME(vrNumericDay, 210)              \
  NAME(vrLeadingZeroDay, 211) NAME(vrNoDay, 212) NAME(vrNoLeadingDay, 213) NAME(vrShortLeadingDay, 214)    \
  NAME(vrLongLeadingDay, 215) NAME(vrWindowsLong, 216) NAME(vrWindowsShort, 217) NAME(vrCustom, 218)       \
  NAME(vrTwelveHour, 219) NAME(vrTwentyFourHour, 220) NAME(vrNoHour, 221) NAME(vrLeadingZeroHour, 222)     \
  NAME(vrNumericHour, 223) NAME(vrNoMinute, 224) NAME(vrLeadingZeroMinute, 225) NAME(vrNumericMinute, 226) \
  NAME(vrNoSecond, 227) NAME(vrLeadingZeroSecond, 228) NAME(vrNumericSecond, 229) NAME(vrAMPMBefore, 230)  \
  NAME(vrAMPMAfter, 231) NAME(vrNoNegativeSign, 237) NAME(vrLeadingMinus, 238) NAME(vrTrailingMinus, 239)  \
  NAME(vrBracketedNegatives, 240) NAME(vrTrueOrFalse, 232) NAME(vrTOrF, 233) NAME(vrYesOrNo, 234)          \
  NAME(vrYOrN, 235) NAME(vrOneOrZero, 236) NAME(vrLeadingCurrencyInsideNegative, 241)                      \
  NAME(vrLeadingCurrencyOutsideNegative, 242) NAME(vrTrailingCurrencyInsideNegative, 243)                  \
  NAME(vrTrailingCurrencyOutsideNegative, 244) NAME(vrNoCurrencySymbol, 245)                               \
  NAME(vrFixedCurrencySymbol, 246) NAME(vrFloatingCurrencySymbol, 247) NAME(vrShortDayOfWeek, 251)         \
  NAME(vrLongDayOfWeek, 252) NAME(vrNoDayOfWeek, 253) NAME(vrLeadingDayOfWeek, 254)                        \
  NAME(vrTrailingDayOfWeek, 255) NAME(vrDayOfWeekNotEnclosed, 256) NAME(vrDayOfWeekInParentheses, 257)     \
  NAME(vrDayOfWeekInFWParentheses, 258) NAME(vrDayOfWeekInSquareBrackets, 259)                             \
  NAME(vrDayOfWeekInFWSquareBrackets, 260) NAME(vrShortEra, 261) NAME(vrLongEra, 262) NAME(vrNoEra, 263)   \
  NAME(vrGregorianCalendar, 264) NAME(vrGregorianEnglishCalendar, 265) NAME(vrJapaneseCalendar, 266)       \
  NAME(vrUninterpretedText, 248) NAME(vrRTFText, 249) NAME(vrHTMLText, 250) NAME(vrRegular, 267)           \
  NAME(vrBold, 268) NAME(vrItalic, 269) NAME(vrBoldItalic, 270) NAME(DefaultAttribute, 271)                \
  /* What is being formatted */                                                                            \
  NAME(CurrentFieldValue, 272) NAME(GridRowColumnValue, 273)
// clang-format on

#define VR_FUNCTION_ID(name, number) name = number,
#define VR_FUNCTION_NUMBER(name, number) number,
#define VR_NOTHING(name, function)
enum class FLFunctionId : uint16_t {
  VR_FORMULA_FUNCTIONS(VR_FUNCTION_ID, VR_NOTHING)
  // Each syntax has its own words for a record's neighbours.
  Previous = 4,
  Next = 5,
  // Any function of a library.
  UserFunction = 296,
};
inline constexpr int kFLFunctionIds =
    1 + std::max({VR_FORMULA_FUNCTIONS(VR_FUNCTION_NUMBER, VR_NOTHING) int(FLFunctionId::UserFunction)});
#undef VR_FUNCTION_ID
#undef VR_FUNCTION_NUMBER
#undef VR_NOTHING

}  // namespace vr
