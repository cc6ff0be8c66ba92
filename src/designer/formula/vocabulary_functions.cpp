// The functions and constants that a formula editor offers.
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
  // Ends the loop in AddLanguage and is no folder. A new category goes before it and needs its
  // text at the same distance from textId::functionCategories.
  Count
};

// Folder, names and arguments of a function, as functions.inc tells. Constants are shown without their "vr".
struct FunctionRow {
  Category category;
  // "A|B" is A in the Vantrel syntax and B in Basic. An empty side leaves the function out of that
  // syntax, and a name without a bar serves both.
  std::string_view names;
  // Lists of arguments are separated by "|". Brackets enclose arguments that can be left out, and
  // those behind a "/" are shown but get no place in the inserted text.
  const char* arguments;
};
// Each OFFER line of the included file becomes a row, so its first word must be a name in
// Category.
constexpr FunctionRow kFunctions[] = {
#define OFFER(category, names, arguments) {Category::category, names, arguments},
#include "formula/builtins/functions.inc"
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
// kFontName has no row in kConstants: AddFormattingFunctions offers the printer's fonts for it
// instead.
constexpr int32_t kColour = 1, kColourOrNone = 2, kFontName = 35;
// clang-format off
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
  // Cuts the first item off the list and answers it; without a separator that is the whole list. A
  // separator at the end leaves the list empty, so no empty last item follows. The answer points
  // into the caller's text, which must outlive it.
  const size_t end = std::min(list.find(separator), list.size());
  const std::string_view item = list.substr(0, end);
  list.remove_prefix(std::min(end + 1, list.size()));
  return item;
}

// Spells out the forms of a call. "a[, b]" gives "a" and "a, b", since each "[" stores what has
// been read so far and the text then goes on growing. No arguments give one empty list, which
// AddFunction takes as a bare name.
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
  // What follows the "/" is dropped here: "a, b/, c" gives "!, ", with places for two arguments.
  std::string_view arguments = takeItem(list, '/');
  // The first argument's place is the caret's mark, whatever its name.
  takeItem(arguments, ',');
  std::string places = "!";
  while (!arguments.empty()) {
    const std::string_view name = takeItem(arguments, ',');
    // Names keep the blank behind their comma, hence " cond". A condition gets an empty text in
    // quotes to fill in.
    places += name == " cond" || name.ends_with("Cond") ? ", \"\"" : ", ";
  }
  return places;
}

// A heading's names are those of the groups up to its own; a cell has them all.
std::vector<std::string> gridNamesFor(const RDReportObject* object) {
  // An object outside a grid, or none, has no names.
  const auto* grid = object ? dynamic_cast<const RDGridObject*>(object->GetOwningGridObject()) : nullptr;
  std::vector<std::string> all;
  if (!grid) return all;
  for (Axis axis : kAxes) {
    const size_t first = all.size();
    for (size_t i = 0; i < grid->GetDefinition().GetGroupCount(axis); ++i) {
      const RDGridGroup& group = *grid->GetDefinition().GetGroup(axis, i);
      all.push_back(GetNameInFormulas(group));
      // With Country and City on one axis and Year on the next, the heading of City gets Country
      // and City, and that of Year just Year, as the names start at the axis's first. A cell
      // belongs to no group here, so it runs through both loops and gets the three.
      if (group.OwnsObject(*object)) return {all.begin() + ptrdiff_t(first), all.end()};
    }
  }
  return all;
}

}  // namespace

VFunctionTreeSource::VFunctionTreeSource() : VFormulaTreeSource(kFunctionPictures) {}

FunctionTreeOptions FunctionTreeOptions::For(const RDFormulaFieldDefinition& formula) {
  // The default options have attribute 0, with which Build leaves the formatting functions out.
  if (formula.GetFormulaKind() != FLFormulaKind::Format) return {};
  const RDFieldDefinition* shown = formula.GetCurrentFieldValueSource();
  // CurrentFieldValue is not offered where no field is shown, or one with a memo or blob.
  return {.formatAttribute = formula.GetFormatAttribute(),
          .hasCurrentFieldValue =
              shown && !IsMemoType(shown->GetValueType()) && shown->GetValueType() != FieldType::Blob,
          .gridNames = gridNamesFor(formula.GetOwnerObject())};
}

void VFunctionTreeSource::SetOptions(FunctionTreeOptions options) {
  options_ = std::move(options);
  // Marks the offers of both syntaxes, as both depend on this. The old items stay until the next
  // Refresh, so a tree must be filled again to show the change.
  MarkOutOfDate();
}

