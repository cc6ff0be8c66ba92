// Random lists as people lay them out: headings above columns, groups with names, labels and totals. In a
// sheet each heading and total stands in the column of its values, each line has a row, and its objects keep
// their order. VR_SEEDS=FIRST-LAST tries others.
#include <map>
#include <sstream>

#include "client/Database.h"
#include "client/DatabaseFieldDefinitions.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/FieldObject.h"
#include "client/GroupNameFieldDefinitions.h"
#include "client/Report.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/TextObject.h"
#include "client/VROleObject.h"
#include "library_export.h"
#include "output/export/options_api.h"
#include "platform/draw/bitmap.h"
#include "sheet_cells.h"
#include "support/handles.h"
#include "support/kept_report.h"
#include "support/linked_tables.h"
#include "support/sample_database.h"
#include "support/seeds.h"
#include "support/test_pch.h"
#include "together/chance.h"

using namespace vr;

namespace {

// The table and the expected totals both follow from these. A layout may not have more columns
// than kMostColumns, as the table has no fields for them.
constexpr int kMostColumns = 6, kGroups = 2, kRecordsOfGroup = 2;

struct Place {
  int32_t left, width;
  int32_t right() const { return left + width; }
};

// Two groups of two records. The number in column 2 is always 300, so that each value tells its column.
std::string statements() {
  // Column i has the text "t" and i, and the number 3 with i zeros: T1 is 't1' and N1 is 30.
  // Records differ only in G, so one set of expected details serves for all of them.
  std::string columns = "G VARCHAR(10)", values;
  for (int i = 0; i < kMostColumns; ++i) {
    const std::string number = std::to_string(i);
    columns += ", T" + number + " VARCHAR(20), N" + number + " INTEGER";
    values += ", 't" + number + "', 3" + std::string(size_t(i), '0');
  }
  std::string all = "CREATE TABLE L (" + columns + ");";
  for (int group = 0; group < kGroups; ++group)
    for (int record = 0; record < kRecordsOfGroup; ++record)
      all += "INSERT INTO L VALUES ('g" + std::to_string(group) + "'" + values + ");";
  return all;
}

// A line of a section, as it is to stand in a row.
struct Shown {
  // Only the key for sorting a line from left to right; a sheet is not compared with it.
  int32_t left;
  // Written as the sheet's cells are told: a text starts with an apostrophe, a number does not.
  std::string text;
  // Stays -1 for titles, labels, names and counts, which may stand in any column as long as their
  // order is right.
  int column = -1;  // whose heading, value or total it is
};
using Line = std::vector<Shown>;
using Lines = std::vector<Line>;

// Puts objects into the report and notes at the same time what a sheet should show of them. Each
// random choice comes from one sequence, so adding, dropping or moving a draw changes the layout
// that a seed stands for.
class ListLayout {
 public:
  ListLayout(const client::Report& report, const std::string& logo, uint32_t seed)
      : report_(report), logo_(logo), chance_(seed) {
    if (chance_.oneIn(4)) indent_ = int32_t(200 + chance_.below(1500));
    int32_t left = indent_;
    const uint32_t count = 2 + chance_.below(kMostColumns - 1);
    for (uint32_t i = 0; i < count; ++i) {
      // The last column is always a number, so each footer has at least one total and addTotals
      // can measure the room before it.
      const bool isNumber = i + 1 == count || chance_.oneIn(2);
      const int32_t width = int32_t(isNumber ? 800 + chance_.below(8) * 100 : 800 + chance_.below(20) * 100);
      columns_.push_back({left, width});
      areNumbers_.push_back(isNumber);
      // The gap may be zero, so neighbouring columns can touch.
      left += width + int32_t(chance_.below(4) * 60);
    }
    addTitle();
    const bool inGroup = chance_.oneIn(4);
    addGroupHeader();
    addHeadings(inGroup ? "GH1" : "PH", inGroup ? header_ : page_, inGroup ? 300 : pageTop_);
    addDetails();
    addTotals("GF1", groupFooter_, "Total", kRecordsOfGroup);
    addTotals("RF", footer_, "Grand", kGroups * kRecordsOfGroup);
  }

