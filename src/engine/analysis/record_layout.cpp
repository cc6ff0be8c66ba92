// Where each value lies in the records. The database lays out its columns; the rest follows from their
// lengths. The columns of records that an older report was saved with are laid out here too: its database may
// be out of reach.
#include "database/access/read/read_buffers.h"
#include "database/definition/database_definition.h"
#include "engine/analysis/items/special_fields.h"
#include "engine/analysis/record_columns.h"
#include "engine/analysis/report_analysis.h"
#include "engine/analysis/server_work.h"
#include "engine/analysis/value_formulas.h"
#include "engine/older/record_reader.h"
#include "report/bands/areas.h"
#include "report/definition/formatted_report.h"
#include "report/document/report_document.h"
#include "report/fields/constant_fields.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/sources/data_source_manager.h"

namespace vr {
namespace {

using Origin = ValueDescription::Origin;

// In the record of what is known before reading (`DBFieldPosition::flat`), two bytes with the special fields'
// presence bits lie between those of the columns and the values.
constexpr uint16_t kSpecialPresence = 2;

// Ends a read that has only served to lay out the records.
class LaidOutRead {
 public:
  explicit LaidOutRead(DBDatabaseDefinition& database) : database_(database) {}
  LaidOutRead(const LaidOutRead&) = delete;
  ~LaidOutRead() { database_.EndRead(); }

