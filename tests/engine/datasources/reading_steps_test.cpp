/*
 * Tests how a data source reads 5000 orders step by step: how far it goes when a record, a first
 * page or a total is wanted, and what is left after a change, a limit, a cancel or a failure.
 * After prepare(), calls such as has() and ReadMoreRecords() push the reading forward. Counters in
 * the test server and the source tell how much was done, while the last record or a full sum shows
 * that nothing was lost or taken twice.
 */
#include <sys/resource.h>

#include <csignal>

#include "orders.h"
#include "platform/system/thread.h"
#include "platform/window/script.h"
#include "report/definition/change.h"
#include "report/document/read_limits.h"

using namespace vr;

namespace {

constexpr uint32_t kOrders = 5000;

// Orders 8 to 5000 join the first seven, spread over fifty countries with an amount of 1 each.
// Their city, day and note are null.
struct ManyOrders : Orders {
  ManyOrders() {
    db.execute(R"(WITH RECURSIVE n(i) AS (SELECT 8 UNION ALL SELECT i + 1 FROM n WHERE i < 5000)
                  INSERT INTO o (id, country, cents) SELECT i, 'Land ' || i % 50, 100 FROM n)");
  }
  uint32_t& rowsRead() { return database().server().rowsRead; }
  // Records count from 0, so 4999 is the last. Asking has an effect: the source reads on until it
  // has the record or meets the end.
  bool has(uint32_t record) {
    DSRecordStore store;
    must(use->ReadRecord(record, store, {}));
    return !store.endOfData;
  }
};

}  // namespace

TEST_CASE_FIXTURE(ManyOrders, "An unsorted report is read only as far as somebody looks") {
  RDFieldDefinition& total = showTotal(0, vrSTCount);
  must(prepare());
  Ref<DSRecordReader> reader = open();
  CHECK(reader->StartsGroup());
  CHECK_FALSE(reader->EndsGroup());
  // A bound with slack, since the reading may run somewhat ahead of what was asked. The 2300 below
  // is likewise 2000 and 300 more.
  CHECK(rowsRead() < 300);
  CHECK(has(2000));
  CHECK(rowsRead() < 2300);
  SUBCASE("a total needs the rest") {
    CHECK(text(*reader, total) == std::to_string(kOrders - 1));  // One amount is null.
    CHECK(use->IsComplete());
  }
  SUBCASE("so does the end") {
    // Record 5000 does not exist, which only a reading to the end can tell.
    CHECK_FALSE(has(kOrders));
    CHECK(has(kOrders - 1));
    CHECK(use->IsComplete());
  }
  SUBCASE("a client may ask for more, by the thousand") {
    bool done = false;
    must(source().ReadMoreRecords(done));
    CHECK_FALSE(done);
    CHECK(source().GetSelectedRecordCount() >= 3000);
    // Signalled from the start and never reset, so the next step stops early without an error. A
    // full thousand would have brought the count to 4000.
    CEvent cancel(true, true);
    must(source().ReadMoreRecords(done, &cancel));
    CHECK(source().GetSelectedRecordCount() < 4000);
    while (!done) must(source().ReadMoreRecords(done));
    CHECK(use->IsComplete());
  }
  SUBCASE("a change ends it") {
    addGroup(field("O.Country"));
    document().RDReportDocument::UpdateAllViews(nullptr, ChangeGroups);
    // The reading stopped a little past 2000, and what lies beyond counts as the end until load()
    // begins again.
    CHECK_FALSE(has(3000));
    must(load());
    CHECK(has(3000));
  }
  SUBCASE("another data source may take the database meanwhile") {
    document().GetDataSourceManager()->ResetAllSources();
    CHECK(has(3000));
    CHECK(use->GetSelectedRecordCount() < kOrders);
  }
}

TEST_CASE_FIXTURE(ManyOrders, "A read that begins again finds columns that have changed places") {
  RDFieldDefinition& sum = show(summary(show("O.Id"), 0));
  show("O.Amount");
  must(prepare());
  REQUIRE(has(10));
  document().GetDataSourceManager()->ResetAllSources();
  // Id now lies where Amount was. A reading that kept the old places would sum the amounts, 5069,
  // instead of the numbers, 12502500.
  std::swap(database().column("O.Id"), database().column("O.Amount"));
  database().verifyUnnoticed();
  CHECK(has(3000));
  CHECK(text(*open(), sum) == std::to_string(kOrders * (kOrders + 1) / 2));
}

TEST_CASE_FIXTURE(ManyOrders, "After a new group the first page waits for its records only") {
  show("O.Country");
  must(load());
  addGroup(field("O.Country"));
  must(prepare());
  CHECK(open()->StartsGroup());
  // The rows are all there from load(); this counts those taken up under the new group so far.
  CHECK(source().GetReadingState().added < 300);
  CHECK(has(2000));
  CHECK(source().GetReadingState().added < 2300);
  CHECK(has(kOrders - 1));
  CHECK(use->IsComplete());
}

