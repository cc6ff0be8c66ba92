// The analysis in an older report's archive. Its parts lie among the fields of its data source:
//
//   Version          1280, version                  SpecialFields   special fields, summaries
//   PrintTimeCount   count of print-time formulas   Grids           groups, cross-tabs
//   Fields           columns, formulas by level     Text            a text that is only handed on
//   Selections       of records, of groups          TableName       one of the used tables
//
// A list is a 16-bit count and its items.
#include "engine/analysis/items/item_records.h"
#include "engine/analysis/report_analysis.h"
#include "report/definition/formatted_report.h"

namespace vr {
namespace {

template <class Item>
ErrorCode readArchivedItem(QMArchive& archive, std::unique_ptr<Item>& item) {
  if constexpr (std::is_base_of_v<DSAssociationItem, Item>) {
    std::unique_ptr<DSAssociationItem> any;
    if (auto e = DSAssociationItem::ReadFromArchive(archive, any)) return e;
    if (any && !dynamic_cast<Item*>(any.get())) return QMSetError(error::unsupportedVersion);
    item.reset(static_cast<Item*>(any.release()));
    return 0;
  } else {
    uint16_t kind;
    if (auto e = readArchivedKind(archive, 1, kind); e || !kind) return e;
    item = std::make_unique<Item>();
    return item->SerializeEx(archive);
  }
}

template <class Item>
ErrorCode readArchivedItems(QMArchive& archive, ItemList<Item>& items) {
  FieldSink sink(archive);
  if (auto e = TransferList(sink, items, As::Word,
                            [&](std::unique_ptr<Item>& item) { return readArchivedItem(archive, item); }))
    return e;
  std::erase(items, nullptr);
  return 0;
}

}  // namespace

ErrorCode DSReportAnalysis::ReadArchivePart(QMArchive& archive, ArchivePart part) {
  // The parts of further data sources go to an analysis that is thrown away.
  if (archiveIsRead_) return DSReportAnalysis(*report_).ReadArchivePart(archive, part);
  auto& [beforeReading, whileReading, whilePrinting] = formulas_;
  uint16_t word = 0;
  switch (part) {
    case ArchivePart::Version:
      if (auto e = archive.ReadVersion({kArchiveVersion}))
        return QMSetError(error::sourceDataTransferFailed, e);
      if (auto e = archive.ReadWord(word)) return QMSetError(error::sourceDataTransferFailed, e);
      textOrder_.version = word;
      return 0;
    case ArchivePart::PrintTimeCount: return archive.ReadWord(word);
    case ArchivePart::Fields:
      if (auto e = readArchivedItems(archive, databaseFields_)) return e;
      if (auto e = readArchivedItems(archive, beforeReading)) return e;
      if (auto e = readArchivedItems(archive, whileReading)) return e;
      return readArchivedItems(archive, whilePrinting);
    case ArchivePart::Selections:
      if (auto e = readArchivedItem(archive, recordSelection_)) return e;
      return readArchivedItem(archive, groupSelection_);
    case ArchivePart::SpecialFields:
      if (auto e = readArchivedItems(archive, specialFields_)) return e;
      return readArchivedItems(archive, summaries_);
    case ArchivePart::Grids:
      if (auto e = readArchivedItems(archive, groups_)) return e;
      return readArchivedItems(archive, crossTabs_);
    case ArchivePart::Text: return archive.ReadString(archiveText_.emplace());
    case ArchivePart::TableName: return archive.ReadString(tableNames_.emplace_back());
  }
  return QMSetError(error::unsupportedVersion);
}

ErrorCode DSReportAnalysis::FinishArchive(const LayoutNumbers& layout, bool areRecordsSorted) {
  if (std::exchange(archiveIsRead_, true)) return 0;
  layout_ = layout;
  for (const RDSortField* field : report_->GetGroupSortFields())
    groupSorts_.push_back(std::make_unique<RDSortField>(*field, CountedAs::Hold));
  addTablesInUse();
  attachSelections();
  if (auto e = finishLoading()) return e;
  if (areRecordsSorted) sortKeys_ = makeSortKeys();  // Without keys, the first run finds them new, and sorts.
  return 0;
}

}  // namespace vr
