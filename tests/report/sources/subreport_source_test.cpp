/*
 * Tests how a subreport gets the data for a record of the main report. A refresh takes the linked
 * values from a reader, makes parameters of them and looks for a data source with the same
 * parameters, which it reads if it is missing and may be read. The fixture's reader answers one
 * amount for every field, so a test picks the source by setting that amount. The sources hang
 * below the main report's own as children, and the server's count of rows shows whether anything
 * was read again.
 */
#include "report/sources/subreport_source.h"

#include "framework/base/progress_listener.h"
#include "report/objects/subreport_links.h"
#include "report/sources/prompting_value.h"
#include "support/saved_report.h"

namespace vr {
namespace {

// A reader whose current record has `amount` for every field.
class AmountReader : public DSRecordReader {
 public:
  using DSRecordReader::DSRecordReader;
  double amount = 0;

  ErrorCode GetValue(RDFieldDefinition& field, RecordSlot, Ref<DSDataValue>& value) override {
    value = makeRef<DSCachedDataValue>(&field, &amount);
    return 0;
  }
};

// The subreport "Lines" takes the main report's amount as its parameter.
struct LinkedReport {
  LinkedReport() {
    must(lines.GetFieldManager().AddParameterField("Pm-Amount", FieldType::Number, {}, parameter));
    use.Set(parameter);
    link(fieldOf(report->definition(), "Orders.Amount"));
  }

  // A second call replaces the links of the first, and the parameters are then added anew to
  // match.
  void link(RDFieldDefinition& mainField) {
    auto links = std::make_unique<RDSubreportPromptingVarLinkObject>();
    links->AddLink(parameter, &mainField, nullptr);
    subreport.SetPromptingVarLinks(std::move(links));
    report->addParameters();
  }
  // With `readMissing` false the call must do with data that are there already, and `ready` tells
  // how it went.
  ErrorCode refresh(double amount, bool readMissing = true) {
    reader->amount = amount;
    return subreport.RefreshData({*report->parameters, readMissing}, *reader, ready);
  }
  size_t sourceCount() { return lines.GetDocument()->GetDataSourceManager()->GetDataSourceCount(); }
  TestServer& server() { return TestDatabase(lines.GetDatabaseDefinition()).server(); }
  // Each full reading takes kRows rows, so the quotient is how many there were.
  size_t readings() { return server().rowsRead / TestDatabase::kRows; }

