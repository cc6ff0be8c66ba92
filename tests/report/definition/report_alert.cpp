/*
 * Checks alerts: the level at which they are evaluated, the messages they send when changed, and
 * how they are stored and restored. The level follows from the groups named in the condition and
 * the message, so it must be worked out again when groups are added or reordered. Most tests
 * create the alert through addAlert on a TestReport and then look at the alert itself and at the
 * changes that the report recorded.
 */
#include <doctest/doctest.h>

#include "report/definition/change.h"
#include "support/full_report.h"

using namespace vr;

// The groups are levels 1 to 3 and a single record is level 4. In the fourth row the condition
// names level 1 and the message level 2; the deeper one wins.
TEST_CASE("An alert is evaluated at the deepest group that it names, else for each record") {
  const struct {
    std::string condition, message;
    uint16_t level;
  } cases[] = {
      {"", "", 0},
      {"Sum({Orders.Amount}) > 0", "", 0},
      {"Sum({Orders.Amount}, {Customers.Name}) > 0", "", 2},
      {"Sum({Orders.Amount}, {Customers.Country}) > 0", "ToText(Count({Orders.Id}, {Customers.Name}))", 2},
      // Group names exist only while printing, so that message does not compile.
      {"Sum({Orders.Amount}, {Customers.Country}) > 0", "GroupName({Customers.Name})", 1},
      {"{Orders.Amount} < 0", "", 4},
  };
  for (auto& c : cases) {
    CAPTURE(c.condition);
    TestReport report;
    for (auto field : {"Customers.Country", "Customers.Name", "Orders.Id"})
      report.addGroup(report.field(field));
    RDReportAlert& alert = addAlert(report, "Alert", c.condition, c.message);
    CHECK(alert.GetEvaluationLevel() == c.level);
    CHECK(alert.IsDetailLevel() == (c.level == 4));
  }
}

// The record's alert is created with one group in the report, then a second group arrives. It must
// still be evaluated for each record and not stay at the level that number meant before.
TEST_CASE("Alerts follow when groups come and move") {
  TestReport report;
  RDGroupAreaPair& country = report.addGroup(report.field("Customers.Country"));
  RDReportAlert& ofCountry = addAlert(report, "Large", "Sum({Orders.Amount}, {Customers.Country}) > 0");
  RDReportAlert& ofRecord = addAlert(report, "Refund", "{Orders.Amount} < 0");
  RDGroupAreaPair& name = report.addGroup(report.field("Customers.Name"));
  CHECK(ofRecord.IsDetailLevel());
  // The alert added last comes first.
  CHECK(report.definition().GetReportAlert(0) == &ofRecord);

  RDGroupAreaPair* reversed[] = {&name, &country};
  report.definition().ReorderGroups(reversed);
  // Country has moved from the outermost place to the second, and its alert goes with it.
  CHECK(ofCountry.GetEvaluationLevel() == 2);
  CHECK(report.sent(ChangeAlerts));
}

// The message is changed first, because a recorded change stays recorded: in the other order the
// first check could not hold.
TEST_CASE("Only the text of an alert's condition concerns the report") {
  TestReport report;
  RDReportAlert& alert = addAlert(report, "Refund", "{Orders.Amount} < 0", "\"a\"");
  alert.GetMessageFormula()->SetFormulaText("\"b\"");
  CHECK(!report.sent(ChangeAlerts));
  alert.GetConditionFormula()->SetFormulaText("{Orders.Amount} < 1");
  CHECK(report.sent(ChangeAlerts));
}

// Names are compared with regard to case: the first "Late" and then "late" each send a hint, the
// repeated "Late" does not.
TEST_CASE("An alert tells of a new name, and not of the same") {
  struct : QMObject {
    void OnDependencyChanged(QMObject*, int32_t hint, intptr_t) override { hints.push_back(hint); }
    std::vector<int32_t> hints;
  } listener;
  auto alert = makeRef<RDReportAlert>(nullptr);
  alert->AddDependent(&listener);
  for (auto name : {"Late", "Late", "late"}) alert->SetName(name);
  alert->RemoveDependent(&listener);
  CHECK(listener.hints == std::vector<int32_t>{2006, 2006});
}

// The record is written by hand and ends where newer ones would go on with the level. Loading has
// to succeed all the same, with level 0 and no condition, since this report has no formulas that
// an index could find.
TEST_CASE("An older alert record has no level, and an index may find no formula") {
  TestReport report;
  std::string bytes;
  must(report.write(bytes, [](QMTSLVStream& stream) {
    must(stream.BeginRecord(336, 0x701, 2));
    for (auto text : {"Late", "It is late", ""}) must(stream.WriteStringInCharset(text));
    for (uint16_t word : {1, 0, 1, 0, 77}) must(stream.WriteWord(word));
    return stream.EndRecord();
  }));
  Ref<RDReportAlert> alert;
  REQUIRE(report.read(bytes, [&](QMTSLVStream& s) {
    return RDReportAlert::Load(s, report.definition(), alert);
  }) == 0);
  CHECK(alert->GetDefaultMessage() == "It is late");
  CHECK(alert->IsEnabled());
  CHECK(!alert->GetConditionFormula());
  CHECK(alert->GetEvaluationLevel() == 0);
}

// The state is written before the changes and read back into the same alert, which has to replace
// its values as well as drop the message formula it gained meanwhile.
TEST_CASE("Undo brings an alert back as it was") {
  TestReport report;
  RDReportAlert& alert = addAlert(report, "Refund", "{Orders.Amount} < 0");
  QMMemFile file;
  QMArchive out(file, CArchive::store, &report.document(), true);
  REQUIRE(alert.WriteArchive(out) == 0);
  // An archive buffers what it writes, so it is closed before the bytes of the file are taken.
  must(out.Close());

  alert.SetName("Other");
  alert.SetEnabled(false);
  alert.GetConditionFormula()->SetFormulaText("true");
  alert.SetMessageFormula(&report.addFormula("Other", "\"a\"", {FLFormulaKind::AlertMessage}));
  QMMemFile stored(file.GetBytes());
  QMArchive in(stored, CArchive::load, &report.document(), true);
  REQUIRE(alert.ReadArchive(in) == 0);
  CHECK(alert.GetName() == "Refund");
  CHECK(alert.IsEnabled());
  CHECK(alert.GetConditionFormula()->GetFormulaText() == "{Orders.Amount} < 0");
  CHECK(!alert.GetMessageFormula());
  CHECK(report.fields().GetFormulaFieldCount() == 1);
}
