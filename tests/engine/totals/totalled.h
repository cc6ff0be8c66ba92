// A report over some rows, and its totaller.
#pragma once
#include <doctest/doctest.h>

#include <cmath>

#include "engine/datasources/data_source.h"
#include "engine/datasources/saved_feed.h"
#include "engine/totals/totaller.h"
#include "report/bands/layout_edits.h"
#include "report/definition/sort_field.h"
#include "report/objects/field_object.h"
#include "report/sources/data_source_manager.h"
#include "support/read_report.h"
#include "support/sqlite_rows.h"
#include "support/test_report.h"

namespace vr {

using Texts = std::vector<std::string>;

// Where totals are kept. All must give the same answers.
enum class TotalsIn { Memory, Spilled, SpilledAsGroupsEnd, File };
inline constexpr std::pair<TotalsIn, const char*> kAllWays[] = {
    {TotalsIn::Memory, "in memory"},
    {TotalsIn::Spilled, "spilled"},
    {TotalsIn::SpilledAsGroupsEnd, "from sorted records, and spilled if the design allows it"},
    {TotalsIn::File, "loaded from a file"},
};

// Used in two phases. First the design is built with groupBy, total and rankBy; then the first
// call of source() reads the report, and later calls return that same source, so the design must
// be complete by then. After keep or feedOwn the questions go to a totaller of its own, otherwise
// to that of the data source.
class Totalled : public TestReport {
 public:
  // Takes the columns from the member, as the parameter has been moved from.
  explicit Totalled(MemoryRows rows) : rows_(std::move(rows)) { database().setColumns(rows_); }
  // The columns of "VALUES (1, 'a'), (2, 'b')" belong to the table T.
  Totalled(const std::string& values, std::vector<std::pair<std::string, FieldType>> columns)
      : Totalled(SqliteDatabase().rows(values, describe(columns))) {}

  static std::vector<DBColumnInfo> describe(const std::vector<std::pair<std::string, FieldType>>& columns) {
    std::vector<DBColumnInfo> infos;
    for (auto& [name, type] : columns) infos.push_back({"T", name, type, 41});
    return infos;
  }

  // ---- The design
  template <class Field>
  Field& use(Field& field) {
    // Places an object for the field in the details, so that the design uses it. A second call for
    // the same field adds another object in the same place.
    InsertObject(definition(), std::make_unique<RDFieldObject>(&details(), &field, nullptr), details(),
                 {0, 0, 900, 200});
    return field;
  }
  RDFieldDefinition& column(const std::string& name) { return use(field("T." + name)); }
  RDGroupOptions& groupBy(const std::string& name, VRSortDirection order = vrAscendingOrder,
                          int condition = 0) {
    return addGroup(column(name), condition, order).GetGroupOptions();
  }
  // Level 0 is the whole report, 1 the outermost group. With no operation among the operands the
  // result is a sum.
  RDSummaryFieldDefinition& total(uint16_t level, const SummaryOperands& operands) {
    RDSummaryFieldDefinition* made = nullptr;
    must(fields().GetGroupSummaryField(definition().GetAreaPairForLevel(level), operands, made));
    return use(*made);
  }
  void rankBy(RDSummaryFieldDefinition& summary, VRSortDirection direction, uint16_t n = 0,
              bool discard = false) {
    // Added behind the fields that are there already, so earlier calls rank first.
    definition().SetGroupSortField(definition().GetGroupSortFields().GetSize(),
                                   std::make_unique<RDSortField>(&summary, direction));
    // Group numbers begin at 1 and the pairs at 0, so the summary has to belong to a group and not
    // to the whole report.
    definition()
        .GetGroupAreaPair(summary.GetGroupNumber() - 1)
        ->GetGroupOptions()
        .SetTopOrBottomN(n, discard);
  }

