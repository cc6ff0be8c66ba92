// The two forms in which the ranges of a field are handed to a database driver.
#pragma once
#include "database/access/table_info.h"
#include "report/selection/selection_ranges.h"

namespace vr {

struct ColumnRanges {
  DBFieldHandle column = kNoFieldHandle;
  std::vector<RangeElement> entries;
  bool positive = true;  // If false, the entries exclude their values.
  PatternKind pattern = PatternKind::None;
  bool testsNull = false;  // If true, its one entry has no values.
};

// The ranges of a field for a server. Its values are those of DBMakePushdownValue.
struct NamedFieldRanges {
  std::string table, field;  // an SQL expression has no table
  FieldType type = FieldType::String;
  uint16_t length = 0;
  bool positive = true;
  std::vector<RangeElement> entries;
  // Only this tells a pattern: a plain value may begin like an operator.
  PatternKind pattern = PatternKind::None;
};

// A pattern is preceded by the name of its operator: "VANTREL_LIKEAn*".
ValueBytes DBMakePushdownValue(const ValueBytes&, PatternKind);

}  // namespace vr
