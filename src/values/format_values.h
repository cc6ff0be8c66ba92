// How a field's value becomes text: the values of a field format, without its conditional formulas. Values
// that others can see never change; they are shared as shared_ptr<const ...>.
#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "model/enums.h"
#include "platform/base/error.h"

namespace vr {

class QMTSLVStream;

// The shared object that has V's defaults.
template <class V>
const std::shared_ptr<const V>& sharedDefaults() {
  static const std::shared_ptr<const V> defaults = std::make_shared<V>();
  return defaults;
}

struct RDCommonFieldFormatInstance {
  bool suppressIfDuplicated = false;
  bool useSystemDefaults = true;
  bool operator==(const RDCommonFieldFormatInstance&) const = default;
};

// As a text for zero it means that zero is shown like other numbers.
inline constexpr std::string_view kDefaultFormatName = "<Default Format>";

struct RDNumericFieldFormatInstance {
  static constexpr uint16_t kMostDecimals = 10;

  bool accountingFormat = false;  // It changes nothing by itself: the designer sets other members with it.
  bool suppressIfZero = false;
  VRNegativeType negativeType = vrLeadingMinus;
  bool displayReverseSign = false;
  bool thousandsSeparators = true;
  bool useLeadingZero = true;
  uint16_t decimalPlaces = 2;
  VRRoundingType roundingType = vrRoundToHundredth;
  VRCurrencySymbolType currencySymbolType = vrCSTNoSymbol;
  bool useOneSymbolPerPage = false;
  VRCurrencyPositionType currencyPositionType = vrLeadingCurrencyInsideNegative;
  std::string thousandSymbol = ",";
  std::string decimalSymbol = ".";
  std::string currencySymbol = "$";
  bool allowFieldClipping = true;
  std::string zeroValueString{kDefaultFormatName};  // stands for zero
  bool operator==(const RDNumericFieldFormatInstance&) const = default;

  // The rounding is never finer than what is shown: each of the two corrects the other.
  void SetDecimalPlaces(uint16_t places) {
    decimalPlaces = places < kMostDecimals ? places : kMostDecimals;
    if (GetRoundingDecimals() > decimalPlaces) SetRoundingFromDecimals(decimalPlaces);
  }
  void SetRoundingType(int32_t type) {  // Type 0 takes the rounding that matches the decimal places.
    if (type <= 0) return SetRoundingFromDecimals(decimalPlaces);
    roundingType = type < vrRoundToMillion ? VRRoundingType(type) : vrRoundToMillion;
    if (GetRoundingDecimals() > decimalPlaces) decimalPlaces = GetRoundingDecimals();
  }
  uint16_t GetRoundingDecimals() const {
    return roundingType < vrRoundToUnit ? uint16_t(vrRoundToUnit - roundingType) : 0;
  }
  void SetRoundingFromDecimals(uint16_t places) {
    roundingType = VRRoundingType(vrRoundToUnit - (places < kMostDecimals ? places : kMostDecimals));
  }

  void SetCurrencyPosition(bool leading, bool insideNegative) {
    currencyPositionType = VRCurrencyPositionType((leading ? 0 : 2) + (insideNegative ? 0 : 1));
  }
  bool IsCurrencyLeading() const {
    return currencyPositionType == vrLeadingCurrencyInsideNegative ||
           currencyPositionType == vrLeadingCurrencyOutsideNegative;
  }
  bool IsCurrencyInsideNegative() const {
    return currencyPositionType == vrLeadingCurrencyInsideNegative ||
           currencyPositionType == vrTrailingCurrencyInsideNegative;
  }
};

struct RDBooleanFieldFormatInstance {
  VRBooleanOutputType outputType = vrTrueOrFalse;
  bool operator==(const RDBooleanFieldFormatInstance&) const = default;
};

enum class DayOfWeekEnclosure : int32_t { None, Parentheses, WideParentheses, Brackets, WideBrackets };

struct RDDateFieldFormatInstance {
  VRDateWindowsDefaultType windowsDefaultType = vrUsingWindowsShortDate;
  VRDateOrder order = vrYearMonthDay;
  VRYearType yearType = vrShortYear;
  VRMonthType monthType = vrLeadingZeroMonth;
  VRDayType dayType = vrLeadingZeroDay;
  std::string firstSeparator = "-";
  std::string secondSeparator = "-";
  VRLeadingDayType dayOfWeekType = vrNoLeadingDay;
  VRLeadingDayPosition dayOfWeekPosition = vrLeadingDayOfWeek;
  DayOfWeekEnclosure dayOfWeekEnclosure = DayOfWeekEnclosure::None;
  std::string dayOfWeekSeparator;
  VRDateEraType eraType = vrNoEra;
  VRDateCalendarType calendarType = vrGregorianCalendar;
  std::string prefixSeparator;
  std::string suffixSeparator;
  bool operator==(const RDDateFieldFormatInstance&) const = default;

