/*
 * Opens reports in the older format and checks the areas, sections and groups they become. The
 * report is written by OlderFile from lines of design; where a test needs other bytes, it changes
 * the records through OlderFileRecords and writes the file back before opening it. describe turns
 * an area into one string with its flags, sections, objects and heights, so that a case can state
 * the whole result. The older form has one section where the definition may have several, so the
 * cases mostly show which section gets which line and which flag.
 */
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/objects/report_object.h"
#include "support/older_file.h"
#include "support/orders_report.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// The flags come in a fixed order and each begins with a blank, so the result can be put directly
// behind "area" or "section" and is empty when none is set.
std::string flagsOf(const RDSectionOptionsInstance& options) {
  std::string flags;
  auto add = [&](bool set, const char* name) {
    if (set) flags += name;
  };
  add(options.suppress, " suppressed");
  add(options.hideForDrillDown, " hidden");
  add(options.newPageBefore, " before");
  add(options.newPageAfter, " after");
  add(options.keepTogether, " together");
  add(options.suppressIfBlank, " unless-blank");
  add(options.resetPageNumberAfter, " reset");
  add(options.printAtBottomOfPage, " bottom");
  add(options.underlaySection, " underlay");
  return flags;
}

// "area flags | section flags: object@top ... height"
std::string describe(const RDArea& area) {
  std::string text = "area" + flagsOf(*area.GetOptions());
  for (auto& section : area.GetSections()) {
    text += " | section" + flagsOf(*section->GetSectionOptions()) + ":";
    for (auto& object : section->GetObjects()) {
      const RDFieldDefinition* field = object->GetFieldDefinition();
      // Objects without a field, such as texts and pictures, are shown by their own name.
      const std::string name = field ? field->GetFormulaName() : object->GetName();
      // Cuts off what stands before the first dot: "orders.ID" becomes "ID", and a sum of
      // orders.AMOUNT shows as "AMOUNT" like the column itself. Without a dot, find gives npos,
      // and npos + 1 is 0, so the name stays whole.
      text += " " + name.substr(name.find('.') + 1) + "@" + std::to_string(object->GetPosition().y);
    }
    text += " " + std::to_string(section->GetHeight());
  }
  return text;
}

}  // namespace

TEST_CASE("What becomes of a section's lines") {
  // Two lines of 230 share a section of 460 as long as nothing must move or vanish by itself.
  // Suppressing blank lines gives each line its own section, because only a whole section can be
  // left out. A picture goes into an underlay section of its own in front, with its height of 400.
  // Of the options, "new page after" goes to the area alone, while "keep together" appears on area
  // and section.
  const struct {
    const char *lines, *sections;
  } cases[] = {
      {": keep together, new page after\nrow 0 1500 orders.ID\nrow 0 1500 orders.AMOUNT",
       "area after together | section together: ID@0 AMOUNT@230 460"},
      {": suppress blank lines\nrow 0 1500 orders.ID\nrow 0 1500 orders.AMOUNT",
       "area | section unless-blank: ID@0 230 | section unless-blank: AMOUNT@0 230"},
      {"", "area | section: 0"},
      {": suppress blank lines", "area | section: 0"},
      // After a line that grows, others must be able to move down.
      {"\nrow 0 1500 orders.ID\nrow 0 1500 orders.NOTE grows\nrow 0 1500 orders.AMOUNT\nrow 0 1500 orders.ID",
       "area | section: ID@0 NOTE@230 460 | section: AMOUNT@0 ID@230 460"},
      {"\nrow 0 1500 orders.AMOUNT\nrow 0 1500 orders.NOTE grows", "area | section: AMOUNT@0 NOTE@230 460"},
      {"\nrow 0 1500 orders.NOTE grows\nrow 0 1500 orders.ID\npicture 0 0 600 400 FF0000",
       "area | section underlay: Picture1@0 400 | section: NOTE@0 230 | section: ID@0 230"},
      {": suppress blank lines\nrow 0 1500 orders.ID\npicture 0 0 600 400 FF0000",
       "area | section unless-blank underlay: Picture1@0 400 | section unless-blank: ID@0 230"},
      // Lines and boxes stay with the lines at which they were drawn.
      {"\nrow 0 1500 orders.NOTE grows\nrow 0 1500 orders.ID\nline 1 0 50 to 1 1000 50",
       "area | section: NOTE@0 230 | section: ID@0 Line1@40 230"},
      {": suppress blank lines\nrow 0 1500 orders.ID\nrow 0 1500 orders.AMOUNT\nline 1 0 50 to 1 1000 50",
       "area | section unless-blank: ID@0 230 | section unless-blank: AMOUNT@0 Line1@40 230"},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.lines));
    // The lines follow the name of the section directly, so a case begins with ": " for options or
    // with a line break for rows.
    const OlderFile older({}, "table orders orders.dbf\nsection page header\nsection details" +
                                  std::string(c.lines) + "\nsection page footer\n");
    const OpenReport report(older.file);
    CHECK(describe(report.document().GetReportDefinition()->GetDetailArea()->GetHeaderArea()) == c.sections);
  }
}

