// A report that is shown again and again with other values for its parameters shows what it would show if the
// values stood in its formulas. VR_SEEDS=FIRST-LAST runs some of the series again, or many more.
#include <ranges>

#include "client/Area.h"
#include "client/Areas.h"
#include "client/CrossTabGroups.h"
#include "client/CrossTabObject.h"
#include "client/FormulaFieldDefinition.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/ObjectSummaryFieldDefinitions.h"
#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/ParameterValue.h"
#include "client/ParameterValueInfo.h"
#include "client/ParameterValueInfos.h"
#include "client/ParameterValues.h"
#include "client/ReportAlert.h"
#include "client/ReportAlerts.h"
#include "client/RunningTotalFieldDefinition.h"
#include "client/RunningTotalFieldDefinitions.h"
#include "client/SubreportLinks.h"
#include "client/SubreportObject.h"
#include "client/viewer/page_source.h"
#include "database/definition/database_definition.h"
#include "orders/report_parts.h"
#include "output/content/view_names_api.h"
#include "platform/window/script.h"
#include "random_looks.h"
#include "random_parts.h"
#include "random_report.h"
#include "report/commands/fields/parameter_commands.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "support/exported_file.h"
#include "support/folder.h"
#include "support/handles.h"
#include "support/hosted_report.h"
#include "support/seeds.h"
#include "support/shown_words.h"

using namespace vr;
using client::Report;
using client::Value;

