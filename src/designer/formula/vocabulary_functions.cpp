// The functions that a formula editor offers: a row for each.
#include <algorithm>

#include "designer/formula/vocabulary.h"
#include "engine/grids/group_names.h"
#include "engine/grids/object/grid_object.h"
#include "formula/ufl/definition.h"
#include "formula/ufl/libraries.h"
#include "framework/base/text.h"
#include "framework/print/printer.h"
#include "platform/draw/dc.h"
#include "report/definition/report_alert.h"
#include "report/definition/report_definition.h"
#include "report/definition/selection_operators.h"
#include "report/fields/formula_field.h"
#include "report/formats/font_families.h"
#include "text_ids.h"

namespace vr {
namespace {

// The folders of functions, in the order of their texts.
enum class Category : uint8_t {
  Math,
  Summary,
  Financial,
  Strings,
  DateTime,
  DateRanges,
  Arrays,
  TypeConversion,
  Shortcuts,
  EvaluationTime,
  PrintState,
  DocumentProperties,
  Count
};

// A list of arguments reads as it is shown: "x[, #places]" stands for two lists, "x" and "x, #places", and
// "|" separates others. What comes behind a "/" is only shown. Arguments called cond or ...Cond begin as "".
constexpr char kSummary[] = "fld[, condFld[, cond]]";
constexpr char kTwoFieldSummary[] = "fld1, fld2[, condFld[, cond]]";
constexpr char kRankedSummary[] = "#rank, fld[, condFld[, cond]]";
constexpr char kPercentage[] =
    "fld, condFld[, cond]|fld, innerCondFld, outerCondFld"
    "|fld, innerCondFld, innerCond, outerCondFld, outerCond";
constexpr char kDate[] = "x|#year, #month, #day";
constexpr char kTime[] = "x|#hour, #minute, #second";
constexpr char kDateTime[] = "x|date, time|#year, #month, #day, #hour, #minute, #second";
constexpr char kText[] =
    "x|x, #places[, separator[, decimalPoint]]|x, numberFormat[, #places[, separator[, decimalPoint]]]"
    "|date, format|time, format[, am[, pm]]|dateTime, format[, am[, pm]]";

// The name in both syntaxes, or one for each; after a "|" alone the second has none. Constants are shown
// without their "vr".
struct FunctionRow {
  Category category;
  std::string_view names;
  const char* arguments = "";
};

using C = Category;
// clang-format off
constexpr FunctionRow kFunctions[] = {
    {C::Math, "Abs", "x"},
    {C::Math, "Sgn", "x"},
    {C::Math, "Int", "x"},
    {C::Math, "Round", "x[, #places]"},
    {C::Math, "Truncate|Fix", "x[, #places]"},
    {C::Math, "Remainder", "num, denom"},
    {C::Math, "Sin", "x"},
    {C::Math, "Cos", "x"},
    {C::Math, "Tan", "x"},
    {C::Math, "Atn", "x"},
    {C::Math, "vrPi"},
    {C::Math, "Sqr", "x"},
    {C::Math, "Exp", "x"},
    {C::Math, "Log", "x"},
    {C::Math, "Rnd", "[seed]"},

    {C::Summary, "Sum", kSummary},
    {C::Summary, "Average", kSummary},
    {C::Summary, "StdDev", kSummary},
    {C::Summary, "PopulationStdDev", kSummary},
    {C::Summary, "Variance", kSummary},
    {C::Summary, "PopulationVariance", kSummary},
    {C::Summary, "Maximum", kSummary},
    {C::Summary, "Minimum", kSummary},
    {C::Summary, "Count", kSummary},
    {C::Summary, "DistinctCount", kSummary},
    {C::Summary, "Correlation", kTwoFieldSummary},
    {C::Summary, "Covariance", kTwoFieldSummary},
    {C::Summary, "WeightedAverage", kTwoFieldSummary},
    {C::Summary, "Median", kSummary},
    {C::Summary, "PthPercentile", kRankedSummary},
    {C::Summary, "NthLargest", kRankedSummary},
    {C::Summary, "NthSmallest", kRankedSummary},
    {C::Summary, "Mode", kSummary},
    {C::Summary, "NthMostFrequent", kRankedSummary},
    {C::Summary, "PercentOfSum", kPercentage},
    {C::Summary, "PercentOfAverage", kPercentage},
    {C::Summary, "PercentOfMaximum", kPercentage},
    {C::Summary, "PercentOfMinimum", kPercentage},
    {C::Summary, "PercentOfCount", kPercentage},
    {C::Summary, "PercentOfDistinctCount", kPercentage},

    {C::Financial, "DDB", "cost, salvage, life, period[, factor]"},
    {C::Financial, "FV", "rate, periods, payment[, presentValue[, due]]"},
    {C::Financial, "IPmt", "rate, period, periods, presentValue[, futureValue[, due]]"},
    {C::Financial, "IRR", "amounts[, guess]"},
    {C::Financial, "MIRR", "amounts, financeRate, reinvestRate"},
    {C::Financial, "NPer", "rate, payment, presentValue[, futureValue[, due]]"},
    {C::Financial, "NPV", "rate, amounts"},
    {C::Financial, "Pmt", "rate, periods, presentValue[, futureValue[, due]]"},
    {C::Financial, "PPmt", "rate, period, periods, presentValue[, futureValue[, due]]"},
    {C::Financial, "PV", "rate, periods, payment[, futureValue[, due]]"},
    {C::Financial, "Rate", "periods, payment, presentValue[, futureValue[, due[, guess]]]"},
    {C::Financial, "SLN", "cost, salvage, life"},
    {C::Financial, "SYD", "cost, salvage, life, period"},

    {C::Strings, "Length|Len", "str"},
    {C::Strings, "Trim", "str"},
    {C::Strings, "TrimLeft|LTrim", "str"},
    {C::Strings, "TrimRight|RTrim", "str"},
    {C::Strings, "UpperCase|UCase", "str"},
    {C::Strings, "LowerCase|LCase", "str"},
    {C::Strings, "StrReverse", "str"},
    {C::Strings, "NumericText|IsNumeric", "str"},
    {C::Strings, "ToNumber", "x"},
    {C::Strings, "ToText", kText},
    {C::Strings, "ToWords", "x[, #places]"},
    {C::Strings, "ReplicateString", "str, #copies"},
    {C::Strings, "Space", "#length"},
    {C::Strings, "InStr", "str, part|#start, str, part"},
    {C::Strings, "InStrRev", "str, part[, #start[, #compare]]"},
    {C::Strings, "StrCmp", "str1, str2[, #compare]"},
    {C::Strings, "Mid", "str, #start[, #length]"},
    {C::Strings, "Left", "str, #length"},
    {C::Strings, "Right", "str, #length"},
    {C::Strings, "Val", "str"},
    {C::Strings, "Chr", "#code"},
    {C::Strings, "Asc", "str"},
    {C::Strings, "Filter", "strings, part[, include[, #compare]]"},
    {C::Strings, "Replace", "str, part, replacement[, #start[, #count[, #compare]]]"},
    {C::Strings, "Join", "strings[, delimiter]"},
    {C::Strings, "Split", "str[, delimiter[, #count[, #compare]]]"},

    {C::DateTime, "CurrentDate"},
    {C::DateTime, "CurrentTime"},
    {C::DateTime, "CurrentDateTime"},
    {C::DateTime, "Date|", kDate},
    {C::DateTime, "Time|", kTime},
    {C::DateTime, "DateTime|", kDateTime},
    {C::DateTime, "DateValue", kDate},
    {C::DateTime, "TimeValue", kTime},
    {C::DateTime, "DateTimeValue", kDateTime},
    {C::DateTime, "DateSerial", "#year, #month, #day"},
    {C::DateTime, "TimeSerial", "#hour, #minute, #second"},
    {C::DateTime, "IsDate", "x"},
    {C::DateTime, "IsTime", "x"},
    {C::DateTime, "IsDateTime", "x"},
    {C::DateTime, "Year", "date"},
    {C::DateTime, "Month", "date"},
    {C::DateTime, "Day", "date"},
    {C::DateTime, "DayOfWeek|WeekDay", "date[, #firstDay]"},
    {C::DateTime, "Hour", "time"},
    {C::DateTime, "Minute", "time"},
    {C::DateTime, "Second", "time"},
    {C::DateTime, "MonthName", "#month[, abbreviate]"},
    {C::DateTime, "WeekdayName", "#weekday[, abbreviate[, #firstDay]]"},
    {C::DateTime, "Timer"},
    {C::DateTime, "DateAdd", "interval, #count, dateTime"},
    {C::DateTime, "DateDiff", "interval, dateTime1, dateTime2[, #firstDay]"},
    {C::DateTime, "DatePart", "interval, dateTime[, #firstDay[, #firstWeek]]"},

    {C::Arrays, "MakeArray|Array", "x/, ..."},
    {C::Arrays, "UBound", "array"},
    {C::Arrays, "Sum", "array"},
    {C::Arrays, "Average", "array"},
    {C::Arrays, "StdDev", "array"},
    {C::Arrays, "PopulationStdDev", "array"},
    {C::Arrays, "Variance", "array"},
    {C::Arrays, "PopulationVariance", "array"},
    {C::Arrays, "Maximum", "array"},
    {C::Arrays, "Minimum", "array"},
    {C::Arrays, "Count", "array"},
    {C::Arrays, "DistinctCount", "array"},

    {C::TypeConversion, "CBool", "x"},
    {C::TypeConversion, "CCur", "x"},
    {C::TypeConversion, "CDbl", "x"},
    {C::TypeConversion, "CStr", kText},
    {C::TypeConversion, "CDate", kDate},
    {C::TypeConversion, "CTime", kTime},
    {C::TypeConversion, "CDateTime", kDateTime},

    {C::Shortcuts, "Choose", "index, choice1/,  ..."},
    {C::Shortcuts, "IIF", "condition, valueIfTrue, valueIfFalse"},
    {C::Shortcuts, "Switch", "expr1, value1/, expr2, value2, ..."},

    {C::EvaluationTime, "BeforeReadingRecords"},
    {C::EvaluationTime, "WhileReadingRecords"},
    {C::EvaluationTime, "WhilePrintingRecords"},
    {C::EvaluationTime, "EvaluateAfter", "x"},

    {C::PrintState, "Previous|PreviousValue", "fld"},
    {C::PrintState, "Next|NextValue", "fld"},
    {C::PrintState, "IsNull", "fld"},
    {C::PrintState, "PreviousIsNull", "fld"},
    {C::PrintState, "NextIsNull", "fld"},
    {C::PrintState, "PageNumber"},
    {C::PrintState, "TotalPageCount"},
    {C::PrintState, "PageNofM"},
    {C::PrintState, "RecordNumber"},
    {C::PrintState, "GroupNumber"},
    {C::PrintState, "RecordSelection"},
    {C::PrintState, "GroupSelection"},
    {C::PrintState, "InRepeatedGroupHeader"},
    {C::PrintState, "OnFirstRecord"},
    {C::PrintState, "OnLastRecord"},

    {C::DocumentProperties, "PrintDate"},
    {C::DocumentProperties, "PrintTime"},
    {C::DocumentProperties, "ModificationDate"},
    {C::DocumentProperties, "ModificationTime"},
    {C::DocumentProperties, "DataDate"},
    {C::DocumentProperties, "DataTime"},
    {C::DocumentProperties, "ReportTitle"},
    {C::DocumentProperties, "ReportComments"},
    {C::DocumentProperties, "Filename"},
    {C::DocumentProperties, "FileAuthor"},
    {C::DocumentProperties, "FileCreationDate"},
};

// Constants, whose names stand here without their "vr". The attribute of a format for which they are offered
// has a number, which also stands behind the buttons for its formulas (FormulaButtons::Add). Attributes that
// take plain numbers, texts or flags have no row.
struct ConstantRow {
  int32_t formatAttribute;  // 0: among the functions for dates and times
  uint32_t heading;
  std::string_view names;
};
constexpr char kColours[] =
    "Black Maroon Green Olive Navy Purple Teal Gray Silver Red Lime Yellow Blue Fuchsia Aqua White";
constexpr char kColoursOrNone[] =
    "Black Maroon Green Olive Navy Purple Teal Gray Silver Red Lime Yellow Blue Fuchsia Aqua White NoColor";
constexpr std::string_view kConstantPrefix = "vr";
constexpr int32_t kColour = 1, kColourOrNone = 2, kFontName = 35;
constexpr ConstantRow kConstants[] = {
    {0, textId::firstWeekdayConstants, "UseSystem Sunday Monday Tuesday Wednesday Thursday Friday Saturday"},
    {0, textId::firstWeekConstants, "UseSystem FirstJan1 FirstFourDays FirstFullWeek"},
    {kColour, textId::colorConstants, kColours},
    {kColourOrNone, textId::colorConstants, kColoursOrNone},
    {3, textId::horAlignmentConstants, "DefaultHorAligned LeftAligned CenteredHorizontally RightAligned Justified"},
    {4, textId::verAlignmentConstants, "DefaultVerAligned TopAligned CenteredVertically BottomAligned"},
    {5, textId::lineStyleConstants, "NoLine SingleLine DoubleLine DashedLine DottedLine"},
    {6, textId::dateOrderConstants, "YearMonthDay DayMonthYear MonthDayYear"},
    {7, textId::yearConstants, "ShortYear LongYear NoYear"},
    {8, textId::monthConstants, "NumericMonth LeadingZeroMonth ShortMonth LongMonth NoMonth"},
    {9, textId::dayConstants, "NumericDay LeadingZeroDay NoDay"},
    {10, textId::dayOfWeekConstants, "ShortDayOfWeek LongDayOfWeek NoDayOfWeek"},
    {11, textId::dateTypeConstants, "WindowsLong WindowsShort Custom"},
    {12, textId::timeBaseConstants, "TwelveHour TwentyFourHour"},
    {13, textId::hourConstants, "NoHour NumericHour LeadingZeroHour"},
    {14, textId::minuteConstants, "NoMinute NumericMinute LeadingZeroMinute"},
    {15, textId::secondConstants, "NoSecond NumericSecond LeadingZeroSecond"},
    {16, textId::amPmOrderConstants, "AMPMBefore AMPMAfter"},
    {17, textId::dateTimeOrderConstants, "DateThenTime TimeThenDate DateOnly TimeOnly"},
    {18, textId::negativeSignConstants, "NoNegativeSign LeadingMinus TrailingMinus BracketedNegatives"},
    {19, textId::currencyOrderConstants,
     "LeadingCurrencyInsideNegative LeadingCurrencyOutsideNegative "
     "TrailingCurrencyInsideNegative TrailingCurrencyOutsideNegative"},
    {20, textId::currencySymbolConstants, "NoCurrencySymbol FixedCurrencySymbol FloatingCurrencySymbol"},
    {21, textId::booleanConstants, "TrueOrFalse TOrF YesOrNo YOrN OneOrZero"},
    {25, textId::eraConstants, "ShortEra LongEra NoEra"},
    {26, textId::calendarConstants, "GregorianCalendar GregorianEnglishCalendar JapaneseCalendar"},
    {27, textId::dayOfWeekPositionConstants, "LeadingDayOfWeek TrailingDayOfWeek"},
    {28, textId::textInterpretationConstants, "UninterpretedText RTFText HTMLText"},
    {29, textId::dayOfWeekEnclosureConstants,
     "DayOfWeekNotEnclosed DayOfWeekInParentheses DayOfWeekInFWParentheses "
     "DayOfWeekInSquareBrackets DayOfWeekInFWSquareBrackets"},
    {34, textId::fontStyleConstants, "Regular Bold Italic BoldItalic"},
};
// clang-format on

std::string_view takeItem(std::string_view& list, char separator) {
  const size_t end = std::min(list.find(separator), list.size());
  const std::string_view item = list.substr(0, end);
  list.remove_prefix(std::min(end + 1, list.size()));
  return item;
}

std::vector<std::string> argumentLists(std::string_view arguments) {
  if (arguments.empty()) return {""};
  std::vector<std::string> lists;
  while (!arguments.empty()) {
    std::string list;
    for (const char c : takeItem(arguments, '|'))
      if (c == '[')
        lists.push_back(list);
      else if (c != ']')
        list += c;
    lists.push_back(std::move(list));
  }
  return lists;
}

// "!, , """" for "fld, condFld, cond"
std::string placesFor(std::string_view list) {
  std::string_view arguments = takeItem(list, '/');
  takeItem(arguments, ',');
  std::string places = "!";
  while (!arguments.empty()) {
    const std::string_view name = takeItem(arguments, ',');
    places += name == " cond" || name.ends_with("Cond") ? ", \"\"" : ", ";
  }
  return places;
}

// A heading's names are those of the groups up to its own; a cell has them all.
std::vector<std::string> gridNamesFor(const RDReportObject* object) {
  const auto* grid = object ? dynamic_cast<const RDGridObject*>(object->GetOwningGridObject()) : nullptr;
  std::vector<std::string> all;
  if (!grid) return all;
  for (Axis axis : kAxes) {
    const size_t first = all.size();
    for (size_t i = 0; i < grid->GetDefinition().GetGroupCount(axis); ++i) {
      const RDGridGroup& group = *grid->GetDefinition().GetGroup(axis, i);
      all.push_back(GetNameInFormulas(group));
      if (group.OwnsObject(*object)) return {all.begin() + ptrdiff_t(first), all.end()};
    }
  }
  return all;
}

}  // namespace

VFunctionTreeSource::VFunctionTreeSource() : VFormulaTreeSource(kFunctionPictures) {}

FunctionTreeOptions FunctionTreeOptions::For(const RDFormulaFieldDefinition& formula) {
  if (formula.GetFormulaKind() != FLFormulaKind::Format) return {};
  const RDFieldDefinition* shown = formula.GetCurrentFieldValueSource();
  return {.formatAttribute = formula.GetFormatAttribute(),
          .hasCurrentFieldValue =
              shown && !IsMemoType(shown->GetValueType()) && shown->GetValueType() != FieldType::Blob,
          .gridNames = gridNamesFor(formula.GetOwnerObject())};
}

void VFunctionTreeSource::SetOptions(FunctionTreeOptions options) {
  options_ = std::move(options);
  MarkOutOfDate();
}

void VFunctionTreeSource::SetContext(RDReportDefinition* report) {
  report_ = report;
  MarkOutOfDate();
}

ErrorCode VFunctionTreeSource::Build() {
  AddHeading(0, textId::functionTreeRoot);
  if (options_.formatAttribute)
    if (auto e = AddFormattingFunctions()) return e;
  AddLanguage();
  if (auto e = AddAlerts()) return e;
  AddUserFunctions();
  return 0;
}

void VFunctionTreeSource::AddFunction(int level, std::string name, std::string_view arguments) {
  const std::vector<std::string> lists = argumentLists(arguments);
  if (lists.size() > 1) AddItem(level++, name);
  for (std::string list : lists) {
    if (list.empty()) {
      const bool isConstant = name.starts_with(kConstantPrefix);
      AddItem(level, isConstant ? name.substr(kConstantPrefix.size()) : name, name);
      continue;
    }
    const std::string places = placesFor(list);
    std::erase(list, '/');
    AddItem(level, name + " (" + list + ")", name + " (" + places + ")");
  }
}

void VFunctionTreeSource::AddConstants(int32_t formatAttribute, int headingLevel) {
  for (const ConstantRow& row : kConstants) {
    if (row.formatAttribute != formatAttribute) continue;
    AddHeading(headingLevel, row.heading);
    if (formatAttribute == kColour || formatAttribute == kColourOrNone)
      AddFunction(headingLevel + 1, GetSyntax() == FLSyntax::Basic ? "RGB" : "Color", "red, green, blue");
    for (std::string_view names = row.names; !names.empty();)
      AddFunction(headingLevel + 1, std::string(kConstantPrefix).append(takeItem(names, ' ')), {});
  }
}

// ---- What only formats can use

ErrorCode VFunctionTreeSource::AddFormattingFunctions() {
  AddHeading(1, textId::formattingFunctions);
  if (options_.hasCurrentFieldValue) AddFunction(2, "CurrentFieldValue", {});
  AddFunction(2, "DefaultAttribute", {});
  if (!options_.gridNames.empty()) {
    AddFunction(2, "GridRowColumnValue", "row or column name");
    AddHeading(2, textId::gridNamesHeading);
    for (const std::string& name : options_.gridNames) AddName(3, name);
  }
  AddConstants(options_.formatAttribute, 1);
  return options_.formatAttribute == kFontName ? AddFontNames() : ErrorCode{};
}

ErrorCode VFunctionTreeSource::AddFontNames() {
  AddHeading(1, textId::fontNamesHeading);
  Printer* printer = report_ ? report_->GetPrinter() : nullptr;
  const std::unique_ptr<CDC> device = printer ? printer->MakeIC() : nullptr;
  if (!device) return QMSetError(error::notSupported);
  FontFamilyList families;
  families.ignoreScripts = true;
  families.Fill(*device);
  for (size_t i = 0; i < families.GetCount(); ++i) AddName(2, families.GetDisplayName(i));
  return 0;
}

// ---- What all can use

void VFunctionTreeSource::AddLanguage() {
  for (Category category{}; category < Category::Count; category = Category(int(category) + 1)) {
    AddHeading(1, textId::functionCategories + uint32_t(category));
    for (const FunctionRow& row : kFunctions) {
      if (row.category != category) continue;
      std::string_view names = row.names;
      std::string_view name = takeItem(names, '|');
      if (GetSyntax() == FLSyntax::Basic && row.names.find('|') != row.names.npos) name = names;
      if (!name.empty()) AddFunction(2, std::string(name), row.arguments);
    }
    if (category == Category::DateTime) AddConstants(0, 2);
    if (category == Category::DateRanges)
      for (const char* name : SelectionPeriods()) AddFunction(2, name, {});
  }
}

ErrorCode VFunctionTreeSource::AddAlerts() {
  AddHeading(1, textId::alertFunctions);
  for (const char* name : {"IsAlertEnabled", "IsAlertTriggered", "AlertMessage"})
    AddFunction(2, name, "alertName");
  if (!report_) return QMSetError(error::notSupported);
  std::vector<std::string> names;
  for (const auto& alert : report_->GetReportAlerts()) names.push_back(alert->GetName());
  if (names.empty()) return 0;
  AddHeading(2, textId::alertNamesHeading);
  std::ranges::sort(names, [](const std::string& a, const std::string& b) { return QMStrCmp(a, b) < 0; });
  for (std::string& name : names) AddName(3, std::move(name));
  return 0;
}

void VFunctionTreeSource::AddUserFunctions() {
  using Libraries = FLUserFunctionLibraries;
  const uint32_t count = Libraries::IsAvailable();
  if (!count) return;
  AddHeading(1, textId::additionalFunctions);
  for (uint16_t i = 0; i < count; ++i) {
    std::string example = Libraries::GetFunctionExample(i);
    QMString::TrimLeftSpaces(example);
    AddItem(2, std::move(example), Libraries::GetFunctionTemplate(i));
    if (const FLUserFunctionDef* function = Libraries::GetFunction(i)) AddWord(function->name);
  }
}

}  // namespace vr
