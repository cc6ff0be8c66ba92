// Sections and groups that come, go and hide, by a program and by a design host, against a plain model of the
// page.
#include <map>

#include "chance.h"
#include "client/Application.h"
#include "client/Area.h"
#include "client/Areas.h"
#include "client/DArea.h"
#include "client/DReport.h"
#include "client/DSection.h"
#include "client/Database.h"
#include "client/FieldObject.h"
#include "client/FormulaFieldDefinition.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/Report.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/TextObject.h"
#include "report/commands/sections/section_options_command.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "support/folder.h"
#include "support/hosted_report.h"
#include "support/orders_report.h"
#include "support/page_words.h"
#include "support/seeds.h"
#include "support/sqlite_rows.h"
#include "support/test_report.h"

namespace vr {
namespace {

using namespace client;

constexpr const char* kColumns[] = {"a", "b", "c"};
constexpr int kRecords = 11;

// The remainder takes 2, 3 or 4 values depending on the column: for id 5 in column b, 35 % 3 = 2
// gives "b2". It has one digit, so comparing the texts also orders the numbers.
std::string valueOf(int id, size_t column) {
  return std::string(kColumns[column]) + std::to_string(id * 7 % int(column + 2));
}

struct PlainSection {
  std::vector<std::string> words;  // "#" is the record's id.
  bool hidden = false;
  int hiddenAt = 0;  // If a formula hides it: for every second or third record, and `hidden` does not count.
};
struct PlainArea {
  std::vector<PlainSection> sections{PlainSection()};
  // A program sets the one and a host turns the other, so they are kept apart; the area prints
  // only with both off.
  bool hidden = false, closed = false;  // Only a drill-down opens it.
};
struct PlainGroup {
  size_t column;
  bool descending;
  PlainArea header{}, footer{};
};

// What the report should print. Each change to the report is made here too, and a copy of the
// whole serves as an undo step.
struct PlainReport {
  std::map<std::string, PlainArea> areas{{"RH", {}}, {"PH", {}}, {"D", {{{{"#"}}}}}, {"RF", {}}, {"PF", {}}};
  std::vector<PlainGroup> groups;
  int copies = 1;

  PlainArea& area(const std::string& name) {
    if (name[0] != 'G') return areas.at(name);
    // GH2 and GF2 count from 1 with a single digit. That is enough, as each of the three columns
    // is grouped at most once.
    PlainGroup& group = groups.at(size_t(name[2] - '1'));
    return name[1] == 'H' ? group.header : group.footer;
  }
  std::string page() const;  // the words of all records on a page that is long enough
};

std::string PlainReport::page() const {
  std::vector<int> records(kRecords);
  std::iota(records.begin(), records.end(), 1);
  // Records that agree in all groups stay in the order of their ids, so the sort must be stable.
  std::ranges::stable_sort(records, [&](int one, int other) {
    for (const PlainGroup& group : groups)
      if (const int order = valueOf(one, group.column).compare(valueOf(other, group.column)))
        return (order < 0) != group.descending;
    return false;
  });
  std::string words;
  // A formula takes the place of the plain setting: with hiddenAt 3, records 3, 6 and 9 leave the
  // section out, whatever hidden says.
  const auto print = [&](const PlainArea& area, int record) {
    for (const PlainSection& section : area.sections)
      if (!area.hidden && !area.closed &&
          (section.hiddenAt ? record % section.hiddenAt != 0 : !section.hidden))
        for (const std::string& word : section.words)
          words += (words.empty() ? "" : " ") + (word == "#" ? std::to_string(record) : word);
  };
  // Counts from the outermost group and stops at the first that differs. For the first record, i -
  // 1 wraps to the largest size_t and fails the range test, as i + 1 does for the last. Both give
  // 0, so all groups open or close there.
  const auto sharedGroups = [&](size_t one, size_t other) {  // with a neighbour, which may be missing
    size_t level = 0;
    while (other < records.size() && level < groups.size() &&
           valueOf(records[one], groups[level].column) == valueOf(records[other], groups[level].column))
      ++level;
    return level;
  };
  print(areas.at("RH"), records[0]);
  print(areas.at("PH"), records[0]);
  for (size_t i = 0; i < records.size(); ++i) {
    for (size_t n = sharedGroups(i, i - 1); n < groups.size(); ++n) print(groups[n].header, records[i]);
    for (int copy = 0; copy < copies; ++copy) print(areas.at("D"), records[i]);
    // Footers go from the innermost group outwards: with three groups and one shared, n takes 2
    // and then 1.
    for (size_t n = groups.size(); n-- > sharedGroups(i, i + 1);) print(groups[n].footer, records[i]);
  }
  print(areas.at("RF"), records.back());
  print(areas.at("PF"), records.back());
  return words;
}

// Makes random changes to a report and to plain side by side. A method that changes one must
// change the other alike, or a comparison fails, perhaps only steps later.
class RandomBands {
 public:
  RandomBands(const Application& application, const std::string& folder, uint32_t seed)
      : application_(application), folder_(folder), chance_(seed), report_(application.NewReport()) {
    addOrdersTables(definition().GetDatabaseDefinition(), {folder + "/rows.db"}, {"t"});
    report_.FormulaFields().Add("Id", "ToText ({t.id}, 0)");
    report_.Sections()["D"].AddFieldObject("{@Id}", 0, 0);
    // The model starts with no area hidden, so these two must show.
    for (const char* name : {"RH", "RF"}) report_.Sections()[name].setSuppress(false);
  }