TEST_CASE("Hidden and last sections") {
  const OlderFile older({}, R"(table orders orders.dbf
section report header
row 0 1500 'Orders'
section page header
row 0 1500 'Page'
section details
row 0 1500 orders.ID
section grand total
row 0 1500 sum(orders.AMOUNT)
section page footer
row 0 1500 #page number
section report footer
row 0 1500 'End'
)");
  OlderFileRecords records(older.file);
  // Puts two zero bytes at offset 4 of every section record. The length stays the same, and the
  // checks below find every section hidden or suppressed.
  for (auto& [tag, data] : records.all)
    if (tag == 0x1002) data.replace(4, 2, 2, '\0');
  writeFile(older.file, records.bytes());
  const OpenReport report(older.file);
  const RDReportDefinition& definition = *report.document().GetReportDefinition();
  const RDAreaPair &page = *definition.GetPageAreaPair(), &whole = *definition.GetReportAreaPair();
  // Hiding shows in two ways: details and report header have the area hidden, while the sections
  // of page header and footer are suppressed.
  CHECK(describe(definition.GetDetailArea()->GetHeaderArea()) == "area hidden | section: ID@0 230");
  CHECK(describe(page.GetHeaderArea()) == "area | section suppressed: Text2@0 230");
  CHECK(describe(page.GetFooterArea()) == "area | section suppressed: PageNumber@0 230");
  CHECK(describe(whole.GetHeaderArea()) == "area hidden | section: Text1@0 230");
  // Grand total and report footer have become two sections of one area, so each carries its own
  // flag and the area is not hidden. Text3 is 'End', the third text in the order of the file.
  CHECK(describe(whole.GetFooterArea()) ==
        "area after | section suppressed: AMOUNT@0 230 | section suppressed: Text3@0 230");
}

TEST_CASE("A hidden section leaves the other one in the report footer") {
  const struct {
    // The options are added to those already in the section line, so they begin with a comma.
    const char *total, *end, *sections;
  } cases[] = {
      {"", ", hidden", "section unless-blank: AMOUNT@0 230 | section suppressed unless-blank: Text1@0 230"},
      {", hidden", "", "section suppressed unless-blank: AMOUNT@0 230 | section unless-blank: Text1@0 230"},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.sections));
    const OlderFile older(
        {}, "table orders orders.dbf\nsection details\nsection grand total: suppress blank lines" +
                std::string(c.total) +
                "\nrow 0 1500 sum(orders.AMOUNT)\nsection report footer: suppress blank lines" + c.end +
                "\nrow 0 1500 'End'\n");
    const OpenReport report(older.file);
    const RDAreaPair& whole = *report.document().GetReportDefinition()->GetReportAreaPair();
    // Both sections share one area, so a flag on the area would take the visible one away too;
    // only the hidden section is suppressed.
    CHECK(describe(whole.GetFooterArea()) == "area after | " + std::string(c.sections));
  }
}

TEST_CASE("The lines of a grand total share its pages") {
  // When a grand total is split, "before" goes to its first section and "after" or "reset" to its
  // last, so no page break falls between its lines. Printing at the bottom goes to the area if the
  // grand total asks for it, but stays with the section if only the report footer does. Without a
  // report footer in the design, an empty section of height 0 stands last.
  const struct {
    const char *total, *end, *footer;
  } cases[] = {
      {": suppress blank lines, new page before, reset page number, keep together, print at bottom\n"
       "row 0 1500 orders.ID\nrow 0 1500 orders.ID",
       "",
       "area after together bottom | section before together unless-blank: ID@0 230 | "
       "section together unless-blank reset: ID@0 230 | section: 0"},
      {": new page before, new page after\nrow 0 1500 orders.NOTE grows\nrow 0 1500 orders.ID", "",
       "area after | section before: NOTE@0 230 | section after: ID@0 230 | section: 0"},
      {"\nrow 0 1500 orders.ID", "section report footer: print at bottom\nrow 0 1500 'End'\n",
       "area after | section: ID@0 230 | section bottom: Text1@0 230"},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.total));
    const OlderFile older({}, "table orders orders.dbf\nsection details\nsection grand total" +
                                  std::string(c.total) + "\n" + c.end);
    const OpenReport report(older.file);
    const RDAreaPair& whole = *report.document().GetReportDefinition()->GetReportAreaPair();
    CHECK(describe(whole.GetFooterArea()) == c.footer);
  }
}

