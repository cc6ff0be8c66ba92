// The values that a run has for the report's parameters: what is asked for, kept, compared and stored.
#include "database/access/database_dialogs.h"
#include "database/access/remembered_parameters.h"
#include "framework/objects/archive.h"
#include "report/sources/parameter_values.h"
#include "report/sources/prompting_value.h"
#include "support/saved_report.h"

namespace vr {
namespace {

// A number, a list of texts and a date, all in use. The user answers each prompt with `answer`.
struct AskingReport : TestReport, DatabaseDialogs {
  // Puts back the dialogs that were there before, so that no later prompt reaches a report that is
  // gone.
  ~AskingReport() override { SetDatabaseDialogs(before); }

  RDPromptingVarFieldDefinition& add(std::string name, FieldType type,
                                     const ParameterSettings& settings = {}) {
    RDPromptingVarFieldDefinition& field = addParameter(std::move(name), type, settings);
    // The reference is what makes the parameter count as used; tests drop it from `uses` to make a
    // parameter unused.
    uses.emplace_back(nullptr, &field);
    return field;
  }

  // Notes the name of each value it is asked for, in order, and then lets `answer` fill it in.
  // Without an `answer` the values stay as they are, and the prompt still ends with `result`.
  ErrorCode EnterParameterValues(const std::vector<DSPromptingVarValue*>& values) override {
    for (DSPromptingVarValue* value : values) {
      asked += (asked.empty() ? "" : " ") + value->GetField()->GetName();
      if (answer) answer(*value);
    }
    return result;
  }
  // Fills the set, and answers what the user was asked for.
  std::string fill(bool prompt = true) {
    // Only names from this call may show, so an empty string afterwards means that nobody was
    // asked.
    asked.clear();
    outcome = set->Fill(prompt);
    return asked;
  }
  DSDataSourceParameters& values() { return *set->Find(document()); }
  DSPromptingVarValue& valueOf(const RDPromptingVarFieldDefinition& field) {
    return *values().FindPromptingValue(field.GetSequenceNumber());
  }

