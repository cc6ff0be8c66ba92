// Damaged totals are refused, or answer all that can be asked of them. The input is 1 byte for the report,
// then a list of changes to its stored totals: 2 bytes where, 1 byte what.
#define DOCTEST_CONFIG_DISABLE  // only tests have its body
#include "engine/totals/cross_tabbed.h"
#include "support/damaged_bytes.h"

using namespace vr;
using enum FieldType;

namespace {

// Holds a report together with its stored totals, which serve as the undamaged original. The
// source and the info must outlive the totals read back from them.
struct StoredReport : CrossTabbed {
  // Groups and totals are defined before the totals are kept and saved. Boss refers to Id: 2 and 3
  // stand below 1, and 4 below 2. Id 4 has two rows, so its group holds two names.
  explicit StoredReport(bool hierarchical)
      : CrossTabbed(
            "VALUES (1, NULL, 'a', 5), (2, 1, 'b', 7), (3, 1, 'c', 1), (4, 2, 'a', 70000), (4, 2, 'd', 0)",
            {{"Id", Int32s}, {"Boss", Int32s}, {"Name", String}, {"Amount", Currency}}) {
    RDGroupOptions& options = groupBy("Id");
    groupBy("Name");
    // Three totals on each level, which askAll asks for as summaries 0 to 2.
    for (uint16_t level : {0, 1, 2}) {
      total(level, {&column("Amount")});
      total(level, {&column("Name"), vrSTMaximum});
      total(level, {&column("Name"), vrSTCount});
    }
    // These cross-tabs have three summaries as well, so askAll takes values 0 to 2 of a cell.
    for (uint16_t level : {0, 1})
      show({{"T.Name", "T.Id"}, {"T.Boss"}, {"T.Amount", {"T.Name", vrSTMaximum}, {"T.Id", vrSTCount}}},
           level);
    if (hierarchical) {
      options.hierarchical = true;
      options.SetInstanceIdField(&column("Id"));
      options.SetParentIdField(&column("Boss"));
    } else {
      rankBy(total(1, {&column("Amount")}), vrDescendingOrder, 1);
    }
    uint32_t start;
    DSTotaller::Slot slot;
    keep(TotalsIn::Memory);
    must(totaller().CreateSpilledCopy(slot, nullptr, nullptr));
    // The file is still empty here, which is why the fuzzer can read the totals from position 0.
    // The length is kept, because reading needs it.
    must(DSTotaller::SaveToStream(file, start, length, slot, nullptr, nullptr));
    loaded = info();
  }
  QMMemFile file;
  uint32_t length = 0;
  Ref<DSTotallerInfo> loaded;
};

// Visits the cells in display order. Totals that were accepted must give the group values of both
// nodes of a cell, so a failure here aborts.
void askAll(DSCrossTabGrid& grid) {
  for (uint32_t row = 0; row < grid.GetCount(Axis::Rows); ++row)
    for (uint32_t column = 0; column < grid.GetCount(Axis::Columns); ++column) {
      const DSGridCell& cell = grid.GetCell(row, column, GridOrder::Display);
      GroupValueList known;
      must(DSValueGrid::AddGroupValues(cell.GetRowNode(), known));
      must(DSValueGrid::AddGroupValues(cell.GetColumnNode(), known));
      for (const FLNamedValue& value : known.values) textOf(value.value);
      for (size_t summary = 0; summary < 3; ++summary) valueOf(cell, summary);
    }
}

// Asks one group everything, then goes down into its children. An error is an acceptable answer,
// so results are dropped. The descent has no limit of its own and relies on an accepted tree being
// finite.
void askAll(const SubtotalHandle& group, const DSTotallerInfo& info) {
  for (const auto& crossTab : info.GetSubtotalInfo(group->GetLevel()).GetCrossTabs()) {
    Ref<DSCrossTabGrid> grid;
    if (!group->GetCrossTab(*crossTab, grid) && grid) askAll(*grid);
  }
  std::string name;
  const void* value;
  static_cast<void>(group->GetGroupName(name));
  static_cast<void>(group->GetGroupValue(value));
  for (uint16_t i = 0; i < 3; ++i) {
    Ref<DSDataValue> result;
    static_cast<void>(group->GetSummaryValue(i, result));
  }
  for (uint32_t i = 0; i < group->GetRangeCount(); ++i) group->GetRange(i);
  group->GetHierarchyChildCount();
  SubtotalHandle other;
  static_cast<void>(group->GetNextSibling(other));
  static_cast<void>(group->GetPreviousInLevel(other));
  static_cast<void>(group->GetParent(other));
  for (uint32_t i = 0; i < group->GetChildCount(); ++i)
    if (!group->GetChild(i, other)) askAll(other, info);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  // Built at the first input and then kept, so later runs pay only for the changes. These are made
  // in a copy of the bytes.
  static StoredReport reports[] = {StoredReport(false), StoredReport(true)};
  if (!size) return 0;
  StoredReport& report = reports[data[0] & 1];
  std::string bytes = withChanges(report.file.GetBytes(), data + 1, size - 1);
  QMMemFile file(std::move(bytes));
  DSTotaller::Slot totals;
  // Bit 0 of the first byte picks the report and bit 1 this flag: 3 means hierarchical and
  // compressed. The flag does not follow how the totals were saved, so they are read both ways.
  const bool compressed = data[0] & 2;
  if (DSTotaller::CreateSpilled(file, 0, report.length, compressed, totals, *report.loaded, report.source(),
                                nullptr, nullptr))
    return 0;
  SubtotalHandle group;
  if (!totals->FindSubtotal({}, group) && group) askAll(group, *report.loaded);
  DSRecordStore record(&report.source());
  // A damaged count can be huge, so at most 20 records are visited.
  for (uint32_t i = 0, position; i < std::min(totals->GetRecordCount(), 20u); ++i) {
    static_cast<void>(totals->PositionRecord(i, position, record));
    static_cast<void>(totals->MarkOthers(i, record));
    static_cast<void>(totals->GetSubtotalForRecord(2, i, group, IndexKind::ReadingPosition));
  }
  return 0;
}
