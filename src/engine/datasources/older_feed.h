// The records that an older report was saved with, in the order in which it read them. Their columns get the
// places that the analysis has for them, and their texts become UTF-8.
#pragma once
#include <vector>

#include "engine/datasources/record_feed.h"
#include "engine/older/record_reader.h"
#include "report/saved/record_layout.h"

namespace vr {

class DSReportAnalysis;

class OlderFeed final : public RecordFeed {
 public:
  OlderFeed(std::shared_ptr<SROldFormatRecordReader>, DSReportAnalysis&);

  // Fills the columns that are known before reading, and their memos.
  ErrorCode ReadConstants(DSRecordStore&);

  ErrorCode Next(DSRecordStore&, bool& got) override;
  ErrorCode ReadMemos(DSRecordStore& record) override { return readMemos(record, columns_, record_); }
  uint32_t GetPosition() const override { return position_; }

 private:
  struct Column {
    const SROldFormatRecordReader::Column* from;
    RDFieldDefinition* field;
    ValueDescription to;
  };
  using Columns = std::vector<Column>;
  void store(DSRecordStore&, const Columns&, std::string_view values);
  ErrorCode readMemos(DSRecordStore&, const Columns&, std::string_view values);

  std::shared_ptr<SROldFormatRecordReader> data_;
  Columns columns_, constants_;
  size_t memoCount_ = 0;
  std::string_view record_;  // as it is stored
  std::string text_;
  uint32_t position_ = 0;
};

}  // namespace vr
