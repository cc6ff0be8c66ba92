/*
 * Opens reports in the older file format after changing single records in them. Each case writes a
 * valid older file, takes it apart into tagged records, alters, cuts or inserts some, writes the
 * result back and opens it. Damaged files are judged by the error code, the others by the report
 * definition that comes out. Positions in the record list are found by tag and shift with each
 * insertion or removal, so the order of the edits matters.
 */
#include "framework/print/printer.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/definition/sort_field.h"
#include "report/fields/constant_fields.h"
#include "report/fields/formula_field.h"
#include "report/objects/report_object.h"
#include "support/older_file.h"
#include "support/orders_report.h"
#include "support/saved_report.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// Gives just the result of opening, for cases that have no use for the report itself.
ErrorCode open(const std::string& file) {
  return makeKept<FiledReport>()->OpenDocumentFile(file, QMDoc::OpenToEdit);
}

}  // namespace

TEST_CASE("The header of an older report") {
  const OlderFile older("version 2.0\n");
  OlderFileRecords records(older.file);
  // A copy of the intact header. Each case starts from it, so neither a version nor a cut carries
  // over to the next.
  const std::string whole = records[0x1000];
  // Versions 0.8, 4.0 and 8.0 open, while 0.7 and 8.1 are refused as unsupported. A header needs
  // 65 bytes, and a longer one is accepted.
  const struct {
    size_t length;
    uint16_t major, minor;
    ErrorCode code;
  } cases[] = {
      {65, 0, 8, 0},
      {65, 8, 0, 0},
      {70, 4, 0, 0},
      {65, 0, 7, error::reportFileVersionNotSupported},
      {65, 8, 1, error::reportFileVersionNotSupported},
      {64, 4, 0, error::invalidTlvRecord},
      {20, 4, 0, error::invalidTlvRecord},
      {9, 4, 0, error::invalidTlvRecord},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    std::string version;
    appendNumber(version, c.major);
    appendNumber(version, c.minor);
    std::string header = whole;
    header.replace(5, 4, version);
    // Cuts the header or fills it up with zeros. At 9 bytes the version at offsets 5 to 8 is still
    // complete, so that case fails by its length and not by its version.
    header.resize(c.length);
    records[0x1000] = header;
    writeFile(older.file, records.bytes());
    CHECK(open(older.file) == c.code);
  }
}

TEST_CASE("After a failed import there is no report, and the file is as it was") {
  const OlderFile older;
  OlderFileRecords records(older.file);
  // Ends the file early, at its first 0x1012 record, so that the import fails when part of the
  // report has already been read.
  const std::string cut = records.bytes(records.find(0x1012));
  writeFile(older.file, cut);
  const auto report = makeKept<FiledReport>();
  CHECK(report->OpenDocumentFile(older.file, QMDoc::OpenToEdit));
  CHECK((!report->GetReportDefinition() && !report->rootStorage && !report->IsModified()));
  // Saving comes before the file is compared, so it too must leave the cut bytes on disk as they
  // are.
  CHECK(report->DoFileSave());
  CHECK(readFile(older.file) == cut);
}

TEST_CASE("The page of an older report keeps its paper where its printer is not installed") {
  const OlderFile older;
  OlderFileRecords records(older.file);
  DEVMODE paper = *DEVMODE::fromBytes(records[0x1016]);
  // An orientation in a DEVMODE counts only if this flag marks the member as set.
  paper.fields |= DM_ORIENTATION;
  paper.orientation = DMORIENT_LANDSCAPE;
  // Takes out the printer and margin records the file may already have, so that those inserted
  // below are the only ones.
  std::erase_if(records.all, [](const auto& record) {
    return record.first == 0x1015 || record.first == 0x1016 || record.first == 0x1022;
  });
  // Found after the removal, which shifts the positions. The margins belong behind the two printer
  // records about to be inserted, hence the 2.
  const size_t printer = records.find(0x1001) + 1, margins = printer + 2;
  records.insert(printer,
                 {{0x1015, DEVNAMES{"winspool", "Gone", "/tmp/gone"}.toBytes()}, {0x1016, paper.toBytes()}});
  // The order of the rounds matters: the second one adds the margins to the records of the first
  // and never takes them out.
  for (const bool withMargins : {false, true}) {
    if (withMargins) records.insert(margins, {{0x1022, words({100, 200, 300, 400})}});
    writeFile(older.file, records.bytes());
    const OpenReport report(older.file);
    const RDReportDefinition& definition = *report.document().GetReportDefinition();
    const Size size = definition.GetPrinter()->GetPaperSize();
    // Wider than high: the landscape paper comes from the record, although the printer named
    // beside it does not exist.
    CHECK(size.cx > size.cy);
    CHECK(definition.GetOwnPageMargins() == (withMargins ? PageMargins{100, 200, 300, 400} : PageMargins{}));
  }
}

