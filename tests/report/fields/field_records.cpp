/*
 * Checks how the field manager stores fields and finds them again, in three forms: tagged records,
 * archives and raw files. Expected bytes are written out as hex, so a change of the layout shows
 * up here even if writing and reading still agree with each other. Other cases save a whole
 * report, read it into a copy and compare the two. What a stored index counts differs by form:
 * records number the used database fields, while the references for undo number the places in the
 * list.
 */
#include "manager_tools.h"

using namespace vr;
using namespace stored;

namespace {

// Of three database fields the first and the last are used.
struct ThreeColumns : TestReport {
  // The members are initialized in this order, which fixes the places in the list: Orders.Id at 0,
  // Orders.Amount at 1 and Orders.Date at 2. They are destroyed before the TestReport base, so the
  // references let go while the fields still exist.
  FieldReference first{nullptr, &field("Orders.Id")};
  RDFieldDefinition& unused = field("Orders.Amount");
  FieldReference last{nullptr, &field("Orders.Date")};
};

// Reads the manager of an older report.
ErrorCode readArchived(TestReport& report, std::string bytes) {
  registerDefinitionClasses();
  report.document().SetReportDefinition(std::make_unique<RDReportDefinition>(&report.document()));
  QMMemFile file(std::move(bytes));
  QMArchive archive(file, QMArchive::load, &report.document());
  // The order of these two calls gives the objects their numbers in the archive: the definition
  // becomes 1, which the cases store as "01 00", and the manager 2. Swapping them would make the
  // stored bytes refer to the wrong objects.
  archive.MapObject(&report.definition());
  archive.MapObject(&report.fields());
  return report.fields().SerializeEx(archive);
}

}  // namespace

TEST_CASE("A reference in a record is a name, a kind and an index") {
  ThreeColumns report;
  TestReport other;
  // After the name and its closing zero come one byte for the kind and a word for the index, high
  // byte first. Orders.Date is third in the list but gets index 1. 0x8001 names the record
  // selection, and 0xFFFF stands for a field without a number, be it unused or from another
  // report.
  const struct {
    const RDFieldDefinition* field;
    std::string name;
    const char* rest;
  } cases[] = {
      {report.last.get(), "Orders.Date", "00 00 01"},  // unused database fields are not counted
      {&report.unused, "Orders.Amount", "00 FF FF"},
      {report.definition().GetRecordSelectionFormula(), "@Record_Selection", "01 80 01"},
      {&report.addParameter("P", FieldType::Date), "?P", "05 00 00"},
      {report.fields().FindSpecialVarField(vrSVTPageNumber), "PageNumber", "03 00 11"},
      {&other.addFormula("Foreign", "1"), "@Foreign", "01 FF FF"},
  };
  for (bool numbered : {false, true}) {
    // The numbering exists during the second pass only. The bytes must be the same with and
    // without it.
    std::optional<RDFieldManager::Numbering> numbering;
    if (numbered) numbering.emplace(report.fields());
    for (auto& c : cases) {
      CAPTURE(c.name);
      CHECK(asRecords([&](QMTSLVStream& stream) {
              return report.fields().SaveFieldReferenceTSLV(c.field, stream);
            }) == c.name + '\0' + hex(c.rest));
    }
  }
}

TEST_CASE("Reading a reference from a record") {
  ThreeColumns report;
  // Index 0xFFFF reads as no field and is a success. An index past the list, an unknown formula of
  // the report and an unknown kind each give 14598 and leave the field null.
  const struct {
    const char* stored;
    RDFieldDefinition* field;
    uint32_t result;
  } cases[] = {
      {"00 00 00", report.first.get(), 0},
      {"01 80 02", report.definition().GetGroupSelectionFormula(), 0},
      {"05 FF FF", nullptr, 0},
      {"00 00 03", nullptr, 14598},
      {"01 80 06", nullptr, 14598},
      {"0B 00 00", nullptr, 14598},  // no such kind
  };
  for (auto& c : cases) {
    CAPTURE(c.stored);
    RDFieldDefinition* field = nullptr;
    // The record has tag 1 and length 5: "x", its closing zero and the three bytes of the case. No
    // field is called "x", so a right answer shows that the kind and index decide, not the name.
    CHECK(fromRecords(hex("40 01 05") + "x" + '\0' + hex(c.stored), [&](QMTSLVStream& stream) {
            uint16_t version = kDefaultVersion;
            uint32_t length;
            must(stream.FindRecord(1, version, 101, length));
            return report.fields().LoadFieldReferenceTSLV(field, stream);
          }) == c.result);
    CHECK(field == c.field);
  }
}

