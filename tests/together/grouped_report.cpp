/*
 * Builds a random report with one to three groups over the sales tables, from nothing but a seed.
 * A Designer first adds fields, formulas and a selection, then the groups, then totals for the
 * whole report and for each group, and last a random choice of extras from a table of member
 * functions. The groups are noted in lists of names that the later steps read to write formulas,
 * so no total can be made before the groups are. Since the draws come from one sequence, adding,
 * dropping or moving a draw changes what later ones give for the same seed. A separate function
 * tells from a report's data sources whether the server formed its groups.
 */
#include "grouped_report.h"

#include "client/Area.h"
#include "client/Areas.h"
#include "client/FieldDefinition.h"
#include "client/GraphObject.h"
#include "client/ObjectSummaryFieldDefinitions.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/ReportAlerts.h"
#include "client/ReportObjects.h"
#include "client/RunningTotalFieldDefinition.h"
#include "client/RunningTotalFieldDefinitions.h"
#include "client/SQLExpressionFieldDefinitions.h"
#include "client/Section.h"
#include "client/SubreportLinks.h"
#include "client/SubreportObject.h"
#include "client/SummaryFieldDefinition.h"
#include "orders/report_parts.h"
#include "random_changes.h"
#include "random_looks.h"
#include "random_parts.h"
#include "random_selection.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/sources/data_source_manager.h"
#include "support/folder.h"
#include "support/hosted_report.h"

namespace vr {
namespace grouped_report {

using namespace client;

// A field to group by, in the forms that AddGroup and a formula need. The period is the text that
// follows the field in a total: with ", \"weekly\"" it becomes Sum ({sales.price}, {sales.day},
// "weekly").
struct GroupField {
  const char* name;
  VRGroupCondition condition = vrGCAnyValue;
  const char* period = "";  // as totals name it
  // Whether all records of a group have the same value.
  bool isExact() const { return condition == vrGCAnyValue || condition == vrGCBySecond || !*period; }
};
// Fields listed twice are drawn twice as often. The {%...} and {odd...} ones exist only after
// addOddities().
constexpr GroupField kFields[] = {{"{sales.country}"},
                                  {"{sales.country}"},
                                  {"{sales.name}"},
                                  {"{sales.name}"},
                                  {"{sales.pieces}"},
                                  {"{sales.price}"},
                                  {"{sales.stock}"},
                                  {"{people.born}"},
                                  {"{%Rest}"},
                                  {"{%Initial}"},
                                  {"{odd.word}"},
                                  {"{odd.word}"},
                                  {"{odd.code}"},
                                  {"{odd.size}"},
                                  {"{odd.big}"},
                                  {"{odd.at}", vrGCBySecond, ", \"by second\""},
                                  {"{odd.at}", vrGCByHour, ", \"by hour\""},
                                  {"{odd.moment}", vrGCBySecond, ", \"by second\""},
                                  {"{odd.moment}", vrGCByMinute, ", \"by minute\""},
                                  {"{odd.moment}", vrGCWeekly, ", \"weekly\""},
                                  {"{sales.day}", vrGCDaily},
                                  {"{sales.day}", vrGCWeekly, ", \"weekly\""},
                                  {"{sales.day}", vrGCMonthly, ", \"monthly\""},
                                  {"{sales.due}", vrGCSemimonthly, ", \"semimonthly\""},
                                  {"{sales.due}", vrGCDaily},
                                  {"{sales.sent}", vrGCDaily, ", \"daily\""},
                                  {"{sales.sent}", vrGCByHour, ", \"by hour\""},
                                  {"{sales.sent}", vrGCByAMPM, ", \"by AMPM\""},
                                  {"{sales.id}"}};
// These all records tell only.
constexpr GroupField kOtherFields[] = {{"{sales.paid}"}, {"{@Even}"}, {"{@Letters}"}};

constexpr const char* kMoments[] = {"{sales.due}", "{sales.sent}", "{people.born}", "{odd.at}",
                                    "{odd.moment}"};
constexpr const char *kNumbers[] = {"{sales.price}", "{sales.pieces}", "{sales.stock}", "{sales.id}",
                                    "{odd.size}",    "{odd.big}",      "{odd.cost}",    "{%Twice}"},
                     *kOthers[] = {"{sales.name}", "{odd.word}", "{odd.code}", "{%Initial}", "{odd.at}"};
// The sum must stay first: showTotals() skips it by its position when it totals moments, which
// cannot be added up.
constexpr VRSummaryType kTotals[] = {vrSTSum, vrSTMaximum, vrSTMinimum, vrSTCount};

// Meant for one call of design() on one report. It keeps references to the report and the shop, so
// both must outlive it.
class Designer {
 public:
  Designer(const Report& report, const SampleDatabase& shop, uint32_t seed)
      : report_(report), shop_(shop), chance_(seed), seed_(seed) {}