  void step();
  std::string printed() const {
    constexpr int32_t kLongPage = 400000;
    return PageWords().ofReport(documentOf(report_.get()), {11906, kLongPage});
  }
  PlainReport plain;
  std::string steps;  // what has been done

 private:
  RDReportDefinition& definition() const { return *documentOf(report_.get()).GetReportDefinition(); }
  std::string anyArea();
  void byProgram(const std::string& name, size_t place);
  void byHost(const std::string& name, size_t place);
  void hideByFormula(const Section&, int at);
  void changeGroups();
  void reopen();

  const Application application_;
  const std::string folder_;
  Chance chance_;
  Report report_;
  std::vector<PlainReport> history_;  // before each step that can be undone
  int words_ = 0;
};

// Each group counts twice, for header and footer: with five areas and two groups, a draw of 8
// leaves 3, which gives GF2.
std::string RandomBands::anyArea() {
  const size_t groups = plain.groups.size(), any = chance_.below(plain.areas.size() + 2 * groups);
  if (any < plain.areas.size()) return std::next(plain.areas.begin(), ptrdiff_t(any))->first;
  const size_t group = any - plain.areas.size();
  return (group % 2 ? "GF" : "GH") + std::to_string(group / 2 + 1);
}

// Area and section are drawn and logged even for steps that do not use them. Of eight draws, three
// go to the host and two to a program.
void RandomBands::step() {
  const std::string name = anyArea();
  const size_t place = chance_.below(plain.area(name).sections.size());
  steps += "\n" + name + " " + std::to_string(place + 1) + ": ";
  switch (chance_.below(8)) {
    case 0: return changeGroups();
    case 1: return reopen();
    case 2:
      if (history_.empty()) return;
      steps += "undo";
      report_.as<DReport>().performUndo();
      plain = history_.back();
      return history_.pop_back();
    case 3:
    case 4:
    case 5: return byHost(name, place);
    default: return byProgram(name, place);
  }
}

void RandomBands::byProgram(const std::string& name, size_t place) {
  const Area area = report_.Areas()[name];
  PlainArea& wanted = plain.area(name);
  std::vector<PlainSection>& sections = wanted.sections;
  // An area with one section is named without a letter; D becomes Da and Db once it has two.
  const std::string letter = sections.size() > 1 ? std::string(1, char('a' + place)) : "";
  // The place, from 1, and the name must lead to the same section.
  const Section section =
      chance_.oneIn(2) ? area.Sections()[int32_t(place + 1)] : report_.Sections()[name + letter];
  switch (chance_.below(7)) {
    case 0:
      steps += "add a section";
      // The model expects the new section before the chosen one, at the same index from 0.
      area.Sections().Add(int32_t(place));
      sections.insert(sections.begin() + ptrdiff_t(place), PlainSection());
      break;
    case 1:
      if (sections.size() == 1) return;
      steps += "delete";
      report_.Sections().Delete(name + letter);
      sections.erase(sections.begin() + ptrdiff_t(place));
      break;
    case 2:
      steps += "hide or show";
      sections[place].hidden = chance_.oneIn(2);
      // A plain setting also ends the formula, unlike the host's turn in byHost().
      sections[place].hiddenAt = 0;
      section.setSuppress(sections[place].hidden);
      break;
    case 3:
      steps += "hide or show the area";
      wanted.hidden = chance_.oneIn(3);
      area.setSuppress(wanted.hidden);
      break;
    case 4:
      plain.copies = int(1 + chance_.below(3));
      steps += std::to_string(plain.copies) + " copies";
      report_.Areas()["D"].setCopiesToPrint(int16_t(plain.copies));
      break;
    default:
      // The number is never set back, so a word stands for one text even after an undo or a
      // delete.
      sections[place].words.push_back("w" + std::to_string(++words_));
      steps += "add " + sections[place].words.back();
      section.AddTextObject(sections[place].words.back(), 0, 0);
  }
  // The models kept for undo lack this change, so going back to one would lose it.
  history_.clear();
}

void RandomBands::byHost(const std::string& name, size_t place) {
  // Taken before the model changes but kept only at the end, as a return without a command must
  // not leave an undo step.
  const PlainReport before = plain;
  const Area area = report_.Areas()[name];
  const Section section = area.Sections()[int32_t(place + 1)];
  const DSection designed = section.as<DSection>();
  PlainArea& wanted = plain.area(name);
  std::vector<PlainSection>& sections = wanted.sections;
  // The section below the chosen one, or the end. An insert or erase can invalidate it, so each
  // case does that last.
  const auto next = sections.begin() + ptrdiff_t(place) + 1;
  switch (chance_.below(6)) {
    case 0:
      steps += "insert below";
      designed.insertSectionBelow();
      sections.insert(next, PlainSection());
      break;
    case 1:
      if (next == sections.end()) return;
      steps += "merge";
      designed.mergeSectionBelow();
      // The upper section keeps its own hiding and takes the lower one's words behind its own.
      sections[place].words.insert(sections[place].words.end(), next->words.begin(), next->words.end());
      sections.erase(next);
      break;
    case 2:
      if (sections.size() == 1) return;
      steps += "delete by the host";
      designed.deleteSection();
      sections.erase(next - 1);
      break;
    case 3:
      steps += "turn its visibility";
      designed.showHideSection();
      // A formula goes on deciding, as hiddenAt stays.
      sections[place].hidden = !sections[place].hidden;
      break;
    case 4:
      if (name[0] == 'P') return;  // Nobody drills into a page.
      steps += "close or open the area";
      area.as<DArea>().showHideArea();
      wanted.closed = !wanted.closed;
      break;
    case 5:
      if (name == "PH") return;  // It waits for the first section that prints.
      sections[place].hiddenAt = int(2 + chance_.below(2));
      steps += "hide at each " + std::to_string(sections[place].hiddenAt);
      hideByFormula(section, sections[place].hiddenAt);
      break;
  }
  history_.push_back(before);
}

void RandomBands::hideByFormula(const Section& section, int at) {
  RDFormulaFieldDefinition* formula = nullptr;
  must(definition().GetFieldManager().AddFormulaField("", {FLFormulaKind::Format, kFlagAttribute}, formula));
  formula->SetFormulaText("{t.id} mod " + std::to_string(at) + " = 0");
  const RDSection& changed = *definition().GetSections()[size_t(section.Number())];
  RDSectionOptions options;
  // The command takes a whole set of options, so the present ones are copied and only the formula
  // changes.
  options.Assign(changed.GetSectionOptions());
  options.SetFormula(SectionOption::Suppress, formula);
  RDReportDocument& document = documentOf(report_.get());
  must(document.SubmitCommand(std::make_unique<SectionOptionsCommand>(
      document, changed, options, SectionOptionsCommand::Level::Section)));
}

// A column without a group gets one. Otherwise the group at the drawn place goes, whichever column
// it has, and a place behind the last group changes nothing.
void RandomBands::changeGroups() {
  std::vector<PlainGroup>& groups = plain.groups;
  const size_t column = chance_.below(std::size(kColumns)), place = chance_.below(groups.size() + 1);
  if (!std::ranges::count(groups, column, &PlainGroup::column)) {
    steps += "group by " + std::string(kColumns[column]) + " at " + std::to_string(place);
    const bool descending = chance_.oneIn(2);
    // AddGroup counts places from 0, the outermost, but DeleteGroup counts from 1.
    report_.AddGroup(int16_t(place), report_.Database().Tables()[1].Fields().GetItemByName(kColumns[column]),
                     vrGCAnyValue, descending ? vrDescendingOrder : vrAscendingOrder);
    groups.insert(groups.begin() + ptrdiff_t(place), PlainGroup{column, descending});
  } else if (place < groups.size()) {
    steps += "delete group " + std::to_string(place + 1);
    report_.DeleteGroup(int16_t(place + 1));
    groups.erase(groups.begin() + ptrdiff_t(place));
  }
  history_.clear();
}

void RandomBands::reopen() {
  steps += "reopen";
  report_.Save(folder_ + "/bands.rpt");
  // Lets go of the report before its file is opened again.
  report_ = {};
  report_ = application_.OpenReport(folder_ + "/bands.rpt");
  history_.clear();
}

}  // namespace

// Rows and model both take their values from valueOf(), so they form the same groups. The changes
// of one seed build on each other, so a difference may come from an earlier step than the last.
TEST_CASE("Sections and groups print as a program and a design host have left them") {
  const TestFolder folder;
  std::string statements = "CREATE TABLE t (id INTEGER, a TEXT, b TEXT, c TEXT);";
  for (int id = 1; id <= kRecords; ++id)
    statements += "INSERT INTO t VALUES (" + std::to_string(id) + ",'" + valueOf(id, 0) + "','" +
                  valueOf(id, 1) + "','" + valueOf(id, 2) + "');";
  SqliteDatabase(folder / "rows.db").execute(statements);
  const Application application = Application::create();
  forEachSeed(seedsUpTo(12), [&](uint32_t seed) {
    RandomBands bands(application, folder.path, seed);
    for (int step = 0; step < 40; ++step) {
      bands.step();
      CAPTURE(bands.steps);
      // Without a field the details print once.
      if (bands.plain.groups.empty() || step % 3) continue;
      REQUIRE(bands.printed() == bands.plain.page());
    }
  });
}

}  // namespace vr