namespace {
namespace given_values {

// A value a parameter may get, held twice: as formula text for the report with constants and as
// from, to and range for the report with parameters. Both must mean the same, or the two reports
// differ for no fault of the engine.
struct Choice {
  const char* text;  // as a formula writes it
  Value from, to = {};
  // Its presence decides how the choice is given: as a range from from to to, or, when empty, as
  // the single value from, with to ignored.
  std::optional<VRRangeInfo> range = {};
};
struct Parameter {
  const char* name;
  VRFieldValueType type;
  VRDiscreteOrRangeKind kind;
  bool takesSeveral;
  std::vector<Choice> choices;
  // A single parameter goes into a formula as a bare value. One that takes ranges or several
  // values goes in as a bracketed array, even when just one choice was made.
  bool isSingle() const { return kind == vrDiscreteValue && !takesSeveral; }
};

// The whole part counts days and the fraction is the time of day, so kJuly11 + 0.5 is noon on that
// day, and 0.5 alone serves as 12:00 for the time parameter.
Value on(DATE day) {
  return Value(Variant::date(day));
}

// The bounds match the range words in the texts: kBoth is "to", kBefore is "to_", which leaves out
// the upper end, kFrom is "upFrom" and kUpTo is "upTo". The open ranges repeat their one bound as
// both from and to.
constexpr auto kBoth = VRRangeInfo(vrRangeIncludeLowerBound | vrRangeIncludeUpperBound),
               kFrom = VRRangeInfo(vrRangeIncludeLowerBound | vrRangeNoUpperBound),
               kUpTo = VRRangeInfo(vrRangeIncludeUpperBound | vrRangeNoLowerBound),
               kBefore = vrRangeIncludeLowerBound;
// Other days are counted from these two: kMarch1 + 71 is May 11, as March and April take 61 days
// and 10 more follow May 1; kMarch1 - 19 is February 11, since that February has 29 days.
constexpr DATE kMarch1 = 45352, kJuly11 = 45484;  // of 2024

// The position in this list is the index into a Given, so whatever walks a Given must walk this
// list in step. Chosen values are kept as pointers into it, which hold because the list is
// constant. Some choices differ in case alone, are empty, or hold an apostrophe or a letter
// outside ASCII, to try comparison and quoting.
const std::vector<Parameter> kParameters = {
    {"Country",
     vrStringField,
     vrDiscreteValue,
     false,
     {{"\"Peru\"", "Peru"},
      {"\"peru\"", "peru"},
      {"\"All\"", "All"},
      {"\"\"", ""},
      {"\"O'Hara\"", "O'Hara"},
      {"\"Åland\"", "Åland"}}},
    {"Pattern",
     vrStringField,
     vrDiscreteValue,
     false,
     {{"\"*\"", "*"}, {"\"P*\"", "P*"}, {"\"?o*\"", "?o*"}}},
    {"Least",
     vrNumberField,
     vrDiscreteValue,
     false,
     {{"0", 0}, {"2.5", 2.5}, {"7", 7}, {"40", 40}, {"-1", -1}}},
    {"Price", vrCurrencyField, vrDiscreteValue, false, {{"$0", 0}, {"$33.5", 33.5}, {"$60", 60}}},
    {"All", vrBooleanField, vrDiscreteValue, false, {{"True", true}, {"False", false}}},
    {"Day",
     vrDateField,
     vrDiscreteValue,
     false,
     {{"Date (2024, 3, 1)", on(kMarch1)}, {"Date (2024, 5, 11)", on(kMarch1 + 71)}}},
    {"Moment",
     vrDateTimeField,
     vrDiscreteValue,
     false,
     {{"DateTime (2024, 7, 11, 0, 0, 0)", on(kJuly11)},
      {"DateTime (2024, 7, 11, 12, 0, 0)", on(kJuly11 + 0.5)}}},
    {"Names",
     vrStringField,
     vrDiscreteValue,
     true,
     {{"\"Anna\"", "Anna"}, {"\"bo\"", "bo"}, {"\"Zoë\"", "Zoë"}, {"\"None\"", "None"}}},
    {"Days",
     vrDateField,
     vrRangeValue,
     false,
     {{"Date (2024, 2, 11) to_ Date (2024, 6, 11)", on(kMarch1 - 19), on(kMarch1 + 102), kBefore},
      {"Date (2024, 3, 1) to Date (2024, 3, 31)", on(kMarch1), on(kMarch1 + 30), kBoth},
      {"upFrom Date (2024, 3, 1)", on(kMarch1), on(kMarch1), kFrom},
      {"upTo Date (2024, 3, 11)", on(kMarch1 + 10), on(kMarch1 + 10), kUpTo}}},
    {"Pieces",
     vrNumberField,
     vrDiscreteAndRangeValue,
     true,
     {{"3", 3}, {"8", 8}, {"1 to 4", 1, 4, kBoth}, {"upFrom 9", 9, 9, kFrom}, {"5 to_ 7", 5, 7, kBefore}}},
    {"Patterns",
     vrStringField,
     vrDiscreteValue,
     true,
     {{"\"*\"", "*"}, {"\"P*\"", "P*"}, {"\"*o*\"", "*o*"}, {"\"Åland\"", "Åland"}, {"\"\"", ""}}},
    {"Hour", vrTimeField, vrDiscreteValue, false, {{"Time (0, 0, 0)", on(0)}, {"Time (12, 0, 0)", on(0.5)}}},
    {"Period",
     vrDateTimeField,
     vrRangeValue,
     false,
     {{"DateTime (2024, 7, 10, 12, 0, 0) to DateTime (2024, 7, 11, 12, 0, 0)", on(kJuly11 - 0.5),
       on(kJuly11 + 0.5), kBoth},
      {"DateTime (2024, 7, 10, 0, 0, 0) to_ DateTime (2024, 7, 11, 0, 0, 0)", on(kJuly11 - 1), on(kJuly11),
       kBefore},
      {"upFrom DateTime (2024, 7, 11, 0, 0, 0)", on(kJuly11), on(kJuly11), kFrom},
      {"upTo DateTime (2024, 7, 11, 12, 0, 0)", on(kJuly11 + 0.5), on(kJuly11 + 0.5), kUpTo}}}};

// Where a report has formulas, and what they may say there. A series begins with the first of each.
enum Place { Selection, GroupSelection, Key, Order, Shown, Chosen, Condition, Message, Inner, Link, Hidden };
// Hidden has to remain the last Place, because the number of places, and with it the size of Texts
// and kTexts, is taken from it.
constexpr size_t kPlaces = Hidden + 1;
using Texts = std::array<std::string, kPlaces>;
// The lists stand in the order of Place. A text that compares with a range or multiple-value
// parameter by equality must write "= " with one space before the parameter, as filled searches
// for just that; after ">=" the same search would match too and leave ">in". Texts of one place
// yield one type, for example numbers for Order and strings for Key, so they can be swapped in an
// existing design.
const std::vector<const char*> kTexts[kPlaces] = {
    {"",
     "{?Country} = \"All\" or {sales.country} = {?Country}",
     "{sales.country} like {?Pattern}",
     "{sales.country} = {?Country}",
     "{sales.pieces} > {?Least}",
     "{sales.price} >= {?Price}",
     "{?All} or {sales.paid}",
     "{?All} or {sales.name} = {?Names}",
     "{sales.paid} = {?All}",
     "{sales.day} in {?Day} to {?Day} + 40",
     "{sales.sent} > {?Moment}",
     "{sales.name} = {?Names}",
     "not ({sales.name} in {?Names})",
     "{sales.day} = {?Days}",
     "{sales.sent} in {?Days} or {sales.pieces} = {?Pieces}",
     "{sales.pieces} in {?Pieces}",
     "if {?All} then {sales.pieces} in {?Pieces} else {sales.day} in {?Days}",
     "{@Key} <> \"Bo\"",
     "{@Chosen} = \"yes\"",
     "Month ({sales.day}) = Month ({?Day})",
     "{?Country} = \"All\" or {sales.country} startswith {?Country}",
     "if {?Country} <> \"All\" then {sales.country} = {?Country} else True",
     "({?Country} = \"All\" or {sales.country} = {?Country}) and ({?Least} = 0 or {sales.pieces} > {?Least})",
     "{?Country} = \"\" or {sales.country} like \"*\" + {?Country} + \"*\"",
     "{sales.country} like {?Patterns}",
     "\"*\" in {?Patterns} or {sales.country} in {?Patterns}",
     "{?Patterns} = \"*\" or {sales.country} = {?Patterns}",
     "not ({sales.country} like {?Patterns})",
     "{?Names}[1] = \"None\" or {sales.name} = {?Names}",
     "UpperCase ({sales.country}) = UpperCase ({?Country})",
     "InStr ({sales.country}, {?Country}) > 0",
     "{sales.sent} in {?Period}",
     "{sales.sent} = {?Period} and {sales.day} = {?Days}",
     "not ({sales.sent} in {?Period})",
     "{sales.sent} >= {?Moment} and {sales.sent} < {?Moment} + 1",
     "{sales.sent} in {?Moment} to {?Moment} + 0.5",
     "Date ({sales.sent}) in {?Day} to Date ({?Moment})",
     "Time ({sales.sent}) >= {?Hour}",
     "{sales.day} >= {?Day} or {sales.pieces} * {?Least} > 30",
     "{sales.day} in Minimum ({?Days}) to {?Day}",
     "{sales.pieces} <> {?Least} and {sales.day} <> {?Day}",
     "{sales.pieces} = Count ({?Names}) or {sales.day} < {?Day}"},
    {"", "Sum ({sales.pieces}, {@Key}) > {?Least} * 3", "{?All} or Count ({sales.id}, {@Key}) > 5",
     "GroupName ({@Key}) in {?Names}"},
    {"{sales.name}", "if {?All} then {sales.name} else {sales.country}",
     "if {sales.name} in {?Names} then {sales.name} else \"Others\"", "{sales.country} + {?Country}",
     "if {sales.day} in {?Days} then \"In\" else \"Out\"",
     "if {?Country} = \"All\" then {sales.name} else {sales.country}",
     "if {?Least} > 2 then ToText ({sales.pieces}, 0) else {sales.name}"},
    {"{sales.id} mod 3", "if {?All} then {sales.pieces} else -{sales.pieces}",
     "if {sales.pieces} > {?Least} then 0 else 1"},
    {"\"\"", "{?Country} + \"!\"", "ToText ({sales.pieces} * {?Least}, 1)", "Join ({?Names}, \"+\")",
     "ToText (Minimum ({?Days}))", "ToText ({?Day}) + ToText ({?Moment})",
     "ToText ({?Price}) + ToText ({?All})", "\"From \" + ToText (Minimum ({?Days}), \"yyyy-MM-dd\")",
     "\"To \" + ToText (Maximum ({?Period}))", "ToText (UBound ({?Patterns}), 0) + {?Patterns}[1]",
     "ToText ({?Hour})", "if {sales.sent} in {?Period} then \"*\"",
     "WhilePrintingRecords; NumberVar n; if {sales.price} > {?Price} then n := n + 1; ToText (n, 0)"},
    {"if {sales.pieces} > {?Least} then \"yes\" else \"no\"",
     "if {sales.name} in {?Names} then \"yes\" else \"no\"",
     "if {sales.day} in {?Days} then \"yes\" else \"no\""},
    {"{sales.pieces} > 3", "{sales.pieces} > {?Least}", "{sales.name} in {?Names}",
     "{?All} and {sales.pieces} mod 2 = 0"},
    {"", "\"Dear \" + {?Country}", "ToText ({?Least})"},
    {"", "{sales.pieces} > {?Least}", "{sales.name} in {?Names}", "{sales.pieces} in {?Pieces}",
     "{sales.day} in {?Days}"},
    {"{sales.country}", "{?Country}", "if {?All} then {sales.country} else \"Peru\""},
    {"False", "{sales.pieces} > {?Least}", "{sales.name} in {?Names}", "{?Country} = \"All\"",
     "not ({sales.day} in {?Days})"}};

// Makes the given number of random replacements. The record selection is picked outright one time
// in three and can also come up in the general draw, so it changes far more often than the rest. A
// draw may hit the same place again or the text already there.
void change(Texts& texts, Chance& chance, uint32_t times) {
  for (; times; --times) {
    const uint32_t place = chance.oneIn(3) ? uint32_t(Selection) : chance.below(kPlaces);
    texts[place] = kTexts[place][chance.below(kTexts[place].size())];
  }
}

// The choices for each parameter. Without one it is null.
using Given = std::vector<std::vector<const Choice*>>;

// The result has at least one choice, because the loop body runs before its condition is tested; a
// missing value arises only where varySome clears a list. The order of the choices is random too,
// which matters to texts such as {?Names}[1].
std::vector<const Choice*> choose(const Parameter& parameter, Chance& chance) {
  std::vector<const Choice*> chosen;
  do {
    const Choice* next = &parameter.choices[chance.below(parameter.choices.size())];
    // Choices are compared by address, so one can't be listed twice. A repeated draw adds nothing
    // but still goes on to the next toss, so the list can't outgrow the parameter's choices.
    if (!std::ranges::count(chosen, next)) chosen.push_back(next);
  } while (parameter.takesSeveral && chance.oneIn(2));
  return chosen;
}

// The formula with the values in their places.
std::string filled(std::string formula, const Given& given) {
  for (size_t i = 0; i < kParameters.size(); ++i) {
    // The closing brace is part of the search text, so that {?Day} doesn't match the start of
    // {?Days}, nor {?Pattern} that of {?Patterns}.
    const std::string name = "{?" + std::string(kParameters[i].name) + "}";
    std::string values;
    for (const Choice* choice : given[i]) values += (values.empty() ? "" : ", ") + std::string(choice->text);
    if (!kParameters[i].isSingle()) {
      // For Pieces with the choices 3 and 1 to 4 this gives [3, 1 to 4].
      values = "[" + values + "]";
      // Equality with such a parameter means membership, which a constant array needs "in" for.
      // Thus {sales.pieces} = {?Pieces} first becomes {sales.pieces} in {?Pieces} and then
      // {sales.pieces} in [3, 1 to 4]. This must come before the names are replaced, since it
      // finds its place by the name.
      for (size_t at; (at = formula.find("= " + name)) != formula.npos;) formula.replace(at, 1, "in");
    }
    // The loop ends because no choice's text contains a parameter's name in braces.
    for (size_t at; (at = formula.find(name)) != formula.npos;) formula.replace(at, name.size(), values);
  }
  return formula;
}

// Also used by makeAnew, so a parameter that was deleted comes back with the same type, kind and
// number of values.
void addParameter(const Report& report, const Parameter& parameter) {
  const client::ParameterFieldDefinition added = report.ParameterFields().Add(parameter.name, parameter.type);
  added.setEnableMultipleValues(parameter.takesSeveral);
  added.setDiscreteOrRangeKind(parameter.kind);
}
void addParameters(const Report& report) {
  for (const Parameter& parameter : kParameters) addParameter(report, parameter);
}

// Sets the report's current values by parameter name, so it works whatever order the report keeps
// its parameters in. It needs a field under each name of kParameters, which is why rename restores
// the name before anything is given again.
void give(const Report& report, const Given& given) {
  for (size_t i = 0; i < kParameters.size(); ++i) {
    const client::ParameterFieldDefinition field =
        report.ParameterFields().GetItemByName(kParameters[i].name);
    // Adding doesn't replace, so the former values go first. A parameter without choices is left
    // with none, which is how it becomes null.
    field.ClearCurrentValueAndRange();
    for (const Choice* choice : given[i])
      if (choice->range)
        field.AddCurrentRange(choice->from, choice->to, *choice->range);
      else
        field.AddCurrentValue(choice->from);
  }
}

// The same values as give would set, but as an object handed to a page source, so that two viewers
// of one report can start with different ones.
client::ParameterValueInfos infosOf(const Given& given) {
  const auto infos = client::ParameterValueInfos::create();
  for (size_t i = 0; i < kParameters.size(); ++i) {
    const auto values = client::ParameterValues::create();
    for (const Choice* choice : given[i]) {
      const auto value = client::ParameterValue::create();
      value.setStartValue(choice->from);
      // A discrete value has just its start value; the end and the bounds are set for ranges
      // alone.
      if (choice->range) {
        value.setEndValue(choice->to);
        value.setRangeValue(true);
        value.setRangeInfo(*choice->range);
      }
      values.Add(value);
    }
    const auto info = client::ParameterValueInfo::create();
    info.setParameterName(kParameters[i].name);
    info.setParameterValues(values);
    infos.Add(info);
  }
  return infos;
}

// Which parts a random report has. Some flags count only together with another: showsGroupsOnly,
// groupsByFormula and ranks need isGrouped, while inDetails, links and fills need subreport.
struct Shape {
  bool isGrouped, showsGroupsOnly, groupsByFormula, ranks, sorts, runs, alerts, crossTab, subreport,
      inDetails;
  bool links;  // The subreport follows a formula; else the report's parameters fill its own, or nothing does.
  // Has no effect when links is set: the subreport's parameters then get their values directly
  // from giveAll.
  bool fills;
  bool helps;  // The server does what it can.

