/*
 * Replays the records saved with an older report into the engine's record store. The constructor
 * pairs the analysis's database fields with the old columns and splits them into those known
 * before reading and those of each record. ReadConstants fills the first set from the header, and
 * Next fills the second from one record. Next also keeps the raw record, because ReadMemos takes
 * its references from there, so memos must be read before Next is called again.
 */
#include "engine/datasources/older_feed.h"

#include "engine/analysis/report_analysis.h"
#include "platform/base/text.h"
#include "platform/ole/byte_reader.h"
#include "report/saved/record_store.h"

namespace vr {

OlderFeed::OlderFeed(std::shared_ptr<SROldFormatRecordReader> data, DSReportAnalysis& analysis)
    : data_(std::move(data)) {
  for (const auto& item : analysis.GetDatabaseFields()) {
    // Counted before the old column is looked up, so a memo that the old data lacks still has an
    // entry: indexes 0 and 3 give a list of 4.
    if (item->memoIndex != kNoIndex) memoCount_ = std::max<size_t>(memoCount_, item->memoIndex + 1u);
    RDFieldDefinition* field = item->GetTarget();
    const SROldFormatRecordReader::Column* from = field ? data_->FindColumn(*field) : nullptr;
    ValueDescription to;
    if (from && !analysis.DescribeValue(*field, to))
      (item->beforeReading ? constants_ : columns_).push_back({from, field, to});
  }
}

void OlderFeed::store(DSRecordStore& record, const Columns& columns, std::string_view values) {
  std::ranges::fill(record.record, std::byte());
  for (const auto& [from, field, to] : columns) {
    if (to.origin != ValueDescription::Origin::Record) continue;
    const std::optional<std::string_view> value = from->ValueIn(values);
    // A text ends at its first zero byte; without one, find gives npos and the whole slot is
    // taken.
    if (value && from->type == FieldType::String) text_ = fromCodePage(value->substr(0, value->find('\0')));
    const void* bytes = !value ? nullptr : from->type == FieldType::String ? text_.data() : value->data();
    record.SetFieldText(*field, to, bytes);
  }
}

ErrorCode OlderFeed::readMemos(DSRecordStore& record, const Columns& columns, std::string_view values) {
  record.memos.assign(memoCount_, DSMemoValueBuffer());
  for (const auto& [from, field, to] : columns) {
    if (to.origin != ValueDescription::Origin::Memo) continue;
    DSMemoValueBuffer memo(from->type);
    if (const auto reference = from->ValueIn(values)) {
      if (auto e = data_->ReadMemo(*reference, text_)) return e;
      IsMemoType(from->type) ? memo.SetText(fromCodePage(withoutEnd(text_))) : memo.SetBlock(text_);
    }
    record.memos[to.memoIndex] = std::move(memo);
  }
  return 0;
}

ErrorCode OlderFeed::ReadConstants(DSRecordStore& record) {
  if (constants_.empty()) return 0;
  std::string header;
  if (auto e = data_->ReadHeader(header)) return e;
  store(record, constants_, header);
  return readMemos(record, constants_, header);
}

ErrorCode OlderFeed::Next(DSRecordStore& record, bool& got) {
  got = position_ < data_->GetRecordCount();
  if (!got) return 0;
  if (auto e = data_->ReadRecord(position_, record_)) return e;
  // A failed read leaves the position, so the next call asks for the same record.
  ++position_;
  store(record, columns_, record_);
  return 0;
}

}  // namespace vr
