/*
 * Saves report definitions as a stream of records, reads them into a second, empty report and
 * compares the two. Some tests expect the copy to equal its source, down to the bytes of another
 * save; others change or cut the saved bytes and expect either defaults or a certain error.
 * withHead() rewrites the first record for the tests of versions and lengths, and fieldsOf() turns
 * the fields into strings that can be compared. After a failed load the document must hold no
 * definition, not half of one.
 */
#include <doctest/doctest.h>

#include "platform/window/script.h"
#include "report/bands/design_limits.h"
#include "report/objects/drawing_object.h"
#include "support/edits/edited_report.h"
#include "support/full_report.h"
#include "support/hex.h"

using namespace vr;

namespace {

// Name, type and uses of every field that is stored.
std::vector<std::string> fieldsOf(const TestReport& report) {
  // Database fields that nothing uses are left out, so a report and its copy may differ in them.
  // The order of kinds and fields is part of the comparison.
  std::vector<std::string> all;
  for (const FieldKindRow& row : kFieldKinds)
    for (const RDFieldDefinition* field : report.fields().GetFields(row.kind))
      if (field->IsUsed() || !field->IsDatabaseField())
        all.push_back(field->GetFormulaName() + " " + std::to_string(int(field->GetValueType())) + " " +
                      std::to_string(field->GetUseCount()));
  return all;
}

// The records with the first one's version, or its length, changed.
std::string withHead(const std::string& bytes, uint16_t version, uint32_t cutTo = 0) {
  // Only the first record is taken apart; all that follows is appended unchanged. A cutTo of 0
  // keeps the whole value, and any other must not exceed its length, because that many bytes are
  // taken from it.
  std::string value;
  uint64_t end = 0;
  QMMemFile file(bytes);
  QMTSLVStream stream(&file, 0x700);
  uint16_t tag, found;
  uint32_t length;
  must(stream.ReadRecordHeader(tag, found, length));
  value.resize(length);
  must(stream.ReadBytes(value.data(), length));
  must(stream.EndReadRecord());
  must(stream.Flush());
  // Moving by 0 from the current place only asks for the position, which after the record's end
  // and the flush is where the untouched rest begins.
  must(file.Seek(0, CFile::current, end));

  QMMemFile out;
  QMTSLVStream writer(&out, 0x700);
  writer.PrefixStrings = true;
  must(writer.BeginRecord(tag, version, 4));
  must(writer.WriteBytes(value.data(), cutTo ? cutTo : length));
  must(writer.EndRecord());
  must(writer.Flush());
  return out.GetBytes() + bytes.substr(end);
}

}  // namespace

TEST_CASE("A full report is read back as it was, and saved the same again") {
  TestReport report;
  fillReport(report);
  const std::string bytes = report.save();
  const auto copy = report.reread();
  RDReportDefinition& read = copy->definition();

  CHECK(read.settings == report.definition().settings);
  CHECK(read.GetOwnPageMargins() == report.definition().GetOwnPageMargins());
  CHECK(read.GetXmlTag() == report.definition().GetXmlTag());
  CHECK((read.GetSuppressPrintingIfNoRecords() && read.GetShowAllHeadersOnDrillDown()));
  CHECK(read.GetPerformGroupingOnServer());
  CHECK(read.GetSections().size() == 11);
  CHECK(read.GetRecordSelectionFormula()->GetFormulaText() == "{@Net} > {?Least}");
  CHECK(read.GetGroupSelectionFormula()->IsCompiled());
  // Addresses are compared, not names: the sort field has to refer to the very field object of the
  // copy.
  CHECK(read.GetRecordSortField(0)->GetField() == &copy->field("Orders.Id"));
  CHECK(read.GetRecordSortField(0)->GetDirection() == vrDescendingOrder);
  CHECK(read.GetGroupSortField(0)->GetField() == &copy->summary(copy->field("@Net"), 2));
  CHECK(read.GetBurstingFields()[0]->GetField() == &copy->field("Customers.Country"));
  CHECK(read.FindReportAlert("refund")->GetDefaultMessage() == "Refund");
  CHECK(read.FindReportAlert("Large")->GetEvaluationLevel() == 2);
  CHECK(fieldsOf(*copy) == fieldsOf(report));
  CHECK(copy->errors.empty());
  CHECK(!copy->document().IsModified());
  // Saving the copy must give the same bytes, which also covers stored values that no line above
  // compares.
  CHECK(copy->save() == bytes);
}

