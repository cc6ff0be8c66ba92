/*
 * Builds a random report over a few linked tables from a seed, then changes it by one random step
 * per call. linkedReport starts with the table buys, hangs further tables on it by kLinks, and
 * adds a sort, a group and totals. changeLinked draws one entry of kChanges by weight and runs its
 * function, which takes its own choices from the same Chance. These functions keep nothing between
 * calls: they ask the report which tables, groups and fields it has now, so one change can follow
 * another in whatever order the seeds give. Some find nothing to work on and leave the report as
 * it was.
 */
#include "linked_report.h"

#include "client/Area.h"
#include "client/Areas.h"
#include "client/CrossTabGroups.h"
#include "client/CrossTabObject.h"
#include "client/DatabaseTable.h"
#include "client/FormulaFieldDefinition.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/GroupNameFieldDefinitions.h"
#include "client/ObjectSummaryFieldDefinitions.h"
#include "client/ReportAlerts.h"
#include "client/ReportObjects.h"
#include "client/RunningTotalFieldDefinition.h"
#include "client/RunningTotalFieldDefinitions.h"
#include "client/SQLExpressionFieldDefinition.h"
#include "client/SQLExpressionFieldDefinitions.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SortFields.h"
#include "client/SubreportLinks.h"
#include "client/SubreportObject.h"
#include "client/SummaryFieldDefinition.h"
#include "client/TableLink.h"
#include "orders/report_parts.h"
#include "random_parts.h"
#include "report/bands/areas.h"
#include "report/commands/sections/format_sections.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "support/hosted_report.h"
#include "support/test_report.h"