 private:
  DBDatabaseDefinition& database_;
};

ErrorCode totalLength(size_t a, size_t b, uint16_t& length) {
  if (a + b > UINT16_MAX) return QMSetError(error::fieldNotInRecord);
  length = uint16_t(a + b);
  return 0;
}

uint16_t levelOfValue(const RDFieldDefinition& field) {
  const int32_t level = groupLevelOf(field);
  return level >= 0 ? uint16_t(level) : ValueDescription::kNoLevel;
}

uint16_t offsetOf(const DBFieldPosition& position) {
  return position.offset + (position.flat ? kSpecialPresence : 0);
}

// Notes in the item where its value lies. `found` is the answer of the look-up that gave the position: if
// that failed, the answer is fieldNotInRecord, with its failure as the cause.
template <class Item>
ErrorCode place(Item& item, ErrorCode found, const DBFieldPosition& position) {
  if (found) return QMSetError(error::fieldNotInRecord, found);
  item.recordOffset = offsetOf(position);
  item.nullBitIndex = position.number;
  return 0;
}

}  // namespace

uint16_t RoomFor(const RDFieldDefinition& field) {
  constexpr uint32_t kMostBytesOfCharacter = 4;
  if (const uint16_t fixed = FixedSizeOf(field.GetValueType())) return fixed;
  if (field.IsDatabaseField() || field.IsSQLExpressionField()) return uint16_t(field.GetLength());
  // The length of a formula or a special field counts the 0 at its end too.
  const uint32_t characters = std::clamp(field.GetLength(), 1u, kFLAnyTextLength) - 1;
  return uint16_t(characters * kMostBytesOfCharacter + 1);
}

// ---- Columns

ErrorCode DSReportAnalysis::layOutRecord() {
  setColumnsAside();
  // Who still reads has a layout that is about to go.
  if (DSDataSourceManager* sources = report_->GetDefinition().GetDocument()->GetDataSourceManager())
    sources->ResetAllSources();

  const auto* older = dynamic_cast<const SROldFormatRecordReader*>(legacySavedData.get());
  if (older && older->HasColumnsInUse(report_->GetDefinition())) return layOutOlderRecord();
  legacySavedData = nullptr;

  DBDatabaseDefinition& database = report_->GetDefinition().GetDatabaseDefinition();
  ServerWork work;
  if (auto e = DescribeServerWork(*this, nullptr, work)) return e;
  const LaidOutRead read(database);
  if (auto e = database.LayOutRead()) return e;
  // The record's number in the order of reading follows its columns.
  if (auto e = totalLength(database.GetRecordSize(), sizeof(uint32_t), layout_.recordLength)) return e;
  layout_.constantLength = std::max<uint16_t>(database.GetFlatRecordSize(), 1);
  if (auto e = placeColumns([&](RDFieldDefinition& field, DBFieldPosition& position) {
        const DBFieldHandle handle = static_cast<RDDatabaseFieldDefinition&>(field).GetFieldHandle();
        return database.GetReadFieldPosition(handle, position);
      }))
    return e;
  for (RDFieldDefinition* field : columnsInUse(FieldKind::SQLExpression)) {
    DBFieldPosition position;
    auto item = std::make_unique<DSSQLExpressionAssociationItem>(field);
    if (auto e = place(*item, database.FindReadField("", field->GetName(), position), position)) return e;
    sqlExpressions_.push_back(std::move(item));
  }

  delivered_.clear();
  for (auto& item : summaries_) item->fromServer = item->isPlaceUnknown = false;
  if (!work.groups) return 0;
  const std::vector<RDSummaryFieldDefinition*> summaries = GetServerSummaries(*this);
  for (size_t i = 0; i < summaries.size(); ++i)
    if (DSSummaryAssociationItem* item = FindRefersTo(summaries_, summaries[i])) {
      DBFieldPosition position;
      if (auto e = place(*item, database.FindReadSummary(i, position), position)) return e;
      item->fromServer = true;
    }
  return 0;
}

bool DSReportAnalysis::AgreesWithRead(DBDatabaseDefinition& database) const {
  DBFieldPosition position;
  const auto liesThere = [&](const DSFieldAssociationItem& item, ErrorCode notFound) {
    return !notFound && offsetOf(position) == item.recordOffset && position.number == item.nullBitIndex;
  };
  const bool columnsAgree = std::ranges::all_of(databaseFields_, [&](const auto& item) {
    const auto* field = dynamic_cast<const RDDatabaseFieldDefinition*>(item->GetTarget());
    return !field || liesThere(*item, database.GetReadFieldPosition(field->GetFieldHandle(), position));
  });
  const bool expressionsAgree = std::ranges::all_of(sqlExpressions_, [&](const auto& item) {
    const RDFieldDefinition* field = item->GetTarget();
    return !field || liesThere(*item, database.FindReadField("", field->GetName(), position));
  });
  if (!columnsAgree || !expressionsAgree) return false;
  // Summaries are asked for in the order of the report's list, which an edit may have changed since.
  const std::vector<RDSummaryFieldDefinition*> summaries = GetServerSummaries(*this);
  for (size_t i = 0; i < summaries.size(); ++i) {
    const DSSummaryAssociationItem* item = FindRefersTo(summaries_, summaries[i]);
    if (item && item->fromServer && !liesThere(*item, database.FindReadSummary(i, position))) return false;
  }
  return true;
}

// Each of the two records has its presence bits, and the columns one behind the other.
ErrorCode DSReportAnalysis::layOutOlderRecord() {
  struct Extent {
    uint16_t columns = 0;
    size_t length = 0;
  } each, early;
  auto recordOf = [&](const RDFieldDefinition& field) -> Extent& {
    return field.IsEvaluatedBeforeReadingRecords() ? early : each;
  };
  for (const RDFieldDefinition* field : columnsInUse(FieldKind::Database)) ++recordOf(*field).columns;
  // The counts give the lengths of the presence bits. Then they begin again, as the numbers of these bits.
  for (Extent* record : {&each, &early}) record->length = std::exchange(record->columns, 0) / 8u + 1;
  if (auto e = placeColumns([&](RDFieldDefinition& field, DBFieldPosition& position) {
        Extent& record = recordOf(field);
        position = {record.columns++, uint16_t(record.length), &record == &early};
        record.length += RoomFor(field);
        return record.length > UINT16_MAX ? QMSetError(error::notSupported) : ErrorCode();
      }))
    return e;
  layout_.constantLength = uint16_t(early.length);
  return totalLength(each.length, sizeof(uint32_t), layout_.recordLength);
}

ErrorCode DSReportAnalysis::placeColumns(
    const std::function<ErrorCode(RDFieldDefinition&, DBFieldPosition&)>& find) {
  DBFieldPosition position;
  layout_.beforeReadingColumns = layout_.memoColumns = layout_.otherColumns = 0;
  for (RDFieldDefinition* field : columnsInUse(FieldKind::Database)) {
    auto item = std::make_unique<DSDatabaseFieldAssociationItem>(field);
    if (auto e = place(*item, find(*field, position), position)) return e;
    if (position.flat)
      layout_.beforeReadingColumns = std::max<uint16_t>(layout_.beforeReadingColumns, position.number + 1);
    else if (field->IsMemo() || field->IsBinary())
      ++layout_.memoColumns;
    else
      ++layout_.otherColumns;
    databaseFields_.push_back(std::move(item));
  }
  return 0;
}

// A text ends where the next column begins, if that is earlier than its own length says.
void DSReportAnalysis::measureColumns() {
  std::array<std::vector<DSFieldAssociationItem*>, 2> records;
  for (auto& item : databaseFields_) records[item->beforeReading].push_back(item.get());
  for (auto& item : sqlExpressions_) records[item->beforeReading].push_back(item.get());
  for (auto& item : summaries_)
    if (item->fromServer) records[false].push_back(item.get());
  for (auto& item : delivered_) records[false].push_back(item.get());
  for (const bool early : {false, true}) {
    size_t end = early ? layout_.constantLength + kSpecialPresence
                       : std::max<size_t>(layout_.recordLength, sizeof(uint32_t)) - sizeof(uint32_t);
    std::ranges::sort(records[early], std::greater(), &DSFieldAssociationItem::recordOffset);
    for (DSFieldAssociationItem* item : records[early]) {
      item->room = uint16_t(end - std::min<size_t>(end, item->recordOffset));
      end = item->recordOffset;
    }
  }
}

// ---- Special fields

ErrorCode DSReportAnalysis::layOutSpecialFields() {
  specialFields_.clear();
  layout_.specialFields = 0;
  layout_.specialLength = kSpecialPresence;
  // The special fields' bits begin with a byte of their own.
  const uint16_t firstBit = (layout_.beforeReadingColumns + 7) / 8 * 8;
  for (const StoredSpecialField& row : kStoredSpecialFields) {
    RDSpecialVarFieldDefinition* field = nullptr;
    if (auto e = report_->GetDefinition().GetFieldManager().GetSpecialVarField(row.type, field))
      return QMSetError(error::specialFieldsFailed, e);
    uint16_t offset;
    if (auto e = totalLength(layout_.specialLength, layout_.constantLength, offset)) return e;
    specialFields_.push_back(std::make_unique<DSSpecialFieldAssociationItem>(
        field, offset, uint16_t(firstBit + layout_.specialFields++)));
    if (auto e = totalLength(layout_.specialLength, RoomFor(*field), layout_.specialLength)) return e;
  }
  return 0;
}

// ---- Values

FieldPlace DSReportAnalysis::PlaceOf(const DSFieldAssociationItem& item) const {
  const RDFieldDefinition* field = item.GetTarget();
  if (!field) return {};
  return {item.recordOffset, item.nullBitIndex, std::min(RoomFor(*field), item.room), field->GetValueType(),
          field->IsFormulaField()};
}

DSReportAnalysis::Value& DSReportAnalysis::numbered(RDFieldDefinition& field) {
  Value& value = values_[&field];
  if (value.field) return value;
  value.field.Set(&field);
  value.description = {.origin = Origin::Computed, .index = valueCount_++, .level = levelOfValue(field)};
  return value;
}

void DSReportAnalysis::describe(DSFieldAssociationItem& item) {
  if (!item.GetTarget()) return;
  ValueDescription& description = numbered(*item.GetTarget()).description;
  description.origin = item.memoIndex == kNoIndex ? Origin::Record : Origin::Memo;
  description.memoIndex = item.memoIndex;
  description.place = PlaceOf(item);
  item.valueIndex = description.index;
}

// A summary that the server delivers is still computed for printing: its group may have several records.
void DSReportAnalysis::numberValues() {
  std::erase_if(values_, [](auto& entry) { return !entry.second.field; });
  for (auto& [field, value] : values_) {
    value.description.origin = Origin::Computed;
    value.description.level = levelOfValue(*field);  // Groups may have come or gone around that of the value.
  }

  recordLayout_.fields.clear();
  formulaLayout_.fields = groupNumbers_;
  uint16_t memos = 0;
  for (auto& item : databaseFields_) {
    const RDFieldDefinition* field = item->GetTarget();
    if (field && (field->IsMemo() || field->IsBinary())) item->memoIndex = memos++;
    describe(*item);
    if (field && item->memoIndex == kNoIndex && !item->beforeReading)
      recordLayout_.fields.push_back(PlaceOf(*item));
  }
  for (auto& item : sqlExpressions_) {
    describe(*item);
    if (item->GetTarget()) recordLayout_.fields.push_back(PlaceOf(*item));
  }
  for (auto& item : summaries_)
    if (item->fromServer && item->GetTarget()) recordLayout_.fields.push_back(PlaceOf(*item));
  for (auto& item : specialFields_) describe(*item);
  for (auto& item : formulas_[size_t(EvaluationLevel::BeforeReading)]) describe(*item);
  for (auto& item : formulas_[size_t(EvaluationLevel::WhileReading)]) {
    describe(*item);
    if (item->GetTarget()) formulaLayout_.fields.push_back(PlaceOf(*item));
  }
  for (auto& item : formulas_[size_t(EvaluationLevel::WhilePrinting)])
    if (item->GetTarget()) item->valueIndex = numbered(*item->GetTarget()).description.index;
  for (auto& item : summaries_)
    if (item->GetTarget()) item->valueIndex = numbered(*item->GetTarget()).description.index;
  for (RecordLayout* layout : {&recordLayout_, &formulaLayout_})
    std::ranges::sort(layout->fields, {}, &FieldPlace::offset);
}

ErrorCode DSReportAnalysis::DescribeValue(const RDFieldDefinition& field, ValueDescription& description) {
  const bool isRead = field.IsDatabaseField() || field.IsSQLExpressionField();
  const auto at = values_.find(&field);
  const bool isKnown = at != values_.end() && at->second.field;
  if (isRead && !(isKnown && at->second.description.origin != Origin::Computed))
    return QMSetError(error::fieldWithoutValue);
  description = (isKnown ? at->second : numbered(const_cast<RDFieldDefinition&>(field))).description;
  // A host may ask for a page while it hears that the field has got another type.
  const bool fits = FixedSizeOf(description.place.type) == FixedSizeOf(field.GetValueType());
  return fits || description.origin != Origin::Record ? 0 : QMSetError(error::fieldWithoutValue);
}

std::optional<FieldPlace> DSReportAnalysis::GetGroupNumberPlace(uint16_t level) const {
  const std::vector<RDGroupAreaPair*> groups = report_->GetGroupsInOriginalOrder();
  for (size_t i = 0; i < groups.size() && i < groupNumbers_.size(); ++i)
    if (LevelOf(*report_, *groups[i]) == level) return groupNumbers_[i];
  return {};
}

const RecordLayout& DSReportAnalysis::GetRecordLayout(RecordKind kind) const {
  return kind == RecordKind::Formula ? formulaLayout_ : recordLayout_;
}

}  // namespace vr