TEST_CASE("Special fields keep their meaning") {
  const OlderFile older({}, R"(table orders orders.dbf
section details
row 0 1000 #modification time | 1500 1000 #record number | 3000 1000 #page count
)");
  const OpenReport report(older.file);
  // The page count comes back under another name, "Total Page Count". The three fields stand in
  // one line, so all are at 0.
  CHECK(describe(report.document().GetReportDefinition()->GetDetailArea()->GetHeaderArea()) ==
        "area | section: ModificationTime@0 RecordNumber@0 Total Page Count@0 230");
}

TEST_CASE("Groups") {
  // In version 3.0 only the group on PAID loses its sorting; the descending one on ID keeps its
  // direction.
  const struct {
    const char *form, *field;
    VRSortDirection direction;
  } cases[] = {
      {"", "orders.PAID", vrAscendingOrder},
      {"version 3.0\n", "orders.PAID", vrOriginalOrder},  // truths came as they were met
      {"version 3.0\n", "orders.ID descending", vrDescendingOrder},
  };
  for (auto& c : cases) {
    // The form stands apart from the design lines, so the same group can be written for either
    // version.
    const OlderFile older(c.form,
                          "table orders orders.dbf\ngroup " + std::string(c.field) + "\nsection details\n");
    const OpenReport report(older.file);
    const RDGroupAreaPair& group = *report.document().GetReportDefinition()->GetGroupAreaPair(0);
    CHECK(group.GetGroupOptions().GetSortDirection() == c.direction);
    CHECK(group.GetGroupOptions().GetCondition() == 0);  // "any value" is none
  }
}

TEST_CASE("Named groups") {
  using namespace std::string_literals;
  const OlderFile older;
  OlderFileRecords records(older.file);
  const size_t condition = records.find(0x1012);
  // The fourth word is the kind of order, here that of named groups, and the 3 comes back below as
  // GetTopOrBottomN.
  records.all[condition].second = words({0, 0, 14, vrSpecifiedOrder, 2, 0, 3, 1});
  // The new records go behind the condition and the two records that follow it. A zero parts each
  // name from its condition, so the literals need the s suffix to keep what comes after it.
  // "S\xFC" and "d" are written apart because d is a hexadecimal digit and would be taken into the
  // escape. The name in 0x103E has no zero at its end, the one in 0x103F has, and both must be
  // read whole.
  records.insert(condition + 3, {{0x103D, "North\0{clients.NAME} = 'Abel'\0"s},
                                 {0x103D,
                                  "S\xFC"
                                  "d\0{clients.NAME} = 'M\xFCller'\0"s},
                                 {0x103E, "Elsewhere"s},
                                 {0x103F, "The rest\0"s}});
  writeFile(older.file, records.bytes());
  const OpenReport report(older.file);
  const RDGroupOptions& options =
      report.document().GetReportDefinition()->GetGroupAreaPair(0)->GetGroupOptions();
  // The groups are reached through a pointer that the next check follows, so the test must stop
  // here if there are none.
  REQUIRE(options.GetSpecifiedGroups());
  // The file holds ü as the single byte \xFC, so the equality also shows that names and conditions
  // were converted.
  CHECK(
      options.GetSpecifiedGroups()->ranges ==
      std::vector<RDValueRange>{{"North", "{clients.NAME} = 'Abel'"}, {"Süd", "{clients.NAME} = 'Müller'"}});
  CHECK(options.GetSpecifiedOthersName() == "Elsewhere");
  // The second pair of parentheses makes this one value for CHECK, which cannot take an expression
  // with && apart.
  CHECK((options.GetTopOrBottomN() == 3 && options.DiscardsOtherGroups()));
  CHECK(options.GetTopNOthersName() == "The rest");
}