  static Shape any(Chance& chance) {
    const auto maybe = [&](uint32_t times) {
      return chance.oneIn(times);
    };
    // The values go to the fields by position, so a field that is moved or inserted above silently
    // takes another one's odds. Braces evaluate from left to right, so a seed leads to the same
    // shape each time.
    return {maybe(2), maybe(2), maybe(2), maybe(5), maybe(3), maybe(3), maybe(4),
            maybe(4), maybe(3), maybe(3), maybe(3), maybe(2), !maybe(4)};
  }
};

// Takes the first subreport it meets, which is enough because design adds at most one. Without one
// it returns an empty object, so callers look at shape.subreport before they open the result.
client::SubreportObject subreportIn(const Report& report) {
  for (const client::Section& section : report.Sections())
    for (const client::Object& object : section.ReportObjects())
      if (const auto shown = object.as<client::SubreportObject>()) return shown;
  return {};
}

// Puts the texts into a report whose parts exist already. design ends with it and edit calls it
// again on the living report, so it has to replace what an earlier call wrote and not add to it.
void write(const Report& report, const Shape& shape, const Texts& texts) {
  for (const auto& [name, place] :
       {std::pair{"Key", Key}, {"Order", Order}, {"Shown", Shown}, {"Chosen", Chosen}, {"Link", Link}})
    report.FormulaFields().GetItemByName(name).setText(texts[place]);
  report.setRecordSelectionFormula(texts[Selection]);
  decideByFormula(*documentOf(report.get()).GetReportDefinition()->GetSection(AreaKind::Detail),
                  SectionOption::Suppress, texts[Hidden].c_str());
  // The group selection texts refer to groups by {@Key}, so they fit only a report that is grouped
  // by that formula.
  if (shape.isGrouped && shape.groupsByFormula) report.setGroupSelectionFormula(texts[GroupSelection]);
  if (shape.runs) report.RunningTotalFields()[1].setEvaluateConditionFormula(texts[Condition]);
  if (shape.alerts) {
    report.ReportAlerts()[1].setConditionFormula(texts[Condition]);
    report.ReportAlerts()[1].setMessageFormula(texts[Message]);
  }
  if (!shape.subreport) return;
  const Report inner = subreportIn(report).OpenSubreport();
  std::string selection = texts[Inner];
  if (shape.links) {  // It has written its own part.
    // With a link the selection starts with the part made for the link, and the text from an
    // earlier call may follow it. Cutting at " and (" keeps the first part: from L and (X) with
    // the new text Y comes L and (Y), and with an empty text just L. If nothing was added yet,
    // find gives npos and the whole string is kept.
    const std::string now = inner.RecordSelectionFormula();
    selection = now.substr(0, now.find(" and (")) + (selection.empty() ? "" : " and (" + selection + ")");
  }
  inner.setRecordSelectionFormula(selection);
}

// Builds the report from nothing. The living report and the ones it is compared with both come
// from here, so they differ only in shape flags, texts and values, and in what has happened to the
// living one since.
Report design(const client::Application& application, const SampleDatabase& shop, const Shape& shape,
              const Texts& texts) {
  const Report report = newReport(application, "Values");
  addSales(report, shop);
  report.setDisplayProgressDialog(false);
  addParameters(report);
  // These texts are placeholders that let fields, groups, links and the cross-tab refer to the
  // formulas before write gives them their real texts. Order is made apart with a number, as its
  // texts yield numbers and those of the other four yield strings.
  for (const char* name : {"Key", "Shown", "Chosen", "Link"})
    report.FormulaFields().Add(name, "{sales.name}");
  report.FormulaFields().Add("Order", "{sales.id}");
  const auto column = [&](const char* name) -> client::Object {
    return report.Database().Tables()[1].Fields().GetItemByName(name);
  };
  const client::Section details = band(report, "D", kLine);
  details.AddFieldObject("{sales.id}", 0, 0);
  details.AddFieldObject("{@Shown}", 2000, 0).setWidth(5000);
  // These fields show parameters themselves and not formulas, so no constant can stand in for
  // them. The report with constants therefore needs the values as well. A step of 1500 and a width
  // of 1400 leave a gap of 100 between them.
  for (int32_t left = 0; const char* shown : {"{?Country}", "{?Least}", "{?Day}", "{?Names}", "{?Period}"})
    band(report, "RH", kLine).AddFieldObject(shown, std::exchange(left, left + 1500), 0).setWidth(1400);
  if (shape.isGrouped) {
    report.AddGroup(0, shape.groupsByFormula ? report.FormulaFields().GetItemByName("Key") : column("name"),
                    vrGCAnyValue, vrAscendingOrder);
    band(report, "GH1", kLine).AddFieldObject(report.GroupNameFields()[1], 0, 0);
    band(report, "GF1", kLine).AddSummaryFieldObject("{sales.pieces}", vrSTSum, 0, 0);
    // With the details hidden, their records appear after drilling into a group, which
    // pagesOfFirstGroup does.
    report.Areas()["D"].setHideForDrillDown(shape.showsGroupsOnly);
    if (shape.ranks) report.Areas()["GH1"].setTopOrBottomNGroupSortOrder(vrTopNGroups);
  }
  if (shape.sorts)
    report.RecordSortFields().Add(report.FormulaFields().GetItemByName("Order"), vrAscendingOrder);
  // Comes after Order, which leaves many ties: {sales.id} mod 3 has just a few values. Without id
  // the records within a tie could come in a different order in the two reports.
  report.RecordSortFields().Add(column("id"), vrAscendingOrder);
  if (shape.runs) {
    const client::RunningTotalFieldDefinition total = report.RunningTotalFields().Add("Run");
    total.SetSummarizedField("{sales.pieces}");
    total.setSummaryType(vrSTSum);
    details.AddFieldObject("{#Run}", 8000, 0);
  }
  if (shape.alerts) {
    // The condition and the message are placeholders too, which write replaces. The name counts,
    // as the formula below asks for the alert by it.
    report.ReportAlerts().Add("Dear", "Dear!", true, "{sales.pieces} > 14");
    report.FormulaFields().Add("Alert", "if IsAlertTriggered (\"Dear\") then AlertMessage (\"Dear\")");
    details.AddFieldObject("{@Alert}", 9000, 0);
  }
  band(report, "RF", kLine).AddSummaryFieldObject("{sales.pieces}", vrSTSum, 0, 0);
  if (shape.crossTab) {
    const client::CrossTabObject table = report.Areas()["RF"].Sections().Add().AddCrossTabObject(0, 0);
    table.RowGroups().Add("{@Chosen}");
    table.SummaryFields().Add("{sales.pieces}");
  }
  if (shape.subreport) {
    const client::SubreportObject shown =
        report.Areas()[shape.inDetails ? "D" : "RH"].Sections().Add().AddSubreportObject("Inner", 0, 0);
    // The subreport has its own set of parameters under the same names as the outer report's, so
    // the same texts work in both.
    const Report inner = shown.OpenSubreport();
    addSales(inner, shop);
    addParameters(inner);
    band(inner, "D", kLine).AddFieldObject("{sales.id}", 0, 0);
    inner.RecordSortFields().Add(inner.Database().Tables()[1].Fields().GetItemByName("id"), vrAscendingOrder);
    if (shape.links) shown.Links().Add("{@Link}", "{sales.country}");
    // When fills is set without links, each outer parameter is linked to the inner one of the same
    // name. Otherwise the inner ones have no source of their own, and giveAll sets them.
    for (const Parameter& parameter : kParameters) {
      const std::string name = "{?" + std::string(parameter.name) + "}";
      if (shape.fills && !shape.links) shown.Links().Add(name, name);
    }
  }
  // fresh turns this off for its report, so when shape.helps is set the comparison also shows that
  // work left to the server gives the same pages.
  documentOf(report.get()).GetReportDefinition()->GetDatabaseDefinition().options().useIndexForSpeed =
      shape.helps;
  report.setPerformGroupingOnServer(shape.helps);
  // Has to be last: it looks up the formula fields, the running total, the alert and the subreport
  // made above.
  write(report, shape, texts);
  return report;
}

std::string pagesOf(const Report& report, const Value& values = {}) {
  client::PageSource source(report.get(), values);
  return wordsOnPages(source);
}
// Drills into the first group of the tree. A report without groups gives an empty string, so two
// such reports compare equal.
std::string pagesOfFirstGroup(const Report& report) {
  client::PageSource source(report.get());
  const GroupTree tree = source.GetGroupTree({});
  return tree.groups.empty() ? "" : wordsOnPages(source, {pathText(tree.groups[0].path)});
}

// Keeps one report alive through random changes of values, formulas, names and files, and after
// each step compares it with a newly designed one that has no past. A difference means that the
// living report has kept something it should have dropped or worked out again.
class Series {
 public:
  // The random draws run in a fixed order, first the members in the order of their declaration and
  // then this body, so a seed repeats the whole series.
  Series(const client::Application& application, const SampleDatabase& shop, uint32_t seed)
      : application_(application), shop_(shop), chance_(seed), mayLackValues_(chance_.oneIn(4)) {
    for (size_t place = 0; place < kPlaces; ++place) texts_[place] = kTexts[place][0];
    change(texts_, chance_, 6);
    for (const Parameter& parameter : kParameters) given_.push_back(choose(parameter, chance_));
    shown_ = design(application_, shop_, shape_, texts_);
    giveAll();
  }

