// The records that an older report was saved with, in the order in which it read them. Their columns get the
// places that the analysis has for them, and their texts become UTF-8.
#pragma once
#include <vector>

#include "engine/older/record_reader.h"
#include "report/saved/record_layout.h"

namespace vr {

class DSRecordStore;
class DSReportAnalysis;

class OlderRecordMover {
 public:
  OlderRecordMover(SROldFormatRecordReader&, DSReportAnalysis&);

  // Both fill columns and memos. The caller has given the record its length. The first is for what is known
  // before reading.
  ErrorCode ReadConstants(DSRecordStore&);
  ErrorCode Read(uint32_t number, DSRecordStore&);

 private:
  struct Column {
    const SROldFormatRecordReader::Column* from;
    RDFieldDefinition* field;
    ValueDescription to;
  };
  using Columns = std::vector<Column>;
  ErrorCode store(DSRecordStore&, const Columns&, std::string_view values);

  SROldFormatRecordReader& data_;
  Columns columns_, constants_;
  size_t memoCount_ = 0;
  std::string text_;
};

}  // namespace vr
