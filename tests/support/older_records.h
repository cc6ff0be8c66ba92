// The records that an older report over the columns of a KeptReport was saved with.
//
//   OlderRecords saved({{1, "a", 1.5, "a note"}, {2, "\xD6", {}, {}}});
//   saved.setOrder({1, 0});
//   saved.attachTo(report);
//
// Each has its presence bits in 1 byte, then id 8, city 2, amount 8, note 4, and its number 4. Texts are of
// code page 1252, and a city of two letters has no 0.
#pragma once
#include <optional>

#include "engine/older/record_reader.h"
#include "support/kept_report.h"

namespace vr {

struct OlderRecords {
  struct Row {
    double id;
    std::string city;
    std::optional<double> amount;
    std::optional<std::string> note;
  };
  explicit OlderRecords(const std::vector<Row>&);
  void setOrder(const std::vector<uint32_t>& storedNumbers);

  std::string blocks() const;  // the compressed records of the report's file
  // With the places of the columns. ReadBlocks and Load follow.
  std::unique_ptr<SROldFormatRecordReader> reader(const TestReport&) const;
  // As an import does at its end. The blocks may be damaged.
  void attachTo(const TestReport&, std::string blocks) const;
  void attachTo(const TestReport& report) const { attachTo(report, blocks()); }

  older::ReportHeader header;
  std::string records, memos, order;  // files
  struct Column {
    const char* name;
    uint16_t presenceBit, offset;
  };
  std::vector<Column> columns = {{"O.Id", 0, 1}, {"O.City", 1, 9}, {"O.Amount", 2, 11}, {"O.Note", 3, 19}};
};

}  // namespace vr