  void run() {
    for (int step = 0; step < 6; ++step) {
      CAPTURE(steps_);
      CAPTURE(texts_[Selection]);
      // Designed anew in each step from the current texts and values, so nothing from earlier
      // steps can be in it.
      const Report plain = fresh(given_);
      if (chance_.oneIn(3)) CHECK(exported(shown_) == exported(plain));
      CHECK(pagesOf(shown_) == pagesOf(plain));
      CHECK(pagesOfFirstGroup(shown_) == pagesOfFirstGroup(plain));
      // Needs a value for each parameter, because its two comparisons rely on constants.
      if (!shape_.subreport && !mayLackValues_ && chance_.oneIn(3)) showToTwo();
      // 0 changes the values, 1 the values and then the formulas, 2 the formulas alone, and 3 the
      // formulas and then the values.
      const uint32_t what = chance_.below(4);  // Values come before a change of the design or after it.
      if (what < 2) vary();
      if (what > 0) edit();
      if (what == 3) vary();
      // Reads one page and drops the viewer, so that the next changes meet a report that was shown
      // only in part.
      if (chance_.oneIn(4)) static_cast<void>(client::PageSource(shown_.get()).GetPage({}, 1));
      if (chance_.oneIn(4)) rename();
      if (chance_.oneIn(4)) makeAnew();
      if (chance_.oneIn(3)) reopen();
    }
  }