TEST_CASE("The older format stores what the current one does") {
  for (const EditedKind kind : kEditedKinds) {
    CAPTURE(int(kind));
    EditedReport report(kind);
    report.definition().settings.olderTextLayout = false;  // It would scale the fonts of texts.
    RDTextObject& text = report.add(RDTextObject::CreateWithText(&report.details(), "wide", report.font()));
    // Exact line spacing here and character spacing below give both formats text layout to store,
    // so a difference in either would show in the bytes.
    text.GetParagraphs()[0]->EditFormat() = {.lineSpacing = 300, .lineSpacingType = vrExactSpacing};
    text.GetParagraphs()[0]->GetElement(0).SetCharacterSpacing(40);
    std::string older;
    // The same definition is written once in the older format through this callback and once by
    // save(), and the results must match byte for byte.
    const auto save = [&](QMTSLVStream& to) {
      return report.definition().SaveTSLV(to);
    };
    must(report.write(older, save, OlderFormat));
    CHECK(older == report.save());
  }
}

TEST_CASE("A report without tables is saved and read") {
  TestReport report{TestReport::Empty{}};
  // An Empty report has to be given a definition, and that must be initialized, before a formula
  // can be added.
  report.document().SetReportDefinition(std::make_unique<RDReportDefinition>(&report.document()));
  REQUIRE(report.definition().Initialize() == 0);
  report.addFormula("One", "1");
  const auto copy = report.reread();
  CHECK(copy->fields().FindFormulaFieldByName("One"));
  CHECK(copy->definition().GetDatabaseDefinition().GetTableCount() == 0);
}

TEST_CASE("Options that an older record lacks keep their defaults") {
  TestReport report;
  report.definition().SetSuppressPrintingIfNoRecords(true);
  report.definition().SetShowAllHeadersOnDrillDown(true);
  ReportSettings& settings = report.definition().settings;
  settings.fontSizePercent = 80;
  settings.alwaysSortLocally = true;
  settings.displayAlertsOnRefresh = false;
  const std::string bytes = report.save();

  // An option counts as read from the length at which its number goes up: 47, 49, 59, 61 and 65.
  // At 53, for example, the two flags are taken while the font size, sorting and alerts keep their
  // defaults.
  const struct {
    uint32_t length;
    int optionsRead;
  } cases[] = {{45, 0}, {47, 1}, {49, 2}, {51, 2}, {53, 2}, {59, 3}, {61, 4}, {63, 4}, {65, 5}, {67, 5}};
  for (auto [length, optionsRead] : cases) {
    CAPTURE(length);
    TestReport copy{TestReport::Empty{}};
    REQUIRE(copy.load(withHead(bytes, 0x700, length)) == 0);
    const RDReportDefinition& read = copy.definition();
    // The order must be that in which the record stores the options, since the loop expects the
    // first optionsRead of them to be taken and the rest not. Each was set to something other than
    // its default above.
    const bool taken[] = {read.GetSuppressPrintingIfNoRecords(), read.GetShowAllHeadersOnDrillDown(),
                          read.settings.fontSizePercent == 80, read.settings.alwaysSortLocally,
                          !read.settings.displayAlertsOnRefresh};
    for (int i = 0; i < 5; ++i) CHECK(taken[i] == (i < optionsRead));
  }
}

