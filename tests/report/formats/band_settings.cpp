// Section options, the layout of columns, sort keys, and what formulas see of their report.
#include "format_tools.h"
#include "report/definition/formula_interface.h"
#include "report/definition/sort_field.h"

using namespace vr;

TEST_CASE("The options that a band starts with, and those that apply to it") {
  // In starts, applies and combined each digit is one yes or no. A report header area has "1000",
  // so only newPageBefore is on at the start.
  const struct {
    AreaKind kind;
    bool header, isSection;
    std::string starts;  // page before, page after, keep together, at the bottom
    std::string applies, combined;
  } cases[] = {
      {AreaKind::Report, true, false, "1000", "1101101100100", "1101111111110"},
      {AreaKind::Report, false, false, "0100", "1110101100100", "1110111111110"},
      {AreaKind::Page, false, false, "0111", "1000001000101", "1000011011111"},
      {AreaKind::Page, true, true, "0010", "1000011011010", "1000011011110"},
      {AreaKind::Report, true, true, "0010", "1011111111010", "1101111111110"},
      {AreaKind::Group, true, false, "0000", "1111101100100", "1111111111110"},
  };
  auto applying = [](const RDSectionOptions& options) {
    std::string all;
    // One digit per option in the order of the enum, thirteen in all. The loop ends at
    // ReserveMinimumPageFooter, so an option placed after it would not be tested.
    for (int i = 0; i <= int(SectionOption::ReserveMinimumPageFooter); ++i)
      all += "01"[options.Applies(SectionOption(i))];
    return all;
  };
  for (auto& c : cases) {
    const RDSectionOptions options(c.kind, c.header, c.isSection);
    std::string starts;
    for (bool on :
         {options->newPageBefore, options->newPageAfter, options->keepTogether, options->printAtBottomOfPage})
      starts += "01"[on];
    CHECK(starts == c.starts);
    CHECK(applying(options) == c.applies);
    // The same options serve as both area and section. The two report header rows differ in what
    // applies to each alone, but agree once combined.
    CHECK(applying(RDCombinedSectionOptions(options, options)) == c.combined);
  }
}

TEST_CASE("Formulas of section options") {
  FormatReport report;
  RDSectionOptions options(AreaKind::Detail, true, true);
  // Without formulas, resolving returns the stored values unchanged.
  CHECK(report.resolve(options) == options.values());
  // DefaultAttribute stands for the stored value, here false, so the amount decides: record 0 is
  // not suppressed, record 2 is. Resolving returns new values and leaves options->suppress as it
  // was.
  options.SetFormula(SectionOption::Suppress, report.flag("DefaultAttribute or {Orders.Amount} < 0"));
  CHECK(
      (!report.resolve(options, 0)->suppress && report.resolve(options, 2)->suppress && !options->suppress));
  // The stored colour passes through a formula and must come back as kNoColour. A fraction such as
  // 2.5 is no colour and gives a bad result.
  options.SetFormula(SectionOption::BackColor, report.number("DefaultAttribute"));
  CHECK(report.resolve(options)->backColor == kNoColour);
  options.SetFormula(SectionOption::BackColor, report.number("2.5"));
  CHECK(report.givesBadResult(options));
}

TEST_CASE("Options are copied, combined, split and moved") {
  FormatReport report;
  RDSectionOptions area(AreaKind::Group, false, false), section(AreaKind::Group, false, true), other;
  area.edit().areaValue = 7;
  area.edit().newPageAfter = true;
  area.SetFormula(SectionOption::NewPageAfter, report.flag("true"));
  section.edit().backColor = Color(5);
  section.SetFormula(SectionOption::Suppress, report.flag("false"));
  // A copy does not take areaValue along: 7 in the original is 0 in the copy.
  CHECK(RDSectionOptions(area)->areaValue == 0);

  RDSectionOptions newArea, newSection;
  // Splitting gives each half its own values and formulas back: the one for NewPageAfter goes to
  // the area, the one for Suppress to the section.
  RDCombinedSectionOptions(area, section).SplitInto(newArea, newSection);
  CHECK((*newArea == *area && *newSection == *section));
  CHECK((newArea.HasFormula(SectionOption::NewPageAfter) && !newArea.HasFormula(SectionOption::Suppress)));
  CHECK((!newSection.HasFormula(SectionOption::NewPageAfter) &&
         newSection.HasFormula(SectionOption::Suppress)));

  // Moving takes the value together with its formula. The area has no formula left, because
  // NewPageAfter had its only one.
  other.MoveBreakOptionsFrom(area);
  CHECK((other->newPageAfter && other.HasFormulas() && !area->newPageAfter && !area.HasFormulas()));
}