  // The order of the steps matters. group() looks up fields, expressions and formulas by name, so
  // they are added before it; totals and extras need at least one group, as anyLevel() would
  // otherwise draw from nothing.
  void design() {
    addOddities();
    if (chance_.oneIn(3)) report_.setCaseInsensitiveSQLData(false);
    formula("Letters", "Length ({sales.name})");
    formula("Even", "{sales.pieces} mod 2 = 0");
    if (chance_.oneIn(2)) selectRandomly(report_, chance_, 0);
    // The number of groups is drawn once, in the loop's first part: 1 to 3.
    for (size_t level = 0, last = 1 + chance_.below(3); level < last; ++level) group();
    // IDs settle the order of the records within a group, where the group's own field leaves it
    // open.
    report_.RecordSortFields().Add(fieldNamed("{sales.id}"), vrAscendingOrder);
    showDetails();
    // Level 0 stands for the whole report, so the loop runs once more than there are groups.
    for (size_t level = 0; level <= conditions_.size(); ++level) showTotals(level);
    for (const auto& [times, add] : kParts)
      if (chance_.oneIn(times)) (this->*add)();
    // Depends on the seed and not on a draw, so it leaves the sequence alone. It stands behind the
    // extras because it changes the fields that are there by then.
    if (seed_ % 3 == 0) showOneSymbol();
    // The detail lines are designed in every report but hidden in about 29 of 30.
    report_.Areas()["D"].setHideForDrillDown(!chance_.oneIn(30));
    if (chance_.oneIn(40)) report_.setEnableSelectDistinctRecords(true);
  }

 private:
  struct Part {
    uint32_t times;  // one in so many reports has it
    void (Designer::*add)();
  };
  static const Part kParts[23];

  // Texts, numbers and times that a server may take for others than a report. A few sales have none.
  void addOddities() {
    addTable(report_, shop_, "odd");
    // Fetched after the table is added, as it is the third: sales is 1, people 2 and odd 3.
    // fieldNamed() counts on the same numbers.
    const DatabaseTables tables = report_.Database().Tables();
    // The outer join keeps sales that have no row in "odd"; their fields from it are null.
    report_.Database().Links().Add(tables[1], tables[3], "{sales.id}", "{odd.id}", vrJTLeftOuter,
                                   vrLTLookupParallel, false, -1);
    for (const auto& [name, text] : {std::pair{"Twice", "sales.pieces * 2"},
                                     {"Rest", "sales.id % 4"},
                                     {"Initial", "substr(sales.name, 1, 1)"}})
      report_.SQLExpressionFields().Add(name, text);
  }

  void group() {
    const GroupField& field = chance_.oneIn(80) ? chance_.any(kOtherFields) : chance_.any(kFields);
    // The position counts from 0, so the number of groups so far puts the new one innermost.
    report_.AddGroup(int16_t(conditions_.size()), fieldNamed(field.name), field.condition,
                     chance_.oneIn(3) ? vrDescendingOrder : vrAscendingOrder);
    names_.push_back(field.name);
    conditions_.push_back(field.name + std::string(field.period));
    // names_ and conditions_ grow together, so that entry level - 1 of both belongs to a group's
    // level. This list skips groups and must not be read by level.
    if (field.isExact()) exactNames_.push_back(field.name);
  }

  void showDetails() {
    const Section details = band(report_, "D", kLine);
    // No decimals and no thousands separator, so that sale 1234 shows as "#1234".
    show(details, formula("Id", "\"#\" + ToText ({sales.id}, 0, \"\")"), 0);
    show(details, chance_.any(kNumbers), 1);
    show(details, chance_.any(kOthers), 2);
  }