 private:
  std::string exported(const Report& report) const {
    // Both reports of a comparison use this path in turn. That works because the content is read
    // back before the next export starts.
    const std::string path = folder_ / "exported";
    exportTo(report, vrEFTCommaSeparatedValues, path);
    return readFile(path);
  }

  void giveAll() const {
    // Set again on each call, since reopen may have put another report object into shown_.
    if (mayLackValues_) shown_.setEnableParameterPrompting(false);
    giveAll(shown_);
  }
  // The subreport gets values of its own unless links from the outer parameters fill it.
  void giveAll(const Report& report) const {
    give(report, given_);
    if (shape_.subreport && (shape_.links || !shape_.fills))
      give(subreportIn(report).OpenSubreport(), given_);
  }

  // The same report with constants. No constant is null, so the values stay where one may be.
  Report fresh(const Given& given) const {
    Shape alone = shape_;
    // The comparison report leaves the work to the engine, whatever the living one does.
    alone.helps = false;
    // This branch takes its values from given_ and not from the argument, so a caller with other
    // values, such as showToTwo, may come here only when no value can be missing.
    if (mayLackValues_) {
      const Report report = design(application_, shop_, alone, texts_);
      report.setEnableParameterPrompting(false);
      giveAll(report);
      return report;
    }
    // The inner formulas hold constants as well, so the subreport has no need of linked
    // parameters.
    alone.fills = false;
    Texts constant;
    std::ranges::transform(texts_, constant.begin(),
                           [&](const std::string& text) { return filled(text, given); });
    const Report report = design(application_, shop_, alone, constant);
    give(report, given);  // for those that it shows
    return report;
  }