TEST_CASE("Each option of a section comes back from a file, with its formula") {
  FormatReport report;
  RDSectionOptions options(AreaKind::Page, false, false), read;
  // A new option makes this line wrong: give it a value here too.
  auto& [kind, header, isSection, suppress, drillDown, before, after, together, blank, reset, bottom,
         underlay, colour, areaValue, placement, reserve] = options.edit();
  // The names are bound by reference, so this writes into options. Flipping makes each flag differ
  // from what a page footer starts with.
  for (bool* one : {&header, &isSection, &suppress, &drillDown, &before, &after, &together, &blank, &reset,
                    &bottom, &underlay, &placement, &reserve})
    *one = !*one;
  kind = AreaKind::Group;
  colour = Color(0x102030);
  areaValue = 7;
  // The format table sets the number of formulas, and its entries are taken to stand in the order
  // of SectionOption. Only their presence is compared, so "true" will do even for an option that
  // is not a flag.
  const size_t formulas = formatTable<RDSectionOptionsInstance>().attributes.size();
  for (size_t i = 0; i < formulas; ++i) options.SetFormula(SectionOption(i), report.flag("true"));
  must(report.readInto(read, report.saving(options)));
  CHECK(*read == *options);
  for (size_t i = 0; i < formulas; ++i) CHECK(read.HasFormula(SectionOption(i)));
}

TEST_CASE("The stored forms of section options") {
  FormatReport report;
  RDSectionOptions options(AreaKind::Page, false, false), read;
  options.edit().suppress = options.edit().reserveMinimumPageFooter = true;
  options.edit().areaValue = 7;
  options.SetFormula(SectionOption::NewPageAfter, report.flag("true"));
  CHECK(report.records(report.saving(options), 2) ==
        "01 00 00 00 00 00 00 00 01 00 00 00 01 00 01 00 00 00 00 00 01 00 00 FF FF FF FF 00 01 00 01 00 00 "
        "00 07");
  must(report.readInto(read, report.saving(options)));
  // The formula is read back under the name of its option.
  CHECK((*read == *options && read.GetFormula(SectionOption::NewPageAfter)->GetName() == "New_Page_After"));
  // The read object still holds the full values from the reading before. That areaValue is 0 and
  // the formulas are gone shows that reading resets whatever a shorter record lacks.
  must(report.readInto(read, report.shortened(report.saving(options), 254, 4, 10)));
  CHECK((read->reserveMinimumPageFooter && read->areaValue == 0 && !read.HasFormulas()));
  // An even shorter record also loses reserveMinimumPageFooter, which was true after the last
  // reading, while suppress is still there.
  must(report.readInto(read, report.shortened(report.saving(options), 254, 6, 10)));
  CHECK((read->suppress && !read->reserveMinimumPageFooter));

  const std::string values =
      " 04 00 01 00 01 00 01 00 00 00 00 00 00 00 01 00 00 00 00 00 00 00 00 00 01 02 03 04 ";
  must(report.readOlder(read, "00 05 00 05" + values + "00 05", 10));
  CHECK((!read->suppress && read->hideForDrillDown && read->backColor == Color(0x030201) &&
         read->freeFormPlacement));
  // The same values under another version now leave freeFormPlacement off, though the reading
  // before had turned it on.
  must(report.readOlder(read, "00 05 01 05" + values + "00 00 00 05", 10));
  CHECK(!read->freeFormPlacement);
}

TEST_CASE("The stored forms of a layout of columns") {
  FormatReport report;
  SectionLayoutRecord layout{"A", "", 1, 2, 3, -4, 0, true}, read;
  CHECK(report.records(report.saving(layout), 1) ==
        "00 00 00 02 41 00 00 00 00 01 00 00 00 00 01 00 00 00 02 00 00 00 03 FF FF FF FC 00 00 01");
  must(report.readInto(read, report.saving(layout)));
  CHECK(read == layout);

  // Puts a version before and an ending behind one fixed body, and reads the result into the same
  // object each time.
  auto older = [&](const std::string& version, const std::string& end) {
    return report.fromArchive(
        bytesOfHex(version + " 01 41 00 01 00 00 00 02 00 00 00 03 00 00 00 FC FF FF FF 00 00" + end),
        [&](QMArchive& archive) { return read.ReadArchived(archive); });
  };
  CHECK(older("00 05", "") == 0);
  // The older form has no ending, so formatGroups becomes false although it was true after the
  // reading above.
  CHECK((read.verticalGap == -4 && !read.formatGroups));
  CHECK(older("01 05", " 01 00") == 0);
  CHECK(read == layout);
  // A version beyond the known ones is refused with error 14598, even with an ending that was just
  // accepted.
  CHECK(older("02 05", " 01 00") == 14598);
}