  // Writes a total as a formula would: level 0 gives "Sum ({sales.pieces})", level 2 adds
  // conditions_[1] as the group. Levels beyond the number of groups would read past the list.
  std::string totalOf(size_t level) {
    constexpr const char* kCalls[] = {"Sum", "Maximum", "Minimum", "Count"};
    return std::string(chance_.any(kCalls)) + " (" + chance_.any(kNumbers) +
           (level ? ", " + conditions_[level - 1] + ")" : ")");
  }
  // Mostly a field that is equal throughout its group, so that it does not matter which record
  // supplies it. One time in 15 it may be another, such as a day grouped by month, whose value
  // depends on the record.
  std::string anyGroupField() {
    const std::vector<std::string>& fields = chance_.oneIn(15) ? names_ : exactNames_;
    return fields.empty() ? "{sales.id}" : fields[chance_.below(fields.size())];
  }
  // From 1 to the number of groups, of which there must be at least one.
  size_t anyLevel() { return 1 + chance_.below(conditions_.size()); }

  // Fills a group's header and footer, or for level 0 the report footer, which has no group name
  // to show.
  void showTotals(size_t level) {
    const std::string number = std::to_string(level);
    if (level)
      show(band(report_, ("GH" + number).c_str(), kLine), report_.GroupNameFields()[int32_t(level)], 0);
    // The area's name is a temporary string that lives to the end of this statement, so its
    // pointer must not be kept for later ones.
    const Section footer = band(report_, level ? ("GF" + number).c_str() : "RF", kLine);
    footer.AddTextObject("Of " + number, 0, 0);
    for (int32_t place = 1; place < 3; ++place)
      if (!chance_.oneIn(3)) total(footer, chance_.any(kNumbers), chance_.any(kTotals), place);
    // Of texts that differ only in letter case, any may be the greatest.
    const bool ranksTexts = !report_.CaseInsensitiveSQLData() && chance_.oneIn(3);
    if (chance_.oneIn(5)) total(footer, chance_.any(kOthers), ranksTexts ? vrSTMaximum : vrSTCount, 3);
    // The index runs from 1 to 3: maximum, minimum or count.
    if (chance_.oneIn(5)) total(footer, chance_.any(kMoments), kTotals[1 + chance_.below(3)], 4);
  }

  // ---- What else a report may have

  Section lineOf(const std::string& area) const {
    // Adds a section to the area instead of using one that is there, so extras do not land on top
    // of the fields that showTotals() has placed.
    const Section line = report_.Areas()[area].Sections().Add();
    line.setHeight(kLine);
    return line;
  }
  Section anyLine() { return lineOf((chance_.oneIn(2) ? "GH" : "GF") + std::to_string(anyLevel())); }