  // Makes one to five draws. The same parameter may come up twice and may get the choices it
  // already had, so a change isn't certain.
  void varySome(Given& given) {
    for (uint32_t left = 1 + chance_.below(5); left; --left) {
      const uint32_t which = chance_.below(given.size());
      given[which] = choose(kParameters[which], chance_);
      if (mayLackValues_ && chance_.oneIn(3)) given[which].clear();
    }
  }
  void vary() {
    // Stored before the draw below, so going back may also pick the present values and change
    // nothing. Returning to older ones tries whether results kept for them are still right.
    former_.push_back(given_);
    if (chance_.oneIn(3))
      given_ = former_[chance_.below(former_.size())];
    else
      varySome(given_);
    giveAll();
    steps_ += "values; ";
  }

  void edit() {
    // Changes texts_ first, so that the next fresh report is designed with the same formulas that
    // write puts into the living one.
    change(texts_, chance_, 1 + chance_.below(3));
    if (std::exchange(isOpened_, false)) {  // Such a report would choose among its records.
      shown_.DiscardSavedData();
      giveAll();
      hasRecords_ = false;
    }
    write(shown_, shape_, texts_);
    steps_ += "formulas; ";
  }

  // The formulas follow the name, and the value stays.
  void rename() {
    const std::string name = kParameters[chance_.below(kParameters.size())].name,
                      other = chance_.oneIn(2) ? "Other " + name : "A";
    RDReportDocument& document = documentOf(shown_.get());
    steps_ += name + " renamed; ";
    must(document.SubmitCommand(std::make_unique<RenameParameterCommand>(document, name, other)));
    // The report to compare with keeps the old name; a name alone must make no difference to the
    // pages.
    if (chance_.oneIn(2)) CHECK(pagesOf(shown_) == pagesOf(fresh(given_)));
    must(document.SubmitCommand(std::make_unique<RenameParameterCommand>(document, other, name)));
  }

