// Records in memory, in the order of their sort keys. They are kept without the unused room of their texts.
#pragma once
#include <deque>
#include <optional>
#include <string>
#include <unordered_map>

#include "report/saved/record_store.h"
#include "values/value_order.h"

namespace vr {

class MemoryRecords {
 public:
  // ---- Laying them out. Presence bits are counted, then values are placed behind them.
  MemoryRecords(size_t valuesInRecord = 0, size_t valuesInFormulaRecord = 0);
  // length: of a text, in bytes. None when the record would grow too long.
  std::optional<FieldPlace> addPlace(FieldType, size_t length, bool inFormulaRecord);
  const RecordLayout& layout(bool ofFormulaRecord) const { return parts_[ofFormulaRecord].layout; }
  // With `onlyWhere`, it orders only the records that have this number there.
  struct Condition {
    FieldPlace place;
    double number;
  };
  void addSortKey(const FieldPlace&, const ValueOrder&, std::optional<Condition> onlyWhere = {});

  // ---- Filling them
  void prepare(DSRecordStore&) const;  // gives it bytes of the right lengths
  void add(const DSRecordStore&);
  void sort();  // equal ones stay as they came

  uint32_t size() const { return uint32_t(records_.size()); }
  void read(uint32_t position, DSRecordStore&) const;
  static const void* valueIn(const DSRecordStore&, const FieldPlace&);  // null for null

 private:
  struct Part {
    RecordLayout layout;
    size_t presenceBytes = 0, length = 0;
  };
  // Only its different values are ever compared.
  struct Key {
    FieldPlace place;
    ValueOrder order;
    std::optional<Condition> onlyWhere;
    std::unordered_map<std::string, uint32_t> numbers;  // each value's number, by its bytes
    std::vector<uint32_t> ofRecords;                    // those numbers, later their ranks
    void rank();
  };
  struct Packed {
    const char* bytes;
    uint32_t sequence;
  };

  Part parts_[2];  // the record, the formula record
  std::vector<Key> keys_;
  std::deque<std::string> blocks_;
  std::vector<Packed> records_;
  std::string scratch_;
};

}  // namespace vr
