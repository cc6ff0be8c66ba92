/*
 * Fills a record from the saved data of an older report, for a caller that picks the record by
 * number. The constructor decides once which old column goes to which place, and store then
 * applies that list either to the header or to one record. Columns and memos are filled in one
 * pass, so no raw record is kept between calls. The reader is held by reference and must outlive
 * the mover.
 */
#include "engine/datasources/older_record_mover.h"

#include "engine/analysis/report_analysis.h"
#include "platform/base/text.h"
#include "platform/ole/byte_reader.h"
#include "report/saved/record_store.h"

namespace vr {

OlderRecordMover::OlderRecordMover(SROldFormatRecordReader& data, DSReportAnalysis& analysis) : data_(data) {
  for (const auto& item : analysis.GetDatabaseFields()) {
    if (item->memoIndex != kNoIndex) memoCount_ = std::max<size_t>(memoCount_, item->memoIndex + 1u);
    RDFieldDefinition* field = item->GetTarget();
    const SROldFormatRecordReader::Column* from = field ? data_.FindColumn(*field) : nullptr;
    ValueDescription to;
    if (from && !analysis.DescribeValue(*field, to))
      (item->beforeReading ? constants_ : columns_).push_back({from, field, to});
  }
}

ErrorCode OlderRecordMover::store(DSRecordStore& record, const Columns& columns, std::string_view values) {
  std::ranges::fill(record.record, std::byte());
  // Every entry starts out empty, so no memo of the record's former content remains.
  record.memos.assign(memoCount_, DSMemoValueBuffer());
  for (const auto& [from, field, to] : columns) {
    const std::optional<std::string_view> value = from->ValueIn(values);
    if (to.origin == ValueDescription::Origin::Record) {
      if (value && from->type == FieldType::String) text_ = fromCodePage(value->substr(0, value->find('\0')));
      const void* bytes = !value ? nullptr : from->type == FieldType::String ? text_.data() : value->data();
      record.SetFieldText(*field, to, bytes);
    } else if (to.origin == ValueDescription::Origin::Memo) {
      DSMemoValueBuffer memo(from->type);
      if (value) {
        // The slot holds only a reference, and the content is read from elsewhere. A failure here
        // leaves the record partly filled.
        if (auto e = data_.ReadMemo(*value, text_)) return e;
        IsMemoType(from->type) ? memo.SetText(fromCodePage(withoutEnd(text_))) : memo.SetBlock(text_);
      }
      record.memos[to.memoIndex] = std::move(memo);
    }
  }
  return 0;
}

ErrorCode OlderRecordMover::ReadConstants(DSRecordStore& record) {
  // Without such columns the record is not even cleared.
  if (constants_.empty()) return 0;
  std::string header;
  if (auto e = data_.ReadHeader(header)) return e;
  return store(record, constants_, header);
}

ErrorCode OlderRecordMover::Read(uint32_t number, DSRecordStore& record) {
  std::string_view values;
  if (auto e = data_.ReadRecord(number, values)) return e;
  return store(record, columns_, values);
}

}  // namespace vr
