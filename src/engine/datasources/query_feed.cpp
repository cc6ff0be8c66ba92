/*
 * Delivers the records of a database read and resolves the memos that they refer to. If the
 * database's layout agrees with the analysis, Next lets it write straight into the record.
 * Otherwise MoveColumns must run before the first Next; it lists where each value comes from and
 * goes to, and Next then reads into a buffer of its own and copies from there. Memos are a
 * separate step on a filled record, since their references lie in its slots.
 */
#include "engine/datasources/query_feed.h"

#include "database/access/read/read.h"
#include "database/access/read/record_turns.h"
#include "database/definition/database_definition.h"
#include "engine/analysis/report_analysis.h"
#include "engine/analysis/server_work.h"
#include "framework/base/text.h"
#include "platform/window/application.h"
#include "report/document/report_document.h"
#include "report/fields/database_field.h"
#include "report/saved/record_store.h"

namespace vr {

MemoColumns::MemoColumns(DBDatabaseDefinition& database, const DSReportAnalysis& analysis, bool beforeReading)
    : database_(database) {
  for (const auto& item : analysis.GetDatabaseFields()) {
    const auto* field = dynamic_cast<const RDDatabaseFieldDefinition*>(item->GetTarget());
    if (!field || item->memoIndex == kNoIndex) continue;
    // The size counts the memos of both kinds, although only one kind is kept below. The list
    // therefore has the same length whichever instance fills it.
    listSize_ = std::max<size_t>(listSize_, item->memoIndex + 1u);
    if (item->beforeReading == beforeReading)
      columns_.push_back({field->GetFieldHandle(), analysis.PlaceOf(*item), item->memoIndex});
  }
}

// A table that is looked up keeps its record, and with it the reference, while its parent has equal keys.
ErrorCode MemoColumns::Read(DSRecordStore& record) {
  // A record that did not pass has left its number to this one.
  const uint32_t sequence = record.GetSequenceNumber();
  // If record 5 is rejected, the next one is numbered 5 again. Its memo may equal the rejected
  // one, but that was never saved, so sameAsPrevious must stay false.
  const bool lastWasSaved = std::exchange(lastSequence_, sequence) != sequence;
  // Resized and not cleared, so entries of the other kind of column stay as they are.
  record.memos.resize(listSize_);
  for (Column& column : columns_) {
    DSMemoValueBuffer value(column.slot.type);
    if (column.slot.isPresent(record.record.data())) {
      const std::byte* slot = &record.record[column.slot.offset];
      const std::string_view reference(reinterpret_cast<const char*>(slot), column.slot.length);
      // An equal reference means equal contents, which saves another read from the database.
      const bool isSame = reference == column.reference;
      if (!isSame)
        if (auto e = database_.ReadMemoValue(column.handle, slot, column.contents)) return e;
      column.reference = reference;
      IsMemoType(column.slot.type) ? value.SetText(column.contents) : value.SetBlock(column.contents);
      value.sameAsPrevious = isSame && lastWasSaved;
    } else {
      // Forgotten, so that a later record with the old reference is not marked as equal to this
      // one, which has no value.
      column.reference.clear();
    }
    record.memos[column.index] = std::move(value);
  }
  return 0;
}

QueryFeed::QueryFeed(DBDatabaseDefinition& database, const DSReportAnalysis& analysis)
    : database_(database),
      memos_(database, analysis, /*beforeReading=*/false),
      servesWindows_(hasDisplay() && database.GetOwner() && database.GetOwner()->IsMessagePumping()) {}

QueryFeed::~QueryFeed() {
  database_.EndRead();
}

ErrorCode QueryFeed::MoveColumns(const DSReportAnalysis& analysis) {
  if (!analysis.CoversDetails() && !database_.DeliversGroups()) return QMSetError(error::fieldNotInRecord);
  DBFieldPosition from;
  for (const auto& item : analysis.GetDatabaseFields()) {
    const auto* field = dynamic_cast<const RDDatabaseFieldDefinition*>(item->GetTarget());
    if (!field) continue;
    if (auto e = database_.GetReadFieldPosition(field->GetFieldHandle(), from))
      return QMSetError(error::fieldNotInRecord, e);
    moves_.push_back({from, analysis.PlaceOf(*item)});
  }
  for (const auto& item : analysis.GetSQLExpressions()) {
    const RDFieldDefinition* field = item->GetTarget();
    if (!field) continue;
    if (auto e = database_.FindReadField("", field->GetName(), from))
      return QMSetError(error::fieldNotInRecord, e);
    moves_.push_back({from, analysis.PlaceOf(*item)});
  }
  const std::vector<RDSummaryFieldDefinition*> summaries = GetServerSummaries(analysis);
  for (size_t i = 0; i < summaries.size(); ++i) {
    // The loop's index is also the number by which the database finds the summary, so the order of
    // this list matters.
    const DSSummaryAssociationItem* item = FindRefersTo(analysis.GetSummaries(), summaries[i]);
    if (!item || !item->fromServer) return QMSetError(error::fieldNotInRecord);
    if (auto e = database_.FindReadSummary(i, from)) return QMSetError(error::fieldNotInRecord, e);
    moves_.push_back({from, analysis.PlaceOf(*item)});
  }
  // The buffer has the size of the database's record, which may differ from that of the record to
  // fill.
  delivered_.resize(database_.GetRecordSize());
  return 0;
}

// Texts share the room of a record, so one may have had more or less of it when the records were laid out.
// Behind its end lies the value of another, or nothing.
void QueryFeed::move(std::span<const std::byte> delivered, bool flat, RecordBytes& record) const {
  std::ranges::fill(record, std::byte());
  for (const auto& [from, to] : moves_) {
    // Constants and record columns share one list but come in different buffers, so each call
    // takes only its own kind. A value outside either buffer is skipped and its place stays zero.
    if (from.flat != flat || !to.fits(record.size()) || from.offset >= delivered.size()) continue;
    std::span<const std::byte> value = delivered.subspan(from.offset);
    size_t length = std::max(FixedSizeOf(to.type), to.length);
    if (to.type == FieldType::String) {
      const auto* text = reinterpret_cast<const char*>(value.data());
      // One byte is kept for the end: with a length of 11, a text of 14 bytes is cut to at most
      // 10, and the zero from the fill above closes it. The inner max keeps a length of 0 from
      // wrapping around.
      length = cutText({text, strnlen(text, value.size())}, std::max<size_t>(length, 1) - 1).size();
    }
    // Only values of other types can be too long here, as a text was measured within the buffer.
    if (length > value.size()) continue;
    std::ranges::copy(value.first(length), &record[to.offset]);
    to.setPresent(record.data(), from.HasValueIn(delivered));
  }
}

ErrorCode QueryFeed::Next(DSRecordStore& record, bool& got) {
  if (!MovesColumns()) return database_.ReadNextRecord(record.record, got);
  if (auto e = database_.ReadNextRecord(delivered_, got); e || !got) return e;
  move(delivered_, /*flat=*/false, record.record);
  return 0;
}

bool QueryFeed::IsNextThere() const {
  constexpr uint32_t kTurn = 20;  // milliseconds
  // Where no windows need serving, the answer is yes at once, and Next itself waits for the
  // server.
  return !servesWindows_ || DBDefIsNextRecordThere(database_.GetOpenedDatabase(), kTurn);
}

ErrorCode QueryFeed::KeepForLater() {
  return DBDefKeepForLater(database_.GetOpenedDatabase());
}

uint32_t QueryFeed::GetPosition() const {
  return database_.GetRecordCounter();
}

}  // namespace vr
