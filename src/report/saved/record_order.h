// The order of saved records: by their sort fields, then as they were read.
//
//   38 { type, 1 in the formula record, length 2, offset 2, presence bit 2, direction, condition, field,
//        group flag 2 }
#pragma once
#include "report/fields/field_reference.h"
#include "report/saved/record_layout.h"
#include "values/value_order.h"

namespace vr {

class DSDataSourceBase;

struct SortField {  // also: DSSortKey
  SortField() = default;
  explicit SortField(const FieldPlace& at, bool descending = false, uint16_t condition = 0,
                     RDFieldDefinition* of = nullptr);
  SortField(const SortField& other) { *this = other; }
  SortField& operator=(const SortField&);
  bool operator==(const SortField&) const;

  ValueOrder order() const { return {place.type, condition, descending, text}; }
  uint64_t key(const void* value) const;  // as DSDataSourceBase::sortKey, for order()
  ErrorCode SaveTSLV(QMTSLVStream&) const;
  ErrorCode ReadTSLV(QMTSLVStream&);

  FieldPlace place;
  bool descending = false;
  uint16_t condition = 0;
  // Its value is the number of a named group; the next field counts only among the others, which have 2.
  bool namesGroup = false;
  FieldReference field{nullptr, CountedAs::Nothing};  // none for the running number of a group
  StringCompare text = nullptr;                       // none: the report's
};
using SortFieldList = std::vector<SortField>;         // also: DSSortKeyList
void addSortField(SortFieldList&, const SortField&);  // unless an equal one is there

struct RecordPair {
  std::span<const std::byte> record, formulas;  // either may be empty
};

class RecordOrder {
 public:
  explicit RecordOrder(DSDataSourceBase& source) : source_(source) {}
  void SetFields(SortFieldList);
  const SortFieldList& GetFields() const { return fields_; }

  uint64_t GetKey(const RecordPair&) const;  // the lower key comes first; equal keys say nothing
  ErrorCode Compare(const RecordPair& a, const RecordPair& b, int& order) const;
  // Of `count` records that lie one behind the other. Empty when they are in order.
  ErrorCode Sort(const RecordPair& all, size_t count, SlotOrder&) const;

 private:
  const void* valueOf(const SortField&, const RecordPair&) const;

  DSDataSourceBase& source_;
  SortFieldList fields_;
  bool nullsAsDefaults_ = false;
};

}  // namespace vr
