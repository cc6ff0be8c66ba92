// Damaged totals are refused, or answer all that can be asked of them. The input is 1 byte for the report,
// then a list of changes to its stored totals: 2 bytes where, 1 byte what.
#define DOCTEST_CONFIG_DISABLE  // only tests have its body
#include "engine/totals/totalled.h"

using namespace vr;
using enum FieldType;

namespace {

struct StoredReport : Totalled {
  explicit StoredReport(bool hierarchical)
      : Totalled(
            "VALUES (1, NULL, 'a', 5), (2, 1, 'b', 7), (3, 1, 'c', 1), (4, 2, 'a', 70000), (4, 2, 'd', 0)",
            {{"Id", Int32s}, {"Boss", Int32s}, {"Name", String}, {"Amount", Currency}}) {
    RDGroupOptions& options = groupBy("Id");
    groupBy("Name");
    for (uint16_t level : {0, 1, 2}) {
      total(level, {&column("Amount")});
      total(level, {&column("Name"), vrSTMaximum});
      total(level, {&column("Name"), vrSTCount});
    }
    if (hierarchical) {
      options.hierarchical = true;
      options.SetInstanceIdField(&column("Id"));
      options.SetParentIdField(&column("Boss"));
    } else {
      rankBy(total(1, {&column("Amount")}), vrDescendingOrder, 1);
    }
    uint32_t start;
    DSTotaller::Slot slot;
    must(source().GetTotaller()->CreateSpilledCopy(slot, nullptr, nullptr));
    must(DSTotaller::SaveToStream(file, start, length, slot, nullptr, nullptr));
    loaded = info();
  }
  QMMemFile file;
  uint32_t length = 0;
  Ref<DSTotallerInfo> loaded;
};

void askAll(const SubtotalHandle& group) {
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
    if (!group->GetChild(i, other)) askAll(other);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static StoredReport reports[] = {StoredReport(false), StoredReport(true)};
  if (!size) return 0;
  StoredReport& report = reports[data[0] & 1];
  std::string bytes = report.file.GetBytes();
  for (size_t i = 1; i + 3 <= size; i += 3)
    bytes[size_t(data[i] << 8 | data[i + 1]) % bytes.size()] = char(data[i + 2]);

  QMMemFile file(std::move(bytes));
  DSTotaller::Slot totals;
  const bool compressed = data[0] & 2;
  if (DSTotaller::CreateSpilled(file, 0, report.length, compressed, totals, *report.loaded, report.source(),
                                nullptr, nullptr))
    return 0;
  SubtotalHandle group;
  if (!totals->FindSubtotal({}, group) && group) askAll(group);
  DSRecordStore record(&report.source());
  for (uint32_t i = 0, position; i < std::min(totals->GetRecordCount(), 20u); ++i) {
    static_cast<void>(totals->PositionRecord(i, position, record));
    static_cast<void>(totals->MarkOthers(i, record));
    static_cast<void>(totals->GetSubtotalForRecord(2, i, group, IndexKind::ReadingPosition));
  }
  return 0;
}