TEST_CASE("References for undo hold the place in the list") {
  ThreeColumns report;
  RDFieldManager& fields = report.fields();
  // Words with the low byte first: 0 for a field or 1 for none, then the kind, then the place.
  // Orders.Date is stored with 2 here, not 1 as in a record, because the unused field before it
  // counts too. That is why an unused field can be restored in this form.
  const std::pair<RDFieldDefinition*, const char*> cases[] = {
      {report.last.get(), "00 00 00 00 02 00"},
      {&report.unused, "00 00 00 00 01 00"},
      {report.definition().GetGroupSelectionFormula(), "00 00 01 00 02 80"},
      {nullptr, "01 00"},
  };
  for (auto& c : cases) {
    CAPTURE(c.second);
    CHECK(asArchive([&](QMArchive& a) { return fields.WriteFieldReferenceArchive(c.first, a); }) ==
          hex(c.second));
    RDFieldDefinition *archived = nullptr, *raw = nullptr;
    CHECK(fromArchive(hex(c.second),
                      [&](QMArchive& a) { return fields.ReadFieldReferenceArchive(archived, a); }) == 0);
    CHECK(archived == c.first);

    QMMemFile file;
    must(fields.WriteFieldReferenceRaw(c.first, file));
    CHECK(file.GetBytes() == hex(c.second));
    // The file was just written and stands at its end, so it must be rewound before the same bytes
    // are read.
    must(file.SeekToBegin());
    CHECK(fields.ReadFieldReferenceRaw(raw, file) == 0);
    CHECK(raw == c.first);
  }

  RDFieldDefinition* field = nullptr;
  // In turn: a place behind the last of the three fields, a kind that does not exist, and data
  // that end in the middle of a word.
  for (const char* bad : {"00 00 00 00 03 00", "00 00 FF FF 00 00", "00 00 00"}) {
    CAPTURE(bad);
    CHECK(fromArchive(hex(bad), [&](QMArchive& a) { return fields.ReadFieldReferenceArchive(field, a); }) ==
          28971);
    QMMemFile file(hex(bad));
    CHECK(fields.ReadFieldReferenceRaw(field, file) == 28971);
  }
  TestReport other;
  QMMemFile file;
  QMArchive archive(file, QMArchive::store);
  // A field of another report has no place in this list, so writing fails instead of storing a
  // reference that would later lead to a wrong field.
  CHECK(fields.WriteFieldReferenceArchive(&other.field("Orders.Id"), archive) == 28971);
}

TEST_CASE("The counts come first, and only used database fields are stored") {
  ThreeColumns report;
  report.addFormula("Net", "1");
  report.fields().sortParameters = true;
  const std::string bytes = asRecords([&](QMTSLVStream& stream) { return report.fields().SaveTSLV(stream); });
  // The outer record is 0x1B = 27 bytes long: 3 for the header of the inner record, 0x12 = 18 for
  // its content, and 6 more. Orders.Amount has a field but is unused, so the database fields count
  // as 2 and not as 3.
  CHECK(
      bytes.starts_with(hex("40 6F 1B  40 6E 12  00 01  00 02 00 01 00 12 00 00 00 00 00 00 00 00 00 00"
                            " 00 00 00 00 00 00")));
  CHECK(bytes.ends_with(hex("00 70")));

  const auto copy = report.reread();
  CHECK(namesIn(copy->fields(), FieldKind::Database) == "Orders.Id Orders.Date");
  CHECK(copy->fields().sortParameters);
}

TEST_CASE("Fields find those that are stored behind them") {
  TestReport report;
  fillReport(report);
  RDFieldDefinition& net = report.field("@Net");
  auto reset = makeRef<RDRunningTotalCondition>(vrRTEvalOnChangeOfGroup);
  reset->SetGroupArea(report.definition().GetGroupAreaPair(1));
  auto evaluate = makeRef<RDRunningTotalCondition>(vrRTEvalOnChangeOfField);
  RDRunningTotalFieldDefinition* total = nullptr;
  must(report.fields().GetRunningTotalField({&net}, "By group", evaluate, reset, total));
  // The condition is changed after the running total was made from it, so both share one object.
  // "Late" is added later and therefore stands behind "By group", which makes the reader meet the
  // reference before the field.
  evaluate->SetConditionField(&addRunningTotal(report, "Late", net));
  // A percentage that stands before its base.
  RDSummaryFieldDefinition* percentage = nullptr;
  must(report.fields().GetGroupSummaryField(report.definition().GetGroupAreaPair(1),
                                            {&report.summary(net, 2), vrSTDPercentage}, percentage));
  percentage->SetSecondarySummarizedField(&report.summary(net, 0));

  const auto copy = report.reread();
  CHECK(namesIn(copy->fields(), FieldKind::Summary) == namesIn(report.fields(), FieldKind::Summary));
  // From here the pointer means the total in the copy. Its condition must lead to the copy's own
  // field and group, not back to those of the first report.
  total = copy->fields().FindRunningTotalFieldByName("By group");
  CHECK(total->GetEvaluateCondition().GetConditionField() == &copy->field("#Late"));
  CHECK(total->GetResetCondition().GetGroupArea() == copy->definition().GetGroupAreaPair(1));
}

