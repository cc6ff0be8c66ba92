#include "engine/datasources/query_feed.h"

#include "database/definition/database_definition.h"
#include "engine/analysis/report_analysis.h"
#include "report/fields/database_field.h"
#include "report/saved/record_store.h"

namespace vr {

QueryFeed::QueryFeed(DBDatabaseDefinition& database, const DSReportAnalysis& analysis) : database_(database) {
  for (const auto& item : analysis.GetDatabaseFields()) {
    const auto* field = dynamic_cast<const RDDatabaseFieldDefinition*>(item->GetTarget());
    DBColumnInfo column;
    if (!field || item->memoIndex == kNoIndex || database.GetColumnInfo(field->GetFieldHandle(), column))
      continue;
    memos_.push_back({field->GetFieldHandle(),
                      {item->recordOffset, item->nullBitIndex, column.length, column.type},
                      item->memoIndex});
  }
}

QueryFeed::~QueryFeed() {
  database_.EndRead();
}

ErrorCode QueryFeed::Next(DSRecordStore& record, bool& got) {
  return database_.ReadNextRecord(record.record, got);
}

// A table that is looked up keeps its record, and with it the reference, while its parent has equal keys.
ErrorCode QueryFeed::ReadMemos(DSRecordStore& record) {
  // A record that did not pass has left its number to this one.
  const bool lastWasSaved =
      std::exchange(lastSequence_, record.GetSequenceNumber()) != record.GetSequenceNumber();
  record.memos.resize(memos_.size());
  for (Memo& memo : memos_) {
    DSMemoValueBuffer value(memo.slot.type);
    if (memo.slot.isPresent(record.record.data())) {
      const std::byte* slot = &record.record[memo.slot.offset];
      const std::string_view reference(reinterpret_cast<const char*>(slot), memo.slot.length);
      const bool isSame = reference == memo.reference;
      if (!isSame)
        if (auto e = database_.ReadMemoValue(memo.column, slot, memo.contents)) return e;
      memo.reference = reference;
      IsMemoType(memo.slot.type) ? value.SetText(memo.contents) : value.SetBlock(memo.contents);
      value.sameAsPrevious = isSame && lastWasSaved;
    } else {
      memo.reference.clear();
    }
    record.memos[memo.index] = std::move(value);
  }
  return 0;
}

uint32_t QueryFeed::GetPosition() const {
  return database_.GetRecordCounter();
}

}  // namespace vr