  void showFormulas() {
    const std::string one = totalOf(chance_.below(conditions_.size() + 1)), other = totalOf(anyLevel()),
                      field = anyGroupField();
    // The second formula tests its divisor before it divides. The last one adds up a total each
    // time it is printed, so it depends on how often and in what order its line is printed.
    const std::string formulas[] = {one + " + " + other,
                                    "if " + one + " = 0 then 0 else " + other + " / " + one,
                                    "if IsNull (" + field + ") then \"none\" else ToText (" + one + ")",
                                    "GroupName (" + conditions_[anyLevel() - 1] + ")",
                                    "WhilePrintingRecords; NumberVar all := all + " + one + "; all"};
    const Section line = anyLine();
    // Both places may draw the same text, so the formulas are told apart by their names, "Told 0"
    // and "Told 1".
    for (int32_t place = 0; place < 2; ++place)
      show(line, formula("Told " + std::to_string(place), chance_.any(formulas)), place);
  }
  void showGroupField() { show(anyLine(), anyGroupField(), 1); }
  void showInPageHeader() {
    const Section header = band(report_, "PH", kLine);
    show(header, report_.GroupNameFields()[int32_t(anyLevel())], 0);
    if (chance_.oneIn(2)) show(header, formula("At top", totalOf(anyLevel())), 1);
  }
  void countPages() {
    styled(band(report_, "PF", kLine).AddSpecialVarFieldObject(vrSVTPageNofM, 0, 0), 3000, kPlain);
  }
  void showShare() {
    const size_t level = anyLevel();
    // The last argument is the level next further out, whose total the share refers to: 1 for a
    // group at level 2, and 0 for the outermost group.
    total(lineOf("GF" + std::to_string(level)), "Sum ({sales.pieces})", vrSTDPercentage, 0,
          int32_t(level) - 1);
  }
  void totalInside() {
    show(lineOf("D"), formula("Around", totalOf(chance_.below(conditions_.size() + 1))), 0);
  }
  void showOtherTotal() {
    constexpr VRSummaryType kOtherTotals[] = {vrSTAverage, vrSTDistinctCount, vrSTPopVariance, vrSTDMedian};
    total(anyLine(), chance_.any(kNumbers), chance_.any(kOtherTotals), 0);
  }
  void totalFormula() { total(anyLine(), "{@Letters}", vrSTSum, 0); }
  void showPlace() {
    constexpr const char* kPlaces[] = {"GroupNumber",
                                       "RecordNumber",
                                       "if InRepeatedGroupHeader then \"again\"",
                                       "OnFirstRecord",
                                       "Previous ({sales.pieces})",
                                       "{sales.pieces}",
                                       "PageNumber"};
    show(anyLine(), formula("Place", chance_.any(kPlaces)), 0);
  }
  // A server that selects leaves fewer to count.
  void countReadRecords() {
    if (!report_.RecordSelectionFormula().empty()) return;
    const Section line = anyLine();
    // Two formulas are needed because one counts while records are read and the other shows the
    // result while pages are printed. They share the variable "read".
    show(line, formula("Read", "WhileReadingRecords; NumberVar read := read + 1; \"\""), 0);
    show(line, formula("Count", "WhilePrintingRecords; NumberVar read; read"), 1);
  }
  void addAlert() {
    // The formula below finds the alert by this name, so both must say "Many".
    report_.ReportAlerts().Add("Many", "Many pieces", true, totalOf(anyLevel()) + " > 9");
    show(anyLine(), formula("Alert", "if IsAlertTriggered (\"Many\") then AlertMessage (\"Many\")"), 0);
  }
  // What a field shows depends on the record before.
  void suppressDuplicates() {
    // Reaches the fields placed so far. Extras that stand behind this one in kParts keep theirs as
    // they are.
    for (const Section& section : report_.Sections())
      for (const Object& object : section.ReportObjects())
        if (const FieldObject field = object.as<FieldObject>(); field && chance_.oneIn(3))
          field.setSuppressIfDuplicated(true);
  }
  // An amount has a currency symbol where it first stands on a page.
  void showOneSymbol() {
    for (const Section& section : report_.Sections())
      for (const Object& object : section.ReportObjects())
        if (const FieldObject field = object.as<FieldObject>()) {
          const VRFieldValueType type = field.Field().as<FieldDefinition>().ValueType();
          // Leaves out fields of other types, such as texts and dates, which are no amounts.
          if (type != vrNumberField && type != vrCurrencyField && type != vrInt32sField) continue;
          field.setCurrencySymbolType(vrCSTFloatingSymbol);
          field.setUseOneSymbolPerPage(true);
        }
  }
  void hideByTotal() {
    const Section line = anyLine();
    show(line, formula("Seen", "\"seen\""), 0);
    // The condition is set on the report's inner definition, not through the client classes, so
    // the new section is found there by its name.
    for (RDSection* section : definition().GetSections())
      if (section->GetName() == line.Name())
        decideByFormula(*section, chance_.oneIn(2) ? SectionOption::Suppress : SectionOption::NewPageAfter,
                        (totalOf(anyLevel()) + " > 9").c_str());
  }
  void colour() { colourByTotal(definition(), totalOf(anyLevel()), chance_); }
  void rename() { renameGroups(report_, chance_); }
  void hideInner() {
    const size_t shown = anyLevel();
    // With three groups and 1 drawn, the headers and footers of levels 2 and 3 are hidden. If the
    // innermost level is drawn, nothing is.
    for (size_t level = shown + 1; level <= conditions_.size(); ++level)
      for (const char* area : {"GH", "GF"})
        report_.Areas()[area + std::to_string(level)].setHideForDrillDown(true);
  }
  void runTotal() {
    const size_t level = anyLevel();
    const RunningTotalFieldDefinition total = report_.RunningTotalFields().Add("Groups");
    // Without an exact field, anyGroupField() would mostly fall back to {sales.id}, which need not
    // be a field of any group. The outermost group's field is taken instead.
    total.SetSummarizedField(exactNames_.empty() ? names_[0] : anyGroupField());
    total.setSummaryType(chance_.oneIn(2) ? vrSTCount : vrSTDistinctCount);
    total.setEvaluateGroupNumber(int16_t(level));
    // Starts again with each group one level further out. The outermost level has none around it,
    // so its total runs through the report.
    if (level > 1 && chance_.oneIn(2)) total.setResetGroupNumber(int16_t(level - 1));
    show(lineOf("GF" + std::to_string(level)), "{#Groups}", 0);
  }
  void selectGroups() {
    report_.setGroupSelectionFormula(totalOf(anyLevel()) + (chance_.oneIn(2) ? " > 9" : " < 99"));
  }
  void rankGroups() {
    const std::string level = std::to_string(anyLevel());
    total(lineOf("GF" + level), chance_.any(kNumbers), chance_.any(kTotals), 0);
    // The qualifier is needed: within the class, the plain name finds this member, which takes no
    // arguments.
    vr::rankGroups(report_.Areas()["GH" + level], chance_);
  }
  // A picture has the name of the group's first record, which may be "Anna" or "anna".
  void addChart() {
    const auto isText = [](const std::string& name) {
      const std::string texts[] = {"{sales.name}", "{sales.country}", "{odd.word}", "{odd.code}",
                                   "{%Initial}"};
      return std::ranges::count(texts, name) > 0;
    };
    // With a text among the groups, a chart is added only if letter case counts and the outermost
    // group is not from "odd". Position 1 is the character behind the brace, so 'o' means
    // {odd...}.
    if (std::ranges::any_of(names_, isText) && (report_.CaseInsensitiveSQLData() || names_[0][1] == 'o'))
      return;
    const GraphObject chart = report_.Sections()["RH"].AddGraphObject(vrGroupGraph, 0, 300);
    // groupedReport() has suppressed the report header with the other sections, and the chart
    // would not show in it.
    report_.Sections()["RH"].setSuppress(false);
    chart.setWidth(6000);
    chart.setHeight(3000);
    chart.ConditionFields().Add(names_[0]);
    if (names_.size() > 1 && chance_.oneIn(2)) chart.ConditionFields().Add(names_[1]);
    chart.SummaryFields().Add("Sum ({sales.pieces})");
  }
  void arrangeTree() {
    // The groups become a tree: a sale is placed below the one that its "cause" names. This adds a
    // level, so both lists must grow before showTotals() is called for it, and extras that follow
    // in kParts may draw it too.
    report_.AddGroup(int16_t(conditions_.size()), fieldNamed("{sales.id}"), vrGCAnyValue, vrAscendingOrder);
    names_.push_back("{sales.id}");
    conditions_.push_back("{sales.id}");
    const Area header = report_.Areas()["GH" + std::to_string(names_.size())];
    header.SetInstanceIDField("{sales.id}");
    header.SetParentIDField("{sales.cause}");
    header.setEnableHierarchicalGroupSorting(true);
    header.setGroupIndent(200);
    showTotals(names_.size());
  }
  // Within another report, perhaps for each of its groups.
  void addSubreport() {
    const TestFolder folder;
    const Report inner = newReport(report_.Application(), "Inner");
    addSales(inner, shop_);
    for (const Section& section : inner.Sections()) section.setSuppress(true);
    // The inner report is designed in the same way from the next seed, with its own sequence of
    // draws. It may draw a subreport in turn: seed 7 then leads to 8, and 8 to 9.
    Designer(inner, shop_, seed_ + 1).design();
    // If the random selection brought parameters, this one, which needs none, takes its place.
    if (inner.ParameterFields().Count()) inner.setRecordSelectionFormula("{sales.pieces} > 2");
    inner.Save(folder / "inner.rpt");
    const bool isLinked = chance_.oneIn(2);
    // In the footer of the first group it appears once for each such group, in the report footer
    // once. The file must be saved before and the folder still exist here.
    const SubreportObject shown = lineOf(isLinked ? "GF1" : "RF").ImportSubreport(folder / "inner.rpt", 0, 0);
    shown.setWidth(kWidth);
    // A group by an SQL expression, whose name starts with "{%", gets no link, so its subreport is
    // not narrowed to the group.
    if (isLinked && names_[0][1] != '%') shown.Links().Add(names_[0], names_[0]);
  }
  void keepTogether() {
    for (const Area& area : report_.Areas()) {
      if (chance_.oneIn(6)) area.setKeepTogether(true);
      if (chance_.oneIn(9)) area.setNewPageAfter(true);
      if (area.Kind() == vrGroupHeader && chance_.oneIn(3)) area.setRepeatGroupHeader(true);
      if (area.Kind() == vrGroupHeader && chance_.oneIn(3)) area.setKeepGroupTogether(true);
    }
  }