  // Has to be declared before the parameters, because their initializers call add, which appends
  // to it.
  std::vector<FieldReference> uses;
  RDPromptingVarFieldDefinition& least = add("Least", FieldType::Number);
  RDPromptingVarFieldDefinition& names = add("Names", FieldType::String, {.multipleValues = true});
  RDPromptingVarFieldDefinition& since = add("Since", FieldType::Date);
  Ref<DSReportParameters> set = makeRef<DSReportParameters>(&document());
  std::function<void(DSPromptingVarValue&)> answer;
  ErrorCode result{}, outcome{};
  std::string asked;
  // SetDatabaseDialogs returns the dialogs that it replaces; the destructor needs them.
  DatabaseDialogs* const before = SetDatabaseDialogs(this);
};

// The base and `town` are built before the constructor's body runs, so the report already has its
// parameter when the procedure's parameters are handed to the database.
struct ProcedureReport : AskingReport {
  ProcedureReport() {
    DBParamDesc param{.sqlType = SQLDataType::VarChar, .name = "town", .nullAllowed = true, .isNull = true};
    param.SetValueKind();
    // The parameter is declared as null and then given a text, so tests that find "Rome" know that
    // it came from the database and not from a prompt.
    param.ParseValueText("Rome");
    DBParamList params{param};
    must(SyncStoredProcParams(database().definition().GetOpenedDatabase().Connection(), "p", params));
  }
  // Tells three states apart: "none" if the database knows no such parameter, "null" if it has no
  // value, otherwise the text of the first value.
  std::string inDatabase() {
    const auto values = database().definition().GetParameterValues("town");
    return !values ? "none" : values->empty() ? "null" : values->front().value.c_str();
  }
  // The creation name ties this parameter to the database's "town"; the field's own name, "Town",
  // is what shows in `asked`.
  RDPromptingVarFieldDefinition& town =
      add("Town", FieldType::String, {.parameterType = vrStoreProcedureParameter, .creationName = "town"});
};

}  // namespace

TEST_CASE("Filling a set asks for what has no value that still fits") {
  const struct {
    const char* edit;
    void (*apply)(AskingReport&);
    const char* asked;
  } cases[] = {
      {"none", [](AskingReport&) {}, ""},
      {"a new parameter", [](AskingReport& r) { r.add("Town", FieldType::String); }, "Town"},
      {"another type", [](AskingReport& r) { r.since.SetValueType(FieldType::DateTime); }, "Since"},
      {"ranges", [](AskingReport& r) { r.least.SetDiscreteOrRangeKind(vrRangeValue); }, "Least"},
      {"no longer used", [](AskingReport& r) { r.uses.pop_back(); }, ""},
      {"never asked for", [](AskingReport& r) { r.add("Hidden", FieldType::String).SetOptionWord(1); }, ""},
  };
  for (auto& c : cases) {
    CAPTURE(c.edit);
    AskingReport report;
    // Filling without a prompt makes the values but leaves them incomplete, which is why the next
    // call still asks for all three.
    CHECK(report.fill(false) == "");
    CHECK_FALSE(report.set->AreValuesComplete(true));
    CHECK(report.fill() == "Least Names Since");
    // No `answer` is set, so having been asked is enough to make the values complete.
    CHECK(report.set->AreValuesComplete(true));
    c.apply(report);
    // After the edit only the parameter whose value no longer fits may be asked for. A change of
    // type or of range kind drops the value, while the others keep theirs.
    CHECK(report.fill() == c.asked);
    CHECK(report.values().AreValuesComplete(false, true));
  }
}

TEST_CASE("A cancelled prompt counts as an answer") {
  AskingReport report;
  report.result = QMSetError(error::userCancelled);
  CHECK(report.fill() == "Least Names Since");
  // The code from the prompt comes out of Fill, but the values are marked as given all the same.
  CHECK(report.outcome == error::userCancelled);
  CHECK(report.fill() == "");
  // `result` still holds the cancel code, so an outcome of 0 shows that the prompt was not opened
  // again.
  CHECK(report.outcome == 0);
  CHECK(report.valueOf(report.least).IsNullValue());
}

TEST_CASE("A preparation asks only when it may, and its data source gets the answers") {
  AskingReport report;
  // Answers one parameter only. The other two stay null and yet count as complete once they have
  // been asked for.
  report.answer = [&](DSPromptingVarValue& value) {
    if (value.GetField() == &report.names) value.SetSingleValue("Ann");
  };
  report.fill(false);
  DSDataSourceBase* source = &FiledReport::sourceFor(report.values());
  // The order matters: a preparation with a prompt completes the set, so the one without has to
  // come first to find anything missing.
  for (const bool prompt : {false, true}) {
    CHECK(report.document().GetDataSourceManager()->PrepareDataSources(
              source, {.parameters = report.set.get(), .prompt = prompt}) == 0);
    CHECK(report.asked == (prompt ? "Least Names Since" : ""));
    CHECK(source->GetParameters().AreValuesComplete(true, false) == prompt);
  }
  // The answers went into the set as well as into the data source, so both must hold "Ann".
  CHECK(source->GetParameters().IsEqual(&report.values()));
}

TEST_CASE("Booleans of one group are asked for together") {
  AskingReport report;
  const auto inGroup = [](uint16_t number) {
    return ParameterSettings{.placeInGroup = true, .groupNumber = number};
  };
  report.add("North", FieldType::Boolean, inGroup(1));
  report.add("Paid", FieldType::Boolean, inGroup(2));
  report.fill();
  report.add("South", FieldType::Boolean, inGroup(1));
  // North is asked for again although it already has an answer, because South joined its group.
  // Paid is in group 2 and is left alone.
  CHECK(report.fill() == "North South");
  CHECK(report.fill() == "");
}

TEST_CASE("A server's variable has its default for a value, and nobody is asked") {
  AskingReport report;
  report.fill();
  RDPromptingVarFieldDefinition& latest =
      report.add("&Latest", FieldType::String, {.defaults = {{ValueBytes::OfText("May")}}});
  CHECK(report.fill() == "");
  CHECK(valueText(report.valueOf(latest).GetDiscreteValue(0)) == "May");
  // The value follows its default at each fill: with "June" as the new default, the "May" from
  // before is not kept.
  latest.SetNthDefaultValue(0, ValueBytes::OfText("June"));
  report.fill();
  CHECK(valueText(report.valueOf(latest).GetDiscreteValue(0)) == "June");
}

TEST_CASE_FIXTURE(ProcedureReport,
                  "A procedure's parameter is filled from the database, and the user's answer goes there") {
  SUBCASE("a table has just been chosen") {
    database().definition().SetState(DBChangeKind::FilledFromDirectory);
    CHECK(fill() == "Least Names Since");
    CHECK(valueText(valueOf(town).GetDiscreteValue(0)) == "Rome");
    // The state is used up by the fill, so a later fill no longer takes the values for those of a
    // newly chosen table.
    CHECK(database().definition().GetState() == DBChangeKind::None);
  }
  SUBCASE("each run takes the database's value") {
    // With a state word of 0 the parameter takes the database's value without asking, even though
    // no table was just chosen.
    town.stateWord = 0;
    CHECK(fill() == "Least Names Since");
    CHECK(valueText(valueOf(town).GetDiscreteValue(0)) == "Rome");
  }
  SUBCASE("the user is asked") {
    answer = [&](DSPromptingVarValue& value) {
      if (value.GetField() == &town) value.SetSingleValue("Bonn");
    };
    // Without either of the conditions above Town is asked for like any other parameter, and the
    // answer replaces "Rome" in the database.
    CHECK(fill() == "Least Names Since Town");
    CHECK(inDatabase() == "Bonn");
  }
}

TEST_CASE_FIXTURE(ProcedureReport, "A data source hands the database its values before a query") {
  fill(false);
  bool changed = false;
  CHECK(HandParametersToDatabase(FiledReport::sourceFor(values()), DatabaseParameters::All, changed) == 0);
  CHECK(inDatabase() == "Rome");
  // Changes only the set; the database still says "Rome" until a source with the new value is
  // handed over.
  valueOf(town).SetSingleValue("Oslo");
  DSDataSourceBase& source = FiledReport::sourceFor(values());
  // OfQueries leaves a procedure's parameter alone, so nothing is reported as changed.
  CHECK(HandParametersToDatabase(source, DatabaseParameters::OfQueries, changed) == 0);
  CHECK_FALSE(changed);
  CHECK(inDatabase() == "Rome");
  CHECK(HandParametersToDatabase(source, DatabaseParameters::All, changed) == 0);
  CHECK(changed);
  CHECK(inDatabase() == "Oslo");
  // Newly made parameters hold no answer for Town. Handing them over clears the database's value
  // instead of leaving "Oslo" from the call before.
  source.SetParameters(DSDataSourceParameters(&document()));
  CHECK(HandParametersToDatabase(source, DatabaseParameters::All, changed) == 0);
  CHECK(inDatabase() == "null");
}

TEST_CASE("Sets are equal when all their values are, and their stored forms give equal sets") {
  // Numbers are kept multiplied by kNumberScale, so 5 is stored as 5 * kNumberScale.
  const auto number = [](double units) {
    return ValueBytes::Of(units * kNumberScale);
  };
  const struct {
    const char* values;
    std::function<void(AskingReport&)> give;
    // Set where the case leaves no value other than null; the last check of the loop depends on
    // it.
    bool isNull = false;
  } cases[] = {
      {"none", [](AskingReport&) {}, true},
      {"null", [](AskingReport& r) { r.valueOf(r.since).SetSingleValue(nullptr); }, true},
      {"one",
       [&](AskingReport& r) {
         r.valueOf(r.least).SetSingleValue(number(5).data());
       }},
      {"several texts",
       [](AskingReport& r) {
         // An empty text between two others must survive as a value of its own, and so must a
         // letter outside ASCII and an apostrophe.
         for (const char* name : {"Søren", "", "O'Hara"}) r.valueOf(r.names).AddValue(name);
       }},
      {"ranges",
       [&](AskingReport& r) {
         r.least.SetEnableMultipleValues(true);
         r.least.SetDiscreteOrRangeKind(vrRangeValue);
         // Changing the range kind made the old value let go of its field, so a new one has to
         // exist before valueOf can find it.
         r.fill(false);
         must(r.valueOf(r.least).AddRange(number(1).data(), number(9).data(), vrRangeIncludeLowerBound));
         // An end without a bound is passed as null together with the flag that says so.
         must(r.valueOf(r.least).AddRange(number(20).data(), nullptr, vrRangeNoUpperBound));
       }},
  };
  for (auto& c : cases) {
    CAPTURE(c.values);
    AskingReport report;
    report.fill(false);
    c.give(report);
    const auto copy = makeRef<DSReportParameters>(*report.set);
    CHECK(copy->IsEqual(report.set.get()));

    std::string bytes;
    must(report.write(bytes, [&](QMTSLVStream& stream) { return report.set->SaveTSLV(stream); }));
    Ref<DSReportParameters> read;
    CHECK(report.read(bytes, [&](QMTSLVStream& s) { return DSReportParameters::CreateFromTSLV(s, read); }) ==
          0);
    REQUIRE(read);
    CHECK(read->IsEqual(report.set.get()));
    // Whether a value was given is stored too, not just the value itself.
    CHECK(read->AreValuesComplete(true) == report.set->AreValuesComplete(true));

    // Resets the copy while the original stays as it is. No parameter here has a default, so the
    // two remain equal only if the case had nothing but nulls.
    copy->Find(report.document())->SetDefaultValues();
    CHECK(copy->IsEqual(report.set.get()) == c.isNull);
  }
}

TEST_CASE("The archive of an older report keeps all values but ranges") {
  AskingReport report;
  report.fill(false);
  report.least.SetDiscreteOrRangeKind(vrRangeValue);
  report.fill(false);
  const ValueBytes five = ValueBytes::Of(5 * kNumberScale);
  // A single value goes into a range parameter here, and the archive leaves it out as well.
  report.valueOf(report.least).AddValue(five.data());
  report.valueOf(report.names).AddValue("Ann");
  report.valueOf(report.names).AddValue("Bob");
  const int32_t ninth = 9;
  report.valueOf(report.since).AddValue(&ninth);

  QMMemFile file;
  {
    QMArchive archive(file, CArchive::store, &report.document());
    must(archive.WriteShort(0));  // it is there
    // This number and the one before it come ahead of the set's own data; ReadFromArchive reads
    // them, while SerializeEx does not write them.
    must(archive.WriteWord(1));
    must(report.set->SerializeEx(archive));
    // The archive buffers what it writes, so it has to be closed before the file is read from its
    // start.
    must(archive.Close());
  }
  Ref<DSReportParameters> read;
  must(file.SeekToBegin());
  QMArchive archive(file, CArchive::load, &report.document());
  CHECK(DSReportParameters::ReadFromArchive(archive, read) == 0);
  REQUIRE(read);
  const DSDataSourceParameters& values = *read->Find(report.document());
  // Of the three values only Names and Since come back; Least takes ranges and is missing.
  CHECK(values.GetValues().size() == 2);
  CHECK(values.FindPromptingValue(report.names.GetSequenceNumber())
            ->IsSameValues(report.valueOf(report.names)));
  CHECK(valueAs<int32_t>(values.GetFirstValueOf(report.since.GetSequenceNumber())) == 9);
}

TEST_CASE("A stored value whose parameter has another type is asked for again, and one without is refused") {
  AskingReport report;
  report.fill(false);
  report.valueOf(report.names).SetSingleValue("Ann");
  std::string bytes;
  must(report.write(bytes,
                    [&](QMTSLVStream& stream) { return report.valueOf(report.names).SaveTSLV(stream); }));
  const auto load = [&](DSPromptingVarValue& value) {
    return report.read(bytes, [&](QMTSLVStream& stream) { return value.LoadTSLV(stream); });
  };
  DSPromptingVarValue value;
  // The stored record says String, the field now says Number. Loading succeeds but leaves the
  // value empty and not given, so that the next fill asks for it.
  report.names.SetValueType(FieldType::Number);
  CHECK(load(value) == 0);
  CHECK_FALSE(value.IsGiven());
  CHECK(value.GetDiscreteCount() == 0);
  // The references go first, then the field that they point to.
  report.uses.clear();
  report.fields().RemoveField(report.names);
  // The record names its parameter by sequence number. With the field removed nothing matches,
  // which is an error and not an empty value.
  CHECK(load(value) == error::unsupportedVersion);
}

TEST_CASE("Older records of a value end early") {
  AskingReport report;
  const struct {
    uint16_t version;
    bool hasKind;
  } cases[] = {{0x700, false}, {0x701, true}};
  for (auto& c : cases) {
    std::string bytes;
    must(report.write(bytes, [&](QMTSLVStream& stream) -> ErrorCode {
      // Writes a record by hand in the order that LoadTSLV reads: sequence number, type, then the
      // value. Version 0x701 has two more numbers before the value and one after it.
      must(stream.BeginRecord(49, c.version, 4));
      must(stream.WriteDWord(report.names.GetSequenceNumber()));
      must(stream.WriteCompactWord(int32_t(FieldType::String)));
      if (c.hasKind) {
        must(stream.WriteShort(0));
        must(stream.WriteWord(1));
      }
      must(DSDataValue::WriteTyped(FieldType::String, "Ann", stream));
      if (c.hasKind) must(stream.WriteWord(0));
      // The record ends here for both versions, so the reader must do without whatever would
      // follow and still get "Ann".
      return stream.EndRecord();
    }));
    DSPromptingVarValue value;
    CHECK(report.read(bytes, [&](QMTSLVStream& stream) { return value.LoadTSLV(stream); }) == 0);
    CHECK(valueText(value.GetDiscreteValue(0)) == "Ann");
    CHECK(value.IsGiven());
  }
}

}  // namespace vr