TEST_CASE("The stored forms of a sort key") {
  FormatReport report;
  // A key without a field must survive too. The cast is needed because all elements of the braced
  // list must have one type.
  for (RDFieldDefinition* field : {&report.field("Orders.Date"), static_cast<RDFieldDefinition*>(nullptr)}) {
    RDSortField key(field, vrDescendingOrder), ofRecord, ofReference;
    must(report.readInto(ofRecord, report.saving(key)));
    // Reference and snapshot are two separate archive forms. The snapshot is read with the
    // report's fields at hand and makes a new key, while the other two fill an existing one.
    must(report.fromArchive(report.archived([&](QMArchive& a) { return key.SerializeByReference(a); }),
                            [&](QMArchive& a) { return ofReference.SerializeByReference(a); }));
    std::unique_ptr<RDSortField> ofSnapshot;
    must(report.fromArchive(
        report.archived([&](QMArchive& a) { return key.Write(a); }),
        [&](QMArchive& a) { return RDSortField::Read(a, report.fields(), ofSnapshot); }, true));
    CHECK((key.IsEqual(&ofRecord) && key.IsEqual(&ofReference) && key.IsEqual(ofSnapshot.get())));
  }
  RDSortField key;
  // A record that ends without any content is an error, not an empty key.
  CHECK(report.readInto(key, [](QMTSLVStream& stream) {
    must(stream.BeginRecord(41, 1794, 1));
    return stream.EndRecord();
  }) == 14598);
}

TEST_CASE("A sort key goes with its field") {
  FormatReport report;
  RDFieldDefinition& net = report.addFormula("Net", "{Orders.Amount}");
  // The definition owns the key, which points to the formula. Removing the formula must drop the
  // key, or it would point to a deleted field.
  report.definition().SetRecordSortField(0, std::make_unique<RDSortField>(&net));
  report.fields().RemoveField(net);
  CHECK(!report.definition().GetRecordSortField(0));
}

TEST_CASE("Formulas find fields and groups by name") {
  FormatReport report;
  RDReportFormulaInterface& host = *report.document().GetFormulaInterface();
  // The mark in front chooses the kind, and case does not matter. "&Own" has the mark within its
  // own name.
  const std::pair<std::string, FLField*> cases[] = {
      {"@NET", &report.addFormula("Net", "1")},
      {"?least", &report.addParameter("Least", FieldType::Number)},
      {"&Own", &report.addParameter("&Own", FieldType::Number)},
      {"Orders.Id", &report.field("Orders.Id")},
      {"@Gross", nullptr},
      {"#Total", nullptr},
  };
  FLField* found = nullptr;
  // An unknown name behind a mark is no error but gives null. As "@Gross" follows a name that was
  // found, the null must have been written by the lookup.
  for (auto& [name, field] : cases) CHECK((host.LookupField(name, found) == 0 && found == field));
  // A name without a mark that fits no field is an error instead, again with null.
  for (auto name : {"", "Orders.Nothing"}) CHECK((host.LookupField(name, found) == 28961 && !found));

  const int32_t monthly = host.LookupDateGroupCondition("MONTHLY").value();
  RDGroupAreaPair& group = report.addGroup(report.field("Orders.Date"), monthly);
  // A group is found only if both field and condition match, so the next condition on the same
  // field gives nothing.
  CHECK(host.FindGroupCondition(report.field("Orders.Date"), monthly, true) == &group);
  CHECK(!host.FindGroupCondition(report.field("Orders.Date"), monthly + 1, true));
  // Conditions for date-times number those of times 8 higher than the time list does.
  CHECK(host.LookupDateTimeGroupCondition("by minute") ==
        host.LookupTimeGroupCondition("by minute").value() + 8);
  CHECK(!host.LookupBooleanGroupCondition("monthly"));
}

TEST_CASE("Formulas see the records of the attached reader, and without one nothing") {
  FormatReport report;
  RDReportFormulaInterface& host = *report.document().GetFormulaInterface();
  RDFieldDefinition& id = report.field("Orders.Id");
  FLDataValue value;
  // Returns 0 for a failure, an empty value and an unreadable one alike. No Id used here is 0, so
  // 0 means that there was none.
  auto whole = [&](ErrorCode failure) {
    const void* bytes = nullptr;
    return failure || !value || value->GetValuePtr(bytes) ? 0 : valueAs<int32_t>(bytes);
  };
  {
    // The reader stands between the records with Ids 1 and 3. It is attached only until this block
    // ends.
    RDReportFormulaInterface::ReaderScope attached(host, report.reader(1).get());
    CHECK(whole(host.GetPreviousFieldData(id, value)) == 1);
    CHECK(whole(host.GetNextFieldData(id, value)) == 3);
    CHECK(host.AreFieldValuesAvailable(false));
  }
  // Without a reader the call still succeeds, but must clear the value left from the reading of Id
  // 3.
  CHECK((host.GetFieldData(id, value) == 0 && !value));
  CHECK(!(host.AreFieldValuesAvailable(true) || host.IsOnFirstRecord() || host.IsOnLastRecord() ||
          host.IsInRepeatedGroupHeader() || host.GetRecordSourceState() || host.GetUserFunctionState()));

  RDReportFormulaInterface& ofSubreport =
      *addSubreport(report.document()).GetDocument()->GetFormulaInterface();
  // The main report has no main report above it, so it gets null, while the subreport gets the
  // main report's own manager.
  CHECK(!host.GetMainReportVariableManager());
  CHECK(ofSubreport.GetMainReportVariableManager() == &host.GetVariableManager());
}