TEST_CASE("Reports before version 8 take the user's text layout, unless they tell their own") {
  const struct {
    uint32_t length;  // 0: all that is stored today, also in the older format
    bool isOlder;
    int32_t percent;
  } cases[] = {{53, true, 90}, {0, false, 100}};
  // The test before this one shows that the font size is read at 59 bytes but not at 53. So the
  // short record tells no layout and gets the older one at 90 percent, while the whole record
  // keeps its own.
  for (auto [length, isOlder, percent] : cases) {
    CAPTURE(length);
    TestReport report, copy{TestReport::Empty{}};
    // The version has to be set before load(), which decides by it.
    copy.document().fileVersion = kOlderFileVersion;
    REQUIRE(copy.load(withHead(report.save(), 0x700, length)) == 0);
    CHECK(copy.definition().settings.olderTextLayout == isOlder);
    CHECK(copy.definition().settings.fontSizePercent == percent);
  }
}

TEST_CASE("The supplementary selection is stored within the record selection") {
  // Two texts are joined by AND, each in brackets, while a single one is stored as it is. Where a
  // text ends in a // comment, a line break goes before the closing bracket, which would otherwise
  // belong to the comment. A comment on an earlier line needs none.
  const struct {
    std::string own, added, stored;
    bool compiles = true;
  } cases[] = {
      {"{Orders.Id} > 1", "", "{Orders.Id} > 1"},
      {"", "{Orders.Shipped}", "{Orders.Shipped}"},
      {"{Orders.Id} > 1", "{Orders.Shipped}", "({Orders.Id} > 1) AND ({Orders.Shipped})"},
      {"true // for now", "false // too", "(true // for now\r\n) AND (false // too\r\n)"},
      {"// first\r\ntrue", "false", "(// first\r\ntrue) AND (false)"},
      {"{Gone.Id} > 1", "true", "({Gone.Id} > 1) AND (true)", false},  // no text is lost
  };
  for (auto& c : cases) {
    CAPTURE(c.stored);
    TestReport report, copy{TestReport::Empty{}};
    RDReportDefinition& definition = report.definition();
    // The result is dropped because the row with {Gone.Id} can't compile; its text has to be kept
    // all the same.
    static_cast<void>(
        definition.SetSelectionFormula(*definition.GetRecordSelectionFormula(), c.own, FLSyntax::Vantrel));
    must(definition.SetSelectionFormula(*definition.GetSupplementarySelectionFormula(), c.added,
                                        FLSyntax::Vantrel));
    // The search formula is set so that the last check can show that it doesn't come back from the
    // file.
    definition.GetRecordSearchFormula()->SetFormulaText("true");
    const auto before = fieldsOf(report);

    CHECK((copy.load(report.save()) == 0) == c.compiles);
    // Joining the formulas for the file must leave no trace in the report itself, neither another
    // field nor another use count.
    CHECK(fieldsOf(report) == before);
    const RDFormulaFieldDefinition& read = *copy.definition().GetRecordSelectionFormula();
    CHECK(read.GetFormulaText() == c.stored);
    CHECK(read.GetFormulaKind() == FLFormulaKind::RecordSelection);
    CHECK(!copy.definition().GetSupplementarySelectionFormula()->HasText());
    CHECK(!copy.definition().GetRecordSearchFormula()->HasText());
  }
}