  RDReportDefinition& definition() const { return *documentOf(report_.get()).GetReportDefinition(); }
  Object fieldNamed(const std::string& name) const {
    // "{sales.name}" gives "sales.name" and "name". Without a dot, find() returns npos, and adding
    // 1 wraps it to 0, so the whole name is kept and substr() does not throw.
    const std::string inner = name.substr(1, name.size() - 2), field = inner.substr(inner.find('.') + 1);
    if (inner[0] == '@') return report_.FormulaFields().GetItemByName(inner.substr(1));
    if (inner[0] == '%') return report_.SQLExpressionFields().GetItemByName(inner.substr(1));
    const int32_t table = inner.starts_with("people") ? 2 : inner.starts_with("odd") ? 3 : 1;
    return report_.Database().Tables()[table].Fields().GetItemByName(field);
  }
  // Returns the name in the form that fields and other formulas use, "{@Id}" for "Id", so a call
  // can stand right where a field is expected.
  std::string formula(const std::string& name, const std::string& text) const {
    report_.FormulaFields().Add(name, text);
    return "{@" + name + "}";
  }
  // Nothing where the same total stands already.
  static void total(const Section& section, const char* field, VRSummaryType operation, int32_t place,
                    const Value& second = {}) {
    // The result is tested because it may be empty. Places are 2500 apart and fields end 100
    // before the next: place 2 runs from 5000 to 7400.
    if (const FieldObject added = section.AddSummaryFieldObject(field, operation, place * 2500, 0, second))
      styled(added, place * 2500 + 2400, kPlain);
  }
  static void show(const Section& section, const Value& field, int32_t place) {
    styled(section.AddFieldObject(field, place * 2500, 0), place * 2500 + 2400, kPlain);
  }