  // Has to be declared before the subreport, its definition and the parent source, which are taken
  // from it in this order.
  Kept<FiledReport> report = FiledReport::empty();
  RDSubreportObject& subreport = report->addSubreport("Lines");
  RDReportDefinition& lines = *subreport.GetSubreportDefinition();
  RDPromptingVarFieldDefinition* parameter = nullptr;
  FieldReference use;
  DSDataSourceBase& parent = FiledReport::read(*report);
  Ref<AmountReader> reader = makeRef<AmountReader>(parent);
  bool ready = false;
};

}  // namespace

TEST_CASE_FIXTURE(LinkedReport,
                  "Records with equal link values share a subreport's data, which are read once") {
  for (const double amount : {100, 200, 100}) {
    CHECK(refresh(amount) == 0);
    CHECK(ready);
  }
  // The third record has the value of the first and finds its source, so three refreshes make two
  // sources and two readings.
  CHECK(readings() == 2);
  CHECK(sourceCount() == 2);
  REQUIRE(parent.GetChildren().size() == 2);
  const uint16_t id = parameter->GetSequenceNumber();
  CHECK(valueAs<double>(parent.GetChildren()[1]->GetParameters().GetFirstValueOf(id)) == 200);
}

TEST_CASE_FIXTURE(LinkedReport,
                  "A linked parameter has no value of its own, and other values stay when it gets one") {
  RDPromptingVarFieldDefinition* own = nullptr;
  must(lines.GetFieldManager().AddParameterField("Town", FieldType::String, {}, own));
  const FieldReference used(nullptr, own);
  must(report->parameters->Fill(false));
  DSDataSourceParameters& values = *report->parameters->Find(*lines.GetDocument());
  // The one value is Town's; the linked parameter is left out, as each record brings its own.
  REQUIRE(values.GetValues().size() == 1);
  values.GetValues()[0]->SetSingleValue("Rome");

  std::unique_ptr<DSDataSourceParameters> updated;
  reader->amount = 300;
  CHECK(UpdateSubreportParameters(subreport, *report->parameters, *reader, updated) == 0);
  CHECK(valueText(updated->GetFirstValueOf(own->GetSequenceNumber())) == "Rome");
  CHECK(valueAs<double>(updated->GetFirstValueOf(parameter->GetSequenceNumber())) == 300);
  CHECK(updated->AreValuesComplete(true, false));
}

TEST_CASE_FIXTURE(LinkedReport, "A subreport on demand is ready without data, any other one only with them") {
  CHECK(refresh(100, false) == 0);
  CHECK_FALSE(ready);
  subreport.SetOnDemand(true);
  CHECK(refresh(100) == 0);
  // On demand counts as ready without a source, even though reading was allowed.
  CHECK(ready);
  CHECK(sourceCount() == 0);

  subreport.SetOnDemand(false);
  CHECK(refresh(100) == 0);
  // The call before has read the data for 100, so this one finds them and is ready without
  // reading.
  CHECK(refresh(100, false) == 0);
  CHECK(ready);
}

TEST_CASE_FIXTURE(LinkedReport, "A parameter of the main report hands on all its ranges") {
  RDPromptingVarFieldDefinition* period = nullptr;
  must(report->definition().GetFieldManager().AddParameterField(
      "Period", FieldType::Number, {.multipleValues = true, .discreteValues = false, .rangeValues = true},
      period));
  const double from = 100, to = 900;
  DSPromptingVarValue value(period);
  // The range leaves out its upper bound, 900, and the single value adds it again, so both kinds
  // of entry have to arrive.
  must(value.AddRange(&from, &to, vrRangeIncludeLowerBound));
  value.AddValue(&to);
  parent.GetParameters().SetValue(std::make_unique<DSPromptingVarValue>(value));
  link(*period);

  CHECK(refresh(0) == 0);
  const DSDataSourceParameters& passed = parent.GetChildren().at(0)->GetParameters();
  CHECK(passed.FindPromptingValue(parameter->GetSequenceNumber())->IsSameValues(value));
}

TEST_CASE_FIXTURE(LinkedReport,
                  "A subreport whose totals found no memory or were cancelled has them the next time") {
  struct Listener : DSReadProgressListener {
    std::function<void()> atTotals;
    void OnBegin() override { atTotals(); }  // It hears of the totals first.
  } listener;
  // The refresh at the end uses the same amount, so it finds this very source and has to complete
  // it.
  reader->amount = 100;
  std::unique_ptr<DSDataSourceParameters> linked;
  must(UpdateSubreportParameters(subreport, *report->parameters, *reader, linked));
  DSDataSourceManager& sources = *lines.GetDocument()->GetDataSourceManager();
  DSDataSourceBase* source = nullptr;
  must(sources.GetReadableDataSource(*linked, source));
  const DataSourceHold held(source);
  must(sources.PrepareDataSources(source, {}));
  SUBCASE("no memory") {
    listener.atTotals = [] {
      throw std::bad_alloc();
    };
    CHECK(source->ReadAllRecords(&listener) == error::recordsNotRead);
    CHECK(QMGetCurrentError()->HasCode(error::memoryFull));
  }
  SUBCASE("cancelled") {
    listener.atTotals = [&] {
      source->SetCancelled(true, CancelScope::OnlyThis);
    };
    // Cancelling is no error, unlike the lack of memory: the call returns 0 and leaves the source
    // incomplete.
    CHECK(source->ReadAllRecords(&listener) == 0);
  }
  CHECK_FALSE(source->IsComplete());
  CHECK(refresh(100) == 0);
  CHECK(source->IsComplete());
  // The rows were read before the totals failed, so the refresh made up the totals without a
  // second reading.
  CHECK(readings() == 1);
}

TEST_CASE_FIXTURE(LinkedReport, "What cannot be linked or read is a failure of the subreport") {
  SUBCASE("reading") {
    server().openAnswer = DriverCode::UserCancelled;
    CHECK(refresh(100) == error::subreportDataNotRead);
    CHECK(QMGetCurrentError()->HasCode(error::userCancelled));
  }
  SUBCASE("another type") {
    // A text cannot fill a parameter of type Number, and this is found before any row is read.
    link(fieldOf(report->definition(), "Customers.Name"));
    CHECK(refresh(100) == error::subreportDataNotRead);
    CHECK(QMGetCurrentError()->HasCode(error::parameterValuesNotFound));
    CHECK(readings() == 0);
  }
  SUBCASE("no parameters") {
    report->parameters->Remove(*lines.GetDocument());
    CHECK(refresh(100) == error::subreportDataNotRead);
  }
}

}  // namespace vr