TEST_CASE("A condition by itself") {
  TestReport report;
  RDRunningTotalCondition byFormula(vrRTEvalOnFormula), byField(vrRTEvalOnChangeOfField), never;
  byFormula.SetConditionFormula(&report.addFormula("", "true", {FLFormulaKind::RunningTotalCondition}));
  byField.SetConditionField(&report.field("Orders.Id"));
  for (RDRunningTotalCondition* condition : {&byFormula, &byField, &never}) {
    Ref<RDRunningTotalCondition> read;
    const std::string value = asRecords(
        [&](QMTSLVStream& stream) { return report.fields().SaveConditionTSLV(*condition, stream); });
    // Wraps the value in a record with tag 1 and a length of one byte, so this works while the
    // value is shorter than 256 bytes.
    REQUIRE(fromRecords(hex("40 01") + char(value.size()) + value, [&](QMTSLVStream& stream) {
              uint16_t tag, version;
              uint32_t length;
              must(stream.ReadRecordHeader(tag, version, length));
              return report.fields().LoadConditionTSLV(read, stream);
            }) == 0);
    CHECK(read->IsEqual(condition));
  }
}

TEST_CASE("More formulas than indexes can tell apart are not saved") {
  TestReport report;
  auto save = [&] {
    std::string bytes;
    return report.write(bytes, [&](QMTSLVStream& stream) { return report.fields().SaveTSLV(stream); });
  };
  // 0x8000 formulas take the indexes 0 to 0x7FFF. One more would need 0x8000, the bit that marks
  // the formulas of the report itself, so saving must then fail.
  for (int i = 0; i < 0x8000; ++i) report.conditional(kFlagAttribute, "");
  CHECK(save() == 0);
  report.conditional(kFlagAttribute, "");
  CHECK(save() == 14596);
}

TEST_CASE("The first field that the older format lacks says why") {
  TestReport report;
  std::string message;
  CHECK(report.fields().CanSaveInOlderFormat(message));
  for (const char* name : {"A", "B"})
    report.addFormula(name, "").SetFormulaTextAndSyntax("formula = 1", FLSyntax::Basic);
  CHECK(!report.fields().CanSaveInOlderFormat(message));
  // Both formulas are unfit, but the message appears once: the check ends at the first one.
  CHECK(message == "Formulas with Basic syntax cannot be saved to Vantrel Reports 7.0 format.");
}

TEST_CASE("The manager of an older report") {
  // Counts take four bytes, low byte first. "01 00" refers back to object 1, the report definition
  // that readArchived has mapped first.
  const std::string none = hex("00 00 00 00"), one = hex("01 00 00 00"), report = hex("01 00");
  const std::string pageNumber =
      newClass("RDSpecialVarFieldDefinition") + hex("00 05  00  05 00 04 00 02 00  00  00 05 07 00");
  const std::string lists = none + none + one + pageNumber + none + none + none;
  // Two words of version lead each text, for the base and for the manager, so "00 05 02 05" means
  // 0x0500 and 0x0502. Version 0x0501 has two more lists and a word behind the seven lists; 0x0502
  // has one word there, which carries the sorting. In the last case the page number is object 4,
  // after the definition, the manager and its own class, so "04 00" names it a second time.
  const struct {
    const char* what;
    std::string bytes;
    ErrorCode result;
    bool sorts = false;
  } cases[] = {
      {"the first version", hex("00 05 00 05") + report + lists, 0},
      {"with cubes", hex("00 05 01 05") + report + lists + none + none + hex("00 00"), 0},
      {"with sorting", hex("00 05 02 05") + report + lists + hex("01 00"), 0, true},
      {"without its last word", hex("00 05 02 05") + report + lists, 28933},
      {"too new", hex("00 05 03 05") + report + lists, 14598},
      {"too new a base", hex("01 05 00 05") + report + lists, 14598},
      {"of no report", hex("00 05 00 05 00 00") + lists, 14596},
      {"in the wrong list", hex("00 05 00 05") + report + one + pageNumber, 14596},
      {"listed twice",
       hex("00 05 00 05") + report + none + none + hex("02 00 00 00") + pageNumber + hex("04 00"), 14596},
  };
  for (auto& c : cases) {
    CAPTURE(c.what);
    // Starts without content, so a field found afterwards came from the bytes.
    TestReport read{TestReport::Empty{}};
    CHECK(readArchived(read, c.bytes) == c.result);
    CHECK(read.fields().sortParameters == c.sorts);
    if (!c.result) CHECK(namesIn(read.fields(), FieldKind::SpecialVar) == "PageNumber");
  }
}