void VFunctionTreeSource::SetContext(RDReportDefinition* report) {
  report_ = report;
  MarkOutOfDate();
}

// A failure ends the list where it occurs, and the items before it stay. As AddAlerts fails
// without a report, SetContext must come before the first Refresh for the list to be complete.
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
  // Several forms go one level deeper, below an item with the bare name that inserts nothing.
  if (lists.size() > 1) AddItem(level++, name);
  for (std::string list : lists) {
    if (list.empty()) {
      // The tree shows "Red" where "vrRed" is inserted.
      const bool isConstant = name.starts_with(kConstantPrefix);
      AddItem(level, isConstant ? name.substr(kConstantPrefix.size()) : name, name);
      continue;
    }
    // Must come before the "/" is erased, as placesFor needs it. "RGB" with "red, green, blue" is
    // shown as "RGB (red, green, blue)" and inserts "RGB (, , )", with the caret behind the
    // parenthesis.
    const std::string places = placesFor(list);
    std::erase(list, '/');
    AddItem(level, name + " (" + list + ")", name + " (" + places + ")");
  }
}

void VFunctionTreeSource::AddConstants(int32_t formatAttribute, int headingLevel) {
  // Goes through the whole table, because an attribute can have several rows: 0 has two, each with
  // a heading of its own. An attribute without a row adds nothing.
  for (const ConstantRow& row : kConstants) {
    if (row.formatAttribute != formatAttribute) continue;
    AddHeading(headingLevel, row.heading);
    // A colour can also be mixed, so the function for it stands before the names.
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
  // The names are offered as texts below a heading, to be put in as the argument of
  // GridRowColumnValue.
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
  // An information context is enough to list the fonts, as nothing is drawn. Without a report,
  // printer or context the method fails, and the heading is already there.
  const std::unique_ptr<CDC> device = printer ? printer->MakeIC() : nullptr;
  if (!device) return QMSetError(error::notSupported);
  FontFamilyList families;
  // Must be set before Fill, which gathers the families.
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
      // takeItem has left in names what stands behind the bar. Without a bar that is empty, and
      // Basic keeps the common name; with "A|" Basic gets an empty name, which the next line
      // skips.
      if (GetSyntax() == FLSyntax::Basic && row.names.find('|') != row.names.npos) name = names;
      if (!name.empty()) AddFunction(2, std::string(name), row.arguments);
    }
    // The constants for weeks and weekdays close the folder, with headings beside its functions
    // and their names one level deeper.
    if (category == Category::DateTime) AddConstants(0, 2);
  }
}

ErrorCode VFunctionTreeSource::AddAlerts() {
  AddHeading(1, textId::alertFunctions);
  for (const char* name : {"IsAlertEnabled", "IsAlertTriggered", "AlertMessage"})
    AddFunction(2, name, "alertName");
  // Comes after the three functions, so these are offered even when the alerts of a report can't
  // be listed.
  if (!report_) return QMSetError(error::notSupported);
  std::vector<std::string> names;
  for (const auto& alert : report_->GetReportAlerts()) names.push_back(alert->GetName());
  if (names.empty()) return 0;
  AddHeading(2, textId::alertNamesHeading);
  // Sorted here, because FillTree sorts just on request and FillRoot doesn't ask for it.
  std::ranges::sort(names, [](const std::string& a, const std::string& b) { return QMStrCmp(a, b) < 0; });
  for (std::string& name : names) AddName(3, std::move(name));
  return 0;
}

void VFunctionTreeSource::AddUserFunctions() {
  using Libraries = FLUserFunctionLibraries;
  // The answer is used as the number of functions; with 0 there is no heading either.
  const uint32_t count = Libraries::IsAvailable();
  if (!count) return;
  AddHeading(1, textId::additionalFunctions);
  for (uint16_t i = 0; i < count; ++i) {
    std::string example = Libraries::GetFunctionExample(i);
    QMString::TrimLeftSpaces(example);
    // The example is what the user sees, the template what is inserted. AddItem takes the first
    // "!" in the template as the caret's place.
    AddItem(2, std::move(example), Libraries::GetFunctionTemplate(i));
    // The word list lets the editor colour these names, which its own keywords lack. A function
    // without a definition keeps its item but adds no word.
    if (const FLUserFunctionDef* function = Libraries::GetFunction(i)) AddWord(function->name);
  }
}

}  // namespace vr
