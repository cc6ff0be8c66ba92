// The values of a cross-tab or an OLAP grid as bytes. Numbers are little-endian, of 2 bytes.
//
//   key: the cross-tab's place in the report's list, count of rows, count of columns
//   columns   a line each
//   rows      a line each, followed by: count of its cells   { column, values } ...
//                                               values: summaries with their length | a double
//   marks     of each row, then of each column; they replace those that the lines have
//   names     a value for each column, then for each row; what a formula calls the group
//
//   line      level, value, value, marks
//   value     its length   unless that is 0: its bytes   1: no field | 0, the field's kind, its place there
//   marks     1 others | 2 spans other lines | 4 hidden | 8 times the levels above that lack its total
#pragma once
#include "engine/value_grids/cross_tab_grid.h"

namespace vr {

class ByteReader;
class DSCrossTabTotallerInfo;

// Grids without marks, and those without names, come from older reports.
inline constexpr uint16_t kGridVersion = 2048, kGridVersionWithMarks = 1792;

// What the kinds of grids store differently.
class StoredGridKind {
 public:
  virtual ErrorCode PackCell(const DSGridCell&, std::string& bytes) const = 0;
  virtual std::unique_ptr<DSGridCell> UnpackCell(DSGridNode& row, uint32_t column, ByteReader&) const = 0;
  virtual size_t GetLevelCount(Axis) const = 0;
  virtual RDFieldDefinition* GetField(Axis, uint16_t level,
                                      size_t value) const = 0;  // null: there is no value

 protected:
  ~StoredGridKind() = default;
};
ErrorCode packGrid(const DSValueGrid&, const StoredGridKind&, uint16_t key, uint16_t version,
                   std::string& bytes);
// Fills an empty grid. Bytes that do not fit the kind answer error::gridNotRead.
ErrorCode unpackGrid(std::string_view bytes, uint16_t version, const StoredGridKind&, DSValueGrid&);

// ---- Cross-tabs
ErrorCode packGrid(const DSCrossTabGrid&, uint16_t crossTab, std::string& bytes);
// The types of its values are those of the design. Bytes that do not fit it answer error::gridNotRead.
ErrorCode unpackGrid(std::string_view bytes, uint16_t version, const DSCrossTabTotallerInfo&,
                     Ref<DSCrossTabGrid>&);

}  // namespace vr
