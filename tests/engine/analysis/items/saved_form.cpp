/*
 * Checks that an analysis restored from storage reports just the differences between the stored
 * state and the report as it is now. Two analyses share one report: the first runs and supplies
 * the state, the second loads it and runs after an edit. The state travels either through save and
 * load, in the current or the older format, or as archive parts that are built word by word and
 * handed over one at a time. The first analysis has to run before it is saved, and edits come
 * after loading, so that they count as differences. Results are compared as text.
 */
#include "support/analysed_report.h"
#include "support/full_report.h"
#include "support/hex.h"

using namespace vr;

namespace {

// Names follow the order of the table below, whatever the order in which changes were found, so
// expected strings must keep to it. Sort keys, groups and running totals together give "sort keys,
// groups, running totals"; an empty set gives "".
std::string textOf(Changes changes) {
  constexpr std::pair<Change, std::string_view> kNames[] = {
      {Change::ReadFields, "columns"},
      {Change::BeforeReadingFields, "early columns"},
      {Change::Tables, "tables"},
      {Change::Filter, "filter"},
      {Change::GroupSelection, "group selection"},
      {Change::SortKeys, "sort keys"},
      {Change::GroupSort, "group sort"},
      {Change::Groups, "groups"},
      {Change::GroupTopN, "top N"},
      {Change::GroupNameFormula, "group name"},
      {Change::Summaries, "summaries"},
      {Change::RunningTotals, "running totals"},
      {Change::BeforeReadingFormulas, "early formulas"},
      {Change::WhileReadingFormulas, "formulas"},
      {Change::WhilePrintingFormulas, "late formulas"},
      {Change::SectionFormulas, "sections"},
      {Change::CrossTabs, "cross-tabs"},
  };
  std::string text;
  for (auto [change, name] : kNames)
    if (changes.Has(change)) text += (text.empty() ? "" : ", ") + std::string(name);
  return text;
}

void fillWithEarlyFormula(TestReport& report) {
  fillReport(report);
  // The text is a constant and reads no field, so its value can be known before any record is
  // read.
  report.addFormula("Rate", "0.1");
  // This condition gives the formula a use. It is not placed in the report as a visible field
  // here.
  report.details().GetDesignOptions().SetFormula(SectionOption::KeepTogether,
                                                 report.conditional(kFlagAttribute, "{@Rate} > 1"));
}

}  // namespace

// Running totals are not stored, so they always count as new.
TEST_CASE("A loaded analysis finds what has changed since it was stored") {
  const struct {
    std::string what;
    void (*edit)(TestReport&);
    std::string changes;
  } cases[] = {
      {"nothing", [](auto&) {}, "running totals"},
      {"a sort field's direction",
       [](auto& report) {
         report.definition().SetRecordSortField(0, std::make_unique<RDSortField>(&report.field("Orders.Id")));
       },
       "sort keys, running totals"},
      {"a group's direction",
       [](auto& report) {
         report.definition().GetGroupAreaPair(0)->GetGroupOptions().SetSortDirection(vrDescendingOrder);
       },
       "sort keys, groups, running totals"},
      {"the group selection",
       [](auto& report) {
         report.definition().GetGroupSelectionFormula()->SetFormulaText(
             "Sum({@Net}, {Customers.Country}) > 1");
       },
       "group selection, running totals"},
      {"a formula",
       [](auto& report) {
         // The expected text names summaries beside formulas, because a summary rests on this
         // formula and has to be made again with it.
         static_cast<RDFormulaFieldDefinition&>(report.field("@Net")).SetFormulaText("{Orders.Amount}");
       },
       "summaries, running totals, formulas"},
      {"a formula that is known before reading",
       [](auto& report) {
         // The new text is a constant too, so the formula stays among the early ones and those of
         // reading time are left alone.
         static_cast<RDFormulaFieldDefinition&>(report.field("@Rate")).SetFormulaText("0.5");
       },
       "running totals, early formulas"},
  };
  for (auto& c : cases) {
    CAPTURE(c.what);
    TestReport report;
    fillWithEarlyFormula(report);
    AnalysedReport before(report), after(report);
    // In a first run everything is new, so its result is dropped. The second run shows that an
    // unedited report yields nothing as long as the analysis is still in memory.
    before.run();
    CHECK(textOf(before.run()) == "");
    // Loading comes before the edit. The loaded state must describe the unedited report, or the
    // edit would not stand out.
    must(after.load(before.save()));
    c.edit(report);
    CHECK(textOf(after.run()) == c.changes);
  }
}