  // Unfolds the sections as a report of one page prints them: title, page heading, then for each
  // group its header, two records and footer, and at last the grand totals.
  Lines rows() const {
    Lines all;
    const auto add = [&](Lines lines) {
      for (Line& line : lines) {
        // Objects are noted in the order they were added, which is not that of the page: totals
        // come before the label at their left.
        std::ranges::stable_sort(line, {}, &Shown::left);
        all.push_back(line);
      }
    };
    add(title_);
    add(page_);
    for (int group = 0; group < kGroups; ++group) {
      Lines header = header_, footer = groupFooter_;
      // The name is known only per group, so copies of the header and footer get 'g0 or 'g1 in
      // place of the mark, which stays in the members for the next group.
      for (Lines* lines : {&header, &footer})
        for (Line& line : *lines)
          for (Shown& shown : line)
            if (shown.text == "'NAME") shown.text = "'g" + std::to_string(group);
      add(header);
      for (int record = 0; record < kRecordsOfGroup; ++record) add(details_);
      add(footer);
    }
    add(footer_);
    return all;
  }
  std::string told() const { return told_.str(); }

 private:
  // Returns the object so that a caller can still change its alignment or height; what is noted
  // does not depend on these.
  client::TextObject text(const char* section, Lines& lines, size_t line, const std::string& text, Place at,
                          int32_t top, int column = -1) {
    const client::TextObject object = report_.Sections()[section].AddTextObject(text, at.left, top);
    object.setWidth(at.width);
    object.setHeight(240);
    note(section, lines, line, "'" + text, at, top, column);
    return object;
  }
  // The caller says which line of the section the object belongs to; its top is only told, not
  // used to find the line. Missing lines are added on demand.
  void note(const char* section, Lines& lines, size_t line, const std::string& text, Place at, int32_t top,
            int column) {
    if (lines.size() <= line) lines.resize(line + 1);
    lines[line].push_back({at.left, text, column});
    told_ << section << " " << top << ": " << text << " " << at.left << "-" << at.right() << "\n";
  }
  // Group names count from 1. The text noted is a mark that rows() replaces.
  void name(const char* section, Lines& lines, size_t line, Place at, int32_t top) {
    const client::FieldObject object =
        report_.Sections()[section].AddFieldObject(report_.GroupNameFields()[1], at.left, top);
    object.setWidth(at.width);
    object.setHeight(240);
    note(section, lines, line, "'NAME", at, top, -1);
  }

  void addTitle() {
    // Without a title, title_ and page_ stay empty and pageTop_ stays 0.
    if (chance_.oneIn(4)) return;
    const bool abovePageHeadings = chance_.oneIn(4);
    const char* section = abovePageHeadings ? "PH" : "RH";
    Lines& lines = abovePageHeadings ? page_ : title_;
    const int32_t left = chance_.oneIn(2) ? 0 : int32_t(chance_.below(30) * 100);
    text(section, lines, 0, "Title", {left, 3000 + int32_t(chance_.below(30) * 100)}, 0);
    if (chance_.oneIn(3)) text(section, lines, 0, "Printed", {8000, 1500}, 0);
    // One logo stands to the right of all columns, at 10000 or beyond, and the other above the
    // last column, where its edges could split the column in a sheet.
    if (chance_.oneIn(4)) addLogo(section, std::max(10000, columns_.back().right()), 900);
    if (chance_.oneIn(4)) addLogo(section, columns_.back().left + int32_t(chance_.below(900)), 300);
    if (abovePageHeadings) pageTop_ = 400;
  }

  // A logo is told but not noted among the lines, as a picture fills no cell. It must not move the
  // cells around it either.
  void addLogo(const char* section, int32_t left, int32_t height) {
    const client::VROleObject picture = report_.Sections()[section].AddPictureObject(logo_, left, 0);
    picture.setHeight(height);
    told_ << section << " logo " << left << "-" << left + picture.Width() << " high " << height << "\n";
  }

  void addGroupHeader() {
    int32_t left = 0;
    if (chance_.oneIn(3)) {
      text("GH1", header_, 0, "Region:", {0, 800}, 0);
      left = 900;
    }
    name("GH1", header_, 0, {left, 1000 + int32_t(chance_.below(10) * 100)}, 0);
  }