  // ---- Its totals, once the design is finished
  DSDataSource& source() {
    if (!source_) {
      database().setRows(rows_);
      must(readReport(document(), source_));
    }
    return static_cast<DSDataSource&>(*source_);
  }
  DSTotallerBase& totaller() { return own_ ? *own_ : *source().GetTotaller(); }
  // Runs the checks on totals that are kept in each way.
  template <class F>
  void whereverKept(F&& check) {
    for (auto [kept, name] : kAllWays) {
      INFO("totals ", std::string(name));
      // This replaces the totaller, so the check has to fetch its groups anew each time and not
      // carry handles over from the last way.
      keep(kept);
      check();
    }
  }
  // The ways build on one another: File saves and loads what Spilled has made, and Spilled
  // replaces what Memory has finished. Only SpilledAsGroupsEnd takes its own path, where totals
  // may leave memory while records still arrive.
  void keep(TotalsIn kept) {
    own_ = nullptr;
    TempStorageCache* files = source().GetSharedStorages();
    if (kept == TotalsIn::SpilledAsGroupsEnd) {
      must(DSTotaller::Create(own_, *info(), true, source()));
      DSRecordStore record(&source());
      // Goes by the sorted order of the source, so the records of a group arrive together.
      for (uint32_t i = 0; i < source().GetSelectedRecordCount(); ++i) {
        must(source().ReadStoredRecord(i, record));
        must(own_->AddRecord(record));
      }
      must(own_->FinishTotals());
    } else {
      must(feedOwn(*info(), false).FinishTotals());
      if (kept != TotalsIn::Memory) must(DSTotaller::ReplaceTotaller(own_, files, nullptr));
    }
    if (kept != TotalsIn::File) return;
    // As the file is not empty, loading has to go by the start and length that saving reports. The
    // file ends with this call, and own_ is used after it.
    QMMemFile file("what lay there before");
    uint32_t start, length;
    must(DSTotaller::SaveToStream(file, start, length, own_, files, nullptr));
    must(DSTotaller::CreateSpilled(file, start, length, false, own_, *info(), source(), files, nullptr));
  }
  Ref<DSTotallerInfo> info(bool preTotalled = false, uint16_t firstLevel = 0) {
    Ref<DSTotallerInfo> made;
    must(DSTotallerInfo::Create(made, source().GetFormattedReport(), preTotalled, true, firstLevel));
    return made;
  }
  // In place of the data source's, one with other settings. It has all records, in the order of the rows, and
  // is not finished.
  DSTotallerBase& feedOwn(DSTotallerInfo& info, bool spill, SuppliedTotals supplied = {}) {
    must(DSTotaller::Create(own_, info, spill, source(), std::move(supplied)));
    SRSavedRecords& records = *source().GetSavedRecords(true);
    ReadingOrder order(records);
    DSRecordStore record(&source());
    std::optional<ReadingOrder::Place> place;
    // An empty place marks the end, so without records the body never runs and the totaller is
    // returned as it was made.
    for (must(order.Next(place)); place; must(order.Next(place))) {
      must(records.ReadRecordAt(place->at, record));
      must(own_->AddRecord(record));
    }
    return *own_;
  }

  SubtotalHandle group(std::initializer_list<uint32_t> entries = {}) {
    GroupPath path;
    // Each entry goes one level deeper and counts from 0: {0, 2} is the third group within the
    // first, and no entries at all mean the whole report.
    for (uint32_t entry : entries) path.enter(path.count + 1, entry);
    SubtotalHandle handle;
    must(totaller().FindSubtotal(path, handle));
    return handle;
  }
  static std::vector<SubtotalHandle> children(const DSSubtotalHandle& parent) {
    std::vector<SubtotalHandle> all(parent.GetChildCount());
    for (uint32_t i = 0; i < all.size(); ++i) must(parent.GetChild(i, all[i]));
    return all;
  }
  static std::string name(const SubtotalHandle& group) {
    std::string text = "none";
    if (group) must(group->GetGroupName(text));
    return text;
  }
  static Texts names(const SubtotalHandle& parent) {
    Texts all;
    for (auto& child : children(*parent)) all.push_back(name(child));
    return all;
  }
  // A text as it is, a number in hundredths, "null".
  static std::string shown(const Ref<DSDataValue>& value) {
    const void* bytes = nullptr;
    // An empty handle and a value without bytes both show as null.
    if (value) must(value->GetValuePtr(bytes));
    if (!bytes) return "null";
    const FieldType type = value->GetField()->GetValueType();
    if (type == FieldType::String) return std::string(valueText(bytes));
    // Suits only fields of 4 bytes or doubles. Doubles are rounded to whole numbers, so 0.1 and 0
    // look the same here.
    return std::to_string(FixedSizeOf(type) == 4 ? valueAs<int32_t>(bytes)
                                                 : std::llround(valueAs<double>(bytes)));
  }
  static std::string shown(const SubtotalHandle& group, const RDFieldDefinition& summary) {
    Ref<DSDataValue> value;
    must(group->GetSummaryValue(summary, value));
    return shown(value);
  }
  // Takes the records that the report shows in the group.
  Texts valuesIn(const SubtotalHandle& group, RDFieldDefinition& field) {
    Texts all;
    for (uint32_t i = 0; i < group->GetRecordCount(); ++i) {
      DSRecordStore record(&source());
      uint32_t position = 0;
      // Finds where the record at this place in the order of groups is stored. The read then needs
      // that position, while MarkOthers takes the place in the order again and works on the record
      // just read.
      must(totaller().PositionRecord(group->GetFirstSortedIndex() + i, position, record));
      must(source().ReadStoredRecord(position, record));
      must(totaller().MarkOthers(group->GetFirstSortedIndex() + i, record));
      Ref<DSDataValue> value;
      must(record.GetValue(field, value));
      all.push_back(shown(value));
    }
    return all;
  }

 private:
  MemoryRows rows_;
  DataSourceUse source_;
  // Declared after source_ and so destroyed before it, as it was made with a reference to that
  // source.
  DSTotaller::Slot own_;
};

inline std::string joined(const Texts& texts, std::string_view between = " ") {
  std::string all;
  // The first text is known by its address, so an equal text further on still gets the separator
  // in front.
  for (const std::string& text : texts) (all += &text == texts.data() ? "" : between) += text;
  return all;
}

inline bool failedWith(ErrorCode code, ErrorCode outer, ErrorCode cause) {
  // Only the latest error is at hand, so call this directly with the failing call, before anything
  // else can fail.
  return code == outer && QMGetCurrentError()->GetRootCode() == cause;
}

}  // namespace vr
