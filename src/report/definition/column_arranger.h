// Lays a report's objects out in columns across the page. The columns are those of the line that has the most
// objects among the groups, the details and the report's totals; lines are the sections' guidelines, with
// what hangs on them.
#pragma once
#include <cstdint>
#include <vector>

#include "platform/base/error.h"

namespace vr {

class RDDrawingObject;
class RDGuideline;
class RDReportDefinition;
class RDReportDocument;
class RDReportObject;
class RDSection;

bool showsText(const RDReportObject&);  // a text object, or a field that holds text

struct ArrangeOptions {
  // Where a field stands that is alone on its line: 0 leaves it, 1 is left, 2 centred, 3 right.
  int32_t pageHeaderAlignment = 0, pageFooterAlignment = 0;
  int32_t columnPlacement = 0;  // 1 begins at the left margin, 3 ends at the right one, others are centred.
};

class ColumnArranger {
 public:
  explicit ColumnArranger(RDReportDocument&);
  // Gives the objects their new places and widths, and each column a guideline. The objects' own notices are
  // left to the caller. Answers false if there is nothing to arrange.
  bool Run(const ArrangeOptions&);
  // Whether texts would have only a few letters a line, or numbers too little room. It moves nothing.
  bool IsCrowded();

 private:
  enum class End { None, Start, Finish };  // A line or a box has an item for each of its ends.
  struct Item {
    RDReportObject* object;
    const RDGuideline* row;  // null for lines and boxes
    End end;
    int32_t left, width;
    int32_t newLeft, newWidth;
    bool spans = false;        // a text that reaches over several columns
    bool keepsColumn = false;  // before others choose theirs
    int32_t centre() const { return left + width / 2; }
  };
  struct Column {
    int32_t centre, width;
    int32_t left = 0, least = 0;
    int32_t words = 0, digits = 0;  // what texts, and numbers and dates, need of `least`
    int32_t usual = 0;              // the part of `digits` that is enough for numbers of a usual length
    int32_t fixed = 0;              // the part of `digits` that would be cut off without a word, as of dates
    std::vector<Item*> items = {};
    int32_t right() const { return left + width; }
    int32_t fewest() const;
    bool accepts(const Item&) const;
    void measure();  // Finds the widths that its items need.
  };

  bool findColumns();  // Answers false if there are none.
  int32_t availableWidth() const;
  void collectObjects();
  void collectEnds(const std::vector<RDDrawingObject*>&);
  bool isBelowItsField(const Item& total) const;
  void assignToColumns();
  void keepOrderInRows();
  bool setWidths(int32_t available);
  int64_t sumOf(int32_t Column::*width) const;
  void narrow(int64_t room);
  struct NumbersGive {
    int64_t lack, spare;  // what the columns need beyond the room, and what numbers can do without
  };
  NumbersGive askNumbers(int64_t room, int32_t text) const;
  void takeRoomFromNumbers(int64_t room);
  void levelTexts(int64_t room);
  void giveWidthsToObjects(bool columnsStay);
  void placeColumns(int32_t available, int32_t placement);
  void spreadTotals();
  void spreadTexts();
  void alignSingleObjects(const RDSection&, int32_t alignment) const;
  void moveObjects() const;
  void addGuidelines() const;

  RDReportDefinition& report_;
  std::vector<Item> items_;
  std::vector<Column> columns_;
  const RDGuideline* densest_ = nullptr;
};

// Arranges a report's objects in columns. AutoArrange does nothing for a report of labels or of multiple
// columns. In others it then also removes the guidelines on which nothing hangs, and tells the document.
ErrorCode AutoArrange(RDReportDefinition&, ArrangeOptions);
ErrorCode ArrangeObjects(RDReportDefinition&, ArrangeOptions);

}  // namespace vr