TEST_CASE("What cannot be read leaves the document without a definition") {
  TestReport report;
  fillReport(report);
  const std::string bytes = report.save();
  std::string onlyTheEnd;
  // The callback writes nothing and reports success, so the file lacks the record that a load
  // looks for first.
  must(report.write(onlyTheEnd, [](QMTSLVStream&) { return ErrorCode(); }));

  const std::pair<std::string, ErrorCode> cases[] = {
      {onlyTheEnd, error::recordNotFound},
      {withHead(bytes, 0x701), error::unsupportedVersion},
      {withHead(bytes, 0x700, 20), error::readPastEndOfRecord},
  };
  for (auto& [damaged, code] : cases) {
    TestReport copy{TestReport::Empty{}};
    CHECK(copy.load(damaged) == code);
    CHECK(!copy.document().GetReportDefinition());
  }
  // Samples every 41st length, from an empty file up to one that lacks a little more than 8 bytes.
  // Adding 8 on the left avoids a subtraction that could wrap around, as sizes are unsigned.
  for (size_t length = 0; length + 8 < bytes.size(); length += 41) {
    TestReport copy{TestReport::Empty{}};
    CHECK(copy.load(bytes.substr(0, length)) != 0);
    CHECK(!copy.document().GetReportDefinition());
  }
  CHECK(report.save() == bytes);
}

static RDBoxObject& addSmallBox(TestReport& r) {
  const DrawingSpan span{&r.details(), {}, &r.details(), {100, 100}};
  return static_cast<RDBoxObject&>(
      r.details().AddObject(std::make_unique<RDBoxObject>(span, DrawingPen{}, kNoColour)));
}

TEST_CASE("Numbers and lengths that no edit could have made are refused") {
  // Each design holds a number that stands nowhere else in its records, and that is then replaced.
  constexpr int32_t kMarked = 0xABCDE;
  // Each row makes a design, then names the bytes to look for and those to put in their place.
  // Both have the same length, so the lengths of records stay right and only the number can be the
  // reason to refuse. The mark appears as 000ABCDE, high byte first, or as 800ABCDE with its top
  // bit set.
  const struct {
    const char* what;
    void (*design)(TestReport&);
    const char *stored, *changed;
  } cases[] = {
      {"a group's number", [](TestReport& r) { r.addGroup(r.field("Orders.Id")); }, "509B 03 03 0000",
       "509B 03 03 0040"},
      {"a section's height", [](TestReport& r) { r.details().SetHeight(kMarked); }, "000ABCDE", "700ABCDE"},
      {"a negative one", [](TestReport& r) { r.details().SetHeight(kMarked); }, "000ABCDE", "FFFFFFFF"},
      {"an object's height", [](TestReport& r) { addSmallBox(r).SetHeight(kMarked); }, "000ABCDE",
       "80808070"},
      {"its place", [](TestReport& r) { addSmallBox(r).SetTop(kMarked); }, "800ABCDE", "F00ABCDE"},
      {"its inset", [](TestReport& r) { addSmallBox(r).contentInsets.top = kMarked; }, "800ABCDE",
       "F00ABCDE"},
      {"the end of a box", [](TestReport& r) { addSmallBox(r).endPoint.y = kMarked; }, "000ABCDE",
       "700ABCDE"},
      {"a guideline", [](TestReport& r) { r.details().AddGuideline(kMarked, false); }, "000ABCDE",
       "700ABCDE"},
      {"a margin", [](TestReport& r) { r.definition().SetPageMargins({.top = kMarked}); }, "000ABCDE",
       "900ABCDE"},
      {"a label's height", [](TestReport& r) { r.definition().settings.layout.height = kMarked; }, "000ABCDE",
       "700ABCDE"},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.what));
    TestReport report;
    c.design(report);
    std::string bytes = report.save();
    // The unchanged bytes must load, or the refusal below would prove nothing about the changed
    // number.
    CHECK(TestReport(TestReport::Empty{}).load(bytes) == 0);
    const std::string stored = bytesOfHex(c.stored);
    REQUIRE(bytes.find(stored) != bytes.npos);
    bytes.replace(bytes.find(stored), stored.size(), bytesOfHex(c.changed));
    CHECK(TestReport(TestReport::Empty{}).load(bytes) == error::notSupported);
  }

  TestReport longest;
  // Lengths at the limit of the type are not refused when they come from the report itself: the
  // height comes back as the longest one allowed.
  longest.details().SetHeight(INT32_MAX);
  addSmallBox(longest).SetRect({0, INT32_MAX / 2, 100, INT32_MAX});
  CHECK(longest.reread()->details().GetHeight() == kLongestDesignLength);
}