  const Report& report_;
  const SampleDatabase& shop_;
  Chance chance_;
  const uint32_t seed_;
  std::vector<std::string> names_, conditions_;  // of the groups' fields, and with their periods
  std::vector<std::string> exactNames_;          // of those that have one value in each group
};

// design() draws for the entries in this order, so moving one changes the reports of most seeds.
// The size must match the list: a missing entry would leave a null member pointer and a frequency
// of 0.
const Designer::Part Designer::kParts[23] = {
    {3, &Designer::showFormulas},        {6, &Designer::showGroupField},   {5, &Designer::showInPageHeader},
    {4, &Designer::countPages},          {50, &Designer::showShare},       {30, &Designer::totalInside},
    {50, &Designer::showOtherTotal},     {50, &Designer::totalFormula},    {20, &Designer::showPlace},
    {5, &Designer::hideByTotal},         {15, &Designer::colour},          {50, &Designer::rename},
    {7, &Designer::hideInner},           {5, &Designer::runTotal},         {7, &Designer::selectGroups},
    {4, &Designer::rankGroups},          {5, &Designer::addChart},         {50, &Designer::arrangeTree},
    {4, &Designer::keepTogether},        {8, &Designer::addSubreport},     {12, &Designer::addAlert},
    {20, &Designer::suppressDuplicates}, {25, &Designer::countReadRecords}};

}  // namespace grouped_report

client::Report groupedReport(const client::Application& application, const SampleDatabase& shop,
                             uint32_t seed) {
  const client::Report report = newReport(application, "Groups");
  addSales(report, shop);
  // Covers the sections that exist now. Those of the groups come later, in design().
  for (const client::Section& section : report.Sections()) section.setSuppress(true);
  grouped_report::Designer(report, shop, seed).design();
  return report;
}

bool showsGroupsOfServer(const client::Report& report) {
  const DSDataSourceManager& sources = *documentOf(report.get()).GetDataSourceManager();
  const LevelRanges& ranges = sources.GetLevelRanges();
  // Looks at the first range alone. With two groups, a range that ends at level 2 stays within the
  // groups, while one that ends at 3 goes beyond them. The test for an empty list must come first,
  // as front() needs an element.
  return !ranges.empty() &&
         ranges.front().last <= documentOf(report.get()).GetReportDefinition()->GetNumberOfGroups();
}

}  // namespace vr