namespace vr {
namespace linked_report {

using namespace client;

// Joins `field` of table `from` to `key` of table `to`. With isFar the table `to` is added from
// shop.far, otherwise from shop.near, so one report can span both.
struct Link {
  const char *from, *field, *to, *key;
  bool isFar = false;
};
// The order matters to linkedReport, which walks this list once: people stands before towns and
// items before marks, so a table is there before others are hung on it. Each table is the target
// of one link at most, which lets linkOtherwise find the entry by its target alone.
constexpr Link kLinks[] = {{"buys", "who", "people", "number"},
                           {"people", "town", "towns", "code", /*isFar=*/true},
                           {"buys", "item", "items", "number", /*isFar=*/true},
                           {"items", "number", "marks", "item"}};

// kNumbers has the columns that get summed, doubled or compared with a number; kColumns serves
// where text will do as well.
constexpr const char *kColumns[] = {"buys.pieces", "people.name", "people.town", "towns.place",
                                    "towns.size",  "items.kind",  "items.price", "marks.mark"},
                     *kNumbers[] = {"buys.pieces", "people.number", "towns.size", "items.price",
                                    "marks.mark"};

// Gives an empty DatabaseTable if the report has none of that name. Callers test the result as a
// condition to learn whether the table is there.
DatabaseTable tableNamed(const Report& report, const std::string& name) {
  for (const DatabaseTable& table : report.Database().Tables())
    if (table.Name() == name) return table;
  return {};
}
Object columnOf(const Report& report, const std::string& name) {
  // Splits at the dot: "people.town" is the field "town" of the table "people". The name comes
  // without braces, unlike those given to AddFieldObject.
  const size_t dot = name.find('.');
  return tableNamed(report, name.substr(0, dot)).Fields().GetItemByName(name.substr(dot + 1));
}
// Of a table that the report has.
template <size_t n>
std::string anyColumn(const Report& report, Chance& chance, const char* const (&columns)[n]) {
  std::vector<std::string> there;
  for (const std::string column : columns)
    if (tableNamed(report, column.substr(0, column.find('.')))) there.push_back(column);
  // The list must not be empty here. Both arrays hold buys.pieces, and buys is the target of no
  // link, so addOrRemoveTable never deletes it. A new array of columns needs one of buys too.
  return there[chance.below(there.size())];
}
std::string inBraces(const std::string& column) {
  return "{" + column + "}";
}
// Both tables must be in the report already. If shop.joinsAll is set, `join` is ignored: every
// link becomes a left outer one with the lookup type for products.
void link(const Report& report, const LinkedShop& shop, const Link& way, VRLinkJoinType join) {
  const auto column = [](const char* table, const char* name) {
    return "{" + std::string(table) + "." + name + "}";
  };
  report.Database().Links().Add(tableNamed(report, way.from), tableNamed(report, way.to),
                                column(way.from, way.field), column(way.to, way.key),
                                shop.joinsAll ? vrJTLeftOuter : join,
                                shop.joinsAll ? vrLTLookupProduct : vrLTLookupParallel, false, -1);
}
VRLinkJoinType anyJoin(Chance& chance) {
  return chance.oneIn(2) ? vrJTEqual : vrJTLeftOuter;
}
int groupsOf(const Report& report) {
  return report.GroupNameFields().Count();
}
// Draws from the report's own area and its groups alike. With two groups the level is 0, 1 or 2: 0
// gives `ofReport`, such as "RF", and 2 gives "GH2" or "GF2".
std::string anyBand(const Report& report, Chance& chance, const char* ofReport) {
  const uint32_t level = chance.below(size_t(groupsOf(report)) + 1);
  return level ? (chance.oneIn(2) ? "GH" : "GF") + std::to_string(level) : ofReport;
}

// Each makes a line of its own, so that nothing is covered.
Section newLine(const Report& report, const std::string& area) {
  const Section line = report.Areas()[area].Sections().Add();
  line.setHeight(kLine);
  return line;
}

void showInDetails(const Report& report, const LinkedShop&, Chance& chance) {
  newLine(report, "D").AddFieldObject(inBraces(anyColumn(report, chance, kColumns)), 0, 0);
}
void showInGroup(const Report& report, const LinkedShop&, Chance& chance) {
  newLine(report, anyBand(report, chance, "RH"))
      .AddFieldObject(inBraces(anyColumn(report, chance, kColumns)), 0, 0);
}
void addTotal(const Report& report, const LinkedShop&, Chance& chance) {
  constexpr VRSummaryType kTotals[] = {vrSTSum, vrSTCount, vrSTMaximum, vrSTDistinctCount};
  newLine(report, anyBand(report, chance, "RF"))
      .AddSummaryFieldObject(inBraces(anyColumn(report, chance, kNumbers)), chance.any(kTotals), 0, 0);
}
// Makes a text such as "f" + ToText (IsNull ({towns.place})), at times evaluated only while
// printing. It asks about null rather than showing the value, so records without a partner in a
// left outer join differ from the others.
std::string anyFormula(const Report& report, Chance& chance) {
  const std::string column = inBraces(anyColumn(report, chance, kColumns));
  return (chance.oneIn(3) ? "WhilePrintingRecords; " : "") + std::string("\"f\" + ToText (IsNull (") +
         column + "))";
}
void addFormula(const Report& report, const LinkedShop&, Chance& chance) {
  // The count before the addition numbers the field, so the first is F0. express, runTotal and
  // addAlert name theirs in the same way.
  const std::string name = "F" + std::to_string(report.FormulaFields().Count());
  report.FormulaFields().Add(name, anyFormula(report, chance));
  if (chance.oneIn(4)) return;  // Nothing shows it yet.
  newLine(report, chance.oneIn(2) ? "D" : anyBand(report, chance, "RF"))
      .AddFieldObject("{@" + name + "}", 0, 0);
}
// May hit a formula that nothing shows, as addFormula leaves some unplaced. The collection counts
// from 1, hence the 1 added to the draw.
void changeFormula(const Report& report, const LinkedShop&, Chance& chance) {
  const FormulaFieldDefinitions formulas = report.FormulaFields();
  if (formulas.Count())
    formulas[1 + int32_t(chance.below(size_t(formulas.Count())))].setText(anyFormula(report, chance));
}
void removeObjects(const Report& report, const LinkedShop&, Chance& chance) {
  for (uint32_t left = 1 + chance.below(3); left; --left) {
    // Collected anew in each round, since the deletion before has changed what the sections hold.
    // The section is kept beside its object because DeleteObject is called on it.
    std::vector<std::pair<Section, Object>> objects;
    for (const Section& section : report.Sections())
      for (const Object& object : section.ReportObjects()) objects.emplace_back(section, object);
    if (objects.empty()) return;
    const auto& [section, object] = objects[chance.below(objects.size())];
    section.DeleteObject(object);
  }
}
void sort(const Report& report, const LinkedShop&, Chance& chance) {
  const SortFields sorts = report.RecordSortFields();
  // Deletes the second sort field and not the first, so the order by buys.id that linkedReport
  // sets up stays in front.
  if (sorts.Count() > 1 && chance.oneIn(2)) return sorts.Delete(2);
  sorts.Add(columnOf(report, anyColumn(report, chance, kColumns)), vrDescendingOrder);
}
void addGroup(const Report& report, const LinkedShop&, Chance& chance) {
  // Keeps the report at three groups or fewer.
  if (groupsOf(report) > 2) return;
  // A place from 0 up to the number of groups, so the new one may be outermost, innermost or
  // between. AddGroup counts from 0 but area names and GroupNameFields from 1: with `at` 1 the new
  // group is the second, and its name goes into GH2.
  const int at = int(chance.below(size_t(groupsOf(report)) + 1));
  report.AddGroup(int16_t(at), columnOf(report, anyColumn(report, chance, kColumns)), vrGCAnyValue,
                  vrAscendingOrder);
  newLine(report, "GH" + std::to_string(at + 1)).AddFieldObject(report.GroupNameFields()[at + 1], 0, 0);
}
void removeGroup(const Report& report, const LinkedShop&, Chance& chance) {
  if (groupsOf(report)) report.DeleteGroup(int16_t(1 + chance.below(size_t(groupsOf(report)))));
}
// Exchanges the field of a group in place, so its header and footer keep their lines, unlike
// removeGroup followed by addGroup.
void regroup(const Report& report, const LinkedShop&, Chance& chance) {
  if (!groupsOf(report)) return;
  report.Areas()["GH" + std::to_string(1 + chance.below(size_t(groupsOf(report))))].setGroupConditionField(
      columnOf(report, anyColumn(report, chance, kColumns)));
}
void select(const Report& report, const LinkedShop&, Chance& chance) {
  const std::string column = inBraces(anyColumn(report, chance, kNumbers));
  // The last two tell nulls from values, which matters for tables joined by left outer links.
  // Every formula is built before one is drawn, and {buys.pieces} can be named outright because
  // buys is always there.
  const std::string formulas[] = {"", column + " > 3", column + " <> 5", "IsNull (" + column + ")",
                                  "not IsNull (" + column + ") or {buys.pieces} > 4"};
  report.setRecordSelectionFormula(chance.any(formulas));
}
// Works as a switch: a formula that is there gets cleared, otherwise one is set that keeps the
// groups of the first level whose sum exceeds 4.
void selectGroups(const Report& report, const LinkedShop&, Chance& chance) {
  if (!groupsOf(report)) return;
  if (!report.GroupSelectionFormula().empty()) return report.setGroupSelectionFormula("");
  report.setGroupSelectionFormula("Sum (" + inBraces(anyColumn(report, chance, kNumbers)) + ", " +
                                  report.Areas()["GH1"].GroupConditionField().as<FieldDefinition>().Name() +
                                  ") > 4");
}
// Swaps an inner join for a left outer one or the reverse, by deleting the link and adding it
// again. If shop.joinsAll is set, link() overrides the new type and the link returns as a left
// outer one.
void linkOtherwise(const Report& report, const LinkedShop& shop, Chance& chance) {
  const TableLinks links = report.Database().Links();
  if (!links.Count()) return;
  const int32_t which = 1 + int32_t(chance.below(size_t(links.Count())));
  const VRLinkJoinType join = links[which].JoinType() == vrJTEqual ? vrJTLeftOuter : vrJTEqual;
  // Read before the deletion, after which `which` no longer denotes this link.
  const std::string to = links[which].DestinationTable().Name();
  links.Delete(which);
  for (const Link& way : kLinks)
    if (way.to == to) link(report, shop, way, join);
}
void addOrRemoveTable(const Report& report, const LinkedShop& shop, Chance& chance) {
  const Link& way = chance.any(kLinks);
  // Without its source table the link has nothing to hang on, so the call changes nothing.
  if (!tableNamed(report, way.from)) return;
  if (!tableNamed(report, way.to)) {
    addTable(report, way.isFar ? shop.far : shop.near, way.to);
    return link(report, shop, way, anyJoin(chance));
  }
  // Only a table at the end of its chain is deleted. While towns is in the report, people stays,
  // as towns is linked through it; once towns is gone, people can go too.
  for (const Link& next : kLinks)
    if (next.from == std::string_view(way.to) && tableNamed(report, next.to)) return;
  const DatabaseTables tables = report.Database().Tables();
  for (int32_t i = 1; i <= tables.Count(); ++i)
    if (tables[i].Name() == way.to) return tables.Delete(i);
}
void express(const Report& report, const LinkedShop&, Chance& chance) {
  const SQLExpressionFieldDefinitions all = report.SQLExpressionFields();
  // A column without braces, as in "items.price * 2", because this is SQL for the server and not a
  // formula of the report.
  const std::string text = anyColumn(report, chance, kNumbers) + " * 2";
  if (all.Count() && chance.oneIn(2)) return all[1].setText(text);
  const std::string name = "E" + std::to_string(all.Count());
  all.Add(name, text);
  if (chance.oneIn(2))
    newLine(report, chance.oneIn(2) ? "D" : anyBand(report, chance, "RF"))
        .AddFieldObject("{%" + name + "}", 0, 0);
  else
    newLine(report, anyBand(report, chance, "RF")).AddSummaryFieldObject("{%" + name + "}", vrSTSum, 0, 0);
}
void runTotal(const Report& report, const LinkedShop&, Chance& chance) {
  const std::string name = "R" + std::to_string(report.RunningTotalFields().Count());
  const RunningTotalFieldDefinition total = report.RunningTotalFields().Add(name);
  total.SetSummarizedField(inBraces(anyColumn(report, chance, kNumbers)));
  total.setSummaryType(vrSTSum);
  newLine(report, chance.oneIn(2) ? "D" : "RF").AddFieldObject("{#" + name + "}", 0, 0);
}
// Has a row group and a summary but no column group. It goes only into the report footer, where it
// covers all records.
void crossTab(const Report& report, const LinkedShop&, Chance& chance) {
  const CrossTabObject table = newLine(report, "RF").AddCrossTabObject(0, 0);
  table.RowGroups().Add(inBraces(anyColumn(report, chance, kColumns)));
  table.SummaryFields().Add(inBraces(anyColumn(report, chance, kNumbers)));
}
// Works on the document's own classes and submits a command, instead of going through the client
// objects as the other changes do. The section is suppressed wherever the drawn number is 5.
void hideByFormula(const Report& report, const LinkedShop&, Chance& chance) {
  RDReportDocument& document = documentOf(report.get());
  RDReportDefinition& definition = *document.GetReportDefinition();
  const std::vector<RDSection*> sections = definition.GetSections();
  const RDSection& section = *sections[chance.below(sections.size())];
  // Sections of page areas are left as they are. This comes before the formula is made, so none is
  // left behind unused.
  if (section.GetAreaKind() == AreaKind::Page) return;
  RDFormulaFieldDefinition* formula = nullptr;
  must(definition.GetFieldManager().AddFormulaField("", {FLFormulaKind::Format, kFlagAttribute}, formula));
  formula->SetFormulaText(inBraces(anyColumn(report, chance, kNumbers)) + " = 5");
  auto options = std::make_unique<RDSectionOptions>();
  // Starts from a copy of the present options, so that the command changes the suppression and
  // keeps the section's other settings.
  options->Assign(section.GetSectionOptions());
  options->SetFormula(SectionOption::Suppress, formula);
  const RDArea& area = *section.GetArea();
  // The command names a section by its area and its index there, counted from 0. The loop has no
  // bound: it relies on the section being in the area that it names.
  int32_t place = 0;
  while (area.GetSections()[place] != &section) ++place;
  SectionFormatting wanted;
  wanted.items.emplace_back(&area, place, std::move(options), /*changed=*/true);
  wanted.layout = definition.settings.layout;
  must(document.SubmitCommand(std::make_unique<FormatSectionsCommand>(document, std::move(wanted))));
}
void keepLargest(const Report& report, const LinkedShop&, Chance& chance) {
  if (!groupsOf(report)) return;
  const std::string level = std::to_string(1 + chance.below(size_t(groupsOf(report))));
  // Added before the ranking, so that the group has a sum by the time rankGroups gets its header
  // area.
  newLine(report, "GF" + level)
      .AddSummaryFieldObject(inBraces(anyColumn(report, chance, kNumbers)), vrSTSum, 0, 0);
  rankGroups(report.Areas()["GH" + level], chance);
}
// The subreport has a table marks of its own, so it works whether or not the outer report has one.
// The table must be added before the field and the link that name its column.
void addSubreport(const Report& report, const LinkedShop& shop, Chance& chance) {
  const SubreportObject shown = newLine(report, chance.oneIn(2) ? "D" : anyBand(report, chance, "RF"))
                                    .AddSubreportObject("Inner", 0, 0);
  const Report inner = shown.OpenSubreport();
  addTable(inner, shop.near, "marks");
  newLine(inner, "D").AddFieldObject("{marks.mark}", 0, 0);
  shown.Links().Add(inBraces(anyColumn(report, chance, kNumbers)), "{marks.mark}");
}
// The table ends with the name it had, so formulas and links that name it should still fit, but
// the report has gone through two renamings. The old name is kept first, as setName replaces it.
void renameTable(const Report& report, const LinkedShop&, Chance& chance) {
  const DatabaseTables tables = report.Database().Tables();
  const DatabaseTable table = tables[1 + int32_t(chance.below(size_t(tables.Count())))];
  const std::string name = table.Name();
  table.setName("other");
  table.setName(name);
}
void convertNulls(const Report& report, const LinkedShop&, Chance&) {
  report.setConvertNullFieldToDefault(!report.ConvertNullFieldToDefault());
}
void addAlert(const Report& report, const LinkedShop&, Chance& chance) {
  const std::string name = "A" + std::to_string(report.ReportAlerts().Count());
  report.ReportAlerts().Add(name, "Dear!", true, inBraces(anyColumn(report, chance, kNumbers)) + " > 4");
}
// Turns the setting over, so a second call undoes the first. The same holds for convertNulls,
// groupOnServer, useIndex and selectDistinct.
void hideDetails(const Report& report, const LinkedShop&, Chance&) {
  const Area details = report.Areas()["D"];
  details.setHideForDrillDown(!details.HideForDrillDown());
}
void groupOnServer(const Report& report, const LinkedShop&, Chance&) {
  report.setPerformGroupingOnServer(!report.PerformGroupingOnServer());
}
void useIndex(const Report& report, const LinkedShop&, Chance&) {
  report.setUseIndexForSpeed(!report.UseIndexForSpeed());
}
void selectDistinct(const Report& report, const LinkedShop&, Chance&) {
  report.setEnableSelectDistinctRecords(!report.EnableSelectDistinctRecords());
}

// An entry is drawn in proportion to its weight. The weights add up to 56, so "remove objects"
// with 7 comes once in eight draws on average, which offsets the many changes that add something.
// A new entry needs no other edit, as changeLinked sums the weights itself.
constexpr struct {
  const char* name;
  uint32_t weight;
  void (*make)(const Report&, const LinkedShop&, Chance&);
} kChanges[] = {{"show in the details", 5, showInDetails},
                {"show in a group", 2, showInGroup},
                {"add a total", 3, addTotal},
                {"add a formula", 2, addFormula},
                {"change a formula", 3, changeFormula},
                {"remove objects", 7, removeObjects},
                {"sort", 2, sort},
                {"add a group", 2, addGroup},
                {"remove a group", 2, removeGroup},
                {"regroup", 2, regroup},
                {"select", 3, select},
                {"select groups", 1, selectGroups},
                {"link otherwise", 3, linkOtherwise},
                {"add or remove a table", 3, addOrRemoveTable},
                {"an expression", 2, express},
                {"run a total", 1, runTotal},
                {"a cross-tab", 1, crossTab},
                {"hide by a formula", 1, hideByFormula},
                {"keep the largest", 2, keepLargest},
                {"add a subreport", 1, addSubreport},
                {"rename a table", 1, renameTable},
                {"convert nulls", 1, convertNulls},
                {"add an alert", 1, addAlert},
                {"hide details", 2, hideDetails},
                {"group on the server", 1, groupOnServer},
                {"use an index", 1, useIndex},
                {"select distinct records", 1, selectDistinct}};

}  // namespace linked_report

// The seed decides which tables are there, how they are joined, the group's field and three
// settings. The calls draw from one Chance in turn, so a draw added or moved here alters what
// later ones give for the same seed.
client::Report linkedReport(const client::Application& application, const LinkedShop& shop, uint32_t seed) {
  using namespace linked_report;
  Chance chance(seed);
  const Report report = newReport(application, "Linked");
  report.setDisplayProgressDialog(false);
  addTable(report, shop.near, "buys");
  // A table that is passed over takes with it those behind it: without people, towns is not even
  // drawn for. buys alone is a possible outcome.
  for (const Link& way : kLinks)
    if (tableNamed(report, way.from) && !chance.oneIn(4)) {
      addTable(report, way.isFar ? shop.far : shop.near, way.to);
      link(report, shop, way, anyJoin(chance));
    }
  report.RecordSortFields().Add(columnOf(report, "buys.id"), vrAscendingOrder);
  newLine(report, "D").AddFieldObject("{buys.id}", 0, 0);
  newLine(report, "RF").AddSummaryFieldObject("{buys.pieces}", vrSTSum, 0, 0);
  // The report has no group yet, so this one becomes the first and GF1 exists for the next line.
  addGroup(report, shop, chance);
  newLine(report, "GF1").AddSummaryFieldObject("{buys.id}", vrSTCount, 0, 0);
  report.Areas()["D"].setHideForDrillDown(!chance.oneIn(3));
  report.setPerformGroupingOnServer(!chance.oneIn(4));
  report.setUseIndexForSpeed(!chance.oneIn(4));
  return report;
}

// Gives the name of the change drawn, even if it found nothing to do, such as "regroup" in a
// report without groups. New tables and links follow `shop`, so it should be the one the report
// was built with.
std::string changeLinked(const client::Report& report, const LinkedShop& shop, uint32_t seed) {
  using linked_report::kChanges;
  Chance chance(seed);
  uint32_t all = 0;
  for (const auto& change : kChanges) all += change.weight;
  // Lies below the sum of the weights, so the walk ends within the table. A place of 8 passes the
  // weights 5 and 2, leaving 1, which is less than the 3 of "add a total".
  uint32_t place = chance.below(all);
  const auto* change = kChanges;
  while (place >= change->weight) place -= change++->weight;
  change->make(report, shop, chance);
  return change->name;
}

}  // namespace vr