TEST_CASE("A report opens again, whatever lengths it was given") {
  using Design = void (*)(TestReport&, RDBoxObject&, int32_t length);
  const std::pair<const char*, Design> cases[] = {
      {"a margin",
       [](auto& report, auto&, int32_t n) {
         report.definition().SetPageMargins({.top = n});
       }},
      {"a label",
       [](auto& report, auto&, int32_t n) {
         report.definition().settings.layout.width = n;
       }},
      {"a gap",
       [](auto& report, auto&, int32_t n) {
         report.definition().settings.layout.verticalGap = n;
       }},
      {"a guideline",
       [](auto& report, auto&, int32_t n) {
         report.details().AddGuideline(n, false);
       }},
      {"an upright one",
       [](auto& report, auto&, int32_t n) {
         report.definition().AddGuideline(n);
       }},
      {"an inset",
       [](auto&, auto& box, int32_t n) {
         box.contentInsets.bottom = n;
       }},
      {"the end of a box",
       [](auto&, auto& box, int32_t n) {
         box.endPoint = {n, n};
       }},
  };
  // The lengths lie one step beyond the limit in both directions and far beyond it. The test of
  // refused numbers shows that loading rejects such excess, so saving must not write it.
  for (auto& c : cases)
    for (int32_t length : {kLongestDesignLength + 1, -kLongestDesignLength - 1, INT32_MAX / 2}) {
      CAPTURE(std::string(c.first));
      CAPTURE(length);
      TestReport report;
      c.second(report, addSmallBox(report), length);
      CHECK(TestReport(TestReport::Empty{}).load(report.save()) == 0);
    }
}

TEST_CASE("A formula with a byte that is no UTF-8 compiles after saving") {
  TestReport report;
  // Neither byte is valid UTF-8 here. E9 would begin a sequence of three bytes, so a reader that
  // went by it alone would swallow the closing quote and the blank after it, and the formula would
  // no longer compile.
  report.addFormula("Firm", "'M\xFCller GmbH, Caf\xE9' + 'Central'");
  const std::string bytes = report.save();
  CHECK(bytes.find("'M�ller GmbH, Caf�' + 'Central'") != bytes.npos);
  CHECK(report.reread()->fields().FindFormulaFieldByName("Firm")->Compile() == 0);
}

TEST_CASE("A report by the script method is refused") {
  TestReport report, copy{TestReport::Empty{}};
  report.database().addCube("Year", 255);
  report.database().options().dataSourceWord = 1;
  must(report.database().definition().SaveToReport(copy.document()));
  // The answer has to be set before load(), and failures() must have nothing to tell afterwards.
  DialogScript::answer("Script Method", IDOK);
  CHECK(copy.load(report.save()) == error::notSupported);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("The archive form is only read, and only in its four versions") {
  TestReport report;
  QMMemFile file;
  {
    // The archive is closed, and its block left, before the bytes are taken from the file.
    QMArchive archive(file, CArchive::store, &report.document());
    CHECK(report.definition().SerializeEx(archive) == error::notSupported);
    // The classes must be registered before the lookup below, whose result is used without a
    // check.
    registerDefinitionClasses();
    must(archive.WriteClass(*findArchivedClass("RDReportDefinition")));
    // The word after the class is read as the version. To keep this test meaningful, it must be
    // one that ReadArchived doesn't accept.
    must(archive.WriteWord(1284));
    must(archive.Close());
  }
  TestReport copy{TestReport::Empty{}};
  QMMemFile stored(file.GetBytes());
  QMArchive archive(stored, CArchive::load, &copy.document());
  CHECK(RDReportDefinition::ReadArchived(copy.document(), archive) == error::unsupportedVersion);
  CHECK(!copy.document().GetReportDefinition());
}