  void addHeadings(const char* section, Lines& lines, int32_t top) {
    // All headings share one line, the first free one: 1 below a group's name, 0 in an empty page
    // header.
    const size_t line = lines.size();
    const uint32_t style = chance_.below(7);
    const bool areTall = chance_.oneIn(5);
    for (size_t i = 0; i < columns_.size(); ++i) {
      Place at = columns_[i];
      VRAlignment alignment = areNumbers_[i] ? vrRightAlign : vrLeftAlign;
      if (style == 1) {  // as wide as its text
        // The right edge of a number's heading stays on its column: in a column from 1000 to 1900,
        // a heading 400 wide starts at 1500.
        at.width = std::min(at.width, int32_t(400 + chance_.below(5) * 100));
        if (areNumbers_[i]) at.left = columns_[i].right() - at.width;
      } else if (style == 2) {
        alignment = vrHorCenterAlign;
      } else if (style == 3) {  // not drawn on a grid
        // The width stays, so a shifted heading can reach over the edge of the next column when
        // there is no gap.
        at.left += int32_t(chance_.below(50));
      } else if (style == 4) {  // as wide as its text, and all at the left
        at.width = std::min(at.width, int32_t(400 + chance_.below(5) * 100));
        alignment = vrLeftAlign;
      } else if (style == 5) {  // in the middle
        at.width = std::min(at.width, int32_t(400 + chance_.below(5) * 100));
        // Half of what is left over: a heading 400 wide in a column of 1200 moves by 400.
        at.left += (columns_[i].width - at.width) / 2;
      }
      // A low heading starts 220 further down and is 240 high, so it ends at 460 like the tall
      // ones beside it. They share a bottom edge and are expected in a single row.
      const bool isLow = areTall && chance_.oneIn(2);
      const client::TextObject heading =
          text(section, lines, line, "H" + std::to_string(i), at, top + (isLow ? 220 : 0), int(i));
      heading.setHorAlignment(alignment);
      if (areTall && !isLow) heading.setHeight(460);
    }
  }

  void addDetails() {
    for (size_t i = 0; i < columns_.size(); ++i) {
      const std::string number = std::to_string(i);
      const client::FieldObject field = report_.Sections()["D"].AddFieldObject(
          "{L." + std::string(areNumbers_[i] ? "N" : "T") + number + "}", columns_[i].left, 0);
      field.setWidth(columns_[i].width);
      field.setHeight(240);
      note("D", details_, 0, areNumbers_[i] ? "3" + std::string(i, '0') : "'t" + number, columns_[i], 0,
           int(i));
    }
    // The note starts at 300, below the fields that end at 240, so each record then has two lines.
    if (chance_.oneIn(5)) text("D", details_, 1, "Note", {columns_[0].left, 4000}, 300);
  }

  // Adds the totals first, as the labels have to fit into the room that is left before the first
  // of them.
  void addTotals(const char* section, Lines& lines, const std::string& label, int records) {
    int32_t room = -1;  // to the left of the first total
    const bool all = chance_.oneIn(2);
    for (size_t i = 0; i < columns_.size(); ++i) {
      // Numbers may go without a total, except in the last column, so room is always set after the
      // loop.
      if (!areNumbers_[i] || (!all && i + 1 < columns_.size() && chance_.oneIn(2))) continue;
      Place at = columns_[i];
      const int32_t before = i ? columns_[i - 1].right() : 0;
      if (chance_.oneIn(4)) {  // longer than its values
        // Grows to the left by up to 300, but not into the previous column: if that ends at 1900
        // and this one starts at 1960, the total starts at 1900 and keeps its right edge.
        at.left = std::max(before, at.left - 300);
        at.width = columns_[i].right() - at.left;
      }
      if (room < 0) room = at.left;
      const client::FieldObject total = report_.Sections()[section].AddSummaryFieldObject(
          "{L.N" + std::to_string(i) + "}", vrSTSum, at.left, 0);
      total.setWidth(at.width);
      total.setHeight(240);
      // Every record has the same number, so the sum is 3 times the records with the column's
      // zeros: in column 2 a group gives 600 and the whole report 1200.
      note(section, lines, 0, std::to_string(3 * records) + std::string(i, '0'), at, 0, int(i));
    }
    // The narrowest label is 600 wide, so with less room the footer has totals alone.
    if (room < 600) return;
    // The count ends at 1150 and the label starts at room - 650, which is 1350 or more. The two
    // cannot overlap.
    if (room >= 2000 && !indent_ && chance_.oneIn(3)) {
      text(section, lines, 0, "Count:", {0, 600}, 0);
      report_.Sections()[section].AddSummaryFieldObject("{L.G}", vrSTCount, 650, 0).setWidth(500);
      note(section, lines, 0, std::to_string(records), {650, 500}, 0, -1);
      text(section, lines, 0, label, {room - 650, 600}, 0);
      return;
    }
    const bool hasName = section == std::string("GF1") && chance_.oneIn(2);
    // Each choice of left leaves at least 600 before the first total.
    int32_t left = chance_.oneIn(2) ? 0 : std::min(indent_, room - 600);
    if (chance_.oneIn(4)) left = room - 600;
    if (hasName && room - left >= 1200) {
      const bool nameFirst = chance_.oneIn(3);
      // With room 2000 and left 0, the first goes from 0 to 550 and the second from 600 to 2000,
      // just up to the total. Which of them is the name and which the label is left to chance.
      const Place first{left, 550}, second{left + 600, std::min(room - left - 600, 1500)};
      text(section, lines, 0, label, nameFirst ? second : first, 0);
      name(section, lines, 0, nameFirst ? first : second, 0);
    } else {
      text(section, lines, 0, label, {left, std::min(room - left, int32_t(600 + chance_.below(10) * 100))},
           0);
    }
  }