TEST_CASE("Fields of an older report") {
  // A field reference may be cut to 2 bytes but not to 4, and a summary may end after 8 bytes. The
  // codes differ by cause: wrong lengths and impossible structures are invalid records, while a
  // summary pointing to a section that does not exist is not supported.
  const struct {
    const char* what;
    void (*change)(OlderFileRecords&);
    ErrorCode code;
  } cases[] = {
      {"a short reference", [](OlderFileRecords& r) { r[0x1007].resize(2); }, 0},
      {"a reference of another length", [](OlderFileRecords& r) { r[0x1007].resize(4); },
       error::invalidTlvRecord},
      {"a sort by what is no field",
       [](OlderFileRecords& r) { r.all[r.find(0x1007, r.find(0x1011)) + 1].first = 0x10FF; },
       error::invalidTlvRecord},
      {"a formula of another length", [](OlderFileRecords& r) { r[0x100C].resize(11); },
       error::invalidTlvRecord},
      {"a summary of a summary",
       [](OlderFileRecords& r) {
         // A copy of the summary record and of the one after it goes in front of the original, so
         // the first summary finds another summary where its field should be.
         const size_t summary = r.find(0x1010);
         r.insert(summary, {r.all[summary], r.all[summary + 1]});
       },
       error::invalidTlvRecord},
      {"a summary without a cross-tab", [](OlderFileRecords& r) { r[0x1010].resize(8); }, 0},
      {"a summary of a section that is not there",
       [](OlderFileRecords& r) { r[0x1010].replace(8, 2, words({99})); }, error::notSupported},
      {"a group of another length", [](OlderFileRecords& r) { r[0x1012].resize(12); },
       error::invalidTlvRecord},
      {"more groups than a report can have",
       [](OlderFileRecords& r) { r[0x1000].replace(12, 2, words({26})); }, error::invalidTlvRecord},
  };
  const OlderFile older;
  for (auto& c : cases) {
    CAPTURE(std::string(c.what));
    // Read anew from the untouched file, as the change is made in place. The result goes to a
    // second file for the same reason.
    OlderFileRecords records(older.file);
    c.change(records);
    writeFile(older / "changed.rpt", records.bytes());
    CHECK(open(older / "changed.rpt") == c.code);
  }
}

TEST_CASE("A binary field shows a column and nothing else") {
  const OlderFile older({}, "table orders orders.dbf\nsection details\nbinary 0 0 600 400 orders.ID\n");
  // Opened unchanged first, so that the error further down can only come from the record replaced
  // in between.
  CHECK(open(older.file) == 0);
  OlderFileRecords records(older.file);
  records.all[records.find(0x1038) + 1] = {0x1014, words({0})};
  writeFile(older.file, records.bytes());
  CHECK(open(older.file) == error::invalidTlvRecord);
}

