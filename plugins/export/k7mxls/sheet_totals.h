// Finds for a summary the worksheet function that gives the same value, over the rows of its group.
//
// What has been written since the group began is added up for each column. So a formula is used only where it
// gives what the report says, whatever else stands in the column. A function ends above its own row, so that
// row's cells wait for the next one.
#pragma once
#include <limits>
#include <optional>
#include <string>
#include <vector>

#include "plugins/export/k7mxls/workbook.h"

namespace vr {

class SheetTotals {
 public:
  explicit SheetTotals(const Workbook& book) : book_(book) { begin(); }

  void begin();  // a group, or a subreport
  void end();    // The group's cells count for the one around it.

  void addNumber(uint16_t column, double);
  void addOther(uint16_t column);

  // "SUBTOTAL(9,C5:C20)" for the innermost group that is open; nothing if no function gives the value.
  std::optional<std::string> formulaFor(ExportSummary, uint16_t column, double value);

 private:
  struct Cells {
    uint64_t numbers = 0, all = 0;
    double sum = 0;
    double least = std::numeric_limits<double>::infinity(), most = -std::numeric_limits<double>::infinity();
  };
  struct Group {
    uint32_t sheet, firstRow;
    std::vector<Cells> columns;
  };
  struct Waiting {
    uint16_t column;
    std::optional<double> number;
  };
  Cells& cells(uint16_t column);
  void add(const Waiting&);
  void countWaiting();

  const Workbook& book_;
  std::vector<Group> groups_;
  std::vector<Waiting> waiting_;  // of the row below
  uint32_t waitingRow_ = 0;
};

}  // namespace vr