  // Takes the format from a regional picture such as "dddd, MMMM d, yyyy". Answers false if the user's
  // calendar cannot be read.
  bool ApplyWindowsPicture(std::string_view);
};

struct RDTimeFieldFormatInstance {
  VRTimeBase timeBase = vr12Hour;
  VRAmPmType amPmType = vrAmPmAfter;
  VRHourType hourType = vrNumericHour;
  VRMinuteType minuteType = vrNumericMinute;
  VRSecondType secondType = vrNumericSecond;
  std::string pmString = " PM";
  std::string amString = " AM";
  std::string minuteSecondSeparator = ":";
  std::string hourMinuteSeparator = ":";
  bool operator==(const RDTimeFieldFormatInstance&) const = default;

  // Takes a picture such as "h:mm:ss tt". Answers false unless all of it was understood.
  bool ParseTimePicture(std::string_view);
};

enum class DateTimeOrder : int32_t { DateThenTime, TimeThenDate, DateOnly, TimeOnly };

struct RDDateTimeFieldFormatInstance {
  DateTimeOrder order = DateTimeOrder::DateThenTime;
  std::string separator = "  ";
  bool operator==(const RDDateTimeFieldFormatInstance&) const = default;
};

struct RDStringFieldFormatInstance {
  bool wordWrap = true;
  int32_t firstLineIndent = 0, leftIndent = 0, rightIndent = 0;  // twips
  int32_t lineSpacing = 0x10000;                                 // 16.16
  VRLineSpacingType lineSpacingType = vrMultipleSpacing;
  int32_t characterSpacing = 0;   // twips for each character; 0: the font's
  uint16_t maxNumberOfLines = 0;  // 0: no limit
  VRTextFormat textFormat = vrStandardText;
  bool operator==(const RDStringFieldFormatInstance&) const = default;
};

// None of the eight is ever null. Enumerations may hold any number that a file had: check before indexing.
struct RDFieldFormatInstance {
  template <class V>
  using Shared = std::shared_ptr<const V>;

  Shared<RDCommonFieldFormatInstance> common = sharedDefaults<RDCommonFieldFormatInstance>();
  Shared<RDNumericFieldFormatInstance> number = sharedDefaults<RDNumericFieldFormatInstance>();
  Shared<RDNumericFieldFormatInstance> currency = sharedDefaults<RDNumericFieldFormatInstance>();
  Shared<RDBooleanFieldFormatInstance> boolean = sharedDefaults<RDBooleanFieldFormatInstance>();
  Shared<RDDateFieldFormatInstance> date = sharedDefaults<RDDateFieldFormatInstance>();
  Shared<RDTimeFieldFormatInstance> time = sharedDefaults<RDTimeFieldFormatInstance>();
  Shared<RDDateTimeFieldFormatInstance> dateTime = sharedDefaults<RDDateTimeFieldFormatInstance>();
  Shared<RDStringFieldFormatInstance> string = sharedDefaults<RDStringFieldFormatInstance>();

  // Records 16 to 25 of a formatted page. Without allParts only the string format's stands between 16 and 17.
  ErrorCode WritePageContent(QMTSLVStream&, bool allParts) const;
};

}  // namespace vr