TEST_CASE("What follows the layout of an older report") {
  const OlderFile older;
  const OlderFileRecords whole(older.file);
  // The search starts at the group's record, since an earlier summary may belong to something
  // else.
  const size_t summary = whole.find(0x1010, whole.find(0x1012));  // of the group
  // Four records, from the one before the summary to the second one after it.
  std::vector<std::pair<uint16_t, std::string>> ofGroup(whole.all.begin() + int(summary) - 1,
                                                        whole.all.begin() + int(summary) + 3);
  auto ofReport = ofGroup;
  // The same summary, but with 0 as its section, which makes it one of the whole report.
  ofReport[1].second.replace(8, 2, words({0}));
  OlderFileRecords records = whole;
  // Group sorts come behind the record sort. Only a file that goes on after its layout has them put in order.
  const size_t sorts = records.find(0x1011) + 3;
  for (auto& field : {ofGroup, ofReport}) {
    records.insert(sorts, field);
    // Both insertions use the same position, so what is inserted later ends up in front. Each sort
    // record thus precedes its field, and the sort by the report's summary comes before the one by
    // the group's.
    records.insert(sorts, {{0x1011, words({1})}});
  }
  records[0x1000].replace(16, 2, words({2}));
  records[0x1000].replace(55, 2, words({1}));
  const auto field = std::vector(ofGroup.begin() + 2, ofGroup.end());

  using namespace std::string_literals;
  // The height decides without names: 14 gives columns and is stored as 0, 15 gives labels. With
  // names, height 0 also gives labels, but two empty names do not. A name without its closing zero
  // still counts, and the second one is then empty.
  const struct {
    uint16_t height;
    std::string names;
    ReportKind kind;
    SectionLayoutRecord layout;
  } cases[] = {
      {14, "", ReportKind::MultipleColumns, {"", "", 3000, 0, 10, 20, 1}},
      {15, "", ReportKind::Labels, {"", "", 3000, 15, 10, 20, 1}},
      {14, "\0\0"s, ReportKind::MultipleColumns, {"", "", 3000, 0, 10, 20, 1}},
      {0, "A4\0a page\0"s, ReportKind::Labels, {"A4", "a page", 3000, 0, 10, 20, 1}},
      {0, "A4"s, ReportKind::Labels, {"A4", "", 3000, 0, 10, 20, 1}},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    OlderFileRecords changed = records;
    changed.all.emplace_back(0x1023, words({3000, c.height, 10, 20, 1}));
    if (!c.names.empty()) changed.all.emplace_back(0x1027, c.names);
    // Goes behind the layout records, so that the file has something after its layout.
    changed.insert(changed.all.size(), field);
    writeFile(older / "labels.rpt", changed.bytes());
    const OpenReport report(older / "labels.rpt");
    const RDReportDefinition& definition = *report.document().GetReportDefinition();
    CHECK(definition.settings.kind == c.kind);
    CHECK(definition.settings.layout == c.layout);
    // Two group sorts went in and one must remain: the one whose field belongs to group level 1.
    REQUIRE(definition.GetGroupSortFields().GetSize() == 1);
    CHECK(groupLevelOf(*definition.GetGroupSortField(0)->GetField()) == 1);
  }
}

TEST_CASE("A formula that is in no list is shown by its fields") {
  const OlderFile older({}, R"(table orders orders.dbf
formula Gross number = {orders.AMOUNT} * 2
section details
row 0 1500 @Gross
)");
  OlderFileRecords records(older.file);
  // Only the kind within the formula's record is overwritten; its name and text stay.
  records[0x100C].replace(12, 2, words({uint16_t(FLFormulaKind::AnonymousNumber)}));
  writeFile(older.file, records.bytes());
  const OpenReport report(older.file);
  const RDSection& details =
      *report.document().GetReportDefinition()->GetDetailArea()->GetHeaderArea().GetSections()[0];
  REQUIRE(details.GetObjects().GetSize() == 1);
  // The formula is reached through the object that shows it, since it is expected in no list.
  const auto* formula =
      dynamic_cast<const RDFormulaFieldDefinition*>(details.GetObjects()[0]->GetFieldDefinition());
  REQUIRE(formula);
  CHECK(formula->GetFormulaText() == "{orders.AMOUNT} * 2");
}

TEST_CASE("A formula keeps its kind, although another one names it first") {
  const OlderFile older({}, R"(table orders orders.dbf
formula Total number = {@Gross} + 1
formula Gross number = {orders.AMOUNT} * 2
section details
row 0 1500 @Total
)");
  OlderFileRecords records(older.file);
  // Total comes first in the file and uses Gross, so the second search has to start behind it.
  const size_t total = records.find(0x100C), gross = records.find(0x100C, total + 1);
  // Done before the insertion below, which would shift this position.
  records.all[gross].second.replace(12, 2, words({uint16_t(FLFormulaKind::AnonymousNumber)}));
  // The fields of a formula follow its text.
  records.all[total].second.replace(10, 2, words({1}));
  // Adds the reference from Total to Gross behind Total's own records. The length of 6 is given
  // explicitly because the closing zero belongs to the name and would otherwise be dropped.
  records.insert(total + 3, {{0x1007, words({0, 0, 0})}, {0x100D, std::string("Gross\0", 6)}});
  writeFile(older.file, records.bytes());
  const OpenReport report(older.file);
  const RDFormulaFieldDefinition* formula =
      report.document().GetReportDefinition()->GetFieldManager().FindFormulaFieldByName("Gross");
  REQUIRE(formula);
  // Gross is first met as a field of Total, before its own record is read. The kind from that
  // later record must still win.
  CHECK(formula->GetFormulaKind() == FLFormulaKind::AnonymousNumber);
}