  const client::Report& report_;
  const std::string logo_;
  Chance chance_;
  int32_t indent_ = 0, pageTop_ = 0;
  std::vector<Place> columns_;
  std::vector<bool> areNumbers_;
  Lines title_, page_, header_, details_, groupFooter_, footer_;
  std::ostringstream told_;
};

struct Cell {
  int column;
  std::string text;
};

// Takes cells such as "B12 'Total|" apart into row 12, column 1 and the text 'Total. A single
// letter is read as the column, so it works for A to Z only. The map puts rows in order of their
// numbers.
std::map<int, std::vector<Cell>> rowsOf(const std::string& cells) {
  std::map<int, std::vector<Cell>> rows;
  std::istringstream all(cells);
  for (std::string cell; std::getline(all, cell, '|');) {
    const size_t blank = cell.find(' ');
    rows[std::stoi(cell.substr(1, blank - 1))].push_back({cell[0] - 'A', cell.substr(blank + 1)});
  }
  return rows;
}

// In tabular form, the lines of an area share a row.
std::string faultOf(const std::map<int, std::vector<Cell>>& rows, const Lines& expected, bool tabular) {
  std::map<int, int> columns;
  size_t line = 0;
  std::string faults;
  for (const auto& [row, cells] : rows) {
    size_t found = 0;
    // In tabular form a row takes further lines until all its cells are accounted for; otherwise
    // it takes exactly one.
    do {
      if (line >= expected.size()) return faults + "more rows";
      // Starts afresh with each line, so lines that share a row may interleave, but the objects of
      // one line may not change places.
      int last = -1;
      for (const Shown& shown : expected[line]) {
        const auto at = std::ranges::find(cells, shown.text, &Cell::text);
        if (at == cells.end()) return faults + shown.text + " is not in row " + std::to_string(row);
        // Equal columns are a fault too: two objects of a line may not be found in the same cell.
        if (at->column <= last) faults += "order of " + shown.text + " in row " + std::to_string(row) + "; ";
        last = at->column;
        ++found;
        if (shown.column < 0) continue;
        // The first appearance of a report column, its heading, fixes the sheet column. Values and
        // totals are then held against it, in all later rows.
        if (columns.try_emplace(shown.column, at->column).first->second != at->column)
          faults += "column of " + shown.text + " in row " + std::to_string(row) + "; ";
      }
      ++line;
    } while (tabular && found < cells.size());
    if (found != cells.size()) return faults + "more cells in row " + std::to_string(row);
  }
  return faults + (line == expected.size() ? "" : "fewer rows");
}

}  // namespace

TEST_CASE("Lists keep their columns, lines and order in sheets, however people lay them out") {
  const SampleDatabase database(BackEnd::Sqlite, statements());
  LibraryExport sheet("k7mxls");
  forEachSeed({1, 2, 6, 8, 22, 23, 42, 48, 4264}, [&](uint32_t seed) {
    KeptReport kept(KeptReport::Bare{});
    const std::string logo = kept.folder / "logo.png";
    writeFile(logo, writePng(Bitmap(64, 64)));
    const client::Report report = handleOf<client::Report>(kept.document());
    report.Database().Tables().Add("L", {}, {}, {}, kSqlDriver, database.server());
    report.AddGroup(0, report.Database().Tables()[1].Fields().GetItemByName("G"), vrGCAnyValue,
                    vrAscendingOrder);
    // Comes after the table and the group, as the layout adds fields of L and the name of group 1.
    const ListLayout layout(report, logo, seed);
    for (const int32_t tabular : {0, 1}) {
      ExportSheetOptions options{.tabular = tabular, .worksheetFunctions = 0};
      const std::string cells = cellsOf(sheet.run(kept.document(), 8, &options));
      // A failure shows the positions of the objects beside the cells, which is enough to see the
      // layout without running the seed again.
      INFO(layout.told() << cells);
      CHECK(faultOf(rowsOf(cells), layout.rows(), tabular) == "");
    }
  });
}