TEST_CASE("The older format lacks the formulas that are known before reading") {
  TestReport report;
  fillWithEarlyFormula(report);
  AnalysedReport before(report), after(report);
  before.run();
  // The report is not edited. Compared with the "nothing" case above, the early formulas are added
  // to the result, because this format did not carry them.
  must(after.load(before.save(OlderFormat)));
  CHECK(textOf(after.run()) == "running totals, early formulas");
}

TEST_CASE("An analysis is read from the archive of an older report") {
  TestReport report;
  report.definition().GetRecordSelectionFormula()->SetFormulaText("{Orders.Amount} > {@Least}");
  RDFormulaFieldDefinition& least = report.addFormula("Least", "{Orders.Quantity} * 2");
  // Compiling has to wait until Least exists. The selection text already names it, but the formula
  // is only added in the statement before.
  must(report.definition().CompileSelectionFormulas());
  AnalysedReport before(report), after(report);
  before.run();

  using enum DSReportAnalysis::ArchivePart;
  using Words = std::vector<uint16_t>;
  // Writes a count and then ten words for each item, so two items take 1 + 2 * 10 = 21 words. The
  // words that vary are the kind of item, the target's storage kind and place, and the item's
  // record offset and null bit.
  auto add = [&](Words& to, uint16_t itemKind, const auto& items) {
    to.push_back(uint16_t(items.size()));
    for (const auto& item : items) {
      const RDFieldDefinition* field = item->GetTarget();
      const auto& fields = report.fields().GetFields(field->GetStorageKind());
      // The place counts from 0 among the report's fields of the same storage kind. Were the
      // target not in that list, find would return the end and the place would equal the list's
      // size.
      const auto place = uint16_t(std::ranges::find(fields, field) - fields.begin());
      for (int word : {0, int(itemKind), 1280, 0, int(field->GetStorageKind()), int(place), 1280,
                       int(item->recordOffset), int(item->nullBitIndex), 1280})
        to.push_back(uint16_t(word));
    }
  };
  Words fields;
  // The order is fixed: database fields first, then one list of formulas for each level. A level
  // without formulas still writes its count of 0.
  add(fields, 3, before->GetDatabaseFields());
  for (EvaluationLevel level :
       {EvaluationLevel::BeforeReading, EvaluationLevel::WhileReading, EvaluationLevel::WhilePrinting})
    add(fields, 5, before->GetFormulas(level));
  // The loop below reads the parts in this sequence. Only Fields is built from the first analysis;
  // the other words are constants.
  const std::pair<DSReportAnalysis::ArchivePart, Words> parts[] = {
      {Version, {1280, 2}}, {PrintTimeCount, {0}},   {Fields, fields},
      {Selections, {1, 1}}, {SpecialFields, {0, 0}}, {Grids, {0, 0}}};
  // The second data source has the same parts.
  for (int source = 0; source < 2; ++source) {
    for (auto& [part, words] : parts) {
      // Each part becomes a file of its own, two bytes to a word, so {0, 0} makes four bytes. The
      // words keep the byte order that they have in memory.
      QMMemFile file(std::string(reinterpret_cast<const char*>(words.data()), 2 * words.size()));
      QMArchive archive(file, CArchive::load, &report.document());
      must(after->ReadArchivePart(archive, part));
    }
    // Called once after the parts of each data source. The layout is that of the first analysis,
    // which also supplied the offsets written in Fields, so the two agree.
    must(after->FinishArchive(before->GetLayout(), false));
  }
  // The same lists were read for both sources, yet there are still just two fields, Amount and
  // Quantity, and not four.
  CHECK(after->GetDatabaseFields().size() == 2);
  // This test adds no running total, so unlike in the tests above nothing counts as new.
  CHECK(textOf(after.run()) == "");
  least.SetFormulaText("{Orders.Quantity}");
  CHECK(textOf(after.run()) == "formulas");
}

TEST_CASE("An archive with a cross-tab is refused") {
  TestReport report;
  AnalysedReport analysed(report);
  QMMemFile file(bytesOfHex("00 00 01 00 00 00 01 00"));  // no groups, one cross-tab
  QMArchive archive(file, CArchive::load, &report.document());
  // The error is compared here instead of being passed to must, since the refusal is the expected
  // outcome.
  CHECK(analysed->ReadArchivePart(archive, DSReportAnalysis::ArchivePart::Grids) ==
        error::crossTabItemNotLoaded);
}