  // Those that nothing uses are deleted and made again in another order.
  void makeAnew() {
    const RDFieldManager& fields = documentOf(shown_.get()).GetReportDefinition()->GetFieldManager();
    // Collected before anything is deleted. The pointers lead into kParameters and not to the
    // report's fields, so they stay valid after the deletion.
    std::vector<const Parameter*> unused;
    for (const Parameter& parameter : kParameters)
      if (!fields.FindParameterFieldByName(parameter.name)->IsUsed()) unused.push_back(&parameter);
    for (const Parameter* parameter : unused) shown_.ParameterFields().Delete(parameter->name);
    for (const Parameter* parameter : unused | std::views::reverse) addParameter(shown_, *parameter);
    // The parameters made anew have no values yet.
    giveAll();
    steps_ += "parameters anew; ";
  }

  // Each viewer keeps its own values while another one reads.
  void showToTwo() {
    Given other = given_;
    varySome(other);
    // Two viewers of the same report, opened with different values before either has read a page.
    client::PageSource one(shown_.get(), infosOf(other)), two(shown_.get(), infosOf(given_));
    // The reads are interleaved on purpose: one starts, two reads everything, one reads
    // everything, and two reads again. If they shared values or records, one of the three checks
    // would see the other's pages.
    one.GetPage({}, 1);
    const std::string pages = wordsOnPages(two);
    CHECK(wordsOnPages(one) == pagesOf(fresh(other)));
    CHECK(pages == pagesOf(fresh(given_)));
    CHECK(wordsOnPages(two) == pages);
    giveAll();  // The last viewer's values are the report's.
  }