TEST_CASE_FIXTURE(ManyOrders, "A totalling that is broken off begins anew after an edit") {
  RDFieldDefinition& sum = show(summary(show("O.Id"), 0));
  RDFormulaFieldDefinition& twice = addFormula("Twice", "WhileReadingRecords; NumberVar twice := {O.Id} * 2");
  for (RDFieldDefinition* shown : {&field("O.Country"), static_cast<RDFieldDefinition*>(&twice)})
    show(*shown);
  must(load());
  addGroup(field("O.Country"));
  must(prepare());
  CEvent cancel(true, true);
  bool done = false;
  // Leaves a partial pass behind. If its totals survived the edit, the first records would be
  // counted twice in the sum at the end.
  must(source().ReadMoreRecords(done, &cancel));
  REQUIRE(source().GetReadingState().added);
  SUBCASE("of the order") {
    definition().SetRecordSortField(0, std::make_unique<RDSortField>(&field("O.Id"), vrDescendingOrder));
  }
  SUBCASE("of a formula") {
    twice.SetFormulaText("WhileReadingRecords; NumberVar twice := {O.Id} * 3");
    document().SetModified(true);
  }
  must(prepare());
  CHECK(has(kOrders - 1));
  CHECK(text(*open(), sum) == std::to_string(kOrders * (kOrders + 1) / 2));
}

TEST_CASE_FIXTURE(ManyOrders, "What reaches a limit keeps what it has") {
  must(prepare());
  SUBCASE("of the records that pass") {
    must(source().ReadAtMost(10, nullptr));
    CHECK(source().GetSelectedRecordCount() == 10);
  }
  SUBCASE("of the records that are read") {
    auto limits = std::make_unique<ReadLimitTracker>();
    limits->recordLimit = 700;
    document().SetReadLimits(std::move(limits));
    must(use->ReadAllRecords(nullptr));
    CHECK(source().GetSelectedRecordCount() == 700);
    CHECK(document().GetReadLimits()->limitHit);
  }
  SUBCASE("of the time") {
    auto limits = std::make_unique<ReadLimitTracker>();
    limits->timeLimit = 1;
    // Moves the start back, so the time is up without any waiting.
    limits->startTick -= 10;
    document().SetReadLimits(std::move(limits));
    must(use->ReadAllRecords(nullptr));
    CHECK(source().GetSelectedRecordCount() < kOrders);
    CHECK(document().GetReadLimits()->limitHit);
  }
  // Checked after each subcase: a limit ends the reading as the last record would, with no error.
  CHECK(use->IsComplete());
}

TEST_CASE_FIXTURE(ManyOrders, "A server that goes away while it is read") {
  addGroup(field("O.Country"));
  must(prepare());
  database().server().failsAtRow = 500;
  CHECK(use->ReadAllRecords(nullptr) == error::recordsNotRead);
  CHECK(QMGetCurrentError()->HasCode(error::recordNotFetched));
  CHECK(DialogScript::failures() == "nobody answered \"Error detected by database DLL.\"\n");
  CHECK_FALSE(definition().GetDatabaseDefinition().IsReading());
  database().server().failsAtRow = 0;
  must(load());
  CHECK(has(kOrders - 1));
}

TEST_CASE_FIXTURE(ManyOrders, "A formula that fails in the middle of the records") {
  addGroup(field("O.Country"));
  // Order 500 divides by zero, when 499 records have already been read.
  auto& ratio = static_cast<RDFormulaFieldDefinition&>(
      show(addFormula("Ratio", "WhileReadingRecords; NumberVar ratio := 1 / ({O.Id} - 500)")));
  CHECK(load() == error::recordsNotRead);
  CHECK(QMGetCurrentError()->HasCode(error::whileReadingFormulasFailed));
  CHECK_FALSE(definition().GetDatabaseDefinition().IsReading());
  ratio.SetFormulaText("WhileReadingRecords; NumberVar ratio := {O.Id} - 500");
  document().SetModified(true);
  must(load());
  CHECK(has(kOrders - 1));
}

TEST_CASE_FIXTURE(ManyOrders, "Records with long texts are read also where the temporary folder is full") {
  // The precision of %c repeats the letter: 3000 bytes a note and 15 million in all, against a
  // file limit of 100000.
  db.execute("UPDATE o SET note = printf('%.*c', 3000, 'n')");
  addGroup(field("O.Country"));
  show("O.Note");
  must(prepare());
  rlimit usual;
  getrlimit(RLIMIT_FSIZE, &usual);
  // A write past the limit raises SIGXFSZ, which ends the process by default. Ignored, it lets the
  // write fail with an error that the reading can answer.
  const auto handler = signal(SIGXFSZ, SIG_IGN);
  // The hard limit stays as it was, because an unprivileged process could not raise it again.
  const rlimit small{100'000, usual.rlim_max};
  setrlimit(RLIMIT_FSIZE, &small);
  // Looked at only after limit and handler are restored, so a failure cannot leave them changed
  // for later tests.
  const ErrorCode failure = use->ReadAllRecords(nullptr);
  setrlimit(RLIMIT_FSIZE, &usual);
  signal(SIGXFSZ, handler);
  must(failure);
  CHECK_FALSE(definition().GetDatabaseDefinition().IsReading());
  CHECK(has(kOrders - 1));
}
