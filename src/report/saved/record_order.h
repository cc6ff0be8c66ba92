// The order of saved records: by their sort fields, then as they were read.
//
//   38 { type, kind of the field, length 2, offset 2, presence bit 2, direction, condition, field,
//        group flag 2 }      the kind of formulas means that the value lies in the formula record
#pragma once
#include "report/fields/field_reference.h"
#include "report/saved/record_layout.h"
#include "values/value_order.h"

namespace vr {

class DSDataSourceBase;

struct SortField {  // Also called DSSortKey.
  SortField() = default;
  explicit SortField(const FieldPlace& at, bool descending = false, uint16_t condition = 0,
                     RDFieldDefinition* of = nullptr);
  SortField(const SortField& other) { *this = other; }
  SortField& operator=(const SortField&);
  bool operator==(const SortField&) const;

  ValueOrder order() const { return {place.type, condition, descending, text}; }
  uint64_t key(const void* value) const;  // The key by order(), as DSDataSourceBase::sortKey gives it.
  ErrorCode SaveTSLV(QMTSLVStream&) const;
  ErrorCode ReadTSLV(QMTSLVStream&);

  FieldPlace place;
  bool descending = false;
  uint16_t condition = 0;
  // The value is the number of a named group; the next field counts only among the others, which have 2.
  bool namesGroup = false;
  FieldReference field{nullptr, CountedAs::Nothing};  // Null for the running number of a group.
  StringCompare text = nullptr;                       // If null, texts compare as the report says.
};
using SortFieldList = std::vector<SortField>;  // Also called DSSortKeyList.
// Does nothing if an equal field is there that counts for all records.
void addSortField(SortFieldList&, const SortField&);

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
  // Sorts `count` records that lie one behind the other. The order is left empty if they are in order
  // already.
  ErrorCode Sort(const RecordPair& all, size_t count, SlotOrder&) const;

 private:
  const void* valueOf(const SortField&, const RecordPair&) const;

  DSDataSourceBase& source_;
  SortFieldList fields_;
  bool nullsAsDefaults_ = false;
};

}  // namespace vr