  void reopen() {
    const bool withData = !chance_.oneIn(3);
    steps_ += withData ? "opened with data; " : "opened; ";
    documentOf(shown_.get()).SetSaveDataWithReport(withData);
    // The expected pages come from a fresh report while the table is still there, as it is out of
    // reach during the check below.
    const std::string path = folder_ / ("kept" + std::to_string(former_.size()) + ".rpt"),
                      pages = pagesOf(fresh(given_));
    shown_.Save(path);
    shown_ = {};  // It holds the file.
    shown_ = application_.OpenReport(path);
    shown_.setDisplayProgressDialog(false);
    giveAll();
    isOpened_ = withData;
    // The check below makes sense only if the file was saved with data, the saved report had
    // records, and the table can be renamed here. The exchange sets the flag again because the
    // next step shows the report and so reads records.
    if (!withData || !std::exchange(hasRecords_, true) || !shop_.isSqlite()) return;
    CAPTURE(steps_);
    // With the table out of the way, the pages can come only from the records in the file.
    shop_.execute("ALTER TABLE sales RENAME TO away");
    // A failure is caught as text, so the table gets its name back in any case; later steps need
    // it. The text is checked after that.
    const std::string failure = failureOf([&] { CHECK(pagesOf(shown_) == pages); });
    shop_.execute("ALTER TABLE away RENAME TO sales");
    CHECK(failure == "");
  }

  // Both are references, so the application and the database must outlive the series.
  const client::Application& application_;
  const SampleDatabase& shop_;
  // On Linux this folder lies in memory, which keeps the many saves and exports off the disk.
  const TestFolder folder_{"/dev/shm"};
  Chance chance_;
  const bool mayLackValues_;
  // Draws from chance_, so it must be declared after it. Moving a member that draws changes what
  // each seed stands for.
  const Shape shape_ = Shape::any(chance_);
  Texts texts_;
  Given given_;
  std::vector<Given> former_;
  // Declared after folder_ and therefore destroyed before it, so the report lets go of its file
  // first.
  Report shown_;
  bool isOpened_ = false;   // with its data
  bool hasRecords_ = true;  // Else a save has none to keep.
  // The history so far, which a failed check prints along with the selection.
  std::string steps_;
};

}  // namespace given_values
}  // namespace

TEST_CASE("A report shows for any values of its parameters what it shows with these as constants") {
  const ShopOnBothServers shop;
  forEachSeed(seedsUpTo(5), [&](uint32_t seed) {
    // An exception from a series becomes a text that is compared with the empty one, so a failure
    // is reported with its message.
    CHECK(failureOf([&] { given_values::Series(shop.application, shop.forSeed(seed), seed).run(); }) == "");
  });
}

TEST_CASE("A file has the records for a value that was given before the selection came to use it") {
  // A database of its own, since the test drops the table at the end.
  const SampleDatabase shop(BackEnd::Sqlite, randomShop(BackEnd::Sqlite));
  const client::Application application = client::Application::create();
  const TestFolder folder;
  const Report report = newReport(application, "Pieces");
  addSales(report, shop);
  report.setDisplayProgressDialog(false);
  band(report, "D", kLine).AddFieldObject("{sales.id}", 0, 0);
  for (const char* name : {"Least", "Most"})
    report.ParameterFields().Add(name, vrNumberField).SetCurrentValue(3);
  report.setRecordSelectionFormula("{sales.pieces} >= {?Least}");
  // Reads the records for {sales.pieces} >= 3. These lack those with 1 or 2 pieces, which the
  // later selection lets through.
  given_values::pagesOf(report);
  // Nothing uses Most at this point, so the new value alone gives no reason to read again. Its use
  // in the selection on the next line does.
  report.ParameterFields().GetItemByName("Most").SetCurrentValue(5);
  report.setRecordSelectionFormula("{sales.pieces} <= {?Most}");  // The other one is no longer in use.
  documentOf(report.get()).SetSaveDataWithReport(true);
  // Saved before the report is shown with the new selection, so the save itself has to provide the
  // records for {sales.pieces} <= 5 and not keep the earlier ones.
  report.Save(folder / "kept.rpt");
  const std::string pages = given_values::pagesOf(report);
  const Report opened = application.OpenReport(folder / "kept.rpt");
  opened.setDisplayProgressDialog(false);
  opened.ParameterFields().GetItemByName("Most").SetCurrentValue(5);
  // From here on the opened report has just the records in its file, so equal pages prove that
  // they were the right ones.
  shop.execute("DROP TABLE sales");
  CHECK(given_values::pagesOf(opened) == pages);
}
